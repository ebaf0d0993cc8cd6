// How a design lies in its file: what damage costs, and what is told meanwhile.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Serves as both the host services and their progress meter: getProgressMeter hands back the
// object itself, so whatever a load reports ends up in log, limit and done. The log mixes start
// texts and "stopped" in the order of the calls, which lets a test see whether a meter was closed.
struct Services : OdDgHostAppServices, OdDbHostAppProgressMeter {
  OdDbHostAppProgressMeter& getProgressMeter() override { return *this; }
  void start(const OdString& text) override { log << text; }
  void setLimit(int steps) override { limit = steps; }
  void meterProgress() override { ++done; }
  void stop() override { log << "stopped"; }
  QStringList log;
  int limit = 0, done = 0;
};

// Goes the same way as a real save: the controller turns the database into an OdDgFile, and that
// is written as a compound file into memory. The bytes can be given to openCompoundFile as they
// are.
Bytes saved(OdDgDatabase& database, const OdDgWarning& warning = {}) {
  OdStaticRxObject<OdDgFile> file;
  OdDgn8FileController(database, warning).save(file);
  OdMemoryStream stream;
  file.saveToStream(stream, warning);
  return stream.bytes();
}

// An element that needs others which come later in the file.
struct Early : OdDgElement {
  ODDG_ELEMENT(Early, OdDgElement, 200, 0)
  static QStringList log;
  // Runs for reading and writing alike, so the number is passed through the filer before anything
  // is decided. Only a read that belongs to the loading of a file goes on: a write, or a read
  // without a file controller, ends at the return and leaves no action behind.
  void fields(OdDgFiler& f) override {
    uint32_t needs = 201;
    f.u32(needs);
    if (!f.reading() || !f.database() || !f.database()->fileController()) return;
    // The action runs after fields has returned and holds the element by a bare pointer, so the
    // element must live until the controller has run its actions.
    f.database()->fileController()->addPostLoadAction([this, database = f.database()] {
      // Model 1 is the annex, and its lines come after the elements of model 0. Its count is 3
      // only if the action waited until the annex was loaded too; the log then gets the handle
      // followed by 1.
      const bool there =
          database->getModelTable()->getAt(1).open<OdDgModel>()->graphicElements().size() == 3;
      log << odFormat("%llu %d", static_cast<unsigned long long>(elementId().getHandle()), there);
    });
  }
};
// Shared by all objects of the type, because the elements that log here are made by the loader and
// the test has no pointer to them.
QStringList Early::log;
ODRX_DEFINE(Early)

// Model "Model" has 1500 lines in two streams, model "Annex" three, with an XAttribute each.
struct DesignFile : testing::Test {
  // Declared first, so it is built before the services and the design, and is destroyed after
  // them.
  DgnModule module;
  const OdSmartPtr<Services> services = odNew<Services>();
  QStringList warnings;
  // Loading and saving both report here, so the list grows over a whole test unless the test
  // clears it.
  const OdDgWarning warning = [this](const OdString& w) { warnings << w; };
  Bytes good;

  // Builds a fresh design for each test and keeps it only as bytes. Tests copy good before they
  // damage it, and as this save is given no warning function of the fixture, warnings is still
  // empty when a test begins.
  DesignFile() {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    const OdDgModelPtr annex = OdDgModel::createObject();
    annex->setName("Annex");
    // The model that is there from the start has the number 0 and the annex gets 1; the tests look
    // both up by these numbers.
    database->getModelTable()->add(annex);
    auto fill = [](OdDgModel& model, int count) {
      for (int i = 0; i < count; ++i) {
        const auto line = OdDgLine3d::createObject();
        // The count tells the annex from the big model, so only its three lines get an XAttribute.
        // Another model filled with three lines would get them too.
        if (count == 3) {
          const auto note = odNew<OdDgProxyXAttribute>(0x1234);
          note->setData({1, 2, 3, 4});
          line->addXAttribute(note.get());
        }
        line->setEndPoint({std::sin(i) * 1e4, std::cos(i) * 1e4, i + 0.5});
        model.addElement(line);
      }
    };
    // The 1500 lines are divided into 999 in the stream "$1" and 501 in "$2". The damage table
    // counts on this: without "$2" there are 999 lines left, without "$1" 501.
    fill(*database->getActiveModelId().open<OdDgModel>(kOdDgForWrite), 1500);
    fill(*annex, 3);
    good = saved(*database);
  }

