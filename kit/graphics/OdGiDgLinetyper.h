// Draws lines in the line styles of designs: their dashes, with widths and ends, and the symbols on
// them.
#pragma once

#include <map>
#include <optional>

#include "kit/graphics/OdGiDgLineSymbol.h"

class OdGiDgLineLayout;
class OdGiDgLineStyleModifiers;
struct OdGiDgWideDash;

class OdGiDgLinetyper : public OdRxObject {
  ODRX_DECLARE(OdGiDgLinetyper, OdRxObject)
  void attachDrawContext(const OdGiCommonDraw* target) { target_ = target; }
  // How closely curves are followed: as another drawing says, or by one value for each
  // OdGiDeviationType. Without either it is the target that says it.
  void attachDeviation(const OdGiCommonDraw* deviation) { deviation_ = deviation; }
  void setDeviationValues(const std::vector<double>& values) { deviations_ = values; }

  // Makes a line type the current one, and answers its OdGiLinetypeFlag. The scale grows with the
  // target's transform; a pattern that is then shorter than the criterion is too short.
  uint32_t applyLinetype(OdGiId linetype, double scale, double criterion);
  // What the current one has told.
  const OdGiDgLinetypeTraits& dgLinetypeTraits() const { return current_->traits; }
  const OdGiLinetypeTraits& nodeLinetypeTraits() const { return current_->plainTraits; }

  struct Line {
    const OdGePoint3dArray& points;  // in the world, which the target's geometry has to be in
    bool hasCorners;
    OdGeVector3d normal;
    // The points at which one segment ends and the next begins; null for all.
    const std::vector<int>* segmentEnds = nullptr;
  };
  // In the current line type, with the target's traits. False, and nothing drawn: the line is to be
  // a continuous one.
  bool draw(const Line& line);
  // What lines are to be drawn into for their pattern; null while they have none.
  OdGiGeometry* activeGeometry() const;

  // --- switches
  void turnOn() { isOn_ = true; }
  void turnOff() { isOn_ = false; }  // for those who keep the line type with their lines
  bool isOn() const { return isOn_; }
  // With the cache, a line type is asked once; without, whenever it or the scale changes.
  void cacheOn() { switchCache(true); }
  void cacheOff() { switchCache(false); }
  bool isCacheOn() const { return isCacheOn_; }
  void clearCache();
  // Circles and arcs, and other curves, are followed as closely as can be seen at any size,
  // whatever the deviation of the target.
  void setCirclesAnalytic(bool on) { circlesAnalytic_ = on; }
  bool circlesAnalytic() const { return circlesAnalytic_; }
  void setCurvesAnalytic(bool on) { curvesAnalytic_ = on; }
  bool curvesAnalytic() const { return curvesAnalytic_; }

  // The patterns that every design has keep their size on the device.
  struct Viewport {
    double linetypeScale = 1;
    double fieldWidth = 1, fieldHeight = 1;  // in the world
    double deviceWidth = 1;                  // in pixels
  };
  std::optional<Viewport> viewport;

 private:
  using Component = OdGiDgLinetypeComponent;
  using Stroke = OdGiDgLinetypeStroke;
  struct Style {
    OdGiDgLinetypeTraits traits;
    OdGiLinetypeTraits plainTraits;  // of an ordinary line type
    uint32_t flags = kOdGiLinetypeContinuous;
    double scaleRatio = 1;
    std::map<OdGiId, std::shared_ptr<const OdGiDgLineSymbol>> symbols;
  };
  // A line, or a piece of one, that a pattern is laid out on.
  struct Run {
    OdGiDgLinePath line;
    const OdGiDgLineStyleModifiers* modifiers;
    double scale;
    double before, whole;                // lengths: of the pieces before this one, and of all
    std::vector<double> borders;         // of the segments with markers, on the whole
    double widthAt(double place) const;  // as the modifiers say
  };

  struct Part;

  void switchCache(bool on);
  std::shared_ptr<const Style> load(OdGiId linetype, double scale) const;
  double componentScale(const Component& component) const;
  // What to draw. False for a line that is to be a continuous one.
  bool layOut(const Line& line, const OdGiTraits& traits, std::vector<Part>& parts) const;
  void drawPart(const Part& part) const;
  size_t markSegment(const Run& run, double at) const;  // and answers its number, from 0
  void drawPattern(const Run& run, const Component& component,
                   const OdGiDgLineLayout& layout) const;
  void drawDash(const Run& run, const Stroke& stroke, double from, double to) const;
  void emitSplit(const Run& run, const Stroke& stroke, const OdGiDgWideDash& dash) const;
  void emitDash(const OdGiDgLinePath& line, const Stroke& stroke, const OdGiDgWideDash& dash) const;
  void drawDot(const Run& run, double at) const;
  void drawSymbol(const Run& run, const Stroke& stroke, double from, double to,
                  bool isOwnLength = true) const;

  double deviation(const OdGePoint3d& at) const;

  const OdGiCommonDraw *target_ = nullptr, *deviation_ = nullptr;
  std::vector<double> deviations_;
  bool isOn_ = true, isCacheOn_ = true, circlesAnalytic_ = false, curvesAnalytic_ = false;
  std::map<OdGiId, std::shared_ptr<const Style>> cache_;
  std::shared_ptr<const Style> current_ = std::make_shared<Style>();
  OdGiId linetype_ = nullptr;
  uint32_t flags_ = kOdGiLinetypeContinuous;
  double scale_ = 1, modelScale_ = 1;  // the first has the second in it
};
