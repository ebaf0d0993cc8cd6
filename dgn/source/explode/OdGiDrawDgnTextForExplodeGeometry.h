// Explodes texts into the lines and areas of their letters.
#pragma once

#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"

// A typeface is taken from the machine where the program has access to fonts; the plain stroke font
// stands for all others that aren't at hand.
class OdGiDrawDgnTextForExplodeGeometry : public OdGiDrawDgnElementForExplode {
 public:
  using OdGiDrawDgnElementForExplode::OdGiDrawDgnElementForExplode;

 protected:
  void drawSource(OdGiWorldDraw& draw) override;
  void textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
               const OdGeVector3d& direction, const OdString& text, bool raw,
               const OdGiTextStyle* style) override;
  // One filled shape; a cell where there are several, with the holes marked as such.
  void shellOut(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                const OdGiEdgeData* edges, const OdGiFaceData* faces,
                const OdGiVertexData* vertices) override;
};
