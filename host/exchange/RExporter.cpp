/*
 * Walks a document for an exporter and picks the exporter for a file. exportDocument passes
 * settings, variables, tables, views and entities to virtual operations, so that a subclass
 * decides what is written. Deleted objects are left out throughout. The registry keeps one list of
 * factories for the program and lets them rate a file name and filter before one of them makes the
 * exporter.
 */
#include "host/exchange/RExporter.h"

#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/REntity.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/exchange/RFactoryList.h"

namespace {

// Calls the operation with each object that isn't deleted. The operations take objects to change,
// because exporters leave notes in custom properties.
template <class Object, class Operation>
void forEach(const RDocument& document, const RStorage::IdList& ids, Operation operation) {
  for (const RObject::Id id : ids) {
    // The ids must belong to stored objects of the type asked for: neither the pointer nor the
    // cast below is checked.
    RObject& object = *document.getStorage().getObject(id);
    if (!object.isUndone()) operation(static_cast<Object&>(object));
  }
}

// The values, if the variable is a list of nothing but integers.
QList<qint64> toIntList(const QVariant& variable) {
  QList<qint64> values;
  if (variable.type() != QVariant::List) return values;
  for (const QVariant& item : variable.toList()) {
    // A single item of another type makes the whole variable an ordinary one.
    if (item.type() != QVariant::Int && item.type() != QVariant::LongLong) return {};
    values.append(item.toLongLong());
  }
  return values;
}

}  // namespace

bool RExporter::exportDocument() {
  // Kept for the end, so that a failure here doesn't stop the other steps.
  const bool ok = exportDocumentSettings();
  exportVariables();
  forEach<RLinetype>(*document_, document_->queryAllLinetypes(),
                     [this](RLinetype& linetype) { exportLinetype(linetype); });
  forEach<RLayer>(*document_, document_->queryAllLayers(),
                  [this](RLayer& layer) { exportLayer(layer); });
  forEach<RBlock>(*document_, document_->queryAllBlocks(),
                  [this](RBlock& block) { exportBlock(block); });
  forEach<RView>(*document_, document_->queryAllViews(), [this](RView& view) { exportView(view); });
  exportEntities();
  return ok;
}

void RExporter::exportVariables() {
  const QString application = RSettings::getAppId();
  const QMap<QString, QVariant>& variables = document_->getVariables();
  QMap<QString, QList<qint64>> intLists;
  for (auto variable = variables.begin(); variable != variables.end(); ++variable) {
    // Drawings have no record for a point; that of the view goes into their own viewport.
    if (variable->userType() == qMetaTypeId<RVector>()) continue;
    const QList<qint64> values = toIntList(*variable);
    // An empty list comes here too and is handed on like any other value.
    if (values.isEmpty()) {
      exportDocumentSetting(variable.key(), *variable, application);
    } else {
      intLists.insert(variable.key(), values);
    }
  }
  // Held back until now, so that all lists follow the single values. They are copies, which
  // exporters may change without touching the document.
  for (auto list = intLists.begin(); list != intLists.end(); ++list) {
    exportIntListWithName(application, application, list.key(), *list);
  }
}

void RExporter::exportEntities() {
  const int count = document_->getStorage().countEntities();
  // Starts below 0, so that 0 percent is reported as well.
  int done = 0, percent = -1;
  for (const RObject::Id blockId : document_->queryAllBlocks()) {
    forEach<REntity>(*document_, document_->queryBlockEntities(blockId), [&](REntity& entity) {
      exportEntity(entity, false, true, false);
      // The handler is called only when the whole number changes: of 1000 entities the first
      // reports 0 and the tenth reports 1. The factor 100.0 also keeps the product from
      // overflowing an int.
      const int now = int(100.0 * ++done / count);
      if (progressHandler_ && now != percent) progressHandler_->setProgress(percent = now);
    });
  }
  if (progressHandler_) progressHandler_->setProgressEnd();
}

static RFactoryList<RFileExporterFactory> factories;

void RFileExporterRegistry::registerFileExporter(RFileExporterFactory* factory, bool append) {
  factories.add(factory, append);
}

void RFileExporterRegistry::unregisterFileExporter(RFileExporterFactory* factory) {
  factories.remove(factory);
}

QStringList RFileExporterRegistry::getFilterStrings() { return factories.getFilterStrings(); }

QSharedPointer<RFileExporter> RFileExporterRegistry::getFileExporter(
    const QString& fileName, const QString& nameFilter, RDocument& document,
    RMessageHandler* messageHandler, RProgressHandler* progressHandler) {
  RFileExporterFactory* factory = factories.best(
      [&](RFileExporterFactory& candidate) { return candidate.canExport(fileName, nameFilter); });
  // The caller shares ownership of the exporter; the factory stays with whoever registered it.
  return QSharedPointer<RFileExporter>(
      factory ? factory->instantiate(document, messageHandler, progressHandler) : nullptr);
}
