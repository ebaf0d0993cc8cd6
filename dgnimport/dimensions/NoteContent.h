// The texts of notes and labels. That of a note lies in a cell which belongs to it, or is its own.
#pragma once

#include <optional>
#include <vector>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbMText.h"

namespace TD_DGN_IMPORT {

using OdDbMTextPtr = OdSmartPtr<OdDbMText>;

// Null for a note with a text of its own.
OdSmartPtr<OdDgCellHeader> findNoteCell(const OdDgDimension& note);
// Whether the cell comes with a note, be that before it or behind it.
bool isPendingNoteCell(const OdDgCellHeader& cell);

struct NoteContent {
  OdDbMTextPtr text;                  // free-standing, hanging from its top; may be null
  std::optional<OdGeVector3d> elbow;  // from the end of the leader towards the text
  // What a multileader has no place for, or not in that shape: frames, further leaders and texts.
  std::vector<OdDgElementPtr> others;
  OdDbObjectId block;  // in place of the text and its frame; they lie in it as in the design

  bool hasFrame() const;  // among the others, anything but leaders
};
// Unless text nodes only are wanted, a cell that shows more than a text and leaders gives a block.
NoteContent createNoteCellBlock(const OdDgCellHeader& cell, OdDbDatabase& drawing,
                                bool textNodesOnly);
NoteContent createNoteTextBlock(const OdDgDimension& note, OdDbDatabase& drawing);

// A free-standing one that looks the same; null for what is no text.
OdDbMTextPtr convertTextToMText(const OdDbEntity& text);
// The texts in the picture of an element, one for each run of letters.
std::vector<OdDbMTextPtr> textsDrawnBy(const OdDgElement& element, OdDbDatabase& drawing);

// A new block: "*D" for the picture of a dimension, "*U" for anything else.
OdDbBlockTableRecord& makeAnonymousBlock(OdDbDatabase& drawing, const char* name);

}  // namespace TD_DGN_IMPORT
