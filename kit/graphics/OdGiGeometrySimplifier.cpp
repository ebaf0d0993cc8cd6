/*
 * Moves the shapes that objects draw to world coordinates, cuts them at the clip boundaries and
 * hands the rest to the overridable outputs, which fall back on simpler ones down to polylineOut.
 * Drawing starts in the vectorizer's draw, which lets an object call the simplifier's geometry
 * methods. These ask the vectorizer for the current traits and line pattern; where there is a
 * pattern, the linetyper draws the strokes back into the simplifier, and they are clipped on that
 * second pass. The two classes hold on to each other, and they share a transform stack whose last
 * entry is in force, so pushes and pops must pair.
 */
#include "kit/graphics/OdGiGeometrySimplifier.h"

#include <QScopedValueRollback>

#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiClipper.h"
#include "kit/graphics/OdGiDgLinetyper.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdGiGeometrySimplifier)
ODRX_DEFINE(OdGiBaseVectorizer)

const OdGiTraits& OdGiGeometrySimplifier::traits() const {
  // The default traits are static because a reference to them is returned; they serve while no
  // vectorizer is attached.
  static const OdGiTraits usual;
  return vectorizer_ ? vectorizer_->subEntityTraits().get() : usual;
}

// Points a, b, c go out as the polyline a, b, c, a. Callers therefore pass the loop without
// repeating its first point, or the closing segment has no length.
void OdGiGeometrySimplifier::polygonOut(int count, const OdGePoint3d* points) {
  if (count < 1) return;
  std::vector<OdGePoint3d> closed(points, points + count);
  closed.push_back(closed.front());
  polylineOut(int(closed.size()), closed.data());
}

void OdGiGeometrySimplifier::curveOut(const OdGeCurve3d& c) {
  OdGePoint3dArray points;
  c.samplePoints(deviation, points);
  polylineOut(points.size(), points.getPtr());
}

// The list holds a size, then that many point indexes, and so on; a negative size marks a hole.
// Here {4, 0, 1, 2, 3, -3, 4, 5, 6} gives one polygon of four points and one of three.
void OdGiGeometrySimplifier::shellOut(int count, const OdGePoint3d* points, int faceListSize,
                                      const int* faceList, const OdGiEdgeData*, const OdGiFaceData*,
                                      const OdGiVertexData*) {
  std::vector<OdGePoint3d> outline;
  for (int i = 0; i < faceListSize;) {
    const int vertices = std::abs(faceList[i++]);
    // A size that runs past the end of the list stops the shell here; the loops before it have
    // already gone out.
    if (vertices > faceListSize - i) return;
    outline.clear();
    // Indexes outside the points are skipped, so the polygon may have fewer corners than its size
    // says. With none left, polygonOut returns at once.
    for (int v = 0; v < vertices; ++v)
      if (const int at = faceList[i + v]; at >= 0 && at < count) outline.push_back(points[at]);
    polygonOut(int(outline.size()), outline.data());
    i += vertices;
  }
}

struct OdGiGeometrySimplifier::InWorld {
  explicit InWorld(OdGiGeometrySimplifier& of) : simplifier(of) { of.transforms_.emplace_back(); }
  ~InWorld() { simplifier.transforms_.pop_back(); }
  OdGiGeometrySimplifier& simplifier;
};

void OdGiGeometrySimplifier::textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
                                     const OdGeVector3d& direction, const OdString& text, bool raw,
                                     const OdGiTextStyle* style) {
  if (!style || !style->font) return;
  // The position and directions are in the world already, so the transform in force must not be
  // applied to the letters a second time.
  const InWorld world(*this);
  OdGiSubEntityTraits nobodys;
  OdGiSubEntityTraits& current = vectorizer_ ? vectorizer_->subEntityTraits() : nobodys;
  const OdGiSavedTraits saved(current);
  // Without a line type hasPattern is false, which keeps the strokes of the letters from being
  // broken into dashes.
  current.set(&OdGiTraits::linetype, nullptr);
  // Only the normal is made a unit, so the upward axis keeps the length of the direction:
  // direction (2, 0, 0) with normal (0, 0, 1) gives (0, 2, 0).
  const OdGiPushedTransform placed(
      *this,
      OdGeMatrix3d::coordSystem(position, direction, normal.normal().cross(direction), normal));
  style->font->drawText(text, raw, *style, *this);
}

