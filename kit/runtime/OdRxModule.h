// Parts of the system that are loaded by name. All of them are linked in: a table says which name
// makes which module.
#pragma once

#include "kit/runtime/OdRxObject.h"

class OdRxModule : public OdRxObject {
  ODRX_DECLARE(OdRxModule, OdRxObject)
  // Classes that are registered while a module starts are removed when it is unloaded.
  virtual void initApp() {}
  virtual void uninitApp() {}
  const OdString& moduleName() const { return name_; }

 private:
  friend class OdRxLoader;
  OdString name_;
};
using OdRxModulePtr = OdSmartPtr<OdRxModule>;

// A row of a module table, which ends with {nullptr, nullptr}.
struct OdRxStaticModule {
  const char* name;
  OdRxModulePtr (*create)();
};

template <class T>
constexpr OdRxStaticModule odStaticModule(const char* name) {
  return {name, []() -> OdRxModulePtr { return odNew<T>(); }};
}

// Adds a table, which must stay; a name that is known already keeps its first creator.
void odrxAddStaticModules(const OdRxStaticModule* table);

// Loads a module or counts one more load of it. One that is not there gives null when silent, else
// raises OdError_FileNotFound.
OdRxModulePtr odrxLoadModule(const OdString& name, bool silent = false);
OdRxModulePtr odrxFindModule(const OdString& name);  // null when it isn't loaded
// Takes back one load; the last one shuts the module down. False when it wasn't loaded.
bool odrxUnloadModule(const OdString& name);
