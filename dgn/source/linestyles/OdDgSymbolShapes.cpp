/*
 * Turns the point symbols of line styles into texts or font shapes that ordinary line types can
 * show. The two build functions pass the symbols of the design or of the resource files to a
 * ShapeFontBuilder, which adds shapes to its font and leaves a ShapeRecord in each symbol that it
 * can convert. ensureShapeStyles() sets up the text styles that carry these fonts, once per
 * database. applySymbolToDash() calls it before it reads the record, then copies the record to a
 * dash in the right units.
 */
#include "dgn/source/linestyles/OdDgSymbolShapes.h"

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/linestyles/OdDgLineStyleIds.h"
#include "dgn/source/linestyles/OdDgShxExport.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgTextStyleTableRecordEx)

// --- the cells of symbols

// Whole records but for their first four bytes.
static void loadSymbolCellFromElementData(OdDgCellHeader& cell, OdByteReader in) {
  while (in.left() > 8) {
    // The size is counted in 16-bit words: a field of 20 means 40 bytes here, and a record of 44
    // with the four that are put back. A size below 8 would not even cover this field, and 0 would
    // bring the loop no further, so reading stops there.
    const uint64_t size = 2 * uint64_t(in.slice(in.tell() + 4, 4).u32());
    if (size < 8) return;
    const OdByteReader rest = in.part(std::min(size, in.left()));
    OdByteWriter record;
    record.zeros(4);
    record.put(rest.data(), rest.size());
    if (const OdDgElementPtr e = readElementRecord(OdByteReader(record.bytes), cell.database()))
      cell.add(e);
  }
}

OdDgElementId OdDgPointSymbolResource::getSymbolElementId(OdDgDatabase& database,
                                                          uint32_t resourceId, bool isV7) const {
  const OdDgElementId own = database.getElementId(cell_.handle);
  if (!own.isNull() || symbolData_.empty()) return own;
  // The key holds the format as well, because a V7 and a newer resource may have the same id. If
  // the V7 module can't be loaded the entry stays null, and the next call tries again.
  OdDgElementId& id = database.lineStyleIds().symbolCells[{isV7, resourceId}];
  if (!id.isNull()) return id;
  const OdRxModulePtr module = isV7 ? odrxLoadModule("DA_Dov7EV", true) : nullptr;
  if (isV7 && !module) return {};
  const OdDgCellHeader3dPtr cell = OdDgCellHeader3d::createObject();
  // The id is kept before the cell is filled. A damaged symbol thus shows what was read up to the
  // error, and is neither converted nor warned about a second time.
  id = database.addOutsideOfFile(cell);
  try {
    if (isV7)
      OdSmartPtr<OdDgn7IOModule>(module)->convertV7ElementData(*cell, OdByteReader(symbolData_));
    else
      loadSymbolCellFromElementData(*cell, OdByteReader(symbolData_));
  } catch (const OdError&) {
    database.getHostAppServices().warning("A symbol of a line style is damaged");
  }
  return id;
}

// --- their shapes

namespace {

constexpr double kSizeOfTexts = 10000;  // of the style that they get

OdSmartPtr<OdDgText2d> singleTextOfSymbolCell(const OdDgElement& cell) {
  const bool isSingle = cell.components() && cell.components()->ids().size() == 1;
  return isSingle ? cell.components()->ids()[0].open<OdDgText2d>() : nullptr;
}

class ShapeFontBuilder {
 public:
  const OdSmartPtr<OdShapeFont> font = odNew<OdShapeFont>(OdShapeWriter::kLongestMove, 6);

  // The unit: how many of the symbol's lengths make one of the pattern.
  void exportSymbolShape(const OdDgElementPtr& cell, OdDgPointSymbolResource& symbol,
                         double unit) try {
    if (!cell || symbol.shape || lastNumber_ == UINT16_MAX) return;
    const double scale = unit * (std::fabs(symbol.getScale()) > kGeTol ? symbol.getScale() : 1);
    OdGeExtents3d box;
    if (cell->getGeomExtents(box) != eOk) box = symbol.getRange();
    OdDgPointSymbolResource::ShapeRecord record;
    // The longer side of the symbol in lengths of the pattern. A box of 500 by 200 with a unit of
    // 1000 and a symbol scale of 2 gives 500 / 2000 = 0.25. For a text this is divided by the
    // 10000 of its style, which leaves 0.000025.
    record.scale = std::max(box.max.x - box.min.x, box.max.y - box.min.y) / scale;
    if (const auto text = singleTextOfSymbolCell(*cell)) {
      record.text = text->getText();
      record.offset = OdGeVector2d(text->getOrigin().x, text->getOrigin().y) / scale;
      record.scale /= kSizeOfTexts;
    } else {
      // The number is taken only after the export has worked, so a symbol that raises an error
      // uses none up. Numbers start at 1, because 0 in a record marks a text.
      font->addShape(uint16_t(lastNumber_ + 1), OdDgShxExport().exportShape(*cell));
      record.shapeNumber = ++lastNumber_;
    }
    symbol.shape = record;
  } catch (const OdError&) {
    // The dashes do without this symbol.
  }

