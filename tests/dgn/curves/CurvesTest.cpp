// Every kind of geometry through records, files, undo and copies, and what each one draws.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgBSplineData.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/curves/EachKind.h"
#include "tests/support/dgn.h"
#include "tests/support/dgn_line.h"

namespace {

// The parameter chooses the form: true builds 3d elements, false 2d ones. The module is a member,
// so it is there before a test body makes its first element and goes only after the body has
// ended.
struct EachKind : testing::TestWithParam<bool> {
  DgnModule module;
};
INSTANTIATE_TEST_SUITE_P(, EachKind, testing::Bool(),
                         [](const auto& info) { return info.param ? "3d" : "2d"; });

// Writes each element into a list, loads it into a second database and compares class, bytes and
// drawing. A tolerance of 0 is used because nothing may be lost on the way.
TEST_P(EachKind, ComesBackFromItsRecord) {
  for (const Kind& kind : oneOfEachKind(GetParam())) {
    SCOPED_TRACE(kind.name);
    kind.element->setThickness(0.5);  // a linkage behind the fields
    const OdDgDatabasePtr database = OdDgDatabase::createObject(),
                          other = OdDgDatabase::createObject();
    const OdDgElementId id = database->addElement(kind.element.get());
    const std::vector<OdDgElementPtr> again = readBack({id}, *other);
    const CDGDispHeader& header = kind.element->header();
    // Measures only what lies between the header and the linkages, so the thickness set above must
    // not change the number.
    EXPECT_EQ(int(header.fieldsEnd() - header.headerEnd()), kind.fieldBytes);

    ASSERT_EQ(again.size(), 1u);
    ASSERT_EQ(again[0]->isA(), kind.element->isA());
    // The records of components are part of this comparison, so a complex element whose children
    // come back altered fails here too.
    EXPECT_EQ(recordOf(*again[0]), recordOf(*kind.element));
    EXPECT_TRUE(isNear(drawn(*again[0]), drawn(*kind.element), 0));
  }
}

// Turns 2d into 3d or 3d into 2d and compares the shapes seen from above, then goes back. Only the
// class is checked after the way back, as the heights are lost once an element has been flat.
TEST_P(EachKind, ChangesItsForm) {
  for (const Kind& kind : oneOfEachKind(GetParam())) {
    if (!kind.is2dAsWell) continue;
    SCOPED_TRACE(kind.name);
    const OdDgElementPtr other = kind.element->convertTo(!GetParam());
    ASSERT_EQ(static_cast<OdDgGraphicsElement&>(*other).is3dElement(), !GetParam());
    std::vector<Drawn> expected = drawn(*kind.element), got = drawn(*other);
    ASSERT_EQ(got.size(), expected.size());
    const OdSmartPtr<OdDgCurveElement> curve = OdDgCurveElement::cast(other.get());
    // Stays null for elements that are no curves or give no single path. Those are compared point
    // by point further down.
    const OdGeCurve3dPtr path = curve ? curve->getGeCurve() : nullptr;
    for (size_t i = 0; i < got.size(); ++i) {
      for (OdGePoint3d& p : expected[i].points) {
        // One of the two forms is flat, so the expected points are flattened as well before they
        // are measured.
        p.z = 0;
        // With a path, a point may lie anywhere along it, because even parameters can fall on
        // other places once the heights are gone. Without a path this compares 0 and passes.
        EXPECT_LT(path ? path->distanceTo(p) : 0, kind.strays);
      }
      EXPECT_TRUE(path || isNear(got[i].points, expected[i].points));
    }
    EXPECT_EQ(other->convertTo(GetParam())->isA(), kind.element->isA());
  }
}

// Takes each element through a clone, an undone turn, a copy into another database and a file. The
// drawings noted at the start serve all four checks, which works only because the turn is undone
// before the copies and the file are made.
TEST_P(EachKind, SurvivesFileUndoAndCopies) {
  QTemporaryDir folder;
  const OdString path = folder.filePath("all.dgn");
  std::vector<std::vector<Drawn>> expected;
  std::vector<OdRxClass*> classes;
  {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(GetParam());
    const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    for (const Kind& kind : oneOfEachKind(GetParam())) {
      SCOPED_TRACE(kind.name);
      const OdDgElementId id = model->addElement(kind.element.get());
      expected.push_back(drawn(*kind.element, database));
      classes.push_back(kind.element->isA());
      const OdRxObjectPtr copy = kind.element->clone();
      EXPECT_TRUE(isNear(drawn(static_cast<OdDgElement&>(*copy), database), expected.back(), 0));

      // Must be taken before the transaction starts, since the undone element is compared with it
      // byte for byte.
      const std::vector<uint8_t> before = recordOf(*kind.element, OdDgFiler::kUndo);
      database->startTransaction();
      // Turns by 1 radian about an upright axis through (1, 2), away from the origin, so that an
      // element that turns only its directions and not its place is noticed.
      const OdGeMatrix3d turn = OdGeMatrix3d::rotation(1, OdGeVector3d::kZAxis, {1, 2, 0});
      id.openElement(kOdDgForWrite)->transformBy(turn);
      std::vector<Drawn> turned = expected.back();
      for (Drawn& d : turned)
        for (OdGePoint3d& p : d.points) p = turn * p;
      // Kinds whose sample points may move along the shape bring their own tolerance.
      EXPECT_TRUE(isNear(drawn(*kind.element, database), turned, kind.strays));
      database->abortTransaction();
      EXPECT_EQ(recordOf(*kind.element, OdDgFiler::kUndo), before);
    }
    const OdDgDatabasePtr other = OdDgDatabase::createObject();
    other->initializeNewDatabase(GetParam());
    const auto mapping = OdDgIdMapping::createObject();
    database->cloneElementsToOwnerId(model->graphicElements(), other->getActiveModelId(), *mapping);
    for (size_t i = 0; i < expected.size(); ++i) {
      // Elements, drawings and classes are matched by index, so the model must list its elements
      // in the order in which they were added.
      const OdDgElementPtr copy = mapping->findCopy(model->graphicElements()[i]).openElement();
      ASSERT_TRUE(copy && copy->isA() == classes[i]);
      EXPECT_TRUE(isNear(drawn(*copy, other), expected[i], 0)) << qPrintable(copy->isA()->name());
    }
    // The first database goes at the end of this block. What is checked below can therefore come
    // only from the file.
    database->writeFile(path);
  }
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  const auto model = database->getActiveModelId().open<OdDgModel>();
  // Has to stop the test on a difference, because the loop uses one index for both lists.
  ASSERT_EQ(model->graphicElements().size(), expected.size());
  for (size_t i = 0; i < expected.size(); ++i) {
    const OdDgElementPtr e = model->graphicElements()[i].openElement();
    EXPECT_EQ(e->isA(), classes[i]);
    // Uses the default tolerance of 1e-9, while clones and copies had to match with 0.
    EXPECT_TRUE(isNear(drawn(*e, database), expected[i])) << qPrintable(e->isA()->name());
  }
}

struct Curves : testing::Test {
  DgnModule module;
};

template <class T>
OdSmartPtr<T> through(const OdGePoint3dArray& points) {
  const OdSmartPtr<T> e = odNew<T>();
  e->setVertices(points);
  return e;
}

// The vertex at 1e101 is no place but a gap, so five vertices draw two lines: 0 to 1 and 2 to 3.
TEST_F(Curves, LineStringsHaveGaps) {
  const auto e =
      through<OdDgLineString2d>({{0, 0, 0}, {1, 0, 0}, {1e101, 0, 0}, {2, 0, 0}, {3, 0, 0}});
  // Scaled like the others, the gap would shrink to 1e98 here. Going down and up again must leave
  // a gap in the same place and the real vertices where they were.
  e->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(0.001)));
  e->scale(1000);
  const std::vector<Drawn> lines = drawn(*e);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(isNear(lines[0].points, {{0, 0, 0}, {1, 0, 0}}));
  EXPECT_TRUE(isNear(lines[1].points, {{2, 0, 0}, {3, 0, 0}}));
  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(e->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 2u);
  // A run of just two vertices comes out as a line, not as a line string.
  EXPECT_EQ(parts[1]->isA(), OdDgLine2d::rxClass());
  // A single curve cannot have a hole, so there is none to give.
  EXPECT_EQ(e->getGeCurve(), nullptr);
  // Five vertices have the indexes 0 to 4, so 5 is the first that is refused.
  EXPECT_THROW(e->setVertexAt(5, {}), OdError_InvalidIndex);
}

