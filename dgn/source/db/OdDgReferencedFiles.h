// The designs that one design refers to, and those that they refer to: each is opened once for all
// of them, and lives as long as the design that everything began with.
#pragma once

#include <memory>

#include "kit/runtime/OdRxObject.h"

class OdDgDatabase;

class OdDgReferencedFiles {
 public:
  explicit OdDgReferencedFiles(OdDgDatabase& database) : database_(database) {}
  // Null for one that can't be read, or while another one is being read.
  OdSmartPtr<OdDgDatabase> open(const OdString& path);

 private:
  struct Files;
  OdDgDatabase& database_;
  std::shared_ptr<Files> own_;
  std::weak_ptr<Files> shared_;  // of the design that has opened this one
};
