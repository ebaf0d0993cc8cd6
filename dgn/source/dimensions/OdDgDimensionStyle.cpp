// What a dimension takes over from its style. Later changes of the style don't reach it.
//
// Texts and marks have sizes in UORs in a style; most distances are factors of the size of a
// character. What the numbered flags of a style decide is told by where they go here: in the tables
// of `format` and `flags`.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgDimStyleViews.h"
#include "dgn/source/tables/OdDgFontTable.h"

namespace {

// Carries one style over into one dimension. `applyDimStyle` makes it as a temporary and calls
// `all()`, which runs the steps in turn. Each step reads the getters of the style or the info
// linkage and writes through the setters of the dimension. Some steps also read back what an
// earlier one has stored: text sizes written by `text()` are the base for the distances in
// `geometry()` and the sizes in `tolerance()`.
struct StyleTransfer {
  using Style = OdDgDimStyleTableRecord;
  using Info = OdDgDimensionInfoLinkage;
  OdDgDimension& d;
  const Style& style;
  // Divisor that turns the UORs of the style into the lengths a dimension stores. With 1000, a
  // text height of 500 becomes 0.5. Factors of the character size must not be divided by it.
  const double uorsPerUnit;
  // Never null: `applyDimStyle` puts an empty linkage here when the style has none, so the steps
  // use it without asking.
  const OdSmartPtr<Info> info;

  // --- texts

  static bool isFormatBit(int code) { return code == 9 || code == 11; }
  static void takeFormat(int code, OdDgDimTextFormat& format, OdDgDimTextFormat::Flag f) {
    // The index is the code of the style, the entry what the dimension stores; -1 leaves the flag
    // as it was. Codes 3 and 11 both store 3 and differ only in the bit that `isFormatBit`
    // answers, which is kept apart from this flag.
    constexpr int kFormats[] = {0, -1, 2, 3, -1, 5, -1, 7, -1, 1, -1, 3};
    if (code < int(std::size(kFormats)) && kFormats[code] >= 0)
      format.flags.set(f, uint32_t(kFormats[code]));
  }

  void text() {
    // Starts from what the dimension has now, so sizes and the font stay where the style doesn't
    // override them.
    OdDgDimTextInfo t = d.getTextInfo();
    if (style.getUseTextHeightFlag()) t.textHeight = style.getTextHeight() / uorsPerUnit;
    if (style.getUseTextWidthFlag()) t.textWidth = style.getTextWidth() / uorsPerUnit;
    // Distances are later multiplied by these sizes, so a zero would make them all collapse. 0.5
    // is in units of the dimension, which is why this comes after the division.
    for (double* size : {&t.textHeight, &t.textWidth})
      if (std::fabs(*size) <= kGeTol) *size = 0.5;
    // The flag is written even when it is off, so a colour of its own that the dimension had
    // before no longer counts. The weight below works the same way.
    t.flags.set(t.kHasColor, style.getUseTextColorFlag());
    if (style.getUseTextColorFlag()) t.color = style.getTextColor();
    t.flags.set(t.kHasWeight, style.getUseTextWeightFlag());
    if (style.getUseTextWeightFlag()) t.weight = style.getTextWeight();
    // A font number that the font table of the database doesn't know is passed over, and the
    // dimension keeps its font.
    if (style.getUseTextFontFlag() &&
        d.database()->getFontTable()->getFontByNumber(style.getTextFont()))
      t.font = style.getTextFont();
    // The other half of the format code: code 9 sets this bit here, while `takeFormat` stores 1
    // for it in the text format.
    t.flags.set(t.kPrimaryFormatBit, isFormatBit(style.getPrimaryFormat()));
    t.flags.set(t.kPrimaryAltFormat, style.getPrimaryAltEnabledFlag());
    t.flags.set(t.kSecondaryFormatBit, isFormatBit(style.getSecondaryFormat()));
    t.flags.set(t.kSecondaryAltFormat, style.getSecondaryAltEnabledFlag());
    t.flags.set(t.kFractionType, uint32_t(style.getFractionKind()));
    t.flags.set(t.kFractionAlignment, uint32_t(style.getFractionAlignment()));
    d.setTextInfo(t);
  }

