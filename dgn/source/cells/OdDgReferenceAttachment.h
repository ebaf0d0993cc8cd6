// References: a model shows another model, of this design or of another file. Their order and the
// settings of references within references are elements as well.
#pragma once

#include <array>
#include <optional>

#include "dgn/source/cells/ViewFlagSet.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgLevelTable;
class OdDgModel;
class OdDgReferenceOverride;

class OdDgReferenceAttachmentHeader : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgReferenceAttachmentHeader, OdDgGraphicsElement, OdDgType::kReferenceAttachment,
               0)
  OdDgReferenceAttachmentHeader();

  // --- what is shown. The full name is tried after the other one; without any it is this design.
#define ODDG_ATTACHMENT_TEXT(Name, id)                        \
  OdString get##Name() const { return getStringLinkage(id); } \
  void set##Name(const OdString& text) { setStringLinkage(id, text); }
  ODDG_ATTACHMENT_TEXT(FileName, 3)
  ODDG_ATTACHMENT_TEXT(FullFileName, 31)
  ODDG_ATTACHMENT_TEXT(ModelName, 21)
  ODDG_ATTACHMENT_TEXT(PreferredModelName, 36)  // looked for first, and in this design too
  ODDG_ATTACHMENT_TEXT(NamedGroupName, 46)
  ODDG_ATTACHMENT_TEXT(LogicalName, 4)  // the reference's own
  ODDG_ATTACHMENT_TEXT(Description, 2)
