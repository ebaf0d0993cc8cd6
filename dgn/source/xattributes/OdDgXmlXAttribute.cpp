/*
 * Turns attribute payloads into fields, XML text or colours and back. A payload starts with a mode
 * and a size, and writing uses the packed mode whichever one was read. Zipped kinds pass the
 * unpacked bytes to the base class and remember what the fields write back, so that unchanged
 * fields keep the bytes that were read. XML kinds hold UTF-16 text, which the colour functions
 * parse into entries and build again from them.
 */
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

#include <cstdio>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgCmColor.h"
#include "dgn/source/elements/OdDgAttachedData.h"
#include "dgn/source/io/DgZlib.h"

ODRX_DEFINE(OdDgZippedXAttribute)
ODRX_DEFINE(OdDgXmlXAttribute)
ODRX_DEFINE(OdDgProcessedXmlXAttribute)
ODRX_DEFINE(OdDgStringXAttribute)
ODRX_DEFINE(OdDgExtendedElementTypeXAttribute)
ODRX_DEFINE(OdDgTrueColorXAttribute)
ODRX_DEFINE(OdDgMaterialXAttribute)
ODRX_DEFINE(OdDgEnvironmentMapXAttribute)
ODRX_DEFINE(OdDgLuxologySetupXAttribute)
ODRX_DEFINE(OdDgDisplayStyleXAttribute)
ODRX_DEFINE(OdDgDisplayStyleExtXAttribute)
ODRX_DEFINE(OdDgTextFieldXAttribute)
ODRX_DEFINE(OdDgItemLibNameXAttribute)
ODRX_DEFINE(OdDgItemLibVersionXAttribute)
ODRX_DEFINE(OdDgItemLibProviderXAttribute)

bool odDgEnsureExtendedType(OdDgAttachedData& element, uint32_t type, uint32_t data) {
  // One that is there already stays, even if its type or data differ from those asked for.
  if (element.peekXAttribute<OdDgExtendedElementTypeXAttribute>()) return false;
  OdDgExtendedElementTypeXAttribute x(type);
  x.setElementHandlerData(data);
  element.addXAttribute(&x);
  return true;
}

namespace {

enum Mode : uint32_t { kStored = 2, kPacked = 3 };

// The mode counts only together with a size that matches the bytes left; whatever else has content
// is uncompressed, up to the limit for unpacked XML. The size word isn't used as the length of the
// result.
std::vector<uint8_t> unpack(OdByteReader payload) {
  const uint32_t mode = payload.u32(), size = payload.u32();
  if (mode == kStored && size == payload.left())
    return {payload.data() + 8, payload.data() + payload.size()};
  if (payload.atEnd()) return {};
  return uncompressToString(payload.part(payload.left()), OdDgLimits::kUnpackedXml);
}

// The size is that of the unpacked bytes. Empty data ends after the two words, which unpack()
// takes as empty without uncompressing anything.
void pack(const void* data, size_t size, OdByteWriter& out) {
  out.u32(kPacked);
  out.u32(uint32_t(size));
  if (!size) return;
  const std::vector<uint8_t> packed = compressToString(data, size);
  out.put(packed.data(), packed.size());
}

}  // namespace

std::vector<uint8_t> OdDgZippedXAttribute::fieldBytes() {
  OdByteWriter out;
  // The call names the base class because the override below calls this method, and would do so
  // without end.
  OdDgXAttribute::writeData(out);
  return std::move(out.bytes);
}

void OdDgZippedXAttribute::readData(OdByteReader payload, OdDgDatabase* database) {
  data_ = unpack(payload);
  OdDgXAttribute::readData(OdByteReader(data_), database);
  // The comparison is with what the fields write, not with data_, so bytes that the fields would
  // write differently don't count as a change.
  unchanged_ = fieldBytes();
}

void OdDgZippedXAttribute::writeData(OdByteWriter& payload) {
  // Both copies are renewed, so a second write without further changes packs the same bytes.
  if (isModified()) data_ = unchanged_ = fieldBytes();
  pack(data_.data(), data_.size(), payload);
}

bool OdDgXmlXAttribute::setXmlString(const OdString& xml) {
  xml_ = xml;
  return true;
}

void OdDgXmlXAttribute::readData(OdByteReader payload, OdDgDatabase*) {
  const std::vector<uint8_t> units = unpack(payload);
  // One byte can't hold a UTF-16 unit. A longer odd size loses its last byte: 5 bytes give 2
  // units.
  if (units.size() == 1) throw OdError(eInvalidInput);
  xml_ = OdString(int(units.size() / 2), QChar());
  if (!units.empty()) std::memcpy(xml_.data(), units.data(), units.size() / 2 * 2);
  // Only one zero is taken off, the one that writeData() puts behind the text.
  if (xml_.endsWith(QChar())) xml_.chop(1);
}

