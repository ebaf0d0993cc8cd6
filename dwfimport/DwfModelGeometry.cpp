// What the opcodes of a W3D model draw.
#include <algorithm>

#include "dwfimport/DwfImporter.h"
#include "dwfimport/DwfModel.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/geometry/OdGeCurve3d.h"

namespace TD_DWF_IMPORT {

namespace {

using Output = DwfModel::Output;

// A handler that reads as the toolkit's own and hands the result to the model.
template <class Handler>
struct DD_TK : Handler {
  // The handler keeps a reference, so the model must outlive each toolkit that holds these
  // handlers.
  explicit DD_TK(DwfModel& m) : model(m) {}
  DwfModel& model;
};

// White, of which streams often fall short by one, is the colour that shows on any background.
OdCmColor toColor(const HsfColor& rgb) {
  // The darkest channel decides: 254, 255, 254 becomes index 7, while 255, 255, 253 keeps its RGB
  // value.
  constexpr uint8_t kWhite = 254;
  return std::min({rgb[0], rgb[1], rgb[2]}) >= kWhite ? OdCmColor::index(7)
                                                      : OdCmColor::rgb(rgb[0], rgb[1], rgb[2]);
}

// --- segments and attributes

struct DD_TK_Open_Segment : DD_TK<TK_Open_Segment> {
  using DD_TK::DD_TK;
  void execute() override { model.openSegment(name); }
};
struct DD_TK_Close_Segment : DD_TK<TK_Close_Segment> {
  using DD_TK::DD_TK;
  void execute() override { model.closeSegment(); }
};
struct DD_TK_Reopen_Segment : DD_TK<TK_Reopen_Segment> {
  using DD_TK::DD_TK;
  void execute() override { model.reopenSegment(); }
};
struct DD_TK_Referenced_Segment : DD_TK<TK_Referenced_Segment> {
  using DD_TK::DD_TK;
  void execute() override { model.includeSegment(name); }
};
struct DD_TK_Matrix : DD_TK<TK_Matrix> {
  using DD_TK::DD_TK;
  // The new matrix goes on the right, so points pass through it first and then through what was in
  // force. With a shift by 10 in force and a scale of 2 arriving, x = 1 becomes 2 and then 12.
  void execute() override { model.attributes().matrix = model.attributes().matrix * matrix; }
};
void setColour(W3dAttributes& attributes, uint32_t mask, const HsfColor& rgb) {
  // One mask can name several kinds of geometry, and each of them gets the colour.
  for (uint32_t kind : kW3dKinds)
    if (mask & kind) attributes.colours[kind] = toColor(rgb);
}
struct DD_TK_Color_RGB : DD_TK<TK_Color_RGB> {
  using DD_TK::DD_TK;
  void execute() override { setColour(model.attributes(), mask, rgb); }
};
struct DD_TK_Color : DD_TK<TK_Color> {
  using DD_TK::DD_TK;
  void execute() override {
    // A colour without a diffuse part leaves the colours in force as they are.
    if (diffuse) setColour(model.attributes(), mask, *diffuse);
  }
};
struct DD_TK_Visibility : DD_TK<TK_Visibility> {
  using DD_TK::DD_TK;
  void execute() override {
    uint32_t& hidden = model.attributes().hidden;
    // Bits outside the mask keep their state; inside it, a cleared bit of value hides the kind.
    // From hidden 0011, mask 0110 and value 0010 comes 0001 | 0100 = 0101.
    hidden = (hidden & ~mask) | (mask & ~value);
  }
};
struct DD_TK_Text_Font : DD_TK<TK_Text_Font> {
  using DD_TK::DD_TK;
  void execute() override {
    model.importer().fontTable.setFontFromW3d(*this);
    // Read after the call to the font table, so that a style which that call makes current is the
    // one used.
    model.attributes().textStyle = model.database().header().TEXTSTYLE;
    // A size that isn't flagged or isn't finite leaves the earlier one in force.
    if (options & Size && std::isfinite(size)) model.attributes().textSize = size;
  }
};

struct DD_TK_Text_Alignment : DD_TK<TK_Text_Alignment> {
  using DD_TK::DD_TK;
  void execute() override { model.attributes().textIsBelow = isBelow; }
};

// --- lines

// Lines without length only mark corners, and are left out.
void addLine(const Output& out, const OdGePoint3d& from, const OdGePoint3d& to) {
  if (from == to) return;
  const OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
  line->setStartPoint(from);
  line->setEndPoint(to);
  out.append(*line, TKO_Geo_Line);
}

// Between points that the segment's matrix has yet to place.
void addLine(DwfModel& model, const OdGePoint3d& from, const OdGePoint3d& to) {
  // The ends are captured by value and placed inside the callback, where the output and its matrix
  // are known. A line that the matrix shrinks to a point is therefore dropped too.
  model.addW3dEntity(
      [from, to](const Output& out) { addLine(out, out.matrix() * from, out.matrix() * to); });
}

struct DD_TK_Line : DD_TK<TK_Line> {
  using DD_TK::DD_TK;
  void execute() override { addLine(model, points[0], points[1]); }
};

struct DD_TK_Marker : DD_TK<TK_Marker> {
  using DD_TK::DD_TK;
  void execute() override {
    // The init-capture copies the member; using it directly would capture the handler, whose
    // fields change as further opcodes are read.
    model.addW3dEntity([position = position](const Output& out) {
      const OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
      point->setPosition(out.matrix() * position);
      out.append(*point, TKO_Geo_Marker);
    });
  }
};

struct DD_TK_Polypoint : DD_TK<TK_Polypoint> {
  using DD_TK::DD_TK;
  void execute() override {
    if (points.isEmpty()) return;
    model.addW3dEntity([points = points, isPolygon = opcode == TKE_Polygon](const Output& out) {
      const OdSmartPtr<OdDb3dPolyline> line = odNew<OdDb3dPolyline>();
      out.append(*line, TKO_Geo_Line);
      for (const OdGePoint3d& p : points) {
        const OdSmartPtr<OdDb3dPolylineVertex> vertex = odNew<OdDb3dPolylineVertex>();
        vertex->setPosition(out.matrix() * p);
        line->appendVertex(vertex);
      }
      // Only polygons with up to four corners are filled here; larger ones stay outlines.
      if (!isPolygon || points.size() > 4) return;
      const OdSmartPtr<OdDbFace> face = odNew<OdDbFace>();
      // A face has four corners, so the last point is repeated when there are fewer: of a
      // triangle, corners 2 and 3 are both points[2].
      for (int i = 0; i < 4; ++i)
        face->setVertexAt(i, out.matrix() * points[std::min(i, points.size() - 1)]);
      out.append(*face, TKO_Geo_Face);
    });
  }
};

// The points center + a cos t + b sin t, for t from start to end.
struct Conic {
  OdGePoint3d center;
  // Under a skewing matrix these two need not stay perpendicular or equally long, so they are not
  // always the axes of the ellipse.
  OdGeVector3d a, b;
  double start, end;

