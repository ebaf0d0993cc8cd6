// Texts of designs in the form that drawings have for them.
#pragma once

#include "dgn/source/text/OdDgTextNode.h"
#include "dgnimport/MTextContents.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"

namespace TD_DGN_IMPORT {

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
// Some fonts have letters of their own, which others don't show.
OdString lettersInOtherFonts(OdDgDatabase* design, uint32_t font, const OdString& letters);
// As the text is drawn, and as long as it is in its own font.
OdGiTextStyle shownStyleOf(const OdDgText& text);

struct TextLook {
  bool vertical = false, bold = false, italic = false;
};
// The drawing's text style for a text: the one made for its text style, or where the text has a
// font or look of its own, "Style-" and that font.
OdDbObjectId textStyleFor(OdDgDatabase* design, uint32_t styleEntryId, uint32_t fontEntryId,
                          const TextLook& look, OdDbDatabase& drawing);

// Where and how a text stands: at a point that its justification names, along the axes.
void placeText(OdDbText& text, const OdGeMatrix3d& axes, int justification,
               const OdGePoint3d& point);

}  // namespace TD_DGN_IMPORT