TEST_F(Curves, AnswerByLengthAndAngle) {
  const auto shape = through<OdDgShape2d>({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}});
  OdGePoint3d p;
  double v = 0;
  EXPECT_EQ(shape->getEndParam(v), eOk);
  // The parameter of a shape is the length along it, with the closing side counted: 4 + 3 + 5 =
  // 12.
  EXPECT_DOUBLE_EQ(v, 12);
  // Parameters go round a closed shape: 13 is 1 past the full 12 and lands on the first side.
  EXPECT_EQ(shape->getPointAtParam(13, p), eOk);
  EXPECT_TRUE(p.isEqualTo({1, 0, 0}));
  // One before the start is 11, on the closing side from (4, 3) to (0, 0). One unit before its end
  // lies (4, 3) / 5 = (0.8, 0.6).
  shape->getPointAtParam(-1, p);
  EXPECT_TRUE(p.isEqualTo({0.8, 0.6, 0}));
  EXPECT_EQ(shape->getArea(v), eOk);
  EXPECT_DOUBLE_EQ(v, 6);
  EXPECT_EQ(shape->getParamAtPoint({9, 9, 9}, v), eInvalidInput);

  // The parameter of an arc is its angle, here from 0.5 to 1.5. Reversing swaps the ends but not
  // the angles, so 1.2 still names the same point while the start moves to 1.5.
  const auto arc = OdDgArc3d::createObject();
  arc->setPrimaryAxis(2);
  arc->setSecondaryAxis(2);
  arc->setStartAngle(0.5);
  arc->setSweepAngle(1);
  OdGePoint3d before, after, start;
  arc->getPointAtParam(1.2, before);
  arc->reverse();
  arc->getPointAtParam(1.2, after);
  EXPECT_TRUE(before.isEqualTo(after));
  arc->getStartPoint(start);
  EXPECT_TRUE(start.isEqualTo({2 * std::cos(1.5), 2 * std::sin(1.5), 0}));
  EXPECT_EQ(arc->getParamAtPoint(before, v), eOk);
  EXPECT_NEAR(v, 1.2, 1e-9);
  // Lengths are measured from the new start: from 1.5 back to 0.5 is 1 radian, at radius 2 a
  // length of 2.
  EXPECT_EQ(arc->getDistAtParam(0.5, v), eOk);
  EXPECT_NEAR(v, 2, 1e-9);
}

