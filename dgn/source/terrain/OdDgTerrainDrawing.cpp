// What a terrain shows of its surface, part by part.
#include <algorithm>
#include <optional>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/terrain/OdDgTerrainContourDrawing.h"
#include "dgn/source/terrain/OdDgTerrainText.h"
#include "kit/graphics/OdFont.h"

namespace {

using Options = OdDgTerrainOptions;
using Marks = OdDgTerrainMarkOptions;
using FeatureType = OdDgTerrainFeatureType;

// Placements may flatten a terrain.
OdGeVector3d directionOf(OdGeVector3d v) { return v.normalizeSafe(0) ? v : OdGeVector3d::kZAxis; }

// Where water runs on a triangle.
struct Slope {
  // A point of the triangle and two directions at right angles: down lies in its plane, normal
  // stands on it.
  OdGePoint3d centre;
  OdGeVector3d down, normal;

  // Worked out from the other two, so after a transformation it is square to the transformed ones.
  // Seen from the tip of the normal, it points to the left of down.
  OdGeVector3d across() const { return normal.cross(down); }
  Slope transformed(const OdGeMatrix3d& m) const {
    return {m * centre, directionOf(m * down), directionOf(m * normal)};
  }
};

// None for a triangle without a direction to run in: one that is level within kGeTol, or one whose
// normal has no horizontal part.
std::optional<Slope> slopeOf(const OdGePoint3d& a, const OdGePoint3d& b, const OdGePoint3d& c) {
  if (std::fabs(a.z - b.z) <= kGeTol && std::fabs(a.z - c.z) <= kGeTol) return {};
  const OdGeVector3d normal = odDgTriangleNormal(a, b, c);
  // This is the horizontal direction in the triangle, and the normal crossed with it points
  // downhill, whichever side the normal is on. For ground that falls towards +x at 45 degrees the
  // normal is (0.71, 0, 0.71), level becomes (0, -1, 0) and down (0.71, 0, -0.71).
  OdGeVector3d level = normal.cross(OdGeVector3d::kZAxis);
  if (!level.normalizeSafe()) return {};
  return Slope{a + ((b - a) + (c - a)) / 3, normal.cross(level), normal};
}

// Lives for one call of worldDrawOwn and holds references to the terrain, its control element and
// the draw object, so it must not outlast them. The terrain has to be in a database. The vertices
// are moved into the model once, in the constructor, and serve all parts.
class Drawing {
 public:
  Drawing(const OdDgTerrain& terrain, const OdDgTerrainControlElement& control, OdGiWorldDraw& draw)
      : terrain_(terrain),
        control_(control),
        database_(*terrain.database()),
        draw_(draw),
        traits_(draw.subEntityTraits()),
        context_(dgContextFromTraits(traits_)),
        placement_(terrain.getPlacement()),
        vertices_(placed(control.getVertexArray())) {}

  void drawPart(const Options& options);

 private:
  // Takes the points by value, so the arrays that the control element keeps stay unplaced.
  OdGePoint3dArray placed(OdGePoint3dArray points) const {
    for (OdGePoint3d& p : points) p = placement_ * p;
    return points;
  }
  bool applyOptionSymbology(const Options& options);
  void applyMaterial(OdDgElementId id);
  void drawTriangles(const OdDgTerrainOptionsTriangles& options);
  void drawPoints(const OdGePoint3dArray& points, const Options& options);
  void drawLine(const OdDgVertexIndices& indices);
  void drawFeatures(FeatureType type);
  void drawFlowArrows(const Marks& options);
  void drawContours(const OdDgTerrainContourOptions& options);
  OdDgSharedCellDefinitionPtr findCell(const Marks& options) const;
  void drawCell(const OdDgSharedCellDefinition& cell, const OdGeMatrix3d& placement);
  OdGiTextStyle styleOfArrows(double height) const;