  // A linear map keeps the form center + a cos t + b sin t with the same t, so the limits need no
  // change.
  Conic transformed(const OdGeMatrix3d& m) const { return {m * center, m * a, m * b, start, end}; }
  bool isRound() const {
    constexpr double kRounding = 1e-5;  // of a matrix in single precision
    // The tolerance grows with the size of the curve. For a of length 100 it is 0.1, so a
    // perpendicular b may have a squared length from 9999.9 to 10000.1. When both vectors are zero
    // the test passes, which is why callers check the length separately.
    const double tolerance = kRounding * a.lengthSqrd();
    return std::fabs(a.lengthSqrd() - b.lengthSqrd()) <= tolerance &&
           std::fabs(a.dot(b)) <= tolerance;
  }
};

void addCircle(const Output& out, const Conic& conic, bool isWhole) {
  const OdSmartPtr<OdDbCircle> circle =
      isWhole ? odNew<OdDbCircle>() : OdSmartPtr<OdDbCircle>(odNew<OdDbArc>());
  // The normal follows from a and b rather than from the matrix, so that after mirroring the curve
  // still runs from a towards b. Both are brought to unit length first, or the product would
  // shrink with the square of the radius.
  circle->setNormal(conic.a.normal().cross(conic.b.normal()).normal());
  circle->setCenter(conic.center);
  circle->setRadius(conic.a.length());
  if (!isWhole) {
    // The cast holds because an arc was made exactly when isWhole is false.
    auto& arc = static_cast<OdDbArc&>(*circle);
    // An arc counts its angles from the x axis of its own plane, but the conic counts from a. The
    // angle of a in that plane makes up the difference: if a lies along the plane's y axis, limits
    // of 0 and 90 degrees become 90 and 180.
    const OdGeVector3d first = OdGeMatrix3d::worldToPlane(arc.normal()) * conic.a;
    const double turn = std::atan2(first.y, first.x);
    arc.setStartAngle(turn + conic.start);
    arc.setEndAngle(turn + conic.end);
  }
  out.append(*circle, TKO_Geo_Line);
}

// A flat one is a line or nothing, and there is no result.
OdSmartPtr<OdDbEllipse> addEllipse(const Output& out, const Conic& conic, bool isWhole) {
  // The image of the unit circle finds its own axes, the longer one first.
  const OdSmartPtr<OdDbEllipse> ellipse = odNew<OdDbEllipse>();
  // On the unit circle the parameter is the conic's own t, since the coordinate system below takes
  // x to a and y to b.
  ellipse->set({}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, 1, conic.start, conic.end);
  const OdGeVector3d across = conic.a.cross(conic.b);
  if (across.isZeroLength() || ellipse->transformBy(OdGeMatrix3d::coordSystem(
                                   conic.center, conic.a, conic.b, across)) != eOk) {
    const OdGeVector3d half = conic.a.length() > conic.b.length() ? conic.a : conic.b;
    if (!half.isZeroLength()) addLine(out, conic.center - half, conic.center + half);
    return {};
  }
  // Rounding can lift the ratio of a nearly round ellipse just above 1, the largest that an
  // ellipse may have.
  const double ratio = std::min(1.0, ellipse->radiusRatio());
  // A whole ellipse gets its full range anew, whatever limits came with it.
  if (isWhole) ellipse->set(conic.center, ellipse->normal(), ellipse->majorAxis(), ratio, 0, k2Pi);
  out.append(*ellipse, TKO_Geo_Line);
  return ellipse;
}

// The ellipse must already be in the output, because the hatch refers to it by its object id.
void fillEllipse(const Output& out, OdDbEllipse& ellipse) {
  const OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(ellipse.normal());
  // The edges of a hatch are flat and its distance from the origin is kept apart. With a normal
  // along Z, a centre at (1, 2, 5) gives the elevation 5 and the edge centre (1, 2).
  const OdGePoint3d middle = toPlane * ellipse.center();
  hatch->setNormal(ellipse.normal());
  hatch->setElevation(middle.z);
  hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  hatch->setAssociative(true);
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kOutermost;
  loop.sources = {ellipse.objectId()};
  OdDbHatch::Edge edge;
  edge.type = OdDbHatch::Edge::kEllipArc;
  edge.start = middle.convert2d();
  // For an elliptical edge, end holds the major axis as a vector from the centre, and radius holds
  // the ratio of the axes.
  const OdGeVector2d axis = (toPlane * ellipse.majorAxis()).convert2d();
  edge.end = {axis.x, axis.y};
  edge.radius = ellipse.radiusRatio();
  edge.endAngle = k2Pi;
  loop.edges.push_back(edge);
  hatch->appendLoop(std::move(loop));
  out.append(*hatch, TKO_Geo_Face);
  // This has to follow the append, which gives the hatch its id. As a reactor, the associative
  // hatch hears of changes to its boundary.
  ellipse.addPersistentReactor(hatch->objectId());
}

struct DD_TK_Circle : DD_TK<TK_Circle> {
  using DD_TK::DD_TK;
  void execute() override {
    OdGeCircArc3d curve;
    // Points that define no circle, such as three in a row, leave a straight line.
    if (!curve.set(start, middle, end)) return addLine(model, start, end);
    if (opcode != TKE_Circle && opcode != TKE_Circular_Arc) return;
    const OdGeVector3d a = curve.refVec() * curve.radius();
    // The second vector is the first turned by 90 degrees in the plane, so t is the angle from
    // refVec. The curve starts out round, and only the segment's matrix can make an ellipse of it.
    const Conic own{curve.center(), a, curve.normal().cross(a), curve.startAng(), curve.endAng()};
    model.addW3dEntity([own, isWhole = opcode == TKE_Circle](const Output& out) {
      const Conic conic = own.transformed(out.matrix());
      // Two zero vectors count as round, so the length is tested too; addEllipse then draws
      // nothing for them.
      if (conic.isRound() && !conic.a.isZeroLength())
        addCircle(out, conic, isWhole);
      else
        addEllipse(out, conic, isWhole);
    });
  }
};

struct DD_TK_Ellipse : DD_TK<TK_Ellipse> {
  using DD_TK::DD_TK;
  void execute() override {
    if (!std::isfinite(limits[0]) || !std::isfinite(limits[1])) return;
    // The limits are fractions of a full turn: 0.25 becomes a quarter of 2 pi.
    const Conic own{center, major, minor, limits[0] * k2Pi, limits[1] * k2Pi};
    model.addW3dEntity([own, isWhole = opcode == TKE_Ellipse](const Output& out) {
      const OdSmartPtr<OdDbEllipse> ellipse =
          addEllipse(out, own.transformed(out.matrix()), isWhole);
      // There is no ellipse to fill when the matrix has flattened it, and arcs stay open.
      if (ellipse && isWhole) fillEllipse(out, *ellipse);
    });
  }
};

struct DD_TK_NURBS_Curve : DD_TK<TK_NURBS_Curve> {
  using DD_TK::DD_TK;
  void execute() override {
    OdDbSpline::NurbsData data;
    data.degree = degree;
    data.controlPoints = points;
    data.knots = OdGeKnotVector(knots);
    data.weights = weights;
    data.rational = !weights.isEmpty();
    model.addW3dEntity([data](const Output& out) {
      // Each call places a fresh copy, so data keeps the untransformed points. Knots and weights
      // don't change under such a matrix.
      OdDbSpline::NurbsData placed = data;
      for (OdGePoint3d& p : placed.controlPoints) p = out.matrix() * p;
      const OdSmartPtr<OdDbSpline> spline = odNew<OdDbSpline>();
      try {
        spline->setNurbsData(placed);
        // The result is dropped; the call is there to make unusable data throw now, before the
        // spline reaches the output.
        spline->curve();
      } catch (const OdError&) {
        return;  // no curve is defined by it
      }
      out.append(*spline, TKO_Geo_Line);
    });
  }
};

struct DD_TK_Text : DD_TK<TK_Text> {
  using DD_TK::DD_TK;
  void execute() override {
    // Text in these two encodings is decoded as UTF-16, the rest with the default code page.
    // Whatever follows the first null character is cut off.
    const bool isWide = encoding == 4 || encoding == 5;
    const OdString decoded =
        odDecode(string, isWide ? kCodePageUtf16 : kCodePageDefault).section(QChar(0), 0, 0);
    model.addW3dEntity([position = position, decoded](const Output& out) {
      const OdSmartPtr<OdDbText> text = odNew<OdDbText>();
      const OdGeMatrix3d& m = out.matrix();
      // The images of the x and y axes give the text its plane. If the matrix makes them parallel
      // there is no plane, and the text keeps its initial normal and rotation.
      const OdGeVector3d along = m.axis(0), normal = along.cross(m.axis(1));
      if (!normal.isZeroLength()) {
        text->setNormal(normal.normal());
        // Rotation is measured in the plane of the text, so the normal has to be set before this.
        const OdGeVector3d x = OdGeMatrix3d::worldToPlane(text->normal()) * along;
        text->setRotation(std::atan2(x.y, x.x));
      }
      // Without a positive size in the attributes, the height that a new text starts with is used.
      // It is scaled by the y axis: size 2 under a matrix that triples y gives 6.
      const double size = out.attributes.textSize > 0 ? out.attributes.textSize : text->height();
      const double height = size * m.axis(1).length();
      if (height > kGeTol) text->setHeight(height);
      text->setTextStyle(out.attributes.textStyle);
      text->setPosition(m * position);
      text->setTextString(decoded);
      if (out.attributes.textIsBelow) {
        // Text that isn't aligned to its baseline is placed by its alignment point.
        // adjustAlignment works the position out from it, and so comes after the style, height and
        // string.
        text->setVerticalMode(OdDb::kTextTop);
        text->setAlignmentPoint(m * position);
        text->adjustAlignment();
      }
      out.append(*text, TKO_Geo_Text);
    });
  }
};

// --- faces

// The faces of a shell that have one colour. Meshes number their vertices with 16 bits: many become
// several.
class MeshBuilder {
 public:
  // The shell and the block are held by reference and must outlive the builder. The attributes are
  // a copy, so the colour set here doesn't reach other entities.
  MeshBuilder(const Output& out, const TK_Shell& shell, const std::optional<HsfColor>& colour)
      : block_(out.block), attributes_(out.attributes), shell_(shell) {
    if (colour) attributes_.colours[TKO_Geo_Face] = toColor(*colour);
    begin();
  }

