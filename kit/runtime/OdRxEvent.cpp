/*
 * Keeps two lists for the whole process: the reactors that hear of saves and dying databases, and
 * the commands, which are found by group and global name. Both lists are made at first use and
 * never destroyed. Reactors are told one after another on the caller's thread, in the order in
 * which they were added.
 */
#include "kit/runtime/OdRxEvent.h"

#include <algorithm>

#include "kit/runtime/OdEdCommand.h"

ODRX_DEFINE(OdRxEventReactor)
ODRX_DEFINE(OdEdBaseUserIO)
ODRX_DEFINE(OdEdCommandContext)
ODRX_DEFINE(OdDbCommandContext)
ODRX_DEFINE(OdSelectionSetIterator)
ODRX_DEFINE(OdSelectionSet)
ODRX_DEFINE(OdEdCommand)

namespace {

using Reactors = std::vector<OdSmartPtr<OdRxEventReactor>>;

Reactors& reactors() {
  static Reactors* all = new Reactors;
  return *all;
}

template <class Tell>
void fire(const Tell& tell) {
  // The copy holds a reference to each reactor, so one that is removed meanwhile stays alive and
  // is still told; one that is added waits for the next event.
  const Reactors now = reactors();
  for (const auto& r : now) tell(*r);
}

}  // namespace

void odrxAddReactor(OdRxEventReactor* reactor) {
  Reactors& all = reactors();
  if (std::find(all.begin(), all.end(), reactor) == all.end()) all.emplace_back(reactor);
}

void odrxRemoveReactor(OdRxEventReactor* reactor) {
  Reactors& all = reactors();
  all.erase(std::remove(all.begin(), all.end(), reactor), all.end());
}

void odrxFireBeginSave(OdDbDatabase* database, const OdString& fileName) {
  fire([&](OdRxEventReactor& r) { r.beginSave(database, fileName); });
}

void odrxFireDatabaseToBeDestroyed(OdDbDatabase* database) {
  fire([&](OdRxEventReactor& r) { r.databaseToBeDestroyed(database); });
}

void OdEdCommandStack::addCommand(OdEdCommand* command) {
  // Only the pair must be unique, whatever its letter case; two groups may share a global name.
  if (lookupCommand(command->groupName(), command->globalName())) throw OdError(eDuplicateKey);
  commands_.emplace_back(command);
}

void OdEdCommandStack::removeCommand(const OdString& group, const OdString& globalName) {
  OdEdCommand* command = lookupCommand(group, globalName);
  // When nothing was found, command is null and equals no entry that addCommand stored, so nothing
  // is erased.
  commands_.erase(std::remove(commands_.begin(), commands_.end(), command), commands_.end());
}

OdEdCommand* OdEdCommandStack::lookupCommand(const OdString& group,
                                             const OdString& globalName) const {
  for (const auto& c : commands_)
    if (odEqualNoCase(c->groupName(), group) && odEqualNoCase(c->globalName(), globalName))
      return c;
  return nullptr;
}

OdEdCommandStack& odedRegCmds() {
  static OdEdCommandStack* stack = new OdEdCommandStack;
  return *stack;
}
