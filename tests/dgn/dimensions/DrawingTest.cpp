// What dimensions draw, in a database whose units are those of its elements.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Builds dimensions in memory with round sizes, draws them and compares what was drawn with
// coordinates that can be worked out by hand. The fixture makes a dimension from a type number and
// its points, ties it to a database and passes it to drawn(), whose list hasLine and count then
// search. Where a text stands is asked of an OdDgDimensionLayout, built anew after a setting has
// changed. The later Layouts fixture adds a text of known width and a minimum leader, so that the
// length of a dimension decides what has room in it.
struct DimensionDrawings : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();

  // Letters 1 wide and high, arrows 2 long and 1 high, other distances of 0.5. The number comes
  // with the first or, of angles, the second point.
  OdDgDimensionPtr dimension(int type, const Points& points, double offset = 0) {
    const OdDgDimensionPtr d = ElementClassMap::createElement(OdDgType::kDimension, type);
    d->setDatabase(database.get());
    for (const OdGePoint3d& p : points) {
      OdDgDimPoint point;
      point.position = p;
      // The count is read before the point is added, so it is the index that this point will get.
      if (d->getPointsCount() == (d->isAngular() ? 1 : 0)) point.offset1 = offset;
      point.setModeCode(OdDgDimPoint::kCenter);
      d->addPoint(point);
    }
    OdDgDimTextInfo info;
    info.textWidth = info.textHeight = 1;
    d->setTextInfo(info);
    OdDgDimGeometry g;
    // distances() gives pointers into g, so the loop writes the fields themselves. The arrow sizes
    // are set after it, or the loop could overwrite them with 0.5.
    for (double* distance : g.distances()) *distance = 0.5;
    g.terminatorWidth = 2;
    g.terminatorHeight = 1;
    d->setGeometry(g);
    return d;
  }
  std::vector<Drawn> drawing(const OdDgDimensionPtr& d) { return drawn(*d, database.get()); }
};

// Whether one of the lines runs through these points, in any direction.
bool hasLine(const std::vector<Drawn>& all, Points points) {
  // The first pass compares in the order given, the second in reverse; the turn happens in the
  // loop's step between them. The list is a copy, so the caller's stays as it was.
  for (int i = 0; i < 2; ++i, std::reverse(points.begin(), points.end()))
    for (const Drawn& x : all)
      if (x.kind == Drawn::kLine && isNear(x.points, points)) return true;
  return false;
}
int count(const std::vector<Drawn>& all, Drawn::Kind kind) {
  return int(std::count_if(all.begin(), all.end(), [=](const Drawn& x) { return x.kind == kind; }));
}
// The middle of a text, at the height of its base line.
OdGePoint3d middle(const OdDgDimensionLayout::Text& t) {
  // The origin is where the base line starts, so half the width along the direction leads to its
  // middle: an origin at x = 9 and a width of 2 give 10.
  return t.origin + t.direction * (t.width / 2);
}

