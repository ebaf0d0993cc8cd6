/*
 * Keeps the record of a cell and carries out what is done to the group as a whole. Before a file
 * is written, prepareRecordOwn renews the class map, the range and the solid's store; fields then
 * passes the record through the filer in a fixed order. The placement is split between origin_ and
 * transformation_, so code that changes it has to strip the translation from the matrix. Flat
 * cells flatten their matrices first. Whether a cell is an area, which way it faces and which
 * subtype it has is worked out from its elements, linkages and attributes when asked.
 */
#include "dgn/source/cells/OdDgCellHeader.h"

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/xattributes/OdDgAnnotationCellXAttribute.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

ODDG_DEFINE_2D_AND_3D(OdDgCellHeader)
ODRX_DEFINE(OdDgAnnotationCellHeader2d)
ODRX_DEFINE(OdDgAnnotationCellHeader3d)

namespace {

// A bit of flags_. getSpecialSubType goes by this bit but isAnnotationCell by the attribute, so
// setAnnotationCell must change both.
constexpr uint16_t kAnnotationCell = 0x1;

// A cell, seen from its own coordinate system.
struct InFrame : OdGiDrawable {
  InFrame(const OdDgElement& owner, const OdGeMatrix3d& toFrame) : owner_(owner), m_(toFrame) {}
  bool worldDraw(OdGiWorldDraw& draw) const override {
    const OdGiPushedTransform pushed(draw.geometry(), m_);
    owner_.components()->forEach(kOdDgForRead, [&](OdDgElement& e) { draw.geometry().draw(&e); });
    return true;
  }

 private:
  // Both are references: an InFrame may not outlive the cell or the matrix. measure makes it for a
  // single call.
  const OdDgElement& owner_;
  const OdGeMatrix3d& m_;
};

OdGeMatrix3d withoutOrigin(OdGeMatrix3d m) {
  for (int row = 0; row < 3; ++row) m(row, 3) = 0;
  return m;
}

OdGeMatrix3d flattened(OdGeMatrix3d m) {
  // Row and column 2 become those of the identity, so z passes through unchanged and adds nothing
  // to x and y. A move by (5, 6, 7) becomes one by (5, 6, 0).
  for (int i = 0; i < 4; ++i) m(2, i) = m(i, 2) = i == 2;
  return m;
}

}  // namespace

OdDgCellHeader::OdDgCellHeader() {
  makeComplex();
  // A new box is inverted; zeros let the range read as a point until the cell is measured.
  range_.min = range_.max = {};
  header_.levelEntryId = 0;
  header_.display.properties |= DisplayBlock::kBit15 | DisplayBlock::kBit14 | DisplayBlock::kBit9;
}

void OdDgCellHeader::add(OdDgElement* element) {
  if (!hasChildAccess_) return;
  prepareWrite();
  components()->append(element);
}

// --- the record

uint16_t OdDgCellHeader::getClassMap() const { return classMapOf(*this); }

// Doesn't look into nested cells: one that comes first answers with its own color.
uint32_t OdDgCellHeader::getFirstChildColorIndex() const {
  for (OdDgElementId id : components()->ids())
    if (const auto first = id.open<OdDgGraphicsElement>()) return first->getColorIndex();
  return 0;
}

OdGeExtents3d OdDgCellHeader::measure() const {
  constexpr double kLeastVolume = 1e-6;
  OdGeExtents3d box;
  OdGeMatrix3d toFrame;
  // Drawing through the inverse placement gives a box along the cell's own axes, which for a
  // turned cell is tighter than a turned box would be. A nearly flat or tiny placement is not
  // inverted: a scale of 0.005 on all axes has a determinant of 1.25e-7, and then only the origin
  // is taken off.
  if (std::fabs(transformation_.det()) > kLeastVolume &&
      (OdGeMatrix3d::translation(origin_.asVector()) * transformation_).inverse(toFrame)) {
    OdGiContextForDgDatabase context(database());
    (void)odgiDrawnExtents(InFrame(*this, toFrame), box, &context);
    return box;
  }
  box = components()->getExtents();
  if (box.isValidExtents()) box.transformBy(OdGeMatrix3d::translation(-origin_.asVector()));
  return box;
}

