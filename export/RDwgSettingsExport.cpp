// The document's settings and free variables, and the custom properties of its objects.
#include <QDebug>
#include <QFont>

#include "export/RDwgExporter.h"
#include "host/document/RDocumentVariables.h"
#include "kit/database/OdDbDictionary.h"
#include "plugin/services/RDwgServices.h"

namespace {

// The group codes of records and of extended data.
constexpr int kRealCode = 40, kIntegerCode = 90, kInt64Code = 160, kFlagCode = 290;
constexpr int kTextCode = 1000, kApplicationCode = 1001;
constexpr int kInt16ItemCode = 1070, kInt32ItemCode = 1071;

// Values outside are not written: the drawing keeps its own. Both ends are allowed.
struct Range {
  KV::KnownVariable variable;
  int lowest, highest;
};
// A variable without a row here is not checked for range. The limits are whole numbers, because
// corrected() compares them with value.toInt(): a DIMLUNIT of 1 or 6 passes, 0 or 7 is dropped.
constexpr Range kRanges[] = {
    {KV::ATTMODE, 0, 2},      {KV::AUNITS, 0, 4},     {KV::AUPREC, 0, 8},
    {KV::CMLJUST, 0, 2},      {KV::DIMADEC, -1, 8},   {KV::DIMALTZ, 0, 11},
    {KV::DIMATFIT, 0, 3},     {KV::DIMAUNIT, 0, 3},   {KV::DIMAZIN, 0, 3},
    {KV::DIMFRAC, 0, 2},      {KV::DIMJUST, 0, 4},    {KV::DIMLUNIT, 1, 6},
    {KV::DIMLWD, -4, 211},    {KV::DIMLWE, -4, 211},  {KV::DIMTAD, 0, 4},
    {KV::DIMTOLJ, 0, 2},      {KV::DIMTZIN, 0, 12},   {KV::DIMZIN, 0, 15},
    {KV::DRAWORDERCTL, 0, 3}, {KV::INSUNITS, 0, 20},  {KV::ISOLINES, 0, 2047},
    {KV::LUNITS, 1, 5},       {KV::LUPREC, 0, 8},     {KV::PROXYGRAPHICS, 0, 1},
    {KV::SHADEDGE, 0, 3},     {KV::SPLINETYPE, 5, 6}, {KV::SURFU, 0, 200},
    {KV::SURFV, 0, 200},      {KV::TEXTQLTY, 0, 100}, {KV::UNITMODE, 0, 1}};

// How the host shows dimensions where a document doesn't say; a new drawing would do otherwise.
QVariant hostDefault(KV::KnownVariable variable) {
  constexpr int kNoTrailingZeros = 8;
  switch (variable) {
    case KV::DIMASZ:
    case KV::DIMTXT:
      return 2.5;
    case KV::DIMEXE:
      return 1.25;
    case KV::DIMEXO:
    case KV::DIMGAP:
      return 0.625;
    case KV::DIMZIN:
      return kNoTrailingZeros;
    default:
      // There is no default for the others. If the lookup then yields an invalid value,
      // exportDocumentSettings() skips the variable.
      return {};
  }
}

// The value as the drawing is to have it; invalid when the drawing keeps its own.
QVariant corrected(KV::KnownVariable variable, const QVariant& value) {
  // The ranges come before the switch, so a value outside ends here whatever the cases below would
  // make of it. A DIMADEC of -1 goes on, one of 9 gives an invalid variant.
  for (const Range& r : kRanges)
    if (r.variable == variable && (value.toInt() < r.lowest || value.toInt() > r.highest))
      return {};
  // A point is tested as a box of no size, with both corners in the same place, so that hasPlace()
  // can judge it like an extent.
  if (value.canConvert<RVector>()) {
    const RVector point = value.value<RVector>();
    if (!RDwgServices::hasPlace(RBox(point, point))) return {};
  }
  switch (variable) {
    // References, and the user's coordinate system, are the drawing's own.
    case KV::PUCSORG:
    case KV::PUCSXDIR:
    case KV::PUCSYDIR:
    case KV::UCSORG:
    case KV::UCSXDIR:
    case KV::UCSYDIR:
      return {};
    case KV::DIMTXT:
      // A height of zero or less is dropped, and the drawing keeps its own. TEXTSIZE below is
      // treated otherwise: a size near zero is replaced by 1.
      return value.toDouble() > KV::PointTolerance ? value : QVariant();
    case KV::LTSCALE:
      return value.toDouble() > 1e-6 ? value : QVariant();
    case KV::MAXACTVP:
      // The document's own number doesn't matter: as soon as it has a valid one, 64 is written.
      return 64;
    case KV::MEASUREMENT:
      return value.toInt() != 0 ? 1 : 0;
    case KV::SURFTYPE:
      // The allowed values have a gap, 7, so they can't stand as a row in kRanges.
      return value == 5 || value == 6 || value == 8 ? value : QVariant();
    case KV::TEXTSIZE:
      return std::fabs(value.toDouble()) < KV::PointTolerance ? QVariant(1.0) : value;
    default:
      return value;
  }
}

// "TEXTSIZE", but "Dimscale".
QString labelOf(const QString& variable) {
  return variable.startsWith("DIM") ? 'D' + variable.mid(1).toLower() : variable;
}

// Turns the variant into the type T of a header field. Points of the kit are reached through the
// host's RVector, the rest by QVariant itself. The branches are chosen at compile time, so that
// each T compiles only the conversion that fits it. Colours don't come here, since they need
// colorFor(), which depends on the exporter.
template <class T>
T valueOf(const QVariant& v) {
  if constexpr (std::is_same_v<T, OdGePoint2d>)
    return RDwgServices::toOdGePoint2d(v.value<RVector>());
  else if constexpr (std::is_same_v<T, OdGePoint3d>)
    return RDwgServices::toOdGePoint3d(v.value<RVector>());
  else
    return v.value<T>();
}

}  // namespace

