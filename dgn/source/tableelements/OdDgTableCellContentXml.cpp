// Text blocks as XML.
#include "dgn/source/tableelements/OdDgTableCellContentParser.h"
#include "dgn/source/tableelements/OdDgTableValues.h"

namespace {

using Style = OdDgTableCellContentTextStyleAndOverrides;
using Content = OdDgTableCellContentRunData;
using Paragraph = OdDgTableCellContentParagraph;
using List = OdDgXmlPropertyList;
using Item = OdDgXmlProperty;
// Goes with the lengths and scales written below: indents, tab stops, the annotation scale and the
// word wrap distance.
constexpr int kDecimals = 6;

// By their values. The middle one of a fraction's is left out.
using Choices = std::array<const char*, 3>;
constexpr Choices kFieldJustifications = {"left", "center", "right"};
// The place in the array is the stored value, so the order must stay: "diagonalbar" is 2. The null
// at 1 marks a value without a name. It is written by leaving the attribute out, and a missing
// attribute reads back as 1.
constexpr Choices kFractionTypes = {"nobar", nullptr, "diagonalbar"};
constexpr Choices kFractionAlignments = {"top", nullptr, "bottom"};

// --- reading

double doubleOf(const List& list, const char* name) {
  return Item({}, list.getValue(name)).getDoubleValue();
}

// `usual` is a text because it stands in for the attribute before the conversion to a number.
int intOf(const List& list, const char* name, const char* usual = "0") {
  return Item({}, list.getValue(name, usual)).getIntValue();
}

// Gives the index of the matching name, whatever its case: "DiagonalBar" among the fraction types
// gives 2. A missing or unknown name gives `usual`. Null entries are stepped over before the
// comparison.
int choiceOf(const List& list, const char* name, const Choices& choices, int usual) {
  for (size_t i = 0; i < choices.size(); ++i)
    if (choices[i] && odEqualNoCase(list.getValue(name), choices[i])) return int(i);
  return usual;
}

// An element that has attributes beside its text is a list.
OdString textOf(const Item* item) {
  // A missing element gives an empty text, so callers can hand over what findProperty returns
  // without a test.
  return !item               ? OdString()
         : item->isComplex() ? item->getList().getValue(List::kText)
                             : item->getValue();
}

// Naming a text style starts afresh, so overrides gathered from earlier elements no longer count.
// writeRunStyle relies on this when it writes a run in full after a UseStyle. The id is set last
// so that the defaults can't replace it.
void readUseStyle(Style& style, const List& useStyle) {
  style.setToDefaults();
  style.textStyleId = uint32_t(intOf(useStyle, "id"));
}

// The elements are applied in their order in the list, so a later one acts on the result of those
// before it.
void readStyleDelta(Style& style, const List& delta) {
  for (const Item& item : delta.items) {
    if (odEqualNoCase(item.getName(), "Set")) style.applySetElement(item.getList());
    if (odEqualNoCase(item.getName(), "RemoveOverride"))
      style.applyRemoveOverrideElement(item.getList());
  }
}

// UseStyle is read before StyleDelta wherever they stand in the list, because readUseStyle would
// wipe out the overrides of a delta applied earlier.
Style styleOf(const List& list, double styleUnit) {
  Style style;
  style.styleUnit = styleUnit;
  readUseStyle(style, list.getList("UseStyle"));
  readStyleDelta(style, list.getList("StyleDelta"));
  return style;
}

// Of kind kNone for an item that is no run.
Content readRun(const Item& item, const std::vector<OdString>& openFields) {
  const List& run = item.getList();
  const OdString text = textOf(run.findProperty("Content"));
  Content content;
  // Between BeginField and EndField a Run becomes field text and takes the expression of the
  // innermost open field. Two runs inside one field become two contents with the same expression.
  if (item.getName() == "Run" && openFields.empty()) {
    content.kind = Content::kText;
    content.text = text;
  } else if (item.getName() == "Run") {
    content.kind = Content::kFieldText;
    content.fieldExpression = openFields.back();
    content.fieldText = text;
  } else if (item.getName() == "EnterDataField") {
    content.kind = Content::kEnterDataField;
    content.dataFieldText = text;
    // A justification that is missing or unknown reads as 0, which is "left".
    content.dataFieldJustification = choiceOf(run, "justification", kFieldJustifications, 0);
  } else if (item.getName() == "StackedFraction") {
    content.kind = Content::kStackedFraction;
    content.numerator = textOf(run.findProperty("NumeratorContent"));
    content.denominator = textOf(run.findProperty("DenominatorContent"));
    content.fractionType = choiceOf(run, "fractionType", kFractionTypes, 1);
    content.fractionAlignment = choiceOf(run, "fractionAlignment", kFractionAlignments, 1);
  }
  return content;
}

OdDgTableCellContentTextIndentations readParagraphLayout(const List& layout) {
  OdDgTableCellContentTextIndentations indentations;
  indentations.firstLineIndent = doubleOf(layout, "firstLineIndent");
  indentations.hangingIndent = doubleOf(layout, "hangingIndent");
  // Whatever stands below TabStops counts as a stop, whatever its name; its position is its
  // "value".
  for (const Item& stop : layout.getList("TabStops").items)
    indentations.tabStops.push_back(doubleOf(stop.getList(), "value"));
  return indentations;
}

// The style goes on from one paragraph to the next.
Paragraph readParagraph(Style& style, const List& list) {
  Paragraph paragraph;
  paragraph.indentations = readParagraphLayout(list.getList("LayoutProperties"));
  std::vector<OdString> openFields;
  // Tabs ahead of the first run wait here and become its leading tabs; later ones are counted as
  // trailing tabs of the run before them. Tab, Tab, Run, Tab, Run gives the first run 2 leading
  // and 1 trailing, and the second run none.
  int tabs = 0;
  // A run is a copy of the style as it stands now with its content put in, so later style elements
  // don't reach back to it. Taking the tabs also sets the count to zero, so only the first run
  // gets them.
  const auto add = [&](const Content& content) {
    paragraph.runs.push_back(style);
    paragraph.runs.back().content = content;
    paragraph.runs.back().content.leadingTabCount = std::exchange(tabs, 0);
  };
  for (const Item& item : list.getList("Runs").items) {
    const OdString& name = item.getName();
    if (name == "UseStyle") {
      readUseStyle(style, item.getList());
    } else if (name == "StyleDelta") {
      readStyleDelta(style, item.getList());
    } else if (name == "Tab") {
      // The conditional picks one of the two counters itself, not a copy, and that one is raised.
      ++(paragraph.runs.empty() ? tabs : paragraph.runs.back().content.trailingTabCount);
    } else if (name == "BeginField") {
      openFields.push_back(textOf(&item));
    } else if (name == "EndField") {
      // The throw leaves readParagraph before its result is stored, so the whole paragraph is
      // dropped, not just this element. A field still open at the end of the paragraph is no error
      // and doesn't reach into the next one.
      if (openFields.empty()) throw OdError(eInvalidIndex);
      openFields.pop_back();
    } else if (const Content content = readRun(item, openFields); content.kind) {
      add(content);
    }
  }
  // White space at the end of the paragraph goes, up to a no-break space: "ab  " becomes "ab".
  // Only plain text is touched, since field, fraction and data field texts are kept in other
  // members. A run that ends up empty stays, with its style and tabs.
  if (!paragraph.runs.empty()) {
    OdString& last = paragraph.runs.back().content.text;
    while (!last.isEmpty() && last.back().isSpace() && last.back() != QChar::Nbsp) last.chop(1);
  }
  // Tabs are left over here only if the paragraph has no run at all. An empty text run then
  // carries them, and writeRunContent turns it back into Tab elements without a Run.
  Content nothing;
  nothing.kind = Content::kText;
  if (tabs) add(nothing);
  return paragraph;
}

// --- writing

Item element(const char* name, std::vector<Item> items = {}) {
  List list(name);
  list.items = std::move(items);
  return Item(std::move(list));
}

Item textElement(const char* name, const OdString& text) { return Item(name, text, true); }
Item useStyle(const Style& style) { return element("UseStyle", {{"id", int(style.textStyleId)}}); }

Item setElement(const Style& style, int property) {
  return makeSetElement(Style::describe(property).name, style.getValueText(property));
}

// The properties that are overridden, and `always` in any case.
Item styleDelta(const Style& style, int first, int last, int always) {
  // `last` is included, and the range follows the order of the property constants, so moving a
  // constant changes what is written. In both calls `always` lies within the range, so the delta
  // has at least one element.
  std::vector<Item> delta;
  for (int property = first; property <= last; ++property)
    if (property == always || style.isOverridden(property))
      delta.push_back(setElement(style, property));
  return element("StyleDelta", delta);
}

// The difference from the run before it, where that has the same text style.
void writeRunStyle(const Style& run, const Style* before, std::vector<Item>& runs) {
  // After a UseStyle the reader has dropped all overrides, so with another text style nothing of
  // the run before it can be built on. The run is then written in full, like the first one of a
  // paragraph.
  if (before && before->textStyleId != run.textStyleId) before = nullptr;
  if (!before) runs.push_back(useStyle(run));
  std::vector<Item> delta;
  for (int p = Style::kTextHeight; p < Style::kPropertyCount; ++p) {
    const bool was = before && before->isOverridden(p);
    // Behind a fresh UseStyle, an overridden spacing value takes its type along even if the type
    // itself isn't overridden.
    const bool goesWithValue = !before && p == Style::kCharacterSpacingType &&
                               run.isOverridden(Style::kCharacterSpacingValue);
    // Say the run before overrides A as 2 and B as 5, and this one A as 2 and C as 1. A is left
    // out as it goes on, B gets a RemoveOverride and C a Set.
    if (run.isOverridden(p) ? !was || !run.hasSameValue(p, *before) : goesWithValue)
      delta.push_back(setElement(run, p));
    else if (was && !run.isOverridden(p))
      delta.push_back(makeRemoveOverrideElement(Style::describe(p).name));
  }
  if (!delta.empty()) runs.push_back(element("StyleDelta", delta));
}

void writeRunContent(const Content& c, std::vector<Item>& runs) {
  // A negative value becomes a huge one as size_t and fails the same test as one that is too
  // large. Both give null, as does the unnamed middle value of a fraction's choices.
  const auto choice = [](const Choices& choices, int value) {
    return size_t(value) < choices.size() ? choices[size_t(value)] : nullptr;
  };
  const auto addTabs = [&runs](int count) {
    for (int i = 0; i < count; ++i) runs.push_back(element("Tab"));
  };
  addTabs(c.leadingTabCount);
  if (c.kind == Content::kText && !c.text.isEmpty()) {
    runs.push_back(element("Run", {textElement("Content", c.text)}));
  } else if (c.kind == Content::kEnterDataField) {
    // "0" matches none of the names, so choiceOf reads it back as its usual value, 0.
    const char* justification = choice(kFieldJustifications, c.dataFieldJustification);
    runs.push_back(
        element("EnterDataField", {{"justification", OdString(justification ? justification : "0")},
                                   textElement("Content", c.dataFieldText)}));
  } else if (c.kind == Content::kStackedFraction) {
    std::vector<Item> parts;
    if (const char* type = choice(kFractionTypes, c.fractionType))
      parts.emplace_back("fractionType", OdString(type));
    if (const char* alignment = choice(kFractionAlignments, c.fractionAlignment))
      parts.emplace_back("fractionAlignment", OdString(alignment));
    parts.push_back(textElement("NumeratorContent", c.numerator));
    parts.push_back(textElement("DenominatorContent", c.denominator));
    runs.push_back(element("StackedFraction", parts));
  } else if (c.kind == Content::kFieldText) {
    // Every field run gets a pair of BeginField and EndField of its own, even if its neighbour has
    // the same expression.
    runs.push_back(textElement("BeginField", c.fieldExpression));
    runs.push_back(element("Run", {textElement("Content", c.fieldText)}));
    runs.push_back(element("EndField"));
  }
  addTabs(c.trailingTabCount);
}

Item writeParagraph(const Paragraph& paragraph) {
  std::vector<Item> items, runs;
  if (const auto& indents = paragraph.indentations; !indents.isEmpty()) {
    std::vector<Item> stops, layout = {{"firstLineIndent", indents.firstLineIndent, kDecimals},
                                       {"hangingIndent", indents.hangingIndent, kDecimals}};
    for (double stop : indents.tabStops)
      stops.push_back(element("TabStop", {{"value", stop, kDecimals}}));
    if (!stops.empty()) layout.push_back(element("TabStops", stops));
    items.push_back(element("LayoutProperties", layout));
  }
  const Style* before = nullptr;
  for (const Style& run : paragraph.runs) {
    // The exchange hands over the run before and remembers this one for the next round. The first
    // run gets null and so begins with a UseStyle, which makes a paragraph independent of the
    // style the reader carries over from the one before.
    writeRunStyle(run, std::exchange(before, &run), runs);
    writeRunContent(run.content, runs);
  }
  items.push_back(element("Runs", std::move(runs)));
  return element("Paragraph", std::move(items));
}

// --- what it names

using Visit = void (OdDgReferenceVisitor::*)(uint32_t&);

// Null for a list that holds no reference; else also the name of its item that does.
Visit referenceOf(const List& list, const char*& item) {
  // Set ahead of each test, because the caller needs the name as soon as the result isn't null.
  item = "id";
  if (list.getName() == "UseStyle") return &OdDgReferenceVisitor::textStyle;
  item = List::kText;
  if (!odEqualNoCase(list.getName(), "Set")) return nullptr;
  const int property = Style::findProperty(list.getValue("property"));
  // findProperty gives a negative index for an unknown name. kInteger then stands in, which holds
  // no reference, and describe isn't asked with that index.
  switch (property < 0 ? Style::kInteger : Style::describe(property).kind) {
    case Style::kColorIndex:
      return &OdDgReferenceVisitor::color;
    case Style::kFontId:
      return &OdDgReferenceVisitor::font;
    case Style::kLineStyleId:
      return &OdDgReferenceVisitor::lineStyle;
    default:
      return nullptr;
  }
}

}  // namespace

