// An importer with a new drawing, and packages for it that the tests make.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dwfimport/DwfImport.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbLayout.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "tests/kit/dwf/PackageBuilder.h"

class DwfImport : public testing::Test {
 protected:
  void SetUp() override {
    // The runtime and the database classes come up first, then the importer's modules, then the
    // importer itself. The DwfOptions test keeps the same order without this fixture.
    odInitialize();
    odDbInitialize();
    odrxAddStaticModules(TD_DWF_IMPORT::kDwfImportModules);
    importer = TD_DWF_IMPORT::createDwfImporter();
    db = OdDbDatabase::create(OdDbDatabase::kEnglish);
    // The importer fills the drawing named here, so a test that makes another db or importer has
    // to put this property again.
    importer->properties()->putAt("Database", db);
  }
  TD_DWF_IMPORT::OdDwfImportPtr importer;
  OdDbDatabasePtr db;
};

inline std::string text(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

// The name becomes the title of the section. The other three are pieces of XML that package() puts
// into the sheet's descriptor as they stand, so an empty string leaves its piece out.
struct Sheet {
  std::string name, properties, paper, resources;
};

// A package with plot sections "s0", "s1" and so on, and the parts that they name.
inline std::vector<uint8_t> package(const std::vector<Sheet>& sheets,
                                    std::vector<PackagePart> parts,
                                    const char* type = "com.autodesk.dwf.ePlot",
                                    const char* password = nullptr,
                                    const std::string& head = "(DWF V06.00)") {
  std::string manifest = "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0'><dwf:Sections>";
  for (size_t i = 0; i < sheets.size(); ++i) {
    // The folder is the name of the section as well, and it serves as the layout's name where the
    // sheet's own is taken, as for "s1" in SheetsGetLayoutsOfTheirOwn.
    const std::string folder = "s" + std::to_string(i);
    manifest += "<dwf:Section type='" + std::string(type) + "' name='" + folder + "' title='" +
                sheets[i].name + "'><dwf:Toc><dwf:Resource role='descriptor' href='" + folder +
                "/descriptor.xml'/></dwf:Toc></dwf:Section>";
    parts.push_back({folder + "/descriptor.xml", "<Page><Properties>" + sheets[i].properties +
                                                     "</Properties>" + sheets[i].paper +
                                                     "<Resources>" + sheets[i].resources +
                                                     "</Resources></Page>"});
  }
  // The manifest is added after the loop, since it needs the sections gathered there.
  parts.push_back({"manifest.xml", manifest + "</dwf:Sections></dwf:Manifest>"});
  return packDwf(parts, password, head);
}

inline constexpr char kA4[] = "<Paper units='mm' width='297' height='210' color='17 34 51'/>";
inline constexpr char kMain[] =
    "<GraphicResource role='2d streaming graphics' mime='application/x-w2d' href='main.w2d'/>";

inline std::string layoutName(const char* name) {
  return std::string("<Property name='Layout Name' value='") + name + "'/>";
}

class DwfFiles : public DwfImport {
 protected:
  void SetUp() override {
    // This has to come first, as it makes the db that gets the services.
    DwfImport::SetUp();
    pictures.folder = folder.path();
    db->setAppServices(&pictures);
  }
  int import(std::vector<uint8_t> file) {
    importer->properties()->putAt("Stream", odNew<OdMemoryStream>(std::move(file)));
    return importer->import();
  }
  OdDbBlockTableRecord& space(const char* layout) {
    return *db->dictionaryNamed("ACAD_LAYOUT")
                ->getAt(layout)
                .get<OdDbLayout>()
                ->getBlockTableRecordId()
                .get<OdDbBlockTableRecord>();
  }
  // The only entity of the class in a block.
  template <class T>
  T& only(const OdDbBlockTableRecord& block) {
    T* found = nullptr;
    block.forEachEntity([&](OdDbEntity& e) {
      if (auto* t = dynamic_cast<T*>(&e)) {
        // A second match fails the test but doesn't stop it; the last one found is returned.
        EXPECT_FALSE(found);
        found = t;
      }
    });
    // There is no reference to return without a match, so the exception ends the test.
    if (!found) throw std::runtime_error("no such entity");
    return *found;
  }

  struct Services : OdStaticRxObject<OdDbHostAppServices> {
    OdString folder;
    OdString pictureFolder() const override { return folder; }
  } pictures;
  // The folder is deleted with its content when the test ends, so pictures have to be read before
  // that.
  QTemporaryDir folder;
};

// Four significant digits hide small rounding errors, so that points can be compared as strings.
inline std::string at(const OdGePoint3d& p) {
  return odFormat("%.4g,%.4g,%.4g", p.x, p.y, p.z).toStdString();
}