  const OdDgTerrain& terrain_;
  const OdDgTerrainControlElement& control_;
  OdDgDatabase& database_;
  OdGiWorldDraw& draw_;
  OdGiSubEntityTraits& traits_;
  OdGiContextForDgDatabase* const context_;  // may be null
  // Has to be declared before vertices_: members are initialized in the order of their
  // declaration, and placed() reads this one for the next.
  const OdGeMatrix3d placement_;
  const OdGePoint3dArray vertices_;
  OdDgLevelTableRecordPtr level_;  // of the part that is drawn
};

// Draws one part, or nothing if it is off, its level is hidden or the drawing was aborted. The
// casts rely on the type to tell the class of the options, so a new type needs its case here and
// its place in the list of worldDrawOwn.
void Drawing::drawPart(const Options& options) {
  if (!options.getOnFlag() || draw_.regenAbort()) return;
  // Each part sets colour, level and transparency anew; what it sets must not reach the next one.
  const OdGiSavedTraits saved(traits_);
  if (!applyOptionSymbology(options)) return;
  switch (options.getType()) {
    case Options::kTriangles:
      return drawTriangles(static_cast<const OdDgTerrainOptionsTriangles&>(options));
    case Options::kTriangleVertices:
      return drawPoints(vertices_, options);
    case Options::kSourceVertices:
      return drawPoints(placed(control_.getSourceVertexPoints()), options);
    case Options::kLowPoints: {
      const auto& low = static_cast<const OdDgTerrainOptionsLowPoints&>(options);
      // The control element searches its unplaced surface, so the threshold counts in that
      // surface's units and the results are placed afterwards.
      return drawPoints(placed(control_.getLowPoints(low.getLowPointThreshold())), options);
    }
    case Options::kHighPoints:
      return drawPoints(placed(control_.getHighPoints()), options);
    case Options::kSourceBreakLine:
      return drawFeatures(FeatureType::kBreakLine);
    case Options::kSourceHole:
      return drawFeatures(FeatureType::kHole);
    case Options::kSourceVoid:
      return drawFeatures(FeatureType::kVoid);
    case Options::kSourceIsland:
      return drawFeatures(FeatureType::kIsland);
    case Options::kSourceContour:
      return drawFeatures(FeatureType::kContour);
    case Options::kSourceBoundary:
      // The boundary is a list of vertex indices, like that of a feature, so it can share
      // drawLine, which looks up placed points.
      return drawLine(control_.getBoundary());
    case Options::kFlowArrows:
      return drawFlowArrows(static_cast<const Marks&>(options));
    case Options::kMinorContour:
    case Options::kMajorContour:
      return drawContours(static_cast<const OdDgTerrainContourOptions&>(options));
  }
}

// Answers whether the part is to be seen.
bool Drawing::applyOptionSymbology(const Options& options) {
  const uint32_t entryId = options.getLevelEntryId();
  const OdDgShownLevel* shown = context_ ? context_->findShownLevel(entryId) : nullptr;
  // A level that the context shows goes before the one in the database's own table, and it also
  // decides the visibility below.
  level_ = shown ? shown->record.open<OdDgLevelTableRecord>()
                 : database_.getLevelTable()->openRecord(entryId);
  traits_.set(&OdGiTraits::layer, level_ ? level_->elementId() : OdDgElementId());
  odDgApplyTerrainLook(
      terrain_, {options.getLineStyleEntryId(), options.getLineWeight(), options.getColorIndex()},
      level_, traits_);
  const OdDgViewPtr view = context_ ? context_->openView() : nullptr;
  if (view && view->getShowTransparencyFlag()) {
    constexpr uint32_t kByAlpha = 2u << 24;
    const double opacity = std::clamp(1 - options.getTransparency(), 0.0, 1.0);
    // The byte at the bottom holds the opacity, not the transparency: 0.25 gives 0.75 * 255, cut
    // to 191, and the whole value is 0x020000BF. Without the clamp, a value outside 0 to 1 would
    // not fit the byte.
    traits_.set(&OdGiTraits::transparency, kByAlpha | uint32_t(opacity * 255));
  }
  // A part without a level can't be hidden by one. Otherwise the level as the context shows it
  // decides; failing that, both the level itself and the view, if there is one, must let it be
  // seen.
  if (!level_ || (context_ && context_->hiddenLevelsDrawn)) return true;
  if (shown) return shown->isVisible;
  return level_->isVisible() && (!view || view->isLevelVisible(*level_));
}

void Drawing::applyMaterial(OdDgElementId id) {
  // Set even if the record can't be opened; then just the mapping below is skipped.
  traits_.set(&OdGiTraits::material, id);
  const auto material = id.open<OdDgMaterialTableRecord>();
  OdGeExtents3d box;
  if (!material || terrain_.getGeomExtentsOwn(box) != eOk) return;
  OdDgMaterialMapSettings map = material->getMapSettings(OdDgMaterialPattern::kPatternMap);
  // A material without a pattern image takes its mapping from the bump settings.
  if (map.materialMap.fileName.isEmpty()) map = material->getBump();
  OdDgMaterialMapperInput frame;
  // A directional drape starts at the lowest corner of the extents, the other modes at their
  // middle: for extents from 0 to 10 that is 0 or 5 on each axis.
  frame.origin = map.mappingMode == OdDgMaterialPattern::kDirectionalDrape
                     ? box.min
                     : box.min + (box.max - box.min) / 2;
  frame.basePoint = frame.origin;
  setElementMapper(terrain_, draw_, frame);
}

void Drawing::drawTriangles(const OdDgTerrainOptionsTriangles& options) {
  if (const uint64_t material = options.getMaterialId())
    applyMaterial(database_.getElementId(material));
  std::vector<int> faces;
  for (uint32_t i = 0; i < control_.getTriangleCount(); ++i) {
    const OdDgTerrainTriangle t = control_.getTriangle(i);
    // The shell wants the number of corners before each face, so the triangle 4, 7, 9 adds 3, 4,
    // 7, 9. Hidden triangles are left out here, while their vertices stay, as the indices count
    // them.
    if (t.visible)
      faces.insert(faces.end(), {3, int(t.vertices[0]), int(t.vertices[1]), int(t.vertices[2])});
  }
  OdGiVertexData data;
  // One for each vertex, in the order of vertices_. Where the placement leaves nothing of a
  // normal, the z axis stands in.
  for (const OdGeVector3d& normal : control_.getVertexNormals())
    data.normals.push_back(directionOf(placement_ * normal));
  // The size of the list is the number of integers in it, four for a triangle, not the number of
  // faces.
  draw_.geometry().shell(vertices_.size(), vertices_.getPtr(), int(faces.size()), faces.data(),
                         nullptr, nullptr, &data);
}

// Null in the other display modes too, so the callers just test the pointer.
OdDgSharedCellDefinitionPtr Drawing::findCell(const Marks& options) const {
  if (options.getDisplayMode() != Marks::kCell) return nullptr;
  return database_.getSharedCellDefinitionTable()
      ->getAt(options.getCellName())
      .open<OdDgSharedCellDefinition>();
}

void Drawing::drawCell(const OdDgSharedCellDefinition& cell, const OdGeMatrix3d& placement) {
  if (context_ && !context_->mayDrawNested(false)) return;
  // The matrix on the right works first: the cell is brought to UORs, then placed. A table scale
  // of 0.1 makes it 10 times as large.
  const double toUors = 1 / database_.getSharedCellDefinitionTable()->getScale();
  const OdGiPushedTransform pushed(draw_.geometry(),
                                   placement * OdGeMatrix3d::scaling(OdGeScale3d(toUors)));
  draw_.geometry().draw(&cell);
}

void Drawing::drawPoints(const OdGePoint3dArray& points, const Options& anyOptions) {
  const auto& options = static_cast<const OdDgTerrainPointOptions&>(anyOptions);
  // Of the scale, x alone counts, for the cells as well as for the texts.
  const double size = terrain_.getUnitFactor() * options.getScale().x;
  const uint32_t mode = options.getDisplayMode();
  // With labels on, the bare points are left out and the labels stand for them.
  if (mode == Marks::kPlain && !options.getTextFlag())
    draw_.geometry().polypoint(points.size(), points.getPtr());
  if (const OdDgSharedCellDefinitionPtr cell = findCell(options))
    for (const OdGePoint3d& p : points)
      drawCell(*cell,
               OdGeMatrix3d::translation(p.asVector()) * OdGeMatrix3d::scaling(OdGeScale3d(size)));
  // Cells may have labels as well, so that mode goes on to the texts if the flag is set.
  if (mode != Marks::kCharacter && !options.getTextFlag()) return;

  const OdDgTerrainText text(terrain_, draw_, options.getTextStyleEntryId(), level_,
                             terrain_.getTextStyleUnit() * options.getScale().x);
  if (mode == Marks::kCharacter) {
    const OdString symbol(QChar(options.getSymbolCharacter()));
    // Text starts at its lower left corner, so a character 4 wide and 6 high is moved 2 to the
    // left and 3 down to sit centred on its point.
    const OdGeVector3d half(text.widthOf(symbol) / 2, text.height() / 2, 0);
    for (const OdGePoint3d& p : points) text.draw(symbol, p + text.offset() - half);
  }
  // The label is the elevation in the model, after the placement, with five decimals: 12.5 becomes
  // 12.50000 between prefix and suffix.
  if (options.getTextFlag())
    for (const OdGePoint3d& p : points)
      text.draw(options.getPrefix() + OdString::number(p.z, 'f', 5) + options.getSuffix(),
                p + text.offset());
}

void Drawing::drawLine(const OdDgVertexIndices& indices) {
  OdGePoint3dArray points;
  // Indices without a vertex are passed over and their neighbours joined: with 4 vertices, 0, 1,
  // 9, 3 is drawn as 0, 1, 3.
  for (uint32_t v : indices)
    if (v < uint32_t(vertices_.size())) points.append(vertices_[int(v)]);
  if (points.size() > 1) draw_.geometry().polyline(points.size(), points.getPtr());
}

void Drawing::drawFeatures(FeatureType type) {
  for (uint32_t i = 0; i < control_.getFeatureCount(); ++i) {
    const OdDgTerrainFeature feature = control_.getFeature(i);
    if (feature.getFeatureType() == type && !feature.isCorrupted())
      drawLine(feature.getVertexIndices());
  }
}

OdGiTextStyle Drawing::styleOfArrows(double height) const {
  OdGiTextStyle style;
  if (const auto font = database_.getFontTable()->getFontByName(
          database_.getHostAppServices().getDefaultFontName()))
    font->setFontOf(style, false, false);
  else
    style = OdGiContextForDgDatabase().getDefaultTextStyle();
  // Set last, because the fallback above replaces the whole style.
  style.textSize = height;
  return style;
}

void Drawing::drawFlowArrows(const Marks& options) {
  // The length of the plain arrows is divided by this scale.
  if (placement_.scale() == 0) return;
  const double size = options.getScale().x;
  const OdDgSharedCellDefinitionPtr cell = findCell(options);
  const OdGiTextStyle style = styleOfArrows(placement_.scale() * size);
  const OdString symbol(QChar(options.getSymbolCharacter()));
  const double width = OdFont::textExtents(symbol, style).ink.max.x;
  // The unplaced vertices, because a placement that flattens the terrain would make each triangle
  // level and leave no arrows. The slope is found first and then transformed.
  const OdGePoint3dArray& points = control_.getVertexArray();

  for (uint32_t i = 0; i < control_.getTriangleCount(); ++i) {
    const auto [a, b, c] = control_.getTriangle(i).vertices;
    const std::optional<Slope> own = slopeOf(points[int(a)], points[int(b)], points[int(c)]);
    if (!own) continue;
    const Slope slope = own->transformed(placement_);
    if (options.getDisplayMode() == Marks::kPlain) {
      // Divided by the scale because the placement multiplies by it again: with a size of 2 and a
      // scale of 1000, 0.002 becomes 2. The untransformed directions are used on purpose, so a
      // flattened terrain shortens its arrows too.
      const double length = size / placement_.scale();
      const OdGeVector3d back = placement_ * own->down * -length,
                         aside = placement_ * own->across() * length;
      const OdGePoint3d& tip = slope.centre;
      // The shaft ends at the centre of the triangle. From there the two barbs go back 0.3 of the
      // length and 0.2 to either side, so 3 and 2 for a length of 10.
      const OdGePoint3d lines[][2] = {{tip + back, tip},
                                      {tip, tip + back * 0.3 + aside * 0.2},
                                      {tip, tip + back * 0.3 - aside * 0.2}};
      for (const auto& line : lines) draw_.geometry().polyline(2, line);
    } else if (options.getDisplayMode() == Marks::kCharacter) {
      // Half the width back along the slope and half the height to the side, which centres the
      // character on the triangle while it reads downhill.
      const OdGePoint3d corner =
          slope.centre - slope.down * (width / 2) - slope.across() * (style.textSize / 2);
      draw_.geometry().text(corner, slope.normal, slope.down, symbol, false, &style);
    } else if (cell) {
      // The cell's x axis points downhill and its z axis along the normal.
      drawCell(*cell,
               OdGeMatrix3d::coordSystem(slope.centre, slope.down, slope.across(), slope.normal) *
                   OdGeMatrix3d::scaling(OdGeScale3d(terrain_.getUnitFactor() * size)));
    }
  }
}

void Drawing::drawContours(const OdDgTerrainContourOptions& options) {
  // Contours with a smoothing type beyond this one aren't drawn at all.
  if (options.getSmoothingType() > options.kByTangents2) return;
  // Needed for the minor contours too, which leave out the elevations of the major ones.
  const double major = terrain_.getOptions<OdDgTerrainOptionsMajorContour>().getInterval();
  OdArray<uint8_t> depressions;
  const OdArray<OdGePoint3dArray> contours =
      options.getType() == Options::kMajorContour
          ? control_.getMajorContours(vertices_, depressions, major)
          : control_.getMinorContours(vertices_, depressions, options.getInterval(), major);
  // One allowance for all the lines of this part, which depends on the size of the surface.
  size_t labelsLeft = OdDgLimits::contourLabels(control_.getTriangleCount());
  bool hasAllLabels = true;
  // The &= has to stay: unlike &&, it calls the function even after a label was left out, so the
  // remaining lines are still drawn. The depressions run parallel to the contours.
  for (int i = 0; i < contours.size() && !draw_.regenAbort(); ++i)
    hasAllLabels &=
        odDgDrawContour(terrain_, options, contours[i], depressions[i], draw_, labelsLeft);
  if (!hasAllLabels) control_.warn("has contours without their labels: there would be too many");
}

}  // namespace

