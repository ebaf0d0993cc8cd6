// References: a model shows another model, of this design or of another file. Their order and the
// settings of references within references are elements as well.
#pragma once

#include <array>
#include <optional>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgLevelTable;
class OdDgModel;
struct OdGiClipBoundary;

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
  ODDG_ATTACHMENT_TEXT(String36, 36)  // a model's name too, looked for first and in this design
  ODDG_ATTACHMENT_TEXT(NamedGroupName, 46)
  ODDG_ATTACHMENT_TEXT(String4, 4)  // the reference's own name
  ODDG_ATTACHMENT_TEXT(String2, 2)  // and its description
#undef ODDG_ATTACHMENT_TEXT
  // Both open the file when they are first asked. Null for what can't be found or read.
  OdDgDatabasePtr getReferencedDatabase() const;
  OdSmartPtr<OdDgModel> getReferencedModel() const;
  // The referenced design's levels as this reference shows them. They are kept in this design: for
  // write they are made when they aren't there yet, for read the answer is null then.
  OdSmartPtr<OdDgLevelTable> getLevelTable(OdDgOpenMode mode = kOdDgForRead) const;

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
  int getStoredUnits() const;         // for drawings; a number for unitToMeters

  // --- how
  ODDG_FLAG(Flag1Bit0, flags1_, 0x1)
  ODDG_FLAG(ApplyViewFlags, flags1_, 0x1000000)
  ODDG_FLAG(Display, flags2_, 0x2)
  ODDG_FLAG(RefLineStyleScale, flags2_, 0x8)
  ODDG_FLAG(Flag2Bit7, flags2_, 0x80)  // the clip boundary is turned with the reference
  ODDG_FLAG(HideWhenNested, flags2_, 0x80000)
  ODDG_FLAG(Flag2Bit22, flags2_, 0x400000)  // its own level doesn't count
  ODDG_VALUE(uint32_t, Flags1, flags1_)     // all of them, with those that mean nothing to us
  ODDG_VALUE(uint32_t, Flags2, flags2_)
  ODDG_VALUE(uint16_t, NestDepth, nestDepth_)  // how many levels of references in it are shown
  uint32_t getAttachNumber() const { return attachNumber_; }
  int32_t getAttachmentKey() const { return int32_t(attachmentKey_); }
  int getLineStyleScaleMode() const { return int(flags2_ >> 30); }
  double getTransparency() const override;
  void setTransparency(double transparency, bool withComponents = true) override;
  // The flags of a view, in the form of OdDgView's two words.
  struct ViewFlagSet {
    uint32_t flags1 = 0x5B278, flags2 = 0, carried = 0;
  };
  ViewFlagSet getViewFlags(int view) const;

  // --- the part that is shown: the first points are the outline, those behind each separator a
  // hole
  static constexpr double kSeparator = 1e200;  // and above, as x
  int getClipPointsCount() const { return int(clipPoints_.size()); }
  void setClipPointsCount(int count);         // eInvalidInput above 65535
  OdGePoint2d getClipPoint(int index) const;  // both raise eInvalidIndex
  void setClipPoint(int index, const OdGePoint2d& point);
  // In this model's coordinates; the boundary tells the plane that its points lie in. False when
  // the whole model is shown.
  bool getClipBoundary(OdGiClipBoundary& boundary) const;

  void add(OdDgElement* element);  // level masks, and the settings of references within
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;

 private:
  double lineStyleScale(const OdDgModel& owner, const OdDgModel& shown,
                        const OdGiContextForDgDatabase* context) const;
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
OdSmartPtr<OdDgReferenceOverride> findReferenceOverrideByPath(
    const std::vector<uint64_t>& path, const OdDgReferenceAttachmentHeader& attachment);