  void format() {
    OdDgDimTextFormat f = d.getTextFormat();
    // Real files show that the first, for all its name, chooses between angles and lengths.
    const bool isOfArc = odDgIsOneOf(d.getDimensionType(), {d.kArcSize, d.kArcLocation});
    enum { kMinutesAndSeconds = 2, kCentesimal = 3, kRadians = 4 };
    // Each flag here is written whether on or off, so nothing of an earlier style shines through.
    // `kNoSpaceBeforeLabel` has the opposite sense of the style's flag.
    const std::pair<OdDgDimTextFormat::Flag, bool> flags[] = {
        {f.kShowAngle, style.getAngleDmsFormatFlag() || (d.isAngular() && !isOfArc)},
        {f.kAngleFormat1, style.getAngleMeasure() == kMinutesAndSeconds},
        {f.kAngleFormat25, style.getAngleMeasure() == kRadians},
        {f.kDecimalComma, style.getDecimalCommaFlag()},
        {f.kFlag10, style.getDisplayBit8Flag()},
        {f.kFlag11, style.getDisplayBit9Flag()},
        {f.kFlag12, style.getOptionBit7Flag()},
        {f.kThousands, style.getOverrideBit16Flag()},
        {f.kFlag16, style.getDisplayBit7Flag()},
        {f.kShowZeroMaster, style.getShowZeroMasterFlag()},
        {f.kSecondaryShowZeroMaster, style.getSecondaryShowZeroMasterFlag()},
        {f.kHideZeroSub, style.getHideZeroSubFlag()},
        {f.kSecondaryHideZeroSub, style.getSecondaryHideZeroSubFlag()},
        {f.kNoSpaceBeforeLabel, !style.getSpaceBeforeLabelFlag()}};
    for (const auto& [flag, on] : flags) f.flags.set(flag, on);
    // The third way to measure angles has no flag in the text format; it is kept in a flag of the
    // dimension itself.
    d.setFlag(kDimAngleFormat28, style.getAngleMeasure() == kCentesimal);
    takeFormat(style.getPrimaryFormat(), f, f.kPrimaryFormat);
    takeFormat(style.getSecondaryFormat(), f, f.kSecondaryFormat);
    f.primaryAccuracy = style.getPrimaryAccuracy();
    f.secondaryAccuracy = style.getSecondaryAccuracy();
    // Asks the flag that the loop above has just set, so it has to come after it. Where angles are
    // shown, the accuracy of angles replaces the primary one taken before.
    if (d.isAngular() && f.flags[f.kShowAngle]) {
      constexpr int kDecimals[] = {0, 129, 130, 132, 136, 144, 160};
      // What is stored is the position in the table: 130 is found at 2 and gives 2. A code that
      // isn't there gives 0.
      const auto* code = std::find(std::begin(kDecimals), std::end(kDecimals),  //
                                   style.getAngleAccuracy());
      f.primaryAccuracy = code == std::end(kDecimals) ? 0 : uint32_t(code - kDecimals);
    }
    d.setTextFormat(f);
  }

  // --- geometry

  void points() {
    // One override is enough to switch all points to the alternative symbology, since there is a
    // single flag for colour, weight and style.
    const bool looksDifferent = style.getOverrideExtensionColorFlag() ||
                                style.getOverrideExtensionWeightFlag() ||
                                style.getOverrideExtensionStyleFlag();
    for (int i = 0; i < d.getPointsCount(); ++i) {
      OdDgDimPoint p = d.getPoint(i);
      // A text that was placed by hand keeps its place; the others follow the justification of the
      // style.
      if (p.getModeCode() != p.kManual)
        p.setModeCode(OdDgDimPoint::Justification(style.getTextJustification()));
      p.flags.set(p.kAltSymbology, looksDifferent);
      // `p` is a copy, so without this the changes to the point would be lost.
      d.setPoint(i, p);
    }
    // Without an override 0 is stored, so that no value of an earlier style remains.
    d.setAltColor(style.getOverrideExtensionColorFlag() ? style.getExtensionLineColor() : 0);
    d.setAltLineWeight(style.getOverrideExtensionWeightFlag() ? style.getExtensionLineWeight() : 0);
    d.setAltLineStyle(style.getOverrideExtensionStyleFlag() ? style.getExtensionLineStyle() : 0);
  }

