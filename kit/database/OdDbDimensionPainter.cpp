#include "kit/database/OdDbDimensionPainter.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbSolid.h"
#include "kit/graphics/OdFont.h"

// --- numbers

namespace {

// 1 leaves out a zero before the point, 2 zeros at the end; as DIMAZIN has them.
OdString decimal(double value, int places, int zeros, QChar point) {
  OdString s = QString::number(value, 'f', places);
  if (zeros & 2 && s.contains('.')) {
    while (s.endsWith('0')) s.chop(1);
    if (s.endsWith('.')) s.chop(1);
  }
  if (zeros & 1) {
    if (s.startsWith("0.")) s.remove(0, 1);
    if (s.startsWith("-0.")) s.remove(1, 1);
  }
  return s.replace('.', point);
}

OdString fraction(double value, int places) {
  const int64_t parts = int64_t(1) << places;
  int64_t n = std::llround(value * double(parts));
  int64_t whole = n / parts, rest = n % parts, below = parts;
  while (rest && rest % 2 == 0) rest /= 2, below /= 2;
  OdString s = whole || !rest ? QString::number(whole) : OdString();
  if (rest) s += (s.isEmpty() ? "" : " ") + QStringLiteral("%1/%2").arg(rest).arg(below);
  return s;
}

// Zeros say which parts are shown though they are nothing: both for 1, feet for 2, inches for 3.
OdString feetAndInches(double value, bool isDecimal, int places, int zeros, QChar point) {
  // Rounded first, so that no 12 inches are left over.
  const double parts = isDecimal ? std::pow(10, places) : std::pow(2, places);
  value = std::round(value * parts) / parts;
  const double feet = std::floor(value / 12), inches = value - 12 * feet;
  const int shown = zeros & 3;
  const bool hasFeet = feet != 0 || shown == 1 || shown == 2;
  if (hasFeet && inches < 0.5 / parts && shown != 1 && shown != 3)
    return QStringLiteral("%1'").arg(feet, 0, 'f', 0);
  OdString small =
      isDecimal ? decimal(inches, places, zeros >> 2 & 3, point) : fraction(inches, places);
  if (!hasFeet) return small + '"';
  if (!isDecimal && inches < 1 && small != "0") small = "0 " + small;
  return QStringLiteral("%1'-%2\"").arg(feet, 0, 'f', 0).arg(small);
}

OdString length(double value, const OdDbDimVars& v, int places, int zeros) {
  places = qBound(0, places, 8);
  const int ends = zeros >> 2 & 3;
  const QChar point(v.DIMDSEP ? v.DIMDSEP : '.');
  switch (v.DIMLUNIT) {
    case 1:
      return QString::number(value, 'E', places);
    case 3:
    case 4:
      return (value < 0 ? "-" : "") +
             feetAndInches(std::fabs(value), v.DIMLUNIT == 3, places, zeros, point);
    case 5:
      return fraction(value, places);
    default:
      return decimal(value, places, ends, point);
  }
}

}  // namespace

OdString odDbFormatLength(double value, const OdDbDimVars& v) {
  value *= std::fabs(v.DIMLFAC);
  if (v.DIMRND > 0) value = std::round(value / v.DIMRND) * v.DIMRND;
  const auto tolerance = [&](double t) { return length(t, v, v.DIMTDEC, v.DIMTZIN); };
  if (v.DIMLIM)
    return QStringLiteral("\\S%1^%2;")
        .arg(length(value + v.DIMTP, v, v.DIMDEC, v.DIMZIN),
             length(value - v.DIMTM, v, v.DIMDEC, v.DIMZIN));
  OdString s = length(value, v, v.DIMDEC, v.DIMZIN);
  if (v.DIMTOL && v.DIMTP == v.DIMTM)
    s += QStringLiteral("%%p") + tolerance(v.DIMTP);
  else if (v.DIMTOL)
    s += QStringLiteral("\\S+%1^-%2;").arg(tolerance(v.DIMTP), tolerance(v.DIMTM));
  return s;
}

