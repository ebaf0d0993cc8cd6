// Elements that only their own application understands. Many carry a recording of how they were
// drawn, from which they are drawn again; others have parts that are plain elements.
#include <algorithm>

#include "dgn/source/curves/NURBSTools2.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/xattributes/cache/OdDgAttributeCacheActions.h"
#include "dgn/source/xattributes/cache/OdDgBodyEdges.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheXAttribute.h"
#include "dgn/source/xattributes/cache/OdDgShapeCacheActions.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/modeler/OdModelerBody.h"

namespace TD_DGN_IMPORT {

namespace {

// One recording, in the file's units.
class Replay {
 public:
  // The placement given here stays at the bottom of the stack for good. It turns the units of the
  // file into those of the drawing, and isWithin() relies on finding it there.
  Replay(const OdDgGraphicsElement& shown, OdGiWorldDraw& draw, const OdGeMatrix3d& placement)
      : shown_(shown), draw_(draw), places_{placement} {}

  // Steps may stand for the recordings of other elements, which the element names in their order.
  void play(const OdDgElement& recorded) {
    constexpr uint16_t kDesignApplication = 10000, kSharedRecording = 17;
    // The linkage lists the elements whose recordings are shared. Without it the list is empty,
    // and steps that ask for another recording draw nothing.
    const auto link = findDependencyLinkage(recorded, kDesignApplication, kSharedRecording);
    const std::vector<uint64_t> others = link ? link->getElementIds() : std::vector<uint64_t>();
    size_t next = 0;
    forEachStep(recorded, [&](const OdDgGeometryCacheAction& step) {
      // A step of this type is only a placeholder with a placement. Each takes the next listed
      // element: with A and B listed, the first draws A, the second B and a third nothing. The
      // number moves on even if an element can't be opened, so the later pairs still match.
      if (step.getType() != OdDgExtrusionGeometryCacheAction::kType) return play(step);
      if (next < others.size())
        playOther(recorded.database()->getElementId(others[next++]).openElement(),
                  as<OdDgExtrusionGeometryCacheAction>(step).getPlacement());
    });
  }

  bool isWhole() const { return isWhole_; }  // nothing was left out

 private:
  template <class Action>
  static const Action& as(const OdDgGeometryCacheAction& action) {
    // Unchecked, so the type of the step must have been compared first. Kinds that share a base,
    // such as arcs and ellipses, are cast to that base.
    return static_cast<const Action&>(action);
  }

  // Draws one step or changes the state for those after it: the placement, the by-level flag or
  // the colour. Placeholders for other recordings are not followed from here, so a shared
  // recording can't lead on to a further one or back to itself.
  void play(const OdDgGeometryCacheAction& a) {
    switch (a.getType()) {
      case OdDgPushTransformGeometryCacheAction::kType:
        // The new transform goes on the right and so acts first. Within a scale of 2, a pushed
        // move by 3 takes 1 to (1 + 3) * 2 = 8.
        places_.push_back(places_.back() *
                          as<OdDgPushTransformGeometryCacheAction>(a).getTransform());
        return;
      case OdDgPopTransformGeometryCacheAction::kType:
        // A pop too many is ignored. The stack never gets empty here, and the unit scale at its
        // bottom survives.
        if (places_.size() > 1) places_.pop_back();
        return;
      case OdDgByLevelDataGeometryCacheAction::kType:
        // Holds until another such step changes it; while it is set, setColor() does nothing.
        isByLevel_ = as<OdDgByLevelDataGeometryCacheAction>(a).getByLevelFlag0();
        return;
      case OdDgSetTraitsDataGeometryCacheAction::kType:
        return setColor(as<OdDgSetTraitsDataGeometryCacheAction>(a));
      case OdDgPolyline3dGeometryCacheAction::kType:
        return line(pointsOf(as<OdDgPolyline3dGeometryCacheAction>(a)), false);
      case OdDgPolygon3dGeometryCacheAction::kType:
        return line(pointsOf(as<OdDgPolygon3dGeometryCacheAction>(a)), true);
      case OdDgPolyline2dGeometryCacheAction::kType:
        return line(flatPointsOf(as<OdDgFlatGeometryCacheAction>(a)), false);
      case OdDgPolygon2dGeometryCacheAction::kType:
        return line(flatPointsOf(as<OdDgFlatGeometryCacheAction>(a)), true);
      case OdDgArc3dGeometryCacheAction::kType:
      case OdDgEllipse3dGeometryCacheAction::kType:
        return arc(as<OdDgRoundGeometryCacheAction>(a).getArc());
      case OdDgBSplineSurfaceGeometryCacheAction::kType:
        return splineSurface(as<OdDgBSplineSurfaceGeometryCacheAction>(a).getSurface());
      case OdDgCylinderGeometryCacheAction::kType:
        return cylinder(as<OdDgCylinderGeometryCacheAction>(a));
      case OdDgMeshGeometryCacheAction::kType:
        return mesh(as<OdDgMeshGeometryCacheAction>(a));
      case OdDgBSplineCurve3dGeometryCacheAction::kType:
        return spline(as<OdDgBSplineCurve3dGeometryCacheAction>(a));
      case OdDgBrepGeometryCacheAction::kType:
        return body(as<OdDgBrepGeometryCacheAction>(a));
      case OdDgTextGeometryCacheAction::kType:
        return text(as<OdDgTextGeometryCacheAction>(a));
      default:
        return;
    }
  }

