// Which writer an entity goes to, what all entities share, and block references.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbText.h"
#include "plugin/services/RDwgServices.h"

// Writes the handle in hexadecimal, the way handles appear in DXF text: 255 becomes "ff".
static QString handleText(const RObject& object) { return QString::number(object.getHandle(), 16); }

// Checks the layer, finds the block, lets exportGeometry make the entity and then adds what all
// entities share. An entity that can't be written is logged or reported and the export goes on
// with the next one. Only OdError is caught; any other exception ends up in exportFile and stops
// the save. The three flags have no effect.
void RDwgExporter::exportEntity(REntity& entity, bool, bool, bool) {
  const RLayer* layer = getDocument().queryLayerDirect(entity.getLayerId());
  if (!layer || layer->isUndone()) {
    warnUser(layer ? "Entity on deleted layer." : "Entity on NULL layer.");
    warnUser(QString("Entity NOT saved: %1").arg(handleText(entity)));
    return;
  }
  // addEntityToBlock only fills this while it is null, so an entity left from the previous call
  // would hide the new one from the catch block below.
  entityInWork_ = nullptr;
  try {
    OdDbBlockTableRecord* block = blockOf(entity);
    if (!block) {
      const QString blockName = getDocument().getBlockName(entity.getBlockId());
      // The drawn form of dimensions that are gone.
      if (blockName.startsWith("*D", Qt::CaseInsensitive) &&
          !dimensionBlockNames.contains(blockName.toUpper()))
        return;
      qWarning().noquote()
          << "RDwgExporter::exportEntity: entity NOT saved (parent block not found):"
          << blockName + ")";
      qWarning() << entity;
      // Counted here and not shown at once: exportFile passes the collected messages to the user
      // after the file is written.
      losses_.add("%n entit(y|ies) NOT saved: (its|their) block is missing");
      return;
    }
    // The writer has put the entity in the block already. The shared properties come afterwards
    // because they must replace the database defaults that addEntityToBlock sets.
    if (const OdDbEntityPtr written = exportGeometry(*block, entity)) {
      exportEntityCommon(entity, *written);
    } else if (entity.getType() != RObject::Attribute && entity.getType() != RObject::Viewport) {
      qWarning() << "RDwgExporter::exportEntity: Entity is NULL. Entity not stored in DXF/DWG: "
                 << QString("0x%1").arg(handleText(entity));
      qWarning() << entity;
      losses_.add("%n entit(y|ies) NOT saved: (it has|they have) no valid geometry");
    }
  } catch (const OdError& e) {
    // Half an entity must not stay in the drawing.
    if (entityInWork_) entityInWork_->erase();
    RDwgServices::printErrorStackTrace(e);
    qWarning() << "RDwgExporter::exportEntity: Exception occurred. Entity NOT saved: \n" << entity;
    warnUser(QString("Exception occurred. Entity NOT saved: %1").arg(handleText(entity)));
  }
  entityInWork_ = nullptr;
}

// Looked up by name once: every entity asks for its block, layer and line type.
template <class Find>
OdDbObjectId RDwgExporter::recordOf(RObject::Id hostId, Find find) {
  // find runs only for an id that isn't in the map yet. A null result is kept as well, so a block,
  // layer or line type has to be written before the first entity asks for it. All three kinds
  // share one map, which relies on host ids being distinct across them.
  const auto known = recordIds_.constFind(hostId);
  return known != recordIds_.constEnd() ? *known : *recordIds_.insert(hostId, find());
}

// Anonymous blocks are found by the id noted under the host's name; other blocks are looked up
// under the name they were written with, which may differ from the host's.
OdDbObjectId RDwgExporter::blockNamed(const QString& hostName) const {
  const auto anonymous = anonymousBlockIds.constFind(hostName);
  if (anonymous != anonymousBlockIds.constEnd()) return *anonymous;
  return database->table(OdDbFields::kBlocks)
      ->getAt(RDwgServices::toOdString(getSymbolTableName("block", hostName)));
}

// Null when the block has no record in the drawing, which exportEntity reports as a loss.
OdDbBlockTableRecord* RDwgExporter::blockOf(const REntity& entity) {
  const RObject::Id id = entity.getBlockId();
  return recordOf(id, [&] { return blockNamed(getDocument().getBlockName(id)); })
      .get<OdDbBlockTableRecord>();
}

