// Explodes an element by drawing it: what it draws becomes lines, arcs, shapes, texts and meshes
// that look the same. Splines stay splines.
//
//   OdGiDrawDgnElementForExplodeGeometry(*element).explode(into);
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/explode/OdDgExplodeSink.h"

class OdGiDrawDgnElementForExplode : public OdDgExplodeSink {
 public:
  explicit OdGiDrawDgnElementForExplode(const OdDgGraphicsElement& source);
  // eCannotExplodeEntity, and nothing added, when nothing comes out or the drawing fails.
  OdResult explode(std::vector<OdDgElementPtr>& into);

  // Elements within the element stay whole, unless they are clipped or can't be transformed.
  virtual void drawNested(const OdGiDrawable* drawable);
  // Gives a part the look of what is being drawn, and keeps it. One that can't be transformed is
  // lost.
  virtual void processElement(const OdDgGraphicsElementPtr& part, bool applyTransform);
  virtual void addElement(const OdDgElementPtr& part) { parts_.push_back(part); }
  void transferTraits(OdDgGraphicsElement& part) const;

  void draw(const OdGiDrawable* drawable) override { drawNested(drawable); }
  void mesh(int rows, int columns, const OdGePoint3d* points, const OdGiEdgeData* edges,
            const OdGiFaceData* faces, const OdGiVertexData* vertices) override;

 protected:
  virtual void drawSource(OdGiWorldDraw&) { drawWithTraitsSet(source_); }
  void polylineOut(int count, const OdGePoint3d* points) override;
  void polygonOut(int count, const OdGePoint3d* points) override;
  void curveOut(const OdGeCurve3d& curve) override;
  void shellOut(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                const OdGiEdgeData* edges, const OdGiFaceData* faces,
                const OdGiVertexData* vertices) override;
  void textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
               const OdGeVector3d& direction, const OdString& text, bool raw,
               const OdGiTextStyle* style) override;

  const OdDgGraphicsElement& source_;
  std::vector<OdDgElementPtr> parts_;

 private:
  void addWithThickness(const OdDgGraphicsElementPtr& part);
  void drawClipped(const OdDgGraphicsElement& element);
  uint32_t fontNumberOf(const OdGiTextStyle& style) const;

  // The element that is drawing. As long as its traits hold, parts have its own symbology.
  struct Painter {
    const OdDgGraphicsElement* element = nullptr;
    OdGiTraits traits;
  } painter_;
  int nestedLeft_ = 1000000;  // for elements that hold themselves more than once
};

class OdGiDrawDgnElementForExplodeGeometry : public OdGiDrawDgnElementForExplode {
 public:
  using OdGiDrawDgnElementForExplode::OdGiDrawDgnElementForExplode;
};

// For solids, whose faces are wanted and not their edges.
class OdGiDrawBrepDgnElementForExplodeGeometry : public OdGiDrawDgnElementForExplodeGeometry {
 public:
  explicit OdGiDrawBrepDgnElementForExplodeGeometry(const OdDgGraphicsElement& source)
      : OdGiDrawDgnElementForExplodeGeometry(source) {
    vectorizer_.type = kOdGiHideOrShade;
  }
};
