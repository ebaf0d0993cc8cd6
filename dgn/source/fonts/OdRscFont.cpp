/*
 * Draws the letters of resource fonts and keeps the fonts of a design by number and name.
 * OdRscFont holds one record, finds characters by code and draws them as lines or, if the font is
 * filled, as outlines that it builds on first use. OdDgRscFontMap::rebuild() reads the files,
 * settles which font has which number and makes one font object for each name; the lookups rely on
 * what it has stored.
 */
#include "dgn/source/fonts/OdRscFont.h"

#include <QFile>
#include <algorithm>

#include "kit/graphics/OdGiDrawable.h"

ODRX_DEFINE(OdRscFont)

void OdRscFont::initFromRecord(const OdRscFontRecord& record) {
  record_ = record;
  fileName = record.name;
  above_ = record.getAbove();
  below_ = record.getBelow();
  outlines_.clear();
  places_.clear();
  // Where a code occurs twice, emplace() keeps the first character.
  for (size_t i = 0; i < record.chars.size(); ++i) places_.emplace(record.chars[i].code, i);
}

int OdRscFont::getAvailableChars(std::vector<uint16_t>& codes) const {
  codes.clear();
  for (const OdRscFontChar& c : record_.chars) codes.push_back(c.code);
  return int(codes.size());
}

OdResult OdRscFont::drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                                  const OdTextProperties& properties) const {
  drawGlyph(code, moved, out, properties, record_.isFilled());
  return eOk;
}

OdResult OdRscFont::drawCharacter(uint16_t code, OdGePoint2d& moved, const OdGiCommonDraw& draw,
                                  const OdTextProperties& properties) const {
  // This variant draws the lines even when the font is filled.
  drawGlyph(code, moved, draw.geometry(), properties, false);
  return eOk;
}

static std::vector<OdGlyphOutline::Loop> linesOf(const OdRscFontChar& c, double ratio) {
  std::vector<OdGlyphOutline::Loop> lines;
  for (const OdRscFontChar::Stroke& stroke : c.strokes) {
    if (stroke.empty()) continue;
    OdGlyphOutline::Loop& line = lines.emplace_back();
    for (const auto& [x, y] : stroke) line.emplace_back(x * ratio, y * ratio, 0);
  }
  return lines;
}

void OdRscFont::drawGlyph(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                          const OdTextProperties& properties, bool isFilled) const {
  auto place = places_.find(code);
  // Code 0 and the space are never replaced by the default character; where the font lacks them,
  // they only move the pen.
  if (place == places_.end() && code != 0 && code != ' ')
    place = places_.find(record_.defaultCharCode);
  const OdRscFontChar* c = place == places_.end() ? nullptr : &record_.chars[place->second];
  const double ratio = record_.ratio(), width = c ? c->advance : record_.missingWidth();
  // Set before the return below, so that a character that can't be drawn still takes up its room.
  moved = properties.vertical ? OdGePoint2d(0, -record_.lineAdvance())
                              : OdGePoint2d(width * ratio * properties.tracking, 0);
  if (!c) return;

  // One below the other, they stand in the middle of their cells.
  const OdGeVector3d inColumn((record_.glyphUnits - width) / 2 * ratio, moved.y, 0);
  const OdGiPushedTransform placed(
      out, OdGeMatrix3d::translation(properties.vertical ? inColumn : OdGeVector3d()));
  if (!isFilled) {
    for (const OdGlyphOutline::Loop& line : linesOf(*c, ratio))
      out.polyline(int(line.size()), line.data(), &OdGeVector3d::kZAxis);
    return;
  }
  // The key is the code of the character found, not the one asked for, so all that fall back on
  // the default share its outline.
  const auto [known, isNew] = outlines_.try_emplace(c->code);
  if (isNew) known->second = OdGlyphOutline(linesOf(*c, ratio));
  known->second.draw(out);
}

// --- by their numbers

void OdDgRscFontMap::rebuild(const QStringList& paths, const OdString& defaultFontName) {
  std::vector<OdRscFontRecord> records(names_.size());
  for (const OdString& path : paths) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) continue;
    const QByteArray bytes = file.readAll();
    for (OdRscFontRecord& font : readRscFontResources(OdByteReader(bytes)))
      if (font.fontNumber < records.size()) records[font.fontNumber] = std::move(font);
  }
  const auto isDefault = [&](const OdRscFontRecord& r) {
    return odEqualNoCase(r.name, defaultFontName);
  };
  if (std::none_of(records.begin(), records.end(), isDefault)) {
    OdRscFontRecord fast = makeFastFontRecord();
    const auto isEmpty = [](const OdRscFontRecord& r) { return r.name.isEmpty(); };
    const auto firstEmpty = std::find_if(records.begin(), records.end(), isEmpty);
    // The fast font keeps its number 127 if that is free and otherwise takes the first free one.
    // With all 256 taken, the font at 127 keeps its letters and just gets the default name.
    if (!isEmpty(records[fast.fontNumber]) && firstEmpty != records.end())
      fast.fontNumber = uint32_t(firstEmpty - records.begin());
    OdRscFontRecord& slot = records[fast.fontNumber];
    if (isEmpty(slot)) slot = std::move(fast);
    slot.name = defaultFontName;
  }

  fonts_ = {};
  for (uint32_t number = 0; number < records.size(); ++number) {
    const OdRscFontRecord& record = records[number];
    setRscFontName(number, record.name);
    // Two numbers may share a name. Both keep it, but the font object comes from the lower number.
    if (record.name.isEmpty() || fonts_.getFont(record.name)) continue;
    const auto font = odNew<OdRscFont>();
    font->initFromRecord(record);
    fonts_.addFont(record.name, font);
  }
}

OdString OdDgRscFontMap::getRscFontName(uint32_t number) const {
  return number < names_.size() ? names_[number] : OdString();
}

void OdDgRscFontMap::setRscFontName(uint32_t number, const OdString& name) {
  if (number >= names_.size()) throw OdError(eInvalidIndex);
  names_[number] = name;
}

int OdDgRscFontMap::findRscFontNumber(const OdString& name) const {
  // An empty name finds nothing, as it would otherwise match the first unused number.
  for (size_t number = 0; number < names_.size() && !name.isEmpty(); ++number)
    if (odEqualNoCase(names_[number], name)) return int(number);
  return -1;
}

OdSmartPtr<OdRscFont> OdDgRscFontMap::getRscFontObject(const OdString& name) const {
  // The cast holds because rebuild() puts nothing but OdRscFont objects into this table.
  return static_cast<OdRscFont*>(fonts_.getFont(name).get());
}

void registerDgFonts() { OdRxClass::registerClass<OdRscFont>("OdRscFont"); }