void OdGiGeometrySimplifier::popModelTransform() {
  // The first entry stays even after one pop too many, because toWorld reads the last entry
  // without checking that there is one.
  if (transforms_.size() > 1) transforms_.pop_back();
}

bool OdGiGeometrySimplifier::hasPattern() const { return vectorizer_ && vectorizer_->hasPattern(); }

// --- clip boundaries

void OdGiGeometrySimplifier::pushClipBoundary(const OdGiClipBoundary& boundary) {
  // The clipper gets the transform of this moment. Transforms pushed or popped later don't move
  // the boundary, and shapes are compared with it in world coordinates.
  clips_.push_back(std::make_shared<OdGiClipper>(boundary, toWorld()));
}

void OdGiGeometrySimplifier::popClipBoundary() {
  if (!clips_.empty()) clips_.pop_back();
}

// Passes the line through the boundaries one after another, starting at index clip, and outputs it
// when none are left. A line that is cut goes on as separate parts, each facing only the remaining
// boundaries; one that lies outside simply ends here.
void OdGiGeometrySimplifier::sendLine(int count, const OdGePoint3d* points, size_t clip) {
  if (clip == clips_.size()) return polylineOut(count, points);
  const OdGiClipper& clipper = *clips_[clip];
  const OdGiClipper::Location location = clipper.locate(count, points);
  if (location == clipper.kInside) return sendLine(count, points, clip + 1);
  if (location == clipper.kAcross)
    for (const OdGePoint3dArray& part : clipper.clipLine(count, points))
      sendLine(part.size(), part.getPtr(), clip + 1);
}

void OdGiGeometrySimplifier::sendPolygon(int count, const OdGePoint3d* points, size_t clip) {
  if (clip == clips_.size()) return polygonOut(count, points);
  const OdGiClipper::Location location = clips_[clip]->locate(count, points);
  if (location == OdGiClipper::kInside) return sendPolygon(count, points, clip + 1);
  if (location == OdGiClipper::kOutside) return;
  OdGePoint3dArray loop;
  for (int i = 0; i < count; ++i) loop.append(points[i]);
  // A filled polygon that is cut must stay an area, while an unfilled one is cut as a closed line
  // and gains no edges along the boundary. Both go on with the same clip index, since this
  // boundary has only located the polygon and not yet cut it.
  if (traits().fillType == kOdGiFillAlways) return sendFace({loop}, true, nullptr, clip);
  loop.append(points[0]);
  sendLine(loop.size(), loop.getPtr(), clip);
}

// One outline and the holes in it.
void OdGiGeometrySimplifier::sendFace(const std::vector<OdGePoint3dArray>& loops, bool showsEdges,
                                      const OdGiFaceData* data, size_t clip) {
  std::vector<OdGiClipper::Loop> area;
  // The first loop is the outline, as area is still empty when its flag is worked out; the later
  // ones are holes.
  for (const OdGePoint3dArray& loop : loops) area.push_back({loop, !area.empty()});
  if (clip < clips_.size()) area = clips_[clip]->clipArea(area);
  // Clipping can split one outline into several. The result is read as an outline followed by its
  // holes, and each such group goes on as a face of its own.
  for (size_t i = 0; i < area.size();) {
    std::vector<OdGePoint3dArray> part{area[i].points};
    for (++i; i < area.size() && area[i].isHole; ++i) part.push_back(area[i].points);
    if (clip < clips_.size()) {
      sendFace(part, showsEdges, data, clip + 1);
    } else if (part.size() == 1 && showsEdges && !data) {
      // Only a face without holes, hidden edges or data can go out as a polygon, which has no
      // means to carry these.
      polygonOut(part[0].size(), part[0].getPtr());
    } else {
      OdGePoint3dArray points;
      std::vector<int> face;
      for (const OdGePoint3dArray& loop : part) {
        // Builds the face list anew for the gathered points: a square with a triangular hole
        // becomes 4, 0, 1, 2, 3, -3, 4, 5, 6. The indexes rely on points.size() being read before
        // the loop is appended.
        face.push_back(face.empty() ? loop.size() : -loop.size());
        for (int v = 0; v < loop.size(); ++v) face.push_back(points.size() + v);
        points.append(loop);
      }
      OdGiEdgeData edges;
      // A closed loop has as many edges as points, so one zero per point hides them all.
      if (!showsEdges) edges.visibilities.assign(size_t(points.size()), 0);
      shellOut(points.size(), points.getPtr(), int(face.size()), face.data(), &edges, data,
               nullptr);
    }
  }
}

