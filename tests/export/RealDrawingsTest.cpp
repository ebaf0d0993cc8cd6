// Real drawings by other programs, opened, saved in every kind of release and opened again.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "export/RDwgExporter.h"
#include "host/core/RSettings.h"
#include "host/document/REntity.h"
#include "host/shapes/RSpline.h"
#include "plugin/RDwgImporter.h"
#include "proxies/RDwgSplineProxy.h"
#include "tests/support/samples.h"

namespace {

struct Case {
  const char *sample, *filter;
};
class SavedDrawing : public testing::TestWithParam<Case> {
  void SetUp() override {
    RSettings::setXDataEnabled(true);
    RSpline::setSplineProxy(new RDwgSplineProxy);
  }
  void TearDown() override { RSpline::setSplineProxy(nullptr); }
};

// What every entity must keep, by its handle.
QMap<RObject::Handle, QString> contentOf(const RDocument& document) {
  QMap<RObject::Handle, QString> content;
  for (RObject::Id block : document.queryAllBlocks())
    for (RObject::Id id : document.queryBlockEntities(block)) {
      const REntity& e = *document.queryEntityDirect(id);
      const RBox box = e.getBoundingBox();
      const auto number = [](double v) {
        return QString::number(std::fabs(v) < 1e-6 ? 0 : v, 'g', 9);
      };
      QString text =
          RObject::getTypeName(e.getType()) + ' ' + document.getLayerName(e.getLayerId());
      for (const RVector& corner : {box.c1, box.c2})
        text += ' ' + number(corner.x) + ' ' + number(corner.y) + ' ' + number(corner.z);
      content.insert(e.getHandle(), text);
    }
  return content;
}

TEST_P(SavedDrawing, ComesBackTheSame) {
  REQUIRE_SAMPLE(sample, GetParam().sample);
  RDocument document, again;
  RDwgImporter importer(document, nullptr, nullptr);
  ASSERT_TRUE(importer.importFile(sample, QString()));
  QTemporaryDir folder;
  const QString path =
      folder.filePath(QString(GetParam().filter).contains("DWG") ? "out.dwg" : "out.dxf");
  RDwgExporter exporter(document, nullptr, nullptr);
  ASSERT_TRUE(exporter.exportFile(path, GetParam().filter, false))
      << exporter.getErrorMessage().toStdString();
  RDwgImporter second(again, nullptr, nullptr);
  ASSERT_TRUE(second.importFile(path, QString()));

  const auto before = contentOf(document), after = contentOf(again);
  EXPECT_GT(before.size(), 0);
  EXPECT_EQ(before.keys(), after.keys());
  int shown = 0;
  for (auto it = before.begin(); it != before.end() && shown < 5; ++it)
    if (after.value(it.key()) != it.value()) {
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
                    Case{"v7.dgn", "R15 [2000/LT2000] DXF"}));

}  // namespace
