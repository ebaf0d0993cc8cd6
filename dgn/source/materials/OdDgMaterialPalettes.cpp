/*
 * Finds, indexes, reads and writes palette files, and delivers their materials on demand. Adding a
 * palette merely scans its text for material names; asking for one of these names reads the
 * palettes that list it into a table made for the purpose. Every palette is read at most once, so
 * later requests are answered from that table.
 */
#include "dgn/source/materials/OdDgMaterialPalettes.h"

#include <QFile>
#include <QRegularExpression>
#include <QSaveFile>
#include <algorithm>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "kit/runtime/OdRxSystemServices.h"

OdString findMaterialPaletteFile(OdDgHostAppServices& services, const OdString& name,
                                 OdDgDatabase* database) {
  static const QRegularExpression separator("[/\\\\]");
  OdString path = services.findFile(name, database);
  // Once a path is found the remaining rounds do nothing, so earlier folders win. Folders are
  // searched for the bare name, without the directories in front of it.
  for (const OdString& folder : services.getMaterialPaletteFolders())
    if (path.isEmpty()) path = odFindFile(name.section(separator, -1), folder);
  return path;
}

// A file that cannot be opened counts as an empty text, and so as a palette without materials.
static QByteArray readWhole(const OdString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

void OdDgMaterialTable::loadPalette(const OdString& fileName) {
  if (!database()) return;
  const OdString path =
      findMaterialPaletteFile(database()->getHostAppServices(), fileName, database());
  if (path.isEmpty()) return;
  for (const OdDgMaterialTableRecordPtr& material : readMaterialPalette(readWhole(path)))
    if (!material->getName().isEmpty()) add(material);
}

void OdDgMaterialTable::savePalette(const OdString& path) const {
  std::vector<OdDgMaterialTableRecordPtr> materials;
  forEachRecord(kOdDgForRead, [&](OdDgMaterialTableRecord& m) { materials.push_back(&m); });
  // QSaveFile replaces the old palette at commit() and not before, so a failed write leaves it
  // intact.
  QSaveFile file(path);
  const QByteArray text = writeMaterialPalette(materials);
  if (!file.open(QIODevice::WriteOnly) || file.write(text) != text.size() || !file.commit())
    throw OdError_FileException(eFileAccessErr, path);
}

void OdDgMaterialPalettes::add(const OdString& path) {
  auto isSame = [&path](const Palette& p) { return p.path == path; };
  if (std::any_of(palettes_.begin(), palettes_.end(), isSame)) return;
  // The entry must be in place before the scan, since the names are indexed with its position, the
  // last one.
  Palette& palette = palettes_.emplace_back();
  palette.path = path;
  if (path.endsWith(".dgn", Qt::CaseInsensitive)) return;
  static const QRegularExpression material("^ *material (.*)$",
                                           QRegularExpression::CaseInsensitiveOption);
  for (const OdString& line : readPaletteLines(readWhole(path))) {
    const auto found = material.match(line);
    if (!found.hasMatch()) continue;
    palette.materials.push_back(found.captured(1));
    byMaterial_.emplace(found.captured(1), palettes_.size() - 1);
  }
}

OdDgElementId OdDgMaterialPalettes::find(const OdString& material) {
  const auto found = byMaterial_.equal_range(material);
  if (found.first == found.second) return {};
  const OdDgQuietChanges quiet(&database_);
  if (!table_) {
    table_ = OdDgMaterialTable::createObject();
    database_.addElement(table_);
  }
  const OdDgElementPtr open = table_->elementId().openElement(kOdDgForWrite);
  for (auto it = found.first; it != found.second; ++it) {
    Palette& palette = palettes_[it->second];
    // Marked before reading, so a palette that yields nothing is not tried again. All palettes
    // that list the name are read, in the order in which they were added.
    if (std::exchange(palette.isLoaded, true)) continue;
    table_->loadPalette(palette.path);
  }
  // The qualified call goes straight to the base class's lookup, past any override in the material
  // table.
  return table_->OdDgTable::getAt(material);
}