// Expects a curve that is already in the world. A simple one goes out whole if nothing cuts or
// strokes it; otherwise its samples are stroked or clipped. Sectors and chords are areas and go
// the way of polygons, without a pattern.
void OdGiGeometrySimplifier::curve(const OdGeCurve3d& c, const OdGeVector3d& normal,
                                   OdGiArcType type, const OdGePoint3d* center) {
  if (type == kOdGiArcSimple && clips_.empty() && !hasPattern()) return curveOut(c);
  OdGePoint3dArray points;
  if (type == kOdGiArcSimple && hasPattern()) {
    constexpr double kUnseen = 1e-6;  // of the curve's size
    const auto* arc = dynamic_cast<const OdGeEllipArc3d*>(&c);
    const bool isCircle = arc && std::fabs(arc->majorRadius() - arc->minorRadius()) <= kGeTol;
    const OdGiDgLinetyper& linetyper = vectorizer_->linetyper();
    const bool isExact = isCircle ? linetyper.circlesAnalytic() : linetyper.curvesAnalytic();
    // Where the linetyper asks for exact curves, the samples stray by a millionth of the diagonal
    // of the curve's box, 0.0005 for a diagonal of 500, whatever deviation is set.
    c.samplePoints(isExact ? c.extents().min.distanceTo(c.extents().max) * kUnseen : deviation,
                   points);
    if (vectorizer_->strokeLine(points, false, normal)) return;
    if (clips_.empty()) return curveOut(c);
    // The line turned out to be continuous. The samples taken for the pattern are dropped, and
    // clipping works with new ones within deviation.
    points.clear();
  }
  c.samplePoints(deviation, points);
  // The center as last point makes the closed loop a slice: along the arc, to the center and back
  // to the start.
  if (type == kOdGiArcSector && center) points.append(*center);
  if (type != kOdGiArcSimple) return sendPolygon(points.size(), points.getPtr());
  // The samples only decide whether the curve lies inside all boundaries; if so, the sink still
  // gets the true curve and not the samples.
  const bool isWhole = std::all_of(clips_.begin(), clips_.end(), [&points](const auto& clip) {
    return clip->locate(points.size(), points.getPtr()) == OdGiClipper::kInside;
  });
  isWhole ? curveOut(c) : sendLine(points.size(), points.getPtr());
}

void OdGiGeometrySimplifier::circle(const OdGePoint3d& center, double radius,
                                    const OdGeVector3d& normal) {
  circularArc(center, radius, normal, normal.perpVector(), k2Pi, kOdGiArcSimple);
}

void OdGiGeometrySimplifier::circle(const OdGePoint3d& p1, const OdGePoint3d& p2,
                                    const OdGePoint3d& p3) {
  OdGeCircArc3d arc;
  if (arc.set(p1, p2, p3)) circle(arc.center(), arc.radius(), arc.normal());
}

void OdGiGeometrySimplifier::circularArc(const OdGePoint3d& center, double radius,
                                         const OdGeVector3d& normal, const OdGeVector3d& start,
                                         double sweep, OdGiArcType type) {
  OdGeVector3d n = normal, x = start;
  if (!n.normalizeSafe() || !x.normalizeSafe()) return;
  // A negative sweep is turned into a positive one about the opposite normal: -90 degrees about z
  // is 90 degrees about -z, from the same start.
  if (sweep < 0) n = -n;
  ellipArc(OdGeCircArc3d(center, n, x, radius, 0, std::fabs(sweep)), nullptr, type);
}

void OdGiGeometrySimplifier::circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc,
                                         const OdGePoint3d& end, OdGiArcType type) {
  OdGeCircArc3d arc;
  if (arc.set(start, onArc, end)) {
    ellipArc(arc, nullptr, type);
  } else {
    // No circle passes through the three points, for instance because they lie on one line, so a
    // straight line from start to end takes the arc's place.
    const OdGePoint3d line[] = {start, end};
    polyline(2, line, nullptr, kNoMarker);
  }
}