Item makeSetElement(const OdString& property, const OdString& value) {
  return element("Set", {{"property", property}, {List::kText, value}});
}

Item makeRemoveOverrideElement(const OdString& property) {
  return element("RemoveOverride", {{"property", property}});
}

void OdDgTableCellContentParser::readTextBlock(const List& block) {
  // Without version attributes a block counts as 1.0.
  majorVersion = intOf(block, "majorVersion", "1");
  minorVersion = intOf(block, "minorVersion");
  if (block.hasProperty("LayoutProperties")) {
    annotationScale = doubleOf(block.getList("LayoutProperties"), "annotationScale");
    wordWrapDistance = doubleOf(block.getList("LayoutProperties"), "wordWrapDistance");
  }
  blockStyle = styleOf(block, styleUnit_);
  const List& all = block.getList("Paragraphs");
  // `style` is the working copy that the paragraphs change as they are read, while paragraphStyle
  // keeps what the Paragraphs element itself says.
  Style style = paragraphStyle = styleOf(all, styleUnit_);
  for (const Item& item : all.items)
    if (item.getName() == "Paragraph") paragraphs.push_back(readParagraph(style, item.getList()));
}

// If the third paragraph has an EndField too many, the first two stay, along with the versions,
// layout and styles read before them. The third and those after it are missing, and the caller
// isn't told.
void OdDgTableCellContentParser::readTextBlockAsFarAsSound(const List& block) {
  try {
    readTextBlock(block);
  } catch (const OdError&) {
    // What has been read is shown.
  }
}

