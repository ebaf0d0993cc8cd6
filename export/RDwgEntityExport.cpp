// Which writer an entity goes to, what all entities share, and the writers of plain geometry.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "plugin/services/RDwgServices.h"

static QString handleText(const RObject& object) { return QString::number(object.getHandle(), 16); }

void RDwgExporter::warnUser(const QString& text) {
  if (RMainWindow* window = RMainWindow::getMainWindow())
    window->handleUserWarning(text, false, true);
  else if (getMessageHandler())
    getMessageHandler()->handleUserWarning(text, false, true);
}

void RDwgExporter::exportEntity(REntity& entity, bool, bool, bool) {
  const RLayer* layer = getDocument().queryLayerDirect(entity.getLayerId());
  if (!layer || layer->isUndone()) {
    warnUser(layer ? "Entity on deleted layer." : "Entity on NULL layer.");
    warnUser(QString("Entity NOT saved: %1").arg(handleText(entity)));
    return;
  }
  entityInWork_ = nullptr;
  try {
    OdDbBlockTableRecord* block = blockOf(entity);
    if (!block) {
      const QString blockName = getDocument().getBlockName(entity.getBlockId());
      // The drawn form of dimensions that are gone.
      if (blockName.startsWith("*D", Qt::CaseInsensitive) &&
          !dimensionBlockNames.contains(blockName.toUpper()))
        return;
      qWarning().noquote()
          << "RDwgExporter::exportEntity: entity NOT saved (parent block not found):"
          << blockName + ")";
      qWarning() << entity;
      return;
    }
    if (const OdDbEntityPtr written = exportGeometry(*block, entity)) {
      exportEntityCommon(entity, *written);
    } else if (entity.getType() != RObject::Attribute && entity.getType() != RObject::Viewport) {
      qWarning() << "RDwgExporter::exportEntity: Entity is NULL. Entity not stored in DXF/DWG: "
                 << QString("0x%1").arg(handleText(entity));
      qWarning() << entity;
    }
  } catch (const OdError& e) {
    // Half an entity must not stay in the drawing.
    if (entityInWork_) entityInWork_->erase();
    RDwgServices::printErrorStackTrace(e);
    qWarning() << "RDwgExporter::exportEntity: Exception occurred. Entity NOT saved: \n" << entity;
    warnUser(QString("Exception occurred. Entity NOT saved: %1").arg(handleText(entity)));
  }
  entityInWork_ = nullptr;
}

// Looked up by name once: every entity asks for its block, layer and line type.
template <class Find>
OdDbObjectId RDwgExporter::recordOf(RObject::Id hostId, Find find) {
  const auto known = recordIds_.constFind(hostId);
  return known != recordIds_.constEnd() ? *known : *recordIds_.insert(hostId, find());
}

OdDbBlockTableRecord* RDwgExporter::blockOf(const REntity& entity) {
  return recordOf(
             entity.getBlockId(),
             [&]() -> OdDbObjectId {
               const QString name = getDocument().getBlockName(entity.getBlockId());
               if (name.compare(RBlock::modelSpaceName, Qt::CaseInsensitive) == 0)
                 return database->getModelSpaceId();
               const auto renamed = anonymousBlockIds.constFind(name);
               if (renamed != anonymousBlockIds.constEnd()) return *renamed;
               return database->table(OdDbFields::kBlocks)->getAt(RDwgServices::toOdString(name));
             })
      .get<OdDbBlockTableRecord>();
}

void RDwgExporter::addEntityToBlock(OdDbBlockTableRecord& block, const OdDbEntityPtr& entity,
                                    const REntity& source, bool defaults, bool append) {
  const OdDbHandle handle = source.getHandle();
  if (database->getOdDbObjectId(handle).isValid()) {
    qDebug().noquote() << "existing handle caught: " << handleText(source)
                       << ", using new handle instead";
    database->addObject(entity, block.objectId());
  } else {
    database->addObject(entity, block.objectId(), handle);
  }
  if (!entityInWork_) entityInWork_ = entity;
  if (defaults) entity->setDatabaseDefaults(database);
  if (append) block.append(entity->objectId());
}