void OdDgXmlXAttribute::writeData(OdByteWriter& payload) {
  // The size counts bytes with the zero: "ab" gives (2 + 1) * 2 = 6, and an empty text still has
  // 2.
  pack(xml_.utf16(), size_t(xml_.size() + 1) * 2, payload);  // with the zero behind it
}

void OdDgStringXAttribute::fields(OdDgFiler& f) {
  // These are the values for writing; reading replaces both, so the test of the kind can fail only
  // then.
  uint32_t kind = 1, size = uint32_t(string_.size() + 1) * 2;
  f.u32(kind);
  f.u32(size);
  if (kind != 1) throw OdError(eNotApplicable);
  // The size comes from the payload, so it is checked against the input before a text of that
  // length is read.
  if (f.reading()) f.in().checkedCount(size, 1);
  f.text(string_, int(size / 2));
}

std::vector<OdDgXmlColorEntry> readXmlColorEntries(const OdString& xml, const char* root) {
  std::vector<OdDgXmlColorEntry> entries;
  const OdDgXmlPropertyList document = readXmlPropertyList(xml);
  if (document.name != root) return entries;
  for (const OdDgXmlPropertyList* entry : document.findLists("Entry")) {
    int red = 0, green = 0, blue = 0;
    const QByteArray color = entry->getValue("Color").toUtf8();
    // All three numbers must be read, or the entry is left out. Each keeps its low 8 bits, with
    // red lowest: (255,128,0) gives 0x000080FF, and 256 becomes 0.
    if (std::sscanf(color.constData(), "(%d,%d,%d)", &red, &green, &blue) == 3)
      entries.push_back({entry->getValue("Book"), entry->getValue("Name"),
                         uint32_t((red & 255) | (green & 255) << 8 | (blue & 255) << 16)});
  }
  return entries;
}

// A book names its entries first; a colour from a book says which one it is afterwards.
OdString writeXmlColorEntries(const std::vector<OdDgXmlColorEntry>& entries, const char* root) {
  OdDgXmlPropertyList document(root);
  for (const OdDgXmlColorEntry& e : entries) {
    OdDgXmlPropertyList entry("Entry");
    if (e.book.isEmpty() && !e.name.isEmpty()) entry.items.emplace_back("Name", e.name);
    entry.items.emplace_back(
        "Color", odFormat("(%u,%u,%u)", e.color & 255, e.color >> 8 & 255, e.color >> 16 & 255));
    if (!e.book.isEmpty()) {
      entry.items.emplace_back("Book", e.book);
      entry.items.emplace_back("Name", e.name);
    }
    document.items.emplace_back(entry);
  }
  return writeXmlPropertyList(document);
}

static std::vector<OdCmColor> readColors(const OdString& xml) {
  std::vector<OdCmColor> colors;
  for (const OdDgXmlColorEntry& entry : readXmlColorEntries(xml, "ExtendedColors")) {
    OdDgCmColor color;
    // Blue needs no mask, as readXmlColorEntries() leaves the top byte zero.
    color.setRgb(entry.color & 255, entry.color >> 8 & 255, int(entry.color >> 16));
    if (!entry.book.isEmpty() && !entry.name.isEmpty()) color.setNames(entry.name, entry.book);
    colors.push_back(color);
  }
  return colors;
}

bool OdDgTrueColorXAttribute::setXmlString(const OdString& xml) {
  // The text is parsed before it is stored, so a refused one leaves the old text in place.
  return !readColors(xml).empty() && OdDgXmlXAttribute::setXmlString(xml);
}

std::vector<OdCmColor> OdDgTrueColorXAttribute::getColors() const {
  return readColors(getXmlString());
}

void OdDgTrueColorXAttribute::setColors(const std::vector<OdCmColor>& colors) {
  std::vector<OdDgXmlColorEntry> entries;
  for (const OdCmColor& color : colors) {
    OdDgCmColor names;
    // Only a name with '$' is split into book and colour; with any other, both stay empty and the
    // entry has just its colour.
    if (color.name().contains('$')) names.setName(color.name());
    entries.push_back({names.getBookName(), names.getColorName(),
                       uint32_t(color.red() | color.green() << 8 | color.blue() << 16)});
  }
  // The base class is called directly because the override refuses a text without colours, and an
  // empty list must be able to clear it.
  OdDgXmlXAttribute::setXmlString(
      entries.empty() ? OdString() : writeXmlColorEntries(entries, "ExtendedColors"));
}
