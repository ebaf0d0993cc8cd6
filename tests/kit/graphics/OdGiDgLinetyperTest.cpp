/*
 * Checks how a line style made of dashes, gaps and symbols is laid out along lines, polylines and
 * circles. A test fills the style held by the fixture and draws through a vectorizer, which
 * fetches the style from the context by its id. A simplifier at the end collects the resulting
 * lines, areas and texts with their traits. The expected values are mostly positions along the X
 * axis, so the pattern can be followed with simple sums.
 */
#include <gtest/gtest.h>

#include <functional>

#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetyper.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdGiModule.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace {

using Component = OdGiDgLinetypeComponent;
using Stroke = OdGiDgLinetypeStroke;
using Points = std::vector<OdGePoint3d>;

// Turns a function into a drawable, so a test can write what is drawn in place. The function
// usually captures locals by reference, so it must not be called after they are gone.
struct Drawing : OdGiDrawable {
  explicit Drawing(std::function<void(OdGiWorldDraw&)> d) : drawing(std::move(d)) { makeStatic(); }
  bool worldDraw(OdGiWorldDraw& draw) const override {
    drawing(draw);
    return true;
  }
  std::function<void(OdGiWorldDraw&)> drawing;
};

struct Style : OdGiDrawable {
  Style() { makeStatic(); }
  uint32_t setAttributes(OdGiSubEntityTraits& traits) const override {
    // The cast is null for traits of another kind, which are then left as they are.
    if (const auto whole = OdGiDgLinetypeTraits::cast(&traits)) {
      ++fillings;
      whole->setComponents(components);
      whole->setPatternLength(patternLength);
      // Multiplies the scale that the caller has set instead of replacing it, so both have an
      // effect.
      whole->setScale(whole->getScale() * growth);
    }
    return kOdGiDgnLineStyle;
  }
  double patternLength = 0, growth = 1;
  // Counts how often the style was asked for its contents, which shows whether a cached answer was
  // used. It is mutable because setAttributes is const.
  mutable int fillings = 0;
  std::vector<Component> components{Component()};
};

struct Context : OdGiContext {
  Context() { makeStatic(); }
  bool marksSegments() const override { return marks; }
  bool marks = true;
  OdGiDrawablePtr openDrawable(OdGiId id) override {
    // An id is the address of an OdGiDrawable behind a void pointer. The cast back is valid only
    // for that very type, which is why the tests convert to const OdGiDrawable* before they make
    // an id.
    return static_cast<OdGiDrawable*>(const_cast<void*>(id));
  }
};

// Keeps what comes out in drawing order, each shape with the traits in force at that moment.
// Points are copied, as the pointers belong to the caller.
struct Shapes : OdGiGeometrySimplifier {
  struct Shape {
    Points points;
    bool isArea;
    OdGiTraits traits;
  };
  std::vector<Shape> all;
  void polylineOut(int count, const OdGePoint3d* points) override {
    all.push_back({{points, points + count}, false, traits()});
  }
  void polygonOut(int count, const OdGePoint3d* points) override {
    all.push_back({{points, points + count}, true, traits()});
  }
  void textOut(const OdGePoint3d& position, const OdGeVector3d&, const OdGeVector3d&,
               const OdString&, bool, const OdGiTextStyle*) override {
    // A text is reduced to its position, a shape of one point.
    all.push_back({{position}, false, traits()});
  }
};

struct OdGiDgLinetyperTest : testing::Test {
  OdGiDgLinetyperTest() {
    odrxAddStaticModules(kOdGiModules);
    odrxLoadModule("TD_Gi.dll");
    // Context and style are optional so that they come into being here, after the module is
    // loaded. Plain members would be constructed before this body runs.
    context.emplace();
    style.emplace();
  }
  ~OdGiDgLinetyperTest() override { odrxUnloadModule("TD_Gi.dll"); }