  void geometry() {
    // Must be read after `text()` has stored the new sizes. With a text height of 0.5, an
    // extension offset of 0.5 in the style becomes a distance of 0.25.
    const OdDgDimTextInfo text = d.getTextInfo();
    // Built from scratch, not from the present geometry of the dimension: a field that isn't set
    // below goes back to its default.
    OdDgDimGeometry g;
    g.extensionOffset = style.getExtensionOffset() * text.textHeight;
    g.extensionExtension = style.getExtensionExtend() * text.textHeight;
    g.textLift = style.getTextSpacingA() * text.textHeight;
    g.textMargin = style.getTextSpacingB() * text.textWidth;
    g.minimumLeader = style.getTextGap() * text.textWidth;
    g.terminatorWidth = style.getTerminatorWidth() * text.textWidth;
    g.terminatorHeight = style.getTerminatorHeight() * text.textHeight;
    // Not a factor of the character size like those above but a length in UORs, hence the
    // division.
    g.stackOffset = style.getDimensionLineSpacing() / uorsPerUnit;
    // A size of 0 means that the style gives none; the mark then gets the height of a terminator,
    // which therefore has to be worked out first.
    g.centerMarkSize =
        style.getCenterMarkSize() ? style.getCenterMarkSize() / uorsPerUnit : g.terminatorHeight;
    g.hasMinimumLeader = style.getMinimumLeaderFlag();
    d.setGeometry(g);
  }

  // --- flags and what lies in the info linkage, which styles and dimensions share

  void infoFlag(OdDgDimInfoFlag f) {
    // The number of a flag holds both its word and its bit: 37 means option 1 (37 >> 5), bit 5 (37
    // & 31).
    d.setInfoFlag(f, info->getFlag(Info::Option(f >> 5), f & 31));
  }
  void infoValue(OdDgDimInfoValue v) {
    // If neither side has the value, nothing is written. If only the dimension has it, it is
    // overwritten with what the linkage answers, so that a value from an earlier style doesn't
    // survive.
    if (info->has(v) || d.hasInfoValue(v)) d.setInfoValue(v, info->get(v));
  }

  void settings() {
    d.setScaleFactor(style.getUnitScale());
    d.setTextLocation(style.getTextVerticalPlacement());
    d.setFitMode(style.getFitOption());
    for (OdDgDimInfoFlag f :
         {kDimFitFlagA, kDimFitFlagB, kDimPrimaryNoReduction, kDimSecondaryNoReduction,
          kDimAltNoReduction, kDimSecondaryAltNoReduction, kDimToleranceNoReduction,
          kDimSecondaryToleranceNoReduction})
      infoFlag(f);
    for (OdDgDimInfoValue v : {kDimInfoScale, kDimInlineTextLift, kDimFractionScale}) infoValue(v);
    // `false` stands for the primary tolerance, `true` for the secondary one. An accuracy that the
    // linkage lacks leaves that of the dimension alone.
    for (bool secondary : {false, true})
      if (info->has(secondary)) d.setToleranceAccuracy(secondary, info->getWord(secondary));
  }