// The offset of 5 puts the dimension line at y = 5, in two segments. The ten lines expected are
// twice the five that the second segment draws alone at the end.
TEST_F(DimensionDrawings, LinesBetweenPoints) {
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {20, 1, 0}, {40, 0, 0}}, 5);
  const std::vector<Drawn> all = drawing(d);
  EXPECT_EQ(count(all, Drawn::kLine), 10);
  EXPECT_EQ(count(all, Drawn::kText), 2);
  // An extension line leaves a gap of 0.5 at its point and goes 0.5 past the dimension line, here
  // from 0.5 to 5.5. The second point lies 1 higher, so its line starts at 1.5 but ends at the
  // same height.
  EXPECT_TRUE(hasLine(all, {{0, 0.5, 0}, {0, 5.5, 0}}));
  EXPECT_TRUE(hasLine(all, {{20, 1.5, 0}, {20, 5.5, 0}}));
  EXPECT_TRUE(hasLine(all, {{20, 5, 0}, {40, 5, 0}}));
  // An open arrow is one line of three points with the tip in the middle. Its ends lie 2 behind
  // the tip and half of the arrow's height, 0.5, to either side.
  EXPECT_TRUE(hasLine(all, {{2, 5.5, 0}, {0, 5, 0}, {2, 4.5, 0}}));
  EXPECT_TRUE(hasLine(all, {{38, 4.5, 0}, {40, 5, 0}, {38, 5.5, 0}}));
  const OdDgDimensionLayout texts(*d);
  // A text has the index of the point that ends its segment, so 1 is the one between 0 and 20. Its
  // base line is a margin of 0.5 above the line at 5. Index 3 is past the last point and gives a
  // text without width.
  EXPECT_TRUE(middle(texts.getText(1)).isEqualTo({10, 5.5, 0}));
  EXPECT_TRUE(middle(texts.getText(2)).isEqualTo({30, 5.5, 0}));
  EXPECT_EQ(texts.getText(3).width, 0);

  // In the line, the text parts it.
  d->setTextLocation(0);
  const OdDgDimensionLayout::Text text = OdDgDimensionLayout(*d).getText(1);
  // A letter of height 1 that is centred on the line at 5 has its base line at 4.5. The line then
  // stops a margin of 0.5 before the text.
  EXPECT_TRUE(middle(text).isEqualTo({10, 4.5, 0}));
  EXPECT_TRUE(hasLine(drawing(d), {{0, 5, 0}, {10 - text.width / 2 - 0.5, 5, 0}}));

  // Without room, text and arrows go outside.
  d->setTextLocation(1);
  d->setFlag(kDimFitOverride, 3);
  EXPECT_TRUE(hasLine(drawing(d), {{-2, 5.5, 0}, {0, 5, 0}, {-2, 4.5, 0}}));

  // One segment alone, with its own lines.
  DrawnList alone;
  OdGiContextForDgDatabase context(database);
  OdGiBaseVectorizer draw(alone, &context);
  d->setFlag(kDimFitOverride, 0);
  // Segments count from 0, so this is the one from 20 to 40. The extension line at x = 0 belongs
  // to the other and must be missing.
  OdDgDimensionExportPE::drawSegment(d, draw, 1);
  EXPECT_EQ(count(alone.all, Drawn::kLine), 5);
  EXPECT_FALSE(hasLine(alone.all, {{0, 0.5, 0}, {0, 5.5, 0}}));
}

TEST_F(DimensionDrawings, TerminatorsMayBeFilledOrReplaced) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {40, 0, 0}}, 5);
  d->setFlag(kDimArrowheadMode, 2);
  const std::vector<Drawn> filled = drawing(d);
  ASSERT_EQ(count(filled, Drawn::kPolygon), 2);
  // For anything but a polygon both sides are false, so the fill is demanded of the polygons
  // alone.
  for (const Drawn& x : filled)
    EXPECT_EQ(x.traits.fillType == kOdGiFillAlways && x.kind == Drawn::kPolygon,
              x.kind == Drawn::kPolygon);

  // A cell of 4 by 2 units shrinks to the size of the arrows. Its X axis points as they do.
  const auto cell = OdDgSharedCellDefinition::createObject();
  // The definition joins the database before its id is asked for, as the option below refers to
  // the cell by its handle.
  database->addElement(cell.get());
  const auto diagonal = odNewInForm<OdDgLine>(false);
  diagonal->setEndPoint({4, 2, 0});
  cell->add(diagonal.get());
  const auto option = odNew<OdDgDimOptionTerminators>();
  option->setReplacement(kDimArrow, option->kCell);
  option->setCellId(kDimArrow, cell->elementId().getHandle());
  d->setOption(option.get());
  std::vector<Drawn> all = drawing(d);
  EXPECT_EQ(count(all, Drawn::kPolygon), 0);
  // Half of (4, 2) is (2, 1). The left arrow points to the left, which turns the cell by half a
  // turn, so its line runs from the tip (0, 5) by (-2, -1) to (-2, 4). The right one isn't turned
  // and ends at (42, 6).
  EXPECT_TRUE(hasLine(all, {{0, 5, 0}, {-2, 4, 0}}));
  EXPECT_TRUE(hasLine(all, {{40, 5, 0}, {42, 6, 0}}));
  database->getSharedCellDefinitionTable()->scale(0.25);
  EXPECT_TRUE(hasLine(drawing(d), {{0, 5, 0}, {-2, 4, 0}})) << "whatever the definitions' scale";
  std::vector<OdDgElementPtr> parts;
  // Taken apart, the dimension gives a reference to the shared cell for each of its two arrows,
  // not the line inside the cell.
  d->explode(parts);
  EXPECT_EQ(
      std::count_if(parts.begin(), parts.end(),
                    [](const auto& e) { return e->isKindOf(OdDgSharedCellReference::rxClass()); }),
      2);

  option->setReplacement(kDimArrow, option->kSymbol);
  option->setSymbol(kDimArrow, 'x', 0);
  all = drawing(d);
  const auto symbol = std::find_if(all.begin(), all.end(), [](auto& x) { return x.text == "x"; });
  ASSERT_NE(symbol, all.end());
  // The left symbol is turned by half a turn as well: it runs from x = 1 back to 0 and hangs down
  // from its base line. With a height of 1 and a base line at 5.5 it is centred on the line at 5.
  EXPECT_TRUE(isNear(symbol->points, {{1, 5.5, 0}, {0, 5.5, 0}}));
}