  // Reads in two steps, first the storages into an OdDgFile and then that into the database, with
  // the same warning function for both. The services are set before, as the meter is asked for
  // during the load. An OdError from either step goes on to the caller.
  OdDgDatabasePtr load(const OdDgOle2Storage& root) {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->setHostAppServices(services.get());
    const OdDgFilePtr file = odNew<OdDgFile>();
    file->load(root, warning);
    OdDgn8FileController(*database, warning).load(file);
    return database;
  }
  // Opens the written bytes again, so the tests look at what is in the file and not at what the
  // database has in memory.
  OdDgOle2StoragePtr save(OdDgDatabase& database) {
    return openCompoundFile(saved(database, warning));
  }
};

// The storage of a path, made where it is missing.
OdDgOle2StoragePtr folderOf(const OdDgOle2Storage& root, const QStringList& path) {
  // Begins with a second handle to the root, which works on the same file: what is created through
  // it is seen through root as well. With an empty path this handle is the result.
  auto folder = std::make_unique<OdDgOle2Storage>(root);
  for (const OdString& name : path)
    folder = folder->has(name) ? folder->openStorage(name) : folder->createStorage(name);
  return folder;
}
// The last part of the path names the stream and those before it the storages. "History/1/$1" thus
// makes "History" and "1" where needed, while "Stamp" leaves no storages and goes straight into
// the root.
void putStream(const OdDgOle2Storage& root, const OdString& path, const Bytes& bytes) {
  QStringList parts = path.split('/');
  const OdString name = parts.takeLast();
  folderOf(root, parts)->createStream(name)->write(bytes.data(), bytes.size());
}
// All streams by their paths.
std::map<OdString, Bytes> streamsOf(const OdDgOle2Storage& folder, const OdString& path = {}) {
  // Each level puts its own path before the names, which gives keys such as
  // "Dgn-Md/#000000/Dgn^G/$1". It calls itself once per level of storages, so it suits only
  // directories of moderate depth.
  std::map<OdString, Bytes> all;
  for (const OdDgOle2Storage::Child& child : folder.children())
    if (child.isStorage)
      all.merge(streamsOf(*folder.openStorage(child), path + child.name + '/'));
    else
      all[path + child.name] = folder.openStream(child)->bytes();
  return all;
}

// Changes what a stream holds, unpacked behind its plain bytes.
void change(OdDgOle2Storage& folder, const char* name, uint64_t plainSize,
            const std::function<void(Bytes&)>& how) {
  const OdDgOle2StreamPtr stream = folder.openStream(name);
  // The unpacked bytes still have the plain ones in front, so places given to how count from the
  // start of the stream: with a plainSize of 16, the first record begins at 16.
  Bytes bytes = unpackStream(stream->bytes(), plainSize);
  how(bytes);
  bytes = packStream(bytes, plainSize);
  // Changed bytes may pack shorter than the old ones. Zeros then fill the stream up to its former
  // size, so that nothing of the old packed data is left behind the new.
  bytes.resize(std::max<size_t>(bytes.size(), stream->size()));
  stream->write(bytes.data(), bytes.size());
}

size_t entryOf(const Bytes& file, const QString& name) {
  // Names in a compound file's directory are UTF-16 with a closing zero. The zero is searched for
  // as well, hence the two extra bytes, and keeps "$1" from matching the start of a longer name.
  // The name opens its directory entry, so the place found is also that of the entry, and offsets
  // can be added to it. The name must be there: otherwise the result is the size of the file.
  const auto* text = reinterpret_cast<const uint8_t*>(name.utf16());
  return size_t(std::search(file.begin(), file.end(), text, text + 2 * name.size() + 2) -
                file.begin());
}
template <class T>
T& at(Bytes& bytes, size_t place) {
  // Returns a reference, so the same call reads a number or overwrites it. The place isn't
  // checked; all bytes of T must lie within the vector.
  return *reinterpret_cast<T*>(&bytes[place]);
}

