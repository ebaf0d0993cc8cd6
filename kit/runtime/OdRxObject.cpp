/*
 * Registers classes, tells whether an object is of a class, and finds the extensions that stand in
 * where it isn't. The registry lists each registered class by name and in order of registration,
 * and holds one reference to it. A query tries the object's own class and its parents first, then
 * the extensions along the same line.
 */
#include "kit/runtime/OdRxObject.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include <QHash>

namespace {

struct Registry {
  std::vector<OdRxClass*> ordered;
  QHash<QString, OdRxClass*> byName;
};

Registry& registry() {
  static Registry* r = new Registry;  // outlives every static object that still unregisters
  return *r;
}

}  // namespace

OdRxClass* OdRxObject::rxClass() {
  // The root is not in the registry, so removeAllOf can't take it, and it can serve as a parent
  // before anything is registered.
  static OdRxClass* root = new OdRxClass("OdRxObject", nullptr, nullptr);
  return root;
}

OdRxClass* OdRxClass::rxClass() {
  static OdRxClass* ofClasses = new OdRxClass("OdRxClass", OdRxObject::rxClass(), nullptr);
  return ofClasses;
}

bool OdRxObject::isKindOf(const OdRxClass* type) const { return isA()->isDerivedFrom(type); }

OdRxObjectPtr OdRxObject::queryClass(const OdRxClass* type) const {
  const OdRxClass* own = isA();
  if (own->isDerivedFrom(type)) return this;
  return own->getX(type);
}

OdRxObjectPtr OdRxObject::queryClassOrThrow(const OdRxClass* type) const {
  if (!type) throw OdError(eInvalidInput);
  if (OdRxObjectPtr answer = queryClass(type)) return answer;
  throw OdError_NotThatKindOfClass(isA(), type);
}

OdRxObjectPtr OdRxObject::clone() const { throw OdError(eNotApplicable); }
void OdRxObject::copyFrom(const OdRxObject*) { throw OdError(eNotApplicable); }

OdRxClass& OdRxClass::registerClass(const OdString& name, OdRxClass* parent, Creator create) {
  Registry& r = registry();
  if (r.byName.contains(name)) throw OdError(eExtendedError);
  // The new class takes its owner from the innermost living Owner; the reference it is born with
  // is the registry's.
  auto* c = new OdRxClass(name, parent, create);
  r.byName.insert(name, c);
  r.ordered.push_back(c);
  return *c;
}

const void* OdRxClass::Owner::current_ = nullptr;

OdRxClass* OdRxClass::find(const OdString& name) { return registry().byName.value(name); }

const std::vector<OdRxClass*>& OdRxClass::all() { return registry().ordered; }

void OdRxClass::unregisterClass(const OdRxClass* type) {
  Registry& r = registry();
  auto at = std::find(r.ordered.begin(), r.ordered.end(), type);
  if (at == r.ordered.end()) throw OdError(eNotInitializedYet);
  OdRxClass* c = *at;
  r.byName.remove(c->name_);
  r.ordered.erase(at);
  // From here on the class's rxClass raises eNotInitializedYet instead of giving a stale pointer.
  if (c->slot_) *c->slot_ = nullptr;
  // Extensions are keyed by bare pointers, so entries for this protocol must not outlast it.
  for (OdRxClass* other : r.ordered) other->delX(c);
  c->release();
}

void OdRxClass::removeAllOf(const void* owner) {
  // A copy, since unregisterClass alters the list. Going backwards removes children before their
  // parents, to which they hold bare pointers.
  const std::vector<OdRxClass*> before = all();
  for (auto c = before.rbegin(); c != before.rend(); ++c)
    if ((*c)->owner_ == owner) unregisterClass(*c);
}

OdRxObjectPtr OdRxClass::create() const {
  if (!create_) throw OdError(eNotInitializedYet);
  // The fresh object already has its one reference; counting another would keep it from being
  // destroyed.
  return OdRxObjectPtr(create_(), kAttach);
}

OdRxObjectPtr OdRxClass::addX(const OdRxClass* protocol, OdRxObject* extension) {
  OdRxObjectPtr former = delX(protocol);
  extensions_.emplace_back(protocol, extension);
  return former;
}

OdRxObjectPtr OdRxClass::delX(const OdRxClass* protocol) {
  for (auto it = extensions_.begin(); it != extensions_.end(); ++it) {
    if (it->first != protocol) continue;
    // Holds the extension while its entry is erased.
    OdRxObjectPtr former = it->second;
    extensions_.erase(it);
    return former;
  }
  return nullptr;
}

OdRxObject* OdRxClass::getX(const OdRxClass* protocol) const {
  // The nearest class wins: its own extension hides a parent's for the same protocol.
  for (const OdRxClass* c = this; c; c = c->parent_)
    for (const auto& [key, extension] : c->extensions_)
      if (key == protocol) return extension;
  return nullptr;
}
