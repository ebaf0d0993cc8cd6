/*
 * Turns an element into simpler ones by letting it draw itself. explode() sets the element's own
 * traits and starts the drawing; the geometry that comes back is built into lines, shapes, meshes
 * and texts. These pass through processElement(), which gives them their look and collects them in
 * parts_. Elements found within the element skip that step and are added as transformed copies
 * where possible. painter_ holds whichever element is drawing and the traits it began with, so
 * transferTraits() can tell what the drawing has changed since.
 */
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>

#include "dgn/source/DgDefsInternal.h"
#include "dgn/source/OdDgLimits.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/explode/OdDgShellFaces.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdGiTextStyle.h"

OdGiDrawDgnElementForExplode::OdGiDrawDgnElementForExplode(const OdDgGraphicsElement& source)
    : OdDgExplodeSink(source.database(), kOdGiForExplode), source_(source) {
  painter_.element = &source;
}

OdResult OdGiDrawDgnElementForExplode::explode(std::vector<OdDgElementPtr>& into) {
  parts_.clear();
  try {
    // The traits must be set before painter_ records them: parts compare theirs with this record,
    // and any difference counts as a change made while drawing.
    source_.setAttributes(vectorizer_.subEntityTraits());
    painter_.traits = traits();
    drawSource(vectorizer_);
  } catch (const OdError&) {
    // Half a drawing is of no use, so the parts made before the error go too, and the empty list
    // then yields eCannotExplodeEntity below.
    parts_.clear();
  }
  into.insert(into.end(), parts_.begin(), parts_.end());
  return parts_.empty() ? eCannotExplodeEntity : eOk;
}

// --- elements within the element

void OdGiDrawDgnElementForExplode::drawNested(const OdGiDrawable* drawable) {
  // What can't stand in a model, such as stored data or a definition, gives what it draws.
  const auto element = dynamic_cast<const OdDgGraphicsElement*>(drawable);
  if (!element || element->getElementType() == OdDgType::kSharedCellDefinition)
    return OdGiGeometrySimplifier::draw(drawable);
  // Nesting that goes too deep ends quietly here, while the parts made so far are kept.
  if (depth_ >= OdDgLimits::kElementDepth) return;
  // The depth alone doesn't bound the work, as an element that holds itself twice doubles at each
  // level. This count covers all levels together, and running out gives up the whole explosion
  // through the catch in explode().
  if (--nestedLeft_ < 0) throw OdError(eCannotExplodeEntity);
  // A whole copy would reach beyond the clip, so a clipped element is drawn into pieces instead.
  if (isClipping()) return drawClipped(*element);
  // The copy is transformed and the original stays untouched. It goes straight to addElement(), as
  // it has its own symbology and mustn't take the painter's.
  const OdDgElementPtr copy = element->clone();
  if (copy->transformBy(toWorld()) == eOk) return addElement(copy);

  // An element that refuses the transformation is exploded, and its parts are tried one by one.
  // They still lack toWorld(), which each gets in its own call.
  const QScopedValueRollback<int> deeper(depth_, depth_ + 1);
  std::vector<OdDgElementPtr> parts;
  if (element->explode(parts) != eOk) return;
  for (const OdDgElementPtr& part : parts) drawNested(part.get());
}

void OdGiDrawDgnElementForExplode::drawClipped(const OdDgGraphicsElement& element) {
  OdGiSubEntityTraits& current = vectorizer_.subEntityTraits();
  const OdGiSavedTraits saved(current);
  // The nested element starts from fresh traits, so that nothing its container has set shows in
  // its parts.
  current.setAll(vectorizer_.freshTraits);
  if (element.setAttributes(current) & OdGiDrawable::kInvisible) return;
  // The painter changes only after setAttributes(), so that the recorded traits are those of the
  // nested element. The container's come back at the end of the scope, even when the drawing
  // throws.
  const QScopedValueRollback<Painter> painting(painter_, {&element, traits()});
  drawWithTraitsSet(element);
}

// --- the look of the parts

