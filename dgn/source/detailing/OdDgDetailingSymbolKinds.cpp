/*
 * Lays out the kinds of symbols: a title line, a section line with a bubble at its end, and
 * bubbles with a leader. Setters store a value or reshape one part, then have the base class
 * rebuild, which comes back to layOut with the frame and the measured texts. There the bubble's
 * size follows from the height of the texts, and the remaining parts from that size. The bubble
 * centre of a detail marker and the inner leader points are stored nowhere but in the elements, so
 * layOut reads them from there before it shapes the parts again. Parts must exist before they are
 * shaped, which is why edits call updateComponents first.
 */
#include "dgn/source/detailing/OdDgDetailingSymbolKinds.h"

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"

using namespace OdDgType;

// --- title texts and section markers

void OdDgTitleText::initialize(const TextNode& upper, const TextNode& lower) {
  cell().prepareWrite();
  initializeTexts({upper, lower});
}

// Under a single text the line has no length, unless a file tells one.
void OdDgTitleText::layOut(const Frame& f, const Texts& texts) {
  const OdGeVector3d half = f.x * (texts.width / 2 + texts.gap);
  const OdGePoint3d middle = f.origin + half;
  const auto line = component<OdDgLine>(kLine, kOdDgForRead);
  const bool isBare =
      texts.nodes.size() == 1 && line->getStartPoint().isEqualTo(line->getEndPoint());
  shapeLine(isBare ? middle : f.origin, isBare ? middle : middle + half);
  texts.placePair(0, middle, f);
}

void OdDgBubbleMarker::changeValue(double& member, double value) {
  cell().prepareWrite();
  // A value that stays the same changes nothing, except that a section marker is rebuilt even
  // then.
  if (std::fabs(value - member) <= kGeTol && getDetailingSymbolType() != kSectionMarker) return;
  member = value;
  rebuildAfterEdit();
}

void OdDgSectionMarker::initialize(const TextNode& upper, const TextNode& lower,
                                   const TextNode& bubbleUpper, const TextNode& bubbleLower,
                                   double sizeFactor) {
  cell().prepareWrite();
  sizeFactor_ = sizeFactor;
  // The order gives the roles: the first two go above and below the line, the others into the
  // bubble. A null leaves the text that is there.
  initializeTexts({upper, lower, bubbleUpper, bubbleLower});
}

void OdDgSectionMarker::layOut(const Frame& f, const Texts& texts) {
  // With a width of 10, a gap of 1 and a factor of 2.5, length is 12 and the radius 5. The
  // bubble's centre then lies at 18, and the line runs through it to its far side at 23.
  const double length = texts.width + 2 * texts.gap, radius = bubbleDiameter(texts) / 2;
  const OdGePoint3d center = f.origin + f.x * (length + texts.gap + radius);
  shapeLine(f.origin, center + f.x * radius);
  shapeCircle(0, center, radius, f);
  texts.placePair(0, f.origin + f.x * (length / 2), f);
  texts.placePair(2, center, f);
}

// --- leaders

OdGePoint3dArray OdDgLeaderMarker::getLeader() const {
  // Gives a copy of the vertices, empty if there is no line string; changes go back through
  // shapeLeader.
  const auto leader = component<OdDgLineString>(kLineString, kOdDgForRead);
  return leader ? leader->vertices() : OdGePoint3dArray();
}

void OdDgLeaderMarker::shapeLeader(const OdGePoint3dArray& vertices) const {
  component<OdDgLineString>(kLineString, kOdDgForWrite)->setVertices(vertices);
}

// The vertices on the circles needn't be right here, since the rebuild at the end sets them anew.
void OdDgLeaderMarker::changeLeader(const OdGePoint3dArray& vertices) {
  updateComponents();
  shapeLeader(vertices);
  rebuildAfterEdit();
}

size_t OdDgLeaderMarker::getLeaderPointCount() const {
  // Vertices that lie on a circle aren't counted as points: 4 vertices with one such end make 3
  // points. A leader with too few gives 0.
  return size_t(std::max(0, getLeader().size() - endsOnCircles()));
}

// The end on the second circle can be asked for as well.
OdGePoint3d OdDgLeaderMarker::getLeaderPoint(size_t index) const {
  const OdGePoint3dArray vertices = getLeader();
  // Vertex 0 lies on the circle, so point 0 is vertex 1. An index beyond the last vertex gives a
  // default point.
  return index < size_t(std::max(0, vertices.size() - 1)) ? vertices[int(index) + 1]
                                                          : OdGePoint3d();
}

