/*
 * Reads and writes the header variables and the class list, each a section framed by 16-byte
 * marks, a size and a checksum. Reading goes through unframe, then splitStreams, then the field
 * functions; writing runs the same field functions first, then joinStreams and frame. As one field
 * function serves both directions, a change to it alters what is read and what is written alike.
 */
#include "kit/dwg/OdDwgHeader.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgSentinels.h"

namespace {

// The size is followed by its upper half in the files of later versions.
bool hasLongSize(const OdDwgFile& file) {
  // odDwgMaintenance gives 6 for 2010 and 57 for 2013, so with those numbers the second test
  // holds. For 2018 it gives 0, and the release alone must decide.
  return file.release >= OdDb::kR2018 || (file.release >= OdDb::kR2010 && file.maintenance > 3);
}

// The bytes between the frame, their checksum verified.
OdByteReader unframe(const OdDwgFile& file, const char* name, const OdDwgSentinel& start,
                     OdDwgFaults& faults) {
  OdByteReader in = file.section(name);
  // An absent section arrives here empty and is refused too. This raises even in a recovering
  // read, so callers must be ready for it.
  if (in.left() < 16 || std::memcmp(in.take(16), start.data(), 16) != 0)
    throw OdError(eDwgObjectImproperlyRead);
  const uint8_t* summed = in.data() + 16;
  const uint32_t size = in.u32();
  // Programs disagree on when the upper half is there; what stands in its place is never zero.
  if (file.release >= OdDb::kR2010 && in.slice(in.tell(), 4).u32() == 0) in.skip(4);
  const OdByteReader body = in.part(size);
  // The sum covers all between the start mark and itself: the size, its upper half if present, and
  // the body. A body of 100 bytes with a long size makes 108.
  const uint16_t crc = odDwgCrc16(kDwgCrcSeed, summed, size_t(in.data() + in.tell() - summed));
  // A plain read of these sections ends here; a recovering one goes on with the body as it is.
  if (in.u16() != crc) faults.damageSection(name);
  return body;
}

std::vector<uint8_t> frame(const OdDwgFile& file, const OdDwgSentinel& start,
                           const std::vector<uint8_t>& body) {
  OdByteWriter out;
  out.put(start.data(), 16);
  out.u32(uint32_t(body.size()));
  if (hasLongSize(file)) out.u32(0);
  out.put(body.data(), body.size());
  out.u16(odDwgCrc16(kDwgCrcSeed, out.bytes.data() + 16, out.tell() - 16));
  out.put(odDwgSentinelEnd(start).data(), 16);
  return std::move(out.bytes);
}

// Since 2007 the numbers are led by their size in bits; texts and references follow them.
void splitStreams(OdDwgFieldReader& f, const OdByteReader& body) {
  f.data = OdDwgBitReader(body);
  if (!f.since(OdDb::kR2007)) {
    f.handlesInData = true;
    return;
  }
  // The size counts from the start of the body and includes its own 32 bits, so it serves directly
  // as the position where the references begin.
  const uint64_t bits = f.data.rl();
  f.findStrings(bits);
  f.handles = f.data;
  f.handles.seek(bits);
}

std::vector<uint8_t> joinStreams(OdDwgFieldWriter& f) {
  if (!f.since(OdDb::kR2007)) return f.data.take();
  f.endStrings();
  // Overwrites the placeholder that callers must have put first with rl(0). It has to come after
  // the texts are in and before the references are appended, as the size covers the former only.
  f.data.patchRl(0, uint32_t(f.data.tell()));
  f.data.append(f.handles);
  return f.data.take();
}

void classFields(OdDwgFields& f, OdDbClassEntry& c) {
  f.int16(0, c.number);
  f.int16(0, c.proxyFlags);
  f.text(0, c.appName);
  f.text(0, c.cppName);
  f.text(0, c.dxfName);
  f.flag(0, c.wasProxy);
  // Writing derives the number from isEntity; reading replaces it, and whatever is not 0x1F2
  // counts as no entity.
  int kind = c.isEntity ? 0x1F2 : 0x1F3;
  f.int16(0, kind);
  c.isEntity = kind == 0x1F2;
  if (!f.since(OdDb::kR2004)) return;
  f.int32(0, c.instances);
  f.int32(0, c.dwgVersion);
  f.int32(0, c.maintenanceVersion);
  int unused = 0;
  f.int32(0, unused), f.int32(0, unused);
}

}  // namespace