TEST_F(DimensionDrawings, AFontThatTheDesignLacksMayStayButNotCome) {
  const OdDgDimensionPtr d = OdDgDimSizeArrow::createObject();
  OdDgDimTextInfo info;
  info.font = 777;
  // The font is set while the dimension has no database to look it up in. Once it has one, the
  // same number may be set again, as it changes nothing, but another unknown number throws.
  d->setTextInfo(info);
  d->setDatabase(database.get());
  EXPECT_NO_THROW(d->setTextInfo(info));
  info.font = 778;
  EXPECT_THROW(d->setTextInfo(info), OdError);
}

TEST_F(DimensionDrawings, StackedLinesStartAtTheFirstPoint) {
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kStackedLocation, {{0, 0, 0}, {20, 0, 0}, {40, 0, 0}}, 2);
  // The offset of 2 places the first line, and the step is counted from there: the second lies at
  // 2 + 5 = 7 or at 2 - 5 = -3. Both must start at x = 0, the second passing over the first
  // segment.
  for (const double step : {5, -5}) {
    OdDgDimGeometry g = d->getGeometry();
    g.stackOffset = step;
    d->setGeometry(g);
    const std::vector<Drawn> all = drawing(d);
    EXPECT_TRUE(hasLine(all, {{0, 2, 0}, {20, 2, 0}}));
    EXPECT_TRUE(hasLine(all, {{0, 2 + step, 0}, {40, 2 + step, 0}}));
  }
}

// Beside each other for their height, above each other for their length, and once more their
// height. The measured points needn't lie along the line.
TEST_F(DimensionDrawings, StackedLinesLeaveRoomForHorizontalTexts) {
  for (const bool isUpright : {false, true}) {
    const Points points = isUpright ? Points{{0, 0, 0}, {30, 20, 0}, {0, 40, 7}}
                                    : Points{{0, 0, 0}, {20, 30, 7}, {40, 0, 0}};
    const OdDgDimensionPtr d = dimension(OdDgDimension::kStackedLocation, points, 2);
    if (isUpright) d->setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
    OdDgDimGeometry g = d->getGeometry();
    // Without a step of its own the stack gets its distance from the texts, which is what is
    // measured here.
    g.stackOffset = 0;
    d->setGeometry(g);
    d->setFlag(kDimTextHorizontal, true);
    const OdDgDimensionLayout layout(*d);
    const auto measures = layout.getMeasures();
    ASSERT_EQ(measures.size(), 2u);
    // For the upright dimension the lines must be apart by the length of a text for 20, two
    // margins of 0.5 and the height of 1. For the flat one it is 0.5 + 2.5 * 1 = 3, whatever the
    // length of the text.
    const double height = d->getTextInfo().textHeight, margin = g.textMargin,
                 across = OdDgDimTextDraw(*d, 20, 1).getTextLength() + 2 * margin + height;
    EXPECT_NEAR(measures[0].lineStart.distanceTo(measures[1].lineStart),
                isUpright ? across : margin + 2.5 * height, 1e-9);
  }
}

TEST_F(DimensionDrawings, ANarrowSegmentLeavesItsChainUnlessThatKeepsItsLine) {
  // The second segment, from 20 to 21, is too short for its text. Its line therefore moves up from
  // the common height of 5 to more than 6, until the flag holds it there.
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {20, 0, 0}, {21, 0, 0}}, 5);
  EXPECT_GT(OdDgDimensionLayout(*d).getMeasures().at(1).lineEnd.y, 6);
  d->setFlag(kDimKeepsLine, true);
  EXPECT_EQ(OdDgDimensionLayout(*d).getMeasures().at(1).lineEnd.y, 5);
}

TEST_F(DimensionDrawings, ATextPlacedByHandStaysWhereItHasRoom) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {20, 0, 0}}, 5);
  OdDgDimPoint end;
  end.position = {22.5, 0, 0};
  end.offset1 = 0.1;
  end.offset2 = 0.2;  // too little for a leader
  end.setText(end.kPrimary, "1");
  d->addPoint(end);
  // This layout is made before the leader option is set and serves as the state to compare with.
  // As the text stands too near the line for a leader, the option must not move it.
  OdDgDimensionLayout layout(*d);
  EXPECT_EQ(layout.getMeasures().at(1).lineEnd.y, 5);

  const auto leader = odNew<OdDgDimOptionOffset>();
  leader->setChainType(leader->kLine);
  d->setOption(leader.get());
  EXPECT_TRUE(OdDgDimensionLayout(*d).getText(2).origin.isEqualTo(layout.getText(2).origin));
}