void OdGiDrawDgnElementForExplode::processElement(const OdDgGraphicsElementPtr& part,
                                                  bool applyTransform) {
  if (applyTransform && !toWorld().isIdentity() && part->transformBy(toWorld()) != eOk) return;
  transferTraits(*part);
  // The conversion to the source's form, 3D or 2D, comes last, on the part with its traits already
  // set.
  addElement(part->convertTo(source_.is3dElement()));
}

void OdGiDrawDgnElementForExplode::addWithThickness(const OdDgGraphicsElementPtr& part) {
  if (source_.is3dElement() && part->getElementType() != OdDgType::kEllipse)
    part->setThickness(traits().thickness);
  processElement(part, false);
}

// Starts from the painter's symbology and replaces only what differs from its recorded traits. An
// untouched color thus keeps the painter's index and isn't looked up again from its RGB value. A
// layer that can't be opened leaves the painter's level in place, a linetype that can't be opened
// gives style 0.
void OdGiDrawDgnElementForExplode::transferTraits(OdDgGraphicsElement& part) const {
  const OdGiTraits &t = traits(), &own = painter_.traits;
  const int type = part.getElementType();
  part.copySymbologyFrom(*painter_.element);
  if (t.layer != own.layer)
    if (const auto level = OdDgElementId::from(t.layer).open<OdDgTableRecord>())
      part.setLevelEntryId(level->getEntryId());
  if (source_.database() && !(t.color == own.color))
    part.setColorIndex(getColorIndexByRgb(source_.database(), t.color));
  if (t.lineWeight != own.lineWeight) part.setLineWeight(lineWeightToDgnWeight(t.lineWeight));
  if (t.linetype != own.linetype) {
    const auto style = OdDgElementId::from(t.linetype).open<OdDgTableRecord>();
    part.setLineStyleEntryId(style ? style->getEntryId() : 0);
  }

  // The traits' scale holds that of the model, which the part will get again.
  if (odDgIsCustomLineStyle(part.getLineStyleEntryId()) && own.linetypeScale != 0 &&
      std::fabs(t.linetypeScale / own.linetypeScale - 1) > kGeTol &&
      odDgIsOneOf(type,
                  {OdDgType::kLine, OdDgType::kLineString, OdDgType::kArc, OdDgType::kShape})) {
    const auto given = painter_.element->findLinkage<OdDgLineStyleModificationLinkage>();
    const double ownScale = given ? given->getScale() : 1;
    auto linkage = part.findLinkage<OdDgLineStyleModificationLinkage>();
    if (!linkage) linkage = odNew<OdDgLineStyleModificationLinkage>();
    // Only the ratio of the scales counts, which cancels the model's share. With a model scale of
    // 3 and an own scale of 2, the painter has 6; if the drawing raises that to 12, the part gets
    // 2 * 12 / 6 = 4, and the model makes it 12 again.
    linkage->setScale(ownScale * t.linetypeScale / own.linetypeScale);
    part.replaceLinkage(linkage.get());
  }

  const OdDgElementId material = OdDgElementId::from(t.material);
  if (odDgIsOneOf(type, {OdDgType::kShape, OdDgType::kMesh}) && material.open<OdDgTableRecord>())
    part.setMaterial(material);
}

// --- lines and areas

void OdGiDrawDgnElementForExplode::polylineOut(int count, const OdGePoint3d* points) {
  if (count < 2) return;
  if (count == 2) {
    const auto line = odNewInForm<OdDgLine>(true);
    line->setStartPoint(points[0]);
    line->setEndPoint(points[1]);
    return addWithThickness(line);
  }
  const auto line = odNewInForm<OdDgLineString>(true);
  for (int i = 0; i < count; ++i) line->addVertex(points[i]);
  addWithThickness(line);
}