  Component& component() { return style->components[0]; }
  // Gaps are below 0.
  void setStrokes(const std::vector<double>& lengths, uint32_t flags = 0) {
    component().strokes.clear();
    for (double length : lengths) {
      Stroke& s = component().strokes.emplace_back();
      s.length = std::fabs(length);
      // The given flags go to gaps as well. A length of 0 or NaN is not below 0 and so becomes a
      // dash, which the tests of dots rely on.
      s.flags = flags | (length < 0 ? 0 : uint32_t(Stroke::kDash));
    }
  }
  std::vector<Shapes::Shape> draw(const std::function<void(OdGiGeometry&)>& drawing,
                                  uint32_t drawFlags = 0) {
    Shapes shapes;
    const Drawing object([&](OdGiWorldDraw& d) {
      // Starts from the traits in force and changes just some of them, so the rest keep their
      // defaults. Colour 1 lets a test tell the line's colour from a symbol's own.
      OdGiTraits traits = d.subEntityTraits().get();
      traits.linetype = static_cast<const OdGiDrawable*>(&*style);
      traits.lineStyleModifiers = modifiers;
      traits.color = OdCmColor::index(1);
      traits.drawFlags |= drawFlags;
      d.subEntityTraits().setAll(traits);
      drawing(d.geometry());
    });
    // A new vectorizer for each call, so that changes to strokes or modifiers between two calls
    // take effect and nothing cached is carried over. The viewport has to be in place before
    // drawing.
    OdGiBaseVectorizer vectorizer(shapes, &*context);
    vectorizer.linetyper().viewport = viewport;
    vectorizer.draw(object);
    return shapes.all;
  }
  std::vector<Shapes::Shape> drawLine(const Points& points) {
    return draw([&points](OdGiGeometry& g) { g.polyline(int(points.size()), points.data()); });
  }
  // Where the dashes on a line along X begin and end.
  std::vector<double> dashesOn(double length) {
    // Two numbers for each dash, start and end, so a dot shows up as the same number twice.
    // Rounding to six decimals allows the lists to be compared exactly.
    std::vector<double> ends;
    for (const Shapes::Shape& s : drawLine({{0, 0, 0}, {length, 0, 0}}))
      for (const OdGePoint3d& p : {s.points.front(), s.points.back()})
        ends.push_back(std::round(p.x * 1e6) / 1e6);
    return ends;
  }

  std::optional<Context> context;
  std::optional<Style> style;
  std::optional<OdGiDgLinetyper::Viewport> viewport;
  OdSmartPtr<OdGiDgLineStyleModifiers> modifiers;
};

TEST_F(OdGiDgLinetyperTest, AsksAStyleOnceAndLeavesOutWhatIsTooFine) {
  Shapes shapes;
  OdGiBaseVectorizer vectorizer(shapes, &*context);
  OdGiDgLinetyper& linetyper = vectorizer.linetyper();
  const OdGiId id = static_cast<const OdGiDrawable*>(&*style);
  style->patternLength = 2;
  style->growth = 0.5;
  // The pattern of 2 becomes 2 * 1 * 0.5 = 1 at scale 1, which is below the limit of 1.5. At scale
  // 2 it is 2 and passes.
  EXPECT_EQ(linetyper.applyLinetype(id, 1, 1.5), kOdGiDgnLineStyle | kOdGiLinetypeTooShort);
  EXPECT_EQ(linetyper.applyLinetype(id, 2, 1.5), kOdGiDgnLineStyle);
  // The second call used another scale and still did not ask the style again.
  EXPECT_EQ(style->fillings, 1);
  style->components.clear();
  // Without dropping the cache the emptied style would go unnoticed. A style without components
  // then counts as a continuous line.
  linetyper.cacheOff();
  EXPECT_TRUE(linetyper.applyLinetype(id, 2, 0) & kOdGiLinetypeContinuous);
}

TEST_F(OdGiDgLinetyperTest, PatternsOfTheDeviceKeepTheirSizeOnIt) {
  setStrokes({2, -2});
  component().flags = Component::kIgnoreModifiers | Component::kSizedByField;
  viewport = {1, 300, 200, 100};  // a pixel is 3 long
  // Lengths count in pixels here, so dash and gap are 2 * 3 = 6 each, and the line ends at 20,
  // inside the dash that starts at 12 + 6 = 18 only if the gap were shorter.
  EXPECT_EQ(dashesOn(20), (std::vector<double>{0, 6, 12, 18}));
}

