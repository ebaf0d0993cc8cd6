// Curves arrive as the entities of the same shape, closed ones with the colour inside.
#include <cmath>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/converters/Fills.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

int shapeMode(const OdDgGraphicsElement& element) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  if (context.convertingCellComponents) return 0;
  return element.is3dElement() ? context.options().shape3dImportMode
                               : context.options().shape2dImportMode;
}

class OdDgnLineImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgLine&>(element);
    const auto line = odNew<OdDbLine>();
    line->setStartPoint(from.getStartPoint());
    line->setEndPoint(from.getEndPoint());
    line->setThickness(from.getThickness());
    appendImportedEntity(from, line, owner);
  }
};

// Null for a curve without length. Arcs of drawings run counter-clockwise about their normal, which
// is that of the element whichever way it runs.
std::shared_ptr<OdGeCurve3d> shapeOf(const OdDgCurveElement& element) {
  const OdGeCurve3dPtr curve = element.getGeCurve();
  std::shared_ptr<OdGeCurve3d> shape = curve ? curve->clone() : nullptr;
  if (shape && element.isKindOf(OdDgEllipticCurve::rxClass()) &&
      static_cast<const OdGeEllipArc3d&>(*shape).normal().dot(
          static_cast<const OdDgEllipticCurve&>(element).getNormal()) < 0)
    shape->reverseParam();
  return shape;
}

// Arcs, ellipses and splines.
class OdDgCurveImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgCurveElement&>(element);
    const auto shape = hasSymbolsToDraw(from) ? nullptr : shapeOf(from);
    const OdDbEntityPtr curve = shape ? odDbCurveOf(*shape) : nullptr;
    if (!curve) {
      explodeElement(element, owner);
      return;
    }
    if (from.isClosed()) importFill(from, owner);
    if (curve->isKindOf(OdDbCircle::rxClass()))
      static_cast<OdDbCircle&>(*curve).setThickness(from.getThickness());
    appendImportedEntity(from, curve, owner);
  }
};

class OdDgLineStringImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMultiVertex&>(element);
    const OdGePoint3dArray& points = from.vertices();
    if (points.isEmpty()) return;
    const auto parts = std::find_if(points.begin(), points.end(), OdDgMultiVertex::isBreak);
    if (parts != points.end() || points.size() < 3) {
      explodeElement(element, owner);
      return;
    }
    OdDbEntityPtr line = createPolyline(points, false, from.getThickness());
    if (!line) line = odDbCurveOf(OdGePolyline3d(points));
    appendImportedEntity(from, line, owner);
  }
};

class OdDgShapeImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgShape&>(element);
    OdGePoint3dArray corners = from.vertices();
    if (corners.size() > 1 && corners.first().isEqualTo(corners.last())) corners.removeLast();
    const int mode = shapeMode(from);
    const OdDbEntityPtr outline = mode == 2 || hasSymbolsToDraw(from) || corners.size() < 3
                                      ? nullptr
                                      : createPolyline(corners, true, from.getThickness());
    if (!outline) {
      explodeElement(element, owner);
      return;
    }
    const auto level = from.getLevelId().open<OdDgLevelTableRecord>();
    const bool isFace = mode && corners.size() <= 4 && from.getFillType() == from.kNoFill &&
                        !from.findLinkage<OdDgPatternLinkage>() &&
                        std::fabs(from.getThickness()) <= kGeTol &&
                        (!level || level->getElementLineStyleEntryId() == 0);
    if (isFace) {
      const auto face = odNew<OdDbFace>();
      for (int i = 0; i < 4; ++i) face->setVertexAt(i, corners[std::min(i, corners.size() - 1)]);
      appendImportedEntity(from, face, owner);
      return;
    }
    importFill(from, owner);
    appendImportedEntity(from, outline, owner);
  }
};

class OdDgComplexCurveImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgComplexCurve&>(element);
    const bool isDrawn = (from.isClosed() && shapeMode(from) == 2) || hasSymbolsToDraw(from);
    if (!isDrawn && from.isClosed()) importFill(from, owner);
    if (isDrawn || !importComplexChainAsPolyline(from, owner, from.isClosed()))
      explodeElement(element, owner);
  }
};

}  // namespace

void attachDgnCurvesImport(OdDgnImportPEs& all) {
  all.attach<OdDgLine, OdDgnLineImportPE>();
  all.attach<OdDgEllipticCurve, OdDgCurveImportPE>();
  all.attach<OdDgCurve, OdDgCurveImportPE>();
  all.attach<OdDgBSplineCurve, OdDgCurveImportPE>();
  all.attach<OdDgLineString, OdDgLineStringImportPE>();
  all.attach<OdDgShape, OdDgShapeImportPE>();
  all.attach<OdDgComplexCurve, OdDgComplexCurveImportPE>();
}

}  // namespace TD_DGN_IMPORT
