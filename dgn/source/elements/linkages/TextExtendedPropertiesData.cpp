/*
 * Reads and writes the extended text properties as a record of optional parts. The flags come
 * first and tell which parts follow, so a value whose flag is off is neither written nor looked
 * for. load() takes the record from an element's linkages and save() puts it back; both end in
 * fields(), so the order of the lines there is the layout of the record.
 */
#include "dgn/source/elements/linkages/TextExtendedPropertiesData.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

void TextExtendedPropertiesData::fields(OdDgFiler& f) {
  f.u16(flags);
  f.u16(secondWord);
  f.u32(extFlags);
  if (has(kAbsoluteSpacing) || has(kFixedWidthSpacing) || has(kSpacingFactor))
    f.real(characterSpacing);
  if (has(kSlanted)) f.real(slant);
  if (has(kUnderline)) f.real(underlineOffset);
  if (has(kOffset)) f.real(offset.x), f.real(offset.y);
  if (has(kCodePage)) f.u32(codePage);
  if (has(kBigFont)) f.u32(bigFont);
  if (has(kBackground)) {
    f.u32(backgroundBorder.color);
    f.u32(backgroundBorder.lineStyle);
    f.u32(backgroundBorder.lineWeight);
    f.real(backgroundPaddingX);
    f.real(backgroundPaddingY);
    f.u32(backgroundFillColor);
  }
  if (has(kOverline)) f.real(overlineOffset);
  if (has(kTextStyle)) f.u32(textStyleId);
  auto colorFirst = [&f](SymbologyRecord& s) {
    f.u32(s.color), f.u32(s.lineStyle), f.u32(s.lineWeight);
  };
  if (has(kUnderlineStyle)) colorFirst(underline);
  if (has(kOverlineStyle)) colorFirst(overline);
  if (has(kExtLength)) f.real(extLength);
  if (has(kStyleOverrides)) f.u64(styleOverrides);
  if (has(kColor)) f.u32(color);
}

void TextExtendedPropertiesData::references(OdDgReferenceVisitor& v) {
  const auto symbology = [&v](SymbologyRecord& s) { v.lineStyle(s.lineStyle), v.color(s.color); };
  if (has(kBigFont)) v.font(bigFont);
  if (has(kTextStyle)) v.textStyle(textStyleId);
  if (has(kColor)) v.color(color);
  if (has(kUnderlineStyle)) symbology(underline);
  if (has(kOverlineStyle)) symbology(overline);
  if (has(kBackground)) symbology(backgroundBorder), v.color(backgroundFillColor);
}

void TextExtendedPropertiesData::scaleXY(double along, double across) {
  if (!(along > 0 && across > 0)) return;
  // A factor has no unit and stays as it is; a spacing of 2 as a length becomes 6 when the text
  // grows to 3 times its size.
  if (!has(kSpacingFactor)) characterSpacing *= along;
  backgroundPaddingX *= along;
  offset.x *= along;
  for (double* v : {&backgroundPaddingY, &underlineOffset, &overlineOffset, &offset.y, &extLength})
    *v *= across;
}

void TextExtendedPropertiesData::read(OdByteReader record) {
  *this = {};
  try {
    OdDgFiler f(record);
    // Each value is stored as soon as it is read, so after an error the earlier ones remain and
    // the others keep their defaults.
    fields(f);
  } catch (const OdError&) {
  }
  slant = normalizeAngle(slant);
}

bool TextExtendedPropertiesData::load(const LinkageMap& from) {
  *this = {};
  const auto [first, last] = from.equalRange(kPrimaryId);
  if (first == last) return false;
  read(from.all()[first].payload());
  return true;
}

void TextExtendedPropertiesData::save(LinkageMap& to) {
  const auto [first, last] = to.equalRange(kPrimaryId);
  // This has to come before the test for emptiness: overrides alone, without their flag, would
  // otherwise get the linkage erased.
  if (styleOverrides) set(kStyleOverrides, true);
  if (!flags && !extFlags) {
    to.erase(first, last);
    return;
  }
  OdByteWriter out;
  OdDgFiler f(out);
  fields(f);
  // Of several linkages with this id only the first is replaced, the one that load() reads.
  if (first == last)
    to.insert(kPrimaryId, out.bytes);
  else
    to.replace(first, out.bytes);
}
