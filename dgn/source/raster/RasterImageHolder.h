// The picture behind an attachment: read when somebody asks, and again when there was none or the
// attachment names another file.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/graphics/OdGiRasterImage.h"

class RasterImageHolder {
 public:
  // The name under which a file is looked for: "file://" isn't part of it.
  static OdString plainName(const OdString& stored);

  // Null when neither file shows a picture.
  OdGiRasterImagePtr getImage(const OdString& fileName, const OdString& alternateFileName,
                              OdDgDatabase* database);

 private:
  std::pair<OdString, OdString> names_;  // of the image
  OdGiRasterImagePtr image_;
};
