#include "dgn/source/tables/OdDgFontTable.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/fonts/OdRscFont.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgFontTableRecord)
ODRX_DEFINE(OdDgFontTable)
ODRX_DEFINE(OdDgFontTablePE)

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

void OdDgFontTable::add(OdDgTableRecord* record) {
  prepareWrite();
  if (const auto font = Record::cast(record)) {
    if (font->getType() == Record::kResource) throw OdError(eAlreadyInDb);
    if (font->getType() != Record::kShape && font->getType() != Record::kTrueType)
      throw OdError(eInvalidInput);
  }
  OdDgTable::add(record);
}

void OdDgFontTable::prepareNewRecord(OdDgTableRecord& record) {
  auto& font = static_cast<OdDgFontTableRecord&>(record);
  const bool shape = font.getType() == font.kShape;
  const uint32_t notFrom = shape ? 1023 : 65534;
  const uint32_t number = getFreeEntryId(shape ? 512 : 1024, notFrom);
  if (number == notFrom) throw OdError(eInvalidInput);
  font.setNumber(number);
}

void OdDgFontTable::prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) {
  const auto kindOf = [](const OdDgTableRecord& r) {
    return static_cast<const OdDgFontTableRecord&>(r).getType();
  };
  if (kindOf(record) == kindOf(former))
    OdDgTable::prepareSuccessor(record, former);
  else
    prepareNewRecord(record);
}

template <class NumberOrName>
static const OdRscFontRecord* findResourceFont(const OdDgFontTable& table,
                                               const NumberOrName& key) {
  return table.database() ? table.database()->getHostAppServices().fontResources().find(key)
                          : nullptr;
}

static OdDgFontTableRecordPtr recordOf(const OdRscFontRecord& resource, OdDgDatabase* database) {
  const OdDgFontTableRecordPtr font = OdDgFontTableRecord::createObject();
  font->setDatabase(database);
  font->setType(font->kResource);
  font->setNumber(resource.fontNumber);
  font->setName(resource.name);
  return font;
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByNumber(uint32_t number, OdDgOpenMode mode) const {
  if (const OdDgFontTableRecordPtr font = getAt(number).open<Record>(mode)) return font;
  const OdRscFontRecord* resource = findResourceFont(*this, number);
  return resource ? recordOf(*resource, database()) : nullptr;
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByName(const OdString& name, OdDgOpenMode mode) const {
  const OdRscFontRecord* resource = findResourceFont(*this, name);
  return resource ? recordOf(*resource, database()) : getAt(name).open<Record>(mode);
}

OdDgFontTableRecordPtr OdDgFontTable::getFontOrDefault(uint32_t number) const {
  if (const OdDgFontTableRecordPtr font = getFontByNumber(number)) return font;
  return database() ? getFontByName(database()->getHostAppServices().getDefaultFontName())
                    : nullptr;
}

bool OdDgFontTablePE::exportFont(const OdDgFontTable* table, const OdString& fontName,
                                 const OdString& path) const {
  const OdRscFontRecord* font = table ? findResourceFont(*table, fontName) : nullptr;
  return font && writeRscFontAsShx(*font, path);
}
