/*
 * Moves the records of the symbol tables between memory and DXF or DWG files. One fields() per
 * record serves both directions: a call on f either stores the member it is given or fills it, so
 * the sequence of calls is the layout of the file and can't be rearranged freely. Where formats or
 * releases differ, f.dxf(), f.dwg() and f.since() choose the branch, and values that a file packs
 * differently pass through a local number that is unpacked when reading. Layers and text styles
 * also keep some properties in extended data, which their accessors build and search.
 */
#include "kit/database/OdDbRecords.h"

#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbDatabase.h"

ODRX_DEFINE(OdDbLayerTableRecord)
ODRX_DEFINE(OdDbTextStyleTableRecord)
ODRX_DEFINE(OdDbLinetypeTableRecord)
ODRX_DEFINE(OdDbDimStyleTableRecord)
ODRX_DEFINE(OdDbRegAppTableRecord)
ODRX_DEFINE(OdDbUCSTableRecord)
ODRX_DEFINE(OdDbAbstractViewTableRecord)
ODRX_DEFINE(OdDbViewTableRecord)
ODRX_DEFINE(OdDbViewportTableRecord)

// --- layers

OdDbObjectId OdDbLayerTableRecord::linetypeObjectId() const {
  // Without a database there is nowhere to look Continuous up, so the null id is returned as it
  // is.
  return linetype_ || !database() ? linetype_ : database()->getLinetypeContinuousId();
}

static constexpr const char* kLayerDescription = "AcAecLayerStandard";

OdString OdDbLayerTableRecord::description() const {
  const OdResBufPtr chain = xData(kLayerDescription);
  // With nothing behind the application's name, the last item is the name itself, whose type is
  // 1001; the test for 1000 below then gives an empty description.
  OdResBufPtr last =
      chain ? chain->last() : nullptr;  // the data are two texts, the second one counts
  return last && last->restype() == 1000 ? last->getString() : OdString();
}

// The layer must already belong to a database, because the application that the data are filed
// under is asked for there first.
void OdDbLayerTableRecord::setDescription(const OdString& description) {
  database()->getRegisteredApp(kLayerDescription);
  OdResBufPtr chain = OdResBuf::make(1001, kLayerDescription);
  // The empty text takes the first place, so that the description is the second one. An empty
  // description leaves just the application's name, which description() reads as none.
  if (!description.isEmpty())
    chain->setNext(OdResBuf::make(1000, ""))->setNext(OdResBuf::make(1000, description));
  setXData(chain);
}

static constexpr const char* kLayerTransparency = "AcCmTransparency";

// Gives 0 both when the layer has no such data and when the item behind the name isn't a 1071. The
// value travels as a signed number, and the cast brings the unsigned one back.
uint32_t OdDbLayerTableRecord::transparency() const {
  const OdResBufPtr chain = xData(kLayerTransparency);
  const OdResBufPtr value = chain ? chain->next() : nullptr;
  return value && value->restype() == 1071 ? uint32_t(value->getInt()) : 0;
}

void OdDbLayerTableRecord::setTransparency(uint32_t transparency) {
  database()->getRegisteredApp(kLayerTransparency);
  const OdResBufPtr chain = OdResBuf::make(1001, kLayerTransparency);
  // Zero is expressed by leaving the value out, which transparency() turns into 0 again.
  if (transparency) chain->setNext(OdResBuf::make(1071, int(transparency)));
  setXData(chain);
}