uint32_t OdDgTerrain::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const uint32_t flags = OdDgGraphicsElement::setAttributesOwn(traits);
  const uint32_t style = getOptions<OdDgTerrainOptionsTriangles>().getDisplayStyleEntryId();
  // A style of 0 means none, and the trait is then set to the null id.
  const auto table = style && database() ? database()->getDisplayStyleTable() : nullptr;
  traits.set(&OdGiTraits::visualStyle, table ? table->getAt(style) : OdDgElementId());
  return flags;
}

bool OdDgTerrain::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgTerrainControlElementPtr control = openControl();
  // A terrain that names no control element is passed over in silence; the user is told if one is
  // named but can't be opened.
  if (control_ && !control && database())
    database()->getHostAppServices().warning("A terrain isn't shown: its surface is missing");
  if (!control) return true;
  Drawing drawing(*this, *control, draw);
  // The order of drawing, which isn't that of the type numbers: triangles first, then points,
  // source lines and arrows, and the contours at the end.
  for (const Options::Type type :
       {Options::kTriangles, Options::kTriangleVertices, Options::kSourceVertices,
        Options::kLowPoints, Options::kHighPoints, Options::kSourceBreakLine, Options::kSourceHole,
        Options::kSourceVoid, Options::kSourceIsland, Options::kSourceBoundary,
        Options::kSourceContour, Options::kFlowArrows, Options::kMinorContour,
        Options::kMajorContour})
    drawing.drawPart(*getOptions(type));
  return true;
}
