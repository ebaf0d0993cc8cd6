// With sanitizers, g++ 12 sees a use of the wrong member in each move of a variant.
#ifndef __clang__
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"
#endif

#include "dgn/source/db/OdDgSummaryInformation.h"

#include <algorithm>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/io/storage/OdDgOle2Storage.h"

ODRX_DEFINE(OdDgPropertyValue)
ODRX_DEFINE(OdDgSummaryInformation)
ODRX_DEFINE(OdDgDocumentSummaryInformation)

void registerDgSummaries() {
  OdRxClass::registerClass<OdDgPropertyValue>("OdDgPropertyValue").setCreator(nullptr);
  OdRxClass::registerClass<OdDgSummaryInformation>("OdDgSummaryInformation").setCreator(nullptr);
  OdRxClass::registerClass<OdDgDocumentSummaryInformation>("OdDgDocumentSummaryInformation")
      .setCreator(nullptr);
}

namespace {

using Property = OdDgPropertyValue;

constexpr OdDgPropertySet::Format kSummary = {0xF29F85E0, 0x10684FF9, 0x000891AB, 0xD9B3272B},
                                  kDocument = {0xD5CDD502, 0x101B2E9C, 0x00089793, 0xAEF92C2B},
                                  kUser = {0xD5CDD505, 0x101B2E9C, 0x00089793, 0xAEF92C2B};
constexpr uint32_t kCodePage = 1, kLocale = 0x80000000;
const Property kUtf16{Property::kInt16, int64_t(1200)}, kEnglish{Property::kUInt32, int64_t(1033)};
// In front of a thumbnail.
constexpr uint32_t kClipboardFormat = 0xFFFFFFFF, kDib = 8, kBitmap = 2;

}  // namespace

const OdString OdDgSummaryInformation::kStreamName = "\5SummaryInformation";
const OdString OdDgDocumentSummaryInformation::kStreamName = "\5DocumentSummaryInformation";

OdDgSummaryInformation::OdDgSummaryInformation() {
  store(kCodePage, kUtf16);
  store(kLocale, kEnglish);
  setApplicationName(OdDgHostAppServices::getProductName() + ' ' +
                     OdDgHostAppServices::getVersionText());
  setRevisionNumber("1");
  setTotalEditingTime(0);
  // An empty QDateTime is invalid, which stands for a time that isn't told.
  setLastPrintedTime({});
  setCreatedTime(QDateTime::currentDateTimeUtc());
  // Takes the time just stored instead of asking the clock again, so that both times agree.
  setLastSavedTime(getCreatedTime());
  // The defaults above don't count as a change. OdDgn8FileController::save() writes a set anew
  // only if it is modified or has no stream yet.
  modified_ = false;
}

void OdDgSummaryInformation::read(OdByteReader stream) { OdDgPropertySet::read(stream, kSummary); }

std::vector<uint8_t> OdDgSummaryInformation::write() const {
  return OdDgPropertySet::write(kSummary);
}

// Integer division drops the part of a second: 61999 gives 61000.
int64_t OdDgSummaryInformation::getTotalEditingTime() const {
  return number(kTotalEditingTime, true) / 1000 * 1000;
}

void OdDgSummaryInformation::setTotalEditingTime(int64_t milliseconds) {
  store(kTotalEditingTime, {Property::kFileTime, milliseconds});
}

// The stored value is a 4-byte mark, a 4-byte format and then the bitmap, so the first 8 bytes are
// checked and cut off. A value of another type, a shorter one or an unknown format counts as no
// thumbnail.
std::vector<uint8_t> OdDgSummaryInformation::getThumbnailBitmap() const {
  const Property* p = getProperty(kThumbnail);
  const auto* bytes = p ? std::get_if<std::vector<uint8_t>>(&p->value()) : nullptr;
  if (!bytes || bytes->size() < 8) return {};
  OdByteReader in(*bytes);
  const uint32_t mark = in.u32(), format = in.u32();
  if (mark != kClipboardFormat || (format != kDib && format != kBitmap)) return {};
  return {bytes->begin() + 8, bytes->end()};
}