void OdDbLayerTableRecord::fields(OdDbFields& f) {
  // Writing needs references that the file can resolve, so a plot style or line type that f
  // doesn't hold gives way to the drawing's default. This changes the record itself, not just what
  // is written.
  if (!f.reading() && !f.holds(plotStyle_)) plotStyle_ = f.database()->getPlotStyleNormalId();
  if (!f.reading() && !f.holds(linetype_)) linetype_ = f.database()->getLinetypeContinuousId();
  if (f.dxf()) {
    nameFields(f, "AcDbLayerTableRecord", {{&frozen_, 1}, {&frozenInNew_, 2}, {&locked_, 4}});
    // DXF has no field for a layer that is off; the sign of its colour says so. Colour 5 is
    // written as -5 when off, and reading -5 gives back colour 5 with off_ set.
    int index = off_ ? -color_.colorIndex() : color_.colorIndex();
    f.int16(62, index);
    if (f.reading()) {
      off_ = index < 0;
      // Indices 0 and 256 and anything beyond don't name a colour of their own, so they become 7.
      // The sign has been used for off_ by now, hence the absolute value.
      const bool isColor = index != 0 && std::abs(index) < 256;  // a layer can't have a layer's
      color_ = OdCmColor::index(isColor ? std::abs(index) : 7);
    }
    // Must come after the index has set color_, which would otherwise overwrite what is read here.
    f.trueColor(62, color_);
    f.record(6, linetype_, OdDbFields::kLinetypes);
    // When reading, these are accepted whatever release the file claims; when writing, they go
    // only to releases that know them.
    if (f.reading() || f.since(OdDb::kR2000)) {
      f.flag(290, plottable_, 1);
      f.int16(370, lineWeight_);
      // The way through the index and back turns a weight that isn't in the table into one that
      // is.
      if (f.reading()) lineWeight_ = OdDb::lineWeightAt(OdDb::lineWeightIndex(lineWeight_));
      f.ref(390, plotStyle_, OdDbFields::kHardPointer);
    }
    if (f.since(OdDb::kR2007)) f.ref(347, material_, OdDbFields::kHardPointer);
    return;
  }
  nameFields(f, nullptr);
  if (f.since(OdDb::kR2000)) {
    // Five switches fill bits 0 to 4 and the index of the line weight the five bits above. A
    // frozen, plottable layer with weight index 5 gives 1 + 16 + 160 = 177, and 177 >> 5 & 31 is 5
    // again.
    int packed = frozen_ | off_ << 1 | frozenInNew_ << 2 | locked_ << 3 | plottable_ << 4 |
                 OdDb::lineWeightIndex(lineWeight_) << 5;
    f.int16(0, packed);
    if (f.reading()) {
      frozen_ = packed & 1;
      off_ = packed & 2;
      frozenInNew_ = packed & 4;
      locked_ = packed & 8;
      plottable_ = packed & 16;
      lineWeight_ = OdDb::lineWeightAt(packed >> 5 & 31);
    }
  } else {
    f.flag(0, frozen_);
    f.flag(0, off_);
    f.flag(0, frozenInNew_);
    f.flag(0, locked_);
  }
  if (f.since(OdDb::kR2004)) {
    f.color(62, color_);
  } else {
    // As in DXF files, a layer may be off by the sign of its colour.
    int index = off_ && !f.since(OdDb::kR2000) ? -color_.colorIndex() : color_.colorIndex();
    f.int16(62, index);
    // A layer that its flag has already turned off stays off, whatever the sign of the colour; a
    // negative index can only add to that.
    off_ = off_ || index < 0;
    if (f.reading()) color_ = OdCmColor::index(std::abs(index));
  }
  // The references come last and in this order, the line type behind plot style and material,
  // while DXF has the line type before them.
  if (f.since(OdDb::kR2000)) f.ref(390, plotStyle_, OdDbFields::kHardPointer);
  if (f.since(OdDb::kR2007)) f.ref(347, material_, OdDbFields::kHardPointer);
  f.ref(6, linetype_, OdDbFields::kHardPointer);
  if (f.since(OdDb::kR2013)) f.ref(348, visualStyle_, OdDbFields::kHardPointer);
}

// --- text styles

static constexpr int kBold = 0x2000000, kItalic = 0x1000000;

// font() would go on reporting the old typeface if its data stayed, so they are replaced by the
// bare application name. Styles without such data are left alone.
void OdDbTextStyleTableRecord::setFileName(const OdString& name) {
  fileName_ = name;
  if (xData("ACAD")) setXData(OdResBuf::make(1001, "ACAD"));
}

