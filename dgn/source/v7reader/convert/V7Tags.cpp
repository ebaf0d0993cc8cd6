/*
 * Converts V7 tag sets and tags into their OdDg counterparts. convertV7TagSets has to run first:
 * it fills converter.tagSets, which leads from a V7 set's association id to the new set element,
 * and from V7 definition ids to the new ones. convertV7Tag finds its way through that table and
 * throws when the set, the definition or a matching value type is missing. The tag's origin and
 * its association depend on other elements and are resolved through the converter, the association
 * at a later time.
 */
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffTag.h"

namespace {

constexpr int kLongestName = 32;

// Other designs may have definitions without a name, or two of the same name.
OdString makeUniqueTagDefinitionName(const Dgn7Converter& converter,
                                     const OdDgTagDefinitionSet& set, const OdString& name) {
  if (!name.isEmpty() && !set.getDefinitionByName(name)) return name;
  converter.warning(
      odFormat("V7-V8 converter: a tag definition with %s name was renamed automatically",
               name.isEmpty() ? "empty" : "duplicate"));
  // Counts up until a name is free: a second "Width" becomes "Width #1 (duplicate name)", a third
  // one "Width #2 (duplicate name)", and nameless ones become "Unnamed #1" and "Unnamed #2".
  for (int i = 1;; ++i) {
    const OdString other = name.isEmpty()
                               ? odFormat("Unnamed #%d", i)
                               : odFormat("%ls #%d (duplicate name)", qUtf16Printable(name), i);
    if (!set.getDefinitionByName(other)) return other;
  }
}

// Values go over in their own type; bytes aren't taken along.
void convertDefault(const TagDefinition& from, OdDgTagValue& to) {
  if (from.getType() == from.kString) to.set(from.getStringDefault());
  if (from.getType() == from.kShort) to.set(from.getShortDefault());
  if (from.getType() == from.kLong) to.set(from.getLongDefault());
  if (from.getType() == from.kDouble) to.set(from.getDoubleDefault());
}

// A value of another type sets nothing, so the tag keeps what it was created with.
void convertValue(const CIsffTag& from, OdDgTagElement& to) {
  if (from.getValueType() == from.kString) to.setValue(from.getStringValue());
  if (from.getValueType() == from.kShort) to.setValue(from.getShortValue());
  if (from.getValueType() == from.kLong) to.setValue(from.getLongValue());
  if (from.getValueType() == from.kDouble) to.setValue(from.getDoubleValue());
}

void convertTagSet(Dgn7Converter& converter, const CIsffTagSet& r) {
  OdDgDatabase& database = converter.database();
  // Sets of one name are one set.
  const OdString name = r.getName().left(kLongestName);
  // The name is cut before the search as well as before setName, so sets that differ only behind
  // the 32nd character come together too.
  auto set = database.findNonModelElement(OdDgType::kDgnStoreHeader, name)
                 .open<OdDgTagDefinitionSet>(kOdDgForWrite);
  if (!set) {
    set = OdDgTagDefinitionSet::createObject();
    set->setName(name);
    database.addNonModelElement(set);
  }
  Dgn7Converter::TagSet& entry = converter.tagSets[r.getAssocId()];
  entry.set = set->elementId();
  for (int i = 0; i < r.getDefinitionCount(); ++i) {
    const TagDefinition& d = r.getDefinition(i);
    // The name is checked against the set as it has grown so far, with what earlier sets of the
    // same name brought in. Each definition must therefore be added before the next name is
    // chosen.
    const OdDgTagDefinitionPtr definition =
        set->addDefinition(d.getType(), makeUniqueTagDefinitionName(converter, *set, d.getName()));
    definition->setPrompt(d.getPrompt());
    convertDefault(d, definition->defaultValue());
    entry.definitions[d.getId()] = definition->getId();
  }
}

}  // namespace

// Merging has to wait until all sets are converted. If sets 5 and 9 became one element, a tag that
// names set 5 and a definition known only from set 9 is then found. insert leaves existing ids
// alone, so a set's own definition wins over another's with the same id.
void convertV7TagSets(Dgn7Converter& converter) {
  for (const auto& record : *converter.design())
    if (const auto* const set = dynamic_cast<const CIsffTagSet*>(record.get()))
      converter.guard("tag set(|s)", [&] { convertTagSet(converter, *set); });
  // A tag may name one of several equal sets, and a definition of another.
  for (auto& [id, set] : converter.tagSets)
    for (const auto& [otherId, other] : converter.tagSets)
      if (other.set == set.set)
        set.definitions.insert(other.definitions.begin(), other.definitions.end());
}

OdDgElementPtr convertV7Tag(Dgn7Converter& c, const CIsffTag& r) {
  const auto set = c.tagSets.find(r.getTagSetSignature());
  if (set == c.tagSets.end()) throw OdError("The tag's set isn't there");
  const auto definition = set->second.definitions.find(r.getTagId());
  if (definition == set->second.definitions.end())
    throw OdError("The tag's definition isn't there");

  const auto definitions = set->second.set.open<OdDgTagDefinitionSet>();
  const OdDgTagDefinition* const d =
      definitions ? definitions->getDefinitionById(definition->second) : nullptr;
  // convertValue picks the setter by the record's type, so a mismatch has to be stopped before it.
  if (!d || d->getType() != r.getValueType())
    throw OdError("The tag's value isn't of the type that its definition says");

  const auto tag = OdDgTagElement::createObject();
  tag->set3dElement(c.is3d());
  tag->setTagDefinitionId(set->second.set, definition->second);
  convertValue(r, *tag);
  tag->setForceValueFlag(true);

  const DG_TEXT_OPTIONS text = r.getTextAttributes();
  tag->setSlant(text.slantAngle * kPi / 180);
  tag->setSlantFlag(text.flags & text.kSlanted);
  tag->setLineBelowOffset(text.underlineSpacing);
  tag->setLineBelowFlag(text.flags & text.kUnderlined);
  tag->setVerticalFlag(text.flags & text.kVertical);
  tag->setSpacing(text.interCharacterSpacing);
  tag->setSpacingFlag(text.flags & text.kSpaced);
  tag->setFixedWidthSpacingFlag(text.flags & text.kFixedWidth);
  tag->setFontEntryId(r.getFontNumber());
  tag->setJustification(r.getJustification());
  // A zero length or height leaves the size that the new tag came with.
  if (r.getTextLength() != 0) tag->setWidth(r.getTextLength());
  if (r.getTextHeight() != 0) tag->setHeight(r.getTextHeight());
  if (c.is3d())
    tag->setRotation3d(matrixToQuaternion(r.getRotation()));
  else
    tag->setRotation2d(std::atan2(r.getRotation()(1, 0), r.getRotation()(0, 0)));

  const AssocPointData& place = r.getOriginAssociation();
  // A tag whose point can't be resolved is still converted, but made invisible below, as it has no
  // proper origin.
  const bool isPlaced =
      c.guard("place(|s) of tags", [&] { tag->setOrigin(resolveV7Point(c, place)); });
  tag->setInvisibleOverridable(!r.isVisible() || !isPlaced);
  tag->setOffset(r.getOrigin().asVector());
  tag->setUseOffsetFlag(true);
  // The id is looked up when this runs, not now, since the other element may not be converted yet.
  // It is copied because place belongs to the record; the converter is held by reference and must
  // still exist then.
  c.later(
      [&c, id = place.assocId, tag] { tag->setAssociatedElement(c.lookupMappedId(id), false); });
  return tag;
}
