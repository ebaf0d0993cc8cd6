/*
 * Draws an element into a vectorizer for exploding and works out where its texts end up in the
 * world. Drawables whose worldDraw() returns false are drawn once more for a view from the top,
 * and depth_ limits how deeply drawing may nest.
 */
#include "dgn/source/explode/OdDgExplodeSink.h"

#include <QScopedValueRollback>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"

namespace {

// Draws for whoever asks for a view as for one from the top.
class TopView : public OdGiViewportDraw {
 public:
  explicit TopView(OdGiBaseVectorizer& vectorizer) : vectorizer_(vectorizer) {}
  OdGiSubEntityTraits& subEntityTraits() const override { return vectorizer_.subEntityTraits(); }
  OdGiGeometry& geometry() const override { return vectorizer_.geometry(); }
  OdGiContext* context() const override { return vectorizer_.context(); }

 private:
  OdGiBaseVectorizer& vectorizer_;
};

}  // namespace

void OdDgExplodeSink::drawWithTraitsSet(const OdGiDrawable& drawable) {
  if (depth_ >= OdDgLimits::kElementDepth) {
    if (OdDgDatabase* design = context_.dgnDatabase())
      design->getHostAppServices().warning("Cells that lie within too many others are left out");
    return;
  }
  // The old depth comes back on every way out, also when drawing throws.
  const QScopedValueRollback<int> deeper(depth_, depth_ + 1);
  if (drawable.worldDraw(vectorizer_)) return;
  TopView view(vectorizer_);
  drawable.viewportDraw(view);
}

std::optional<OdDgExplodeSink::TextPlace> OdDgExplodeSink::placeText(
    const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction) const {
  // Both axes get unit length before the transformation, so the lengths they have after it are the
  // scales: a height of 4 and a width of 2 give heightScale 4 and widthScale 0.5.
  OdGeVector3d up = normal.cross(direction), along = direction;
  if (!up.normalizeSafe(0) || !along.normalizeSafe(0)) return {};
  along = toWorld() * along;
  up = toWorld() * up;
  // Cells that count in the smallest units are drawn with scales of a millionth.
  const double width = along.length(), height = up.length();
  if (!along.normalizeSafe(0) || !up.normalizeSafe(0)) return {};
  // The normal follows from the transformed axes, so it stays perpendicular to the text even when
  // the transformation skews or mirrors.
  TextPlace place{toWorld() * position, along.cross(up)};
  if (!place.normal.normalizeSafe()) return {};
  place.rotation = place.normal.perpVector().angleTo(along, place.normal);
  place.heightScale = height;
  place.widthScale = width / height;
  return place;
}

OdString OdDgExplodeSink::withoutTrailingSpace(OdString text) {
  while (!text.isEmpty() && text.back().isSpace()) text.chop(1);
  return text;
}
