/*
 * Carries entities across drawings by following their references. cloneEntities() reserves an id
 * for each entity, then copyOf() hands the ids it meets to translate(), which answers from ids_ or
 * copies the object by where it lives: in a symbol table, in a named dictionary, or under an owner
 * that is mapped already. The contents of blocks wait in unfilledBlocks_ until the list that
 * needed them is through. ids_ lasts as long as the mapping, so later calls find the records that
 * earlier ones have copied.
 */
#include "kit/database/OdDbIdMapping.h"

#include <QScopedValueRollback>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbFieldTape.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbProxy.h"
#include "kit/runtime/OdLimits.h"

namespace {

// Names that get no prefix. Of registered applications that is each one, as extended data are
// found by the application's name.
bool isKnownToAll(OdDbFields::Table table, const OdString& name) {
  const auto is = [&](const char* other) { return odEqualNoCase(name, other); };
  switch (table) {
    case OdDbFields::kLayers:
      return is("0") || is("Defpoints");
    case OdDbFields::kLinetypes:
      return is("ByLayer") || is("ByBlock") || is("Continuous");
    default:
      return table == OdDbFields::kRegApps;
  }
}

OdDbFields::Table kindOf(const OdDbSymbolTable& table) {
  // Tries the tables from the dimension styles downwards. Blocks are not compared: they are what
  // remains when no other table has this id.
  int kind = OdDbFields::kDimStyles;
  while (kind > OdDbFields::kBlocks &&
         table.database()->tableId(OdDbFields::Table(kind)) != table.objectId())
    --kind;
  return OdDbFields::Table(kind);
}

// Of an entity of a foreign class only its picture can be taken along.
OdDbObjectPtr pictureOf(const OdDbProxyEntity& entity) {
  const auto copy = odNew<OdDbProxyEntity>();
  copy->foreign()->className = entity.foreign()->className;
  copy->foreign()->dxfName = entity.foreign()->dxfName;
  return copy;
}

}  // namespace

// Objects refer to each other in rings: each has its new id before it is copied.
OdDbObjectId OdDbIdMapping::reserve(OdDbObjectId source) {
  // The id has no object yet. Its handle goes with the copy when that is added, which puts the
  // copy in the reserved place.
  return ids_[source] = destination_.getOdDbObjectId(destination_.handseed(), true);
}

void OdDbIdMapping::cloneEntities(const std::vector<OdDbObjectId>& entities,
                                  OdDbBlockTableRecord& into) {
  if (entities.empty()) return;
  const OdDbMeshVertices ofMeshes(*entities.front().database());  // they are copied field by field
  // All of them before the first copy: an entity may refer to one further on in the list, and
  // translate() doesn't copy listed entities by itself.
  for (OdDbObjectId id : entities) reserve(id);
  cloneList(entities, into);
  // Filling one block can bring in others, which are pushed here meanwhile; hence a loop until
  // none is left. Nested blocks so add nothing to depth_.
  while (!unfilledBlocks_.empty()) {
    const OdDbObjectId block = unfilledBlocks_.back();
    unfilledBlocks_.pop_back();
    cloneList(block.get<OdDbBlockTableRecord>()->entities(),
              *ids_[block].get<OdDbBlockTableRecord>());
  }
  for (const auto& [from, copy] : ids_)
    if (auto* mesh = copy.get<OdDbVertexMesh>()) mesh->afterLoad();
}

void OdDbIdMapping::cloneList(const std::vector<OdDbObjectId>& entities,
                              OdDbBlockTableRecord& into) {
  for (OdDbObjectId id : entities) {
    auto* entity = id.get<OdDbEntity>();
    // Ids in these lists are reserved beforehand, so being reserved must not count as valid here,
    // or nothing would be copied.
    if (!entity || ids_[id].isValid()) continue;
    // Caught for each entity, so that one failure doesn't end the list.
    try {
      const OdDbEntityPtr copy = copyOf(*entity);
      into.appendOdDbEntity(copy, ids_[id].handle());
    } catch (const OdError& e) {
      destination_.messages.push_back(QStringLiteral("%1 of another drawing NOT imported: %2")
                                          .arg(entity->isA()->dxfName, e.description()));
    }
  }
}

