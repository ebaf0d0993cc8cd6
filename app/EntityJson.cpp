/*
 * Turns an entity into one JSON object: writeEntity opens it, writes what all entities share, lets
 * writeGeometry add the keys for the type, and closes it. The helpers put their keys into the
 * object that is already open and leave as many brackets open as they found. Simple geometry goes
 * through writeShape, which hatches also use for their boundaries. The casts aren't checked at run
 * time; they rest on the type that was tested just before.
 */
#include "app/EntityJson.h"

#include "app/JsonWriter.h"
#include "host/document/RDocument.h"
#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"

namespace {

// The cast is unchecked: call it only where getShapeType() has told the class.
template <class Shape>
const Shape& as(const RShape& shape) {
  return static_cast<const Shape&>(shape);
}

void writePolyline(JsonWriter& json, const RPolyline& polyline) {
  json.put("points", polyline.getVertices()).put("closed", polyline.isClosed());
  const int count = polyline.countVertices();
  if (polyline.hasArcSegments()) {
    // One bulge for each vertex, in the order of "points", so that a reader can match them by
    // index. Without arcs the key is left out.
    json.key("bulges").begin('[');
    for (int i = 0; i < count; ++i) json.value(polyline.getBulgeAt(i));
    json.end(']');
  }
  if (polyline.hasWidths()) {
    json.key("widths").begin('[');
    for (int i = 0; i < count; ++i) {
      // A pair for each vertex: the width at the start and at the end of the segment that begins
      // there.
      json.value(QList<double>{polyline.getStartWidthAt(i), polyline.getEndWidthAt(i)});
    }
    json.end(']');
  }
}

void writeShape(JsonWriter& json, const RShape& shape) {
  // Writes only the keys, not the braces or the name of the shape. A type without a case here
  // would add nothing and still leave valid JSON.
  switch (shape.getShapeType()) {
    case RShape::Point:
      json.put("point", shape.getStartPoint());
      break;
    case RShape::Line:
      json.put("points", QList<RVector>{shape.getStartPoint(), shape.getEndPoint()});
      break;
    case RShape::XLine:
    case RShape::Ray:
      json.put("point", as<RXLine>(shape).getBasePoint())
          .put("direction", as<RXLine>(shape).getDirectionVector());
      break;
    case RShape::Circle:
      json.put("center", as<RCircle>(shape).getCenter())
          .put("radius", as<RCircle>(shape).getRadius());
      break;
    case RShape::Arc: {
      const RArc& arc = as<RArc>(shape);
      json.put("center", arc.getCenter())
          .put("radius", arc.getRadius())
          .put("angles", QList<double>{arc.getStartAngle(), arc.getEndAngle()})
          .put("reversed", arc.isReversed());
      break;
    }
    case RShape::Ellipse: {
      const REllipse& ellipse = as<REllipse>(shape);
      json.put("center", ellipse.getCenter())
          .put("major", ellipse.getMajorPoint())
          .put("ratio", ellipse.getRatio())
          .put("params", QList<double>{ellipse.getStartParam(), ellipse.getEndParam()})
          .put("reversed", ellipse.isReversed());
      break;
    }
    case RShape::Spline: {
      const RSpline& spline = as<RSpline>(shape);
      json.put("degree", spline.getDegree())
          .put("periodic", spline.isPeriodic())
          .put("points", spline.getControlPoints())
          .put("knots", spline.getActualKnotVector());
      // Fit points come on top of the control points, not in their place.
      if (spline.hasFitPoints()) json.put("fit", spline.getFitPoints());
      break;
    }
    case RShape::Polyline:
      writePolyline(json, as<RPolyline>(shape));
      break;
  }
}

const char* shapeName(RShape::Type type) {
  // Indexed by the value of RShape::Type, so the order has to be that of the enum, and a new type
  // needs its name here.
  static const char* const names[] = {"Point",  "Line",    "XLine",  "Ray",     "Arc",
                                      "Circle", "Ellipse", "Spline", "Polyline"};
  return names[type];
}

void writeText(JsonWriter& json, const RTextBasedData& text) {
  // Both tables are indexed by enum values and have to keep their order. The two words are joined
  // by a space: indexes 1 and 2 give "center base".
  static const char* const hAligns[] = {"left", "center", "right", "aligned", "middle", "fit"};
  static const char* const vAligns[] = {"top", "middle", "base", "bottom"};
  json.put("text", text.getText())
      .put("plain", text.getPlainText())
      .put("point", text.getAlignmentPoint())
      .put("height", text.getTextHeight())
      .put("angle", text.getAngle())
      .put("font", text.getFontName())
      .put("align", QString("%1 %2").arg(hAligns[text.getHAlign()], vAligns[text.getVAlign()]));
  // A missing "xscale" means 1, and a missing "width" means that none above 0 is set.
  if (text.getXScale() != 1) json.put("xscale", text.getXScale());
  if (text.getTextWidth() > 0) json.put("width", text.getTextWidth());
}

void writeDimension(JsonWriter& json, const RDimensionData& dimension) {
  json.put("text", dimension.getMeasurement())
      .put("value", dimension.getMeasuredValue())
      .put("textpoint", dimension.getTextPosition())
      .put("points", dimension.getPoints());
}

// "loops" is an array of arrays: one for each loop, holding an object for each shape in it.
void writeHatch(JsonWriter& json, const RHatchData& hatch) {
  json.put("solid", hatch.isSolid())
      .put("pattern", hatch.getPatternName())
      .put("scale", hatch.getScale())
      .put("angle", hatch.getAngle())
      .key("loops")
      .begin('[');
  for (const RHatchData::Loop& loop : hatch.getBoundary()) {
    json.begin('[');
    for (const auto& shape : loop) {
      // The QString is needed: a bare const char* would rather convert to bool than to QString,
      // and the name would come out as true.
      json.begin('{').put("shape", QString(shapeName(shape->getShapeType())));
      writeShape(json, *shape);
      json.end('}');
    }
    json.end(']');
  }
  json.end(']');
}

void writeBlockReference(JsonWriter& json, const RBlockReferenceData& reference) {
  json.put("name", reference.getReferencedBlockName())
      .put("point", reference.getPosition())
      .put("scale", reference.getScaleFactors())
      .put("rotation", reference.getRotation());
  // Only an array of references has these keys. One column and one row is the plain case, and
  // there the spacing would say nothing.
  if (reference.getColumnCount() > 1 || reference.getRowCount() > 1) {
    json.put("columns", reference.getColumnCount())
        .put("rows", reference.getRowCount())
        .put("spacing", QList<double>{reference.getColumnSpacing(), reference.getRowSpacing()});
  }
}

// Unchecked like as(): the caller has to know the class from getType(). It returns a reference
// into the entity, valid no longer than the entity is.
template <class Entity>
const auto& dataOf(const REntity& entity) {
  return static_cast<const Entity&>(entity).getData();
}

// The switch names its types and has no default, so that a compiler which checks enums can point
// out a type that was forgotten.
void writeGeometry(JsonWriter& json, const REntity& entity) {
  switch (entity.getType()) {
    case RObject::Point:
    case RObject::Line:
    case RObject::XLine:
    case RObject::Ray:
    case RObject::Arc:
    case RObject::Circle:
    case RObject::Ellipse:
    case RObject::Solid:
    case RObject::Trace:
    case RObject::Face:
    case RObject::Spline:
    case RObject::Polyline:
    case RObject::Leader:
      // The keys follow from the shape and not from the entity type, so a solid or a leader reads
      // like whatever shape castToShape() gives for it. That pointer must not be null here.
      return writeShape(json, *entity.castToShape());
    case RObject::Attribute: {
      const RAttributeData& attribute = dataOf<RAttributeEntity>(entity);
      // The keys of its own come first, then those that it shares with other texts.
      json.put("tag", attribute.getTag()).put("invisible", attribute.isInvisible());
      return writeText(json, attribute);
    }
    case RObject::AttributeDefinition: {
      const RAttributeDefinitionData& definition = dataOf<RAttributeDefinitionEntity>(entity);
      json.put("tag", definition.getTag()).put("prompt", definition.getPrompt());
      return writeText(json, definition);
    }
    case RObject::Text:
      return writeText(json, dataOf<RTextEntity>(entity));
    case RObject::Hatch:
      return writeHatch(json, dataOf<RHatchEntity>(entity));
    case RObject::BlockReference:
      return writeBlockReference(json, dataOf<RBlockReferenceEntity>(entity));
    case RObject::Image: {
      const RImageData& image = dataOf<RImageEntity>(entity);
      json.put("file", image.getFileName())
          .put("point", image.getInsertionPoint())
          .put("u", image.getUVector())
          .put("v", image.getVVector())
          .put("pixels", QList<int>{image.getPixelWidth(), image.getPixelHeight()});
      return;
    }
    case RObject::Viewport: {
      const RViewportData& viewport = dataOf<RViewportEntity>(entity);
      json.put("center", viewport.center)
          .put("size", QList<double>{viewport.width, viewport.height})
          .put("scale", viewport.scale)
          .put("rotation", viewport.rotation)
          .put("viewcenter", viewport.viewCenter)
          .put("viewtarget", viewport.viewTarget);
      return;
    }
    case RObject::DimAligned:
    case RObject::DimRotated:
    case RObject::DimRadial:
    case RObject::DimDiametric:
    case RObject::DimOrdinate:
    case RObject::DimAngular:
      // All kinds of dimension share one set of keys; "type", written by writeEntity, tells them
      // apart.
      return writeDimension(json, dataOf<RDimensionEntity>(entity));
    case RObject::DocumentVariables:
    case RObject::Layer:
    case RObject::Linetype:
    case RObject::Block:
    case RObject::Layout:
    case RObject::View:
    case RObject::TypeCount:
      return;  // no entities
  }
}

}  // namespace

// The writer may be in an array or at its start; the object takes its comma by itself.
void writeEntity(JsonWriter& json, const REntity& entity) {
  // The names of layer, block and linetype are looked up in the document, so the entity has to
  // belong to one.
  const RDocument& document = *entity.getDocument();
  json.begin('{')
      .put("type", RObject::getTypeName(entity.getType()))
      .put("layer", document.getLayerName(entity.getLayerId()))
      .put("block", document.getBlockName(entity.getBlockId()))
      .put("color", entity.getColor().name())
      .put("linetype", document.getLinetypeName(entity.getLinetypeId()))
      .put("lineweight", int(entity.getLineweight()))
      .put("handle", QString::number(entity.getHandle(), 16).toUpper());
  // Written only when true, so a missing key means visible.
  if (entity.getData().isHidden()) json.put("hidden", true);
  writeGeometry(json, entity);
  json.end('}');
}