TEST_F(OdGiDgLinetyperTest, DashesGetTheMarkersOfTheirSegments) {
  // On a length of 6 + 4 = 10 the dashes are 0 to 3, 4 to 7 and 8 to 10. The second one passes the
  // corner at 6 and comes out as two shapes, one for each segment, which makes four markers.
  setStrokes({3, -1});
  OdGiPolyline line;
  line.vertices = {{{0, 0}}, {{6, 0}}, {{6, 4}}};
  std::vector<intptr_t> markers;
  for (const Shapes::Shape& s : draw([&line](OdGiGeometry& g) { g.pline(line); }))
    markers.push_back(s.traits.selectionMarker);
  EXPECT_EQ(markers, (std::vector<intptr_t>{1, 1, 2, 2}));  // the second dash goes round the corner
}

// A half circle 15.7 long, and a line of 10.
TEST_F(OdGiDgLinetyperTest, PatternsBeginAnewWhereAPolylineTurnsNotOnItsArcs) {
  setStrokes({1, -1});
  component().flags = Component::kRestartAtVertices;
  OdGiPolyline line;
  // The 1 after the first vertex is the bulge, the tangent of a quarter of the arc's angle, and
  // thus a half circle over the chord of 10.
  line.vertices = {{{0, 0}, 1}, {{10, 0}}, {{20, 0}}};
  uint32_t drawFlags = 0;
  const auto lastDash = [&] {
    const auto all = draw([&line](OdGiGeometry& g) { g.pline(line); }, drawFlags);
    // Eight dashes start on the arc, at 0 to 14, and five on the line. A new start at points
    // within the arc would change this number.
    EXPECT_EQ(all.size(), 13u);
    return all.back().points.front().x;
  };
  // The pattern starts anew at (10, 0), so its fifth dash begins at 10 + 8 = 18.
  EXPECT_NEAR(lastDash(), 18, 1e-9);
  drawFlags = OdGiTraits::kOneLinetypeForPolyline;
  // Now the pattern runs on over the corner. The last dash starts 24 along the whole line, which
  // is 10 + 24 - 5 * pi in x.
  EXPECT_NEAR(lastDash(), 34 - 5 * kPi, 0.1);
}

TEST_F(OdGiDgLinetyperTest, WideDashesLieInThePlaneOfTheirPolyline) {
  setStrokes({4});
  Stroke& dash = component().strokes[0];
  dash.widthMode = 3;
  dash.startWidth = dash.endWidth = 2;
  OdGiPolyline line;
  line.vertices = {{{0, 0}}, {{10, 0}}};
  // The polyline lies in the plane y = 0, so a width laid out in the XY plane would show as y
  // different from 0. Both settings of marks are tried because segments may then be handled
  // differently.
  line.normal = {0, -1, 0};
  for (const bool marks : {true, false}) {
    context->marks = marks;
    const auto dashes = draw([&line](OdGiGeometry& g) { g.pline(line); });
    for (const OdGePoint3d& p : dashes.at(0).points) EXPECT_NEAR(p.y, 0, 1e-9);
  }
}

TEST_F(OdGiDgLinetyperTest, ADamagedSymbolIsLeftOut) {
  // The error comes up while the symbol is being drawn. It must neither reach the caller nor cost
  // the line its dashes.
  const Drawing damaged([](OdGiWorldDraw&) { throw OdError(eInvalidInput); });
  setStrokes({2, -1});
  component().strokes[0].symbol.id = static_cast<const OdGiDrawable*>(&damaged);
  component().strokes[0].symbol.strokeMode = 3;
  EXPECT_EQ(dashesOn(5), (std::vector<double>{0, 2, 3, 5}));
}

