/*
 * Turns the look of a piece of cell text from one form into another: the "Set" items of a text
 * block, the values of a text element, and back into both. It rests on two parallel stores, the
 * values and the bits that tell which of them are overrides, both indexed by Property. Reading an
 * element compares it with an empty node that has just the text style, so the style unit has to be
 * set before. Writing applies the style first, then the overridden values, then the switches.
 * Lengths are divided by the scale on the way in and multiplied by it on the way out.
 */
#include "dgn/source/tableelements/OdDgTableCellContentTextStyle.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

namespace {

using Style = OdDgTableCellContentTextStyleAndOverrides;
using Own = OdDgTextStyleOverrideFlags;
// An element can't say of such a property that it is its own, so fillFrom goes by the difference
// from the style alone.
constexpr int kNotDeclared = -1;
constexpr int kFactorSpacing = 3;  // of lines and of characters: the value is no length

// Indexed by Property, so the rows have to stand in the order of the enum. A row left out would
// still compile and shift those after it. The properties isItalic and customSlantAngle share one
// flag, so an element that declares its slant declares both.
constexpr Style::Description kProperties[Style::kPropertyCount] = {
    {"isBackwards", Style::kBoolean, Own::kBackwards},
    {"isUpsideDown", Style::kBoolean, Own::kUpsideDown},
    {"isVertical", Style::kBoolean, Own::kDirection},
    {"justification", Style::kJustificationName, Own::kJustification},
    {"isFullJustification", Style::kBoolean, kNotDeclared},
    {"lineSpacingType", Style::kLineSpacingName, Own::kLineSpacingType},
    {"lineSpacingValue", Style::kDouble, Own::kLineSpacing},
    {"textHeight", Style::kDouble, Own::kHeightMultiplier},
    {"widthFactor", Style::kDouble, kNotDeclared},
    {"characterSpacingType", Style::kCharacterSpacingName, kNotDeclared},
    {"characterSpacingValue", Style::kDouble, kNotDeclared},
    {"isSuperScript", Style::kBoolean, Own::kSuperscript},
    {"isSubScript", Style::kBoolean, Own::kSubscript},
    {"hasColor", Style::kBoolean, Own::kColorFlag},
    {"color", Style::kColorIndex, Own::kColor},
    {"font", Style::kFontId, Own::kFont},
    {"bigFont", Style::kFontId, Own::kBigFont},
    {"isItalic", Style::kBoolean, Own::kSlant},
    {"isBold", Style::kBoolean, Own::kBold},
    {"customSlantAngle", Style::kDouble, Own::kSlant},
    {"isUnderlined", Style::kBoolean, Own::kUnderline},
    {"underlineOffset", Style::kDouble, Own::kUnderlineOffset},
    {"underlineColor", Style::kColorIndex, Own::kUnderlineColor},
    {"underlineLineStyle", Style::kLineStyleId, Own::kUnderlineStyle},
    {"underlineWeight", Style::kInteger, Own::kUnderlineWeight},
    {"isOverlined", Style::kBoolean, Own::kOverline},
    {"overlineOffset", Style::kDouble, Own::kOverlineOffset},
    {"overlineColor", Style::kColorIndex, Own::kOverlineColor},
    {"overlineLineStyle", Style::kLineStyleId, Own::kOverlineStyle},
    {"overlineWeight", Style::kInteger, Own::kOverlineWeight},
    {"showBackground", Style::kBoolean, Own::kBackground},
    {"backgroundBorderColor", Style::kColorIndex, Own::kBackgroundBorderColor},
    {"backgroundFillColor", Style::kColorIndex, Own::kBackgroundFillColor},
    {"backgroundBorderLineStyle", Style::kLineStyleId, Own::kBackgroundLineStyle},
    {"backgroundBorderWeight", Style::kInteger, Own::kBackgroundWeight},
    {"backgroundBorderPadding", Style::kVector, Own::kBackgroundPadding}};

using Text = OdDgTextExtendedProperties;

// What is on or off in a text element.
struct Switch {
  Style::Property property;
  bool (Text::*get)() const;
  void (Text::*set)(bool);
  // True where applyTo has to leave the switch as the setters of the values left it.
  bool followsValues = false;  // unless it is overridden itself
};
constexpr Switch kSwitches[] = {
    {Style::kIsBackwards, &Text::getBackwardsFlag, &Text::setBackwardsFlag},
    {Style::kIsUpsideDown, &Text::getUpsideDownFlag, &Text::setUpsideDownFlag},
    {Style::kIsVertical, &Text::getVerticalFlag, &Text::setVerticalFlag},
    {Style::kIsFullJustification, &Text::getFullJustificationFlag, &Text::setFullJustificationFlag},
    {Style::kIsSuperScript, &Text::getSuperscriptFlag, &Text::setSuperscriptFlag},
    {Style::kIsSubScript, &Text::getSubscriptFlag, &Text::setSubscriptFlag},
    {Style::kIsBold, &Text::getBoldFlag, &Text::setBoldFlag},
    {Style::kIsUnderlined, &Text::getUnderlineFlag, &Text::setUnderlineFlag},
    {Style::kIsOverlined, &Text::getOverlineFlag, &Text::setOverlineFlag},
    {Style::kShowBackground, &Text::getBackgroundFlag, &Text::setBackgroundFlag},
    {Style::kHasColor, &Text::getColorFlag, &Text::setColorFlag, true},
    {Style::kIsItalic, &Text::getSlantFlag, &Text::setSlantFlag, true}};

struct Name {
  int value;
  const char* text;
};
using Names = std::initializer_list<Name>;

// Of two names for a value the first one is written, of two values for a name the last one is read.
const Names kJustifications = {
    {0, "left,top"},       {1, "left,middle"},      {2, "left,baseline"},   {2, "left,bottom"},
    {6, "center,top"},     {7, "center,middle"},    {8, "center,baseline"}, {8, "center,bottom"},
    {12, "right,top"},     {13, "right,middle"},    {14, "right,baseline"}, {14, "right,bottom"},
    {16, "left,baseline"}, {20, "center,baseline"}, {24, "right,baseline"}};
// Type 1 has no name here: it is written as an empty text, and a text that isn't found is read as
// 1, so it survives the round trip. Character spacings do the same with 0.
const Names kLineSpacings = {{0, "exact"}, {2, "exactfromlinetop"}, {3, "atleast"}};
const Names kCharacterSpacings = {{1, "absolute"}, {2, "fixedwidth"}, {3, "factor"}};

// Stops at the first match, so 2 becomes "left,baseline" and not "left,bottom".
OdString nameOf(Names names, int value, const char* otherwise) {
  for (const Name& name : names)
    if (name.value == value) return name.text;
  return otherwise;
}

// Runs through the whole list without stopping, so a later entry wins: "left,baseline" gives 16,
// though 2 has that name too.
int valueOf(Names names, const OdString& text, int otherwise) {
  int value = otherwise;
  for (const Name& name : names)
    if (text == name.text) value = name.value;
  return value;
}

// Colours, fonts and styles are written with a sign, and are used without one.
uint32_t asWord(double value) { return uint32_t(int64_t(value)); }

// The tolerance is absolute and holds for x and y separately. Flags and whole numbers go through
// here too, as they are kept as doubles.
bool isSame(const OdGePoint2d& a, const OdGePoint2d& b) {
  return std::fabs(a.x - b.x) <= kGeTol && std::fabs(a.y - b.y) <= kGeTol;
}

}  // namespace

