// Where the parts of a dimension go: the text between the extension lines or beside them, the
// arrows inside or outside, and the line up to where the text is.
#include <QRegularExpression>

#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionPainter.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/graphics/OdFont.h"

namespace {

constexpr char kBelowLine[] = "\\X";  // stands between the text above the line and that below
constexpr double kFlat = 15 * kPi / 180;
enum { kCentered, kAbove, kFarSide, kByJis, kBelow };  // DIMTAD
enum { kWithLine, kWithLeader, kFreely };              // DIMTMOVE

OdGeVector2d unit(double angle) { return {std::cos(angle), std::sin(angle)}; }

double readable(double angle, double horizontal) {  // from below or from the right
  const double turn = std::remainder(angle - horizontal, k2Pi);
  const bool isUpsideDown = turn > kPi / 2 + 1e-6 || turn <= -kPi / 2 + 1e-6;
  return horizontal + turn + (isUpsideDown ? kPi : 0);
}

struct Size {
  double width = 0, height = 0;
};

// In heights of a letter, from the first stroke to the last: lines end right beside it. The
// measures that stand for every typeface are too rough for the stroke fonts, which most dimensions
// have.
double widthOf(OdString line, const OdDbTextStyleTableRecord* style) {
  const OdString font = style ? style->fileName().section('.', 0, 0).toLower() : OdString();
  const double factor = style ? style->xScale() : 1;
  static const QStringList evenlyWide{"simplex", "romans", "romand", "romanc", "romant", "complex"};
  if (evenlyWide.contains(font)) return 0.83 * line.size() * factor;
  if (font == "txt") {
    double sixths = -2;  // the gap behind the last letter
    for (const QChar c : line)
      sixths += c == '0' ? 5 : c == '1' ? 4 : OdString(".,:;'").contains(c) ? 2 : 6;
    return std::max(sixths, 0.0) / 6 * factor;
  }
  // Signs that are about as wide.
  line.replace(QChar(0x2205), 'O').replace(QChar(0xD8), 'O').replace(QChar(0xB0), '*');
  const double ink = OdFont::textExtents(line, 1).max.x - 0.1;
  return std::max(ink, 0.0) * (font.startsWith("gost") ? 0.82 : 1) * factor;
}

// In heights of a letter. The parts of a fraction stand one above the other.
Size sizeOf(const OdString& contents, const OdDbTextStyleTableRecord* style) {
  static const QRegularExpression fraction(R"((?:\\H([\d.]+)x;)?\\S([^;/#^]*)[/#^]([^;]*);)");
  constexpr double kStacked = 1.7, kLineDistance = 5 / 3.0;
  Size size;
  if (contents.trimmed().isEmpty()) return size;
  const OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  for (OdString line : contents.split("\\P")) {
    double saved = 0, height = 1;
    for (QRegularExpressionMatch m; (m = fraction.match(line)).hasMatch(); height = kStacked) {
      const OdString longer = m.captured(m.capturedLength(2) > m.capturedLength(3) ? 2 : 3);
      if (m.capturedLength(1) > 0) saved += (1 - m.captured(1).toDouble()) * widthOf(longer, style);
      line.replace(m.capturedStart(), m.capturedLength(), longer);
    }
    text->setContents(line);
    for (const OdString& plain : text->lines())
      size.width = std::max(size.width, widthOf(OdFont::withSigns(plain), style) - saved);
    size.height += height + (size.height > 0 ? kLineDistance - 1 : 0);
  }
  return size;
}

}  // namespace

// What a dimension line follows. Places on it are told by the way from its start; they may lie
// before it or behind its end.
struct OdDbDimensionPainter::Course {
  OdGePoint2d start;
  OdGeVector2d along;  // at the start
  double length;
  double radius = 0;  // of an arc that turns left; 0: it is straight

