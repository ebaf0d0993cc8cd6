// Where designs find the files that they need.
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "tests/support/RecordingDevice.h"
#include "tests/support/dgn.h"

namespace {

using Services = OdDgHostAppServices;

// Each test gets a new fixture, so files made for one can't be found by the next. The module is
// declared first and so outlives the services.
struct HostAppServices : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
  OdSmartPtr<Services> services = odNew<Services>();
  OdString make(const char* name) const {
    const OdString path = folder.filePath(name);
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    return path;
  }
  // The environment belongs to the whole process, so what one test sets would otherwise reach the
  // tests after it.
  ~HostAppServices() override { qunsetenv("VUR_DG"); }
};

TEST_F(HostAppServices, SearchWhereEachKindOfFileMayBe) {
  const OdString beside = make("project/plan.dgn");
  const OdDgDatabasePtr design = services->createDatabase(Services::k3dDesign);
  design->writeFile(beside);
  design->readFile(beside);
  const OdString given = make("anywhere/a.rsc"), font = make("project/b.ttf"),
                 shapes = make("lib/c.shx"), both = make("lib/d.rsc"), near = make("project/d.rsc"),
                 reference = make("project/refs/e.dgn"), border = make("seeds/border.dgn");
  make("bare.dgn");
  // The first folder doesn't exist and must be passed over. The second ends in a slash, yet the
  // paths found must equal those from make().
  qputenv("VUR_DG", (folder.filePath("none") + ';' + folder.filePath("lib") + '/').toUtf8());
  // An empty result means not found. A font named without its extension is tried with .shx but not
  // with .ttf, so "c" is found and "b" is not. Of a foreign path, a reference keeps the last
  // folder and ignores case: Seeds/border.dgn is found from the folder above the design, but
  // bare.dgn in that same folder is not.
  const struct {
    OdString name;
    Services::FindFileHint hint;
    OdString found;
  } cases[] = {
      {given, Services::kDefault, given},
      {"c", Services::kFontFile, shapes},
      {"c", Services::kDefault, ""},
      {"X:\\fonts\\c.shx", Services::kCompiledShapeFile, shapes},
      {"d.rsc", Services::kDefault, both},  // the environment comes first
      {"b", Services::kTrueTypeFontFile, ""},
      {"b.ttf", Services::kFontFile, font},
      {"refs/e", Services::kXRefDrawing, reference},
      {"C:\\old\\refs\\E.DGN", Services::kXRefDrawing, reference},
      {"D:\\old\\Seeds\\border.dgn", Services::kXRefDrawing, border},
      {"MS_RFDIR:plan.dgn", Services::kXRefDrawing, beside},
      {"D:\\old\\bare.dgn", Services::kXRefDrawing, ""},
      {"c.shx", Services::kXRefDrawing, ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(services->findFile(c.name, design, c.hint), c.found) << qPrintable(c.name);
}

TEST_F(HostAppServices, MessagesHaveNumbers) {
  EXPECT_EQ(Services::getMessageText(Services::kSaving, OdString("a.dgn").utf16()),
            "Saving to a.dgn ... ");
  EXPECT_EQ(Services::getMessageText(Services::kLoading), "Loading DGN file...");
  // A number without a message gives a text that shows the number; an error code gives that
  // error's description.
  EXPECT_EQ(Services::getMessageText(859), "Unknown message (code: 859)");
  EXPECT_EQ(Services::getMessageText(eInvalidInput), OdError(eInvalidInput).description());
}

TEST_F(HostAppServices, MakeNewDesigns) {
  EXPECT_TRUE(services->createDatabase()->getModelTable()->ids().empty());
  for (const auto content : {Services::k3dDesign, Services::k2dDesign}) {
    const OdDgDatabasePtr design = services->createDatabase(content);
    EXPECT_EQ(design->getDefaultModelId().open<OdDgModel>()->is3d(),
              content == Services::k3dDesign);
  }
}

template <int kNumber>
struct Graphics : OdGsModule {
  using Device = RecordingDevice;
  OdSmartPtr<OdGsDevice> createDevice() override { return odNew<Device>(); }
};

TEST_F(HostAppServices, DevicesComeFromTheFirstGraphicsModuleThatIsThere) {
  static const OdRxStaticModule some[] = {odStaticModule<Graphics<3>>("WinBitmap.txv"),
                                          odStaticModule<Graphics<2>>("WinGDI.txv"),
                                          {nullptr, nullptr}},
                                wrong[] = {odStaticModule<OdRxModule>("WinOpenGL.txv"),
                                           {nullptr, nullptr}};
  // Registered modules add up, so the steps must keep this order: first none, then two that fit,
  // then one of the wrong class.
  EXPECT_FALSE(services->loadGsModule());
  odrxAddStaticModules(some);
  EXPECT_FALSE(services->loadGsModule(nullptr, nullptr, 6));
  // The call that came back empty must not have loaded this module either.
  EXPECT_FALSE(odrxFindModule("WinGDI.txv"));
  EXPECT_TRUE(
      dynamic_cast<Graphics<2>::Device*>(services->loadGsModule(nullptr, nullptr, 2).get()));
  odrxAddStaticModules(wrong);
  // A module of the wrong class makes the call throw, although good ones are registered as well.
  EXPECT_THROW(services->loadGsModule(), OdError_NotThatKindOfClass);
}

}  // namespace
