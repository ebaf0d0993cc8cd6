// Dimensions stay tied to what they measure.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimAssoc.h"
#include "kit/database/OdDbDimension.h"
#include "tests/dgnimport/DimensionImport.h"

namespace {

using Snap = OdDbOsnapPointRef;

// Builds designs whose dimensions are tied to points of elements, imports them, and checks which
// object and snap each drawn point refers to. A test adds its elements first, because on() and
// along() read an element's handle at the moment of the call. measure() then pairs the ties with
// the dimension's points by index and puts the dimension in the model. After import(), tieOf()
// picks a dimension by its place among those of the drawing, which can differ from the order of
// the measure() calls, since one design dimension may arrive as several.
class AssociationImport : public DimensionImport {
 protected:
  template <class Association>
  static OdSmartPtr<Association> on(const OdDgElementPtr& element) {
    const auto association = odNew<Association>();
    association->setElementId(element->elementId().getHandle());
    return association;
  }
  // The point lies numerator / divisor of the way along the segment that starts at the vertex: on
  // a path, vertex 1 with 1 / 1 is the end of its second segment.
  static OdDgAssocPointRootPtr along(const OdDgElementPtr& element, int vertex, int numerator,
                                     int divisor) {
    const auto association = on<OdDgLinearAssociation>(element);
    association->vertex = uint16_t(vertex);
    association->numerator = uint16_t(numerator);
    association->divisor = uint16_t(divisor);
    return association;
  }
  // One association for each of the first points.
  void measure(int type, const Points& points, const std::vector<OdDgAssocPointRootPtr>& ties) {
    const OdDgDimensionPtr d = dimension(type, points, 10);
    const auto linkage = odNew<OdDgDepLinkageAssocPointI>();
    // The second value is the index of the point that is tied, so a list shorter than the points
    // leaves the last ones untied.
    for (size_t i = 0; i < ties.size(); ++i) linkage->appendRoot({ties[i], int32_t(i), 0});
    d->addLinkage(linkage.get());
    model->addElement(d);
  }
  // A missing dimension makes at() throw, so a null result means that the dimension did arrive,
  // but without an association.
  const OdDbDimAssoc* tieOf(size_t dimension) const {
    return OdDbDimAssoc::of(*all<OdDbDimension>().at(dimension));
  }
};

TEST_F(AssociationImport, PointsOnLinesAndPolylines) {
  const auto line = addLine({0, 0, 0}, {40, 0, 0});
  const auto path = add<OdDgLineString3d>({{50, 0, 0}, {60, 0, 0}, {60, 10, 0}});
  const auto crossing = on<OdDgIntersect2Association>(line);
  crossing->secondElementId = path->elementId().getHandle();
  crossing->value2 = 1;
  // These three points become drawing dimensions 0 and 1, which share the point at {60, 10, 0}.
  // The crossing is therefore number 2 and the last dimension number 3.
  measure(OdDgDimension::kSizeArrow, {{20, 0, 0}, {60, 10, 0}, {70, 0, 0}},
          {along(line, 0, 1, 2), along(path, 1, 1, 1), along(path, 9, 0, 1)});
  measure(OdDgDimension::kSizeArrow, {{10, 0, 0}, {30, 0, 0}}, {crossing});
  // Vertex 2 is the last of the path, so no segment starts there to be halved. With its only tie
  // lost, the dimension gets no association.
  measure(OdDgDimension::kSizeArrow, {{0, 0, 0}, {9, 0, 0}}, {along(path, 2, 1, 2)});
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());

  const auto curves = all<OdDbCurve>();
  ASSERT_TRUE(tieOf(0) && tieOf(1) && tieOf(2));
  const Snap middle = tieOf(0)->pointRefs[0].value(), end = tieOf(0)->pointRefs[1].value();
  EXPECT_EQ(middle.osnap, Snap::kMiddle);
  EXPECT_THAT(middle.main.path, testing::ElementsAre(curves.at(0)->objectId()));
  EXPECT_EQ(end.osnap, Snap::kEnd);
  EXPECT_EQ(end.main.part, Snap::Entity::kEdge);
  // Edges count from one, so the segment from vertex 1 to vertex 2 is edge 2.
  EXPECT_EQ(end.main.index, 2);
  EXPECT_TRUE(tieOf(1)->pointRefs[0]);
  EXPECT_FALSE(tieOf(1)->pointRefs[1]);  // a vertex that isn't there

  const Snap both = tieOf(2)->pointRefs[0].value();
  EXPECT_EQ(both.osnap, Snap::kIntersection);
  EXPECT_NEAR(both.nearParameter, 0.25, 1e-9);
  EXPECT_THAT(both.intersecting.path, testing::ElementsAre(curves.at(1)->objectId()));
  EXPECT_FALSE(tieOf(3));

  importer->properties()->putAt("Database", nullptr);
  importer->properties()->put("BreakDimensionAssociation", true);
  EXPECT_EQ(import(), 0);
  EXPECT_FALSE(tieOf(0));
}

