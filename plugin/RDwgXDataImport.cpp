// Extended records become variables of the document, extended data becomes custom properties.
#include <QDebug>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdResBuf.h"
#include "plugin/RDwgImporter.h"

namespace {

// Far deeper than any drawing nests its dictionaries.
constexpr int kMaxDictionaryDepth = 64;

}  // namespace

// Every record below the dictionary sets the variable of its own entry name, however deep it lies.
void RDwgImporter::importSetting(OdDbObjectId id, const OdString& name) {
  QSet<OdDbHandle> seen;
  importEveryObject(id, name, 0, seen);
}

void RDwgImporter::importEveryObject(OdDbObjectId id, const OdString& name, int depth,
                                     QSet<OdDbHandle>& seen) {
  if (const auto* record = id.get<OdDbXrecord>()) return importXData(name, record->rbChain());
  const auto* dictionary = id.get<OdDbDictionary>();
  if (!dictionary || depth > kMaxDictionaryDepth || seen.contains(id.handle())) return;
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
    switch (item->type()) {
      case OdResBuf::kText:
        values.append(text(item->getString()));
        break;
      case OdResBuf::kBool:
        values.append(item->getBool());
        break;
      case OdResBuf::kInt8:
      case OdResBuf::kInt16:
      case OdResBuf::kInt32:
        values.append(item->getInt());
        break;
      case OdResBuf::kReal:
      case OdResBuf::kAngle:
        values.append(item->getDouble());
        break;
      case OdResBuf::kInt64:
        integers.append(qlonglong(item->getInt64()));
        break;
      default:
        break;
    }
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

void RDwgImporter::importXData(const OdDbObject& source, RObject& object) {
  const OdResBufPtr chain = source.xData();
  QString application, key;
  int index = 0;
  for (const OdResBuf* item = chain; item; item = item->next(), ++index) {
    const OdResBuf::Type type = item->type();
    const QString s = type == OdResBuf::kText ? text(item->getString()) : QString();
    if (item->restype() == 1001) {
      application = s;
      key.clear();
      continue;
    }
    if (application == appId_) {
      // "name:value" in one item, or a name followed by an item with its value.
      const int separator = s.indexOf(RDwgServices::keyValueSeparator);
      if (!key.isEmpty()) {
        QVariant value = s;
        if (type == OdResBuf::kReal || type == OdResBuf::kAngle)
          value = item->getDouble();
        else if (type == OdResBuf::kInt16 || type == OdResBuf::kInt32)
          value = item->getInt();
        object.setCustomProperty(application, key, value);
        key.clear();
      } else if (type != OdResBuf::kText) {
        qWarning() << "Cannot process XData: " << item->restype();
      } else if (separator >= 0) {
        object.setCustomProperty(application, s.left(separator),
                                 s.mid(separator + RDwgServices::keyValueSeparator.size()));
      } else if (index % 2) {
        key = s;
      }
      continue;
    }
    if (application == "ACAD" || application == "AcDbBlockRepETag") continue;
    QVariant value;
    switch (type) {
      case OdResBuf::kText:
        value = s;
        break;
      case OdResBuf::kInt8:
      case OdResBuf::kInt16:
      case OdResBuf::kInt32:
        value = item->getInt();
        break;
      case OdResBuf::kReal:
      case OdResBuf::kAngle:
        value = item->getDouble();
        break;
      default:
        noteDropped(QString("Unsupported XData type NOT imported: %1").arg(item->restype()));
        continue;
    }
    object.setCustomProperty(
        application, QString("%1_%2").arg(index, 4, 10, QChar('0')).arg(item->restype()), value);
  }
}
