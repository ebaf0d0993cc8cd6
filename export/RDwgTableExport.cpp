// Layers, line types, blocks and views.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "plugin/services/RDwgServices.h"

// Colours that are not given by their components, such as those by layer, go through as they are.
// The special cases for white and black must come before the search in the palette, which would
// otherwise decide them. A colour gets an index only if the palette has exactly that value: pure
// red becomes 1, a red slightly off stays a true colour.
OdCmColor RDwgExporter::colorFor(const RColor& color) const {
  const OdCmColor own = RDwgServices::toOdCmColor(color);
  constexpr int kWhiteOrBlack = 7;  // whatever shows: true white can't be seen on paper
  constexpr int kWhite = 255;
  if (own.method() != OdCmColor::kByColor) return own;
  if (color == RDwgServices::paperWhite()) return OdCmColor::index(kWhite);
  const uint32_t value = own.rgbValue();
  // Only black is treated so, and only up to R2000; for later releases it goes on to the palette
  // like other colours.
  if (value == 0 && version <= OdDb::kR2000) return OdCmColor::index(kWhiteOrBlack);
  // Plot styles find only colours of the palette, where the first white is 7.
  const int nearest = OdCmColor::nearestIndex(value);
  return OdCmColor::paletteRgb(nearest) == value ? OdCmColor::index(nearest) : own;
}

void RDwgExporter::exportLayer(RLayer& layer) {
  OdDbSymbolTable& table = *database->table(OdDbFields::kLayers);
  OdSmartPtr<OdDbLayerTableRecord> record = odNew<OdDbLayerTableRecord>();
  // The drawing has this layer from the start, so its record is changed in place. It already
  // belongs to a database, and the test further down therefore neither names it nor adds it again.
  if (layer.getName() == "0") record = database->getLayerZeroId().get<OdDbLayerTableRecord>();

  // A layer always has a colour of its own.
  const RColor& color = layer.getColor();
  record->setColor(colorFor(RColor(color.red(), color.green(), color.blue())));
  record->setIsOff(layer.isOff());
  record->setIsFrozen(layer.isFrozen());
  record->setIsLocked(layer.isLocked());
  record->setIsPlottable(layer.isPlottable());
  record->setLineWeight(RDwgServices::toOdDbLineWeight(layer.getLineweight()));

  const OdDbSymbolTable& linetypes = *database->table(OdDbFields::kLinetypes);
  // The line type is looked up under the name it was given in the drawing, which may differ from
  // the host's. It must be in the table by now: layers exported before their line types would all
  // fall back to the continuous one.
  const QString linetype =
      getSymbolTableName("linetype", getDocument().getLinetypeName(layer.getLinetypeId()));
  OdDbObjectId linetypeId = linetypes.getAt(RDwgServices::toOdString(linetype));
  if (linetypeId.isNull()) {
    qWarning() << "RDwgExporter::exportLayer: linetypeId is NULL";
    linetypeId = database->getLinetypeContinuousId();
  }
  record->setLinetypeObjectId(linetypeId);
  if (!record->database()) {
    record->setName(RDwgServices::toOdString(fixSymbolTableName("layer", layer.getName())));
    table.add(record);
  }

  if (settings_.customProperties) {
    PropertyMap derived;
    // Only what departs from the usual is written, so a layer that is open, snappable and
    // plottable adds no properties of its own.
    if (layer.isCollapsed()) derived.insert("collapsed", "1");
    if (!layer.isSnappable()) derived.insert("snappable", "0");
    // This is needed only below R13; for later releases setIsPlottable() above has to do.
    if (!layer.isPlottable() && version < OdDb::kR13) derived.insert("plottable", "0");
    exportXData(layer, *record, derived);
  }
  // This comes after the record has been added to the table, since its object id is used.
  if (layer.getId() == getDocument().getCurrentLayerId())
    database->rawHeader().CLAYER = record->objectId();
}

