/*
 * Breaks texts down to the geometry of their letters. textOut() sees to it that the style has a
 * font and lets the base class draw with it, instead of making a text element again. Strokes then
 * arrive at the inherited polylineOut(), filled letters at shellOut(), which makes shapes of their
 * loops and gathers several into a cell.
 */
#include "dgn/source/explode/OdGiDrawDgnTextForExplodeGeometry.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/fonts/OdRscFont.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/graphics/OdTypefaceFont.h"

// Texts that face their viewers are looked at from above.
void OdGiDrawDgnTextForExplodeGeometry::drawSource(OdGiWorldDraw& draw) {
  // The base class is named on purpose: this class's own draw() leads to drawNested(), which would
  // hand back a copy of the whole text.
  if (!source_.worldDraw(draw)) OdGiGeometrySimplifier::draw(&source_);
}

void OdGiDrawDgnTextForExplodeGeometry::textOut(const OdGePoint3d& position,
                                                const OdGeVector3d& normal,
                                                const OdGeVector3d& direction, const OdString& text,
                                                bool raw, const OdGiTextStyle* given) {
  OdGiTextStyle style = given ? *given : OdGiTextStyle();
  if (!style.font && !style.typeface.isEmpty()) style.font = odLoadTypeface(style);
  if (!style.font) {
    const auto plain = odNew<OdRscFont>();
    plain->initFromRecord(makeFastFontRecord());
    style.font = plain;
  }
  // The inherited textOut() would build a text element, so the call goes past it to the
  // simplifier.
  OdGiGeometrySimplifier::textOut(position, normal, direction, text, raw, &style);
}

void OdGiDrawDgnTextForExplodeGeometry::shellOut(int, const OdGePoint3d* points, int faceListSize,
                                                 const int* faceList, const OdGiEdgeData*,
                                                 const OdGiFaceData*, const OdGiVertexData*) {
  const size_t first = parts_.size();
  // Each loop is its number of corners followed by their indices, and a negative number marks a
  // hole. The list 4,0,1,2,3,-3,4,5,6 holds an outline of four corners at 0 and a hole of three at
  // 5, and ends at 9.
  for (int i = 0; i < faceListSize; i += 1 + std::abs(faceList[i])) {
    std::vector<OdGePoint3d> loop;
    for (int v = 1; v <= std::abs(faceList[i]); ++v) loop.push_back(points[faceList[i + v]]);
    const size_t before = parts_.size();
    polygonOut(int(loop.size()), loop.data());
    // polygonOut() drops loops of fewer than three corners; the last part would then be an earlier
    // one and mustn't be marked.
    if (parts_.size() == before) continue;
    auto& shape = static_cast<OdDgGraphicsElement&>(*parts_.back());
    shape.setIsHole(faceList[i] < 0);
    shape.setFillColorLinkage(shape.getColorIndex(), faceList[i] > 0);
  }
  if (parts_.size() < first + 2) return;
  const OdDgElementPtr cell =
      ElementClassMap::createElement(OdDgType::kCell, source_.is3dElement());
  for (size_t i = first; i < parts_.size(); ++i) cell->components()->append(parts_[i]);
  cell->copySymbologyFrom(source_, false);
  const auto& outline = static_cast<const OdDgGraphicsElement&>(*parts_[first]);
  static_cast<OdDgGraphicsElement&>(*cell).setFillColorLinkage(outline.getColorIndex());
  // The shapes now belong to the cell and would come out twice if they stayed. The outline's color
  // has to be read before this.
  parts_.resize(first);
  parts_.push_back(cell);
}