// Items are appended, so whatever the list already holds stays in front of them.
void OdDgTableCellContentParser::writeTextBlock(List& block) const {
  block.setName(kTextBlock);
  std::vector<Item>& items = block.items;
  items.emplace_back("majorVersion", majorVersion);
  items.emplace_back("minorVersion", minorVersion);
  std::vector<Item> layout;
  // A value within the tolerance of zero is left out, and without either value there is no
  // LayoutProperties element.
  if (std::fabs(annotationScale) > kGeTol)
    layout.emplace_back("annotationScale", annotationScale, kDecimals);
  if (std::fabs(wordWrapDistance) > kGeTol)
    layout.emplace_back("wordWrapDistance", wordWrapDistance, kDecimals);
  if (!layout.empty()) items.push_back(element("LayoutProperties", layout));
  items.push_back(useStyle(blockStyle));
  items.push_back(
      styleDelta(blockStyle, Style::kIsBackwards, Style::kIsVertical, Style::kIsVertical));

  const int last = isScaled_ ? Style::kTextHeight : Style::kLineSpacingValue;
  std::vector<Item> all = {
      useStyle(paragraphStyle),
      styleDelta(paragraphStyle, Style::kJustification, last, Style::kJustification)};
  for (const Paragraph& paragraph : paragraphs) all.push_back(writeParagraph(paragraph));
  items.push_back(element("Paragraphs", std::move(all)));
}

// Goes down through the lists, but not into one that itself holds a reference. Gives true if at
// least one id was replaced, so the caller knows that a text built from the block is out of date.
bool visitTextBlockReferences(List& list, OdDgReferenceVisitor& v) {
  const char* name = nullptr;
  if (const Visit kind = referenceOf(list, name)) {
    auto id = uint32_t(intOf(list, name));
    if (!odDgVisit(v, kind, id)) return false;
    list.setProperty(Item(name, int(id)));
    return true;
  }
  bool changed = false;
  // The call stands on the right of |=, which has no short circuit, so the remaining items are
  // visited even after one has changed.
  for (Item& item : list.items) changed |= visitTextBlockReferences(item.editList(), v);
  return changed;
}