// An id is looked up only if it is positive as a signed number, so 0, which stands for no style,
// and 0xFFFFFFFF go straight to the active style. So does an id that the table doesn't have.
OdDgTextStyleTableRecordPtr odDgTableTextStyle(OdDgDatabase& database, uint32_t entryId) {
  const auto table = database.getTextStyleTable();
  const auto style = int32_t(entryId) < 1 ? nullptr : table->openRecord(entryId);
  return style ? style : table->getActiveTextStyle();
}

// Multiplying keeps the signs, by which applyToTextElement mirrors a text.
void scaleLetters(OdDgTextBase& e, double factor) {
  e.setHeightMultiplier(e.getHeightMultiplier() * factor);
  e.setLengthMultiplier(e.getLengthMultiplier() * factor);
}

OdString justificationToName(int code) { return nameOf(kJustifications, code, "left,top"); }
OdString lineSpacingTypeToName(int type) { return nameOf(kLineSpacings, type, ""); }
OdString characterSpacingTypeToName(int type) { return nameOf(kCharacterSpacings, type, ""); }

// --- the properties

const Style::Description& Style::describe(int property) { return kProperties[property]; }

// The comparison is exact. Callers skip a property that isn't found, so unknown items of a block
// do no harm to the known ones.
int Style::findProperty(const OdString& name) {
  for (int property = 0; property < kPropertyCount; ++property)
    if (name == QLatin1String(kProperties[property].name)) return property;
  return -1;
}