// Each case damages its own copy of the good file in one place, loads it, and compares the lines
// left in both models, the XAttributes left in the annex, and the warning. A case may change the
// raw file, the opened streams, or nothing.
TEST_F(DesignFile, DamageCostsOnlyWhatItHits) {
  struct Damage {
    const char* where;
    std::function<void(Bytes& file)> toFile;
    std::function<void(OdDgOle2Storage& root)> toStream;
    int lines, annexLines;
    const char* told;  // in the only warning
    int noted = 3;     // lines of the annex that have their XAttributes, of those that came
  };
  auto model = [](OdDgOle2Storage& root, const char* name) {
    return root.openStorage("Dgn-Md")->openStorage(name);
  };
  const Damage kDamages[] = {
      {"nowhere", {}, {}, 1500, 3, nullptr},
      {"sector table",
       [](Bytes& f) {
         // The header holds at 76 the number of the first sector of the sector table. The header
         // itself fills the first 512 bytes, so sector 0 begins at 512 and sector 3 at 2048.
         const size_t table = (at<uint32_t>(f, 76) + 1) * 512;
         // A directory entry has the first sector of its stream at 116.
         const uint32_t start = at<uint32_t>(f, entryOf(f, "$2") + 116);
         // Each sector has four bytes in the table that name the next one. With a number that no
         // sector has, the chain of "$2" breaks after its first sector. The place is right only
         // while start is below 128, as one sector of the table has room for 128 numbers.
         at<uint32_t>(f, table + 4 * start) = 0x7FFFFFFF;
       },
       {},
       999,
       3,
       "part of the design"},
      {"type of a directory entry",
       [](Bytes& f) { f[entryOf(f, "$2") + 66] = 77; },
       {},
       999,
       3,
       "part of the design"},
      {"name of a directory entry",  // now there are two of that name, and both are read
       [](Bytes& f) { f[entryOf(f, "$2") + 2] = '1'; },
       {},
       1500,
       3,
       nullptr},
      {"link of a directory entry",
       [](Bytes& f) { at<uint32_t>(f, entryOf(f, "$2") + 72) = 0x80000001; },
       {},
       999,
       3,
       "part of the design"},
      {"model index",
       {},
       [](OdDgOle2Storage& root) {  // the second entry is too short for its texts
         // Entries begin at 16 and have their size in two bytes at their own offset 16. Had the
         // first one 60 bytes, the second would begin at 76 and its size would be at 92. The lines
         // still all come, since the models are found by their storages.
         change(*root.openStorage("Dgn^Ix"), "Dgn~Mix", 0,
                [](Bytes& b) { at<uint16_t>(b, 16 + at<uint16_t>(b, 16 + 16) + 16) = 7; });
       },
       1500,
       3,
       "list of models"},
      {"model header",
       {},
       [&](OdDgOle2Storage& root) {
         change(*model(root, "#000001"), "Dgn~Mh", 0, [](Bytes& b) { b.resize(50); });
       },
       1500,
       3,
       "Annex"},
      {"packed bytes of a chunk",
       {},
       [&](OdDgOle2Storage& root) {
         const auto stream = model(root, "#000000")->openStorage("Dgn^G")->openStream("$1");
         Bytes bytes = stream->bytes();
         // One wrong byte in the packed part costs the whole stream, as it is unpacked in one
         // piece: the 999 lines of "$1" go, and the 501 of "$2" stay.
         bytes[100] ^= 0xFF;
         stream->write(bytes.data(), bytes.size());
       },
       501,
       3,
       "999 elements are lost"},
      {"fields of a record",
       {},
       [&](OdDgOle2Storage& root) {  // they end too early
         // Only the number at 12 of the first record is lowered. The size at 8 stays right, so the
         // next record is still found and a single line is lost.
         change(*model(root, "#000001")->openStorage("Dgn^G"), "$1", 16,
                [](Bytes& b) { at<uint32_t>(b, 16 + 12) -= 8; });
       },
       1500,
       2,
       "1 element is lost"},
      {"size of a record",
       {},
       [&](OdDgOle2Storage& root) {
         // A record takes 4 bytes and twice the number at its offset 8. If that were 100, the
         // second record would begin at 16 + 4 + 200 = 220 and have its size at 228. Once this
         // size is wrong, the third record can't be found either, so two lines are lost.
         change(*model(root, "#000001")->openStorage("Dgn^G"), "$1", 16, [](Bytes& b) {
           at<uint32_t>(b, 16 + 4 + 2 * at<uint32_t>(b, 16 + 8) + 8) = 0x7FFFFFFF;
         });
       },
       1500,
       1,
       "2 elements are lost"},
      {"an XAttribute",
       {},
       [&](OdDgOle2Storage& root) {  // claims more bytes than its set has
         change(*model(root, "#000001")->openStorage("Dgn^GA"), "$1", 16,
                [](Bytes& b) { at<uint32_t>(b, 16 + 28 + 8) = 1000; });
       },
       1500,
       3,
       "damaged properties",
       2},
      {"a record that nothing needs",  // and which is saved as it is
       {},
       [](OdDgOle2Storage& root) { root.openStream("Dgn~Mf")->write("damaged", 7); },
       1500,
       3,
       nullptr},
  };
  for (const Damage& damage : kDamages) {
    Bytes file = good;
    if (damage.toFile) damage.toFile(file);
    // Changes to the raw file must come before this, as the directory is read here; changes to
    // streams need the opened storages and come after.
    const OdDgOle2StoragePtr root = openCompoundFile(file);
    if (damage.toStream) damage.toStream(*root);
    warnings.clear();
    const OdDgDatabasePtr database = load(*root);
    // A model that is missing gives -1, which keeps it apart from one that came without lines.
    auto lines = [&](uint32_t number) {
      const auto m = database->getModelTable()->getAt(number).open<OdDgModel>();
      return m ? int(m->graphicElements().size()) : -1;
    };
    EXPECT_EQ(lines(0), damage.lines) << damage.where;
    EXPECT_EQ(lines(1), damage.annexLines) << damage.where;
    int noted = 0;
    for (OdDgElementId id :
         database->getModelTable()->getAt(1).open<OdDgModel>()->graphicElements())
      noted += int(id.openElement()->getXAttributes(0x1234).size());
    // A lost line takes its XAttribute with it. Where a broken size leaves one line of the annex,
    // the minimum of 3 and 1 asks for one.
    EXPECT_EQ(noted, std::min(damage.noted, damage.annexLines)) << damage.where;
    EXPECT_EQ(warnings.size(), damage.told ? 1 : 0) << damage.where;
    // Cases without a text pass here, since a null text counts as empty and every text contains
    // the empty one. That they gave no warning is checked by the count before.
    EXPECT_TRUE(warnings.join("\n").contains(damage.told))
        << damage.where << ": " << warnings.join("\n").toStdString();
  }
}

