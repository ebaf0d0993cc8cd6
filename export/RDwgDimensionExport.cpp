// Dimensions and leaders. The host has one set of dimension settings for a document; it becomes the
// style that all of them refer to.
#include <QDebug>

#include "export/RDwgExporter.h"
#include "host/core/RFontList.h"
#include "host/entities/RDimensionEntity.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionText.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbRecords.h"
#include "plugin/services/RDwgServices.h"

namespace {

OdGePoint3d point(const RVector& v) { return RDwgServices::toOdGePoint3d(v); }

// Serves aligned and rotated dimensions alike, the latter being passed as its base class.
void setLinear(OdDbAlignedDimension& dimension, const RDimLinearData& data) {
  dimension.setXLine1Point(point(data.getExtensionPoint1()));
  dimension.setXLine2Point(point(data.getExtensionPoint2()));
  dimension.setDimLinePoint(point(data.getDefinitionPoint()));
}

// On the arc, a third of the way, so that it can't lie on the bisector of the other side.
RVector arcPointOf(const RDimAngularData& data) {
  // The angles are put in order so that the sweep runs counter-clockwise through the dimensioned
  // side: 10 and 70 degrees give 30; reversed, the sweep from 70 to 10 is 300 and gives 170. The
  // host's arc position supplies the radius, and is itself the answer when there is no valid
  // centre or no angles.
  RVector p1, p2;
  double angle1 = 0, angle2 = 0;
  bool reversed = false;
  const RVector center = data.getCenter();
  if (!center.isValid() || !data.getAngles(angle1, angle2, reversed, p1, p2))
    return data.getDimArcPosition();
  if (reversed) std::swap(angle1, angle2);
  return center + RVector::createPolar(data.getDimArcPosition().getDistanceTo(center),
                                       angle1 + RMath::getAngleDifference(angle1, angle2) / 3);
}

}  // namespace

