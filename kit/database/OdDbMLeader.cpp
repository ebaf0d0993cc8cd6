/*
 * Stores multileaders and their styles, and builds the simpler entities that show one. Most of the
 * state sits in the context data: content with the text or block, and leaders, each with a landing
 * point and lines that end there. The field functions nest as the file does, from fields() through
 * the context down to leader and line. For display, explode() joins pathOf() and landingOf() into
 * polylines, then adds arrows, text, frame and block. setMText() goes the other way and fills the
 * content from a text.
 */
#include "kit/database/OdDbMLeader.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimensionPainter.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbText.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

ODRX_DEFINE(OdDbMLeaderStyle)
ODRX_DEFINE(OdDbMLeader)

static constexpr auto kHard = OdDbFields::kHardPointer;

// A scale goes through the file as a point. The copy back matters only on reading; on writing it
// returns the same three values.
static void scaleFields(OdDbFields& f, int code, OdGeScale3d& s) {
  OdGePoint3d p{s.sx, s.sy, s.sz};
  f.point(code, p);
  s = {p.x, p.y, p.z};
}

void OdDbMLeaderStyle::fields(OdDbFields& f) {
  f.subclass("AcDbMLeaderStyle");
  if (f.since(OdDb::kR2010)) f.constant(179, 2);
  f.int16(170, contentType);
  f.int16(171, drawOrder);
  f.int16(172, leaderDrawOrder);
  f.int32(90, maxLeaderPoints);
  f.real(40, firstSegmentAngle);
  f.real(41, secondSegmentAngle);
  f.int16(173, leaderType);
  f.rawColor(91, leaderColor);
  f.ref(340, leaderLinetype, kHard);
  f.int32(92, leaderWeight);
  f.flag(290, landing);
  f.real(42, landingGap);
  f.flag(291, dogleg);
  f.real(43, doglegLength);
  f.text(3, description);
  f.ref(341, arrow, kHard);
  f.real(44, arrowSize);
  f.text(300, defaultText);
  f.ref(342, textStyle, kHard);
  f.int16(174, attachments.left);
  f.int16(178, attachments.right);
  f.int16(175, textAngleType);
  f.int16(176, textAlignment);
  f.rawColor(93, textColor);
  f.real(45, textHeight);
  f.flag(292, textFrame);
  f.flag(297, alwaysLeft);
  f.real(46, alignSpace);
  f.ref(343, block, kHard);
  f.rawColor(94, blockColor);
  // Unlike the multileader itself, which uses scaleFields(), a style has the three factors under
  // separate codes.
  f.real(47, blockScale.sx);
  f.real(49, blockScale.sy);
  f.real(140, blockScale.sz);
  f.flag(293, blockScaled);
  f.real(141, blockRotation);
  f.flag(294, blockRotated);
  f.int16(177, blockConnection);
  f.real(142, scale);
  f.flag(295, overwrites);
  f.flag(296, annotative);
  f.real(143, breakSize);
  if (f.since(OdDb::kR2010)) {
    f.int16(271, attachmentDirection);
    f.int16(272, attachments.bottom);
    f.int16(273, attachments.top);
  }
  if (f.since(OdDb::kR2013)) f.flag(298, extendsToText);
}

// --- the leader itself

OdGePoint3dArray OdDbMLeader::pathOf(const Leader& leader, const Line& line) const {
  OdGeNurbCurve3d::FitData fit;
  for (const OdGePoint3d& p : line.points)
    if (fit.points.isEmpty() || !fit.points.last().isEqualTo(p)) fit.points.append(p);
  if (fit.points.isEmpty() || !fit.points.last().isEqualTo(leader.landing))
    fit.points.append(leader.landing);
  if (leaderType != kSplineLeader || fit.points.size() < 2) return fit.points;

  constexpr int kPiecesPerSpan = 8;
  fit.startTangent = (fit.points[1] - fit.points[0]).normal();
  // Makes the curve run into the dogleg without a corner.
  fit.endTangent = leader.doglegDirection;
  const OdGeNurbCurve3d curve(fit);
  const OdGeInterval range = curve.interval();
  // Three points have two spans, thus 16 pieces and 17 points on the path.
  const int pieces = kPiecesPerSpan * (int(fit.points.size()) - 1);
  OdGePoint3dArray path;
  for (int i = 0; i <= pieces; ++i)
    path.append(curve.evalPoint(range.lower + range.length() * i / pieces));
  return path;
}

