/*
 * Appends converted entities to the current block of the drawing and gives them colour, line type,
 * weight, layer, group and links from the stream's rendition. The database has to be set first and
 * then a layout, before a stream starts or an entity is appended. Layer and node numbers lead
 * through maps to database ids, and startStream empties these maps because the next stream may use
 * the same numbers for something else. Colour rules stay in force until they are set again.
 */
#include "dwfimport/DwfEntityWriter.h"

#include "dwfimport/DwfImport.h"
#include "dwfimport/DwfPageMapper.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbGroup.h"
#include "kit/database/OdDbHyperlink.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DWF_IMPORT {

void DwfEntityWriter::setColorRules(bool preserveColorIndices, const DwfPalette* palette) {
  preserveColorIndices_ = preserveColorIndices;
  palette_.clear();
  // Turns the table round, from colour to index. Entry 0 is left out, and of two entries with one
  // colour the higher index stays.
  if (palette)
    for (int i = 1; i < 256; ++i) palette_[palette->colors[i]] = i;
}

void DwfEntityWriter::setCurrentLayout(OdDbObjectId layout) {
  database_->setCurrentLayout(layout);
  layout_ = layout;
  // Reads layout_, so it has to follow the assignment above.
  setCurrentBlock(currentLayout().getBlockTableRecordId());
}

OdDbLayout& DwfEntityWriter::currentLayout() const {
  return *OdSmartPtr<OdDbLayout>(layout_.safeOpenObject());
}

OdDbBlockTableRecord& DwfEntityWriter::currentBlock() const {
  return *OdSmartPtr<OdDbBlockTableRecord>(block_.safeOpenObject());
}

void DwfEntityWriter::setEntityProperties(OdDbEntity& entity, const WT_Rendition& rendition,
                                          OdDbObjectId linetype) {
  // Comes first because the group takes the id that appending gives.
  const OdDbObjectId id = currentBlock().appendOdDbEntity(&entity);
  if (OdDbGroup* group = group_.get<OdDbGroup>()) group->append(id);
  if (!rendition.url.items.empty()) {
    std::vector<OdDbHyperlink> links;
    for (const WT_URL::Item& item : rendition.url.items)
      links.push_back({item.address, item.friendlyName, {}});
    OdDbEntityHyperlinkPE::cast(&entity)->setHyperlinks(&entity, links);
  }
  entity.setColor(colorOf(rendition));
  entity.setVisible(rendition.visibility.on);
  entity.setLinetype(linetype);
  // Lines of one pattern share the line type of the first, however long theirs is.
  const auto* dashes = linetype.get<OdDbLinetypeTableRecord>();
  // A pattern of length 0 has nothing to scale and would be a divisor of 0. A wanted length of 6
  // drawing units over a pattern 3 long gives a scale of 2.
  if (dashes && dashes->patternLength() > 0)
    entity.setLinetypeScale(page_.toDrawingLength(rendition.lineStyle.patternScale) /
                            dashes->patternLength());
  entity.setLineWeight(lineWeightFromRendition(rendition, page_));
  const auto layer = layers_.find(rendition.layer.number);
  // A number that setCurrentLayer has not met in this stream falls back to layer 0.
  entity.setLayer(layer == layers_.end() ? database_->getLayerZeroId() : layer->second);
}

OdCmColor DwfEntityWriter::colorOf(const WT_Rendition& rendition) const {
  if (!rendition.colorSet) return OdCmColor();
  const WT_Color& c = rendition.color;
  // An index says the same in a drawing only where the stream brought the palette of drawings
  // along. With the usual one of streams, 0 is black and 40 green; in drawings that is "by block"
  // and orange.
  if (preserveColorIndices_ && c.index > 0 && c.index < 256 &&
      OdCmColor::paletteRgb(c.index) == (c.rgba.value() & 0xFFFFFF))
    return OdCmColor::index(c.index);
  // The keys have red in the low byte, so 0xFF102030 is looked up as 0x302010.
  const auto known = palette_.find(uint32_t(swapRedBlue(c.rgba.value())));
  if (known != palette_.end()) return OdCmColor::index(known->second);
  // Index 7 is shown black or white, whichever contrasts with the background. Over a white fill it
  // could turn white on a dark screen, so true black stays there.
  const bool isBlack = !c.rgba.r && !c.rgba.g && !c.rgba.b;
  return isBlack && !isOnWhite_ ? OdCmColor::index(7)
                                : OdCmColor::rgb(c.rgba.r, c.rgba.g, c.rgba.b);
}

void DwfEntityWriter::setCurrentLayer(const WT_Layer& layer) {
  const auto known = layers_.find(layer.number);
  if (known != layers_.end()) {
    database_->set(&OdDbHeader::CLAYER, known->second);
    return;
  }
  OdString name = odDbValidName(layer.name);
  if (name == "0") {
    layers_[layer.number] = database_->getLayerZeroId();
    return;
  }
  if (name.isEmpty()) name = odFormat("$TD_AUDIT_GENERATED_%d", layer.number);
  const OdDbObjectId id = database_->recordNamed(OdDbFields::kLayers, name);
  layers_[layer.number] = id;
  database_->set(&OdDbHeader::CLAYER, id);
}

void DwfEntityWriter::setCurrentNode(int32_t number, const OdString& name) {
  group_ = {};
  if (number == -1) return;
  // A number new to this stream makes a null entry here, which is filled through the reference.
  // Later calls with that number find the group and ignore the name.
  OdDbObjectId& known = groups_[number];
  if (known.isNull()) {
    OdDbDictionary* groups = database_->dictionaryNamed("ACAD_GROUP");
    OdString key = odDbValidName(name);
    // A name that is empty or taken gives way to a numbered one: node 5 becomes Node5, or Node6 if
    // that exists too. The 64 bits let n count on past the largest node number.
    for (int64_t n = number; key.isEmpty() || groups->has(key); ++n)
      key = QStringLiteral("Node%1").arg(n);
    known = groups->setAt(key, odNew<OdDbGroup>());
  }
  group_ = known;
}

void DwfEntityWriter::startStream() {
  setCurrentBlock(currentLayout().getBlockTableRecordId());
  layers_.clear();
  groups_.clear();
  group_ = {};
}

int lineWeightFromRendition(const WT_Rendition& rendition, const DwfPageMapper& page) {
  static constexpr int kWeights[] = {0,  5,  9,  13, 15, 18,  20,  25,  30,  35,  40,  50,
                                     53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211};
  const double x = rendition.lineWeight.weight * page.lineWeightUnit();
  int nearest = 0;
  // On a tie the lighter weight stays: 19 is as far from 18 as from 20 and gives 18. Anything
  // above 211 gives 211, and negative values give 0.
  for (int w : kWeights)
    if (std::fabs(x - w) < std::fabs(x - nearest)) nearest = w;
  return nearest;
}

int32_t swapRedBlue(uint32_t color) {
  return int32_t((color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF));
}

// The counter is left one past the number used, so the next call doesn't try the same names again.
// With the counter at 3 and number 3 taken, the name gets 4 and the counter becomes 5.
OdString uniqueSymbolName(const OdString& prefix, const OdDbSymbolTable& table, int& counter) {
  OdString name;
  do {
    name = prefix + OdString::number(counter++);
  } while (table.has(name));
  return name;
}

}  // namespace TD_DWF_IMPORT
