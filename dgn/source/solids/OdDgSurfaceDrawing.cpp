// Profiles as points, and what lies between them as faces.
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/solids/SolidDrawing.h"
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"

namespace {

using Curves = std::vector<OdSmartPtr<OdDgCurveElement>>;

// Boundaries that aren't curves drop out and the rest keep their order, so an index means the same
// place in each profile.
Curves curvesOf(const BoundaryGroup& group) {
  Curves curves;
  for (const OdDgGraphicsElementPtr& e : group.boundaries)
    if (const auto curve = OdDgCurveElement::cast(e.get())) curves.push_back(curve);
  return curves;
}

// All profiles have as many points. Each of their curves is cut where the first one in its place
// that has a length is; one without a length is a tip.
class ProfileSampler {
 public:
  ProfileSampler(const std::vector<BoundaryGroup>& groups, double deviation) {
    // The first profile fixes how many curves there are; sample refuses a profile with another
    // number.
    cuts_.resize(curvesOf(groups[0]).size());
    for (const BoundaryGroup& group : groups) {
      const Curves curves = curvesOf(group);
      // An empty cut means that only tips were seen so far in this place. If a profile starts as a
      // point and the next one has a circle there, the circle supplies the cut.
      for (size_t i = 0; i < std::min(curves.size(), cuts_.size()); ++i)
        if (cuts_[i].points.isEmpty()) cuts_[i] = cut(*curves[i], deviation);
    }
    OdGePoint3dArray all;
    for (const Cut& c : cuts_) {
      // A curve that is a tip in each profile gets no points at all. After a closed curve the way
      // back to the start of its loop is about 0, so the curve that follows opens a new loop.
      if (c.points.isEmpty()) continue;
      // A curve that begins farther away than the one before it could be closed is a new loop.
      if (all.isEmpty() ||
          all.last().distanceTo(c.points.first()) >= all.last().distanceTo(all[runs_.back()]))
        runs_.push_back(all.size());
      all.append(c.points);
    }
    if (all.isEmpty()) throw OdError(eInvalidInput);
    // The total closes the list, so loop k goes from runs_[k] up to but not including runs_[k +
    // 1]. Loops of 5 and 4 points give 0, 5, 9.
    runs_.push_back(all.size());
  }

  // Where each loop of a profile begins, and where the last one ends.
  const std::vector<int>& runs() const { return runs_; }

  // Raises eInvalidInput for a profile of other curves than the first.
  OdGePoint3dArray sample(const BoundaryGroup& group) const {
    const Curves curves = curvesOf(group);
    if (curves.size() != cuts_.size()) throw OdError(eInvalidInput);
    OdGePoint3dArray points;
    for (size_t i = 0; i < curves.size(); ++i) points.append(sample(*curves[i], cuts_[i]));
    // Vertex lists can come back with their own number of points, and a differing total shows up
    // here. Later steps index all rings alike and rely on equal sizes.
    if (points.size() != runs_.back()) throw OdError(eInvalidInput);
    return points;
  }

 private:
  // How the curves in one place of the profiles are divided. The places are fractions of the
  // parameter range, so they carry over to a curve with another range.
  struct Cut {
    OdGePoint3dArray points;
    OdGeDoubleArray places;  // 0 to 1; none for a list of vertices
  };

  // An empty result sends the caller to the geometric curve instead.
  static OdGePoint3dArray verticesOf(const OdDgCurveElement& e) {
    const auto line = OdDgMultiVertex::cast(&e);
    if (!line || e.getElementType() == OdDgType::kCurve) return {};
    OdGePoint3dArray points;
    for (const OdGePoint3d& p : line->vertices())
      if (!OdDgMultiVertex::isBreak(p)) points.append(p);
    // A closed shape that doesn't repeat its first vertex gets it added, so a square of 4 corners
    // has 5 points. The point is copied first because append may move the array it lies in.
    if (!points.isEmpty() && line->isClosed() && !points.first().isEqualTo(points.last()))
      points.append(OdGePoint3d(points.first()));
    return points;
  }

  // Also true for no points, so cut returns an empty Cut for a curve that yields none.
  static bool isTip(const OdGePoint3dArray& points) {
    return std::all_of(points.begin(), points.end(),
                       [&points](const OdGePoint3d& p) { return p.isEqualTo(points.first()); });
  }