// It takes its looks from the reference, unless its definition has some of its own.
static OdSmartPtr<OdDbAttribute> attributeOf(const OdDbBlockReference& reference,
                                             const OdDbAttributeDefinition& definition,
                                             const OdString& text) {
  const auto attribute = odNew<OdDbAttribute>(definition);
  attribute->setPropertiesFrom(&reference);
  if (!definition.color().isByBlock()) attribute->setColor(definition.color());
  // A ByLayer colour depends on the layer, so the definition's layer has to come along with it.
  // Layer zero is the exception: there the attribute stays on the layer of the reference.
  if (definition.color().isByLayer() &&
      definition.layerId() != definition.database()->getLayerZeroId())
    attribute->setLayer(definition.layerId());
  attribute->setTextStyle(definition.textStyle());
  attribute->setMText(nullptr);
  attribute->setTextString(text);
  // The definition lies in the block's coordinates, so the attribute is brought to where the
  // reference shows it. The alignment is adjusted last, when text, style and place are settled.
  attribute->transformBy(reference.blockTransform());
  attribute->adjustAlignment();
  return attribute;
}

// Makes a new text each time, or null if the content is none. Values that make no sense, such as a
// height of 0, are passed over so that the text keeps its defaults. ByBlock leaves it the
// multileader's colour.
OdSmartPtr<OdDbMText> OdDbMLeader::mText() const {
  if (!content.hasText) return nullptr;
  OdSmartPtr<OdDbMText> t = odNew<OdDbMText>();
  t->setPropertiesFrom(this);
  if (!content.textColor.isByBlock()) t->setColor(content.textColor);
  t->setContents(content.text);
  t->setNormal(content.normal);
  t->setLocation(content.location);
  if (!content.direction.isZeroLength()) t->setDirection(content.direction);
  // The content's style goes first, the multileader's general one is the substitute.
  t->setTextStyle(content.textStyle ? content.textStyle : textStyle);
  if (content.textHeight > 0) t->setTextHeight(content.textHeight);
  t->setWidth(content.width);
  // 1 left, 2 centre, 3 right: multileaders hang their text from its top.
  t->setAttachment(OdDbMText::AttachmentPoint(std::clamp(content.attachment, 1, 3)));
  t->setFlowDirection(OdDbMText::FlowDirection(content.flow));
  t->setLineSpacingStyle(OdDb::LineSpacingStyle(content.spacingStyle));
  // The range that MText allows for its line spacing.
  if (content.spacingFactor >= 0.25 && content.spacingFactor <= 4)
    t->setLineSpacingFactor(content.spacingFactor);
  return t;
}

// Measures the text in its own coordinates, so that the box fits closely even when the text is
// turned. place leads from there back to the drawing. Both are of use only if the result is true.
bool OdDbMLeader::textBox(OdGeExtents3d& box, OdGeMatrix3d& place) const {
  const OdSmartPtr<OdDbMText> text = mText();
  if (!text) return false;
  const OdGeVector3d up = text->normal().cross(text->direction());
  place = OdGeMatrix3d::coordSystem(text->location(), text->direction(), up, text->normal());
  // mText() returned a fresh object, so moving it changes nothing in the multileader.
  return text->transformBy(place.inverse()) == eOk && text->getGeomExtents(box) == eOk;
}

