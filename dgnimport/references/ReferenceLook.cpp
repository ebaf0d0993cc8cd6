/*
 * Works out how a model looks through the references that lead to it, and reduces that to a
 * number, so that equal looks can share a block. A ShownReference puts the look and the chain of
 * attachments into the import context; lookNumber then describes the model and, through further
 * ShownReferences, what it shows itself. Only settings that the elements depend on enter the
 * description, so a difference in an unused level doesn't split a look. The describing functions
 * read the look in the context, so they must run while the right one is in place.
 */
#include "dgnimport/references/ReferenceLook.h"

#include <QFileInfo>
#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/terrain/OdDgTerrain.h"
#include "dgnimport/Layers.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/references/DrawingReferences.h"
#include "dgnimport/references/SectionCut.h"

namespace TD_DGN_IMPORT {

namespace {

using Attachment = OdDgReferenceAttachmentHeader;

// File and model.
OdString keyOf(const OdDgModel& model) {
  // A canonical path has its links resolved, so two ways to one file give the same key. The handle
  // is appended in hexadecimal: 0x1A adds "0000001A". The key is kept by model, which spares
  // asking the file system again.
  const auto [known, isNew] =
      OdDgnImportContext::current().references.modelKeys.try_emplace(model.elementId());
  if (isNew)
    known->second = QFileInfo(model.database()->getFilename()).canonicalFilePath() +
                    odFormat("%08llX", (unsigned long long)model.elementId().getHandle());
  return known->second;
}

ColorAdjustment colorAdjustmentOf(const Attachment& attachment) {
  const std::vector<double> values = attachment.getValues(Attachment::kColorAdjustment, 2);
  // Fractions are cut off afterwards, so 100.7 still counts as 100. One value out of range drops
  // both.
  const auto isPercentage = [](double value) { return value >= 0 && value < 101; };
  if (values.size() != 2 || !std::all_of(values.begin(), values.end(), isPercentage)) return {};
  return {int(values[0]), int(values[1])};
}

// What the design itself has switched off is left to its layers, where it can be switched on.
LevelVisibility levelsOf(const OdDgShownLevels& shown, const OdDgLevelTable& table) {
  LevelVisibility visible;
  for (const auto& [entryId, level] : shown) {
    const OdDgLevelTableRecordPtr own = level.isVisible ? nullptr : table.openRecord(entryId);
    // False only for a level that the reference hides and the design shows. A level without a
    // record in the design counts as visible.
    visible[entryId] = !own || !own->isVisible();
  }
  return visible;
}

// The levels that are seen, and whose records in the reference's table say something else than the
// design's.
OdDgShownLevels ownLevelsOf(const OdDgShownLevels& shown, const OdDgLevelTable& table) {
  OdDgShownLevels own;
  for (const auto& [entryId, level] : shown) {
    // Hidden levels are left out, and so are records with the same description: neither changes
    // what is seen.
    const OdDgLevelTableRecordPtr ofDesign = level.isVisible ? table.openRecord(entryId) : nullptr;
    if (ofDesign && ofDesign->elementId() != level.record &&
        describeLevel(*ofDesign) != describeLevel(*level.record.open<OdDgLevelTableRecord>()))
      own[entryId] = level;
  }
  return own;
}

ModelLook lookThrough(const Attachment& attachment, const OdDgModel& shown,
                      const ModelLook& outer) {
  const ReferenceDisplayContext display = displayContextOf(attachment);
  const OdDgShownLevels levels = display.levels();
  const OdDgLevelTablePtr table = shown.database()->getLevelTable();
  std::optional<int64_t> part = outer.part;
  // The part is counted from this attachment's key on: 1005 through an attachment with the key
  // 1000 becomes 5.
  if (part) *part -= attachment.getAttachmentKey();
  constexpr double kMost = 1e9;  // damaged references may have any scale
  // A reference at scale 0.5 doubles the pixel scale. At scale 0 the quotient is infinite and is
  // held to 1e9.
  const double pixelScale =
      std::clamp(outer.pixelScale / attachment.getPlacement().scale(), 1 / kMost, kMost);
  return {outer.view ? display.applyViewFlags(*outer.view) : nullptr, levelsOf(levels, *table),
          ownLevelsOf(levels, *table), display.lineStyleScale(), pixelScale,
          colorAdjustmentOf(attachment), part,
          // What is hidden needn't be made anew for each section.
          display.isDisplayed() ? cutsThrough(attachment, shown, outer.cuts)
                                : std::vector<ModelLook::Cut>()};
}

// Gathers the settings of an element and of what it contains. An element whose header has no
// display block ends the descent, and so does too deep a nesting.
void noteUse(const OdDgElement& element, SettingsInUse& use, int depth = 0) {
  const CDGDispHeader& header = element.header();
  if (!header.blockFollows() || depth > OdDgLimits::kElementDepth) return;
  const auto note = [&use](uint32_t level, uint32_t style) {
    // The index notes the level even if the style isn't taken from it; once true, the flag stays
    // true for the later elements.
    use.levels[level] |= style == kDgLineStyleByLevel;
    // Style 0 and the styles by level and by cell aren't styles of the element's own. Those by
    // level are judged later, by the level's record.
    use.hasLineStyles |= style && style != kDgLineStyleByLevel && style != kDgLineStyleByCell;
  };
  note(header.levelEntryId, header.display.lineStyle);
  const auto terrain = OdDgTerrain::cast(&element);
  // The parts of a terrain have levels and styles of their own, and only those switched on are
  // seen.
  for (uint32_t type = 1; terrain && type <= OdDgTerrainOptions::kTypeCount; ++type)
    if (const auto part = terrain->getOptions(type); part->getOnFlag())
      note(part->getLevelEntryId(), part->getLineStyleEntryId());
  use.switches |= switchesOf(element);

  const auto notePart = [&](const OdDgElement& part) { noteUse(part, use, depth + 1); };
  if (element.components()) element.components()->forEach(kOdDgForRead, notePart);
  if (const auto cell = OdDgSharedCellReference::cast(&element))
    if (const OdDgSharedCellDefinitionPtr definition = cell->findDefinition())
      if (use.definitions.insert(definition->elementId()).second)
        definition->forEachElement(notePart);
}

const SettingsInUse& useOf(const OdDgModel& model) {
  const auto [known, isNew] =
      OdDgnImportContext::current().references.uses.try_emplace(model.elementId());
  // The key is the model alone, so what is gathered must not depend on the look in place. The
  // returned reference stays valid as other models are added, since a std::map doesn't move its
  // entries.
  SettingsInUse& use = known->second;
  if (!isNew) return use;
  for (const auto* list : {&model.graphicElements(), &model.controlElements()})
    for (OdDgElementId id : *list)
      if (const OdDgElementPtr element = id.openElement()) {
        noteUse(*element, use);
        if (const OdGeExtents3d box = storedBoxOf(*element); box.isValidExtents())
          use.box.addExt(box);
      }
  return use;
}

// Decides whether line style scales matter. A level's own style counts only if an element takes
// it, its override whenever that is on.
bool showsLineStyles(const SettingsInUse& use, OdDgDatabase& design) {
  return use.hasLineStyles ||
         std::any_of(use.levels.begin(), use.levels.end(), [&](const auto& used) {
           const auto level = design.getLevelTable()->openRecord(used.first);
           return level &&
                  ((used.second && level->getElementLineStyleEntryId()) ||
                   (level->getUseOverrideLineStyleFlag() && level->getOverrideLineStyleEntryId()));
         });
}

// The switches that its levels need count, too.
uint32_t switchesOf(const SettingsInUse& use, OdDgDatabase& design) {
  uint32_t switches = use.switches;
  for (const auto& used : use.levels)
    if (const auto own = design.getLevelTable()->openRecord(used.first)) {
      // What a level asks for is read from the record that shownLevel gives, which needn't be the
      // design's own.
      const auto level = shownLevel(own->elementId()).open<OdDgLevelTableRecord>();
      if (level->getUseOverrideColorFlag() || level->getUseOverrideLineWeightFlag() ||
          level->getUseOverrideLineStyleFlag())
        switches |= kLevelSymbology;
      if (level->getTransparencyFraction() > 0) switches |= kTransparency;
    }
  return switches;
}

// Levels come in the order of their ids but without them, so texts can be compared only for the
// same model or cell. With the first level seen, the second hidden, no colour adjustment and no
// switches in common, the text starts "10 0 0 0".
OdString describeLook(const SettingsInUse& use, OdDgDatabase& design) {
  const ModelLook& look = OdDgnImportContext::current().look;
  OdString text;
  for (const auto& level : use.levels) {
    text += look.isLevelVisible(level.first) ? '1' : '0';
    if (const auto own = look.ownLevels.find(level.first); own != look.ownLevels.end())
      text += '(' + describeLevel(*own->second.record.open<OdDgLevelTableRecord>()) + ')';
  }
  text += odFormat(" %d %d %u", look.colors.value, look.colors.saturation,
                   look.switches() & switchesOf(use, design));
  if (showsLineStyles(use, design))
    for (double scale : {usableLineStyleScale(look.lineStyleScale.value_or(1), &design),
                         look.builtInLineStyleScale()})
      text += ' ' + OdString::number(scale, 'g', 6);
  return text;
}

// What sections leave of the things in a box.
OdString describeCuts(const OdGeExtents3d& box) {
  const auto cuts = OdDgnImportContext::current().look.cutsAcross(box);
  // Things that the sections remove altogether get a word of their own, since an empty text means
  // that no section cuts them.
  if (!cuts) return " away";
  OdString text;
  for (const ModelLook::Cut& cut : *cuts)
    text += odFormat(" cut %.9g %.9g %.9g %.9g %.9g", cut.along.x, cut.along.y, cut.along.z,
                     cut.from, cut.to);
  return text;
}

}  // namespace

OdDgReferencePath referencePath() {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  // Views are counted from 0 to 7; other numbers mean no view.
  const int view = context.options().importViewIndex;
  return {OdDgnReferenceChain::attachments(),
          view >= 0 && view < 8 ? view : ReferenceDisplayContext::kNoView, context.look.part};
}

// lookThrough and lookNumber ask for this before the attachment joins the chain, so the path holds
// just those outside it.
ReferenceDisplayContext displayContextOf(const Attachment& attachment) {
  const OdDgReferencePath path = referencePath();
  return {attachment, path.outer, path.viewIndex};
}

// Tells whether following the attachment would lead round in a circle. A model may show itself
// once: an attachment that lies in the model is let through unless the one before it lies there
// too.
bool isOnTheWay(const Attachment& attachment, const OdDgModel& model) {
  const OdString key = keyOf(model);
  const auto liesInModel = [&key](const Attachment& e) {
    const OdDgModelPtr owner = odDgModelOf(e);
    return owner && keyOf(*owner) == key;
  };
  std::vector<const Attachment*> way = OdDgnReferenceChain::attachments();
  if (OdDgnReferenceChain::contains(key) && (!liesInModel(attachment) || liesInModel(*way.back())))
    return true;

  constexpr double kRounding = 1e-6;  // of far coordinates
  way.push_back(&attachment);
  OdGeMatrix3d place;  // of the model, seen from further and further out
  // From the innermost attachment outwards, the placements are multiplied up. If one moves a
  // second model by 10 and that shows the first one moved by -10, the product is the identity, and
  // the first model would land on itself.
  return std::any_of(way.rbegin(), way.rend(), [&](const Attachment* e) {
    place = e->getPlacement() * place;
    return liesInModel(*e) && place.isIdentity(kRounding);
  });
}

OdDgPalette buildReferenceColorTable(const Attachment& attachment, const OdDgDatabase& shown) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  OdDgPalette palette = getColorPalette(&shown);
  // This precedes the adjustment, so that white is still recognised. The last entry itself stays
  // as it is.
  if (palette.back() == kWhite) std::replace(palette.begin(), palette.end() - 1, kWhite, 0u);
  const ColorAdjustment adjustment = colorAdjustmentOf(attachment);
  for (uint32_t& color : palette) color = adjustment.appliedTo(color);
  return palette;
}