void OdDgCellHeader::prepareRecordOwn(OdDgFiler::Kind kind) {
  // For other kinds of filer the range stays as it was last measured or read.
  if (kind != OdDgFiler::kFile) return;
  classMap_ = getClassMap();
  range_ = measure();
  refreshSolidStore();
}

// Serves reading and writing alike, so the order of the calls is the layout of the record.
void OdDgCellHeader::fields(OdDgFiler& f) {
  f.u16(classMap_);
  f.u16(flags_);
  point(f, range_.min);
  point(f, range_.max);

  // Laid flat, a cell keeps only its rotation; its elements have the rest.
  OdGeMatrix3d m = transformation_;
  // Works on the copy `m`, so writing a 3D cell flat leaves transformation_ as it is. The angle is
  // that of the x axis in the plane: (0, 2, 0) gives 90 degrees, and its length is lost. If x
  // stands upright, y serves: (-1, 0, 0) gives 90 degrees as well.
  const bool stores3d = f.holds3d(is3dForm());
  if (is3dForm() && !stores3d) {
    const OdGeVector3d x = m.axis(0), y = m.axis(1);
    const double angle = x.convert2d().length() > kGeTol   ? std::atan2(x.y, x.x)
                         : y.convert2d().length() > kGeTol ? std::atan2(-y.x, y.y)
                                                           : 0;
    m = OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis);
  }
  // Flat records hold four numbers row by row: i from 0 to 3 means (0,0), (0,1), (1,0), (1,1).
  if (!stores3d)
    for (int i = 0; i < 4; ++i) f.real(m(i / 2, i % 2));
  else
    f.rotationMatrix3d(m);
  if (f.reading()) transformation_ = m;
  point(f, origin_);
}

// -1 for a cell that is no detailing symbol.
static int detailingKindOf(const OdDgCellHeader& cell) {
  using namespace OdDgKind;
  static constexpr int kKinds[] = {
      -1, kSectionMarker2d, kTitleText2d, kArrowMarker2d, kDetailMarker2d, -1, -1, -1};
  for (const OdDgXAttributePtr& x :
       cell.getXAttributes(OdDgDetailingSymbolXAttribute::kHandlerId)) {
    const auto data = OdDgDetailingSymbolXAttribute::cast(x);
    if (!data || data->getDataKind() != data->kViewData) continue;
    const int kind = kKinds[data->getViewKind()];
    // Each 3D kind must directly follow its 2D kind in number, as is3dElement() adds 0 or 1. The
    // first attribute with view data decides.
    return kind < 0 ? -1 : kind + cell.is3dElement();
  }
  return -1;
}

void OdDgCellHeader::markAsAnnotationCell() { flags_ |= kAnnotationCell; }

int lightTypeFromCellName(const OdDgCellHeader& cell) {
  static constexpr const char* kLights[] = {"DISTLT", "PNTLT", "SPOTLT", "AREALT", "SKYLT"};
  const OdString name = cell.getName();
  for (size_t i = 0; i < std::size(kLights); ++i)
    if (name == kLights[i]) return int(i) + 1;
  return 0;
}

int OdDgCellHeader::getSpecialSubType() const {
  // The order decides when several apply: an OLE linkage goes before a light's name, that before
  // the annotation bit, and detailing symbols come last.
  if (findLinkage<OdDgOleLinkage>())
    return is3dElement() ? OdDgKind::kOleFrame3d : OdDgKind::kOleFrame2d;
  // The names in lightTypeFromCellName must stand in the order of the kinds from kDistantLight on:
  // "PNTLT" gives 2 and so kDistantLight + 1.
  if (const int light = is3dElement() ? lightTypeFromCellName(*this) : 0)
    return OdDgKind::kDistantLight + light - 1;
  if (flags_ & kAnnotationCell)
    return is3dElement() ? OdDgKind::kAnnotationCell3d : OdDgKind::kAnnotationCell2d;
  return detailingKindOf(*this);
}