  template <class Use>
  void forEachStep(const OdDgElement& recorded, Use use) {
    const auto cache = recorded.peekXAttribute<OdDgGeometryCacheXAttribute>();
    // An element without a recording has no steps, which is no error and leaves isWhole_ as it is.
    for (size_t i = 0; cache && i < cache->getActionCount(); ++i) {
      const OdDgGeometryCacheActionPtr step = cache->getAction(i);
      if (step->isCorrupted()) {
        isWhole_ = false;
        continue;
      }
      // Each step is tried on its own, so one that fails costs only itself: the rest is still
      // drawn, and the result is marked as incomplete.
      try {
        use(*step);
      } catch (const OdError&) {
        isWhole_ = false;
      }
    }
  }

  void playOther(const OdDgElementPtr& recorded, const OdGeMatrix3d& placement) {
    if (!recorded) return;
    // The depth is noted so that pushes which the other recording leaves open don't move the steps
    // that follow. From a depth of 1, the placement makes 2, an open push 3, and the resize goes
    // back to 1.
    const size_t outer = places_.size();
    places_.push_back(places_.back() * placement);
    forEachStep(*recorded, [this](const OdDgGeometryCacheAction& own) { play(own); });
    places_.resize(outer);
  }

  void setColor(const OdDgSetTraitsDataGeometryCacheAction& traits) {
    if (!traits.hasTraitOption7() || isByLevel_) return;
    OdGiSubEntityTraits& all = draw_.subEntityTraits();
    // Only the first value, the colour, comes from the step; the other two stay empty.
    shown_.setPartTraits({traits.getTraitOption7(), {}, {}},
                         shown_.openLevelIn(dgContextFromTraits(all)).get(), all);
  }

  template <class Action>
  static std::vector<OdGePoint3d> pointsOf(const Action& from) {
    std::vector<OdGePoint3d> points;
    for (size_t i = 0; i < from.getPointCount(); ++i) points.push_back(from.getPoint(i));
    return points;
  }
  static std::vector<OdGePoint3d> flatPointsOf(const OdDgFlatGeometryCacheAction& from) {
    std::vector<OdGePoint3d> points;
    // Flat steps keep one elevation for all their points, which becomes the z of each before any
    // placement.
    for (size_t i = 0; i < from.getPointCount(); ++i)
      points.emplace_back(from.getPoint(i).x, from.getPoint(i).y, from.getElevation());
    return points;
  }