// Walks the whole chain, so a later item of the same type wins over an earlier one. Without data
// the result is a Font with an empty typeface.
OdDbTextStyleTableRecord::Font OdDbTextStyleTableRecord::font() const {
  Font font;
  for (OdResBufPtr item = xData("ACAD"); item; item = item->next()) {
    if (item->restype() == 1000) font.typeface = item->getString();
    if (item->restype() != 1071) continue;
    // One number holds both switches and two bytes: 0x1000122 means italic, charset 1 and
    // pitchAndFamily 0x22, that is 34.
    const int bits = item->getInt();
    font.bold = bits & kBold;
    font.italic = bits & kItalic;
    font.charset = bits >> 8 & 255;
    font.pitchAndFamily = bits & 255;
  }
  return font;
}

// An empty typeface clears the font: bold, italic and the two bytes aren't stored without a name
// to go with them.
void OdDbTextStyleTableRecord::setFont(const Font& font) {
  OdResBufPtr chain = OdResBuf::make(1001, "ACAD");
  if (!font.typeface.isEmpty()) {
    // Each byte is masked before it is put in place, so a value above 255 can't spill into its
    // neighbour or the switches.
    const int bits = (font.bold ? kBold : 0) | (font.italic ? kItalic : 0) |
                     (font.charset & 255) << 8 | (font.pitchAndFamily & 255);
    chain->setNext(OdResBuf::make(1000, font.typeface))->setNext(OdResBuf::make(1071, bits));
  }
  setXData(chain);
}

// Most programs find a typeface by its file, and each of its forms has one.
static OdString fontFileOf(const OdDbTextStyleTableRecord::Font& font) {
  if (font.typeface.isEmpty()) return "txt";
  static constexpr struct {
    const char *typeface, *file;
    const char* forms[4] = {"", "", "", ""};  // plain, bold, italic, both
  } kFiles[] = {{"Arial", "arial", {"", "bd", "i", "bi"}},
                {"Arial Black", "ariblk"},
                {"Arial Narrow", "arialn", {"", "b", "i", "bi"}},
                {"Arial Unicode MS", "arialuni"},
                {"Calibri", "calibri", {"", "b", "i", "z"}},
                {"Century Gothic", "gothic", {"", "b", "i", "bi"}},
                {"Comic Sans MS", "comic", {"", "bd", "i", "z"}},
                {"Courier New", "cour", {"", "bd", "i", "bi"}},
                {"Lucida Console", "lucon"},
                {"Microsoft Sans Serif", "micross"},
                {"Segoe UI", "segoeui", {"", "b", "i", "z"}},
                {"Tahoma", "tahoma", {"", "bd", "", "bd"}},
                {"Times New Roman", "times", {"", "bd", "i", "bi"}},
                {"Trebuchet MS", "trebuc", {"", "bd", "it", "bi"}},
                {"Verdana", "verdana", {"", "b", "i", "z"}},
                {"Wingdings", "wingding"}};
  // The two switches make an index from 0 to 3 into the forms. Arial in bold and italic has index
  // 3, hence "arialbi.ttf"; italic Tahoma has an empty form and falls back on "tahoma.ttf".
  for (const auto& f : kFiles)
    if (odEqualNoCase(font.typeface, f.typeface))
      return OdString(f.file) + f.forms[font.bold + 2 * font.italic] + ".ttf";
  // For a typeface outside the table the name itself is tried in lower case, without regard to
  // bold or italic.
  return font.typeface.toLower() + ".ttf";
}

void OdDbTextStyleTableRecord::fields(OdDbFields& f) {
  // DXF keeps these two switches as bits 1 and 4 of the record's flags, DWG as separate flags
  // below. An empty file name is replaced only in what is written; fileName_ stays empty, so a
  // later change of font still decides the file.
  nameFields(f, "AcDbTextStyleTableRecord", {{&shapeFile_, 1}, {&vertical_, 4}});
  if (f.dwg()) {
    f.flag(0, shapeFile_);
    f.flag(0, vertical_);
  }
  f.real(40, size_);
  f.real(41, widthFactor_);
  // Sends the factor just read through the setter, which turns zero or a negative number into 1.
  if (f.reading()) setXScale(widthFactor_);
  f.angle(50, oblique_);
  f.byte(71, generation_);
  f.real(42, priorSize_);
  // No style can do without a file, and releases before R13 know no typefaces.
  if (OdString usual = fontFileOf(f.since(OdDb::kR13) ? font() : Font());
      !f.reading() && fileName_.isEmpty() && !shapeFile_)
    f.text(3, usual);
  else
    f.text(3, fileName_);
  f.text(4, bigFont_);
}

