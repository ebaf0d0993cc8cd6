#include "kit/database/OdDbSimplifier.h"

#include "kit/database/OdDb2dPolyline.h"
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

void simplify(const OdDbEntity& e, const Holds& holds, std::vector<OdDbEntityPtr>& into,
              int depth) {
  if (depth > OdLimits::kSimplifyDepth) return;
  std::vector<OdDbEntityPtr> pieces;
  try {
    if (auto* line = dynamic_cast<const OdDbPolyline*>(&e)) pieces.push_back(oldPolyline(*line));
    // A flat polyline may be known by its pieces, other curves only by points along them.
    if (pieces.empty() || !holds(*pieces[0])) {
      pieces.clear();
      if (e.explode(pieces) != eOk) pieces.clear();
    }
    if (pieces.empty())
      if (auto* curve = dynamic_cast<const OdDbCurve*>(&e))
        if (const OdDbEntityPtr line = sampled(*curve)) pieces.push_back(line);
  } catch (const OdError&) {
    return;
  }
  for (const OdDbEntityPtr& piece : pieces)
    if (holds(*piece))
      into.push_back(piece);
    else if (piece->isA() != e.isA())
      simplify(*piece, holds, into, depth + 1);
}

}  // namespace

std::vector<OdDbEntityPtr> OdDbSimplifier::operator()(const OdDbEntity& entity) {
  std::vector<OdDbEntityPtr> all;
  simplify(entity, holds_, all, 0);
  Count& count = counts_[entity.isA()->dxfName];
  ++count.all;
  if (all.empty()) ++count.lost;
  return all;
}

void OdDbSimplifier::report(OdDbDatabase& db) const {
  for (const auto& [name, count] : counts_) {
    if (count.all > count.lost)
      db.messages.push_back(QStringLiteral("%1 %2 saved as simpler entities: this release has none")
                                .arg(count.all - count.lost)
                                .arg(name));
    if (count.lost)
      db.messages.push_back(QStringLiteral("%1 %2 NOT saved: this release has nothing like it")
                                .arg(count.lost)
                                .arg(name));
  }
}
