// The settings of a drawing: header variables, and what the host keeps in its dictionaries.
#include <QDebug>

#include "host/core/RUnit.h"
#include "host/document/RDocumentVariables.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/database/OdDbRecords.h"
#include "plugin/RDwgImporter.h"

void RDwgImporter::importHeader(const OdDbDatabase& database) {
  OdDbHeader header = database.header();
  // The host has one set of dimension settings for all, and the header's may be nobody's. It holds
  // in our own drawings, and in those that were designs.
  const bool isOurs = isQuillex() || database.table(OdDbFields::kDimStyles)->has("KELMODimStyle");
  if (!isDesign_ && !isOurs) static_cast<OdDbDimVars&>(header) = dimensionUse_->usualVars();
  const QSharedPointer<RDocumentVariables> variables = getDocument().queryDocumentVariables();

  // References to objects are no values of the host.
  const auto toVariant = [&](const auto& value) -> QVariant {
    using T = std::decay_t<decltype(value)>;
    if constexpr (std::is_same_v<T, OdDbObjectId>)
      return {};
    else if constexpr (std::is_same_v<T, OdString>)
      return text(value);
    else if constexpr (std::is_same_v<T, OdCmColor>)
      return QVariant::fromValue(RDwgServices::toRColor(value));
    else if constexpr (std::is_same_v<T, OdGePoint2d> || std::is_same_v<T, OdGePoint3d>)
      return QVariant::fromValue(toRVector(value));
    else
      return value;
  };
  for (int v = 0; v < KV::KnownVariableCount; ++v) {
    const auto known = KV::KnownVariable(v);
    const OdDbHeaderVar* row = odDbFindHeaderVar(RDocumentVariables::getVariableName(known));
    if (!row) continue;
    const QVariant value =
        std::visit([&](auto member) { return toVariant(header.*member); }, row->member);
    if (value.isValid()) variables->setKnownVariable(known, value);
  }

  const auto set = [&](KV::KnownVariable v, const QVariant& value) {
    variables->setKnownVariable(v, value);
  };
  // The host doesn't know the survey units, which are two millionths longer.
  constexpr KV::Unit kOfSurvey[] = {KV::Foot, KV::Inch, KV::Yard, KV::Mile};
  constexpr int kSurveyFoot = 21, kSurveyMile = 24;
  if (header.INSUNITS >= kSurveyFoot && header.INSUNITS <= kSurveyMile)
    set(KV::INSUNITS, kOfSurvey[header.INSUNITS - kSurveyFoot]);
  if (!(header.DIMSCALE > KV::PointTolerance)) set(KV::DIMSCALE, 1.0);
  if (!(header.TEXTSIZE > 0)) set(KV::TEXTSIZE, 1.0);
  if (header.MAXACTVP < 2 || header.MAXACTVP > 32) set(KV::MAXACTVP, 64);
  if (header.MEASUREMENT != 0 && header.MEASUREMENT != 1) set(KV::MEASUREMENT, 1);
  if (getVersion2Compatibility()) {
    set(KV::DIMADEC, header.AUPREC);
    set(KV::DIMAUNIT, header.AUNITS);
    set(KV::DIMDEC, header.LUPREC);
    set(KV::DIMLUNIT, header.LUNITS);
    if (!dxfServices_.getUseDimazin()) set(KV::DIMAZIN, 3);
    if (!dxfServices_.getUseDimzin()) set(KV::DIMZIN, 8);
  }
  if (const auto* layer = header.CLAYER.get<OdDbLayerTableRecord>()) {
    found_.currentLayer = RDwgServices::toQString(layer->getName());
    RDxfServices::fixLayerName(found_.currentLayer);
  }

  // Strokes are a block in drawings and a size in the host.
  const OdDbObjectId arrow = header.DIMSAH ? header.DIMBLK1 : header.DIMBLK;
  if (header.DIMTSZ <= KV::PointTolerance)
    if (const auto* block = arrow.get<OdDbBlockTableRecord>()) {
      const OdDbArrowLook look = odDbArrowLook(header);
      if (look.isStroke) set(KV::DIMTSZ, look.size);
      getDocument().setVariable("$DIMBLK", text(block->getName()));
    }

  getTransaction().addObject(variables);

  // Only now does the document know the unit of the file.
  if (getVersion2Compatibility()) importPageSettings(database);
  constexpr int kTrustedMeasurement = getCompVersion(3, 11, 3);
  if (isQuillex() && getVersion() < kTrustedMeasurement)
    getDocument().setKnownVariable(KV::MEASUREMENT, int(RUnit::isMetric(getDocument().getUnit())));

  importSettings(database);
}

// The host's older library kept the page in the header of paper space.
void RDwgImporter::importPageSettings(const OdDbDatabase& database) {
  const OdDbHeader& header = database.header();
  const double scale = header.PSVPSCALE < KV::PointTolerance ? 1.0 : header.PSVPSCALE;
  const auto set = [this](const char* key, const QVariant& value) {
    getDocument().setVariable(key, value);
  };
  set("PageSettings/Scale",
      RMath::fuzzyCompare(scale, 1.0) ? QString("1:1") : QString("%1").arg(scale));
  const RVector base = toRVector(header.PINSBASE);
  set("PageSettings/OffsetX", -base.x / scale);
  set("PageSettings/OffsetY", -base.y / scale);

  RVector paper = toRVector(header.PLIMMAX);
  if (!paper.equalsFuzzy(RVector(210, 297)) && !paper.equalsFuzzy(RVector(297, 210)))
    paper = RUnit::convert(paper, getDocument().getUnit(), KV::Millimeter);
  set("PageSettings/PageOrientation", paper.y < paper.x ? "Landscape" : "Portrait");
  set("PageSettings/PaperWidth", std::min(paper.x, paper.y));
  set("PageSettings/PaperHeight", std::max(paper.x, paper.y));
  set("UnitSettings/PaperUnit", int(KV::Millimeter));
}
