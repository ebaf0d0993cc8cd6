// How a view of any kind is asked and told where it looks: one of a drawing, or one of a device.
//
//   OdAbstractViewPE::cast(&gsView)->setView(gsView, storedView);
#pragma once

#include "kit/graphics/OdGiTraits.h"

class OdAbstractViewPE : public OdRxObject {
  ODRX_DECLARE(OdAbstractViewPE, OdRxObject)
  using View = OdRxObject;

  // In parts of the device.
  virtual OdGePoint2d lowerLeftCorner(const View& view) const = 0;
  virtual OdGePoint2d upperRightCorner(const View& view) const = 0;
  virtual void setViewportCorners(View& view, const OdGePoint2d& lowerLeft,
                                  const OdGePoint2d& upperRight) const = 0;
  virtual bool hasViewportCorners(const View& view) const = 0;

  virtual OdGePoint3d target(const View& view) const = 0;
  virtual OdGeVector3d direction(const View& view) const = 0;  // from the target towards the eye
  virtual OdGeVector3d upVector(const View& view) const = 0;
  virtual double fieldWidth(const View& view) const = 0;
  virtual double fieldHeight(const View& view) const = 0;
  virtual bool isPerspective(const View& view) const = 0;
  virtual double viewTwist(const View& view) const;
  virtual void setView(View& view, const OdGePoint3d& target, const OdGeVector3d& direction,
                       const OdGeVector3d& upVector, double fieldWidth, double fieldHeight,
                       bool isPerspective, const OdGeVector2d& viewOffset = {}) const = 0;
  virtual double lensLength(const View& view) const = 0;
  virtual void setLensLength(View& view, double length) const = 0;

  // The distances count from the target towards the eye.
  virtual bool isFrontClipped(const View& view) const = 0;
  virtual void setFrontClipped(View& view, bool on) const = 0;
  virtual bool isBackClipped(const View& view) const = 0;
  virtual void setBackClipped(View& view, bool on) const = 0;
  virtual double frontClipDistance(const View& view) const = 0;
  virtual void setFrontClipDistance(View& view, double distance) const = 0;
  virtual double backClipDistance(const View& view) const = 0;
  virtual void setBackClipDistance(View& view, double distance) const = 0;

  virtual int renderMode(const View& view) const = 0;
  virtual void setRenderMode(View& view, int mode) const = 0;
  virtual OdGiId displayStyle(const View& view) const = 0;
  virtual void setDisplayStyle(View& view, OdGiId style) const = 0;

  // Around what it shows, in eye coordinates. False when that is nothing.
  virtual bool viewExtents(const View& view, OdGeExtents3d& box) const { return false; }
  // The id, when it is one of the view's own drawing; else null.
  virtual OdGiId sameDatabaseId(const View& view, OdGiId id) const { return id; }

  OdGeMatrix3d eyeToWorld(const View& view) const;
  // All of the above from another view. eNotThatKindOfClass for one without this protocol.
  void setView(View& view, const View& source) const;
};

void odAttachGsViewPE();  // to the class of the views of devices