// Makes the style that the exported dimensions and leaders refer to and returns its id, or a null
// id when no text style can be had. exportDimCommon checks for that null id.
OdDbObjectId RDwgExporter::addDimStyle(const QString& name) {
  const std::vector<OdDbObjectId> textStyles = database->table(OdDbFields::kTextStyles)->records();
  // The fallback for the font "standard", in whatever case it is written: the first text style
  // already in the drawing.
  OdDbObjectId textStyle = textStyles.empty() ? OdDbObjectId() : textStyles.front();
  const QString font = getDocument().getDimensionFont();
  if (font.toLower() != "standard") {
    // A CAD font goes by its file, another one by its typeface. Only the former leaves the
    // typeface empty and so gets a big font beside it, looked up in a document variable.
    TextStyle style;
    (RFontList::isCadFont(font, QString()) ? style.fontFile : style.typeface) = font;
    if (style.typeface.isEmpty())
      style.bigFontFile = getDocument().getVariable(RDwgServices::bigFontBeside(font)).toString();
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
  // Replaces the whole set of variables, so it has to come before the single settings below.
  vars = database->header();  // which has the document's settings by now
  vars.DIMTXSTY = textStyle;
  vars.DIMTAD = 1;
  // False unless the document says otherwise, which lets the text run along its dimension line.
  vars.DIMTIH = getDocument().getKnownVariable(KV::DIMTIH, false).toBool();
  // A prefix or suffix from the header would be added to labels that already have theirs.
  vars.DIMPOST = OdString();
  // The labels are complete, and nobody hid a line.
  for (auto off :
       {&OdDbDimVars::DIMSAH, &OdDbDimVars::DIMTOL, &OdDbDimVars::DIMLIM, &OdDbDimVars::DIMALT,
        &OdDbDimVars::DIMSE1, &OdDbDimVars::DIMSE2, &OdDbDimVars::DIMSD1, &OdDbDimVars::DIMSD2})
    vars.*off = false;
  return id;
}

// The arrow of the document, which only now has its block. The host's strokes are as large as such
// a block; without one a drawing's are twice as long.
void RDwgExporter::setDimensionArrow() {
  // Nothing to do when addDimStyle gave no style.
  auto* style = dimensionStyleId.get<OdDbDimStyleTableRecord>();
  if (!style) return;
  OdDbDimVars& vars = style->vars;
  vars.DIMBLK = blockNamed(getDocument().getVariable("$DIMBLK").toString());
  // The rest turns strokes into an arrow block. It is skipped without a stroke size, and without
  // dimensions, so that a drawing which has none doesn't get the oblique arrow on their account.
  if (!(vars.DIMTSZ > 0) || !database->hadAny(OdDbDimension::rxClass())) return;
  if (vars.DIMBLK.isNull()) vars.DIMBLK = odDbArrowhead(*database, "_OBLIQUE");
  // A stroke size above 0 takes precedence over arrow blocks, hence the 0. The arrow size is 1
  // while the look is taken, so that look.size is the size per unit.
  const double size = std::exchange(vars.DIMTSZ, 0), usual = std::exchange(vars.DIMASZ, 1);
  const OdDbArrowLook look = odDbArrowLook(vars);
  // For a stroke size of 2.5, a look of size 1 gives an arrow size of 2.5, one of size 0.5 gives
  // 5. A block that is no stroke gets the former arrow size back.
  vars.DIMASZ = look.isStroke && look.size > 0 ? size / look.size : usual;
}

// The pattern of the dimension exporters here: make the entity, set the points that define its
// kind, then leave style, label and overrides to exportDimCommon.
OdDbEntityPtr RDwgExporter::exportDimAlignedEntity(OdDbBlockTableRecord& block,
                                                   RDimAlignedEntity& entity) {
  const RDimAlignedData& data = entity.getData();
  auto dimension = newEntity<OdDbAlignedDimension>(block, entity);
  setLinear(*dimension, data);
  exportDimCommon(*dimension, entity);
  return dimension;
}

OdDbEntityPtr RDwgExporter::exportDimRotatedEntity(OdDbBlockTableRecord& block,
                                                   RDimRotatedEntity& entity) {
  const RDimRotatedData& data = entity.getData();
  auto dimension = newEntity<OdDbRotatedDimension>(block, entity);
  setLinear(*dimension, data);
  // An aligned dimension takes its direction from its extension points; this one needs the angle
  // of its dimension line.
  dimension->setRotation(data.getRotation());
  exportDimCommon(*dimension, entity);
  return dimension;
}

OdDbEntityPtr RDwgExporter::exportDimRadialEntity(OdDbBlockTableRecord& block,
                                                  RDimRadialEntity& entity) {
  const RDimRadialData& data = entity.getData();
  auto dimension = newEntity<OdDbRadialDimension>(block, entity);
  // The centre and a point on the curve together give the radius that is measured.
  dimension->setCenter(point(data.getCenter()));
  dimension->setChordPoint(point(data.getChordPoint()));
  exportDimCommon(*dimension, entity);
  return dimension;
}

OdDbEntityPtr RDwgExporter::exportDimDiametricEntity(OdDbBlockTableRecord& block,
                                                     RDimDiametricEntity& entity) {
  const RDimDiametricData& data = entity.getData();
  auto dimension = newEntity<OdDbDiametricDimension>(block, entity);
  // No centre is passed: the two ends of the diameter define the dimension.
  dimension->setChordPoint(point(data.getChordPoint()));
  dimension->setFarChordPoint(point(data.getFarChordPoint()));
  exportDimCommon(*dimension, entity);
  return dimension;
}

OdDbEntityPtr RDwgExporter::exportDimOrdinateEntity(OdDbBlockTableRecord& block,
                                                    RDimOrdinateEntity& entity) {
  const RDimOrdinateData& data = entity.getData();
  auto dimension = newEntity<OdDbOrdinateDimension>(block, entity);
  dimension->setOrigin(point(data.getOrigin()));
  dimension->setDefiningPoint(point(data.getDefiningPoint()));
  dimension->setLeaderEndPoint(point(data.getLeaderEndPoint()));
  // The same points can measure either coordinate, so the axis has to be stated.
  if (data.isMeasuringXAxis())
    dimension->useXAxis();
  else
    dimension->useYAxis();
  exportDimCommon(*dimension, entity);
  return dimension;
}

OdDbEntityPtr RDwgExporter::exportDimAngularEntity(OdDbBlockTableRecord& block,
                                                   RDimAngularEntity& entity) {
  const RDimAngularData& data = entity.getData();
  auto dimension = newEntity<OdDb2LineAngularDimension>(block, entity);
  dimension->setXLine1Start(point(data.getExtensionLine1Start()));
  dimension->setXLine1End(point(data.getExtensionLine1End()));
  dimension->setXLine2Start(point(data.getExtensionLine2Start()));
  dimension->setXLine2End(point(data.getExtensionLine2End()));
  // Two lines form several angles where they cross, and this point decides which one is
  // dimensioned.
  dimension->setArcPoint(point(arcPointOf(data)));
  exportDimCommon(*dimension, entity);
  return dimension;
}

// Sets what the kinds of dimension have in common. Differences from the shared style are written
// as overrides on the single dimension, so the style itself stays untouched.
void RDwgExporter::exportDimCommon(OdDbDimension& dimension, RDimensionEntity& entity) {
  // Leaves the entity with its points but without label, text position or overrides.
  if (dimensionStyleId.isNull()) {
    qWarning() << "RDwgExporter::exportDimCommon: dim style is NULL";
    return;
  }
  const RDimensionData& data = entity.getData();
  dimension.setDimensionStyle(dimensionStyleId);
  // Lets the text be moved freely, without the dimension line following and without a leader being
  // added.
  dimension.setDimVar(&OdDbDimVars::DIMTMOVE, 2);
  // As typed: with the measured number in it, the label would never change again.
  OdString label = RDwgServices::toOdString(data.getMeasurement(false));
  // Nothing was typed, so the label is built from the header's settings; angular dimensions are
  // told apart for it.
  if (label.isEmpty())
    label = odDbWithStyleWords(label, database->header(), entity.getType() == RObject::DimAngular);
  // A lone "<>" stands for the measured value, which an empty text means as well. With more around
  // it, as in "<> mm", the label is kept.
  dimension.setDimensionText(label == "<>" ? OdString() : label);
  dimension.setTextPosition(RDwgServices::toOdGePoint3d(data.getTextPosition()));
  // The position is stored in both cases; this decides whether it counts or the style places the
  // text.
  if (data.hasCustomTextPosition())
    dimension.useSetTextPosition();
  else
    dimension.useDefaultTextPosition();
  // Lines and text then take the colour of the dimension entity itself.
  for (auto color : {&OdDbDimVars::DIMCLRD, &OdDbDimVars::DIMCLRE, &OdDbDimVars::DIMCLRT})
    dimension.setDimVar(color, OdCmColor(OdCmColor::kByBlock));

  // The style was copied from the header, so comparing with the header shows what differs from the
  // style. The comparison is fuzzy to keep rounding from causing overrides.
  const OdDbDimVars& usual = database->header();
  const bool linearDiffers = !RMath::fuzzyCompare(data.getLinearFactor(), usual.DIMLFAC);
  const bool scaleDiffers = !RMath::fuzzyCompare(data.getDimScale(true), usual.DIMSCALE);
  if (linearDiffers) dimension.setDimVar(&OdDbDimVars::DIMLFAC, data.getLinearFactor());
  // The scale is also written when just the linear factor differs: a factor of 2 against 1 with
  // equal scales yields both overrides.
  if (linearDiffers || scaleDiffers)
    dimension.setDimVar(&OdDbDimVars::DIMSCALE, data.getDimScale(true));

  // A name that isn't in the map gives a null id, and the dimension is left without a drawn block.
  const OdDbObjectId drawn = anonymousBlockIds.value(data.getDimBlockName());
  if (!drawn.isNull()) dimension.setDimBlockId(drawn);
}

OdDbEntityPtr RDwgExporter::exportLeaderEntity(OdDbBlockTableRecord& block, RLeaderEntity& entity) {
  const RLeaderData& data = entity.getData();
  auto leader = newEntity<OdDbLeader>(block, entity);
  leader->setDimensionStyle(dimensionStyleId);
  leader->setDimVar(&OdDbDimVars::DIMCLRD, OdCmColor(OdCmColor::kByBlock));
  for (int i = 0; i < data.countVertices(); ++i)
    leader->appendVertex(RDwgServices::toOdGePoint3d(data.getVertexAt(i)));
  // The header still has the document's own arrow size, whereas setDimensionArrow may change the
  // one in the style. With a scale of its own the leader is therefore given the header's size
  // explicitly.
  if (!RMath::fuzzyCompare(data.getDimScale(true), database->header().DIMSCALE)) {
    qDebug() << "writing dimscale override: " << data.getDimScale(true);
    leader->setDimVar(&OdDbDimVars::DIMASZ, database->header().DIMASZ);
    leader->setDimVar(&OdDbDimVars::DIMSCALE, data.getDimScale(true));
  }
  // Comes after the scale so that the leader's own arrow size replaces the one set there; 0 means
  // that it has none.
  if (data.getDimaszOverride() != 0)
    leader->setDimVar(&OdDbDimVars::DIMASZ, data.getDimaszOverride());
  // A null result means no arrow block of its own. From R2000 on it is then not written, and the
  // style decides.
  const OdDbObjectId arrow = blockNamed(getDocument().getBlockName(data.getDimLeaderBlockId()));
  // Before 2000 a leader has the arrow of the dimensions unless it says otherwise.
  if (!arrow.isNull() || version < OdDb::kR2000) leader->setDimVar(&OdDbDimVars::DIMLDRBLK, arrow);
  leader->enableArrowHead(data.hasArrowHead());
  return leader;
}
