/*
 * Reads and writes what a DWG file tells about a drawing besides its objects: title, author and
 * other properties, the preview picture, the measurement system and several small sections that
 * are only written. Before 2004 the properties are a record inside the drawing, so odReadDwgInfo
 * needs the named objects loaded first, and odPrepareDwgInfo has to change the database before its
 * objects are written. From 2004 on they are a section, which odWriteDwgInfo adds with the rest.
 * Reading treats each part on its own, so that damage to one leaves the others.
 */
#include "kit/dwg/OdDwgInfo.h"

#include <cmath>
#include <map>
#include <tuple>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/dwg/OdDwgSentinels.h"

namespace {

// Texts are counted with their closing zero.
struct TextReader {
  OdByteReader in;
  bool wide;
  OdCodePageId codePage;
  // The count is in characters, not bytes. A wide "ab" is stored as 3 and six bytes; the closing
  // zero is read along and then cut off. A count of 0 gives an empty text. Callers read numbers
  // between texts straight from `in`, which keeps the common position.
  OdString operator()() {
    const uint64_t n = in.u16();
    const OdByteReader bytes = in.part(wide ? n * 2 : n);
    OdString s =
        wide ? OdString(reinterpret_cast<const QChar*>(bytes.data()), int(n))
             : odDecode(reinterpret_cast<const char*>(bytes.data()), qsizetype(n), codePage);
    while (s.endsWith(QChar(0))) s.chop(1);
    return s;
  }
};

struct TextWriter {
  OdByteWriter& out;
  bool wide;
  OdCodePageId codePage;
  void operator()(const OdString& s) {
    if (wide) {
      // The count has 16 bits and includes the closing zero, so at most 0xFFFE characters fit;
      // longer texts are cut.
      const int n = std::min(s.size(), 0xFFFE);
      out.u16(uint16_t(n + 1));
      out.put(s.utf16(), size_t(n) * 2);
      out.u16(0);
    } else {
      const QByteArray narrow = odEncode(s, codePage).left(0xFFFE);
      out.u16(uint16_t(narrow.size() + 1));
      // One byte more than the size takes along the zero that QByteArray keeps behind its
      // contents.
      out.put(narrow.constData(), size_t(narrow.size()) + 1);
    }
  }
};

void putDays(OdByteWriter& out, double days) {
  double whole;
  // Whole days and milliseconds of the day go into separate numbers: 2.25 becomes 2 and 21600000.
  // Negative values become 0, and the upper bound keeps the days within 31 bits.
  const double part = std::modf(std::clamp(days, 0.0, 2147483647.0), &whole);
  out.u32(uint32_t(whole));
  out.u32(uint32_t(std::lround(part * 86400000)));
}

void readSummary(const OdDwgFile& file, OdDbDatabase& db) {
  const OdByteReader section = file.section(OdDwgSection::kSummaryInfo);
  if (!section.size()) return;
  TextReader text{section, file.release >= OdDb::kR2007, file.codePage};
  // Filled apart and assigned at the end, so a section that breaks off midway leaves the
  // database's properties as they were.
  OdDbSummaryInfo info;
  for (OdString* s : {&info.title, &info.subject, &info.author, &info.keywords, &info.comments,
                      &info.lastSavedBy, &info.revisionNumber, &info.hyperlinkBase})
    *s = text();
  text.in.skip(24);  // three dates, which the header variables have as well
  for (unsigned n = text.in.u16(); n--;) {
    const OdString key = text();
    info.custom.push_back({key, text()});
  }
  db.summaryInfo = info;
}

std::vector<uint8_t> writeSummary(const OdDwgFile& file, const OdDbDatabase& db) {
  OdByteWriter out;
  TextWriter text{out, file.release >= OdDb::kR2007, file.codePage};
  const OdDbSummaryInfo& info = db.summaryInfo;
  for (const OdString* s :
       {&info.title, &info.subject, &info.author, &info.keywords, &info.comments, &info.lastSavedBy,
        &info.revisionNumber, &info.hyperlinkBase})
    text(*s);
  // The 24 bytes that readSummary skips: three times two 32-bit numbers.
  for (double days : {db.header().TDINDWG, db.header().TDCREATE, db.header().TDUPDATE})
    putDays(out, days);
  // The count is a 16-bit number; properties beyond it are left out, so that count and entries
  // agree.
  const size_t n = std::min<size_t>(info.custom.size(), 0xFFFF);
  out.u16(uint16_t(n));
  for (size_t i = 0; i < n; ++i) text(info.custom[i].first), text(info.custom[i].second);
  out.u32(0), out.u32(0);
  return std::move(out.bytes);
}

// Before 2004 they are an extended record of this name.
constexpr char kOldSummary[] = "DWGPROPS";
constexpr int kCustomProperties = 10;  // from group 300 on, each as NAME=VALUE

OdDbSummaryInfo oldSummary(const OdDbDatabase& db) {
  const OdDbDictionary* all = db.namedObjectsDictionary();
  const auto* record = all ? all->getAt(kOldSummary).get<OdDbXrecord>() : nullptr;
  OdDbSummaryInfo info;
  // Without the dictionary or the record all properties are empty, which odPrepareDwgInfo takes as
  // the state to compare with.
  if (!record) return info;
  std::map<int, OdString*> texts = {
      {2, &info.title},    {3, &info.subject},     {4, &info.author},        {6, &info.comments},
      {7, &info.keywords}, {8, &info.lastSavedBy}, {9, &info.revisionNumber}};
  for (OdResBufPtr item = record->rbChain(); item; item = item->next()) {
    const int code = item->restype();
    if (const auto text = texts.find(code); text != texts.end()) *text->second = item->getString();
    if (code == 1) info.hyperlinkBase = item->getString();  // the last one; the first is a mark
    if (code < 300 || code >= 300 + kCustomProperties) continue;
    const OdString property = item->getString();
    // A lone "=" is an unused place and is passed over. Only the first "=" divides: "Client=A=B"
    // gives the name "Client" and the value "A=B".
    if (property.size() > 1)
      info.custom.push_back({property.section('=', 0, 0), property.section('=', 1)});
  }
  return info;
}

// The file is not needed, but the signature must match that of readSummary, as odReadDwgInfo
// chooses between the two by pointer.
void readOldSummary(const OdDwgFile&, OdDbDatabase& db) { db.summaryInfo = oldSummary(db); }

void writeOldSummary(OdDbDatabase& db) {
  const OdDbSummaryInfo& info = db.summaryInfo;
  OdResBufPtr first, last;
  const auto add = [&](int code, const auto& value) {
    const OdResBufPtr item = OdResBuf::make(code, value);
    // The first item becomes both ends of the chain; each later one is hung behind the last, and
    // what setNext returns is the new end.
    last = last ? last->setNext(item) : first = item;
  };
  add(1, "DWGPROPS COOKIE");
  add(2, info.title), add(3, info.subject), add(4, info.author), add(6, info.comments),
      add(7, info.keywords);
  add(8, info.lastSavedBy), add(9, info.revisionNumber);
  // All ten places are written, unused ones as "=". Properties from the eleventh on don't get into
  // the record.
  for (size_t i = 0; i < kCustomProperties; ++i)
    add(300 + int(i), i < info.custom.size() ? info.custom[i].first + '=' + info.custom[i].second
                                             : OdString("="));
  add(40, db.header().TDINDWG), add(41, db.header().TDCREATE), add(42, db.header().TDUPDATE);
  // Must come after the mark, which has code 1 as well: oldSummary keeps the last text with that
  // code.
  add(1, info.hyperlinkBase);
  add(90, int(std::min<size_t>(info.custom.size(), kCustomProperties)));
  // An existing record is refilled rather than replaced, so it remains the same object. The named
  // objects dictionary must exist here.
  auto* record = db.namedObjectsDictionary()->getAt(kOldSummary).get<OdDbXrecord>();
  if (!record)
    record =
        db.namedObjectsDictionary()->setAt(kOldSummary, odNew<OdDbXrecord>()).get<OdDbXrecord>();
  record->setFromRbChain(first);
}

// The preview holds pictures of several kinds, each found by its place in the file.
enum PictureKind : uint8_t { kPictureHeader = 1, kPictureBitmap = 2, kPicturePng = 6 };
constexpr char kPngStart[] = "\x89PNG";

void readPreview(const OdDwgFile& file, OdDbDatabase& db) {
  OdByteReader in = file.section(OdDwgSection::kPreview);
  if (!in.size()) return;
  // The start mark of 16 bytes and the size of 4.
  in.skip(20);
  const unsigned count = in.u8();
  // The pictures begin right behind the table, whose entries have nine bytes each.
  const uint64_t data = in.tell() + 9 * count;
  uint32_t first = 0;
  for (unsigned i = 0; i < count; ++i) {
    const uint8_t kind = in.u8();
    const uint32_t start = in.u32(), size = in.u32();
    // The starts count from the beginning of the file, which this section doesn't know, so only
    // distances from the first one are used. With two entries starting at 1039 and 1119, the
    // second picture lies at 39 + 80 = 119 in the section.
    if (!i) first = start;
    // The first bitmap or PNG is taken and ends the search; the header and other kinds are passed
    // over. With neither, the thumbnail stays as it is.
    if (kind != kPictureBitmap && kind != kPicturePng) continue;
    const OdByteReader picture = in.slice(data + (start - first), size);
    db.thumbnail.resize(int(picture.size()));
    std::copy(picture.data(), picture.data() + picture.size(), db.thumbnail.begin());
    return;
  }
}

// Places count from the start of the section; the container moves them.
std::vector<uint8_t> writePreview(const OdBinaryData& picture) {
  constexpr uint32_t kHeaderSize = 80;
  // The array has a closing zero as its fifth byte, so exactly four are compared. What doesn't
  // start like a PNG is labelled a bitmap.
  const bool png = picture.size() > 4 && !std::memcmp(picture.getPtr(), kPngStart, 4);
  // An empty picture still gives a valid section: the marks, a size of 1 and a count of 0.
  const uint8_t count = picture.isEmpty() ? 0 : 2;
  OdByteWriter out;
  out.put(kDwgPreviewStart.data(), 16);
  out.u32(0);
  out.u8(count);
  // With two entries this is 21 + 18 = 39, so the header stands at 39 and the picture at 119.
  const uint32_t data = uint32_t(out.tell()) + 9 * count;
  if (count) {
    out.u8(kPictureHeader), out.u32(data), out.u32(kHeaderSize);
    out.u8(png ? kPicturePng : kPictureBitmap), out.u32(data + kHeaderSize),
        out.u32(uint32_t(picture.size()));
    out.zeros(kHeaderSize);
    out.put(picture.getPtr(), size_t(picture.size()));
  }
  // The size covers what lies between itself and the end mark, so it must be set before that mark
  // is added. A picture of 1000 bytes gives 1119 - 20 = 1099.
  out.patch(16, uint32_t(out.tell() - 20));
  out.put(odDwgSentinelEnd(kDwgPreviewStart).data(), 16);
  return std::move(out.bytes);
}

void readTemplate(const OdDwgFile& file, OdDbDatabase& db) {
  const OdByteReader section = file.section(OdDwgSection::kTemplate);
  if (!section.size()) return;
  TextReader text{section, file.release >= OdDb::kR2007, file.codePage};
  // Read only to get past it to the number behind.
  text();  // a description
  db.rawHeader().MEASUREMENT = text.in.u16() == 1;
}

std::vector<uint8_t> writeTemplate(const OdDwgFile& file, const OdDbDatabase& db) {
  OdByteWriter out;
  // An empty description: since 2007 a count of 1 and a wide zero, before that just a count of 0.
  // TextReader takes both as empty.
  if (file.release >= OdDb::kR2007) out.u16(1);
  out.u16(0);
  out.u16(uint16_t(db.header().MEASUREMENT));
  return std::move(out.bytes);
}

std::vector<uint8_t> writeAuxHeader(const OdDwgFile& file, const OdDbDatabase& db) {
  OdByteWriter out;
  // Comes three times below and is two bytes longer each time since 2018, which moves everything
  // after it.
  const auto version = [&] {
    out.u16(uint16_t(file.release));
    out.u16(file.maintenance);
    if (file.release >= OdDb::kR2018) out.u16(0);
  };
  out.u8(0xFF), out.u8(0x77), out.u8(0x01);
  version();
  out.u32(1);  // how often the drawing was saved
  out.u32(0xFFFFFFFF);
  out.u16(1), out.u16(0);
  out.u32(0);
  version();
  version();
  for (unsigned v : {5, 0x893, 5, 0x893, 0, 1}) out.u16(uint16_t(v));
  out.zeros(20);
  putDays(out, db.header().TDCREATE), putDays(out, db.header().TDUPDATE);
  // The field has 32 bits; a larger handle is written as the highest value rather than losing its
  // upper half.
  out.u32(uint32_t(std::min<OdDbHandle>(db.handseed(), 0xFFFFFFFF)));
  out.u32(0);
  out.u16(0), out.u16(1);
  out.zeros(12);
  out.u32(1);
  out.zeros(16);
  return std::move(out.bytes);
}

std::vector<uint8_t> writeFreeSpace(const OdDwgFile& file, const OdDbDatabase& db, size_t objects) {
  const bool wide = file.release >= OdDb::kR2010;
  OdByteWriter out;
  // Since 2010 the numbers take 64 bits, of which the upper half is always zero here.
  const auto number = [&](uint32_t v) {
    out.u32(v);
    if (wide) out.u32(0);
  };
  number(0), number(uint32_t(objects));
  putDays(out, db.header().TDUPDATE);
  if (!wide) out.u32(0);
  out.u8(4);
  for (uint32_t v : {0x32u, 0x64u, 0x200u, 0xFFFFFFFFu}) number(v), number(0);
  return std::move(out.bytes);
}

std::vector<uint8_t> writeAppInfo() {
  OdByteWriter out;
  // Wide in every release that gets this section, 2004 included. The code page is never looked at
  // then.
  TextWriter text{out, true, 0};
  // The two identifiers belong to the format.
  static constexpr uint8_t kFirst[] = {0x1B, 0xD8, 0x48, 0xF3, 0xCC, 0x0A, 0x3E, 0x4D,
                                       0xBA, 0xB1, 0xCF, 0x81, 0xF7, 0xB4, 0x50, 0xB3};
  static constexpr uint8_t kSecond[] = {0xB8, 0xD0, 0xF0, 0x25, 0xA1, 0xD7, 0x93, 0x49,
                                        0xB2, 0xFA, 0x9B, 0xF9, 0x28, 0x6F, 0xA1, 0xFD};
  out.u32(3);
  text("AppInfoDataList");
  out.u32(3);
  out.put(kFirst, sizeof kFirst);
  text("1.0");
  out.put(kSecond, sizeof kSecond);
  text("Saved by Kelmo");
  out.zeros(16);
  text("<ProductInformation name=\"Kelmo\" build_version=\"1.0\" registry_version=\"1.0\"/>");
  return std::move(out.bytes);
}

}  // namespace