void OdGiDrawDgnElementForExplode::polygonOut(int count, const OdGePoint3d* points) {
  // A closing point that repeats the first is dropped: five points around a rectangle give four
  // vertices. The test for more than three leaves at least a triangle.
  if (count > 3 && points[0].isEqualTo(points[count - 1])) --count;
  if (count < 3) return;
  const auto shape = odNewInForm<OdDgShape>(true);
  for (int i = 0; i < count; ++i) shape->addVertex(points[i]);
  const OdGiTraits& t = traits();
  if (source_.database() && t.drawFlags & t.kFillInSecondaryColor)
    shape->setFillColorLinkage(getColorIndexByRgb(source_.database(), t.secondaryColor));
  processElement(shape, false);
}

void OdGiDrawDgnElementForExplode::curveOut(const OdGeCurve3d& curve) {
  if (const auto element = OdDgCurveElement::createFromGeCurve(curve))
    addWithThickness(element);
  else
    OdGiGeometrySimplifier::curveOut(curve);
}

// Within what the size of the coordinates leaves of their precision.
static bool isPlane(const std::vector<OdGePoint3d>& corners) {
  if (corners.size() < 4) return true;
  OdGeVector3d normal = (corners[2] - corners[0]).cross(corners[3] - corners[1]);
  // Parallel diagonals span no normal, and such a face counts as plane.
  if (!normal.normalizeSafe()) return true;
  const double tolerance = std::max(1e-6, corners[0].asVector().length() * 1e-12);
  return std::fabs((corners[1] - corners[0]).dot(normal)) <= tolerance;
}

// Takes the three bytes from the highest down, each as a share of 255: 0xFF8000 gives (1, 0.502,
// 0).
static OdGeVector3d partsOfColor(uint32_t rgb) {
  return OdGeVector3d(rgb >> 16 & 255, rgb >> 8 & 255, rgb & 255) / 255;
}

void OdGiDrawDgnElementForExplode::shellOut(int count, const OdGePoint3d* points, int faceListSize,
                                            const int* faceList, const OdGiEdgeData* edges,
                                            const OdGiFaceData* faceData,
                                            const OdGiVertexData* vertices) {
  // Empty data stand in for what wasn't given, so the size checks in addLoop also cover the
  // missing arrays.
  const OdGiEdgeData noEdgeData;
  const OdGiVertexData noVertexData;
  const OdGiEdgeData& ofEdge = edges ? *edges : noEdgeData;
  const OdGiVertexData& ofVertex = vertices ? *vertices : noVertexData;
  OdDgMeshFaceLoops::Faces all;
  // Color indices of edges come before their true colors, and these before the colors of vertices.
  // addLoop tests in the same order, which has to stay in step with these flags.
  all.useColorIndices = !ofEdge.colors.empty();
  all.useDoubleColors =
      !all.useColorIndices && !(ofEdge.trueColors.empty() && ofVertex.trueColors.empty());
  all.useNormals = !ofVertex.normals.empty();
  const auto addLoop = [&](const OdDgShellFaces::Corner* corners, size_t size) {
    auto& loop = all.loops.emplace_back(size);
    for (size_t i = 0; i < size; ++i) {
      const size_t edge = corners[i].edge, vertex = size_t(corners[i].vertex);
      loop[i].pointIndex = corners[i].vertex;
      loop[i].edgeVisible = corners[i].isEdgeSeen;
      if (edge < ofEdge.colors.size())
        loop[i].colorIndex = ofEdge.colors[edge];
      else if (edge < ofEdge.trueColors.size())
        loop[i].doubleColor = partsOfColor(ofEdge.trueColors[edge]);
      else if (vertex < ofVertex.trueColors.size())
        loop[i].doubleColor = partsOfColor(ofVertex.trueColors[vertex]);
      if (vertex < ofVertex.normals.size()) loop[i].normal = ofVertex.normals[vertex];
    }
  };

  OdDgShellFaces face(count, faceListSize, faceList, edges);
  while (face.next()) {
    if (face.loopSizes.empty()) continue;
    // Only a shell that consists of one simple, plane face without edge or face data becomes a
    // shape. Once a loop has been stored, the rest has to join the mesh.
    if (all.loops.empty() && face.isLast() && face.isSimple() && !edges && !faceData) {
      std::vector<OdGePoint3d> corners;
      for (const auto& corner : face.corners) corners.push_back(points[corner.vertex]);
      if (isPlane(corners)) return polygonOut(int(corners.size()), corners.data());
    }
    if (face.loopSizes.size() == 1) {
      addLoop(face.corners.data(), face.corners.size());
      continue;
    }
    // A face with several loops has holes, which one mesh loop can't express, so it goes in as
    // triangles, three corners each.
    const auto triangles = face.triangles(points);
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) addLoop(&triangles[i], 3);
  }
  if (all.loops.empty()) return;
  // All points go in, even those no face uses, as pointIndex counts by their places in the given
  // array.
  for (int i = 0; i < count; ++i) all.points.append(points[i]);
  const auto result = odNew<OdDgMeshFaceLoops>();
  result->setFaces(all);
  processElement(result, false);
}

