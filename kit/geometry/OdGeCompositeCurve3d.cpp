/*
 * Evaluates, trims, turns and transforms curves that are built on other curves. A chain turns its
 * own parameter into a component and that component's parameter, lets the component evaluate, and
 * keeps the table of starts this needs by building itself anew whenever its components are turned
 * or trimmed. An offset curve shares the parameter of its base and works out its point and
 * derivatives from those of the base. Changes to a part are made on a clone that then takes its
 * place, so the old part stays as it was.
 */
#include "kit/geometry/OdGeCompositeCurve3d.h"

OdGeCompositeCurve3d::OdGeCompositeCurve3d(std::vector<OdGeCurve3dPtr> components)
    : components_(std::move(components)) {
  // starts_ already holds a 0, so it ends up one longer than components_. Intervals [2, 5] and [0,
  // 4] give 0, 3, 7.
  for (const OdGeCurve3dPtr& c : components_) {
    if (!c->interval().isBounded()) throw OdError(eInvalidInput);
    starts_.push_back(starts_.back() + c->interval().length());
  }
}

double OdGeCompositeCurve3d::localParam(double param, int& component) const {
  if (components_.empty()) throw OdError(eDegenerateGeometry);
  // The first start and the final end are left out of the search, so a parameter before or beyond
  // the chain goes to the outer component. With starts 0, 3, 7 and a second component on [0, 4], 3
  // gives component 1 at 0, and 8 gives component 1 at 5.
  const auto next = std::upper_bound(starts_.begin() + 1, starts_.end() - 1, param);
  component = int(next - starts_.begin()) - 1;
  return components_[component]->interval().lower + (param - starts_[component]);
}

double OdGeCompositeCurve3d::globalParam(double localParam, int component) const {
  return starts_.at(component) + (localParam - components_.at(component)->interval().lower);
}

OdGePoint3d OdGeCompositeCurve3d::evalPoint(double param, OdGeVector3d* first,
                                            OdGeVector3d* second) const {
  int component;
  const double local = localParam(param, component);
  return components_[component]->evalPoint(local, first, second);
}

void OdGeCompositeCurve3d::transformBy(const OdGeMatrix3d& m) {
  for (OdGeCurve3dPtr& c : components_) {
    auto moved = c->clone();
    moved->transformBy(m);
    c = std::move(moved);
  }
}

void OdGeCompositeCurve3d::reverseParam() {
  std::vector<OdGeCurve3dPtr> reversed;
  for (auto c = components_.rbegin(); c != components_.rend(); ++c) {
    auto turned = (*c)->clone();
    turned->reverseParam();
    reversed.push_back(std::move(turned));
  }
  *this = OdGeCompositeCurve3d(std::move(reversed));
}

void OdGeCompositeCurve3d::setInterval(const OdGeInterval& i) {
  std::vector<OdGeCurve3dPtr> kept;
  for (size_t k = 0; k < components_.size(); ++k) {
    // The outer components take what lies beyond the ends.
    const double from = k == 0 ? i.lower : std::max(i.lower, starts_[k]);
    const double to = k + 1 == components_.size() ? i.upper : std::min(i.upper, starts_[k + 1]);
    // Drops components outside the interval and those only touched at a joint. If none is left the
    // chain is empty, and localParam() raises.
    if (!(to > from)) continue;
    auto part = components_[k]->clone();
    // Takes a parameter of the chain to one of the component. Trimming [2, 5] and [0, 4] to 1..5
    // leaves [3, 5] and [0, 2]; the new chain begins at 0 again.
    const double shift = part->interval().lower - starts_[k];
    part->setInterval({from + shift, to + shift});
    kept.push_back(std::move(part));
  }
  *this = OdGeCompositeCurve3d(std::move(kept));
}

void OdGeCompositeCurve3d::appendBreaks(OdGeDoubleArray& params) const {
  for (size_t k = 0; k < components_.size(); ++k) {
    if (k > 0) params.append(starts_[k]);
    OdGeDoubleArray inner;
    components_[k]->appendBreaks(inner);
    for (double t : inner) params.append(globalParam(t, int(k)));
  }
}

OdGePoint3d OdGeOffsetCurve3d::evalPoint(double param, OdGeVector3d* first,
                                         OdGeVector3d* second) const {
  OdGeVector3d d1, d2;
  const OdGePoint3d p = base_->evalPoint(param, &d1, &d2);
  // The side is the unit vector along normal x d1; its change is what the base turns by.
  const OdGeVector3d side = normal_.cross(d1);
  const double length = side.length();
  if (!(length > 0)) {
    if (first) *first = d1;
    if (second) *second = d2;
    return p;
  }
  // The derivative of along + distance * s / |s|: the part of ds that lies along s only changes
  // its length and is taken out. On a circle of radius 5 and a distance of 1 to the inside, the
  // slope is 4/5 of the base's.
  const auto slope = [&](const OdGeVector3d& along, const OdGeVector3d& change) {
    const OdGeVector3d s = normal_.cross(along), ds = normal_.cross(change);
    const double l = s.length();
    return along + (ds - s * (s.dot(ds) / (l * l))) * (distance_ / l);
  };
  if (first) *first = slope(d1, d2);
  if (second) {
    // The base's third derivative is nowhere to be had: take the difference of two slopes.
    const OdGeInterval range = interval();
    const double step = 1e-5 * (range.isBounded() ? range.length() : 1);
    // Kept within the interval, so the difference is one-sided at an end; hence the division by to
    // - from and not by two steps.
    const double from = std::max(range.lower, param - step),
                 to = std::min(range.upper, param + step);
    OdGeVector3d a1, a2, b1, b2;
    base_->evalPoint(from, &a1, &a2);
    base_->evalPoint(to, &b1, &b2);
    *second = to > from ? (slope(b1, b2) - slope(a1, a2)) / (to - from) : OdGeVector3d();
  }
  return p + side * (distance_ / length);
}

void OdGeOffsetCurve3d::transformBy(const OdGeMatrix3d& m) {
  if (!m.isUniScaledOrtho(1e-9)) throw OdError(eInvalidInput);
  auto moved = base_->clone();
  moved->transformBy(m);
  base_ = std::move(moved);
  // A mirror swaps left and right of the base, so the distance changes sign to stay on the
  // mirrored side.
  distance_ *= m.scale() * (m.det() < 0 ? -1 : 1);
  normal_ = (m * normal_).normal();
}

void OdGeOffsetCurve3d::reverseParam() {
  auto turned = base_->clone();
  turned->reverseParam();
  base_ = std::move(turned);
  // Left of the turned base is right of the old one; the sign keeps the curve in its place.
  distance_ = -distance_;
}

void OdGeOffsetCurve3d::setInterval(const OdGeInterval& i) {
  auto part = base_->clone();
  part->setInterval(i);
  base_ = std::move(part);
}