// A line, a line string and an ellipse, asked beyond their ends and beside themselves.
TEST_F(Curves, AnswerBeyondTheirEnds) {
  const auto flat = OdDgLine2d::createObject();
  const auto inSpace = OdDgLine3d::createObject();
  // The casts give both pointers one type, without which the braced list could not be deduced.
  for (OdDgLine* line : {static_cast<OdDgLine*>(flat.get()), static_cast<OdDgLine*>(inSpace.get())})
    line->setEndPoint({3, 4, 0});
  const auto string = through<OdDgLineString2d>({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
  const auto circle = OdDgEllipse3d::createObject();
  circle->setPrimaryAxis(1);
  circle->setSecondaryAxis(1);
  const auto fiveEqual = through<OdDgCurve2d>(OdGePoint3dArray(5, {1, 2, 0}));

  const struct {
    // Plain pointers: the smart pointers above own the curves and must outlive the table.
    const OdDgCurveElement* curve;
    double end, param;
    OdGePoint3d atParam;
    OdGePoint3d point;
    OdResult status;
    double paramAtPoint;
  } cases[] = {
      {flat, 5, 2.5, {1.5, 2, 0}, {3, 0, 0}, eOk, 1.8},  // from beside the line
      {flat, 5, 10, {6, 8, 0}, {6, 8, 0}, eInvalidInput, 10},
      {inSpace, 5, -5, {-3, -4, 0}, {3, 0, 0}, eInvalidInput, 99},
      {inSpace, 5, 5, {3, 4, 0}, {1.5, 2, 0}, eOk, 2.5},
      {string, 7, 5, {3, 2, 0}, {3, 2, 0}, eOk, 5},
      {string, 7, -1, {-1, 0, 0}, {1, 1, 0}, eInvalidInput, 0},
      {string, 7, 9, {3, 6, 0}, {3, 0, 0}, eOk, 3},
      {circle, k2Pi, -kPi / 2, {0, -1, 0}, {0, 1, 0}, eOk, kPi / 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(qPrintable(c.curve->isA()->name())) + std::to_string(c.param));
    // Set anew for each case, so that 99 in the table means the call failed without touching its
    // output.
    double v = 99;
    OdGePoint3d p;
    EXPECT_EQ(c.curve->getParamAtPoint(c.point, v), c.status);
    EXPECT_NEAR(v, c.paramAtPoint, 1e-9);
    EXPECT_EQ(c.curve->getEndParam(v), eOk);
    EXPECT_NEAR(v, c.end, 1e-9);
    EXPECT_EQ(c.curve->getPointAtParam(c.param, p), eOk);
    EXPECT_TRUE(p.isEqualTo(c.atParam, 1e-9));
  }

  // Without length a curve still has a place.
  OdGePoint3d p;
  double v = 99;
  EXPECT_EQ(fiveEqual->getEndParam(v), eOk);
  EXPECT_EQ(v, 0);
  EXPECT_EQ(fiveEqual->getEndPoint(p), eOk);
  EXPECT_EQ(p, OdGePoint3d(1, 2, 0));
  EXPECT_EQ(fiveEqual->getPointAtParam(0, p), eOk);
  // Four vertices are too few for this curve, so now it has no place at all and the call fails
  // instead of answering 0.
  fiveEqual->removeLastVertex();
  EXPECT_EQ(fiveEqual->getEndParam(v), eDegenerateGeometry);
  EXPECT_EQ(OdDgLine3d::createObject()->getParamAtPoint({}, v), eDegenerateGeometry);

  std::vector<OdSmartPtr<OdDgCurveElement>> pieces;
  EXPECT_EQ(string->getSplitCurvesAt({1}, pieces), eNotImplementedYet);

  // The area of an open curve ends at the line between its ends.
  EXPECT_EQ(string->getArea(v), eOk);
  // The line from (3, 4) back to the origin closes a right triangle: 3 * 4 / 2 = 6.
  EXPECT_DOUBLE_EQ(v, 6);
  // The fourth point stands 5 above the plane of the other three, and a curve that lies in no
  // plane has no area.
  EXPECT_EQ(through<OdDgLineString3d>({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 5}})->getArea(v),
            eNotApplicable);
}

// Tangents at the points by hand from the rule.
TEST_F(Curves, CurvesRunSmoothlyBetweenTheirInnerPoints) {
  // Of the seven vertices only the third to the fifth lie on the drawn curve. The two before and
  // the two after them merely steer its tangents.
  const auto e = through<OdDgCurve3d>(
      {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 1, 0}, {4, 2, 0}, {5, 2, 0}, {6, 2, 0}});
  OdGeNurbCurve3d curve;
  ASSERT_TRUE(e->getNurbCurve(curve));
  // The first value is the mean of the side directions (1, 0) and (0.7071, 0.7071), thus (0.8536,
  // 0.3536). It is not brought to length 1, so the length of the tangent is checked as well.
  const OdGeVector3d expected[] = {{0.8536, 0.3536, 0}, {0.7071, 0.7071, 0}, {0.8536, 0.3536, 0}};
  for (int i = 0; i < 3; ++i) {
    OdGeVector3d tangent;
    const double t = curve.paramOf(e->getVertexAt(i + 2));
    EXPECT_TRUE(curve.evalPoint(t, &tangent).isEqualTo(e->getVertexAt(i + 2)));
    EXPECT_TRUE(tangent.isEqualTo(expected[i], 1e-4)) << i;
  }
  OdGeExtents3d box;
  e->getGeomExtents(box);
  // A box around all vertices would start at x = 0. This one starts at the third vertex, where the
  // curve does.
  EXPECT_EQ(box.min, OdGePoint3d(2, 0, 0));
  // With five vertices a single point is left, with four nothing.
  e->removeLastVertex();
  e->removeLastVertex();
  ASSERT_EQ(drawn(*e).size(), 1u);
  // The nine samples of a curve are not used here: the point is drawn as a line of no length, with
  // both ends alike.
  EXPECT_TRUE(isNear(drawn(*e)[0].points, {{2, 0, 0}, {2, 0, 0}}));
  e->removeLastVertex();
  EXPECT_TRUE(drawn(*e).empty());
}

