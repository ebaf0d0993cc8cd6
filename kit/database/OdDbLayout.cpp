/*
 * Reads and writes a layout with its plot settings, and keeps its list of viewports in step with
 * its block. The same field functions serve DXF and DWG in both directions and branch where the
 * two differ in order or content. The block's entities are the source of the list; the stored one
 * only tells viewports() which comes first. A writer calls completeViewports() before fields(),
 * because the DWG branch writes the stored list as it stands.
 */
#include "kit/database/OdDbLayout.h"

#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbViewport.h"

ODRX_DEFINE(OdDbPlotSettings)
ODRX_DEFINE(OdDbLayout)

void OdDbPlotSettings::fields(OdDbFields& f) {
  f.subclass("AcDbPlotSettings");
  f.text(1, pageSetupName);
  f.text(2, plotConfiguration);
  // DWG values carry no group codes and are found by their position alone. That is why some
  // members appear at one place for DWG and at another for DXF; moving a line shifts whatever
  // follows it in a DWG file.
  if (f.dwg()) f.int16(70, plotFlags);
  if (f.dxf()) {
    f.text(4, paperSizeName);
    f.text(6, plotViewName);
  }
  f.real(40, marginLeft);
  f.real(41, marginBottom);
  f.real(42, marginRight);
  f.real(43, marginTop);
  f.real(44, paperWidth);
  f.real(45, paperHeight);
  if (f.dwg()) f.text(4, paperSizeName);
  f.real(46, plotOrigin.x);
  f.real(47, plotOrigin.y);
  if (f.dwg()) {
    f.int16(72, plotPaperUnits);
    f.int16(73, plotRotation);
    f.int16(74, plotType);
  }
  f.real(48, windowMin.x);
  f.real(49, windowMin.y);
  f.real(140, windowMax.x);
  f.real(141, windowMax.y);
  // Before 2004 a DWG file names the view; from then on it refers to it through plotView further
  // down.
  if (f.dwg() && !f.since(OdDb::kR2004)) f.text(6, plotViewName);
  f.real(142, scaleNumerator);
  f.real(143, scaleDenominator);
  if (f.dxf()) {
    f.int16(70, plotFlags);
    f.int16(72, plotPaperUnits);
    f.int16(73, plotRotation);
    f.int16(74, plotType);
  }
  f.text(7, styleSheet);
  f.int16(75, standardScaleType);
  f.real(147, standardScale);
  if (f.dxf() && f.since(OdDb::kR2004)) {
    f.int16(76, shadePlot);
    f.int16(77, shadePlotResolution);
    f.int16(78, shadePlotDpi);
  }
  f.real(148, imageOrigin.x);
  f.real(149, imageOrigin.y);
  if (f.dwg() && f.since(OdDb::kR2004)) {
    f.int16(76, shadePlot);
    f.int16(77, shadePlotResolution);
    f.int16(78, shadePlotDpi);
    f.ref(6, plotView, OdDbFields::kHardPointer);
  }
  if (f.since(OdDb::kR2007)) f.ref(333, shadePlotVisualStyle, OdDbFields::kSoftPointer);
}

void OdDbLayout::fields(OdDbFields& f) {
  OdDbPlotSettings::fields(f);
  f.subclass("AcDbLayout");
  f.text(1, name_);
  if (f.dxf()) {
    f.int16(70, layoutFlags);
    f.int16(71, tabOrder_);
    f.rawPoint2d(10, limMin);
    f.rawPoint2d(11, limMax);
    f.point(12, insBase);
    f.point(14, extMin);
    f.point(15, extMax);
    f.real(146, elevation);
    f.point(13, ucsOrigin);
    f.vector(16, ucsXAxis);
    f.vector(17, ucsYAxis);
    f.int16(76, ucsOrthographicType);
    f.ref(330, block_, OdDbFields::kSoftPointer);
    f.ref(331, lastActiveViewport, OdDbFields::kSoftPointer);
    f.ref(345, namedUcs, OdDbFields::kHardPointer);
    f.ref(346, baseUcs, OdDbFields::kHardPointer);
    return;
  }
  f.int32(71, tabOrder_);
  f.int16(70, layoutFlags);
  f.point(13, ucsOrigin);
  f.rawPoint2d(10, limMin);
  f.rawPoint2d(11, limMax);
  f.point(12, insBase);
  f.vector(16, ucsXAxis);
  f.vector(17, ucsYAxis);
  f.real(146, elevation);
  f.int16(76, ucsOrthographicType);
  f.point(14, extMin);
  f.point(15, extMax);
  // On reading, the count in the file replaces n. Before 2004 neither count nor list is stored, so
  // a layout read from such a file leaves viewports() with the order of the block.
  int64_t n = int64_t(viewports_.size());
  if (f.since(OdDb::kR2004)) f.int32(0, n);
  f.ref(330, block_, OdDbFields::kSoftPointer);
  f.ref(331, lastActiveViewport, OdDbFields::kSoftPointer);
  f.ref(346, baseUcs, OdDbFields::kHardPointer);
  f.ref(345, namedUcs, OdDbFields::kHardPointer);
  if (f.since(OdDb::kR2004))
    f.listItems(0, n, viewports_,
                [&](OdDbObjectId& id) { f.ref(0, id, OdDbFields::kSoftPointer); });
}

void OdDbLayout::afterLoad() {
  // Older files tell only from a layout which block is its own.
  auto* block = block_.get<OdDbBlockTableRecord>();
  if (block && !block->isLayout()) block->setLayoutId(objectId());
  int number = 0;
  for (OdDbObjectId id : viewports()) {
    ++number;
    auto* viewport = id.get<OdDbViewport>();
    // A number that is already there stays but still counts: 0, 5, 0 becomes 1, 5, 3.
    if (viewport->number() == 0) viewport->setNumber(number);
  }
}

void OdDbLayout::completeViewports() {
  // The old list still decides which viewport comes first, since viewports() looks at it before
  // the result replaces it. For the model the list becomes empty.
  viewports_ = viewports();
  // An active viewport that can still be found is kept.
  if (lastActiveViewport.get<OdDbObject>() || !block_.isValid()) return;
  const OdDbDatabase& db = *block_.database();
  const bool isModel = block_ == db.getModelSpaceId();
  lastActiveViewport = isModel              ? db.table(OdDbFields::kViewports)->getAt("*Active")
                       : viewports_.empty() ? OdDbObjectId()
                                            : viewports_.front();
}

std::vector<OdDbObjectId> OdDbLayout::viewports() const {
  std::vector<OdDbObjectId> found;
  const auto* block = block_.get<OdDbBlockTableRecord>();
  // The model has many entities, and none of these.
  if (!block || block_ == block->database()->getModelSpaceId()) return found;
  for (OdDbObjectId id : block->entities())
    if (id.stub()->object->isA() == OdDbViewport::rxClass()) found.push_back(id);
  if (viewports_.empty()) return found;
  const auto sheet = std::find(found.begin(), found.end(), viewports_.front());
  // Moves just the sheet to the front and keeps the order of the rest: a, b, S, c becomes S, a, b,
  // c.
  if (sheet != found.end()) std::rotate(found.begin(), sheet, sheet + 1);
  return found;
}