// What follows the landing point: the end of the dogleg and, for underlined text, the end of the
// underline. With the landing at (10, 5), direction (1, 0) and length 2 the first is (12, 5); with
// a gap of 0.5 and a text 6 wide the second is (18.5, 5). Empty without a dogleg.
OdGePoint3dArray OdDbMLeader::landingOf(const Leader& leader) const {
  OdGePoint3dArray points;
  // Written this way round so that a length that is not a number counts as none.
  if (!dogleg || !(leader.doglegLength > 0)) return points;
  const OdGeVector3d along = leader.doglegDirection;
  points.append(leader.landing + along * leader.doglegLength);
  // A dogleg that runs against the reading direction reaches the text from its right side, so the
  // attachment of that side applies.
  const int attachment =
      along.dot(content.direction) < 0 ? content.rightAttachment : content.leftAttachment;
  const bool isUnderlined = attachment == 5 || attachment == 6 || attachment == 8;
  OdGeExtents3d box;
  OdGeMatrix3d place;
  if (isUnderlined && textBox(box, place))
    points.append(points.last() + along * (content.landingGap + box.max.x - box.min.x));
  return points;
}

OdDbEntityPtr OdDbMLeader::frame() const {
  OdGeExtents3d box;
  OdGeMatrix3d place;
  if (!textFrame || !textBox(box, place)) return nullptr;
  // The gap is kept on all four sides: a box from (0, -2) to (6, 0) with a gap of 0.5 gives a
  // frame from (-0.5, -2.5) to (6.5, 0.5).
  const OdGeVector3d gap(content.landingGap, content.landingGap, 0);
  const OdGePoint3d low = box.min - gap, high = box.max + gap;
  // The first corner is repeated to close the line.
  OdGePoint3dArray corners{low, {high.x, low.y, 0}, high, {low.x, high.y, 0}, low};
  for (OdGePoint3d& corner : corners) corner = place * corner;
  return odDbCurveOf(OdGePolyline3d(corners));
}

OdSmartPtr<OdDbBlockReference> OdDbMLeader::blockReference() const {
  // Also null when the block can't be found, as there would be nothing to refer to.
  if (!content.hasBlock || !content.block.get<OdDbBlockTableRecord>()) return nullptr;
  const auto reference = odNew<OdDbBlockReference>();
  reference->setPropertiesFrom(this);
  reference->setLayer(layerId());  // outside a drawing it would find no default
  reference->setLinetype(linetypeId());
  if (!content.blockColor.isByBlock()) reference->setColor(content.blockColor);
  reference->setBlockTableRecord(content.block);
  reference->setNormal(content.normal);
  reference->setPosition(content.location);
  reference->setScaleFactors(content.blockScale);
  reference->setRotation(content.rotation);
  // Comes after position, scale and rotation are set, because attributeOf() places each attribute
  // by the reference's transform. Labels whose definition can't be found are skipped.
  for (const BlockLabel& label : blockLabels)
    if (const auto* definition = label.definition.get<OdDbAttributeDefinition>())
      reference->subObjects()->loose.push_back(attributeOf(*reference, *definition, label.text));
  return reference;
}

// The counterpart of mText(). Style and colour are stored twice, in the content and as the
// multileader's general values, so that both agree. Any block content is switched off.
void OdDbMLeader::setMText(const OdDbMText& t) {
  contentType = kMTextContent;
  content.hasText = true;
  content.hasBlock = false;
  content.text = t.contents();
  content.normal = t.normal();
  content.location = t.location();
  content.direction = t.direction();
  content.rotation = t.rotation();
  content.textStyle = textStyle = t.textStyle();
  content.textHeight = t.textHeight();
  content.width = t.width();
  // Horizontal modes count from 0 and attachments from 1, so centred text, mode 1, becomes 2.
  content.attachment = int(t.horizontalMode()) + 1;
  content.flow = t.flowDirection();
  content.spacingStyle = t.lineSpacingStyle();
  content.spacingFactor = t.lineSpacingFactor();
  content.textColor = textColor = t.color();
}

// The end of a break has the code after that of its start: 11 and 12 for a line, 12 and 13 for a
// leader.
static void breakFields(OdDbFields& f, int code, std::vector<OdDbMLeader::Break>& breaks) {
  f.list(0, code, breaks, [&](OdDbMLeader::Break& b) {
    f.point(code, b.start);
    f.point(code + 1, b.end);
  });
}

