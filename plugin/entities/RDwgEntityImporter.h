// Each class of drawing entities is brought into the host by an importer of its own: a class with
// the function `import`. While a file is imported, the functions are attached to the classes, so
// that a class without one is served by that of its nearest parent.
#pragma once

#include "plugin/RDwgImporter.h"

class OdDbBlockReference;

class RDwgEntityImporter : public OdRxObject {
  ODRX_DECLARE(RDwgEntityImporter, OdRxObject)
  using Import = void (*)(RDwgImporter&, const OdDbEntity&);
  explicit RDwgEntityImporter(Import import) : import(import) {}
  const Import import;
};

// Attached from construction to destruction: one import at a time. A design draws more of some
// entities than a drawing.
class RDwgEntityImporters {
 public:
  explicit RDwgEntityImporters(bool forDesign);
  ~RDwgEntityImporters();
  RDwgEntityImporters(const RDwgEntityImporters&) = delete;
};

// One row for each class that arrives in the host.
struct RDwgEntityImport {
  OdRxClass* (*type)();
  RDwgEntityImporter::Import import;
};
template <class Entity, class Importer>
constexpr RDwgEntityImport rdwgEntityImport() {
  return {&Entity::rxClass, [](RDwgImporter& importer, const OdDbEntity& e) {
            Importer::import(importer, static_cast<const Entity&>(e));
          }};
}

// The rows of each file of this folder.
using RDwgEntityImportList = std::vector<RDwgEntityImport>;
RDwgEntityImportList rdwgCurveImports();
RDwgEntityImportList rdwgPolylineImports();
RDwgEntityImportList rdwgAreaImports();
RDwgEntityImportList rdwgHatchImports();
RDwgEntityImportList rdwgTextImports();
RDwgEntityImportList rdwgBlockReferenceImports();
RDwgEntityImportList rdwgDimensionImports();
RDwgEntityImportList rdwgObjectImports();
RDwgEntityImportList rdwgDesignImports();

// What messages call an entity: "MLINE".
QString rdwgKindOf(const OdDbEntity& entity);
// Tells that one like it is lost.
void rdwgDrop(RDwgImporter& importer, const OdDbEntity& entity);

// Tells what the host's texts can't show: a slant, and a mask behind the letters.
void rdwgTellTextLosses(RDwgImporter& importer, const OdDbEntity& text);

// Its plane is not level.
bool rdwgIsTilted(const OdDbEntity& entity);

// Where a direction of its own plane, given as an angle, leads to as seen from above.
double rdwgAngleFromAbove(const OdDbEntity& entity, double angle);

// The attributes of a reference, for the host's block reference with this id.
void importBlockAttributes(RDwgImporter& importer, const OdDbBlockReference& reference,
                           RObject::Id blockReference);

// The host entity of a drawing entity, with its shared properties, in the document.
template <class Entity, class Data>
QSharedPointer<Entity> rdwgAddEntity(RDwgImporter& importer, const OdDbEntity& source, Data data,
                                     const OdCmColor& color) {
  auto entity = QSharedPointer<Entity>::create(&importer.getDocument(), std::move(data));
  importer.importCommon(source, entity, color);
  return entity;
}
template <class Entity, class Data>
QSharedPointer<Entity> rdwgAddEntity(RDwgImporter& importer, const OdDbEntity& source, Data data) {
  return rdwgAddEntity<Entity>(importer, source, std::move(data), source.color());
}