  static Cut cut(const OdDgCurveElement& e, double deviation) {
    Cut c{verticesOf(e), {}};
    if (const OdGeCurve3dPtr curve = c.points.isEmpty() ? e.getGeCurve() : nullptr) {
      const OdGeInterval range = curve->interval();
      curve->samplePoints(range.lower, range.upper, deviation, c.points, &c.places);
      // On a range from 2 to 6, the parameter 3 becomes (3 - 2) / 4 = 0.25.
      for (double& t : c.places) t = (t - range.lower) / range.length();
    }
    return isTip(c.points) ? Cut() : c;
  }

  // Gives as many points as the cut has, except for a vertex list matched with another vertex
  // list, which keeps its own vertices. A tip is repeated, so that the faces next to it narrow to
  // one point.
  static OdGePoint3dArray sample(const OdDgCurveElement& e, const Cut& cut) {
    const int count = cut.points.size();
    OdGePoint3dArray points = verticesOf(e);
    if (!points.isEmpty() && isTip(points)) return OdGePoint3dArray(count, points.first());
    if (!points.isEmpty() && cut.places.isEmpty()) return points;
    points.clear();
    // A vertex list gets here too when the cut came from a sampled curve; it is then evaluated at
    // the same fractions.
    const OdGeCurve3dPtr curve = e.getGeCurve();
    if (!curve) {
      OdGePoint3d tip;
      if (e.getStartPoint(tip) != eOk) throw OdError(eInvalidInput);
      return OdGePoint3dArray(count, tip);
    }
    const OdGeInterval range = curve->interval();
    for (int i = 0; i < count; ++i) {
      // A cut made from vertices has no fractions, so the curve is divided evenly: 5 points lie at
      // 0, 0.25, 0.5, 0.75 and 1. A cut that isn't empty has at least two points, so the divisor
      // isn't zero.
      const double t = cut.places.isEmpty() ? double(i) / (count - 1) : cut.places[i];
      points.append(curve->evalPoint(range.lower + t * range.length()));
    }
    return points;
  }