// Goes through the known variables by number, fetches each from the document or from
// hostDefault(), passes it through corrected() and writes what is still valid into the raw header.
// The base class runs first, and its failure ends the export before the header is touched here.
bool RDwgExporter::exportDocumentSettings() {
  if (!RExporter::exportDocumentSettings()) return false;
  for (int v = 0; v < KV::KnownVariableCount; ++v) {
    const auto variable = KV::KnownVariable(v);
    // No row means that the kit knows no header variable of this name. The value then stays
    // invalid, and the loop goes on before row is dereferenced.
    const OdDbHeaderVar* row = odDbFindHeaderVar(RDocumentVariables::getVariableName(variable));
    const QVariant known =
        row ? getDocument().getKnownVariable(variable, hostDefault(variable)) : QVariant();
    const QVariant value = known.isValid() ? corrected(variable, known) : known;
    if (!value.isValid()) continue;
    // A value that the drawing refuses costs only itself.
    try {
      // The row holds a pointer to a header member as one of several types. The visitor is
      // compiled for each of them, and the type of the field, not that of the variant, decides how
      // the value is converted.
      std::visit(
          [&](auto member) {
            using T = std::decay_t<decltype(database->header().*member)>;
            // A field that holds an object id matches neither branch, so nothing is written to it
            // from here.
            if constexpr (std::is_same_v<T, OdCmColor>)
              odDbSetVar(database->rawHeader(), *row, colorFor(value.value<RColor>()));
            else if constexpr (!std::is_same_v<T, OdDbObjectId>)
              odDbSetVar(database->rawHeader(), *row, valueOf<T>(value));
          },
          row->member);
    } catch (const OdError& e) {
      RDwgServices::printErrorStackTrace(e);
      warnUser("Error while writing " + labelOf(RDocumentVariables::getVariableName(variable)) +
               ": " + RDwgServices::toQString(e.description()));
    }
  }
  // Unlike a refused variable, which costs a warning, a failure here makes the whole method return
  // false with an error message.
  try {
    dimensionStyleId = addDimStyle("KELMODimStyle");
  } catch (const OdError& e) {
    RDwgServices::printErrorStackTrace(e);
    setErrorMessage("Error while writing dimension style: " +
                    RDwgServices::toQString(e.description()));
    return false;
  }
  return true;
}

// --- free variables