TEST_F(AssociationImport, ARadiusFollowsAnArcInsideACell) {
  const auto cell = add<OdDgCellHeader3d>();
  cell->setOrigin({100, 0, 0});
  const auto arc = odNew<OdDgArc3d>();
  arc->setLevelEntryId(kDgDefaultLevel);
  arc->setOrigin({110, 0, 0});
  arc->setPrimaryAxis(10);
  arc->setSecondaryAxis(10);
  arc->setSweepAngle(kPi);
  cell->add(arc.get());
  // The single tie on the first point has to yield both the chord point and the centre.
  measure(OdDgDimension::kRadius, {{110, 0, 0}, {120, 0, 0}, {110, 30, 0}},
          {on<OdDgArcAssociation>(arc)});
  measure(OdDgDimension::kSizeArrow, {{100, 0, 0}, {0, 0, 0}}, {on<OdDgOriginAssociation>(cell)});
  EXPECT_EQ(import(), 0);

  ASSERT_TRUE(tieOf(0) && tieOf(1));
  const Snap chord = tieOf(0)->pointRefs[0].value(), center = tieOf(0)->pointRefs[1].value();
  EXPECT_EQ(center.osnap, Snap::kCenter);
  expectNear(center.point, {10, 0, 0}, 1e-6);  // within the block
  EXPECT_EQ(chord.osnap, Snap::kMiddle);
  EXPECT_NEAR(chord.nearParameter, kPi / 2, 1e-6);
  // The path runs from the outside in: first the block reference, then the entity within its
  // block.
  ASSERT_EQ(chord.main.path.size(), 2u);
  EXPECT_EQ(chord.main.path[0], all<OdDbBlockReference>().at(0)->objectId());
  EXPECT_EQ(tieOf(1)->pointRefs[0].value().osnap, Snap::kInsertion);
}

// References that show a model in different looks share the block of a cell that looks the same.
TEST_F(AssociationImport, ALineInACellIsFoundThroughEveryReference) {
  const auto post = OdDgModel::createObject();
  post->setName("Post");
  design->getModelTable()->add(post, true);
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setLevelEntryId(kDgDefaultLevel);
  post->addElement(cell);
  const auto line = OdDgLine3d::createObject();
  line->setLevelEntryId(kDgDefaultLevel);
  line->setEndPoint({40, 0, 0});
  cell->add(line);
  // This line stands outside the cell and shows only with constructions, so the two references
  // differ in look while the cell doesn't.
  addLine({}, {1, 0, 0}, post.get())->setElementClass(OdDgGraphicsElement::kConstruction);
  for (const bool withConstructions : {false, true}) {
    const auto attachment = OdDgReferenceAttachmentHeader::createObject();
    attachment->setModelName("Post");
    attachment->setApplyViewFlagsFlag(true);
    for (int view = 0; view < 8; ++view) {
      ViewFlagSet flags = attachment->getViewFlags(view);
      flags.setShowConstructionsFlag(withConstructions);
      attachment->setViewFlags(view, flags);
    }
    model->addElement(attachment);
    const auto end = [&](int numerator) {
      const auto association = on<OdDgLinearAssociation>(line);
      // The line belongs to another model, so the tie also names the attachment through which it
      // is seen.
      association->setRefAttachmentId(attachment->elementId().getHandle());
      association->numerator = uint16_t(numerator);
      return association;
    };
    measure(OdDgDimension::kSizeArrow, {{0, 0, 0}, {40, 0, 0}}, {end(0), end(1)});
  }
  ASSERT_EQ(import(), 0);
  EXPECT_TRUE(tieOf(0));
  EXPECT_TRUE(tieOf(1));
}

TEST_F(AssociationImport, AnglesDiametersAndOrdinatesFollowTheirElements) {
  const auto corner = add<OdDgLineString3d>({{30, 0, 0}, {0, 0, 0}, {0, 30, 0}});
  const auto circle = add<OdDgEllipse3d>();
  circle->setPrimaryAxis(10);
  circle->setSecondaryAxis(10);
  const auto spline = add<OdDgBSplineCurve3d>();
  spline->setNurbsData(3, false, false, {{0, 0, 0}, {9, 9, 0}, {5, 40, 0}}, {}, {});
  const auto end = on<OdDgBSplineCurveAssociation>(spline);
  end->parameter = 1;
  // The design puts the corner first and the arms after it; the drawing's references hold the arms
  // first and the corner last.
  measure(OdDgDimension::kAngleSize, {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}},
          {along(corner, 1, 0, 1), along(corner, 0, 0, 1), along(corner, 2, 0, 1)});
  // The third point gives the direction: towards {0, 30, 0}, a radius of 10 puts the ends at {0,
  // 10, 0} and {0, -10, 0}.
  measure(OdDgDimension::kDiameter, {{0, 0, 0}, {10, 0, 0}, {0, 30, 0}},
          {on<OdDgArcAssociation>(circle)});
  measure(OdDgDimension::kOrdinate, {{0, 0, 0}, {5, 40, 0}}, {along(corner, 1, 0, 1), end});
  EXPECT_EQ(import(), 0);

  // The angle is 0 and the diameter 1; the ordinates follow, and number 3 measures the spline's
  // end from the corner.
  ASSERT_TRUE(tieOf(0) && tieOf(1) && tieOf(3));
  expectNear(tieOf(0)->pointRefs[0].value().point, {30, 0, 0});
  EXPECT_EQ(tieOf(0)->pointRefs[1].value().osnap, Snap::kEnd);
  expectNear(tieOf(0)->pointRefs[2].value().point, {0, 0, 0});
  expectNear(tieOf(1)->pointRefs[0].value().point, {0, 10, 0}, 1e-6);
  expectNear(tieOf(1)->pointRefs[1].value().point, {0, -10, 0}, 1e-6);
  expectNear(tieOf(3)->pointRefs[0].value().point, {0, 0, 0});
  expectNear(tieOf(3)->pointRefs[1].value().point, {5, 40, 0}, 1e-6);
}

}  // namespace