// Without these nothing can be read; the meter stops all the same.
TEST_F(DesignFile, WhatADesignCantDoWithout) {
  struct Damage {
    std::function<void(OdDgOle2Storage& root)> how;
    OdResult error;
  };
  // The size includes the 20 plain bytes, because change hands them over with the rest: 824 means
  // 804 unpacked bytes behind them.
  auto resize = [](uint64_t size) {
    return [size](OdDgOle2Storage& root) {
      change(root, "Dgn~H", 20, [size](Bytes& b) { b.resize(size); });
    };
  };
  // The cases come in pairs on both sides of a limit: one byte decides whether the header will do,
  // and "Dgn~ULC" stops the load only as a storage, not as a stream.
  const Damage kDamages[] = {
      {resize(823), eInvalidInput},
      {resize(824), eOk},
      {[](OdDgOle2Storage& root) { root.createStorage("Dgn~ULC"); }, eEncryptingError},
      {[](OdDgOle2Storage& root) { root.createStream("Dgn~ULC"); }, eOk},
  };
  for (const Damage& damage : kDamages) {
    const OdDgOle2StoragePtr root = openCompoundFile(good);
    damage.how(*root);
    OdResult error = eOk;
    try {
      load(*root);
    } catch (const OdError& e) {
      error = e.code();
    }
    EXPECT_EQ(error, damage.error);
    // The services are the same for all cases, so the newest entry is the one that counts. It must
    // be "stopped" also when load has thrown.
    EXPECT_EQ(services->log.takeLast(), "stopped");
  }
}