TEST_F(OdGiDgLinetyperTest, LaysThePatternOutOnTheLine) {
  using Ends = std::vector<double>;
  // Sets flags, phase and limit together, so nothing is left over from the case before. The
  // strokes stay.
  const auto with = [this](uint32_t flags, double phase, int iterations = 1) {
    component().flags = flags;
    component().phase = phase;
    component().maxIterations = iterations;
  };
  setStrokes({2, -1});
  // The pattern is 3 long, and the end of the line cuts the dash that began at 9.
  EXPECT_EQ(dashesOn(10), (Ends{0, 2, 3, 5, 6, 8, 9, 10}));
  EXPECT_EQ(dashesOn(3), (Ends{0, 2}));
  with(0, 1);
  // A phase of 1 starts one unit into the pattern, so half of the first dash is left.
  EXPECT_EQ(dashesOn(7), (Ends{0, 1, 2, 4, 5, 7}));
  with(0, -7);
  // -7 is the same as 2 in a pattern of 3, so the line starts with the gap.
  EXPECT_EQ(dashesOn(7), (Ends{1, 3, 4, 6}));
  with(Component::kCentered, 0);
  // The middle of a dash falls on the middle of the line, here 3.5, and both ends are cut alike.
  EXPECT_EQ(dashesOn(7), (Ends{0, 1.5, 2.5, 4.5, 5.5, 7}));
  EXPECT_EQ(dashesOn(6), (Ends{0, 1, 2, 4, 5, 6}));
  EXPECT_EQ(dashesOn(2), (Ends{0, 2}));

  // What stretches fits the line.
  component().strokes[0].flags |= Stroke::kStretchable;
  with(Component::kLimitIterations, 0, 3);
  // Three repetitions take 4 each. The gap keeps its 1 and the dash grows from 2 to 3.
  EXPECT_EQ(dashesOn(12), (Ends{0, 3, 4, 7, 8, 11}));
  // Three repetitions would need the whole 3 for their gaps. Instead the dash shrinks to 1.4 and
  // the pattern goes on until the line ends.
  EXPECT_EQ(dashesOn(3), (Ends{0, 1.4, 2.4, 3}));
  with(Component::kLimitIterations, 0, 0);
  // With a limit of 0 the pattern is laid out once, and its dash takes 12 - 1 = 11.
  EXPECT_EQ(dashesOn(12), (Ends{0, 11}));
  with(Component::kPhaseIsFraction, 0.5);
  // Half of the dash of 2 is skipped, so the line begins and ends with half a dash: 1 + 1 + 2 + 1
  // + 2 + 1 + 1 = 9 fits without stretching.
  EXPECT_EQ(dashesOn(9), (Ends{0, 1, 2, 4, 5, 7, 8, 9}));
  with(Component::kPhaseIsFraction, 1);
  EXPECT_EQ(dashesOn(10).back(), 10);

  // Dots, and patterns that are no patterns.
  with(0, 0);
  // A dash of length 0 is a dot, here at 0 and 4.
  setStrokes({0, -4});
  EXPECT_EQ(dashesOn(6), (Ends{0, 0, 4, 4}));
  // A pattern that does not advance, or hardly so as with 1e-5, could be repeated without end. The
  // line is drawn solid instead.
  setStrokes({0});
  EXPECT_EQ(dashesOn(6), (Ends{0, 6}));
  setStrokes({1e-5});
  EXPECT_EQ(dashesOn(6), (Ends{0, 6}));
  // NaN is treated as length 0, so dots appear one gap apart.
  setStrokes({std::nan(""), -1});
  EXPECT_EQ(dashesOn(2), (Ends{0, 0, 1, 1}));
}