  // Its outline, then its holes.
  void addFace(const std::vector<std::vector<int>>& loops) {
    size_t corners = 0;
    for (const std::vector<int>& loop : loops) corners += loop.size();
    // The count takes each corner as a new vertex, even if the mesh has it already. This may start
    // a mesh early, but it never splits a face between two.
    if (places_.size() + corners > OdDbPolyFaceMesh::kMaxPoints) begin();
    for (const std::vector<int>& loop : loops) {
      std::vector<int> places;
      for (size_t i = 0; i < loop.size(); ++i) {
        // Edges are looked up with the smaller index first, whichever way the loop runs, and the
        // last corner joins the first. The loop 7, 3, 5 gives (3, 7), (3, 5) and (5, 7). The
        // binary search needs hiddenEdges sorted in this form.
        const HsfEdge edge = std::minmax(loop[i], loop[(i + 1) % loop.size()]);
        const bool isHidden =
            std::binary_search(shell_.hiddenEdges.begin(), shell_.hiddenEdges.end(), edge);
        // A negative place hides the edge that starts at that corner. This works only because
        // places count from 1.
        places.push_back(isHidden ? -placeOf(loop[i]) : placeOf(loop[i]));
      }
      // The last argument marks holes: it is true for each loop but the first. The comparison is
      // of addresses, so the loop variable must stay a reference.
      mesh_->appendLoop(places.data(), int(places.size()), &loop != &loops.front());
    }
  }

