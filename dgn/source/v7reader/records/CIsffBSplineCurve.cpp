/*
 * Reads and writes B-spline curves and surfaces together with the elements that follow them and
 * hold their knots, boundaries, poles and weights. layout() handles the header, whose counts are
 * kept in the announced members; readComponents() relies on them, so it has to come after
 * layout(). readNext() takes a following element if it has the wanted type, and writeComponent()
 * gives an element the look of its B-spline. The order in which writeComponents() puts the
 * elements out is the one readComponents() expects.
 */
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"

#include <map>

namespace {
// Knots or weights, depending on the type. The element doesn't give the number of its values, so
// count must be set before reading.
class Fractions : public CDispHeader {
 public:
  explicit Fractions(int type) : CDispHeader(uint16_t(type << 8)) {}
  IsffFractions values;
  int count = 0;  // to read

 protected:
  void layout(CIsffStream& s) override {
    CDispHeader::layout(s);
    if (s.isReading()) s.resize(values, uint64_t(count), 4);
    for (int32_t& v : values) s.longInt(v);
  }
};

class Boundary : public CDispHeader {
 public:
  explicit Boundary(uint16_t n = 0, const IsffFractions& v = {})
      : CDispHeader(OdDgType::kBSplineBoundary << 8), number(n), uv(v) {}
  uint16_t number;  // from 1
  IsffFractions uv;

 protected:
  void layout(CIsffStream& s) override {
    CDispHeader::layout(s);
    s.word(number);
    // The file counts pairs, not numbers: 6 values in uv are stored with a count of 3. uv must
    // therefore have an even length. It is emptied and refilled below, which when writing gives
    // the same values again.
    OdArray<std::array<int32_t, 2>> pairs(uv.size() / 2);
    for (int i = 0; i < uv.size(); ++i) pairs[i / 2][size_t(i % 2)] = uv[i];
    s.count<uint16_t>(pairs, 8);
    uv.clear();
    for (auto& pair : pairs)
      for (int32_t& v : pair) {
        s.longInt(v);
        uv.append(v);
      }
  }
};
}  // namespace

void setIsffFraction(IsffFractions& values, int i, double v) {
  // Cuts off towards zero: 0.5 becomes 1073741823. The test is put as a negation so that NaN fails
  // it too, and it stands before the cast, which is undefined for a value out of range.
  const double stored = std::trunc(v * kIsffWhole);
  if (!(stored >= INT32_MIN && stored <= INT32_MAX)) throw OdError(eInvalidInput);
  values[i] = int32_t(stored);
}

void CIsffBSplinePoles::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  if (s.isReading() && announced >= 0) {
    // The element's own count is read to get past it, but the number from the curve's header
    // decides.
    uint16_t ownCount = 0;
    s.word(ownCount);
    s.resize(points, uint64_t(announced), s.pointSize());
  } else {
    s.count<uint16_t>(points, s.pointSize());
  }
  refined(s, points, &CIsffStream::point);
}

// Deleted elements in front are skipped for good, even when the answer is false. The element that
// doesn't match stays unread, so the caller can try another type next.
bool CIsffBSpline::readNext(CIsffInStream& s, CDispHeader& component) {
  while (!s.isListEnd() && s.nextHeader() & kIsffDeleted) s.readElementHeader();
  if (s.isListEnd() || isffType(s.nextHeader()) != component.getType()) return false;
  s.readElementHeader();
  component.read(s);
  return true;
}

void CIsffBSpline::writeComponent(CIsffOutStream& s, CDispHeader& component) const {
  component.setLevel(getLevel());
  component.setRange(getRange());
  component.setGraphicGroup(getGraphicGroup());
  component.setSymbology(getSymbology());
  // The attribute bit has to tell of the component's own linkages, not of those of the B-spline.
  component.setProperties(uint16_t((getProperties() & ~kHasAttributes) |
                                   (component.getAttributes().empty() ? 0 : kHasAttributes)));
  component.write(s);
}

bool CIsffBSpline::readFractions(CIsffInStream& s, int type, int count, IsffFractions& values) {
  Fractions component(type);
  component.count = count;
  // With a count of 0 nothing is read and the answer is true. Otherwise false means that the
  // values are missing, and the caller's array stays as it was.
  if (!count || !readNext(s, component)) return !count;
  values = component.values;
  return true;
}

void CIsffBSpline::writeFractions(CIsffOutStream& s, int type, const IsffFractions& values) const {
  Fractions component(type);
  component.values = values;
  // No element is written for an empty list, which fits readFractions(), as that looks for none
  // when the count is 0.
  if (!values.isEmpty()) writeComponent(s, component);
}

void CIsffBSplineCurve::setPole(int i, const OdGePoint3d& p) {
  // With 4 poles, index 5 means pole 1 on a closed curve and pole 3 on an open one. The test for 0
  // keeps the remainder from dividing by it.
  if (const int n = getPoleCount()) i = isClosed() ? i % n : std::clamp(i, 0, n - 1);
  poles_.points[i] = p;
}

void CIsffBSplineCurve::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength(4);
  uint16_t poles = uint16_t(getPoleCount());
  if (!s.isReading()) announcedKnots_ = uint16_t(getKnotCount());
  for (uint16_t* v : {&flags_, &poles, &announcedKnots_}) s.word(*v);
  poles_.announced = poles;
}

void CIsffBSplineCurve::readComponents(CIsffInStream& s) {
  Fractions knots(OdDgType::kBSplineKnots);  // may be there without any
  knots.count = announcedKnots_;
  // Not by readFractions(), which would leave an element without knots unread; the poles behind it
  // would then not be found.
  if (readNext(s, knots)) knots_ = knots.values;
  if (readNext(s, poles_) && isRational() &&
      !readFractions(s, OdDgType::kBSplineWeights, getPoleCount(), weights_))
    throw OdError(eInvalidInput);
}