// Computes the points of an ellipse by hand, in both forms and in both directions. With a sweep of
// -2 the angle runs from 0.5 down to -1.5, so an arc drawn the wrong way round is noticed.
TEST_F(Curves, ArcsRunByTheirAngles) {
  for (const bool is3d : {false, true})
    for (const double sweep : {2.0, -2.0}) {
      const auto arc = odNewInForm<OdDgArc>(is3d);
      arc->setPrimaryAxis(3);
      arc->setSecondaryAxis(1);
      arc->setOrigin({5, 6, 7});
      arc->setStartAngle(0.5);
      arc->setSweepAngle(sweep);
      const OdGeMatrix3d axes =
          OdGeMatrix3d::rotation(0.7, is3d ? OdGeVector3d(1, -1, 2) : OdGeVector3d::kZAxis);
      arc->setAxes(axes);
      Points expected;
      // Nine angles at even steps, the same division that the drawing list uses for curves, so the
      // points can be compared one by one.
      for (int i = 0; i <= 8; ++i) {
        const double t = 0.5 + sweep * i / 8;
        expected.push_back(arc->getOrigin() + axes.axis(0) * (3 * std::cos(t)) +
                           axes.axis(1) * std::sin(t));
      }
      EXPECT_TRUE(isNear(drawn(*arc)[0].points, expected)) << is3d << sweep;
    }
}

