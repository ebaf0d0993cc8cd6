#include "dgnimport/OdExDgnHostAppServices.h"

#include "dgnimport/DgnImporter.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace TD_DGN_IMPORT {

void OdExDgnHostAppProgressMeter::print(const OdString& text) const {
  if (!disableOutput) odPrintConsole(prefix + text + '\n');
}

void OdExDgnHostAppProgressMeter::start(const OdString& text) { print("------- Started " + text); }

void OdExDgnHostAppProgressMeter::stop() { print("------- Stopped"); }

void OdExDgnHostAppProgressMeter::setLimit(int steps) {
  limit_ = steps;
  done_ = printed_ = 0;
  print(odFormat("Meter Limit: %d", steps));
}

void OdExDgnHostAppProgressMeter::meterProgress() {
  ++done_;
  if (limit_ <= 0 || percent(done_) - percent(printed_) <= 0.7) return;
  print(odFormat("Progress: %2.2lf%%", percent(done_)));
  printed_ = done_;
}

OdExDgnHostAppServices::OdExDgnHostAppServices(DgnImporter& importer) : importer_(importer) {
  searchFolders = importer.options().services->searchFolders;
  meter_.disableOutput = true;  // the program that imports shows in its own way that work goes on
}

void OdExDgnHostAppServices::warning(const OdString& text) { importer_.addMessage(text); }

}  // namespace TD_DGN_IMPORT