OdDbObjectId OdDbIdMapping::translate(OdDbObjectId id) {
  // Reserved ids are answered too, even while their object is still being copied. This is what
  // ends a ring of references.
  if (const auto known = ids_.find(id); known != ids_.end()) return known->second;
  auto* object = id.get<OdDbObject>();
  if (!object || object->isKindOf(OdDbProxyObject::rxClass()) || depth_ >= OdLimits::kCloneDepth)
    return {};
  // Put back on every way out, exceptions included, as cloneList() goes on with the next entity
  // after one.
  const QScopedValueRollback<int> deeper(depth_, depth_ + 1);

  const OdDbObjectId owner = object->ownerId();
  const auto* table = owner.get<OdDbSymbolTable>();
  if (auto* record = id.get<OdDbSymbolTableRecord>())
    return table ? cloneRecord(*record, *table) : OdDbObjectId();
  // Entities come with the list that names them, or not at all.
  if (object->isKindOf(OdDbEntity::rxClass()) && !owner.get<OdDbEntity>()) return {};

  // Only entries of dictionaries that lie directly in the root are copied by name. Those further
  // down need an owner that is mapped, as below.
  const OdDbDictionary* root = id.database()->namedObjectsDictionary();
  if (const auto* dictionary = owner.get<OdDbDictionary>(); dictionary && root)
    if (dictionary->ownerId() == root->objectId())
      return cloneEntry(*object, *dictionary, root->nameAt(owner));

  // Vertices, attributes, and what lies in extension dictionaries.
  const auto newOwner = ids_.find(owner);
  // An extension dictionary gets here from copyOf() of its owner, whose id was reserved before;
  // its entries follow in the same way. Without a mapped owner there is no place for a copy, and
  // the reference becomes null.
  if (newOwner == ids_.end()) return {};
  const OdDbObjectId ownerThere = newOwner->second;
  const OdDbHandle handle = reserve(id).handle();
  return destination_.addObject(copyOf(*object), ownerThere, handle);
}

OdDbObjectId OdDbIdMapping::cloneRecord(OdDbSymbolTableRecord& record,
                                        const OdDbSymbolTable& table) {
  const OdDbFields::Table kind = kindOf(table);
  const auto* block = dynamic_cast<const OdDbBlockTableRecord*>(&record);
  if (block && block->isLayout()) return {};
  // Anonymous blocks are numbered anew; styles of shape files have no name.
  const bool isAnonymous = block && record.getName().startsWith('*');
  OdString name = record.getName();
  // Keeps the star and the letter: "*D12" becomes "*D". Other names take the prefix: with
  // "plan$0$", the layer "Walls" becomes "plan$0$Walls", while "0" stays "0".
  if (isAnonymous)
    name = name.left(2);
  else if (!isKnownToAll(kind, name))
    name = odDbValidName(prefix_ +
                         (name.isEmpty() ? "Shapes" + record.objectId().handleText() : name));
  OdDbSymbolTable& tableThere = *destination_.table(kind);
  if (const OdDbObjectId present = tableThere.getAt(name)) return ids_[record.objectId()] = present;

  const OdDbHandle handle = reserve(record.objectId()).handle();
  OdDbSymbolTableRecordPtr copy;
  // Only the head of the block is made here. Copying its entities at once would go deeper with
  // each nested block, up to the limit in translate().
  if (block) {
    const auto empty = odNew<OdDbBlockTableRecord>();
    empty->setOrigin(block->origin());
    empty->setComments(block->comments());
    empty->setPathName(block->pathName());
    empty->setBlockFlags(block->blockFlags());
    copy = empty;
  } else {
    copy = copyOf(record);
  }
  copy->setName(name);
  const OdDbObjectId id = tableThere.add(copy, handle);
  if (block) {
    // Multileaders refer to attribute definitions in there.
    for (OdDbObjectId entity : block->entities()) reserve(entity);
    // The source's id, since cloneEntities() needs the source's entities and finds the copy
    // through ids_.
    unfilledBlocks_.push_back(record.objectId());
  }
  return id;
}

