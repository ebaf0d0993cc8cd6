/*
 * Stores the fonts of a drawing, gives them numbers, finds them and prepares text styles from
 * them. Number and kind depend on each other: reading derives the kind from the number, and a new
 * record gets its number from the range of its kind. Lookups join two sources, the records of the
 * table and the host's map of resource fonts, for which a record is made on each request.
 */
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
  // In bytes, two for each character, so 32767 characters are the most that fit the 16-bit size.
  // When reading, the stored size replaces this one.
  uint32_t size = uint32_t(name_.size()) * 2;
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  f.u16(size);
  f.text(name_, int(size / 2));
  if (!f.reading()) return;
  // The kind isn't stored. A number outside these ranges, such as 300, leaves it as it was.
  if (entryId_ < OdDgFontTable::kFirstOtherFont)
    kind_ = kResource;
  else if (entryId_ >= 512 && entryId_ < 1024)
    kind_ = kShape;
  else if (entryId_ >= 1024 && entryId_ < 65535)
    kind_ = kTrueType;
}

static OdSmartPtr<OdRscFont> fontObject(OdDgDatabase* database, const OdString& name) {
  return database ? database->getHostAppServices().createRscFontMap().getRscFontObject(name)
                  : nullptr;
}

void OdDgFontTableRecord::setFontOf(OdGiTextStyle& style, bool bold, bool italic) const {
  const bool typeface = kind_ == kTrueType;
  // The name goes to one of the two fields and the other is emptied, so that nothing remains of a
  // font the style had before.
  style.typeface = typeface ? name_ : OdString();
  style.fileName = typeface ? OdString() : name_;
  style.font = kind_ == kResource ? fontObject(database(), name_) : nullptr;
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
  // The end of the search also stands for a full range, so it is never given out here: new shape
  // fonts get 512 to 1022.
  const uint32_t notFrom = shape ? 1023 : 65534;
  const uint32_t number = getFreeEntryId(shape ? 512 : 1024, notFrom);
  if (number == notFrom) throw OdError(eInvalidInput);
  font.setNumber(number);
}

void OdDgFontTable::prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) {
  const auto kindOf = [](const OdDgTableRecord& r) {
    return static_cast<const OdDgFontTableRecord&>(r).getType();
  };
  // A font of another kind can't keep the former number, which would turn it into the former kind
  // when read again.
  if (kindOf(record) == kindOf(former))
    OdDgTable::prepareSuccessor(record, former);
  else
    prepareNewRecord(record);
}

static OdDgFontTableRecordPtr resourceFont(uint32_t number, OdDgDatabase* database) {
  const OdString name =
      database ? database->getHostAppServices().createRscFontMap().getRscFontName(number)
               : OdString();
  if (name.isEmpty()) return nullptr;
  const OdDgFontTableRecordPtr font = OdDgFontTableRecord::createObject();
  // The record is in no table, and setFontOf needs the database to find the font object.
  font->setDatabase(database);
  font->setType(font->kResource);
  font->setNumber(number);
  font->setName(name);
  return font;
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByNumber(uint32_t number, OdDgOpenMode mode) const {
  // The table comes first here, whereas getFontByName asks the resource fonts first. The mode has
  // no effect on a resource font.
  if (const OdDgFontTableRecordPtr font = getRecordIdByEntryId(number).open<Record>(mode))
    return font;
  return resourceFont(number, database());
}

OdDgFontTableRecordPtr OdDgFontTable::getFontByName(const OdString& name, OdDgOpenMode mode) const {
  const int number =
      database() ? database()->getHostAppServices().createRscFontMap().findRscFontNumber(name) : -1;
  return number < 0 ? getAt(name).open<Record>(mode) : resourceFont(uint32_t(number), database());
}

OdDgFontTableRecordPtr OdDgFontTable::getFontOrDefault(uint32_t number) const {
  if (const OdDgFontTableRecordPtr font = getFontByNumber(number)) return font;
  return database() ? getFontByName(database()->getHostAppServices().getDefaultFontName())
                    : nullptr;
}

// From 0x81 up to 0x9F they follow each other: 1/2, 1/4, 3/4, 1/8, 3/8 and on to 31/32.
static OdString fractionOf(uint8_t letter) {
  // For 0x85 this starts with 5; the denominator grows to 8, and 2 * 5 - 8 + 1 gives 3, so 3/8.
  int numerator = letter - 0x80, denominator = 2;
  for (; denominator <= numerator; denominator *= 2) {
  }
  numerator = 2 * numerator - denominator + 1;
  if (denominator == 2) return QChar(0xBD);
  if (denominator == 4) return QChar(numerator == 1 ? 0xBC : 0xBE);
  return odFormat("%d/%d", numerator, denominator);
}

OdString OdDgFontTable::lettersInOtherFonts(uint32_t number, const OdString& text) const {
  if (number >= kFirstOtherFont || getFontByNumber(number)) return text;
  OdString letters;
  for (QChar c : text) {
    // Fraction letters may have been decoded as other characters: an ellipsis goes back to 0x85
    // and becomes 3/8. What the code page lacks counts as 0 and stays.
    const QByteArray code = odEncode(c, kCodePage1252);
    const auto byte = uint8_t(code.size() == 1 ? code[0] : 0);
    if (byte <= 0x80 || byte >= 0xA0) {
      letters += c == '^' ? QChar(0xB0) : c;
      continue;
    }
    const OdString fraction = fractionOf(byte);
    // Keeps 5 and 3/8 from running together as 53/8. Fractions of a single character need no
    // space.
    if (fraction.size() > 1 && !letters.isEmpty() && letters.back().isDigit()) letters += ' ';
    letters += fraction;
  }
  return letters;
}

bool OdDgFontTablePE::exportFont(const OdDgFontTable* table, const OdString& fontName,
                                 const OdString& path) const {
  const auto font = table ? fontObject(table->database(), fontName) : nullptr;
  return font && font->writeRscFontAsShx(path);
}