TEST_F(DimensionDrawings, RadiusAndDiameter) {
  // The centre comes first, then a point of the circle, which makes the radius 5, then the place
  // of the text: at x = 8 outside of the circle, at x = 2 within it.
  const Points outside{{0, 0, 0}, {0, 5, 0}, {8, 0, 0}}, inside{{0, 0, 0}, {0, 5, 0}, {2, 0, 0}};
  const OdDgDimensionPtr radius = dimension(OdDgDimension::kRadius, outside);
  radius->setRadialMode(0);
  radius->setTextLocation(0);
  std::vector<Drawn> all = drawing(radius);
  ASSERT_EQ(count(all, Drawn::kLine), 2);
  // The leader goes from the circle at x = 5 to the given point at 8, with the tip of the arrow on
  // the circle. The text follows after a margin, at 8.5, and its base line at -0.5 centres it on
  // the leader.
  EXPECT_TRUE(hasLine(all, {{5, 0, 0}, {8, 0, 0}}));
  EXPECT_TRUE(hasLine(all, {{7, 0.5, 0}, {5, 0, 0}, {7, -0.5, 0}}));
  EXPECT_TRUE(OdDgDimensionLayout(*radius).getText(0).origin.isEqualTo({8.5, -0.5, 0}));

  const OdDgDimensionPtr diameter = dimension(OdDgDimension::kDiameter, inside);
  all = drawing(diameter);
  // The line of a diameter crosses the whole circle from -5 to 5, though the given point is at 2.
  // The text stands over the centre, a margin of 0.5 above the line.
  EXPECT_TRUE(hasLine(all, {{-5, 0, 0}, {5, 0, 0}}));
  EXPECT_TRUE(middle(OdDgDimensionLayout(*diameter).getText(0)).isEqualTo({0, 0.5, 0}));

  // To the left of a leader that ends at -8, behind it or above it. An elbow is 2 long.
  const OdDgDimensionPtr left =
      dimension(OdDgDimension::kRadius, {{0, 0, 0}, {0, 5, 0}, {-8, 0, 0}});
  const struct {
    bool isHorizontal, isAbove;
    double end;  // of the text, where the leader ends
  } cases[] = {{false, false, -8.5}, {false, true, -8}, {true, true, -11}};
  // Behind the leader the text ends a margin before -8, at -8.5. Above it, it begins at -8 and
  // reads back over the leader. The elbow of a horizontal text leads on to -10, and the text ends
  // 1 further, at -11.
  for (const auto& c : cases) {
    left->setFlag(kDimTextHorizontal, c.isHorizontal);
    left->setTextLocation(c.isAbove);
    const OdDgDimensionLayout::Text text = OdDgDimensionLayout(*left).getText(0);
    EXPECT_TRUE(text.direction.isEqualTo(OdGeVector3d::kXAxis));
    const bool isOnLeader = c.isAbove && !c.isHorizontal;
    // A text on the leader is checked by its start, the other two by their right end. They read
    // from left to right on this side too, so the right end is the origin plus the width.
    EXPECT_NEAR(text.origin.x + (isOnLeader ? 0 : text.width), c.end, 1e-9);
  }
}

TEST_F(DimensionDrawings, DiametersBesideTheirCircle) {
  // The circle has a radius of 2 around the origin, and the third point puts the line at y = 9.
  // The extension lines start from the circle's sides at x = -2 and x = 2, again with gaps and
  // overshoots of 0.5.
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kDiameterParallel, {{0, 0, 0}, {2, 0, 0}, {0, 9, 0}});
  d->setFlag(kDimAlignment, 1);
  const std::vector<Drawn> all = drawing(d);
  EXPECT_TRUE(hasLine(all, {{-2, 0.5, 0}, {-2, 9.5, 0}}));
  EXPECT_TRUE(hasLine(all, {{2, 0.5, 0}, {2, 9.5, 0}}));
  EXPECT_TRUE(hasLine(all, {{-2, 9, 0}, {2, 9, 0}}));
}