// Height and width factor start at 1 because they are multipliers; the rest start at 0. None of
// them counts as an override yet.
void Style::setToDefaults() {
  textStyleId = 0;
  overrides_.reset();
  values_.fill({});
  values_[kTextHeight].x = values_[kWidthFactor].x = 1;
}

// Both numbers are replaced, so a property with a single one gets 0 as its second and compares
// equal by its first alone.
void Style::setOverride(int property, double value, double second) {
  overrides_.set(size_t(property));
  values_[size_t(property)] = {value, second};
}

// Looks at the stored values only, whether they are overridden or not.
bool Style::hasSameValue(int property, const Style& other) const {
  return isSame(getVector(property), other.getVector(property));
}

// Content and style unit don't count. Values that aren't overridden do, so one that removeOverride
// has left behind can make two styles differ.
bool Style::looksLike(const Style& other) const {
  return textStyleId == other.textStyleId && overrides_ == other.overrides_ &&
         std::equal(values_.begin(), values_.end(), other.values_.begin(), isSame);
}

// Works on its own copy: what the style gives, with the overridden values put in its place.
Style::Values Style::over(Values usual) const {
  for (size_t i = 0; i < usual.size(); ++i)
    if (overrides_[i]) usual[i] = values_[i];
  return usual;
}

// --- in text blocks

void Style::applySetElement(const OdDgXmlPropertyList& item) {
  const int property = findProperty(item.getValue("property"));
  if (property < 0) return;
  const OdString text = item.getValue(item.kText);
  // Wrapped in a property without a name just to use its conversions from text.
  const OdDgXmlProperty value({}, text);
  switch (describe(property).kind) {
    case kBoolean:
      return setOverride(property, value.getBoolValue("true", "false"));
    case kDouble:
      return setOverride(property, value.getDoubleValue());
    case kVector:
      return setOverride(property, value.getPoint2dValue().x, value.getPoint2dValue().y);
    case kJustificationName:
      return setOverride(property, valueOf(kJustifications, text, 0));
    case kLineSpacingName:
      return setOverride(property, valueOf(kLineSpacings, text, 1));
    case kCharacterSpacingName:
      return setOverride(property, valueOf(kCharacterSpacings, text, 0));
    // Integers, colours, fonts and line styles. The sign is folded away: "-1" is kept as
    // 4294967295, which a double holds exactly, and getValueText turns it back into "-1".
    default:
      return setOverride(property, uint32_t(value.getIntValue()));
  }
}

void Style::applyRemoveOverrideElement(const OdDgXmlPropertyList& item) {
  if (const int property = findProperty(item.getValue("property")); property >= 0)
    removeOverride(property);
}

