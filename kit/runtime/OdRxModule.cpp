/*
 * Starts and stops the runtime and its modules. Tables first give the loader a creator for each
 * name; a load then makes the module and runs its initApp, further loads are counted, and the last
 * unload undoes it. Classes registered meanwhile are tagged with an owner, either the module or
 * the runtime itself, by which they are removed together. Modules that build on the base classes
 * need odInitialize first, and odUninitialize shuts the modules down before it removes those
 * classes.
 */
#include "kit/runtime/OdRxModule.h"

#include <QHash>
#include <algorithm>

#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdEdCommand.h"
#include "kit/runtime/OdImportModule.h"
#include "kit/runtime/OdRxEvent.h"
#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdRxModule)
ODRX_DEFINE(OdImporter)
ODRX_DEFINE(OdImportModule)

class OdRxLoader {
 public:
  void addTable(const OdRxStaticModule* row) {
    for (; row->name; ++row)
      if (!creators_.contains(row->name)) creators_.insert(row->name, row->create);
  }

  OdRxModulePtr find(const OdString& name) const {
    const auto at = loaded(name);
    return at == loaded_.end() ? nullptr : at->module;
  }

  OdRxModulePtr load(const OdString& name, bool silent) {
    if (const auto at = loaded(name); at != loaded_.end()) {
      ++loaded_[size_t(at - loaded_.begin())].loads;
      return at->module;
    }
    const auto create = creators_.value(name);
    if (!create) {
      // Silence covers only an unknown name; what initApp throws reaches the caller in any case.
      if (silent) return nullptr;
      throw OdError_FileNotFound(name);
    }
    OdRxModulePtr module = create();
    module->name_ = name;
    // Classes that initApp registers belong to this module. A module loaded from within sets an
    // Owner of its own, whose end brings this one back.
    OdRxClass::Owner owner(module.get());
    try {
      module->initApp();
    } catch (...) {
      // The module never gets into loaded_, so no later unload would remove the classes it has
      // registered so far.
      OdRxClass::removeAllOf(module.get());
      throw;
    }
    // Entered only after initApp, so the modules that it loaded there stand before it; unloadAll
    // relies on this order.
    loaded_.push_back({module, 1});
    return module;
  }

  bool unload(const OdString& name) {
    const auto at = loaded(name);
    if (at == loaded_.end()) return false;
    Loaded& entry = loaded_[size_t(at - loaded_.begin())];
    // After two loads, the first unload leaves 1 and the module running; the second reaches 0 and
    // shuts it down.
    if (--entry.loads == 0) shutDown(at - loaded_.begin());
    return true;
  }

  // The last one first: a module may need those that it loaded itself.
  void unloadAll() {
    while (!loaded_.empty()) shutDown(std::ptrdiff_t(loaded_.size()) - 1);
  }

 private:
  struct Loaded {
    OdRxModulePtr module;
    int loads;
  };
  std::vector<Loaded>::const_iterator loaded(const OdString& name) const {
    return std::find_if(loaded_.begin(), loaded_.end(),
                        [&](const Loaded& l) { return l.module->name_ == name; });
  }
  void shutDown(std::ptrdiff_t at) {
    // This reference keeps the module alive once its entry is gone. The entry goes before
    // uninitApp, which may unload other modules and so shift the positions.
    const OdRxModulePtr module = loaded_[size_t(at)].module;
    loaded_.erase(loaded_.begin() + at);
    module->uninitApp();
    OdRxClass::removeAllOf(module.get());
  }

  QHash<OdString, OdRxModulePtr (*)()> creators_;
  std::vector<Loaded> loaded_;
};

namespace {

OdRxLoader& loader() {
  static OdRxLoader* l = new OdRxLoader;  // modules may be asked for until the process ends
  return *l;
}

// What odInitialize starts and odUninitialize shuts down.
OdRxSystemServices* runningServices = nullptr;

}  // namespace

void odrxAddStaticModules(const OdRxStaticModule* table) { loader().addTable(table); }
OdRxModulePtr odrxLoadModule(const OdString& name, bool silent) {
  return loader().load(name, silent);
}
OdRxModulePtr odrxFindModule(const OdString& name) { return loader().find(name); }
bool odrxUnloadModule(const OdString& name) { return loader().unload(name); }

OdRxSystemServices* odSystemServices() { return runningServices; }

void odInitialize(OdRxSystemServices* services) {
  static OdRxSystemServices stock;
  if (!services) services = &stock;
  // Already running: only the services change, since registering the names again would raise
  // eExtendedError. Starts aren't counted, so one odUninitialize ends them all.
  if (runningServices) {
    runningServices = services;
    return;
  }
  OdRxClass::Owner owner(&runningServices);
  // Parents come before their children: registerClass asks for the parent's rxClass, which throws
  // until the parent is registered.
  OdRxClass::registerClass<OdRxModule>("OdRxModule");
  OdRxClass::registerClass<OdImportModule>("OdImportModule");
  OdRxClass::registerClass<OdImporter>("OdImporter");
  OdRxClass::registerClass<OdStreamBuf>("OdStreamBuf");
  OdRxClass::registerClass<OdMemoryStream>("OdMemoryStream");
  OdRxClass::registerClass<OdFileBuf>("OdFileBuf");
  OdRxClass::registerClass<OdRxVariant>("OdRxVariant");
  OdRxClass::registerClass<OdRxDictionary>("OdRxDictionary");
  OdRxClass::registerClass<OdRxEventReactor>("OdRxEventReactor");
  OdRxClass::registerClass<OdDbBaseHostAppServices>("OdDbBaseHostAppServices");
  OdRxClass::registerClass<OdDbHostAppServices>("OdDbHostAppServices");
  OdRxClass::registerClass<OdEdBaseUserIO>("OdEdBaseUserIO");
  OdRxClass::registerClass<OdEdCommandContext>("OdEdCommandContext");
  OdRxClass::registerClass<OdDbCommandContext>("OdDbCommandContext");
  OdRxClass::registerClass<OdEdCommand>("OdEdCommand");
  runningServices = services;
}

void odUninitialize() {
  if (!runningServices) return;
  // Modules go first, so that their uninitApp still finds the services and the base classes.
  loader().unloadAll();
  OdRxClass::removeAllOf(&runningServices);
  runningServices = nullptr;
}
