// A value that belongs to another element, its host, and is shown as text near it.
#pragma once

#include <optional>

#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/elements/OdDgTwoForms.h"

class OdDgTagElement : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgTagElement, OdDgGraphicsElement, OdDgType::kTag, 0)
  OdDgTagElement() { is3dAsOwner_ = true; }

  // --- what it says
  const OdDgTagValue& getValue() const { return value_; }
  // eInvalidInput for a value of another type than the definition's.
  template <class T>
  void setValue(const T& value) {
    prepareWrite();
    value_.set(value);
  }
  int getValueType() const { return value_.getType(); }
  void setValueType(
      int type);  // another one starts empty; eInvalidInput for one that doesn't exist
#define ODDG_TAG_VALUE(Name, Type)                             \
  Type get##Name##Value() const { return value_.get<Type>(); } \
  void set##Name##Value(const Type& value) { setValue(value); }
  ODDG_TAG_VALUE(String, OdString)
  ODDG_TAG_VALUE(Short, int16_t)
  ODDG_TAG_VALUE(Long, int32_t)
  ODDG_TAG_VALUE(Double, double)
#undef ODDG_TAG_VALUE
  // Takes over the definition's type and default value. eInvalidIndex for an id that the set
  // doesn't have.
  void setTagDefinitionId(OdDgElementId definitionSet, uint16_t id);
  uint16_t getTagDefinitionId() const { return definitionId_; }
  OdSmartPtr<OdDgTagDefinitionSet> getTagDefinitionSet() const;  // may be null
  // The value, or the definition's name for tags that don't force their value.
  OdString getDisplayText(bool inSharedCell = false) const;
  OdString getShownText() const override { return getDisplayText(); }
  ODDG_FLAG(ForceValue, flags_, 0x1)
  ODDG_FLAG(HideInSharedCell, flags_, 0x10)
  // Tags that show their definition's name do so only in their own design.
  bool isShown(bool inSharedCell, bool inReference) const;

  // --- the host. A tag moves with it; moved alone, it keeps its distance in the offset.
  OdDgElementId getAssociatedElementId() const;
  // A null id detaches it. With anchor, the origin moves onto the host and the text stays.
  void setAssociatedElement(OdDgElementId host, bool anchor);

  // --- place. The text lies at the origin, or if so wished at its offset from there.
  OdGePoint3d getOrigin() const { return origin_; }
  void setOrigin(const OdGePoint3d& origin);
  ODDG_VALUE(OdGeVector3d, Offset, offset_)
  ODDG_FLAG(UseOffset, flags_, 0x2)
  ODDG_VALUE(double, Rotation2d, orientation_.angle)
  ODDG_VALUE(OdGeQuaternion, Rotation3d, orientation_.quaternion)
  OdGeMatrix3d getAxes() const { return orientation_.axes(is3dForm()); }
  int getJustification() const { return justification_ & 31; }
  void setJustification(int code);  // eInvalidInput from 15 on
  // One that was never set means nothing: the base line begins at the tag's place.
  int getShownJustification() const;

  // --- letters
  double getWidth() const { return width_ * kMultiplierUnit; }
  void setWidth(double width) { setSize(width_, width); }  // both: eInvalidInput for 0
  double getHeight() const { return height_ * kMultiplierUnit; }
  void setHeight(double height) { setSize(height_, height); }
  ODDG_FLAG(Spacing, textFlags_, 0x1)            // that it counts
  ODDG_FLAG(FixedWidthSpacing, textFlags_, 0x2)  // from the start of one letter to the next
  ODDG_FLAG(LineBelow, textFlags_, 0x4)
  ODDG_FLAG(Slant, textFlags_, 0x8)
  ODDG_FLAG(Vertical, textFlags_, 0x10)
  ODDG_FLAG(Subscript, textFlags_, 0x1000)
  ODDG_FLAG(Superscript, textFlags_, 0x2000)
  ODDG_FLAG(UseTextStyle, textFlags_, 0x8000)
  ODDG_VALUE(double, Slant, slant_)
  ODDG_VALUE(double, Spacing, spacing_)
  ODDG_VALUE(double, LineBelowOffset, lineBelowOffset_)
  uint32_t getTextStyleEntryId() const { return textStyleEntryId_; }
  uint32_t getFontEntryId() const { return fontEntryId_; }
  void setFontEntryId(uint32_t font);  // one that the design doesn't have changes nothing

  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  OdDgElementPtr convertTo(bool is3d) const override;
  void onLoaded() override { watchHost(); }
  void remapLinkageIds(OdDgIdMapping& mapping) override;

 protected:
  void onOwnerChanged(OdDgElement& owner) override;
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool is3dForm() const override { return is3dElement(); }

 private:
  friend class OdDgTagAssociationReactor;
  friend class OdDgTagTransactionReactor;
  static constexpr double kMultiplierUnit = 0.006;
  void setSize(double& member, double value);
  void watchHost();
  std::optional<OdGePoint3d> hostPoint() const;
  void beforeHostChanges();
  void keepToHost();
  // The text stays, at the offset from the former origin.
  void moveOnto(OdDgElementId host, const OdGeVector3d& offset);
  bool isInTransaction() const;
  bool followsHosts() const;
  bool movesWithHost() const;
  void followHost(const OdGeMatrix3d& m);
  void move(const OdGeMatrix3d& m, bool withHost);
  void beginMove();
  void endMoves();

  OdGePoint3d point1_, point2_;  // these and all without a meaning of their own are carried
  uint16_t word1_ = 3, flags_ = 0, word3_ = 0, word4_ = 0;
  uint32_t word2_ = 0, word5_ = 0;
  uint8_t byte1_ = 0, byte2_ = 0;
  OdGePoint3d origin_;
  OdGeVector3d offset_;
  uint16_t definitionId_ = 0, textFlags_ = 0, justification_ = 0;
  double slant_ = 0, spacing_ = 0, lineBelowOffset_ = 0, width_ = 0, height_ = 0;
  OdDgOrientation orientation_;
  uint32_t textWord_ = 0, textStyleEntryId_ = 0, secondFontEntryId_ = 0, fontEntryId_ = 0;
  uint32_t hidden_ = 0;
  OdDgTagValue value_;

  // Within one transaction both the tag and its host may be moved, in any order. The tag takes part
  // once.
  struct Move {
    OdGeMatrix3d m;
    OdGePoint3d origin;
    OdGeVector3d offset;
    uint16_t flags;
  };
  std::vector<Move> moves_;
  bool skipNextMove_ = false;
  OdRxObjectPtr transactionReactor_;
  // While the host is being changed: where it stood when the tag got its place. The tag follows by
  // what the host has moved since.
  std::optional<OdGePoint3d> hostPoint_;
};
using OdDgTagElementPtr = OdSmartPtr<OdDgTagElement>;

// The point of an element that tags are tied to; the given one for an element without a place.
OdGePoint3d getTargetReferencePoint(const OdDgElement* target, const OdGePoint3d& otherwise);