TEST_F(Curves, ArcsStayInPlaceHoweverTheyAreTurned) {
  const auto arc = OdDgArc2d::createObject();
  arc->setPrimaryAxis(3);
  arc->setSecondaryAxis(1);
  arc->setStartAngle(0.3);
  arc->setSweepAngle(-1.2);
  arc->setRotationAngle(0.7);
  OdGeMatrix3d skew;
  skew(0, 1) = 0.5;
  // The arc is not reset between the matrices, so each one meets an arc already changed by those
  // before it. Mirroring and the negative scale turn its direction round, and the skew changes its
  // axes.
  for (const OdGeMatrix3d& m :
       {OdGeMatrix3d::mirroring({1, 0, 0}, {1, 0, 0}), skew, OdGeMatrix3d::scaling({1, -2, 1})}) {
    Points expected = drawn(*arc)[0].points;
    for (OdGePoint3d& p : expected) p = m * p;
    arc->transformBy(m);
    const Points got = drawn(*arc)[0].points;
    // Only the ends must match as points. After a skew the ellipse has other axes, and even angles
    // fall on other places between the ends, so the rest only has to lie on the ellipse.
    EXPECT_TRUE(got.front().isEqualTo(expected.front()));
    EXPECT_TRUE(got.back().isEqualTo(expected.back()));
    OdGeEllipArc3d curve = arc->getEllipArc();
    for (const OdGePoint3d& p : expected) EXPECT_LT(curve.distanceTo(p), 1e-7);
  }

  // Seen from its edge, an ellipse is a line.
  const auto ellipse = OdDgEllipse3d::createObject();
  ellipse->setPrimaryAxis(2);
  ellipse->setSecondaryAxis(1);
  ellipse->setOrigin({0, 0, 5});
  // The long axis points along y and the short one straight up. From above, only the long axis is
  // seen: a line from y = -2 to y = 2.
  ellipse->setAxes(OdGeMatrix3d::coordSystem({}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}));
  ellipse->setColorIndex(7);
  ellipse->setThickness(1);
  ellipse->setLineStyleEntryId(9);
  ellipse->addLinkage(odNew<OdDgLineStyleModificationLinkage>());
  const OdDgElementPtr line = ellipse->convertTo2d();
  EXPECT_EQ(line->getLinkages(OdDgLineStyleModificationLinkage::kPrimaryId).size(), 1u);
  ASSERT_EQ(line->isA(), OdDgLine2d::rxClass());
  // Either end of the axis may come last, so the sign is left open.
  EXPECT_NEAR(std::fabs(static_cast<OdDgLine2d&>(*line).getEndPoint().y), 2, 1e-9);
  EXPECT_EQ(static_cast<OdDgLine2d&>(*line).getColorIndex(), 7u);
  // Color and linkage pass to the line, but the thickness does not.
  EXPECT_EQ(static_cast<OdDgLine2d&>(*line).getThickness(), 0);
}