  OdGeVector2d direction(double way) const {
    return radius > 0 ? unit(along.angle() + way / radius) : along;
  }
  OdGePoint2d center() const { return start + along.perpVector() * radius; }
  OdGePoint2d at(double way) const {
    return radius > 0 ? center() - direction(way).perpVector() * radius : start + along * way;
  }
  double wayTo(const OdGePoint2d& p) const {
    if (radius == 0) return (p - start).dot(along);
    const OdGeVector2d middle = at(length / 2) - center(), to = p - center();
    return length / 2 + std::atan2(middle.cross(to), middle.dot(to)) * radius;
  }
};

// How the text lies at a place of the line.
struct OdDbDimensionPainter::Lie {
  double angle;
  OdGeVector2d along, up;
  double width, height;   // half of the text's, with the gap around it
  double half;            // of what it takes of the line
  double lift, hookLift;  // of its middle above the line, or above a hook that leads to it
  bool isOnLine;          // which makes way for it
  bool isSteep;           // the line meets it from above or below
  bool isHorizontal;      // whatever the line's direction

  // The direction in which a text lies that is to be reached from somewhere.
  OdGeVector2d towards(const OdGeVector2d& v) const {
    const double on = v.dot(along);
    return on < -kGeTol || (on <= kGeTol && v.dot(up) < 0) ? -along : along;
  }
};

struct OdDbDimensionPainter::Plan {
  Lie lie;
  bool textIn, arrowsIn;  // between the extension lines
  double side;            // -1: a text outside is before the start; 1: behind the end
  OdGePoint2d place;      // of the text, before it is lifted above the line
  double lift;
  bool isFree = false;  // the line doesn't run on to it
  double reach;         // how far it does
  // From there a hook may lead to a horizontal text, or on under it.
  bool hasHook = false;
  OdGePoint2d hookEnd;
};

OdDbDimensionPainter::Lie OdDbDimensionPainter::lieAt(const Course& line, double way,
                                                      const OdString& label, bool isInside) const {
  Lie lie;
  const double own = dimension_.textRotation(), horizontal = -dimension_.horizontalRotation();
  const double lineAngle = readable(line.direction(way).angle(), horizontal);
  lie.isHorizontal = own == 0 && (isInside ? vars.DIMTIH : vars.DIMTOH);
  lie.angle = own != 0 ? own : lie.isHorizontal ? horizontal : lineAngle;
  lie.along = unit(lie.angle);
  lie.up = lie.along.perpVector();

  const auto* style = vars.DIMTXSTY.get<OdDbTextStyleTableRecord>();
  const Size above = sizeOf(label.section(kBelowLine, 0, 0), style),
             below = sizeOf(label.section(kBelowLine, 1), style);
  lie.width = std::max(above.width, below.width) / 2 * textHeight + gap;
  lie.height = above.height / 2 * textHeight + gap;
  const double slope = std::fabs(std::sin(lie.angle - lineAngle));
  lie.half = std::min(lie.width / std::sqrt(std::max(1 - slope * slope, 1e-12)),
                      lie.height / std::max(slope, 1e-12));
  if (above.width + below.width == 0) lie.width = lie.half = 0;
  lie.isSteep = slope > std::sin(kFlat);

  const bool isSplit = below.height > 0, isParallel = slope < 1e-3;
  lie.lift = isSplit                    ? 0
             : vars.DIMTAD == kCentered ? vars.DIMTVP * textHeight
             : !isParallel              ? 0
             : vars.DIMTAD == kBelow || (vars.DIMTAD == kFarSide && away_.dot(lie.up) < 0)
                 ? -lie.height
                 : lie.height;
  lie.hookLift = isSplit || vars.DIMTAD == kCentered ? 0 : lie.height;
  double off = std::fabs(lie.lift);
  if (keepsText_) {
    off = line.at(line.wayTo(textPosition_)).distanceTo(textPosition_);
    lie.lift = lie.hookLift = 0;
  }
  lie.isOnLine = !isSplit && off < 0.7 * textHeight;
  return lie;
}

