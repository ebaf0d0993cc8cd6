// Multilines of designs carry their profile; drawings give it a name. Equal profiles share a style.
#pragma once

#include <vector>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgMultilineSymbology.h"
#include "kit/database/OdDbDatabase.h"

namespace TD_DGN_IMPORT {

struct OdDgnMLineStyleDescription {
  int flags = 0;                        // OdDbMlineStyle::Flag
  double startAngle = 0, endAngle = 0;  // of the caps, in radians
  uint32_t fillColorIndex = 0;
  struct Line {
    double offset = 0;
    uint32_t colorIndex = 0, lineStyle = 0;
  };
  std::vector<Line> lines;
  OdString name;  // may be empty

  // With the first one the lines lie on both sides of the multiline's own points; with the next two
  // only the distances between them count.
  enum Justification { kAsStored = 0, kCentered = 1, kToOneSide = 2, kToOtherSide = 3 };
  Justification justification = kAsStored;

  OdDgElementId styleRecord;    // that the profile comes from
  bool fromStyleTable = false;  // it is that of the record itself, not of an element

  void setCaps(const OdDgMultilineSymbology& start, const OdDgMultilineSymbology& end,
               const OdDgMultilineSymbology& joint);
  // The colour and the line style are for a line without its own.
  void addLine(const OdDgMultilineProfile& profile, double offset, uint32_t colorIndex,
               uint32_t lineStyle);
};

// Drawings have it between 0 and pi; for designs 0 is square to the lines as well.
double mlineCapAngle(double angle);

// One that this import has made for an equal profile; null when there is none.
OdDbObjectId findMLineStyle(const OdDgnMLineStyleDescription& wanted);
OdDbObjectId createMLineStyle(const OdDgnMLineStyleDescription& description, OdDbDatabase& drawing,
                              OdDgDatabase* design);

}  // namespace TD_DGN_IMPORT