void OdDbMLeader::lineFields(OdDbFields& f, Line& line) {
  if (f.dxf()) {
    // DXF has no count here, so points are taken for as long as there are any; the DWG branch
    // stores a count first.
    f.listItems(10, OdDbFields::kAnyCount, line.points, [&](OdGePoint3d& p) { f.point(10, p); });
    f.listItems(90, OdDbFields::kAnyCount, line.breaks, [&](Line::SegmentBreaks& b) {
      f.int32(90, b.segment);
      breakFields(f, 11, b.breaks);
    });
  } else {
    f.list(0, 10, line.points, [&](OdGePoint3d& p) { f.point(10, p); });
    // One segment's breaks at most.
    std::vector<Line::SegmentBreaks> first(line.breaks.begin(),
                                           line.breaks.begin() + !line.breaks.empty());
    f.list(0, 90, first, [&](Line::SegmentBreaks& b) {
      f.int32(90, b.segment);
      breakFields(f, 11, b.breaks);
    });
    // Only reading replaces the list. After writing, the line still has the breaks of its other
    // segments.
    if (f.reading()) line.breaks = first;
  }
  f.int32(91, line.index);
  // Looks for single lines exist since 2010; before that a line shares those of the multileader.
  if (!f.since(OdDb::kR2010)) return;
  f.int16(170, line.type);
  f.rawColor(92, line.color);
  f.ref(340, line.linetype, kHard);
  f.int32(171, line.weight);
  f.real(40, line.arrowSize);
  f.ref(341, line.arrow, kHard);
  f.int32(93, line.overrides);
}

void OdDbMLeader::leaderFields(OdDbFields& f) {
  // A DXF file is searched for groups, and those of the lines must not be taken for the leader's
  // own.
  const bool searching = f.dxf() && f.reading();
  f.bracedList(302, "LEADER{", 303, leaders, [&](Leader& l) {
    auto lines = [&] {
      f.bracedList(304, "LEADER_LINE{", 305, l.lines, [&](Line& line) { lineFields(f, line); });
    };
    // Codes 10, 40 and 90, among others, occur in both a line and its leader. Otherwise the lines
    // stand behind the dogleg length, which is their place in a DWG file.
    if (searching) lines();
    f.flag(290, l.isValid);
    f.flag(291, l.unused);
    f.point(10, l.landing);
    f.vector(11, l.doglegDirection);
    breakFields(f, 12, l.breaks);
    f.int32(90, l.index);
    f.real(40, l.doglegLength);
    if (!searching) lines();
    if (f.since(OdDb::kR2010)) f.int16(271, l.attachmentDirection);
  });
}

void OdDbMLeader::textFields(OdDbFields& f) {
  f.text(304, content.text);
  f.vector(11, content.normal);
  f.ref(340, content.textStyle, kHard);
  f.point(12, content.location);
  f.vector(13, content.direction);
  f.real(42, content.rotation);
  f.real(43, content.width);
  f.real(44, content.height);
  f.real(45, content.spacingFactor);
  f.int16(170, content.spacingStyle);
  f.rawColor(90, content.textColor);
  f.int16(171, content.attachment);
  f.int16(172, content.flow);
  f.rawColor(91, content.fillColor);
  f.real(141, content.fillScale);
  f.int32(92, content.fillTransparency);
  f.flag(291, content.fill);
  f.flag(292, content.maskFill);
  f.int16(173, content.columnType);
  f.flag(293, content.autoHeight);
  f.real(142, content.columnWidth);
  f.real(143, content.columnGutter);
  f.flag(294, content.columnsReversed);
  f.reals(0, 144, content.columnHeights);
  f.flag(295, content.wordBreak);
  if (f.dwg()) {
    f.unusedFlag();
  }
}

void OdDbMLeader::blockFields(OdDbFields& f) {
  f.ref(341, content.block, kHard);
  f.vector(14, content.normal);
  f.point(15, content.location);
  scaleFields(f, 16, content.blockScale);
  f.real(46, content.rotation);
  f.rawColor(93, content.blockColor);
  // All 16 numbers have the same code, so only their order tells them apart: row by row, the fifth
  // being row 1, column 0.
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 4; ++column) f.real(47, content.blockTransform(row, column));
}