int RDwgExporter::getCode(const QVariant& value, int base) {
  // The type of the value alone decides the code, to which base is added. With a base of 0 a Bool
  // gives 290 and a Double 40. Fonts and user types share 1000 with strings, because setXData()
  // writes them as text.
  switch (int(value.type())) {
    case QVariant::Bool:
      return base + kFlagCode;
    case QVariant::Int:
      return base + kIntegerCode;
    case QVariant::Double:
      return base + kRealCode;
    case QVariant::String:
    case QVariant::Font:
    case QVariant::UserType:
      return base + kTextCode;
    default:
      qWarning() << "RDwgExporter::getCode: unsupported extension data type";
      return -1;
  }
}

// Writes the value into the item given, or into a new one if chain is null. False means that the
// value is invalid or of an unsupported type. True doesn't promise an item: see the list and the
// user types below.
bool RDwgExporter::setXData(OdResBufPtr& chain, const QVariant& value) {
  const auto set = [&](const auto& content) {
    // The item is made only when there is something to put in it, so that a null chain stays null
    // for values that are not written.
    if (!chain) chain = odNew<OdResBuf>(getCode(value, 0));
    chain->set(content);
    return true;
  };
  switch (int(value.type())) {
    case QVariant::Invalid:
      return false;
    case QVariant::List:
      // A list counts as handled, but the chain is left as it was. Callers that want an element of
      // it must pick that out first, as addXRecord() does.
      return true;
    case QVariant::Bool:
      return set(value.toBool());
    case QVariant::Int:
      return set(value.toInt());
    case QVariant::Double:
      return set(value.toDouble());
    case QVariant::String:
      return set(RDwgServices::toOdString(value.toString()));
    case QVariant::Font:
      return set(RDwgServices::toOdString(value.value<QFont>().toString()));
    case QVariant::UserType:
      // A colour is stored by its name. Other user types leave the chain untouched and still
      // return true.
      if (value.canConvert<RColor>()) set(RDwgServices::toOdString(value.value<RColor>().name()));
      return true;
    default:
      qWarning() << "RDwgExporter::setXData: unsupported extension data type: " << value.type();
      return false;
  }
}

// The result is the new end of the chain, and callers must go on from it to keep the order of the
// items. The item has a code but no value yet, and last must not be null.
OdResBufPtr RDwgExporter::appendXDataPair(const OdResBufPtr& last, int code) {
  return last->setNext(odNew<OdResBuf>(code));
}

void RDwgExporter::exportDocumentSetting(const QString& key, const QVariant& value,
                                         const QString& dictionaryName) {
  if (key != "AcadDim") addXRecord(key, value, dictionaryName);
}

void RDwgExporter::addXRecord(const QString& key, const QVariant& value,
                              const QString& dictionaryName) {
  OdDbXrecordPtr record = odNew<OdDbXrecord>();
  const bool isList = value.type() == QVariant::List;
  static const QStringList kPageSettings{"PageSettings/PaperWidth", "PageSettings/PaperHeight",
                                         "PageSettings/OffsetX", "PageSettings/OffsetY"};
  // These four settings may come as lists, of which only the first element is written. For an
  // empty list value(0) is an invalid variant, so setXData() returns false and the record gets no
  // chain.
  const bool takesFirst = isList && kPageSettings.contains(key);
  OdResBufPtr chain;
  if (setXData(chain, takesFirst ? value.toList().value(0) : value)) record->setFromRbChain(chain);
  // The record is entered even if setXData() refused the value, so the key is there without data.
  database->dictionaryNamed(RDwgServices::toOdString(dictionaryName))
      ->setAt(RDwgServices::toOdString(key), record);
}

void RDwgExporter::exportIntListWithName(const QString& applicationName,
                                         const QString& dictionaryName, const QString& recordName,
                                         QList<qint64>& values) {
  // The chain begins with the application's name, and the numbers follow in the order of the list:
  // 5 and 9 give the codes 1001, 160, 160. An empty list leaves the name alone.
  const OdResBufPtr chain = OdResBuf::make(kApplicationCode, registerApplication(applicationName));
  OdResBufPtr last = chain;
  for (qint64 value : values) {
    last = appendXDataPair(last, kInt64Code);
    last->set(int64_t(value));
  }
  OdDbXrecordPtr record = odNew<OdDbXrecord>();
  record->setFromRbChain(chain);
  database->dictionaryNamed(RDwgServices::toOdString(dictionaryName))
      ->setAt(RDwgServices::toOdString(recordName), record);
}

// --- custom properties