// Three lines with a gap between x = 1 and x = 2. The gap is closed by a bridge that counts as a
// piece of its own, and the closed chain gets a second one from its end back to its start.
TEST_F(Curves, ChainsAreBridgedWhereTheyHaveGaps) {
  const auto open = OdDgComplexString::createObject();
  const auto closed = OdDgComplexShape::createObject();
  for (OdDgComplexCurve* chain :
       {static_cast<OdDgComplexCurve*>(open.get()), static_cast<OdDgComplexCurve*>(closed.get())}) {
    chain->set3dElement(true);
    chain->components()->append(line({0, 0, 0}, {1, 0, 0}));
    chain->components()->append(line({2, 0, 0}, {3, 0, 0}));
    chain->components()->append(line({3, 0, 0}, {3, 4, 0}));
  }
  ASSERT_EQ(drawn(*open).size(), 4u);
  EXPECT_TRUE(isNear(drawn(*open)[1].points, {{1, 0, 0}, {2, 0, 0}}));
  double v = 0;
  open->getEndParam(v);
  // The parameter counts pieces, not length: three lines and a bridge make 4, though the path is 7
  // long. The closed chain has one piece more.
  EXPECT_DOUBLE_EQ(v, 4);
  closed->getEndParam(v);
  EXPECT_DOUBLE_EQ(v, 5);
  OdGePoint3d p;
  // Piece 3, counted from 0, is the line from (3, 0) to (3, 4). A quarter of it ends at (3, 1).
  closed->getPointAtParam(3.25, p);
  EXPECT_TRUE(p.isEqualTo({3, 1, 0}));
  closed->getArea(v);
  EXPECT_DOUBLE_EQ(v, 6);

  open->reverse();
  OdGePoint3d start;
  open->getStartPoint(start);
  EXPECT_TRUE(start.isEqualTo({3, 4, 0}));
  const auto copy = OdDgComplexString::createObject();
  copy->set3dElement(true);
  EXPECT_EQ(copy->setFromGeCurve(*open->getGeCurve()), eOk);
  // The bridge has become a real component, so the copy holds four where the source held three.
  EXPECT_EQ(copy->components()->ids().size(), 4u);
  // A lone segment is no chain and is refused. The drawing is compared only afterwards, so the
  // refusal must also leave the old components alone.
  EXPECT_EQ(copy->setFromGeCurve(OdGeLineSeg3d({0, 0, 0}, OdGePoint3d(1, 0, 0))), eWrongObjectType);
  EXPECT_TRUE(isNear(drawn(*copy), drawn(*open)));

  // The second piece runs backwards.
  const auto mixed = OdDgComplexString::createObject();
  mixed->components()->append(line({0, 0, 0}, {1, 0, 0}));
  mixed->components()->append(line({2, 0, 0}, {1, 0, 0}));
  OdGePoint3dArray strokes;
  // The piece is turned to follow on from the first, and the point they share appears once.
  mixed->getStrokePoints(strokes, 0);
  EXPECT_EQ(strokes, (OdGePoint3dArray{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}));
}

