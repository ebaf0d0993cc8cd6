/*
 * Keeps the levels of a design or of one reference, with their symbology, materials and numbers,
 * and carries new levels into the level masks. A level has two symbologies, its elements' own and
 * an override that applies in views that ask for it. Before a record is stored, the data derived
 * from them, such as the nearest palette colour and the texts for colours and line styles, is
 * brought up to date. The table settles entry id and level number when a record is added, and only
 * then tells the masks, which know levels by entry id.
 */
#include "dgn/source/tables/OdDgLevelTable.h"

#include <QStringList>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgCmColor.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"

ODRX_DEFINE(OdDgLevelTableRecord)
ODRX_DEFINE(OdDgLevelTable)

namespace {

// The values are the ids under which the texts are stored: 67 to 70, then one for each kind of
// material from 71 on. An entry put in between would shift the later ones, and texts already
// stored would no longer be found.
enum StringId : uint32_t {
  kOverrideColorText = 67,
  kElementColorText,
  kOverrideLineStyleName,
  kElementLineStyleName,
  kFirstMaterialText
};

// This top byte says that the lowest byte of a transparency value is an alpha.
constexpr uint32_t kByAlpha = 0x02000000;

// Red, green and blue, then book and name of a colour that has them.
OdString colorText(const OdDgDatabase* database, uint32_t index) {
  // A palette colour gives an empty text, which lets the caller clear one left from an earlier
  // colour.
  if (index < 256 || !isValidColorIndex(database, index)) return {};
  const OdCmColor c = getColorByIndex(database, index);
  OdString text = odFormat("%d %d %d", c.red(), c.green(), c.blue());
  const OdDgCmColor names(c);
  if (!names.getBookName().isEmpty()) text += " \"" + names.getBookName() + '"';
  if (!c.name().isEmpty()) text += " \"" + names.getColorName() + '"';
  return text;
}

}  // namespace

void OdDgLevelTableRecord::Symbology::updateExtendedColor(const OdDgDatabase* database) {
  // A stale extended value must go when a palette colour is set. Colour 5 beside 0x305 would be
  // read back as 0x300, since the low byte matches.
  if (color < 256 && extendedColor > 255) extendedColor = color;
  if (color < 256 || color >= kDgByCell || isExtended() || !isValidColorIndex(database, color))
    return;
  const OdCmColor c = getColorByIndex(database, color);
  // The upper 24 bits name the colour, the low byte the palette entry nearest to it. Colour 0x300
  // with nearest entry 5 gives 0x305.
  extendedColor =
      (color & 0xFFFFFF00) +
      uint32_t(nearestColorIndex(getColorPalette(database).data(), c.red(), c.green(), c.blue()));
}

// The symbology holds just the palette entry of an extended colour, and the full value follows it.
// Colour 0x300 with 0x305 is written as 5 and 0x305; on reading, 5 equals the low byte, so the
// colour becomes 0x300 again. If the two disagree, the short colour stands. Writing works on a
// copy and leaves the colour in memory alone.
void OdDgLevelTableRecord::Symbology::fields(OdDgFiler& f) {
  SymbologyRecord stored = *this;
  if (isExtended()) stored.color = extendedColor & 0xFF;
  f.symbology(stored);
  f.u32(extendedColor);
  if (!f.reading()) return;
  static_cast<SymbologyRecord&>(*this) = stored;
  if (extendedColor != color && color == (extendedColor & 0xFF)) color = extendedColor & 0xFFFFFF00;
}

// The record is opened for writing only when the flag really changes, so further users cost no
// more than the count.
void OdDgLevelTableRecord::addUser() {
  ++users_;
  if (getIsUsedFlag()) return;
  reopenForWrite();
  setIsUsedFlag(true);
}

// The first test keeps a count of 0 from wrapping around. A level read from a file as used starts
// at 1, so one user added and removed again takes it to 2 and back to 1, and the flag stays.
void OdDgLevelTableRecord::removeUser() {
  if (!users_ || --users_) return;
  reopenForWrite();
  setIsUsedFlag(false);
}

