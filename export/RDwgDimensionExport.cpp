// Dimensions and leaders. The host has one set of dimension settings for a document; it becomes the
// style that all of them refer to.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/core/RFontList.h"
#include "host/entities/RDimensionEntity.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbRecords.h"
#include "plugin/services/RDwgServices.h"

OdDbObjectId RDwgExporter::addDimStyle(const QString& name) {
  const std::vector<OdDbObjectId> textStyles = database->table(OdDbFields::kTextStyles)->records();
  OdDbObjectId textStyle = textStyles.empty() ? OdDbObjectId() : textStyles.front();
  const QString font = getDocument().getDimensionFont();
  if (font.toLower() != "standard") {
    TextStyle style;
    (RFontList::isCadFont(font, QString()) ? style.fontFile : style.typeface) = font;
    textStyle = addTextStyle("KELMODimTextStyle", style);
  }
  if (textStyle.isNull()) {
    qWarning() << "RDwgExporter::addDimStyle: text style is NULL";
    return {};
  }
  OdSmartPtr<OdDbDimStyleTableRecord> record = odNew<OdDbDimStyleTableRecord>();
  record->setName(RDwgServices::toOdString(name));
  const OdDbObjectId id = database->table(OdDbFields::kDimStyles)->add(record);
  OdDbDimVars& vars = record->vars;
  vars.DIMTXSTY = textStyle;
  vars.DIMSAH = false;
  vars.DIMTAD = 1;
  vars.DIMTIH = false;
  // A size that a style can't have stays as it is.
  const auto setSize = [&](double& variable, KV::KnownVariable known, double usual) {
    const double size = knownNumber(known, usual);
    if (size >= 0) variable = size;
  };
  setSize(vars.DIMEXO, KV::DIMEXO, 0.625);
  setSize(vars.DIMEXE, KV::DIMEXE, 1.25);
  setSize(vars.DIMASZ, KV::DIMASZ, 2.5);
  vars.DIMGAP = knownNumber(KV::DIMGAP, 0.625);
  const double textHeight = knownNumber(KV::DIMTXT, 2.5);
  if (textHeight > KV::PointTolerance) vars.DIMTXT = textHeight;
  setSize(vars.DIMSCALE, KV::DIMSCALE, 1.0);
  return id;
}

OdDbEntityPtr RDwgExporter::exportDimensionEntity(OdDbBlockTableRecord& block,
                                                  RDimensionEntity& entity) {
  const auto point = [](const RVector& v) { return RDwgServices::toOdGePoint3d(v); };
  const auto setLinear = [&](OdDbAlignedDimension& dimension, const RDimLinearData& data) {
    dimension.setXLine1Point(point(data.getExtensionPoint1()));
    dimension.setXLine2Point(point(data.getExtensionPoint2()));
    dimension.setDimLinePoint(point(data.getDefinitionPoint()));
  };
  OdSmartPtr<OdDbDimension> dimension;
  switch (entity.getType()) {
    case RObject::DimAligned: {
      auto aligned = newEntity<OdDbAlignedDimension>(block, entity);
      setLinear(*aligned, static_cast<RDimAlignedEntity&>(entity).getData());
      dimension = aligned;
      break;
    }
    case RObject::DimRotated: {
      const RDimRotatedData& data = static_cast<RDimRotatedEntity&>(entity).getData();
      auto rotated = newEntity<OdDbRotatedDimension>(block, entity);
      setLinear(*rotated, data);
      rotated->setRotation(data.getRotation());
      dimension = rotated;
      break;
    }
    case RObject::DimRadial: {
      const RDimRadialData& data = static_cast<RDimRadialEntity&>(entity).getData();
      auto radial = newEntity<OdDbRadialDimension>(block, entity);
      radial->setCenter(point(data.getCenter()));
      radial->setChordPoint(point(data.getChordPoint()));
      dimension = radial;
      break;
    }
    case RObject::DimDiametric: {
      const RDimDiametricData& data = static_cast<RDimDiametricEntity&>(entity).getData();
      auto diametric = newEntity<OdDbDiametricDimension>(block, entity);
      diametric->setChordPoint(point(data.getChordPoint()));
      diametric->setFarChordPoint(point(data.getFarChordPoint()));
      dimension = diametric;
      break;
    }
    case RObject::DimOrdinate: {
      const RDimOrdinateData& data = static_cast<RDimOrdinateEntity&>(entity).getData();
      auto ordinate = newEntity<OdDbOrdinateDimension>(block, entity);
      ordinate->setOrigin(point(data.getOrigin()));
      ordinate->setDefiningPoint(point(data.getDefiningPoint()));
      ordinate->setLeaderEndPoint(point(data.getLeaderEndPoint()));
      if (data.isMeasuringXAxis())
        ordinate->useXAxis();
      else
        ordinate->useYAxis();
      dimension = ordinate;
      break;
    }
    default: {
      const RDimAngularData& data = static_cast<RDimAngularEntity&>(entity).getData();
      auto angular = newEntity<OdDb2LineAngularDimension>(block, entity);
      angular->setXLine1Start(point(data.getExtensionLine1Start()));
      angular->setXLine1End(point(data.getExtensionLine1End()));
      angular->setXLine2Start(point(data.getExtensionLine2Start()));
      angular->setXLine2End(point(data.getExtensionLine2End()));
      // On the arc, a third of the way, so that it can't lie on the bisector of the other side.
      RVector arcPoint = data.getDimArcPosition(), p1, p2;
      double angle1 = 0, angle2 = 0;
      bool reversed = false;
      const RVector center = data.getCenter();
      if (center.isValid() && data.getAngles(angle1, angle2, reversed, p1, p2)) {
        if (reversed) std::swap(angle1, angle2);
        arcPoint =
            center + RVector::createPolar(data.getDimArcPosition().getDistanceTo(center),
                                          angle1 + RMath::getAngleDifference(angle1, angle2) / 3);
      }
      angular->setArcPoint(point(arcPoint));
      dimension = angular;
    }
  }
  exportDimCommon(*dimension, entity);
  return dimension;
}

