// Layers, line types, blocks with their layouts, and views.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbViewport.h"
#include "plugin/services/RDwgServices.h"

// Adds a record under its name or, where the table refuses that, under one with a number behind it.
static OdString addUnderFreeName(OdDbSymbolTable& table,
                                 const OdSmartPtr<OdDbSymbolTableRecord>& record,
                                 const OdString& name, const OdString& fallback) {
  OdString free = name.isEmpty() ? fallback : name;
  for (int n = 1; table.has(free); ++n)
    free = (name.isEmpty() ? fallback : name) + '_' + QString::number(n);
  record->setName(free);
  table.add(record);
  return free;
}

OdCmColor RDwgExporter::colorFor(const RColor& color) const {
  const OdCmColor own = RDwgServices::toOdCmColor(color);
  const bool isBlack = own.method() == OdCmColor::kByColor && own.rgbValue() == 0;
  return isBlack && version <= OdDb::kR2000 ? OdCmColor::rgb(255, 255, 255) : own;
}

void RDwgExporter::exportLayer(RLayer& layer) {
  OdDbSymbolTable& table = *database->table(OdDbFields::kLayers);
  OdSmartPtr<OdDbLayerTableRecord> record = odNew<OdDbLayerTableRecord>();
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
  const QString linetype =
      getSymbolTableName("linetype", getDocument().getLinetypeName(layer.getLinetypeId()));
  OdDbObjectId linetypeId = linetypes.getAt(RDwgServices::toOdString(linetype));
  if (linetypeId.isNull()) {
    qWarning() << "RDwgExporter::exportLayer: linetypeId is NULL";
    linetypeId = database->getLinetypeContinuousId();
  }
  record->setLinetypeObjectId(linetypeId);
  if (!record->database()) {
    const OdString name = RDwgServices::toOdString(layer.getName());
    const OdString written = addUnderFreeName(table, record, name, "layer");
    if (written != name) symbolTableNames["layer"].insert(layer.getName(), written);
  }

  if (RSettings::isXDataEnabled()) {
    PropertyMap derived;
    if (layer.isCollapsed()) derived.insert("collapsed", "1");
    if (!layer.isSnappable()) derived.insert("snappable", "0");
    exportXData(layer, *record, derived);
  }
  if (layer.getId() == getDocument().getCurrentLayerId())
    database->rawHeader().CLAYER = record->objectId();
}

void RDwgExporter::exportLinetype(RLinetype& linetype) {
  static const QStringList kStandard{"BYBLOCK", "BYLAYER", "CONTINUOUS"};
  if (kStandard.contains(linetype.getName().toUpper())) return;
  const RLinetypePattern& pattern = linetype.getPattern();
  OdSmartPtr<OdDbLinetypeTableRecord> record = odNew<OdDbLinetypeTableRecord>();
  record->setComments(RDwgServices::toOdString(linetype.getDescription()));
  record->setPatternLength(pattern.getPatternLength());

  std::vector<OdDbLinetypeTableRecord::Dash> dashes(size_t(pattern.getNumDashes()));
  for (int i = 0; i < pattern.getNumDashes(); ++i) {
    OdDbLinetypeTableRecord::Dash& dash = dashes[size_t(i)];
    dash.length = pattern.getDashLengthAt(i);
    const bool isText = pattern.hasShapeTextAt(i), isShape = !isText && pattern.hasShapeNumberAt(i);
    if (pattern.hasShapeTextStyleAt(i)) {
      TextStyle style;
      style.fontFile = pattern.getShapeTextStyleAt(i);
      dash.style = addNumberedTextStyle(style);
      if (isShape) dash.style.get<OdDbTextStyleTableRecord>()->setIsShapeFile(true);
    }
    if (isText) dash.text = RDwgServices::toOdString(pattern.getShapeTextAt(i));
    if (isShape) dash.shapeNumber = pattern.getShapeNumberAt(i);
    dash.flags = isText ? 2 : isShape ? 4 : 0;
    if (pattern.hasShapeOffsetAt(i))
      dash.offset = RDwgServices::toOdGePoint2d(pattern.getShapeOffsetAt(i));
    if (pattern.hasShapeScaleAt(i)) dash.scale = pattern.getShapeScaleAt(i);
    if (pattern.hasShapeRotationAt(i)) dash.rotation = pattern.getShapeRotationAt(i);
  }
  record->setDashes(dashes);

  const QString name = fixSymbolTableName("linetype", linetype.getName());
  const OdString written = addUnderFreeName(*database->table(OdDbFields::kLinetypes), record,
                                            RDwgServices::toOdString(name), "linetype");
  if (written != linetype.getName())
    symbolTableNames["linetype"].insert(linetype.getName(), written);
}

// Every sheet has a viewport that stands for the sheet itself and comes first: programs take the
// first one for it.
static OdSmartPtr<OdDbViewport> addOverallViewport(OdDbBlockTableRecord& sheet) {
  OdSmartPtr<OdDbViewport> viewport = odNew<OdDbViewport>();
  viewport->setNumber(1);
  const auto* layout = sheet.getLayoutId().get<OdDbLayout>();
  const OdGeVector2d size = layout->limMax - layout->limMin;
  const OdGePoint2d center = layout->limMin + size / 2;
  viewport->setCenterPoint(OdGePoint3d(center));
  viewport->setViewCenter(center);
  viewport->setWidth(size.x > 0 ? size.x : 1);
  viewport->setHeight(size.y > 0 ? size.y : 1);
  viewport->setCustomScale(1);
  sheet.appendOdDbEntity(viewport);
  return viewport;
}

