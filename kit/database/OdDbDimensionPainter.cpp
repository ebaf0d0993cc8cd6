#include "kit/database/OdDbDimensionPainter.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbSolid.h"
#include "kit/graphics/OdFont.h"

static constexpr char kBelow[] = "\\X";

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
  solid->setPointAt(3, tip);
  return solid;
}

static double positive(double scale) { return scale > 0 ? scale : 1; }

OdDbDimensionPainter::OdDbDimensionPainter(const OdDbDimension& dimension,
                                           OdDbBlockTableRecord& block)
    : vars(dimension.dimVars()),
      scale(positive(vars.DIMSCALE)),
      arrowSize(vars.DIMASZ * scale),
      textHeight(vars.DIMTXT * scale),
      gap(std::fabs(vars.DIMGAP) * scale),
      dimension_(dimension),
      block_(block),
      textPosition_(own(dimension.textPosition())) {}

OdGePoint2d OdDbDimensionPainter::own(const OdGePoint3d& p) const {
  return odWorldToPlane(dimension_.normal(), p).convert2d();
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
  point->setPosition(dimension_.blockTransform().inverse() * p);
  add(point, OdCmColor(OdCmColor::kByBlock), OdDb::kLnWtByBlock);
  point->setLayer(block_.database()->recordNamed(OdDbFields::kLayers, "Defpoints"));
}

void OdDbDimensionPainter::extensionLine(const OdGePoint2d& from, const OdGePoint2d& to,
                                         bool second) {
  OdGeVector2d direction = to - from;
  const double length = direction.length(), offset = vars.DIMEXO * scale;
  const double beyond = vars.DIMEXE * scale;
  if ((second ? vars.DIMSE2 : vars.DIMSE1) || length == 0 || length + beyond <= offset) return;
  direction = direction / length;
  OdGePoint2d start = from + direction * offset;
  if (vars.DIMFXLON && vars.DIMFXL * scale < length - offset)
    start = to - direction * (vars.DIMFXL * scale);
  OdSmartPtr<OdDbLine> l = odNew<OdDbLine>();
  l->setStartPoint(OdGePoint3d(start));
  l->setEndPoint(OdGePoint3d(to + direction * beyond));
  add(l, vars.DIMCLRE, vars.DIMLWE);
}

void OdDbDimensionPainter::arrow(const OdGePoint2d& tip, const OdGeVector2d& direction,
                                 bool second) {
  if (vars.DIMTSZ > 0) {
    const OdGeVector2d half = (direction + direction.perpVector()) * (vars.DIMTSZ * scale);
    return line(tip - half, tip + half);
  }
  const OdDbObjectId own = vars.DIMSAH ? second ? vars.DIMBLK2 : vars.DIMBLK1 : vars.DIMBLK;
  add(odDbArrow(own, OdGePoint3d(tip), {direction.x, direction.y, 0}, OdGeVector3d::kZAxis,
                arrowSize),
      vars.DIMCLRD, vars.DIMLWD);
}

double OdDbDimensionPainter::textWidth(const OdString& text) const {
  return text.isEmpty() ? 0 : OdFont::textExtents(text, textHeight).max.x + 2 * gap;
}

void OdDbDimensionPainter::dimensionLine(const OdGePoint2d& from, const OdGePoint2d& to,
                                         const OdString& label) {
  const OdGeVector2d whole = to - from;
  const double length = whole.length();
  const OdGeVector2d along = length > 0 ? whole / length : OdGeVector2d(1, 0);
  const bool onLine = vars.DIMTAD == 0, ticks = vars.DIMTSZ > 0;
  const double width = textWidth(label);
  const bool inside = ticks || length >= 2 * arrowSize + (onLine ? width : 0);

  const OdGePoint2d middle = from + whole / 2;
  double angle = along.angle();
  if (angle > kPi / 2 + 1e-6 && angle <= 3 * kPi / 2 + 1e-6) angle -= kPi;  // readable from below
  const OdGeVector2d up(-std::sin(angle), std::cos(angle));
  text(label, onLine ? middle : middle + up * (gap + textHeight / 2), angle);

  if (!inside) {
    arrow(from, along, false);
    arrow(to, -along, true);
    if (!vars.DIMSOXD) {
      line(from - along * arrowSize, from - along * (2 * arrowSize));
      line(to + along * arrowSize, to + along * (2 * arrowSize));
    }
    if (vars.DIMTOFL) line(from, to);
    return;
  }
  arrow(from, -along, false);
  arrow(to, along, true);
  const OdGePoint2d a = ticks ? from : from + along * arrowSize,
                    b = ticks ? to : to - along * arrowSize;
  // The line makes way for a text that lies on it.
  const double at = (textPosition_ - from).dot(along), off = (textPosition_ - from).cross(along);
  const bool isCut = width > 0 && std::fabs(off) < textHeight / 2 + gap && at > 0 && at < length;
  if (!isCut) return line(a, b);
  const OdGePoint2d before = from + along * (at - width / 2),
                    behind = from + along * (at + width / 2);
  if ((before - a).dot(along) > 0) line(a, before);
  if ((b - behind).dot(along) > 0) line(behind, b);
}

