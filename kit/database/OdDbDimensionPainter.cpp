/*
 * Makes the parts of a dimension into entities of its block, in the coordinates of the dimension's
 * plane. The constructor works out the scaled sizes once, and the drawing steps share them. Every
 * part goes through add(), which sets its properties and appends it to the block. An extension
 * line also leaves its direction in away_, which later decides the side of the text, so extension
 * lines have to come before the dimension line.
 */
#include "kit/database/OdDbDimensionPainter.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"

// The direction must have length 1, since the size alone sets how long the arrow gets. Without a
// block it is a filled triangle a third as wide as it is long: size 3 gives a base 1 wide. The
// caller has to append the result.
OdDbEntityPtr odDbArrow(OdDbObjectId block, const OdGePoint3d& tip, const OdGeVector3d& direction,
                        const OdGeVector3d& normal, double size) {
  if (block.get<OdDbBlockTableRecord>()) {
    OdSmartPtr<OdDbBlockReference> reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    reference->setNormal(normal);
    reference->setPosition(tip);
    reference->setRotation(normal.perpVector().angleTo(direction, normal));
    reference->setScaleFactors(OdGeScale3d(size));
    return reference;
  }
  const OdGePoint3d back = tip - direction * size;
  const OdGeVector3d half = normal.cross(direction) * (size / 6);
  OdSmartPtr<OdDbSolid> solid = odNew<OdDbSolid>();
  solid->setNormal(normal);
  solid->setPointAt(0, back - half);
  solid->setPointAt(1, back + half);
  solid->setPointAt(2, tip);
  // A solid has four corners; giving the tip twice makes it a triangle.
  solid->setPointAt(3, tip);
  return solid;
}

// 0 stands for the scale of the place where the dimension is.
static double scaleOf(const OdDbDimension& dimension, double own) {
  // Only without a positive scale of its own is the database read, and the dimension must then be
  // in one.
  if (own > 0) return own;
  const OdDbDatabase& drawing = *dimension.database();
  return dimension.ownerId() == drawing.getModelSpaceId() ? odDbAnnotationScale(drawing) : 1;
}

// A height of the text style counts first, and isn't scaled.
static double textHeightOf(const OdDbDimVars& vars, double scale) {
  const auto* style = vars.DIMTXSTY.get<OdDbTextStyleTableRecord>();
  // With DIMTXT 2.5 and scale 10 the height is 25, but a style height of 3.5 stays 3.5.
  return style && style->textSize() > 0 ? style->textSize() : vars.DIMTXT * scale;
}

// Later members are computed from earlier ones, so the class must declare vars before scale, scale
// before the sizes, and dimension_ before textPosition_. A negative DIMGAP asks for a frame, hence
// the absolute value.
OdDbDimensionPainter::OdDbDimensionPainter(const OdDbDimension& dimension,
                                           OdDbBlockTableRecord& block, bool keepsText)
    : vars(dimension.dimVars()),
      scale(scaleOf(dimension, vars.DIMSCALE)),
      arrowSize(vars.DIMASZ * scale),
      textHeight(textHeightOf(vars, scale)),
      gap(std::fabs(vars.DIMGAP) * scale),
      dimension_(dimension),
      block_(block),
      keepsText_(keepsText),
      textPosition_(own(dimension.textPosition())) {}

OdGePoint2d OdDbDimensionPainter::own(const OdGePoint3d& p) const {
  return odWorldToPlane(dimension_.normal(), p).convert2d();
}

bool OdDbDimensionPainter::isTextPlaced() const {
  return keepsText_ || !dimension_.isUsingDefaultTextPosition();
}

void OdDbDimensionPainter::add(OdDbEntity* entity, const OdCmColor& color, int lineWeight) {
  entity->setColor(color);
  entity->setLineWeight(lineWeight);
  entity->setLinetype(block_.database()->getLinetypeByBlockId());
  block_.appendOdDbEntity(entity);
}

void OdDbDimensionPainter::line(const OdGePoint2d& from, const OdGePoint2d& to) {
  OdSmartPtr<OdDbLine> l = odNew<OdDbLine>();
  l->setStartPoint(OdGePoint3d(from));
  l->setEndPoint(OdGePoint3d(to));
  add(l, vars.DIMCLRD, vars.DIMLWD);
}