// The inner knots 2 and 4 divide 0 to 6 evenly and need no component of their own. With 1 and 4
// they are uneven, and a second component appears beside the poles.
TEST_F(Curves, SplinesKeepOnlyUnevenInnerKnots) {
  const OdGePoint3dArray poles = {{0, 0, 0}, {1, 2, 0}, {3, 2, 1}, {4, 0, 0}, {6, 1, 0}, {7, 3, 2}};
  const auto e = OdDgBSplineCurve3d::createObject();
  const auto components = [&e] { return e->components()->countComponents(); };
  EXPECT_EQ(e->setNurbsData(4, false, false, poles, {{0, 0, 0, 0, 2, 4, 6, 6, 6, 6}}, {}), eOk);
  EXPECT_EQ(components(), 1u);
  EXPECT_EQ(e->setNurbsData(4, false, false, poles, {{0, 0, 0, 0, 1, 4, 6, 6, 6, 6}}, {}), eOk);
  EXPECT_EQ(components(), 2u);
  OdGeNurbCurve3d curve;
  ASSERT_TRUE(e->getNurbCurve(curve));
  // Knots come back on the range 0 to 1, so the 1 of 0 to 6 becomes 1 / 6. Four zeros stand before
  // it.
  EXPECT_NEAR(curve.knots()[4], 1 / 6.0, 1e-12);
  const std::vector<uint8_t> before = recordOf(*e);
  // Order 7 needs at least seven poles and there are six. A refused definition must leave the
  // element as it was.
  EXPECT_EQ(e->setNurbsData(7, false, false, poles, {}, {}), eInvalidInput);
  EXPECT_EQ(recordOf(*e), before);

  const OdGePoint3d middle = curve.evalPoint(0.4);
  e->reverse();
  ASSERT_TRUE(e->getNurbCurve(curve));
  // Reversing maps a parameter t to 1 - t, so the point at 0.4 is now at 0.6.
  EXPECT_TRUE(curve.evalPoint(0.6).isEqualTo(middle));
  std::vector<OdSmartPtr<OdDgCurveElement>> pieces;
  // The cuts come unsorted and one comes twice. Only 0.2 and 0.9 remain, which makes three pieces.
  EXPECT_EQ(e->getSplitCurvesAt({0.9, 0.2, 0.9}, pieces), eOk);
  ASSERT_EQ(pieces.size(), 3u);
  for (const auto& piece : pieces) {
    OdGePoint3dArray points;
    piece->getStrokePoints(points, 0.01);
    for (const OdGePoint3d& p : points) EXPECT_LT(curve.distanceTo(p), 1e-7);
  }
}

TEST_F(Curves, PiecesOfAClosedSplineAreOpenAndKnowTheirPoles) {
  const auto e = OdDgBSplineCurve3d::createObject();
  OdGeNurbCurve3d::FitData fit;
  fit.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 0, 0}};
  // Equal tangents at both ends let the spline close smoothly. In the next test they are left out
  // and the same points give an open one.
  fit.startTangent = fit.endTangent = {1, -1, 0};
  ASSERT_EQ(e->setFromNurbCurve(OdGeNurbCurve3d(fit)), eOk);
  ASSERT_TRUE(e->isFitPointCurve());
  ASSERT_TRUE(e->isClosed());
  std::vector<OdSmartPtr<OdDgCurveElement>> pieces;
  // Even without a cut the result is one open piece, which is described by poles and no longer by
  // the points it was fitted through.
  EXPECT_EQ(e->getSplitCurvesAt({}, pieces), eOk);
  ASSERT_EQ(pieces.size(), 1u);
  EXPECT_FALSE(pieces[0]->isClosed());
  EXPECT_FALSE(static_cast<OdDgBSplineCurve&>(*pieces[0]).isFitPointCurve());
}

TEST_F(Curves, SplinesThroughPointsKeepACornerWhereTheirFreeEndsMeet) {
  const auto e = OdDgBSplineCurve3d::createObject();
  OdGeNurbCurve3d::FitData fit;
  fit.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 0, 0}};
  const OdGeNurbCurve3d drop(fit);
  ASSERT_EQ(e->setFromNurbCurve(drop), eOk);
  EXPECT_FALSE(e->isClosed());
  OdGeNurbCurve3d kept;
  ASSERT_TRUE(e->getNurbCurve(kept));
  EXPECT_TRUE(kept.evalPoint(1).isEqualTo(drop.evalPoint(1)));
}

TEST_F(Curves, NewDefinitionsOfSplinesAreUndone) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const auto curve = OdDgBSplineCurve3d::createObject();
  const OdGePoint3dArray poles = {{0, 0, 0}, {1, 2, 0}, {3, 2, 1}, {4, 0, 0}, {6, 1, 0}};
  // Only the inner knots are given: five poles less order 3 leave two.
  curve->setNurbsData(3, true, false, poles, {{0.1, 0.5}}, {1, 2, 3, 2, 1});
  const OdDgElementId id =
      database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(curve.get());
  const std::vector<uint8_t> before = recordOf(*curve, OdDgFiler::kUndo);
  const std::vector<Drawn> look = drawn(*curve, database);
  database->startTransaction();
  // The new definition has neither weights nor inner knots, so only the poles remain as a
  // component. Undoing it must bring back what was dropped, not just the old poles.
  EXPECT_EQ(id.open<OdDgBSplineCurve>(kOdDgForWrite)
                ->setNurbsData(2, false, false, {{0, 0, 0}, {9, 9, 9}}, {}, {}),
            eOk);
  EXPECT_EQ(curve->components()->countComponents(), 1u);
  database->abortTransaction();
  EXPECT_EQ(recordOf(*curve, OdDgFiler::kUndo), before);
  EXPECT_TRUE(isNear(drawn(*curve, database), look, 0));
}