 private:
  void begin() {
    // Places are valid for one mesh only; a point used in two meshes is stored in both.
    places_.clear();
    mesh_ = odNew<OdDbPolyFaceMesh>();
    Output{block_, attributes_}.append(*mesh_, TKO_Geo_Face);
  }
  int placeOf(int point) {
    // The next free place is offered and kept only if the point is new: points 12, 4, 12 get
    // places 1, 2, 1. A new entry and its vertex must be added together, or later places would be
    // off.
    const auto [place, isNew] = places_.emplace(point, mesh_->points.size() + 1);
    if (isNew) mesh_->points.append(attributes_.matrix * shell_.points[point]);
    return place->second;
  }

  OdDbBlockTableRecord& block_;
  W3dAttributes attributes_;
  const TK_Shell& shell_;
  OdSmartPtr<OdDbPolyFaceMesh> mesh_;
  std::unordered_map<int, int> places_;  // in the mesh, by those in the shell
};

// The application shows a mesh in one colour.
void addFaces(const Output& out, const TK_Shell& shell) {
  // Faces without a colour of their own share one builder, under the empty key, and take the
  // segment's colour.
  std::map<std::optional<HsfColor>, MeshBuilder> meshes;
  // This counts loops, not faces, since faceColors has an entry for each loop. After a face with
  // one hole, the next face takes entry 2.
  size_t attribute = 0;
  // The next loop of the list; false when it leads outside of it or names points that aren't there.
  const auto takeLoop = [&shell](size_t& at, std::vector<int>& loop) {
    // Widened before abs, because the smallest 32-bit integer has no positive counterpart in 32
    // bits.
    const size_t n = size_t(std::abs(int64_t(shell.faces[at++])));
    // Comparing with what remains avoids a sum that could overflow. Moving to the end also stops
    // the loop over the faces.
    if (n > shell.faces.size() - at) {
      at = shell.faces.size();
      return false;
    }
    loop.assign(shell.faces.begin() + long(at), shell.faces.begin() + long(at + n));
    at += n;
    return std::all_of(loop.begin(), loop.end(),
                       [&shell](int i) { return i >= 0 && i < shell.points.size(); });
  };
  // A positive count opens a face and negative ones add holes to it. In 4,0,1,2,3,-3,4,5,6,3,7,8,9
  // the first face has the corners 0 to 3 and the hole 4, 5, 6; the second face starts at position
  // 9.
  for (size_t at = 0; at < shell.faces.size();) {
    const size_t first = attribute;
    std::vector<std::vector<int>> loops(1);
    bool isSound = shell.faces[at] > 0;
    // The &= calls takeLoop even if the face is already unsound, so that the position moves on
    // past it.
    isSound &= takeLoop(at, loops[0]);
    ++attribute;
    while (at < shell.faces.size() && shell.faces[at] < 0) {
      loops.emplace_back();
      isSound &= takeLoop(at, loops.back());
      ++attribute;
    }
    // An unsound face is left out with its holes, but its loops were counted, so later faces keep
    // their colours.
    if (!isSound) continue;
    const auto colour = first < shell.faceColors.size() ? shell.faceColors[first] : std::nullopt;
    // A builder is made only for a colour not met before. This matters because its constructor
    // already appends a mesh.
    meshes.try_emplace(colour, out, shell, colour).first->second.addFace(loops);
  }
}

// Of shells, and of all that arrives as one.
template <class Polyhedron>
struct DD_TK_Polyhedron : DD_TK<Polyhedron> {
  using DD_TK<Polyhedron>::DD_TK;
  void execute() override {
    if (this->points.isEmpty()) return;
    // The callback owns a shell made from the handler's data, and the builders inside addFaces
    // refer to that copy.
    this->model.addW3dEntity(
        [shell = TK_Shell(*this)](const Output& out) { addFaces(out, shell); });
  }
};

// --- views

struct DD_TK_Camera : DD_TK<TK_Camera> {
  using DD_TK::DD_TK;
  void execute() override {
    const OdGeVector3d direction = w3dUpright() * (position - target), upward = w3dUpright() * up;
    // With the camera at its target there is no direction to look in, and no record is touched.
    if (direction.isZeroLength()) return;
    OdDbObjectId id;
    if (opcode == TKE_View) {
      id = model.database().recordNamed(OdDbFields::kViewports, "*Active");
    } else {
      id = model.database().recordNamed(OdDbFields::kViews, "Camera");  // streams name none
    }
    auto& view = *id.get<OdDbAbstractViewTableRecord>();
    view.target = w3dUpright() * target;
    view.viewDirection = direction;
    // The centre is measured from the target in the plane of the view, so zero puts the target in
    // the middle.
    view.centerPoint = {};
    if (width > 0) view.width = width;
    if (height > 0) view.height = height;
    view.viewMode = perspective ? view.viewMode | 1 : view.viewMode & ~1;
    // How far the view is turned from where the direction's own "up" would be.
    const OdGeVector3d x = direction.perpVector(), across = upward.cross(direction);
    view.viewTwist = across.isZeroLength() ? 0 : across.angleTo(x, direction);
  }
};

}  // namespace

// Opcodes in one list share a single handler object, which is why some execute methods look at the
// opcode to tell their cases apart.
void DwfModel::install(BStreamFileToolkit& toolkit) {
  const auto on = [&](auto handler, std::initializer_list<TK_Opcode> opcodes) {
    for (TK_Opcode o : opcodes) toolkit.setHandler(o, handler);
  };
  on(std::make_shared<DD_TK_Open_Segment>(*this), {TKE_Open_Segment});
  on(std::make_shared<DD_TK_Close_Segment>(*this), {TKE_Close_Segment});
  on(std::make_shared<DD_TK_Reopen_Segment>(*this), {TKE_Reopen_Segment});
  on(std::make_shared<DD_TK_Referenced_Segment>(*this), {TKE_Include_Segment, TKE_Style_Segment});
  on(std::make_shared<DD_TK_Matrix>(*this), {TKE_Modelling_Matrix});
  on(std::make_shared<DD_TK_Color>(*this), {TKE_Color});
  on(std::make_shared<DD_TK_Color_RGB>(*this), {TKE_Color_RGB});
  on(std::make_shared<DD_TK_Visibility>(*this), {TKE_Visibility});
  on(std::make_shared<DD_TK_Text_Font>(*this), {TKE_Text_Font});
  on(std::make_shared<DD_TK_Text_Alignment>(*this), {TKE_Text_Alignment});
  on(std::make_shared<DD_TK_Line>(*this), {TKE_Line});
  on(std::make_shared<DD_TK_Polypoint>(*this), {TKE_Polyline, TKE_Polygon});
  on(std::make_shared<DD_TK_Circle>(*this),
     {TKE_Circle, TKE_Circular_Arc, TKE_Circular_Chord, TKE_Circular_Wedge});
  on(std::make_shared<DD_TK_Ellipse>(*this), {TKE_Ellipse, TKE_Elliptical_Arc});
  on(std::make_shared<DD_TK_NURBS_Curve>(*this), {TKE_NURBS_Curve});
  on(std::make_shared<DD_TK_Polyhedron<TK_Shell>>(*this), {TKE_Shell});
  on(std::make_shared<DD_TK_Polyhedron<TK_Mesh>>(*this), {TKE_Mesh});
  on(std::make_shared<DD_TK_Polyhedron<TK_Cylinder>>(*this), {TKE_Cylinder});
  on(std::make_shared<DD_TK_Marker>(*this), {TKE_Marker});
  on(std::make_shared<DD_TK_Text>(*this), {TKE_Text, TKE_Text_With_Encoding});
  on(std::make_shared<DD_TK_Camera>(*this), {TKE_Camera, TKE_View});
}

}  // namespace TD_DWF_IMPORT