void CIsffBSplineCurve::writeComponents(CIsffOutStream& s) {
  writeFractions(s, OdDgType::kBSplineKnots, knots_);
  writeComponent(s, poles_);
  if (isRational()) writeFractions(s, OdDgType::kBSplineWeights, weights_);
}

uint16_t CIsffBSplineSurface::getFlags() const {
  // Orders 4 and 4 with the surface displayed give 4 + 128 + 1024 = 0x484. Bits 4 to 7 of flagsU_
  // land at 10 to 13, and bit 7 of flagsV_ at 14.
  return uint16_t(getOrderU() | getOrderV() << 5 | (flagsU_ >> 4 & 15) << 10 |
                  (flagsV_ >> 7 & 1) << 14);
}

void CIsffBSplineSurface::setFlags(uint16_t f) {
  // The reverse of getFlags(): 0x484 gives 2 for the order and 0x10 for the display, so 0x12. Bits
  // of the two members that getFlags() doesn't show are not kept; the high byte of flagsV_ becomes
  // 178.
  flagsU_ = uint16_t(((f - 2) & 15) | (f >> 10 & 15) << 4);
  flagsV_ = uint16_t((((f >> 5) - 2) & 15) | (f >> 14 & 1) << 7 | 178 << 8);
}

const CIsffBSplineSurface::Row& CIsffBSplineSurface::row(int v) const {
  if (v < 0 || v >= int(rows_.size())) throw OdError_InvalidIndex();
  return rows_[size_t(v)];
}

void CIsffBSplineSurface::setPoleCounts(int u, int v) {
  rows_.resize(size_t(v));
  for (Row& r : rows_) {
    r.poles.points.resize(u);
    // Weights get a place for each pole even if the surface isn't rational, but are written only
    // with kRational.
    r.weights.resize(u);
  }
}

double CIsffBSplineSurface::getWeight(int u, int v) const {
  // Rows are checked first because row() throws for an index that isn't there.
  return rows_.empty() || row(v).weights.isEmpty() ? 1 : isffFraction(row(v).weights, u);
}

OdGePoint2d CIsffBSplineSurface::getBoundaryVertex(int b, int i) const {
  return {isffFraction(boundaries_[b], 2 * i), isffFraction(boundaries_[b], 2 * i + 1)};
}

void CIsffBSplineSurface::setBoundaryVertex(int b, int i, const OdGePoint2d& uv) {
  setIsffFraction(boundaries_[b], 2 * i, uv.x);
  setIsffFraction(boundaries_[b], 2 * i + 1, uv.y);
}

void CIsffBSplineSurface::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength(4);
  // The number read into this local goes no further, since each row brings its own count. The test
  // is needed because getPoleCounts() asks for row 0 and would throw.
  uint16_t poles = uint16_t(rows_.empty() ? 0 : getPoleCounts().u);
  if (!s.isReading()) {
    announcedKnotsU_ = uint16_t(knotsU_.size());
    announcedKnotsV_ = uint16_t(knotsV_.size());
    announcedRows_ = uint16_t(rows_.size());
    announcedBoundaries_ = uint16_t(boundaries_.size());
  }
  for (uint16_t* v : {&flagsU_, &poles, &announcedKnotsU_, &ruleLinesU_, &flagsV_, &announcedRows_,
                      &announcedKnotsV_, &ruleLinesV_, &announcedBoundaries_})
    s.word(*v);
}

void CIsffBSplineSurface::readComponents(CIsffInStream& s) {
  // Both directions share one element, u first: with 3 and 2 announced, values 0 to 2 go to u, and
  // 3 and 4 to v. Knots, boundaries and rows are appended here, so the surface must have none
  // before.
  IsffFractions knots;
  readFractions(s, OdDgType::kBSplineKnots, announcedKnotsU_ + announcedKnotsV_, knots);
  for (int i = 0; i < knots.size(); ++i)
    (i < announcedKnotsU_ ? knotsU_ : knotsV_).append(knots[i]);

  // Boundaries come in any order, each in one element or several.
  std::map<int, IsffFractions> boundaries;
  while (announcedBoundaries_) {
    Boundary b;
    if (!readNext(s, b)) break;
    if (!b.number || b.number > announcedBoundaries_) throw OdError_InvalidIndex();
    boundaries[b.number].append(b.uv);
  }
  // The map sorts by number. Numbers that never came leave no gap: 1 and 3 become boundaries 0 and
  // 1.
  for (const auto& numbered : boundaries) boundaries_.append(numbered.second);

  for (int v = 0; v < announcedRows_; ++v) {
    Row row;
    const bool found = readNext(s, row.poles);
    if (!found && !v) return;  // a surface without poles
    // Once there is a first row, a later one that is missing is an error, and so are missing
    // weights of a rational surface.
    if (!found || (getFlags() & kRational && !readFractions(s, OdDgType::kBSplineWeights,
                                                            row.poles.points.size(), row.weights)))
      throw OdError(eInvalidInput);
    rows_.push_back(std::move(row));
  }
}

void CIsffBSplineSurface::writeComponents(CIsffOutStream& s) {
  IsffFractions knots = knotsU_;
  knots.append(knotsV_);
  writeFractions(s, OdDgType::kBSplineKnots, knots);
  for (int b = 0; b < boundaries_.size(); ++b) {
    Boundary boundary(uint16_t(b + 1), boundaries_[b]);
    writeComponent(s, boundary);
  }
  for (Row& r : rows_) {
    writeComponent(s, r.poles);
    if (getFlags() & kRational) writeFractions(s, OdDgType::kBSplineWeights, r.weights);
  }
}
