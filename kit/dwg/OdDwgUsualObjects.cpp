/*
 * Completes a database with the objects that a given release calls for, and builds the viewport
 * table of releases before 2004. The first part is a set of steps, each of which fills only what
 * is empty or unresolved, so what the drawing already has is kept. The second is an object with a
 * lifetime: its constructor adds proxy objects that carry ready-made record bits and references,
 * and its destructor takes the same objects out again. The database must therefore outlive it.
 */
#include "kit/dwg/OdDwgUsualObjects.h"

#include <QUuid>

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbTableStyle.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dwg/OdDwgBits.h"
#include "kit/dwg/OdDwgTypes.h"

namespace {

// An entry counts as present only if its id leads to an object; an entry that leads nowhere is set
// anew under the same name.
OdDbObjectId materialNamed(OdDbDictionary& materials, const char* name) {
  if (materials.getAt(name).get<OdDbObject>()) return materials.getAt(name);
  const auto material = odNew<OdDbMaterial>();
  material->name = name;
  for (auto* map : {&material->diffuseMap, &material->specularMap, &material->reflectionMap,
                    &material->opacityMap, &material->bumpMap, &material->refractionMap})
    map->projection = OdDbMaterial::Map::kBox;
  material->refractionMap.source = OdDbMaterial::Map::kScene;
  return materials.setAt(name, material);
}

// Replaces a null id and also one whose object can't be reached, but leaves a working choice
// alone.
void orElse(OdDbObjectId& id, OdDbObjectId usual) {
  if (!id.get<OdDbObject>()) id = usual;
}

// Since 2007 every layer names one, and new entities get another.
void addMaterials(OdDbDatabase& db) {
  // The result is not used; the call is made for its effect on the database.
  db.dictionaryNamed("ACAD_COLOR");
  OdDbDictionary& materials = *db.dictionaryNamed("ACAD_MATERIAL");
  materialNamed(materials, "ByBlock");
  // The ByLayer material is looked up or made before orElse decides, so it exists even when
  // CMATERIAL is already set.
  orElse(db.rawHeader().CMATERIAL, materialNamed(materials, "ByLayer"));
  const OdDbObjectId global = materialNamed(materials, "Global");
  db.table(OdDbFields::kLayers)->forEach<OdDbLayerTableRecord>([&](OdDbLayerTableRecord& layer) {
    if (!layer.materialId().get<OdDbObject>()) layer.setMaterialId(global);
  });
}

// Each view on the drawing names one.
void addVisualStyles(OdDbDatabase& db) {
  constexpr char kFlat[] = "2dWireframe";
  OdDbDictionary& styles = *db.dictionaryNamed("ACAD_VISUALSTYLE");
  // A drawing with any style of its own gets no further one.
  if (styles.entries().empty()) {
    const auto flat = odNew<OdDbVisualStyle>();
    flat->description = kFlat;
    flat->type = 4;
    styles.setAt(kFlat, flat);
  }
  const OdDbObjectId flat = styles.getAt(kFlat);
  db.table(OdDbFields::kViewports)->forEach<OdDbViewportTableRecord>([&](auto& view) {
    orElse(view.visualStyle, flat);
  });
  // Viewport entities are not in the viewport table, so they are sought among all objects.
  for (OdDbObjectId id : db.allObjects())
    if (auto* viewport = id.get<OdDbViewport>()) orElse(viewport->visualStyle, flat);
}

void addTableStyle(OdDbDatabase& db) {
  OdDbDictionary& styles = *db.dictionaryNamed("ACAD_TABLESTYLE");
  if (!styles.entries().empty()) return;
  const auto style = odNew<OdDbTableStyle>();
  style->textStyle = db.getTextStyleStandardId();
  // Only metric drawings get these sizes; others keep the defaults of OdDbTableStyle.
  if (db.header().MEASUREMENT == OdDbDatabase::kMetric) {
    style->margin = 1.5;
    style->textHeight = 4.5;
    style->titleHeight = 6;
  }
  styles.setAt("Standard", style);
}

void addScalesAndLeaderStyles(OdDbDatabase& db) {
  OdDbDictionary& scales = *db.dictionaryNamed("ACAD_SCALELIST");
  if (scales.entries().empty()) {
    const auto scale = odNew<OdDbScale>();
    scale->name = "1:1";
    scale->isUnitScale = true;
    // The key in the dictionary, A0, differs from the name that the scale itself bears, 1:1.
    scales.setAt("A0", scale);
  }
  OdDbDictionary& leaders = *db.dictionaryNamed("ACAD_MLEADERSTYLE");
  if (leaders.entries().empty()) leaders.setAt("Standard", odNew<OdDbMLeaderStyle>());
}

}  // namespace