void OdDbMLeader::contextFields(OdDbFields& f) {
  // A DXF file is written with the leaders last, but when it is read they are taken out first,
  // because their codes 10, 40 and 290 also belong to the context. In a DWG file they do stand
  // first.
  const bool leadersFirst = f.dwg() || f.reading();
  if (leadersFirst) leaderFields(f);
  f.real(40, content.scale);
  f.point(10, content.base);
  f.real(41, content.textHeight);
  f.real(140, content.arrowSize);
  f.real(145, content.landingGap);
  f.int16(174, content.leftAttachment);
  f.int16(175, content.rightAttachment);
  f.int16(176, content.alignment);
  f.int16(177, content.connection);
  f.flag(290, content.hasText);
  // The flag just above has its value from the file by now, so it decides on reading, too, whether
  // the text's fields follow.
  if (content.hasText) textFields(f);
  if (f.dxf() || !content.hasText) f.flag(296, content.hasBlock);
  if (content.hasBlock) blockFields(f);
  f.point(110, content.planeOrigin);
  f.vector(111, content.planeX);
  f.vector(112, content.planeY);
  f.flag(297, content.normalReversed);
  if (!leadersFirst) leaderFields(f);
  if (!f.since(OdDb::kR2010)) return;
  // Code 272 is the bottom and 273 the top in both formats. Only the order differs: DXF has the
  // bottom first, DWG the top.
  f.int16(f.dxf() ? 272 : 273, f.dxf() ? content.bottomAttachment : content.topAttachment);
  f.int16(f.dxf() ? 273 : 272, f.dxf() ? content.topAttachment : content.bottomAttachment);
}

void OdDbMLeader::fields(OdDbFields& f) {
  f.subclass("AcDbMLeader");
  if (f.since(OdDb::kR2010)) f.constant(270, 2);
  // Codes such as 90, 290 and 341 mean something else inside the braces than below, so the context
  // has to be closed before the multileader's own values begin.
  if (f.open(300, "CONTEXT_DATA{", 301)) {
    contextFields(f);
    f.close(301);
  }
  f.details();
  f.ref(340, style, kHard);
  f.int32(90, overrides);
  f.int16(170, leaderType);
  f.rawColor(91, leaderColor);
  f.ref(341, leaderLinetype, kHard);
  f.int32(171, leaderWeight);
  f.flag(290, landing);
  f.flag(291, dogleg);
  f.real(41, doglegLength);
  f.ref(342, arrow, kHard);
  f.real(42, arrowSize);
  f.int16(172, contentType);
  f.ref(343, textStyle, kHard);
  f.int16(173, attachments.left);
  f.int32(95, attachments.right);
  f.int16(174, textAngleType);
  f.int16(175, textAlignment);
  f.rawColor(92, textColor);
  f.flag(292, textFrame);
  f.ref(344, block, kHard);
  f.rawColor(93, blockColor);
  scaleFields(f, 10, blockScale);
  f.real(43, blockRotation);
  f.int16(176, blockConnection);
  f.flag(293, annotative);
  if (f.dwg() && !f.since(OdDb::kR2010)) {
    struct Arrow {
      bool isDefault = true;
      OdDbObjectId block;
    };
    // Earlier DWG files list arrows here. They are read to get past them and then dropped; on
    // writing the list is empty.
    std::vector<Arrow> arrows;
    f.list(0, 94, arrows, [&](Arrow& a) {
      f.flag(94, a.isDefault);
      f.ref(345, a.block, kHard);
    });
  }
  f.list(0, 330, blockLabels, [&](BlockLabel& l) {
    f.ref(330, l.definition, OdDbFields::kSoftPointer);
    // The text comes right after the reference in DWG and last in DXF.
    if (f.dwg()) f.text(302, l.text);
    f.int16(177, l.index);
    f.real(44, l.width);
    if (f.dxf()) f.text(302, l.text);
  });
  f.unusedFlag(294);
  f.constant(178, 0);
  f.int16(179, justification);
  f.real(45, scale);
  if (f.since(OdDb::kR2010)) {
    f.int16(271, attachmentDirection);
    f.int16(272, attachments.bottom);
    f.int16(273, attachments.top);
  }
  if (f.since(OdDb::kR2013)) f.flag(295, extendsToText);
}

