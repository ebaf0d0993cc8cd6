/*
 * Loads the material palettes of a design and gives materials to levels by colour. The assignment
 * file is found by the design's name and read line by line, with the current section and material
 * deciding what a line means. Palettes and environment faces take effect as they are read, while
 * assignments are gathered and put on the levels at the end. Without such a file, the default
 * palettes of the host services are loaded instead.
 */
#include "dgn/source/materials/OdDgMaterialAssignments.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace {

// What the file names comes from strangers: nothing but its last part counts, and only beside the
// design and in folders that the host services know.
OdString findPalette(OdDgDatabase& database, const OdString& name) {
  static const QRegularExpression separator("[/\\\\]");
  // "..\maps\steel.pal" is cut to "steel.pal". The design's own folder is searched first, and the
  // first hit wins.
  const OdString bare = name.section(separator, -1);
  const OdDgHostAppServices& services = database.getHostAppServices();
  const QStringList folders = QStringList(QFileInfo(database.getFilename()).absolutePath()) +
                              services.getMaterialPaletteFolders() + services.searchFolders;
  for (const OdString& folder : folders)
    if (const OdString path = odFindFile(QDir(folder).absoluteFilePath(bare)); !path.isEmpty())
      return path;
  return {};
}

// key TAB "picture"
void setEnvironmentFace(OdDgDatabase& database, const OdString& line) {
  static const QStringList kFaces{"top", "bottom", "front", "back", "left", "right"};
  static const QRegularExpression quotes("^[\t\"]+|[\t\"]+$");
  const int face = kFaces.indexOf(line.section('\t', 0, 0).toLower());
  if (face < 0 || !line.contains('\t')) return;
  const OdDgMaterialTablePtr table = database.getMaterialTable(kOdDgForWrite);
  OdDgMaterialTable::Faces faces = table->getEnvironmentFaces();
  // Everything after the first tab is the picture, less the tabs and quotes at its ends.
  faces[size_t(face)] = line.section('\t', 1).remove(quotes);
  table->setEnvironmentFaces(faces);
}

// By level and colour.
using Assignments = std::map<OdString, std::map<uint32_t, OdString>>;

// "level" colour
void readAssignment(const OdString& line, const OdString& material, Assignments& into) {
  // A line of "Walls" in quotes, a space and 3 gives the level Walls and the colour 3.
  static const QRegularExpression pattern("^[^\"]*\"([^\"]*)\"[^ ]* (.+)$");
  const auto parts = pattern.match(line);
  if (!parts.hasMatch()) return;
  // The limits fit into 32 bits, because converting a larger double would be undefined. Going
  // through a signed number lets -1 become 4294967295. A later line for the same level and colour
  // replaces the earlier one.
  const double color = std::clamp(leadingNumber(parts.captured(2)), -1e9, 1e9);
  into[parts.captured(1)][uint32_t(int32_t(color))] = material;
}

void assign(OdDgDatabase& database, const Assignments& assignments) {
  const auto levels = database.getLevelTable();
  for (const auto& [name, materials] : assignments)
    if (const auto level = levels->getAt(name).open<OdDgLevelTableRecord>(kOdDgForWrite))
      for (const auto& entry : materials) level->addEntry(entry);
}

}  // namespace

OdString findMaterialFile(OdDgDatabase& database, const OdString& name) {
  OdDgHostAppServices& services = database.getHostAppServices();
  OdString path = services.findFile(name);
  // The folders are tried in order, and only while nothing has been found.
  for (const OdString& folder : services.getMaterialAssignmentFolders())
    if (path.isEmpty()) path = odFindFile(name, folder);
  return path;
}

void loadMaterialAssignments(OdDgDatabase& database) {
  const OdDgQuietChanges quiet(&database);
  OdDgHostAppServices& services = database.getHostAppServices();
  OdDgMaterialPalettes& palettes = database.materialPalettes();
  const OdString& design = database.getFilename();
  // The last four characters are taken for the extension: "plan.dgn" gives "plan.mat".
  const OdString path = findMaterialFile(database, design.left(design.size() - 4) + ".mat");
  if (path.isEmpty()) {
    for (const OdString& name : services.getDefaultMaterialPalettes())
      if (const OdString found = findMaterialPaletteFile(services, name, &database);
          !found.isEmpty())
        palettes.add(found);
    return;
  }

  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return services.warning(path + " can't be read");
  const std::vector<OdString> lines = readPaletteLines(file.readAll());
  if (lines[0] != "MV_AS--0") return;
  Assignments assignments;
  enum { kNone, kAssign, kRendering } section = kNone;
  OdString material;
  for (const OdString& line : lines) {
    if (line == "assign") {
      section = kAssign;
    } else if (line == "rendering_parameters") {
      section = kRendering;
    } else if (line == "end") {
      section = kNone;
      // Without this, quoted lines of a later section could go to the last material of this one.
      material.clear();
    } else if (section == kRendering) {
      setEnvironmentFace(database, line);
    } else if (section == kNone) {
      if (line.startsWith("palette "))
        if (const OdString found = findPalette(database, line.mid(8)); !found.isEmpty())
          palettes.add(found);
    } else if (!line.contains('"')) {
      // In this section a line without quotes names the material for the quoted lines that follow
      // it.
      material = line;
    } else if (!material.isEmpty()) {
      readAssignment(line, material, assignments);
    }
  }
  // Done after the last line, so each level is opened for writing once, however many lines name
  // it.
  assign(database, assignments);
}
