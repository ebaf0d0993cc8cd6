// What the drawings of all dimensions are made of: lines, terminators, leaders and texts.
#pragma once

#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/dimensions/text/OdDgDimTextDraw.h"

// Somebody who has a dimension drawn to learn more than a picture tells.
class OdDgDimDrawListener {
 public:
  virtual ~OdDgDimDrawListener() = default;
  // Segments count from 0; those of ordinate dimensions in the order that they are drawn in.
  virtual bool wantsSegment(int segment) const { return true; }
  virtual void textBegins(const OdGePoint3d& origin) {}
  virtual void textEnds() {}
  struct Text {
    int number = -1;  // within the dimension
    OdGePoint3d origin;
    OdGeVector3d direction = OdGeVector3d::kXAxis;
    bool isInside = true;  // it has room in its segment
    double width = 0, height = 0;
    double valueWidth = 0;  // without the tolerance
    OdGePoint3d middle;
  };
  virtual void textDrawn(const Text& text) {}
  // What a segment measures, and where the line runs that tells it.
  struct Measure {
    int segment = 0, textNumber = 0;
    int textPoint = 0, points[2] = {};  // of the dimension: that with the texts, and the measured
    OdGePoint3d from, to;               // the places that are measured
    OdGePoint3d lineStart, lineEnd;     // of angles the ends of the arc
    OdGePoint3d center;                 // of that arc, which runs to the left around the normal
    OdGeVector3d along, up;             // the directions of the line and of the extension lines
    OdGeVector3d normal;                // towards the reader
  };
  virtual void segmentMeasured(const Measure& measure) {}
  // Of a note: the line from its last point towards its text, which may have no length.
  virtual void elbowMeasured(const OdGeVector3d& direction, double length) {}
};

// The direction, or another one for a vector without length.
inline OdGeVector3d normalizeOrDefault(OdGeVector3d v, const OdGeVector3d& otherwise) {
  return v.normalizeSafe() ? v : otherwise;
}
inline OdGeVector3d turnedLeft(const OdGeVector3d& v, const OdGeVector3d& normal) {
  return v.rotateBy(kPi / 2, normal);
}
// The angle between two lines, 0 to pi / 2.
inline double foldedAngle(const OdGeVector3d& a, const OdGeVector3d& b) {
  const double angle = a.angleTo(b);
  return std::min(angle, kPi - angle);
}

class OdDgDimDrawing {
 public:
  OdDgDimDrawing(const OdDgDimension& dimension, OdGiWorldDraw& draw,
                 OdDgDimDrawListener& listener);

  const OdDgDimension& dimension;
  OdGiWorldDraw& draw;
  OdDgDimDrawListener& listener;
  const OdDgDimGeometry geometry;
  const OdDgDimTextInfo textInfo;
  // The axes of the dimension, and of the view that it was made in.
  const OdGeMatrix3d axes, view;

  // The directions in which somebody reads who looks onto a plane from that view.
  struct Reading {
    OdGeVector3d x, y, normal;
    // Whether a text along this direction would have to be read from the other side.
    bool isBackwards(const OdGeVector3d& along) const;
  };
  Reading readingIn(const OdGeVector3d& normal) const;

  void line(const OdGePoint3d& from, const OdGePoint3d& to) const { polyline({from, to}); }
  void polyline(const std::vector<OdGePoint3d>& points) const;
  void arc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
           const OdGeVector3d& start, double sweep) const;
  // Through all points, leaving the first one and reaching the last one in these directions.
  void curve(const std::vector<OdGePoint3d>& points, const OdGeVector3d& start,
             const OdGeVector3d& end) const;
  void extensionLine(const OdGePoint3d& from, const OdGePoint3d& to, bool isAlternate) const;
  void centerMark(const OdGePoint3d& center, const OdGeVector3d& x, const OdGeVector3d& y) const;

  // The direction leads from the tip into the body.
  void terminator(uint32_t kind, const OdGePoint3d& tip, const OdGeVector3d& direction,
                  const OdGeVector3d& normal) const;

  void text(const OdDgDimTextDraw& text, int number, const OdGePoint3d& origin,
            const OdGeVector3d& direction, const OdGeVector3d& normal, bool isInside = true) const;
  // Between the two units, where there is one.
  void separator(const OdDgDimTextDraw& text, const OdGePoint3d& origin, const OdGeVector3d& x,
                 const OdGeVector3d& y) const;

 private:
  void terminatorSymbol(const OdDgDimOptionTerminators& option, OdDgDimTerminator kind,
                        const OdGePoint3d& tip, const OdGeVector3d& direction,
                        const OdGeVector3d& normal) const;
  void terminatorCell(const OdDgDimOptionTerminators& option, OdDgDimTerminator kind,
                      uint32_t color, const OdGePoint3d& tip, const OdGeVector3d& direction,
                      const OdGeVector3d& normal) const;
};

// At the start and at the end of a segment.
std::pair<uint32_t, uint32_t> segmentTerminators(const OdDgDimension& dimension, bool isFirst,
                                                 bool isLast);

// How a text that was moved off its line is joined to it.
struct OdDgDimLeader {
  // Active where the dimension has settings for it and the text lies across the line.
  OdDgDimLeader(const OdDgDimDrawing& d, double offsetAcross);
  // The leader leaves the text outwards, and goes up to the dimension line.
  void draw(const OdDgDimDrawing& d, OdGePoint3d from, const OdGeVector3d& outwards,
            const OdGeVector3d& up, const OdGePoint3d& to, const OdGeVector3d& normal) const;
  // Settles and answers isTextOnStartSide, given where the text would lie by itself.
  bool chooseSide(bool isOnStartSide) {
    return isTextOnStartSide = side ? side == kStartSide : isOnStartSide;
  }

  bool isActive = false, wasTextMoved = false;
  double elbow = 0;
  uint32_t terminator = 0, chainType = 0;
  enum Side { kAutomatic, kStartSide, kEndSide, kOverTheMiddle };
  Side side = kAutomatic;          // of the text; only straight leaders have a choice
  bool isTextOnStartSide = false;  // of the place that the leader goes to
};

// The kinds. All answer by what they draw; nothing for dimensions with too few points.
void drawLinearDimension(const OdDgDimDrawing& d);
void drawRadialDimension(const OdDgDimDrawing& d, bool isRadius);
void drawDiameterParallelDimension(const OdDgDimDrawing& d);
void drawDiameterPerpendicularDimension(const OdDgDimDrawing& d);
void drawDimensionCenterMark(const OdDgDimDrawing& d);
void drawAngularDimension(const OdDgDimDrawing& d);
void drawOrdinateDimension(const OdDgDimDrawing& d);
void drawLabelLineDimension(const OdDgDimDrawing& d);
void drawNoteDimension(const OdDgDimDrawing& d);
