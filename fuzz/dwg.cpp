// Damaged and hostile DWG files, read as recovery does and saved again; or, when the input is no
// file, the data of one object of any class in any release.
#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dwg/OdDwgHeader.h"

namespace {

void readFile(const uint8_t* data, size_t size) {
  OdMemoryStream file({data, data + size});
  OdDbDatabasePtr db = odNew<OdDbDatabase>();
  db->readFile(&file, true);
  OdMemoryStream out;
  db->writeFile(&out, OdDb::kDwg, OdDb::kR2000);
}

void readObject(const uint8_t* data, size_t size) {
  constexpr OdDb::DwgVersion kReleases[] = {OdDb::kR13,   OdDb::kR14,   OdDb::kR2000, OdDb::kR2004,
                                            OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018};
  if (size < 4) return;
  static const OdDbDatabasePtr db = OdDbDatabase::create();
  const OdDb::DwgVersion version = kReleases[data[0] % 8];
  const std::vector<OdRxClass*>& classes = OdRxClass::all();
  OdRxClass* type = classes[data[1] % classes.size()];
  if (!type->isDerivedFrom(OdDbObject::rxClass())) return;
  const OdSmartPtr<OdDbObject> object = type->create();
  const OdDwgRoots roots;
  OdDwgFieldReader in(db, version);
  in.roots = &roots;
  const OdByteReader bytes(data + 3, size - 3);
  // The references stand behind the numbers, at a place that the input chooses.
  const uint64_t split = bytes.size() * 8 * data[2] / 256;
  in.data = OdDwgBitReader(bytes);
  in.handles = in.data;
  in.handles.seek(split);
  in.data.setEnd(split);
  if (version >= OdDb::kR2007) in.findStrings(split);
  object->fields(in);
  OdDwgFieldWriter out(db, version);
  out.roots = &roots;
  object->fields(out);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  odDbInitialize();
  odDwgInitialize();
  try {
    if (size > 6 && !std::memcmp(data, "AC10", 4))
      readFile(data, size);
    else
      readObject(data, size);
  } catch (const OdError&) {
  }
  return 0;
}