// The order of the calls is the stored layout, for reading and writing alike. The tail takes what
// remains and so must stay last.
void OdDgLevelTableRecord::fields(OdDgFiler& f) {
  f.u32(entryId_);
  f.u32(value4_);
  f.u16(value8_);
  f.u16(flags_);
  f.u32(value12_);
  override_.fields(f);
  element_.fields(f);
  f.f32(transparency_);
  f.i32(displayPriority_);
  f.u32(value56_);
  f.u32(levelNumber_);
  f.rest(tail_);  // of old files nothing
  // One stands for all the users in a file, which nobody counts.
  if (f.reading() && f.filerKind() == OdDgFiler::kFile) users_ = getIsUsedFlag();
}

double OdDgLevelTableRecord::getElementLineStyleScale() const {
  constexpr uint32_t kOfElements = 2;  // 1 goes with the style that replaces theirs
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgLineStyleModificationLinkage::kPrimaryId))
    if (const auto change = OdDgLineStyleModificationLinkage::cast(l.get());
        change && change->getMultilineTarget() == kOfElements)
      return change->getScale();
  return 1;
}

// A fraction of 0 is opaque, alpha 255, and 1 is alpha 0. Alpha 100 is stored as about 0.60784;
// the way back may give a little less than 100, which the cut to a whole number would turn into 99
// without the added rounding.
uint32_t OdDgLevelTableRecord::getTransparency() const {
  constexpr double kRounding = 1e-4;  // of the stored fraction, which mustn't cost a step
  const double alpha = (1 - double(transparency_)) * 255 + kRounding;
  return kByAlpha | (alpha < 255 ? uint32_t(std::max(alpha, 0.0)) : 255);
}

// A value without the alpha mark makes the level opaque.
void OdDgLevelTableRecord::setTransparency(uint32_t value) {
  const bool isByAlpha = (value & 0xFF000000) == kByAlpha;
  setTransparencyFraction(isByAlpha ? 1 - (value & 255) / 255.0 : 0);
}

bool OdDgLevelTableRecord::getOverrideColorIsExtended() const {
  return override_.color > 255 && isValidColorIndex(database(), override_.color);
}

OdCmColor OdDgLevelTableRecord::getOverrideExtendedColor() const {
  return getOverrideColorIsExtended() ? getColorByIndex(database(), override_.color) : OdCmColor();
}

void OdDgLevelTableRecord::setDisplayPriority(int priority) {
  prepareWrite();
  // Stored in thousandths: 700 is limited to 500 and kept as 500000.
  displayPriority_ = std::clamp(priority, -500, 500) * 1000;
}

// The levels of a reference number colours and line styles as the referenced design does, and keep
// the names that it gave them.
bool OdDgLevelTableRecord::isOfReference() const {
  const auto table = OdDgLevelTable::cast(ownerId().openElement());
  return table && table->hasReferenceAttachment();
}

// The extended colours are renewed for levels of references too, the texts only for the design's
// own levels.
void OdDgLevelTableRecord::prepareRecordOwn(OdDgFiler::Kind) {
  element_.updateExtendedColor(database());
  override_.updateExtendedColor(database());
  if (isOfReference()) return;
  // Compares first, so that a text that is still right isn't written again.
  auto keep = [this](uint32_t id, const OdString& text) {
    if (getStringLinkage(id) != text) setStringLinkage(id, text);
  };
  keep(kElementColorText, colorText(database(), element_.color));
  keep(kOverrideColorText, colorText(database(), override_.color));
  const OdDgElementPtr styles =
      database() ? database()->openTable(OdDgType::kTable, OdDgKind::kLineStyles) : nullptr;
  if (!styles || !styles->isKindOf(OdDgTable::rxClass())) return;
  // Unlike the colour texts, a stored style name is replaced but not cleared: it stays when the
  // style is no custom one, has no record or has no name.
  auto keepStyleName = [&](uint32_t id, uint32_t entryId) {
    if (entryId == 8 || !odDgIsCustomLineStyle(entryId)) return;
    const auto style =
        static_cast<OdDgTable&>(*styles).getRecordIdByEntryId(entryId).open<OdDgTableRecord>();
    if (style && !style->getName().isEmpty()) keep(id, style->getName());
  };
  keepStyleName(kElementLineStyleName, element_.lineStyle);
  keepStyleName(kOverrideLineStyleName, override_.lineStyle);
}

bool OdDgLevelTableRecord::isActive() const {
  return database() && database()->openDesignFileHeader()->getActiveLevelEntryId() == entryId_;
}

