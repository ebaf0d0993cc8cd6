// One import of a design: the way from the file to the finished drawing.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "dgnimport/DgnImport.h"
#include "dgnimport/DgnProperties.h"
#include "kit/database/OdDbLosses.h"
#include "kit/runtime/OdRxSystemServices.h"

class OdDgDimStyleTableRecord;
class OdDgModel;

namespace TD_DGN_IMPORT {

struct DgnTables;

// What an element or a table record has become.
struct ImportedObjects {
  // The references to the blocks around it, the outermost first, then its own objects. The last one
  // stands for the element.
  std::vector<OdDbObjectId> ids;
  // A curve that has been merged into a polyline: the vertices that are its own.
  struct Vertices {
    int first, last;
  };
  std::optional<Vertices> vertices;
};

class DgnImporter : public OdDgnImport {
 public:
  int import() override;
  OdRxDictionaryPtr properties() override { return properties_; }
  DgnProperties& options() const override { return *properties_; }
  OdDbDatabase& drawing() const { return *drawing_; }

  // Runs a part of the import. An error costs that part alone, and the person who opens the design
  // is told of it.
  template <class Part>
  bool guard(const OdString& what, Part part) {
    try {
      part();
      return true;
    } catch (const OdError& e) {
      odTrace(what + ": " + e.description());
      addMessage(what + " can't be read");
      return false;
    }
  }
  // Once for each kind of loss, as OdDbLosses does.
  void addMessage(const OdString& kind, const OdString& name = {}) { losses_.add(kind, name); }

  // --- the tables, each in its file of tables/
#define DGN_TABLE(Name, ofReferences) static void import##Name(const DgnTables& tables);
#include "dgnimport/tables.def"
#undef DGN_TABLE
  static void copyDimensionStyle(const DgnTables& tables, const OdDgDimStyleTableRecord& style,
                                 OdDbDimVars& vars);
  static void importNamedViews(
      const DgnTables& tables);  // after the models: views name their layouts

  // --- what elements and table records have become
  OdDbObjectId lookupObjectId(OdDgElementId element) const;  // null without an object of its own
  const ImportedObjects* getImportedObjects(OdDgElementId element) const;
  void setImportedObjects(OdDgElementId element, ImportedObjects objects);
  // A model that several references show may be converted several times: each time begins without
  // entities, and leaves none behind. Table records are known throughout.
  void saveElementMap();
  void restoreElementMap();
  // Puts the entities aside as those of the model's block, for the dimensions that measure them.
  void keepElementMap(OdDbObjectId block);
  const ImportedObjects* getImportedObjects(OdDgElementId element, OdDbObjectId block) const;

  // With the option "EraseUnusedResources" the layers, styles and blocks that were made for the
  // tables of the design go at the end, unless something has asked for them.
  void registerResource(OdDbObjectId id) { resourceUse_.emplace(id, false); }
  void flagResourceUsed(OdDbObjectId id);

  // --- by the options
  int mapLineWeight(uint32_t weight) const {
    return options().lineWeightsMap->getLineWeightAt(weight);
  }
  OdString resolveFontToShx(const OdString& fontName) const;  // see resolveDgnFontToShx

 private:
  using ElementMap = std::unordered_map<OdGiId, ImportedObjects>;
  OdSmartPtr<OdDgHostAppServices> prepareDgnServices();
  void convert(OdDgDatabase& design);
  void takeUnits(const OdDgModel& model);
  void eraseUnusedResources();

  OdSmartPtr<DgnProperties> properties_ = odNew<DgnProperties>();
  OdDbDatabasePtr drawing_;
  OdDgDatabase* design_ = nullptr;  // while it is converted
  ElementMap recordObjects_, elementObjects_;
  std::vector<ElementMap> savedElementObjects_;
  std::map<OdDbObjectId, ElementMap> keptElementObjects_;
  std::map<OdDbObjectId, bool> resourceUse_;
  OdDbLosses losses_;
};

}  // namespace TD_DGN_IMPORT
