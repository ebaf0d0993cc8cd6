// Explodes an element by drawing it: what it draws becomes lines, arcs, shapes and texts that look
// the same.
//
//   OdGiDrawDgnElementForExplode parts(*element);
//   parts.explode(into);
#pragma once

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

class OdGiDrawDgnElementForExplode : public OdGiGeometrySimplifier {
 public:
  explicit OdGiDrawDgnElementForExplode(const OdDgGraphicsElement& source);
  // eCannotExplodeEntity when nothing comes out.
  OdResult explode(std::vector<OdDgElementPtr>& into);
  // Elements within the element stay whole.
  void draw(const OdGiDrawable* drawable) override;

 protected:
  virtual void drawSource(OdGiWorldDraw& draw) { source_.worldDraw(draw); }
  void polylineOut(int count, const OdGePoint3d* points) override;
  void polygonOut(int count, const OdGePoint3d* points) override;
  void curveOut(const OdGeCurve3d& curve) override;
  void textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
               const OdGeVector3d& direction, const OdString& text, bool raw,
               const OdGiTextStyle* style) override;

  const OdDgGraphicsElement& source_;
  std::vector<OdDgElementPtr> parts_;

 private:
  void add(const OdDgGraphicsElementPtr& part);
  OdGiContextForDgDatabase context_;
  OdGiTraits ownTraits_;  // as long as these hold, parts have the element's own symbology
};
