// The contents of multi-line texts, which hold the looks of their letters as codes.
#pragma once

#include <optional>

#include "dgn/source/elements/linkages/OdDgTextExtendedProperties.h"
#include "kit/graphics/OdCmColor.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace TD_DGN_IMPORT {

// What holds at the end of the contents so far: the codes for the next run of letters tell only
// what is different.
struct MTextFormatState {
  OdGiTextStyle style;
  OdCmColor color;
};

// The codes that lead to a run of letters with another look, which holds from there on.
OdString mTextFormatCodes(OdGiTextStyle style, const OdCmColor& color, MTextFormatState& state,
                          int charsetDigits = 1);

// Contents that are put together run by run.
class MTextContents {
 public:
  struct Run {
    OdGiTextStyle style;
    OdCmColor color;
    OdString letters;
    int charsetDigits = 1;
  };

  explicit MTextContents(MTextFormatState state) : state_(std::move(state)) {}
  // Of the properties it takes whether the run is part of a fraction, or above or below the line.
  void add(const Run& run, const OdDgTextExtendedProperties& properties);
  void addSpace(const OdString& space);  // breaks and tabs
  const OdString& text() const { return text_; }
  OdString withoutEmptyEnd() const;  // the lines behind the last letters

 private:
  MTextFormatState state_;
  OdString text_;
  std::optional<int> openNumerator_;  // where its letters begin
};

}  // namespace TD_DGN_IMPORT