TEST_F(OdGiDgLinetyperTest, FollowsCornersAndCurves) {
  setStrokes({2, -2});
  const Points corner{{0, 0, 0}, {3, 0, 0}, {3, 9, 0}};
  // The second dash covers 4 to 6 along the line, and with the corner at 3 that is y from 1 to 3.
  EXPECT_EQ(drawLine(corner)[1].points, (Points{{3, 1, 0}, {3, 3, 0}}));
  component().flags = Component::kRestartAtVertices;
  EXPECT_EQ(drawLine(corner)[1].points, (Points{{3, 0, 0}, {3, 2, 0}}));
  modifiers = odNew<OdGiDgLineStyleModifiers>();
  modifiers->cornerMode = 2;
  // The modifiers outweigh the component's flag, so the pattern runs through the corner again.
  EXPECT_EQ(drawLine(corner)[1].points, (Points{{3, 1, 0}, {3, 3, 0}}));

  // Six chords as long as the radius go around a circle.
  setStrokes({5}, Stroke::kChord);
  const auto circle = [](OdGiGeometry& g) { g.circle({0, 0, 0}, 5, OdGeVector3d::kZAxis); };
  const auto chords = draw(circle);
  // At least six, as rounding may leave a short piece at the end of the circle.
  ASSERT_GE(chords.size(), 6u);
  for (int i = 0; i < 6; ++i) {
    const Points& chord = chords[size_t(i)].points;
    ASSERT_EQ(chord.size(), 2u);
    EXPECT_NEAR(chord[0].distanceTo(chord[1]), 5, 0.05);
    EXPECT_NEAR(chord[1].asVector().length(), 5, 0.01);
  }
  // No chord of 11 fits into a circle with a diameter of 10, so nothing is drawn.
  setStrokes({11}, Stroke::kChord);
  EXPECT_TRUE(draw(circle).empty());
}

TEST_F(OdGiDgLinetyperTest, MovesComponentsAside) {
  style->components.resize(2);
  for (Component& c : style->components) c.strokes.emplace_back();
  // Only the first component is moved, to the left of the line's direction. The second stays on
  // the line, so two shapes come out.
  component().offset = 1;
  // The vertex (10, 0, 0) comes twice, and the segment of length 0 between must not disturb the
  // corner.
  const auto corner = drawLine({{0, 0, 0}, {10, 0, 0}, {10, 0, 0}, {10, 10, 0}});
  ASSERT_EQ(corner.size(), 2u);
  EXPECT_EQ(corner[0].points, (Points{{0, 1, 0}, {9, 1, 0}, {9, 10, 0}}));
  const auto back = drawLine({{0, 0, 0}, {10, 0, 0}, {0, 0.1, 0}});
  EXPECT_EQ(back[0].points[1], OdGePoint3d(10, 0, 0));  // too sharp to be moved
  const auto closed = drawLine({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 0, 0}});
  EXPECT_TRUE(closed[0].points.front().isEqualTo(closed[0].points.back()));

  for (double offset : {1.0, -2.0, 6.0}) {
    component().offset = offset;
    const auto circles = draw([](OdGiGeometry& g) { g.circle({0, 0, 0}, 5, {0, 0, 1}); });
    // The circle runs counter-clockwise, so left is inwards and the radius becomes 5 - offset: 4,
    // 7, or none for 6. In that last case the one shape left is the second component, which the
    // check below must not measure.
    ASSERT_EQ(circles.size(), offset < 5 ? 2u : 1u);  // none is left of a circle that is too small
    if (offset > 5) continue;
    for (const OdGePoint3d& p : circles[0].points)
      EXPECT_NEAR(p.asVector().length(), 5 - offset, 0.01);
  }
}