void RDwgExporter::addEntityToBlock(OdDbBlockTableRecord& block, const OdDbEntityPtr& entity,
                                    const REntity& source, bool defaults, bool append) {
  const OdDbHandle handle = source.getHandle();
  // A valid id means that the handle is already in use in this database. The entity then gets a
  // fresh handle, as two objects can't share one.
  if (database->getOdDbObjectId(handle).isValid()) {
    qDebug().noquote() << "existing handle caught: " << handleText(source)
                       << ", using new handle instead";
    database->addObject(entity, block.objectId());
  } else {
    database->addObject(entity, block.objectId(), handle);
  }
  // Only the first entity counts: attributes are added after their block reference and must not
  // take its place, since exportEntity erases this one on an error.
  if (!entityInWork_) entityInWork_ = entity;
  if (defaults) entity->setDatabaseDefaults(database);
  if (append) block.append(entity->objectId());
}

// Serves entities from exportEntity and attributes from exportAttribute. The entity must be in the
// database by now, and the layer and line type records must have been written.
void RDwgExporter::exportEntityCommon(const REntity& source, OdDbEntity& entity) {
  entity.setLayer(recordOf(source.getLayerId(), [&] {
    const QString name = getDocument().getLayerName(source.getLayerId());
    return database->recordNamed(OdDbFields::kLayers,
                                 RDwgServices::toOdString(getSymbolTableName("layer", name)));
  }));
  const OdDbObjectId linetype = recordOf(source.getLinetypeId(), [&] {
    const QString name = getDocument().getLinetypeName(source.getLinetypeId());
    return database->table(OdDbFields::kLinetypes)
        ->getAt(RDwgServices::toOdString(getSymbolTableName("linetype", name)));
  });
  if (linetype.isNull()) qWarning() << "RDwgExporter::exportEntityCommon: line type not found.";
  // Without a record of its own line type the entity takes that of its layer, so it is still
  // saved.
  entity.setLinetype(linetype.isNull() ? database->getLinetypeByLayerId() : linetype);
  entity.setLinetypeScale(source.getLinetypeScale());
  entity.setLineWeight(RDwgServices::toOdDbLineWeight(source.getLineweight()));
  entity.setColor(colorFor(source.getColor()));
  // Hidden viewports are switched off instead, and keep their frame.
  entity.setVisible(!source.getData().isHidden() || source.getType() == RObject::Viewport);

  // Leaves out the derived properties below too, not just the stored ones.
  if (!settings_.customProperties) return;
  // What the host knows of an entity and drawings have no place for.
  PropertyMap derived;
  if (source.getType() == RObject::Arc) {
    if (static_cast<const RArcEntity&>(source).getData().isReversed())
      derived.insert("reversed", "1");
  } else if (source.getType() == RObject::Viewport) {
    const double rotation = static_cast<const RViewportEntity&>(source).getData().rotation;
    // Twelve decimals keep the angle close to the host's value: 0.5 is stored as "0.500000000000".
    // A rotation within the tolerance of zero adds nothing.
    if (std::fabs(rotation) > KV::PointTolerance)
      derived.insert("rotation", QString::number(rotation, 'f', 12));
  } else if (source.getType() == RObject::Text) {
    const double factor = static_cast<const RTextEntity&>(source).getData().getLineSpacingFactor();
    // Drawings take factors from 0.25 to 4, and none before R2000. So 5 is stored for every
    // release, 1.5 only for those before R2000, and 1 for none.
    if (factor > 4.0 || factor < 0.25 || (version < OdDb::kR2000 && factor != 1))
      derived.insert("linespacingfactor", QString::number(factor, 'f', 12));
  }
  exportXData(source, entity, derived);
}