// --- line types

void OdDbLinetypeTableRecord::fields(OdDbFields& f) {
  nameFields(f, "AcDbLinetypeTableRecord");
  f.text(3, comments_);
  if (f.dxf()) {
    f.constant(72, 'A');
    int64_t n = int64_t(dashes_.size());
    f.int16(73, n);
    f.real(40, patternLength_);
    // The counts of DXF files are only hints.
    f.listItems(49, OdDbFields::kAnyCount, dashes_, [&](Dash& d) {
      f.real(49, d.length);
      // Older releases know dashes by their length alone, so nothing further may be written or
      // expected for them.
      if (!f.since(OdDb::kR13)) return;
      f.int16(74, d.flags);
      // Only dashes with a text (2) or a shape (4) have the values that follow.
      if (!(d.flags & 6)) return;
      f.int16(75, d.shapeNumber);
      f.ref(340, d.style, OdDbFields::kHardPointer);
      f.real(46, d.scale);
      f.angle(50, d.rotation);
      f.real(44, d.offset.x);
      f.real(45, d.offset.y);
      if (d.flags & 2) f.text(9, d.text);
    });
    return;
  }
  // Texts of dashes lie in one area behind them, found by the shape number as offset.
  f.real(40, patternLength_);
  f.constant(72, 'A', OdDbFields::kByte);
  int64_t n = int64_t(dashes_.size());
  f.byte(73, n);
  OdBinaryData area;
  const bool wide = f.since(OdDb::kR2007);
  // Appends the text with a closing zero and notes where it starts. Of the narrow texts "GAS" and
  // "HW" the first starts at 0 and takes four bytes, so the second starts at 4; in wide form it
  // would start at 8.
  auto putText = [&](Dash& d) {
    if (!(d.flags & 2)) return;
    d.shapeNumber = area.size();
    if (wide) {
      // Runs one step past the end to add the closing zero; each unit goes in with its low byte
      // first.
      for (int i = 0; i <= d.text.size(); ++i) {
        const ushort unit = i < d.text.size() ? d.text[i].unicode() : 0;
        area.append(uint8_t(unit));
        area.append(uint8_t(unit >> 8));
      }
    } else {
      for (char c : odEncode(d.text, f.database()->codePage()) + '\0') area.append(uint8_t(c));
    }
  };
  // The offsets must be known before the dashes are written, because they go out as shape numbers
  // ahead of the area itself.
  if (!f.reading()) {
    for (Dash& d : dashes_) putText(d);
  }
  bool hasText = false;
  f.listItems(0, n, dashes_, [&](Dash& d) {
    f.real(49, d.length);
    f.int16(75, d.shapeNumber);
    f.rawReal(44, d.offset.x);
    f.rawReal(45, d.offset.y);
    f.real(46, d.scale);
    f.real(50, d.rotation);
    f.int16(74, d.flags);
    // Gathered while the dashes pass, since the size of the area behind them depends on it, in
    // reading as in writing.
    hasText = hasText || d.flags & 2;
  });
  // 256 bytes always before 2007, 512 only when there is text since.
  const int size = wide ? hasText ? 512 : 0 : 256;
  // The format wants exactly this many bytes, so shorter texts are filled up with zeros.
  if (!f.reading()) area.resize(size, 0);
  f.fixedBytes(size, area);
  for (Dash& d : dashes_) {
    f.ref(340, d.style, OdDbFields::kHardPointer);
    // The style references are walked in both directions, but texts are taken out of the area only
    // when reading. An offset outside the area leaves the dash without a text.
    if (!f.reading() || !(d.flags & 2) || d.shapeNumber < 0 || d.shapeNumber >= size) continue;
    const uint8_t* text = area.getPtr() + d.shapeNumber;
    // Bounds the search for the closing zero, which a file may lack.
    const int left = size - d.shapeNumber;
    if (wide) {
      d.text.clear();
      for (int i = 0; i + 1 < left && (text[i] || text[i + 1]); i += 2)
        d.text += QChar(text[i] | text[i + 1] << 8);
    } else {
      d.text = odDecode(reinterpret_cast<const char*>(text),
                        qstrnlen(reinterpret_cast<const char*>(text), uint(left)),
                        f.database()->codePage());
    }
    // The offset meant something only within the area, so it doesn't stay behind as a shape
    // number.
    d.shapeNumber = 0;
  }
}

