// The drawing of one segment between two extension lines: what of its line, its terminators and its
// text has room inside, and where the rest goes.
#pragma once

#include "dgn/source/dimensions/OdDgDimDrawing.h"

struct OdDgDimSegment {
  OdGePoint3d start, end;  // of the dimension line
  OdDgDimDrawing::Reading reading;
  OdGeVector3d extensionDirection;  // from the measured points to the dimension line
  const OdDgDimTextDraw* text = nullptr;
  int textNumber = 0;
  OdDgDimPoint::Justification justification = OdDgDimPoint::kCenter;
  double offsetAlong = 0, offsetAcross = 0;  // of the text
  bool mayPushTerminatorsOut = true;
  bool isFirst = false, isLast = true;
};

class OdDgDimSegmentDraw {
 public:
  OdDgDimSegmentDraw(const OdDgDimDrawing& drawing, const OdDgDimSegment& segment);
  void draw();

 private:
  // What decideFit finds out.
  struct Fit {
    bool isTextInside = true, areTerminatorsInside = true;
    bool hasLineBetween = false;  // also when the terminators are outside
    bool extendsToText = true;
    bool textPushesTerminators = false;
    bool hasStubs = true;       // beyond the extension lines, when the text is outside
    bool hasStubsOnly = false;  // instead of the whole line
  };
  struct Frame {
    OdGePoint3d origin;
    OdGeVector3d x, y;
  };
  void drawWithTextInLine();  // or above it; the text runs along the line or horizontally
  void drawVerticalText();
  void placeText(OdDgDimLeader& leader, bool isParallel);
  void placeMovedText(OdDgDimLeader& leader);
  double distanceWithLeader() const;
  void placeTextWithLeader(OdDgDimLeader& leader);
  void placeHorizontalTextWithLeader(OdDgDimLeader& leader, bool isParallel);
  void drawBeyondEnds(const Frame& text, bool isParallel) const;
  void drawLeader(const OdDgDimLeader& leader, const Frame& frame) const;
  void measureHorizontalText();
  void decideFit(bool isInLine, bool isHorizontal);
  double computeTextPosition(int justification) const;
  Frame computeTextFrame() const;
  Frame computeHorizontalTextFrame(bool isParallel) const;

  void drawText(const Frame& frame, bool isInside, bool hasSeparator) const;
  void drawLine(const Frame* around = nullptr) const;  // but for where a text stands
  void drawStubs() const;
  void drawTerminators(bool inside) const;
  void stretch(const OdGePoint3d& from, double distance) const {
    d_.line(from, from + u_ * distance);
  }

  const OdDgDimDrawing& d_;
  const OdDgDimSegment& s_;
  const OdDgDimDrawing::Reading& reading_;
  const double length_;
  const OdGeVector3d u_, up_;  // along the dimension line, and away from the measured points
  const double textWidth_, textHeight_, margin_, lift_, minimumLeader_;
  bool isHorizontal_, isVertical_ = false;
  int textLocation_, fitMode_;
  double inlineOffset_;
  // Of the dimension line: what the text takes with its margins, and what one margin takes.
  double neededLength_, marginAlong_, thirdLength_;
  Fit fit_;
  // Of the text, from the start of the line: along it, away from it, and in its own direction.
  double along_ = 0, across_ = 0, shift_ = 0;
};
