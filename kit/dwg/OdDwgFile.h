// A DWG file as its named sections, whatever container the release keeps them in.
#pragma once

#include <deque>
#include <map>
#include <set>
#include <string>

#include "kit/database/OdDb.h"
#include "kit/runtime/OdBytes.h"

// The release that a file's first six bytes name; refuses others with a text that names them.
OdDb::DwgVersion odDwgReleaseOf(const OdByteReader& file);
// The six letters for a release; null for one whose files can't be written.
const char* odDwgReleaseTag(int release);
// The number of the release's last change of layout, which some fields depend on.
uint8_t odDwgMaintenance(int release);

namespace OdDwgSection {
constexpr const char* kHeader = "AcDb:Header";
constexpr const char* kAuxHeader = "AcDb:AuxHeader";
constexpr const char* kClasses = "AcDb:Classes";
constexpr const char* kHandles = "AcDb:Handles";
constexpr const char* kTemplate = "AcDb:Template";
constexpr const char* kObjFreeSpace = "AcDb:ObjFreeSpace";
constexpr const char* kObjects = "AcDb:AcDbObjects";
constexpr const char* kRevHistory = "AcDb:RevHistory";
constexpr const char* kSummaryInfo = "AcDb:SummaryInfo";
constexpr const char* kPreview = "AcDb:Preview";
constexpr const char* kAppInfo = "AcDb:AppInfo";
constexpr const char* kAppInfoHistory = "AcDb:AppInfoHistory";
constexpr const char* kFileDepList = "AcDb:FileDepList";
constexpr const char* kAcDs = "AcDb:AcDsPrototype_1b";
}  // namespace OdDwgSection

// What is wrong with a file. A plain read ends at the first damage; a recovering one notes it,
// saves what is sound and goes on.
class OdDwgFaults {
 public:
  explicit OdDwgFaults(bool recovering) : recovering_(recovering) {}
  bool recovering() const { return recovering_; }
  // Raises eDwgObjectImproperlyRead with this text in a plain read.
  void damage(const OdString& text);
  // The same for a section, or a part of it, unless it holds nothing of the drawing.
  void damageSection(const std::string& name);
  bool isDamaged(const char* section) const { return damagedSections_.count(section); }
  // Something lost that ends no read. It is told once.
  void note(const OdString& text);
  const std::vector<OdString>& texts() const { return texts_; }

 private:
  bool recovering_;
  std::vector<OdString> texts_;
  std::set<std::string> damagedSections_;
};

struct OdDwgFile {
  OdDb::DwgVersion release = OdDb::kR2018;
  uint8_t maintenance = 0;
  OdCodePageId codePage = kCodePage1252;

  // Views of the file itself or of `unpacked`. The object map counts from the start of kObjects,
  // which is the whole file before 2004.
  std::map<std::string, OdByteReader> sections;
  std::deque<std::vector<uint8_t>> unpacked;
  // For writing R13 to 2000: the next free handle, then those of the block, layer, text style, line
  // type, view, UCS, viewport, application and dimension style tables, of the viewport headers, the
  // named objects, the multiline styles and the groups.
  std::vector<uint64_t> rootHandles;

  OdDwgFile() = default;
  OdDwgFile(OdDwgFile&&) = default;
  OdDwgFile& operator=(OdDwgFile&&) = default;

  // Empty when the file has no such section.
  OdByteReader section(const char* name) const;
  void add(const char* name, std::vector<uint8_t> bytes);
};

// The bytes must outlive the result. Raises eUnknownFileType for what is no drawing of a known
// release, eEncryptingError for an encrypted one.
OdDwgFile odReadDwgFile(const OdByteReader& bytes, OdDwgFaults& faults);

// Where kObjects begins in the file before 2004, when the sections that stand before it are there:
// the object map counts from the start of the file then. 0 for later releases.
uint64_t odDwgObjectsStart(const OdDwgFile& file);

std::vector<uint8_t> odWriteDwgFile(const OdDwgFile& file);