  void line(std::vector<OdGePoint3d> points, bool isClosed) {
    if (points.size() < 2) return;
    // The points came by value, so they can be moved in place.
    for (OdGePoint3d& p : points) p = places_.back() * p;
    if (isClosed)
      draw_.geometry().polygon(int(points.size()), points.data());
    else
      draw_.geometry().polyline(int(points.size()), points.data());
  }

  void arc(const OdDgCachedArc& from) {
    // Written with a negation so that a radius that is not a number is refused as well.
    if (!(from.primaryRadius > 0) || !(from.secondaryRadius > 0)) return;
    const double end = from.startAngle + from.sweepAngle;
    // A negative sweep is turned round, because the curve wants the smaller angle first: a start
    // of 1 with a sweep of -0.5 runs from 0.5 to 1.
    OdGeEllipArc3d curve(from.center, from.rotation.axis(0), from.rotation.axis(1),
                         from.primaryRadius, from.secondaryRadius, std::min(from.startAngle, end),
                         std::max(from.startAngle, end));
    // Placed before its kind is chosen, as an uneven scale can turn a circle into an ellipse.
    curve.transformBy(places_.back());
    arc(curve);
  }

  void arc(const OdGeEllipArc3d& curve) {
    if (!curve.isCircular()) return draw_.geometry().ellipArc(curve);
    // The arc is described by the vector from its centre to its start and by the angle it covers,
    // not by two angles.
    draw_.geometry().circularArc(curve.center(), curve.majorRadius(), curve.normal(),
                                 curve.evalPoint(curve.startAng()) - curve.center(),
                                 curve.endAng() - curve.startAng());
  }

  void mesh(const OdDgMeshGeometryCacheAction& from) {
    std::vector<OdGePoint3d> points = pointsOf(from);
    for (OdGePoint3d& p : points) p = places_.back() * p;
    // Each face is its number of vertices followed by their indices: a triangle is 3, 0, 1, 2.
    std::vector<int> faces;
    OdGiEdgeData edges;
    OdDgGeometryCacheMeshFace face;
    const auto endFace = [&] {
      // Takes the collected face and leaves an empty one behind, so calling this twice in a row
      // does no harm.
      const auto [vertices, visibilities] = std::exchange(face, {});
      if (vertices.empty()) return;
      const auto isThere = [&points](uint32_t vertex) { return vertex < points.size(); };
      // One index beyond the points drops the whole face. This is checked before anything is
      // added, so that the faces and their edge visibilities stay in step.
      if (!std::all_of(vertices.begin(), vertices.end(), isThere)) {
        isWhole_ = false;
        return;
      }
      faces.push_back(int(vertices.size()));
      faces.insert(faces.end(), vertices.begin(), vertices.end());
      edges.visibilities.insert(edges.visibilities.end(), visibilities.begin(), visibilities.end());
    };
    for (size_t i = 0; i < from.getFaceCount(); ++i) {
      const OdDgGeometryCacheMeshFace row = from.getFace(i);
      for (size_t k = 0; k < row.vertexIndices.size(); ++k) {
        // The marker ends a face within a row: 0, 1, 2, marker, 2, 3, 0 makes two triangles.
        if (row.vertexIndices[k] == OdDgGeometryCacheMeshFace::kNoVertex) {
          endFace();
          continue;
        }
        face.vertexIndices.push_back(row.vertexIndices[k]);
        face.edgeVisibility.push_back(row.edgeVisibility[k]);
      }
      // With a fixed number of vertices each row is a face. Otherwise a face may run on into the
      // next row until a marker comes.
      if (from.getVerticesPerFace() > 1) endFace();
    }
    // The last face may have no marker after it.
    endFace();
    if (!faces.empty())
      draw_.geometry().shell(int(points.size()), points.data(), int(faces.size()), faces.data(),
                             &edges);
  }