void OdGiGeometrySimplifier::ellipArc(const OdGeEllipArc3d& arc, const OdGePoint3d*,
                                      OdGiArcType type) {
  // A circle may become an ellipse on the way to the world.
  OdGeEllipArc3d c(arc.center(), arc.majorAxis(), arc.minorAxis(), arc.majorRadius(),
                   arc.minorRadius(), arc.startAng(), arc.endAng());
  c.transformBy(toWorld());
  // Read after the transform, since curve adds this point to samples that are in the world.
  const OdGePoint3d center = c.center();
  curve(c, c.normal(), type, &center);
}

void OdGiGeometrySimplifier::nurbs(const OdGeNurbCurve3d& spline) {
  const std::unique_ptr<OdGeCurve3d> c = spline.clone();
  c->transformBy(toWorld());
  curve(*c, OdGeVector3d::kZAxis);
}

static OdGePoint3dArray transformed(const OdGeMatrix3d& m, int count, const OdGePoint3d* points) {
  OdGePoint3dArray out;
  out.reserve(std::max(count, 0));
  for (int i = 0; i < count; ++i) out.append(m * points[i]);
  return out;
}

void OdGiGeometrySimplifier::polyline(int count, const OdGePoint3d* points,
                                      const OdGeVector3d* normal, Marker) {
  if (count < 1) return;
  const OdGePoint3dArray line = transformed(toWorld(), count, points);
  const OdGeVector3d up = normal ? toWorld() * *normal : OdGeVector3d::kZAxis;
  // The pattern comes before clipping, so that it runs on along the whole line. Clipping first
  // would start it afresh in every part.
  if (!hasPattern() || !vectorizer_->strokeLine(line, true, up)) sendLine(count, line.getPtr());
}

void OdGiGeometrySimplifier::polygon(int count, const OdGePoint3d* points,
                                     const OdGeVector3d* normal) {
  if (count < 1) return;
  const OdGePoint3dArray area = transformed(toWorld(), count, points);
  if (!hasPattern()) return sendPolygon(count, area.getPtr());
  // The fill goes first and without edges; the outline then follows in its pattern. Drawn
  // together, the edges would appear as continuous lines too.
  if (traits().fillType == kOdGiFillAlways) sendFace({area}, false, nullptr, 0);
  sendOutline(area, normal ? toWorld() * *normal : OdGeVector3d::kZAxis);
}

// Call this only after hasPattern has returned true, as it uses the vectorizer unchecked. A loop
// of one point is doubled as well, so that it still forms a line.
void OdGiGeometrySimplifier::sendOutline(OdGePoint3dArray loop, const OdGeVector3d& normal) {
  if (loop.size() == 1 || loop.last() != loop.first()) loop.append(OdGePoint3d(loop.first()));
  if (!vectorizer_->strokeLine(loop, true, normal)) sendLine(loop.size(), loop.getPtr());
}

void OdGiGeometrySimplifier::pline(const OdGiPolyline& line, int first, int segments) {
  const int vertices = int(line.vertices.size()), all = line.closed ? vertices : vertices - 1;
  // Zero segments means all from first on. An open line of 4 vertices has 3 segments, a closed one
  // 4; first 1 with 2 segments draws segments 1 and 2.
  const int last = segments ? std::min(all, first + segments) : all;
  const OdGiPushedTransform plane(*this, OdGeMatrix3d::planeToWorld(line.normal) *
                                             OdGeMatrix3d::translation({0, 0, line.elevation}));
  OdGePoint3dArray points;
  // Entry i is the index in points at which segment i ends. Skipped segments get 0 to keep that
  // numbering; three straight segments from the start give 1, 2, 3.
  std::vector<int> segmentEnds(size_t(std::max(first, 0)), 0);
  for (int i = std::max(first, 0); i < last; ++i) {
    const OdGiPolyline::Vertex &a = line.vertices[size_t(i)],
                               &b = line.vertices[size_t((i + 1) % vertices)];
    if (points.isEmpty()) points.append(OdGePoint3d(a.point));
    if (std::fabs(a.bulge) > 1e-10) {
      // The arc's middle lies beside that of the chord, by the bulge's part of half the chord.
      const OdGeVector2d chord = b.point - a.point;
      // For a chord from (0, 0) to (2, 0) and bulge 1 the middle is (1, -1), so the arc is a half
      // circle that runs counterclockwise.
      const OdGePoint2d middle = a.point + chord / 2 - chord.perpVector() * (a.bulge / 2);
      OdGeCircArc3d arc;
      if (arc.set(OdGePoint3d(a.point), OdGePoint3d(middle), OdGePoint3d(b.point))) {
        OdGePoint3dArray onArc;
        // The arc is sampled in the plane of the line, but deviation is in world units: at scale
        // 10, a deviation of 0.5 becomes 0.05 here. The lower limit prevents a division by zero.
        arc.samplePoints(deviation / std::max(toWorld().scale(), 1e-100), onArc);
        // The first and last samples are left out because the vertices themselves are added, which
        // keeps neighbouring segments joined exactly.
        for (int k = 1; k < onArc.size() - 1; ++k) points.append(onArc[k]);
      }
    }
    segmentEnds.push_back(points.size());
    points.append(OdGePoint3d(b.point));
  }
  // The pattern is tried here because polyline cannot pass on the segment ends. If the line is
  // continuous, polyline takes the points still in plane coordinates, while the plane's transform
  // is in force.
  if (hasPattern() &&
      vectorizer_->strokeLine(transformed(toWorld(), points.size(), points.getPtr()), true,
                              toWorld().axis(2), &segmentEnds))
    return;
  polyline(points.size(), points.getPtr(), &OdGeVector3d::kZAxis, kNoMarker);
}

