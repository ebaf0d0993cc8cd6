/*
 * Holds the properties that entities share and passes them to and from files. A null layer or line
 * type is kept as null and resolved through the database when asked for. Seldom used properties
 * sit in a separately allocated Rare block, which rare() reads without creating and editRare()
 * creates on demand. sharedFields() works on local copies, so that resolved defaults and empty
 * blocks aren't stored by merely writing.
 */
#include "kit/database/OdDbEntity.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSymbolTable.h"

ODRX_DEFINE(OdDbEntity)
ODRX_DEFINE(OdDbSequenceEnd)

OdDbObjectId OdDbEntity::layerId() const {
  // Without a database there is nothing to resolve against, and the null id itself is returned.
  return layer_ || !database() ? layer_ : database()->getLayerZeroId();
}

OdDbObjectId OdDbEntity::linetypeId() const {
  return linetype_ || !database() ? linetype_ : database()->getLinetypeByLayerId();
}

static OdString nameOf(OdDbObjectId id) {
  const auto* record = id.get<OdDbSymbolTableRecord>();
  return record ? record->getName() : OdString();
}

OdString OdDbEntity::layer() const { return nameOf(layerId()); }
OdString OdDbEntity::linetype() const { return nameOf(linetypeId()); }

void OdDbEntity::setLinetype(const OdString& name) {
  // The name is looked up in the entity's own database, so it must belong to one first. An unknown
  // name throws before linetype_ changes.
  if (!database()) throw OdError(eNoDatabase);
  const OdDbObjectId id = database()->table(OdDbFields::kLinetypes)->getAt(name);
  if (id.isNull()) throw OdError(eInvalidSymbolTableName);
  linetype_ = id;
}

const OdDbEntity::Rare& OdDbEntity::rare() const {
  static const Rare none;
  return rare_.p ? *rare_.p : none;
}

OdDbEntity::Rare& OdDbEntity::editRare() {
  if (!rare_.p) rare_.p = std::make_unique<Rare>();
  return *rare_.p;
}

void OdDbEntity::setRare(const Rare& r) {
  // A block that exists is overwritten even by an empty one, or its old values would stay.
  if (rare_.p || r.material || r.plotStyle || r.fullVisualStyle || r.faceVisualStyle ||
      r.edgeVisualStyle || r.shadowFlags || !r.proxyGraphics.isEmpty())
    editRare() = r;
}

// On the sheet that was shown last: its entities stand beside those of the model.
bool OdDbEntity::isOnSheet() const {
  // Climbs past owners that are entities themselves, such as the polyline of a vertex, to the
  // first that isn't one.
  const OdDbObject* owner = ownerId().get<OdDbObject>();
  while (owner && owner->isKindOf(rxClass())) owner = owner->ownerId().get<OdDbObject>();
  return owner && owner->objectId() == database()->getPaperSpaceId();
}

void OdDbEntity::sharedFields(OdDbFields& f) {
  const bool hasSection = f.subclass("AcDbEntity");
  // Files are read whatever their release should know.
  const auto knows = [&f](OdDb::DwgVersion release) { return f.reading() || f.since(release); };
  // Worked out for writing only; the value read is dropped, as ownership decides.
  bool onSheet = !f.reading() && isOnSheet();
  if (knows(OdDb::kR12)) f.flag(67, onSheet, false);
  // Starts as the resolved id, so a file without this group gives layer "0" when read.
  OdDbObjectId layer = layerId();
  f.record(8, layer, OdDbFields::kLayers);
  OdDbObjectId linetype = linetypeId();
  if (f.reading() || linetype != database()->getLinetypeByLayerId())
    f.record(6, linetype, OdDbFields::kLinetypes);
  if (f.reading() || !color_.isByLayer()) f.color(62, color_);
  if (f.reading()) {
    layer_ = layer;
    linetype_ = linetype;
  }
  if (!knows(OdDb::kR13)) return;
  f.real(48, linetypeScale_, 1);
  f.flag(60, invisible_, false);
  if (knows(OdDb::kR2000)) f.int16(370, lineWeight_, OdDb::kLnWtByLayer);
  // Going to the index and back leaves only weights that lineWeightAt() can return.
  if (f.reading()) lineWeight_ = short(OdDb::lineWeightAt(OdDb::lineWeightIndex(lineWeight_)));
  if (knows(OdDb::kR2004)) f.int32(440, transparency_, 0);
  if (!hasSection || !(f.reading() || rare_.p)) return;

  // A copy of the whole block, so that members with no field here, such as faceVisualStyle,
  // survive setRare().
  Rare rare = this->rare();
  if (knows(OdDb::kR2000)) f.ref(390, rare.plotStyle, OdDbFields::kHardPointer);
  if (knows(OdDb::kR2007)) {
    f.ref(347, rare.material, OdDbFields::kHardPointer);
    f.ref(348, rare.fullVisualStyle, OdDbFields::kHardPointer);
    f.int16(284, rare.shadowFlags, 0);
  }
  // Has to precede pictureField(): afterwards it would put the copy's older picture over the one
  // just read.
  setRare(rare);
  pictureField(f);
  OdString layout;  // the owner says the same
  if (f.reading()) f.text(410, layout);
}

void OdDbEntity::pictureField(OdDbFields& f) {
  OdBinaryData picture = rare().proxyGraphics;
  // The length stands under 160 from release 2010 on and under 92 before.
  if (f.reading() || !picture.isEmpty()) f.bytes(f.since(OdDb::kR2010) ? 160 : 92, 310, picture);
  if (f.reading() && !picture.isEmpty()) editRare().proxyGraphics = picture;
}

void OdDbEntity::setDatabaseDefaults(OdDbDatabase* database) {
  const OdDbHeader& h = database->header();
  layer_ = h.CLAYER;
  linetype_ = h.CELTYPE;
  color_ = h.CECOLOR;
  linetypeScale_ = h.CELTSCALE;
  lineWeight_ = short(h.CELWEIGHT);
}

void OdDbEntity::setPropertiesFrom(const OdDbEntity* other) {
  layer_ = other->layer_;
  linetype_ = other->linetype_;
  color_ = other->color_;
  linetypeScale_ = other->linetypeScale_;
  transparency_ = other->transparency_;
  lineWeight_ = other->lineWeight_;
  invisible_ = other->invisible_;
  if (other->rare_.p) {
    editRare() = *other->rare_.p;
    // The picture shows the other entity's shape, not this one's.
    editRare().proxyGraphics.clear();
  }
}

OdDbEntityPtr OdDbEntity::getTransformedCopy(const OdGeMatrix3d& m) const {
  const OdDbEntityPtr copy = clone();
  // The base transformBy() answers eNotApplicable, so a class without its own gets null here.
  return copy->transformBy(m) == eOk ? copy : nullptr;
}