  void flags() {
    // The values are ints because some, such as the alignment and the kind of arrowhead, are more
    // than on or off. `kDimFractionInText` is the reverse of stacked fractions.
    const std::pair<OdDgDimFlag, int> flags[] = {
        {kDimLineBetween, style.getJoinExtensionLinesFlag()},
        {kDimTextBox, style.getTextFrameFirstFlag()},
        {kDimTextCapsule, style.getTextFrameSecondFlag()},
        {kDimLeadingZero, style.getPrimaryLeadingZeroFlag()},
        {kDimTrailingZeros, style.getPrimaryTrailingZerosFlag()},
        {kDimShowSecondaryUnits, style.getSecondaryUnitsPresentFlag()},
        {kDimShowTolerance, style.getTolerancePresentFlag()},
        {kDimToleranceAsLimits, style.getToleranceAsLimitsFlag()},
        {kDimTextHorizontal, style.getTextHorizontalFlag()},
        {kDimAlignment, style.getAlignment()},
        {kDimArrowheadMode, style.getArrowheadKind()},
        {kDimFlag19, style.getOverrideBit13Flag()},
        {kDimFractionInText, !style.getStackedFractionsFlag()},
        {kDimThousandsMark, style.getThousandsMarkFlag()},
        {kDimFlag30, style.getExtraBit4Flag()},
        {kDimFitOverride, style.getFitOverride()},
        {kDimSecondaryLeadingZero, style.getSecondaryLeadingZeroFlag()},
        {kDimSecondaryTrailingZeros, style.getSecondaryTrailingZerosFlag()}};
    for (const auto& [flag, value] : flags) d.setFlag(flag, uint32_t(value));
    // This one is the text style's unless the style speaks up.
    if (style.getOverrideUnderlineFlag())
      d.setFlag(kDimUnderlineText, style.getUnderlineTextFlag());
    // Four flags go into one field, the first in the lowest bit: with the first and the third on,
    // the value is 1 | 4 = 5.
    d.setExtraFlag(kDimExtraFlags0to3,
                   uint32_t(style.getExtraBit0Flag() | style.getExtraBit1Flag() << 1 |
                            style.getExtraBit2Flag() << 2 | style.getExtraBit3Flag() << 3));
  }

  void tools() {
    // A style has a template of tool settings for each type of dimension; the one for the stored
    // type is unpacked here. `setToolSetting` doesn't ask whether the kind knows a setting, but it
    // ignores a value that is too great, and then the former one stays.
    const OdDgDimBits<OdDgDimToolSetting> tools{style.getTemplate(d.getStoredType())};
    for (OdDgDimToolSetting t :
         {kDimFirstTerminator, kDimLeftTerminator, kDimRightTerminator, kDimJointTerminator,
          kDimPrefixSymbol, kDimSuffixSymbol, kDimStacked, kDimParallelExtensionLines,
          kDimCenterMark, kDimLeftExtensionLine, kDimRightExtensionLine,
          kDimCenterMarkLeftExtension, kDimCenterMarkRightExtension, kDimCenterMarkTopExtension,
          kDimCenterMarkBottomExtension, kDimArcSymbol, kDimFitOutsideMode})
      d.setToolSetting(t, tools[t]);
  }

  void kindSettings() {
    if (d.getDimensionType() == d.kOrdinate) {
      d.setOrdinateValue(info->get(kDimOrdinateStart) / uorsPerUnit);
      infoFlag(kDimOrdinateFlagA);
      infoFlag(kDimOrdinateFlagB);
    } else if (d.getDimensionType() == d.kNote) {
      for (OdDgDimInfoValue v :
           {kDimNoteElbowLength, kDimNoteTextMargin, kDimNoteDistance, kDimNoteScale})
        infoValue(v);
      // Has to follow the loop, which may just have copied the scale of the style.
      if (style.getIgnoreNoteScaleFlag()) d.setInfoValue(kDimNoteScale, 1);
      d.setNoteSetting(info->getChoice(Info::kNoteTerminator));
      d.setNoteSetting2(info->getChoice(Info::kNoteOrientation));
      infoFlag(kDimNoteCurvedLeader);
    } else if (d.getDimensionType() == d.kLabelLine) {
      d.setLabelLineMode(info->getChoice(Info::kLabelLineMode));
    }
  }

  // --- options. Each is made anew when the style has something to say, else the dimension keeps
  // its own.

