// What a reference shows. Drawing, extents and the import all ask here:
//
//   const ReferenceDisplayContext shown(attachment, outerAttachments, viewIndex);
//   if (shown.isReached() && shown.isDisplayed()) use(*shown.model(), shown.levels());
//
// Nothing is changed by it, neither in the design nor in the one that is referenced.
#pragma once

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"

class ReferenceDisplayContext {
 public:
  using Attachments = std::vector<const OdDgReferenceAttachmentHeader*>;
  static constexpr int kNoView = -1;
  static int viewIndexOf(const OdDgView* view);  // none for null, and for a named view

  // The outer attachments are those that lead to this one, the outermost first. All of them must
  // outlive this object.
  ReferenceDisplayContext(const OdDgReferenceAttachmentHeader& attachment, Attachments outer,
                          int viewIndex);

  // None of these opens the referenced file. The first: the nest depths of the outer attachments go
  // as far, and this one isn't hidden for being nested.
  bool isWithinNestDepth() const;
  bool isCutOff() const;     // only for our own limit on references within one another
  bool isDisplayed() const;  // an outer attachment may decide for this one

  OdSmartPtr<OdDgModel> model() const;  // null when it isn't found
  // It is within the depth, has its model, and isn't met again in the model that it shows itself.
  bool isReached() const;
  OdDgElementId namedGroup() const;  // whose members alone are shown; null for the whole model

  // Every level of the referenced design. Without a view no mask counts.
  OdDgShownLevels levels() const;
  // What holds in place of the view's own flags; nothing when those stay.
  std::optional<ViewFlagSet> viewFlags() const;
  OdSmartPtr<OdDgView> applyViewFlags(
      const OdDgView& view) const;  // to a copy, where there are any
  double lineStyleScale() const;    // of what the model holds

 private:
  bool mayBeNested() const;
  const OdDgElement& settings() const;
  OdSmartPtr<OdDgLevelTable> findLevelOverrides() const;
  OdDgElementPtr findLevelMask() const;
  void freezeDependentLevels(const OdDgLevelTable& table, OdDgShownLevels& levels) const;

  const OdDgReferenceAttachmentHeader& attachment_;
  const Attachments outer_;
  const int viewIndex_;
  OdSmartPtr<OdDgReferenceOverride> override_;  // of the outermost attachment that has one for it
  mutable std::optional<OdDgElementId> model_;
};
