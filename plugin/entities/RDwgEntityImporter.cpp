/*
 * Ties the import functions to the drawing classes for as long as an RDwgEntityImporters lives,
 * and helps the importers with messages and directions. The constructor registers the importer
 * class before it attaches the rows, since each attachment is filed under that class. The
 * destructor takes the class away and clears its slot, so that the next import can register it
 * anew.
 */
#include "plugin/entities/RDwgEntityImporter.h"

#include "kit/database/OdDbProxy.h"

ODRX_DEFINE(RDwgEntityImporter)

RDwgEntityImporters::RDwgEntityImporters(bool forDesign) {
  RDwgEntityImporter::classSlot() =
      &OdRxClass::registerClass("RDwgEntityImporter", OdRxObject::rxClass());
  for (const auto& list :
       {rdwgCurveImports(), rdwgPolylineImports(), rdwgAreaImports(), rdwgHatchImports(),
        rdwgTextImports(), rdwgBlockReferenceImports(), rdwgDimensionImports(), rdwgObjectImports(),
        forDesign ? rdwgDesignImports() : RDwgEntityImportList()})
    for (const RDwgEntityImport& row : list)
      row.type()->addX(RDwgEntityImporter::rxClass(), odNew<RDwgEntityImporter>(row.import));
}

RDwgEntityImporters::~RDwgEntityImporters() {
  OdRxClass::unregisterClass(RDwgEntityImporter::rxClass());  // and its attachments with it
  RDwgEntityImporter::classSlot() = nullptr;
}

void rdwgDrop(RDwgImporter& importer, const OdDbEntity& entity) {
  if (const auto* unknown = dynamic_cast<const OdDbProxyEntity*>(&entity)) {
    // What the drawing couldn't read of its own classes isn't another program's.
    const OdRxClass* own = OdRxClass::find(unknown->originalClassName());
    if (own && !own->dxfName.isEmpty())
      return importer.noteDropped("%n damaged " + odDbWordsFor(own->dxfName) + " NOT imported");
    return importer.noteDropped(kOdDbWithoutPicture, rdwgKindOf(entity));
  }
  importer.noteDropped("%n " + odDbWordsFor(rdwgKindOf(entity)) + " NOT imported");
}

QString rdwgKindOf(const OdDbEntity& entity) {
  // From the least to the most wanted: a proxy puts its original names in front of its own. Empty
  // names are then removed and the first that is left wins; with none left the result is an empty
  // string.
  QStringList names{entity.isA()->dxfName, entity.isA()->name()};
  if (const auto* unknown = dynamic_cast<const OdDbProxyEntity*>(&entity))
    names = QStringList{unknown->originalDxfName(), unknown->originalClassName()} + names;
  names.removeAll(QString());
  return names.value(0);
}

bool rdwgIsTilted(const OdDbEntity& entity) {
  constexpr double kNegligible = 1e-6;
  // For a unit normal this length is the sine of the tilt. A normal that points straight down
  // gives 0 and so doesn't count as tilted.
  return entity.normal().convert2d().length() > kNegligible;
}

double rdwgAngleFromAbove(const OdDbEntity& entity, double angle) {
  const OdGeVector3d normal = entity.normal();
  if (normal == OdGeVector3d::kZAxis) return angle;
  const OdGeVector2d seen = normal.perpVector().rotateBy(angle, normal).convert2d();
  // A direction that points straight up or down shrinks to a point from above and has no angle
  // there, so the given one is returned.
  return seen.length() < KV::PointTolerance ? angle : seen.angle();
}
