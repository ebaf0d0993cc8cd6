// What became of which element when elements are copied, within a design or into another one:
//
//   const auto mapping = OdDgIdMapping::createObject();
//   library->cloneElementsToOwnerId(ids, model->elementId(), *mapping);
//   const OdDgElementId copy = mapping->findCopy(ids[0]);
//
// Copies in another design bring along what they refer to: levels, styles, fonts, cell definitions,
// elements that they depend on. Where that design has a record of the same name already, it serves.
#pragma once

#include <array>
#include <optional>
#include <unordered_map>
#include <vector>

#include "dgn/source/OdDgElementTypes.h"
#include "dgn/source/elements/OdDgElementId.h"

struct OdDgIdPair {
  OdDgElementId key, value;        // the original and what stands for it, null while nothing does
  bool isCloned = false;           // by a copy, not by something that was there before
  bool isOwnerTranslated = false;  // it has its place
};

// What becomes of a record that the other design has under the same name.
enum OdDgDuplicateRecords { kOdDgKeepExisting = 1, kOdDgReplaceExisting = 2 };

class OdDgIdMappingIter;

class OdDgIdMapping : public OdRxObject {
  ODRX_DECLARE(OdDgIdMapping, OdRxObject)

  void assign(const OdDgIdPair& pair);              // eNullObjectId without a key
  bool compute(OdDgIdPair& pair) const;             // by its key; false when nothing is known of it
  bool del(OdDgElementId key);                      // false likewise
  OdDgElementId findCopy(OdDgElementId key) const;  // null when there is none
  OdDgElementId findOriginal(OdDgElementId copy) const;  // likewise
  OdSmartPtr<OdDgIdMappingIter> newIterator() const;

  // The first copying tells them, unless the destination was set before it.
  OdDgDatabase* origDb() const { return from_; }
  OdDgDatabase* destDb() const { return to_ ? to_ : from_; }
  void setDestDb(OdDgDatabase* database) { to_ = database; }
  int getDuplicateRecordRule() const { return duplicates_; }
  OdDgElementId getOwnerId() const { return owner_; }  // of the first copies

  // With the first one, elements that are asked for a copy for another design answer themselves.
  enum Context { kSharesElements = 6, kCopies = 8, kCopiesIntoAnotherDesign = 11 };
  int getContext() const { return context_; }
  void setContext(int context) { context_ = context; }

 private:
  friend class OdDgIdMappingIter;
  friend class OdDgCloning;
  friend uint32_t translateColorIndexByIdMapping(uint32_t index, OdDgIdMapping& mapping);

  std::vector<OdDgIdPair> pairs_;  // those without a key are deleted
  std::unordered_map<const OdDgStub*, size_t> places_;
  mutable std::unordered_map<const OdDgStub*, OdDgElementId> originals_;
  mutable size_t originalsSeen_ = 0;

  OdDgDatabase *from_ = nullptr, *to_ = nullptr;
  int duplicates_ = kOdDgKeepExisting, context_ = kCopies;
  OdDgElementId owner_;
  std::optional<std::array<uint8_t, 256>> palette_;  // entries of the other one's

  struct Copy {
    OdDgElementPtr original, copy, owner;  // no owner: the original's one tells the place
  };
  std::vector<Copy> unfinished_;
  std::vector<OdDgElementId> wanted_;  // by copies, and perhaps not copied yet
  bool isCopying_ = false;             // somebody sees to them
};
using OdDgIdMappingPtr = OdSmartPtr<OdDgIdMapping>;

// The pairs in the order in which their keys came in, those that come in meanwhile included.
class OdDgIdMappingIter : public OdRxObject {
  ODRX_DECLARE(OdDgIdMappingIter, OdRxObject)
  explicit OdDgIdMappingIter(const OdDgIdMapping& mapping) : mapping_(&mapping) { start(); }
  void start();
  bool done() const { return at_ >= mapping_->pairs_.size(); }
  void next();                          // eOutOfRange at the end
  bool getMap(OdDgIdPair& pair) const;  // false there

 private:
  void skipDeleted();
  const OdSmartPtr<const OdDgIdMapping> mapping_;
  size_t at_ = 0;
};

// What a copy has to name where its original names this: the same where there is no copy of it.
uint64_t translateHandleByIdMapping(uint64_t handle, const OdDgIdMapping& mapping,
                                    bool zeroIfUnmapped = false);
uint32_t translateModelEntryId(uint32_t number, const OdDgIdMapping& mapping);
uint32_t translateEntryId(int tableKind, uint32_t entryId, const OdDgIdMapping& mapping);
#define ODDG_TRANSLATE(Name, tableKind)                                                      \
  inline uint32_t translate##Name##EntryId(uint32_t entryId, const OdDgIdMapping& mapping) { \
    return translateEntryId(OdDgKind::tableKind, entryId, mapping);                          \
  }
ODDG_TRANSLATE(Level, kLevels)
ODDG_TRANSLATE(LevelFilter, kLevelFilters)
ODDG_TRANSLATE(LineStyle, kLineStyles)
ODDG_TRANSLATE(TextStyle, kTextStyles)
ODDG_TRANSLATE(DimStyle, kDimStyles)
ODDG_TRANSLATE(Font, kFonts)
#undef ODDG_TRANSLATE
uint32_t translateColorIndexByIdMapping(uint32_t index, OdDgIdMapping& mapping);

// The record that elements mean by an entry id; null for a built-in line style too.
OdDgElementId findRecordByEntryId(const OdDgDatabase& database, int tableKind, uint32_t entryId);
