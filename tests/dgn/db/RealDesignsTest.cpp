// Whole real designs are saved, cleaned and copied, and still show the same.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QTemporaryDir>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgMaintenance.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/maintenance/OdDgUses.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Turns each warning given while a design is read into a test failure. The failure isn't fatal, so
// reading goes on and further warnings are reported too.
struct Silent : OdDgHostAppServices {
  void warning(const OdString& text) override { ADD_FAILURE() << text.toStdString(); }
};

// The parameter is a path below the dgn samples without its extension, such as "detail/sheet". The
// design is declared last and so is destroyed before its folder is removed.
struct RealDesigns : testing::TestWithParam<std::string> {
  DgnModule module;
  QTemporaryDir folder;
  OdDgDatabasePtr design;

  void SetUp() override {
    const std::string name = "dgn/" + GetParam() + ".dgn";
    REQUIRE_SAMPLE(sample, name.c_str());
    // Away from the files that it refers to: these would not be found from a saved one either.
    QFile::copy(sample, folder.filePath("sample.dgn"));
    design = open(folder.filePath("sample.dgn"));
  }
  static OdDgDatabasePtr open(const OdString& path) { return odNew<Silent>()->readFile(path); }
  // Saves the design and reads the file into a second, independent one. The file name is fixed, so
  // another call in the same test would write over the first result.
  OdDgDatabasePtr throughFile(OdDgDatabase& database) const {
    database.writeFile(folder.filePath("saved.dgn"));
    return open(folder.filePath("saved.dgn"));
  }
  // Gathers whole element trees, both those outside the models and those inside each model. The
  // handle is the key, so an element that is met twice counts once.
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
  // What each graphic element of a model draws. How many points that takes may hang on rounding.
  struct Look {
    OdString element, texts;
    OdGeExtents3d box;
    // A set, so that only the combinations in use are compared and not how many parts use them.
    std::set<std::pair<uint32_t, int>> pens;  // colour and weight
  };
  using Picture = std::vector<Look>;
  static Picture pictureOf(OdDgElementId model) {
    return pictureOf(model, model.open<OdDgModel>()->graphicElements());
  }
  static Picture pictureOf(OdDgElementId id, const std::vector<OdDgElementId>& elements) {
    Picture picture;
    for (OdDgElementId element : elements) {
      const OdDgElementPtr e = element.openElement();
      // The label, class name and handle, only tells which element a failure is about. It isn't
      // compared, as handles may differ in a copied model.
      Look look{
          odFormat("%s %d", qPrintable(e->isA()->name()), int(element.getHandle())), {}, {}, {}};
      for (Drawn& part : drawn(*e, id.database())) {
        // Skips texts of nothing but spaces. An empty text goes too, with 0 spaces in 0
        // characters.
        if (part.kind == part.kText && part.text.count(' ') == part.text.size()) continue;
        // A text adds only its first point to the box, so how far its letters reach has no say.
        if (part.kind == part.kText) part.points.resize(1);
        for (const OdGePoint3d& p : part.points) look.box.addPoint(p);
        look.texts += part.text;
        const OdCmColor c = part.traits.color;
        // Packs the colour into one number: red 255, green 128 and blue 0 give 0xFF8000.
        look.pens.emplace(c.red() << 16 | c.green() << 8 | c.blue(), part.traits.lineWeight);
      }
      // An element that draws no point has no valid box and is left out. Pictures are compared by
      // position, so such an element may vanish in cleaning without shifting the others.
      if (look.box.isValidExtents()) picture.push_back(look);
    }
    return picture;
  }
  // Compares two pictures pairwise. A failed ASSERT leaves only this function, so the calling test
  // goes on, perhaps with its next model. The sizes come last, so that the first element that
  // differs is named before a mere difference in count.
  static void expectSame(const Picture& a, const Picture& b) {
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
      SCOPED_TRACE(a[i].element.toStdString());
      const OdGeExtents3d &x = a[i].box, &y = b[i].box;
      // The tolerance grows with the box: a diagonal of 999 allows 0.001. The added 1 keeps it at
      // 1e-6 for a box that is a single point.
      ASSERT_TRUE(
          isNear(Points{x.min, x.max}, Points{y.min, y.max}, 1e-6 * (1 + x.min.distanceTo(x.max))));
      ASSERT_EQ(a[i].texts, b[i].texts);
      ASSERT_EQ(a[i].pens, b[i].pens);
    }
    EXPECT_EQ(a.size(), b.size());
  }
};