void OdGiGeometrySimplifier::mesh(int rows, int columns, const OdGePoint3d* points,
                                  const OdGiEdgeData* edges, const OdGiFaceData* faces,
                                  const OdGiVertexData* vertices) {
  std::vector<int> faceList;
  for (int r = 0; r + 1 < rows; ++r)
    for (int c = 0; c + 1 < columns; ++c) {
      // Points are numbered row by row, and the corners must go round the cell: with 3 columns the
      // first face is 0, 1, 4, 3.
      const int at = r * columns + c;
      faceList.insert(faceList.end(), {4, at, at + 1, at + columns + 1, at + columns});
    }
  shell(rows * columns, points, int(faceList.size()), faceList.data(), edges, faces, vertices);
}

void OdGiGeometrySimplifier::shell(int count, const OdGePoint3d* points, int faceListSize,
                                   const int* faceList, const OdGiEdgeData* edges,
                                   const OdGiFaceData* faces, const OdGiVertexData* vertices) {
  const OdGePoint3dArray world = transformed(toWorld(), count, points);
  // One face alone is an area, whose outline has the pattern as that of a polygon does.
  if (!edges && faceListSize > 1 && faceList[0] == faceListSize - 1 && hasPattern()) {
    OdGePoint3dArray outline;
    for (int i = 1; i < faceListSize; ++i)
      if (faceList[i] >= 0 && faceList[i] < count) outline.append(world[faceList[i]]);
    if (outline.isEmpty()) return;
    OdGiEdgeData unseen;
    // Passing edges, all hidden, fills the face through the ordinary path and also keeps the inner
    // call from entering this branch again.
    unseen.visibilities.assign(size_t(faceList[0]), 0);
    if (traits().fillType == kOdGiFillAlways)
      shell(count, points, faceListSize, faceList, &unseen, faces, vertices);
    return sendOutline(outline, OdGeVector3d::kZAxis);
  }
  // A shell outside one boundary is gone, and one inside all of them goes out untouched with its
  // data. Otherwise it is taken apart and clipped face by face, which drops the vertex data.
  bool isWhole = true;
  for (const auto& clip : clips_) {
    const OdGiClipper::Location location = clip->locate(count, world.getPtr());
    if (location == OdGiClipper::kOutside) return;
    isWhole = isWhole && location == OdGiClipper::kInside;
  }
  if (isWhole)
    return shellOut(count, world.getPtr(), faceListSize, faceList, edges, faces, vertices);

  // The edges of a cut shell are shown or hidden together: visibilities 0, 0, 1, 0 show them all,
  // and only a list of nothing but zeros hides them.
  const bool showsEdges = !edges || edges->visibilities.empty() ||
                          std::count(edges->visibilities.begin(), edges->visibilities.end(), 0) <
                              long(edges->visibilities.size());
  // Counts faces and not loops, as the face data has one entry per face: an outline and the
  // negative sizes after it share one number.
  size_t number = 0;
  for (int i = 0; i < faceListSize; ++number) {
    std::vector<OdGePoint3dArray> loops;
    do {
      const int size = std::abs(faceList[i++]);
      if (size > faceListSize - i) return;
      loops.emplace_back();
      for (int v = 0; v < size; ++v, ++i)
        if (faceList[i] >= 0 && faceList[i] < count) loops.back().append(world[faceList[i]]);
    } while (i < faceListSize && faceList[i] < 0);
    OdGiFaceData own;
    // Every face goes on as a shell of its own, so its entry has to become the first and only one.
    // A list too short for this face leaves the property empty.
    const auto take = [number](auto& to, const auto& from) {
      if (number < from.size()) to = {from[number]};
    };
    if (faces) {
      take(own.colors, faces->colors);
      take(own.trueColors, faces->trueColors);
      take(own.layers, faces->layers);
      take(own.materials, faces->materials);
      take(own.visibilities, faces->visibilities);
      take(own.transparencies, faces->transparencies);
    }
    sendFace(loops, showsEdges, faces ? &own : nullptr, 0);
  }
}

