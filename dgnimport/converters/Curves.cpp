// Curves arrive as the entities of the same shape, closed ones with what lies inside of them, or as
// regions.
#include <algorithm>
#include <cmath>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/converters/Fills.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

// The values are those of the import options, with which they are compared as plain numbers.
// Ellipses and closed splines only tell kAsRegion from the rest; for shapes, kAsDrawn means that
// the element is exploded.
enum ImportMode { kAsOutline = 0, kAsRegion = 1, kAsDrawn = 2 };

// The outlines of a cell's area are bare curves, whatever the options say.
int importMode(const OdDgGraphicsElement& element, int8_t DgnProperties::*in2d,
               int8_t DgnProperties::*in3d) {
  // The caller names one option for flat elements and one for 3D ones as member pointers, so that
  // a single function serves ellipses, splines and shapes. The check for cell components has to
  // come first, as importCellComponentsAsCurves gathers curves and erases whatever else it finds.
  const OdDgnImportContext& context = OdDgnImportContext::current();
  if (context.convertingCellComponents) return kAsOutline;
  return context.options().*(element.is3dElement() ? in3d : in2d);
}

int shapeMode(const OdDgGraphicsElement& element) {
  return importMode(element, &DgnProperties::shape2dImportMode, &DgnProperties::shape3dImportMode);
}

// The curve itself where it encloses no flat area.
OdDbEntityPtr regionOf(const OdDbEntityPtr& curve) {
  // A single curve goes in, so the first region is the one wanted. It is read after success alone,
  // since the list may be empty otherwise.
  std::vector<OdSmartPtr<OdDbRegion>> regions;
  const bool isMade =
      OdDbRegion::createFromCurves({OdDbCurve::cast(curve.get()).get()}, regions) == eOk;
  return isMade ? OdDbEntityPtr(regions.front()) : curve;
}

OdDbEntityPtr lineBetween(const OdGePoint3d& start, const OdGePoint3d& end, double thickness) {
  const auto line = odNew<OdDbLine>();
  line->setStartPoint(start);
  line->setEndPoint(end);
  line->setThickness(thickness);
  return line;
}

// Null for a curve without length. Arcs of drawings run counter-clockwise about their normal, which
// is that of the element whichever way it runs.
OdDbEntityPtr entityOf(const OdDgCurveElement& element) {
  // Callers take null as the sign to explode the element instead.
  const OdGeCurve3dPtr curve = element.getGeCurve();
  if (!curve) return nullptr;
  constexpr double kRoundness = 1e-5;
  // A curve that is round within the tolerance becomes a true arc, even if it came as a spline or
  // as a curve through points. Others are cloned, because the shape may have to be reversed below
  // and the element's own curve must stay as it is.
  const std::optional<OdGeEllipArc3d> round = roundArcOf(*curve, kRoundness);
  const std::unique_ptr<OdGeCurve3d> shape = round ? round->clone() : curve->clone();
  // Relies on elliptic elements having an OdGeEllipArc3d as their curve. If its normal points
  // against that of the element, reversing the parameter turns the normal round while the same
  // points stay covered.
  if (const auto elliptic = OdDgEllipticCurve::cast(&element))
    if (static_cast<const OdGeEllipArc3d&>(*shape).normal().dot(elliptic->getNormal()) < 0)
      shape->reverseParam();
  const OdDbEntityPtr entity = odDbCurveOf(*shape);
  if (const auto circle = OdDbCircle::cast(entity.get()))
    circle->setThickness(element.getThickness());
  return entity;
}

class OdDgnLineImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgLine&>(element);
    appendImportedEntity(
        from, lineBetween(from.getStartPoint(), from.getEndPoint(), from.getThickness()), owner);
  }
};

// Arcs, and curves through points.
class OdDgCurveImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgCurveElement&>(element);
    if (const OdDbEntityPtr curve = entityOf(from))
      appendImportedEntity(from, curve, owner);
    else
      explodeElement(element, owner);
  }
};

// An element with a fill keeps its curve even in region mode, and that curve then bounds the
// hatches. Without a fill, regionOf may still hand the curve back, so the result need not be a
// region.
void importClosedCurve(const OdDgCurveElement& element, const OdDbEntityPtr& curve, int mode,
                       OdDbBlockTableRecord& owner) {
  importElementFill(element, mode == kAsRegion && !element.hasFill() ? regionOf(curve) : curve,
                    owner);
}

class OdDgnEllipseImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgEllipse&>(element);
    const OdDbEntityPtr curve = entityOf(from);
    if (!curve) {
      explodeElement(element, owner);
      return;
    }
    const int mode =
        importMode(from, &DgnProperties::ellipse2dImportMode, &DgnProperties::ellipse3dImportMode);
    importClosedCurve(from, curve, mode, owner);
  }
};

// Open splines are appended plainly; closed ones go the way of ellipses, with their own pair of
// options.
class OdDgBSplineCurveImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgBSplineCurve&>(element);
    const OdDbEntityPtr spline = entityOf(from);
    const int mode = importMode(from, &DgnProperties::closedBSplineCurve2dImportMode,
                                &DgnProperties::closedBSplineCurve3dImportMode);
    if (!spline)
      explodeElement(element, owner);
    else if (from.isClosed())
      importClosedCurve(from, spline, mode, owner);
    else
      appendImportedEntity(from, spline, owner);
  }
};

