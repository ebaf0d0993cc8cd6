// What a design's file says about itself: who made it and when, and a small picture.
#pragma once

#include <optional>

#include "dgn/source/db/OdDgPropertySet.h"

#define ODDG_TEXT_PROPERTY(Name, id)              \
  OdString get##Name() const { return text(id); } \
  void set##Name(const OdString& value) { setText(id, value); }
#define ODDG_TIME_PROPERTY(Name, id)               \
  QDateTime get##Name() const { return time(id); } \
  void set##Name(const QDateTime& value) { setTime(id, value); }

class OdDgSummaryInformation : public OdDgPropertySet {
  ODRX_DECLARE(OdDgSummaryInformation, OdRxObject)
  static const OdString kStreamName;
  OdDgSummaryInformation();
  void read(OdByteReader stream);
  std::vector<uint8_t> write() const;

  ODDG_TEXT_PROPERTY(Title, 2)
  ODDG_TEXT_PROPERTY(Subject, 3)
  ODDG_TEXT_PROPERTY(Author, 4)
  ODDG_TEXT_PROPERTY(Keywords, 5)
  ODDG_TEXT_PROPERTY(Comments, 6)
  ODDG_TEXT_PROPERTY(Template, 7)
  ODDG_TEXT_PROPERTY(LastSavedBy, 8)
  ODDG_TEXT_PROPERTY(RevisionNumber, 9)
  ODDG_TEXT_PROPERTY(ApplicationName, 18)
  // Invalid when it isn't told.
  ODDG_TIME_PROPERTY(LastPrintedTime, 11)
  ODDG_TIME_PROPERTY(CreatedTime, 12)
  ODDG_TIME_PROPERTY(LastSavedTime, 13)
  int64_t getTotalEditingTime() const;  // milliseconds, in whole seconds
  void setTotalEditingTime(int64_t milliseconds);
  int getSecurity() const { return int(number(kSecurity, false)); }
  void setSecurity(int value) { store(kSecurity, {OdDgPropertyValue::kUInt32, int64_t(value)}); }
  bool getFlag() const { return flag_; }  // for programs; files don't keep it
  void setFlag(bool on) { flag_ = on; }

  // A bitmap without its file header; empty when there is none.
  std::vector<uint8_t> getThumbnailBitmap() const;
  void setThumbnailBitmap(const std::vector<uint8_t>& bitmap);

  void setProperty(uint32_t id,
                   const OdDgPropertyValue& value);  // eNotApplicable for times and security

 private:
  enum { kTotalEditingTime = 10, kLastSaved = 13, kThumbnail = 17, kSecurity = 19 };
  bool flag_ = true;
};

class OdDgDocumentSummaryInformation : public OdDgPropertySet {
  ODRX_DECLARE(OdDgDocumentSummaryInformation, OdRxObject)
  static const OdString kStreamName;
  OdDgDocumentSummaryInformation();
  void read(OdByteReader stream);
  std::vector<uint8_t> write() const;

  ODDG_TEXT_PROPERTY(Category, 2)
  ODDG_TEXT_PROPERTY(Manager, 14)
  ODDG_TEXT_PROPERTY(Company, 15)
  void setProperty(uint32_t id, const OdDgPropertyValue& value) { store(id, value); }

  // Properties that users have made, in their order.
  const std::vector<Named>& getUserProperties() const { return user_; }
  void setUserProperties(const std::vector<Named>& properties);
  const OdDgPropertyValue* getUserProperty(const OdString& name) const;  // null when there is none
  // Without a value it takes the property away.
  void setUserProperty(const OdString& name, const std::optional<OdDgPropertyValue>& value);

 private:
  std::vector<Named> user_;
};

// The small picture of a design that isn't opened for it. False for one without, and for files of
// the older format; raises an error for a file that can't be read.
bool readDgnFileThumbnail(const OdString& path, std::vector<uint8_t>& bitmap);
