// For searches of many files: while one lives, odFindFile lists each folder once. Files that appear
// in the meantime are found by their exact names.
#pragma once

#include <QHash>

#include "kit/runtime/OdString.h"

class OdFolderLists {
 public:
  OdFolderLists() {
    if (!current_) current_ = this;
  }
  ~OdFolderLists() {
    if (current_ == this) current_ = nullptr;
  }
  OdFolderLists(const OdFolderLists&) = delete;

  // What a folder has under a name, in whatever letter case; empty when that is nothing.
  static OdString findEntry(const OdString& folder, const OdString& name);

 private:
  using Entries = QHash<OdString, OdString>;    // by their names without case
  static thread_local OdFolderLists* current_;  // the outermost
  QHash<OdString, Entries> folders_;
};