TEST_F(DesignFile, WhatOtherProgramsPutThereIsSavedAgain) {
  const OdDgOle2StoragePtr root = openCompoundFile(good);
  const QStringList kept = {"Stamp",
                            "\5Properties",
                            "History/1/$1",
                            "Dgn^Ix/More",
                            "Dgn^NmA/^AH",
                            "Dgn-Md/#000000/Notes",
                            "Dgn-Md/#000000/Dgn^GA/^AH",
                            "Dgn-Md/#000009/Dgn^G/$1"};  // a model that the index doesn't list
  // The first belongs to the model that is erased. The second lies in a storage that the index
  // doesn't list and whose number the new model takes over, so it has to give way, with a warning.
  const QStringList gone = {"Dgn-Md/#000001/Notes", "Dgn-Md/#000002/Dgn^G/$7"};
  for (const OdString& path : kept + gone) putStream(*root, path, {1, uint8_t(path.size())});
  root->setClassId({7});
  root->openStorage("History")->setClassId({8});

  // Model 1 goes, and a new one gets the number 2.
  const OdDgDatabasePtr database = load(*root);
  // Added while model 1 is still in the table, so that 2 is the next free number.
  database->getModelTable()->add(OdDgModel::createObject());
  database->getModelTable()->getAt(1).openElement(kOdDgForWrite)->erase();
  const OdDgOle2StoragePtr again = save(*database);
  std::map<OdString, Bytes> streams = streamsOf(*again);
  // A path that is missing gives empty bytes here and fails the comparison.
  for (const OdString& path : kept)
    EXPECT_EQ(streams[path], (Bytes{1, uint8_t(path.size())})) << qPrintable(path);
  for (const OdString& path : gone) EXPECT_FALSE(streams.count(path)) << qPrintable(path);
  EXPECT_FALSE(again->openStorage("Dgn-Md")->has("#000001"));
  EXPECT_EQ(again->getClassId()[0], 7);
  EXPECT_EQ(again->openStorage("History")->getClassId()[0], 8);
  ASSERT_EQ(warnings.size(), 1);
  EXPECT_TRUE(warnings[0].contains("#000002"));
}

TEST_F(DesignFile, ItsPartsCanBeChangedOneByOne) {
  const QTemporaryDir folder;
  const OdString path = folder.filePath("design.dgn");
  openCompoundFile(good)->save(path);
  const OdDgFilePtr file = openDgnFile(path);
  const OdDgChunkPtr packed = file->getChunk("dgn~MF");
  Bytes expected = packed->data();
  // What the next two calls should give: writing begins one byte behind the end, so the gap is
  // filled with a 0, and then come two of the three bytes in more. A chunk of 100 bytes grows to
  // 103.
  expected.insert(expected.end(), {0, 7, 8});
  OdMemoryStream more({7, 8, 9});
  packed->readBytesAt(packed->size() + 1, more, 2);
  // Overwrites the bytes 3 to 5 in place and leaves the size alone.
  packed->writeBytesAt(3, "new", 3);
  std::copy_n("new", 3, expected.begin() + 3);
  file->saveToFile();
  const OdDgFilePtr again = openDgnFile(path);
  // The name is spelled in other letter case than at the first call; both find the same chunk.
  EXPECT_EQ(again->getChunk("Dgn~Mf")->data(), expected);
  EXPECT_EQ(again->numElementRecords(), file->numElementRecords());

  EXPECT_FALSE(file->getBlock("Dgn~Mf"));
  EXPECT_THROW(file->getBlockAt(file->numBlocks()), OdError);
  EXPECT_THROW(file->addChunk(nullptr), OdError);
}

TEST_F(DesignFile, ARealOneIsSavedWithAllItsStreamsAndRecords) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgOle2StoragePtr root = openCompoundFile(path);
  std::map<OdString, Bytes> after = streamsOf(*save(*load(*root)));
  EXPECT_EQ(after.size(), 13u);
  for (const auto& [name, bytes] : streamsOf(*root)) {
    ASSERT_TRUE(after.count(name)) << qPrintable(name);
    // Streams with a "$" are packed behind 16 plain bytes. They are compared unpacked, so that
    // only their content matters and not how well it was packed.
    if (name.contains('$')) {
      const Bytes was = unpackStream(bytes, 16), is = unpackStream(after[name], 16);
      ASSERT_EQ(is.size(), was.size()) << qPrintable(name);
      // The last bit of a view's lengths may not survive the change of units.
      size_t end = name.contains("A/") ? is.size() : 16;
      for (size_t i = 16, isView = false; i < is.size(); ++i) {
        if (i == end) {  // a record begins
          isView = was[i + 4] == 98;
          // The sum leads to the start of the next record: one that begins at 16 and has 50 at its
          // offset 8 is 104 bytes long, so the next begins at 120.
          end += 4 + 2 * OdByteReader(was).slice(i + 8, 4).u32();
        }
        EXPECT_NEAR(is[i], was[i], isView ? 1 : 0) << qPrintable(name) << ' ' << i;
      }
    } else if (!name.contains("Dgn~H") && !name.contains("Dgn~M")) {  // these tell the time
      EXPECT_EQ(after[name], bytes) << qPrintable(name);
    }
  }
  EXPECT_TRUE(warnings.isEmpty());
}

