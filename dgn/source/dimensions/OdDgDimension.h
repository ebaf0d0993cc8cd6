// Dimensions: measured points, how they are drawn, and how their texts read. All kinds hold the
// same settings; each draws them in its own way and makes use of some.
//
// Lengths are in the units of the model, except for those in the info linkage and the proxy cell.
#pragma once

#include <map>
#include <optional>

#include "dgn/source/dimensions/OdDgDimOption.h"
#include "dgn/source/dimensions/OdDgDimTool.h"
#include "dgn/source/dimensions/OdDgDimValues.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"

class OdDgDimDrawListener;
class OdDgDimStyleTableRecord;
class OdDgSharedCellReference;
class OdDgTextStyleTableRecord;

class OdDgDimension : public OdDgGraphicsElement, public OdDgDimTool {
  ODRX_DECLARE(OdDgDimension, OdDgGraphicsElement)
  static constexpr uint16_t kProxyCellDependency = 7;  // the application value of its linkage
  enum Type {
#define KIND(Name, number) k##Name = number,
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
  };
  // Setters don't take values that can't be; they leave the former one without a word.
  Type getDimensionType() const { return Type(getElementSubType()); }
  bool isAngular() const;
  bool showsAngle() const {
    return isAngular() && textFormat_.flags[OdDgDimTextFormat::kShowAngle];
  }
  // What the record says, which decides about the class when a file is read.
  int getStoredType() const { return storedType_; }
  void setStoredType(int type);

  // --- points, 255 at most: eInvalidIndex for one that isn't there
  int getPointsCount() const { return int(points_.size()); }
  void setPointCount(int count);  // of new points; eInvalidInput for too many
  const OdDgDimPoint& getPoint(int index) const;
  // Leaves texts as they are that the new point has none for, and the justification for kManual.
  void setPoint(int index, const OdDgDimPoint& point);
  void addPoint(const OdDgDimPoint& point);  // nothing happens when there is no room for it
  OdGePoint3d getPosition(int index) const;  // also of a relative point
  int getSegmentAt(int index) const;         // the one that ends there, from 0

  // --- text and geometry
  OdDgDimTextInfo getTextInfo() const;  // colour and weight are the element's where it has no other
  void setTextInfo(
      const OdDgDimTextInfo& info);  // eInvalidInput for a font that the design doesn't have
  const OdDgDimTextFormat& getTextFormat() const { return textFormat_; }
  void setTextFormat(const OdDgDimTextFormat& format);
  OdDgDimGeometry getGeometry() const;
  void setGeometry(const OdDgDimGeometry& geometry);
  double getScaleFactor() const { return scaleFactor_; }  // from lengths to the numbers in texts
  void setScaleFactor(double factor);
  int getRecordCode() const { return recordCode_; }
  void setRecordCode(int code);  // 0 to 7
  // The axes of the dimension, in its model.
  OdGeMatrix3d getRotation() const;
  void setRotation(const OdGeMatrix3d& rotation);
  // As they are stored: the first counts in 3D, the other in 2D.
  bool is3d() const { return is3dElement(); }
  OdGeQuaternion getRotationQuaternion() const { return rotation3d_; }
  void setRotationQuaternion(const OdGeQuaternion& rotation);
  OdGeMatrix3d getRotationMatrix() const;
  void setRotationMatrix(const OdGeMatrix3d& rotation);
  OdGeMatrix3d getViewRotation() const;  // of the view that the dimension was made in

  // --- how it is drawn
  uint32_t getFlag(OdDgDimFlag f) const { return flags_[f]; }
  void setFlag(OdDgDimFlag f, uint32_t value);  // a drawn form that came with the file stays valid
  uint32_t getExtraFlag(OdDgDimExtraFlag f) const { return extraFlags_[f]; }
  void setExtraFlag(OdDgDimExtraFlag f, uint32_t value);

  // Values that mean nothing read as 0.
  uint32_t getToolSetting(OdDgDimToolSetting t) const;
  void setToolSetting(OdDgDimToolSetting t, uint32_t value);
  // The same for settings that the kind of the dimension makes use of; nothing for others.
  bool hasTool(OdDgDimToolSetting t) const;
  uint32_t getTool(OdDgDimToolSetting t) const final { return hasTool(t) ? getToolSetting(t) : 0; }
  void setTool(OdDgDimToolSetting t, uint32_t value) final;
  bool getOrdinateFlagA() const final;
  void setOrdinateFlagA(bool on) final;
  bool getOrdinateFlagB() const final;
  void setOrdinateFlagB(bool on) final;
  double getOrdinateValue() const final;
  void setOrdinateValue(double value) final;
  uint32_t getRadialMode() const final;
  void setRadialMode(uint32_t mode) final;
  void resetToolSettings();  // to what is usual for the kind