// --- dimension styles

// 4 and 5 say how a text moves that doesn't fit.
int odDbOldDimFit(const OdDbDimVars& v) { return v.DIMTMOVE ? v.DIMTMOVE + 3 : v.DIMATFIT; }

// One number can't hold both variables at once. DIMATFIT 1 with DIMTMOVE 1 is written as 4 and
// comes back as DIMATFIT 3 with DIMTMOVE 1; with DIMTMOVE 0, DIMATFIT survives as it is.
void odDbSetOldDimFit(OdDbDimVars& v, int fit) {
  v.DIMTMOVE = fit > 3 ? fit - 3 : 0;
  v.DIMATFIT = std::min(fit, 3);
}

void odDbDimFitField(OdDbFields& f, int code, OdDbDimVars& v) {
  int fit = odDbOldDimFit(v);
  f.byte(code, fit);
  // Unpacking after a write would lose what the single number can't express, so the variables
  // change only when reading.
  if (f.reading()) odDbSetOldDimFit(v, fit);
}

// 6 and 7 are 4 and 5 with fractions that don't stack.
constexpr int kNotStacked = 2;

int odDbOldDimUnit(const OdDbDimVars& v) {
  // DIMFRAC matters for units 4 and 5 alone. As 6 and 7 are taken by their variants, unit 6 moves
  // to 8.
  const bool hasFractions = v.DIMLUNIT == 4 || v.DIMLUNIT == 5;
  return v.DIMLUNIT == 6 ? 8 : v.DIMLUNIT + (hasFractions && v.DIMFRAC == kNotStacked ? 2 : 0);
}

// Undoes the packing: 7 gives DIMLUNIT 5 with DIMFRAC 2, and 8 gives DIMLUNIT 6. A DIMFRAC of 1
// isn't kept by the old number and returns as 0.
void odDbSetOldDimUnit(OdDbDimVars& v, int unit) {
  v.DIMFRAC = unit == 6 || unit == 7 ? kNotStacked : 0;
  v.DIMLUNIT = unit == 8 ? 6 : unit > 5 ? unit - 2 : unit;
}

void odDbDimUnitField(OdDbFields& f, int code, OdDbDimVars& v) {
  int unit = odDbOldDimUnit(v);
  f.int16(code, unit);
  if (f.reading()) odDbSetOldDimUnit(v, unit);
}