OdString odDbFormatAngle(double angle, const OdDbDimVars& v) {
  const int places = v.DIMADEC >= 0 ? v.DIMADEC : v.DIMDEC;
  const double degrees = angle * 180 / kPi;
  const QChar point(v.DIMDSEP ? v.DIMDSEP : '.');
  switch (v.DIMAUNIT) {
    case 1: {
      const int64_t seconds = std::llround(degrees * 3600);
      return QStringLiteral("%1%%d%2'%3\"")
          .arg(seconds / 3600)
          .arg(seconds / 60 % 60)
          .arg(seconds % 60);
    }
    case 2:
      return decimal(angle * 200 / kPi, places, v.DIMAZIN, point) + 'g';
    case 3:
      return decimal(angle, places, v.DIMAZIN, point) + 'r';
    default:
      return decimal(degrees, places, v.DIMAZIN, point) + "%%d";
  }
}

// --- drawing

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

// 0 stands for the scale of the place where the dimension is.
static double scaleOf(const OdDbDimension& dimension, double own) {
  if (own > 0) return own;
  const OdDbDatabase& drawing = *dimension.database();
  return dimension.ownerId() == drawing.getModelSpaceId() ? odDbAnnotationScale(drawing) : 1;
}

OdDbDimensionPainter::OdDbDimensionPainter(const OdDbDimension& dimension,
                                           OdDbBlockTableRecord& block, bool keepsText)
    : vars(dimension.dimVars()),
      scale(scaleOf(dimension, vars.DIMSCALE)),
      arrowSize(vars.DIMASZ * scale),
      textHeight(vars.DIMTXT * scale),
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
  point->setPosition(dimension_.blockTransform().inverse() * p);
  add(point, OdCmColor(OdCmColor::kByBlock), OdDb::kLnWtByBlock);
  point->setLayer(block_.database()->recordNamed(OdDbFields::kLayers, "Defpoints"));
}

void OdDbDimensionPainter::extensionLine(const OdGePoint2d& from, const OdGePoint2d& to,
                                         const OdGeVector2d& usual, bool second) {
  const double length = from.distanceTo(to), offset = vars.DIMEXO * scale;
  const double beyond = vars.DIMEXE * scale;
  const OdGeVector2d direction = length > kGeTol ? (to - from) / length : usual;
  away_ = direction;
  if ((second ? vars.DIMSE2 : vars.DIMSE1) || length + beyond <= offset) return;
  OdGePoint2d start = from + direction * offset;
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
    if (vars.DIMCEN > 0 || radius <= 2 * size) continue;
    line(center - axis * (radius + size), center - axis * (2 * size));  // lines beyond the circle
    line(center + axis * (2 * size), center + axis * (radius + size));
  }
}

OdString OdDbDimensionPainter::complete(const OdString& measured, const char* prefix,
                                        const OdString& inOtherUnit) const {
  OdString value = vars.DIMPOST.isEmpty()        ? prefix + measured
                   : vars.DIMPOST.contains("<>") ? OdString(vars.DIMPOST).replace("<>", measured)
                                                 : prefix + measured + vars.DIMPOST;
  value += inOtherUnit;
  const OdString& own = dimension_.dimensionText();
  return own.isEmpty() ? value : OdString(own).replace("<>", value);
}

// The value in a second unit stands in brackets behind the first one.
OdString OdDbDimensionPainter::completeLength(double length, const char* prefix) const {
  OdString second;
  if (vars.DIMALT) {
    // Units above 5 are the fractions again, but not stacked, and what the system shows.
    constexpr int kUnits[] = {2, 1, 2, 3, 4, 5, 4, 5, 2};
    OdDbDimVars other = vars;
    other.DIMLFAC *= vars.DIMALTF;
    other.DIMLUNIT = kUnits[qBound(0, vars.DIMALTU, 8)];
    other.DIMDEC = vars.DIMALTD;
    other.DIMZIN = vars.DIMALTZ;
    other.DIMTDEC = vars.DIMALTTD;
    other.DIMTZIN = vars.DIMALTTZ;
    other.DIMRND = vars.DIMALTRND;
    other.DIMTP *= vars.DIMALTF;
    other.DIMTM *= vars.DIMALTF;
    second = odDbFormatLength(length, other);
    second = vars.DIMAPOST.contains("<>") ? OdString(vars.DIMAPOST).replace("<>", second)
                                          : second + vars.DIMAPOST;
    second = (vars.DIMPOST.endsWith(kOdDbBelowLine) ? "[" : " [") + second + ']';
  }
  return complete(odDbFormatLength(length, vars), prefix, second);
}
