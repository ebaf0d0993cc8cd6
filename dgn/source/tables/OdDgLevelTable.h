// Levels: what elements belong to, and take their symbology from where they say so.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/tables/OdDgTable.h"
#include "kit/graphics/OdCmColor.h"

class OdDgLevelTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLevelTableRecord, OdDgTableRecord, OdDgType::kTableRecord, OdDgKind::kLevels)
  OdDgLevelTableRecord() { header_.set(CDGDispHeader::kComponent, true); }

  ODDG_VALUE(uint32_t, LevelNumber, levelNumber_)  // as V7 files count levels
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text) { setStringLinkage(2, text); }

  // What "by level" means for the elements of the level.
  ODDG_VALUE(uint32_t, ElementColorIndex, element_.color)
  ODDG_VALUE(uint32_t, ElementLineStyleEntryId, element_.lineStyle)
  ODDG_VALUE(uint32_t, ElementLineWeight, element_.lineWeight)
  double getElementLineStyleScale() const;  // beside those of the element and the model
  // What replaces the symbology of all its elements, in views that want it.
  ODDG_VALUE(uint32_t, OverrideColorIndex, override_.color)
  ODDG_VALUE(uint32_t, OverrideLineStyleEntryId, override_.lineStyle)
  ODDG_VALUE(uint32_t, OverrideLineWeight, override_.lineWeight)
  ODDG_FLAG(UseOverrideColor, flags_, 0x1)
  ODDG_FLAG(UseOverrideLineStyle, flags_, 0x2)
  ODDG_FLAG(UseOverrideLineWeight, flags_, 0x4)
  // Both answer and take a colour of the palette or beyond it, by level or by cell. eNotApplicable
  // without a design.
  OdCmColor getElementColor() const { return colorOf(element_); }
  void setElementColor(const OdCmColor& color) { setElementColorIndex(indexOf(color)); }
  OdCmColor getOverrideColor() const { return colorOf(override_); }
  void setOverrideColor(const OdCmColor& color) { setOverrideColorIndex(indexOf(color)); }
  bool getOverrideColorIsExtended() const;
  OdCmColor getOverrideExtendedColor() const;  // by level for one of the palette

  ODDG_FLAG(IsDisplayed, flags_, 0x20)
  ODDG_FLAG(IsPlot, flags_, 0x40)
  ODDG_BIT(LevelFlag3, flags_, 0x8)
  ODDG_FLAG(IsUsed, flags_, 0x200)
  // Elements that are moved to the level and away from it. One that a file says is in use stays
  // so. Neither needs write access.
  void addUser();
  void removeUser();
  ODDG_BIT(LevelFlag10, flags_, 0x400)
  ODDG_BIT(LevelFlag11, flags_, 0x800)
  ODDG_FLAG(IsFrozen, flags_, 0x4000)
  int getAccess() const { return flags_ >> 12 & 3; }  // 1: locked
  bool isVisible() const { return getIsDisplayedFlag() && !getIsFrozenFlag(); }
  bool isActive() const;  // the one that new elements get

  // As traits have it: by alpha, which is the lowest byte. Any other kind is opaque.
  uint32_t getTransparency() const;
  void setTransparency(uint32_t value);
  bool getHasTransparencyFlag() const { return std::fabs(transparency_) > kGeTol; }
  ODDG_VALUE(double, TransparencyFraction, transparency_)  // 1 is invisible
  int getDisplayPriority() const { return displayPriority_ / 1000; }
  void setDisplayPriority(int priority);  // within -500 and 500

  // The two materials of the level's elements. The id is null for one of a palette file. Setting
  // it sets the name as well; eNotThatKindOfClass for what is no material.
#define ODDG_LEVEL_MATERIAL(Which, kind)                                                  \
  OdDgElementId get##Which##MaterialId() const { return material(kind).id; }              \
  void set##Which##MaterialId(OdDgElementId id) { setMaterialId(kind, id); }              \
  OdString get##Which##MaterialName() const { return material(kind).name; }               \
  void set##Which##MaterialName(const OdString& s) { setText(kind, &Material::name, s); } \
  OdString get##Which##MaterialQualifier() const { return material(kind).qualifier; }     \
  void set##Which##MaterialQualifier(const OdString& s) { setText(kind, &Material::qualifier, s); }
  ODDG_LEVEL_MATERIAL(First, kFirstMaterial)
  ODDG_LEVEL_MATERIAL(Second, kSecondMaterial)