  template <class T, class Fill>
  void option(Fill fill) {
    // The option is filled first and judged afterwards. When `fill` answers false, it is dropped
    // with all that was written to it, so a `fill` may set values before it knows whether they are
    // wanted.
    const auto made = odNew<T>();
    if (fill(*made)) d.setOption(made.get());
  }
  // Answers whether there was something to take.
  template <class Option, class T, class From>
  static bool take(Option& into, void (Option::*set)(const T&), From value) {
    // Zero counts as not given: the setter isn't called and the option keeps its default. `T`
    // comes from the setter, so the value is converted to the type that it takes.
    if (value) (into.*set)(T(value));
    return value;
  }

  void terminatorSymbology() {
    option<OdDgDimOptionTerminatorSymbology>([&](OdDgDimOptionTerminatorSymbology& t) {
      // The three flags are stored first and then read back, both to choose the values and to
      // decide whether the option is needed at all.
      t.setUseColor(style.getOverrideTerminatorColorFlag());
      t.setUseWeight(style.getOverrideTerminatorWeightFlag());
      t.setUseStyle(style.getOverrideTerminatorStyleFlag());
      if (t.getUseColor()) t.setColor(style.getTerminatorLineColor());
      if (t.getUseWeight()) t.setWeight(style.getTerminatorLineWeight());
      if (t.getUseStyle()) t.setStyle(style.getTerminatorLineStyle());
      return t.getUseColor() || t.getUseWeight() || t.getUseStyle();
    });
  }

  void tolerance() {
    option<OdDgDimOptionTolerance>([&](OdDgDimOptionTolerance& t) {
      // Relies on `text()` having run: the size of the tolerance text is a multiple of the new
      // text size. At a height of 0.5 and a scale of 0.6 it is 0.3.
      const OdDgDimTextInfo text = d.getTextInfo();
      const double scale = style.getToleranceTextScale();
      t.setTextWidth(text.textWidth * scale);
      t.setTextHeight(text.textHeight * scale);
      t.setStackEqual(style.getToleranceStackEqualFlag());
      t.setShowSignForZero(style.getToleranceSignForZeroFlag());
      if (style.getUseTextFontFlag()) t.setToleranceFont(text.font);
      // A scale of 1, within the tolerance, says nothing new and doesn't call for the option by
      // itself. The font set above doesn't count either.
      bool any = std::fabs(scale - 1) > kGeTol || t.getToleranceFlags();
      any |=
          take(t, &OdDgDimOptionTolerance::setLowerValue, style.getLowerTolerance() / uorsPerUnit);
      any |=
          take(t, &OdDgDimOptionTolerance::setUpperValue, style.getUpperTolerance() / uorsPerUnit);
      // These alone make no tolerance.
      t.setHorizontalSeparation(style.getToleranceSpacingA() * text.textWidth);
      t.setVerticalSeparation(style.getToleranceSpacingB() * text.textWidth);
      // The symbols of a style lie in numbered slots: 0 to 3 for the terminators, 4 to 6 for
      // prefix, suffix and diameter, 7 for the plus-minus sign.
      any |= take(t, &OdDgDimOptionTolerance::setPlusMinusChar, style.getSymbolView(7).getChar());
      any |= take(t, &OdDgDimOptionTolerance::setPrefixChar, style.getTolerancePrefixChar());
      any |= take(t, &OdDgDimOptionTolerance::setSuffixChar, style.getToleranceSuffixChar());
      return any;
    });
  }

  template <class T>
  void units(bool isWanted, const OdDgModelUnitDescription& master,
             const OdDgModelUnitDescription& sub) {
    option<T>([&](T& t) {
      t.setMasterUnit(master);
      t.setSubUnit(sub);
      return isWanted;
    });
  }