// What finds room between the extension lines? If not both, then what needs more, if that fits.
OdDbDimensionPainter::Plan OdDbDimensionPainter::fit(const Course& line, const OdString& label,
                                                     bool isDiameter) const {
  enum { kBothOutside, kArrowsFirst, kTextFirst, kWhatFits };
  Plan plan;
  plan.lie = lieAt(line, line.length / 2, label, true);
  const double room = line.length * (1 + 1e-9), text = 2 * plan.lie.half;
  double arrows = headLength(false) + headLength(true);
  if (arrows > 0 && line.radius == 0) arrows += 2 * gap;
  const bool textFits = text <= room, arrowsFit = arrows <= room,
             bothFit = plan.lie.isOnLine ? text + arrows <= room : textFits && arrowsFit;
  const int first = vars.DIMATFIT != kWhatFits   ? vars.DIMATFIT
                    : textFits && text >= arrows ? kArrowsFirst
                    : arrowsFit                  ? kTextFirst
                    : textFits                   ? kArrowsFirst
                                                 : kBothOutside;
  // What goes outside first, so that the other one may stay.
  plan.textIn = bothFit || vars.DIMTIX || (first == kArrowsFirst && textFits);
  plan.arrowsIn = bothFit || (!vars.DIMTIX && first == kTextFirst && arrowsFit);
  plan.side = line.radius > 0 ? -1 : 1;
  if (!isTextPlaced()) {
    if (!plan.textIn) plan.lie = lieAt(line, plan.side < 0 ? 0 : line.length, label, false);
    return plan;
  }
  const double way = line.wayTo(textPosition_);
  plan.side = way < 0 ? -1 : 1;
  plan.textIn = way >= 0 && way <= line.length;
  const bool isAway = line.at(way).distanceTo(textPosition_) > 2 * plan.lie.height;
  if (isDiameter)
    plan.arrowsIn = plan.textIn;
  else if (!plan.textIn || isAway)
    plan.arrowsIn = bothFit || (arrowsFit && vars.DIMATFIT >= kTextFirst);
  plan.lie = lieAt(line, std::clamp(way, 0.0, line.length), label, plan.textIn);
  return plan;
}

void OdDbDimensionPainter::placeText(const Course& line, Plan& plan) const {
  const Lie& lie = plan.lie;
  const double edge = plan.side < 0 ? 0 : line.length;
  plan.hasHook = !plan.textIn && lie.isSteep;
  plan.lift = plan.hasHook ? lie.hookLift : lie.lift;
  plan.isFree = !plan.textIn && vars.DIMTMOVE != kWithLine;
  const double toKnee = lie.width + arrowSize;
  if (isTextPlaced()) {
    plan.place = textPosition_;
    const OdGeVector2d hook = lie.towards(plan.place - line.at(edge)) * (plan.hasHook ? toKnee : 0);
    const OdGePoint2d knee = plan.place - hook;
    const double off = line.at(line.wayTo(knee)).distanceTo(knee);
    plan.isFree = !plan.textIn && off > 2 * lie.height;
    if (off > 0.01 * textHeight) plan.lift = 0;  // it was moved away from the line, not along it
  } else if (plan.textIn) {
    plan.place = line.at(line.length / 2);
  } else if (plan.isFree) {
    plan.place = line.at(line.length / 2);
    plan.lift = away_.dot(lie.up) < 0 ? -3 * lie.height : 3 * lie.height;
  } else {
    const double knee = edge + plan.side * arrowSize * (plan.arrowsIn ? 1 : 2);
    plan.place = lie.isSteep
                     ? line.at(knee) + lie.towards(line.direction(edge) * plan.side) * toKnee
                     : line.at(knee + plan.side * lie.half);
  }

  // The line runs up to the text, or on under it.
  plan.reach = line.wayTo(plan.place) + plan.side * lie.half * (lie.isOnLine ? -1 : 1);
  plan.hasHook = plan.hasHook && !plan.isFree;
  if (!plan.hasHook) return;
  const OdGeVector2d on = lie.towards(plan.place - line.at(edge));
  plan.reach = line.wayTo(plan.place - on * toKnee);
  plan.hookEnd = plan.place + on * (plan.lift == 0 ? -lie.width : lie.width);
}