TEST_F(DimensionDrawings, Angles) {
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kAngleSize, {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}}, 10);
  d->setLeftExtensionLine(false);  // says nothing: points do
  std::vector<Drawn> all = drawing(d);
  // The measured points are 10 from the centre and the offset adds 10, so the arc has a radius of
  // 20. The extension lines run outward from 10.5 to 20.5.
  EXPECT_TRUE(hasLine(all, {{10.5, 0, 0}, {20.5, 0, 0}}));
  EXPECT_TRUE(hasLine(all, {{0, 10.5, 0}, {0, 20.5, 0}}));
  ASSERT_EQ(count(all, Drawn::kCurve), 1);
  for (const Drawn& x : all)
    for (const OdGePoint3d& p : x.points)
      EXPECT_TRUE(x.kind != Drawn::kCurve || std::fabs(p.distanceTo({}) - 20) < 1e-9);
  // Tip and back of an arrow lie on the arc.
  const auto arrow = std::find_if(all.begin(), all.end(), [](const Drawn& x) {
    return x.points.size() == 3 && x.points[1].isEqualTo({20, 0, 0});
  });
  ASSERT_NE(arrow, all.end());
  // The middle of the arrow's open end. The arrow lies along a chord and isn't just tangent to the
  // arc, so this point is 20 from the centre as well, within 0.01.
  const OdGePoint3d back = arrow->points[0] + (arrow->points[2] - arrow->points[0]) / 2;
  EXPECT_NEAR(back.distanceTo({}), 20, 1e-2);
  const OdGePoint3d place = middle(OdDgDimensionLayout(*d).getText(0));
  // The angle goes from the X axis to the Y axis, so its middle is at 45 degrees, where x and y
  // are equal. The rest of the circle has its middle just opposite, with both negative.
  EXPECT_NEAR(place.x, place.y, 1e-9);

  // What remains of the circle.
  d->setExtraFlag(kDimOtherAngle, 1);
  const OdGePoint3d opposite = middle(OdDgDimensionLayout(*d).getText(0));
  EXPECT_NEAR(opposite.x, opposite.y, 1e-9);
  EXPECT_LT(opposite.x, 0);

  // The flag is cleared before the mirroring, as the result is compared with the place of the text
  // in the first angle.
  d->setExtraFlag(kDimOtherAngle, 0);
  d->transformBy(OdGeMatrix3d::scaling({-1, 1, 1}));
  const OdGePoint3d mirrored = middle(OdDgDimensionLayout(*d).getText(0));
  EXPECT_TRUE(mirrored.isEqualTo({-place.x, place.y, 0}, 1e-9));
}

// A text "88", about 1.5 long, between leaders of 3.
struct Layouts : DimensionDrawings {
  // The fixed text makes its width independent of the measured value. The minimum leader counts
  // with its flag set, so both are given.
  OdDgDimensionPtr prepared(int type, const Points& points, double offset) {
    const OdDgDimensionPtr d = dimension(type, points, offset);
    changeEnd(*d, [](OdDgDimPoint& p) { p.setText(p.kPrimary, "88"); });
    OdDgDimGeometry g = d->getGeometry();
    g.minimumLeader = 3;
    g.hasMinimumLeader = true;
    d->setGeometry(g);
    return d;
  }
  OdDgDimensionPtr straight(double length) {
    return prepared(OdDgDimension::kSizeArrow, {{0, 0, 0}, {length, 0, 0}}, 5);
  }
  // Of radius 100, with its middle at the top.
  OdDgDimensionPtr arc(double length) {
    // The points lie at 90 and the offset adds 10. An arc of this length at radius 100 spans
    // length / 100 radians, half of it on either side of the Y axis: for 40 that is 0.2, with x
    // about 17.9 and y about 88.2. The right point comes first, so the arc runs to the left.
    const double x = 90 * std::sin(length / 200), y = 90 * std::cos(length / 200);
    return prepared(OdDgDimension::kAngleSize, {{0, 0, 0}, {x, y, 0}, {-x, y, 0}}, 10);
  }
  template <class Change>
  static void changeEnd(OdDgDimension& d, Change change) {
    // Copies the points, changes the last one, then empties the dimension and adds them again.
    // There must be at least one point, as back() has no meaning in an empty list.
    std::vector<OdDgDimPoint> points;  // only new ones can be placed by hand
    for (int i = 0; i < d.getPointsCount(); ++i) points.push_back(d.getPoint(i));
    change(points.back());
    d.setPointCount(0);
    for (const OdDgDimPoint& p : points) d.addPoint(p);
  }
  static OdDgDimensionLayout::Text textOf(const OdDgDimension& d) {
    return OdDgDimensionLayout(d).getText(d.isAngular() ? 0 : 1);
  }
  // T for a text between the extension lines, A for arrows there.
  std::string whatIsInside(const OdDgDimensionPtr& d) {
    // Goes by the lines of three points, which are the open arrows; with fewer than two of them
    // at() throws.
    std::vector<Points> arrows;
    for (const Drawn& x : drawing(d))
      if (x.kind == Drawn::kLine && x.points.size() == 3) arrows.push_back(x.points);
    const OdGePoint3d from = arrows.at(0)[1], to = arrows.at(1)[1], text = middle(textOf(*d));
    // The text is inside if it lies ahead of each tip in the direction of the other. With tips at
    // 0 and 12 and the text at 6, both products are 72, which gives T. The first arrow stands for
    // both: its end at x = 2 lies toward the other tip and gives A, one at -2 doesn't.
    return {(text - from).dot(to - from) > 0 && (text - to).dot(from - to) > 0 ? 'T' : '-',
            (arrows[0][0] - from).dot(to - from) > 0 ? 'A' : '-', ' '};
  }
};