// Properties of other applications came from a drawing and are called "0003_1070": place and code.
OdResBufPtr RDwgExporter::appendForeignProperty(const OdResBufPtr& last, const RObject& object,
                                                const QString& name, const QVariant& value) {
  // With an underscore the code is the second part, otherwise the whole name: "0003_1070" and
  // "1070" both give 1070.
  const int part = name.contains('_') ? 1 : 0;
  bool isNumber = false;
  const int code = name.section('_', part, part).toInt(&isNumber);
  const QVariant::Type type = value.type();
  const bool isWhole = type == QVariant::Bool || type == QVariant::Int;
  // Returning last unchanged tells exportXData() that nothing was added. Names without a number
  // and types that can't be written end here without a warning.
  if (!isNumber || !(isWhole || type == QVariant::Double || type == QVariant::String)) return last;
  const auto warn = [&] {
    qWarning() << "Cannot export XData with code " << code << " for object: " << object;
  };
  // Under any other code the item would be taken for one of the object's own, and spoil the file.
  if (code < kTextCode || code == kApplicationCode ||
      OdResBuf::typeOfCode(code) == OdResBuf::kNone) {
    warn();
    return last;
  }

  // The item is in the chain before its value is set. If setting it throws, it stays there and is
  // returned, so that later items are hung behind it and not in its place.
  const OdResBufPtr item = appendXDataPair(last, code);
  try {
    if (type == QVariant::String)
      item->set(RDwgServices::toOdString(value.toString()));
    else if (type == QVariant::Double)
      item->set(value.toDouble());
    else if (type == QVariant::Bool || code == kInt16ItemCode || code == kInt32ItemCode)
      item->set(value.toInt());
  } catch (const OdError& e) {
    RDwgServices::printErrorStackTrace(e);
    warn();
  }
  return item;
}

// Returns the name as it was registered, which may differ from the one given. Callers must put
// this result into their 1001 item, or the data would name an application that the table doesn't
// have.
OdString RDwgExporter::registerApplication(const QString& name) {
  QString written = getSymbolTableName("application", name);
  if (written == name) written = fixSymbolTableName("application", name);
  database->getRegisteredApp(RDwgServices::toOdString(written));
  return RDwgServices::toOdString(written);
}

void RDwgExporter::warnIfCut(const RObject& object, const QString& property, const OdResBuf& item) {
  constexpr int kLongestText = 255;  // bytes
  if (saveType_ == OdDb::kDxb || version >= OdDb::kR2007 || item.restype() != kTextCode) return;
  // The limit counts bytes in the drawing's code page, not characters: 200 characters of two bytes
  // each make 400 and are reported. The item itself is not changed here.
  if (odEncode(item.getString(), database->codePage()).size() <= kLongestText) return;
  losses_.add("%n propert(y|ies) cut: this release has no room for longer texts",
              '"' + property + '"');
}

void RDwgExporter::exportXData(const RObject& object, OdDbObject& drawingObject,
                               const PropertyMap& derived) {
  // This is a copy, so that the derived properties can be added without changing the object. They
  // replace properties of the same name under the host's own id, and without any of them no entry
  // for that id is made.
  RObject::CustomProperties all = object.getCustomProperties();
  for (auto it = derived.begin(); it != derived.end(); ++it)
    all[settings_.applicationId].insert(it.key(), it.value());

  for (auto application = all.cbegin(); application != all.cend(); ++application) {
    if (application.key().isEmpty()) continue;
    const bool isOwn = application.key() == settings_.applicationId;
    const OdResBufPtr chain =
        OdResBuf::make(kApplicationCode, registerApplication(application.key()));
    OdResBufPtr last = chain;
    for (auto p = application->begin(); p != application->end(); ++p) {
      if (p.key().isEmpty()) continue;
      // Own properties become one text each, of key, separator and value, whatever type the value
      // had. Those of other applications keep the code that their name carries.
      const OdResBufPtr item = isOwn ? appendXDataPair(last, kTextCode)
                                     : appendForeignProperty(last, object, p.key(), p.value());
      // The same item as before means that the property was skipped; writing on would overwrite or
      // report the one before it.
      if (item == last) continue;
      if (isOwn)
        item->set(RDwgServices::toOdString(p.key() + RDwgServices::keyValueSeparator +
                                           p.value().toString()));
      warnIfCut(object, p.key(), *item);
      last = item;
    }
    drawingObject.setXData(chain);
  }
}
