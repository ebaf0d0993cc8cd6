/*
 * Carries the common part of an object's record between the object and a DWG stream, with one
 * sequence of calls for reading and writing. Variables are first set from the object, then each
 * call on f writes them or replaces them with what was read, and at the end they go back into the
 * object. The order of the calls is the order in the file, and f.since() picks what a version has.
 * Counts, flags and kinds come first and decide which references follow, so both halves must
 * agree.
 */
#include "kit/dwg/OdDwgCommon.h"

#include "kit/database/OdDbDatabase.h"

namespace {

constexpr unsigned kNamed = 3;  // a reference follows

// A null id counts as the usual one, so an entity without a linetype is by layer.
bool is(OdDbObjectId id, OdDbObjectId usual) { return id.isNull() || id == usual; }

// Reactors and extension dictionary: counts among the numbers, references behind the owner's.
struct Attachments {
  int64_t reactors = 0;
  bool noDictionary = false;

  void counts(OdDwgFields& f, OdDbObject& o) {
    reactors = 0;
    // Only reactors that f holds are counted, since references() writes just those; the two must
    // match.
    for (OdDbObjectId id : o.persistentReactors()) reactors += f.holds(id);
    noDictionary = !f.holds(o.extensionDictionary());
    f.int32(0, reactors);
    if (f.since(OdDb::kR2004))
      f.flag(0, noDictionary);
    else if (f.reading())
      noDictionary = false;
    // Before 2004 there is no flag and the dictionary reference is always present, even if null.
    if (f.since(OdDb::kR2013)) {
      bool dataElsewhere = false;  // modeler data in a section of their own
      f.flag(0, dataElsewhere);
    }
  }

  void references(OdDwgFields& f, OdDbObject& o) {
    if (f.reading()) {
      for (int64_t i = 0; i < reactors; ++i) {
        OdDbObjectId id;
        f.ref(0, id, OdDbFields::kSoftPointer);
        // Null references are dropped, so the object may end up with fewer reactors than the
        // count.
        if (!id.isNull()) o.addPersistentReactor(id);
      }
    } else {
      for (OdDbObjectId id : o.persistentReactors())
        if (f.holds(id)) f.ref(0, id, OdDbFields::kSoftPointer);
    }
    // The version test matters when writing: before 2004 the reference has to be there even
    // without a dictionary.
    if (noDictionary && f.since(OdDb::kR2004)) return;
    OdDbObjectId dictionary = o.extensionDictionary();
    f.ref(0, dictionary, OdDbFields::kHardOwner);
    if (f.reading() && !dictionary.isNull()) o.setExtensionDictionary(dictionary);
  }
};

}  // namespace

// The owner's reference stands between the counts and the references of the attachments, which is
// why those are split in two.
void odDwgObjectFields(OdDwgFields& f, OdDbObject& o) {
  Attachments attachments;
  attachments.counts(f, o);
  OdDbObjectId owner = o.ownerId();
  f.ref(0, owner, OdDbFields::kSoftPointer);
  o.setOwnerId(owner);
  attachments.references(f, o);
}