#undef ODDG_ATTACHMENT_TEXT
  // Both open the file when they are first asked. Null for what can't be found or read.
  OdDgDatabasePtr getReferencedDatabase() const;
  OdSmartPtr<OdDgModel> getReferencedModel() const;
  // The referenced design's levels as this reference shows them. They are kept in this design. The
  // first makes the table where there is none; for read only when there are levels to copy.
  OdSmartPtr<OdDgLevelTable> getLevelTable(OdDgOpenMode mode = kOdDgForRead) const;
  OdSmartPtr<OdDgLevelTable> findLevelTable() const;
  std::vector<OdDgElementId> belongings() const override;  // that table
  void setFarDependency(uint64_t element);  // on one of the referenced design; 0 takes it away

  // --- where. The reference origin is a point of the referenced model, in its UORs; it comes to
  // lie on the master origin.
  ODDG_VALUE(OdGePoint3d, ReferenceOrigin, referenceOrigin_)
  ODDG_VALUE(OdGePoint3d, MasterOrigin, masterOrigin_)
  ODDG_VALUE(OdGeMatrix3d, Rotation, rotation_)
  double getScale() const { return scale_; }
  void setScale(double scale);  // eInvalidInput unless above 0
  double getEffectiveScale()
      const;  // with the units of both models; eNotApplicable without one of them
  OdGeMatrix3d getPlacement() const;  // from the referenced model into this one
  int getStoredUnits() const;         // an OdDgReferenceUnit, for drawings

  // --- how
  ODDG_FLAG(ApplyViewFlags, flags1_, 1u << 24)
  ODDG_FLAG(Display, flags2_, 1u << 1)
  ODDG_FLAG(RefLineStyleScale, flags2_, 1u << 3)
  ODDG_FLAG(RotateClipping, flags2_, 1u << 7)  // with the reference
  ODDG_FLAG(ClipBack, flags2_, 1u << 10)
  ODDG_FLAG(ClipFront, flags2_, 1u << 11)
  ODDG_FLAG(UseCamera, flags2_, 1u << 12)  // in perspective
  ODDG_FLAG(TrueScale, flags2_, 1u << 13)  // between lengths in the world
  ODDG_FLAG(HideWhenNested, flags2_, 1u << 19)
  ODDG_FLAG(IgnoreLevel, flags2_, 1u << 22)          // its own
  ODDG_FLAG(ScaleByStorageUnits, flags2_, 1u << 23)  // else by UORs
  // These are only carried.
  ODDG_BIT(Flag1Bit0, flags1_, 1u << 0)
  ODDG_BIT(Flag1Bit2, flags1_, 1u << 2)
  ODDG_BIT(Flag1Bit3, flags1_, 1u << 3)
  ODDG_BIT(Flag1Bit5, flags1_, 1u << 5)
  ODDG_BIT(Flag1Bit6, flags1_, 1u << 6)
  ODDG_BIT(Flag1Bit7, flags1_, 1u << 7)
  ODDG_BIT(Flag1Bit9, flags1_, 1u << 9)
  ODDG_BIT(Flag1Bit13, flags1_, 1u << 13)
  ODDG_BIT(Flag1Bit14, flags1_, 1u << 14)
  ODDG_BIT(Flag2Bit4, flags2_, 1u << 4)
  ODDG_BIT(Flag2Bit5, flags2_, 1u << 5)
  ODDG_BIT(Flag2Bit9, flags2_, 1u << 9)
  ODDG_BIT(Flag2Bit14, flags2_, 1u << 14)
  ODDG_BIT(Flag2Bit15, flags2_, 1u << 15)
  ODDG_BIT(Flag2Bit16, flags2_, 1u << 16)
  ODDG_BIT(Flag2Bit17, flags2_, 1u << 17)
  ODDG_BIT(Flag2Bit18, flags2_, 1u << 18)
  ODDG_BIT(Flag2Bit24, flags2_, 1u << 24)
  uint32_t getFlag1Bit10to12() const { return flags1_ >> 10 & 7; }
  void setFlag1Bit10to12(uint32_t value) { setFlags1((flags1_ & ~(7u << 10)) | (value & 7) << 10); }
  uint32_t getFlag2Bit20to21() const { return flags2_ >> 20 & 3; }
  void setFlag2Bit20to21(uint32_t value) { setFlags2((flags2_ & ~(3u << 20)) | (value & 3) << 20); }
  ODDG_VALUE(uint32_t, Flags1, flags1_)  // all of them, with those that mean nothing to us
  ODDG_VALUE(uint32_t, Flags2, flags2_)
  ODDG_VALUE(uint16_t, NestDepth, nestDepth_)  // how many levels of references in it are shown
  uint32_t getAttachNumber() const { return attachNumber_; }
  bool namesDrawing() const;  // by the name of its file: DWG or DXF, no design
  int32_t getAttachmentKey() const { return int32_t(attachmentKey_); }  // the display priority
  void setAttachmentKey(int32_t key);
  int getLineStyleScaleMode() const { return int(flags2_ >> 30); }
  double getTransparency() const override;
  void setTransparency(double transparency, bool withComponents = true) override {
    setValues(kTransparency, {transparency});
  }
  uint32_t getTransparencyWord() const;                   // as traits have it
  void setTransparencyWord(uint32_t word);                // opaque unless it tells an alpha
  ViewFlagSet getViewFlags(int view) const;               // the usual ones beyond view 7
  void setViewFlags(int view, const ViewFlagSet& flags);  // eInvalidIndex
  // Numbers that linkages hold: those of the first that has so many of the kind, or none.
  enum ValueKind { kClipRotation = 4, kColorAdjustment = 9, kTransparency = 14 };
  std::vector<double> getValues(ValueKind kind, size_t count) const;
  void setValues(ValueKind kind, const std::vector<double>& values);

  // --- the part that is shown: the first points are the outline, those behind each separator a
  // hole
  static constexpr double kSeparator = 1e200;  // and above, as x
  int getClipPointsCount() const { return int(clipPoints_.size()); }
  void setClipPointsCount(int count);         // eInvalidInput above 65535
  OdGePoint2d getClipPoint(int index) const;  // both raise eInvalidIndex
  void setClipPoint(int index, const OdGePoint2d& point);
  ODDG_VALUE(double, ClipDepth1, clipDepth1_)  // of the front
  ODDG_VALUE(double, ClipDepth2, clipDepth2_)

  // --- components: level masks, and the settings of references within
  void add(OdDgElement* element);
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }
  OdSmartPtr<OdDgReferenceOverride> findOverride(const std::vector<uint64_t>& path) const;

  // The first is unclipped, the second what the view shows. One that is hidden leaves the box
  // alone.
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;

 private:
  void checkClipIndex(int index) const;

  // What has no name below is carried.
  uint32_t word1_ = 0, word2_ = 0, attachNumber_ = 0;
  uint64_t relatedElement_ = 0;
  uint32_t flags1_ = 0, flags2_ = 0, attachmentKey_ = 0;
  ViewFlagSet viewFlags_[8];
  uint16_t short1_ = 0, short2_ = 0, short3_ = 0;
  OdGePoint3d referenceOrigin_, masterOrigin_, point3d_;
  OdGePoint2d point2d_;
  OdGeMatrix3d rotation_;
  double scale_ = 0, clipDepth1_ = 0, clipDepth2_ = 0, double_ = 0;
  uint16_t nestDepth_ = 0, storedUnits_ = 0;
  std::vector<OdGePoint2d> clipPoints_;
};
using OdDgReferenceAttachmentHeaderPtr = OdSmartPtr<OdDgReferenceAttachmentHeader>;

