/*
 * Opens files for the platform, finds the files that paths from drawings mean, and passes on
 * assertions and trace text. odFindFile tries a path as it stands, then from the root, then ever
 * shorter tails of it below the folder. fileBelow walks each candidate part by part and turns to
 * OdFolderLists only where the exact name is missing. The two hooks are process-wide pointers;
 * null sends assertions to stderr and drops traces.
 */
#include "kit/runtime/OdRxSystemServices.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <cstdio>

#include "kit/runtime/OdFolderLists.h"

namespace {

OdAssertFunction assertFunction = nullptr;
OdTextFunction traceFunction = nullptr;

// The file below a folder whose path has these parts, in whatever letter case.
OdString fileBelow(OdString folder, const QStringList& parts) {
  for (const QString& part : parts) {
    const QDir dir(folder);
    QString found = part;
    if (!dir.exists(part)) found = OdFolderLists::findEntry(folder, part);
    if (found.isEmpty()) return {};
    folder = dir.filePath(found);
  }
  return QFileInfo(folder).isFile() ? QDir::toNativeSeparators(QDir::cleanPath(folder))
                                    : OdString();
}

}  // namespace

thread_local OdFolderLists* OdFolderLists::current_ = nullptr;

OdString OdFolderLists::findEntry(const OdString& folder, const OdString& name) {
  const OdFolderLists atLeastNow;
  // Asked before the next line, which creates the entry: afterwards every folder would seem known
  // and its listing would never be read.
  const bool isNew = !current_->folders_.contains(folder);
  Entries& entries = current_->folders_[folder];
  if (isNew)
    for (const QString& entry :
         QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
      entries.insert(entry.toCaseFolded(), entry);
  return entries.value(name.toCaseFolded());
}

OdStreamBufPtr OdRxSystemServices::createFile(const OdString& path, uint32_t access, Share,
                                              Disposition disposition) {
  // Without write access the disposition isn't looked at: kCreateAlways with kGenericRead alone
  // creates nothing and raises for a missing file.
  if (!(access & kGenericWrite)) return odNew<OdFileBuf>(path, QIODevice::ReadOnly);
  const bool existing = disposition == kOpenExisting;
  return odNew<OdFileBuf>(
      path, QIODevice::ReadWrite | (existing ? QIODevice::ExistingOnly : QIODevice::Truncate));
}

OdString odFindFile(const OdString& path, const OdString& folder) {
  if (path.isEmpty()) return {};
  if (QFileInfo(path).isFile()) return QDir::toNativeSeparators(path);
  static const QRegularExpression separators("[/\\\\]+"), drive("^[A-Za-z]:");
  OdString plain = path;
  const bool hasDrive = plain.contains(drive);
  if (hasDrive) plain.remove(0, 2);
  const QStringList parts = plain.split(separators, Qt::SkipEmptyParts);
  // hasDrive has to be tested first: of "C:" nothing is left in plain, so there is no character 0
  // to look at.
  if (!hasDrive && (plain[0] == '/' || plain[0] == '\\'))
    if (const OdString found = fileBelow("/", parts); !found.isEmpty()) return found;
  // For "C:\refs\plans\a.dwg" this tries refs/plans/a.dwg, plans/a.dwg and a.dwg below the folder;
  // the longest tail that fits wins.
  if (!folder.isEmpty())
    for (int skip = 0; skip < parts.size(); ++skip)
      if (const OdString found = fileBelow(folder, parts.mid(skip)); !found.isEmpty()) return found;
  return {};
}

void odSetAssertFunction(OdAssertFunction f) { assertFunction = f; }
void odSetTraceFunction(OdTextFunction f) { traceFunction = f; }

void odAssertFailed(const char* expression, const char* file, int line) {
  if (assertFunction) return assertFunction(expression, file, line);
  printConsoleMessage(
      odFormat("Assertion failed: '%s', file %s, line %d\n", expression, file, line));
}

void odTrace(const OdString& text) {
  if (traceFunction) traceFunction(text);
}

void printConsoleMessage(const OdString& text) { std::fputs(text.toUtf8().constData(), stderr); }