// The two special values are answered before the design's colours are asked, so they need no
// database. An index that the design doesn't know throws eNotApplicable.
OdCmColor OdDgLevelTableRecord::colorOf(const SymbologyRecord& s) const {
  if (s.color == kDgByLevel) return OdCmColor();
  if (s.color == kDgByCell) return OdCmColor(OdCmColor::kByBlock);
  if (!isValidColorIndex(database(), s.color)) throw OdError(eNotApplicable);
  return getColorByIndex(database(), s.color);
}

uint32_t OdDgLevelTableRecord::indexOf(const OdCmColor& color) const {
  if (!database()) throw OdError(eNotApplicable);
  return getColorIndexByRgb(database(), color);
}

uint32_t OdDgLevelTableRecord::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  if (element_.color != kDgByLevel)
    traits.set(&OdGiTraits::color, getColorByIndex(database(), element_.color));
  // The active level is reported neither frozen nor off while the host's flag is set. isActive
  // goes first because it is false without a database, which the second call needs.
  const bool shown = isActive() && database()->getHostAppServices().getVisibilityFlag();
  return OdDgTableRecord::setAttributesOwn(traits) | (getIsFrozenFlag() && !shown ? kIsFrozen : 0) |
         (!getIsDisplayedFlag() && !shown ? kIsOff : 0) | (getIsPlotFlag() ? kIsPlotted : 0);
}

// An override counts only if the view asks for level symbology and the level's flag for that one
// property is on, so a level may override its colour and keep its own weight. The line style needs
// just a database, colour and weight a drawing context; what can't be resolved leaves the traits
// as they were.
void OdDgLevelTableRecord::setLevelSymbology(OdGiSubEntityTraits& traits) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  const bool byView = view && view->getLevelSymbologyFlag();
  const auto of = [&](bool overrides) -> const Symbology& {
    return byView && overrides ? override_ : element_;
  };
  if (database())
    traits.set(&OdGiTraits::linetype,
               OdGiId(database()->getLineStyleId(of(getUseOverrideLineStyleFlag()).lineStyle)));
  if (!context) return;
  OdCmColor color;
  if (context->resolveColor(of(getUseOverrideColorFlag()).color, color, this, false))
    traits.set(&OdGiTraits::color, color);
  uint32_t weight = of(getUseOverrideLineWeightFlag()).lineWeight;
  if (context->resolveLineWeight(weight, weight, this, true, false))
    traits.set(&OdGiTraits::lineWeight, dgnWeightToLineWeight(weight));
}

// The colour materials aren't among the stored fields, so they are copied here by hand. The source
// must be a level.
void OdDgLevelTableRecord::copyFrom(const OdRxObject* source) {
  OdDgTableRecord::copyFrom(source);
  colorMaterials_ = static_cast<const OdDgLevelTableRecord*>(source)->colorMaterials_;
}

void OdDgLevelTableRecord::takeNumberOf(const OdDgElement& replaced) {
  OdDgTableRecord::takeNumberOf(replaced);
  setLevelNumber(static_cast<const OdDgLevelTableRecord&>(replaced).getLevelNumber());
}

// A level table takes the record through its own add, where the masks learn of the level.
void OdDgLevelTableRecord::placeIn(OdDgElement* owner) {
  if (const auto levels = OdDgLevelTable::cast(owner))
    levels->add(this);
  else
    OdDgTableRecord::placeIn(owner);
}

void OdDgLevelTableRecord::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgTableRecord::remapLinkageIds(mapping);
  // The colour materials aren't part of the stored fields, so a clone fetches them from its
  // original.
  if (const auto original = mapping.findOriginal(elementId()).open<OdDgLevelTableRecord>())
    colorMaterials_ = original->colorMaterials_;
}

// "qualifier" "name"; a text without quotes is the name.
OdDgLevelTableRecord::Material OdDgLevelTableRecord::material(MaterialKind kind) const {
  Material m;
  const OdString text = getStringLinkage(kFirstMaterialText + uint32_t(kind));
  // Splitting "Q" "N" at the quotes gives five parts: empty, Q, a blank, N, empty. The name is the
  // last but one; the parts up to the blank are joined again and lose their leading quote, so a
  // qualifier may contain quotes itself. Three parts mean that only the name was quoted and the
  // qualifier, if there is one, stands before it.
  const QStringList parts = text.split('"');
  if (parts.size() < 3) {
    m.name = text;
  } else {
    m.name = parts[parts.size() - 2];
    m.qualifier = parts.size() == 3 ? parts[0] : parts.mid(0, parts.size() - 3).join('"').mid(1);
  }
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgFillLinkage::kPrimaryId))
    if (l->isA() == OdDgInternalMaterialLinkage::rxClass() && database()) {
      const auto& material = static_cast<OdDgInternalMaterialLinkage&>(*l);
      if (material.getMaterialKind() == kind)
        m.id = database()->getElementId(material.getMaterialId());
    }
  return m;
}