OdDbObjectId OdDbIdMapping::cloneEntry(OdDbObject& entry, const OdDbDictionary& dictionary,
                                       const OdString& dictionaryName) {
  // Layouts are not taken along, nor entries of a dictionary whose name the root doesn't tell.
  // References to them become null.
  if (dictionaryName.isEmpty() || dictionaryName == "ACAD_LAYOUT") return {};
  OdDbDictionary& there = *destination_.dictionaryNamed(dictionaryName);
  OdString name = dictionary.nameAt(entry.objectId());
  const bool isKnownToAll = entry.objectId() == entry.database()->getPlotStyleNormalId() ||
                            odEqualNoCase(name, "ByLayer") || odEqualNoCase(name, "ByBlock") ||
                            name == "Global";
  // The ones known to all keep their names, so that the lookup below finds the destination's own.
  if (!isKnownToAll) name = prefix_ + name;
  if (const OdDbObjectId present = there.getAt(name)) return ids_[entry.objectId()] = present;

  const OdDbHandle handle = reserve(entry.objectId()).handle();
  const OdDbObjectPtr copy = copyOf(entry);
  // These know their own names.
  if (auto* style = dynamic_cast<OdDbMlineStyle*>(copy.get())) style->name = name;
  if (auto* material = dynamic_cast<OdDbMaterial*>(copy.get())) material->name = name;
  // Added before it is named in the dictionary, as setAt() is given the id of an object that is in
  // the drawing.
  const OdDbObjectId id = destination_.addObject(copy, there.objectId(), handle);
  there.setAt(name, id);
  return id;
}

OdDbObjectPtr OdDbIdMapping::copyOf(OdDbObject& object) {
  // Called for references while fields and extended data are copied, so copyOf() can come back to
  // itself through translate(). The id of the object has to be in ids_ by then.
  const OdDbIdTranslation translation = [this](OdDbObjectId id) { return translate(id); };
  OdDbObjectPtr copy;
  if (const auto* foreign = dynamic_cast<const OdDbProxyEntity*>(&object)) {
    copy = pictureOf(*foreign);
  } else if (const auto* region = dynamic_cast<const OdDbRegion*>(&object)) {
    copy = region->clone();
  } else if (const auto* solid = dynamic_cast<const OdDbModelerGeometry*>(&object)) {
    copy = solid->isA()->create();  // without its history
    static_cast<OdDbModelerGeometry&>(*copy).setBody(solid->body());
  } else {
    copy = object.isA()->create();
    odDbCopyFields(object, *copy, destination_, translation);
  }
  if (const auto* entity = dynamic_cast<const OdDbEntity*>(&object))
    translateLooks(*entity, static_cast<OdDbEntity&>(*copy));
  copy->setXData(odDbTranslated(object.xData(), translation));
  // Null when the object has none or it can't be copied; the copy then goes without.
  if (const OdDbObjectId dictionary = translate(object.extensionDictionary()))
    copy->setExtensionDictionary(dictionary);
  return copy;
}

void OdDbIdMapping::translateLooks(const OdDbEntity& from, OdDbEntity& to) {
  // First, because the ids set after it have to be the destination's and must not be overwritten
  // with those of the source.
  to.setPropertiesFrom(&from);
  to.setLayer(translate(from.layerId()));
  to.setLinetype(translate(from.linetypeId()));
  const OdDbEntity::Rare& rare = from.rare();
  // editRare() is called only for what the source has set, here and in the loop below.
  if (!rare.proxyGraphics.isEmpty()) to.editRare().proxyGraphics = rare.proxyGraphics;
  using Rare = OdDbEntity::Rare;
  for (OdDbObjectId Rare::*id : {&Rare::material, &Rare::plotStyle, &Rare::fullVisualStyle,
                                 &Rare::faceVisualStyle, &Rare::edgeVisualStyle})
    if (rare.*id) to.editRare().*id = translate(rare.*id);
}
