#include "dgn/source/tables/OdDgFontTable.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgFontTableRecord)
ODRX_DEFINE(OdDgFontTable)

std::map<uint32_t, OdString>& resourceFontNames() {
  static std::map<uint32_t, OdString> names;
  return names;
}

void OdDgFontTableRecord::fields(OdDgFiler& f) {
  for (uint32_t& word : words_) f.u32(word);
  f.u32(entryId_);
  uint32_t size = uint32_t(name_.size()) * 2;
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  f.u16(size);
  f.text(name_, int(size / 2));
  if (!f.reading()) return;
  if (entryId_ < 256)
    kind_ = kResource;
  else if (entryId_ >= 512 && entryId_ < 1024)
    kind_ = kShape;
  else if (entryId_ >= 1024 && entryId_ < 65535)
    kind_ = kTrueType;
}

void OdDgFontTableRecord::setFontOf(OdGiTextStyle& style, bool bold, bool italic) const {
  const bool typeface = kind_ == kTrueType;
  style.typeface = typeface ? name_ : OdString();
  style.fileName = typeface ? OdString() : name_;
  if (kind_ != kShape) style.bigFontFileName.clear();
  style.bold = typeface && bold;
  style.italic = typeface && italic;
  style.charset = style.pitchAndFamily = 0;
}

void OdDgFontTable::prepareNewRecord(OdDgTableRecord& record) {
  auto& font = static_cast<OdDgFontTableRecord&>(record);
  if (font.getKind() == font.kResource) throw OdError(eAlreadyInDb);
  if (font.getKind() == font.kNoKind) throw OdError(eInvalidInput);
  const bool shape = font.getKind() == font.kShape;
  const uint32_t notFrom = shape ? 1023 : 65534;
  const uint32_t number = getFreeEntryId(shape ? 512 : 1024, notFrom);
  if (number == notFrom) throw OdError(eInvalidInput);
  font.setEntryId(number);
}

void OdDgFontTable::prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) {
  const auto kindOf = [](const OdDgTableRecord& r) {
    return static_cast<const OdDgFontTableRecord&>(r).getKind();
  };
  if (kindOf(record) == kindOf(former))
    OdDgTable::prepareSuccessor(record, former);
  else
    prepareNewRecord(record);
}

static OdDgFontTableRecordPtr resourceFont(const OdDgFontTable& table, uint32_t number,
                                           const OdString& name) {
  const OdDgFontTableRecordPtr font = odNew<OdDgFontTableRecord>();
  font->setDatabase(table.database());
  font->setKind(font->kResource);
  font->setEntryId(number);
  font->setName(name);
  return font;
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByNumber(uint32_t number) const {
  if (const OdDgFontTableRecordPtr font = openRecord(number)) return font;
  const auto it = resourceFontNames().find(number);
  return it == resourceFontNames().end() ? nullptr : resourceFont(*this, number, it->second);
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByName(const OdString& name) const {
  for (const auto& [number, known] : resourceFontNames())
    if (odEqualNoCase(known, name)) return resourceFont(*this, number, name);
  return getAt(name).open<OdDgFontTableRecord>();
}

OdDgFontTableRecordPtr OdDgFontTable::getFontOrDefault(uint32_t number) const {
  if (const OdDgFontTableRecordPtr font = getFontByNumber(number)) return font;
  return database() ? getFontByName(database()->hostAppServices().defaultFontName) : nullptr;
}
