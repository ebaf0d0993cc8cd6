// How the texts of a node are set. White space between them is no text: it stands in linkages, as
// do tab stops and indents. Vertical text is laid out by the same rules with its directions
// exchanged: "along" is down a column, "across" from one column to the next.
#include <algorithm>
#include <map>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/text/OdDgTextNode.h"

namespace {

using Codes = std::vector<OdDgTextWhiteSpaceLinkage::Code>;
constexpr auto kTab = OdDgTextWhiteSpaceLinkage::kTab;
constexpr auto kLineBreak = OdDgTextWhiteSpaceLinkage::kLineBreak;
constexpr auto kParagraph = OdDgTextWhiteSpaceLinkage::kParagraph;

enum Alignment { kTop, kCentre, kBottom };  // of a run in its line

// Measures of a run apart from its direction. Ink is what is seen and advance is where the next
// run begins; cell less across is how far it reaches below the line.
struct Size {
  double ink = 0, advance = 0;  // along the line
  double across = 0, cell = 0;
  double lineFactor = 1;
};

// A piece of a line: a text, a stacked fraction of two, or room.
struct Run {
  Size size;
  int alignment = kBottom;
  OdDgTextPtr text, denominator;
  OdGeVector2d textOffset, denominatorOffset;  // of the parts of a fraction: along, up
};

struct Line {
  std::vector<Run> runs;
  double length = 0, across = 0;

  // Starts at zero, so a line without runs or without descenders gives 0. A cell of 13 over
  // letters of 10 with a factor of 1 gives 3.
  double descent() const {
    double most = 0;
    for (const Run& r : runs)
      most = std::max(most, (r.size.cell - r.size.across) * std::fabs(r.size.lineFactor));
    return most;
  }
};

// With paragraphs, the smaller indent goes to all lines and the difference to those that need
// more: 4 and 1 give a base of 1, a first extra of 3 and a next extra of 0. Without them each line
// starts at first.
struct Indentation {
  double tabInterval = 0, first = 0, second = 0;
  std::vector<double> tabStops;
  bool hasParagraphs = false;

  double base() const { return hasParagraphs ? std::min(first, second) : first; }
  double firstExtra() const { return hasParagraphs ? first - base() : 0; }
  double nextExtra() const { return hasParagraphs ? second - base() : 0; }
  double nextTabStop(double x) const {
    // Finds the first stop beyond x, so a tab standing on a stop moves on to the next. The stops
    // must be sorted, which indentationOf sees to.
    const auto stop = std::upper_bound(tabStops.begin(), tabStops.end(), x);
    if (stop != tabStops.end()) return *stop;
    // Past the last stop the interval takes over: x = 25 with an interval of 8 gives (3 + 1) * 8 =
    // 32. Without an interval the tab has no length.
    return tabInterval > 0 ? (std::trunc(x / tabInterval) + 1) * tabInterval : x;
  }
};

Codes whiteSpaceOf(const OdDgElement& e) {
  const auto linkage = e.findLinkage<OdDgTextWhiteSpaceLinkage>();
  return linkage ? linkage->codes() : Codes();
}

bool hasParagraph(const OdDgElement& e) {
  const Codes codes = whiteSpaceOf(e);
  return std::find(codes.begin(), codes.end(), kParagraph) != codes.end();
}

// Works in two steps. The constructor fills and measures the lines and moves nothing; place then
// works out where each text goes and writes it. The node and the rooms are held by reference, so
// both must outlive the object.
class Layout {
 public:
  Layout(OdDgTextNode& node, bool vertical, double maxLength, double lengthOfUor,
         const OdDgTextNode::Rooms& rooms);
  OdDgTextNode::Block place(int justification, bool downgradeChildren);

 private:
  void collectTexts();
  Size measure(const OdDgText& text) const;
  Indentation indentationOf(const OdDgElement& e) const;
  Indentation firstIndentation() const;
  void readWhiteSpace(const Codes& codes);
  void addText(size_t& index);
  Run runOf(size_t& index);  // of one text, or of the two of a fraction
  void makeRoomFor(const Run& run, const OdDgText& text, int characters);
  Run fraction(const OdDgTextPtr& numerator, const OdDgTextPtr& denominator);
  void addRoom(double length, const Size& like);
  void addTab(const Size& like, bool afterText);
  void closeLine();
  void measureLines();
  double gapBehind(const Line& line) const;

