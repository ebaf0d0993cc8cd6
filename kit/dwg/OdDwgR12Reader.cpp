#include "kit/dwg/OdDwgR12Reader.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgR12Groups.h"
#include "kit/dxf/DxfFile.h"

namespace {

using F = OdDwgR12Field;

constexpr struct Variable {
  uint16_t at;  // in the header
  const char* name;
  F value;
} kVariables[] = {
    {0x05E, "INSBASE", {10, F::kPoint}},        {0x078, "EXTMIN", {10, F::kPoint}},
    {0x090, "EXTMAX", {10, F::kPoint}},         {0x0A8, "LIMMIN", {10, F::kFlat}},
    {0x0B8, "LIMMAX", {10, F::kFlat}},          {0x128, "ORTHOMODE", {70, F::kShort}},
    {0x12A, "REGENMODE", {70, F::kShort}},      {0x12C, "FILLMODE", {70, F::kShort}},
    {0x12E, "QTEXTMODE", {70, F::kShort}},      {0x132, "LTSCALE", {40, F::kReal}},
    {0x13A, "TEXTSIZE", {40, F::kReal}},        {0x142, "TRACEWID", {40, F::kReal}},
    {0x14A, "CLAYER", {8, F::kLayer}},          {0x156, "PSLTSCALE", {70, F::kShort}},
    {0x164, "LUNITS", {70, F::kShort}},         {0x166, "LUPREC", {70, F::kShort}},
    {0x17A, "SKETCHINC", {40, F::kReal}},       {0x182, "FILLETRAD", {40, F::kReal}},
    {0x18A, "AUNITS", {70, F::kShort}},         {0x18C, "AUPREC", {70, F::kShort}},
    {0x18E, "TEXTSTYLE", {7, F::kTextStyle}},   {0x192, "ATTMODE", {70, F::kShort}},
    {0x194, "MENU", {1, F::kFixedText, 15}},    {0x1A3, "DIMSCALE", {40, F::kReal}},
    {0x1AB, "DIMASZ", {40, F::kReal}},          {0x1B3, "DIMEXO", {40, F::kReal}},
    {0x1BB, "DIMDLI", {40, F::kReal}},          {0x1C3, "DIMEXE", {40, F::kReal}},
    {0x1CB, "DIMTP", {40, F::kReal}},           {0x1D3, "DIMTM", {40, F::kReal}},
    {0x1DB, "DIMTXT", {40, F::kReal}},          {0x1E3, "DIMCEN", {40, F::kReal}},
    {0x1EB, "DIMTSZ", {40, F::kReal}},          {0x1F3, "DIMTOL", {70, F::kByte}},
    {0x1F4, "DIMLIM", {70, F::kByte}},          {0x1F5, "DIMTIH", {70, F::kByte}},
    {0x1F6, "DIMTOH", {70, F::kByte}},          {0x1F7, "DIMSE1", {70, F::kByte}},
    {0x1F8, "DIMSE2", {70, F::kByte}},          {0x1F9, "DIMTAD", {70, F::kByte}},
    {0x1FA, "LIMCHECK", {70, F::kShort}},       {0x229, "ELEVATION", {40, F::kReal}},
    {0x231, "THICKNESS", {40, F::kReal}},       {0x2E5, "DIMZIN", {70, F::kByte}},
    {0x2E6, "DIMRND", {40, F::kReal}},          {0x2EE, "DIMDLE", {40, F::kReal}},
    {0x2F6, "DIMBLK", {1, F::kFixedText, 33}},  {0x31B, "CECOLOR", {62, F::kShort}},
    {0x31D, "CELTYPE", {6, F::kLinetype}},      {0x31F, "TDCREATE", {40, F::kDate}},
    {0x327, "TDUPDATE", {40, F::kDate}},        {0x32F, "TDINDWG", {40, F::kDate}},
    {0x337, "TDUSRTIMER", {40, F::kDate}},      {0x33F, "USRTIMER", {70, F::kShort}},
    {0x343, "SKPOLY", {70, F::kShort}},         {0x353, "ANGBASE", {50, F::kAngle}},
    {0x35B, "ANGDIR", {70, F::kShort}},         {0x35D, "PDMODE", {70, F::kShort}},
    {0x35F, "PDSIZE", {40, F::kReal}},          {0x367, "PLINEWID", {40, F::kReal}},
    {0x36F, "USERI1", {70, F::kShort}},         {0x371, "USERI2", {70, F::kShort}},
    {0x373, "USERI3", {70, F::kShort}},         {0x375, "USERI4", {70, F::kShort}},
    {0x377, "USERI5", {70, F::kShort}},         {0x379, "USERR1", {40, F::kReal}},
    {0x381, "USERR2", {40, F::kReal}},          {0x389, "USERR3", {40, F::kReal}},
    {0x391, "USERR4", {40, F::kReal}},          {0x399, "USERR5", {40, F::kReal}},
    {0x3A1, "DIMALT", {70, F::kByte}},          {0x3A2, "DIMALTD", {70, F::kByte}},
    {0x3A3, "DIMASO", {70, F::kByte}},          {0x3A4, "DIMSHO", {70, F::kByte}},
    {0x3A5, "DIMPOST", {1, F::kFixedText, 16}}, {0x3B5, "DIMAPOST", {1, F::kFixedText, 16}},
    {0x3C5, "DIMALTF", {40, F::kReal}},         {0x3CD, "DIMLFAC", {40, F::kReal}},
    {0x3D5, "SPLINESEGS", {70, F::kShort}},     {0x3D7, "SPLFRAME", {70, F::kShort}},
    {0x3DD, "CHAMFERA", {40, F::kReal}},        {0x3E5, "CHAMFERB", {40, F::kReal}},
    {0x3ED, "MIRRTEXT", {70, F::kShort}},       {0x3FB, "UCSORG", {10, F::kPoint}},
    {0x413, "UCSXDIR", {10, F::kPoint}},        {0x42B, "UCSYDIR", {10, F::kPoint}},
    {0x47D, "DIMTOFL", {70, F::kByte}},         {0x47E, "DIMBLK1", {1, F::kFixedText, 33}},
    {0x49F, "DIMBLK2", {1, F::kFixedText, 33}}, {0x4C0, "DIMSAH", {70, F::kByte}},
    {0x4C1, "DIMTIX", {70, F::kByte}},          {0x4C2, "DIMSOXD", {70, F::kByte}},
    {0x4C3, "DIMTVP", {40, F::kReal}},          {0x4EE, "HANDSEED", {5, F::kHandle}},
    {0x4F6, "SURFU", {70, F::kShort}},          {0x4F8, "SURFV", {70, F::kShort}},
    {0x4FA, "SURFTYPE", {70, F::kShort}},       {0x4FC, "SURFTAB1", {70, F::kShort}},
    {0x4FE, "SURFTAB2", {70, F::kShort}},       {0x50C, "SPLINETYPE", {70, F::kShort}},
    {0x51C, "WORLDVIEW", {70, F::kShort}},      {0x52C, "DIMSTYLE", {2, F::kDimStyle}},
    {0x537, "SHADEDGE", {70, F::kShort}},       {0x539, "SHADEDIF", {70, F::kShort}},
    {0x5C7, "PUCSORG", {10, F::kPoint}},        {0x5DF, "PUCSXDIR", {10, F::kPoint}},
    {0x5F7, "PUCSYDIR", {10, F::kPoint}},       {0x631, "TILEMODE", {70, F::kShort}},
    {0x633, "PLIMCHECK", {70, F::kShort}},      {0x637, "PEXTMIN", {10, F::kPoint}},
    {0x64F, "PEXTMAX", {10, F::kPoint}},        {0x667, "PLIMMIN", {10, F::kFlat}},
    {0x677, "PLIMMAX", {10, F::kFlat}},         {0x6A9, "MAXACTVP", {70, F::kShort}},
    {0x6AB, "DIMGAP", {40, F::kReal}},          {0x6B3, "PELEVATION", {40, F::kReal}},
    {0x6BB, "VISRETAIN", {70, F::kShort}}};

// A record begins with its flags, its name and a mark of its use. What follows depends on the
// table.
constexpr uint64_t kRecordStart = 35;

// In the record of a line type, whose dashes come last.
constexpr uint64_t kDashCountAt = 84;
constexpr unsigned kDashes = 12;

struct Table {
  OdDwgR12File::Table table;
  const char* name;
  std::vector<F> fields;
};

const Table kTables[] = {
    {OdDwgR12File::kLinetypes,
     "LTYPE",
     {{3, F::kFixedText, 48}, {72, F::kByte}, {73, F::kByte}, {40, F::kReal}}},
    {OdDwgR12File::kLayers, "LAYER", {{62, F::kShort}, {6, F::kLinetype}}},
    {OdDwgR12File::kTextStyles,
     "STYLE",
     {{40, F::kReal},
      {41, F::kReal},
      {50, F::kAngle},
      {71, F::kByte},
      {42, F::kReal},
      {3, F::kFixedText, 64},
      {4, F::kFixedText, 64}}},
    {OdDwgR12File::kViews, "VIEW", {{40, F::kReal}, {10, F::kFlat}, {41, F::kReal}}},
    {OdDwgR12File::kUcs, "UCS", {{10, F::kPoint}, {11, F::kPoint}, {12, F::kPoint}}},
    {OdDwgR12File::kApplications, "APPID", {}},
    {OdDwgR12File::kViewports,
     "VPORT",
     {{10, F::kFlat},  {11, F::kFlat},  {17, F::kPoint}, {16, F::kPoint}, {51, F::kAngle},
      {40, F::kReal},  {12, F::kFlat},  {41, F::kReal},  {42, F::kReal},  {43, F::kReal},
      {44, F::kReal},  {71, F::kShort}, {72, F::kShort}, {73, F::kShort}, {74, F::kShort},
      {75, F::kShort}, {76, F::kShort}, {77, F::kShort}, {78, F::kShort}, {50, F::kAngle},
      {13, F::kFlat},  {14, F::kFlat},  {15, F::kFlat}}},
    {OdDwgR12File::kDimStyles,
     "DIMSTYLE",
     {{40, F::kReal},         {41, F::kReal},         {42, F::kReal},
      {43, F::kReal},         {44, F::kReal},         {45, F::kReal},
      {46, F::kReal},         {47, F::kReal},         {48, F::kReal},
      {140, F::kReal},        {141, F::kReal},        {142, F::kReal},
      {143, F::kReal},        {144, F::kReal},        {145, F::kReal},
      {71, F::kByte},         {72, F::kByte},         {73, F::kByte},
      {74, F::kByte},         {75, F::kByte},         {76, F::kByte},
      {77, F::kByte},         {78, F::kByte},         {170, F::kByte},
      {171, F::kByte},        {172, F::kByte},        {173, F::kByte},
      {174, F::kByte},        {175, F::kByte},        {3, F::kFixedText, 16},
      {4, F::kFixedText, 16}, {5, F::kFixedText, 33}, {6, F::kFixedText, 33},
      {7, F::kFixedText, 33}, {176, F::kShort},       {177, F::kShort},
      {178, F::kShort},       {146, F::kReal},        {147, F::kReal}}}};

class Reader {
 public:
  Reader(const OdByteReader& bytes, OdDwgFaults& faults)
      : file_(bytes, faults), out_(file_), faults_(faults) {}
  OdDwgR12Groups read();