// A suite of its own, so that it can be given a longer list of designs than the tests of the base.
struct AllRealDesigns : RealDesigns {};

TEST_P(AllRealDesigns, AreSavedWithTheRecordsTheyHave) {
  const OdDgDatabasePtr once = throughFile(*design);
  const auto before = elementsOf(*design), after = elementsOf(*once);
  EXPECT_EQ(after.size(), before.size());
  // Equal sizes together with each old handle found again mean that no element was lost and none
  // was added.
  for (const auto& [handle, e] : before) {
    SCOPED_TRACE(e->isA()->name().toStdString() + " " + std::to_string(handle));
    ASSERT_TRUE(after.count(handle));
    ASSERT_EQ(after.at(handle)->isA(), e->isA());
    // A proxy is accepted only with a negative special subtype. Zero or more means that a real
    // class should have been made for the element.
    if (OdDgProxyElement::cast(e)) {
      EXPECT_LT(e->getSpecialSubType(), 0) << "it has a class";
    }
    // Where a view stands goes through a change of units.
    if (e->getElementType() != OdDgType::kView) {
      ASSERT_TRUE(recordOf(*after.at(handle)) == recordOf(*e));
    }
  }
}

TEST_P(RealDesigns, ShowTheSameWithoutWhatIsUnused) {
  // Opened a second time from the same copy, so that the design of the fixture stays as it was for
  // the comparison.
  const OdDgDatabasePtr cleaned = open(folder.filePath("sample.dgn"));
  cleaned->runMaintenancePasses(kAllMaintenancePasses);
  const OdDgDatabasePtr saved = throughFile(*cleaned);
  RecordProperty("erased", int(elementsOf(*design).size() - elementsOf(*saved).size()));
  design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    // Models are paired by name between the two designs.
    expectSame(pictureOf(model.elementId()),
               pictureOf(saved->getModelTable()->getAt(model.getName())));
  });
}

TEST_P(RealDesigns, HaveModelsThatShowTheSameInAnotherDesign) {
  const auto other = odNew<OdDgDatabase>();
  other->initializeNewDatabase(true);
  const auto model = design->getDefaultModelId().open<OdDgModel>(kOdDgForWrite);
  // The new name is what finds the copy in the other design after saving.
  model->setName("Copied");
  design->cloneElementsToOwnerId({model->elementId()}, other->getModelTable()->elementId(),
                                 *OdDgIdMapping::createObject());
  const OdDgDatabasePtr saved = throughFile(*other);
  const OdDgElementId copy = saved->getModelTable()->getAt(OdString("Copied"));
  ASSERT_FALSE(copy.isNull());
  expectSame(pictureOf(model->elementId()), pictureOf(copy));
}

struct RealCells : RealDesigns {};

TEST_P(RealCells, ShowTheSameWithScaledCellDefinitions) {
  const Picture before = pictureOf(design->getDefaultModelId());
  OdDgSharedCellDefinitionTable definitions(*design);
  // The definitions shrink to an eighth, yet the drawing must not change, so the references have
  // to make up for it. It is checked in memory first and then after saving, which tells a fault in
  // scaling from one in writing. 0.125 is exact in binary, so the scale can be compared with
  // EXPECT_EQ below.
  ASSERT_EQ(definitions.scale(0.125), eOk);
  expectSame(before, pictureOf(design->getDefaultModelId()));
  const OdDgDatabasePtr saved = throughFile(*design);
  expectSame(before, pictureOf(saved->getDefaultModelId()));
  EXPECT_EQ(definitions.getScale(), 0.125);
}

// These have the designs that they refer to beside them.
struct RealProjects : RealDesigns {};

