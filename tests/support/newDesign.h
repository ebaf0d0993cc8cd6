// A new design with its default content, which can go through a file.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgDatabase.h"
#include "tests/support/dgn.h"

struct NewDesign : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
  OdDgDatabasePtr database = odNew<OdDgDatabase>();
  NewDesign() { database->initializeNewDatabase(true); }

  OdDgDatabasePtr throughFile() const {
    const OdString path = folder.filePath("design.dgn");
    database->writeFile(path);
    const OdDgDatabasePtr again = odNew<OdDgDatabase>();
    again->readFile(path);
    return again;
  }
};