// The data of a grid's edges are in another order than those of a shell.
void OdGiDrawDgnElementForExplode::mesh(int rows, int columns, const OdGePoint3d* points,
                                        const OdGiEdgeData*, const OdGiFaceData*,
                                        const OdGiVertexData*) {
  // Only its presence matters: shellOut() makes no shape when it gets face data, so a grid of a
  // single cell stays a mesh.
  const OdGiFaceData neverAShape;
  OdGiGeometrySimplifier::mesh(rows, columns, points, nullptr, &neverAShape, nullptr);
}

// --- texts

uint32_t OdGiDrawDgnElementForExplode::fontNumberOf(const OdGiTextStyle& style) const {
  if (!source_.database()) return 0;
  OdString name = style.isShapeFont() ? style.fileName : style.typeface;
  if (name.isEmpty() && source_.is3dElement()) name = style.bigFontFileName;
  // Leaves the bare name to search for: "fonts\txt.shx" becomes "txt". A name that is nothing but
  // an ending stays as it is. Without a match the number is 0.
  name = name.replace('\\', '/').section('/', -1);
  for (const char* ending : {".shx", ".ttf"})
    if (name.size() > 4 && name.endsWith(ending, Qt::CaseInsensitive)) name.chop(4);
  const auto font = source_.database()->getFontTable()->getFontByName(name);
  return font ? font->getNumber() : 0;
}

void OdGiDrawDgnElementForExplode::textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
                                           const OdGeVector3d& direction, const OdString& letters,
                                           bool raw, const OdGiTextStyle* given) {
  OdString string = withoutTrailingSpace(letters);
  // The place arrives in the world, the style's sizes as they were drawn.
  const OdGeMatrix3d toModel = toWorld().inverse();
  const auto place = placeText(toModel * position, toModel * normal, toModel * direction);
  if (string.isEmpty() || !place) return;
  const OdGiTextStyle style = given ? *given : OdGiTextStyle();
  // The width scale works on top of the height's. A text size of 2 with a height scale of 3 gives
  // a height of 6; a width factor of 0.8 and a width scale of 0.5 then give a length multiplier of
  // 2.4.
  const double height = style.textSize * place->heightScale;
  const auto text = odNewInForm<OdDgText>(true);
  text->setDatabase(source_.database());
  text->setOrigin(position);
  text->setAxes(rotationFromAxes(direction, place->normal.cross(direction)));
  text->setHeightMultiplier(height);
  text->setLengthMultiplier(height * style.widthFactor * place->widthScale);
  if (style.obliquingAngle != 0) text->setSlant(style.obliquingAngle);
  if (style.underlined) text->setUnderlineFlag(true);
  text->setBackwardsFlag(style.backwards);
  text->setUpsideDownFlag(style.upsideDown);
  text->setFontEntryId(fontNumberOf(style));
  // Doubles each pair of percent signs, so "50%%" is stored as "50%%%%".
  if (raw && !source_.is3dElement()) string.replace("%%", "%%%%");
  text->setText(string);
  addWithThickness(text);
}