#undef ODDG_LEVEL_MATERIAL

  // The materials that an assignment file gives to colours of the level. They are in no design
  // file. An index beyond the last one reads as an empty entry and changes nothing.
  using ColorMaterial = std::pair<uint32_t, OdString>;
  size_t getEntryCount() const { return colorMaterials_.size(); }
  ColorMaterial getEntryAt(size_t index) const;
  void setEntryAt(size_t index, const ColorMaterial& entry);
  void addEntry(const ColorMaterial& entry);
  void removeEntryAt(size_t index);

  // The colour of its elements; the flags tell what is frozen, switched off or plotted.
  enum LayerFlag { kIsFrozen = 0x10000, kIsOff = 0x20000, kIsPlotted = 0x40000 };
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  // What "by level" comes to in the view that is being drawn.
  void setLevelSymbology(OdGiSubEntityTraits& traits) const;
  void copyFrom(const OdRxObject* source) override;
  void takeNumberOf(const OdDgElement& replaced) override;
  void placeIn(OdDgElement* owner) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  bool isOfReference() const;
  struct Material {
    OdString qualifier, name;
    OdDgElementId id;
  };
  enum MaterialKind { kFirstMaterial = 0, kSecondMaterial = 1 };
  Material material(MaterialKind kind) const;
  void setMaterial(MaterialKind kind, const Material& material);
  void setMaterialId(MaterialKind kind, OdDgElementId id);
  void setText(MaterialKind kind, OdString Material::*text, const OdString& value);

  uint32_t users_ = 0;
  // A colour beyond the palette is written as the nearest index of it, and beside that in full.
  struct Symbology : SymbologyRecord {
    uint32_t extendedColor = 0;
    bool isExtended() const {
      return color > 255 && color < kDgByCell && (color ^ extendedColor) < 256;
    }
    void updateExtendedColor(const OdDgDatabase* database);
    void fields(OdDgFiler& f);
  };
  OdCmColor colorOf(const SymbologyRecord& s) const;
  uint32_t indexOf(const OdCmColor& color) const;

  uint32_t value4_ = 0xFFFFFFFF, value12_ = 0xFFFFFFFF, value56_ = 0;
  uint16_t value8_ = 2, flags_ = 0x260;
  Symbology override_, element_;
  float transparency_ = 0;
  int32_t displayPriority_ = 0;
  uint32_t levelNumber_ = 0;
  std::vector<uint8_t> tail_ = std::vector<uint8_t>(8);
  std::vector<ColorMaterial> colorMaterials_;
};
using OdDgLevelTableRecordPtr = OdSmartPtr<OdDgLevelTableRecord>;

class OdDgLevelTable : public OdDgTable {
  ODDG_TABLE(OdDgLevelTable, OdDgLevelTableRecord)

  void createDefaultRecords() override;  // "Default"
  // Also tells the level masks of all views, or of the reference, whether the level is visible.
  void add(OdDgTableRecord* record) override { add(record, false); }
  void add(OdDgTableRecord* record, bool noMaskUpdate);
  OdDgElementId getLevelIdByNumber(uint32_t levelNumber) const;

  // The levels of a reference have a table of their own.
  ODDG_VALUE(uint64_t, ReferenceAttachmentHandle, referenceAttachment_)
  // Of a reference within a reference, the settings that the outermost one has for it. 0 for none.
  uint64_t getAttachmentValueFromPathLinkage() const;
  bool hasReferenceAttachment() const {
    return referenceAttachment_ || getAttachmentValueFromPathLinkage();
  }
  bool isOneOfItsKind() const override { return !hasReferenceAttachment(); }
  // The model's name in a table whose attachment is found by its names.
  OdString getAttachmentKey() const { return getStringLinkage(42); }
  void setAttachmentKey(const OdString& text) { setStringLinkage(42, text); }
  ODDG_BIT(LevelTableFlag0, flags_, 1)
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareNewRecord(OdDgTableRecord& record) override;
  void prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) override;

 private:
  uint32_t getMaxLevelNumber() const;
  uint16_t value0_ = 0, flags_ = 0;
  uint64_t referenceAttachment_ = 0;
  double value12_ = 0, value20_ = 0;
};
using OdDgLevelTablePtr = OdSmartPtr<OdDgLevelTable>;