  std::vector<Cut> cuts_;
  std::vector<int> runs_;
};

// What lies between two profiles.
struct Section {
  // A straight section has exactly two rings, which drawStrips relies on; a revolved one has a
  // ring for each sampled angle.
  std::vector<OdGePoint3dArray> rings;  // of the same number of points
  bool isRevolved = false;
  std::vector<double> way;  // how far each ring is from the first profile of all
};

// The rings that a profile makes on its way around the axis of an arc.
std::vector<OdGePoint3dArray> revolve(const OdGePoint3dArray& profile, const OdDgArc& arc,
                                      double deviation) {
  const OdGePoint3d center = arc.getOrigin();
  const OdGeVector3d axis = arc.getNormal();
  double radius = 0;
  // The point farthest from the axis sets the radius, since its path strays most from the chords.
  // The radius of the arc itself plays no part.
  for (const OdGePoint3d& p : profile) radius = std::max(radius, axis.cross(p - center).length());
  // More than a full turn would lay faces over each other.
  const double sweep = std::clamp(arc.getSweepAngle(), -k2Pi, k2Pi);
  OdGePoint3dArray samples;
  OdGeDoubleArray angles;
  // This circle serves to find the angles that keep within the deviation; its points aren't used.
  OdGeCircArc3d(center, axis, axis.perpVector(), radius, 0, std::fabs(sweep))
      .samplePoints(0, std::fabs(sweep), deviation, samples, &angles);
  std::vector<OdGePoint3dArray> rings;
  for (double angle : angles) {
    const OdGeMatrix3d turn = OdGeMatrix3d::rotation(sweep < 0 ? -angle : angle, axis, center);
    // Each ring is turned from the original profile and not from the ring before, so rounding
    // errors don't add up.
    rings.push_back(profile);
    for (OdGePoint3d& p : rings.back()) p = turn * p;
  }
  return rings;
}

// Takes the first arc whose primary axis has a length, or the last arc if none has. Null means
// that the section is straight.
OdSmartPtr<OdDgArc> arcAmong(const std::vector<OdDgGraphicsElementPtr>& rules) {
  OdSmartPtr<OdDgArc> found;
  for (const OdDgGraphicsElementPtr& rule : rules)
    if (const auto arc = OdDgArc::cast(rule.get()))
      if (!found || std::fabs(found->getPrimaryAxis()) <= kGeTol) found = arc;
  return found;
}

// Both arrays must have the same number of points, as the sampler and revolve provide.
double widestGap(const OdGePoint3dArray& a, const OdGePoint3dArray& b) {
  double gap = 0;
  for (int i = 0; i < a.size(); ++i) gap = std::max(gap, a[i].distanceTo(b[i]));
  return gap;
}

// The constructor works out all rings and draws nothing, so a failure there leaves no half-drawn
// surface. The object keeps a reference to the draw and must not outlive it.
class Sweep {
 public:
  // Raises an error for components that are no surface.
  Sweep(const OdDgSurfaceOrSolid& element, OdGiWorldDraw& draw) : draw_(draw) {
    const std::vector<BoundaryGroup> groups =
        SurfaceOrSolidGeometry(element).collectBoundaryGroups();
    if (groups.size() < 2) throw OdError(eInvalidInput);
    OdGeExtents3d box;
    groups[0].boundaries[0]->getGeomExtents(box);
    deviation_ = scaledDrawDeviation(draw, kOdGiSurfaceDeviation, box.center());
    const ProfileSampler sampler(groups, deviation_);
    runs_ = sampler.runs();
    OdGePoint3dArray profile = sampler.sample(groups[0]);
    // The rules of a group lead to it from the group before, so the first group has no section of
    // its own.
    for (size_t i = 1; i < groups.size(); ++i) {
      Section& s = sections_.emplace_back();
      const OdSmartPtr<OdDgArc> arc = arcAmong(groups[i].rules);
      s.isRevolved = bool(arc);
      if (arc) {
        // The curves at the far end of an arc aren't sampled. The last turned ring stands for
        // them, and the next section starts from it.
        s.rings = revolve(profile, *arc, deviation_);
      } else {
        s.rings.push_back(profile);
        s.rings.push_back(sampler.sample(groups[i]));
      }
      if (s.rings.empty()) throw OdError(eInvalidInput);
      for (const OdGePoint3dArray& ring : s.rings) {
        // The length grows by the widest step between rings. The first ring of a straight section
        // is the profile that the last one ended with, so it adds 0.
        length_ += widestGap(profile, ring);
        s.way.push_back(length_);
        profile = ring;
      }
    }
  }

  // The mapper may be null.
  void draw(bool withCaps, const OdGiMapper* mapper) const {
    const OdGePoint3dArray& start = sections_.front().rings.front();
    if (withCaps)
      drawCap(start, true);
    else
      mapFace(draw_, start, true, false);
    // A null mapper here means that the shells go out without texture coordinates.
    for (const Section& s : sections_) drawSection(s, wantsCoordinates(mapper) ? mapper : nullptr);
    if (withCaps) drawCap(sections_.back().rings.back(), false);
  }

 private:
  // Also true for the total number of points, which closes runs_. The search needs the ascending
  // order in which the constructor fills it.
  bool beginsRun(int point) const { return std::binary_search(runs_.begin(), runs_.end(), point); }

  // Where two curves of a profile meet, their points lie together. A shell ends there, so that the
  // edge stays sharp when it is shaded.
  void drawSection(const Section& s, const OdGiMapper* mapper) const {
    const std::vector<double> across = mapper ? alongRuns(*mapper) : std::vector<double>();
    // Looks one point ahead, so it must not be called for the last point of a ring.
    const auto isShort = [&](const OdGePoint3dArray& ring, int i) {
      return ring[i].distanceTo(ring[i + 1]) <= deviation_;
    };
    const int last = runs_.back() - 1;
    for (int from = 0, to = 1; to <= last; ++to) {
      // Both the first and the last ring must have the short step, because at a tip all steps are
      // short and would cut everywhere. A step into another loop is no joint. For two lines with
      // points 0 1 and 2 3, where 1 and 2 coincide, the shells are 0 to 1 and 1 to 3.
      const bool endsShell = to == last || (!beginsRun(to + 1) && isShort(s.rings.front(), to) &&
                                            isShort(s.rings.back(), to));
      if (endsShell) drawStrips(s, std::exchange(from, to), to, mapper, across);
    }
  }