void RDwgExporter::exportDimCommon(OdDbDimension& dimension, RDimensionEntity& entity) {
  if (dimensionStyleId.isNull()) {
    qWarning() << "RDwgExporter::exportDimCommon: dim style is NULL";
    return;
  }
  const RDimensionData& data = entity.getData();
  dimension.setDimensionStyle(dimensionStyleId);
  dimension.setDimVar(&OdDbDimVars::DIMTMOVE, 2);
  // As typed: with the measured number in it, the label would never change again.
  dimension.setDimensionText(RDwgServices::toOdString(data.getMeasurement(false)));
  dimension.setTextPosition(RDwgServices::toOdGePoint3d(data.getTextPosition()));
  if (data.hasCustomTextPosition())
    dimension.useSetTextPosition();
  else
    dimension.useDefaultTextPosition();
  for (auto color : {&OdDbDimVars::DIMCLRD, &OdDbDimVars::DIMCLRE, &OdDbDimVars::DIMCLRT})
    dimension.setDimVar(color, OdCmColor(OdCmColor::kByBlock));

  const bool linearDiffers =
      !RMath::fuzzyCompare(data.getLinearFactor(), knownNumber(KV::DIMLFAC, 1.0));
  const bool scaleDiffers =
      !RMath::fuzzyCompare(data.getDimScale(true), knownNumber(KV::DIMSCALE, 1.0));
  if (linearDiffers) dimension.setDimVar(&OdDbDimVars::DIMLFAC, data.getLinearFactor());
  if (linearDiffers || scaleDiffers)
    dimension.setDimVar(&OdDbDimVars::DIMSCALE, data.getDimScale(true));

  const OdDbObjectId drawn = anonymousBlockIds.value(data.getDimBlockName());
  if (!drawn.isNull()) dimension.setDimBlockId(drawn);
}

OdDbEntityPtr RDwgExporter::exportLeaderEntity(OdDbBlockTableRecord& block, RLeaderEntity& entity) {
  const RLeaderData& data = entity.getData();
  auto leader = newEntity<OdDbLeader>(block, entity);
  leader->setDimensionStyle(dimensionStyleId);
  for (int i = 0; i < data.countVertices(); ++i)
    leader->appendVertex(RDwgServices::toOdGePoint3d(data.getVertexAt(i)));
  if (!RMath::fuzzyCompare(data.getDimScale(true), knownNumber(KV::DIMSCALE, 1.0))) {
    qDebug() << "writing dimscale override: " << data.getDimScale(true);
    leader->setDimVar(&OdDbDimVars::DIMASZ, knownNumber(KV::DIMASZ, 2.5));
    leader->setDimVar(&OdDbDimVars::DIMSCALE, data.getDimScale(true));
  }
  if (data.getDimaszOverride() != 0)
    leader->setDimVar(&OdDbDimVars::DIMASZ, data.getDimaszOverride());
  leader->enableArrowHead(data.hasArrowHead());
  return leader;
}
