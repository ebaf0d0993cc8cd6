/*
 * Sorts what hangs on a note into one text, an elbow line and other parts, and puts text and frame
 * into an anonymous block if there is a frame. Texts are obtained by importing or exploding
 * elements into a temporary block and reading back copies, after which the block is erased. A
 * cell's text is then hung from its top, while runs drawn by a note itself are joined to one text.
 * Notes and cells find each other through dependency linkages, which are followed in both
 * directions.
 */
#include "dgnimport/dimensions/NoteContent.h"

#include <QScopeGuard>
#include <algorithm>
#include <cmath>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgNoteLinkage.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/TextContents.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"

namespace TD_DGN_IMPORT {

namespace {

// From one base line to the next, in heights, at a line spacing factor of 1.
constexpr double kLinePitch = 5.0 / 3;

// The elements of a class that an element depends on.
template <class Element>
std::vector<OdSmartPtr<Element>> rootsOf(const OdDgElement& element) {
  // The order of the linkages is kept, and so are duplicates. Elements of another class are passed
  // over.
  std::vector<OdSmartPtr<Element>> roots;
  if (!element.database()) return roots;
  for (const auto& linkage : element.getLinkages(OdDgDependencyLinkage::kPrimaryId))
    if (const auto dependency = OdDgDependencyLinkage::cast(linkage))
      for (const uint64_t handle : dependency->getElementIds())
        if (const auto root = Element::cast(element.database()->getElementId(handle).openElement()))
          roots.push_back(root);
  return roots;
}

// The texts among what is put into a block that nobody gets to see.
template <class Fill>
std::vector<OdDbMTextPtr> textsOf(OdDbDatabase& drawing, Fill fill) {
  OdDbBlockTableRecord& block = makeAnonymousBlock(drawing, "*U");
  // Set up before the block is filled, so that it is erased even if filling it throws.
  const auto erase = qScopeGuard([&block] {
    for (OdDbObjectId id : block.entities())
      if (const OdDbObjectPtr entity = id.openObject()) entity->erase();
    block.erase();
  });
  fill(block);
  std::vector<OdDbMTextPtr> texts;
  block.forEachEntity([&texts](const OdDbEntity& entity) {
    // These are copies, not the block's own entities, and so outlast it.
    if (const OdDbMTextPtr text = convertTextToMText(entity)) texts.push_back(text);
  });
  return texts;
}

// For a text along X with its normal along Z this is Y. Both vectors are taken to be of unit
// length.
OdGeVector3d upOf(const OdDbMText& text) { return text.normal().cross(text.direction()); }

// The text stays where it is, and its lines are no longer broken.
void hangFromTop(OdDbMText& text) {
  // Must come before the lines are counted, as a width would wrap them and add to their number.
  text.setWidth(0);
  const double lines = std::max(1.0, double(text.lines().size()));
  // One letter height for the first line and a pitch for each further one: 3 lines of height 3 at
  // a factor of 1 make 3 * (1 + 2 * 5/3) = 13.
  const double height =
      text.textHeight() * (1 + (lines - 1) * kLinePitch * text.lineSpacingFactor());
  // Attachments count from 1 at the top left, three to a row. Bottom left, 7, is in row 2: the
  // text moves up by its full height and becomes 1. From the middle row it moves up by half.
  const int row = (text.attachment() - 1) / 3;
  text.setLocation(text.location() + upOf(text) * (height * row / 2));
  text.setAttachment(OdDbMText::AttachmentPoint(text.attachment() - 3 * row));
}

// Runs that stand on their base lines become the lines of one text.
OdDbMTextPtr joinRuns(const std::vector<OdDbMTextPtr>& runs) {
  if (runs.empty()) return nullptr;
  // The first run is reused for the result. Its place and height are noted before, and its
  // contents are replaced only after the loop has read them.
  const OdDbMTextPtr all = runs.front();
  const OdGePoint3d start = all->location();
  const double height = all->textHeight();
  OdString contents;
  int breaks = 0;
  double baseLine = 0, left = 0;
  for (const OdDbMTextPtr& run : runs) {
    const OdGeVector3d offset = run->location() - start;
    left = std::min(left, offset.dot(all->direction()));
    // Offsets are measured from the first base line and are negative downwards. At a height of 2,
    // a run 1 lower is still on the same line, as an index would be, and one 3 lower starts a new
    // one.
    if (const double y = offset.dot(upOf(*all)); y < baseLine - run->textHeight() * 0.9) {
      contents += "\\P";
      baseLine = y;
      ++breaks;
    }
    // A new state for each run: the braces end its formatting, so the next can't build on it.
    MTextFormatState state{{}, all->color()};
    state.style.textSize = height;
    OdGiTextStyle look = state.style;
    look.textSize = run->textHeight();
    contents += '{' + mTextFormatCodes(look, run->color(), state) + run->contents() + '}';
  }
  all->setContents(contents);
  // From the first base line up by a letter height, and to the leftmost run, which needn't be the
  // first.
  all->setLocation(start + all->direction() * left + upOf(*all) * height);
  all->setAttachment(OdDbMText::kTopLeft);
  if (breaks) {
    // Exact spacing keeps the lines at their distance even where a run has taller letters.
    all->setLineSpacingStyle(OdDb::kExactly);
    // The mean distance of the base lines against the normal pitch: two breaks down to -10 at a
    // height of 3 give 10 / 2 / 3 / (5/3) = 1. The limits are those that an MText accepts.
    all->setLineSpacingFactor(std::clamp(-baseLine / breaks / height / kLinePitch, 0.25, 4.0));
  }
  return all;
}

// Where a line leads that begins or ends at a point.
std::optional<OdGeVector3d> lineFrom(const OdGePoint3d& point, const OdDgElement& element) {
  const auto line = OdDgLine::cast(&element);
  if (line && isSamePoint(line->getStartPoint(), point)) return line->getEndPoint() - point;
  if (line && isSamePoint(line->getEndPoint(), point)) return line->getStartPoint() - point;
  return {};
}

bool isLeader(const OdDgElementPtr& part) { return part->getElementType() == OdDgType::kDimension; }

// Leaders stay in the list, as they are dimensions and not part of the frame. Text and list are
// emptied before they are used, so that nothing is left in the content that is also in the block.
void moveIntoBlock(NoteContent& content, OdDbDatabase& drawing) {
  OdDbBlockTableRecord& block = makeAnonymousBlock(drawing, "*U");
  if (content.text) block.appendOdDbEntity(std::exchange(content.text, nullptr));
  for (const OdDgElementPtr& part : std::exchange(content.others, {})) {
    if (isLeader(part))
      content.others.push_back(part);
    else
      OdDgnImportPE::importElement(*part, block);
  }
  content.block = block.objectId();
}

}  // namespace

// False for an empty list, too.
bool NoteContent::hasFrame() const { return !std::all_of(others.begin(), others.end(), isLeader); }

OdDbBlockTableRecord& makeAnonymousBlock(OdDbDatabase& drawing, const char* name) {
  auto& block = *drawing.recordNamed(OdDbFields::kBlocks, name).get<OdDbBlockTableRecord>();
  block.setBlockFlags(OdDbBlockTableRecord::kAnonymous);
  return block;
}

OdSmartPtr<OdDgCellHeader> findNoteCell(const OdDgDimension& note) {
  OdSmartPtr<OdDgCellHeader> found;
  // If several cells qualify, the last one counts.
  for (const auto& cell : rootsOf<OdDgCellHeader>(note))
    if (!cell->getLinkages(OdDgNoteLinkage::kPrimaryId).empty()) found = cell;
  return found;
}

bool isPendingNoteCell(const OdDgCellHeader& cell) {
  const auto notes = rootsOf<OdDgDimNote>(cell);
  // The note has to lead back to this very cell, lie beside it in the same owner, and have the two
  // points that a leader needs. A hidden note counts only if invisible elements are imported.
  return std::any_of(notes.begin(), notes.end(), [&cell](const auto& note) {
    return note->ownerId() == cell.ownerId() && note->getPointsCount() >= 2 &&
           findNoteCell(*note).get() == &cell &&
           (OdDgnImportContext::current().importInvisible || isElementVisible(*note));
  });
}

NoteContent createNoteCellBlock(const OdDgCellHeader& cell, OdDbDatabase& drawing,
                                bool textNodesOnly) {
  // A text node split into its lines would give several texts and fail the test for a single one
  // below.
  const OdDgnTemporary asOneText(OdDgnImportContext::current().explodeTextNodes, false);
  NoteContent content;
  cell.components()->forEach(kOdDgForRead, [&](const OdDgElement& part) {
    // Only the first text that comes out as exactly one is taken. Further ones, and those that
    // give none or several, are treated like other parts.
    if (!content.text && part.isKindOf(OdDgTextBase::rxClass())) {
      const auto texts = textsOf(drawing, [&part](OdDbBlockTableRecord& block) {
        OdDgnImportPE::importElement(part, block);
      });
      if (texts.size() == 1) {
        content.text = texts.front();
        return hangFromTop(*content.text);
      }
    }
    // The first line that touches the cell's origin is the elbow and isn't kept as a part. Later
    // ones are part of the frame.
    if (!content.elbow && (content.elbow = lineFrom(cell.getOrigin(), part))) return;
    content.others.push_back(&part);
  });
  if (!textNodesOnly && content.hasFrame()) moveIntoBlock(content, drawing);
  return content;
}

NoteContent createNoteTextBlock(const OdDgDimension& note, OdDbDatabase& drawing) {
  return {joinRuns(textsDrawnBy(note, drawing)), {}, {}, {}};
}

// The result is in no database and belongs to the caller. Entities that are neither kind of text
// give null.
OdDbMTextPtr convertTextToMText(const OdDbEntity& entity) {
  if (entity.isKindOf(OdDbMText::rxClass())) return OdDbMText::cast(entity.clone());
  const auto line = OdDbText::cast(&entity);
  if (!line) return nullptr;
  const auto text = odNew<OdDbMText>();
  text->setPropertiesFrom(line.get());
  MTextFormatState state{giTextStyleOf(*line->textStyle().get<OdDbTextStyleTableRecord>()),
                         line->color()};
  OdGiTextStyle look = state.style;
  // Only width and slant may differ from the text style, so codes are needed for these alone.
  look.widthFactor = line->widthFactor();
  look.obliquingAngle = line->oblique();
  text->setContents(mTextFormatCodes(look, line->color(), state) + escapeMText(line->textString()));
  text->setNormal(line->normal());
  text->setRotation(line->rotation());
  text->setLocation(line->position());
  text->setAttachment(OdDbMText::kBottomLeft);
  text->setTextHeight(line->height());
  text->setTextStyle(line->textStyle());
  return text;
}

std::vector<OdDbMTextPtr> textsDrawnBy(const OdDgElement& element, OdDbDatabase& drawing) {
  return textsOf(drawing, [&](OdDbBlockTableRecord& block) { explodeElement(element, block); });
}

}  // namespace TD_DGN_IMPORT
