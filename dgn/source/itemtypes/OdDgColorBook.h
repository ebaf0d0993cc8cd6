// Named palettes of named colours.
#pragma once

#include <array>

#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

// The name lies in string linkage 1 and the colours in an XAttribute, of which entries_ is the
// working copy: attachedDataLoaded() fills it and prepareRecordOwn() writes it back.
class OdDgColorBook : public OdDgElement {
  ODDG_ELEMENT(OdDgColorBook, OdDgElement, OdDgType::kApplicationData, OdDgKind::kColorBook)
  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }

  // eInvalidIndex for a place that isn't there.
  size_t getEntryCount() const { return entries_.size(); }
  // Refers into entries_, so take a copy before changing the list.
  const OdDgColorBookEntry& getEntry(size_t index) const { return entries_[checked(index)]; }
  void setEntry(size_t index, const OdDgColorBookEntry& entry) {
    editEntries()[checked(index)] = entry;
  }
  void addEntry(const OdDgColorBookEntry& entry) { editEntries().push_back(entry); }
  void removeEntry(size_t index) { editEntries().removeAt(checked(index)); }

 protected:
  void fields(OdDgFiler& f) override { f.bytes(data_.data(), data_.size()); }
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  size_t checked(size_t index) const;
  // setEntry(), addEntry() and removeEntry() go through here, as it prepares the write and sets
  // entriesChanged_; without that flag a change would not be saved.
  OdDgValueList<OdDgColorBookEntry>& editEntries();
  std::array<uint8_t, 64> data_{};  // carried
  OdDgValueList<OdDgColorBookEntry> entries_;
  bool entriesChanged_ = false;
};

class OdDgColorBookTable : public OdDgNonDBROCollection<OdDgColorBook> {
  ODDG_COLLECTION(OdDgColorBookTable)
  void add(OdDgElement* element);  // ignores what is no colour book
  // "Red" and "red" are two names here.
  OdDgElementId getAt(const OdString& name) const { return findByName(name, Qt::CaseSensitive); }
};
