// The drawing of one segment of an angular dimension: its arc, its terminators and its text.
#pragma once

#include "dgn/source/dimensions/OdDgDimDrawing.h"

struct OdDgDimArcSegment {
  OdGePoint3d center;
  OdGeVector3d start, end;  // from the centre, as long as the radius
  OdGeVector3d normal;      // angles run from start to end about it
  OdDgDimDrawing::Reading reading;
  const OdDgDimTextDraw* text = nullptr;
  int textNumber = 0;
  OdDgDimPoint::Justification justification = OdDgDimPoint::kCenter;
  double offsetAlong = 0, offsetAcross = 0;  // of the text
  bool isFirst = false;
  bool isFullCircle = false;  // where start and end are the same
};

class OdDgDimArcSegmentDraw {
 public:
  OdDgDimArcSegmentDraw(const OdDgDimDrawing& drawing, const OdDgDimArcSegment& segment);
  void draw();

 private:
  struct Frame {
    OdGePoint3d origin;
    OdGeVector3d x, y;
    bool isTurned = false;  // so that it can be read
  };
  struct Gap {
    double from, to;  // angles
  };
  void drawAlignedText();
  void drawTextInArc(double textArc);
  void drawTextBeyondArc(double textArc);
  void drawTextWithLeader(OdDgDimLeader& leader, double textArc);
  void drawHorizontalText();
  double placeHorizontalText(std::optional<Gap>& gap);
  OdGePoint3d horizontalTextOrigin(double at) const;
  void drawHorizontalTextWithLeader(OdDgDimLeader& leader, double at);

  void decideFit(double textArc);
  void settleLeader(OdDgDimLeader& leader);
  Frame readable(const OdGePoint3d& origin, const OdGeVector3d& x) const;
  void drawText(const Frame& frame);
  void drawLeader(const OdDgDimLeader& leader, const Frame& frame);
  enum Side { kInside, kOutside, kStraight };
  void drawTerminators(Side side) const;
  void drawOuterArcs() const;
  void drawArc(double from, double to) const;
  void drawArcAround(double gapStart, double gapEnd) const {
    drawArc(0, std::min(gapStart, sweep_));
    drawArc(std::max(gapEnd, 0.0), sweep_);
  }
  std::optional<Gap> findTextGap(double at) const;
  std::optional<double> findTextExit(double corner, bool forwards) const;

  OdGeVector3d direction(double angle) const { return start_.rotateBy(angle, s_.normal); }
  OdGeVector3d tangent(double angle) const { return turnedLeft(direction(angle), s_.normal); }
  OdGePoint3d at(double angle, double further = 0) const {
    return s_.center + direction(angle) * (radius_ + further);
  }

  const OdDgDimDrawing& d_;
  const OdDgDimArcSegment& s_;
  const double radius_;
  const OdGeVector3d start_;
  const double sweep_, length_;
  const double textWidth_, textHeight_, margin_, lift_, minimumLeader_;
  const int textLocation_;
  const bool isDouble_, hasLineBetween_;
  int justification_;
  bool isTextInside_ = true, areTerminatorsInside_ = true;
};