// --- geometry

void OdDgCellHeader::setTransformation(const OdGeMatrix3d& m, bool transformComponents) {
  prepareWrite();
  transformation_ = is3dForm() ? withoutOrigin(m) : flattened(withoutOrigin(m));
  // Without this the elements would be moved too: they take the whole new matrix around the
  // origin, not its difference from the old one. Pass false when they already lie in place.
  if (!transformComponents) return;
  // Axes without length turn the elements as if they had one.
  OdGeVector3d x = transformation_.axis(0), y = transformation_.axis(1),
               z = transformation_.axis(2);
  if (x.isZeroLength() || y.isZeroLength() || z.isZeroLength()) {
    // Found once from the axes as given, before any is replaced. With x = (1, 0, 0), z = (0, 0, 1)
    // and no y, z.cross(x) supplies (0, 1, 0).
    const OdGeMatrix3d whole = rotationFromAxes(x, y.isZeroLength() ? z.cross(x) : y);
    if (x.isZeroLength()) x = whole.axis(0);
    if (y.isZeroLength()) y = whole.axis(1);
    if (z.isZeroLength()) z = whole.axis(2);
  }
  const OdGeMatrix3d placed = OdGeMatrix3d::translation(origin_.asVector()) *
                              OdGeMatrix3d::coordSystem({}, x, y, z) *
                              OdGeMatrix3d::translation(-origin_.asVector());
  const QScopedValueRollback<bool> moving(isMoving_, true);
  components()->forEach(kOdDgForWrite, [&placed](OdDgElement& e) { e.transformBy(placed); });
}

OdResult OdDgCellHeader::transformByOwn(const OdGeMatrix3d& m) {
  const OdGeMatrix3d own = is3dForm() ? m : flattened(m);
  origin_ = own * origin_;
  // The translation has gone into origin_ already and is stripped here, or it would count twice. A
  // mere move changes origin_ alone.
  transformation_ = withoutOrigin(own * transformation_);
  return eOk;
}

void OdDgCellHeader::scaleOwn(double factor) {
  // transformation_ holds ratios and no lengths, so a change of units leaves it alone.
  for (OdGePoint3d* p : {&origin_, &range_.min, &range_.max})
    *p = {p->x * factor, p->y * factor, p->z * factor};
}

bool OdDgCellHeader::getElementNormal(OdGeVector3d& normal) const {
  normal = OdGeVector3d::kZAxis;
  if (!is3dForm()) return true;
  constexpr double kDeviation = 1e-4;
  OdGePoint3dArray all;
  for (OdDgElementId id : components()->ids()) {
    const OdDgElementPtr e = id.openElement();
    if (e && e->getElementNormal(normal)) return true;
    OdGePoint3dArray points;
    if (const auto curve = OdDgCurveElement::cast(e);
        curve && curve->getStrokePoints(points, kDeviation))
      all.append(points);
  }
  // Set anew, as an element that failed above may have left something in `normal`. Fewer than two
  // points give the z axis and false.
  normal = all.size() > 1 ? computePointsNormal(all, true) : OdGeVector3d::kZAxis;
  return all.size() > 1;
}

OdResult OdDgCellHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return getGeomExtentsInPlaneOwn({}, extents);
}

OdResult OdDgCellHeader::getGeomExtentsInPlaneOwn(OdDgElementId view,
                                                  OdGeExtents3d& extents) const {
  extents = components()->getExtents(view);
  return eOk;
}

