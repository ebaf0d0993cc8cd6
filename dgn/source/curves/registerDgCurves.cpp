/*
 * Makes the curve classes known to the run-time type system under their names, in one fixed
 * sequence. Base classes come before what derives from them, such as OdDgMultiVertex before
 * OdDgPointString. Elements go through the registerDg helpers or the macro for pairs of 2D and 3D
 * forms, other classes straight to OdRxClass.
 */
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPointString.h"

void registerDgCurves() {
  registerDgAbstractElement<OdDgCurveElement>("OdDgCurveElement");
  OdRxClass::registerClass<OdDgCurveElementPE>("OdDgCurveElementPE");
  ODDG_REGISTER_2D_AND_3D(OdDgLine);
  // Has to stay ahead of the point string below, which names it as its parent class.
  registerDgAbstractElement<OdDgMultiVertex>("OdDgMultiVertex");
  ODDG_REGISTER_2D_AND_3D(OdDgLineString);
  ODDG_REGISTER_2D_AND_3D(OdDgShape);
  ODDG_REGISTER_2D_AND_3D(OdDgConic);
  ODDG_REGISTER_2D_AND_3D(OdDgCurve);
  ODDG_REGISTER_2D_AND_3D(OdDgPointString);
  // Goes to OdRxClass directly, unlike the ellipses and arcs that follow it.
  OdRxClass::registerClass<OdDgEllipticCurve>("OdDgEllipticCurve");
  ODDG_REGISTER_2D_AND_3D(OdDgEllipse);
  ODDG_REGISTER_2D_AND_3D(OdDgArc);
  ODDG_REGISTER_2D_AND_3D(OdDgBSplineCurve);
  OdRxClass::registerClass<OdDgBSplineCurve2dPE>("OdDgBSplineCurve2dPE");
  OdRxClass::registerClass<OdDgBSplineCurve3dPE>("OdDgBSplineCurve3dPE");
  registerDgAbstractElement<OdDgComplexCurve>("OdDgComplexCurve");
  registerDgElement<OdDgComplexString>("OdDgComplexString");
  registerDgElement<OdDgComplexShape>("OdDgComplexShape");
  registerDgElement<OdDgMultiline>("OdDgMultiline");
  // The common class is registered plainly, and its 2D and 3D forms as elements after it.
  OdRxClass::registerClass<OdDgBSplinePoles>("OdDgBSplinePoles");
  registerDgElement<OdDgBSplinePoles2d>("OdDgBSplinePoles2d");
  registerDgElement<OdDgBSplinePoles3d>("OdDgBSplinePoles3d");
  registerDgElement<OdDgBSplineKnots>("OdDgBSplineKnots");
  registerDgElement<OdDgBSplineWeights>("OdDgBSplineWeights");
  registerDgElement<OdDgBSplineBoundary>("OdDgBSplineBoundary");
}