TEST_F(DesignFile, OddDirectoriesAreSaved) {
  Bytes file = good;
  // Two bytes on is the second character, the "S" behind the \5.
  file[entryOf(file, "\5SummaryInformation") + 2] = 's';  // letter case doesn't count in names
  OdDgOle2StoragePtr root = openCompoundFile(file);
  OdDgOle2StoragePtr deep = root->createStorage("d");
  // So deep that code which calls itself for every level could run out of stack. The depth is
  // therefore counted with a loop below, not with streamsOf.
  for (int i = 0; i < 50000; ++i) deep = deep->createStorage("d");
  root = save(*load(*root));
  EXPECT_TRUE(root->has("\5SummaryInformation"));
  int depth = 0;
  // Ends when openStorage finds no further "d" and gives null. The first storage and the 50000
  // within it make 50001.
  for (deep = root->openStorage("d"); deep; deep = deep->openStorage("d")) ++depth;
  EXPECT_EQ(depth, 50001);
}

TEST_F(DesignFile, OneDamagedSummaryLeavesTheOther) {
  const OdDgDatabasePtr database = load(*openCompoundFile(good));
  database->getDocumentSummaryInformation().setCompany("Acme");
  const OdDgOle2StoragePtr root = save(*database);
  const OdDgOle2StreamPtr summary = root->openStream("\5SummaryInformation");
  Bytes bytes = summary->bytes();
  // A property set has the place of its first section at 44, and the section begins with its size
  // in four bytes, followed by the number of values. For a section at 48 the number is at 52.
  at<uint32_t>(bytes, at<uint32_t>(bytes, 44) + 4) = 0x7FFFFFFF;  // the number of its values
  summary->write(bytes.data(), bytes.size());
  EXPECT_EQ(load(*root)->getDocumentSummaryInformation().getCompany(), "Acme");
  EXPECT_EQ(warnings.size(), 1);
}

TEST_F(DesignFile, WithoutIndexEveryModelStorageIsAModel) {
  for (const char* name : {"x000001", "#000000"}) {
    SCOPED_TRACE(name);
    Bytes file = good;
    file[entryOf(file, "Dgn^Ix")] = 'x';
    const size_t entry = entryOf(file, "#000001");
    // Writes just the low byte of each UTF-16 character. Both names are as long as the old one, so
    // the entry stays valid. The first has no number to read, and the second repeats that of the
    // other model.
    for (size_t i = 0; name[i]; ++i) file[entry + 2 * i] = uint8_t(name[i]);
    const OdDgDatabasePtr database = load(*openCompoundFile(file));
    ASSERT_EQ(database->getModelTable()->ids().size(), 2u);
    size_t lines = 0;
    for (const uint32_t number : {0, 1})
      lines += database->getModelTable()->getAt(number).open<OdDgModel>()->graphicElements().size();
    // Only the sum is checked, 1500 and 3, which leaves open which of the two models gets which
    // number.
    EXPECT_EQ(lines, 1503u);
    EXPECT_EQ(load(*save(*database))->getModelTable()->ids().size(), 2u);
  }

  Bytes file = good;
  file[entryOf(file, "Dgn-Md")] = 'x';
  load(*openCompoundFile(file));
  // The warnings were never cleared, so this also shows that the loads in the loop gave none.
  EXPECT_EQ(warnings,
            (QStringList{"The model \"Model\" is missing", "The model \"Annex\" is missing"}));
}

