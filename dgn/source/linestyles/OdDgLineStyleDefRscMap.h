// The line styles of resource files: programs have libraries of them, and designs name them without
// holding them.
#pragma once

#include <map>

#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"

class OdDgLineStyleDefRscMap {
 public:
  // A file that is damaged, or none at all, gives what can be read of it.
  void loadResourceFile(const OdString& path);

  struct Entry {
    // By which the resources of the map name one another too. Of a style that every design has, its
    // entry id stands here with the top bit set.
    uint32_t index = 0;
    OdString file;  // that had the name first
    bool isDefinition() const { return !(index & 0x80000000); }
  };
  const std::map<OdString, Entry>& names() const { return names_; }
  const Entry* find(const OdString& name) const;  // whatever the letters' case, if need be
  OdDgLineStyleDefTableRecordPtr getRscLineStyleDefinition(const OdString& name) const;
  OdDgLineStyleDefTableRecordPtr getRscLineStyleDefinitionByIndex(uint32_t index) const;

 private:
  std::vector<OdDgLineStyleDefTableRecordPtr> definitions_;  // in no database
  std::map<OdString, Entry> names_;
};
