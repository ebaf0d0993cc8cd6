#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <functional>
#include <map>

#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "tests/support/samples.h"

namespace {

using Streams = std::map<QString, std::vector<uint8_t>>;

void walk(const OdDgOle2Storage& storage, const QString& path, Streams& streams, int& storages) {
  for (const OdDgOle2Storage::Child& child : storage.children()) {
    const QString name = path + "/" + child.name;
    if (child.isStorage) {
      ++storages;
      walk(*storage.openStorage(child.name), name, streams, storages);
    } else {
      streams[name] = storage.openStream(child.name)->bytes();
    }
  }
}

void copy(const OdDgOle2Storage& from, OdDgOle2Storage& to) {
  for (const OdDgOle2Storage::Child& child : from.children()) {
    if (child.isStorage) {
      copy(*from.openStorage(child.name), *to.createStorage(child.name));
    } else {
      const std::vector<uint8_t>& bytes = from.openStream(child.name)->bytes();
      to.createStream(child.name)->write(bytes.data(), bytes.size());
    }
  }
}

std::vector<uint8_t> saved(const OdDgOle2Storage& root) {
  OdMemoryStream stream;
  root.save(stream);
  return stream.bytes();
}

TEST(CompoundFile, RealFileComesBackThroughTheWriter) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgOle2StoragePtr file = openCompoundFile(path);
  ASSERT_TRUE(file);
  EXPECT_EQ(file->getName(), "Root Entry");
  Streams streams, again;
  int storages = 0, storagesAgain = 0;
  walk(*file, {}, streams, storages);
  EXPECT_EQ(streams.size(), 13u);
  EXPECT_EQ(storages, 7);

  QTemporaryDir folder;
  const OdDgOle2StoragePtr copied = createCompoundFile();
  copy(*file, *copied);
  copied->save(folder.filePath("copy.dgn"));
  walk(*openCompoundFile(folder.filePath("copy.dgn")), {}, again, storagesAgain);
  EXPECT_EQ(storagesAgain, storages);
  EXPECT_EQ(again, streams);
}

// Sizes around the limits of a mini sector, of a sector and of the mini stream; enough streams for
// a deep name tree; enough bytes for a sector table that needs a list of its own (7 MB and more).
TEST(CompoundFile, AllSizesAndManyNames) {
  const OdDgOle2StoragePtr root = createCompoundFile();
  const OdDgOle2StoragePtr folder = root->createStorage("Folder");
  std::map<QString, std::vector<uint8_t>> expected;
  int n = 0;
  for (size_t size : {0, 1, 63, 64, 65, 511, 512, 4095, 4096, 4097, 8000000}) {
    std::vector<uint8_t> bytes(size);
    for (size_t i = 0; i < size; ++i) bytes[i] = uint8_t(i * 7 + size);
    const QString name = QString("$%1").arg(++n);
    folder->createStream(name)->write(bytes.data(), size);
    expected["/Folder/" + name] = bytes;
  }
  for (; n < 1000; ++n) folder->createStream(QString("$%1").arg(n + 1));
  EXPECT_FALSE(folder->createStream("$7"));
  EXPECT_FALSE(root->createStream("FOLDER"));
  EXPECT_FALSE(root->createStream(QString(32, 'x')));
  EXPECT_TRUE(root->createStream(QString(31, 'x')));

  const std::vector<uint8_t> bytes = saved(*root);
  EXPECT_EQ(bytes.size() % 512, 0u);
  const OdDgOle2StoragePtr read = openCompoundFile(bytes);
  const OdDgOle2StoragePtr readFolder = read->openStorage("folder");
  ASSERT_TRUE(readFolder);
  const auto children = readFolder->children();
  ASSERT_EQ(children.size(), 1000u);
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(children[size_t(i)].name, QString("$%1").arg(i + 1));
  for (const auto& [name, content] : expected)
    EXPECT_EQ(readFolder->openStream(name.mid(8))->bytes(), content) << name.toStdString();

  uint8_t buffer[5000];
  const OdDgOle2StreamPtr stream = readFolder->openStream("$8");
  EXPECT_THROW(stream->read(buffer, 4096), OdError);
  stream->read(buffer, 4095);
}

// One damaged stream or link costs that stream; a damaged table costs the file, never the program.
TEST(CompoundFile, Damage) {
  const OdDgOle2StoragePtr root = createCompoundFile();
  const std::vector<uint8_t> a(10000, 'a'), b(10000, 'b');
  root->createStream("a")->write(a.data(), a.size());
  root->createStream("b")->write(b.data(), b.size());
  const std::vector<uint8_t> good = saved(*root);
  uint32_t directory, fat;
  std::memcpy(&directory, &good[48], 4);
  std::memcpy(&fat, &good[76], 4);
  const size_t entries = (directory + 1) * 512, table = (fat + 1) * 512;
  auto with = [&](size_t at, uint32_t value) {
    std::vector<uint8_t> bytes = good;
    std::memcpy(&bytes[at], &value, 4);
    return bytes;
  };
  // Entry 1 is "a". Its chain ends early, runs into that of "b", or loops.
  for (uint32_t next : {0xFFFFFFFEu, 25u, 0u, 0x7FFFFFFFu}) {
    const OdDgOle2StoragePtr file = openCompoundFile(with(table + 4 * 2, next));
    EXPECT_FALSE(file->openStream("a")) << next;
  }
  // It claims more than the file holds.
  EXPECT_FALSE(openCompoundFile(with(entries + 128 + 120, 0x40000000))->openStream("a"));
  // A sibling that leads back to the root, or nowhere.
  for (uint32_t link : {0u, 1u, 99u}) {
    const OdDgOle2StoragePtr file = openCompoundFile(with(entries + 128 + 72, link));
    EXPECT_EQ(file->openStream("a")->bytes(), a);
    EXPECT_EQ(file->lostEntries().size(), size_t(link == 99));
  }
  EXPECT_EQ(openCompoundFile(with(entries + 128 + 68, 0x80000000))->openStream("a")->size(), 0u);
  // The directory's own chain loops; a sector size beyond reason; a sector table larger than the
  // file.
  EXPECT_THROW(openCompoundFile(with(table + 4 * directory, directory)), OdError);
  EXPECT_THROW(openCompoundFile(with(30, 31)), OdError);
  EXPECT_THROW(openCompoundFile(with(44, 0x10000000)), OdError);
  EXPECT_FALSE(openCompoundFile(with(0, 0)));
  EXPECT_THROW(openCompoundFile(QString("/no/such/file.dgn")), OdError_FileNotFound);
}

}  // namespace
