// The program as people and scripts call it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "tests/support/samples.h"

namespace {

// What a finished program leaves behind; the status is -1 if it crashed, which no exit code on
// Unix can be.
struct Result {
  int status;
  QByteArray out, err;
  QList<QJsonObject> json() const {  // one for each line
    QList<QJsonObject> objects;
    // Splitting an empty output still gives one empty piece, so the list has at least one object
    // and first() and last() may be called on it. A line that isn't a JSON object becomes an empty
    // one.
    for (const QByteArray& line : out.trimmed().split('\n')) {
      objects.append(QJsonDocument::fromJson(line).object());
    }
    return objects;
  }
};

Result run(const QString& program, const QStringList& arguments, const QString& folder = {}) {
  QProcess process;
  process.setWorkingDirectory(folder);
  process.start(program, arguments);
  process.waitForFinished();
  return {process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1,
          process.readAllStandardOutput(), process.readAllStandardError()};
}

Result kelmo(const QStringList& arguments) { return run(KELMO_PROGRAM, arguments); }

// A fresh fixture is made for each test, so the files that one test writes into its temporary
// folder can't be seen by another.
class Kelmo : public testing::Test {
 protected:
  QString write(const QString& name, const QByteArray& content) {
    QFile file(folder_.filePath(name));
    // ASSERT_TRUE can't be used in a function that returns a value. The file is closed when it
    // goes out of scope, so its content is on disk before the caller hands the name to the
    // program.
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
    return file.fileName();
  }

