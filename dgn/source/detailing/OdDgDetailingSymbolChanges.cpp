// What becomes of a symbol when its cell is moved, scaled or given another symbology.
#include <cmath>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/detailing/OdDgDetailingSymbol.h"
#include "dgn/source/elements/CDGComplexGeneral.h"

using Symbol = OdDgDetailingSymbol;

// Nothing of a flat symbol grows with Z.
static double scaleOf(const OdGeMatrix3d& m, bool is3d) {
  // A flat cell that grows to twice its size in x and y, with z left at 1, thus counts as scaled
  // by 2.
  return is3d ? m.scale() : std::max(m.axis(0).length(), m.axis(1).length());
}

static bool changesSize(double scale) { return std::fabs(scale - 1) > kGeTol; }

// A layout that grows evenly still fits, also one that another program has made.
static bool spoilsLayout(const OdGeMatrix3d& m, bool is3d) {
  // Compares the volume that the axes span with the cube of the scale. Flat axes of length 2 and 2
  // give 8 against 8 and the layout fits; 2 and 1 give 4 against 8 and it is spoilt. A size that
  // stays the same passes in any case.
  const double scale = scaleOf(m, is3d), evenly = scale * scale * scale;
  const OdGeVector3d z = is3d ? m.axis(2) : OdGeVector3d::kZAxis * scale;
  const double volume = m.axis(0).cross(m.axis(1)).dot(z);
  return changesSize(scale) && std::fabs(volume - evenly) > 1e-6 * evenly;
}

void Symbol::changeSymbology(const Change& change,
                             const std::function<void(OdDgGraphicsElement&)>& ofPart,
                             bool withTexts) {
  using namespace OdDgType;
  // The parts include texts that are watched; the busy mark keeps a new class or level from making
  // the symbol dirty.
  const QScopedValueRollback<bool> busy(isBusy_, true);
  change();
  cell().components()->forEachOf<OdDgGraphicsElement>(
      kOdDgForWrite, [&](OdDgGraphicsElement& part) {
        const int type = part.getElementType();
        if (!withTexts &&
            !odDgIsOneOf(type, {kLine, kArc, kEllipse, kLineString, kShape, kComplexShape}))
          return;
        ofPart(part);
        // The elements inside a complex shape aren't components of the cell, so the change is
        // carried on to them here.
        if (type == kComplexShape)
          part.components()->forEachOf<OdDgGraphicsElement>(kOdDgForWrite, ofPart);
      });
}

// Without making the symbol dirty.
OdResult Symbol::transformCell(const OdGeMatrix3d& m) {
  const QScopedValueRollback<bool> busy(isBusy_, true);
  // Named by its class to get past the cell's own override, which would lead back to
  // transformSymbol and here again.
  return cell().OdDgElement::transformWithAttachments(m);
}

OdResult Symbol::transformSymbol(const OdGeMatrix3d& m) {
  // On failure neither the radius nor the flag is touched.
  if (const OdResult failed = transformCell(m)) return failed;
  const double scale = scaleOf(m, cell().is3dElement());
  // The detail circle grew with the cell, so the value must follow: 3 becomes 6 under a scale of
  // 2, and the next layout draws the same circle.
  if (changesSize(scale)) detailRadius_ *= scale;
  isDirty_ |= spoilsLayout(m, cell().is3dElement());
  return eOk;
}

// A change of units. The layout has lengths of its own, so one that is due comes first.
void Symbol::scaleDetailRadius(double factor) {
  rebuildGeometry();
  detailRadius_ *= factor;
}

void Symbol::place(const Change& change, const OdGeMatrix3d& m) {
  cell().prepareWrite();
  const QScopedValueRollback<bool> busy(isBusy_, true);
  OdSmartPtr<OdDgLineString> leader;
  OdSmartPtr<OdDgLine> line;
  // What is anchored is read before the change moves it along with the rest, and put back
  // afterwards, projected on the plane that the symbol then has.
  for (int type : anchoredTypes()) {
    if (type == OdDgType::kLine) line = component<OdDgLine>(type, kOdDgForWrite);
    if (type == OdDgType::kLineString) leader = component<OdDgLineString>(type, kOdDgForWrite);
  }
  OdGePoint3dArray vertices = leader ? leader->vertices() : OdGePoint3dArray();
  const OdGePoint3d start = line ? line->getStartPoint() : OdGePoint3d();
  const OdGePoint3d end = line ? line->getEndPoint() : OdGePoint3d();
  change();
  const Frame plane = frame();
  for (OdGePoint3d& vertex : vertices) vertex = plane.projected(vertex);
  if (leader) leader->setVertices(vertices);
  if (line) shapeLine(plane.projected(start), plane.projected(end));
  // Where parts have stayed behind, they no longer meet those that moved, so the layout is due
  // whatever the matrix.
  isDirty_ |= !anchoredTypes().empty() || spoilsLayout(m, cell().is3dElement());
}

void Symbol::moveOrigin(const OdGePoint3d& origin) {
  OdGeVector3d way = origin - cell().getOrigin();
  // A flat symbol keeps its height, whatever z the new origin has.
  if (!cell().is3dElement()) way.z = 0;
  const OdGeMatrix3d move = OdGeMatrix3d::translation(way);
  place([&] { transformCell(move); }, move);
}

// Changes the flag alone; the elements keep their size.
void Symbol::setUseAnnotationScale(bool use) {
  cell().prepareWrite();
  useAnnotationScale_ = use;
}

void Symbol::setAnnotationScale(double scale) {
  cell().prepareWrite();
  if (!std::isnormal(scale)) throw OdError(eInvalidInput);
  // From 2 to 5 the symbol grows by 2.5. The new value is stored even if the factor is unusable or
  // the cell's transformation has no inverse; the elements then stay as they are.
  const double factor = scale / std::exchange(annotationScale_, scale);
  if (OdGeMatrix3d back; std::isnormal(factor) && cell().getTransformation().inverse(back))
    transformCell(OdGeMatrix3d::scaling(OdGeScale3d(factor), cell().getOrigin()));
}
