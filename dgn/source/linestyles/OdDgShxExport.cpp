/*
 * Draws an element with a vectorizer that sends its simplified lines to polylineOut(), which adds
 * them to one shape as pen moves. The shape writer must exist before drawing starts.
 */
#include "dgn/source/linestyles/OdDgShxExport.h"

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "kit/graphics/OdGiDgLinetyper.h"

std::vector<uint8_t> OdDgShxExport::exportShape(const OdDgElement& element) {
  OdGeExtents3d box;
  const bool hasBox = element.getGeomExtents(box) == eOk;
  const double size = hasBox ? std::max(box.max.x - box.min.x, box.max.y - box.min.y) : 0;
  const double factor = size > kGeTol ? OdShapeWriter::kLongestMove / size : 1;
  shape_.emplace(factor);
  // Curves may stray by half a unit of the shape, converted back to the element's lengths. At a
  // factor of 10 that is 0.05.
  deviation = 0.5 / factor;

  OdGiContextForDgDatabase context(element.database());
  OdGiBaseVectorizer vectorizer(*this, &context);
  vectorizer.linetyper().turnOff();
  vectorizer.draw(element);
  shape_->add({OdShapeWriter::kPenUp, OdShapeWriter::kEnd});
  return shape_->bytes;
}

void OdDgShxExport::polylineOut(int count, const OdGePoint3d* points) {
  if (count < 2) return;
  shape_->add({OdShapeWriter::kPenUp});
  shape_->moveTo(points[0].x, points[0].y);
  shape_->add({OdShapeWriter::kPenDown});
  for (int i = 1; i < count; ++i) shape_->moveTo(points[i].x, points[i].y);
}