void OdDgLeaderMarker::setLeaderPoint(size_t index, const OdGePoint3d& point) {
  cell().prepareWrite();
  if (index >= getLeaderPointCount()) return;
  OdGePoint3dArray vertices = getLeader();
  // Points are brought into the symbol's plane, so the leader stays flat with the rest.
  vertices[int(index) + 1] = frame().projected(point);
  changeLeader(vertices);
}

void OdDgLeaderMarker::addLeaderPoint(const OdGePoint3d& point) {
  cell().prepareWrite();
  OdGePoint3dArray vertices = getLeader();
  while (vertices.size() < endsOnCircles()) vertices.append(cell().getOrigin());
  // With one end on a circle the point goes behind the last vertex; with two it goes before the
  // last, so 2 vertices give place 1. The padding above makes sure that the ends are there to
  // count from.
  vertices.insertAt(vertices.size() + 1 - endsOnCircles(), frame().projected(point));
  changeLeader(vertices);
}

void OdDgLeaderMarker::removeLeaderPoint(size_t index) {
  cell().prepareWrite();
  if (index >= getLeaderPointCount()) return;
  OdGePoint3dArray vertices = getLeader();
  vertices.removeAt(int(index) + 1);
  changeLeader(vertices);
}

// --- arrow markers

// In radii of the bubble: how far its arrowhead reaches, and how long and high that of the leader
// is.
static constexpr double kArrowReach = 1.43, kTipLength = 0.2, kTipHeight = 0.4;

void OdDgArrowMarker::initialize(const TextNode& upper, const TextNode& lower, double sizeFactor,
                                 bool flipped) {
  cell().prepareWrite();
  sizeFactor_ = sizeFactor;
  flipped_ = flipped;
  // Asked before initializeTexts, which makes the missing shape and so would hide that it is new.
  const bool hadArrowhead = !findComponent(cell(), kShape, 0).isNull();
  initializeTexts({upper, lower});
  // The arrowhead of the leader begins as an outline.
  if (!hadArrowhead) component<OdDgShape>(kShape, kOdDgForWrite)->setFillColorLinkage(0, false);
}

void OdDgArrowMarker::setFlipped(bool flipped) {
  cell().prepareWrite();
  if (std::exchange(flipped_, flipped) != flipped) rebuildAfterEdit();
}

// The line string here is the leader. The one within the complex shape isn't mistaken for it,
// because findComponent looks at direct components alone.
std::vector<int> OdDgArrowMarker::componentTypes() const {
  return {kArc, kLine, kComplexShape, kLineString, kShape};
}

void OdDgArrowMarker::completeComponent(OdDgGraphicsElement& component, bool isNew) {
  // The complex shape needs its own line string and arc, which are kept or made in the same way as
  // the symbol's parts.
  if (component.components()) keepOnly(component, {kLineString, kArc}, 0);
  if (isNew && component.isClosedType()) component.setFillColorLinkage(cell().getColorIndex());
}

// An outline from one end of a diameter over the apex to the other, and half of the bubble back.
void OdDgArrowMarker::shapeBubbleArrowhead(const Frame& f, double radius, const OdGeVector3d& along,
                                           const OdGeVector3d& aside) const {
  const auto arrowhead = component<OdDgElement>(kComplexShape, kOdDgForWrite);
  const OdGePoint3d& o = f.origin;
  // For a radius of 10 the corners and the apex lie 14.3 from the centre.
  const double reach = radius * kArrowReach;
  findComponent(*arrowhead, kLineString, 0)
      .open<OdDgLineString>(kOdDgForWrite)
      ->setVertices({o - along * radius, o - along * reach, o + aside * reach, o + along * reach,
                     o + along * radius});
  const auto half = findComponent(*arrowhead, kArc, 0).open<OdDgArc>(kOdDgForWrite);
  half->setOrigin(o);
  half->setAxes(f.arcAxes);
  half->setPrimaryAxis(radius);
  half->setSecondaryAxis(radius);
  // The arc starts where the line string ends, at the angle of along within the arc's axes: along
  // the second axis it is a quarter turn. Half a turn either way ends at the line string's first
  // vertex, so the outline closes.
  half->setStartAngle(std::atan2(along.dot(f.arcAxes.axis(1)), along.dot(f.arcAxes.axis(0))));
  half->setSweepAngle(flipped_ ? kPi : -kPi);
}

