/*
 * Drives the runtime's module loader, property dictionary, file lookup and time stamps through
 * their public calls. The module test goes through loading and unloading twice, so anything that
 * one round leaves behind would upset the next. The dictionary test puts values through a property
 * map and turns what is thrown into error codes to compare. Both bracket their work with
 * odInitialize and odUninitialize, and the objects they make are released before the latter.
 */
#include "kit/runtime/OdRxModule.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "kit/runtime/OdFolderLists.h"
#include "kit/runtime/OdRxDictionary.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "kit/runtime/OdTimeStamp.h"

namespace {

struct Thing : OdRxObject {
  ODRX_DECLARE(Thing, OdRxObject)
};
ODRX_DEFINE(Thing)

struct Inner : OdRxModule {
  void initApp() override { OdRxClass::registerClass<Thing>("Thing"); }
};
struct Outer : OdRxModule {
  // Goes up in initApp and down in uninitApp, so a 1 after several loads means that the module was
  // initialized once.
  static int running;
  void initApp() override {
    // Inner registers Thing, which has to happen before the next line names Thing's class as a
    // parent.
    odrxLoadModule("Inner");
    OdRxClass::registerClass("OuterThing", Thing::rxClass());
    ++running;
  }
  void uninitApp() override { --running; }
};
int Outer::running = 0;

// The null pair ends the table, which is passed without a length.
const OdRxStaticModule kTable[] = {
    odStaticModule<Inner>("Inner"), odStaticModule<Outer>("Outer"), {nullptr, nullptr}};

TEST(RxModule, ComesAndGoesWithItsClasses) {
  odrxAddStaticModules(kTable);
  // The table is added once, before the loop, and must still serve the second start.
  for (int start = 0; start < 2; ++start) {
    odInitialize();
    EXPECT_TRUE(odrxLoadModule("No such module", true).isNull());
    EXPECT_THROW(odrxLoadModule("No such module"), OdError_FileNotFound);
    EXPECT_EQ(odrxLoadModule("Outer").get(), odrxLoadModule("Outer").get());
    EXPECT_EQ(Outer::running, 1);
    EXPECT_TRUE(odrxUnloadModule("Outer"));
    EXPECT_TRUE(OdRxClass::find("OuterThing"));
    // Two loads need two unloads: the first left the module running, this one ends it, and a third
    // finds nothing to unload.
    EXPECT_TRUE(odrxUnloadModule("Outer"));
    EXPECT_FALSE(odrxUnloadModule("Outer"));
    EXPECT_EQ(Outer::running, 0);
    EXPECT_FALSE(OdRxClass::find("OuterThing"));
    // Outer doesn't unload the Inner it loaded, so Thing stays until odUninitialize.
    EXPECT_TRUE(OdRxClass::find("Thing"));
    odUninitialize();
    EXPECT_TRUE(odrxFindModule("Inner").isNull());
    EXPECT_TRUE(OdRxClass::all().empty());
  }
  odUninitialize();
}

struct Options : OdRxDispatchImpl {
  OdString path = "none";
  int8_t mode = 2;
  bool deep = false;
  int32_t number = -1;
  OdSmartPtr<OdStreamBuf> stream;
  const OdRxPropertyMap& propertyMap() const override {
    // The map refers to members, not to an object, so one static map serves all instances.
    static const OdRxPropertyMap map = {
        odProperty("Path", &Options::path),     odProperty("Mode", &Options::mode),
        odProperty("Deep", &Options::deep),     odProperty("Number", &Options::number),
        odProperty("Stream", &Options::stream), odReadOnly(odProperty("Fixed", &Options::mode))};
    return map;
  }
};

template <class F>
int codeOf(F&& f) {
  try {
    f();
  } catch (const OdError& e) {
    return e.code();
  }
  return eOk;
}

TEST(RxDictionary, OptionsKeepTheirKinds) {
  odInitialize();
  {
    OdRxDictionaryPtr o = odNew<Options>();
    o->put("Path", "a.dwf");
    // A bool goes into an int8_t and an int16_t into an int32_t. Further down an int8_t isn't
    // taken for a bool, nor an int for an int8_t, though the value 1 would fit.
    o->put("Mode", true);
    o->put("Number", int16_t(7));
    EXPECT_EQ(o->get<OdString>("Path"), "a.dwf");
    EXPECT_EQ(o->get<int8_t>("Mode"), 1);
    EXPECT_EQ(o->get<int32_t>("Number"), 7);
    EXPECT_EQ(codeOf([&] { o->put("Deep", int8_t(1)); }), eInvalidVariantType);
    EXPECT_EQ(codeOf([&] { o->put("Mode", 1); }), eInvalidVariantType);
    EXPECT_EQ(codeOf([&] { o->put("Stream", true); }), eNotThatKindOfClass);
    EXPECT_EQ(codeOf([&] { o->put("Fixed", int8_t(1)); }), eNotImplementedYet);
    EXPECT_EQ(codeOf([&] { o->put("Unknown", 1); }), eInvalidInput);
    EXPECT_FALSE(o->get<bool>("Deep"));

    const OdStreamBufPtr stream = odNew<OdMemoryStream>();
    // putAt hands back the value it replaces: null at first, then the stream.
    EXPECT_TRUE(o->putAt("Stream", stream).isNull());
    EXPECT_EQ(o->putAt("Stream", nullptr).get(), stream.get());
    EXPECT_EQ(o->numEntries(), 6u);
    EXPECT_EQ(o->keyAt(4), "Stream");
  }
  odUninitialize();
}

TEST(SystemServices, FindsFilesOfOtherMachines) {
  QTemporaryDir dir;
  ASSERT_TRUE(QDir(dir.path()).mkpath("Xrefs/Plans"));
  const QString file = dir.filePath("Xrefs/Plans/Ground.dwg");
  QFile(file).open(QIODevice::WriteOnly);
  for (const char* path : {"Xrefs\\Plans\\GROUND.DWG", "D:\\Jobs\\2004\\xrefs\\plans\\ground.dwg",
                           "./xrefs/Plans/ground.dwg"})
    EXPECT_EQ(odFindFile(path, dir.path()), file) << path;
  // An absolute path in the wrong case is found without a folder to start from.
  EXPECT_EQ(odFindFile(file.toUpper().replace("GROUND", "ground"), {}), file);
  EXPECT_EQ(odFindFile("Xrefs\\Plans", dir.path()), "");
  EXPECT_EQ(odFindFile("ground.dwg", dir.path()), "");
  {
    // While this object lives, folders keep the listing of their first visit, so the new file
    // shows up after the block.
    const OdFolderLists once;
    EXPECT_EQ(odFindFile("xrefs/plans/roof.dwg", dir.path()), "");
    QFile(dir.filePath("Xrefs/Plans/Roof.dwg")).open(QIODevice::WriteOnly);
    EXPECT_EQ(odFindFile("xrefs/plans/roof.dwg", dir.path()), "") << "they were listed before";
  }
  EXPECT_NE(odFindFile("xrefs/plans/roof.dwg", dir.path()), "");
  EXPECT_THROW(OdRxSystemServices().createFile(dir.path()), OdError_FileException);
}

TEST(TimeStamp, FileTimesAndDays) {
  const OdTimeStamp epoch = OdTimeStamp::fromFileTime(116444736000000000u);
  EXPECT_EQ(epoch.toDateTime(), QDateTime(QDate(1970, 1, 1), QTime(0, 0), Qt::UTC));
  EXPECT_EQ(epoch.toFileTime(), 116444736000000000u);
  // The whole part names the day and the fraction counts from midnight: 2451544 is 31 December
  // 1999 and .5 is noon.
  const OdTimeStamp noon = OdTimeStamp::fromDays(2451544.5);
  EXPECT_EQ(noon.toDateTime(), QDateTime(QDate(1999, 12, 31), QTime(12, 0), Qt::UTC));
  EXPECT_EQ(noon.toDays(), 2451544.5);
}

}  // namespace
