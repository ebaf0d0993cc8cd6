// Small objects that most drawings hold beside their entities.
#pragma once

#include "kit/database/OdDbObject.h"

// A setting under a name, in the dictionary "AcDbVariableDictionary".
class OdDbDictionaryVar : public OdDbObject {
  ODDB_DECLARE(OdDbDictionaryVar, OdDbObject)
  int schema = 0;
  OdString value;
  void fields(OdDbFields& f) override;
};

// Header variables that the header of a format has no place for travel as such settings, unless
// they have their initial value.
void odDbStoreDictionaryVars(OdDbDatabase& database, OdDb::SaveType format);
void odDbLoadDictionaryVars(OdDbDatabase& database, OdDb::SaveType format);

// How much larger than on paper annotations are drawn in the model, by the scale that was chosen
// last for it.
double odDbAnnotationScale(const OdDbDatabase& database);

// Stands for a plot style that a name means and nothing else describes.
class OdDbPlaceHolder : public OdDbObject {
  ODDB_DECLARE(OdDbPlaceHolder, OdDbObject)
};

// In which order the entities of a block are drawn, where it isn't that of their handles: each
// entity takes the place of a handle.
class OdDbSortentsTable : public OdDbObject {
  ODDB_DECLARE(OdDbSortentsTable, OdDbObject)
  OdDbObjectId block;
  struct Entry {
    OdDbObjectId entity;
    OdDbObjectId place;
  };
  std::vector<Entry> entries;
  void fields(OdDbFields& f) override;
};

class OdDbBlockTableRecord;
// The entities of a block, erased and lost ones too, from the lowest to the uppermost.
std::vector<OdDbObjectId> odDbDrawingOrder(const OdDbBlockTableRecord& block);

// One of the scales that drawings offer for sheets and annotations.
class OdDbScale : public OdDbObject {
  ODDB_DECLARE(OdDbScale, OdDbObject)
  OdString name;
  double paperUnits = 1, drawingUnits = 1;
  bool isUnitScale = false;
  void fields(OdDbFields& f) override;
};