void RDwgExporter::exportEntityCommon(const REntity& source, OdDbEntity& entity) {
  entity.setLayer(recordOf(source.getLayerId(), [&] {
    const QString name = getDocument().getLayerName(source.getLayerId());
    return database->recordNamed(OdDbFields::kLayers,
                                 RDwgServices::toOdString(getSymbolTableName("layer", name)));
  }));
  const OdDbObjectId linetype = recordOf(source.getLinetypeId(), [&] {
    const QString name = getDocument().getLinetypeName(source.getLinetypeId());
    return database->table(OdDbFields::kLinetypes)
        ->getAt(RDwgServices::toOdString(getSymbolTableName("linetype", name)));
  });
  if (linetype.isNull()) qWarning() << "RDwgExporter::exportEntityCommon: line type not found.";
  entity.setLinetype(linetype.isNull() ? database->getLinetypeByLayerId() : linetype);
  entity.setLinetypeScale(source.getLinetypeScale());
  entity.setLineWeight(RDwgServices::toOdDbLineWeight(source.getLineweight()));
  entity.setColor(colorFor(source.getColor()));
  entity.setVisible(!source.getData().isHidden());

  if (!RSettings::isXDataEnabled()) return;
  // What the host knows of an entity and drawings have no place for.
  PropertyMap derived;
  if (source.getType() == RObject::Arc) {
    if (static_cast<const RArcEntity&>(source).getData().isReversed())
      derived.insert("reversed", "1");
  } else if (source.getType() == RObject::Viewport) {
    const double rotation = static_cast<const RViewportEntity&>(source).getData().rotation;
    if (std::fabs(rotation) > KV::PointTolerance)
      derived.insert("rotation", QString::number(rotation, 'f', 12));
  } else if (source.getType() == RObject::Text) {
    const double factor = static_cast<const RTextEntity&>(source).getData().getLineSpacingFactor();
    if (factor > 4.0 || factor < 0.25)
      derived.insert("linespacingfactor", QString::number(factor, 'f', 12));
  }
  exportXData(source, entity, derived);
}

// --- geometry