OdString Style::getValueText(int property) const {
  const double value = getValue(property);
  switch (describe(property).kind) {
    case kBoolean:
      return value ? "true" : "false";
    case kDouble:
      // Six decimals: 0.1234567 is written as 0.123457.
      return OdString::number(value, 'f', 6);
    case kVector:
      return OdDgXmlProperty({}, getVector(property)).getValue();
    case kJustificationName:
      return justificationToName(int(value));
    case kLineSpacingName:
      return lineSpacingTypeToName(int(value));
    case kCharacterSpacingName:
      return characterSpacingTypeToName(int(value));
    default:
      return OdString::number(int32_t(asWord(value)));
  }
}

// --- from text elements

Style::Values Style::valuesOf(const OdDgTextBase& e, double scale) {
  // Callers pass a scale other than 0, since the lengths are divided by it.
  Values v;
  const auto put = [&v](Property property, double value) { v[property].x = value; };
  const auto putSymbology = [&](const SymbologyRecord& s, Property color, Property lineStyle,
                                Property weight) {
    put(color, s.color);
    put(lineStyle, s.lineStyle);
    put(weight, s.lineWeight);
  };
  for (const Switch& s : kSwitches) put(s.property, (e.*s.get)());
  put(kJustification, e.getJustification());
  put(kLineSpacingType, e.getLineSpacingType());
  // Only a node has a line spacing. For a text the entry isn't filled, which is why
  // fillFromTextElement drops its override.
  if (const auto node = OdDgTextNode::cast(&e))
    put(kLineSpacingValue,
        node->getLineSpacing() / (e.getLineSpacingType() == kFactorSpacing ? 1 : scale));
  // Mirrored texts have negative multipliers, so sizes are taken without their sign. With a height
  // of 200, a length of 160 and a scale of 100, the text height is 2 and the width factor 0.8. A
  // height of 0 gives the factor 1 instead of a division by zero.
  const double height = std::fabs(e.getHeightMultiplier());
  put(kTextHeight, height / scale);
  put(kWidthFactor, height > 0 ? std::fabs(e.getLengthMultiplier()) / height : 1);
  int spacingType = 0;
  const double spacing = e.getCharacterSpacing(&spacingType);
  // A smaller type is raised to kAbsolute. The spacing below still goes by the type that the
  // element gave.
  put(kCharacterSpacingType, std::max(spacingType, int(e.kAbsolute)));
  put(kCharacterSpacingValue, spacing / (spacingType == kFactorSpacing ? 1 : scale));
  put(kColor, e.getColorIndex());
  put(kFont, e.getFontEntryId());
  put(kBigFont, e.getBigFont());
  put(kCustomSlantAngle, e.getSlant());
  put(kUnderlineOffset, e.getUnderlineOffset() / scale);
  putSymbology(e.getUnderlineStyle(), kUnderlineColor, kUnderlineLineStyle, kUnderlineWeight);
  put(kOverlineOffset, e.getOverlineOffset() / scale);
  putSymbology(e.getOverlineStyle(), kOverlineColor, kOverlineLineStyle, kOverlineWeight);
  putSymbology(e.getBackgroundBorder(), kBackgroundBorderColor, kBackgroundBorderLineStyle,
               kBackgroundBorderWeight);
  put(kBackgroundFillColor, e.getBackgroundFillColor());
  const OdGePoint2d padding = e.getBackgroundPadding();
  v[kBackgroundBorderPadding] = {padding.x / scale, padding.y / scale};
  return v;
}

// The values of a text node that has nothing but that style.
Style::Values Style::valuesOfStyle(OdDgDatabase& database) const {
  // A temporary node serves as the yardstick: whatever applyTextStyle sets is read back by the
  // same valuesOf as a real element, so the two can be compared directly.
  const auto node = OdDgTextNode3d::createObject();
  node->setDatabase(&database);
  // The style unit turns the style's lengths into UORs, hence the scale of 1 below.
  node->applyTextStyle(*odDgTableTextStyle(database, textStyleId), styleUnit);
  return valuesOf(*node, 1);
}

