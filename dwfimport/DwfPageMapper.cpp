/*
 * Turns logical coordinates of a 2D stream into drawing coordinates and gives the layout its
 * paper. Points go through the page matrix while one is active, and otherwise through an offset
 * and a scale that fitToPaper derives from the measured extents. Extents, paper and units have to
 * be collected before setupPage and fitToPaper use them. placeMainResource or usePaperUnits sets
 * the saved matrix, from which placeResource then builds the page matrix of each resource.
 */
#include "dwfimport/DwfPageMapper.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbLayout.h"

namespace TD_DWF_IMPORT {

namespace {
constexpr double kMargin = 0.95;
constexpr double kMillimetersPerInch = 25.4;
// 25.4 / 1200 is about 0.0212 mm, or 2.1 hundredths.
constexpr double kUsualWeightUnit = 2.11;  // of streams with 1200 units to the inch
}  // namespace

OdGeMatrix3d matrixFromRows(const std::array<double, 16>& rows) {
  OdGeMatrix3d m;
  // Rows of the file become columns here, so number 12, the x translation, lands in row 0, column
  // 3.
  for (int i = 0; i < 16; ++i) m(i % 4, i / 4) = rows[size_t(i)];
  return m;
}

OdGePoint3d DwfPageMapper::toDrawingPoint(const WT_Logical_Point& p) const {
  if (matrixActive_) return pageMatrix_ * OdGePoint3d(p.x, p.y, 0);
  // The offset is in logical units and is added before scaling: x = 300 with offset -100 and scale
  // 0.5 gives 100.
  return {(p.x + offsetX_) * scale_, (p.y + offsetY_) * scale_, 0};
}

double DwfPageMapper::toDrawingAngle(uint16_t logical) const {
  // The turn is the direction in which the page matrix sends the x axis.
  const double turn = matrixActive_ ? std::atan2(pageMatrix_(1, 0), pageMatrix_(0, 0)) : 0;
  return w2dRadians(logical) + (std::fabs(turn) > kGeTol ? turn : 0);
}

double DwfPageMapper::lineWeightUnit() const {
  const double millimeters = unitOnPaper_ * (paperUnits_ == kInches ? kMillimetersPerInch : 1);
  // A transform that makes a unit a millimetre or more says nothing about the paper.
  return millimeters > 0 && millimeters < 1 ? millimeters * 100 : kUsualWeightUnit;
}

void DwfPageMapper::updateExtents(const WT_Drawable& drawable, const WT_Rendition& rendition) {
  if (!rendition.visibility.on) return;
  const WT_Logical_Box box = drawable.bounds();
  if (clipBox_.isEmpty() || clipBox_.contains(box)) extents_.add(box);
}

void DwfPageMapper::setPaper(double width, double height, Units units) {
  // Written as a negated test, so that NaN is refused along with zero and negative sizes.
  if (!(width > 0 && height > 0)) return;
  paperWidth_ = width;
  paperHeight_ = height;
  paperUnits_ = units;
}

void DwfPageMapper::setUnits(const WT_Units& units) {
  if (matrixActive_) return;
  const OdGeMatrix3d transform = matrixFromRows(units.transform);
  // An identity doesn't count as a transform, so a later units object can still decide.
  if (transform.isIdentity()) return;
  // The stream's transform leads from drawing units to logical ones; points need the way back.
  transform.inverse(pageMatrix_);
  matrixActive_ = true;
}

void DwfPageMapper::setupPage(OdDbDatabase& database, OdDbLayout& layout, double width,
                              double height, Units units) {
  if (paperUnits_ == kNotFixed) {
    paperWidth_ = width;
    paperHeight_ = height;
    paperUnits_ = units;
  }
  const bool metric = paperUnits_ == kMillimeters;
  const double toMillimeters = metric ? 1 : kMillimetersPerInch;
  // The plotter of DWF files has paper of every size, so no sheet is ever turned.
  layout.plotConfiguration = "DWF6 ePlot.pc3";
  // The name and the limits use the paper's own units, while the layout stores millimetres. A
  // sheet of 11 by 8.5 inches is named "User_(11.00_x_8.50_Inches)" and stored as 279.4 by 215.9.
  layout.paperSizeName =
      odFormat("User_(%.2f_x_%.2f_%s)", paperWidth_, paperHeight_, metric ? "MM" : "Inches");
  layout.paperWidth = paperWidth_ * toMillimeters;
  layout.paperHeight = paperHeight_ * toMillimeters;
  layout.plotRotation = 0;
  database.set(&OdDbHeader::MEASUREMENT, metric);
  database.set(&OdDbHeader::INSUNITS, metric ? 4 : 1);  // unless the stream names others
  layout.plotPaperUnits = metric ? 1 : 0;

  layout.limMin = {};
  layout.limMax = {paperWidth_, paperHeight_};
  // Two of the layouts have their limits in the header as well.
  const OdDbObjectId block = layout.getBlockTableRecordId();
  if (block == database.getModelSpaceId()) {
    database.set(&OdDbHeader::LIMMIN, layout.limMin);
    database.set(&OdDbHeader::LIMMAX, layout.limMax);
  } else if (block == database.getPaperSpaceId()) {
    database.set(&OdDbHeader::PLIMMIN, layout.limMin);
    database.set(&OdDbHeader::PLIMMAX, layout.limMax);
  }
}

void DwfPageMapper::fitToPaper(const OdDbDatabase& database, const OdDbLayout& layout) {
  double width = layout.paperWidth, height = layout.paperHeight;
  // Odd rotations are quarter turns, which swap the sides.
  if (layout.plotRotation & 1) std::swap(width, height);
  if (!database.header().MEASUREMENT) {
    width /= kMillimetersPerInch;
    height /= kMillimetersPerInch;
  }
  if (matrixActive_) {
    const OdGePoint3d origin = pageMatrix_ * OdGePoint3d();
    const OdGePoint3d x = pageMatrix_ * OdGePoint3d(1, 0, 0),
                      y = pageMatrix_ * OdGePoint3d(0, 1, 0);
    // The matrix is kept only if it leaves the page level, with both axes at the height of the
    // origin. Lengths then scale as the x axis does; otherwise the matrix is dropped and the
    // drawing is fitted.
    if (std::fabs(x.z - origin.z) <= kGeTol && std::fabs(y.z - origin.z) <= kGeTol) {
      scale_ = x.distanceTo(origin);
      return;
    }
    matrixActive_ = false;
    pageMatrix_ = {};
  }
  if (extents_.isEmpty()) {
    scale_ = kMargin * std::min(width, height);
    return;
  }
  const double dx = double(extents_.max.x) - extents_.min.x,
               dy = double(extents_.max.y) - extents_.min.y;
  // A single point is shown as if it were one unit large.
  scale_ = kMargin * std::min(width / std::max(dx, 1.0), height / std::max(dy, 1.0));
  const auto centred = [this](double paper, double span, int32_t min, int32_t max, double& offset) {
    // A drawing that already lies on the paper stays where it is. Otherwise, with paper 100, scale
    // 0.095 and x from -200 to 800, the offset is (1052.6 - 1000) / 2 + 200 = 226.3, which leaves
    // 2.5 on either side.
    if (min < 0 || paper / scale_ < max) offset = (paper / scale_ - span) * 0.5 - min;
  };
  centred(width, dx, extents_.min.x, extents_.max.x, offsetX_);
  centred(height, dy, extents_.min.y, extents_.max.y, offsetY_);
}

void DwfPageMapper::placeMainResource(const OdGeMatrix3d& transform) {
  if (!matrixActive_) return;
  OdGeMatrix3d back;
  if (transform.inverse(back)) {
    // Of a plotted layout the stream has the layout's own units, which begin at the printable
    // area's corner. On the new sheet everything lies where it lay on the paper.
    const OdGeMatrix3d toPaper = transform * pageMatrix_.inverse();
    const bool isPaper = toPaper.axis(0).isEqualTo(OdGeVector3d::kXAxis, 0.01) &&
                         toPaper.axis(1).isEqualTo(OdGeVector3d::kYAxis, 0.01);
    // If a drawing unit is a paper unit, only the shift is dropped. Otherwise the matrix leads
    // from paper back to logical units and on to the drawing, so that placeResource with the same
    // transform restores the original page matrix.
    pageMatrix_ = isPaper ? OdGeMatrix3d() : pageMatrix_ * back;
  }
  savedMatrix_ = pageMatrix_;
}

bool DwfPageMapper::isOnPaper(const OdGeMatrix3d& transform, double width, double height) const {
  if (extents_.isEmpty() || transform.isSingular()) return false;
  const OdGePoint3d min = transform * OdGePoint3d(extents_.min.x, extents_.min.y, 0);
  const OdGePoint3d max = transform * OdGePoint3d(extents_.max.x, extents_.max.y, 0);
  constexpr double kBeside = 0.5, kLeast = 0.01;  // of the paper
  // On paper 297 wide, from -148.5 to 445.5 is accepted. Either end may be the smaller one, as the
  // transform can mirror.
  const auto fits = [](double from, double to, double size) {
    return std::min(from, to) >= -kBeside * size && std::max(from, to) <= (1 + kBeside) * size;
  };
  return fits(min.x, max.x, width) && fits(min.y, max.y, height) &&
         min.distanceTo(max) >= kLeast * std::max(width, height);
}

void DwfPageMapper::usePaperUnits() {
  savedMatrix_ = {};
  matrixActive_ = true;
}

void DwfPageMapper::placeResource(const OdGeMatrix3d& transform) {
  // Taken from the resource's transform alone, since line weights depend on the paper and not on
  // drawing units.
  unitOnPaper_ = transform.axis(0).length();
  // Starting from the saved matrix keeps the transforms of successive resources from piling up.
  pageMatrix_ = savedMatrix_;
  if (!transform.isSingular()) pageMatrix_ = pageMatrix_ * transform;
}

}  // namespace TD_DWF_IMPORT
