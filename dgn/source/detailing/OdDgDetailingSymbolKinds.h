// The four kinds of symbols, each in a 2D and a 3D form. A size factor tells how many text heights
// the radius of a bubble has; 0 stands for 2.5. Text nodes may be null.
#pragma once

#include "dgn/source/detailing/OdDgDetailingSymbolCell.h"

// Two texts, over and under a line from the origin.
class OdDgTitleText : public OdDgDetailingSymbol {
 public:
  DetailingSymbolType getDetailingSymbolType() const override { return kTitleText; }
  void initialize(const TextNode& upper, const TextNode& lower);

 protected:
  std::vector<int> componentTypes() const override { return {OdDgType::kLine}; }
  void layOut(const Frame& frame, const Texts& texts) override;
};
ODDG_DETAILING_SYMBOL(OdDgTitleText, OdDgKind::kTitleText2d)

class OdDgBubbleMarker : public OdDgDetailingSymbol {
 public:
  double getSizeFactor() const { return sizeFactor_; }
  void setSizeFactor(double factor) { changeValue(sizeFactor_, factor); }

 protected:
  void changeValue(double& member, double value);
};

// The same, with a bubble at the end of the line that holds two more texts.
class OdDgSectionMarker : public OdDgBubbleMarker {
 public:
  DetailingSymbolType getDetailingSymbolType() const override { return kSectionMarker; }
  void initialize(const TextNode& upper, const TextNode& lower, const TextNode& bubbleUpper,
                  const TextNode& bubbleLower, double sizeFactor);
  TextNode getBubbleUpperTextNode(OdDgOpenMode mode = kOdDgForRead) const {
    return openText(2, mode);
  }
  TextNode getBubbleLowerTextNode(OdDgOpenMode mode = kOdDgForRead) const {
    return openText(3, mode);
  }

 protected:
  std::vector<int> componentTypes() const override { return {OdDgType::kLine, OdDgType::kArc}; }
  size_t textCount() const override { return 4; }
  void layOut(const Frame& frame, const Texts& texts) override;
};
ODDG_DETAILING_SYMBOL(OdDgSectionMarker, OdDgKind::kSectionMarker2d)

// The points of a leader are its vertices without those that lie on a circle. They are put into the
// marker's plane. Places beyond the end hold the origin of the world and can't be changed.
class OdDgLeaderMarker : public OdDgBubbleMarker {
 public:
  size_t getLeaderPointCount() const;
  OdGePoint3d getLeaderPoint(size_t index) const;
  void setLeaderPoint(size_t index, const OdGePoint3d& point);
  void addLeaderPoint(const OdGePoint3d& point);
  void removeLeaderPoint(size_t index);

 protected:
  virtual int endsOnCircles() const = 0;  // 1 or 2
  OdGePoint3dArray getLeader() const;
  void shapeLeader(const OdGePoint3dArray& vertices) const;

 private:
  void changeLeader(const OdGePoint3dArray& vertices);
};

// A bubble around the origin with an arrowhead on it, and a leader to another arrowhead.
class OdDgArrowMarker : public OdDgLeaderMarker {
 public:
  DetailingSymbolType getDetailingSymbolType() const override { return kArrowMarker; }
  void initialize(const TextNode& upper, const TextNode& lower, double sizeFactor, bool flipped);
  bool isFlipped() const { return flipped_; }  // both arrowheads point to the other side
  void setFlipped(bool flipped);

 protected:
  std::vector<int> componentTypes() const override;
  void completeComponent(OdDgGraphicsElement& component, bool isNew) override;
  void layOut(const Frame& frame, const Texts& texts) override;
  std::vector<int> anchoredTypes() const override { return {OdDgType::kLineString}; }
  int endsOnCircles() const override { return 1; }

 private:
  void shapeBubbleArrowhead(const Frame& frame, double radius, const OdGeVector3d& along,
                            const OdGeVector3d& aside) const;
};
ODDG_DETAILING_SYMBOL(OdDgArrowMarker, OdDgKind::kArrowMarker2d)

// A circle around the origin, and a leader from it to a bubble.
class OdDgDetailMarker : public OdDgLeaderMarker {
 public:
  DetailingSymbolType getDetailingSymbolType() const override { return kDetailMarker; }
  void initialize(const TextNode& upper, const TextNode& lower, double sizeFactor,
                  double detailRadius);
  double getDetailRadius() const { return detailRadius_; }
  void setDetailRadius(double radius) { changeValue(detailRadius_, radius); }
  OdGePoint3d getBubbleCenter() const;  // the middle of the line across it
  void setBubbleCenter(const OdGePoint3d& center);

 protected:
  std::vector<int> componentTypes() const override;
  void completeComponent(OdDgGraphicsElement& component, bool isNew) override;
  void layOut(const Frame& frame, const Texts& texts) override;
  std::vector<int> anchoredTypes() const override {
    return {OdDgType::kLineString, OdDgType::kLine};
  }
  int endsOnCircles() const override { return 2; }
};
ODDG_DETAILING_SYMBOL(OdDgDetailMarker, OdDgKind::kDetailMarker2d)