void OdDbDimensionPainter::piece(const Course& line, double from, double to) {
  if (std::fabs(to - from) <= kGeTol) return;
  if (line.radius == 0) return this->line(line.at(from), line.at(to));
  const auto angleAt = [&](double way) { return (line.at(way) - line.center()).angle(); };
  OdSmartPtr<OdDbArc> arc = odNew<OdDbArc>();
  arc->setCenter(OdGePoint3d(line.center()));
  arc->setRadius(line.radius);
  arc->setStartAngle(angleAt(std::min(from, to)));
  arc->setEndAngle(angleAt(std::max(from, to)));
  add(arc, vars.DIMCLRD, vars.DIMLWD);
}

void OdDbDimensionPainter::draw(const Course& line, const OdString& label, bool isDiameter) {
  const double end = line.length;
  Plan plan = fit(line, label, isDiameter);
  placeText(line, plan);
  const OdGePoint2d middle = plan.place + plan.lie.up * plan.lift;
  text(label, middle, plan.lie.angle);
  double heads[] = {headLength(false), headLength(true)};

  // The arrows, and the line outside: it leads to the text, or is as long as an arrow.
  bool hasLineInside = plan.arrowsIn || vars.DIMTOFL;
  const bool isSuppressed = vars.DIMTIX && vars.DIMSOXD && !plan.arrowsIn;
  for (const bool second : {false, true}) {
    const double tip = second ? end : 0, out = second ? 1 : -1;
    const bool isIn = plan.arrowsIn != dimension_.isArrowFlipped(second);
    hasLineInside = hasLineInside || isIn;
    const double back = tip + (isIn ? 0 : out * heads[second]);
    const bool hasArrow = !isSuppressed && !(second ? vars.DIMSD2 : vars.DIMSD1);
    if (!plan.textIn && !plan.isFree && out == plan.side)
      piece(line, back, plan.reach);
    else if (hasArrow && !isIn)
      piece(line, back, back + out * arrowSize);
    if (hasArrow) arrow(line.at(tip), line.at(tip + (isIn ? -out : out) * arrowSize), second);
    // Strokes may let the line inside run on beyond them; that length alone is not scaled.
    heads[second] = !isIn ? 0 : heads[second] > 0 ? heads[second] : -vars.DIMDLE;
  }
  if (plan.hasHook) this->line(line.at(plan.reach), plan.hookEnd);
  if (plan.isFree && vars.DIMTMOVE == kWithLeader)
    this->line(line.at(end / 2), middle - plan.lie.up * plan.lie.height);
  if (!hasLineInside) return;

  const double way = line.wayTo(middle), a = heads[0], b = end - heads[1];
  const bool isCut =
      plan.textIn && plan.lie.isOnLine && line.at(way).distanceTo(middle) < plan.lie.height;
  if (!isCut && !vars.DIMSD1 && !vars.DIMSD2) return piece(line, a, b);
  const double half = isCut ? plan.lie.half : -plan.lie.half;
  if (!vars.DIMSD1 && way - half > a) piece(line, a, std::min(way - half, b));
  if (!vars.DIMSD2 && way + half < b) piece(line, std::max(way + half, a), b);
}

void OdDbDimensionPainter::dimensionLine(const OdGePoint2d& from, const OdGePoint2d& to,
                                         const OdString& label, bool isDiameter) {
  const double length = from.distanceTo(to);
  draw({from, length > 0 ? (to - from) / length : OdGeVector2d(1, 0), length}, label, isDiameter);
}

void OdDbDimensionPainter::dimensionArc(const OdGePoint2d& center, double radius, double from,
                                        double to, const OdString& label) {
  if (!(radius > 0)) return;
  const OdGeVector2d out = unit(from);
  draw({center + out * radius, out.perpVector(), (to - from) * radius, radius}, label, false);
}