void OdDbDimensionPainter::dimensionArc(const OdGePoint2d& center, double radius, double from,
                                        double to, const OdString& label) {
  const auto at = [&](double a) {
    return center + OdGeVector2d(std::cos(a), std::sin(a)) * radius;
  };
  const auto tangent = [&](double a) { return OdGeVector2d(-std::sin(a), std::cos(a)); };
  const double middle = (from + to) / 2, head = radius > 0 ? arrowSize / radius : 0;
  const bool inside = to - from > 2 * head;
  arrow(at(from), inside ? -tangent(from) : tangent(from), false);
  arrow(at(to), inside ? tangent(to) : -tangent(to), true);
  double angle = tangent(middle).angle();
  if (angle > kPi / 2 + 1e-6 && angle <= 3 * kPi / 2 + 1e-6) angle -= kPi;
  const OdGeVector2d out(std::cos(middle), std::sin(middle));
  text(label, at(middle) + out * (vars.DIMTAD == 0 ? 0 : gap + textHeight / 2), angle);

  const auto arc = [&](double a, double b) {
    if (!(b > a)) return;
    OdSmartPtr<OdDbArc> part = odNew<OdDbArc>();
    part->setCenter(OdGePoint3d(center));
    part->setRadius(radius);
    part->setStartAngle(a);
    part->setEndAngle(b);
    add(part, vars.DIMCLRD, vars.DIMLWD);
  };
  const double a = inside ? from + head : from, b = inside ? to - head : to;
  const OdGeVector2d toText = textPosition_ - center;
  double place = toText.angle();
  while (place < from) place += k2Pi;
  const double half = radius > 0 ? textWidth(label) / 2 / radius : 0;
  if (std::fabs(toText.length() - radius) > textHeight / 2 + gap || place > to) return arc(a, b);
  arc(a, place - half);
  arc(place + half, b);
}

void OdDbDimensionPainter::centerMark(const OdGePoint2d& center, double radius) {
  const double size = std::fabs(vars.DIMCEN) * scale;
  if (size == 0) return;
  for (const OdGeVector2d& axis : {OdGeVector2d(1, 0), OdGeVector2d(0, 1)}) {
    line(center - axis * size, center + axis * size);
    if (vars.DIMCEN > 0 || radius <= 2 * size) continue;
    line(center - axis * (radius + size), center - axis * (2 * size));  // lines beyond the circle
    line(center + axis * (2 * size), center + axis * (radius + size));
  }
}

OdString OdDbDimensionPainter::complete(const OdString& measured) const {
  const OdString& own = dimension_.dimensionText();
  return own.isEmpty() ? measured : OdString(own).replace("<>", measured);
}

OdString OdDbDimensionPainter::completeLength(double length, const char* sign) const {
  return odDbLengthText(dimension_.dimensionText(), length, sign, vars);
}

void OdDbDimensionPainter::text(const OdString& label, const OdGePoint2d& usual, double lineAngle) {
  if (dimension_.isUsingDefaultTextPosition()) textPosition_ = usual;
  const double own = dimension_.textRotation();
  const double angle = own != 0 ? own : vars.DIMTIH ? -dimension_.horizontalRotation() : lineAngle;
  // The mark parts what stands above the dimension line from what stands below.
  const OdString above = label.section(kBelow, 0, 0), below = label.section(kBelow, 1);
  const OdGeVector2d down =
      OdGeVector2d(std::sin(angle), -std::cos(angle)) * (textHeight / 2 + gap);
  const bool isOnLine = vars.DIMTAD == 0 && !below.isEmpty();
  const OdGePoint2d first = isOnLine ? textPosition_ - down : textPosition_;
  for (const auto& [contents, at] : {std::pair(above, first), std::pair(below, first + down * 2)}) {
    if (contents.trimmed().isEmpty()) continue;
    OdSmartPtr<OdDbMText> t = odNew<OdDbMText>();
    t->setContents(contents);
    t->setLocation(OdGePoint3d(at));
    t->setAttachment(OdDbMText::kMiddleCenter);
    if (textHeight > 0) t->setTextHeight(textHeight);
    t->setRotation(angle);
    t->setTextStyle(vars.DIMTXSTY);
    add(t, vars.DIMCLRT, OdDb::kLnWtByBlock);
  }
}
