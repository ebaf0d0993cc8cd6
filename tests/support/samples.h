// Where the tests find their files.
#pragma once

#include <QByteArray>
#include <QString>

// A small fixture of our own below tests/data.
QString testData(const QString& name);

// A real drawing by another program. They are not part of the project: KELMO_SAMPLES names their
// folder, by default ../shared/samples beside the project. Empty where there is none.
QString samplePath(const QString& name);

QByteArray readFile(const QString& path);

// REQUIRE_SAMPLE(path, "r2000.dwg"); skips the test with a clear line where the file isn't there.
#define REQUIRE_SAMPLE(variable, name)       \
  const QString variable = samplePath(name); \
  if (variable.isEmpty()) GTEST_SKIP() << "no sample drawing " << name << "; see KELMO_SAMPLES"