OdResult OdDbMLeader::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  // Takes the place of the text or block as a point, without its size. The box covers the points
  // of the lines and landings, and with none of these it is invalid.
  if (content.hasText || content.hasBlock) e.addPoint(content.location);
  for (const Leader& l : leaders) {
    e.addPoint(l.landing);
    for (const Line& line : l.lines)
      for (const OdGePoint3d& p : line.points) e.addPoint(p);
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbMLeader::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  // Comes before any change, so a transform that flattens the plane leaves the multileader as it
  // was.
  if (!plane.set(content.normal, m)) return eDegenerateGeometry;
  const double scale = plane.scale;
  // Directions must stay unit vectors, since lengths such as that of the dogleg are kept apart and
  // scaled on their own. At scale 2 a dogleg of 3 becomes 6, while its direction keeps length 1.
  const auto turn = [&](OdGeVector3d& v) {
    v = m * v;
    v.normalizeSafe();
  };
  for (Leader& l : leaders) {
    l.landing = m * l.landing;
    turn(l.doglegDirection);
    l.doglegLength *= scale;
    for (Break& b : l.breaks) b = {m * b.start, m * b.end};
    for (Line& line : l.lines) {
      for (OdGePoint3d& p : line.points) p = m * p;
      for (Line::SegmentBreaks& s : line.breaks)
        for (Break& b : s.breaks) b = {m * b.start, m * b.end};
    }
  }
  for (OdGePoint3d* p : {&content.base, &content.location, &content.planeOrigin}) *p = m * *p;
  for (OdGeVector3d* v : {&content.direction, &content.planeX, &content.planeY}) turn(*v);
  content.normal = plane.normal;
  // The angle is measured within the plane, so it is converted along with the plane's new normal.
  content.rotation = plane.turned(content.rotation);
  // The member scale needs this-> because the local factor of the same name hides it.
  for (double* d : {&content.scale, &content.textHeight, &content.arrowSize, &content.landingGap,
                    &content.width, &content.height, &doglegLength, &arrowSize, &this->scale})
    *d *= scale;
  content.blockScale = {content.blockScale.sx * scale, content.blockScale.sy * scale,
                        content.blockScale.sz * scale};
  content.blockTransform = m * content.blockTransform;
  return eOk;
}

// Each line becomes a polyline of its own that runs on through the landing, so two lines of one
// leader both contain the dogleg. A leader without lines adds nothing. Text and block are made
// even if there are no leaders.
OdResult OdDbMLeader::explode(std::vector<OdDbEntityPtr>& into) const {
  const auto add = [&](const OdDbEntityPtr& e, const OdCmColor& color) {
    // frame() gives null when no frame is wanted or there is no text.
    if (!e) return;
    e->setPropertiesFrom(this);
    if (!color.isByBlock()) e->setColor(color);
    into.push_back(e);
  };
  const OdDbObjectId usualArrow = arrow;
  for (const Leader& l : leaders) {
    const OdGePoint3dArray landing = landingOf(l);
    for (const Line& line : l.lines) {
      OdGePoint3dArray points = pathOf(l, line);
      for (const OdGePoint3d& p : landing) points.append(p);
      // Happens when a line has shrunk to its landing point and there is no dogleg.
      if (points.size() < 2) continue;
      add(odDbCurveOf(OdGePolyline3d(points)), leaderColor);
      // Points from the path's second point to its tip. On a spline that is the first short piece
      // of the curve, so the arrow follows the curve there.
      const OdGeVector3d back = points[0] - points[1];
      if (content.arrowSize > 0 && !back.isZeroLength())
        add(odDbArrow(line.arrow ? line.arrow : usualArrow, points[0], back.normal(), normal(),
                      content.arrowSize),
            leaderColor);
    }
  }
  // Text and block skip add(), because their builders have already given them properties and
  // colour, and ByBlock there refers to the content's colour rather than the line's.
  if (const OdSmartPtr<OdDbMText> text = mText()) into.push_back(text);
  add(frame(), leaderColor);
  if (const OdSmartPtr<OdDbBlockReference> block = blockReference()) into.push_back(block);
  return eOk;
}