// Both texts are written in quotes even if one is empty, the form that material() takes apart;
// with both empty the stored text is emptied.
void OdDgLevelTableRecord::setMaterial(MaterialKind kind, const Material& m) {
  const bool named = !m.name.isEmpty() || !m.qualifier.isEmpty();
  setStringLinkage(kFirstMaterialText + uint32_t(kind),
                   named ? '"' + m.qualifier + "\" \"" + m.name + '"' : OdString());
  // Removal works by primary id and would take fills and the other material kinds along. They are
  // therefore fetched beforehand and put back, all but the material of this kind.
  const auto others = getLinkages(OdDgFillLinkage::kPrimaryId);
  removeLinkages(OdDgFillLinkage::kPrimaryId);
  for (const OdDgAttributeLinkagePtr& l : others)
    if (l->isA() != OdDgInternalMaterialLinkage::rxClass() ||
        static_cast<OdDgInternalMaterialLinkage&>(*l).getMaterialKind() != kind)
      addLinkage(l);
  if (m.id.isNull()) return;
  OdDgInternalMaterialLinkage linkage;
  linkage.setMaterialId(m.id.getHandle());
  linkage.setMaterialKind(kind);
  addLinkage(&linkage);
}

// A null id clears name, qualifier and linkage. An id of something else throws before anything is
// changed.
void OdDgLevelTableRecord::setMaterialId(MaterialKind kind, OdDgElementId id) {
  const auto material = id.open<OdDgMaterialTableRecord>();
  if (!id.isNull() && !material) throw OdError(eNotThatKindOfClass);
  setMaterial(kind, {{}, material ? material->getName() : OdString(), id});
}

// Reads the whole material, changes the one text that the member pointer names and writes it back,
// so that the other text is kept.
void OdDgLevelTableRecord::setText(MaterialKind kind, OdString Material::*text,
                                   const OdString& value) {
  Material changed = material(kind);
  changed.*text = value;
  setMaterial(kind, changed);
}

// An index past the end gives an empty entry here; in setEntryAt and removeEntryAt it changes
// nothing in the list.
OdDgLevelTableRecord::ColorMaterial OdDgLevelTableRecord::getEntryAt(size_t index) const {
  return index < colorMaterials_.size() ? colorMaterials_[index] : ColorMaterial();
}

void OdDgLevelTableRecord::setEntryAt(size_t index, const ColorMaterial& entry) {
  prepareWrite();
  if (index < colorMaterials_.size()) colorMaterials_[index] = entry;
}

void OdDgLevelTableRecord::addEntry(const ColorMaterial& entry) {
  prepareWrite();
  colorMaterials_.push_back(entry);
}

void OdDgLevelTableRecord::removeEntryAt(size_t index) {
  prepareWrite();
  if (index < colorMaterials_.size()) colorMaterials_.erase(colorMaterials_.begin() + long(index));
}

void OdDgLevelTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  // The colour and style numbers of such a level belong to the referenced design and mean nothing
  // in this one's tables.
  if (isOfReference()) return;
  v.lineStyle(element_.lineStyle);
  v.color(element_.color);
  if (getUseOverrideLineStyleFlag()) v.lineStyle(override_.lineStyle);
  if (getUseOverrideColorFlag()) v.color(override_.color);
}

void OdDgLevelTable::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTable::copySymbologyTo(v);
  v.element(referenceAttachment_);
}

void OdDgLevelTable::fields(OdDgFiler& f) {
  f.u16(value0_);
  f.u16(flags_);
  f.u64(referenceAttachment_);
  f.real(value12_);
  f.real(value20_);
}

// The record is appended directly and not through add, so no mask is touched, and the entry id has
// to be given here.
void OdDgLevelTable::createDefaultRecords() {
  const OdDgLevelTableRecordPtr level = OdDgLevelTableRecord::createObject();
  level->setName("Default");
  level->setEntryId(kDgDefaultLevel);
  components()->append(level);
}

