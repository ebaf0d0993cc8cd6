// Styles for dimensions and views, level filters: their settings, and how their tables keep them.
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgDimStyleViews.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelFilterTable.h"
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"
#include "tests/support/newDesign.h"

namespace {

using DimStyle = OdDgDimStyleTableRecord;

// The fixture of all tests below. They build styles in the design of NewDesign, and many then
// compare what throughFile() gives back, so that a setting has to survive both the setter and the
// file.
struct Styles : NewDesign {
  // The caller names the table type, and the record type follows from the argument. The name is
  // set first, so the table already sees it when it takes the record.
  template <class Table, class Record>
  void add(const OdSmartPtr<Record>& record, const char* name) {
    record->setName(name);
    database->getTable<Table>(kOdDgForWrite)->add(record);
  }
  // Turns a thrown OdError into its code, so that a test can compare it; eOk means that nothing
  // was thrown. Exceptions of other types pass through and fail the test.
  static int codeOf(const std::function<void()>& f) {
    try {
      f();
    } catch (const OdError& e) {
      return e.code();
    }
    return eOk;
  }
};

// One setting with its getter and setter. Values travel as double, so that bools, ints and reals
// fit one list.
struct Setting {
  const char* name;
  std::function<double(const DimStyle&)> get;
  std::function<void(DimStyle&, double)> set;
  // Tells how a test picks another value: true switches between zero and one, false adds 3. Fields
  // of a few bits count as flags too, as a larger number might not fit them.
  bool isFlag;
};
// Builds the list from the settings file by giving its macros a meaning of their own here. A
// setting added there with one of the macros that make a row is tested without a change to this
// code.
const std::vector<Setting>& settings() {
  constexpr int kType = 2;  // of dimension
// The row ends with a comma, so the lines of the included file can follow each other without
// separators. The two lambdas capture nothing and work on the style they are given.
#define SETTING(Name, Type, isFlag)                                \
  {#Name, [](const DimStyle& s) { return double(s.get##Name()); }, \
   [](DimStyle& s, double v) { s.set##Name(Type(v)); }, isFlag},
#define VALUE(Type, Name, at) SETTING(Name, Type, false)
// The name is joined with Flag before SETTING turns it into text, so the row's name and its
// accessors both carry the ending.
#define FLAG(Name, at, number) SETTING(Name##Flag, bool, true)
#define FIELD(Name, at, first, bits, highest) SETTING(Name, int, true)
#define FLAG_OF_TWO(Name, at, number, otherAt, otherNumber) FLAG(Name, at, number)
// These accessors also take a type of dimension, so the rows check them for kType alone.
#define TEMPLATE_FIELD(Name, first, bits)                               \
  {#Name, [](const DimStyle& s) { return double(s.get##Name(kType)); }, \
   [](DimStyle& s, double v) { s.set##Name(kType, int(v)); }, true},
#define TEMPLATE_FLAG(Name, bit)                                              \
  {#Name, [](const DimStyle& s) { return double(s.get##Name##Flag(kType)); }, \
   [](DimStyle& s, double v) { s.set##Name##Flag(kType, v != 0); }, true},
// Macros with an empty body make no row, so symbols, their fonts and names, and choices aren't
// covered by this list. They still have to be defined, or the included file wouldn't compile.
#define SYMBOL(number)
#define SYMBOL_FONT(number)
#define SYMBOL_NAME(number)
#define INFO_REAL(Name, number, usual) SETTING(Name, double, false)
#define INFO_DISTANCE(Name, number, usual) SETTING(Name, double, false)
#define INFO_CODE(Name, number) SETTING(Name, int, false)
#define INFO_FLAG(Name, word, bit) SETTING(Name##Flag, bool, true)
#define INFO_CHOICE(Name, choice, usual)
  // Static, so the rows are made on the first call and callers can hold references to them.
  static std::vector<Setting> all = {
#include "dgn/source/tables/OdDgDimStyleSettings.def"
      SETTING(MinimumLeaderFlag, bool, true) SETTING(SpaceBeforeLabelFlag, bool, true)};
#undef SETTING
#undef VALUE
#undef FLAG
#undef FIELD
#undef FLAG_OF_TWO
#undef TEMPLATE_FIELD
#undef TEMPLATE_FLAG
#undef SYMBOL
#undef SYMBOL_FONT
#undef SYMBOL_NAME
#undef INFO_REAL
#undef INFO_DISTANCE
#undef INFO_CODE
#undef INFO_FLAG
#undef INFO_CHOICE
  // Two names are left out because they reach a place that another row covers already. Changing
  // one would change two values, while the test expects a single change.
  const auto isSecondName = [](const Setting& s) {
    return OdString(s.name) == "ExtensionLinesPresentFlag" || OdString(s.name) == "TextOrientation";
  };
  // Runs on each call, but after the first there is nothing left to drop.
  all.erase(std::remove_if(all.begin(), all.end(), isSecondName), all.end());
  return all;
}

// Changes one setting per style and compares all settings, so that two which share bits or overlap
// are found. The same comparison is made again after saving and loading.
TEST_F(Styles, EachSettingOfADimensionStyleHasItsOwnPlace) {
  const auto valuesOf = [](const DimStyle& style) {
    std::vector<double> values;
    for (const Setting& s : settings()) values.push_back(s.get(style));
    return values;
  };
  // The values of an untouched style, from which each row of expected differs in one place.
  const std::vector<double> usual = valuesOf(*odNew<DimStyle>());
  std::vector<std::vector<double>> expected;
  for (size_t i = 0; i < settings().size(); ++i) {
    const Setting& s = settings()[i];
    const auto style = odNew<DimStyle>();
    // A flag that is 1 becomes 0 and one that is 0 becomes 1; a number such as 0.5 becomes 3.5.
    s.set(*style, s.isFlag ? usual[i] == 0 : usual[i] + 3);
    expected.push_back(usual);
    expected.back()[i] = s.isFlag ? usual[i] == 0 : usual[i] + 3;
    // Compares the whole row and not just value i, so a setter that spills into a neighbor fails
    // here under the name of its setting.
    EXPECT_EQ(valuesOf(*style), expected.back()) << s.name;
    // The setting's name serves as the style's name, by which the second loop finds it again. The
    // names in the list therefore have to differ.
    style->setName(s.name);
    // The table itself would look for other styles that are named.
    database->getDimStyleTable(kOdDgForWrite)->OdDgTable::add(style);
  }
  const OdDgDatabasePtr again = throughFile();
  const auto table = again->getDimStyleTable();
  for (size_t i = 0; i < settings().size(); ++i) {
    const auto style = table->getAt(OdString(settings()[i].name)).open<DimStyle>();
    ASSERT_TRUE(style) << settings()[i].name;
    EXPECT_EQ(valuesOf(*style), expected[i]) << settings()[i].name;
  }
}

TEST_F(Styles, CodedSettingsOfDimensionStyles) {
  const auto style = odNew<DimStyle>();
  // Sets the codes one after another on the same style and notes what the getter says after each.
  // A refused code therefore shows up as the one before it: for the angle measure, 1 reads as 0
  // and 5 reads as 4.
  const auto takes = [&](auto set, auto get, const std::vector<int>& codes) {
    std::vector<int> taken;
    for (int code : codes) {
      ((*style).*set)(code);
      taken.push_back(((*style).*get)());
    }
    return taken;
  };
  // All of these are taken, so the same list serves as input and as expected result.
  const std::vector<int> accuracies = {0, 129, 130, 132, 136, 144, 160};
  EXPECT_EQ(takes(&DimStyle::setAngleAccuracy, &DimStyle::getAngleAccuracy, accuracies),
            accuracies);
  style->setAngleAccuracy(192);  // can't be kept
  // The value is still the last one that was taken from the list above.
  EXPECT_EQ(style->getAngleAccuracy(), 160);
  EXPECT_EQ(takes(&DimStyle::setAngleMeasure, &DimStyle::getAngleMeasure, {0, 1, 2, 3, 4, 5}),
            (std::vector<int>{0, 0, 2, 3, 4, 4}));
  // Some lie partly in the record, partly in the linkage.
  EXPECT_EQ(
      takes(&DimStyle::setTextJustification, &DimStyle::getTextJustification, {1, 2, 3, 2, 4, 5}),
      (std::vector<int>{1, 2, 3, 2, 4, 4}));
  EXPECT_EQ(takes(&DimStyle::setTextVerticalPlacement, &DimStyle::getTextVerticalPlacement,
                  {0, 2, 3, 1, 0, 4}),
            (std::vector<int>{0, 2, 3, 1, 0, 0}));
  EXPECT_EQ(takes(&DimStyle::setOverrideField10, &DimStyle::getOverrideField10, {7, 1, 3, 10}),
            (std::vector<int>{7, 1, 3, 10}));
  // The 3 is refused and leaves the 0 before it.
  EXPECT_EQ(takes(&DimStyle::setPlacementMode, &DimStyle::getPlacementMode, {1, 2, 0, 3}),
            (std::vector<int>{1, 2, 0, 0}));
  EXPECT_EQ(takes(&DimStyle::setFitOption, &DimStyle::getFitOption, {7, 4, 0}),
            (std::vector<int>{7, 4, 0}));

  style->setFractionScale(2);
  // Zero is refused here and leaves the 2, while the negative values further down turn into 0.
  style->setFractionScale(0);  // no scale
  EXPECT_EQ(style->getFractionScale(), 2);
  style->setNoteElbowLength(-1);
  EXPECT_EQ(style->getNoteElbowLength(), 0);
  style->setPrimaryAltThreshold(2.5);
  EXPECT_EQ(style->getPrimaryAltThreshold(), 2.5);
  // The threshold was 2.5, so reading 0 shows that a negative one is changed to 0 and not refused.
  style->setPrimaryAltThreshold(-1);
  EXPECT_EQ(style->getPrimaryAltThreshold(), 0);

  // The setter and the symbol's view count differently: 1 set here is kind 3 there.
  style->setSymbolKindSet2(1);
  EXPECT_EQ(style->getSymbolView(2).getKind(), 3);
  style->getSymbolView(6).setKind(2);  // is only for those with names
  EXPECT_EQ(style->getSymbolView(6).getKind(), 0);
  // The name lies in the string linkage with number 26, so both ways of reading have to agree.
  style->setSymbolName3("circle");
  EXPECT_EQ(style->getStringLinkage(26), "circle");
  EXPECT_EQ(codeOf([&] { style->getSymbolView(6).setName("x"); }), eIllegalEntityType);

  // A record without a justification stands for the usual one.
  const std::vector<uint8_t> zeros(728);
  // Reads a record of 728 zero bytes over the style, whose justification was 4 until now.
  OdDgFiler record{OdByteReader(zeros)};
  style->readFieldsOnly(record);
  EXPECT_EQ(style->getTextView().getJustificationBits(), 2);
}

// A dimension style copies the settings of the text style when it is given its number. Later
// changes to the text style don't reach it.
TEST_F(Styles, DimensionStylesTakeOverATextStyle) {
  const auto text = OdDgTextStyleTableRecord::createObject();
  text->setUnderline(true);
  text->setSlant(0.3);
  add<OdDgTextStyleTable>(text, "Slanted");
  const auto style = odNew<DimStyle>();
  add<OdDgDimStyleTable>(style, "Mine");
  style->setTextStyleEntryId(text->getEntryId());
  EXPECT_TRUE(style->getUnderlineTextFlag());
  // Comes after the copy, so the dimension style has to go on showing 0.3.
  text->setSlant(0.7);
  ASSERT_TRUE(style->getTextStyle());
  EXPECT_EQ(style->getTextStyle()->getSlant(), 0.3);
  // Zero stands for no text style, and the getter then gives a null pointer.
  style->setTextStyleEntryId(0);
  EXPECT_FALSE(style->getTextStyle());
}

TEST_F(Styles, DimensionStylesAreNumberedByTheirTable) {
  const auto first = odNew<DimStyle>(), second = odNew<DimStyle>();
  // The table numbers the records itself: this 7 is replaced by 1, and the next style gets 2.
  first->setEntryId(7);
  add<OdDgDimStyleTable>(first, "A");
  add<OdDgDimStyleTable>(second, "B");
  EXPECT_EQ(first->getEntryId(), 1u);
  EXPECT_EQ(second->getEntryId(), 2u);
  const auto lost = odNew<DimStyle>();
  // The design has styles 1 and 2 only, so the reference to 9 leads nowhere and the table refuses
  // the style.
  lost->setReferencedStyleEntryId(9);
  EXPECT_EQ(codeOf([&] { add<OdDgDimStyleTable>(lost, "C"); }), eInvalidInput);
}

// The child's own font number is unknown to the design, but the child has a parent. The table has
// to accept it all the same.
TEST_F(Styles, ATextStyleIsTakenForTheFontThatItShows) {
  const auto parent = OdDgTextStyleTableRecord::createObject(),
             child = OdDgTextStyleTableRecord::createObject();
  add<OdDgTextStyleTable>(parent, "Parent");
  TextStyleData own = child->getOwnSettings();
  own.fontEntryId = 999;  // which the design doesn't have
  own.parentTextStyleEntryId = parent->getEntryId();
  child->setOwnSettings(own);
  child->setName("Child");
  // Calls the table directly, as the helper above has no room for the second argument.
  EXPECT_NO_THROW(database->getTextStyleTable(kOdDgForWrite)->add(child, true));
}

// The other design has other styles under the same numbers.
TEST_F(Styles, StylesBringAlongTheStylesThatTheyName) {
  const auto parent = OdDgTextStyleTableRecord::createObject(),
             child = OdDgTextStyleTableRecord::createObject();
  add<OdDgTextStyleTable>(parent, "Parent");
  child->setDatabase(database);
  child->setParentTextStyleEntryId(parent->getEntryId());
  add<OdDgTextStyleTable>(child, "Child");
  const auto base = odNew<DimStyle>(), style = odNew<DimStyle>();
  add<OdDgDimStyleTable>(base, "Base");
  style->setReferencedStyleEntryId(base->getEntryId());
  add<OdDgDimStyleTable>(style, "Style");
  style->setTextStyleEntryId(child->getEntryId());

  const OdDgDatabasePtr target = OdDgDatabase::createObject();
  target->initializeNewDatabase(true);
  const auto table = target->getDimStyleTable(kOdDgForWrite);
  // Takes a number in the target first. A copy that kept the old number of its base could then
  // lead to this style instead of Base.
  const auto other = odNew<DimStyle>();
  other->setName("Other");
  table->add(other);
  const auto mapping = OdDgIdMapping::createObject();
  // Only the one style is asked for; its base style, its text style and the parent of that one
  // have to come along by themselves.
  database->cloneElementsToOwnerId({style->elementId()}, table->elementId(), *mapping);
  const auto copy = table->getAt(OdString("Style")).open<DimStyle>();
  ASSERT_TRUE(copy);
  // Checks that the new number leads to a record before the next line uses it.
  ASSERT_TRUE(table->openRecord(copy->getReferencedStyleEntryId()));
  EXPECT_EQ(table->openRecord(copy->getReferencedStyleEntryId())->getName(), "Base");
  const auto texts = target->getTextStyleTable();
  const auto text = texts->openRecord(copy->getTextStyleEntryId());
  ASSERT_TRUE(text);
  EXPECT_EQ(text->getName(), "Child");
  // The second step of the chain: the text style that came along brought its own parent too.
  ASSERT_TRUE(texts->openRecord(text->getParentTextStyleEntryId()));
  EXPECT_EQ(texts->openRecord(text->getParentTextStyleEntryId())->getName(), "Parent");
}

TEST_F(Styles, FiltersKeepTheirConditionsByMember) {
  const auto table = database->getLevelFilterTable(kOdDgForWrite);
  EXPECT_EQ(table->getFilterMemberCount(), 39);
  // A name that the table already has is refused.
  EXPECT_FALSE(table->addFilterMember("level-name", table->kText));
  const auto filter = OdDgLevelFilterTableRecord::createObject();
  add<OdDgLevelFilterTable>(filter, "Walls");
  EXPECT_TRUE(filter->setMemberExpression("level-name", "W*"));
  EXPECT_TRUE(filter->setMemberExpression("level-color", "3"));
  // Names of members are told apart by case, so this one is unknown.
  EXPECT_FALSE(filter->setMemberExpression("LEVEL-NAME", "W*"));

  // Renames the member at index 2, which was level-name until now. The filter's condition W* has
  // to be found under the new name afterwards, so it hangs on the member and not on its name.
  EXPECT_TRUE(table->setFilterMember(2, {"called", table->kText}));
  EXPECT_TRUE(table->removeFilterMember("level-color"));
  // The new member has the old name but a number of its own, 40. The condition 3 belonged to the
  // removed one, so the new member starts with an empty expression.
  EXPECT_TRUE(table->addFilterMember("level-color", table->kNumber));
  EXPECT_EQ(table->getMemberId("level-color"), 40u);

  const OdDgDatabasePtr again = throughFile();
  const auto theirs = again->getLevelFilterTable();
  const auto loaded = theirs->getAt(OdString("Walls")).open<OdDgLevelFilterTableRecord>();
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->getMemberExpression("called"), "W*");
  EXPECT_EQ(loaded->getMemberExpression("level-color"), "");
  // One member was removed and one added: 39 - 1 + 1.
  EXPECT_EQ(theirs->getFilterMemberCount(), 39);
}

TEST_F(Styles, ChangingOneDisplayStyleLeavesTheOthersAlone) {
  const auto table = database->getTable<OdDgDisplayStyleTable>(kOdDgForWrite);
  // An attribute that carries the handler of display styles but can't be read as one. It takes
  // number 1, and saving or erasing a style has to leave it in place.
  OdDgProxyXAttribute unreadable(OdDgDisplayStyleExtXAttribute::kHandlerId);
  unreadable.setXAttributeId(1);
  table->addXAttribute(&unreadable);
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setName("Smooth");
  style->setEntryId(1);
  table->add(style);
  // The style asked for 1, which the unreadable attribute holds, so it was given the next number.
  EXPECT_EQ(style->getEntryId(), 2u);
  // Renamed after it was added, so the file has to be written with the new name.
  style->setName("Rough");
  OdDgDisplayStyleLegendXAttribute legend;
  style->addXAttribute(&legend);
  EXPECT_EQ(throughFile()->getDisplayStyleTable()->getAt("Rough").getHandle(), 0xF00002u);
  // The legend is kept at the table under the number of its style.
  EXPECT_TRUE(table->xAttributes()->find(legend.kHandlerId, 2));

  style->erase();
  // The unreadable attribute is still there but doesn't count as a style, so the iterator has
  // nothing to visit.
  EXPECT_TRUE(throughFile()->getDisplayStyleTable()->createIterator()->done());
  // Erasing a style takes its legend along, but not the attribute with number 1.
  EXPECT_TRUE(table->getXAttributes(legend.kHandlerId).empty());
  EXPECT_EQ(table->getXAttributes(unreadable.getHandlerId()).size(), 1u);
}

TEST_F(Styles, ViewsTakeOverWhatTheirDisplayStyleSays) {
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setName("Smooth");
  // Number 4 is free and is kept, so the loaded view can be compared with the style at 4.
  style->setEntryId(4);
  style->setDisplayShadowsFlag(true);
  style->setBackgroundColorOverrideFlag(true);
  style->setBackgroundColor(3);
  style->setDisplayMode(6);
  const auto table = database->getTable<OdDgDisplayStyleTable>(kOdDgForWrite);
  table->add(style);

  const auto view = OdDgView::createObject();
  // String 1 is the name by which the table of named views finds the view. The lookup below
  // ignores case.
  view->setStringLinkage(1, "Styled");
  OdDgNamedViewTable(*database).add(view);
  // Copies what the style says into the view, so the shadows, mode and background can be read from
  // the view itself after loading.
  view->setDisplayStyle(style->elementId());
  const OdDgDatabasePtr again = throughFile();
  const auto loaded = OdDgNamedViewTable(*again).getAt("styled").open<OdDgView>();
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->getDisplayStyleId(), again->getDisplayStyleTable()->getAt(4));
  EXPECT_TRUE(loaded->getShowShadowsFlag());
  EXPECT_EQ(loaded->getDisplayMode(), 6);
  // The style holds the number 3, while the view gives back a color value.
  EXPECT_EQ(loaded->getBackgroundColor(), 0x0000FFu);
  ASSERT_TRUE(again->getTable<OdDgDisplayStyleTable>()->getAt("Smooth").isValid());

  // This id belongs to the other database. It is refused, and the view keeps the style it had.
  EXPECT_THROW(view->setDisplayStyle(loaded->getDisplayStyleId()), OdError);
  EXPECT_EQ(view->getDisplayStyleId(), style->elementId());
  // A null id takes the style off the view.
  view->setDisplayStyle({});
  EXPECT_TRUE(view->getDisplayStyleId().isNull());
}

TEST_F(Styles, WhatADimensionStyleCantTakeChangesNothing) {
  const auto style = odNew<DimStyle>();
  // Starts from 1, so that a refused value which still got through would show in the getter.
  style->setFractionKind(1);
  for (int refused : {3, -1, -2}) style->setFractionKind(refused);
  EXPECT_EQ(style->getFractionKind(), 1);

  CDGUnitsSettings units = style->getUnitsView();
  // The secondary alternatives can't be stored. A code that would be good elsewhere answers
  // eNotImplementedYet, such as accuracy 192, and a code that is wrong in itself answers
  // eInvalidInput, such as accuracy 3. Indexes work alike: 19 is known but not available, 20 is
  // out of range.
  const std::pair<OdResult, OdResult> answers[] = {
      {units.setSecondaryAltEnabledFlag(true), eNotImplementedYet},
      {units.setSecondaryAltComparison(3), eNotImplementedYet},
      {units.setSecondaryAltComparison(4), eInvalidInput},
      {units.setSecondaryAltThreshold(2), eNotImplementedYet},
      {units.setSecondaryAltAccuracy(192), eNotImplementedYet},
      {units.setSecondaryAltAccuracy(3), eInvalidInput},
      {units.setSecondaryAltFormat(11), eNotImplementedYet},
      {units.setSecondaryAltFormat(1), eInvalidInput},
      {style->getIndexedView(19), eNotImplementedYet},
      {style->getIndexedView(20), eInvalidIndex}};
  // The difference of the two addresses is the index of the pair, printed to tell which answer was
  // wrong.
  for (const auto& each : answers) EXPECT_EQ(each.first, each.second) << &each - answers;
  EXPECT_FALSE(style->getSecondaryAltEnabledFlag());
  // The style and its view answer differently here: 136 from the style, 0 from the view.
  EXPECT_EQ(style->getSecondaryAltAccuracy(), 136);
  EXPECT_EQ(units.getSecondaryAltAccuracy(), 0);
}

TEST_F(Styles, UnitsAndNotesOfDimensionStylesKeepWhatIsSet) {
  const auto style = odNew<DimStyle>();
  // The setters of this view write to the style, which is why the style can be saved below without
  // handing the unit back.
  CDGMeasureUnit unit = style->getSecondarySubUnitView();
  EXPECT_EQ(unit.setBase(2), eOk);
  // A numerator has to be whole; this one is refused with a code, not an exception.
  EXPECT_EQ(unit.setNumerator(2.5), eInvalidInput);
  EXPECT_EQ(unit.setNumerator(1000), eOk);
  EXPECT_EQ(unit.setLabel("mrad"), eOk);
  style->setNoteTerminator(0);  // which aren't 0 without the linkage
  style->setNoteLeftAttachment(0);
  style->setNoteScale(0);
  add<OdDgDimStyleTable>(style, "Angles");

  const OdDgDatabasePtr again = throughFile();
  const auto loaded = again->getDimStyleTable()->getAt("Angles").open<DimStyle>();
  EXPECT_EQ(loaded->getSecondarySubUnitView().getBase(), 2);
  // The base set through the view is read back through the view alone; the plain unit still says
  // 0.
  EXPECT_EQ(loaded->getSecondarySubUnit().base, 0);
  EXPECT_EQ(loaded->getSecondarySubUnit().numerator, 1000);
  EXPECT_EQ(loaded->getSecondarySubUnit().label, "mrad");
  EXPECT_EQ(loaded->getNoteTerminator(), 0);
  EXPECT_EQ(loaded->getNoteLeftAttachment(), 0);
  EXPECT_EQ(loaded->getNoteScale(), 0);
}

TEST_F(Styles, MembersOfFiltersNeverGetTheNumberOfARemovedOne) {
  database->getLevelFilterTable(kOdDgForWrite);
  // Goes through the file, so the next free number has to come from what was loaded and not from
  // the table that made the members.
  const OdDgDatabasePtr again = throughFile();
  const auto table = again->getLevelFilterTable(kOdDgForWrite);
  ASSERT_TRUE(table->removeFilterMember("level-locate"));
  ASSERT_TRUE(table->addFilterMember("level-owner", table->kText));
  // After the removal 38 members are left, so a number taken from the count would be 39. The table
  // goes on to 40.
  EXPECT_EQ(table->getMemberId("level-owner"), 40u);
}

TEST_F(Styles, TheViewsOfADimensionStyleTakeOnlyKnownCodes) {
  const auto style = odNew<DimStyle>();
  CDGUnitsSettings units = style->getUnitsView();
  CDGMeasureUnit unit = style->getPrimaryMasterUnitView();
  // Pairs a setter with the codes it has to take, in rising order, since the loop below collects
  // them that way.
  const struct {
    std::function<OdResult(int)> set;
    std::vector<int> taken;
  } cases[] = {{[&](int v) { return units.setPrimaryAccuracy(v); },
                {0,  1,  2,  4,   8,   16,  32,  64,  65,  66,  67, 68,
                 69, 70, 71, 128, 129, 130, 132, 136, 144, 160, 192}},
               {[&](int v) { return units.setPrimaryFormat(v); }, {0, 2, 3, 5, 7, 9, 11}},
               {[&](int v) { return style->getUnitFormatView().setRawAngleAccuracy(v); },
                {0, 1, 2, 3, 4, 6, 7}},
               {[&](int v) { return unit.setStandardUnit(v); },
                {10, 20, 30, 40, 50, 100, 110, 120, 130, 140, 150, 160}}};
  for (const auto& c : cases) {
    std::vector<int> taken;
    // Tries -1 to 299, so codes below zero, between the known ones and above them are all seen to
    // be refused.
    for (int code = -1; code < 300; ++code)
      if (c.set(code) == eOk) taken.push_back(code);
    EXPECT_EQ(taken, c.taken);
  }
  // The highest code taken is the last one set; the refused codes after it changed nothing.
  EXPECT_EQ(style->getPrimaryAccuracy(), 192);
  EXPECT_EQ(style->getPrimaryFormat(), 11);
  for (int count = 0; count < 100; ++count) {
    // The style's getter gives a tenth of what the view was given, cut to four decimals. For a
    // count of 7, 0.0075 is set, a tenth is 0.00075, and 0.0007 is read. The added half keeps the
    // value away from the edge where rounding could tip it.
    units.setPrimaryAltThreshold((count + 0.5) / 1000);
    EXPECT_DOUBLE_EQ(style->getPrimaryAltThreshold(), count / 1e4);
  }
}

TEST_F(Styles, AFilterBringsAlongItsParent) {
  const auto parent = odNew<OdDgLevelFilterTableRecord>(),
             child = odNew<OdDgLevelFilterTableRecord>();
  add<OdDgLevelFilterTable>(parent, "Ground");
  child->setParentId(parent->getEntryId());
  add<OdDgLevelFilterTable>(child, "Walls");
  const auto other = odNew<OdDgDatabase>();
  other->initializeNewDatabase(true);
  const auto filters = other->getTable<OdDgLevelFilterTable>(kOdDgForWrite);
  // Takes a number in the other table first, so the copied parent can't be relied on to keep its
  // old one.
  const auto own = odNew<OdDgLevelFilterTableRecord>();
  own->setName("Takes the number");
  filters->add(own);
  // Only the child is named; its parent has to come along.
  database->cloneElementsToOwnerId({child->elementId()}, filters->elementId(),
                                   *OdDgIdMapping::createObject());
  const auto copy = filters->getAt("Walls").open<OdDgLevelFilterTableRecord>();
  ASSERT_TRUE(copy);
  EXPECT_FALSE(filters->getAt("Ground").isNull());
  // The parent's number in the copy has to be the one it got in the new table.
  EXPECT_EQ(filters->getRecordIdByEntryId(copy->getParentId()), filters->getAt("Ground"));
}

TEST_F(Styles, FiltersSeeTheMembersOfTheirTable) {
  const auto filter = odNew<OdDgLevelFilterTableRecord>();
  // Without a table the filter knows no members, and the name is empty instead of an error.
  EXPECT_EQ(filter->getMemberName(0), "");
  add<OdDgLevelFilterTable>(filter, "Walls");
  const auto table = database->getTable<OdDgLevelFilterTable>(kOdDgForWrite);
  // New members go to the end, so the count before adding is the index of the next one.
  const int index = table->getFilterMemberCount();
  table->addFilterMember("Floor", table->kText);
  filter->setMemberExpression("Floor", "2");
  // Changes the type alone; the expression set before has to stay, as is checked below.
  EXPECT_TRUE(table->setFilterMemberType("Floor", table->kNumber));
  EXPECT_FALSE(table->setFilterMemberType("Roof", table->kNumber));
  int type = 0;
  EXPECT_TRUE(table->getFilterMemberType("Floor", type) && type == table->kNumber);
  EXPECT_FALSE(table->getFilterMemberType("Roof", type));
  EXPECT_EQ(filter->getMemberName(index), "Floor");
  EXPECT_EQ(filter->getMemberType(index), table->kNumber);
  EXPECT_EQ(filter->getMemberExpression(index), "2");
  // One past the last member gives type 0 and doesn't throw.
  EXPECT_EQ(filter->getMemberType(index + 1), 0);
}

TEST_F(Styles, ATextStyleShowsItsParentsValuesUntilItHasItsOwn) {
  const auto parent = odNew<OdDgTextStyleTableRecord>(), child = odNew<OdDgTextStyleTableRecord>();
  parent->setColor(5);
  parent->setLineSpacingType(3);
  add<OdDgTextStyleTable>(parent, "Notes");
  // From here on the child shows the parent's values where it has none of its own.
  child->setParentTextStyleEntryId(parent->getEntryId());
  add<OdDgTextStyleTable>(child, "Small notes");
  EXPECT_EQ(child->getColor(), 5u);
  EXPECT_EQ(child->getLineSpacingType(), 3);
  // Gives the child a value of its own and must not write through to the parent.
  child->setColor(6);
  child->setLineSpacingType(1);
  EXPECT_EQ(parent->getColor(), 5u);

  database->getTable<OdDgTextStyleTable>()->setActiveTextStyle(child);
  const OdDgDatabasePtr again = throughFile();
  const auto styles = again->getTable<OdDgTextStyleTable>();
  // Checks the style twice, found by name and as the active one, so both ways have to lead to the
  // child's own values after loading.
  for (const auto& style : {styles->getAt("Small notes").open<OdDgTextStyleTableRecord>(),
                            styles->getActiveTextStyle()}) {
    EXPECT_EQ(style->getColor(), 6u);
    EXPECT_EQ(style->getLineSpacingType(), 1);
  }
}

TEST_F(Styles, AFontGetsTheNumberOfAnErasedNamesakeOfItsKind) {
  using Font = OdDgFontTableRecord;
  // Adds a font of the given kind, notes its number and erases it, so the next call finds an
  // erased font with the same name.
  const auto numberOfNew = [&](Font::Kind kind) {
    const auto font = odNew<Font>();
    font->setType(kind);
    add<OdDgFontTable>(font, "Plain");
    const uint32_t number = font->getNumber();
    font->erase(true);
    return number;
  };
  database->startTransaction();
  const uint32_t first = numberOfNew(Font::kTrueType);
  // TrueType fonts are numbered from 1024 up.
  EXPECT_GE(first, 1024u);
  EXPECT_EQ(numberOfNew(Font::kTrueType), first);
  // The name is the same but the kind isn't, so the number of the erased TrueType font isn't used
  // and the font gets 512.
  EXPECT_EQ(numberOfNew(Font::kShape), 512u);
  database->endTransaction();
}

TEST_F(Styles, MultilineStylesHaveRoomForSoManyLettersAndLines) {
  const auto style = odNew<OdDgMultilineStyleTableRecord>();
  // One more than a style can hold: 256 are refused, 255 are taken.
  std::vector<OdDgMultilineProfile> profiles(256);
  EXPECT_EQ(codeOf([&] { style->setProfiles(profiles); }), eInvalidInput);
  profiles.pop_back();
  // Marks the last profile, so that it can be recognized at index 254 after loading.
  profiles.back().offset = 7;
  style->setProfiles(profiles);
  // Of these 70 letters the file keeps 63, which is why the style is looked up by the shorter
  // name.
  add<OdDgMultilineStyleTable>(style, std::string(70, 'x').c_str());

  const OdDgDatabasePtr again = throughFile();
  const auto loaded = again->getTable<OdDgMultilineStyleTable>()
                          ->getAt(OdString(63, 'x'))
                          .open<OdDgMultilineStyleTableRecord>();
  ASSERT_TRUE(loaded);
  EXPECT_EQ(loaded->getProfile(254).offset, 7);
  EXPECT_EQ(codeOf([&] { loaded->getProfile(255); }), eInvalidIndex);
}

TEST_F(Styles, ProfilesOfAMultilineStyleSetTheirOwnLookOrNone) {
  const auto style = odNew<OdDgMultilineStyleTableRecord>();
  ASSERT_EQ(style->addProfile(), 0u);
  ASSERT_EQ(style->addProfile(), 1u);
  style->setProfileOffset(1, 7);
  // Setting a color also makes the profile use it; the profile at 0 and the line style stay with
  // the element.
  style->setProfileColor(1, 5);
  EXPECT_FALSE(style->getProfileColorFromElement(1));
  EXPECT_TRUE(style->getProfileColorFromElement(0));
  EXPECT_TRUE(style->getProfileStyleFromElement(1));
  // Turns off the use of the color but keeps the 5, so it can be turned on again without setting
  // it anew.
  style->setProfileUseColor(1, false);
  EXPECT_TRUE(style->getProfileColorFromElement(1));
  EXPECT_EQ(style->getProfileColor(1), 5u);

  // The later profiles move up: the one with offset 7 was at 1 and is now at 0. Index 1 is then
  // out of range for removing and setting alike, and the refused calls leave the count at 1.
  style->removeProfile(0);
  EXPECT_EQ(style->getProfileOffset(0), 7);
  EXPECT_EQ(codeOf([&] { style->removeProfile(1); }), eInvalidIndex);
  EXPECT_EQ(codeOf([&] { style->setProfileWeight(1, 2); }), eInvalidIndex);
  EXPECT_EQ(style->getProfilesCount(), 1u);
}

}  // namespace
