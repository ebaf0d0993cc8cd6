// Names. The host takes any text for one; a program that finds a name in a drawing that its release
// doesn't allow refuses the whole file.
#include <QRegularExpression>

#include "export/RDwgExporter.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLaterVariables.h"
#include "kit/database/OdDbLosses.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/dxf/DxfLetters.h"
#include "plugin/services/RDwgServices.h"

namespace {

constexpr int kLongestName = 255;
constexpr int kLongestOldName = 31;  // before 2000

QString validName(const QString& name, bool isOldRelease) {
  const QString trimmed = name.trimmed();
  QString valid = odDbValidName(trimmed);
  // Relies on odDbValidName giving back as many characters as it got, since the original is read
  // at the same index. For old releases each character is judged anew from the original: "A B.c"
  // becomes "A_B_c".
  for (int i = 0; i < valid.size(); ++i) {
    const QChar c = trimmed.at(i);
    if (isOldRelease)
      valid[i] = c.isLetterOrNumber() || c == '$' || c == '-' ? c : QChar('_');
    else if (c == '\'')
      valid[i] = c;  // the sign for feet, which drawings allow
  }
  return valid;
}

}  // namespace

// Another object of the document that has this name by right keeps it, even if it comes later.
bool RDwgExporter::isNameTaken(const QString& kind, const QString& name, bool isReplacement) const {
  const RDocument& document = getDocument();
  // A name that had to be changed must avoid not only those in the database but also those of the
  // document's objects still to come: in an old release, layer "A B" can't become "A_B" if the
  // document has a layer "A_B". An unchanged name is looked up in the database alone.
  const auto taken = [&](OdDbFields::Table table, RObject::Id inDocument = RObject::INVALID_ID) {
    return database->table(table)->has(RDwgServices::toOdString(name)) ||
           (isReplacement && inDocument != RObject::INVALID_ID);
  };
  if (kind == "layer") return taken(OdDbFields::kLayers, document.getLayerId(name));
  if (kind == "linetype") return taken(OdDbFields::kLinetypes, document.getLinetypeId(name));
  if (kind == "block") return taken(OdDbFields::kBlocks, document.getBlockId(name));
  if (kind == "view") return taken(OdDbFields::kViews);
  // An application that keeps its name may be there already without being numbered.
  if (kind == "application") return isReplacement && taken(OdDbFields::kRegApps);
  return database->dictionaryNamed("ACAD_LAYOUT")->has(RDwgServices::toOdString(name));
}

QString RDwgExporter::fixSymbolTableName(const QString& kind, const QString& name) {
  // Only newer programs read the layouts in an old file.
  const bool isOldRelease = version < OdDb::kR2000 && kind != "layout";
  const int longest = isOldRelease ? kLongestOldName : kLongestName;
  QString valid = validName(name, isOldRelease);
  if (valid.isEmpty()) valid = kind;
  // Programs call layers so that they keep for themselves.
  static const QRegularExpression reserved("^\\*\\w+$");
  if (kind == "layer" && !isOldRelease && reserved.match(name).hasMatch()) valid = name;

  // R12 keeps names in fields of bytes, where a letter beyond the code page takes several.
  const auto cut = [&](QString start, int room) {
    // The room is counted in characters, and before R13 in bytes too: letters are dropped from the
    // end until the encoded name fits. The database therefore needs its code page before names are
    // fixed.
    start.truncate(room);
    while (version < OdDb::kR13 && odEncode(start, database->codePage()).size() > room)
      start.chop(1);
    return start;
  };
  QString written = cut(valid, longest);
  // The name is cut again to make room for the number: 40 plain letters give 31 in an old release
  // and, if that is taken, 29 and "_1". Once the name differs from the host's, isReplacement is
  // true for each further try.
  for (int n = 1; isNameTaken(kind, written, written != name); ++n) {
    const QString number = '_' + QString::number(n);
    written = cut(valid, longest - number.size()) + number;
  }
  // Only changed names are noted, which is enough for getSymbolTableName, as it returns others as
  // they are.
  if (written != name) symbolTableNames[kind].insert(name, written);
  return written;
}

QString RDwgExporter::getSymbolTableName(const QString& kind, const QString& name) const {
  // Gives the written name only after fixSymbolTableName has dealt with it; before that, the
  // host's name comes back.
  return symbolTableNames.value(kind).value(name, name);
}

OdCodePageId RDwgExporter::codePageForTexts() const {
  const RDocument& document = getDocument();
  QString texts;
  const auto add = [&](const QString& text) { texts += text + ' '; };
  for (const RObject::Id id : document.queryAllLayers()) add(document.getLayerName(id));
  for (const RObject::Id id : document.queryAllLinetypes()) add(document.getLinetypeName(id));
  for (const RObject::Id block : document.queryAllBlocks()) {
    add(document.getBlockName(block));
    for (const RObject::Id id : document.queryBlockEntities(block))
      if (const auto* text =
              dynamic_cast<const RTextBasedData*>(&document.queryEntityDirect(id)->getData()))
        add(text->getText());
  }
  const OdCodePageId page = RDwgServices::codePageFor(texts);
  if (version >= OdDb::kR13 || saveType_ != OdDb::kDwg) return page;
  // DWG files of R12 don't name theirs: it must show.
  DxfLetters letters;
  // The page is judged again from the bytes that it would give. It is kept only if they lead back
  // to the same page.
  letters.count(odEncode(texts, page).toStdString());
  return page == odCodePageFromName(letters.codePage()) ? page : kCodePage1252;
}

void RDwgExporter::keepChangedNames() {
  if (version < OdDb::kR13 || version > OdDb::kR14) return;
  constexpr std::pair<const char*, OdDbFields::Table> kKinds[] = {
      {"layer", OdDbFields::kLayers},
      {"linetype", OdDbFields::kLinetypes},
      {"block", OdDbFields::kBlocks},
      {"view", OdDbFields::kViews}};
  for (const auto& [kind, table] : kKinds) {
    // The records are found by their written names, so the tables must be filled by now. A name
    // without a record is passed over.
    const QMap<QString, QString> names = symbolTableNames.value(kind);
    for (auto name = names.begin(); name != names.end(); ++name)
      if (auto* record = database->table(table)
                             ->getAt(RDwgServices::toOdString(name.value()))
                             .get<OdDbSymbolTableRecord>())
        odDbStoreLaterName(*record, odDbValidName(RDwgServices::toOdString(name.key())));
  }
}

void RDwgExporter::reportChangedNames() {
  // fixSymbolTableName enters a kind with its first changed name, so there is one warning for each
  // kind that has any.
  for (auto kind = symbolTableNames.cbegin(); kind != symbolTableNames.cend(); ++kind) {
    QStringList shown;
    for (auto name = kind->begin(); name != kind->end(); ++name)
      shown << QString("\"%1\" as \"%2\"").arg(name.key(), name.value());
    warnUser(QString("This release doesn't allow every %1 name. Saved: %2")
                 .arg(kind.key(), odDbSomeOf(shown)));
  }
}
