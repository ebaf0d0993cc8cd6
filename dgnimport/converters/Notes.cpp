// Notes become multileaders, together with the cell that holds their text.
#include <algorithm>
#include <cmath>

#include "dgn/source/dimensions/OdDgDimensionLayout.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/dimensions/Arrowheads.h"
#include "dgnimport/dimensions/NoteContent.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMLeader.h"

namespace TD_DGN_IMPORT {

namespace {

// Notes with the same text height and dogleg share one.
OdDbObjectId multileaderStyle(OdDbDatabase& drawing, double textHeight, double doglegLength) {
  // The styles this function makes are named with this stem and a number. One pass through the
  // dictionary looks for a style that fits and, along the way, finds a free number for a new one.
  const OdString stem = "CustomMLeaderStyle";
  OdDbDictionary& styles = *drawing.dictionaryNamed("ACAD_MLEADERSTYLE");
  qulonglong next = 0;
  for (const OdDbDictionary::Entry& entry : styles.entries()) {
    const auto* style = entry.id.get<OdDbMLeaderStyle>();
    // Only the text height and the dogleg are compared, within kGeTol, so a style of any name can
    // be returned, also one that was in the drawing before.
    if (style && std::fabs(style->textHeight - textHeight) <= kGeTol &&
        std::fabs(style->doglegLength - doglegLength) <= kGeTol)
      return entry.id;
    // One more than the highest number in use, so gaps stay unfilled: with 0 and 4 taken the new
    // style gets 5. The 1ull makes the sum wider than the unsigned number that was read, so it
    // can't wrap to 0.
    if (entry.name.startsWith(stem))
      next = std::max(next, entry.name.mid(stem.size()).toUInt() + 1ull);
  }
  const auto style = odNew<OdDbMLeaderStyle>();
  style->textStyle = drawing.getTextStyleStandardId();
  style->leaderLinetype = drawing.getLinetypeByBlockId();
  style->textHeight = textHeight;
  style->doglegLength = doglegLength;
  return styles.setAt(stem + OdString::number(next), style);
}

// Where on the text a leader arrives; see OdDbMLeaderAttachments.
int attachmentOf(int ofNote, bool hasSeveralLines) {
  // The numbering of the note differs from that of the multileader. Values 1, 3 and 7 tell lines
  // apart and mean something only where there are several: 7 becomes 4 with two lines, but 2 with
  // one. Unknown values also arrive at the middle.
  constexpr int kMiddleOfText = 2;
  switch (ofNote) {
    case 0:
      return 0;
    case 1:
    case 3:
      return hasSeveralLines ? ofNote : kMiddleOfText;
    case 4:
      return 5;
    case 7:
      return hasSeveralLines ? 4 : kMiddleOfText;
    default:
      return kMiddleOfText;
  }
}

bool hasVerticalText(const OdDgDimension& note) {
  // Both the single leader and the whole multileader take their attachment direction from here, so
  // that the two agree.
  return !note.getFlag(kDimTextHorizontal) && note.getNoteSetting2() == 1;
}

void addLeader(const OdDgDimension& note, const OdGeVector3d& direction, double doglegLength,
               OdDbMLeader& multileader) {
  OdDbMLeader::Leader leader;
  OdDbMLeader::Line line;
  // The leader and its line share one index, the number of leaders so far: 0 for the first, 1 for
  // the next.
  leader.index = line.index = int(multileader.leaders.size());
  // Where the text runs along the leader and has no cell, the last point of the note is dropped.
  // Of four points, the line normally takes 0 to 2 and lands at 3; folded, it takes 0 and 1 and
  // lands at 2.
  const bool isFolded = hasTextAlongLeader(note) && !findNoteCell(note);
  const int last = note.getPointsCount() - (isFolded ? 2 : 1);
  for (int i = 0; i < last; ++i) line.points.append(note.getPosition(i));
  leader.lines.push_back(line);
  leader.landing = note.getPosition(last);
  // Must be of unit length, because complete() multiplies it by the dogleg length to find the base
  // of the content.
  leader.doglegDirection = direction;
  leader.doglegLength = doglegLength;
  leader.attachmentDirection = hasVerticalText(note);
  multileader.leaders.push_back(leader);
}

void applyText(const OdDgDimension& note, const OdDbMText& text, OdDbMLeader& multileader) {
  constexpr int kAsInserted = 0;
  multileader.setMText(text);
  multileader.textAngleType = kAsInserted;
  multileader.attachmentDirection = hasVerticalText(note);
  std::vector<OdString> lines = text.lines();
  // "A" with a break after it counts as one line, and an empty text as none, so neither has
  // several. The call to back() needs lines() to give at least one entry.
  if (lines.back().isEmpty()) lines.pop_back();  // a break at the very end begins no line
  const bool hasSeveralLines = lines.size() > 1;
  const int left = attachmentOf(note.getNoteLeftAttachment(), hasSeveralLines),
            right = attachmentOf(note.getNoteRightAttachment(), hasSeveralLines);
  // The top goes with the left value and the bottom with the right one, here and in the content
  // below.
  multileader.attachments = {left, right, left, right};
  OdDbMLeader::Content& content = multileader.content;
  content.leftAttachment = content.topAttachment = left;
  content.rightAttachment = content.bottomAttachment = right;
}

void applyLine(const OdDgDimension& note, OdDbMLeader& multileader) {
  OdDbDatabase& drawing = *multileader.database();
  const OdDgDimGeometry geometry = note.getGeometry();
  // The larger side of the terminator gives the arrow size, and its sign is dropped before it is
  // stored. The multileader and its content must hold the same size.
  double size = std::max(geometry.terminatorWidth, geometry.terminatorHeight);
  multileader.arrow = getDimensionArrowBlock(uint32_t(note.getNoteSetting()), note, drawing, size);
  multileader.arrowSize = multileader.content.arrowSize = std::fabs(size);
  multileader.leaderLinetype = drawing.getLinetypeByBlockId();
  multileader.leaderType = note.getInfoFlag(kDimNoteCurvedLeader) ? OdDbMLeader::kSplineLeader
                                                                  : OdDbMLeader::kStraightLeader;
}

// Stands in where the content brings no text, so that applyText() has one to work with. It lies at
// the last point of the note, and a height of nearly zero is not taken over.
OdDbMTextPtr emptyText(const OdDgDimension& note, const OdDbDatabase& drawing) {
  const auto text = odNew<OdDbMText>();
  text->setTextStyle(drawing.getTextStyleStandardId());
  text->setLocation(note.getPosition(note.getPointsCount() - 1));
  if (const double height = note.getTextInfo().textHeight; height > kGeTol)
    text->setTextHeight(height);
  return text;
}

class OdDgnNoteDimensionImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& note = static_cast<const OdDgDimension&>(element);
    // A leader needs a point to start from and one to land on.
    if (note.getPointsCount() < 2) return;
    OdDgnImportContext& context = OdDgnImportContext::current();
    const OdDgDimensionLayout::Elbow elbow = OdDgDimensionLayout(note).getNoteElbow();
    const OdSmartPtr<OdDgCellHeader> cell = findNoteCell(note);