  OdDgTextNode& node_;
  const bool vertical_;
  const double maxLength_;    // of a line; 0: any
  const double lengthOfUor_;  // outside of models
  const OdDgTextNode::Rooms& rooms_;
  std::vector<OdDgTextPtr> texts_;
  bool hasParagraphs_;
  Indentation indentation_;
  std::vector<Line> lines_;
  OdDgTextNode::Block block_;

  // While lines are filled.
  Line line_;
  // Counted from behind the base indent, which measureLines and place add on their own.
  double x_ = 0;
  int characters_ = 0;
  int alignment_ = kBottom;
  // Tells makeRoomFor which indent the next text gets: none, the first one or that of a wrapped
  // line.
  enum Begin { kInText, kNewLine, kWrapped } begin_ = kNewLine;
  int breaks_ = 0, tabs_ = 0;  // that the next text has in front
  Size empty_;                 // of lines without text
};

Layout::Layout(OdDgTextNode& node, bool vertical, double maxLength, double lengthOfUor,
               const OdDgTextNode::Rooms& rooms)
    : node_(node),
      vertical_(vertical),
      maxLength_(maxLength > kGeTol ? maxLength : 0),
      lengthOfUor_(lengthOfUor),
      rooms_(rooms),
      hasParagraphs_(hasParagraph(node)) {
  // Has to run before the indentation is read: firstIndentation searches the texts, and
  // indentationOf copies hasParagraphs_, which any of them may switch on.
  collectTexts();
  indentation_ = firstIndentation();
  // Until a text has been set, empty lines are as high as the node's own letters, or as wide as
  // them for columns.
  empty_.across = empty_.cell =
      std::fabs(vertical ? node.getLengthMultiplier() : node.getHeightMultiplier());

  // The node's white space stands in front of the first text.
  readWhiteSpace(whiteSpaceOf(node));
  // addText moves i on by itself when a fraction takes up two texts.
  for (size_t i = 0; i < texts_.size(); ++i) addText(i);
  // Breaks behind the last text are still waiting at this point and make no line.
  if (!line_.runs.empty()) closeLine();
  measureLines();
}

void Layout::collectTexts() {
  node_.components()->forEach(kOdDgForWrite, [this](OdDgElement& e) {
    // The cast below relies on this check. A component of another class, or a 2D text in a 3D
    // node, stops the layout before anything has been moved.
    if (!e.isKindOf(OdDgText::rxClass()) || e.getElementSubType() != node_.getElementSubType())
      throw OdError_NotThatKindOfClass(e.isA(), OdDgText::rxClass());
    texts_.push_back(static_cast<OdDgText*>(&e));
    hasParagraphs_ = hasParagraphs_ || hasParagraph(e);
  });
}

// The node's own, or that of the first text that has one.
Indentation Layout::firstIndentation() const {
  if (!node_.findLinkage<OdDgTextIndentationLinkage>())
    for (const OdDgTextPtr& text : texts_)
      if (text->findLinkage<OdDgTextIndentationLinkage>()) return indentationOf(*text);
  return indentationOf(node_);
}

Size Layout::measure(const OdDgText& text) const {
  if (vertical_) {
    const OdDgText::Measures m = text.measureVerticalText();
    // Vertical text has no separate advance or cell. With both pairs equal, a column never has a
    // descent.
    return {m.height, m.height, m.width, m.width, m.lineFactor};
  }
  const OdDgText::Measures m = text.measureText();
  return {m.width, m.advance, m.height, m.cellHeight, m.lineFactor};
}

Indentation Layout::indentationOf(const OdDgElement& e) const {
  Indentation i;
  // Four letter heights between tabs, so 10 for letters of 2.5. This holds behind the last stop of
  // a linkage as well.
  i.tabInterval = 4 * node_.getLetterHeight();
  const auto linkage = e.findLinkage<OdDgTextIndentationLinkage>();
  if (!linkage) return i;
  const OdDgModelPtr model = odDgModelOf(node_);
  // The caller's length counts just for a node outside of models.
  const double unit = model ? model->convertUORsToWorkingUnits(1) : lengthOfUor_;
  i.first = linkage->getFirstIndent() * unit;
  i.second = linkage->getSecondIndent() * unit;
  for (double stop : linkage->tabStops()) i.tabStops.push_back(stop * unit);
  // nextTabStop searches by halves and needs ascending order.
  std::sort(i.tabStops.begin(), i.tabStops.end());
  i.hasParagraphs = hasParagraphs_;
  return i;
}

// Tabs in front of a line break mean nothing.
void Layout::readWhiteSpace(const Codes& codes) {
  for (auto code : codes) {
    if (code == kTab) {
      ++tabs_;
      continue;
    }
    if (code != kParagraph && code != kLineBreak) continue;
    tabs_ = 0;
    ++breaks_;
    // Behind a paragraph code the next text gets no extra indent, behind a line break it gets the
    // first one. The breaks themselves are counted here and carried out by makeRoomFor.
    begin_ = code == kParagraph ? kInText : kNewLine;
  }
}

void Layout::closeLine() {
  lines_.push_back(std::move(line_));
  // A moved-from line has no defined content, so it is set anew. begin_ is left to the caller, who
  // knows why the line ended.
  line_ = {};
  x_ = 0;
  characters_ = 0;
  alignment_ = kBottom;
}

void Layout::addRoom(double length, const Size& like) {
  Run room;
  // Takes over the height of its neighbour, so that room makes a line neither higher nor lower
  // than the text it belongs to.
  room.size = like;
  room.size.ink = room.size.advance = length;
  line_.runs.push_back(room);
  x_ += length;
}

void Layout::addTab(const Size& like, bool afterText) {
  double length = indentation_.nextTabStop(x_) - x_;
  // At x = 22 with a stop at 30 and a limit of 28, the tab goes to the next line and is measured
  // from 0 there. On an empty line it stays even if too long, as a new line would give it no more
  // space.
  if (maxLength_ && !line_.runs.empty() && x_ + length > maxLength_) {
    closeLine();
    // Tabs in front of a text come after its indent has been added, so begin_ matters just for
    // those behind one.
    if (afterText) begin_ = kWrapped;
    length = indentation_.nextTabStop(0);
  }
  addRoom(length, like);
  ++characters_;
}

Run Layout::fraction(const OdDgTextPtr& numerator, const OdDgTextPtr& denominator) {
  const Size top = measure(*numerator), bottom = measure(*denominator);
  Run run;
  run.text = numerator;
  run.denominator = denominator;
  run.size.lineFactor = top.lineFactor;
  // Side by side, the numerator sits higher by the denominator's height, and the denominator
  // begins where the numerator's ink ends.
  if (numerator->getFractionType() == OdDgText::kSideBySide) {
    run.size.across = top.across + bottom.across;
    run.size.ink = top.ink + bottom.ink;
    run.size.advance = top.ink + bottom.advance;
    run.textOffset = {0, bottom.across};
    run.denominatorOffset = {top.ink, 0};
  } else {
    // Leaves a third of the denominator's height between the two. Parts of height 3 give a lift of
    // 4 and a fraction 7 high.
    const double lift = bottom.across * 4 / 3;
    run.size.across = top.across + lift;
    run.size.ink = std::max(top.ink, bottom.ink);
    run.size.advance = std::max(top.advance, bottom.advance);
    // Centres the narrower part: ink of 2 above ink of 6 starts at (6 - 2) / 2 = 2.
    run.textOffset = {(run.size.ink - top.ink) / 2, lift};
    run.denominatorOffset = {(run.size.ink - bottom.ink) / 2, 0};
  }
  // Equal to across, so a fraction adds nothing to the descent of its line.
  run.size.cell = run.size.across;
  return run;
}

Run Layout::runOf(size_t& index) {
  const OdDgTextPtr& text = texts_[index];
  Run run;
  // Taken before the numerator changes alignment_, which counts for the runs behind the fraction.
  run.alignment = alignment_;
  const bool isNumerator = !vertical_ && text->getFractionSection() == OdDgText::kNumerator;
  if (isNumerator) alignment_ = text->getFractionAlignment();
  // A numerator with no text behind it is set like any other text. Vertical text has no fractions
  // at all.
  if (!isNumerator || index + 1 == texts_.size()) {
    run.text = text;
    run.size = measure(*text);
    return run;
  }
  const int alignment = run.alignment;
  // Moves index on to the denominator, so the caller goes on with the second text. The new run
  // replaces the old one, hence the saved alignment.
  run = fraction(text, texts_[++index]);
  run.alignment = alignment;
  // Runs already on the line align with this fraction, back to the previous one, which keeps its
  // own.
  for (auto r = line_.runs.rbegin(); r != line_.runs.rend() && !r->denominator; ++r)
    r->alignment = alignment_;
  return run;
}

// The breaks, the indent and the tabs in front of it.
void Layout::makeRoomFor(const Run& run, const OdDgText& text, int characters) {
  // The first break ends the current line and each further one leaves an empty line, to which the
  // run without text gives its height. This comes first, since the width test below must see the
  // line that the text will really stand on.
  for (; breaks_ > 0; --breaks_) {
    Run nothing;
    nothing.size = empty_;
    line_.runs.push_back(nothing);
    closeLine();
  }
  // A limit of 0 becomes a number so high that it doesn't count in practice.
  const int most = node_.getMaxLength() ? node_.getMaxLength() : 0xFFFF;
  const auto known = rooms_.find(&text);
  // With a limit of 100 and a factor of 0.5, a text of 20 at x = 40 wraps, as 60 is more than 50.
  const double room = maxLength_ * (known == rooms_.end() ? 1 : known->second);
  // The first run of a line never wraps. A text wider than the limit stands on a line of its own
  // and reaches beyond it.
  if (!line_.runs.empty() &&
      ((maxLength_ && x_ + run.size.advance > room) || characters_ + characters > most)) {
    closeLine();
    begin_ = kWrapped;
  }
  const double indent = begin_ == kWrapped   ? indentation_.nextExtra()
                        : begin_ == kNewLine ? indentation_.firstExtra()
                                             : 0;
  // The indent goes before the tabs, as their stops are measured from where it ends.
  if (std::fabs(indent) > kGeTol) addRoom(indent, run.size);
  for (; tabs_ > 0; --tabs_) addTab(run.size, false);
}

void Layout::addText(size_t& index) {
  const Run run = runOf(index);
  // For a fraction this is the denominator, since runOf has moved index. Its linkages, line end
  // and entry in rooms_ are the ones that count.
  const OdDgText& text = *texts_[index];
  // A fraction counts as one character against the node's longest line.
  const int characters = run.denominator ? 1 : text.getText().size();
  block_.largestCharacter = std::max(block_.largestCharacter, run.size.across);
  // Must come before makeRoomFor, so that the text already gets its own indents and tab stops.
  if (text.findLinkage<OdDgTextIndentationLinkage>()) indentation_ = indentationOf(text);
  makeRoomFor(run, text, characters);

  line_.runs.push_back(run);
  begin_ = kInText;
  // Empty lines behind this text are as high as it is.
  empty_.across = run.size.across;
  empty_.cell = run.size.cell;
  characters_ += characters;
  x_ += run.size.advance;
  const bool ends = text.isEndOfParagraph();
  if (ends) {
    closeLine();
    begin_ = kNewLine;
  }

  const Codes codes = whiteSpaceOf(text);
  // Tabs directly behind the text are set at once, on its line. From the first other code on,
  // white space belongs in front of the next text.
  const auto rest = std::find_if(codes.begin(), codes.end(), [](auto c) { return c != kTab; });
  for (auto tab = codes.begin(); tab != rest; ++tab) addTab(run.size, true);
  readWhiteSpace({rest, codes.end()});
  // The line has already been closed above, which used up one break. Two line ends therefore leave
  // one break, hence one empty line.
  if (ends) breaks_ = std::max(breaks_, text.getLineEndCount()) - 1;
}

// --- the finished lines

double Layout::gapBehind(const Line& line) const {
  const double spacing = node_.getLineSpacing();
  const int type = node_.getLineSpacingType();
  if (type == OdDgTextNode::kSpacingFromLineTop) return spacing - line.across;
  if (vertical_) return spacing;
  const double own = node_.getLetterHeight();
  const bool none = std::fabs(spacing) <= kGeTol;
  // A factor of 1 gives a third of both heights, and more is added in proportion. With both
  // heights 3, a factor of 1 gives 2 and a factor of 2 gives 2 + 15 / 3 = 7.
  if (type == OdDgTextNode::kSpacingAtLeast)
    return none ? line.across / 3
                : (own + line.across) / 3 + (spacing - 1) * (own + 4 * line.across) / 3;
  // Without a spacing, the lines are kept apart by what reaches below this one.
  return none ? line.descent() : spacing;
}

void Layout::measureLines() {
  double longest = 0, across = 0;
  for (Line& line : lines_) {
    line.length = indentation_.base();
    for (const Run& r : line.runs) {
      // The last run counts with its ink, so spacing behind the final letter doesn't shift centred
      // or right-aligned lines. Advances of 5 and 5 and a last ink of 4 give 14.
      line.length += &r == &line.runs.back() ? r.size.ink : r.size.advance;
      line.across = std::max(line.across, r.size.across);
    }
    longest = std::max(longest, line.length);
    // Gaps lie between lines, so the last has none. line.across must be complete before, as
    // gapBehind reads it.
    across += line.across + (&line == &lines_.back() ? 0 : gapBehind(line));
  }
  // Columns run down, so their lengths are the height of the block and their widths add up to its
  // width.
  block_.width = vertical_ ? across : longest;
  block_.height = vertical_ ? longest : across;
  if (!vertical_ && !lines_.empty()) block_.lastDescent = lines_.back().descent();
}

OdDgTextNode::Block Layout::place(int justification, bool downgradeChildren) {
  const OdGeMatrix3d axes = node_.getAxes();
  // The directions in which reading goes on. Mirrored text runs the other way, so the same steps
  // below serve all cases.
  OdGeVector3d right = axes.axis(0), down = -axes.axis(1);
  if (node_.getBackwardsFlag() || node_.getLengthMultiplier() < 0) right = -right;
  if (node_.getUpsideDownFlag() || node_.getHeightMultiplier() < 0) down = -down;

  // To the upper left corner of the block.
  const OdDgTextAnchor anchor(justification);
  // How much of the block's height lies above the origin: 0 for top, 0.5 for middle, 1 for bottom,
  // and 0.3 for the base line codes. Unknown codes are set as from the top left.
  const double level = !anchor.isKnown ? 0 : anchor.isBaseline ? 0.3 : 1 - anchor.up;
  // A block 20 wide and 12 high, anchored in its centre, starts 10 before the origin and 6 above
  // it.
  const OdGePoint3d corner =
      node_.getOrigin() - right * (anchor.along * block_.width) - down * (level * block_.height);
  // The share of a line's free length that goes in front of it. A centred line of 14 in a block of
  // 20 begins 3 further on.
  const double shift = !anchor.isKnown ? 0 : vertical_ ? 1 - anchor.up : anchor.along;
  const double longest = vertical_ ? block_.height : block_.width;

  std::map<const OdDgElement*, OdGePoint3d> places;
  const auto put = [&places](const OdDgText& text, const OdGePoint3d& at) { places[&text] = at; };
  double across = 0;
  for (const Line& line : lines_) {
    double along = indentation_.base() + shift * (longest - line.length);
    for (const Run& run : line.runs) {
      const double room = line.across - run.size.across;
      const auto lift = [room](int alignment) {
        return alignment == kTop ? room : alignment == kCentre ? room / 2 : 0;
      };
      if (run.text && vertical_) {
        // Narrower letters are centred in their column, whatever alignment the run has.
        put(*run.text, corner + down * along + right * (across + room / 2));
      } else if (run.text) {
        // The lower edge of the line, from which the runs are lifted according to their alignment.
        const OdGePoint3d at = corner + right * along + down * (across + line.across);
        const auto part = [&](OdDgText& text, const OdGeVector2d& offset) {
          // The parts of a fraction are lifted each by its own alignment, in addition to their
          // places within the fraction. The alignment of the run isn't used for them.
          put(text, at + right * offset.x - down * (offset.y + lift(text.getFractionAlignment())));
        };
        if (run.denominator) {
          part(*run.text, run.textOffset);
          part(*run.denominator, run.denominatorOffset);
        } else {
          put(*run.text, at - down * lift(run.alignment));
        }
      }
      // Room without text moves the position on as well; this is how indents and tabs take effect.
      along += run.size.advance;
    }
    // The gaps must be the same as in measureLines, or the lines would no longer fit the block
    // that the corner was worked out from.
    across += line.across + gapBehind(line);
  }
  node_.components()->forEachOf<OdDgText>(kOdDgForWrite, [&](OdDgText& text) {
    if (!places.count(&text)) return;
    OdGePoint3d origin = places[&text];
    if (text.getOffsetFlag())  // which moves what is drawn, as of the parts of a fraction
      origin -= axes.axis(0) * text.getOffset().x + axes.axis(1) * text.getOffset().y;
    text.setOrigin(origin);
    text.setAxes(axes);
    // Comes after the last change, as a text that is open for reading can't be written to.
    if (downgradeChildren) text.downgradeToRead();
  });
  return block_;
}

}  // namespace