// DWG files before 2000 have an order of their own, and name the arrow blocks.
static void oldDimVarFields(OdDbFields& f, OdDbDimVars& v) {
  for (bool* x : {&v.DIMTOL, &v.DIMLIM, &v.DIMTIH, &v.DIMTOH, &v.DIMSE1, &v.DIMSE2, &v.DIMALT,
                  &v.DIMTOFL, &v.DIMSAH, &v.DIMTIX, &v.DIMSOXD})
    f.flag(0, *x);
  // The variables are told apart by position alone, so their order here and in the lists is the
  // format.
  f.byte(0, v.DIMALTD);
  f.byte(0, v.DIMZIN);
  f.flag(0, v.DIMSD1);
  f.flag(0, v.DIMSD2);
  f.byte(0, v.DIMTOLJ);
  f.byte(0, v.DIMJUST);
  odDbDimFitField(f, 0, v);
  f.flag(0, v.DIMUPT);
  for (int* x : {&v.DIMTZIN, &v.DIMALTZ, &v.DIMALTTZ, &v.DIMTAD}) f.byte(0, *x);
  odDbDimUnitField(f, 0, v);
  for (int* x : {&v.DIMAUNIT, &v.DIMDEC, &v.DIMTDEC, &v.DIMALTU, &v.DIMALTTD}) f.int16(0, *x);
  f.ref(0, v.DIMTXSTY, OdDbFields::kHardPointer);
  for (double* x : {&v.DIMSCALE, &v.DIMASZ, &v.DIMEXO, &v.DIMDLI, &v.DIMEXE, &v.DIMRND, &v.DIMDLE,
                    &v.DIMTP, &v.DIMTM, &v.DIMTXT, &v.DIMCEN, &v.DIMTSZ, &v.DIMALTF, &v.DIMLFAC,
                    &v.DIMTVP, &v.DIMTFAC, &v.DIMGAP})
    f.real(0, *x);
  f.text(0, v.DIMPOST);
  f.text(0, v.DIMAPOST);
  for (OdDbObjectId* x : {&v.DIMBLK, &v.DIMBLK1, &v.DIMBLK2}) odDbArrowField(f, 0, *x);
  for (OdCmColor* x : {&v.DIMCLRD, &v.DIMCLRE, &v.DIMCLRT}) f.indexColor(0, *x);
}

void odDbDimVarFields(OdDbFields& f, OdDbDimVars& vars) {
  if (f.dwg() && !f.since(OdDb::kR2000)) return oldDimVarFields(f, vars);
  // The table gives each variable's first release, its DXF code and a pointer to the member, so a
  // header and a style can share this walk. Variables without a code are left out of DXF.
  for (const OdDbDimVar& v : odDbDimVars()) {
    if (!f.since(v.since) || (f.dxf() && !v.code)) continue;
    // Older DXF files have the arrows under 5, 6 and 7 instead of 342, 343 and 344: code 343 gives
    // 343 - 342 + 5 = 6.
    constexpr int kArrow = 342, kOldArrow = 5;  // and the two that follow
    if (f.dxf() && !f.since(OdDb::kR2000) && v.target == OdDbFields::kBlocks)
      odDbArrowField(f, v.code - kArrow + kOldArrow,
                     vars.*std::get<OdDbObjectId OdDbDimVars::*>(v.member));
    else
      std::visit([&](auto member) { odDbVarField(f, v.code, vars.*member); }, v.member);
  }
}

void OdDbDimStyleTableRecord::fields(OdDbFields& f) {
  if (!f.reading() && !f.holds(vars.DIMTXSTY))
    vars.DIMTXSTY = f.database()->getTextStyleStandardId();
  nameFields(f, "AcDbDimStyleTableRecord");
  // Before R13 a style says nothing of units.
  if (f.reading() && !f.since(OdDb::kR13))
    for (auto unit : {&OdDbDimVars::DIMLUNIT, &OdDbDimVars::DIMDEC, &OdDbDimVars::DIMAUNIT,
                      &OdDbDimVars::DIMADEC})
      vars.*unit = f.database()->header().*unit;
  odDbDimVarFields(f, vars);
  // These releases have the combined numbers in place of separate variables, so they are handled
  // after the walk through the table and, when reading, have the last word.
  if (f.dxf() && f.since(OdDb::kR13) && !f.since(OdDb::kR2000)) {
    odDbDimUnitField(f, 270, vars);
    odDbDimFitField(f, 287, vars);
  }
  // Leaders had no arrow of their own before 2000.
  if (f.reading() && !f.since(OdDb::kR2000)) vars.DIMLDRBLK = vars.DIMBLK;
  if (f.dwg() && !f.reading()) f.unusedFlag();
}

void OdDbRegAppTableRecord::fields(OdDbFields& f) {
  nameFields(f, "AcDbRegAppTableRecord");
  if (f.dwg()) {
    f.constant(0, 0, OdDbFields::kByte);
  }
}

