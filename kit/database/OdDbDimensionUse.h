// What the dimensions of a drawing have in common, and which blocks are there for them alone: one
// walk through the drawing, for those who bring it into another program.
#pragma once

#include <map>
#include <unordered_set>

#include "kit/database/OdDbHeader.h"

class OdDbBlockReference;
class OdDbBlockTableRecord;
class OdDbDimension;

// What stands at the ends of a dimension line, as wide as it is seen.
struct OdDbArrowLook {
  double size = 0;
  bool isStroke = false;
};
OdDbArrowLook odDbArrowLook(const OdDbDimVars& vars);

// Or else a length; that of an arc, too.
bool odDbMeasuresAngle(const OdDbDimension& dimension);

// The variables in force, with the text as high as it was last drawn: some programs don't keep to
// what they write there, and a style may leave the size to the scale of annotations.
OdDbDimVars odDbDrawnDimVars(const OdDbDimension& dimension);

// The middle of the text along its line. Radii and diameters with a leader store the leader's end.
OdGePoint3d odDbTextMiddle(const OdDbDimension& dimension);

class OdDbDimensionUse {
 public:
  explicit OdDbDimensionUse(const OdDbDatabase& database);

  // The drawn form of a dimension: no reference shows it. Some programs give it an ordinary name,
  // and leave those of erased dimensions behind.
  bool isPicture(const OdDbBlockTableRecord& block) const;

  // Each variable as most dimensions have it that can be seen, or all where there are none of
  // those; the header's in a drawing without any.
  // asSeen: with their sizes times the scale of the references around them and no other scale, and
  // with strokes that need no block.
  OdDbDimVars usualVars(bool asSeen = false) const;

 private:
  struct Content {
    std::vector<const OdDbBlockReference*> references;
    std::vector<const OdDbDimension*> dimensions;
  };
  struct Voter {
    OdDbDimVars vars;
    bool measuresAngle = false;
  };
  std::vector<Voter> seenOnes(bool asSeen) const;
  std::vector<Voter> hiddenOnes(bool asSeen) const;

  const OdDbDatabase& database_;
  std::vector<OdDbObjectId> layouts_;
  std::map<OdDbObjectId, Content> contents_;
  std::unordered_set<OdDbObjectId> referred_, drawn_;  // blocks
};
