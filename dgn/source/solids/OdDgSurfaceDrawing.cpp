// Profiles as points, and what lies between them as faces.
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/OdDgSurface.h"

namespace {

// All profiles have as many points as the first one, which says where on each curve they lie.
class ProfileSampler {
 public:
  explicit ProfileSampler(double deviation) : deviation_(deviation) {}

  // Raises eInvalidInput for a profile of other curves than the first.
  OdGePoint3dArray sample(const std::vector<OdDgGraphicsElementPtr>& boundaries) {
    OdGePoint3dArray points;
    const bool first = places_.empty();
    if (first) places_.resize(boundaries.size());
    if (places_.size() != boundaries.size()) throw OdError(eInvalidInput);
    for (size_t i = 0; i < boundaries.size(); ++i) {
      const int before = points.size();
      sample(*boundaries[i], first, places_[i], points);
      if (!first || !before || points.size() == before) continue;
      // A curve that begins farther away than the one before it could be closed is a new loop.
      const double open = points[runs_.back()].distanceTo(points[before - 1]);
      if (points[before - 1].distanceTo(points[before]) >= open) runs_.push_back(before);
    }
    if (first) count_ = points.size();
    if (points.size() != count_ || !count_) throw OdError(eInvalidInput);
    return points;
  }
  // Where each loop of a profile begins, and where the last one ends.
  std::vector<int> runs() const {
    std::vector<int> all = runs_;
    all.push_back(count_);
    return all;
  }

 private:
  void sample(const OdDgGraphicsElement& e, bool first, OdGeDoubleArray& places,
              OdGePoint3dArray& points) {
    if (const auto line = OdDgMultiVertex::cast(&e);
        line && e.getElementType() != OdDgType::kCurve) {
      OdGePoint3dArray vertices;
      line->getStrokePoints(vertices, 0);
      if (vertices.isEmpty()) throw OdError(eInvalidInput);
      if (first && line->isClosed() && !vertices.first().isEqualTo(vertices.last()))
        places.append(1);
      if (!places.isEmpty()) vertices.append(OdGePoint3d(vertices.first()));
      return points.append(vertices);
    }
    const auto element = OdDgCurveElement::cast(&e);
    const OdGeCurve3dPtr curve = element ? element->getGeCurve() : nullptr;
    OdGePoint3d tip;
    if (!curve && (first || !element || element->getStartPoint(tip))) throw OdError(eInvalidInput);
    const OdGeInterval range = curve ? curve->interval() : OdGeInterval{0, 0};
    if (first) {
      curve->samplePoints(range.lower, range.upper, deviation_, points, &places);
      for (double& t : places) t = (t - range.lower) / range.length();
    } else {
      for (double t : places)
        points.append(curve ? curve->evalPoint(range.lower + t * range.length()) : tip);
    }
  }

  double deviation_;
  std::vector<OdGeDoubleArray> places_;
  std::vector<int> runs_{0};
  int count_ = 0;
};

// Faces between rings that have the same number of points.
void drawRings(OdGiGeometry& out, const std::vector<OdGePoint3dArray>& rings,
               const std::vector<int>& runs) {
  OdGePoint3dArray points;
  std::vector<int> faces;
  for (const OdGePoint3dArray& ring : rings) points.append(ring);
  const int n = rings[0].size();
  for (int r = 0; r + 1 < int(rings.size()); ++r)
    for (size_t run = 0; run + 1 < runs.size(); ++run)
      for (int i = runs[run]; i + 1 < runs[run + 1]; ++i) {
        const int at = r * n + i;
        faces.insert(faces.end(), {4, at, at + 1, at + n + 1, at + n});
      }
  out.shell(points.size(), points.getPtr(), int(faces.size()), faces.data());
}

// The rings that a profile makes on its way around the axis of an arc.
std::vector<OdGePoint3dArray> revolve(const OdGePoint3dArray& profile, const OdDgArc& arc,
                                      double deviation) {
  const OdGePoint3d center = arc.getOrigin();
  const OdGeVector3d axis = arc.getNormal();
  double radius = 0;
  for (const OdGePoint3d& p : profile) radius = std::max(radius, axis.cross(p - center).length());
  const double sweep = std::clamp(arc.getSweepAngle(), -k2Pi, k2Pi);
  OdGePoint3dArray samples;
  OdGeDoubleArray angles;
  OdGeCircArc3d(center, axis, axis.perpVector(), radius, 0, std::fabs(sweep))
      .samplePoints(0, std::fabs(sweep), deviation, samples, &angles);
  std::vector<OdGePoint3dArray> rings;
  for (double angle : angles) {
    const OdGeMatrix3d turn = OdGeMatrix3d::rotation(sweep < 0 ? -angle : angle, axis, center);
    rings.push_back(profile);
    for (OdGePoint3d& p : rings.back()) p = turn * p;
  }
  return rings;
}

void drawCap(OdGiGeometry& out, const OdGePoint3dArray& profile, const std::vector<int>& runs,
             bool atStart) {
  std::vector<int> face;
  for (size_t run = 0; run + 1 < runs.size(); ++run) {
    const int from = runs[run], to = runs[run + 1];
    face.push_back(run ? from - to : to - from);  // the others are holes
    for (int i = from; i < to; ++i) face.push_back(atStart ? from + to - 1 - i : i);
  }
  out.shell(profile.size(), profile.getPtr(), int(face.size()), face.data());
}

}  // namespace

bool OdDgSurfaceOrSolid::drawSections(OdGiWorldDraw& draw) const {
  std::vector<std::vector<OdGePoint3dArray>> sections;  // the rings of each
  std::vector<int> runs;
  try {
    const std::vector<BoundaryGroup> groups = collectBoundaryGroups();
    OdGeExtents3d box;
    groups[0].boundaries[0]->getGeomExtents(box);
    const double deviation = scaledDrawDeviation(draw, kOdGiSurfaceDeviation, box.center());
    ProfileSampler sampler(deviation);
    OdGePoint3dArray profile = sampler.sample(groups[0].boundaries);
    runs = sampler.runs();
    for (size_t i = 1; i < groups.size(); ++i) {
      OdSmartPtr<OdDgArc> around;
      for (const OdDgGraphicsElementPtr& rule : groups[i].rules)
        if (const auto arc = OdDgArc::cast(rule.get()))
          if (!around || std::fabs(around->getPrimaryAxis()) <= kGeTol) around = arc;
      if (around)
        sections.push_back(revolve(profile, *around, deviation));
      else
        sections.push_back({profile, sampler.sample(groups[i].boundaries)});
      profile = sections.back().back();
    }
  } catch (const OdError&) {
    return false;
  }
  if (sections.empty()) return false;
  OdGiGeometry& out = draw.geometry();
  if (hasCaps()) drawCap(out, sections.front().front(), runs, true);
  for (const auto& rings : sections) drawRings(out, rings, runs);
  if (hasCaps()) drawCap(out, sections.back().back(), runs, false);
  return true;
}

bool OdDgSurfaceOrSolid::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  const bool wireframe = draw.regenType() == kOdGiStandardDisplay && database() &&
                         database()->getHostAppServices().getSolidDrawingFlag();
  if (wireframe || !drawSections(draw))
    for (const OdDgGraphicsElementPtr& part : graphicComponents()) draw.geometry().draw(part.get());
  return true;
}
