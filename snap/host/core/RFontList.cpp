#include "host/core/RFontList.h"

#include <QStringList>

const RFont* RFontList::get(const QString& name) {
  // The shapes that the standard line types draw.
  static const RFont lineShapes({{QChar(130), "TRACK1"},
                                 {QChar(131), "ZIG"},
                                 {QChar(132), "BOX"},
                                 {QChar(133), "CIRC1"},
                                 {QChar(134), "BAT"}});
  return name.compare("ltypeshp", Qt::CaseInsensitive) == 0 ? &lineShapes : nullptr;
}

bool RFontList::isCadFont(const QString& name, const QString& file) {
  static const QStringList known = {"standard", "txt",     "monotxt", "simplex", "complex",
                                    "italic",   "romans",  "romand",  "romanc",  "romant",
                                    "scripts",  "scriptc", "isocp",   "isocp2",  "isocp3",
                                    "isoct",    "isoct2",  "isoct3"};
  const QString lower = name.toLower();
  // A style without a typeface passes its font file as the name.
  return lower.endsWith(".shx") || lower.endsWith(".shp") || known.contains(lower) ||
         (!name.isEmpty() && lower == file.toLower());
}