// Overridden is what the element calls its own and has otherwise than its style.
void Style::fillFrom(const OdDgTextBase& e, double scale, double letterScale) {
  // Has to come before valuesOfStyle, which looks up this id.
  textStyleId = e.getTextStyleFlag() ? e.getTextStyleId() : 0;
  const Values usual = valuesOfStyle(*e.database());
  values_ = valuesOf(e, scale ? scale : 1);
  // Takes the annotation scale, and for fractions their smaller size, out of the height. The width
  // factor is a ratio and needs no such step.
  values_[kTextHeight].x /= letterScale ? letterScale : 1;
  // Without a height the factor was only a substitute; the style's own keeps it from turning into
  // an override.
  if (!values_[kTextHeight].x) values_[kWidthFactor] = usual[kWidthFactor];
  for (size_t i = 0; i < values_.size(); ++i) {
    const int declared = kProperties[i].textOverride;
    overrides_[i] =
        (declared == kNotDeclared || e.getOverride(declared)) && !isSame(values_[i], usual[i]);
  }
}

void Style::fillFromTextNode(const OdDgTextNode& node, double scale, double& wordWrapLength,
                             double annotationScale, Mode mode) {
  if (!node.database()) return;
  fillFrom(node, scale, annotationScale);
  // An extent of 1600 at a scale of 1 and an annotation scale of 2 gives 800. If either scale is
  // 0, the extent is taken as it is.
  wordWrapLength = node.getExtLength() / (scale && annotationScale ? scale * annotationScale : 1);
  // Set even where the value equals that of the style, so a block always states its direction and
  // a paragraph its justification. The values themselves are there from fillFrom.
  overrides_.set(mode == kBlockMode ? kIsVertical : kJustification);
  if (mode == kBlockMode && node.getBackwardsFlag()) overrides_.set(kIsBackwards);
  if (mode == kBlockMode && node.getUpsideDownFlag()) overrides_.set(kIsUpsideDown);
}

void Style::fillFromTextElement(const OdDgText& text, double scale, double annotationScale) {
  if (!text.database()) return;
  // The letters of a fraction are 0.7 of the size around them: 70 UORs at an annotation scale of 1
  // give a text height of 100, the same as the neighbouring runs.
  fillFrom(text, scale, annotationScale * (text.getFractionSection() ? kOdDgFractionSize : 1));
  removeOverride(kLineSpacingValue);
  // These two lines keep switch and colour together: a switch that is overridden and on brings the
  // colour along, even if it equals the style's, and an overridden colour turns the switch on.
  if (text.getColorFlag() && isOverridden(kHasColor)) overrides_.set(kColor);
  if (isOverridden(kColor)) setOverride(kHasColor, true);
  fillContentFromTextElement(text);
}

// Sets just the fields of the kind it finds. Others, such as the tab counts, stay until
// resetContent.
void Style::fillContentFromTextElement(const OdDgText& text) {
  const OdString& letters = text.getText();
  if (const int section = text.getFractionSection()) {
    content.kind = content.kStackedFraction;
    content.fractionType = text.getFractionType();
    content.fractionAlignment = text.getFractionAlignment();
    // An element holds one half of a fraction; the other half is left empty.
    content.numerator = section == OdDgText::kNumerator ? letters : OdString();
    content.denominator = section == OdDgText::kNumerator ? OdString() : letters;
  } else if (text.getEnterDataFieldCount()) {
    const OdDgText::EnterDataField field = text.getEnterDataField(0);
    // Pads the letters to the length of the field. With a length of 9 and 4 letters there are 5
    // blanks: none before for justification 0, 2 before and 3 after for 1, all 5 before for 2.
    // Longer texts and other justifications get none.
    const int blanks = field.justification > 2 ? 0 : std::max(field.length - letters.size(), 0);
    const int before = blanks * field.justification / 2;
    content.kind = content.kEnterDataField;
    content.dataFieldJustification = field.justification;
    content.dataFieldText = OdString(before, ' ') + letters + OdString(blanks - before, ' ');
  } else {
    content.kind = content.kText;
    content.text = letters;
  }
}

