/*
 * Wraps database objects as drawables for a vectorizer. openDrawable picks a wrapper by the kind
 * of object: Linetype supplies dashes, Entity supplies traits and geometry, and Block draws its
 * entities through Entity in turn. The wrappers hold references, not copies, so the database
 * objects must outlive them.
 */
#include "kit/database/OdGiContextForDbDatabase.h"

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDgnLSDraw.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

namespace {

struct Linetype : OdGiDrawable {
  explicit Linetype(const OdDbLinetypeTableRecord& of) : record(of) {}
  const OdDbLinetypeTableRecord& record;

  uint32_t setAttributes(OdGiSubEntityTraits& traits) const override {
    uint32_t flags = 0;
    const auto styles = OdDbDgnLSPE::cast(&record);
    // Styles attached to the record come first; when they set the traits, the plain dashes are not
    // added on top.
    if (styles && styles->setAttributes(record, flags, traits)) return flags;
    if (const auto plain = OdGiLinetypeTraits::cast(&traits)) {
      // Only the lengths are passed on here. A record without dashes is reported as continuous
      // below.
      for (const auto& dash : record.dashes()) plain->dashes.emplace_back().length = dash.length;
      plain->patternLength = record.patternLength();
    }
    return record.dashes().empty() ? kOdGiLinetypeContinuous : flags;
  }
};

// Copies the polyline with its bulges and widths, which a plain list of points would lose. A bulge
// of 0 is a straight segment and 1 a half circle.
OdGiPolyline plineOf(const OdDbPolyline& from) {
  OdGiPolyline line;
  for (int i = 0; i < from.numVerts(); ++i) {
    OdGiPolyline::Vertex& v = line.vertices.emplace_back();
    v.point = from.getPoint2dAt(i);
    v.bulge = from.getBulgeAt(i);
    from.getWidthsAt(i, v.startWidth, v.endWidth);
  }
  line.closed = from.isClosed();
  line.normal = from.normal();
  line.elevation = from.elevation();
  line.thickness = from.thickness();
  return line;
}

struct Entity : OdGiDrawable {
  explicit Entity(const OdDbEntity& of) : entity(of) {}
  const OdDbEntity& entity;

  uint32_t setAttributes(OdGiSubEntityTraits& target) const override {
    const auto* layer = entity.layerId().get<OdDbLayerTableRecord>();
    // ByLayer is resolved here, so the vectorizer gets the id of the layer's own line type.
    // Without a layer to ask, the entity's id is passed on as it is.
    const bool isByLayer = layer && odEqualNoCase(entity.linetype(), "ByLayer");
    OdGiTraits traits = target.get();
    traits.layer = entity.layerId().stub();
    traits.color = entity.color();
    traits.lineWeight = entity.lineWeight();
    traits.linetype = (isByLayer ? layer->linetypeObjectId() : entity.linetypeId()).stub();
    traits.linetypeScale = entity.linetypeScale();
    // With this flag the pattern runs on through the vertices instead of starting anew at each.
    if (const auto line = OdDbPolyline::cast(&entity); line && line->hasPlinegen())
      traits.drawFlags |= traits.kOneLinetypeForPolyline;
    target.setAll(traits);
    // The modifiers work on the target itself, so they must follow setAll, which would otherwise
    // overwrite them.
    if (const auto styles = OdDbDgnLSModifiersPE::cast(&entity))
      styles->applyModifiers(entity, target);
    return entity.isVisible() ? kNone : kInvisible;
  }

  bool worldDraw(OdGiWorldDraw& draw) const override {
    const auto curve = OdDbCurve::cast(&entity);
    const std::unique_ptr<OdGeCurve3d> line = curve ? curve->getGeCurve() : nullptr;
    // Entities that aren't curves, and curves that give no geometry, draw themselves.
    if (!line) return entity.worldDraw(&draw);
    // Exact shapes are tried first, so that the vectorizer can choose its own precision for them.
    // Any curve that is none of the kinds below is sampled into points at the end.
    if (const auto* arc = dynamic_cast<const OdGeEllipArc3d*>(line.get())) {
      draw.geometry().ellipArc(*arc);
      return true;
    }
    if (const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(line.get())) {
      draw.geometry().nurbs(*spline);
      return true;
    }
    if (const auto polyline = OdDbPolyline::cast(&entity)) {
      draw.geometry().pline(plineOf(*polyline));
      return true;
    }
    OdGePoint3dArray points;
    // The permitted deviation comes from the vectorizer, so a finer one gives more points.
    line->samplePoints(draw.deviation(kOdGiCurveDeviation, {}), points);
    const OdGeVector3d normal = entity.normal();
    draw.geometry().polyline(points.size(), points.getPtr(), &normal);
    return true;
  }
};

struct Block : OdGiDrawable {
  explicit Block(const OdDbBlockTableRecord& of) : block(of) {}
  const OdDbBlockTableRecord& block;

  bool worldDraw(OdGiWorldDraw& draw) const override {
    // Each entity gets its own wrapper, so its traits are set before its geometry is drawn.
    block.forEachEntity([&draw](const OdDbEntity& e) { draw.geometry().draw(odNew<Entity>(e)); });
    return true;
  }
};

}  // namespace

OdGiDrawablePtr OdGiContextForDbDatabase::openDrawable(OdGiId stub) {
  // The id is only a stub pointer passed without its type; the casts restore the type so that the
  // object can be looked up.
  const OdDbObjectId id(static_cast<OdDbStub*>(const_cast<void*>(stub)));
  if (const auto* linetype = id.get<OdDbLinetypeTableRecord>()) return odNew<Linetype>(*linetype);
  if (const auto* entity = id.get<OdDbEntity>()) return odNew<Entity>(*entity);
  if (const auto* block = id.get<OdDbBlockTableRecord>()) return odNew<Block>(*block);
  return nullptr;
}