  void drawStrips(const Section& s, int from, int to, const OdGiMapper* mapper,
                  const std::vector<double>& across) const {
    OdGePoint3dArray points;
    std::vector<int> faces;
    OdGiVertexData data;
    const int perRing = to - from + 1;
    for (size_t r = 0; r < s.rings.size(); ++r)
      for (int i = from; i <= to; ++i) {
        const int at = points.size();
        // Joins a point to its neighbour and to the next ring, except at the last ring, the last
        // column and between loops. With 3 points to a ring, the first face is 0, 1, 4, 3.
        if (r + 1 < s.rings.size() && i < to && !beginsRun(i + 1))
          faces.insert(faces.end(), {4, at, at + 1, at + perRing + 1, at + perRing});
        points.append(s.rings[r][i]);
        if (!mapper) continue;
        // The second coordinate falls along the way in both kinds of section. A straight one swaps
        // its two values: with 4 and 10, the first ring gets 10 and the second 4.
        const double way = s.isRevolved ? length_ - s.way[r] : s.way[1 - r];
        data.textureCoords.emplace_back(across[size_t(i)],
                                        way / textureUnit(*mapper, {0, length_}).y, 0);
      }
    // A section with a single ring has no faces, and nothing is sent.
    if (!faces.empty())
      draw_.geometry().shell(points.size(), points.getPtr(), int(faces.size()), faces.data(),
                             nullptr, nullptr, mapper ? &data : nullptr);
  }

  // The first texture coordinate of each point of a profile.
  std::vector<double> alongRuns(const OdGiMapper& mapper) const {
    // The first profile of the whole surface serves all sections, so the texture doesn't shift
    // sideways from one to the next.
    const OdGePoint3dArray& profile = sections_.front().rings.front();
    std::vector<double> u(size_t(profile.size()));
    for (size_t run = 0; run + 1 < runs_.size(); ++run) {
      const int from = runs_[run], to = runs_[run + 1];
      for (int i = from + 1; i < to; ++i)
        u[size_t(i)] = u[size_t(i - 1)] + profile[i].distanceTo(profile[i - 1]);
      // The unit is asked for with the length of the whole loop, so the sums must be complete
      // before they are divided.
      const double unit = textureUnit(mapper, {u[size_t(to - 1)], 0}).x;
      for (int i = from; i < to; ++i) u[size_t(i)] /= unit;
    }
    return u;
  }

  void drawCap(const OdGePoint3dArray& profile, bool atStart) const {
    std::vector<int> face;
    for (size_t run = 0; run + 1 < runs_.size(); ++run) {
      const int from = runs_[run], to = runs_[run + 1];
      face.push_back(run ? from - to : to - from);  // the others are holes
      // The start cap runs backwards, so that the two caps face opposite ways: points 0 to 4
      // become 4 3 2 1 0.
      for (int i = from; i < to; ++i) face.push_back(atStart ? from + to - 1 - i : i);
    }
    const OdGiVertexData data = mapFace(draw_, profile, atStart, true);
    draw_.geometry().shell(profile.size(), profile.getPtr(), int(face.size()), face.data(), nullptr,
                           nullptr, data.textureCoords.empty() ? nullptr : &data);
  }

  OdGiWorldDraw& draw_;
  double deviation_ = 0, length_ = 0;
  std::vector<int> runs_;
  std::vector<Section> sections_;
};

// Turns components that don't fit together into an empty result, on which worldDrawOwn falls back
// to drawing the parts.
std::optional<Sweep> sweepOf(const OdDgSurfaceOrSolid& element, OdGiWorldDraw& draw) {
  try {
    return Sweep(element, draw);
  } catch (const OdError&) {
    return {};
  }
}

}  // namespace

bool OdDgSurfaceOrSolid::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  // Wireframe takes the same way as a failed sweep: no faces, and each part draws itself.
  const auto sweep = showsWireframe(*this, draw) ? std::nullopt : sweepOf(*this, draw);
  if (sweep) sweep->draw(hasCaps(), setCentredMapper(*this, draw));
  // Some files have further solids inside of one.
  for (const OdDgGraphicsElementPtr& part : graphicComponents())
    if (!sweep || part->isKindOf(OdDgSurfaceOrSolid::rxClass())) draw.geometry().draw(part.get());
  return true;
}