  template <class T>
  void altFormat(bool isWanted, int accuracy, int code, int comparison, double threshold,
                 bool showsZeroMaster, bool hidesZeroSub) {
    option<T>([&](T& t) {
      // Only a scratch format, to send the code through the same table as the main formats. A code
      // without an entry leaves its flag at the default.
      OdDgDimTextFormat format;
      takeFormat(code, format, format.kPrimaryFormat);
      t.setAccuracy(uint32_t(accuracy));
      t.setFormat(format.flags[format.kPrimaryFormat]);
      t.setFormatBit(isFormatBit(code));
      // The lowest bit reverses the direction, the next one adds equality: 0 is greater than, 2 is
      // greater than or equal, and 3 is not greater, or equal.
      t.setGreaterThan(!(comparison & 1));
      t.setOrEqual(comparison >> 1 & 1);
      t.setShowZeroMaster(showsZeroMaster);
      t.setHideZeroSub(hidesZeroSub);
      t.setThreshold(threshold);
      return isWanted;
    });
  }

  template <class T>
  void symbol(int slot) {
    option<T>([&](T& t) {
      t.setSymbolChar(style.getSymbolView(slot).getChar());
      t.setSymbolFont(style.getSymbolView(slot).getFont());
      return t.getSymbolChar() != 0;  // each style has a font for it
    });
  }

  void terminators() {
    option<OdDgDimOptionTerminators>([&](OdDgDimOptionTerminators& t) {
      bool any = false;
      for (int slot = 0; slot < 4; ++slot) {
        // Counts on the four terminators following `kDimArrow` in the same order as the slots.
        const auto terminator = OdDgDimTerminator(kDimArrow + slot);
        const auto kind =
            OdDgDimOptionTerminators::Replacement(style.getSymbolView(slot).getKind());
        if (kind == t.kSymbol) {
          t.setSymbol(terminator, style.getSymbolView(slot).getChar(),
                      uint16_t(style.getSymbolView(slot).getFont()));
        } else if (const OdString name = style.getSymbolView(slot).getName();
                   kind && !name.isEmpty()) {
          // The style knows a cell by its name, the dimension by the handle of its shared cell
          // definition, so it has to be looked up in the database.
          const OdDgElementId cell =
              d.database()->findNonModelElement(OdDgType::kSharedCellDefinition, name);
          // Without a definition the slot gets no replacement and doesn't count. If that is so for
          // all four, the dimension keeps the option it had.
          if (cell.isNull()) continue;
          t.setCellId(terminator, cell.getHandle());
        } else {
          continue;
        }
        t.setReplacement(terminator, kind);
        any = true;
      }
      return any;
    });
  }

  void options() {
    terminatorSymbology();
    tolerance();
    units<OdDgDimOptionPrimaryUnits>(style.hasOwnUnits(), style.getPrimaryMasterUnit(),
                                     style.getPrimarySubUnit());
    units<OdDgDimOptionSecondaryUnits>(style.getSecondaryUnitsPresentFlag(),
                                       style.getSecondaryMasterUnit(), style.getSecondarySubUnit());
    option<OdDgDimOptionPrefixSuffix>([&](OdDgDimOptionPrefixSuffix& t) {
      // Joined with `|` because every `take` has to run; `||` would stop at the first character
      // found and leave out the rest.
      return int(take(t, &OdDgDimOptionPrefixSuffix::setPrefixChar, style.getPrefixChar())) |
             take(t, &OdDgDimOptionPrefixSuffix::setSuffixChar, style.getSuffixChar()) |
             take(t, &OdDgDimOptionPrefixSuffix::setPrimaryPrefixChar, style.getDualPrefixChar()) |
             take(t, &OdDgDimOptionPrefixSuffix::setPrimarySuffixChar, style.getDualSuffixChar()) |
             take(t, &OdDgDimOptionPrefixSuffix::setSecondaryPrefixChar,
                  style.getSecondaryPrefixChar()) |
             take(t, &OdDgDimOptionPrefixSuffix::setSecondarySuffixChar,
                  style.getSecondarySuffixChar());
    });
    altFormat<OdDgDimOptionPrimaryAltFormat>(
        style.getPrimaryAltEnabledFlag(), style.getPrimaryAltAccuracy(),
        style.getPrimaryAltFormat(), style.getPrimaryAltComparison(),
        style.getPrimaryAltThreshold(), style.getPrimaryAltShowZeroMasterFlag(),
        style.getPrimaryAltHideZeroSubFlag());
    altFormat<OdDgDimOptionSecondaryAltFormat>(
        style.getSecondaryAltEnabledFlag(), style.getSecondaryAltAccuracy(),
        style.getSecondaryAltFormat(), style.getSecondaryAltComparison(),
        style.getSecondaryAltThreshold(), style.getSecondaryAltShowZeroMasterFlag(),
        style.getSecondaryAltHideZeroSubFlag());
    terminators();
    symbol<OdDgDimOptionPrefixSymbol>(4);
    symbol<OdDgDimOptionSuffixSymbol>(5);
    symbol<OdDgDimOptionDiameterSymbol>(6);
    // Leaves the whole method, so anything that doesn't depend on the leader belongs above. The
    // elbow length and the offset option of the dimension stay as they are.
    if (!style.getLeaderOnFlag()) return;
    d.setLeaderElbowLength(
        style.getLeaderElbowGivenFlag() ? info->get(kDimLeaderElbowLength) / uorsPerUnit : 0);
    option<OdDgDimOptionOffset>([&](OdDgDimOptionOffset& t) {
      t.setTerminator(uint32_t(style.getLeaderType()));
      t.setChainType(uint32_t(style.getLeaderChainType()));
      t.setElbow(style.getLeaderElbowFlag());
      t.setAlignment(uint32_t(style.getLeaderAlignment()));
      t.setFlag11(style.getLeaderBit12Flag());
      return true;
    });
  }