  const QString house_ = QDir::cleanPath(testData("../../examples/house.dxf"));
  QTemporaryDir folder_;
};

TEST_F(Kelmo, SummaryForScripts) {
  const Result result = kelmo({"--json", "--entities", house_});
  ASSERT_EQ(result.status, 0) << result.err.constData();
  // The first line is the summary; because of --entities one line for each entity follows.
  const QList<QJsonObject> lines = result.json();
  const QJsonObject& summary = lines.first();
  EXPECT_EQ(summary["version"].toString(), "R15 (2000) DXF Drawing (Vizive) (*.dxf)");
  EXPECT_EQ(summary["unit"].toString(), "Meter");
  EXPECT_NEAR(summary["extents"].toArray()[2].toDouble(), 10, 0.1);
  EXPECT_EQ(summary["layers"].toArray().size(), 7);
  const QJsonObject garden = summary["layers"].toArray()[5].toObject();
  EXPECT_EQ(garden, QJsonObject({{"name", "Garden"},
                                 {"color", "#00ff00"},
                                 {"linetype", "Dashed"},
                                 {"lineweight", 18},
                                 {"off", false},
                                 {"frozen", false},
                                 {"locked", false}}));
  EXPECT_EQ(summary["layouts"].toArray(), QJsonArray({"Model", "Plan"}));
  EXPECT_TRUE(summary["messages"].toArray().isEmpty());

  // The lines that follow are what it counts.
  QMap<QString, int> counts;
  for (const QJsonObject& entity : lines.mid(1)) ++counts[entity["type"].toString()];
  const QJsonObject entities = summary["entities"].toObject();
  // Comparing the number of types as well catches a type that is listed below but missing from the
  // summary, which the loop over the summary's keys would not notice.
  EXPECT_EQ(counts.size(), entities.size());
  for (const QString& type : entities.keys()) EXPECT_EQ(counts[type], entities[type].toInt());
  const auto text = std::find_if(lines.begin(), lines.end(), [](const QJsonObject& entity) {
    return entity["text"].toString() == "Terrace";
  });
  // Has to stop the test here, as the end of the list must not be dereferenced below.
  ASSERT_NE(text, lines.end());
  EXPECT_EQ((*text)["layer"].toString(), "Names");
  EXPECT_EQ((*text)["point"].toArray(), QJsonArray({7.7, -1.2, 0}));
}

TEST_F(Kelmo, SummaryForPeople) {
  const Result result = kelmo({house_});
  EXPECT_EQ(result.status, 0);
  EXPECT_THAT(result.out.toStdString(), testing::HasSubstr("14 block references"));
  EXPECT_THAT(result.out.toStdString(), testing::HasSubstr("meters"));
  EXPECT_EQ(result.err, "");
}

TEST_F(Kelmo, OneClearLineWhenSomethingIsWrong) {
  // Status 1 goes with a drawing that can't be opened, 2 with a call that is wrong in itself, 3
  // with a target that can't be written. The text is just a part that the message must contain, so
  // its wording may change around it.
  const struct {
    QStringList arguments;
    int status;
    const char* text;
  } cases[] = {
      {{folder_.filePath("none.dwg")}, 1, "no such file"},
      {{write("empty.dwg", "")}, 1, "empty"},
      {{write("foreign.dxf", "Dear reader,\n\nthis is a letter.\n")}, 1, "foreign.dxf"},
      {{write("letter.txt", "Dear reader,\n")}, 1, "letter.txt"},
      {{folder_.path()}, 1, "no file"},
      {{}, 2, "--help"},
      {{house_, "a.dxf", "b.dxf"}, 2, "--help"},
      {{"--frobnicate", house_}, 2, "frobnicate"},
      {{"--set", "novalue", house_}, 2, "KEY=VALUE"},
      {{"--set", "DxfDwg/Importflat=1", house_}, 2, "DxfDwg/Importflat"},
      {{house_, "--as", "R15"}, 2, "OUT"},
      // What can't be saved is said before the drawing is looked for.
      {{folder_.filePath("none.dwg"), folder_.filePath("no/such/a.dxf")}, 3, "there is no folder"},
      {{folder_.filePath("none.dwg"), folder_.filePath("a.txt")}, 3, "dwg, dxf and dxb"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arguments.join(' ').toStdString());
    const Result result = kelmo(c.arguments);
    EXPECT_EQ(result.status, c.status);
    EXPECT_EQ(result.out, "");
    // Exactly one line break: neither silence nor a message with a usage text behind it.
    EXPECT_EQ(result.err.count('\n'), 1) << result.err.constData();
    EXPECT_THAT(result.err.toStdString(), testing::HasSubstr(c.text));
  }
}

TEST_F(Kelmo, OutputThatNobodyGetsIsNoSuccess) {
  // Writing to /dev/full fails as on a full disk. With exec the program takes the place of the
  // shell, so the status is its own.
  EXPECT_EQ(
      run("/bin/sh", {"-c", "exec " KELMO_PROGRAM " --json '" + house_ + "' >/dev/full"}).status,
      3);
}

TEST_F(Kelmo, SettingsReachTheImport) {
  // Pairs of a group code and a value: one line from 1, 2, 3 to 4, 5, 6, without a header or
  // tables. The second run has to turn just the 6 into 0.
  const QString file = write("line.dxf",
                             "0\nSECTION\n2\nENTITIES\n0\nLINE\n8\n0\n10\n1\n20\n2\n30\n3\n"
                             "11\n4\n21\n5\n31\n6\n0\nENDSEC\n0\nEOF\n");
  const auto endOf = [](const Result& result) {
    // The entity is the last line printed, after the summary; its second point is the end of the
    // line.
    return result.json().last()["points"].toArray()[1].toArray();
  };
  EXPECT_EQ(endOf(kelmo({"--entities", file})), QJsonArray({4, 5, 6}));
  EXPECT_EQ(endOf(kelmo({"--entities", "--set", "DxfDwg/ImportFlat=true", file})),
            QJsonArray({4, 5, 0}));
}

TEST_F(Kelmo, SavesInTheReleaseThatIsNamed) {
  const QString copy = folder_.filePath("copy.dxf");
  EXPECT_EQ(kelmo({house_, copy, "--as", "R15"}).status, 0);
  // The copy is compared through what the program reads from it, not byte by byte.
  EXPECT_EQ(kelmo({"--entities", copy}).out, kelmo({"--entities", house_}).out);

  // Kept so that the refused run below can be shown to leave the existing copy untouched. Its
  // message has to offer the DXF releases alone, as the target is a DXF file.
  const QByteArray before = readFile(copy);
  const Result unknown = kelmo({house_, copy, "--as", "R99"});
  EXPECT_EQ(unknown.status, 2);
  EXPECT_THAT(unknown.err.toStdString(), testing::HasSubstr("R27 [2013] DXF"));
  EXPECT_THAT(unknown.err.toStdString(), testing::Not(testing::HasSubstr("DWG")));
  EXPECT_EQ(readFile(copy), before);
}

TEST_F(Kelmo, WordsOfAFilterSelectIt) {
  // The words have to be whole and in the order of the filter: "DXF R15" has them reversed, and
  // "R1" is no word of "R15". The last case names a format that doesn't fit the suffix of the
  // target. The tag is what the written file must contain.
  const struct {
    const char *words, *file;
    int status;
    const char* tag;
  } cases[] = {{"R15 DXF", "a.dxf", 0, "AC1015"},
               {"2013", "b.dwg", 0, "AC1027"},
               {"r14 dwg", "c.dwg", 0, "AC1014"},
               {"DXF R15", "d.dxf", 2, ""},
               {"R1", "e.dxf", 2, ""},
               {"R15 DXF", "f.dwg", 2, ""}};
  for (const auto& c : cases) {
    const QString copy = folder_.filePath(c.file);
    const Result result = kelmo({house_, copy, "--as", c.words});
    EXPECT_EQ(result.status, c.status) << c.words;
    EXPECT_EQ(result.err.isEmpty(), c.status == 0) << result.err.constData();
    // A refused release must not leave a file behind, not even an empty one.
    EXPECT_TRUE(c.status ? !QFile::exists(copy) : readFile(copy).contains(c.tag)) << c.words;
  }
  // The release is refused before anybody looks whether the drawing is there.
  const Result refused =
      kelmo({folder_.filePath("none.dxf"), folder_.filePath("old.dwg"), "--as", "R10"});
  EXPECT_EQ(refused.status, 3);
  EXPECT_THAT(refused.err.toStdString(), testing::HasSubstr("can't be written"));
}

TEST_F(Kelmo, DamagedObjectsAreNamedAndTheRestOpens) {
  QByteArray house = readFile(house_);
  const int at = house.indexOf("\r\nCIRCLE\r\n");
  house.replace(house.indexOf("\r\n 40\r\n", at), 6, "\r\n 4x\r\n");
  const Result result = kelmo({"--json", write("damaged.dxf", house)});
  // A drawing that opens with losses still counts as a success; the loss is told on the error
  // output and, for scripts, among the messages of the summary.
  EXPECT_EQ(result.status, 0);
  EXPECT_NE(result.err, "");
  EXPECT_FALSE(result.json().first()["messages"].toArray().isEmpty());
  EXPECT_EQ(result.json().first()["entities"].toObject()["Polyline"].toInt(), 32);
}

// An example is a line "$ ./kelmo …  # comment"; what is indented below it is what it prints.
TEST_F(Kelmo, ExamplesOfTheReadmeDoWhatTheyShow) {
  // The examples name the drawing by a path relative to their working folder, so that folder gets
  // a link to the real one.
  ASSERT_TRUE(QFile::link(QFileInfo(house_).path(), folder_.filePath("examples")));
  // The first group takes the arguments up to a comment; the second takes the indented or empty
  // lines that follow, up to the next line that starts with a dollar sign.
  const QRegularExpression example(R"(    \$ \./kelmo ([^#\n]*).*\n((?:\n|    (?!\$).*\n)*))");
  int count = 0;
  for (auto all = example.globalMatch(readFile(testData("../../README.md"))); all.hasNext();) {
    const QRegularExpressionMatch match = all.next();
    SCOPED_TRACE(match.captured(1).toStdString());
    const Result result =
        run(KELMO_PROGRAM, QProcess::splitCommand(match.captured(1)), folder_.path());
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.err, "");
    // Takes the four blanks of indentation off; trimming does it for the first line, which has no
    // line break before it.
    const QString shown = match.captured(2).replace("\n    ", "\n").trimmed();
    if (!shown.isEmpty()) {
      EXPECT_EQ(result.out.trimmed().toStdString(), shown.toStdString());
    }
    ++count;
  }
  // Without this, a pattern that no longer matches the layout of the README would let the test
  // pass with nothing tried.
  EXPECT_GE(count, 4);
  // Written by one of the examples, which run in this folder.
  EXPECT_TRUE(readFile(folder_.filePath("house.dwg")).startsWith("AC1027"));
}

