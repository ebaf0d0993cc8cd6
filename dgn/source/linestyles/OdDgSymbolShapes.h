// Ordinary line types have no cells on their dashes, but texts and the shapes of fonts. The symbols
// of a design make one font in memory, those of the resource files another.
#pragma once

#include "dgn/source/linestyles/OdDgLineStyleResource.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiLinetype.h"

class OdDgHostAppServices;
class OdDgLineStyleDefRscMap;

// A text style that brings its font along.
class OdDgTextStyleTableRecordEx : public OdDgTextStyleTableRecord {
  ODRX_DECLARE(OdDgTextStyleTableRecordEx, OdDgTextStyleTableRecord)
  OdSmartPtr<OdFont> shapeFont;
  OdGiTextStyle getGiTextStyle() const override;
};

// Each gives the symbols their shape records, and leaves out those that have one.
OdSmartPtr<OdFont> buildFileShapeFont(OdDgDatabase& database);
OdSmartPtr<OdFont> buildRscShapeFont(OdDgHostAppServices& services,
                                     const OdDgLineStyleDefRscMap& resources);

// The dash stays as it is for a symbol that shows nothing.
void applySymbolToDash(const OdDgPointSymbolResource& symbol, OdGiLinetypeDash& dash,
                       OdDgDatabase& database, bool isFromResourceFile,
                       const OdDgLinePointSymbolInfo& place, bool isInUors);

double odDgUorsPerMasterUnit(OdDgDatabase& database);  // of its default model
