#include "kit/database/OdDbLosses.h"

#include <QRegularExpression>
#include <QStringList>

void OdDbLosses::add(const OdString& kind, const OdString& name) {
  Kind& k = kinds_[kind];
  ++k.times;
  if (!name.isEmpty()) ++k.names[name];
}

std::vector<OdString> OdDbLosses::messages() const {
  std::vector<OdString> all;
  for (auto kind = kinds_.begin(); kind != kinds_.end(); ++kind) {
    const QStringList names = kind->names.keys();
    OdString text = kind.key();
    if (text.startsWith("%n "))
      text = odDbCounted(kind->times, text.mid(3));
    else if (text.startsWith("%N "))
      text = odDbCounted(names.size(), text.mid(3));
    else if (kind->times > 1)
      text += odFormat(" (%d times)", kind->times);
    all.push_back(names.isEmpty() ? text : text + ": " + odDbSomeOf(names));
  }
  return all;
}

OdString odDbSomeOf(const QStringList& names) {
  constexpr int kShown = 3;
  const OdString shown = names.mid(0, kShown).join(", ");
  return names.size() > kShown ? shown + odFormat(" and %d more", int(names.size()) - kShown)
                               : shown;
}

OdString odDbFileInWords(const OdString& path) {
  return '"' + path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1) + '"';
}

OdString odDbWordsFor(const OdString& dxfName) {
  static const QMap<OdString, OdString> kWords = {
      {"3DSOLID", "solid(|s)"},
      {"ACAD_TABLE", "table(|s)"},
      {"ARC", "arc(|s)"},
      {"ARC_DIMENSION", "dimension(|s)"},
      {"BODY", "solid(|s)"},
      {"CIRCLE", "circle(|s)"},
      {"DIMENSION", "dimension(|s)"},
      {"ELLIPSE", "ellipse(|s)"},
      {"HATCH", "fill(|s)"},
      {"IMAGE", "picture(|s)"},
      {"INSERT", "block reference(|s)"},
      {"LARGE_RADIAL_DIMENSION", "dimension(|s)"},
      {"LEADER", "leader(|s)"},
      {"LIGHT", "light(|s)"},
      {"LINE", "line(|s)"},
      {"LWPOLYLINE", "polyline(|s)"},
      {"MLINE", "multiline(|s)"},
      {"MPOLYGON", "fill(|s)"},
      {"MTEXT", "text(|s)"},
      {"MULTILEADER", "leader(|s)"},
      {"OLE2FRAME", "embedded document(|s)"},
      {"POLYLINE", "polyline(|s)"},
      {"RAY", "ray(|s)"},
      {"REGION", "region(|s)"},
      {"SPLINE", "spline(|s)"},
      {"SURFACE", "surface(|s)"},
      {"TEXT", "text(|s)"},
      {"TOLERANCE", "tolerance frame(|s)"},
      {"VIEWPORT", "view(|s)"},
      {"WIPEOUT", "mask(|s) (WIPEOUT)"},
      {"XLINE", "construction line(|s)"},
  };
  return kWords.value(dxfName, dxfName);
}

OdString odDbCounted(int count, const OdString& words) {
  static const QRegularExpression choice("\\(([^()|]*)\\|([^()|]*)\\)");
  return OdString::number(count) + ' ' +
         OdString(words).replace(choice, count == 1 ? "\\1" : "\\2");
}