TEST_F(OdGiDgLinetyperTest, GivesDashesTheirWidths) {
  setStrokes({4, -1});
  Stroke& dash = component().strokes[0];
  dash.startWidth = dash.endWidth = 2;
  const auto first = [this] { return drawLine({{0, 0, 0}, {20, 0, 0}})[0].points; };
  dash.widthMode = 3;
  // Mode 3 spreads the width of 2 evenly to both sides, mode 1 below puts one half of it, 1, to
  // the left only.
  EXPECT_EQ(first(), (Points{{0, 1, 0}, {4, 1, 0}, {4, -1, 0}, {0, -1, 0}}));
  dash.widthMode = 1;
  EXPECT_EQ(first(), (Points{{0, 1, 0}, {4, 1, 0}, {4, 0, 0}, {0, 0, 0}}));
  dash.capMode = 2;
  // This cap lengthens the dash at both ends by half the width, which is 1.
  EXPECT_EQ(first(), (Points{{0, 1, 0},
                             {4, 1, 0},
                             {5, 1, 0},
                             {5, 0, 0},
                             {4, 0, 0},
                             {0, 0, 0},
                             {-1, 0, 0},
                             {-1, 1, 0}}));
  dash.widthMode = 3;
  dash.capMode = 4;
  const Points round = first();
  // Eight points for each end. Those from 1 to 8 lie around (4, 0, 0) at half the width.
  ASSERT_EQ(round.size(), 16u);
  for (size_t i = 1; i < 9; ++i) EXPECT_NEAR(round[i].distanceTo({4, 0, 0}), 1, 1e-9);
  dash.capMode = 1;
  EXPECT_EQ(first(), (Points{{0, 1, 0}, {4, 1, 0}}));

  // Widths only change where they may; those of the object change along the whole line.
  dash.capMode = 0;
  dash.endWidth = 6;
  // Without kMayGrow the start width holds up to the end. With it, half of 6 puts the corner at y
  // = 3.
  EXPECT_EQ(first()[1], OdGePoint3d(4, 1, 0));
  dash.flags |= Stroke::kMayGrow;
  EXPECT_EQ(first()[1], OdGePoint3d(4, 3, 0));
  modifiers = odNew<OdGiDgLineStyleModifiers>();
  modifiers->startWidth = 0;
  modifiers->endWidth = 10;
  // The object's width grows from 0 to 10 over the full 20, so at 4 it is 2 and half of that is 1.
  // It replaces the width of the stroke.
  EXPECT_EQ(first()[1], OdGePoint3d(4, 1, 0));

  // The end of the line cuts a dash, its width and its cap.
  dash.capMode = 2;
  modifiers = nullptr;
  // The dash would grow from 2 to 6 over a length of 4. Cut at 2 it has reached 4, so its corners
  // are at y = 2 and -2, and the cut end gets no cap while the start keeps its own.
  EXPECT_EQ(drawLine({{0, 0, 0}, {2, 0, 0}})[0].points,
            (Points{{0, 1, 0}, {2, 2, 0}, {2, -2, 0}, {0, -1, 0}, {-1, -1, 0}, {-1, 1, 0}}));
}

TEST_F(OdGiDgLinetyperTest, SymbolsMayBeTicksAreasFacesAndTexts) {
  const OdGePoint3d corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
  const OdGePoint3d tick[] = {{0, -1, 0}, {0, 1, 0}};
  const int face[] = {3, 0, 1, 2};
  OdGiTextStyle letters;
  letters.textSize = 1;
  const std::function<void(OdGiGeometry&)> kinds[] = {
      [&](OdGiGeometry& g) { g.polyline(2, tick); },
      [&](OdGiGeometry& g) { g.polygon(3, corners); },
      [&](OdGiGeometry& g) { g.shell(3, corners, 4, face); },
      [&](OdGiGeometry& g) {
        g.text({}, {0, 0, 1}, {1, 0, 0}, "L", true, &letters);
      }};
  // Both strokes are gaps, so whatever comes out belongs to the symbol. The line of 5 used below
  // holds the pattern once.
  setStrokes({-4, -1});
  Stroke::Symbol& symbol = component().strokes[0].symbol;
  symbol.strokeMode = symbol.kAtStrokeMiddle;
  for (const auto& kind : kinds) {
    SCOPED_TRACE(&kind - kinds);
    const Drawing sign([&kind](OdGiWorldDraw& d) {
      d.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
      kind(d.geometry());
    });
    symbol.id = static_cast<const OdGiDrawable*>(&sign);
    // The same sign drawn by itself is the reference, so number and kind of shapes need not be
    // written down for each case.
    Shapes alone;
    OdGiBaseVectorizer(alone, &*context).draw(sign);
    const std::vector<Shapes::Shape> onLine = drawLine({{0, 0, 0}, {5, 0, 0}});
    ASSERT_FALSE(onLine.empty());
    ASSERT_EQ(onLine.size(), alone.all.size());
    EXPECT_EQ(onLine[0].isArea, alone.all[0].isArea);
    // The middle of the first stroke is at 4 / 2 = 2.
    EXPECT_TRUE(onLine[0].points[0].isEqualTo(alone.all[0].points[0] + OdGeVector3d(2, 0, 0)));
  }
}