// The annex's three lines all claim the handle of the first, and there are hardly any left.
TEST_F(DesignFile, ElementsNeverShareAHandle) {
  const OdDgOle2StoragePtr root = openCompoundFile(good);
  // The eight bytes at 316 become 0xFFFFFFFFFFFFFFFE, lowest byte first, which leaves hardly a
  // number to count on to.
  change(*root, "Dgn~H", 20, [](Bytes& b) { std::fill_n(&b[316], 8, 0xFF), b[316] = 0xFE; });
  change(*folderOf(*root, {"Dgn-Md", "#000001", "Dgn^G"}), "$1", 16, [](Bytes& b) {
    // The three records are equally long, so a third of what follows the plain bytes is the length
    // of one. The handle is at 20 in each.
    for (size_t i = 1, size = (b.size() - 16) / 3; i < 3; ++i)
      std::copy_n(&b[16 + 20], 8, &b[16 + i * size + 20]);
  });
  const OdDgDatabasePtr database = load(*root);
  std::set<OdDgElement*> lines;
  size_t noted = 0;
  for (OdDgElementId id :
       database->getModelTable()->getAt(1).open<OdDgModel>()->graphicElements()) {
    lines.insert(id.openElement());
    noted += id.openElement()->getXAttributes(0x1234).size();
  }
  EXPECT_EQ(lines.size(), 3u);
  // XAttributes are matched to their elements by handle. One line keeps the handle that all three
  // claimed and finds its own; the other two get new handles, for which the file has nothing.
  EXPECT_EQ(noted, 1u);

  // Takes the handle just below the highest. The two elements added next must still get ids that
  // differ.
  database->getElementIdForHandle(UINT64_MAX - 1, true);
  const OdDgElementId first = database->addElement(OdDgLine3d::createObject());
  EXPECT_NE(database->addElement(OdDgLine3d::createObject()), first);
}

TEST_F(DesignFile, LoadingAndSavingChangeNothing) {
  const OdDgDatabasePtr database = load(*openCompoundFile(good));
  const auto annex = database->getModelTable()->getAt(1).open<OdDgModel>(kOdDgForWrite);
  const auto node = OdDgTextNode3d::createObject();
  annex->addElement(node);
  node->setTextNodeNumber(0);
  annex->setWorkingUnit(kSubUnits);
  const OdDgDatabasePtr again = load(*save(*database));
  EXPECT_EQ(annex->getWorkingUnit(), kSubUnits);
  EXPECT_DOUBLE_EQ(annex->graphicElements()[0].open<OdDgLine3d>()->getEndPoint().z, 500);
  EXPECT_EQ(database->getWorkingUnitKind(), kMasterUnits);
  EXPECT_EQ(again->getElementId(node->elementId().getHandle())
                .open<OdDgTextNode3d>()
                ->getTextNodeNumber(),
            0u);

  annex->setEntryId(0);  // the other one has that
  EXPECT_THROW(save(*database), OdError);
  // A save that fails on the doubled number must leave the unit alone too.
  EXPECT_EQ(annex->getWorkingUnit(), kSubUnits);
}

TEST_F(DesignFile, ProgressCountsElements) {
  const OdDgDatabasePtr database = load(*openCompoundFile(good));
  EXPECT_EQ(services->log, (QStringList{"Loading DGN file...", "stopped"}));
  // The limit is above the 1500 and 3 lines because the design has other elements that are counted
  // as well.
  EXPECT_GT(services->limit, 1503);
  EXPECT_EQ(services->done, services->limit);
  // The controller is there only during the load. Early::fields relies on this to tell a load from
  // other reads.
  EXPECT_FALSE(database->fileController());
}

TEST_F(DesignFile, ElementsAreCompletedWhenAllAreThere) {
  // Must come before the load below, which has to make objects of this type from their records.
  registerDgElement<Early>("Early");
  const OdDgDatabasePtr database = load(*openCompoundFile(good));
  uint64_t handles[2];
  for (uint64_t& handle : handles) {
    const auto early = odNew<Early>();
    database->getModelTable()->getAt(0).open<OdDgModel>(kOdDgForWrite)->addElement(early);
    handle = early->elementId().getHandle();
  }
  load(*save(*database));
  // The actions run in reverse order, the last one added first, so the second handle comes before
  // the first. Both end in 1, as the annex was complete by then.
  EXPECT_EQ(Early::log,
            (QStringList{QString("%1 1").arg(handles[1]), QString("%1 1").arg(handles[0])}));
}

}  // namespace
