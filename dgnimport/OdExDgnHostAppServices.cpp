/*
 * Gives the reading of a design what it needs from its surroundings: files, fonts, a place for
 * warnings and a progress meter. Warnings go to the importer's messages, and files that were
 * looked for are remembered.
 */
#include <QDirIterator>
#include <QGuiApplication>
#include <QRawFont>
#include <QStandardPaths>

#include "dgnimport/OdExDgnHostAppServices.h"

#include "dgnimport/DgnImporter.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace TD_DGN_IMPORT {

void OdExDgnHostAppProgressMeter::print(const OdString& text) const {
  if (!disableOutput) printConsoleMessage(prefix + text + '\n');
}

void OdExDgnHostAppProgressMeter::start(const OdString& text) { print("------- Started " + text); }

void OdExDgnHostAppProgressMeter::stop() { print("------- Stopped"); }

void OdExDgnHostAppProgressMeter::setLimit(int steps) {
  limit_ = steps;
  done_ = printed_ = 0;
  print(odFormat("Meter Limit: %d", steps));
}

void OdExDgnHostAppProgressMeter::meterProgress() {
  ++done_;
  // Prints only after more than 0.7 percent of progress since the last line: with a limit of 200 a
  // step is 0.5, so every second step prints. Without a positive limit nothing is printed.
  if (limit_ <= 0 || percent(done_) - percent(printed_) <= 0.7) return;
  print(odFormat("Progress: %2.2lf%%", percent(done_)));
  printed_ = done_;
}

OdExDgnHostAppServices::OdExDgnHostAppServices(DgnImporter& importer) : importer_(importer) {
  searchFolders = importer.options().services->searchFolders;
  meter_.disableOutput = true;  // the program that imports shows in its own way that work goes on
}

OdString OdExDgnHostAppServices::findFile(const OdString& fileName, OdRxObject* database,
                                          FindFileHint hint) {
  const OdDgDatabasePtr design = OdDgDatabase::cast(database);
  // The key includes the design's file name and the hint, as both can change the result. A failed
  // search is remembered too, so a file that turns up later stays unfound for this object.
  const auto [known, isNew] =
      foundFiles_.try_emplace({fileName, design ? design->getFilename() : OdString(), hint});
  if (isNew) known->second = OdDgHostAppServices::findFile(fileName, database, hint);
  return known->second;
}

void OdExDgnHostAppServices::warning(const OdString& text) { importer_.addMessage(text); }

bool OdExDgnHostAppServices::findTrueTypeFileName(const OdGiTextStyle& font,
                                                  OdString& fileName) const {
  fileName.clear();
  if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance()))
    return false;  // Qt reads no fonts
  // Spaces are dropped on both sides, so "Arial Narrow" matches "ArialNarrow".
  const OdString wanted = OdString(font.typeface).remove(' ');
  for (const QString& folder :
       searchFolders + QStandardPaths::standardLocations(QStandardPaths::FontsLocation))
    for (QDirIterator files(folder, {"*.ttf", "*.ttc", "*.otf"}, QDir::Files,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
      const QRawFont found(files.next(), 1);
      if (!found.isValid() || found.familyName().remove(' ') != wanted) continue;
      // Kept in case no file fits better: a file that also matches bold and italic ends the
      // search, otherwise the last one of the family remains.
      fileName = files.filePath();
      if ((found.weight() >= QFont::Bold) == font.bold &&
          (found.style() != QFont::StyleNormal) == font.italic)
        return true;
    }
  return !fileName.isEmpty();
}

}  // namespace TD_DGN_IMPORT
