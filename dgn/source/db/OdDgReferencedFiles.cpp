/*
 * Opens the designs that others refer to, keyed by canonical path. The first design owns the list;
 * a design opened through it gets a weak link to that list, so nested calls share its entries.
 */
#include "dgn/source/db/OdDgReferencedFiles.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <map>

#include "dgn/source/db/OdDgHostAppServices.h"

struct OdDgReferencedFiles::Files {
  OdDgDatabase* first;
  std::map<OdString, OdDgDatabasePtr> byPath;
  bool loading = false;
};

OdDgDatabasePtr OdDgReferencedFiles::open(const OdString& given) {
  OdDgHostAppServices& services = database_.getHostAppServices();
  const OdString path = QFileInfo(given).canonicalFilePath();
  if (given.isEmpty() || path.isEmpty() || !services.getReferenceFlag()) return nullptr;
  std::shared_ptr<Files> files = shared_.lock();
  if (!files) {
    if (!own_) own_ = std::make_shared<Files>(Files{&database_, {}});
    files = own_;
  }
  // A design that refers to itself or to the first one gets the open database, not a second copy.
  for (OdDgDatabase* open : {&database_, files->first})
    if (path == QFileInfo(open->getFilename()).canonicalFilePath()) return open;
  const auto known = files->byPath.find(path);
  if (known != files->byPath.end()) return known->second;
  if (files->loading) return nullptr;

  const QScopedValueRollback<bool> loading(files->loading, true);
  OdDgDatabasePtr database;
  try {
    database = services.createDatabase();
    // Set before the read, so that a nested open() finds this list and sees loading.
    database->referencedFiles_.shared_ = files;
    database->readFile(path);
  } catch (const OdError& e) {
    qWarning("OdDgReferencedFiles: %s: %s", qUtf8Printable(path), e.what());
    services.warning('"' + path + "\" can't be read");
    database = nullptr;
  }
  // A failure is kept as null, so the same file isn't tried again.
  return files->byPath[path] = database;
}