 private:
  void section(const char* name) {
    out_.text(0, "SECTION");
    out_.text(2, name);
  }
  void header();
  void table(const Table& t);
  void record(const Table& t, OdByteReader in, size_t& understood);
  void view();
  void block(size_t number);
  bool entity(const OdDwgR12File::Entity& entity);

  OdDwgR12File file_;
  OdDwgR12Groups out_;
  OdDwgFaults& faults_;
  int viewports_ = 0, lost_ = 0;
};

void Reader::header() {
  out_.text(9, "$ACADVER");
  out_.text(1, "AC1009");
  for (const Variable& v : kVariables) {
    const size_t start = out_.tell();
    try {
      OdByteReader in = file_.header();
      in.seek(v.at);
      out_.text(9, '$' + std::string(v.name));
      out_.field(v.value, in);
    } catch (const OdError&) {  // R11 has fewer of them
      out_.takeBack(start);
      return;
    }
  }
}

void Reader::table(const Table& t) {
  out_.text(0, "TABLE");
  out_.text(2, t.name);
  const std::vector<OdByteReader>& records = file_.records(t.table);
  for (size_t i = 0; i < records.size(); ++i) {
    if (records[i].size() < kRecordStart) continue;  // deleted or damaged
    out_.text(0, t.name);
    out_.text(2, out_.names(t.table)[i]);
    // What another program made shorter, or otherwise, ends where it isn't understood.
    size_t understood = out_.tell();
    try {
      record(t, records[i], understood);
    } catch (const OdError&) {
    }
    out_.takeBack(understood);
  }
  if (t.table == OdDwgR12File::kViewports && records.empty()) view();
  out_.text(0, "ENDTAB");
}

// Drawings that were never divided into viewports have what was seen last in the header.
void Reader::view() {
  constexpr uint64_t kViewAt = 0xC8, kViewEnd = 0xE8;
  OdByteReader in = file_.header();
  if (in.size() < kViewEnd) return;
  in.seek(kViewAt);
  out_.text(0, "VPORT");
  out_.text(2, "*ACTIVE");
  out_.field({12, F::kPoint}, in);
  out_.field({40, F::kReal}, in);
}

void Reader::record(const Table& t, OdByteReader in, size_t& understood) {
  const auto field = [&](const F& f) {
    out_.field(f, in);
    if (!out_.wereLikely()) throw OdError(eDwgObjectImproperlyRead);
    understood = out_.tell();
  };
  out_.wereLikely();
  field({70, F::kByte});
  in.seek(kRecordStart);
  for (const F& f : t.fields) field(f);
  if (t.table != OdDwgR12File::kLinetypes) return;
  const uint64_t dashes = in.tell();
  in.seek(kDashCountAt);
  const unsigned count = std::min<unsigned>(in.u8(), kDashes);
  in.seek(dashes);
  for (unsigned i = 0; i < count; ++i) field({49, F::kReal});
}

// False when nothing of it is there.
bool Reader::entity(const OdDwgR12File::Entity& entity) {
  const size_t start = out_.tell();
  lost_ += !odPutDwgR12Entity(entity, out_);
  if (out_.tell() == start) return false;
  // The first one is the sheet itself.
  if (entity.type == OdDwgR12File::Entity::kViewport) out_.number(69, ++viewports_);
  return true;
}

void Reader::block(size_t number) {
  const OdByteReader& record = file_.records(OdDwgR12File::kBlocks)[number];
  if (!record.size()) return;
  const std::vector<OdDwgR12File::Entity> entities = file_.entitiesOf(number);
  if (entities.empty() || !entity(entities[0])) out_.text(0, "BLOCK");
  out_.text(2, out_.names(OdDwgR12File::kBlocks)[number]);
  out_.number(70, record.data()[0]);
  for (size_t i = 1; i < entities.size(); ++i) entity(entities[i]);
  if (entities.empty())
    faults_.note(QStringLiteral("The entities of the block %1 are missing")
                     .arg(out_.names(OdDwgR12File::kBlocks)[number].c_str()));
}

OdDwgR12Groups Reader::read() {
  section("HEADER");
  header();
  out_.text(0, "ENDSEC");
  section("TABLES");
  for (const Table& t : kTables) table(t);
  out_.text(0, "ENDSEC");
  section("BLOCKS");
  for (size_t i = 0; i < file_.records(OdDwgR12File::kBlocks).size(); ++i) block(i);
  out_.text(0, "ENDSEC");
  section("ENTITIES");
  for (const OdDwgR12File::Entity& e : file_.entities()) entity(e);
  out_.text(0, "ENDSEC");
  out_.text(0, "EOF");
  if (lost_)
    faults_.note(QStringLiteral("%1 entities hold values of an unknown layout, which were left out")
                     .arg(lost_));
  return std::move(out_);
}

}  // namespace

void odReadDwgR12(const OdByteReader& bytes, OdDbDatabase& db, OdDwgFaults& faults) {
  OdDwgR12Groups groups = Reader(bytes, faults).read();
  db.setCodePage(db.codePageFor(odCodePageFromName(groups.codePage())));
  dxfRead(db, reinterpret_cast<const char*>(groups.bytes().data()), groups.bytes().size());
}
