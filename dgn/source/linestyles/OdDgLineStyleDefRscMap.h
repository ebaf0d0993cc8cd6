// The line styles of resource files: programs have libraries of them, and designs name them without
// holding them.
#pragma once

#include <map>

#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"
#include "kit/graphics/OdFont.h"

class OdDgHostAppServices;

class OdDgLineStyleDefRscMap {
 public:
  // A file that is damaged, or none at all, gives what can be read of it.
  void loadResourceFile(const OdString& path);

  // Names are found whatever the letters' case, if need be.
  size_t getRscLineStyleCount() const { return names_.size(); }
  OdString getRscLineStyleNameAt(size_t i) const;  // in their order; empty beyond the last
  OdString getRscLineStyleFileName(const OdString& name) const;  // that had the name first
  // By which the resources of the map name one another too. None for an unknown name, and for one
  // of a style that every design has.
  std::optional<uint32_t> getRscLineStyleIndexByName(const OdString& name) const;
  uint32_t getInternalStyleByName(const OdString& name) const;  // its entry id; 0 for other names
  OdDgLineStyleDefTableRecordPtr getRscLineStyleDefinition(const OdString& name) const;
  OdDgLineStyleDefTableRecordPtr getRscLineStyleDefinitionByIndex(uint32_t index) const;

  // Its symbols as shapes; made when first asked for.
  OdSmartPtr<OdFont> getRscShapeFont(OdDgHostAppServices& services) const;
  const std::map<uint32_t, bool>& pointSymbols() const { return pointSymbols_; }  // index: is V7

 private:
  struct Entry {
    OdDgResourceLink link;  // its id is the index of a definition, or that of an internal style
    OdString file;
  };
  const Entry* find(const OdString& name) const;

  std::vector<OdDgLineStyleDefTableRecordPtr> definitions_;  // in no database
  std::map<OdString, Entry> names_;
  std::map<uint32_t, bool> pointSymbols_;
  mutable OdSmartPtr<OdFont> shapeFont_;
};
