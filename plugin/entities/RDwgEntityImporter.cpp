#include "plugin/entities/RDwgEntityImporter.h"

#include <QDebug>

#include "host/document/REntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbSymbolTable.h"
#include "plugin/entities/RDwgWorldGeometry.h"

ODRX_DEFINE(RDwgEntityImporter)

RDwgEntityImporters::RDwgEntityImporters() {
  RDwgEntityImporter::classSlot() = &OdRxClass::registerClass("RDwgEntityImporter", OdRxObject::rxClass());
  for (const auto& list :
       {rdwgCurveImports(), rdwgPolylineImports(), rdwgAreaImports(), rdwgTextImports(),
        rdwgBlockReferenceImports(), rdwgDimensionImports(), rdwgObjectImports()})
    for (const RDwgEntityImport& row : list)
      row.type()->addX(RDwgEntityImporter::rxClass(), odNew<RDwgEntityImporter>(row.import));
}

RDwgEntityImporters::~RDwgEntityImporters() {
  OdRxClass::unregisterClass(RDwgEntityImporter::rxClass());  // and its attachments with it
  RDwgEntityImporter::classSlot() = nullptr;
}

QString rdwgKindOf(const OdDbEntity& entity) {
  QStringList names{entity.isA()->dxfName, entity.isA()->name()};
  if (const auto* unknown = dynamic_cast<const OdDbProxyEntity*>(&entity))
    names = QStringList{unknown->originalDxfName(), unknown->originalClassName()} + names;
  names.removeAll(QString());
  return names.value(0);
}

void RDwgImporter::importEntity(const OdDbEntity& entity) {
  const OdRxClass* type = entity.isA();
  const auto* importer =
      static_cast<const RDwgEntityImporter*>(type->getX(RDwgEntityImporter::rxClass()));
  if (!importer) {
    // Many drawings hold a picture of what other programs can't know.
    if (!entity.rare().proxyGraphics.isEmpty()) return rdwgImportDrawn(*this, entity);
    return noteDropped(rdwgKindOf(entity) + " NOT imported");
  }
  const auto lost = [&] {
    qWarning().noquote() << "RDwgImporter::importEntity: entity NOT imported: "
                         << entity.objectId().handleText();
    noteDropped("damaged " + rdwgKindOf(entity) + " NOT imported");
  };
  try {
    importer->import(*this, entity);
  } catch (const OdError& e) {
    RDwgServices::printErrorStackTrace(e);
    lost();
  } catch (const std::exception& e) {
    qWarning() << "std exception: " << e.what();
    lost();
  }
}

void RDwgImporter::importSubEntity(const OdDbEntity& piece, const OdDbEntity& of) {
  const OdDbEntity* const outer = std::exchange(pieceOf_, &of);
  importEntity(piece);  // raises nothing
  pieceOf_ = outer;
}

// Blocks first that others refer to, then the spaces and the anonymous blocks. The drawn blocks of
// dimensions only come with their dimensions.
void RDwgImporter::importEntities(const OdDbDatabase& database) {
  const OdDbSymbolTable* blocks = database.table(OdDbFields::kBlocks);
  if (!blocks) return;
  for (const bool anonymous : {false, true})
    blocks->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
      const OdString& name = block.getName();
      if (name.startsWith('*') == anonymous && !name.startsWith("*D")) importEntities(block);
    });
}

void RDwgImporter::importEntities(const OdDbBlockTableRecord& block) {
  const RObject::Id id = getDocument().getBlockId(getVersion2BlockName(text(block.getName())));
  if (id == RObject::INVALID_ID) return;
  if (std::find(walkedBlocks_.begin(), walkedBlocks_.end(), id) != walkedBlocks_.end()) return;

  struct Walk {
    Walk(RDwgImporter& importer, RObject::Id id)
        : importer(importer), outer(importer.getCurrentBlockId()) {
      importer.walkedBlocks_.push_back(id);
      importer.setCurrentBlockId(id);
    }
    ~Walk() {
      importer.walkedBlocks_.pop_back();
      importer.setCurrentBlockId(outer);
    }
    RDwgImporter& importer;
    const RObject::Id outer;
  } walk(*this, id);

  // A damaged list may name an entity twice. Handles rise in nearly every list, so that most
  // entities need no look-up.
  const std::vector<OdDbObjectId> ids = block.entities();
  OdDbHandle highest = 0;
  QSet<OdDbHandle> seen;
  for (size_t i = 0; i < ids.size(); ++i) {
    const OdDbHandle handle = ids[i].handle();
    if (handle <= highest) {
      if (seen.isEmpty())
        for (size_t before = 0; before < i; ++before) seen.insert(ids[before].handle());
      if (seen.contains(handle)) continue;
    }
    if (!seen.isEmpty()) seen.insert(handle);
    highest = std::max(highest, handle);
    if (const auto* entity = ids[i].get<OdDbEntity>()) importEntity(*entity);
  }
}

void RDwgImporter::importCommon(const OdDbEntity& drawn, const QSharedPointer<REntity>& entity) {
  const OdDbEntity& source = pieceOf_ ? *pieceOf_ : drawn;
  REntityData& data = entity->getData();
  const OdDbObjectId layer = source.layerId();
  auto l = layerIds_.find(layer);
  if (l == layerIds_.end()) {
    const QString name = dxfServices_.getVersion2LayerName(text(source.layer())).trimmed();
    RObject::Id id = getDocument().getLayerId(name);
    if (id == RObject::INVALID_ID) {
      // Its record is damaged; the entity isn't.
      qWarning().noquote() << "RDwgEntityImporter::import: Invalid layer found: " << name
                           << " / original name: " << RDwgServices::toQString(source.layer());
      noteDropped("Entities of the missing layer \"" + name + "\" are on layer 0");
      id = getDocument().getLayerId("0");
    }
    l = layerIds_.emplace(layer, id).first;
  }
  data.setLayerId(l->second);

  const OdDbObjectId linetype = source.linetypeId();
  auto t = linetypeIds_.find(linetype);
  if (t == linetypeIds_.end())
    t = linetypeIds_.emplace(linetype, getDocument().getLinetypeId(text(source.linetype()))).first;
  data.setLinetypeId(t->second);

  data.setLineweight(RLineweight::Lineweight(source.lineWeight()));
  data.setLinetypeScale(source.linetypeScale() > 0 ? source.linetypeScale() : 1.0);
  data.setColor(RDwgServices::toRColor(source.color()));
  data.setBlockId(getCurrentBlockId());
  data.setHidden(!source.isVisible());
  if (xDataEnabled_) importXData(source, *entity);
  store(entity, source.handle());
}