void OdDgArrowMarker::layOut(const Frame& f, const Texts& texts) {
  const double radius = bubbleDiameter(texts) / 2, side = flipped_ ? -1 : 1;
  shapeLine(f.origin - f.x * radius, f.origin + f.x * radius);
  shapeCircle(0, f.origin, radius, f);
  texts.placePair(0, f.origin, f);

  OdGePoint3dArray leader = getLeader();
  // The count is taken before the resize, so a leader that was empty and gets its one vertex still
  // counts as having no tip.
  const int count = leader.size();
  const bool hasTip = count > 1;
  const OdGeVector3d out = hasTip ? directionOr(leader[1] - f.origin, f.x) : f.x;
  leader.resize(std::max(count, 1));
  // The start moves to where the circle faces the next vertex. This comes before the arrowhead,
  // which takes its direction from the vertex before the tip, and with two vertices that is this
  // one.
  leader[0] = f.origin + out * radius;
  shapeLeader(leader);
  shapeBubbleArrowhead(f, radius, out, (hasTip ? out.cross(f.z) : f.y) * side);

  // Without a tip the arrowhead sits one radius outside the bubble, on the symbol's x axis.
  const OdGePoint3d tip = hasTip ? leader[count - 1] : f.origin + f.x * (2 * radius);
  const OdGeVector3d back = hasTip ? directionOr(leader[count - 2] - tip, out) : f.x;
  const OdGeVector3d base = back * (radius * kTipLength);
  const OdGeVector3d apex = (hasTip ? f.z.cross(back) : f.y) * (side * radius * kTipHeight);
  // For a radius of 10 the base runs 2 back from the tip, and the apex stands 4 aside from its
  // middle. The first vertex is repeated to close the shape.
  component<OdDgShape>(kShape, kOdDgForWrite)
      ->setVertices({tip, tip + base, tip + base / 2 + apex, tip});
}

// --- detail markers

void OdDgDetailMarker::initialize(const TextNode& upper, const TextNode& lower, double sizeFactor,
                                  double detailRadius) {
  cell().prepareWrite();
  sizeFactor_ = sizeFactor;
  detailRadius_ = detailRadius;
  initializeTexts({upper, lower});
}

std::vector<int> OdDgDetailMarker::componentTypes() const {
  // The first arc is the circle around the detail, the second the bubble.
  return {kArc, kArc, kLine, kLineString};
}

void OdDgDetailMarker::completeComponent(OdDgGraphicsElement& component, bool isNew) {
  // A line that exists must be left alone, as its middle tells where the bubble is. A new one gets
  // its middle at half the detail radius: with a radius of 10 and a factor of 2 it runs from 4 to
  // 6, around 5.
  if (!isNew || component.getElementType() != kLine) return;
  const Frame f = frame();
  shapeLine(f.origin + f.x * ((detailRadius_ - sizeFactor_) / 2),
            f.origin + f.x * ((detailRadius_ + sizeFactor_) / 2));
}

OdGePoint3d OdDgDetailMarker::getBubbleCenter() const {
  const auto line = component<OdDgLine>(kLine, kOdDgForRead);
  return line ? line->getStartPoint() + (line->getEndPoint() - line->getStartPoint()) / 2
              : OdGePoint3d();
}

void OdDgDetailMarker::setBubbleCenter(const OdGePoint3d& center) {
  cell().prepareWrite();
  updateComponents();
  const OdGePoint3d inPlane = frame().projected(center);
  // A line without length is enough to hold the centre; the rebuild then stretches it to both
  // sides, up to the bubble's edge.
  shapeLine(inPlane, inPlane);
  rebuildAfterEdit();
}

void OdDgDetailMarker::layOut(const Frame& f, const Texts& texts) {
  const double radius = bubbleDiameter(texts) / 2;
  // Read before the line is shaped. The new line is even about the same middle, so repeated
  // layouts don't let the bubble wander.
  const OdGePoint3d center = getBubbleCenter();
  shapeCircle(0, f.origin, detailRadius_, f);
  shapeCircle(1, center, radius, f);
  shapeLine(center - f.x * radius, center + f.x * radius);
  texts.placePair(0, center, f);

  OdGePoint3dArray leader = getLeader();
  const int count = std::max(leader.size(), 2);
  leader.resize(count);
  // Each end faces its neighbouring vertex. With no points between, the ends face each other: a
  // detail radius of 3 and a bubble of radius 2 centred 10 away give a leader from 3 to 8. Where
  // two places coincide, the x axis gives the direction.
  const OdGeVector3d out = directionOr((count > 2 ? leader[1] : center) - f.origin, f.x);
  const OdGeVector3d in = count > 2 ? directionOr(leader[count - 2] - center, f.x) : -out;
  leader[0] = f.origin + out * detailRadius_;
  leader[count - 1] = center + in * radius;
  shapeLeader(leader);
}