// The line leads from the text to the circle, along its radius where that is possible.
void OdDbDimensionPainter::circleLeader(const OdGePoint2d& center, const OdGePoint2d& tip,
                                        const OdString& label) {
  const double radius = tip.distanceTo(center);
  if (radius == 0) return;
  const bool isPlaced = isTextPlaced(),
             isInside = isPlaced && textPosition_.distanceTo(center) < radius;
  Course line{tip, (tip - center) / (isInside ? -radius : radius), 0};
  Lie lie = lieAt(line, 0, label, isInside);
  const double off = isPlaced ? textPosition_.distanceTo(line.at(line.wayTo(textPosition_))) : 0;
  const OdGeVector2d toText = textPosition_ - tip;
  if (!lie.isHorizontal && off > 2 * lie.height) {
    line.along = toText / toText.length();
    lie = lieAt(line, 0, label, isInside);
    lie.isOnLine = true;
  }

  const OdGeVector2d on = lie.towards(isPlaced ? toText : line.along);
  const double hook = lie.isSteep ? arrowSize : 0;
  double lift = lie.isSteep ? lie.hookLift : lie.lift;
  OdGePoint2d place = textPosition_;
  if (!isPlaced)
    place = line.at(2 * arrowSize) + on * (hook + lie.width);
  else if (!keepsText_ && lie.isHorizontal && (!lie.isSteep || vars.DIMTMOVE == kWithLeader))
    place = textPosition_ + on * (hook + lie.width);  // the position is that of the line's end
  else if (!lie.isHorizontal && off > 0.01 * textHeight)
    lift = 0;  // it was moved away from the line, not along it
  text(label, place + lie.up * lift, lie.angle);

  OdGePoint2d end = line.at(line.wayTo(place) + lie.half * (lie.isOnLine ? -1 : 1));
  if (lie.isSteep) {
    const OdGePoint2d near = place - on * lie.width;
    const double knee = (place - tip).dot(lie.up) / line.along.dot(lie.up);
    end = line.at(knee);
    if (knee < arrowSize || (near - end).dot(on) < 0) end = near - on * hook;
    this->line(end, lift == 0 ? near : place + on * lie.width);
  }
  const double length = end.distanceTo(tip), head = headLength(true);
  arrow(tip, end, true);
  if (length > head) this->line(tip + (end - tip) * (head / length), end);
  if (isInside) return;
  vars.DIMTOFL ? this->line(center, tip) : centerMark(center, radius);
}

void OdDbDimensionPainter::textBehind(const OdGePoint2d& end, const OdGeVector2d& direction,
                                      const OdString& label) {
  const Lie lie = lieAt({end, direction, 0}, 0, label, false);
  const double own = dimension_.textRotation();
  text(label, isTextPlaced() ? textPosition_ : end + direction * lie.width,
       own != 0 ? own : readable(direction.angle(), -dimension_.horizontalRotation()));
}

void OdDbDimensionPainter::text(const OdString& label, const OdGePoint2d& middle, double angle) {
  textPosition_ = middle;
  const OdGeVector2d along = unit(angle), up = along.perpVector();
  const OdString above = label.section(kBelowLine, 0, 0), below = label.section(kBelowLine, 1);
  const auto* style = vars.DIMTXSTY.get<OdDbTextStyleTableRecord>();
  for (const bool isBelow : {false, true}) {
    const OdString& contents = isBelow ? below : above;
    if (contents.trimmed().isEmpty()) continue;
    const Size size = sizeOf(contents, style);
    const OdGeVector2d high = up * (size.height * textHeight / 2 + gap),
                       wide = along * (size.width * textHeight / 2 + gap);
    const OdGePoint2d at = below.isEmpty() ? middle : middle + (isBelow ? -high : high);
    OdSmartPtr<OdDbMText> t = odNew<OdDbMText>();
    t->setContents(contents);
    t->setLocation(OdGePoint3d(at));
    t->setAttachment(OdDbMText::kMiddleCenter);
    if (textHeight > 0) t->setTextHeight(textHeight);
    t->setRotation(angle);
    t->setTextStyle(vars.DIMTXSTY);
    add(t, vars.DIMCLRT, OdDb::kLnWtByBlock);
    if (!(vars.DIMGAP < 0)) continue;  // else it has a frame
    const OdGePoint2d corners[] = {at + wide + high, at - wide + high, at - wide - high,
                                   at + wide - high, at + wide + high};
    for (int i = 0; i < 4; ++i) line(corners[i], corners[i + 1]);
  }
}
