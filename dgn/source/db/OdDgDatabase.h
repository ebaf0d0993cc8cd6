// One design: its elements by handle, its tables and models.
#pragma once

#include <deque>
#include <unordered_map>

#include "dgn/source/db/OdDgTransactions.h"
#include "kit/graphics/OdGiDrawable.h"

class OdDgDatabaseReactor : public OdRxObject {
  ODRX_DECLARE(OdDgDatabaseReactor, OdRxObject)
  virtual void elementAppended(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementOpenedForModify(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementModified(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementErased(OdDgDatabase* database, OdDgElement* element, bool erased) {}
  virtual void databaseClosing(OdDgDatabase* database) {}
};

class OdDgDatabase : public OdGiDrawable {
  ODRX_DECLARE(OdDgDatabase, OdGiDrawable)
  OdDgDatabase();
  OdDgDatabase(const OdDgDatabase&) = delete;
  ~OdDgDatabase() override;

  // --- elements. 0 or a handle that another element has give the next free one. An element of this
  // database stays as it is (null), one of another raises 31.
  OdDgElementId addElement(OdDgElement* element, OdDgElementId owner = {}, uint64_t handle = 0);
  // Null for a handle that was never heard of, unless it is to be made for an element that comes
  // later.
  OdDgElementId getElementId(uint64_t handle, bool create = false);
  uint64_t getNextHandle() const { return nextHandle_; }

  // --- transactions
  void startTransaction() { transactions_.start(); }
  void endTransaction() { transactions_.end(); }
  void abortTransaction() { transactions_.abort(); }
  int numActiveTransactions() const { return transactions_.depth(); }
  OdDgTransactions& transactions() { return transactions_; }

  void addReactor(OdDgDatabaseReactor* reactor) { reactors_.push_back(reactor); }
  void removeReactor(OdDgDatabaseReactor* reactor);
  template <class... Args>
  void notify(void (OdDgDatabaseReactor::*notification)(OdDgDatabase*, Args...), Args... args);

  bool isQuiet() const { return quiet_; }

 private:
  friend class OdDgQuietChanges;
  OdDgStub* stub(uint64_t handle);

  std::deque<OdDgStub> stubs_;  // their addresses never change
  std::unordered_map<uint64_t, OdDgStub*> byHandle_;
  uint64_t nextHandle_ = 1;
  OdDgTransactions transactions_{*this};
  std::vector<OdSmartPtr<OdDgDatabaseReactor>> reactors_;
  bool quiet_ = false;
};
using OdDgDatabasePtr = OdSmartPtr<OdDgDatabase>;

// For work that is no change of the design, such as fitting loaded elements together: no undo, no
// notification.
class OdDgQuietChanges {
 public:
  explicit OdDgQuietChanges(OdDgDatabase* database)
      : database_(database), before_(database && database->quiet_) {
    if (database) database->quiet_ = true;
  }
  ~OdDgQuietChanges() {
    if (database_) database_->quiet_ = before_;
  }
  OdDgQuietChanges(const OdDgQuietChanges&) = delete;

 private:
  OdDgDatabase* database_;
  bool before_;
};