    // A further leader of a text that has arrived.
    const OdDbObjectId arrived =
        cell ? context.getImportedObjectId(cell->elementId()) : OdDbObjectId();
    const auto* shown = arrived.get<OdDbEntity>();
    // A multileader in another block can't take this leader. The note then goes on as if its text
    // had not arrived, and may take the cell once more for this block.
    if (shown && shown->ownerId() != owner.objectId()) shown = nullptr;
    if (auto* first = shown ? arrived.get<OdDbMLeader>() : nullptr) {
      // The cell of the text holds a hidden copy of its leader, which may be old.
      if (first->isVisible() && !isVisibleOnItsLayer(note)) return;
      // Further leaders get no dogleg of their own; the first one has already set the base of the
      // text.
      addLeader(note, elbow.direction, 0, *first);
      // The note now leads to the multileader that was made for an earlier one.
      return context.registerImportedObjects(note.elementId(), {{arrived}, {}});
    }

    // If the cell has already arrived in this block as something other than a multileader, it is
    // not taken again, and the content is made from the note itself.
    const bool takesCell =
        cell && !shown && cell->ownerId() == note.ownerId() && allowImportElement(*cell);
    const NoteContent content = takesCell ? createNoteCellBlock(*cell, *owner.database(), true)
                                          : createNoteTextBlock(note, *owner.database());
    const auto multileader = odNew<OdDbMLeader>();
    // Has to come before complete(), which reaches the drawing through the multileader's own
    // database().
    const OdDbObjectId id = appendImportedEntity(note, multileader, owner);
    // A cell draws the elbow itself, or has none.
    OdGeVector3d direction = content.elbow.value_or(elbow.direction);
    // Read before the vector is normalized, since its length is the dogleg: an elbow of (3, 4, 0)
    // gives 5 and the direction (0.6, 0.8, 0). A cell without an elbow gets 0.
    const double length = content.elbow                ? direction.length()
                          : content.text && !takesCell ? elbow.length
                                                       : 0;
    // An elbow of no length has no direction, so the one from the layout is used, with a dogleg of
    // 0.
    if (!direction.normalizeSafe()) direction = elbow.direction;
    addLeader(note, direction, length, *multileader);
    // Reads the first leader, so addLeader() has to run before it.
    complete(note, content, *multileader);
    if (!takesCell) return;

