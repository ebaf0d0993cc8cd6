// B-spline curves and surfaces. Their poles, knots, weights and boundaries are elements of their
// own in the file and part of one record here. Knots, weights and boundary parameters lie between 0
// and 1.
#pragma once

#include "dgn/source/v7reader/records/CRecHeader.h"

using IsffFractions = OdArray<int32_t>;  // 2147483647 is 1
inline double isffFraction(const IsffFractions& values, int i) { return values[i] / kIsffWhole; }
void setIsffFraction(IsffFractions& values, int i, double v);  // beyond -1 and 1: eInvalidInput

class CIsffBSplinePoles : public CDispHeader {  // type 21
 public:
  CIsffBSplinePoles() : CDispHeader(OdDgType::kBSplinePoles << 8) {}
  OdGePoint3dArray points;
  // How many to read, as the header of a curve says; the rows of a surface say it themselves.
  int announced = -1;

 protected:
  void layout(CIsffStream& s) override;
};

class CIsffBSpline : public CDispHeader {
 protected:
  using CDispHeader::CDispHeader;

  // A component by its class: reads it when it comes next, else leaves that element to others and
  // answers false; writes it with the level, range and symbology of the B-spline.
  static bool readNext(CIsffInStream& s, CDispHeader& component);
  void writeComponent(CIsffOutStream& s, CDispHeader& component) const;
  // The same for knots (type 26) and weights (28), of which the B-spline knows the number.
  static bool readFractions(CIsffInStream& s, int type, int count, IsffFractions& values);
  void writeFractions(CIsffOutStream& s, int type, const IsffFractions& values) const;
};

// Type 27.
class CIsffBSplineCurve : public CIsffBSpline {
 public:
  explicit CIsffBSplineCurve(uint16_t header) : CIsffBSpline(header) {}

  int getOrder() const { return (flags_ & 15) + 2; }
  void setOrder(int order) { flags_ = uint16_t((flags_ & ~15) | ((order - 2) & 15)); }
  bool isCurveDisplayed() const { return flags_ & 0x10; }
  void setCurveDisplayed(bool on) { setFlag(0x10, on); }
  bool isPolygonDisplayed() const { return flags_ & 0x20; }
  void setPolygonDisplayed(bool on) { setFlag(0x20, on); }
  bool isRational() const { return flags_ & 0x40; }
  void setRational(bool on) { setFlag(0x40, on); }
  bool isClosed() const { return flags_ & 0x80; }
  void setClosed(bool on) { setFlag(0x80, on); }
  int getCurveType() const { return flags_ >> 8; }
  void setCurveType(int type) { flags_ = uint16_t((flags_ & 0xFF) | type << 8); }

  // Only the interior knots.
  int getKnotCount() const { return knots_.size(); }
  void setKnotCount(int n) { knots_.resize(n); }
  double getKnot(int i) const { return isffFraction(knots_, i); }
  void setKnot(int i, double v) { setIsffFraction(knots_, i, v); }

  int getPoleCount() const { return poles_.points.size(); }
  void setPoleCount(int n) { poles_.points.resize(n); }
  const OdGePoint3d& getPole(int i) const { return poles_.points[i]; }
  // Beyond the last pole a closed curve counts on from the first; an open one means the last.
  void setPole(int i, const OdGePoint3d& p);

  int getWeightCount() const { return weights_.size(); }
  void setWeightCount(int n) { weights_.resize(n); }
  double getWeight(int i) const { return isffFraction(weights_, i); }
  void setWeight(int i, double v) { setIsffFraction(weights_, i, v); }

 protected:
  void layout(CIsffStream& s) override;
  void readComponents(CIsffInStream& s) override;
  void writeComponents(CIsffOutStream& s) override;

 private:
  void setFlag(int bit, bool on) { flags_ = uint16_t(on ? flags_ | bit : flags_ & ~bit); }
  uint16_t flags_ = 0x11;
  CIsffBSplinePoles poles_;
  IsffFractions knots_, weights_;
  uint16_t announcedKnots_ = 0;
};

// Type 24. The poles lie in rows along u.
class CIsffBSplineSurface : public CIsffBSpline {
 public:
  explicit CIsffBSplineSurface(uint16_t header) : CIsffBSpline(header) {}

  enum Flag : uint16_t {
    kSurfaceDisplayed = 0x400,
    kNetDisplayed = 0x800,
    kRational = 0x1000,
    kClosedU = 0x2000,
    kClosedV = 0x4000,
  };
  int getOrderU() const { return (flagsU_ & 15) + 2; }
  int getOrderV() const { return (flagsV_ & 15) + 2; }
  // Below the flags, the order in u has bits 0 to 4, and that in v bits 5 to 9.
  uint16_t getFlags() const;
  void setFlags(uint16_t flags);

  ISFF_VALUE(uint16_t, ruleLinesU_, getRuleLinesU, setRuleLinesU)
  ISFF_VALUE(uint16_t, ruleLinesV_, getRuleLinesV, setRuleLinesV)

  void setRuleLines(uint16_t u, uint16_t v) {
    ruleLinesU_ = u;
    ruleLinesV_ = v;
  }

  struct Counts {
    int u, v;
  };
  Counts getPoleCounts() const { return {row(0).poles.points.size(), int(rows_.size())}; }
  void setPoleCounts(int u, int v);
  const OdGePoint3d& getPole(int u, int v) const { return row(v).poles.points[u]; }
  void setPole(int u, int v, const OdGePoint3d& p) { row(v).poles.points[u] = p; }
  double getWeight(int u, int v) const;  // 1 when the surface has none
  void setWeight(int u, int v, double w) { setIsffFraction(row(v).weights, u, w); }

  Counts getKnotCounts() const { return {knotsU_.size(), knotsV_.size()}; }
  void setKnotCounts(int u, int v) { knotsU_.resize(u), knotsV_.resize(v); }
  double getKnotU(int i) const { return isffFraction(knotsU_, i); }
  double getKnotV(int i) const { return isffFraction(knotsV_, i); }
  void setKnotU(int i, double v) { setIsffFraction(knotsU_, i, v); }
  void setKnotV(int i, double v) { setIsffFraction(knotsV_, i, v); }

  // Loops in the surface's parameters.
  int getBoundaryCount() const { return boundaries_.size(); }
  void setBoundaryCount(int n) { boundaries_.resize(n); }
  int getBoundaryVertexCount(int b) const { return boundaries_[b].size() / 2; }
  void setBoundaryVertexCount(int b, int n) { boundaries_[b].resize(2 * n); }
  OdGePoint2d getBoundaryVertex(int b, int i) const;
  void setBoundaryVertex(int b, int i, const OdGePoint2d& uv);

 protected:
  void layout(CIsffStream& s) override;
  void readComponents(CIsffInStream& s) override;
  void writeComponents(CIsffOutStream& s) override;

  uint16_t ruleLinesU_ = 0;
  uint16_t ruleLinesV_ = 0;

 private:
  struct Row {
    CIsffBSplinePoles poles;
    IsffFractions weights;
  };
  const Row& row(int v) const;
  Row& row(int v) { return const_cast<Row&>(std::as_const(*this).row(v)); }

  uint16_t flagsU_ = 0, flagsV_ = 0;  // as those of a curve
  std::vector<Row> rows_;
  IsffFractions knotsU_, knotsV_;
  OdArray<IsffFractions> boundaries_;
  uint16_t announcedKnotsU_ = 0, announcedKnotsV_ = 0, announcedRows_ = 0, announcedBoundaries_ = 0;
};