// The steps build up with the release: 2004 gets materials only, 2007 also visual and table styles
// and the variable, 2010 all of these and the scales and leader styles. Identifiers and layouts
// are completed for every release.
void odAddDwgUsualObjects(OdDbDatabase& db, OdDb::DwgVersion release) {
  OdDbHeader& header = db.rawHeader();
  for (OdString* id : {&header.FINGERPRINTGUID, &header.VERSIONGUID})
    if (id->isEmpty()) *id = QUuid::createUuid().toString().toUpper();
  const OdDbDictionary& layouts = *db.dictionaryNamed("ACAD_LAYOUT");
  for (const OdDbDictionary::Entry& e : layouts.entries())
    if (auto* layout = e.id.get<OdDbLayout>()) layout->completeViewports();
  if (release >= OdDb::kR2004) addMaterials(db);
  if (release >= OdDb::kR2007) {
    addVisualStyles(db);
    addTableStyle(db);
    OdDbDictionary& variables = *db.dictionaryNamed("AcDbVariableDictionary");
    if (variables.entries().empty()) {
      const auto variable = odNew<OdDbDictionaryVar>();
      // The dictionary holds the value as text, taken from the header at this moment.
      variable->value = QString::number(header.DIMASSOC);
      variables.setAt("DIMASSOC", variable);
    }
  }
  if (release >= OdDb::kR2010) addScalesAndLeaderStyles(db);
}

// Looks for a table already read for this release and builds one only if there is none. From 2004
// on it does nothing, and table() stays null.
OdDwgViewportHeaders::OdDwgViewportHeaders(OdDbDatabase& db, OdDb::DwgVersion release)
    : database_(db), release_(release) {
  if (release >= OdDb::kR2004) return;
  std::vector<OdDbViewport*> viewports;
  for (OdDbObjectId id : db.allObjects()) {
    if (auto* viewport = id.get<OdDbViewport>()) viewports.push_back(viewport);
    const auto* object = id.get<OdDbObject>();
    // One pass gathers the viewports and looks for the table. Foreign data of another release
    // don't count, as their bits are laid out for that release.
    const OdDbForeignData* foreign = object ? object->foreign() : nullptr;
    if (foreign && foreign->dwgType == kDwgViewportHeaders && foreign->version == release)
      table_ = id;
  }
  // Nothing has been added at this point, so the destructor will leave the table in place.
  if (table_) return;  // as it was read

  OdDbForeignData list;
  OdDwgBitWriter count;
  // Three viewports give a count of 4, because of the extra first record; without viewports there
  // is neither record nor extra, and the count is 0.
  count.bl(viewports.empty() ? 0 : int(viewports.size()) + 1);
  list.bits = count.tell();
  list.data = count.take();
  // The table has to come first, since each record names it as owner; its references to the
  // records follow in the loop.
  table_ = add(kDwgViewportHeaders, {}, list);
  // The first one is that of no viewport.
  if (!viewports.empty()) viewports.insert(viewports.begin(), nullptr);
  // Links each record to that of the viewport before. The extra first record doesn't set it, so
  // with viewports A and B the extra and A have a null link, and B refers to A's record.
  OdDbObjectId previous;
  for (OdDbViewport* viewport : viewports) {
    OdDbForeignData record;
    OdDwgBitWriter fields;  // like all records, but without a name
    fields.bs(0);
    fields.b(true);
    fields.bs(0);
    fields.b(false);
    // The record of no viewport counts as switched on.
    fields.b(!viewport || viewport->isOn());
    record.bits = fields.tell();
    record.data = fields.take();
    record.references = {
        {OdDbFields::kHardPointer, {}},
        {OdDbFields::kSoftPointer, viewport ? viewport->objectId() : OdDbObjectId()},
        {OdDbFields::kHardPointer, previous}};
    const OdDbObjectId id = add(kDwgViewportHeaders + 1, table_, record);
    table_.get<OdDbObject>()->foreign()->references.push_back({OdDbFields::kSoftOwner, id});
    if (viewport) viewport->setEntityHeader(previous = id);
  }
}

// Every object made here passes through this method, which notes its id for the destructor. Type
// and release are stamped on the data so that a later search can recognise them.
OdDbObjectId OdDwgViewportHeaders::add(int dwgType, OdDbObjectId owner, OdDbForeignData data) {
  const auto object = odNew<OdDbProxyObject>();
  data.dwgType = dwgType;
  data.version = release_;
  *object->foreign() = std::move(data);
  added_.push_back(database_.addObject(object, owner));
  return added_.back();
}

OdDwgViewportHeaders::~OdDwgViewportHeaders() {
  for (OdDbObjectId id : added_) database_.removeObject(id);
}