// What they do is shown by SettingsReachTheImport and WordsOfAFilterSelectIt.
TEST_F(Kelmo, HelpGivesTheExamplesThatAreTried) {
  // The help is wrapped, so blanks and line breaks are made single blanks before a sentence is
  // looked for.
  const std::string help = kelmo({"--help"}).out.simplified().toStdString();
  EXPECT_THAT(help, testing::HasSubstr(R"(as in "R15 DXF" or "2013".)"));
  EXPECT_THAT(help, testing::HasSubstr("such as DxfDwg/ImportFlat=true."));
}

TEST_F(Kelmo, InstalledItUsesNothingOfTheBuild) {
  const QString first = folder_.filePath("first"), moved = folder_.filePath("moved");
  ASSERT_EQ(run(KELMO_CMAKE, {"--install", KELMO_BUILD_DIR, "--prefix", first}).status, 0);
  // Moved after the installation, so that a path to the place of installation would fail just as
  // one to the build would.
  ASSERT_TRUE(QDir().rename(first, moved));
  const QString program = moved + "/bin/kelmo", plugin = moved + "/lib/kelmodrawings.so";
  const Result result = run(program, {house_});
  EXPECT_EQ(result.status, 0) << result.err.constData();
  EXPECT_EQ(result.out, kelmo({house_}).out);
  EXPECT_THAT(run("ldd", {program, plugin}).out.toStdString(),
              testing::Not(testing::HasSubstr(KELMO_BUILD_DIR)));

  // With its own plug-in gone the program has to say so; finding the one in the build folder
  // instead would be wrong.
  ASSERT_TRUE(QFile::remove(plugin));
  EXPECT_THAT(run(program, {house_}).err.toStdString(), testing::HasSubstr("no drawing plug-in"));
}

TEST(Plugin, ExportsOnlyTheEntryPointsOfQt) {
  const Result names = run(KELMO_NM, {"--dynamic", "--defined-only", "--format=just-symbols",
                                      KELMO_BUILD_DIR "/lib/kelmodrawings.so"});
  // Cutting at 200 characters keeps a failure readable and hides nothing, as the two names
  // expected are far shorter.
  EXPECT_EQ(names.out.left(200).toStdString(), "qt_plugin_instance\nqt_plugin_query_metadata\n");
}

}  // namespace
