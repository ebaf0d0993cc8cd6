// One import of a design: the way from the file to the finished drawing.
#pragma once

#include <map>

#include "dgnimport/DgnProperties.h"
#include "kit/runtime/OdImportModule.h"

class OdDgDimStyleTableRecord;

namespace TD_DGN_IMPORT {

struct DgnTables;

class DgnImporter : public OdImporter {
 public:
  int import() override;
  OdRxDictionaryPtr properties() override { return properties_; }
  DgnProperties& options() const { return *properties_; }
  OdDbDatabase& drawing() const { return *drawing_; }

  // Runs a part of the import. An error costs that part alone, and the person who opens the design
  // is told of it.
  template <class Part>
  bool guard(const OdString& what, Part part) {
    try {
      part();
      return true;
    } catch (const OdError& e) {
      addMessage(what + " was lost: " + e.description());
      return false;
    }
  }
  void addMessage(const OdString& text) { drawing_->messages.push_back(text); }

  static void copyDimensionStyle(const DgnTables& tables, const OdDgDimStyleTableRecord& style,
                                 OdDbDimVars& vars);

  // With the option "EraseUnusedResources" the layers, styles and blocks that were made for the
  // tables of the design go at the end, unless something has asked for them.
  void registerResource(OdDbObjectId id) { resourceUse_.emplace(id, false); }
  void flagResourceUsed(OdDbObjectId id);

 private:
  void convert(OdDgDatabase& design);
  void eraseUnusedResources();

  OdSmartPtr<DgnProperties> properties_ = odNew<DgnProperties>();
  OdDbDatabasePtr drawing_;
  std::map<OdDbObjectId, bool> resourceUse_;
};

}  // namespace TD_DGN_IMPORT
