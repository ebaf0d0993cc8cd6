/*
 * Matches, copies and creates the text styles of the drawing, and writes resource fonts of the
 * design out as shape font files. Records are brought into the form of OdGiTextStyle for
 * comparison, and names of shape fonts pass through shapeFile, which asks the running importer for
 * the file that stands for a resource font. A style that is found counts as used, which keeps it
 * from being erased with the unused resources.
 */
#include "dgnimport/Fonts.h"

#include <QDir>
#include <QTemporaryDir>
#include <cmath>

#include "dgn/source/tables/OdDgFontTable.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"

namespace TD_DGN_IMPORT {

namespace {

// Shape fonts are files. That of a resource font is made when it is first named.
OdString shapeFile(const OdString& font) {
  // Otherwise an empty name would become ".shx".
  if (font.isEmpty()) return font;
  const DgnImporter* importer = OdDgnImportContext::current().importer;
  if (const OdString made = importer ? importer->resolveFontToShx(font) : OdString();
      !made.isEmpty())
    return made;
  // "romans" becomes "romans.shx"; a name that has a dot stays as it is.
  return font.contains('.') ? font : font + ".shx";
}

// A name from a file must not lead into another folder.
OdString plainFileName(OdString name) {
  // Control characters are replaced as well. "a/b..c" ends up as "a_b__c".
  for (QChar& c : name)
    if (c < ' ' || QStringLiteral("/\\:").contains(c)) c = '_';
  return name.replace("..", "__");
}

bool hasSameFontAndFlags(const OdGiTextStyle& a, const OdGiTextStyle& b) {
  // Shape fonts are compared by their resolved files, so the name of a resource font equals that
  // of the file made for it. For typefaces the character set and pitch don't count.
  const bool sameFont =
      a.typeface.isEmpty()
          ? b.typeface.isEmpty() && odEqualNoCase(shapeFile(a.fileName), shapeFile(b.fileName))
          : a.typeface == b.typeface && a.bold == b.bold && a.italic == b.italic;
  return sameFont && odEqualNoCase(a.bigFontFileName, b.bigFontFileName) &&
         a.vertical == b.vertical && a.upsideDown == b.upsideDown && a.backwards == b.backwards;
}

bool drawsAlike(const OdGiTextStyle& a, const OdGiTextStyle& b) {
  return std::fabs(a.textSize - b.textSize) <= kGeTol && hasSameFontAndFlags(a, b);
}

// From now on it counts as used.
OdDbObjectId firstStyleThat(bool (*fits)(const OdGiTextStyle&, const OdGiTextStyle&),
                            const OdGiTextStyle& style, const std::vector<OdDbObjectId>& records) {
  // The first match in the order of the records wins. An id that yields no text style is passed
  // over, so findTextStyle can hand in the result of getAt untested.
  for (OdDbObjectId id : records) {
    const auto* record = id.get<OdDbTextStyleTableRecord>();
    if (!record || !fits(giTextStyleOf(*record), style)) continue;
    if (DgnImporter* importer = OdDgnImportContext::current().importer)
      importer->flagResourceUsed(id);
    return id;
  }
  return {};
}

}  // namespace

OdString resolveDgnFontToShx(const OdString& fontName, OdDgDatabase* design,
                             OdDbBaseHostAppServices& services, const OdString& folder) {
  if (!design || fontName.endsWith(".shx", Qt::CaseInsensitive)) return {};
  std::map<OdString, OdString> none;
  // Outside an import there is nowhere to remember names, and a map that lasts for this call takes
  // the place of the cache.
  auto& processed =
      OdDgnImportContext::isImporting() ? OdDgnImportContext::current().processedFonts : none;
  // The entry goes in empty before the font is looked up. A name that turns out to be no resource
  // font is thus searched for once, and later calls return the empty entry.
  const auto [known, isNew] = processed.try_emplace(fontName);
  // A reference into the map: assigning to it below also fills the cache.
  OdString& fileName = known->second;
  if (!isNew) return fileName;
  const auto fonts = design->getFontTable();
  const OdDgFontTableRecordPtr font = fonts->getFontByName(fontName);
  if (!font || font->getType() != font->kResource) return {};

  fileName = plainFileName(fontName) + ".shx";
  const QDir target(folder.isEmpty() ? services.fontFolder() : OdString(folder).replace('\\', '/'));
  const OdString found = services.findFile(fileName, nullptr, services.kFontFile);
  // A copy in the services' own font folder doesn't count as installed. If another folder is asked
  // for, the font is still written there.
  const bool isInstalled =
      !found.isEmpty() && QFileInfo(found).dir() != QDir(services.fontFolder());
  if (isInstalled || target.exists(fileName)) return fileName;
  // Written aside: no half file stays, and renaming overwrites nothing.
  target.mkpath(".");
  // Lies inside the target folder, so that the rename stays on one file system. It is removed on
  // return, with anything left in it.
  const QTemporaryDir aside(target.filePath(".font"));
  const auto* writer =
      static_cast<const OdDgFontTablePE*>(fonts->isA()->getX(OdDgFontTablePE::rxClass()));
  if (writer && aside.isValid() && writer->exportFont(fonts, fontName, aside.filePath(fileName)))
    QFile::rename(aside.filePath(fileName), target.filePath(fileName));
  // The name is returned even if no file could be written.
  return fileName;
}

OdGiTextStyle giTextStyleOf(const OdDbTextStyleTableRecord& record) {
  OdGiTextStyle style;
  style.name = record.getName();
  const OdDbTextStyleTableRecord::Font font = record.font();
  style.typeface = font.typeface;
  style.bold = font.bold;
  style.italic = font.italic;
  style.charset = font.charset;
  style.pitchAndFamily = font.pitchAndFamily;
  // The file name is taken only without a typeface, so the style doesn't describe two fonts at
  // once.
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
  // A style with neither a shape font nor a typeface leaves the font of the record alone.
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
  // A style of the same name must draw alike too; if it doesn't, the whole table is searched.
  const OdDbObjectId named = firstStyleThat(drawsAlike, style, {table.getAt(style.name)});
  return named.isNull() ? firstStyleThat(drawsAlike, style, table.records()) : named;
}

OdDbObjectId findTextStyleOfAnySize(const OdDbDatabase& drawing, const OdGiTextStyle& style) {
  return firstStyleThat(hasSameFontAndFlags, style,
                        drawing.table(OdDbFields::kTextStyles)->records());
}

OdDbObjectId getOrCreateTextStyle(OdDbDatabase& drawing, const OdGiTextStyle& style) {
  if (const OdDbObjectId present = findTextStyle(drawing, style)) return present;
  OdDbSymbolTable& table = *drawing.table(OdDbFields::kTextStyles);
  const auto record = odNew<OdDbTextStyleTableRecord>();
  record->setName(freeName(table, {}, "Style_", 0));
  const OdDbObjectId id = table.add(record);
  applyGiTextStyle(style, *record);
  // Overrides the width factor and slant just copied, because the texts carry these themselves.
  record->setXScale(1);
  record->setObliquingAngle(0);
  return id;
}

OdString fontCode(const OdGiTextStyle& style, int charsetDigits) {
  OdString name = style.isShapeFont() ? shapeFile(style.fileName) : style.typeface;
  // These characters have a meaning in the code itself and would cut the name short.
  for (const char* special : {";", "|", "\\"}) name.remove(special);
  if (name.isEmpty()) return {};
  if (style.isShapeFont()) return "\\F" + name + ';';
  // Bold Arial with character set 0, pitch 34 and three digits gives "\fArial|b1|i0|c000|p34;".
  // With one digit the set is written "c0".
  const OdString charset = OdString::number(style.charset).rightJustified(charsetDigits, '0');
  return "\\f" + name + odFormat("|b%d|i%d|c", style.bold, style.italic) + charset +
         odFormat("|p%d;", style.pitchAndFamily);
}

}  // namespace TD_DGN_IMPORT
