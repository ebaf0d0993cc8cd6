// The services that designs get from an import whose caller has none for them.
#pragma once

#include <map>
#include <tuple>

#include "dgn/source/db/OdDgHostAppServices.h"

struct OdGiTextStyle;

namespace TD_DGN_IMPORT {

class DgnImporter;

// Tells on the console how far work is.
class OdExDgnHostAppProgressMeter : public OdDbHostAppProgressMeter {
 public:
  void start(const OdString& text) override;
  void setLimit(int steps) override;
  void meterProgress() override;
  void stop() override;

  OdString prefix;  // of each line
  bool disableOutput = false;

 private:
  void print(const OdString& text) const;
  double percent(int steps) const { return 100.0 * steps / limit_; }
  int limit_ = 0, done_ = 0, printed_ = 0;
};

// Looks for files where the drawing's services do, and adds warnings to the import's own messages.
class OdExDgnHostAppServices : public OdDgHostAppServices {
 public:
  explicit OdExDgnHostAppServices(DgnImporter& importer);
  OdDbHostAppProgressMeter& getProgressMeter() override { return meter_; }
  // Each once: references ask for the same files again and again.
  OdString findFile(const OdString& fileName, OdRxObject* database = nullptr,
                    FindFileHint hint = kDefault) override;
  using OdDgHostAppServices::warning;
  void warning(const OdString& text) override;

  // The file of a typeface, in the search folders or those of the system: in the style's weight and
  // slant, else the last of its family. False, and an empty name, when there is none.
  bool findTrueTypeFileName(const OdGiTextStyle& font, OdString& fileName) const;
  // No font stands in for the characters that another one lacks.
  OdString getSubstituteFontByChar(const OdGiTextStyle&, QChar, OdRxObject*) const { return {}; }

 private:
  DgnImporter& importer_;
  OdExDgnHostAppProgressMeter meter_;
  std::map<std::tuple<OdString, OdString, FindFileHint>, OdString>
      foundFiles_;  // by name and design
};

}  // namespace TD_DGN_IMPORT
