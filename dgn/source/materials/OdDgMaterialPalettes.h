// Material palettes: text files with materials for many designs. A design, or the program that
// opens it, names its palettes; their materials are read when one of them is asked for.
#pragma once

#include "dgn/source/materials/OdDgMaterialTable.h"

class OdDgHostAppServices;

// What a palette's text holds, as far as it can be read; nothing for another kind of text.
std::vector<OdDgMaterialTableRecordPtr> readMaterialPalette(const QByteArray& text);
QByteArray writeMaterialPalette(const std::vector<OdDgMaterialTableRecordPtr>& materials);

// Each line of a text, whatever ends it.
std::vector<OdString> readPaletteLines(const QByteArray& text);

class OdDgMaterialPalettes {
 public:
  explicit OdDgMaterialPalettes(OdDgDatabase& database) : database_(database) {}

  struct Palette {
    OdString path;
    std::vector<OdString> materials;  // their names
    bool isLoaded = false;
  };
  const std::vector<Palette>& palettes() const { return palettes_; }
  // Takes in a palette, once. Those that are designs themselves are only known by their path.
  void add(const OdString& path);
  // Of one of the palettes' materials; null when none of them has it.
  OdDgElementId find(const OdString& material);

 private:
  OdDgDatabase& database_;
  std::vector<Palette> palettes_;
  std::multimap<OdString, size_t> byMaterial_;  // places in palettes_
  OdDgMaterialTablePtr table_;  // what the materials are read into; no design file keeps it
};

// The path of a palette that a trusted name stands for: found by the host services, or in their
// palette folders. Empty when there is none.
OdString findMaterialPaletteFile(OdDgHostAppServices& services, const OdString& name,
                                 OdDgDatabase* database);