void RDwgExporter::exportLinetype(RLinetype& linetype) {
  static const QStringList kStandard{"BYBLOCK", "BYLAYER", "CONTINUOUS"};
  // Every drawing has these three itself, so a second record of the same name must not be added.
  // The comparison ignores case.
  if (kStandard.contains(linetype.getName().toUpper())) return;
  const RLinetypePattern& pattern = linetype.getPattern();
  OdSmartPtr<OdDbLinetypeTableRecord> record = odNew<OdDbLinetypeTableRecord>();
  record->setComments(RDwgServices::toOdString(linetype.getDescription()));
  record->setPatternLength(pattern.getPatternLength());

  std::vector<OdDbLinetypeTableRecord::Dash> dashes(size_t(pattern.getNumDashes()));
  for (int i = 0; i < pattern.getNumDashes(); ++i) {
    OdDbLinetypeTableRecord::Dash& dash = dashes[size_t(i)];
    dash.length = pattern.getDashLengthAt(i);
    // The text of a shape is only its name.
    const bool isShape = pattern.hasShapeNumberAt(i);
    // A number wins over a text: a dash that has both is written as a shape, and its text is left
    // out.
    const bool isText = !isShape && pattern.hasShapeTextAt(i);
    if (pattern.hasShapeTextStyleAt(i)) {
      TextStyle style;
      style.fontFile = pattern.getShapeTextStyleAt(i);
      // Each dash with a style gets a new one of its own, even if two dashes use the same font
      // file. Marking it as a shape file below therefore can't affect another dash or a text.
      dash.style = addNumberedTextStyle(style);
      if (isShape) dash.style.get<OdDbTextStyleTableRecord>()->setIsShapeFile(true);
    }
    if (isText) dash.text = RDwgServices::toOdString(pattern.getShapeTextAt(i));
    if (isShape) dash.shapeNumber = pattern.getShapeNumberAt(i);
    // The flags must agree with what was set above: 2 goes with a text, 4 with a shape number, 0
    // with a plain dash.
    dash.flags = isText ? 2 : isShape ? 4 : 0;
    if (pattern.hasShapeOffsetAt(i))
      dash.offset = RDwgServices::toOdGePoint2d(pattern.getShapeOffsetAt(i));
    if (pattern.hasShapeScaleAt(i)) dash.scale = pattern.getShapeScaleAt(i);
    if (pattern.hasShapeRotationAt(i)) dash.rotation = pattern.getShapeRotationAt(i);
  }
  record->setDashes(dashes);

  const QString name = fixSymbolTableName("linetype", linetype.getName());
  const QString trimmed = linetype.getName().trimmed();
  if (name != trimmed && odDbValidName(trimmed) != trimmed)
    qWarning().noquote() << "RDwgExporter::exportLinetype: linetype NOT saved (invalid name: " +
                                linetype.getName() + ")";
  record->setName(RDwgServices::toOdString(name));
  database->table(OdDbFields::kLinetypes)->add(record);
}

// "*U", "*D" and the like, to which the drawing adds a number.
static QString anonymousPrefix(const QString& name) {
  // "*D12" gives "*D". A name of one character, or one without a letter from A to Z after the
  // star, like "*1", gives "*U".
  const QChar letter = name.size() > 1 ? name.at(1).toUpper() : QChar();
  return letter >= 'A' && letter <= 'Z' ? name.left(2) : "*U";
}

void RDwgExporter::exportBlock(RBlock& block) {
  const QString name = block.getName();
  const RLayout* layout = getDocument().queryLayoutDirect(block.getLayoutId());
  // The model space is there already. Only its layout takes over settings, and nothing is added to
  // the block table.
  if (block.isModelSpace()) {
    const auto* model = database->getModelSpaceId().get<OdDbBlockTableRecord>();
    if (layout) exportLayout(*layout, *model->getLayoutId().get<OdDbLayout>());
    return;
  }
  if (name.isEmpty()) return;
  // Blocks of dimensions are written only if their name was noted in dimensionBlockNames, in upper
  // case, so that set must be filled before the blocks are exported.
  if (name.startsWith("*D", Qt::CaseInsensitive) && !dimensionBlockNames.contains(name.toUpper()))
    return;

  OdSmartPtr<OdDbBlockTableRecord> record;
  const bool isAnonymous = name.startsWith('*');
  if (isAnonymous && layout) {
    record = exportSheet(block, *layout);
  } else {
    record = odNew<OdDbBlockTableRecord>();
    record->setName(RDwgServices::toOdString(isAnonymous ? anonymousPrefix(name)
                                                         : fixSymbolTableName("block", name)));
    // This takes the unit that the header holds at this moment, so exportDocumentSettings() has to
    // write INSUNITS before the blocks are made.
    record->setUnits(database->header().INSUNITS);
    database->table(OdDbFields::kBlocks)->add(record);
  }
  record->setOrigin(RDwgServices::toOdGePoint3d(block.getOrigin()));
  // The drawing numbers these blocks itself, so the host's name no longer finds them. The map
  // leads from that name to the record.
  if (isAnonymous) anonymousBlockIds.insert(name, record->objectId());
  if (settings_.customProperties)
    exportXData(block, *record, block.isHidden() ? PropertyMap{{"hidden", true}} : PropertyMap());
}

void RDwgExporter::exportView(RView& view) {
  OdSmartPtr<OdDbViewTableRecord> record = odNew<OdDbViewTableRecord>();
  record->setName(RDwgServices::toOdString(fixSymbolTableName("view", view.getName())));
  record->centerPoint = RDwgServices::toOdGePoint2d(view.getCenter());
  record->width = view.getWidth();
  record->height = view.getHeight();
  database->table(OdDbFields::kViews)->add(record);
}