  // Of extension lines that are to look different.
  const SymbologyRecord& getAltSymbology() const { return altSymbology_; }
  uint32_t getAltLineStyle() const { return altSymbology_.lineStyle; }
  void setAltLineStyle(uint32_t entryId);
  uint32_t getAltLineWeight() const { return altSymbology_.lineWeight; }
  void setAltLineWeight(uint32_t weight);
  uint32_t getAltColor() const { return altSymbology_.color; }
  void setAltColor(uint32_t index);

  // --- blocks of options. Null where there is none. The block is the dimension's own: setOption
  // makes changes to it count.
  OdDgDimOptionPtr getOption(int type) const;
  template <class T>
  OdSmartPtr<T> getOption() const {
    return getOption(T::kType);
  }
  void setOption(OdDgDimOption* option);

  // --- what lies in linkages
  bool getInfoFlag(OdDgDimInfoFlag f) const;
  void setInfoFlag(OdDgDimInfoFlag f, bool on);
  bool hasInfoValue(OdDgDimInfoValue v) const;
  double getInfoValue(OdDgDimInfoValue v) const;        // what is usual for one that isn't there
  void setInfoValue(OdDgDimInfoValue v, double value);  // scales and the lift must be above 0
#define SETTING(Type, Name, Kind, where)              \
  Type get##Name() const { return get##Kind(where); } \
  void set##Name(Type value) { set##Kind(where, value); }
#include "dgn/source/dimensions/OdDgDimensionSettings.def"
#undef SETTING
#define ODDG_DIM_CHOICE(Name, choice, last)                                            \
  int get##Name() const { return info().getChoice(OdDgDimensionInfoLinkage::choice); } \
  void set##Name(int value) { setChoice(OdDgDimensionInfoLinkage::choice, value, last); }
  ODDG_DIM_CHOICE(FitMode, kFitMode, 7)              // how lines and text make do with little room
  ODDG_DIM_CHOICE(LabelLineMode, kLabelLineMode, 7)  // which of length and angle stand where
  ODDG_DIM_CHOICE(NoteSetting, kNoteTerminator, kDimDot)  // the terminator
  // The text runs along 0 the view's X axis, 1 its Y axis; 2, the leader, until it is set.
  ODDG_DIM_CHOICE(NoteSetting2, kNoteOrientation, 1)
#undef ODDG_DIM_CHOICE
  // Of a note that has them of its own: the length of its elbow and the margin, in letters.
  bool getNoteRealB(double& length) const { return findInfoValue(kDimNoteElbowLength, length); }
  bool getNoteRealC(double& margin) const { return findInfoValue(kDimNoteTextMargin, margin); }
  bool getNoteExtraFlag() const { return !getExtraFlag(kDimNoNoteElbow); }
  int getNoteFrameType() const;  // 0 none
  // To which part of the text a leader leads that comes from the left, or from the right.
  int getNoteLeftAttachment() const;
  int getNoteRightAttachment() const;
  // Where the text lies: 0 in the line, 1 above it, 2 on the side away from the measured points.
  int getTextLocation() const;
  void setTextLocation(int location);
  // Of tolerances; without one it is that of the value.
  std::optional<uint32_t> getToleranceAccuracy(bool secondary) const;
  void setToleranceAccuracy(bool secondary, uint32_t accuracy);
  bool getInfoWordA(uint16_t& accuracy) const;  // the same of the first unit, and of the second
  void setInfoWordA(uint16_t accuracy) { setToleranceAccuracy(false, accuracy); }
  bool getInfoWordB(uint16_t& accuracy) const;
  void setInfoWordB(uint16_t accuracy) { setToleranceAccuracy(true, accuracy); }
  double getOverallAngle() const;  // between the dimension line and the extension lines
  void setOverallAngle(double angle);
  double getLeaderElbowLength() const;  // 0: the usual one
  void setLeaderElbowLength(double length);

  // Texts of a segment with a look of their own; a * in them stands for the measured one.
  std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>> getTextItems(uint32_t segment) const;