// --- into text elements

void Style::applyTo(OdDgTextBase& e, double scale) const {
  e.applyTextStyle(*odDgTableTextStyle(*e.database(), textStyleId), scale * styleUnit);
  // Read after the style has been applied, so what isn't overridden is the style's value on this
  // element.
  const Values v = over(valuesOf(e, scale ? scale : 1));
  // Remembered before applyLetters, whose setters may change these flags; they are put back at the
  // end.
  const bool hadUnderlineStyle = e.getUnderlineStyleFlag();
  const bool hadOverlineStyle = e.getOverlineStyleFlag();
  applyLayout(e, v, scale);
  applyLetters(e, v, scale);

  // The switches come last: setting a value turns on what it belongs to.
  for (const Switch& s : kSwitches) {
    const bool on = v[s.property].x;
    // An overridden switch is always set. One that isn't goes back to the style's state if a
    // setter has changed it, except for colour and italic, which stay as their values left them.
    if (isOverridden(s.property) || (!s.followsValues && (e.*s.get)() != on)) (e.*s.set)(on);
  }
  if (e.getUnderlineStyleFlag() != hadUnderlineStyle) e.setUnderlineStyleFlag(hadUnderlineStyle);
  if (e.getOverlineStyleFlag() != hadOverlineStyle) e.setOverlineStyleFlag(hadOverlineStyle);
}

void Style::applyLayout(OdDgTextBase& e, const Values& v, double scale) const {
  const auto node = OdDgTextNode::cast(&e);
  if (isOverridden(kJustification)) e.setJustification(asWord(v[kJustification].x));
  // The type goes first, because the next step asks the element for it to decide whether the
  // spacing is scaled.
  if (isOverridden(kLineSpacingType)) e.setLineSpacingType(int(v[kLineSpacingType].x));
  if (node && isOverridden(kLineSpacingValue))
    node->setLineSpacing(v[kLineSpacingValue].x *
                         (e.getLineSpacingType() == kFactorSpacing ? 1 : scale));
  // Goes before the width, which is worked out from the new height: 2 at a scale of 100 gives 200,
  // and a width factor of 0.8 then a length of 160.
  if (isOverridden(kTextHeight)) e.setHeightMultiplier(v[kTextHeight].x * scale);
  // A text keeps its proportions, a node its width.
  if (isOverridden(kWidthFactor) || (!node && isOverridden(kTextHeight)))
    e.setLengthMultiplier(e.getHeightMultiplier() * v[kWidthFactor].x);
  // One call sets both, so overriding either writes both, the other one with the style's value.
  if (isOverridden(kCharacterSpacingType) || isOverridden(kCharacterSpacingValue)) {
    const auto type = int(v[kCharacterSpacingType].x);
    e.setCharacterSpacing(v[kCharacterSpacingValue].x * (type == kFactorSpacing ? 1 : scale), type);
  }
}