void OdDbDimensionPainter::definitionPoint(const OdGePoint3d& p) {
  OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
  // This point comes in world coordinates, unlike those of the other parts, and the block is seen
  // through this transform.
  point->setPosition(dimension_.blockTransform().inverse() * p);
  add(point, OdCmColor(OdCmColor::kByBlock), OdDb::kLnWtByBlock);
  point->setLayer(block_.database()->recordNamed(OdDbFields::kLayers, "Defpoints"));
}

void OdDbDimensionPainter::extensionLine(const OdGePoint2d& from, const OdGePoint2d& to,
                                         const OdGeVector2d& usual, bool second) {
  const double length = from.distanceTo(to), offset = vars.DIMEXO * scale;
  const double beyond = vars.DIMEXE * scale;
  const OdGeVector2d direction = length > kGeTol ? (to - from) / length : usual;
  // Kept even when the line itself is suppressed, because the text still needs it.
  away_ = direction;
  if ((second ? vars.DIMSE2 : vars.DIMSE1) || length + beyond <= offset) return;
  OdGePoint2d start = from + direction * offset;
  // The fixed length counts back from the dimension line and can only shorten: length 10, offset 1
  // and fixed length 4 start the line at 6 instead of 1.
  if (vars.DIMFXLON && vars.DIMFXL * scale < length - offset)
    start = to - direction * (vars.DIMFXL * scale);
  OdSmartPtr<OdDbLine> l = odNew<OdDbLine>();
  l->setStartPoint(OdGePoint3d(start));
  l->setEndPoint(OdGePoint3d(to + direction * beyond));
  add(l, vars.DIMCLRE, vars.DIMLWE);
}

OdDbObjectId OdDbDimensionPainter::arrowBlock(bool second) const {
  return vars.DIMSAH ? second ? vars.DIMBLK2 : vars.DIMBLK1 : vars.DIMBLK;
}

// How much of the dimension line the arrow covers. Strokes and small marks cover nothing, so the
// line runs up to the tip.
double OdDbDimensionPainter::headLength(bool second) const {
  static const QStringList marks{"_ARCHTICK", "_OBLIQUE",  "_INTEGRAL",
                                 "_NONE",     "_DOTSMALL", "_SMALL"};
  const auto* block = arrowBlock(second).get<OdDbBlockTableRecord>();
  return vars.DIMTSZ > 0 || (block && marks.contains(block->getName().toUpper())) ? 0 : arrowSize;
}

void OdDbDimensionPainter::arrow(const OdGePoint2d& tip, const OdGePoint2d& comingFrom,
                                 bool second) {
  const double length = comingFrom.distanceTo(tip);
  if (length == 0) return;
  const OdGeVector2d direction = (tip - comingFrom) / length;
  if (vars.DIMTSZ > 0) {
    // A stroke at 45 degrees to the line: for direction (1, 0) and a scaled DIMTSZ of 2 it runs
    // from (-2, -2) to (2, 2) around the tip.
    const OdGeVector2d half = (direction + direction.perpVector()) * (vars.DIMTSZ * scale);
    return line(tip - half, tip + half);
  }
  add(odDbArrow(arrowBlock(second), OdGePoint3d(tip), {direction.x, direction.y, 0},
                OdGeVector3d::kZAxis, arrowSize),
      vars.DIMCLRD, vars.DIMLWD);
}

void OdDbDimensionPainter::centerMark(const OdGePoint2d& center, double radius) {
  const double size = std::fabs(vars.DIMCEN) * scale;
  if (size == 0) return;
  for (const OdGeVector2d& axis : {OdGeVector2d(1, 0), OdGeVector2d(0, 1)}) {
    line(center - axis * size, center + axis * size);
    // A negative DIMCEN adds centre lines if the circle has room. With radius 10 and size 1 the
    // cross reaches to 1, and the lines go from 2 to 11.
    if (vars.DIMCEN > 0 || radius <= 2 * size) continue;
    line(center - axis * (radius + size), center - axis * (2 * size));  // lines beyond the circle
    line(center + axis * (2 * size), center + axis * (radius + size));
  }
}

OdString OdDbDimensionPainter::completeAngle(double angle) const {
  return odDbAngleText(dimension_.dimensionText(), angle, vars);
}

OdString OdDbDimensionPainter::completeLength(double length, const char* sign) const {
  return odDbLengthText(dimension_.dimensionText(), length, sign, vars);
}
