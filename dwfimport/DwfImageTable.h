// Pictures that come inside a DWF file. Drawings refer to pictures by file, so each is written to
// one as it is imported, and beside the drawing when that is saved.
#pragma once

#include <map>

#include "kit/database/OdDbRasterImage.h"
#include "kit/dwf/W2dObjects.h"

namespace TD_DWF_IMPORT {

class DwfImporter;

struct EmbeddedImageDef {
  std::vector<uint8_t> bytes;  // as a file holds them
  OdString extension;          // with the dot; empty where the stable name has one
  OdString stableName;         // of its files; empty: the first free number
  int columns = 0, rows = 0;
  OdDbObjectId definition;

  void writeImageFile(const OdString& drawing, OdDbRasterImageDef& definition) const;
};

class DwfImageTable {
 public:
  explicit DwfImageTable(DwfImporter& importer) : importer_(importer) {}
  void importImage(const WT_Raster& raster, const WT_Rendition& rendition);
  OdDbObjectId createEmbeddedImageDef(EmbeddedImageDef image);
  // u and v span the whole picture.
  void setImage(OdDbRasterImage& entity, OdDbObjectId definition, const OdGePoint3d& origin,
                const OdGeVector3d& u, const OdGeVector3d& v, bool transparent) const;
  void startStream() { definitions_.clear(); }  // each numbers its own pictures

 private:
  DwfImporter& importer_;
  std::map<int32_t, OdDbObjectId> definitions_;  // by the stream's identifier
};

// The picture as a file: as the stream has it where that is a file, else a Windows bitmap.
std::vector<uint8_t> encodeImageStream(const WT_Raster& raster);

}  // namespace TD_DWF_IMPORT
