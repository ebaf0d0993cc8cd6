// Parallel lines along a row of points.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/tables/OdDgMultilineSymbology.h"

// A gap in some of the lines behind a point.
struct OdDgMultilineBreak {
  enum Flag { kToEnd = 0x4000, kFromStart = 0x8000 };
  uint32_t lines = 0;  // a bit for each
  uint32_t flags = 0;  // one of the above, or any other value: from the offset on, for the length
  double offset = 0, length = 0;
  double value = 0;  // means nothing to us
};

struct OdDgMultilinePoint {
  OdGePoint3d position;
  std::vector<OdDgMultilineBreak> breaks;
  uint32_t words[3] = {};  // mean nothing to us

  void addBreak(const OdDgMultilineBreak& gap) { breaks.push_back(gap); }
  void removeAllBreaks() { breaks.clear(); }
};

class OdDgMultiline : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgMultiline, OdDgGraphicsElement, OdDgType::kMultiline, 0)
  OdDgMultiline() { is3dAsOwner_ = true; }

  // eInvalidInput for more than 15 profiles, eInvalidIndex for more than 255 points; one that a
  // file holds with more takes more.
  const std::vector<OdDgMultilineProfile>& profiles() const { return profiles_; }
  size_t getProfilesCount() const { return profiles_.size(); }
  OdDgMultilineProfile getProfile(size_t index) const;  // eInvalidInput beyond the last
  void addProfile(const OdDgMultilineProfile& profile);
  void removeAllProfiles();
  const std::vector<OdDgMultilinePoint>& points() const { return points_; }
  size_t getPointsCount() const { return points_.size(); }
  const OdDgMultilinePoint& getPoint(size_t index) const;  // eInvalidIndex beyond the last
  void addPoint(const OdDgMultilinePoint& point);
  void removeAllPoints();

  // A profile or cap that names no level gets the element's.
  enum Cap { kStartCap, kEndCap, kJointCap };
  const OdDgMultilineSymbology& getStartCap() const { return caps_[kStartCap]; }
  void setStartCap(const OdDgMultilineSymbology& cap) { storeCap(kStartCap, cap); }
  const OdDgMultilineSymbology& getEndCap() const { return caps_[kEndCap]; }
  void setEndCap(const OdDgMultilineSymbology& cap) { storeCap(kEndCap, cap); }
  const OdDgMultilineSymbology& getJointCap() const { return caps_[kJointCap]; }
  void setJointCap(const OdDgMultilineSymbology& cap) { storeCap(kJointCap, cap); }
  double getOriginCapAngle() const { return angles_[0]; }  // between the points and the cap
  double getEndCapAngle() const { return angles_[1]; }
  void setOriginCapAngle(double angle) { setAngle(0, angle); }
  void setEndCapAngle(double angle) { setAngle(1, angle); }

  ODDG_FLAG(Closed, flags_, 1)
  ODDG_VALUE(OdGeVector3d, ZVector, normal_)
  ODDG_VALUE(uint64_t, MultilineStyleId, styleId_)
  // Which line the points lie on, where the flag says so: the middle of all (1), the one with the
  // greatest offset (2) or with the least (3).
  ODDG_FLAG(ApplyJustification, flags_, 0x8000)
  ODDG_VALUE(uint8_t, Justification, justification_)

  // The area between two lines, or between the outermost when both are the same; empty when there
  // is none. Points that are closer than the deviation count as one.
  OdGePoint3dArray getPatternBoundary(double deviation, int line, int otherLine) const;
  OdGePoint3dArray getAreaBoundary(double deviation, OdDgMultilineRange between) const override;

  std::optional<OdGePoint3d> referencePoint() const override {
    return points_.empty() ? std::nullopt : std::optional(points_[0].position);
  }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  bool getElementNormal(OdGeVector3d& normal) const override {
    normal = normal_;
    return true;
  }

 private:
  void setAngle(int which, double angle);
  void storeCap(Cap which, const OdDgMultilineSymbology& cap);

  double angles_[2] = {};
  uint8_t justification_ = 0;
  uint16_t flags_ = 0;
  uint64_t styleId_ = 0;
  OdDgMultilineSymbology caps_[3] = {{0, 0, 0, 0, 0}, {0, 0, 0, 0, 0}, {0, 0, 0, 0, 0}};
  OdGeVector3d normal_ = OdGeVector3d::kZAxis;
  std::vector<OdDgMultilineProfile> profiles_;
  std::vector<OdDgMultilinePoint> points_;
  // These mean nothing to us.
  uint32_t behindAngles_ = 0;
  uint8_t behindCount_ = 0, behindFlags_[3] = {}, behindCaps_[12] = {};
  double beforeStyle_ = 0, behindStyle_ = 0;
};