// The simplest entity that can hold the points is taken: a flat polyline, a line, a polyline on
// the plane that the points share, or a 3D polyline if they share none.
class OdDgLineStringImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMultiVertex&>(element);
    const OdGePoint3dArray& points = from.vertices();
    if (points.isEmpty()) return;
    // A break vertex is a gap and no place, so it must not get into a polyline. Exploding leaves
    // the gaps open.
    if (std::any_of(points.begin(), points.end(), OdDgMultiVertex::isBreak)) {
      explodeElement(element, owner);
      return;
    }
    const double thickness = from.getThickness();
    OdDbEntityPtr line;
    // Line strings of the 2D class skip the search for a plane and use the default one.
    if (from.isKindOf(OdDgLineString2d::rxClass()))
      line = createPolyline(points, DgnPlane(), thickness);
    else if (points.size() < 3)
      line = lineBetween(points.first(), points.last(), thickness);
    else if (const std::optional<DgnPlane> plane = findAnyPlane(points))
      line = createPolyline(points, *plane, thickness);
    else
      line = odDbCurveOf(OdGePolyline3d(points));
    appendImportedEntity(from, line, owner);
  }
};

class OdDgShapeImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgShape&>(element);
    OdGePoint3dArray corners = from.vertices();
    // The last vertex may repeat the first. A square stored with five vertices is left with four
    // corners here, which matters for the limits of three corners below and of four in fitsFace.
    if (corners.size() > 1 && isSamePoint(corners.first(), corners.last())) corners.removeLast();
    const int mode = shapeMode(from);
    const bool isWhole = corners.size() > 2 &&
                         std::none_of(corners.begin(), corners.end(), OdDgMultiVertex::isBreak);
    const OdDbEntityPtr outline =
        mode != kAsDrawn && isWhole ? createClosedPolyline(corners, from.getThickness()) : nullptr;
    // There is no outline in drawn mode, with breaks or too few corners, or when
    // createClosedPolyline makes none.
    if (!outline)
      explodeElement(element, owner);
    else if (mode == kAsOutline || hasShownFillColor(from))
      importElementFill(from, outline, owner);
    else
      importElementFill(from, fitsFace(from, corners) ? faceOf(corners) : regionOf(outline), owner);
  }

  // Faces show no line type, and have no thickness.
  static bool fitsFace(const OdDgShape& shape, const OdGePoint3dArray& corners) {
    // Thickness counts in both directions, hence the absolute value. Corners were stripped of the
    // closing vertex before, so four means a quadrilateral.
    if (corners.size() > 4 || std::fabs(shape.getThickness()) > kGeTol) return false;
    const uint32_t style = getElementLevelLineStyle(shape);
    return style == 0 || style == kDgLineStyleByLevel;
  }

  static OdDbEntityPtr faceOf(const OdGePoint3dArray& corners) {
    const auto face = odNew<OdDbFace>();
    // A face has four vertices. For a triangle the index 3 is cut to 2, which repeats the third
    // corner.
    for (int i = 0; i < 4; ++i) face->setVertexAt(i, corners[std::min(i, corners.size() - 1)]);
    return face;
  }
};

class OdDgComplexStringImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgComplexString&>(element);
    // The chain importer calls this back with the finished polyline; if it reports failure, the
    // string is exploded.
    const auto append = [&](const OdDbPolylinePtr& line) {
      return appendImportedEntity(from, line, owner);
    };
    if (!importComplexChainAsPolyline(from, false, append)) explodeElement(element, owner);
  }
};

class OdDgComplexShapeImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgComplexShape&>(element);
    const int mode = shapeMode(from);
    const auto append = [&](const OdDbPolylinePtr& line) {
      // Plain colour fills keep the polyline in region mode, as a hatch needs it for its boundary.
      const bool isRegion = mode == kAsRegion && from.getFillType() != from.kColorFill;
      return importElementFill(from, isRegion ? regionOf(line) : OdDbEntityPtr(line), owner);
    };
    // When the chain fits no polyline, its fill colour is imported by itself first, and exploding
    // then adds the outline on top. Drawn mode goes straight to exploding, without a hatch from
    // here.
    if (mode != kAsDrawn) {
      if (importComplexChainAsPolyline(from, true, append)) return;
      importFillOfBentArea(from, owner);
    }
    explodeElement(element, owner);
  }
};

}  // namespace

// Ties each element class to its converter. The static casts in the converters rely on these
// pairs, so a converter must be attached only to classes that derive from what it casts to. Arcs
// and curves through points share one.
void attachDgnCurvesImport(OdDgnImportPEs& all) {
  all.attach<OdDgLine, OdDgnLineImportPE>();
  all.attach<OdDgArc, OdDgCurveImportPE>();
  all.attach<OdDgCurve, OdDgCurveImportPE>();
  all.attach<OdDgEllipse, OdDgnEllipseImportPE>();
  all.attach<OdDgBSplineCurve, OdDgBSplineCurveImportPE>();
  all.attach<OdDgLineString, OdDgLineStringImportPE>();
  all.attach<OdDgShape, OdDgShapeImportPE>();
  all.attach<OdDgComplexString, OdDgComplexStringImportPE>();
  all.attach<OdDgComplexShape, OdDgComplexShapeImportPE>();
}

}  // namespace TD_DGN_IMPORT