void odReadDwgHeader(const OdDwgFile& file, OdDbDatabase& db, OdDwgRoots& roots,
                     OdDwgFaults& faults) {
  const OdByteReader body = unframe(file, OdDwgSection::kHeader, kDwgVariablesStart, faults);
  OdDwgFieldReader f(&db, file.release);
  splitStreams(f, body);
  // Work on a copy, so that variables the release doesn't store keep their present values. If the
  // fields fail midway, a recovering read keeps those read so far, while a plain one leaves the
  // database unchanged.
  OdDbHeader header = db.header();
  try {
    odDwgHeaderFields(f, header, roots);
  } catch (const OdError&) {
    faults.damageSection(OdDwgSection::kHeader);
  }
  // The file has these in universal time alone.
  header.TDUCREATE = header.TDCREATE;
  header.TDUUPDATE = header.TDUPDATE;
  db.rawHeader() = header;
}

std::vector<uint8_t> odWriteDwgHeader(const OdDwgFile& file, OdDbDatabase& db, OdDwgRoots& roots) {
  OdDwgFieldWriter f(&db, file.release);
  f.handlesInData = !f.since(OdDb::kR2007);
  if (!f.handlesInData) f.data.rl(0);
  OdDbHeader header = db.header();
  odDwgHeaderFields(f, header, roots);
  // From 2007 on these four closing numbers stand behind the references; for R14 to 2004
  // odDwgHeaderFields puts them among the numbers.
  if (f.since(OdDb::kR2007))
    for (int i = 0; i < 4; ++i) f.handles.bs(0);
  return frame(file, kDwgVariablesStart, joinStreams(f));
}

void odReadDwgClasses(const OdDwgFile& file, OdDbDatabase& db, OdDwgFaults& faults) {
  const OdByteReader body = unframe(file, OdDwgSection::kClasses, kDwgClassesStart, faults);
  OdDwgFieldReader f(&db, file.release);
  splitStreams(f, body);
  if (f.since(OdDb::kR2004)) {
    f.data.bs();  // the highest number
    f.data.rc(), f.data.rc();
    f.data.b();
  }
  // Taken before the loop, because reading the entries' texts moves `strings` on. Until then it
  // stands where the texts begin, which is where the numbers end.
  const uint64_t end = f.since(OdDb::kR2007) ? f.strings.tell() : f.data.end();
  // Eight bits or more are an entry; fewer fill up the last byte.
  while (f.data.tell() + 8 < end) {
    OdDbClassEntry c;
    classFields(f, c);
    if (c.number >= 500) db.classes.push_back(c);
  }
}

std::vector<uint8_t> odWriteDwgClasses(const OdDwgFile& file, OdDbDatabase& db,
                                       const std::vector<OdDbClassEntry>& classes) {
  OdDwgFieldWriter f(&db, file.release);
  if (f.since(OdDb::kR2007)) f.data.rl(0);
  if (f.since(OdDb::kR2004)) {
    // An empty list thus states 499, one below the lowest number that odReadDwgClasses accepts.
    int highest = 499;
    for (const OdDbClassEntry& c : classes) highest = std::max(highest, c.number);
    f.data.bs(int16_t(highest));
    f.data.rc(0), f.data.rc(0);
    f.data.b(true);
  }
  for (OdDbClassEntry c : classes) classFields(f, c);
  std::vector<uint8_t> bytes = frame(file, kDwgClassesStart, joinStreams(f));
  // Eight zero bytes follow the end mark; unframe never gets to them.
  if (f.since(OdDb::kR2004)) bytes.resize(bytes.size() + 8);
  return bytes;
}