void OdGiGeometrySimplifier::text(const OdGePoint3d& position, const OdGeVector3d& normal,
                                  const OdGeVector3d& direction, const OdString& string, bool raw,
                                  const OdGiTextStyle* style) {
  const OdGePoint3d at = toWorld() * position;
  // Text is never cut: its position alone decides whether it is shown whole or not at all.
  for (const auto& clip : clips_)
    if (clip->locate(1, &at) == OdGiClipper::kOutside) return;
  textOut(at, toWorld() * normal, toWorld() * direction, string, raw, style);
}

void OdGiGeometrySimplifier::worldLine(const OdGePoint3d& start, const OdGePoint3d& end) {
  const OdGePoint3d line[] = {start, end};
  // Skips the transform and the pattern, but not the clip boundaries.
  sendLine(2, line);
}

void OdGiGeometrySimplifier::draw(const OdGiDrawable* drawable) {
  // Nested objects return to the vectorizer, so its limit on depth counts them and they begin with
  // fresh traits.
  if (drawable && vectorizer_) vectorizer_->draw(*drawable);
}

OdGiBaseVectorizer::OdGiBaseVectorizer(OdGiGeometrySimplifier& output, OdGiContext* context,
                                       OdGiRegenType type)
    : output_(output), traits_(context), type_(type) {
  // An output knows one vectorizer at a time, and it must outlive that one, whose destructor
  // writes to it.
  output.vectorizer_ = this;
}

OdGiBaseVectorizer::~OdGiBaseVectorizer() { output_.vectorizer_ = nullptr; }

OdGiDgLinetyper& OdGiBaseVectorizer::linetyper() {
  if (!linetyper_) {
    linetyper_ = std::make_unique<OdGiDgLinetyper>();
    linetyper_->attachDrawContext(this);
    // Turned off, it makes hasPattern false, so lines arrive whole and not as dashes.
    if (type_ == kOdGiForExplode || type_ == kOdGiForExtents) linetyper_->turnOff();
  }
  return *linetyper_;
}

bool OdGiBaseVectorizer::isDgnLineStyle(OdGiId linetype) {
  // Each line type is opened once and its answer kept; one that cannot be opened stays false. The
  // caller must have made sure that there is a context.
  const auto [known, isNew] = dgnLineStyles_.emplace(linetype, false);
  if (const OdGiDrawablePtr drawable = isNew ? context()->openDrawable(linetype) : nullptr) {
    // The line type sets its attributes on throwaway traits, so those of the object being drawn
    // stay as they are.
    OdGiSubEntityTraits nothingToFill(context());
    known->second = drawable->setAttributes(nothingToFill) & kOdGiDgnLineStyle;
  }
  return known->second;
}

bool OdGiBaseVectorizer::hasPattern() {
  const OdGiTraits& t = traits_.get();
  // While strokes are being drawn the answer must be no, or each dash would be broken into dashes
  // again. The call to linetyper also creates the object that the code below uses directly.
  if (isStroking_ || !t.linetype || !context() || !linetyper().isOn()) return false;
  if (!strokesOrdinaryLinetypes && !isDgnLineStyle(t.linetype)) return false;
  // More than a question: this sets up the linetyper with the current line type and scale, and the
  // strokeLine that follows relies on it.
  const uint32_t flags = linetyper_->applyLinetype(t.linetype, t.linetypeScale, output_.deviation);
  return !(flags & kOdGiNoLinetyping);
}