  void cylinder(const OdDgCylinderGeometryCacheAction& from) {
    OdGeVector3d axis = from.getTopOrigin() - from.getBaseOrigin();
    // Where both centres coincide there is no direction between them, and the recorded axis is
    // used.
    if (!axis.normalizeSafe()) axis = from.getZAxis();
    // Drawn as a cone, since the two radii may differ.
    const auto cone = OdDgCone::createObject();
    cone->setCenter1(from.getBaseOrigin());
    cone->setRadius1(from.getBaseRadius());
    cone->setCenter2(from.getTopOrigin());
    cone->setRadius2(from.getTopRadius());
    // Any direction square to the axis will do; the cross product completes a right-handed system.
    const OdGeVector3d across = axis.perpVector();
    cone->setRotation(
        matrixToQuaternion(OdGeMatrix3d::coordSystem({}, across, axis.cross(across), axis)));
    cone->transformBy(places_.back());
    cone->worldDrawOwn(draw_);
  }

  // Bodies that other steps have cut off may reach beyond the element.
  void body(const OdDgBrepGeometryCacheAction& from) {
    // The body's own transform acts first, then the placement of the steps around it.
    const OdGeMatrix3d place = places_.back() * from.getTransform();
    const std::vector<uint8_t> bytes = from.getBodyData();
    const QByteArray data(reinterpret_cast<const char*>(bytes.data()), int(bytes.size()));
    // Only the edges of a body are drawn. The first bytes tell which reader understands the data.
    const std::vector<OdGeCurve3dPtr> edges =
        data.startsWith("ACIS") ? OdModelerBody(data).edges() : edgesOfBody(OdByteReader(bytes));
    for (const OdGeCurve3dPtr& own : edges) {
      // The edge is moved as a copy, and the curve that the body gave stays as it was.
      const std::unique_ptr<OdGeCurve3d> edge = own->clone();
      edge->transformBy(place);
      const OdGeInterval range = edge->interval();
      const OdGePoint3d ends[] = {edge->evalPoint(range.lower), edge->evalPoint(range.upper)};
      // Both ends have to lie within the element; an edge that leaves it at one end is dropped
      // whole.
      if (!isWithin(ends[0]) || !isWithin(ends[1])) continue;
      if (const auto* round = dynamic_cast<const OdGeEllipArc3d*>(edge.get()))
        arc(*round);
      else if (edge->type() == OdGe::kNurbCurve3d)
        draw_.geometry().nurbs(static_cast<const OdGeNurbCurve3d&>(*edge));
      else
        draw_.geometry().polyline(2, ends);
    }
  }

  bool isWithin(const OdGePoint3d& p) const {
    OdGeExtents3d box = shown_.header().display.range();
    if (!box.isValidExtents()) return true;
    const double size = box.min.distanceTo(box.max);
    // The point is in units of the drawing and the range in those of the file, so the scale at the
    // bottom of the stack is undone first.
    box.addPoint(places_.front().inverse() * p);
    // The diagonal may grow by one percent and 10 units. For a flat box of 600 by 800 it is 1000
    // and the limit 1020: a corner moved out to (610, 800) gives about 1006 and passes, (650, 800)
    // about 1031 and does not.
    return box.min.distanceTo(box.max) < size * 1.01 + 10;
  }

  void spline(const OdDgBSplineCurve3dGeometryCacheAction& from) {
    const OdGePoint3dArray& poles = from.getPoles();
    // The test for empty comes first, as first() and last() need a pole.
    const bool endsMeet = !poles.isEmpty() && NURBSTools2::meet(poles.first(), poles.last());
    OdGeNurbCurve3d curve = NURBSTools2::makeCurve(
        {int(from.getOrder()), poles.size(), from.getCurveFlag(), from.getKnots(), endsMeet}, poles,
        from.getWeights());
    curve.transformBy(places_.back());
    draw_.geometry().nurbs(curve);
  }

  // Without what trims it, a surface may be far too large.
  void splineSurface(const OdDgCachedSplineSurface& from) {
    const auto directionOf = [](const OdDgCachedSplineSurface::Direction& way) {
      return NURBSTools2::Direction{int(way.order), int(way.poles), way.closed, way.knots};
    };
    const auto surface = OdDgBSplineSurface::createObject();
    // A trimmed surface is refused before its data is set, and any result other than zero from
    // setNurbsData() refuses it too. Either way the drawing counts as incomplete.
    if (from.trimmed ||
        surface->setNurbsData(directionOf(from.u), directionOf(from.v), from.poles, from.weights)) {
      isWhole_ = false;
      return;
    }
    surface->transformBy(places_.back());
    surface->worldDrawOwn(draw_);
  }