// Picks the writer by type. The casts are unchecked, so getType must agree with the object's real
// class.
OdDbEntityPtr RDwgExporter::exportGeometry(OdDbBlockTableRecord& block, REntity& entity) {
  switch (entity.getType()) {
// Expands to one case for each type listed in entities.def: BlockReference, for instance, leads to
// exportBlockReferenceEntity. A new type in that list needs a writer of the matching name.
#define ENTITY(Type)  \
  case RObject::Type: \
    return export##Type##Entity(block, static_cast<R##Type##Entity&>(entity));
#include "export/entities.def"
#undef ENTITY
    case RObject::Viewport: {
      // The layout's own view went with the layout.
      auto& viewport = static_cast<RViewportEntity&>(entity);
      return viewport.getData().overall ? nullptr : exportViewportEntity(block, viewport);
    }
    case RObject::Attribute:  // goes with its block reference
    case RObject::DocumentVariables:
    case RObject::Layer:
    case RObject::Linetype:
    case RObject::Block:
    case RObject::Layout:
    case RObject::View:
    case RObject::TypeCount:
      break;
  }
  // exportEntity counts this null as a lost entity for all types except Attribute and Viewport.
  return nullptr;
}

// The reference joins the block before its values are set, so a failure after that has to throw:
// exportEntity then erases it. Attributes come last, when the reference is complete.
OdDbEntityPtr RDwgExporter::exportBlockReferenceEntity(OdDbBlockTableRecord& block,
                                                       RBlockReferenceEntity& entity) {
  const RBlockReferenceData& data = entity.getData();
  const QString name = data.getReferencedBlockName();
  if (name.isEmpty()) {
    qWarning() << "block reference block name empty";
    return nullptr;
  }
  OdSmartPtr<OdDbBlockReference> reference;
  // A single insert is a plain reference; 3 columns by 1 row already needs the array class, which
  // adds counts and spacings.
  if (data.getColumnCount() == 1 && data.getRowCount() == 1) {
    reference = newEntity<OdDbBlockReference>(block, entity);
  } else {
    auto array = newEntity<OdDbMInsertBlock>(block, entity);
    array->setColumns(data.getColumnCount());
    array->setRows(data.getRowCount());
    array->setColumnSpacing(data.getColumnSpacing());
    array->setRowSpacing(data.getRowSpacing());
    reference = array;
  }
  reference->setPosition(RDwgServices::toOdGePoint3d(data.getPosition()));
  OdGeScale3d scale = RDwgServices::toOdGeScale3d(data.getScaleFactors());
  // A z factor of zero would flatten the block and leave a transformation without an inverse.
  // Factors of (2, 2, 0) become (2, 2, 1), while x and y stay as they are.
  if (std::fabs(scale.sz) < KV::PointTolerance) scale.sz = 1;
  reference->setScaleFactors(scale);
  reference->setRotation(data.getRotation());
  const OdDbObjectId shown = blockNamed(name);
  // Returning null here would leave a reference to nothing in the block, as it was added above.
  if (shown.isNull()) throw OdError(QString("Block \"%1\" is missing").arg(name), eNullObjectId);
  reference->setBlockTableRecord(shown);

  for (RObject::Id id : getDocument().queryChildEntities(entity.getId(), RObject::Attribute)) {
    const auto* source = dynamic_cast<RAttributeEntity*>(getDocument().queryEntityDirect(id));
    // Deleted attributes, and children that aren't attributes, are passed over.
    if (source && !source->isUndone()) exportAttribute(block, *reference, *source);
  }
  return reference;
}

// One that the drawing refuses doesn't cost the block reference.
void RDwgExporter::exportAttribute(OdDbBlockTableRecord& block, OdDbBlockReference& reference,
                                   const RAttributeEntity& source) {
  const OdSmartPtr<OdDbAttribute> attribute = odNew<OdDbAttribute>();
  try {
    initSimpleTextBased(*attribute, source.getData());
    attribute->setTag(RDwgServices::toOdString(source.getData().getTag()));
    attribute->setInvisible(source.getData().isInvisible());
    // Not appended to the block's own entities, because the attribute is reached through its
    // reference below. The defaults aren't needed either, as exportEntityCommon follows.
    addEntityToBlock(block, attribute, source, false, false);
    exportEntityCommon(source, *attribute);
    reference.appendAttribute(attribute);
  } catch (const OdError& e) {
    // exportEntity wouldn't clean this up: entityInWork_ holds the block reference, and the error
    // ends here so that the next attribute can be tried.
    database->removeObject(attribute->objectId());
    RDwgServices::printErrorStackTrace(e);
    warnUser(QString("Exception occurred. Entity NOT saved: %1").arg(handleText(source)));
  }
}
