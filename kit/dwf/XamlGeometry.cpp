/*
 * Turns path data into figures of points. addPath() takes letters and numbers from the Scanner and
 * calls the drawing methods, which set out from the current point at_ and leave it at their end.
 * Bézier curves are cut into short lines, while an arc adds one line and is kept in exact form
 * beside the points. Both add their points through lineTo(), so the limit on points holds for them
 * too.
 */
#include "kit/dwf/XamlGeometry.h"

#include "kit/runtime/OdError.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kTolerance = 0.01;  // of the page's 1/96 inch
constexpr double kSamePoint = 1e-4;  // of the radius of an arc

// Reads numbers and command letters off a path's data.
class Scanner {
 public:
  explicit Scanner(const QStringRef& text) : p_(text.begin()), end_(text.end()) {}
  bool atNumber() {
    skip();
    return p_ != end_ && (p_->isDigit() || *p_ == '-' || *p_ == '+' || *p_ == '.');
  }
  char command() {
    skip();
    return p_ == end_ ? 0 : (p_++)->toLatin1();
  }
  double number() {
    if (!atNumber()) throw OdError("damaged path data");
    const QChar* from = p_;
    // A sign ends the number unless it follows an exponent letter: 1-2 is read as 1 and -2, but
    // 1e-5 as one number.
    for (++p_; p_ != end_; ++p_) {
      const char c = p_->toLatin1(), before = p_[-1].toLatin1();
      const bool exponent = before == 'e' || before == 'E';
      if (!(p_->isDigit() || c == '.' || c == 'e' || c == 'E' ||
            ((c == '-' || c == '+') && exponent)))
        break;
    }
    const double v = QStringView(from, p_ - from).toString().toDouble();
    return std::isfinite(v) ? v : 0;
  }

 private:
  void skip() {
    while (p_ != end_ && (p_->isSpace() || *p_ == ',')) ++p_;
  }
  const QChar *p_, *end_;
};

int steps(double secondDifference) {
  // Cut into n pieces, a cubic strays by at most 0.75 d / (n * n), with d its largest second
  // difference. For d = 4 the root is 17.3, which gives 18 pieces; a straight one with d = 0 takes
  // 1, and 201 is the most.
  return int(std::clamp(std::sqrt(0.75 * secondDifference / kTolerance), 0.0, 200.0)) + 1;
}

}  // namespace

OdGePoint2d XamlArc::at(double t) const { return center + u * std::cos(t) + v * std::sin(t); }

void XamlOutline::moveTo(OdGePoint2d p) {
  figures.push_back({{p}, {}, false});
  at_ = p;
}

void XamlOutline::lineTo(OdGePoint2d p) {
  if (++total_ > OdLimits::kXamlPathPoints) throw OdError("a path with too many points");
  // After close() or at the very start, a new figure begins at the current point.
  if (figures.empty() || figures.back().closed) moveTo(at_);
  figures.back().points.push_back(p);
  at_ = p;
}