// An empty bitmap removes the property. Otherwise 8 bytes go in front, so 40 bytes are stored as
// 48, and the format written is kDib even though the getter takes kBitmap too.
void OdDgSummaryInformation::setThumbnailBitmap(const std::vector<uint8_t>& bitmap) {
  if (bitmap.empty()) return remove(kThumbnail);
  OdByteWriter out;
  out.u32(kClipboardFormat);
  out.u32(kDib);
  out.put(bitmap.data(), bitmap.size());
  store(kThumbnail, {Property::kBlob, out.bytes});
}

// Ids 10 to 13 and 19 are refused here. setTotalEditingTime() and setSecurity() reach them by
// calling store() directly.
void OdDgSummaryInformation::setProperty(uint32_t id, const Property& value) {
  if ((id >= kTotalEditingTime && id <= kLastSaved) || id == kSecurity)
    throw OdError(eNotApplicable);
  store(id, value);
}

// --- the second set

OdDgDocumentSummaryInformation::OdDgDocumentSummaryInformation() {
  store(kCodePage, kUtf16);
  store(kLocale, kEnglish);
  setCompany("Vedo Zovozo Dozaruve");
  modified_ = false;
}

// One stream holds both parts, so it is read twice, each time for another format.
void OdDgDocumentSummaryInformation::read(OdByteReader stream) {
  OdDgPropertySet::read(stream, kDocument);
  user_ = readNamed(stream, kUser);
}

std::vector<uint8_t> OdDgDocumentSummaryInformation::write() const {
  return OdDgPropertySet::write(kDocument, kUser, user_);
}

// Ids follow from the position, whatever id a value brings along: three properties get 2, 3 and 4.
// Id 1 is taken by the code page.
void OdDgDocumentSummaryInformation::setUserProperties(const std::vector<Named>& properties) {
  user_ = properties;
  for (size_t i = 0; i < user_.size(); ++i) user_[i].value.setId(uint32_t(i + 2));
  modified_ = true;
}

static auto findNamed(const std::vector<OdDgPropertySet::Named>& all, const OdString& name) {
  return std::find_if(all.begin(), all.end(), [&name](const auto& n) { return n.name == name; });
}

// The pointer leads into user_, so a later change of the user properties can leave it dangling. Of
// two properties with the same name the first is found.
const Property* OdDgDocumentSummaryInformation::getUserProperty(const OdString& name) const {
  const auto it = findNamed(user_, name);
  return it == user_.end() ? nullptr : &it->value;
}

void OdDgDocumentSummaryInformation::setUserProperty(const OdString& name,
                                                     const std::optional<Property>& value) {
  std::vector<Named> all = user_;
  // The search runs in user_, and its offset is carried over to the copy. A name that isn't found
  // gives all.end().
  const auto it = all.begin() + (findNamed(user_, name) - user_.begin());
  // Taking away what isn't there changes nothing and must not set modified_.
  if (it == all.end() && !value) return;
  if (it == all.end())
    all.push_back({name, *value});
  else if (value)
    it->value = *value;
  else
    all.erase(it);
  // Goes through the setter for the whole list, so that the ids close up after a removal and
  // modified_ is set.
  setUserProperties(all);
}

// Reads a single stream and builds no database. A file without that stream leaves the fresh
// summary, which has no thumbnail, so the bitmap comes back empty. When openCompoundFile() gives
// null, the bitmap keeps what it held.
bool readDgnFileThumbnail(const OdString& path, std::vector<uint8_t>& bitmap) {
  const OdDgOle2StoragePtr root = openCompoundFile(path);
  if (!root) return false;
  OdDgSummaryInformation summary;
  if (const auto stream = root->openStream(OdDgSummaryInformation::kStreamName))
    summary.read(OdByteReader(stream->bytes()));
  bitmap = summary.getThumbnailBitmap();
  return !bitmap.empty();
}