// Of several elements, every one but the first is marked as a hole.
static bool isArea(const OdDgElement& cell, int& elements) {
  bool isFirst = true, closed = true;
  cell.components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    if (!closed) return;
    const auto part = OdDgGraphicsElement::cast(&e);
    // The comparison wants no hole from the first element and a hole from each later one. A cell
    // without elements passes as closed, with a count of 0.
    closed = part && part->getElementType() != OdDgType::kMultiline && part->isClosedElement() &&
             part->getIsHole() != isFirst;
    isFirst = false;
    // A nested cell counts as two, so a single closed cell within another is enough for
    // hasClosedGeometry.
    elements += part && part->getElementType() == OdDgType::kCell ? 2 : 1;
  });
  return closed;
}

bool OdDgCellHeader::isClosedElement() const {
  int elements = 0;
  return isArea(*this, elements);
}

bool OdDgCellHeader::hasClosedGeometry() const {
  int elements = 0;
  return isArea(*this, elements) && elements > 1;
}

OdDgElementPtr OdDgCellHeader::convertTo(bool is3d) const {
  const OdDgElementPtr other = OdDgGraphicsElement::convertTo(is3d);
  // When nothing had to be converted, `other` is this very cell, and the removals below would
  // damage it.
  if (is3d || other == this) return other;
  // A solid has no place in the plane.
  other->removeLinkages(OdDgBrepLinkage::kPrimaryId);
  other->removeLinkages(kFeatureLinkage);
  // A copy, as removing changes the list that the loop would run over.
  const std::vector<OdDgElementId> ids = other->components()->ids();
  for (OdDgElementId id : ids)
    if (!id.open<OdDgGraphicsElement>()) other->components()->remove(id);
  return other;
}

OdResult OdDgCellHeader::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    if (!e.isKindOf(OdDgGraphicsElement::rxClass())) return;
    const OdDgElementPtr copy = e.clone();
    auto& part = static_cast<OdDgGraphicsElement&>(*copy);
    // Outside the cell "by cell" has nothing to refer to, so each copy gets the cell's own value.
    // The elements themselves stay unchanged.
    if (part.getColorIndex() == kDgByCell) part.setColorIndex(getColorIndex());
    if (part.getLineStyleEntryId() == kDgLineStyleByCell)
      part.setLineStyleEntryId(getLineStyleEntryId());
    if (part.getLineWeight() == kDgByCell) part.setLineWeight(getLineWeight());
    into.push_back(copy);
  });
  return eOk;
}

// --- annotation cells

bool OdDgCellHeader::isAnnotationCell() const {
  return bool(findXAttribute<OdDgAnnotationCellXAttribute>());
}

void OdDgCellHeader::setAnnotationCell(bool on) {
  prepareWrite();
  flags_ = uint16_t(on ? flags_ | kAnnotationCell : flags_ & ~kAnnotationCell);
  if (!on) return removeXAttributes(OdDgAnnotationCellXAttribute::kHandlerId);
  // Only when the attribute is lacking, so switching on twice keeps the scale.
  if (!isAnnotationCell()) setAnnotationScale(1);
}

double OdDgCellHeader::getAnnotationScale() const {
  const auto scale = findXAttribute<OdDgAnnotationCellXAttribute>();
  return scale && scale->getAnnotationScale() > 0 ? scale->getAnnotationScale() : 1;
}

void OdDgCellHeader::setAnnotationScale(double newScale) {
  prepareWrite();
  // Written this way round, the test refuses NaN along with zero and negative scales.
  if (!(newScale > 0)) return;
  // Must be found before the attribute is removed, after which the old scale would read as 1. From
  // 2 to 5 everything grows by 2.5 around the origin.
  const OdGeMatrix3d change =
      OdGeMatrix3d::scaling(OdGeScale3d(newScale / getAnnotationScale()), origin_);
  removeXAttributes(OdDgAnnotationCellXAttribute::kHandlerId);
  OdDgAnnotationCellXAttribute scale;
  scale.setAnnotationScale(newScale);
  addXAttribute(&scale);
  transformBy(change);
}
