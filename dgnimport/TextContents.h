// Texts of designs in the form that drawings have for them.
#pragma once

#include "dgn/source/text/OdDgTextNode.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"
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

int codePageToCharset(OdCodePageId codePage);

// The name of a text's font, or of the one for missing fonts; empty without either.
OdString getTextFontInfo(const OdDgTextBase& text, bool& isTrueType);

// The first text style of the drawing with the node's font and direction, else a new one. The state
// begins as that style is, whatever the node says: all else needs a code.
OdDbObjectId getTextNodeTextStyle(const OdDgTextNode& node, double height, OdDbDatabase& drawing,
                                  MTextFormatState& state);

// The texts of a node with the codes of multi-line text; its lines end where they end in the
// design. The length of a UOR is for a node that lies in no model.
OdString textNodeToMTextContents(const OdDgTextNode& node, MTextFormatState state,
                                 double lengthOfUor = 1);

// As multi-line texts tell it, for lines of that height.
std::pair<OdDb::LineSpacingStyle, double> lineSpacingOf(const OdDgTextNode& node, double height);

// The letters of a text; where the import wants it, the blanks to be filled in are underscores.
OdString lettersOf(const OdDgText& text);

// By the text itself or else by its text style.
bool isTextUnderlined(const OdDgTextBase& text);
bool isTextOverlined(const OdDgTextBase& text);

// The drawing's text style for a text: the one made for its text style, or where the text has a
// font of its own, "Style-" and that font.
OdDbObjectId textStyleFor(OdDgDatabase* design, uint32_t styleEntryId, uint32_t fontEntryId,
                          bool vertical, OdDbDatabase& drawing);

// Where and how a text stands: at a point that its justification names, along the axes.
void placeText(OdDbText& text, const OdGeMatrix3d& axes, int justification,
               const OdGePoint3d& point);

}  // namespace TD_DGN_IMPORT