OdDbEntityPtr RDwgExporter::exportGeometry(OdDbBlockTableRecord& block, REntity& entity) {
  // The corners of a host entity; the last one is repeated where it has fewer than four.
  const auto setCorners = [](const RPolyline& corners, auto set) {
    for (int i = 0; i < 4; ++i)
      set(i, RDwgServices::toOdGePoint3d(
                 corners.getVertexAt(std::min(i, corners.countVertices() - 1))));
  };
  const auto setUnbounded = [&](const auto& data, OdDbUnboundedLine& line) {
    line.setBasePoint(RDwgServices::toOdGePoint3d(data.getBasePoint()));
    line.setUnitDir(RDwgServices::toOdGeVector3d(data.getDirectionVector()));
    if (RSettings::isXDataEnabled())
      entity.setCustomProperty("KELMO", "fixedAngle", data.isFixedAngle());
  };
  switch (entity.getType()) {
    case RObject::Point: {
      auto point = newEntity<OdDbPoint>(block, entity);
      point->setPosition(
          RDwgServices::toOdGePoint3d(static_cast<RPointEntity&>(entity).getData().getPosition()));
      return point;
    }
    case RObject::Line: {
      auto line = newEntity<OdDbLine>(block, entity);
      RDwgServices::initOdLine(*line, static_cast<RLineEntity&>(entity).getData().getLine());
      return line;
    }
    case RObject::XLine: {
      auto line = newEntity<OdDbXline>(block, entity);
      setUnbounded(static_cast<RXLineEntity&>(entity).getData(), *line);
      return line;
    }
    case RObject::Ray: {
      auto ray = newEntity<OdDbRay>(block, entity);
      setUnbounded(static_cast<RRayEntity&>(entity).getData(), *ray);
      return ray;
    }
    case RObject::Arc: {
      auto arc = newEntity<OdDbArc>(block, entity);
      RDwgServices::initOdArc(*arc, static_cast<RArcEntity&>(entity).getData().getArc());
      return arc;
    }
    case RObject::Circle: {
      auto circle = newEntity<OdDbCircle>(block, entity);
      RDwgServices::initOdCircle(*circle,
                                 static_cast<RCircleEntity&>(entity).getData().getCircle());
      return circle;
    }
    case RObject::Ellipse: {
      auto ellipse = newEntity<OdDbEllipse>(block, entity);
      RDwgServices::initOdEllipse(*ellipse,
                                  static_cast<REllipseEntity&>(entity).getData().getEllipse());
      return ellipse;
    }
    case RObject::Solid:
    case RObject::Trace: {
      OdSmartPtr<OdDbSolid> solid = odNew<OdDbSolid>();
      if (entity.getType() == RObject::Trace) solid = odNew<OdDbTrace>();
      addEntityToBlock(block, solid, entity);
      setCorners(static_cast<const RPolyline&>(*entity.castToShape()),
                 [&](int i, const OdGePoint3d& p) { solid->setPointAt(i, p); });
      return solid;
    }
    case RObject::Face: {
      auto face = newEntity<OdDbFace>(block, entity);
      setCorners(static_cast<const RPolyline&>(*entity.castToShape()),
                 [&](int i, const OdGePoint3d& p) { face->setVertexAt(i, p); });
      return face;
    }
    case RObject::Polyline:
      return exportPolylineEntity(block, static_cast<RPolylineEntity&>(entity));
    case RObject::Spline:
      return exportSplineEntity(block, static_cast<RSplineEntity&>(entity));
    case RObject::Text:
      return exportTextEntity(block, static_cast<RTextEntity&>(entity));
    case RObject::Hatch:
      return exportHatchEntity(block, static_cast<RHatchEntity&>(entity));
    case RObject::Image:
      return exportImageEntity(block, static_cast<RImageEntity&>(entity));
    case RObject::DimAligned:
    case RObject::DimRotated:
    case RObject::DimRadial:
    case RObject::DimDiametric:
    case RObject::DimOrdinate:
    case RObject::DimAngular:
      return exportDimensionEntity(block, static_cast<RDimensionEntity&>(entity));
    case RObject::Leader:
      return exportLeaderEntity(block, static_cast<RLeaderEntity&>(entity));
    case RObject::AttributeDefinition:
      return exportAttributeDefinitionEntity(block,
                                             static_cast<RAttributeDefinitionEntity&>(entity));
    case RObject::BlockReference:
      return exportBlockReferenceEntity(block, static_cast<RBlockReferenceEntity&>(entity));
    case RObject::Viewport: {
      // The layout's own view went with the layout.
      auto& viewport = static_cast<RViewportEntity&>(entity);
      return viewport.getData().overall ? OdDbEntityPtr() : exportViewportEntity(block, viewport);
    }
    default:
      return nullptr;  // attributes go with their block reference
  }
}

OdDbEntityPtr RDwgExporter::exportPolylineEntity(OdDbBlockTableRecord& block,
                                                 RPolylineEntity& entity) {
  const RPolylineData& data = entity.getData();
  const double height = data.getVertexAt(0).z;
  bool flat = true;
  for (int i = 1; i < data.countVertices(); ++i)
    flat = flat && std::fabs(data.getVertexAt(i).z - height) < KV::PointTolerance;

  // Only polylines without arcs and widths can climb.
  if (!flat && !data.hasArcSegments() && !data.hasWidths()) {
    auto polyline = newEntity<OdDb3dPolyline>(block, entity);
    for (int i = 0; i < data.countVertices(); ++i) {
      OdSmartPtr<OdDb3dPolylineVertex> vertex = odNew<OdDb3dPolylineVertex>();
      vertex->setPosition(RDwgServices::toOdGePoint3d(data.getVertexAt(i)));
      polyline->appendVertex(vertex);
    }
    polyline->setClosed(data.isClosed());
    return polyline;
  }
  auto polyline = newEntity<OdDbPolyline>(block, entity);
  polyline->reserveVertices(data.countVertices());
  for (int i = 0; i < data.countVertices(); ++i) {
    const double bulge = data.getBulgeAt(i);
    polyline->addVertexAt(i, RDwgServices::toOdGePoint2d(data.getVertexAt(i)),
                          RPolyline::isStraight(bulge) ? 0 : bulge, data.getStartWidthAt(i),
                          data.getEndWidthAt(i));
  }
  if (flat && data.countVertices() > 0) polyline->setElevation(height);
  polyline->setClosed(data.isClosed());
  polyline->setPlinegen(data.getPolylineGen());
  return polyline;
}