// --- coordinate systems

void OdDbUCSTableRecord::fields(OdDbFields& f) {
  nameFields(f, "AcDbUCSTableRecord");
  f.point(10, origin);
  f.vector(11, xAxis);
  f.vector(12, yAxis);
  // Older releases end the record here.
  if (!f.since(OdDb::kR2000)) return;
  if (f.dxf()) {
    f.int16(79, orthographicType_);
    f.real(146, elevation_);
    f.ref(346, base_, OdDbFields::kHardPointer);
    f.listItems(71, OdDbFields::kAnyCount, origins_, [&](OrthographicOrigin& o) {
      f.int16(71, o.type);
      f.point(13, o.origin);
    });
    return;
  }
  // DWG has the elevation before the type and the base behind the list, and it alone carries
  // named_.
  f.real(146, elevation_);
  f.int16(79, orthographicType_);
  f.list(0, 71, origins_, [&](OrthographicOrigin& o) {
    f.int16(71, o.type);
    f.point(13, o.origin);
  });
  f.ref(346, base_, OdDbFields::kHardPointer);
  f.ref(0, named_, OdDbFields::kHardPointer);
}

// --- views

// The four switches that both formats keep as one number in DXF (71) and as bits in DWG.
static void viewModeFields(OdDbFields& f, int& mode) {
  if (f.dxf()) {
    f.int16(71, mode);
    return;
  }
  // The fourth flag has the opposite sense of bit 16. Mode 17 becomes the flags 1, 0, 0, 0, and
  // reading them gives 1 + 16 = 17; mode 0 sets only the fourth.
  bool perspective = mode & 1, front = mode & 2, back = mode & 4, frontAtEye = !(mode & 16);
  for (bool* bit : {&perspective, &front, &back, &frontAtEye}) f.flag(0, *bit);
  if (f.reading()) mode = perspective | front << 1 | back << 2 | !frontAtEye << 4;
}

void OdDbViewTableRecord::fields(OdDbFields& f) {
  nameFields(f, "AcDbViewTableRecord", {{&isPaperspaceView, 1}});
  f.real(40, height);
  // The width stands before the centre in DWG and behind it in DXF, hence the two tests around one
  // point.
  if (f.dwg()) f.real(41, width);
  f.rawPoint2d(10, centerPoint);
  if (f.dxf()) f.real(41, width);
  if (f.dxf()) {
    f.vector(11, viewDirection);
    f.point(12, target);
    lensFields(f);
    f.angle(50, viewTwist);
  } else {
    f.point(12, target);
    f.vector(11, viewDirection);
    f.real(50, viewTwist);
    lensFields(f);
  }
  viewModeFields(f, viewMode);
  if (f.since(OdDb::kR2000)) f.byte(281, renderMode);
  if (f.dwg() && f.since(OdDb::kR2007)) lightFields(f);
  if (f.dwg()) f.flag(0, isPaperspaceView);
  if (!f.since(OdDb::kR2000)) return;
  f.flag(72, hasUcs);
  // hasUcs has to be known by now, as it decides whether the axes here and the two references
  // further down are present at all.
  if (hasUcs) {
    ucsAxisFields(f);
    ucsHeightFields(f);
  }
  if (f.since(OdDb::kR2007)) {
    f.flag(73, cameraPlottable);
    f.ref(332, background, OdDbFields::kSoftPointer);
    f.ref(348, visualStyle, OdDbFields::kHardPointer);
    f.ref(361, sun, OdDbFields::kHardOwner);
  }
  if (hasUcs) {
    f.ref(346, baseUcs, OdDbFields::kHardPointer);
    f.ref(345, namedUcs, OdDbFields::kHardPointer);
  }
  if (f.since(OdDb::kR2007)) f.ref(334, liveSection, OdDbFields::kSoftPointer);
}

