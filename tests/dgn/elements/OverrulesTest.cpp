// What programs may answer in place of elements, and what they are told.
#include <gtest/gtest.h>

#include <QStringList>
#include <QTemporaryDir>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/editing/OdDgGripPointsPE.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"
#include "tests/support/dgn_line.h"

namespace {

// Checks three ways for a program to take part in what elements do. Overrules registered for a
// class answer, alter or refuse calls in an element's place; a protocol extension supplies grip
// and snap points for curves; persistent reactors hear of changes to an element that was opened
// for writing and closed again. The small structs between the tests are the answering sides, and
// each test hooks them up, acts on an element and compares the outcome. Overrules and extensions
// hang on classes, not on single elements, so a test that adds them takes them off again before it
// ends.
struct Overrules : testing::Test {
  DgnModule module;
};

// --- a line of which everything is answered elsewhere

struct Drawing : OdDgDrawableOverrule {
  bool isApplicable(const OdRxObject& object) const override {
    // The unchecked cast relies on this overrule being registered for OdDgLine; registered for a
    // wider class it would read foreign objects as lines. Only lines that end right of x = 0 are
    // drawn by it.
    return static_cast<const OdDgLine&>(object).getEndPoint().x > 0;
  }
  bool worldDraw(const OdDgElement&, OdGiWorldDraw& draw) const override {
    // Radius 7 around the origin puts the right edge at x = 7 wherever the line lies, which tells
    // this drawing from the line's own.
    draw.geometry().circle({}, 7, OdGeVector3d::kZAxis);
    return true;
  }
};
struct Grips : OdDgGripOverrule {
  OdResult getGripPoints(const OdDgElement&, OdGePoint3dArray& points) const override {
    points.append({1, 2, 3});
    return eOk;
  }
};
struct Snaps : OdDgOsnapOverrule {
  OdResult getOsnapPoints(const OdDgElement&, const OdDgSnap& snap,
                          OdGePoint3dArray& points) const override {
    // Giving back the picked point shows that the snap reached the overrule with its data.
    points.append(snap.pick);
    return eOk;
  }
};
struct Transform : OdDgTransformOverrule {
  OdResult transformBy(OdDgElement& e, const OdGeMatrix3d& m) const override {
    // The base class does the real move; calling transformBy on the element would lead straight
    // back here. Applying the matrix twice turns a shift by 1 into a shift by 2.
    return OdDgTransformOverrule::transformBy(e, m * m);
  }
};
struct Guard : OdDgElementOverrule {
  OdResult erase(OdDgElement&, bool) const override { return eInvalidInput; }
};

TEST_F(Overrules, AnswerForTheElementsOfTheirClassUntilTheyAreRemoved) {
  const OdDgElementPtr e = line({0, 0, 0}, {2, 0, 0});
  // Gathers all answers in one tuple. The extents are taken before the move and the start point
  // after it, and the move stays, so each call begins where the last one left the line.
  const auto answers = [&e] {
    OdGePoint3dArray grips, snaps;
    OdDgSnap snap;
    snap.pick = {9, 9, 9};
    OdGeExtents3d drawn;
    odgiDrawnExtents(*e, drawn);
    const OdResult gripped = e->getGripPoints(grips), snapped = e->getOsnapPoints(snap, snaps);
    e->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
    return std::make_tuple(gripped, grips, snapped, snaps, std::round(drawn.max.x),
                           static_cast<OdDgLine&>(*e).getStartPoint().x);
  };
  const OdGePoint3dArray none;
  // Nobody answers for grips and snaps yet. The line is drawn up to x = 2, then shifted by a plain
  // 1.
  EXPECT_EQ(answers(), std::make_tuple(eNotImplementedYet, none, eNotImplementedYet, none, 2., 1.));

  const std::vector<OdSmartPtr<OdRxOverrule>> all = {odNew<Drawing>(), odNew<Grips>(),
                                                     odNew<Snaps>(), odNew<Transform>()};
  // Registered for a parent class; one for another class counts for nothing.
  for (const auto& o : all) OdRxOverrule::add(OdDgLine::rxClass(), o);
  const auto other = odNew<Guard>();
  OdRxOverrule::add(OdDgArc::rxClass(), other);
  // The doubled shift takes the start from 1 to 3, and 7 is the edge of the circle.
  EXPECT_EQ(answers(), std::make_tuple(eOk, OdGePoint3dArray{{1, 2, 3}}, eOk,
                                       OdGePoint3dArray{{9, 9, 9}}, 7., 3.));
  // Switches registered overrules off without removing them, so the start moves by 1 again, from 3
  // to 4.
  OdRxOverrule::setIsOverruling(false);
  EXPECT_EQ(std::get<5>(answers()), 4);
  OdRxOverrule::setIsOverruling(true);
  // This move is doubled as well: the line goes from 4..6 to -96..-94. Its end is no longer right
  // of 0, so the line draws itself and the extents end at -94.
  e->transformBy(OdGeMatrix3d::translation({-50, 0, 0}));
  EXPECT_EQ(std::get<4>(answers()), -94);  // not applicable there

  for (const auto& o : all) OdRxOverrule::remove(OdDgLine::rxClass(), o);
  OdRxOverrule::remove(OdDgArc::rxClass(), other);
  EXPECT_EQ(std::get<0>(answers()), eNotImplementedYet);
}

TEST_F(Overrules, MayRefuseToOpenAndToErase) {
  // Refuses opening for writing only; the refusal to erase is inherited from Guard.
  struct Locked : Guard {
    OdResult open(OdDgElement&, OdDgOpenMode mode) const override {
      return mode == kOdDgForWrite ? eInvalidInput : eOk;
    }
  };
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const OdDgElementPtr e = line({}, {1, 0, 0});
  const OdDgElementId id = database->addElement(e);
  const auto locked = odNew<Locked>();
  OdRxOverrule::add(OdDgElement::rxClass(), locked);
  EXPECT_TRUE(id.openElement());
  EXPECT_FALSE(id.openElement(kOdDgForWrite));
  // Asked through the pointer kept from creation, because opening for writing yields nothing while
  // the overrule stands.
  EXPECT_EQ(e->erase(), eInvalidInput);
  OdRxOverrule::remove(OdDgElement::rxClass(), locked);
  EXPECT_EQ(e->erase(), eOk);
  EXPECT_TRUE(id.isErased());
}

// --- what a program that edits designs needs of the curves: their ends, middles and centres

struct CurvePoints : OdDgGripPointsPE {
  OdResult getGripPoints(const OdDgElement& e, OdGePoint3dArray& points) const override {
    const auto& curve = static_cast<const OdDgCurveElement&>(e);
    double last = 0, length = 0;
    OdGePoint3d start, middle, end;
    // A curve without a start point passes its own error on and adds no points.
    if (const OdResult none = curve.getStartPoint(start)) return none;
    curve.getEndPoint(end);
    curve.getEndParam(last);
    curve.getDistAtParam(last, length);
    // Half the length, not half the parameter, so that the middle is right on strings whose
    // segments differ in length.
    curve.getPointAtDist(length / 2, middle);
    for (const OdGePoint3d& p : {start, middle, end}) points.append(p);
    return eOk;
  }
  OdResult getOsnapPoints(const OdDgElement& e, const OdDgSnap&,
                          OdGePoint3dArray& points) const override {
    // Arcs and ellipses offer their centre instead; other curves snap to the same three points
    // that serve as grips.
    if (!e.isKindOf(OdDgEllipticCurve::rxClass())) return getGripPoints(e, points);
    points.append(static_cast<const OdDgEllipticCurve&>(e).getOrigin());
    return eOk;
  }
};

// Makes a circular curve of radius 2 around (10, 0, 0). The angles count for arcs only; an ellipse
// ignores both, and the compile-time test keeps the setters out of its instance.
template <class T>
OdSmartPtr<T> round(double start, double sweep) {
  const auto e = odNew<T>();
  e->setOrigin({10, 0, 0});
  e->setPrimaryAxis(2);
  e->setSecondaryAxis(2);
  if constexpr (std::is_base_of_v<OdDgArc, T>) e->setStartAngle(start), e->setSweepAngle(sweep);
  return e;
}

TEST_F(Overrules, ExtensionsTellWhereToTakeHoldOfCurves) {
  const auto string = OdDgLineString2d::createObject();
  // The legs are 3 and 5 long, so the middle lies 4 along the way: the whole first leg and 1 up
  // the second, at (3, 1, 0).
  string->setVertices({{0, 0, 0}, {3, 0, 0}, {3, 5, 0}});
  const struct {
    OdDgElementPtr element;
    OdGePoint3dArray grips, snaps;
  } cases[] = {
      {line({1, 2, 3}, {3, 2, 3}),
       {{1, 2, 3}, {2, 2, 3}, {3, 2, 3}},
       {{1, 2, 3}, {2, 2, 3}, {3, 2, 3}}},
      {string, {{0, 0, 0}, {3, 1, 0}, {3, 5, 0}}, {{0, 0, 0}, {3, 1, 0}, {3, 5, 0}}},
      {round<OdDgArc2d>(0, kPi), {{12, 0, 0}, {10, 2, 0}, {8, 0, 0}}, {{10, 0, 0}}},
      {round<OdDgArc3d>(0, -kPi), {{12, 0, 0}, {10, -2, 0}, {8, 0, 0}}, {{10, 0, 0}}},
      {round<OdDgEllipse2d>(0, 0), {{12, 0, 0}, {8, 0, 0}, {12, 0, 0}}, {{10, 0, 0}}},
  };
  // The tolerance allows for rounding in points computed from angles and lengths. With both ends
  // given, lists of different size are unequal.
  const auto near = [](const OdGePoint3dArray& a, const OdGePoint3dArray& b) {
    return std::equal(
        a.begin(), a.end(), b.begin(), b.end(),
        [](const OdGePoint3d& p, const OdGePoint3d& q) { return p.isEqualTo(q, 1e-7); });
  };
  // Hung on the common base class, where lines, strings, arcs and ellipses all find it.
  OdDgCurveElement::rxClass()->addX(OdDgGripPointsPE::rxClass(), odNew<CurvePoints>());
  for (const auto& c : cases) {
    SCOPED_TRACE(qPrintable(c.element->isA()->name()));
    OdGePoint3dArray grips, snaps, moved, expected;
    EXPECT_EQ(c.element->getGripPoints(grips), eOk);
    EXPECT_EQ(c.element->getOsnapPoints({}, snaps), eOk);
    EXPECT_TRUE(near(grips, c.grips));
    EXPECT_TRUE(near(snaps, c.snaps));
    // Any grip moves the whole element, unless the extension says otherwise.
    EXPECT_EQ(c.element->moveGripPointsAt({}, {5, 5, 0}), eInvalidInput);
    EXPECT_EQ(c.element->moveGripPointsAt({1}, {5, 5, 0}), eOk);
    c.element->getGripPoints(moved);
    for (const OdGePoint3d& p : grips) expected.append(p + OdGeVector3d(5, 5, 0));
    EXPECT_TRUE(near(moved, expected));
  }
  OdDgCurveElement::rxClass()->delX(OdDgGripPointsPE::rxClass());
}

// --- reactors

// An element that notes what it hears of others.
struct Neighbour : OdDgLine3d {
  QStringList events;
  OdDgElementId hears;
  void elementModified(OdDgElement* e) override { events << "modified", hears = e->elementId(); }
  void graphicsModified(OdDgElement*) override { events << "graphics"; }
  void linkagesModified(OdDgElement*) override { events << "linkages"; }
  void elementErased(OdDgElement*, bool) override { events << "erased"; }
  void elementClosed(OdDgElementId id) override { events << "closed", hears = id; }
};

TEST_F(Overrules, PersistentReactorsAreToldOfChanges) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const auto neighbour = odNew<Neighbour>();
  const OdDgElementId other = database->addElement(neighbour);
  const OdDgElementId id = database->addElement(line({}, {1, 0, 0}));
  id.openElement(kOdDgForWrite)->addPersistentReactor(other);
  id.openElement(kOdDgForWrite)->addPersistentReactor(id);  // never told of itself
  // Hands over the notes and leaves an empty list, so each check sees only what came since the
  // last one. The bare call below drops what the setup caused.
  const auto heard = [&] { return std::exchange(neighbour->events, {}); };
  heard();