    // Through this entry the next note with the same cell finds the multileader and only adds its
    // leader.
    context.registerImportedObjects(cell->elementId(), {{id}, {}});
    if (!isPendingNoteCell(*cell)) context.skippedElements.insert(cell->elementId());
    // Parts of the cell that the content did not take in become entities of their own beside the
    // multileader.
    for (const OdDgElementPtr& part : content.others) importElement(*part, owner);
  }

  // All beside the leader, which it has.
  static void complete(const OdDgDimension& note, const NoteContent& from, OdDbMLeader& to) {
    OdDbDatabase& drawing = *to.database();
    const OdDbMLeader::Leader& leader = to.leaders.front();
    applyText(note, from.text ? *from.text : *emptyText(note, drawing), to);
    applyLine(note, to);
    to.content.planeX = note.getRotation().axis(0).normal();
    to.content.planeY = note.getRotation().axis(1).normal();
    to.content.planeOrigin = leader.landing;
    // The content begins where the dogleg ends: a landing at (10, 0), direction (1, 0) and length
    // 2 give (12, 0).
    to.content.base = leader.landing + leader.doglegDirection * leader.doglegLength;
    // The margin is a factor of the text height: 2.5 with a margin of 0.5 leaves a gap of 1.25.
    to.content.landingGap =
        from.text ? note.getTextInfo().textHeight * note.getInfoValue(kDimNoteTextMargin) : 0;
    to.dogleg = from.text;
    to.doglegLength = leader.doglegLength;

    // The frame that a cell draws may be round or pointed, and stays as it is.
    constexpr int kLineBesideText = 1;
    to.textFrame = note.getNoteFrameType() > kLineBesideText && !from.hasFrame();
    // The dogleg length must be set by now, as the style is chosen by it.
    to.style = multileaderStyle(drawing, to.content.textHeight, to.doglegLength);
    // The style was matched by two values only. What else was set here is marked as an override,
    // or the style's own values would take its place.
    to.overrides = to.kLeaderTypeOverride | to.kLandingGapOverride | to.kDoglegOverride |
                   to.kArrowOverride | to.kTextStyleOverride | to.kTextAngleOverride |
                   to.kTextColorOverride | to.kTextFrameOverride | to.kTextOverride |
                   to.kAttachmentsOverride;
  }
};

}  // namespace

void attachDgnNotesImport(OdDgnImportPEs& all) {
  all.attach<OdDgDimNote, OdDgnNoteDimensionImportPE>();
}

}  // namespace TD_DGN_IMPORT