OdDbEntityPtr RDwgExporter::exportSplineEntity(OdDbBlockTableRecord& block, RSplineEntity& entity) {
  const RSpline& shape = entity.getData();
  if (!shape.isValid()) {
    qWarning() << "RDwgExporter::exportSplineEntity: invalid spline";
    return nullptr;
  }
  auto spline = newEntity<OdDbSpline>(block, entity);
  const QList<RVector> fitPoints = shape.getFitPoints();
  if (fitPoints.isEmpty()) {
    RDwgServices::initOdSpline(*spline, shape);
    return spline;
  }
  OdDbSpline::FitData fit;
  fit.points = RDwgServices::toOdGePoint3dArray(fitPoints);
  if (shape.isPeriodic()) fit.points.append(fit.points.first());
  fit.degree = shape.getDegree();
  const auto tangent = [](const RVector& v) {
    return v.isValid() && !v.isZero() ? RDwgServices::toOdGeVector3d(v) : OdGeVector3d();
  };
  fit.startTangent = tangent(shape.getTangentAtStart());
  fit.endTangent = tangent(shape.getTangentAtEnd());
  spline->setFitData(fit);
  return spline;
}

OdDbEntityPtr RDwgExporter::exportBlockReferenceEntity(OdDbBlockTableRecord& block,
                                                       RBlockReferenceEntity& entity) {
  const RBlockReferenceData& data = entity.getData();
  const QString name = data.getReferencedBlockName();
  if (name.isEmpty()) {
    qWarning() << "block reference block name empty";
    return nullptr;
  }
  OdSmartPtr<OdDbBlockReference> reference;
  if (data.getColumnCount() == 1 && data.getRowCount() == 1) {
    reference = newEntity<OdDbBlockReference>(block, entity);
  } else {
    auto array = newEntity<OdDbMInsertBlock>(block, entity);
    array->setColumns(data.getColumnCount());
    array->setRows(data.getRowCount());
    array->setColumnSpacing(data.getColumnSpacing());
    array->setRowSpacing(data.getRowSpacing());
    reference = array;
  }
  reference->setPosition(RDwgServices::toOdGePoint3d(data.getPosition()));
  OdGeScale3d scale = RDwgServices::toOdGeScale3d(data.getScaleFactors());
  if (std::fabs(scale.sz) < KV::PointTolerance) scale.sz = 1;
  reference->setScaleFactors(scale);
  reference->setRotation(data.getRotation());
  const OdDbObjectId shown =
      anonymousBlockIds.contains(name)
          ? anonymousBlockIds.value(name)
          : database->table(OdDbFields::kBlocks)->getAt(RDwgServices::toOdString(name));
  if (shown.isNull()) throw OdError(QString("Block \"%1\" is missing").arg(name), eNullObjectId);
  reference->setBlockTableRecord(shown);

  for (RObject::Id id : getDocument().queryChildEntities(entity.getId(), RObject::Attribute)) {
    const auto* source = dynamic_cast<RAttributeEntity*>(getDocument().queryEntityDirect(id));
    if (!source || source->isUndone()) continue;
    OdSmartPtr<OdDbAttribute> attribute = odNew<OdDbAttribute>();
    initSimpleTextBased(*attribute, source->getData());
    addEntityToBlock(block, attribute, *source, false, false);
    reference->appendAttribute(attribute);
    attribute->setTag(RDwgServices::toOdString(source->getData().getTag()));
    attribute->setInvisible(source->getData().isInvisible());
    exportEntityCommon(*source, *attribute);
  }
  return reference;
}
