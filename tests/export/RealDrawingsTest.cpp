// Real drawings by other programs, opened, saved in every kind of release and opened again.
#include <gtest/gtest.h>

#include <QDirIterator>
#include <QTemporaryDir>

#include "export/RDwgExporter.h"
#include "host/core/RSettings.h"
#include "host/document/REntity.h"
#include "host/shapes/RSpline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMText.h"
#include "plugin/RDwgImporter.h"
#include "proxies/RDwgSplineProxy.h"
#include "tests/export/Settings.h"
#include "tests/support/samples.h"

namespace {

// One run of SavedDrawing. The filter goes to the exporter unchanged, and its text also decides
// the extension of the saved file.
struct Case {
  const char *sample, *filter;
};
// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of Case.
// Without it a failing case would be printed as raw bytes.
void PrintTo(const Case& c, std::ostream* out) { *out << c.sample << " as " << c.filter; }
class RealDrawings : public testing::Test {
 protected:
  // Returns void because the ASSERT macros need that. They leave only this function, so a caller
  // that must not go on after a failure has to check for it. The folder is deleted on return, with
  // the saved file in it.
  void saveAndOpen(RDocument& document, const char* filter, RDocument& again) {
    const QTemporaryDir folder;
    // The test is case-sensitive: "R14 DWG" gives out.dwg, "R14 DXF" gives out.dxf.
    const QString path = folder.filePath(QString(filter).contains("DWG") ? "out.dwg" : "out.dxf");
    RDwgExporter exporter(document, nullptr, nullptr);
    ASSERT_TRUE(exporter.exportFile(path, filter, false))
        << exporter.getErrorMessage().toStdString();
    ASSERT_TRUE(RDwgImporter(again, nullptr, nullptr).importFile(path, QString()));
  }

 private:
  void SetUp() override {
    RSettings::setXDataEnabled(true);
    // Set through a static function, not on a document, so it has to be in place before a test
    // body imports its first drawing.
    RSpline::setSplineProxy(new RDwgSplineProxy);
  }
  void TearDown() override { RSpline::setSplineProxy(nullptr); }
};
// Adds GetParam() to the fixture, so these tests run once per Case while the plain TEST_F ones run
// once.
class SavedDrawing : public RealDrawings, public testing::WithParamInterface<Case> {};

// What every entity must keep, by its handle. The pieces of a multileader share one; the first
// keeps it.
QMap<RObject::Handle, QString> contentOf(const RDocument& document) {
  QMap<RObject::Handle, QString> content;
  for (RObject::Id block : document.queryAllBlocks())
    for (RObject::Id id : document.queryBlockEntities(block)) {
      const REntity& e = *document.queryEntityDirect(id);
      const RBox box = e.getBoundingBox();
      const auto number = [](double v) {
        // Nine significant digits hide rounding noise: 1234.56789012 becomes 1234.56789. Anything
        // below 1e-6 in size becomes 0, so -3e-7 and 0 compare equal.
        return QString::number(std::fabs(v) < 1e-6 ? 0 : v, 'g', 9);
      };
      // The layer goes in by name, as the texts of two documents are compared and an id belongs to
      // just one of them.
      QString text = RObject::getTypeName(e.getType()) + ' ' +
                     plainName(document.getLayerName(e.getLayerId()));
      for (const RVector& corner : {box.c1, box.c2})
        text += ' ' + number(corner.x) + ' ' + number(corner.y) + ' ' + number(corner.z);
      // QMap::insert would replace the value already there, hence the check.
      if (!content.contains(e.getHandle())) content.insert(e.getHandle(), text);
    }
  return content;
}

TEST_P(SavedDrawing, ComesBackTheSame) {
  REQUIRE_SAMPLE(sample, GetParam().sample);
  RDocument document, again;
  RDwgImporter importer(document, nullptr, nullptr);
  ASSERT_TRUE(importer.importFile(sample, QString()));
  // An ASSERT that fails in the helper returns only from the helper; this wrapper ends the test
  // too.
  ASSERT_NO_FATAL_FAILURE(saveAndOpen(document, GetParam().filter, again));
  expectSettingsKept(document, again);

  const auto before = contentOf(document), after = contentOf(again);
  // With nothing imported, the loop below would have nothing to compare and would pass.
  EXPECT_GT(before.size(), 0);
  // Catches what the loop can't: entities that were added, and those sharing a handle.
  EXPECT_EQ(document.getStorage().countEntities(), again.getStorage().countEntities());
  int shown = 0;
  // Stops after five differences, so that one systematic error doesn't flood the log.
  for (auto it = before.begin(); it != before.end() && shown < 5; ++it)
    if (after.value(it.key()) != it.value()) {
      // For a handle that is gone, value() gives an empty string, so nothing follows "became".
      ADD_FAILURE() << std::hex << it.key() << ": " << it->toStdString() << "\n   became "
                    << after.value(it.key()).toStdString();
      ++shown;
    }
  EXPECT_EQ(document.queryAllLayers().size(), again.queryAllLayers().size());
  EXPECT_EQ(document.queryAllLayouts().size(), again.queryAllLayouts().size());
  EXPECT_EQ(document.queryAllViews().size(), again.queryAllViews().size());
}

INSTANTIATE_TEST_SUITE_P(
    Releases, SavedDrawing,
    testing::Values(Case{"r2000.dwg", "R32 [2018] DWG"}, Case{"r2000.dwg", "R13 DWG"},
                    Case{"r2013.dwg", "R21 [2007/LT2007] DWG"}, Case{"r2013.dwg", "R14 DWG"},
                    Case{"r2013.dwg", "R27 [2013] DWG"}, Case{"r2013.dwg", "R15 [2000/LT2000] DXF"},
                    Case{"r2018.dwg", "R24 [2010] DWG"}, Case{"r2007.dwg", "R18 [2004/LT2004] DWG"},
                    Case{"r12-text.dxf", "R15 [2000/LT2000] DWG"},
                    Case{"dxf/ocs2wcs1.dxf", "R32 [2018] DXF"}, Case{"v7.dgn", "R32 [2018] DWG"},
                    Case{"v7.dgn", "R15 [2000/LT2000] DXF"},
                    Case{"dgn/v7-3d.dgn", "R32 [2018] DWG"},
                    Case{"dxf/ocs2wcs2.dxf", "R32 [2018] DWG"},
                    Case{"dwg/dimension-factor.dwg", "R32 [2018] DXF"},
                    Case{"dwg/dimension-factor.dwg", "R14 DWG"},
                    Case{"dwg/multileaders.dwg", "R15 [2000/LT2000] DWG"},
                    Case{"dwg/star-layer.dwg", "R14 DXF"},
                    Case{"dwg/r2000-closed-spline.dwg", "R32 [2018] DWG"}));

// From left to right: the middle of what each dimension says, by its handle.
QMap<uint64_t, double> textPlaces(const QString& path) {
  // Reads the file through the database classes, without RDwgImporter, so the numbers are those
  // stored in each dimension's block. If a block has several MTexts, the last one visited counts;
  // a dimension without any gets no entry.
  QMap<uint64_t, double> texts;
  const OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
  drawing->readFile(RDwgServices::init()->createFile(path), false);
  for (const OdDbObjectId id : drawing->allObjects())
    if (const auto* d = id.get<OdDbDimension>())
      d->dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& e) {
        if (const auto text = OdDbMText::cast(&e)) texts[id.handle()] = text->location().x;
      });
  return texts;
}