// The first level in table order wins if several have the number; null if none has it.
OdDgElementId OdDgLevelTable::getLevelIdByNumber(uint32_t number) const {
  OdDgElementId found;
  forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
    if (found.isNull() && level.getLevelNumber() == number) found = level.elementId();
  });
  return found;
}

uint32_t OdDgLevelTable::getMaxLevelNumber() const {
  uint32_t highest = 0;
  forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
    highest = std::max(highest, level.getLevelNumber());
  });
  return highest;
}

// The entry id is settled first, as the level number falls back on it. An id that is 0 or taken
// becomes the highest plus one, stepping over that of the default level; if the sum wraps to 0, a
// free id is sought instead. A free level number is kept. Otherwise entry id 70 also gives number
// 70 unless a level has it, and then the highest number plus one.
void OdDgLevelTable::prepareNewRecord(OdDgTableRecord& record) {
  auto& level = static_cast<OdDgLevelTableRecord&>(record);
  if (!level.getEntryId() || !getRecordIdByEntryId(level.getEntryId()).isNull()) {
    uint32_t next = getMaxEntryId(kDgDefaultLevel) + 1;
    if (!next) next = getFreeEntryId(1, UINT32_MAX);
    level.setEntryId(next == kDgDefaultLevel ? next + 1 : next);
  }
  if (level.getLevelNumber() && getLevelIdByNumber(level.getLevelNumber()).isNull()) return;
  const uint32_t wanted = level.getEntryId();
  level.setLevelNumber(getLevelIdByNumber(wanted).isNull() ? wanted : getMaxLevelNumber() + 1);
}

// The successor keeps the former level's number, 0 included, unless a level in the table has that
// number by now; then it gets the highest plus one.
void OdDgLevelTable::prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) {
  const uint32_t number = static_cast<const OdDgLevelTableRecord&>(former).getLevelNumber();
  auto& level = static_cast<OdDgLevelTableRecord&>(record);
  level.setLevelNumber(number && !getLevelIdByNumber(number).isNull() ? getMaxLevelNumber() + 1
                                                                      : number);
  OdDgTable::prepareSuccessor(record, former);
}

// A view may hold the masks of references too, whose entry ids are those of other levels.
static void updateMasks(const OdDgElement& of, const OdDgLevelTableRecord& level) {
  if (!of.components()) return;
  const bool isView = of.isKindOf(OdDgView::rxClass());
  of.components()->forEachOf<OdDgLevelMask>(kOdDgForWrite, [&](OdDgLevelMask& mask) {
    // In a view only the masks of the design's own levels take the change; under an attachment all
    // masks do.
    if (!isView || mask.getReferenceAttachmentId().isNull())
      mask.setLevelIsVisible(level.getEntryId(), level.isVisible());
  });
}

// The base class adds the record first, because the masks are set by an entry id that may be given
// only then. A reference's table updates the masks of its attachment, the design's own table those
// in the views of all view groups.
void OdDgLevelTable::add(OdDgTableRecord* record, bool noMaskUpdate) {
  OdDgTable::add(record);
  if (!database() || noMaskUpdate) return;
  const auto& level = static_cast<OdDgLevelTableRecord&>(*record);
  if (!isOneOfItsKind()) {
    const auto attachment = database()->getElementId(referenceAttachment_).openElement();
    if (attachment) updateMasks(*attachment, level);
    return;
  }
  OdDgViewGroupTable(*database()).forEach(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForRead, [&](OdDgView& view) { updateMasks(view, level); });
  });
}

// The first id of the path is opened in this design as the outermost attachment, and the rest is
// followed from there: of three ids, two are passed on. The answer is 0 without a linkage, a path,
// a database or that attachment.
uint64_t OdDgLevelTable::getAttachmentValueFromPathLinkage() const {
  const auto linkage = findLinkage<OdDgReferenceAttachPathLinkage>();
  if (!linkage || linkage->path().empty() || !database()) return 0;
  const auto outermost =
      database()->getElementId(linkage->path()[0]).open<OdDgReferenceAttachmentHeader>();
  if (!outermost) return 0;
  return findReferenceOverrideByPath({linkage->path().begin() + 1, linkage->path().end()},
                                     *outermost);
}