TEST_P(RealProjects, ShowTheSameThroughTheirReferencesWithoutWhatIsUnused) {
  const QFileInfo sample(samplePath(QString("dgn/%1.dgn").arg(GetParam().data())));
  // The fixture copied only the design itself. Here its neighbours join it under their own names,
  // as the references look for them, and saved.dgn is later written beside them.
  for (const QFileInfo& file : sample.dir().entryInfoList(QDir::Files))
    QFile::copy(file.filePath(), folder.filePath(file.fileName()));
  const auto referencesOf = [](OdDgDatabase& database) {
    Picture all;
    database.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
      // Draws the control elements in place of the graphic ones, which is how the references get
      // into the picture.
      const Picture own = pictureOf(model.elementId(), model.controlElements());
      all.insert(all.end(), own.begin(), own.end());
    });
    return all;
  };
  const Picture before = referencesOf(*design);
  RecordProperty("references", int(before.size()));
  // Two empty pictures would compare as equal, and the test would then prove nothing.
  EXPECT_FALSE(before.empty());
  // What a design keeps of the levels of its references decides how they look.
  design->runMaintenancePasses(kAllMaintenancePasses & ~kEraseReferenceLevelTables);
  expectSame(before, referencesOf(*throughFile(*design)));
}

// Whatever lies among the samples, but for what can't be opened and what is saved in another form.
std::vector<std::string> allDesigns() {
  // Becomes "dgn/../v8.dgn", a sample that lies beside the dgn folder and that the search below
  // can't reach.
  std::vector<std::string> names{"../v8"};
  const QString any = samplePath("dgn/solids.dgn");
  if (any.isEmpty()) return names;  // and the test tells that there are none
  const QDir folder = QFileInfo(any).dir();
  QDirIterator it(folder.path(), {"*.dgn"}, QDir::Files, QDirIterator::Subdirectories);
  while (it.hasNext()) {
    // Cuts off ".dgn", which the fixture adds again: "detail/sheet.dgn" becomes "detail/sheet".
    // The iterator doesn't sort, so the order of the names, and with it the numbering of the
    // tests, may vary between machines.
    const QString name = folder.relativeFilePath(it.next()).chopped(4);
    if (name != "protected" && !name.startsWith("v7")) names.push_back(name.toStdString());
  }
  return names;
}
INSTANTIATE_TEST_SUITE_P(Samples, AllRealDesigns, testing::ValuesIn(allDesigns()));
INSTANTIATE_TEST_SUITE_P(Samples, RealProjects,
                         testing::Values("detail/sheet", "detail/BSI700-C0301-RRCarContainment",
                                         "station/Master"));
const std::string kSingle[] = {"campus-3d",
                               "complex-elements",
                               "dimension-odd-style",
                               "dimension-own-text",
                               "dimensions-74",
                               "dimensions-and-tags",
                               "item-types",
                               "line-styles",
                               "links",
                               "materials",
                               "mesh-kinds",
                               "meshes",
                               "multilines",
                               "note",
                               "rasters",
                               "schematic",
                               "section-plan",
                               "solids",
                               "stored-image",
                               "table-2.7",
                               "tags",
                               "terrains",
                               "text-nodes",
                               "three-models"};
// Here each of these is opened alone, without its neighbours. Those that RealProjects lists are
// tested there with them.
const std::string kOfProjects[] = {"detail/BSI700-C0301-RRCarContainment",
                                   "detail/E-border",
                                   "detail/sheet",
                                   "station/Alignment",
                                   "station/ArchitecturalSheets",
                                   "station/CableTrays",
                                   "station/ConnectingTunnels",
                                   "station/DEM",
                                   "station/GISData",
                                   "station/MainTunnel",
                                   "station/Master",
                                   "station/MetroStationBorders",
                                   "station/Platform",
                                   "station/PointCloud",
                                   "station/Track",
                                   "station/Ventilation"};
INSTANTIATE_TEST_SUITE_P(Samples, RealDesigns, testing::ValuesIn(kSingle));
// A second list for the same suite needs a prefix of its own, or the names of the tests would
// clash.
INSTANTIATE_TEST_SUITE_P(Projects, RealDesigns, testing::ValuesIn(kOfProjects));
INSTANTIATE_TEST_SUITE_P(Samples, RealCells, testing::ValuesIn(kSingle));

}  // namespace
