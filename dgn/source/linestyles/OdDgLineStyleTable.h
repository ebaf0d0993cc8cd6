// Line styles by name and entry id. Every design knows the ids 0 (solid) to 7; the others lead to
// definitions in the design itself or in resource files.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"
#include "kit/graphics/OdGiDgLinetype.h"

class OdDgLineStyleTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLineStyleTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kLineStyles)
  OdDgLineStyleTableRecord() { header_.set(CDGDispHeader::kComponent, true); }
  OdString getName() const override { return name_; }
  // Of a style from a resource file, the name of that file.
  OdString getDescription() const;
  void setDescription(const OdString& text) { setStringLinkage(3, text); }

  // --- the definition
  ODDG_FLAG(RefersToElement, flags_, 1)  // it is in the design, not in a resource file
  ODDG_BIT(FlagsBit1, flags_, 2)
  OdDgElementId getRefersToId() const;
  void setRefersToId(OdDgElementId definition);
  int getUnitsType() const { return int(options_ & 3); }  // 1: the definition's lengths are UORs
  void setUnitsType(int type);
  ODDG_BIT(OptionsBit3, options_, 0x8)
  ODDG_BIT(OptionsBit5, options_, 0x20)
  ODDG_BIT(OptionsBit7, options_, 0x80)
  ODDG_VALUE(uint16_t, ResourceType, resourceType_)
  OdDgLineStyleDefTableRecordPtr findDefinition() const;  // null for a style that has none
  // What a resource of the definition names.
  OdDgLineStyleDefTableRecordPtr findDefinition(const OdDgResourceLink& link) const;

  // --- the pattern, in master units; found once. None for a continuous line.
  const std::vector<OdGiDgLinetypeComponent>& getComponents() const;
  // What drawings without DGN line styles can show of it: lengths, and gaps below 0.
  std::vector<double> getPlainDashes() const;
  // The same as an ordinary line type, with its symbols as texts and shapes in place of strokes.
  const std::vector<OdGiLinetypeDash>& getPlainPattern() const;
  // Fills OdGiDgLinetypeTraits or OdGiLinetypeTraits; answers OdGiLinetypeFlag.
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void storeName(const OdString& name) override;

 private:
  friend class OdDgLineStyleTable;
  uint32_t internalStyle() const;  // that it is, or is another name of
  std::vector<double> internalDashes() const;
  void forgetStalePatterns() const;

  bool hasLongDots_ = false;
  OdString name_;
  uint16_t flags_ = 0, resourceType_ = 0;
  uint32_t options_ = 0;
  uint64_t definition_ = 0;
  // These mean nothing to us.
  uint8_t start_[12] = {}, behindFlags_[18] = {}, behindOptions_[12] = {}, behindType_[2] = {};
  mutable std::optional<std::vector<OdGiDgLinetypeComponent>> pattern_;
  mutable std::optional<std::vector<OdGiLinetypeDash>> plainPattern_;
  mutable uint32_t patternsOf_ = 0;  // the revision that those two were found for
};
using OdDgLineStyleTableRecordPtr = OdSmartPtr<OdDgLineStyleTableRecord>;

class OdDgLineStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgLineStyleTable, OdDgLineStyleTableRecord)

  // What drawings get as linetype. An unknown id is the solid style; null if it is negative as
  // well.
  OdDgElementId getRecordIdByEntryId(uint32_t entryId, bool getErased = false) const override;
  // The same for lines with a weight: the dots of the styles 1, 4 and 6 are short lines.
  OdDgElementId getRecordIdForDrawing(uint32_t entryId) const;
  // One of the design, else of the resource files; null for an unknown name.
  OdDgLineStyleTableRecordPtr findByName(const OdString& name) const;

  // --- those of resource files; null for one that isn't there
  size_t getRscLineStyleCount() const;
  OdDgLineStyleTableRecordPtr getRscLineStyleAt(size_t index) const;  // in the order of the names
  OdDgLineStyleTableRecordPtr getRscLineStyle(const OdString& name) const;

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;  // eOutOfMemory when no entry id is left
};

// The dashes of the styles 1 to 7, in master units. Others have none here.
const std::vector<double>& odDgBuiltInDashes(uint32_t entryId);