  // --- styles
  uint32_t getTextStyleEntryId() const { return textStyleEntryId_; }
  void setTextStyleEntryId(uint32_t entryId);
  // How texts look beyond what the dimension says itself; may be null.
  OdSmartPtr<OdDgTextStyleTableRecord> getTextStyleOverride() const;
  uint64_t getDimStyleHandle() const { return dimStyleHandle_; }
  void setDimStyleHandle(uint64_t handle);
  uint32_t getDimStyleEntryId()
      const;  // 0 without a style; eNotThatKindOfClass when it names something else
  void setDimStyleEntryId(uint32_t entryId);  // nothing changes for one that isn't there
  // Follows the style and takes its settings over, as they are now. False when there is none.
  bool applyDimStyle(uint32_t entryId);
  void applyDimStyle(const OdDgDimStyleTableRecord& style);  // one of its own design

  std::optional<OdGePoint3d> referencePoint() const override {
    return points_.empty() ? std::nullopt : std::optional(getPosition(0));
  }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  // What the drawn form that came with the file says where the dimension itself would write
  // something else. Empty without one, and for more than one text.
  OdString getProxyText() const;
  // For somebody who wants to know more than is drawn. Never draws the proxy cell.
  void drawTo(OdGiWorldDraw& draw, OdDgDimDrawListener& listener) const;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;

 protected:
  explicit OdDgDimension(Type type);
  bool is3dForm() const override { return is3dElement(); }
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  bool getElementNormal(OdGeVector3d& normal) const override;

 private:
  friend class OdDgDimensionExportPE;
  struct Point : OdDgDimPoint {
    uint32_t kept = 0;
    uint32_t pack(std::vector<uint8_t>& area) const;  // the texts; answers where they begin
    void unpack(OdByteReader area, uint32_t offset);
  };
  struct ForeignOption {
    uint8_t type = 0;
    std::vector<uint8_t> data;
  };
  static uint32_t usualTools(Type type);
  void change();  // before every change that the proxy cell doesn't show
  // Of the model that the dimension lies in or, without an owner, is meant for.
  std::optional<double> uorsPerModelUnit() const;
  double uorsPerStoredLength() const;            // of those that linkages hold
  const OdDgDimensionInfoLinkage& info() const;  // an empty one when there is none
  template <class Change>
  void changeInfo(Change change);
  bool findInfoValue(OdDgDimInfoValue v, double& value) const;
  void setChoice(OdDgDimensionInfoLinkage::Choice choice, int value, int last);
  double storedOrdinateValue() const;
  void storeOrdinateValue(double value);
  uint32_t storedRadialMode() const;
  void storeRadialMode(uint32_t mode);
  bool isRelative(int point) const;
  void scaleSizes(double x, double y);
  OdSmartPtr<OdDgSharedCellReference> findProxyCell() const;  // null unless it is valid
  void rotationFields(OdDgFiler& f);
  void optionFields(OdDgFiler& f, uint32_t count);
  void proxyCellSum(OdDgFiler& f, uint64_t start, uint32_t optionCount);

  uint64_t dimStyleHandle_ = 0;
  uint32_t textStyleEntryId_ = 0;
  double scaleFactor_ = 1;
  uint32_t drawSuppression_ = 0;
  uint8_t recordVersion_ = 11, storedType_, recordCode_ = 0;
  OdDgDimBits<OdDgDimExtraFlag> extraFlags_;
  SymbologyRecord altSymbology_;
  OdDgDimTextInfo textInfo_;
  OdDgDimTextFormat textFormat_;
  OdDgDimGeometry geometry_;
  OdDgDimBits<OdDgDimFlag> flags_;
  OdDgDimBits<OdDgDimToolSetting> tools_;
  OdGeQuaternion rotation3d_;  // the one or the other, as the element's form is
  std::array<double, 4> rotation2d_ = {1, 0, 0, 1};  // by rows
  std::vector<Point> points_;
  std::map<int, OdDgDimOptionPtr> options_;
  std::vector<ForeignOption> foreignOptions_;  // of types that mean nothing to us
  // These do neither.
  uint32_t kept12_ = 0;
  uint8_t kept33_ = 0;
  uint16_t kept86_ = 0;

  // Whether the proxy cell shows what the dimension is now.
  mutable bool isProxyCellValid_ = false;
};
using OdDgDimensionPtr = OdSmartPtr<OdDgDimension>;

template <int kDimensionType>
class OdDgDimensionOf : public OdDgDimension {
  ODDG_ELEMENT(OdDgDimensionOf, OdDgDimension, OdDgType::kDimension, kDimensionType)
  OdDgDimensionOf() : OdDgDimension(Type(kDimensionType)) {}
};
template <int kDimensionType>
OdRxClass*& OdDgDimensionOf<kDimensionType>::classSlot() {
  static OdRxClass* slot;
  return slot;
}
#define KIND(Name, number) using OdDgDim##Name = OdDgDimensionOf<number>;
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