TEST_F(Curves, ClosedSplinesRunSmoothlyIntoThemselves) {
  const auto e = OdDgBSplineCurve3d::createObject();
  const OdGePoint3dArray poles = {{0, 0, 0}, {4, 0, 0}, {4, 3, 1}, {1, 4, 0}, {-1, 2, 0}};
  for (const OdGeKnotVector& knots : {OdGeKnotVector(), OdGeKnotVector({0.1, 0.5, 0.6, 0.9})}) {
    // The same element is defined again for even and for uneven knots, so nothing of the first
    // round may show in the second.
    ASSERT_EQ(e->setNurbsData(4, true, true, poles, knots, {1, 2, 1, 0.5, 1}), eOk);
    OdGeNurbCurve3d curve;
    ASSERT_TRUE(e->getNurbCurve(curve));
    EXPECT_TRUE(curve.isClosed(1e-9));
    OdGeVector3d start, end;
    curve.evalPoint(0, &start);
    curve.evalPoint(1, &end);
    // Meeting in one point would allow a corner, so the tangents at both ends must agree too.
    EXPECT_TRUE(start.isEqualTo(end, 1e-7));
    EXPECT_TRUE(curve.controlPoints().first().isEqualTo(curve.startPoint()));
  }
  EXPECT_TRUE(e->isClosedElement());

  const OdGeCircArc3d circle({1, 2, 3}, {0, 0, 1}, {1, 0, 0}, 5);
  EXPECT_EQ(e->setFromGeCurve(circle), eOk);
  const std::vector<Drawn> round = drawn(*e);
  // Only a spline with weights can follow a circle exactly, so this tolerance would fail without
  // them.
  for (const OdGePoint3d& p : round.at(0).points) EXPECT_NEAR(p.distanceTo({1, 2, 3}), 5, 1e-9);
}

// Such a curve tells its first point three times at the end, and no direction.
TEST_F(Curves, ClosedSplinesThroughPointsRunSmoothlyIntoThemselves) {
  constexpr double kRadius = 10;
  const OdGeCircArc3d circle({}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, kRadius);
  OdGeNurbCurve3d::FitData fit;
  for (const double degrees : {0, 20, 60, 110, 160, 210, 260, 310, 360})
    fit.points.append(circle.evalPoint(degrees * kPi / 180));
  fit.startTangent = fit.endTangent = OdGeVector3d::kYAxis;
  const auto e = OdDgBSplineCurve3d::createObject();
  ASSERT_EQ(e->setFromNurbCurve(OdGeNurbCurve3d(fit)), eOk);
  // Rewrites the stored points directly: the list already ends at 360 degrees, its first point,
  // and two more copies make the three.
  e->components()->forEachOf<OdDgBSplinePoles>(kOdDgForWrite, [&](OdDgBSplinePoles& stored) {
    OdGePoint3dArray points = fit.points;
    for (int i = 0; i < 2; ++i) points.append(fit.points.first());
    stored.setPoles(points);
  });
  OdGePoint3dArray points;
  e->getStrokePoints(points, 1e-4);
  // The loop below would pass on an empty list, so enough points are demanded first.
  ASSERT_GT(points.size(), 50);
  for (const OdGePoint3d& p : points) EXPECT_NEAR(p.distanceTo({}), kRadius, 0.05);
}

TEST_F(Curves, DamagedCountsTakeWhatIsThere) {
  const auto e = through<OdDgLineString2d>({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}});
  std::vector<uint8_t> record = recordOf(*e);
  // The count now claims far more vertices than the record holds. Reading must stop at the end of
  // the data and still find the three.
  record[108] = record[109] = record[110] = record[111] = 0xFF;
  const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
  EXPECT_EQ(static_cast<OdDgLineString2d&>(*again).getVerticesCount(), 3u);
}

}  // namespace