void XamlOutline::cubicTo(OdGePoint2d a, OdGePoint2d b, OdGePoint2d to) {
  const OdGePoint2d from = at_;
  const double bend = std::max(((from - a) + (b - a)).length(), ((a - b) + (to - b)).length());
  const int n = steps(bend);
  // Starts at 1, as the figure already has its start. At n the weights are 0, 0, 0, 1, so the
  // curve ends exactly in to.
  for (int i = 1; i <= n; ++i) {
    const double t = double(i) / n, s = 1 - t;
    const double w[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
    lineTo({w[0] * from.x + w[1] * a.x + w[2] * b.x + w[3] * to.x,
            w[0] * from.y + w[1] * a.y + w[2] * b.y + w[3] * to.y});
  }
}

void XamlOutline::quadraticTo(OdGePoint2d a, OdGePoint2d to) {
  cubicTo(at_ + (a - at_) * (2.0 / 3), to + (a - to) * (2.0 / 3), to);
}

void XamlOutline::arcTo(double rx, double ry, double degrees, bool large, bool clockwise,
                        OdGePoint2d to) {
  rx = std::fabs(rx);
  ry = std::fabs(ry);
  const OdGePoint2d from = at_;
  if (rx < kGeTol || ry < kGeTol || from.isEqualTo(to)) return lineTo(to);
  // In the frame where the ellipse is the unit circle around the middle of the chord.
  const double turn = degrees * kPi / 180, c = std::cos(turn), s = std::sin(turn);
  const OdGeVector2d half = (from - to) * 0.5;
  // Half the chord, turned and scaled into that frame: from lies at u, to at -u.
  OdGeVector2d u((c * half.x + s * half.y) / rx, (-s * half.x + c * half.y) / ry);
  const double chord = u.length();
  if (chord > 1) {  // too small to reach: grown until it does
    rx *= chord;
    ry *= chord;
    u = u / chord;
  }
  // The centre lies sqrt(1 - |u| * |u|) off the chord. perpVector() has the length of u, so that
  // length is divided out here; the outer max() keeps rounding from putting a negative number
  // under the root.
  const double rise = std::sqrt(std::max(0.0, 1 / std::max(u.lengthSqrd(), 1e-300) - 1));
  const OdGeVector2d center = u.perpVector() * (large == clockwise ? rise : -rise);
  const double first = (u - center).angle(), last = (-u - center).angle();
  double sweep = last - first;
  // Brings the sweep to the direction asked for, clockwise being positive, as y runs down. A
  // clockwise -pi/2 becomes 3 pi/2.
  if (clockwise && sweep < 0) sweep += k2Pi;
  if (!clockwise && sweep > 0) sweep -= k2Pi;
  const OdGeVector2d xAxis(c * rx, s * rx), yAxis(-s * ry, c * ry);
  lineTo(to);
  XamlFigure& figure = figures.back();
  // Filed under the index of its end point; the points themselves show just the straight line
  // there.
  figure.arcs[figure.points.size() - 1] = {to + half + xAxis * center.x + yAxis * center.y, xAxis,
                                           yAxis, first, sweep};
  joinHalves();
}

// Whole ellipses come as two figures, which leave one point and meet again, one arc each way round.
void XamlOutline::joinHalves() {
  if (figures.size() < 2) return;
  XamlFigure& whole = figures[figures.size() - 2];
  const XamlFigure& half = figures.back();
  if (whole.points.size() != 2 || half.points.size() != 2 || whole.arcs.empty() || whole.closed)
    return;
  XamlArc back = half.arcs.at(1);
  const double tolerance = kSamePoint * back.u.length();
  for (size_t i : {0, 1})
    if (!((whole.points[i] - half.points[i]).length() <= tolerance)) return;
  if (back.sweep * whole.arcs.at(1).sweep > 0) return;
  // Turned round to lead back to the first point: start 0 with sweep -pi becomes start -pi with
  // sweep pi.
  back.start += back.sweep;
  back.sweep = -back.sweep;
  whole.points.push_back(whole.points[0]);
  whole.arcs[2] = back;
  whole.closed = true;
  figures.pop_back();
}

void XamlOutline::transformBy(const OdGeMatrix2d& m) {
  for (XamlFigure& figure : figures) {
    for (OdGePoint2d& p : figure.points) p = m * p;
    // start and sweep can stay: the map acts on centre, u and v one by one, and at() adds them up
    // as before.
    for (auto& [to, arc] : figure.arcs) {
      arc.center = m * arc.center;
      arc.u = m * arc.u;
      arc.v = m * arc.v;
    }
  }
}

void XamlOutline::close() {
  if (figures.empty()) return;
  figures.back().closed = true;
  at_ = figures.back().points.front();
}

void XamlOutline::addPath(const QStringRef& data) {
  Scanner in(data);
  OdGePoint2d lastControl;
  char previous = 0;
  for (char c = in.command(); c; c = in.command()) {
    const char command = char(std::toupper(c));
    if (command == 'F') {
      in.number();
      continue;
    }
    if (command == 'Z') {
      close();
      previous = command;
      continue;
    }
    // A command's numbers may repeat without its letter.
    for (bool first = true; first || in.atNumber(); first = false) {
      // Taken anew on each pass, as at_ has moved: l 1 0 1 0 from the origin ends at 2, 0.
      const OdGeVector2d origin = c == command ? OdGeVector2d() : at_.asVector();
      const auto point = [&] {
        const double x = in.number();
        return OdGePoint2d(x, in.number()) + origin;
      };
      const auto mirrored = [&](char kind, char smooth) {
        // At 4, 0 with the last control at 3, 1 this gives 5, -1.
        return previous == kind || previous == smooth ? at_ + (at_ - lastControl) : at_;
      };
      switch (command) {
        case 'M':
          first ? moveTo(point()) : lineTo(point());
          break;
        case 'L':
          lineTo(point());
          break;
        case 'H':
          lineTo({in.number() + origin.x, at_.y});
          break;
        case 'V':
          lineTo({at_.x, in.number() + origin.y});
          break;
        case 'C':
        case 'S': {
          // Has to come before lastControl is overwritten, as mirrored() needs the old one.
          const OdGePoint2d a = command == 'C' ? point() : mirrored('C', 'S');
          lastControl = point();
          cubicTo(a, lastControl, point());
          break;
        }
        case 'Q': {
          lastControl = point();
          quadraticTo(lastControl, point());
          break;
        }
        case 'A': {
          const double rx = in.number(), ry = in.number(), turn = in.number();
          const bool large = in.number() != 0, clockwise = in.number() != 0;
          arcTo(rx, ry, turn, large, clockwise, point());
          break;
        }
        default:
          throw OdError("damaged path data");
      }
      previous = command;
    }
  }
}

std::vector<double> xamlNumbers(const QStringRef& text) {
  std::vector<double> numbers;
  for (Scanner in(text); in.atNumber();) numbers.push_back(in.number());
  return numbers;
}

OdGeMatrix2d xamlMatrix(const QStringRef& text) {
  const std::vector<double> n = xamlNumbers(text);
  OdGeMatrix2d m;
  // The numbers fill column by column: the fifth and sixth land in [0][2] and [1][2], the shift.
  // With another count the matrix stays at its default.
  if (n.size() == 6)
    for (int i = 0; i < 6; ++i) m.entry[i % 2][i / 2] = n[size_t(i)];
  return m;
}
