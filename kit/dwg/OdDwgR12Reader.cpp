/*
 * Turns a DWG file into the bytes of a binary DXF file and has the DXF reader build the drawing
 * from them. Reader::read() writes the sections one after the other into out_, with names and
 * records from file_. Where a value can't be read or is unlikely, the output is cut back to the
 * last place that was understood, and the work goes on from there. What was lost is gathered on
 * the way and noted in faults_ at the end.
 */
#include "kit/dwg/OdDwgR12Reader.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbLosses.h"
#include "kit/dwg/OdDwgR12Groups.h"
#include "kit/dxf/DxfFile.h"

namespace {

using F = OdDwgR12Field;

class Reader {
 public:
  Reader(const OdByteReader& bytes, OdDwgFaults& faults)
      : file_(bytes, faults), out_(file_), faults_(faults) {}
  // Moves out_ away at the end, so it can be called once only.
  OdDwgR12Groups read();

 private:
  void section(const char* name) {
    out_.text(0, "SECTION");
    out_.text(2, name);
  }
  void header();
  void table(const OdDwgR12Record& t);
  void view();
  void record(const OdDwgR12Record& t, OdByteReader in, size_t& understood);
  void block(size_t number);
  bool entity(const OdDwgR12File::Entity& entity);

  // Must stand before out_, whose constructor reads the names from it: members are built in the
  // order of their declaration.
  OdDwgR12File file_;
  OdDwgR12Groups out_;
  OdDwgFaults& faults_;
  OdDbLosses losses_;
  int viewports_ = 0;
};

void Reader::header() {
  out_.text(9, "$ACADVER");
  // R11 and R12 share this version, so it is written for both.
  out_.text(1, "AC1009");
  for (const OdDwgR12Variable& v : kDwgR12Variables) {
    // Marked before the name, so that a variable without a value leaves no name behind.
    const size_t start = out_.tell();
    try {
      OdByteReader in = file_.header();
      in.seek(v.at);
      out_.text(9, '$' + std::string(v.name));
      out_.field(v.value, in);
    } catch (const OdError&) {  // R11 has fewer of them
      out_.takeBack(start);
      // The first variable that can't be read ends the list; later rows aren't tried.
      return;
    }
  }
}

void Reader::table(const OdDwgR12Record& t) {
  out_.text(0, "TABLE");
  out_.text(2, t.name);
  const std::vector<OdByteReader>& records = file_.records(t.table);
  bool isThere = false;
  for (size_t i = 0; i < records.size(); ++i) {
    if (records[i].size() < kDwgR12RecordStart) continue;  // deleted or damaged
    isThere = true;
    out_.text(0, t.name);
    out_.text(2, out_.names(t.table)[i]);
    // What another program made shorter, or otherwise, ends where it isn't understood.
    size_t understood = out_.tell();
    try {
      record(t, records[i], understood);
    } catch (const OdError&) {
    }
    // After a record that was understood to its end this cuts nothing, as its last field has moved
    // the mark there. If the first field fails, the name alone remains.
    out_.takeBack(understood);
  }
  if (t.table == OdDwgR12File::kViewports && !isThere) view();
  out_.text(0, "ENDTAB");
}

// Drawings that were never divided into viewports have what was seen last in the header.
void Reader::view() {
  out_.text(0, "VPORT");
  out_.text(2, "*ACTIVE");
  for (const OdDwgR12ViewValue& v : kDwgR12View) {
    OdByteReader in = file_.header();
    // A point of three reals is the widest value with a fixed size, so 24 bytes are asked for
    // whatever the kind: a value at 100 needs a header of 124 bytes.
    if (in.size() < v.at + 3 * sizeof(double)) return;  // R11 has less of it
    in.seek(v.at);
    out_.field(v.value, in);
  }
}

void Reader::record(const OdDwgR12Record& t, OdByteReader in, size_t& understood) {
  const auto field = [&](const F& f) {
    out_.field(f, in);
    if (!out_.wereLikely()) throw OdError(eDwgObjectImproperlyRead);
    // Moves only when the value was read and is likely; otherwise the exception leaves the mark
    // behind the field before.
    understood = out_.tell();
  };
  // Drops doubts left from the header or an earlier record, which would otherwise condemn this
  // one's first field.
  out_.wereLikely();
  field({70, F::kByte});
  in.seek(kDwgR12RecordStart);
  for (const F& f : t.fields) field(f);
  if (t.table != OdDwgR12File::kLinetypes) return;
  // The dashes follow the fields, but their count stands at a fixed place, so the reader jumps
  // there and back. A count of 200 is taken as 12.
  const uint64_t dashes = in.tell();
  in.seek(kDwgR12DashCountAt);
  const unsigned count = std::min<unsigned>(in.u8(), kDwgR12Dashes);
  in.seek(dashes);
  for (unsigned i = 0; i < count; ++i) field({49, F::kReal});
}

// False when nothing of it is there.
bool Reader::entity(const OdDwgR12File::Entity& entity) {
  const size_t start = out_.tell();
  if (!odPutDwgR12Entity(entity, out_)) losses_.add("%n entit(y|ies) lack(s|) some settings");
  if (out_.tell() == start) return false;
  // The first one is the sheet itself.
  if (entity.type == OdDwgR12File::Entity::kViewport) out_.number(69, ++viewports_);
  return true;
}

void Reader::block(size_t number) {
  const OdByteReader& record = file_.records(OdDwgR12File::kBlocks)[number];
  if (!record.size()) return;
  const std::vector<OdDwgR12File::Entity> entities = file_.entitiesOf(number);
  // The first entity is the block's start. When it is missing or writes nothing, a bare BLOCK is
  // put down for the name and flags that follow, which come from the table's record.
  if (entities.empty() || !entity(entities[0])) out_.text(0, "BLOCK");
  out_.text(2, out_.names(OdDwgR12File::kBlocks)[number]);
  out_.number(70, record.data()[0]);
  for (size_t i = 1; i < entities.size(); ++i) entity(entities[i]);
  if (entities.empty())
    losses_.add("%n block(|s) lost (its|their) entities",
                '"' + OdString(out_.names(OdDwgR12File::kBlocks)[number].c_str()) + '"');
}

OdDwgR12Groups Reader::read() {
  section("HEADER");
  header();
  out_.text(0, "ENDSEC");
  section("TABLES");
  for (const OdDwgR12Record& t : kDwgR12Records) table(t);
  out_.text(0, "ENDSEC");
  section("BLOCKS");
  for (size_t i = 0; i < file_.records(OdDwgR12File::kBlocks).size(); ++i) block(i);
  out_.text(0, "ENDSEC");
  section("ENTITIES");
  const std::vector<OdDwgR12File::Entity> entities = file_.entities();
  const std::vector<std::string>& layers = out_.names(OdDwgR12File::kLayers);
  // Also true when there are no layers at all, 0 being equal to 0. Without entities or a single
  // named layer, nothing shows that the file was understood.
  if (entities.empty() && size_t(std::count(layers.begin(), layers.end(), "")) == layers.size())
    throw OdError(eDwgObjectImproperlyRead);
  for (const OdDwgR12File::Entity& e : entities) entity(e);
  out_.text(0, "ENDSEC");
  out_.text(0, "EOF");
  // Asked only now, because the count grows while the entities are fetched.
  if (const int lost = file_.lostEntities())
    faults_.note(odCounted(lost, "entit(y|ies) (is|are) damaged and (was|were) left out"));
  for (const OdString& message : losses_.messages()) faults_.note(message);
  return std::move(out_);
}

}  // namespace

OdDwgR12Groups odDxfOfDwgR12(const OdByteReader& bytes, OdDwgFaults& faults) {
  return Reader(bytes, faults).read();
}

void odReadDwgR12(const OdByteReader& bytes, OdDbDatabase& db, OdDwgFaults& faults) {
  // Has to live until dxfRead() returns, which works on its bytes through a bare pointer.
  const OdDwgR12Groups groups = odDxfOfDwgR12(bytes, faults);
  // The file doesn't name its code page, so it is judged by the letters that text() counted, and
  // set before the texts are read.
  db.setCodePage(db.codePageFor(odCodePageFromName(groups.codePage())));
  dxfRead(db, reinterpret_cast<const char*>(groups.bytes().data()), groups.bytes().size());
}