// Where radii and diameters have a leader, its end was stored as their place.
TEST_F(RealDrawings, TextsOfDimensionsAreSavedWhereTheyWere) {
  for (const char* name : {"dwg/diameters.dwg", "dwg/linear-dimensions.dwg"}) {
    REQUIRE_SAMPLE(sample, name);
    RDocument document;
    ASSERT_TRUE(RDwgImporter(document, nullptr, nullptr).importFile(sample, QString()));
    const QTemporaryDir folder;
    const QString saved = folder.filePath("out.dwg");
    ASSERT_TRUE(
        RDwgExporter(document, nullptr, nullptr).exportFile(saved, "R32 [2018] DWG", false));
    // The places before come from the sample itself, not from the imported document, so import and
    // export are both covered.
    const auto before = textPlaces(sample), after = textPlaces(saved);
    EXPECT_GE(before.size(), 2);
    // A lost handle reads as 0, so a text once at x = 25 fails by 25.
    for (auto text = before.begin(); text != before.end(); ++text)
      EXPECT_NEAR(after.value(text.key()), *text, 0.01) << name << std::hex << ' ' << text.key();
  }
}

TEST_F(RealDrawings, AllKeepTheirSettingsAndEntities) {
  REQUIRE_SAMPLE(one, "r2000.dwg");
  // Starts in the folder of r2000.dwg and goes through its subfolders, so a drawing added there is
  // tested without being listed.
  for (QDirIterator it(QFileInfo(one).path(), {"*.dwg", "*.dxf"}, QDir::Files,
                       QDirIterator::Subdirectories);
       it.hasNext();) {
    RDocument document;
    // next() both advances and returns the path, so it may be called only once per turn;
    // fileName() below then refers to the same file. Files that can't be imported are passed over.
    if (!RDwgImporter(document, nullptr, nullptr).importFile(it.next(), QString())) continue;
    for (const char* filter : kUsualFilters) {
      // Names the file and filter in each failure below, including those raised inside the
      // helpers.
      SCOPED_TRACE(it.fileName().toStdString() + " as " + filter);
      RDocument again;
      saveAndOpen(document, filter, again);
      expectSettingsKept(document, again);
      // A sheet without a viewport of its own gets one.
      EXPECT_GE(again.getStorage().countEntities(), document.getStorage().countEntities());
    }
  }
}

}  // namespace