void odDwgEntityFields(OdDwgFields& f, OdDbEntity& e, const OdDwgRoots& roots, OdDwgLinks& links) {
  const bool r2000 = f.since(OdDb::kR2000), r2004 = f.since(OdDb::kR2004),
             r2007 = f.since(OdDb::kR2007);
  const OdDbObjectId self = e.objectId();

  // The owner is model space, the current paper space, or named.
  OdDbObjectId owner = e.ownerId();
  // Only mode 0 is followed by a reference to the owner.
  unsigned mode = owner == roots.modelSpace ? 2 : owner == roots.paperSpace ? 1 : 0;
  f.bits2(0, mode);
  Attachments attachments;
  attachments.counts(f, e);

  OdDbObjectId linetype = e.linetypeId();
  unsigned linetypeKind = is(linetype, roots.byLayer)    ? 0
                          : linetype == roots.byBlock    ? 1
                          : linetype == roots.continuous ? 2
                                                         : kNamed;
  // Before 2000 one bit tells by layer from all else, so by block and continuous are written as
  // references too.
  if (!r2000) {
    bool byLayer = linetypeKind == 0;
    f.flag(0, byLayer);
    linetypeKind = byLayer ? 0 : kNamed;
  }
  // Neighbours in a chain mostly have neighbouring handles.
  bool neighbours =
      links.previous.handle() + 1 == self.handle() && links.next.handle() == self.handle() + 1;
  if (!r2004) f.flag(0, neighbours);

  OdCmColor color = e.color();
  uint32_t transparency = e.transparency();
  const bool namedColor = f.entityColor(color, transparency);
  double scale = e.linetypeScale();
  f.real(48, scale);
  OdDbEntity::Rare rare = e.rare();
  unsigned plotStyleKind = rare.plotStyle.isNull() ? 0 : kNamed,
           materialKind = rare.material.isNull() ? 0 : kNamed;
  if (r2000) {
    f.bits2(0, linetypeKind);
    f.bits2(0, plotStyleKind);
  }
  if (r2007) {
    f.bits2(0, materialKind);
    f.byte(0, rare.shadowFlags);
  }
  // These point into the local copy, so reading leaves the entity alone until the end.
  OdDbObjectId* const styles[] = {&rare.fullVisualStyle, &rare.faceVisualStyle,
                                  &rare.edgeVisualStyle};
  bool hasStyle[3];
  for (int i = 0; i < 3; ++i) {
    // Stays false before 2010, so no style reference is read or written there.
    hasStyle[i] = !styles[i]->isNull() && f.since(OdDb::kR2010);
    if (f.since(OdDb::kR2010)) f.flag(0, hasStyle[i]);
  }
  int invisible = !e.isVisible();
  f.int16(60, invisible);
  int weight = OdDb::lineWeightIndex(e.lineWeight());
  if (r2000) f.byte(370, weight);

  if (mode == 0) f.ref(0, owner, OdDbFields::kSoftPointer);
  attachments.references(f, e);
  OdDbObjectId layer = e.layerId();
  // Before 2000 layer and linetype stand ahead of the chain and the color; from 2000 on they come
  // after both.
  if (!r2000) {
    f.ref(8, layer, OdDbFields::kHardPointer);
    if (linetypeKind == kNamed) f.ref(6, linetype, OdDbFields::kHardPointer);
  }
  if (!r2004 && !neighbours) {
    f.ref(0, links.previous, OdDbFields::kSoftPointer);
    f.ref(0, links.next, OdDbFields::kSoftPointer);
  }
  if (namedColor) {
    OdDbObjectId book;
    f.ref(0, book, OdDbFields::kHardPointer);
    // A reference that isn't in the map leaves the color as entityColor() gave it.
    if (const auto named = f.namedColors.find(book); named != f.namedColors.end())
      color = named->second;
  }
  if (r2000) {
    f.ref(8, layer, OdDbFields::kHardPointer);
    if (linetypeKind == kNamed) f.ref(6, linetype, OdDbFields::kHardPointer);
  }
  if (materialKind == kNamed && r2007) f.ref(347, rare.material, OdDbFields::kHardPointer);
  if (plotStyleKind == kNamed && r2000) f.ref(390, rare.plotStyle, OdDbFields::kHardPointer);
  for (int i = 0; i < 3; ++i)
    if (hasStyle[i]) f.ref(0, *styles[i], OdDbFields::kHardPointer);

  // Writing ends here; the rest stores what was read.
  if (!f.reading()) return;
  e.setOwnerId(mode == 2 ? roots.modelSpace : mode == 1 ? roots.paperSpace : owner);
  e.setLayer(layer);
  // By layer is stored as a null id, which is() takes for by layer again.
  e.setLinetype(linetypeKind == 0   ? OdDbObjectId()
                : linetypeKind == 1 ? roots.byBlock
                : linetypeKind == 2 ? roots.continuous
                                    : linetype);
  e.setColor(color);
  e.setTransparency(transparency);
  e.setLinetypeScale(scale);
  e.setVisible(!(invisible & 1));
  if (r2000) e.setLineWeight(OdDb::lineWeightAt(weight));
  // If none of these is set, the entity's rare properties stay untouched.
  if (plotStyleKind == kNamed || materialKind == kNamed || rare.shadowFlags || hasStyle[0] ||
      hasStyle[1] || hasStyle[2])
    e.editRare() = rare;
}

// An entity inside another's record has the same common part, then its own fields. It starts with
// empty links, and any that are read are dropped; roots must be set before.
void OdDwgFields::embedded(OdDbEntity& entity) {
  OdDwgLinks links;
  odDwgEntityFields(*this, entity, *roots, links);
  entity.fields(*this);
}
