#include "dgnimport/Fonts.h"

#include <cmath>

#include "dgnimport/DgnImporter.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"

namespace TD_DGN_IMPORT {

namespace {

// Shape fonts are files.
OdString shapeFile(const OdString& font) {
  return font.isEmpty() || font.contains('.') ? font : font + ".shx";
}

bool drawsAlike(const OdGiTextStyle& a, const OdGiTextStyle& b) {
  const bool sameFont =
      a.typeface.isEmpty()
          ? b.typeface.isEmpty() && odEqualNoCase(shapeFile(a.fileName), shapeFile(b.fileName))
          : a.typeface == b.typeface && a.bold == b.bold && a.italic == b.italic;
  return sameFont && odEqualNoCase(a.bigFontFileName, b.bigFontFileName) &&
         a.vertical == b.vertical && a.upsideDown == b.upsideDown && a.backwards == b.backwards &&
         std::fabs(a.textSize - b.textSize) <= kGeTol;
}

}  // namespace

OdGiTextStyle giTextStyleOf(const OdDbTextStyleTableRecord& record) {
  OdGiTextStyle style;
  style.name = record.getName();
  const OdDbTextStyleTableRecord::Font font = record.font();
  style.typeface = font.typeface;
  style.bold = font.bold;
  style.italic = font.italic;
  style.charset = font.charset;
  style.pitchAndFamily = font.pitchAndFamily;
  if (font.typeface.isEmpty()) style.fileName = record.fileName();
  style.bigFontFileName = record.bigFontFileName();
  style.textSize = record.textSize();
  style.widthFactor = record.xScale();
  style.obliquingAngle = record.obliquingAngle();
  style.vertical = record.isVertical();
  style.upsideDown = record.isUpsideDown();
  style.backwards = record.isBackwards();
  return style;
}

void applyGiTextStyle(const OdGiTextStyle& style, OdDbTextStyleTableRecord& record) {
  if (style.isShapeFont())
    record.setFileName(shapeFile(style.fileName));
  else if (!style.typeface.isEmpty())
    record.setFont({style.typeface, style.bold, style.italic, style.charset, style.pitchAndFamily});
  record.setBigFontFileName(style.bigFontFileName);
  record.setTextSize(style.textSize);
  record.setXScale(style.widthFactor);
  record.setObliquingAngle(style.obliquingAngle);
  record.setIsVertical(style.vertical);
  record.setIsUpsideDown(style.upsideDown);
  record.setIsBackwards(style.backwards);
}

OdDbObjectId findTextStyle(const OdDbDatabase& drawing, const OdGiTextStyle& style) {
  const OdDbSymbolTable& table = *drawing.table(OdDbFields::kTextStyles);
  OdDbObjectId found;
  const auto* named = table.getAt(style.name).get<OdDbTextStyleTableRecord>();
  if (named && drawsAlike(giTextStyleOf(*named), style)) found = named->objectId();
  table.forEach<OdDbTextStyleTableRecord>([&](OdDbTextStyleTableRecord& record) {
    if (found.isNull() && drawsAlike(giTextStyleOf(record), style)) found = record.objectId();
  });
  if (DgnImporter* importer = OdDgnImportContext::current().importer)
    importer->flagResourceUsed(found);
  return found;
}

OdDbObjectId getOrCreateTextStyle(OdDbDatabase& drawing, const OdGiTextStyle& style) {
  if (const OdDbObjectId present = findTextStyle(drawing, style)) return present;
  OdDbSymbolTable& table = *drawing.table(OdDbFields::kTextStyles);
  const auto record = odNew<OdDbTextStyleTableRecord>();
  record->setName(freeName(table, {}, "Style_", 0));
  const OdDbObjectId id = table.add(record);
  applyGiTextStyle(style, *record);
  return id;
}

OdString fontCode(const OdGiTextStyle& style) {
  OdString name = style.isShapeFont() ? shapeFile(style.fileName) : style.typeface;
  for (const char* special : {";", "|", "\\"}) name.remove(special);
  if (name.isEmpty()) return {};
  return style.isShapeFont() ? "\\F" + name + ';'
                             : "\\f" + name +
                                   odFormat("|b%d|i%d|c%d|p%d;", style.bold, style.italic,
                                            style.charset, style.pitchAndFamily);
}

OdString escapeMText(const OdString& text) {
  OdString escaped;
  for (QChar c : text) {
    if (c == '\\' || c == '{' || c == '}') escaped += '\\';
    escaped += c;
  }
  return escaped;
}

}  // namespace TD_DGN_IMPORT
