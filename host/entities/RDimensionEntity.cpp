/*
 * Turns the data of dimensions into measured values and labels. getMeasurement() either takes the
 * typed text or has getWrittenValue() compose one, which asks the concrete class for its kind of
 * measure and its number and formats them by the document's settings. Each kind measures its own
 * points; the angular one must first find the sector between its two lines that holds the arc.
 */
#include "host/entities/RDimensionEntity.h"

#include "host/document/RDocument.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbDimensionText.h"

namespace {

double known(const RDocument* document, KV::KnownVariable variable, double defaultValue) {
  return document ? document->getKnownVariable(variable, defaultValue).toDouble() : defaultValue;
}

// The document's settings that say how a measured value is written.
OdDbDimVars settingsOf(const RDocument* document) {
  constexpr int kInLine = 2, kNoTrailingZeros = 8;
  OdDbDimVars vars;
  vars.DIMFRAC = kInLine;  // the label is a line of plain text
  vars.DIMZIN = kNoTrailingZeros;
  if (!document) return vars;
  const auto take = [document](auto& value, KV::KnownVariable variable) {
    using T = std::decay_t<decltype(value)>;
    // The present value doubles as the default, so a variable that the document lacks keeps what
    // was set above. DIMFRAC isn't among those taken, so the document can't change it.
    value = document->getKnownVariable(variable, QVariant::fromValue(value)).template value<T>();
  };
  take(vars.DIMLUNIT, KV::DIMLUNIT);
  take(vars.DIMDEC, KV::DIMDEC);
  take(vars.DIMZIN, KV::DIMZIN);
  take(vars.DIMDSEP, KV::DIMDSEP);
  take(vars.DIMRND, KV::DIMRND);
  take(vars.DIMPOST, KV::DIMPOST);
  take(vars.DIMAUNIT, KV::DIMAUNIT);
  take(vars.DIMADEC, KV::DIMADEC);
  take(vars.DIMAZIN, KV::DIMAZIN);
  take(vars.DIMALT, KV::DIMALT);
  take(vars.DIMALTF, KV::DIMALTF);
  take(vars.DIMALTD, KV::DIMALTD);
  take(vars.DIMALTU, KV::DIMALTU);
  take(vars.DIMALTZ, KV::DIMALTZ);
  take(vars.DIMALTRND, KV::DIMALTRND);
  take(vars.DIMAPOST, KV::DIMAPOST);
  return vars;
}

}  // namespace

// A scale of 0 means that the dimension has none of its own. With fromDocument, DIMSCALE then
// replaces it, or 1 where that is missing; without, the caller gets the 0.
double RDimensionData::getDimScale(bool fromDocument) const {
  return dimScale_ == 0 && fromDocument ? known(getDocument(), KV::DIMSCALE, 1) : dimScale_;
}

QString RDimensionData::getMeasurement(bool withValue) const {
  if (!withValue) return text_;
  QString text = text_;
  // Only an empty text or one with a placeholder needs the measured value; any other text replaces
  // it altogether.
  if (text.isEmpty() || text.contains("<>") || text.contains("[]")) text = getWrittenValue();
  // Has to follow getWrittenValue(), which itself brings in "%%c" for diameters: "%%c20" becomes
  // "Ø20".
  for (const auto& [code, letter] : {std::pair("%%c", 0xd8), {"%%d", 0xb0}, {"%%p", 0xb1}})
    text.replace(code, QChar(letter), Qt::CaseInsensitive);
  return text;
}

QString RDimensionData::getWrittenValue() const {
  OdDbDimVars settings = settingsOf(getDocument());
  settings.DIMLFAC = linearFactor_;
  // DIMPOST and DIMALT from the document count only for a fully automatic label, not for a text
  // typed around a placeholder.
  if (!text_.isEmpty()) {
    settings.DIMPOST = QString();
    settings.DIMALT = false;
  }
  const Measure measure = getMeasure();
  const char* sign = measure == Measure::Radius ? "R" : measure == Measure::Diameter ? "%%c" : "";
  const double value = getMeasuredValue();
  return measure == Measure::Angle ? odDbAngleText(text_, value, settings)
                                   : odDbLengthText(text_, value, sign, settings);
}

RBox RDimensionData::getBoundingBox() const {
  RBox box;
  for (const RVector& point : getPoints()) box.growToInclude(point);
  box.growToInclude(textPosition_);
  return box;
}

