// Makes V7 designs, and opens them as a user does.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/v7reader/convert/OdDgn7IOModuleImpl.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "tests/support/dgn.h"

// Keeps warnings in a list for the tests. Nothing clears it, so a test that opens several files
// sees the warnings of all of them.
struct WarningServices : OdDgHostAppServices {
  void warning(const OdString& text) override { warnings += text; }
  QStringList warnings;
};

class V7Convert : public testing::Test {
 protected:
  V7Convert() { odrxAddStaticModules(kOdDgn7Modules); }

  // Opens the file, and leaves the model's elements behind.
  void open(const OdString& path) {
    // A fresh database for each call; the services must be set before reading, or warnings would
    // not reach the list.
    database = OdDgDatabase::createObject();
    database->setHostAppServices(&services);
    database->readFile(path);
    model = database->getActiveModelId().open<OdDgModel>();
    // Leaves only this function when it fails; the calling test goes on.
    ASSERT_TRUE(model);
  }
  void open(CIsffDesign& design) {
    const OdString path = folder.filePath("design.dgn");
    I_dgLibraryImpl::writeToPath(path, design);
    open(path);
  }
  // Finds direct children only, derived classes included. Anything but a model must have
  // components.
  template <class T>
  std::vector<OdSmartPtr<T>> all(const OdDgElement& in) const {
    std::vector<OdSmartPtr<T>> found;
    const auto add = [&found](OdDgElement& e) {
      if (e.isKindOf(T::rxClass())) found.push_back(static_cast<T*>(&e));
    };
    if (in.isKindOf(OdDgModel::rxClass()))
      static_cast<const OdDgModel&>(in).forEachElement(kOdDgForRead, add);
    else
      in.components()->forEach(kOdDgForRead, add);
    return found;
  }

  // Members are destroyed from last to first: the model and database go before the services they
  // point to.
  DgnModule module;
  OdStaticRxObject<WarningServices> services;
  QTemporaryDir folder;
  OdDgDatabasePtr database;
  OdDgModelPtr model;
};

// Master units of ten subunits with a thousand UORs each.
inline std::unique_ptr<CIsffDesign> newDesign(bool is3d) {
  auto design = std::make_unique<CIsffDesign>();
  // One master unit is 10 * 1000 = 10000 UORs, so 50000 in a record is 5 after opening.
  auto& header = static_cast<CIsffSettings&>(*design->Create(9, 8));
  header.set3D(is3d);
  header.setWorkingUnits({"m", "dm", 10, 1000});
  return design;
}

// Throws if the type makes another class. The symbology means colour 10 and weight 3 (0x1B >> 3).
// The list owns the record.
template <class Record>
Record& add(CIsffRecordsList& list, int type) {
  auto& record = dynamic_cast<Record&>(*list.Create(type, 0));
  record.setValid(true);
  record.setLevel(5);
  record.setSymbology(0x0A1B);
  return record;
}

class V7Elements : public V7Convert, public testing::WithParamInterface<bool> {
 protected:
  // Declared before the design, whose initializer needs it.
  const bool is3d = GetParam();
  // In metres, as the design has them after opening.
  OdGePoint3d at(double x, double y, double z) const { return {x, y, is3d ? z : 0}; }
  std::unique_ptr<CIsffDesign> design = newDesign(is3d);
};
