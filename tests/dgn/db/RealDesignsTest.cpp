// Whole real designs are saved, cleaned and copied, and still show the same.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgIdMapping.h"
#include "dgn/source/db/OdDgMaintenance.h"
#include "dgn/source/maintenance/OdDgUses.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

struct RealDesigns : testing::TestWithParam<const char*> {
  DgnModule module;
  QTemporaryDir folder;
  OdDgDatabasePtr design;

  void SetUp() override {
    REQUIRE_SAMPLE(sample, QString("dgn/") + GetParam() + ".dgn");
    // Away from the files that it refers to: these would not be found from a saved one either.
    QFile::copy(sample, folder.filePath("sample.dgn"));
    design = open(folder.filePath("sample.dgn"));
  }
  static OdDgDatabasePtr open(const OdString& path) {
    const auto database = odNew<OdDgDatabase>();
    database->readFile(path);
    return database;
  }
  OdDgDatabasePtr throughFile(OdDgDatabase& database) const {
    database.writeFile(folder.filePath("saved.dgn"));
    return open(folder.filePath("saved.dgn"));
  }
  static std::map<uint64_t, OdDgElementPtr> elementsOf(OdDgDatabase& database) {
    std::map<uint64_t, OdDgElementPtr> all;
    const auto add = [&](OdDgElement& root) {
      walkElementTree(root.elementId(),
                      [&](OdDgElement& e) { return all[e.elementId().getHandle()] = &e; });
    };
    database.forEachNonModelElement<OdDgElement>(kOdDgForRead, add);
    database.getModelTable()->forEach(kOdDgForRead,
                                      [&](OdDgModel& m) { m.forEachElement(kOdDgForRead, add); });
    return all;
  }
  // What each graphic element of a model draws, with its colour and weight.
  struct Picture {
    std::vector<Drawn> parts;
    std::vector<OdString> drawnBy;
  };
  static Picture pictureOf(OdDgElementId id) {
    Picture picture;
    for (OdDgElementId element : id.open<OdDgModel>()->graphicElements())
      if (const OdDgElementPtr e = element.openElement())
        for (Drawn& part : drawn(*e, id.database())) {
          picture.parts.push_back(std::move(part));
          picture.drawnBy.push_back(
              odFormat("%s %d", qPrintable(e->isA()->name()), int(element.getHandle())));
        }
    return picture;
  }
  static void expectSame(const Picture& a, const Picture& b) {
    for (size_t i = 0; i < std::min(a.parts.size(), b.parts.size()); ++i) {
      const Drawn &x = a.parts[i], &y = b.parts[i];
      SCOPED_TRACE(a.drawnBy[i].toStdString());
      const double size = x.points.empty() ? 0 : x.points[0].asVector().length();
      ASSERT_TRUE(isNear(x.points, y.points, 1e-6 * (1 + size)));
      ASSERT_EQ(x.text, y.text);
      ASSERT_EQ(x.traits.color, y.traits.color);
      ASSERT_EQ(x.traits.lineWeight, y.traits.lineWeight);
    }
    EXPECT_EQ(a.parts.size(), b.parts.size());
  }
};

TEST_P(RealDesigns, AreSavedWithTheRecordsTheyHave) {
  const OdDgDatabasePtr once = throughFile(*design);
  const auto before = elementsOf(*design), after = elementsOf(*once);
  EXPECT_EQ(after.size(), before.size());
  for (const auto& [handle, e] : before) {
    SCOPED_TRACE(e->isA()->name().toStdString() + " " + std::to_string(handle));
    ASSERT_TRUE(after.count(handle));
    ASSERT_EQ(after.at(handle)->isA(), e->isA());
    // Where a view stands goes through a change of units.
    if (e->getElementType() != OdDgType::kView) {
      ASSERT_TRUE(recordOf(*after.at(handle)) == recordOf(*e));
    }
  }
}

TEST_P(RealDesigns, ShowTheSameWithoutWhatIsUnused) {
  const OdDgDatabasePtr cleaned = open(folder.filePath("sample.dgn"));
  cleaned->runMaintenancePasses(kAllMaintenancePasses & ~kEraseBlankTexts & ~kEraseEmptyTexts);
  const OdDgDatabasePtr saved = throughFile(*cleaned);
  RecordProperty("erased", int(elementsOf(*design).size() - elementsOf(*saved).size()));
  design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    expectSame(pictureOf(model.elementId()),
               pictureOf(saved->getModelTable()->getAt(model.getName())));
  });
}

TEST_P(RealDesigns, HaveModelsThatShowTheSameInAnotherDesign) {
  const auto other = odNew<OdDgDatabase>();
  other->initializeNewDatabase(true);
  const auto model = design->getDefaultModelId().open<OdDgModel>(kOdDgForWrite);
  model->setName("Copied");
  design->cloneElementsToOwnerId({model->elementId()}, other->getActiveModelId(),
                                 *OdDgIdMapping::createObject());
  const OdDgDatabasePtr saved = throughFile(*other);
  const OdDgElementId copy = saved->getModelTable()->getAt(OdString("Copied"));
  ASSERT_FALSE(copy.isNull());
  Picture was = pictureOf(model->elementId()), is = pictureOf(copy);
  // The two have other palettes.
  for (Picture* picture : {&was, &is})
    for (Drawn& part : picture->parts) part.traits.color = {};
  expectSame(was, is);
}

TEST_P(RealDesigns, ShowTheSameWithScaledCellDefinitions) {
  const Picture before = pictureOf(design->getDefaultModelId());
  OdDgSharedCellDefinitionTable definitions(*design);
  ASSERT_EQ(definitions.scale(0.125), eOk);
  expectSame(before, pictureOf(design->getDefaultModelId()));
  const OdDgDatabasePtr saved = throughFile(*design);
  expectSame(before, pictureOf(saved->getDefaultModelId()));
  EXPECT_EQ(definitions.getScale(), 0.125);
}

INSTANTIATE_TEST_SUITE_P(Samples, RealDesigns,
                         testing::Values("campus-3d", "complex-elements", "dimension-odd-style",
                                         "dimension-own-text", "dimensions-74",
                                         "dimensions-and-tags", "item-types", "line-styles",
                                         "links", "materials", "mesh-kinds", "meshes", "multilines",
                                         "note", "rasters", "schematic", "section-plan", "solids",
                                         "stored-image", "table-2.7", "tags", "terrains",
                                         "text-nodes", "three-models"));

}  // namespace
