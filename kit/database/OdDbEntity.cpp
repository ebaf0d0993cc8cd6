#include "kit/database/OdDbEntity.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSymbolTable.h"

ODRX_DEFINE(OdDbEntity)
ODRX_DEFINE(OdDbSequenceEnd)

OdDbObjectId OdDbEntity::layerId() const {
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
    editRare().proxyGraphics.clear();
  }
}

OdDbEntityPtr OdDbEntity::getTransformedCopy(const OdGeMatrix3d& m) const {
  const OdDbEntityPtr copy = clone();
  return copy->transformBy(m) == eOk ? copy : nullptr;
}
