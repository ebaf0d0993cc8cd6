/*
 * Keeps a text style's entry id and settings and stores them compactly: a mask, then the values
 * whose bits are set. When writing, presenceMask picks the settings that differ from the usual;
 * fields then visits them through eachSetting in both directions, which keeps mask and values in
 * step. Settings copied from a style pass through setSettings, which first drops what isn't kept
 * here.
 */
#include "dgn/source/xattributes/OdDgTextStyleDataXAttribute.h"

#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/TextStyleSettings.h"

ODRX_DEFINE(OdDgTextStyleDataXAttribute)

namespace {
// Bits of the mask that don't mean here what they mean for a text style.
constexpr int kWord3Bit = 9, kParentBit = 26, kOverridesBit = 28;
constexpr uint16_t kDirectionBits = 0x3E;
constexpr uint32_t kTextFlagBits = 0xFFFF;

struct Justification {
  int32_t plain, atMargin;
};
constexpr Justification kJustifications[] = {{0, 3}, {1, 4}, {2, 5}, {12, 9}, {13, 10}, {14, 11}};
}  // namespace

OdDgTextStyleDataXAttribute::OdDgTextStyleDataXAttribute() {
  settings_.backgroundBorder = settings_.underline = settings_.overline = {0, 0, 0};
}

void OdDgTextStyleDataXAttribute::setSettings(const TextStyleData& settings) {
  settings_ = settings;
  settings_.parentTextStyleEntryId = 0;
  settings_.overrideFlags = 0;
  settings_.reservedDoubleA = 0;
  settings_.textDirection &= kDirectionBits;
  settings_.textFlags &= kTextFlagBits;
  // The copied flags may hold both scripts. Setting subscript once more clears superscript, so
  // subscript wins.
  if (getTextFlag(TextStyleData::kSubscript)) setTextFlag(TextStyleData::kSubscript, true);
}

void OdDgTextStyleDataXAttribute::setFromTextStyle(const OdDgTextStyleTableRecord* style) {
  if (!style) return;
  // Full justification belongs to the text and not to the style; it is saved here because
  // setSettings overwrites the flags.
  const bool fullJustification = getTextFlag(TextStyleData::kFullJustification);
  entryId_ = style->getEntryId();
  setSettings(style->getSettings());
  setTextFlag(TextStyleData::kFullJustification, fullJustification);
}

void OdDgTextStyleDataXAttribute::setTextFlag(TextStyleData::TextFlag flag, bool on) {
  constexpr uint32_t kScripts = TextStyleData::kSuperscript | TextStyleData::kSubscript;
  // Turning on either script clears both first; turning one off clears that one alone.
  settings_.textFlags &= ~(on && flag & kScripts ? kScripts : uint32_t(flag));
  if (on) settings_.textFlags |= flag & kTextFlagBits;
}

bool OdDgTextStyleDataXAttribute::getStyleCodeFlag() const {
  for (const Justification& j : kJustifications)
    if (j.atMargin == getStyleCode()) return true;
  return false;
}

void OdDgTextStyleDataXAttribute::setStyleCodeFlag(bool atMargin) {
  // Code 12 becomes 9 at a margin and 9 becomes 12 away from it. No code occurs twice in the
  // table, so a later row can't change the result again; codes outside it stay.
  for (const Justification& j : kJustifications)
    if (j.plain == getStyleCode() || j.atMargin == getStyleCode())
      setStyleCode(atMargin ? j.atMargin : j.plain);
}

uint32_t OdDgTextStyleDataXAttribute::presenceMask() {
  uint32_t mask = word3_ ? 1u << kWord3Bit : 0;
  eachSetting(settings_, [&](int bit, const auto& value) {
    if (!isUsualSetting(value)) mask |= 1u << bit;
  });
  return mask;
}

void OdDgTextStyleDataXAttribute::fields(OdDgFiler& f) {
  const uint64_t start = f.tell();
  uint32_t mask = presenceMask();
  f.u32(entryId_);
  // Without settings the entry id stands alone, so a reader that finds nothing behind it is done.
  if (f.reading() ? !f.left() : !mask) return;
  f.u32(mask);
  f.constant<uint32_t>(0);
  eachSetting(settings_, [&](int bit, auto& value) {
    // The parent and override bits carry no value here. Taking bytes for them would shift the
    // values that follow.
    if (!(mask >> bit & 1) || bit == kParentBit || bit == kOverridesBit) return;
    bit == kWord3Bit ? f.u32(word3_) : settingField(f, value);
  });
  // Writing pads to a multiple of 8: from start 0 to position 20, the unsigned difference leaves 4
  // modulo 8, so 4 zeros follow.
  if (f.reading())
    settings_.textFlags &= kTextFlagBits;
  else
    f.out().zeros((start - f.tell()) % 8);
}