bool OdGiBaseVectorizer::strokeLine(const OdGePoint3dArray& points, bool hasCorners,
                                    const OdGeVector3d& normal,
                                    const std::vector<int>* segmentEnds) {
  // Strokes are drawn in the world, and have no pattern.
  const OdGiGeometrySimplifier::InWorld world(output_);
  // The flag returns to its former value however this method is left.
  const QScopedValueRollback stroking(isStroking_, true);
  return linetyper_->draw({points, hasCorners, normal, segmentEnds});
}

namespace {

// What objects draw into that look different in each view.
struct View : OdGiViewportDraw {
  explicit View(const OdGiBaseVectorizer& all) : all_(all) {}
  OdGiRegenType regenType() const override { return all_.regenType(); }
  OdGiSubEntityTraits& subEntityTraits() const override { return all_.subEntityTraits(); }
  OdGiGeometry& geometry() const override { return all_.geometry(); }
  OdGiContext* context() const override { return all_.context(); }
  double deviation(OdGiDeviationType type, const OdGePoint3d& at) const override {
    return all_.deviation(type, at);
  }
  OdGeMatrix3d getEyeToWorldTransform() const override { return all_.eyeToWorld; }
  OdGeVector3d viewDirection() const override { return all_.eyeToWorld.axis(2).normal(); }

 private:
  const OdGiBaseVectorizer& all_;
};

}  // namespace

void OdGiBaseVectorizer::draw(const OdGiDrawable& object) {
  // An object that contains itself, directly or through others, would otherwise recurse without
  // end. What lies deeper than the limit is left out silently.
  if (depth_ >= OdLimits::kDrawNesting) return;
  struct Deeper {
    int& depth;
    explicit Deeper(int& d) : depth(++d) {}
    ~Deeper() { --depth; }
  } deeper(depth_);
  View view(*this);
  odgiDraw(object, *this, &view, freshTraits);
}

OdResult odgiDrawnExtents(const OdGiDrawable& object, OdGeExtents3d& extents, OdGiContext* context,
                          const OdGeMatrix3d& eyeToWorld) {
  struct Box : OdGiGeometrySimplifier {
    OdGeExtents3d all;
    void polylineOut(int count, const OdGePoint3d* points) override {
      for (int i = 0; i < count; ++i) all.addPoint(points[i]);
    }
    // The curve gives its own box, which saves sampling it.
    void curveOut(const OdGeCurve3d& curve) override { all.addExt(curve.extents()); }
    using OdGiGeometrySimplifier::text;
    // Measures the ink of the text instead of drawing its letters. As this replaces text itself
    // and not textOut, the transform has to be applied here, and clip boundaries play no part.
    void text(const OdGePoint3d& position, const OdGeVector3d& normal,
              const OdGeVector3d& direction, const OdString& text, bool raw,
              const OdGiTextStyle* given) override {
      if (text.isEmpty()) return;
      const OdGiTextStyle style = given ? *given : OdGiTextStyle();
      OdGeVector3d x = direction.normal(), y = normal.normal().cross(x);
      // The ink box is mirrored about the position: text at x 10 with ink from 0 to 5 covers 5 to
      // 10 when it runs backwards.
      if (style.backwards) x = -x;
      if (style.upsideDown) y = -y;
      const OdGeExtents2d ink =
          OdFont::textExtents(raw ? text : OdFont::withSigns(text), style).ink;
      // All four corners are needed, because two opposite ones would give too small a box for text
      // that is turned.
      for (double along : {ink.min.x, ink.max.x})
        for (double up : {ink.min.y, ink.max.y})
          all.addPoint(toWorld() * (position + x * along + y * up));
    }
  } box;
  OdGiBaseVectorizer vectorizer(box, context, kOdGiForExtents);
  vectorizer.eyeToWorld = eyeToWorld;
  vectorizer.draw(object);
  // The caller's box is overwritten even when nothing was drawn and the result is an error.
  extents = box.all;
  return extents.isValidExtents() ? eOk : eInvalidExtents;
}