// In which a reference shows a drawing.
namespace OdDgReferenceUnit {
enum Unit {
  kNone,
  kWhole,
  kTenth,
  kOfDrawing,
  kMicrometers,
  kMillimeters,
  kCentimeters,
  kMeters,
  kKilometers,
  kMicroinches,
  kMils,
  kInches,
  kFeet,
  kYards,
  kMiles,
};
}
double unitToMeters(int unit);

// The references of a model in the order in which they are drawn. 0 stands for the model's own
// elements.
class OdDgReferenceOrder : public OdDgElement {
  ODDG_ELEMENT(OdDgReferenceOrder, OdDgElement, OdDgType::kApplicationData,
               OdDgKind::kReferenceOrder)
  OdDgReferenceOrder() { header_.levelEntryId = kElementSubType; }
  ODDG_VALUE(uint32_t, OrderWord, word_)
  ODDG_VALUE(std::vector<uint64_t>, Attachments, attachments_)
  int getAttachmentCount() const { return int(attachments_.size()); }
  uint64_t getAttachmentAt(int index) const;                     // 0 for one that isn't there
  void insertAttachmentAt(uint64_t attachment, int index = -1);  // at the end unless within
  void setAttachmentAt(int index, uint64_t attachment);          // both do nothing unless within
  void removeAttachmentAt(int index);
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t word_ = 0;
  std::vector<uint64_t> attachments_;
};

// A component of an attachment: settings for a reference within the referenced model.
class OdDgReferenceOverride : public OdDgElement {
  ODDG_ELEMENT(OdDgReferenceOverride, OdDgElement, OdDgType::kReferenceOverride, 0)
  OdDgReferenceOverride() { makeComplex(); }
  // The attachments that lead to it, up to 20.
  const std::vector<uint64_t>& getAttachmentPath() const { return path_; }
  void setAttachmentPath(const std::vector<uint64_t>& path);
  OdDgElementIteratorPtr createIterator(bool = true, bool = true) const {
    return createChildIterator();
  }
  std::optional<bool> isDisplayed() const;
  void setDisplayed(std::optional<bool> displayed);
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t word0_ = 1, mask_ = 0, values_ = 0, word3_ = 0, word4_ = 0;
  std::vector<uint64_t> path_;
  std::array<uint32_t, 40> data_{};
};
// Its handle, or 0.
uint64_t findReferenceOverrideByPath(const std::vector<uint64_t>& path,
                                     const OdDgReferenceAttachmentHeader& attachment);