OdString describeLookOf(const OdDgElement& cell) {
  SettingsInUse use;
  noteUse(cell, use);
  return describeLook(use, *cell.database()) + describeCuts({});
}

// Gives the empty text when the definition looks as it does without a reference, so that its
// ordinary block can serve.
OdString describeLookOfShared(const OdDgSharedCellDefinition& definition) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const ModelLook& look = context.look;
  const auto [known, isNew] = context.references.uses.try_emplace(definition.elementId());
  SettingsInUse& use = known->second;
  if (isNew) definition.forEachElement([&use](const OdDgElement& part) { noteUse(part, use); });
  // A hidden default level doesn't count as a change.
  const auto isChanged = [&](const auto& level) {
    return look.ownLevels.count(level.first) ||
           (level.first != kDgDefaultLevel && !look.isLevelVisible(level.first));
  };
  // Its block has been made without a view. Transparency is left to the elements there as well.
  const uint32_t switched = (look.switches() ^ ModelLook().switches()) & ~uint32_t(kTransparency);
  // Levels and switches count only if something in the definition uses them, whereas a colour
  // adjustment counts in any case.
  const bool differs = look.colors.changesAnything() ||
                       std::any_of(use.levels.begin(), use.levels.end(), isChanged) ||
                       switched & switchesOf(use, *definition.database());
  return differs ? describeLook(use, *definition.database()) : OdString();
}