TEST_F(OdGiDgLinetyperTest, ShowsSymbols) {
  // An arrow one unit long.
  const Drawing arrow([](OdGiWorldDraw& d) {
    // This colour shows only if the symbol is allowed its own, as the end of the test checks.
    d.subEntityTraits().set(&OdGiTraits::color, OdCmColor::index(9));
    const OdGePoint3d line[] = {{0, 0, 0}, {1, 0, 0}};
    d.geometry().polyline(2, line);
  });
  const auto arrows = [&](const Points& line) {
    std::vector<Points> found;
    for (const Shapes::Shape& s : drawLine(line)) found.push_back(s.points);
    return found;
  };
  setStrokes({-4, -1});
  Stroke::Symbol& symbol = component().strokes[0].symbol;
  symbol.id = static_cast<const OdGiDrawable*>(&arrow);
  using Arrows = std::vector<Points>;
  // The expected arrows of length 1 along X, one for each start.
  const auto along = [](std::initializer_list<double> starts) {
    Arrows all;
    for (double x : starts) all.push_back({{x, 0, 0}, {x + 1, 0, 0}});
    return all;
  };
  const Points line{{0, 0, 0}, {10, 0, 0}};
  symbol.strokeMode = 1;
  // The pattern is 5 long, so each arrow comes back 5 later. Modes 1, 3 and 2 put it at the start,
  // middle and end of the stroke of 4.
  EXPECT_EQ(arrows(line), along({0, 5}));
  symbol.strokeMode = 3;
  EXPECT_EQ(arrows(line), along({2, 7}));
  symbol.strokeMode = 2;
  EXPECT_EQ(arrows(line), along({4, 9}));
  symbol.strokeMode = 1;
  const Points shorter{{0, 0, 0}, {5.5, 0, 0}};
  // The line ends at 5.5 and cuts the second arrow, unless kNotClipped is set as below.
  EXPECT_EQ(arrows(shorter), (Arrows{{{0, 0, 0}, {1, 0, 0}}, {{5, 0, 0}, {5.5, 0, 0}}}));
  symbol.flags = Stroke::kNotClipped;
  EXPECT_EQ(arrows(shorter), along({0, 5}));

  const Points back{{10, 0, 0}, {4, 0, 0}};
  // The arrow follows the line, which runs towards smaller x. With kUpright it is turned round
  // about its position.
  EXPECT_EQ(arrows(back)[0], (Points{{10, 0, 0}, {9, 0, 0}}));
  symbol.flags = Stroke::kUpright;
  EXPECT_EQ(arrows(back)[0], (Points{{10, 0, 0}, {11, 0, 0}}));

  // On no stroke.
  const Points corner{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
  // Strokes carry no symbol from here on; it is placed once by the ends or vertices of the line.
  symbol.strokeMode = 0;
  symbol.flags = Stroke::kAtOrigin;
  EXPECT_EQ(arrows(corner), along({0}));
  symbol.flags = Stroke::kAtEnd;
  // The arrow is set back by its length, so that its tip lies on the end of the line.
  EXPECT_EQ(arrows(corner), (Arrows{{{10, 9, 0}, {10, 10, 0}}}));
  symbol.flags = Stroke::kAtVertices;
  ASSERT_EQ(arrows(corner).size(), 1u);
  // Ends do not count as vertices. At the corner the arrow points halfway between the directions X
  // and Y, at 45 degrees, hence sqrt(0.5) in both.
  EXPECT_TRUE(arrows(corner)[0][1].isEqualTo({10 + std::sqrt(0.5), std::sqrt(0.5), 0}));

  EXPECT_EQ(drawLine(corner)[0].traits.color, OdCmColor::index(1));
  symbol.flags |= Stroke::kOwnColor;
  EXPECT_EQ(drawLine(corner)[0].traits.color, OdCmColor::index(9));
}

}  // namespace