void Style::applyLetters(OdDgTextBase& e, const Values& v, double scale) const {
  const auto any = [this](std::initializer_list<Property> properties) {
    return std::any_of(properties.begin(), properties.end(),
                       [this](Property p) { return isOverridden(p); });
  };
  const auto word = [&v](Property p) { return asWord(v[p].x); };
  // The setters take colour, line style and weight as a whole. Those that aren't overridden come
  // from the style by way of the merged values.
  const auto symbology = [&](Property color, Property lineStyle, Property weight) {
    SymbologyRecord s;
    s.color = word(color);
    s.lineStyle = word(lineStyle);
    s.lineWeight = word(weight);
    return s;
  };
  if (isOverridden(kColor)) {
    // A "hasColor" that is overridden with false still wins, as applyTo sets the switches after
    // this.
    e.setColorFlag(true);
    e.setColorIndex(word(kColor));
  }
  if (isOverridden(kFont)) e.setFontEntryId(word(kFont));
  if (isOverridden(kBigFont)) e.setBigFont(word(kBigFont));
  if (isOverridden(kCustomSlantAngle)) e.setSlant(v[kCustomSlantAngle].x);
  if (isOverridden(kUnderlineOffset)) e.setUnderlineOffset(v[kUnderlineOffset].x * scale);
  if (any({kUnderlineColor, kUnderlineLineStyle, kUnderlineWeight}))
    e.setUnderlineStyle(symbology(kUnderlineColor, kUnderlineLineStyle, kUnderlineWeight));
  if (isOverridden(kOverlineOffset)) e.setOverlineOffset(v[kOverlineOffset].x * scale);
  if (any({kOverlineColor, kOverlineLineStyle, kOverlineWeight}))
    e.setOverlineStyle(symbology(kOverlineColor, kOverlineLineStyle, kOverlineWeight));
  // Border, fill and padding go in by a single call, so one override among the five writes them
  // all.
  if (any({kBackgroundBorderColor, kBackgroundBorderLineStyle, kBackgroundBorderWeight,
           kBackgroundFillColor, kBackgroundBorderPadding})) {
    const OdGePoint2d padding = v[kBackgroundBorderPadding];
    e.setBackground(
        symbology(kBackgroundBorderColor, kBackgroundBorderLineStyle, kBackgroundBorderWeight),
        word(kBackgroundFillColor), {padding.x * scale, padding.y * scale});
  }
}

void Style::applyToTextElement(OdDgText& text, double scale) const {
  if (!text.database()) return;
  applyTo(text, scale);
  // Mirroring is a negative length or height. It has to wait until applyTo has set the sizes;
  // valuesOf drops the signs again when it reads them.
  if (text.getBackwardsFlag()) text.setLengthMultiplier(-text.getLengthMultiplier());
  if (text.getUpsideDownFlag()) text.setHeightMultiplier(-text.getHeightMultiplier());
}

// Unlike for a text, the signs of the multipliers aren't touched: a node is mirrored by its flags.
void Style::applyToTextNode(OdDgTextNode& node, double scale) const {
  if (node.database()) applyTo(node, scale);
}

void Style::scale(OdDgDatabase& database, const OdDgTableTextScaling& by) {
  const double x = by.x, y = by.y;
  // Taken with the old style unit, so before the next line changes it; the usual values after it
  // are those of the new unit.
  const Values now = over(valuesOfStyle(database));
  styleUnit = by.styleUnit;
  const Values usual = valuesOfStyle(database);
  const auto multiply = [&](Property p, double first, double second = 1) {
    values_[p] = {now[p].x * first, now[p].y * second};
    // An override is needed only where the style doesn't give the new size by itself. If a height
    // of 200 doubles and the style unit doubles too, the style already gives 400 and the override
    // goes; with the old unit it gives 200, and 400 is overridden.
    overrides_[p] = !isSame(values_[p], usual[p]);
  };
  // The stored height is without the annotation scale, so that part of the change is taken out: y
  // = 2 with a ratio of 2 leaves it as it was.
  multiply(kTextHeight, y / by.annotationRatio);
  // The factor is width over height: x = 2 and y = 4 halve it. It stays as it is when y isn't
  // clearly above 0, which also avoids dividing by zero.
  if (y > kGeTol) multiply(kWidthFactor, x / y);
  if (now[kLineSpacingType].x != kFactorSpacing) multiply(kLineSpacingValue, y);
  // Goes by x, since it runs along the line, while line spacing goes by y. Factors are no lengths
  // and stay.
  if (now[kCharacterSpacingType].x != kFactorSpacing) multiply(kCharacterSpacingValue, x);
  // Sets the value without touching its override bit.
  values_[kCharacterSpacingType] = now[kCharacterSpacingType];  // it is written with the value
  multiply(kUnderlineOffset, y);
  multiply(kOverlineOffset, y);
  // The one property with two numbers: its x grows along the text and its y across.
  multiply(kBackgroundBorderPadding, x, y);
}