OdDgTextNode::Block OdDgTextNode::layoutLines(int justification, double maxLineWidth,
                                              bool downgradeChildren, double lengthOfUor,
                                              const Rooms& rooms) {
  // The temporary does its measuring while it is built and is gone once place has moved the texts.
  return Layout(*this, false, maxLineWidth, lengthOfUor, rooms)
      .place(justification, downgradeChildren);
}

OdDgTextNode::Block OdDgTextNode::layoutVerticalLines(int justification, double maxColumnLength,
                                                      bool downgradeChildren, double lengthOfUor) {
  // The empty rooms live until the end of this whole expression, so the reference held by the
  // layout is still good in place.
  return Layout(*this, true, maxColumnLength, lengthOfUor, {})
      .place(justification, downgradeChildren);
}

// Measures the texts where they stand and moves none. Each adds its origin and the opposite
// corner, both taken along the node's axes, so a rotated node doesn't get too large a box.
OdDgTextNode::Block OdDgTextNode::getChildTextExtents() const {
  Block block;
  OdGeExtents2d box;
  const OdGeMatrix3d axes = getAxes();
  components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    if (!e.isKindOf(OdDgText::rxClass()))
      throw OdError_NotThatKindOfClass(e.isA(), OdDgText::rxClass());
    const auto& text = static_cast<OdDgText&>(e);
    const OdDgText::Measures m = text.measureText();
    block.largestCharacter = std::max(block.largestCharacter, m.height);
    const OdGeVector3d from = text.getOrigin() - origin_;
    // The dot products give the distance from the node's origin along and up in the node's own
    // directions.
    const OdGePoint2d at{from.dot(axes.axis(0)), from.dot(axes.axis(1))};
    box.addPoint(at);
    // Mirrored text extends to the other side of its origin: a width of 8 at 10 covers 2 to 10
    // instead of 10 to 18.
    box.addPoint({at.x + (text.getBackwardsFlag() ? -m.width : m.width),
                  at.y + (text.getUpsideDownFlag() ? -m.height : m.height)});
  });
  // A node without texts has no box, and its block stays at zero.
  if (!box.isValidExtents()) return block;
  block.width = box.max.x - box.min.x;
  block.height = box.max.y - box.min.y;
  return block;
}