  // The opened pointer is a temporary; it goes at the end of the statement, which closes the
  // element and puts "closed" last.
  id.openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  EXPECT_EQ(heard(), (QStringList{"graphics", "modified", "closed"}));
  EXPECT_EQ(neighbour->hears, id);
  id.openElement(kOdDgForWrite)->setStringLinkage(1, "named");
  EXPECT_EQ(heard(), (QStringList{"graphics", "linkages", "modified", "closed"}));
  (void)id.openElement(kOdDgForWrite);
  // Opening for writing without changing anything tells nobody.
  EXPECT_EQ(heard(), QStringList());

  // Who takes the element's place has them too.
  id.openElement(kOdDgForWrite)->handOverTo(line({}, {2, 0, 0}));
  // Drops the notes of the handover itself. The new line was never given a reactor, so what is
  // heard below shows that it took over the old one's.
  heard();
  database->startTransaction();  // or it would be gone for good
  id.openElement(kOdDgForWrite)->erase();
  database->endTransaction();
  EXPECT_EQ(heard(), (QStringList{"graphics", "erased", "modified", "closed"}));
  // The element is erased by now and opens only with true as the second argument. Once the
  // neighbour is off the list, even the return of the element goes unheard.
  id.openElement(kOdDgForWrite, true)->removePersistentReactor(other);
  id.openElement(kOdDgForWrite, true)->erase(false);
  EXPECT_EQ(heard(), QStringList());
}

}  // namespace
