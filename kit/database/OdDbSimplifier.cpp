/*
 * Breaks an entity up into ones that the format holds. The call operator hands it to simplify(),
 * which tries a direct replacement first, then explode(), and for curves points along them at
 * last; pieces that the format doesn't hold go through the same steps again. The outcome is
 * tallied by kind from call to call, so report() belongs after the last entity.
 */
#include "kit/database/OdDbSimplifier.h"

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/runtime/OdLimits.h"

namespace {

using Holds = std::function<bool(const OdDbEntity&)>;

OdSmartPtr<OdDb2dPolyline> oldPolyline(const OdDbPolyline& from) {
  OdSmartPtr<OdDb2dPolyline> line = odNew<OdDb2dPolyline>();
  line->setPropertiesFrom(&from);
  line->setClosed(from.isClosed());
  line->setPlinegen(from.hasPlinegen());
  line->setElevation(from.elevation());
  line->setThickness(from.thickness());
  line->setNormal(from.normal());
  line->setDefaultStartWidth(from.constantWidth());
  line->setDefaultEndWidth(from.constantWidth());
  for (int i = 0; i < from.numVerts(); ++i) {
    OdSmartPtr<OdDb2dVertex> v = odNew<OdDb2dVertex>();
    v->setPropertiesFrom(&from);
    v->setPosition(OdGePoint3d(from.getPoint2dAt(i), from.elevation()));
    v->setBulge(from.getBulgeAt(i));
    double start, end;
    from.getWidthsAt(i, start, end);
    v->setStartWidth(start);
    v->setEndWidth(end);
    line->appendVertex(v);
  }
  return line;
}

OdDbEntityPtr sampled(const OdDbCurve& from) {
  const std::unique_ptr<OdGeCurve3d> curve = from.getGeCurve();
  if (!curve) return nullptr;
  OdGePoint3dArray points;
  curve->samplePoints(0, points);
  // When the ends meet, the closed flag draws the last stretch, so the doubled point goes. Three
  // points or fewer stay open, as what is left would enclose nothing.
  const bool isClosed = points.size() > 3 && points.first().isEqualTo(points.last(), 1e-9);
  if (isClosed) points.removeLast();
  OdSmartPtr<OdDb3dPolyline> line = odNew<OdDb3dPolyline>();
  line->setPropertiesFrom(&from);
  line->setClosed(isClosed);
  for (const OdGePoint3d& p : points) {
    OdSmartPtr<OdDb3dPolylineVertex> v = odNew<OdDb3dPolylineVertex>();
    v->setPropertiesFrom(&from);
    v->setPosition(p);
    line->appendVertex(v);
  }
  return line;
}

// Lines without end reach past the drawing, whose extents count from the model space.
OdDbEntityPtr cutOff(const OdDbUnboundedLine& from) {
  const OdDbHeader& header = from.database()->header();
  const OdGeVector3d across = header.EXTMAX - header.EXTMIN;
  // A minimum above the maximum means that the extents are empty; the size is then 0 and there is
  // no line.
  const double size = header.EXTMIN.x > header.EXTMAX.x ? 0 : across.length();
  if (!(size > 0)) return nullptr;
  const double middle = (header.EXTMIN + across / 2 - from.basePoint()).dot(from.unitDir());
  const bool isRay = from.isKindOf(OdDbRay::rxClass());
  OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
  line->setPropertiesFrom(&from);
  // With a size of 10 and the middle 30 ahead of the base point, an endless line goes from -10 to
  // 40 and a ray from 0 to 40.
  line->setStartPoint(from.basePoint() +
                      from.unitDir() * (isRay ? 0 : std::min(middle, 0.0) - size));
  line->setEndPoint(from.basePoint() + from.unitDir() * (std::max(middle, 0.0) + size));
  return line;
}

// False when something of it can't be shown.
bool simplify(const OdDbEntity& e, const Holds& holds, std::vector<OdDbEntityPtr>& into,
              int depth) {
  if (depth > OdLimits::kSimplifyDepth) return false;
  bool isWhole = true;
  std::vector<OdDbEntityPtr> pieces;
  try {
    if (auto* line = dynamic_cast<const OdDbPolyline*>(&e)) pieces.push_back(oldPolyline(*line));
    if (auto* line = dynamic_cast<const OdDbUnboundedLine*>(&e))
      if (const OdDbEntityPtr piece = cutOff(*line)) pieces.push_back(piece);
    // A flat polyline may be known by its pieces, other curves only by points along them.
    if (pieces.empty() || !holds(*pieces[0])) {
      pieces.clear();
      isWhole = e.explode(pieces) == eOk;
      // Half a result is dropped, so that a curve can still be drawn by points below.
      if (!isWhole) pieces.clear();
    }
    if (pieces.empty())
      if (auto* curve = dynamic_cast<const OdDbCurve*>(&e))
        if (const OdDbEntityPtr line = sampled(*curve)) pieces.push_back(line);
  } catch (const OdError&) {
    return false;
  }
  // Points along a curve make up for a failed explode(). One that succeeds without pieces is whole
  // too: there was nothing to show.
  isWhole = isWhole || !pieces.empty();
  // A piece of the same class would likely break up the same way again, so it is given up; others
  // go one level deeper. Pieces that fit stay in the result even if their neighbours fail.
  for (const OdDbEntityPtr& piece : pieces)
    if (holds(*piece))
      into.push_back(piece);
    else if (piece->isA() == e.isA() || !simplify(*piece, holds, into, depth + 1))
      isWhole = false;
  return isWhole;
}

}  // namespace

std::vector<OdDbEntityPtr> OdDbSimplifier::operator()(const OdDbEntity& entity) {
  std::vector<OdDbEntityPtr> all;
  // One piece is enough to count as simpler, even if others were lost on the way.
  const bool isWhole = simplify(entity, holds_, all, 0);
  const OdString words = odDbWordsFor(entity.isA()->dxfName);
  // What is blank, or a fill without area, is no loss.
  if (!all.empty())
    ++simpler_[words];
  else if (!isWhole)
    lost_.add("%n " + words + " NOT saved: this release has nothing like (it|them)");
  return all;
}

void OdDbSimplifier::report(OdDbDatabase& db) const {
  QStringList simpler;
  for (const auto& [words, count] : simpler_) {
    if (words == odDbWordsFor("IMAGE"))
      db.messages.push_back(odCounted(
          count, words + " saved as (an empty frame|empty frames): this release has no pictures"));
    else if (words != odDbWordsFor("LWPOLYLINE"))  // an old polyline is as good
      simpler << odCounted(count, words);
  }
  if (!simpler.empty()) db.messages.push_back("Saved as simpler entities: " + simpler.join(", "));
  for (const OdString& message : lost_.messages()) db.messages.push_back(message);
}