// The look is worked out from the outer look and the outer chain, so it must be made before the
// chain takes in this attachment. Members are initialised in the order of their declaration, which
// has to keep to this.
ShownReference::ShownReference(const Attachment& attachment, const OdDgModel& shown)
    : attachment_(attachment),
      shown_(shown),
      look_(context_.look, lookThrough(attachment, shown, context_.look)),
      chain_(keyOf(shown), attachment) {}

std::optional<size_t> ShownReference::lookNumber() const {
  ImportedReferences& known = context_.references;
  // The path includes this attachment, which the constructor has put on the chain. The same model
  // reached by another way is described anew, but may still get the same number.
  std::pair<std::vector<OdGiId>, std::optional<int64_t>> path({}, context_.look.part);
  for (const Attachment* outer : OdDgnReferenceChain::attachments())
    path.first.push_back(outer->elementId());
  if (const auto it = known.looksByPath.find(path); it != known.looksByPath.end())
    return it->second;
  // Checked after the search, so that paths already known keep their numbers when the limit is
  // reached.
  if (known.looksByPath.size() >= OdDgLimits::kReferencePaths) return std::nullopt;

  OdString look = keyOf(shown_) + '\n' + attachment_.getNamedGroupName() + '\n' +
                  describeLook(useOf(shown_), *shown_.database());
  if (!context_.look.cuts.empty()) look += describeCuts(useOf(shown_).box);
  if (context_.look.part) look += "\npart " + OdString::number(qlonglong(*context_.look.part));
  for (OdDgElementId id : shown_.controlElements()) {
    const auto inner = id.open<Attachment>();
    if (!inner) continue;
    const ReferenceDisplayContext display = displayContextOf(*inner);
    // Each attachment starts a line, even one that isn't shown, so that the place of the others
    // tells them apart. A hidden one followed by one with the look 3 adds two line breaks and
    // "+3"; a drawing adds "+" without a number.
    look += '\n';
    if (!display.isWithinNestDepth() || !display.isDisplayed()) continue;
    const OdDgModelPtr model = findReferencedDrawing(*inner).isEmpty() ? display.model() : nullptr;
    if (model && isOnTheWay(*inner, *model)) continue;
    look += '+';
    // The temporary puts the inner look in place for this one call; afterwards the look of this
    // reference holds again for the next attachment.
    const auto number = model ? ShownReference(*inner, *model).lookNumber() : std::nullopt;
    if (number) look += OdString::number(*number);
  }
  // A new look gets the count of those before it: 0, then 1. A known description keeps its number,
  // which is the key of the blocks.
  return known.looksByPath[path] = known.looks.try_emplace(look, known.looks.size()).first->second;
}

}  // namespace TD_DGN_IMPORT
