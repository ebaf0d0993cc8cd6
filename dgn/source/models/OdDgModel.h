// A model: its elements, and the units in which they are measured.
#pragma once

#include <map>
#include <memory>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/OdDgRawRecord.h"
#include "dgn/source/models/OdDgViewClip.h"

// What the lengths of a model's elements mean. Files hold UORs, the smallest steps; while a design
// is open, its models are in master units.
enum OdDgModelUnitKind : int {
  kUors = 0,
  kStorageUnits = 1,
  kMeters = 2,
  kMasterUnits = 3,
  kSubUnits = 4
};

struct OdDgModelStorageUnitDescription {
  int32_t base = 1, system = 2;  // as those of OdDgModelUnitDescription
  double numerator = 1, denominator = 1;
  double uorsPerStorageUnit = 10000;
};

struct OdDgModelDisplay;

class OdDgModel : public OdDgElement {
  ODDG_ELEMENT(OdDgModel, OdDgElement, OdDgType::kApplicationData, OdDgKind::kModel)
  OdDgModel();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name);  // eNotApplicable when locked
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text);

  uint32_t getEntryId() const { return number_; }  // that views and references name
  void setEntryId(uint32_t number) { number_ = number; }
  enum Type : uint16_t { kDesignModel = 0, kSheetModel = 1 };
  ODDG_RECORD_VALUE(uint16_t, Type, record_, 2)
  ODDG_RECORD_BIT(3d, record_, kFlagsAt, k3dBit)
  ODDG_RECORD_BIT(Hidden, record_, kFlagsAt, kHiddenBit)  // a helper that no program lists
  ODDG_RECORD_BIT(Index, record_, kFlagsAt, kIndexBit)
  bool is3d() const { return get3dFlag(); }

  // Of a model: that it is locked against new elements and names.
  bool getHeaderFlagBit11() const override { return record_.bit(kFlagsAt, kLockedBit); }
  void setHeaderFlagBit11(bool on) override;

  // --- elements, in the order of the file, erased ones included
  const std::vector<OdDgElementId>& graphicElements() const { return graphicElements_; }
  const std::vector<OdDgElementId>& controlElements() const { return controlElements_; }
  OdDgElementIteratorPtr createGraphicElementsIterator(bool atBeginning = true,
                                                       bool skipErased = true) const {
    return iterate(graphicElements_, atBeginning, skipErased);
  }
  OdDgElementIteratorPtr createControlElementsIterator(bool atBeginning = true,
                                                       bool skipErased = true) const {
    return iterate(controlElements_, atBeginning, skipErased);
  }
  template <class Each>
  void forEachElement(OdDgOpenMode mode, Each each) const {
    for (const auto* list : {&graphicElements_, &controlElements_})
      for (size_t i = 0; i < list->size(); ++i)
        if (const OdDgElementPtr e = (*list)[i].openElement(mode)) each(*e);
  }
  OdDgElementId addElement(
      OdDgElement* element);  // eAlreadyInDb, eWrongDatabase, eInvalidOwnerObject; eNotApplicable
                              // when locked
  void addChildElement(OdDgElement* child) override { addElement(child); }
  void appendElementId(OdDgElementId element, bool control);  // of an element that is in the model
  // What programs keep in a model about its images holds no longer.
  void clearRasterFlags();
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // eOk for an empty model too
  // eNotThatKindOfClass for what is no view. Of a view with a clip element, that one's.
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;

  // In working units, as the file told it or as it was last written; invalid without any.
  OdGeExtents3d getStoredRange() const;

  // --- drawing; see OdDgDisplayArray.h for the order
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  // While both are set, that element is all that is drawn and measured. No write access is needed.
  void setSingleElementMode(bool on) { isSingleElementMode_ = on; }
  void setSingleElementId(OdDgElementId element) { singleElement_ = element; }
  // The first loop of each of a view's clip elements; either may be null. A mask alone gets a vast
  // square around it as its boundary.
  OdDgViewClip getViewClipBoundary(const OdGeMatrix3d& toView, double tolerance,
                                   OdDgElementId volume, OdDgElementId mask) const {
    return viewClip_.get(elementId(), toView, tolerance, volume, mask);
  }

  // --- units
  OdDgModelUnitDescription getMasterUnit() const { return unit(kMasterUnits); }
  OdDgModelUnitDescription getSubUnit() const { return unit(kSubUnits); }
  // Elements keep their place in UORs. Raises eInvalidInput for values that aren't positive, or
  // without a label.
  void setMasterUnit(const OdDgModelUnitDescription& unit) { setUnit(kMasterUnits, unit); }
  void setSubUnit(const OdDgModelUnitDescription& unit) { setUnit(kSubUnits, unit); }
  OdDgModelStorageUnitDescription getStorageUnit() const;
  void setStorageUnit(const OdDgModelStorageUnitDescription& unit);
  double getUorsPerStorageUnit() const;

  OdDgModelUnitKind getWorkingUnit() const { return workingUnit_; }
  // Scales all elements, views and sheets. Who changes many models looks for the views once.
  using Views = std::multimap<uint32_t, OdDgElementId>;  // groups and named ones, by model number
  static Views viewsOf(const OdDgDatabase& database);
  void setWorkingUnit(OdDgModelUnitKind kind, const Views* views = nullptr);
  double getUnitConversionFactor(OdDgModelUnitKind from, OdDgModelUnitKind to) const;
  double getUORsPerWorkingUnit() const { return getUnitConversionFactor(workingUnit_, kUors); }
  double convertUORsToWorkingUnits(double v) const {
    return v * getUnitConversionFactor(kUors, workingUnit_);
  }
  double convertWorkingUnitsToUORs(double v) const { return v * getUORsPerWorkingUnit(); }
  OdGePoint3d convertPointUORsToWorkingUnits(const OdGePoint3d& p) const {
    return OdGePoint3d() + p.asVector() * convertUORsToWorkingUnits(1);
  }
  OdGePoint3d convertPointWorkingUnitsToUORs(const OdGePoint3d& p) const {
    return OdGePoint3d() + p.asVector() * getUORsPerWorkingUnit();
  }

  // --- other values
  ODDG_RECORD_POINT(GlobalOrigin, record_, kGlobalOriginAt)
  ODDG_RECORD_POINT(FrameOrigin, record_, kFrameOriginAt)
  OdGeMatrix3d getFrameRotation() const;  // all zeros where none was set
  void setFrameRotation(const OdGeMatrix3d& rotation);
  ODDG_RECORD_VALUE(uint32_t, LineStyleEntryId, record_, kLineStyleAt)
  ODDG_RECORD_VALUE(uint32_t, ColorValue, record_, kColorAt)
  ODDG_RECORD_VALUE(uint16_t, IndexWord, record_, 176)
  ODDG_RECORD_VALUE(uint16_t, RecordWordA, record_, 160)  // these three mean nothing to us
  ODDG_RECORD_VALUE(uint32_t, RecordValueB, record_, 168)
  ODDG_RECORD_POINT(RecordVectorD, record_, 368)
  ODDG_RECORD_VALUE(double, BRepScaleBase, record_, 216)
  ODDG_RECORD_VALUE(uint64_t, AssociatedElementHandle, record_, kAssociatedElementAt)
  OdDgElementId getAssociatedElementId() const;
  void setAssociatedElementId(OdDgElementId id) { setAssociatedElementHandle(id.getHandle()); }
  ODDG_VALUE(bool, AuxiliaryFlag, auxiliaryFlag_)  // these two are for programs, and in no file
  ODDG_VALUE(int32_t, AuxiliaryIndex, auxiliaryIndex_)
  ODDG_RECORD_VALUE(double, LineStyleScale, record_, 400)  // 0: that of the design
  // Its elements' line styles aren't scaled by it.
  ODDG_RECORD_BIT(IgnoreLineStyleScale, record_, kFlagsAt, kIgnoreLineStyleScaleBit)
  uint32_t getBackgroundColor() const;  // 0x00BBGGRR
  void setBackgroundColor(uint32_t color);

  // Fits the views of the first view group that shows the model.
  void refreshFirstViewGroup() const;

  // --- the stream that a model has in a file: its record behind a preamble. Where it is damaged,
  // an error is raised behind what could be read.
  void readHeaderChunk(const std::vector<uint8_t>& chunk, OdDgDatabase* database);
  std::vector<uint8_t> writeHeaderChunk();
  // What the model index tells besides.
  struct IndexData {
    bool flag = false;
    std::vector<uint8_t> extra;
  };
  IndexData indexData;
  void setLastModifiedTime(double time);  // as getLastModifiedTime tells it; saving renews it

  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  std::vector<OdDgElementId> belongings() const override;  // its elements and views
  void takeNumberOf(const OdDgElement& replaced) override {
    setEntryId(static_cast<const OdDgModel&>(replaced).getEntryId());
  }
  void placeIn(OdDgElement* owner) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;  // with its elements and views, in the same units
  void onChildClosed(OdDgElement& child) override { display_ = nullptr; }

 private:
  friend class OdDgModelLinkReactor;
  static constexpr size_t kFlagsAt = 36, kGlobalOriginAt = 80, kLineStyleAt = 164, kColorAt = 172,
                          kAssociatedElementAt = 224, kFrameOriginAt = 232;
  enum {
    k3dBit = 0,
    kHiddenBit = 1,
    kLockedBit = 2,
    kIndexBit = 3,
    kHasBackgroundBit = 4,
    kIgnoreLineStyleScaleBit = 5
  };

  OdDgElementId singleElement() const {
    return isSingleElementMode_ ? singleElement_ : OdDgElementId();
  }
  void drawSheet(OdGiWorldDraw& draw) const;
  void drawElements(OdGiWorldDraw& draw, bool isResortedByPenTable) const;
  OdDgModelUnitDescription unit(OdDgModelUnitKind kind) const;
  void setUnit(OdDgModelUnitKind kind, const OdDgModelUnitDescription& unit,
               double uorsPerUnit = 1);
  void scaleContents(double factor, const Views* views = nullptr);
  void storeUnit(OdDgModelUnitKind kind, const OdDgModelUnitDescription& unit);
  void checkUnlocked() const;
  void storeRange();

  OdDgRawRecord preamble_{4096}, record_;
  OdDgModelUnitKind workingUnit_ = kUors;
  uint32_t number_ = 0;
  std::vector<OdDgElementId> graphicElements_, controlElements_;
  bool auxiliaryFlag_ = true;
  int32_t auxiliaryIndex_ = -1;

  bool isSingleElementMode_ = false;
  OdDgElementId singleElement_;
  mutable std::shared_ptr<const OdDgModelDisplay>
      display_;  // null until it is drawn, and after changes
  mutable OdDgElementPtr sheetDraw_;
  mutable OdDgViewClipCache viewClip_;
};
using OdDgModelPtr = OdSmartPtr<OdDgModel>;

// The model in which an element lies, at any depth; null for elements that belong to no model.
OdDgModelPtr odDgModelOf(const OdDgElement& element);
