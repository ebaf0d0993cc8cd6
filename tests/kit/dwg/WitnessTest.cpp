// What a reader of DWG files that knows nothing of ours finds in those that we write.
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include "kit/dwg/OdDwgFile.h"
#include "tests/kit/dwg/EveryClass.h"

using Witness = EveryClass;

TEST_F(Witness, findsNothingOddInADrawingWithEverything) {
  REQUIRE_SAMPLE(sample, "r2000.dwg");
  // The program is looked for one folder above the sample. It is optional, and without it the test
  // is skipped instead of failing.
  const QString witness = QFileInfo(sample).dir().filePath("../witness");
  if (!QFileInfo(witness).isExecutable()) GTEST_SKIP() << "no witness beside the samples";
  const QTemporaryDir folder;
  QStringList arguments;
  for (const OdDb::DwgVersion release : {OdDb::kR13, OdDb::kR14, OdDb::kR2000, OdDb::kR2004,
                                         OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018}) {
    arguments << folder.filePath(QString(odDwgReleaseTag(release)) + ".dwg");
    OdMemoryStream file;
    db->writeFile(&file, OdDb::kDwg, release);
    // The file is closed at the end of each round, so all of them are complete on the disk before
    // the program starts.
    QFile out(arguments.back());
    ASSERT_TRUE(out.open(QIODevice::WriteOnly));
    out.write(reinterpret_cast<const char*>(file.bytes().data()), qint64(file.bytes().size()));
  }
  QProcess process;
  process.start(witness, arguments);
  ASSERT_TRUE(process.waitForFinished(120000));
  EXPECT_EQ(process.readAllStandardError().toStdString(), "");
  QStringList odd;
  // Lines with a colon and a blank are taken for findings, others are ignored. The name of the
  // temporary folder is cut out so that a failure shows just the file and what is odd in it.
  for (const QString& line : QString::fromUtf8(process.readAllStandardOutput()).split('\n'))
    if (line.contains(": ")) odd << QString(line).remove(folder.path());
  EXPECT_EQ(odd.join('\n').toStdString(), "");
}
