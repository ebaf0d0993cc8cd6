/*
 * Turns the line patterns and fonts of W2D streams into records of the drawing's symbol tables and
 * remembers them, so that equal requests share a record. Line types are handed back by id, whereas
 * a font becomes current state: an index here and TEXTSTYLE in the header, on which later texts
 * depend. Lengths and heights go through the importer's page mapper, so its units and scale have
 * to be set beforehand.
 */
#include "dwfimport/DwfTables.h"

#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDbRecords.h"
#include "kit/dwf/HsfToolkit.h"
#include "kit/graphics/OdFont.h"

namespace TD_DWF_IMPORT {

namespace {

// The dashes scaled to the pattern's length; none when they have no length together.
std::vector<OdDbLinetypeTableRecord::Dash> dashesOf(const std::vector<int16_t>& lengths,
                                                    double total) {
  double sum = 0;
  for (int16_t l : lengths) sum += l;
  std::vector<OdDbLinetypeTableRecord::Dash> dashes;
  // Also keeps the division below from a zero sum.
  if (!(sum > 0)) return dashes;
  for (size_t i = 0; i < lengths.size(); ++i) {
    dashes.emplace_back();
    // Even places are dashes, odd ones gaps, which are negative: lengths 3 and 1 with a total of 8
    // become 6 and -2.
    dashes.back().length = lengths[i] * total / sum * (i % 2 ? -1 : 1);
  }
  return dashes;
}

int linetypeCounter = 1;

}  // namespace

// A dash pattern numbered from kFirstUser on brings its own dashes; a lower number from 0 on names
// a predefined pattern, and a negative one leaves the choice to the line pattern. Whatever fits
// neither case is drawn continuous.
OdDbObjectId DwfLinetypeTable::linetypeFor(const WT_Rendition& rendition) {
  OdDbDatabase& database = importer_.database();
  const WT_Dash_Pattern& own = rendition.dashPattern;
  const bool isOwn = own.number >= WT_Dash_Pattern::kFirstUser;
  const int pattern = own.number >= 0 ? own.number : rendition.linePattern.pattern;
  const double length = importer_.pageMapper.toDrawingLength(rendition.lineStyle.patternScale);
  const bool isPredefined = pattern > 1 && pattern < WT_Line_Pattern::kPredefined;
  // Written as a negation so that a length that is not a number ends here too.
  if (!(length > 0) || (!isOwn && !isPredefined)) return database.getLinetypeContinuousId();

  // A reference into the map: assigning to it at the returns below is what fills the cache. An own
  // pattern in another length is another entry.
  OdDbObjectId& known = isOwn ? own_[{length, own.dashes}] : predefined_[pattern];
  if (!known.isNull()) return known;
  OdDbSymbolTable* table = database.table(OdDbFields::kLinetypes);
  if (!isOwn) {
    // A line type of that name may already be in the drawing, and a second one must not be added.
    known = table->getAt(WT_Line_Pattern::predefined(pattern).name);
    if (!known.isNull()) return known;
  }
  const auto dashes =
      dashesOf(isOwn ? own.dashes : WT_Line_Pattern::predefined(pattern).dashes, length);
  if (dashes.empty()) return known = database.getLinetypeContinuousId();
  const OdSmartPtr<OdDbLinetypeTableRecord> record = odNew<OdDbLinetypeTableRecord>();
  record->setName(isOwn ? uniqueSymbolName("LineType", *table, linetypeCounter)
                        : OdString(WT_Line_Pattern::predefined(pattern).name));
  record->setPatternLength(length);
  record->setDashes(dashes);
  return known = table->add(record);
}

void DwfFontTable::setCurrentFont(const WT_Font& font) {
  OdDbDatabase& database = importer_.database();
  // Counts along with the search. Without a match it ends at the old size of entries_, which is
  // the index of the entry added below.
  current_ = 0;
  for (const Entry& e : entries_) {
    const WT_Font& f = e.font;
    // Height, slant and width are not compared; fonts that differ just in these share a style, and
    // the text itself carries the difference.
    if (f.name == font.name && f.bold == font.bold && f.italic == font.italic &&
        f.flags == font.flags) {
      database.set(&OdDbHeader::TEXTSTYLE, e.style);
      return;
    }
    ++current_;
  }
  OdDbSymbolTable* table = database.table(OdDbFields::kTextStyles);
  const OdSmartPtr<OdDbTextStyleTableRecord> style = odNew<OdDbTextStyleTableRecord>();
  int counter = int(entries_.size());
  style->setName(uniqueSymbolName("style", *table, counter));
  OdDbTextStyleTableRecord::Font face;
  const auto embedded = embeddedFontNames.find(font.name);
  face.typeface =
      embedded != embeddedFontNames.end() && !importer_.xamlInput ? embedded->second : font.name;
  face.bold = font.bold;
  face.italic = font.italic;
  face.charset = font.charset;
  face.pitchAndFamily = font.family | font.pitch;
  entries_.push_back({font, table->add(style)});
  style->setFont(face);
  style->setTextSize(textHeight(font.height));
  // Text fitted into bounds gets its slant and width from its box, so its style stays neutral.
  // Otherwise 1024 stands for the normal width: 512 gives 0.5.
  if (!(font.flags & WT_Font::In_Bounds)) {
    style->setXScale(font.widthScale / 1024.0);
    style->setObliquingAngle(w2dRadians(font.oblique));
    style->setIsVertical(font.flags & WT_Font::Vertical);
    style->setIsBackwards(font.flags & WT_Font::Mirrored_X);
    style->setIsUpsideDown(font.flags & WT_Font::Mirrored_Y);
  }
  database.set(&OdDbHeader::TEXTSTYLE, entries_.back().style);
}

void DwfFontTable::setFontFromW3d(const TK_Text_Font& w3d) {
  const auto whole = [](double v) {
    // The clamp comes first because converting a double beyond the range of int is undefined. The
    // cast to 16 bits then wraps, which suits angles: -90 degrees is -16384 and becomes 49152, the
    // same as 270 degrees.
    return std::isfinite(v) ? uint16_t(int(std::clamp(v, -2e9, 2e9))) : uint16_t(0);
  };
  WT_Font font;
  if (w3d.options & TK_Text_Font::Names) font.name = odDecode(w3d.names, kCodePageDefault);
  if (w3d.options & TK_Text_Font::Rotation) font.rotation = whole(w3d.rotation / 360. * 65536);
  if (w3d.options & TK_Text_Font::Width_Scale) font.widthScale = whole(w3d.widthScale * 1024.);
  if (w3d.options & TK_Text_Font::Extra_Space) font.spacing = whole(w3d.extraSpace * 1024. + 1);
  if (w3d.options & TK_Text_Font::Underline) font.flags |= WT_Font::Underscore;
  if (w3d.options & TK_Text_Font::Strikethrough) font.flags |= WT_Font::Strikethrough;
  if (w3d.options & TK_Text_Font::Overline) font.flags |= WT_Font::Overscore;
  setCurrentFont(font);
}

double DwfFontTable::textHeight(double fontHeight) const {
  const double height = importer_.pageMapper.toDrawingLength(fontHeight);
  constexpr double kRatio = (OdFont::kHeight - OdFont::kInternalLeading) / OdFont::kCapital;
  // A negative index means that no font was set since the last reset, and the height is passed on
  // unscaled. Otherwise, were the em 1.4 times a capital, 14 would become 10.
  return current_ < 0 ? height : height / kRatio;
}

}  // namespace TD_DWF_IMPORT
