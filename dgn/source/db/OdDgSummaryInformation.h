// What a design's file says about itself: who made it and when, and a small picture.
#pragma once

#include <QDateTime>
#include <map>
#include <variant>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdString.h"

class OdDgSummaryInformation {
 public:
  using Value = std::variant<std::monostate, int64_t, double, OdString, std::vector<uint8_t>>;
  enum Property : uint32_t {
    kTitle = 2,
    kSubject = 3,
    kAuthor = 4,
    kKeywords = 5,
    kComments = 6,
    kTemplate = 7,
    kLastSavedBy = 8,
    kRevisionNumber = 9,
    kTotalEditingTime = 10,  // milliseconds
    kLastPrinted = 11,
    kCreated = 12,
    kLastSaved = 13,
    kThumbnail = 17,
    kApplicationName = 18,
    kSecurity = 19,
    // of the second set
    kCategory = 2,
    kManager = 14,
    kCompany = 15
  };

  // The streams "\5SummaryInformation" and "\5DocumentSummaryInformation".
  void readSummary(OdByteReader stream);
  void readDocumentSummary(OdByteReader stream);

  OdString getText(Property p) const { return text(summary_, p); }
  OdString getDocumentText(Property p) const { return text(document_, p); }
  QDateTime getTime(Property p) const;  // invalid when it isn't told
  std::vector<uint8_t> getThumbnailBitmap() const;
  const std::map<OdString, Value>& userProperties() const { return user_; }

 private:
  using Values = std::map<uint32_t, Value>;
  static OdString text(const Values& values, uint32_t id);
  Values summary_, document_;
  std::map<OdString, Value> user_;
};
