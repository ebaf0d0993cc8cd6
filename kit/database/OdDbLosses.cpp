/*
 * Collects what was lost from a drawing and puts it into words for people. add() counts by kind
 * and name, and messages() turns each kind into one line, with the help of odDbSomeOf() for the
 * names. The other functions supply file names and everyday words for such kinds, or tell whether
 * a drawing has any content at all.
 */
#include "kit/database/OdDbLosses.h"

#include <QStringList>
#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbRecords.h"

void OdDbLosses::add(const OdString& kind, const OdString& name) {
  Kind& k = kinds_[kind];
  ++k.times;
  // A loss without a name still counts in times, so the total can exceed the number of names.
  if (!name.isEmpty()) ++k.names[name];
}

std::vector<OdString> OdDbLosses::messages() const {
  std::vector<OdString> all;
  // QMap sorts by key, so kinds and names come out in the order of their text, not in that of
  // their occurrence.
  for (auto kind = kinds_.begin(); kind != kinds_.end(); ++kind) {
    const QStringList names = kind->names.keys();
    OdString text = kind.key();
    // For names a, a and b, "%n " gives 3 and "%N " gives 2. Both prefixes are three characters
    // long, which mid(3) removes. Other kinds get a count only when they occurred more than once,
    // as in "... (3 times)".
    if (text.startsWith("%n "))
      text = odCounted(kind->times, text.mid(3));
    else if (text.startsWith("%N "))
      text = odCounted(names.size(), text.mid(3));
    else if (kind->times > 1)
      text += odFormat(" (%d times)", kind->times);
    all.push_back(names.isEmpty() ? text : text + ": " + odDbSomeOf(names));
  }
  return all;
}

OdString odDbSomeOf(const QStringList& names) {
  constexpr int kShown = 3;
  const OdString shown = names.mid(0, kShown).join(", ");
  // Five names give the first three "and 2 more".
  return names.size() > kShown ? shown + odFormat(" and %d more", int(names.size()) - kShown)
                               : shown;
}

OdString odDbFileInWords(const OdString& path) {
  // Takes whichever separator comes last. Without one both searches give -1, so the text from
  // index 0, the whole path, is used.
  return '"' + path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1) + '"';
}

// Entities that share words, such as HATCH and MPOLYGON, fall together in one message if the rest
// of the kind is the same too.
OdString odDbWordsFor(const OdString& dxfName) {
  static const QMap<OdString, OdString> kWords = {
      {"3DSOLID", "solid(|s)"},
      {"3DFACE", "face(|s)"},
      {"ACAD_TABLE", "table(|s)"},
      {"ARC", "arc(|s)"},
      {"ARC_DIMENSION", "dimension(|s)"},
      {"ATTDEF", "attribute(|s)"},
      {"ATTRIB", "attribute(|s)"},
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
      {"POINT", "point(|s)"},
      {"POLYLINE", "polyline(|s)"},
      {"RAY", "ray(|s)"},
      {"REGION", "region(|s)"},
      {"SOLID", "filled area(|s)"},
      {"SPLINE", "spline(|s)"},
      {"SURFACE", "surface(|s)"},
      {"TEXT", "text(|s)"},
      {"TOLERANCE", "tolerance frame(|s)"},
      {"TRACE", "filled area(|s)"},
      {"VERTEX", "polyline corner(|s)"},
      {"VIEWPORT", "view(|s)"},
      {"WIPEOUT", "mask(|s) (WIPEOUT)"},
      {"XLINE", "construction line(|s)"},
  };
  return kWords.value(dxfName, dxfName);
}

bool odDbHoldsAnything(const OdDbDatabase& drawing) {
  if (drawing.hadAny(OdDbLayerTableRecord::rxClass())) return true;
  const std::vector<OdDbObjectId> all = drawing.allObjects();
  return std::any_of(all.begin(), all.end(), [](OdDbObjectId id) {
    // The begin and end of a block are entities as well, but only enclose its content, so they
    // don't count.
    return id.get<OdDbEntity>() && !id.get<OdDbBlockBegin>() && !id.get<OdDbBlockEnd>();
  });
}
