/*
 * Checks the frames that file formats plug into: the order in which an exporter walks a document,
 * and how the registry chooses an importer for a file. Recorder overrides the exporter's hooks and
 * writes each call into a list, which is compared as a whole. Factory offers itself with a fixed
 * priority, and its importer leaves that number in the document, so a test can see who was chosen.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/entities/RShapeEntities.h"
#include "host/exchange/RExporter.h"
#include "host/exchange/RImporter.h"

namespace {

// Writes down what the template hands it.
class Recorder : public RExporter {
 public:
  // There is nobody to take messages or progress, so both handlers are null.
  explicit Recorder(RDocument& document) : RExporter(document, nullptr, nullptr) {}
  QStringList calls;
  bool settingsWork = true;

  bool exportDocumentSettings() override {
    // The call is written down even if it is to fail, so that a failing run can be compared with a
    // good one.
    calls += "settings";
    return settingsWork;
  }
  void exportDocumentSetting(const QString& key, const QVariant& value,
                             const QString& dictionary) override {
    calls += QString("%1 %2=%3").arg(dictionary, key, value.toString());
  }
  void exportIntListWithName(const QString& application, const QString& dictionary,
                             const QString& record, QList<qint64>& values) override {
    // Only the number of values is noted, enough to show that the list came this way and not as a
    // plain setting.
    calls += QString("%1 %2 %3 %4").arg(application, dictionary, record).arg(values.size());
  }
  void exportLinetype(RLinetype& linetype) override { calls += "linetype " + linetype.getName(); }
  void exportLayer(RLayer& layer) override { calls += "layer " + layer.getName(); }
  void exportBlock(RBlock& block) override { calls += "block " + block.getName(); }
  void exportView(RView& view) override { calls += "view " + view.getName(); }
  // The three flags are left out of the record. The block's name shows where the walk is.
  void exportEntity(REntity& entity, bool, bool, bool) override {
    calls += QString("%1 in %2")
                 .arg(RObject::getTypeName(entity.getType()),
                      getDocument().getBlockName(entity.getBlockId()));
  }
};

TEST(RExporter, WalksSettingsTablesAndEntitiesInThisOrder) {
  RDocument document;
  const auto save = [&document](RObject* object) {
    return document.getStorage().saveObject(QSharedPointer<RObject>(object));
  };
  // A list of integers goes to exportIntListWithName, after the other variables. The list of
  // decimals below goes to exportDocumentSetting, where it has no text of its own, so nothing
  // follows its "=".
  document.setVariable("Grid/Points", QVariantList{1, qint64(2)});
  document.setVariable("PageSettings/PaperWidth", QVariantList{210.0, 297.0});
  document.setVariable("Scale", "1:1");
  // A vector isn't passed on as a setting at all, so this name doesn't occur among the expected
  // calls.
  document.setVariable("ViewportCenter", QVariant::fromValue(RVector(1, 2)));
  const RObject::Id door = save(new RBlock(&document, "Door", {}));
  save(new RView(&document, "Front", {}, 1, 1));
  auto* deleted = new RLayer(&document, "Old");
  // Undone objects stay in the storage but must be skipped, so "layer Old" is missing below.
  deleted->setUndone(true);
  save(deleted);
  // The line in "Door" is saved first but expected last: entities are exported block by block, in
  // the order of the blocks, and not in the order they were saved.
  for (const RObject::Id block : {door, document.getModelSpaceBlockId()}) {
    auto* line = new RLineEntity(&document, RLineData(RVector(), RVector(1, 1)));
    line->setBlockId(block);
    save(line);
  }
  Recorder recorder(document);
  EXPECT_TRUE(recorder.exportDocument());
  EXPECT_EQ(recorder.calls.join("\n").toStdString(),
            "settings\n"
            "KELMO PageSettings/PaperWidth=\n"
            "KELMO Scale=1:1\n"
            "KELMO KELMO Grid/Points 2\n"
            "linetype ByLayer\nlinetype ByBlock\nlinetype Continuous\n"
            "layer 0\n"
            "block *Model_Space\nblock Door\n"
            "view Front\n"
            "Line in *Model_Space\nLine in Door");

  // Failed settings are told, but the rest isn't lost.
  Recorder failing(document);
  failing.settingsWork = false;
  EXPECT_FALSE(failing.exportDocument());
  // The same calls in the same order, so the failure changes nothing but the result.
  EXPECT_EQ(failing.calls, recorder.calls);
}

class Factory : public RFileImporterFactory {
 public:
  explicit Factory(int priority) : priority_(priority) {}
  QStringList getFilterStrings() override { return {QString("Files %1").arg(priority_)}; }
  int canImport(const QString&, const QString&) override { return priority_; }
  // Returns a new importer on each call. The class inside gets its own copy of the priority
  // because a local class can't reach the factory's members by itself.
  RFileImporter* instantiate(RDocument& document, RMessageHandler*, RProgressHandler*) override {
    class Importer : public RFileImporter {
     public:
      Importer(RDocument& document, int priority)
          : RFileImporter(document, nullptr, nullptr), priority_(priority) {}
      bool importFile(const QString&, const QString&) override {
        // The file version serves as the signature of the importer: nothing is read from a file.
        getDocument().setFileVersion(QString::number(priority_));
        return true;
      }

     private:
      const int priority_;
    };
    return new Importer(document, priority_);
  }

 private:
  const int priority_;
};

TEST(RFileImporterRegistry, AsksTheBestFactory) {
  RDocument document;
  // Asks the registry anew each time, so the answer always reflects the factories registered at
  // that moment.
  const auto chosen = [&document] {
    const auto importer =
        RFileImporterRegistry::getFileImporter("a.dwg", {}, document, nullptr, nullptr);
    if (!importer) return QString("nobody");
    importer->importFile("a.dwg", {});
    return document.getFileVersion();
  };
  // The lowest number that isn't negative wins: -1 declines, 10 is taken as long as it is alone,
  // and 1 then goes before it although it was registered later.
  Factory cannot(-1), fair(10), best(1);
  RFileImporterRegistry::registerFileImporter(&cannot);
  EXPECT_EQ(chosen(), "nobody");
  RFileImporterRegistry::registerFileImporter(&fair);
  EXPECT_EQ(chosen(), "10");
  RFileImporterRegistry::registerFileImporter(&best);
  EXPECT_EQ(chosen(), "1");
  // The filters of all three are listed, even of the factory that declines, because no particular
  // file is asked about here.
  EXPECT_EQ(RFileImporterRegistry::getFilterStrings().size(), 3);
  // The registry holds pointers to these local objects, so they have to be taken out before the
  // test ends.
  for (Factory* factory : {&cannot, &fair, &best}) {
    RFileImporterRegistry::unregisterFileImporter(factory);
  }
  EXPECT_EQ(chosen(), "nobody");
}

}  // namespace