 private:
  uint16_t lastNumber_ = 0;
};

OdDgElementId addShapeStyle(OdDgDatabase& database, OdFont* font) {
  const auto style = odNew<OdDgTextStyleTableRecordEx>();
  style->shapeFont = font;
  return database.addOutsideOfFile(style);
}

const OdDgLineStyleIds& ensureShapeStyles(OdDgDatabase& database) {
  OdDgLineStyleIds& ids = database.lineStyleIds();
  // The text style marks the work as done and is set before the fonts are built. A call that
  // arrives in the meantime returns at once, with the shape styles still null.
  if (!ids.textStyle.isNull()) return ids;
  const auto text = OdDgTextStyleTableRecord::createObject();
  text->setHeight(kSizeOfTexts);
  text->setWidth(kSizeOfTexts);
  ids.textStyle = database.addOutsideOfFile(text);
  ids.fileShapeStyle = addShapeStyle(database, buildFileShapeFont(database));
  OdDgHostAppServices& services = database.getHostAppServices();
  ids.resourceShapeStyle =
      addShapeStyle(database, services.createRscLineStyleMap().getRscShapeFont(services));
  return ids;
}

}  // namespace

OdGiTextStyle OdDgTextStyleTableRecordEx::getGiTextStyle() const {
  OdGiTextStyle style = OdDgTextStyleTableRecord::getGiTextStyle();
  style.font = shapeFont;
  return style;
}

double odDgUorsPerMasterUnit(OdDgDatabase& database) {
  const auto model = database.getDefaultModelId().open<OdDgModel>();
  return model ? model->getUnitConversionFactor(kMasterUnits, kUors) : 1;
}

OdSmartPtr<OdFont> buildFileShapeFont(OdDgDatabase& database) {
  ShapeFontBuilder builder;
  const double unit = odDgUorsPerMasterUnit(database);
  database.getLineStyleDefTable()->components()->forEachOf<OdDgLineStyleDefTableRecord>(
      kOdDgForRead, [&](const OdDgLineStyleDefTableRecord& record) {
        if (const auto symbol = record.resourceAs<OdDgPointSymbolResource>())
          builder.exportSymbolShape(database.getElementId(symbol->getSymbolHandle()).openElement(),
                                    *symbol, unit);
      });
  return builder.font;
}

OdSmartPtr<OdFont> buildRscShapeFont(OdDgHostAppServices& services,
                                     const OdDgLineStyleDefRscMap& resources) {
  ShapeFontBuilder builder;
  if (resources.pointSymbols().empty()) return builder.font;
  // The cells are needed only while their shapes are made, so they go into a database that is
  // dropped afterwards. What stays is in the font and in the symbols' records.
  const OdDgDatabasePtr scratch = services.createDatabase(services.k3dDesign);
  for (const auto& [index, isV7] : resources.pointSymbols()) {
    const auto symbol =
        resources.getRscLineStyleDefinitionByIndex(index)->resourceAs<OdDgPointSymbolResource>();
    builder.exportSymbolShape(symbol->getSymbolElementId(*scratch, index, isV7).openElement(),
                              *symbol, 1);
  }
  return builder.font;
}

void applySymbolToDash(const OdDgPointSymbolResource& symbol, OdGiLinetypeDash& dash,
                       OdDgDatabase& database, bool isFromResourceFile,
                       const OdDgLinePointSymbolInfo& place, bool isInUors) {
  // This must come before the test of symbol.shape, since building the fonts is what fills it.
  const OdDgLineStyleIds& styles = ensureShapeStyles(database);
  if (!symbol.shape) return;
  const OdDgPointSymbolResource::ShapeRecord& shape = *symbol.shape;
  const double unit = isFromResourceFile ? 1 : odDgUorsPerMasterUnit(database);
  dash.flags = shape.shapeNumber ? dash.kShape : dash.kText;
  if (place.has(place.kNotTurned)) dash.flags |= dash.kRotationIsAbsolute;
  dash.shapeNumber = shape.shapeNumber;
  dash.text = shape.text;
  // Adds to the offset that the dash already has. Only the place is converted from UORs; the
  // offset of the shape was divided by the unit when its record was made.
  dash.shapeOffset =
      dash.shapeOffset + place.offset.asVector() / (isInUors ? unit : 1) + shape.offset;
  // The record's scale has the unit divided out, which is right for a definition in UORs; for
  // others it is multiplied in again. With 1000 UORs to the master unit, a design symbol with a
  // record of 0.5 gets 0.5 or 500.
  dash.shapeScale = shape.scale * (isInUors ? 1 : unit);
  dash.shapeRotation = place.getAngleRadians();
  dash.style = !shape.shapeNumber   ? styles.textStyle
               : isFromResourceFile ? styles.resourceShapeStyle
                                    : styles.fileShapeStyle;
}