  void all() {
    // Comes first because `geometry()` and `tolerance()` read the text sizes back from the
    // dimension.
    text();
    points();
    format();
    geometry();
    settings();
    flags();
    tools();
    options();
    kindSettings();
  }
};

}  // namespace

uint32_t OdDgDimension::getDimStyleEntryId() const {
  // 0 stands for no style: without a database, without a handle, or when the element can't be
  // opened. A handle that leads to another kind of element throws instead.
  if (!database() || !dimStyleHandle_) return 0;
  const OdDgElementPtr e = database()->getElementId(dimStyleHandle_).openElement();
  if (e && !e->isKindOf(OdDgDimStyleTableRecord::rxClass())) throw OdError(eNotThatKindOfClass);
  return e ? static_cast<OdDgDimStyleTableRecord&>(*e).getEntryId() : 0;
}

void OdDgDimension::setDimStyleEntryId(uint32_t entryId) {
  prepareWrite();
  if (!database()) return;
  const OdDgElementId id = database()->getDimStyleTable()->getRecordIdByEntryId(entryId);
  // An unknown id other than 0 changes nothing, so the former style stays. 0 takes the style away,
  // unless the table has a record with that very id.
  if (!id.isNull() || !entryId) setDimStyleHandle(id.isNull() ? 0 : id.getHandle());
}

// Answers false, with the dimension untouched, when there is no database or no style with this id.
bool OdDgDimension::applyDimStyle(uint32_t entryId) {
  const auto style =
      database()
          ? OdDgDimStyleTableRecord::cast(database()->getDimStyleTable()->openRecord(entryId))
          : nullptr;
  if (style) applyDimStyle(*style);
  return style;
}

void OdDgDimension::applyDimStyle(const OdDgDimStyleTableRecord& style) {
  setDimStyleHandle(style.elementId().getHandle());
  // Comes before the transfer, which starts from the text settings of the dimension and overrides
  // only some of them.
  setTextStyleEntryId(style.getTextStyleEntryId());
  const auto info = style.findLinkage<OdDgDimensionInfoLinkage>();
  OdDgModelPtr model = odDgModelOf(*this);
  // Without an owner, the active model is tried first and then the default one. If no model is
  // found, the scale for stored lengths is used below.
  if (ownerId().isNull())  // one that is still to come into a model
    for (OdDgElementId id : {database()->getActiveModelId(), database()->getDefaultModelId()})
      if (!model) model = id.open<OdDgModel>();
  StyleTransfer{*this, style, model ? style.uorsPerUnitOf(*model) : uorsPerStoredLength(),
                info ? info : odNew<OdDgDimensionInfoLinkage>()}
      .all();
}