void RDwgExporter::exportBlock(RBlock& block) {
  const QString name = block.getName();
  if (name.isEmpty() || block.isModelSpace()) return;
  if (name.startsWith("*D", Qt::CaseInsensitive) && !dimensionBlockNames.contains(name.toUpper()))
    return;

  OdSmartPtr<OdDbBlockTableRecord> record;
  const bool isAnonymous = name.startsWith('*');
  const RLayout* layout = isAnonymous && block.getLayoutId() != RObject::INVALID_ID
                              ? getDocument().queryLayoutDirect(block.getLayoutId())
                              : nullptr;
  if (layout) {
    record = exportLayout(*layout);
    const OdSmartPtr<OdDbViewport> overall = addOverallViewport(*record);
    for (RObject::Id id : getDocument().queryBlockEntities(block.getId())) {
      auto* viewport = dynamic_cast<RViewportEntity*>(getDocument().queryEntityDirect(id));
      if (!viewport || !viewport->getData().overall || viewport->isUndone()) continue;
      // A page without a proper view of itself is no reason to lose the page.
      try {
        exportViewportEntity(*record, *viewport, overall);
      } catch (const OdError& e) {
        RDwgServices::printErrorStackTrace(e);
      }
    }
  } else {
    record = odNew<OdDbBlockTableRecord>();
    // The drawing numbers blocks without a name of their own.
    if (isAnonymous)
      record->setName(name.left(2)), database->table(OdDbFields::kBlocks)->add(record);
    else {
      const OdString written = addUnderFreeName(*database->table(OdDbFields::kBlocks), record,
                                                RDwgServices::toOdString(name), "block");
      if (written != name) anonymousBlockIds.insert(name, record->objectId());
    }
  }
  record->setOrigin(RDwgServices::toOdGePoint3d(block.getOrigin()));
  if (isAnonymous) anonymousBlockIds.insert(name, record->objectId());
  if (RSettings::isXDataEnabled())
    exportXData(block, *record, block.isHidden() ? PropertyMap{{"hidden", true}} : PropertyMap());
}

// The sheet that was shown last takes over the one that every drawing has.
OdDbBlockTableRecord* RDwgExporter::exportLayout(const RLayout& source) {
  OdDbLayout* own =
      database->getPaperSpaceId().get<OdDbBlockTableRecord>()->getLayoutId().get<OdDbLayout>();
  if (!paperSpaceLayoutDone) {
    const RBlock* shown = getDocument().queryBlockDirect(getDocument().getBlockId("*Paper_Space"));
    const RLayout* last = shown ? getDocument().queryLayoutDirect(shown->getLayoutId()) : nullptr;
    if (!last) last = &source;
    shownLayoutId_ = last->getId();
    paperSpaceLayoutDone = true;
    if (!last->getName().isEmpty())
      database->renameLayout(own->objectId(), RDwgServices::toOdString(last->getName()));
  }
  OdDbLayout* layout = own;
  if (source.getId() != shownLayoutId_) {
    const OdString name = RDwgServices::toOdString(source.getName());
    const OdDbDictionary& taken = *database->dictionaryNamed("ACAD_LAYOUT");
    OdString free = name;
    for (int n = 1; free.isEmpty() || taken.has(free); ++n) free = name + QString::number(n);
    layout = database->createLayout(free).get<OdDbLayout>();
  }
  layout->setTabOrder(source.tabOrder);
  layout->limMin = RDwgServices::toOdGePoint2d(source.minLimits);
  layout->limMax = RDwgServices::toOdGePoint2d(source.maxLimits);
  layout->insBase = RDwgServices::toOdGePoint3d(source.insertionBase);
  layout->extMin = RDwgServices::toOdGePoint3d(source.minExtents);
  layout->extMax = RDwgServices::toOdGePoint3d(source.maxExtents);

  // What a plot can't have stays as it is.
  const auto setWithin = [](int& target, int value, int highest) {
    if (value >= 0 && value <= highest) target = value;
  };
  setWithin(layout->plotPaperUnits, source.plotPaperUnits, 2);
  setWithin(layout->plotRotation, source.plotRotation, 3);
  constexpr int kWindow = 4;
  if (source.plotType != kWindow || layout->windowMin != layout->windowMax)
    setWithin(layout->plotType, source.plotType, 5);
  layout->plotFlags = source.useStandardScale
                          ? layout->plotFlags | OdDbPlotSettings::kUseStandardScale
                          : layout->plotFlags & ~OdDbPlotSettings::kUseStandardScale;
  if (source.standardScale > 0) layout->standardScale = source.standardScale;
  setWithin(layout->standardScaleType, source.standardScaleType, 34);
  return layout->getBlockTableRecordId().get<OdDbBlockTableRecord>();
}

void RDwgExporter::exportView(RView& view) {
  OdSmartPtr<OdDbViewTableRecord> record = odNew<OdDbViewTableRecord>();
  record->centerPoint = RDwgServices::toOdGePoint2d(view.getCenter());
  record->width = view.getWidth();
  record->height = view.getHeight();
  addUnderFreeName(*database->table(OdDbFields::kViews), record,
                   RDwgServices::toOdString(view.getName()), "view");
}