void OdDbViewportTableRecord::fields(OdDbFields& f) {
  nameFields(f, "AcDbViewportTableRecord");
  // Files don't hold width the same way: DXF has its ratio to the height, DWG the width itself.
  // Both branches work on this ratio, and 1 stands in when there is no height to divide by.
  double aspect = height != 0 ? width / height : 1;
  if (f.dxf()) {
    f.rawPoint2d(10, lowerLeft);
    f.rawPoint2d(11, upperRight);
    f.rawPoint2d(12, centerPoint);
    f.rawPoint2d(13, snapBase);
    f.rawPoint2d(14, snapIncrements);
    f.rawPoint2d(15, gridIncrements);
    f.vector(16, viewDirection);
    f.point(17, target);
    f.real(40, height);
    f.real(41, aspect);
    lensFields(f);
    f.angle(50, snapAngle);
    f.angle(51, viewTwist);
    // DXF has ucsFollow as bit 8 of the mode. View mode 1 with ucsFollow is written as 9, and
    // reading takes the 8 out again so that viewMode never holds it.
    int mode = viewMode | ucsFollow << 3;
    f.int16(71, mode);
    if (f.reading()) {
      ucsFollow = mode & 8;
      viewMode = mode & ~8;
    }
  } else {
    f.real(40, height);
    double viewWidth = aspect * height;
    f.real(41, viewWidth);
    // With a height of 0 the earlier ratio stays, as there is nothing to divide by.
    if (f.reading() && height != 0) aspect = viewWidth / height;
    f.rawPoint2d(12, centerPoint);
    f.point(17, target);
    f.vector(16, viewDirection);
    f.real(51, viewTwist);
    lensFields(f);
    viewModeFields(f, viewMode);
    if (f.since(OdDb::kR2000)) f.byte(281, renderMode);
    if (f.since(OdDb::kR2007)) lightFields(f);
    f.rawPoint2d(10, lowerLeft);
    f.rawPoint2d(11, upperRight);
    f.flag(71, ucsFollow);
  }
  // Waits until height and ratio are both read: height 50 and width 80 in a DWG file give 1.6, and
  // 1.6 * 50 is 80 again.
  if (f.reading()) width = aspect * height;
  f.int16(72, circleSides);
  if (f.dxf()) {
    f.int16(73, fastZoom);
    // One number for two switches, so 3 means both; DWG has a flag for each.
    f.switches(74, {{&ucsIcon, 1}, {&ucsAtOrigin, 2}});
    f.flag(75, snapEnabled);
    f.flag(76, gridEnabled);
    f.flag(77, isometricSnap);
    f.int16(78, snapPair);
  } else {
    f.flag(73, fastZoom);
    f.flag(74, ucsIcon);
    f.flag(74, ucsAtOrigin);
    f.flag(76, gridEnabled);
    f.rawPoint2d(15, gridIncrements);
    f.flag(75, snapEnabled);
    f.flag(77, isometricSnap);
    f.int16(78, snapPair);
    f.real(50, snapAngle);
    f.rawPoint2d(13, snapBase);
    f.rawPoint2d(14, snapIncrements);
  }
  if (!f.since(OdDb::kR2000)) return;
  if (f.dxf()) {
    // DWG has had its render mode further up, next to the view mode.
    f.byte(281, renderMode);
    f.flag(65, ucsPerViewport);
  } else {
    f.unusedFlag();
    f.flag(0, ucsPerViewport);
  }
  // A viewport has its coordinate system unconditionally, unlike a view, which asks hasUcs first.
  ucsAxisFields(f);
  ucsHeightFields(f);
  if (f.since(OdDb::kR2007)) {
    f.int16(60, gridFlags);
    f.int16(61, gridMajor);
    f.ref(332, background, OdDbFields::kSoftPointer);
    f.ref(348, visualStyle, OdDbFields::kHardPointer);
    f.ref(361, sun, OdDbFields::kHardOwner);
    // DXF has the lights at this point, while DWG had them before the corners.
    if (f.dxf()) lightFields(f);
  }
  f.ref(345, namedUcs, OdDbFields::kHardPointer);
  f.ref(346, baseUcs, OdDbFields::kHardPointer);
}
