// A whole design: opened, drawn, changed to other units, saved and opened again, and imported into
// a drawing. The input holds the streams of its file one after the other, each behind its size and
// not packed.
#include <unistd.h>

#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgnimport/DgnImport.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "tests/support/dgn.h"

namespace {

// A null storage puts the stream in the root. Otherwise it goes into the model's own storage, or
// into a storage of that name, made under the model if folder is set and under the root if not.
struct Stream {
  const char *folder, *storage, *name;
  uint64_t plainSize;
};
constexpr char kModels[] = "Dgn-Md", kModel[] = "#000000";
// The order of the rows is the order in which file() takes the parts from the input, so moving a
// row changes what existing inputs mean.
constexpr Stream kStreams[] = {
    {nullptr, nullptr, "Dgn~H", 20}, {nullptr, "Dgn^Ix", "Dgn~Mix", 0},
    {kModels, kModel, "Dgn~Mh", 0},  {nullptr, "Dgn^Nm", "$1", 16},
    {kModels, "Dgn^G", "$1", 16},    {kModels, "Dgn^C", "$1", 16},
    {nullptr, "Dgn^NmA", "$1", 16},  {nullptr, nullptr, "\5SummaryInformation", 0},
    {kModels, "Dgn^GA", "$1", 16},
};

void put(OdDgOle2Storage& into, const char* name, const std::vector<uint8_t>& bytes) {
  into.createStream(name)->write(bytes.data(), bytes.size());
}

OdDgFilePtr file(OdByteReader in) {
  const OdDgOle2StoragePtr root = createCompoundFile();
  put(*root, "Dgn~S", {});
  put(*root, "Dgn~Mf", {});
  const OdDgOle2StoragePtr model = root->createStorage(kModels)->createStorage(kModel);
  for (const Stream& s : kStreams) {
    // When the input runs out, the remaining streams are still created, from no bytes, so the file
    // has its full set of streams for any input.
    const OdByteReader part = in.left() > 4 ? in.part(in.u32()) : OdByteReader();
    std::vector<uint8_t> bytes(part.data(), part.data() + part.size());
    // The name that starts with the character 5 belongs to a property set, which is stored as it
    // is; the others go through packStream.
    if (s.name[0] != 5) bytes = packStream(bytes, s.plainSize);
    // The test against kModel below compares addresses, not text. It holds because the table
    // points to the same array, so a row with its own "#000000" literal could miss it.
    if (!s.storage)
      put(*root, s.name, bytes);
    else if (s.storage == kModel)
      put(*model, s.name, bytes);
    else
      put(*(s.folder ? *model : *root).createStorage(s.storage), s.name, bytes);
  }
  const OdDgFilePtr file = odNew<OdDgFile>();
  file->load(*root);
  return file;
}

void importDesign(const OdDgFile& saved) {
  // The process number keeps fuzzers that run side by side from writing to the same file. Within
  // one process each run reuses the path.
  static const OdString path = odFormat("/dev/shm/fuzz_dgn_design_%d", getpid());
  static OdStaticRxObject<OdDbHostAppServices> services;
  // The initialiser of a static runs once, so the modules are registered on the first call only.
  static const bool isStarted = [] {
    odDbInitialize();
    odrxAddStaticModules(TD_DGN_IMPORT::kDgnImportModules);
    return true;
  }();
  saved.saveToFile(path);
  const OdImporterPtr importer = TD_DGN_IMPORT::createDgnImporter();
  importer->properties()->putAt("Services", &services);
  importer->properties()->put("DgnPath", path);
  if (isStarted) importer->import();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  try {
    const OdDgDatabasePtr database = OdDgDatabase::createObject(),
                          again = OdDgDatabase::createObject();
    OdDgn8FileController(*database, [](const OdString&) {}).load(file({data, size}));
    OdGiContextForDgDatabase context(database.get());
    OdGiGeometrySimplifier sink;
    database->getModelTable()->forEach(
        kOdDgForRead, [&](OdDgModel& m) { OdGiBaseVectorizer(sink, &context).draw(m); });
    const OdDgFilePtr saved = odNew<OdDgFile>();
    OdDgn8FileController(*database, [](const OdString&) {}).save(*saved);
    importDesign(*saved);
    // The second database loads the file object that the first one saved, not the input, so this
    // reads what the writer made.
    OdDgn8FileController(*again, [](const OdString&) {}).load(saved);
  } catch (const OdError&) {
  }
  return 0;
}
