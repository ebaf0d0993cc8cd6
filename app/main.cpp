// kelmo: opens drawings, tells what they hold and saves them. Everything about their formats is in
// the plug-in that it loads.
#include <unistd.h>

#include <QCommandLineParser>
#include <QDir>
#include <QFileInfo>
#include <QGuiApplication>
#include <QLoggingCategory>
#include <QRegularExpression>
#include <cstdio>
#include <cstdlib>

#include "app/Console.h"
#include "app/EntityJson.h"
#include "app/JsonWriter.h"
#include "app/Summary.h"
#include "host/core/RPluginInterface.h"
#include "host/core/RSettings.h"
#include "host/document/REntity.h"
#include "host/exchange/RExchangeSettings.h"
#include "host/exchange/RExporter.h"
#include "host/exchange/RImporter.h"

namespace {

// These are the exit statuses of the process, 0 to 3 in this order, so scripts depend on their
// values.
enum Status { kDone, kNotOpened, kWrongCall, kNotSaved };

// Hands the status back, so that a caller can report and return in one statement.
Status fail(Status status, const QString& problem) {
  fprintf(stderr, "kelmo: %s\n", qUtf8Printable(problem));
  return status;
}

// An empty string, or what went wrong.
QString loadDrawingPlugin() {
  // The setting wins over the search. It can come from --set, because run() stores those values
  // before it calls this.
  QString path = RSettings::getValue("PlugIns/Drawings").toString();
  if (path.isEmpty()) {
    const QDir libraries(RSettings::getApplicationPath() + "/../lib");
    // The asterisk also lets a prefix such as "lib" through. Where several match, the first one is
    // taken.
    const QStringList names = libraries.entryList({"*kelmodrawings.so"}, QDir::Files);
    if (names.isEmpty()) return "no drawing plug-in in " + QDir::cleanPath(libraries.path());
    path = libraries.filePath(names.first());
  }
  return RPluginLoader::loadPlugin(path);
}

// Why a file can't be a drawing, as far as that shows from outside.
QString problemWith(const QFileInfo& file) {
  if (!file.exists()) return "there is no such file";
  if (!file.isFile()) return "this is no file";
  if (!file.isReadable()) return "you may not read it";
  if (file.size() == 0) return "the file is empty";
  return {};
}

bool open(RDocument& document, const QString& fileName, Console& console) {
  const QString what = "kelmo: cannot open " + fileName;
  const QString problem = problemWith(QFileInfo(fileName));
  if (!problem.isEmpty()) {
    console.failWork(what, problem);
    return false;
  }
  const auto importer =
      RFileImporterRegistry::getFileImporter(fileName, {}, document, &console, &console);
  if (!importer) {
    console.failWork(what, "kelmo opens dwg, dxf, dxb, dgn and dwf files");
    return false;
  }
  // From here on, each way out has to go through endWork or failWork, which stop the progress
  // thread.
  console.beginWork("Opening " + QFileInfo(fileName).fileName());
  if (!importer->importFile(fileName, {})) {
    // No reason is given, so the last message that the importer left is told instead.
    console.failWork(what);
    return false;
  }
  document.setFileName(fileName);
  console.endWork();
  return true;
}

// Dots belong to words, so "R15 DXF (*.dxf)" gives "r15", "dxf" and ".dxf".
QStringList wordsOf(const QString& text) {
  return text.toLower().split(QRegularExpression("[^\\w.]+"), Qt::SkipEmptyParts);
}

// Whole words have to match, in the order given, but others may stand between them. No words at
// all match nothing.
bool hasWordsInOrder(const QString& text, const QStringList& wanted) {
  const QStringList words = wordsOf(text);
  int next = 0;
  for (const QString& word : wanted) {
    // indexOf gives -1 for a missing word, which makes next 0. Otherwise next is the place after
    // the match, where the search for the following word starts.
    next = words.indexOf(word, next) + 1;
    if (next == 0) return false;
  }
  return !wanted.isEmpty();
}

// Where there are none for the suffix, all.
QStringList filtersOf(const QString& suffix) {
  const QStringList all = RFileExporterRegistry::getFilterStrings();
  // The closing bracket makes the suffix match as a whole: "dx" doesn't find "(*.dxf)".
  const QStringList sameKind = all.filter("*." + suffix + ')', Qt::CaseInsensitive);
  return sameKind.isEmpty() ? all : sameKind;
}

// The one that the user means by some of its words; empty when there is none.
QString findFilter(const QString& wanted, const QString& suffix) {
  // Where several filters match, the first in the order of the registry wins, so vague words such
  // as "dxf" pick the first of that kind.
  for (const QString& filter : filtersOf(suffix))
    if (hasWordsInOrder(filter, wordsOf(wanted))) return filter;
  return {};
}

// Why no drawing can be saved so; empty when one can, or when only trying will tell.
QString refusalOf(const QString& fileName, const QString& filter) {
  // An empty document is enough to ask the question, so run() can refuse before it spends time on
  // opening the drawing.
  RDocument empty;
  const auto exporter =
      RFileExporterRegistry::getFileExporter(fileName, filter, empty, nullptr, nullptr);
  return exporter ? exporter->getRefusal(fileName, filter)
                  : QString("kelmo saves dwg, dxf and dxb files");
}

// Lists what --as could have named, for the message when it named nothing known.
QStringList writableFilters(const QString& fileName, const QString& suffix) {
  QStringList filters;
  for (const QString& filter : filtersOf(suffix))
    if (refusalOf(fileName, filter).isEmpty()) filters << filter;
  return filters;
}

// The exporter isn't tested for null: run() has already had refusalOf() find one for the same name
// and filter.
bool save(RDocument& document, const QString& fileName, const QString& filter, Console& console) {
  const auto exporter =
      RFileExporterRegistry::getFileExporter(fileName, filter, document, &console, &console);
  console.beginWork("Saving " + QFileInfo(fileName).fileName());
  if (!exporter->exportFile(fileName, filter, false)) {
    // If the exporter has no message of its own, failWork falls back on the last one waiting.
    console.failWork("kelmo: cannot save " + fileName, exporter->getErrorMessage());
    return false;
  }
  console.endWork();
  return true;
}

void printEntities(const RDocument& document) {
  // Lines are gathered up to about 1 MiB (1048576 bytes) and written together, so a large drawing
  // needs neither a write for each entity nor memory for the whole output.
  constexpr int kChunk = 1 << 20;
  JsonWriter json;
  QByteArray lines;
  const auto flush = [&lines] {
    fwrite(lines.constData(), 1, lines.size(), stdout);
    lines.resize(0);
  };
  for (const RObject::Id blockId : document.queryAllBlocks()) {
    for (const RObject::Id id : document.queryBlockEntities(blockId)) {
      const REntity& entity = *document.queryEntityDirect(id);
      if (entity.isUndone()) continue;
      writeEntity(json, entity);
      // take() empties the writer, so each object starts afresh on its own line.
      lines += json.take() + '\n';
      if (lines.size() > kChunk) flush();
    }
  }
  // Writes the rest, which never reached the limit.
  flush();
}

QStringList settingKeys() {
  QStringList keys{"PlugIns/Drawings", "Directories/patterns"};
  // Takes the key of each row and ignores its value. A setting that is added to rows() is thus
  // known to --set without a change here.
  const auto add = [&keys](const char* key, auto&) { keys << key; };
  RImportSettings().rows(add);
  RExportSettings().rows(add);
  return keys;
}

// Checks all that it can before the slow part: arguments, settings, plug-in and target come before
// the drawing is opened.
Status run(Console& console) {
  QCommandLineParser parser;
  parser.setApplicationDescription(
      "Opens a drawing (DWG, DXF, DXB, DGN, DWF) and prints what it holds, or saves it as another "
      "one.");
  parser.addHelpOption();
  parser.addPositionalArgument("DRAWING", "the drawing to open");
  parser.addPositionalArgument("OUT", "save it there (dwg, dxf, dxb)", "[OUT]");
  const QCommandLineOption json("json", "Print what it holds as JSON, in one line.");
  const QCommandLineOption entities("entities", "After that a line of JSON for every entity.");
  const QCommandLineOption as("as",
                              "Save in the release and format that this names, as in "
                              "\"R15 DXF\" or \"2013\".",
                              "FILTER");
  const QCommandLineOption set("set", "A setting, such as DxfDwg/ImportFlat=true.", "KEY=VALUE");
  parser.addOptions({json, entities, as, set});
  // parse() only reports errors, where process() would end the program with a status of its own.
  if (!parser.parse(QCoreApplication::arguments())) return fail(kWrongCall, parser.errorText());
  if (parser.isSet("help")) {
    fputs(qUtf8Printable(parser.helpText()), stdout);
    return kDone;
  }
  const QStringList files = parser.positionalArguments();
  if (files.isEmpty() || files.size() > 2) {
    return fail(kWrongCall, "one drawing to open and perhaps one to save, please; see --help");
  }
  for (const QString& setting : parser.values(set)) {
    // The first equals sign divides, so A=b=c sets A to "b=c". Below 1 there is either no sign
    // (-1) or no key before it (0).
    const int equals = setting.indexOf('=');
    if (equals < 1) return fail(kWrongCall, "--set wants KEY=VALUE, not " + setting);
    if (!settingKeys().contains(setting.left(equals)))
      return fail(kWrongCall, "no setting is called " + setting.left(equals) + "; there are " +
                                  settingKeys().join(", "));
    RSettings::setValue(setting.left(equals), setting.mid(equals + 1));
  }

  if (parser.isSet(as) && files.size() == 1)
    return fail(kWrongCall, "--as is for a drawing to save: OUT is missing; see --help");

  const QString pluginProblem = loadDrawingPlugin();
  if (!pluginProblem.isEmpty()) return fail(kNotOpened, pluginProblem);
  QString filter;
  if (files.size() == 2) {
    // Asked first without a filter, so that a file name which can't be saved at all is refused
    // before --as is looked at.
    QString refusal = refusalOf(files[1], filter);
    if (refusal.isEmpty() && parser.isSet(as)) {
      const QString suffix = QFileInfo(files[1]).suffix();
      filter = findFilter(parser.value(as), suffix);
      if (filter.isEmpty())
        return fail(kWrongCall, "no release of ." + suffix + " files is called " +
                                    parser.value(as) + "; there are\n  " +
                                    writableFilters(files[1], suffix).join("\n  "));
      // Asked again, since a filter that exists may still be one that can't be written.
      refusal = refusalOf(files[1], filter);
    }
    if (!refusal.isEmpty()) return fail(kNotSaved, "cannot save " + files[1] + ": " + refusal);
  }

  RDocument& document = *new RDocument;  // never taken apart, so that the process ends sooner
  Status status = kDone;
  if (!open(document, files[0], console)) {
    status = kNotOpened;
  } else if (files.size() == 2 && !save(document, files[1], filter, console)) {
    // Saving comes before printing, so that its messages are in the JSON too. After saving without
    // --json or --entities nothing is printed.
    status = kNotSaved;
  } else if (parser.isSet(json) || parser.isSet(entities)) {
    // puts adds the newline that ends the summary; --entities alone prints this line as well.
    puts(summaryAsJson(document, console.getMessages()));
    if (parser.isSet(entities)) printEntities(document);
  } else if (files.size() == 1) {
    // Colors only for a terminal, so that a pipe or a file gets no escape sequences.
    fputs(qUtf8Printable(summaryAsText(document, files[0], isatty(STDOUT_FILENO))), stdout);
  }
  RPluginLoader::unloadPlugins();
  return status;
}

}  // namespace

int main(int argc, char** argv) {
  Console console;
  QLoggingCategory::setFilterRules("*=false");  // QT_LOGGING_RULES shows a developer the log
  // Fonts are measured, but nothing is shown.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  // The platform is chosen in this constructor, so the variable has to be set before it.
  QGuiApplication application(argc, argv);
  QCoreApplication::setApplicationName("kelmo");
  Status status = run(console);
  // _Exit doesn't flush, so this has to be done here. ferror also finds a write that failed
  // earlier, as on a full disk.
  const bool isWritten = fflush(stdout) == 0 && !ferror(stdout);
  // An earlier failure keeps its own status.
  if (!isWritten && status == kDone) status = fail(kNotSaved, "the output can't be written");
  // Ends the process without running destructors or exit handlers.
  std::_Exit(status);
}