QSet<QString> RDimensionEntity::getDimensionBlockNames(const RDocument& document) {
  QSet<QString> names;
  for (const RObject::Id blockId : document.queryAllBlocks()) {
    for (const RObject::Id id : document.queryBlockEntities(blockId)) {
      const REntity& entity = *document.queryEntityDirect(id);
      // A cheap test before the dynamic_cast. It relies on the dimension types standing last in
      // RObject::Type, so a type added after them would reach the cast too.
      if (entity.getType() < RObject::DimAligned || entity.isUndone()) continue;
      const auto* dimension = dynamic_cast<const RDimensionEntity*>(&entity);
      const QString name = dimension ? dimension->getData().getDimBlockName() : QString();
      // Stored in upper case, so a name must be converted likewise before it is looked up in the
      // set.
      if (!name.isEmpty()) names.insert(name.toUpper());
    }
  }
  return names;
}

QList<RVector> RDimLinearData::getPoints() const {
  return {getDefinitionPoint(), extensionPoint1_, extensionPoint2_};
}

double RDimAlignedData::getMeasuredValue() const {
  return (getExtensionPoint2() - getExtensionPoint1()).getMagnitude2D();
}

double RDimRotatedData::getMeasuredValue() const {
  const RVector way = getExtensionPoint2() - getExtensionPoint1();
  // Projects the way onto the direction of the dimension: from (0, 0) to (3, 4) it measures 3 at a
  // rotation of 0 and 4 at 90 degrees, where an aligned dimension measures 5.
  return std::fabs(way.x * std::cos(rotation_) + way.y * std::sin(rotation_));
}

double RDimRadialData::getMeasuredValue() const {
  return (chordPoint_ - getCenter()).getMagnitude2D();
}

double RDimDiametricData::getMeasuredValue() const {
  return (chordPoint_ - getFarChordPoint()).getMagnitude2D();
}

double RDimOrdinateData::getMeasuredValue() const {
  const RVector way = definingPoint_ - getOrigin();
  return std::fabs(xType_ ? way.x : way.y);
}

QList<RVector> RDimAngularData::getPoints() const {
  return {extensionLine1Start_, extensionLine1End_, extensionLine2Start_, getExtensionLine2End(),
          dimArcPosition_};
}

// Where the lines have no intersection, as when they are parallel, the result is RVector::invalid,
// and getAngles() then returns false.
RVector RDimAngularData::getCenter() const {
  return RLine(extensionLine1Start_, extensionLine1End_)
      .getIntersectionPoints(RLine(extensionLine2Start_, getExtensionLine2End()), false)
      .value(0, RVector::invalid);
}

bool RDimAngularData::getAngles(double& angle1, double& angle2, bool& reversed, RVector& p1,
                                RVector& p2) const {
  const RVector center = getCenter();
  if (!center.valid) return false;
  // The lines cut the plane into four sectors; the arc is in one of them.
  const auto farEnd = [&center](const RVector& a, const RVector& b) {
    // The farther end gives the direction, since the nearer one may coincide with the center and
    // then has none.
    return center.getDistanceTo(a) > center.getDistanceTo(b) ? a : b;
  };
  const RVector end1 = farEnd(extensionLine1Start_, extensionLine1End_);
  const RVector end2 = farEnd(extensionLine2Start_, getExtensionLine2End());
  const double arcAngle = center.getAngleTo(dimArcPosition_);
  // Tries the sectors by turning each side by 0 or 180 degrees. With sides at 0 and 60 and the arc
  // at 150, the pairs 0/60 and 0/240 fail; 180/60 fits, clockwise, and measures 120.
  for (const double turn1 : {0.0, RMath::Pi}) {
    for (const double turn2 : {0.0, RMath::Pi}) {
      const double a1 = RMath::getNormalizedAngle(center.getAngleTo(end1) + turn1);
      const double a2 = RMath::getNormalizedAngle(center.getAngleTo(end2) + turn2);
      const bool clockwise = RMath::getAngleDifference180(a1, a2) < 0;
      if (!RMath::isAngleBetween(arcAngle, a1, a2, clockwise)) continue;
      angle1 = a1;
      angle2 = a2;
      reversed = clockwise;
      // For a side that was turned, start + end - end1 yields the end of the line that wasn't
      // chosen above.
      p1 = turn1 == 0 ? end1 : extensionLine1Start_ + extensionLine1End_ - end1;
      p2 = turn2 == 0 ? end2 : extensionLine2Start_ + getExtensionLine2End() - end2;
      return true;
    }
  }
  return false;
}

// The result of getAngles() needs no test: when it fails, both angles are still 0 and so is the
// value.
double RDimAngularData::getMeasuredValue() const {
  double angle1 = 0, angle2 = 0;
  bool reversed = false;
  RVector p1, p2;
  getAngles(angle1, angle2, reversed, p1, p2);
  return std::fabs(RMath::getAngleDifference180(angle1, angle2));
}

// Follows the same rule as RDimensionData::getDimScale(): 0 stands for no scale of its own.
double RLeaderData::getDimScale(bool fromDocument) const {
  return dimScale_ == 0 && fromDocument ? known(getDocument(), KV::DIMSCALE, 1) : dimScale_;
}