TEST_F(Layouts, TheFitModeTellsWhatGoesOutside) {
  // Room for nothing, for the text, for text or arrows, for both.
  const double lengths[] = {2, 4, 7, 12};
  // The strings hold a group of two signs and a space for each of the four lengths, as
  // whatIsInside returns them. At length 7, "-A" means that the arrows stay and the text goes out,
  // "T-" the reverse.
  const struct {
    OdDgDimFitMode mode;
    const char *onLine, *onArc;
  } cases[] = {{kDimFitTerminatorsThenText, "-- T- T- TA ", "-- T- TA TA "},
               {kDimFitReverseTerminators, "T- T- T- T- ", "-- T- TA TA "},
               {kDimFitTerminatorsInside, "TA TA TA TA ", "-- T- TA TA "},
               {kDimFitTerminatorsOutside, "T- T- T- T- ", "-- T- TA TA "},
               {kDimFitTextInside, "T- T- T- TA ", "T- T- T- TA "},
               {kDimFitTextFirst, "-- -- -A TA ", "-- -- -A TA "},
               {kDimFitBoth, "-- -- -- TA ", "-- -- -- TA "},
               {kDimFitEither, "-- T- T- TA ", "-- -- -A TA "}};
  for (const auto& c : cases) {
    std::string onLine, onArc, horizontal;
    for (const double length : lengths) {
      const OdDgDimensionPtr line = straight(length), angle = arc(length);
      line->setFitMode(c.mode);
      angle->setFitMode(c.mode);
      onLine += whatIsInside(line);
      onArc += whatIsInside(angle);
      // The same dimension is drawn again with a horizontal text, which must not change what fits
      // on the arc.
      angle->setFlag(kDimTextHorizontal, 1);
      horizontal += whatIsInside(angle);
    }
    EXPECT_EQ(onLine, c.onLine) << c.mode;
    EXPECT_EQ(onArc, c.onArc) << c.mode;
    EXPECT_EQ(horizontal, c.onArc) << c.mode;
  }
}

TEST_F(Layouts, AnArcIsOpenWhereItsTextStands) {
  // Of the text's middle, along an arc of 40 that runs from right to left.
  const std::pair<OdDgDimPoint::Justification, double> cases[] = {
      {OdDgDimPoint::kLeft, 3.8}, {OdDgDimPoint::kCenter, 20}, {OdDgDimPoint::kRight, 36.2}};
  for (const auto& c : cases)
    for (const bool isHorizontal : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.first << isHorizontal);
      const OdDgDimensionPtr d = arc(40);
      d->setTextLocation(0);
      d->setFlag(kDimTextHorizontal, isHorizontal);
      changeEnd(*d, [&c](OdDgDimPoint& p) { p.setModeCode(c.first); });
      // Turns a point into its way along the arc. atan2 with x first is the angle from the Y axis,
      // positive to the right: the right end at 0.2 gives 20 - 20 = 0, the top 20, the left end
      // 40. A leader of 3 and half of the text make the 3.8 expected at the start.
      const auto along = [](const OdGePoint3d& p) { return 20 - 100 * std::atan2(p.x, p.y); };
      const OdDgDimensionLayout::Text text = textOf(*d);
      EXPECT_NEAR(along(middle(text)), c.second, 0.2);
      std::vector<double> ends;
      for (const Drawn& x : drawing(d))
        if (x.kind == Drawn::kCurve)
          ends.insert(ends.end(), {along(x.points[0]), along(x.points[8])});
      // The gap reaches half a text and a margin to both sides, about 1.25. Around a text at 20
      // the arc is thus drawn as two curves, from 0 to 18.75 and from 21.25 to 40.
      const double half = text.width / 2 + 0.5,
                   expected[] = {0, c.second - half, c.second + half, 40};
      ASSERT_EQ(ends.size(), 4u);
      for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(ends[i], expected[i], 0.2);
    }
}