void odReadDwgInfo(const OdDwgFile& file, OdDbDatabase& db, OdDwgFaults& faults) {
  const auto attempt = [&](void (*read)(const OdDwgFile&, OdDbDatabase&), const char* lost) {
    try {
      read(file, db);
    } catch (const OdError&) {
      // Noted instead of raised as damage, so a broken title or preview doesn't end even a plain
      // read.
      faults.note(lost);
    }
  };
  attempt(file.release < OdDb::kR2004 ? readOldSummary : readSummary,
          "Title and author are damaged");
  attempt(readPreview, "The preview is damaged");
  attempt(readTemplate, "The measurement system is unknown");
}

void odPrepareDwgInfo(OdDbDatabase& db, OdDb::DwgVersion version) {
  const auto all = [](const OdDbSummaryInfo& i) {
    return std::tie(i.title, i.subject, i.author, i.keywords, i.comments, i.lastSavedBy,
                    i.revisionNumber, i.hyperlinkBase, i.custom);
  };
  const OdDbSummaryInfo present = oldSummary(db);
  // The record is written only when it says something else than the database's properties, so a
  // save without changes to them leaves the drawing's own record alone.
  if (version < OdDb::kR2004 && all(present) != all(db.summaryInfo)) writeOldSummary(db);
}

void odWriteDwgInfo(OdDwgFile& file, const OdDbDatabase& db, size_t objects, bool withThumbnail) {
  // The section is added in any case; without a thumbnail it holds no pictures.
  file.add(OdDwgSection::kPreview, writePreview(withThumbnail ? db.thumbnail : OdBinaryData()));
  if (file.release >= OdDb::kR14) file.add(OdDwgSection::kTemplate, writeTemplate(file, db));
  if (file.release >= OdDb::kR2000) file.add(OdDwgSection::kAuxHeader, writeAuxHeader(file, db));
  // Older releases are complete here: odPrepareDwgInfo has put their properties into the drawing
  // itself.
  if (file.release < OdDb::kR2004) return;
  file.add(OdDwgSection::kSummaryInfo, writeSummary(file, db));
  file.add(OdDwgSection::kAppInfo, writeAppInfo());
  file.add(OdDwgSection::kObjFreeSpace, writeFreeSpace(file, db, objects));
  OdByteWriter history;
  for (uint32_t v : {0, 0, 1, 0}) history.u32(v);
  file.add(OdDwgSection::kRevHistory, std::move(history.bytes));
}
