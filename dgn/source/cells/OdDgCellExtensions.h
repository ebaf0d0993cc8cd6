// What those who make something else of cells may ask of them.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"

// Of cells and shared cells; false for other elements.
class OdDgCellBoundaryClipPE : public OdRxObject {
  ODRX_DECLARE(OdDgCellBoundaryClipPE, OdRxObject)
  virtual bool getClipBoundary(const OdDgElement& element, OdGiClipBoundary& boundary) const;
};

// Of 3D cells that are solids. Their bodies are the bytes of a modeler that we don't have: they are
// kept and handed out, and what is seen of a solid are the edges that lie beside them.
class OdDgBRepEntityPE : public OdRxObject {
  ODRX_DECLARE(OdDgBRepEntityPE, OdRxObject)
  virtual OdDgCellHeader::BRepType getBRepEntityType(const OdDgElement& element) const;
  // Appends the body. eNotApplicable for what is no solid, eAmbiguousOutput for one without a body.
  virtual OdResult writeBRepData(const OdDgElement& element, std::vector<uint8_t>& out) const;
  virtual void setBRepData(OdDgCellHeader& cell, const std::vector<uint8_t>& body) const;
  // From the units of the body to those of the cell, of which a UOR has `unitFactor`.
  virtual double getBodyScale(const OdDgElement& element, double unitFactor) const;

  // These are a modeler's to answer otherwise.
  virtual int getBodyType(const OdDgElement& element) const { return 0; }
  virtual OdResult getBodyData(const OdDgElement& element, int type, OdRxObject* into) const {
    return type == getBodyType(element) ? eInvalidInput : eNotImplementedYet;
  }
  virtual bool validateFeatureSolid(const OdDgElement& element, const OdGeMatrix3d& placement,
                                    const OdDgView* view) const {
    return true;
  }
};

// How large the units of a model's solids are.
double bRepScaleOf(const OdDgModel& model);

// Whether each side of `b` lies within that part of the size of `a` from the same side of `a`.
bool extentsMatch(double tolerance, const OdGeExtents3d& a, const OdGeExtents3d& b);