TEST_F(Layouts, ALeaderJoinsAMovedTextToTheMiddleOfTheLine) {
  for (const bool isArc : {false, true})
    for (const bool isHorizontal : {false, true})
      for (const uint32_t side : {0, 1, 2}) {
        SCOPED_TRACE(testing::Message() << isArc << isHorizontal << side);
        const OdDgDimensionPtr d = isArc ? arc(20) : straight(20);
        d->setFlag(kDimTextHorizontal, isHorizontal);
        changeEnd(*d, [](OdDgDimPoint& p) {
          p.setModeCode(p.kManual);
          p.offset1 = 4;
          p.offset2 = 6;
        });
        const auto leader = odNew<OdDgDimOptionOffset>();
        leader->setChainType(leader->kLine);
        leader->setAlignment(side);
        d->setOption(leader.get());

        // It begins a margin away from one end of the text, at half its height.
        const OdDgDimensionLayout::Text text = textOf(*d);
        const OdGePoint3d level = text.origin + text.direction.perpVector() * 0.5;
        // The top of the arc of radius 100, or the middle of a line from 0 to 20 at the height of
        // 5.
        const OdGePoint3d to = isArc ? OdGePoint3d(0, 100, 0) : OdGePoint3d(10, 5, 0);
        const std::vector<Drawn> all = drawing(d);
        const bool fromStart = hasLine(all, {level - text.direction * 0.5, to}),
                   fromEnd = hasLine(all, {level + text.direction * (text.width + 0.5), to});
        // Just one of the two may be true: the leader leaves from one end of the text, whichever
        // side the alignment prefers.
        EXPECT_NE(fromStart, fromEnd);
        EXPECT_NEAR(level.y - to.y, 6, 0.6);
      }
}

// Above the line, as it is read, nearer than below.
TEST_F(Layouts, ATextWithoutRoomIsMovedOntoALeader) {
  const struct {
    double along, up;  // on the axes
    double distance;   // from the line to the middle of the text
  } cases[] = {{1, 1, 1.75}, {1, -1, 2.75}, {-1, -1, 2.75}, {-1, 1, 1.75}};
  for (const auto& c : cases)
    for (const bool isHorizontal : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.along << c.up << isHorizontal);
      const OdDgDimensionPtr d =
          prepared(OdDgDimension::kSizeArrow, {{0, 0, 0}, {2 * c.along, 0, 0}}, 5);
      // Negative factors turn the axes of the dimension around instead of rotating it. With up at
      // -1 the line lies at y = -5 and the text's middle at -5 - 2.75 = -7.75; with up at 1 it is
      // at 6.75.
      d->setRotation(OdGeMatrix3d::scaling({c.along, c.up, 1}));
      d->setFlag(kDimTextHorizontal, isHorizontal);
      d->setInfoFlag(kDimTextMoved, true);
      const auto leader = odNew<OdDgDimOptionOffset>();
      leader->setChainType(leader->kLine);
      d->setOption(leader.get());
      EXPECT_NEAR(textOf(*d).middle.y, c.up * (5 + c.distance), 1e-9);
    }
}

TEST_F(Layouts, TheSymbolOfAnArcArchesOverTheText) {
  const OdDgDimensionPtr d = straight(20);
  d->setToolSetting(kDimArcSymbol, 1);
  const std::vector<Drawn> all = drawing(d);
  // A straight dimension has no other curve, so the first one found is the symbol. The text
  // reaches from 5.5 to 6.5, so the bow must start above that and be highest near the middle, at x
  // = 10.
  const auto bow = std::find_if(all.begin(), all.end(), [](auto& x) { return x.kind == x.kCurve; });
  ASSERT_NE(bow, all.end());
  EXPECT_NEAR(bow->points[4].x, 10, 0.1);
  EXPECT_GT(bow->points[0].y, 6.5);
  EXPECT_GT(bow->points[4].y, bow->points[0].y);
}