  void text(const OdDgTextGeometryCacheAction& from) {
    // The recording has the scalar part last, while the conversion takes it first.
    const auto& [x, y, z, w] = from.getOrientation();
    const OdGeMatrix3d place = places_.back() * quaternionToMatrix3d({w, x, y, z});
    const OdGeVector3d across = place.axis(0), up = place.axis(1);
    const double width = from.getTextDoubleA(), height = from.getTextDoubleB();
    // Guards the division below. The length of the up vector brings the scale into the height: 2
    // with a length of 0.001 gives 0.002. The width is passed as a ratio to the height and needs
    // no scale.
    if (height > 0)
      draw_.geometry().text(places_.back() * from.getPosition(), across.cross(up), across,
                            height * up.length(), width / height, 0, from.getText());
  }

  const OdDgGraphicsElement& shown_;
  OdGiWorldDraw& draw_;
  // The back is the placement in force, already multiplied with all those below it.
  std::vector<OdGeMatrix3d> places_;
  bool isByLevel_ = false, isWhole_ = true;
};

// Looks as the element does that has no class.
class StoredDrawing : public OdDgGraphicsElement {
 public:
  // Takes over the database, header and linkages, so that colour, level and the like are found as
  // on the element itself.
  explicit StoredDrawing(const OdDgElement& element) : element_(element) {
    setDatabase(element.database());
    header_ = element.header();
    editLinkages() = element.linkages();
  }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override {
    const double unit = lengthOfUorAt(element_);
    // A new replay for each drawing, so no placement or flag is left over from the one before.
    Replay replay(*this, draw, OdGeMatrix3d::scaling({unit, unit, unit}));
    replay.play(element_);
    isWhole_ = replay.isWhole();
    return true;
  }
  bool isWhole() const { return isWhole_; }  // when it was last drawn

 private:
  // Not owned: the element has to outlive this object.
  const OdDgElement& element_;
  // Mutable because worldDrawOwn() is const and yet has to report how it went.
  mutable bool isWhole_ = true;
};

class OdDgProxyImportPE : public OdDgnImportPE {
  // What is invisible serves its application alone.
  bool allowImportElement(const OdDgElement& element) const override {
    const DisplayBlock& display = element.header().display;
    return element.header().blockFollows() && !(display.properties & DisplayBlock::kInvisible) &&
           OdDgnImportPE::allowImportElement(OdStaticRxObject<StoredDrawing>(element));
  }

  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const OdStaticRxObject<StoredDrawing> drawing(element);
    // Must run before isWhole() is asked, which is true until something has been drawn.
    const bool isShown = explodeElement(drawing, owner);
    if (isShown && drawing.isWhole()) return;
    // The plain parts are used only if the recording showed nothing. An element shown in part
    // keeps what it has, and the message below tells of the rest.
    if (!isShown && element.components() && !element.components()->ids().empty()) {
      element.components()->forEach(
          kOdDgForRead, [&owner](const OdDgElement& part) { importElement(part, owner); });
      return;
    }
    const OdGeExtents3d range = element.header().display.range();
    DgnImporter* importer = OdDgnImportContext::current().importer;
    // An element without extent has nothing to show, so nothing is reported as lost.
    if (importer && range.isValidExtents() && range.min != range.max)
      importer->addMessage(isShown ? "%n object(|s) of another program arrive(s|) only in part"
                                   : kOdDbWithoutPicture);
  }
};

}  // namespace

void attachDgnStoredDrawingsImport(OdDgnImportPEs& all) {
  all.attach<OdDgProxyElement, OdDgProxyImportPE>();
}

}  // namespace TD_DGN_IMPORT
