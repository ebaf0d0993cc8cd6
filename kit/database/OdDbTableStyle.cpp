/*
 * Writes the table style "Standard" field by field in the order that DWG files want, with nearly
 * all values fixed and just the text style, margin and two text heights taken from the object.
 * There are two layouts: fields() writes that of 2010 and later, with cellFields() for the part
 * that repeats, and hands older versions to fieldsBefore2010(). The order of the calls is the
 * format, so a field that is moved, added or dropped shifts all that follow. Values pass through
 * local variables because the field calls take references, which they fill when reading.
 */
#include "kit/database/OdDbTableStyle.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbTableStyle)

namespace {

constexpr OdDbFields::Int kLong = OdDbFields::kBitInt32;
constexpr int kTopLeft = 1, kTopCenter = 2, kMiddleCenter = 5;
constexpr int kGeneral = 512;  // values of any kind
constexpr int kMergeAll = 0x8000;

void colorField(OdDbFields& f, OdCmColor color) { f.color(62, color); }
void refField(OdDbFields& f, OdDbObjectId id, OdDbFields::Ref kind = OdDbFields::kHardPointer) {
  f.ref(0, id, kind);
}
void textField(OdDbFields& f, const char* text) {
  OdString s(text);
  f.text(0, s);
}

}  // namespace

// For DXF the plain base class is named in place of this one, which keeps the style out of such
// files.
const OdRxClass* OdDbTableStyle::saveAs(const OdDbFields& f) const {
  return f.dxf() ? OdDbObject::rxClass() : rxClass();
}

void OdDbTableStyle::fields(OdDbFields& f) {
  if (!f.since(OdDb::kR2010)) return fieldsBefore2010(f);
  constexpr int kBorders = 6, kTable = 4, kLabel = 1, kData = 2;
  f.constant(0, 0, OdDbFields::kByte);
  textField(f, "Standard");
  f.constant(0, 0, kLong);
  f.constant(0, 101, kLong);
  refField(f, {}, OdDbFields::kHardOwner);
  // The cells of the table as a whole: no text style and no borders, so cellFields() ends after a
  // border count of 0.
  cellFields(f, {"Table", 0.18, kTopLeft, 0}, {}, 0);
  f.constant(0, kTable, kLong);
  f.constant(0, kData, kLong);
  textField(f, "Table");
  // The place in this array gives the number, 1 for the title to 3 for the data, and the test for
  // i == 2 below picks the data row by it. A change of order must change that test too.
  const Cells rows[] = {{"_TITLE", titleHeight, kMiddleCenter, kMergeAll},
                        {"_HEADER", textHeight, kMiddleCenter, 0},
                        {"_DATA", textHeight, kTopCenter, 0}};
  f.constant(0, int64_t(std::size(rows)), kLong);
  for (int i = 0; i < int(std::size(rows)); ++i) {
    f.constant(0, i + 1, kLong);
    cellFields(f, rows[i], textStyle, kBorders);
    f.constant(0, i + 1, kLong);
    f.constant(0, i == 2 ? kData : kLabel, kLong);
    textField(f, rows[i].name);
  }
}

// Writes one set of cell settings; fields() calls it for the table and then for each of the three
// kinds of row.
void OdDbTableStyle::cellFields(OdDbFields& f, const Cells& cells, OdDbObjectId style,
                                int borders) {
  constexpr int kOfTable = 5;
  f.constant(0, kOfTable, kLong);
  f.constant(0, 1);  // data follow
  f.constant(0, 0, kLong);
  f.constant(0, cells.merging, kLong);
  colorField(f, OdCmColor(OdCmColor::kNone));
  f.constant(0, 1, kLong);  // the layout
  f.constant(0, 0, kLong);
  f.constant(0, 0, kLong);
  f.constant(0, kGeneral, kLong);
  f.constant(0, 0, kLong);
  textField(f, "");
  double rotation = 0, scale = 1, height = cells.height, gap = 0.18, lineSpacing = 0.045;
  f.real(0, rotation);
  f.real(0, scale);
  f.constant(0, cells.alignment, kLong);
  colorField(f, OdCmColor(OdCmColor::kByBlock));
  refField(f, style);
  f.real(0, height);
  f.constant(0, 1);  // margins follow
  // The one margin serves all four sides; the two gaps after it complete the group of six values.
  for (int i = 0; i < 4; ++i) f.real(0, margin);
  f.real(0, gap);
  f.real(0, gap);
  f.constant(0, borders, kLong);
  for (int i = 0; i < borders; ++i) {
    // Each border is named by a bit of its own: 1, 2, 4, 8, 16 and 32 for the six.
    f.constant(0, 1 << i, kLong);
    f.constant(0, 0, kLong);
    f.constant(0, 1, kLong);  // a single line
    colorField(f, OdCmColor(OdCmColor::kByBlock));
    f.constant(0, OdDb::kLnWtByBlock, kLong);
    refField(f, {});
    f.constant(0, 0, kLong);  // visible
    f.real(0, lineSpacing);
  }
}

// The older layout has the data row first, then title and header, and doesn't write the merging of
// Cells, which is why it is 0 here.
void OdDbTableStyle::fieldsBefore2010(OdDbFields& f) {
  textField(f, "Standard");
  f.constant(70, 0);
  f.constant(71, 0);
  f.real(40, margin);
  f.real(41, margin);
  f.unusedFlag();
  f.unusedFlag();
  for (const Cells& cells :
       {Cells{"_DATA", textHeight, kTopCenter, 0}, Cells{"_TITLE", titleHeight, kMiddleCenter, 0},
        Cells{"_HEADER", textHeight, kMiddleCenter, 0}}) {
    double height = cells.height;
    refField(f, textStyle);
    f.real(140, height);
    f.constant(170, cells.alignment);
    colorField(f, OdCmColor(OdCmColor::kByBlock));
    colorField(f, OdCmColor::index(7));
    f.unusedFlag();  // no background
    for (int border = 0; border < 6; ++border) {
      f.constant(0, OdDb::kLnWtByBlock);
      // Here 1 means visible, whereas cellFields() writes 0 for it.
      f.constant(0, 1, OdDbFields::kBit);  // visible
      colorField(f, OdCmColor(OdCmColor::kByBlock));
    }
    // Files before 2007 have no kind of value for the cells, so the row ends here.
    if (!f.since(OdDb::kR2007)) continue;
    f.constant(90, kGeneral, kLong);
    f.constant(91, 0, kLong);
    textField(f, "");
  }
}