TEST_F(Layouts, ATextTurnsAlongTheExtensionLinesWhenItHasNoRoom) {
  for (const double length : {2, 12}) {
    const OdDgDimensionPtr d = straight(length);
    d->setToolSetting(kDimFitOutsideMode, 2);
    const OdDgDimensionLayout::Text text = textOf(*d);
    EXPECT_EQ(text.direction.isEqualTo(OdGeVector3d::kYAxis), length == 2);
    // Turned by a quarter, letters 1 high on a base line at x = 0.5 reach to -0.5 and are centred
    // on the extension line at 0. That line ends at 5.5, and a margin later, at 6, the text
    // begins.
    EXPECT_TRUE(length != 2 || text.origin.isEqualTo({0.5, 6, 0}));
  }
}

TEST_F(DimensionDrawings, OrdinatesOnTheLeftStandOverTheirLine) {
  for (const double length : {9, -9}) {
    const OdDgDimensionPtr d = dimension(OdDgDimension::kOrdinate, {{0, 0, 0}}, length);
    OdDgDimPoint point = d->getPoint(0);
    point.setModeCode(point.kLeft);
    d->setPoint(0, point);
    const OdDgDimensionLayout::Text text = OdDgDimensionLayout(*d).getText(0);
    // The outer end of the text meets the end of the line on both sides: at -9 the text starts
    // there, at 9 it ends there.
    EXPECT_NEAR(text.origin.x, length < 0 ? length : length - text.width, 1e-9);
  }
}

TEST_F(DimensionDrawings, OrdinatesGiveWay) {
  const OdDgDimensionPtr d =
      dimension(OdDgDimension::kOrdinate, {{0, 0, 0}, {0, 1.5, 0}, {0, 1, 0}});
  for (int i = 0; i < 3; ++i) {
    OdDgDimPoint p = d->getPoint(i);
    p.offset1 = 10;
    d->setPoint(i, p);
  }
  d->setTextLocation(0);
  d->setToolSetting(kDimStacked, 1);
  const OdDgDimensionLayout texts(*d);
  // Texts centred on their points would have base lines at -0.5, 1 and 0.5, the last one
  // overlapping the second. It gives way upward to 2.5, so that they are 1.5 apart, a height and a
  // margin.
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(texts.getText(i).origin.y, 1.5 * i - 0.5, 1e-9);
}

TEST_F(DimensionDrawings, TurnWithTheirElement) {
  // The factor on the right acts first: the points are rotated by 0.3 around the origin and then
  // shifted.
  const OdGeMatrix3d turn =
      OdGeMatrix3d::translation({100, -50, 0}) * OdGeMatrix3d::rotation(0.3, OdGeVector3d::kZAxis);
  for (const int type :
       {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 14, 15, 16, 17, 18, 50, 51, 52, 53}) {
    SCOPED_TRACE(type);
    const OdDgDimensionPtr d =
        dimension(type, {{0, 0, 0}, {10, 0, 0}, {12, 12, 0}, {-5, 30, 0}}, 8);
    for (int i = 0; i < 4; ++i) {
      OdDgDimPoint p = d->getPoint(i);
      p.offset1 = 8;
      d->setPoint(i, p);
    }
    d->set3dElement(true);
    d->setFlag(kDimAlignment, 2);
    d->setLabelLineMode(2);
    if (type == 3) d->setToolSetting(kDimFirstTerminator, kDimArrow);  // circles begin anywhere
    const OdDgDimensionPtr turned = d->clone();
    ASSERT_EQ(turned->transformBy(turn), eOk);
    // The drawing of the unturned dimension, moved point by point, is what the turned one must
    // draw. An empty list would make the comparison pass for nothing, hence the check below.
    std::vector<Drawn> expected = drawing(d);
    for (Drawn& x : expected)
      for (OdGePoint3d& p : x.points) p = turn * p;
    ASSERT_FALSE(expected.empty());

    std::vector<OdDgElementPtr> parts;
    ASSERT_EQ(d->explode(parts), eOk);
    // Taking the dimension apart must give one element for each thing drawn, and their extents
    // together must be those of the whole.
    EXPECT_EQ(parts.size(), expected.size());
    OdGeExtents3d all, whole;
    for (const OdDgElementPtr& part : parts) {
      OdGeExtents3d one;
      ASSERT_EQ(part->getGeomExtents(one), eOk);
      all.addExt(one);
    }
    ASSERT_EQ(d->getGeomExtents(whole), eOk);
    EXPECT_TRUE(all.min.isEqualTo(whole.min, 1e-6) && all.max.isEqualTo(whole.max, 1e-6));

    EXPECT_TRUE(isNear(drawing(turned), expected, 1e-6));
  }
}

}  // namespace
