// Extended records become variables of the document, extended data becomes custom properties.
#include <QDebug>
#include <utility>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdResBuf.h"
#include "kit/runtime/OdLimits.h"
#include "plugin/RDwgImporter.h"

void RDwgImporter::importSettings(const OdDbDatabase& database) {
  importSetting(database.getNamedObjectsDictionaryId(), OdString());
}

// Every record below the dictionary sets the variable of its own entry name, however deep it lies.
void RDwgImporter::importSetting(OdDbObjectId id, const OdString& name) {
  QSet<OdDbHandle> seen;
  importEveryObject(id, name, 0, seen);
}

void RDwgImporter::importEveryObject(OdDbObjectId id, const OdString& name, int depth,
                                     QSet<OdDbHandle>& seen) {
  if (const auto* record = id.get<OdDbXrecord>()) return importXData(name, record->rbChain());
  const auto* dictionary = id.get<OdDbDictionary>();
  if (!dictionary || seen.contains(id.handle())) return;
  if (depth > OdLimits::kDictionaryDepth)
    return noteDropped("dictionary that lies within too many others NOT imported");
  seen.insert(id.handle());
  for (const auto& entry : dictionary->sorted())
    importEveryObject(entry.id, entry.name, depth + 1, seen);
}

void RDwgImporter::importXData(const OdString& recordName, const OdResBufPtr& chain) {
  QString name = text(recordName);
  if (chain.isNull()) {
    qDebug().noquote() << "dropped global XDATA (no res buf): " << name;
    return;
  }
  QVariantList values, integers;
  for (const OdResBuf* item = chain; item; item = item->next()) {
    const OdResBuf::Type type = item->type();
    if (type == OdResBuf::kInt64)
      integers.append(qlonglong(item->getInt64()));
    else if (type != OdResBuf::kNone && type != OdResBuf::kPoint && type != OdResBuf::kBinary &&
             type != OdResBuf::kHandle)
      values.append(valueOf(*item));
  }
  // A named list of integers: the text in front only says whose it is.
  if (!integers.isEmpty() && values.size() == 1 && chain->restype() == 1001) {
    getDocument().setVariable(name, integers);
    return;
  }
  if (values.isEmpty()) {
    qDebug().noquote() << "dropped global XDATA (no value): " << name;
    return;
  }
  if (values.size() > 1) {
    getDocument().setVariable(name, values);
    return;
  }
  if (name == "Grid/IsometricGrid") name = "Grid/IsometricGrid00";
  getDocument().setVariable(name, values.first());
}

// Of an item of extended data; invalid for bytes and for codes that mean nothing there.
QVariant RDwgImporter::valueOf(const OdResBuf& item) const {
  switch (item.type()) {
    case OdResBuf::kText:
      return text(item.getString());
    case OdResBuf::kBool:
      return item.getBool();
    case OdResBuf::kInt8:
    case OdResBuf::kInt16:
    case OdResBuf::kInt32:
      return item.getInt();
    case OdResBuf::kReal:
    case OdResBuf::kAngle:
      return item.getDouble();
    case OdResBuf::kPoint:
      return QVariant::fromValue(toRVector(item.getPoint3d()));
    case OdResBuf::kHandle:
      return qulonglong(item.getHandle());
    case OdResBuf::kBinary:
      return {};
    default:
      qDebug() << "Unknown XData: " << item.restype();
      return {};
  }
}

void RDwgImporter::importXData(const OdDbObject& source, RObject& object) {
  QString application, key;
  int index = -1;
  bool isOfUse = true;
  source.forEachXDataItem([&](const OdResBuf& item) {
    ++index;
    if (item.restype() == 1001) {
      application = text(item.getString());
      key.clear();
      // Of no use without the rest, which the host doesn't know: the last one marks objects that
      // have a dictionary of scales.
      isOfUse = !QStringList{"ACAD", "AcDbBlockRepETag", "AcadAnnotative"}.contains(application);
      return;
    }
    if (!isOfUse) return;
    const QVariant value = valueOf(item);
    const bool isText = value.type() == QVariant::String;
    if (application != getAppId()) {
      if (isText || value.type() == QVariant::Int || value.type() == QVariant::Double) {
        const QString place = QString("%1_%2").arg(index, 4, 10, QChar('0')).arg(item.restype());
        object.setCustomProperty(application, place, value);
      } else {
        ++found_.skippedXData[item.restype()];
      }
      return;
    }
    // The host's own: "name:value" in one item, or a name at an odd place followed by an item with
    // its value.
    const QString& separator = RDwgServices::keyValueSeparator;
    const bool isKeyPlace = index % 2;
    if (!key.isEmpty())
      object.setCustomProperty(application, std::exchange(key, {}), value);
    else if (!isText && isKeyPlace)
      qWarning() << "Expected xData key, got data. Dropping xData.";
    else if (!isText)
      qWarning() << "Cannot process XData: " << value;
    else if (const QString pair = value.toString(); pair.contains(separator))
      object.setCustomProperty(application, pair.section(separator, 0, 0),
                               pair.section(separator, 1));
    else if (isKeyPlace)
      key = pair;
  });
}
