// Line types and text styles that a drawing needs for what W2D streams say of lines and fonts.
#pragma once

#include <map>

#include "kit/database/OdDbObjectId.h"
#include "kit/dwf/W2dObjects.h"

struct TK_Text_Font;

namespace TD_DWF_IMPORT {

class DwfImporter;

class DwfLinetypeTable {
 public:
  explicit DwfLinetypeTable(DwfImporter& importer) : importer_(importer) {}
  OdDbObjectId linetypeFor(const WT_Rendition& rendition);

 private:
  DwfImporter& importer_;
  std::map<int32_t, OdDbObjectId> predefined_;
  // By length and dashes: the numbers of such patterns belong to one stream.
  std::map<std::pair<double, std::vector<int16_t>>, OdDbObjectId> own_;
};

class DwfFontTable {
 public:
  explicit DwfFontTable(DwfImporter& importer) : importer_(importer) {}
  // Makes a text style for the font, or finds it, and makes it the drawing's current one.
  void setCurrentFont(const WT_Font& font);
  void setFontFromW3d(const TK_Text_Font& font);
  // Heights of fonts are those of their em square, heights of drawing texts those of a capital
  // letter.
  double textHeight(double fontHeight) const;
  void reset() { current_ = -1; }

  // The typeface that an embedded font goes by.
  std::map<OdString, OdString> embeddedFontNames;

 private:
  struct Entry {
    WT_Font font;
    OdDbObjectId style;
  };
  DwfImporter& importer_;
  std::vector<Entry> entries_;
  int current_ = -1;
};

}  // namespace TD_DWF_IMPORT
