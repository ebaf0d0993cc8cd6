// Each class of drawing entities is brought into the host by a function of its own. While a file is
// imported, the functions are attached to the classes, so that a class without one is served by
// that of its nearest parent.
#pragma once

#include "plugin/RDwgImporter.h"

class OdDbAttribute;

class RDwgEntityImporter : public OdRxObject {
  ODRX_DECLARE(RDwgEntityImporter, OdRxObject)
  using Import = void (*)(RDwgImporter&, const OdDbEntity&);
  explicit RDwgEntityImporter(Import import) : import(import) {}
  const Import import;
};

// Attached from construction to destruction: one import at a time.
class RDwgEntityImporters {
 public:
  RDwgEntityImporters();
  ~RDwgEntityImporters();
  RDwgEntityImporters(const RDwgEntityImporters&) = delete;
};

// One row for each class that arrives in the host.
struct RDwgEntityImport {
  OdRxClass* (*type)();
  RDwgEntityImporter::Import import;
};
template <class Entity, void (*Import)(RDwgImporter&, const Entity&)>
constexpr RDwgEntityImport rdwgEntityImport() {
  return {&Entity::desc, [](RDwgImporter& importer, const OdDbEntity& e) {
            Import(importer, static_cast<const Entity&>(e));
          }};
}

// The rows of each file of this folder.
using RDwgEntityImportList = std::vector<RDwgEntityImport>;
RDwgEntityImportList rdwgCurveImports();
RDwgEntityImportList rdwgPolylineImports();
RDwgEntityImportList rdwgAreaImports();
RDwgEntityImportList rdwgTextImports();
RDwgEntityImportList rdwgBlockReferenceImports();
RDwgEntityImportList rdwgDimensionImports();
RDwgEntityImportList rdwgObjectImports();

// What messages call an entity: "MLINE".
QString rdwgKindOf(const OdDbEntity& entity);

// For the reference that owns it.
void rdwgImportAttribute(RDwgImporter& importer, const OdDbAttribute& attribute,
                         RObject::Id blockReference);

// The host entity of a drawing entity, with its shared properties, in the document.
template <class Entity, class Data>
QSharedPointer<Entity> rdwgAddEntity(RDwgImporter& importer, const OdDbEntity& source, Data data) {
  auto entity = QSharedPointer<Entity>::create(&importer.getDocument(), std::move(data));
  importer.importCommon(source, entity);
  return entity;
}
