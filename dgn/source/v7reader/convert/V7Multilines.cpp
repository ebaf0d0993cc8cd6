/*
 * Turns a multiline record into a multiline element: its lines, its caps, its points with their
 * breaks, and the patterns between lines. Symbologies are unpacked into local lines and caps
 * first, because line style attributes may still replace the style in them; only then are they
 * handed to the element. Modifiers of those styles become linkages that name the line or cap they
 * are for. Fill, style changes and patterns come from the same helpers that serve ordinary
 * elements.
 */
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"

namespace {

OdDgMultilineSymbology convertMultilineSymbology(uint32_t word) {
  OdDgMultilineSymbology s;
  const IsffSymbology look(word);
  s.style = look.style;
  s.weight = look.weight;
  s.color = look.color;
  // The word holds the usual symbology, then the level in bits 24 to 30; the flags are bits 16 to
  // 23 and bit 31, left in place. 0x85030000 gives level 5 and flags 0x80030000.
  s.level = word >> 24 & 0x7F;
  s.flags = word & 0x80FF0000;
  return s;
}

}  // namespace

OdDgElementPtr convertV7MultiLine(Dgn7Converter& c, const CIsffMultiLine& r) {
  const auto element = OdDgMultiline::createObject();
  element->setOriginCapAngle(r.getOriginCapAngle());
  element->setEndCapAngle(r.getEndCapAngle());
  element->setClosedFlag(r.isClosed());
  // A negative colour means no fill, so the sign must be tested before the cast.
  if (r.getFillColor() >= 0) element->addLinkage(makeV7Fill(uint32_t(r.getFillColor())));

  std::vector<OdDgMultilineProfile> lines(size_t(r.getProfileCount()));
  for (size_t j = 0; j < lines.size(); ++j) {
    lines[j].offset = r.getProfile(int(j)).offset;
    lines[j].symbology = convertMultilineSymbology(r.getProfile(int(j)).symbology);
  }
  // The order counts twice: the style attributes 16, 17 and 18 belong to these three in turn, and
  // the cap constants of the element are used as indices into them below.
  OdDgMultilineSymbology caps[] = {convertMultilineSymbology(r.getOriginCapSymbology()),
                                   convertMultilineSymbology(r.getEndCapSymbology()),
                                   convertMultilineSymbology(r.getMiddleCapSymbology())};
  constexpr int kLines = 16;  // as many can have line styles, and the caps behind them
  for (int k = 0; k < kLines + 3; ++k) {
    const CCustStyleAttrib* const style = r.getLineStyleAttribute(k);
    const Dgn7Converter::LineStyle* const named =
        style ? c.findLineStyle(style->getStyleNumber()) : nullptr;
    // Without this test an attribute for a line that the record doesn't have would write behind
    // the end of the lines. With 3 lines, 3 to 15 are passed over and 16 goes on to the first cap.
    if (!named || (k < kLines && k >= int(lines.size()))) continue;
    OdDgMultilineSymbology& look = k < kLines ? lines[size_t(k)].symbology : caps[k - kLines];
    if (named->isDefined) look.style = named->entryId;
    const auto changes = convertV7LineStyleModifiers(*style);
    // A style without modifiers has already been put into the symbology and needs no linkage.
    if (!changes) continue;
    changes->setHasMultilineTarget(true);
    if (k < kLines)
      changes->setMultilineLines({uint32_t(k)});
    else
      changes->setMultilineTarget(uint32_t(k - kLines + 1));
    element->addLinkage(changes);
  }
  // The profiles go in only now that their styles are final.
  for (const OdDgMultilineProfile& line : lines) element->addProfile(line);
  element->setStartCap(caps[element->kStartCap]);
  element->setEndCap(caps[element->kEndCap]);
  element->setJointCap(caps[element->kJointCap]);

  for (int i = 0; i < r.getPointCount(); ++i) {
    OdDgMultilinePoint point;
    point.position = getV7Point(c, r, i);
    for (int k = 0; k < r.getBreakCount(i); ++k) {
      const MultiLineBreak& b = r.getBreak(i, k);
      point.breaks.push_back({b.word2, b.word1, b.from, b.length});
    }
    element->addPoint(point);
  }

  for (int j = 0; j < r.getPatternCount(); ++j) {
    const CPatternAttrib& a = r.getPattern(j);
    const auto pattern = convertV7Pattern(c, a, *element);
    // A pattern of no known kind isn't added to a multiline.
    if (pattern->getType() == pattern->kProxyPattern) continue;
    const auto between = a.getIdBytes();
    // The two bytes name the lines that the pattern fills the space between; without them it would
    // belong to no part of the multiline.
    pattern->setMultilineLines({between[0], between[1]});
    element->addLinkage(pattern);
  }
  return element;
}
