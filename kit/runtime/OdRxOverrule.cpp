/*
 * Keeps one process-wide list of overrules in the order of their registration and picks the one
 * that answers for an object. Both add and remove keep anyRegistered_ in step with the list, so
 * that of() in the header can skip the search while nothing is registered.
 */
#include "kit/runtime/OdRxOverrule.h"

#include <algorithm>

ODRX_DEFINE(OdRxOverrule)

namespace {

struct Registered {
  const OdRxClass* type;
  OdSmartPtr<OdRxOverrule> overrule;
};
std::vector<Registered> registered;
bool overruling = true;

}  // namespace

bool OdRxOverrule::anyRegistered_ = false;

void OdRxOverrule::add(const OdRxClass* type, OdRxOverrule* overrule) {
  registered.push_back({type, overrule});
  anyRegistered_ = true;
}

void OdRxOverrule::remove(const OdRxClass* type, const OdRxOverrule* overrule) {
  // A pair that was added twice needs two calls: each takes out the earliest match only.
  const auto it = std::find_if(registered.begin(), registered.end(), [=](const Registered& r) {
    return r.type == type && r.overrule == overrule;
  });
  if (it != registered.end()) registered.erase(it);
  anyRegistered_ = !registered.empty();
}

void OdRxOverrule::setIsOverruling(bool on) { overruling = on; }

const OdRxOverrule* OdRxOverrule::find(const OdRxClass* kind, const OdRxObject& object) {
  if (overruling)
    for (const Registered& r : registered)
      if (object.isKindOf(r.type) && r.overrule->isKindOf(kind) && r.overrule->isApplicable(object))
        return r.overrule;
  return nullptr;
}
