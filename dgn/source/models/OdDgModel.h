// A model: its elements, and the units in which they are measured.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/OdDgRawRecord.h"

// What the lengths of a model's elements mean. Files hold UORs, the smallest steps; while a design
// is open, its models are in master units.
enum OdDgModelUnitKind : int {
  kUors = 0,
  kStorageUnits = 1,
  kMeters = 2,
  kMasterUnits = 3,
  kSubUnits = 4
};

class OdDgModel : public OdDgElement {
  ODDG_ELEMENT(OdDgModel, OdDgElement, 66, 32)
  OdDgModel();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name);  // 4 when locked
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text);

  uint32_t getEntryId() const { return number_; }  // that views and references name
  void setEntryId(uint32_t number) { number_ = number; }
  enum Type : uint16_t { kDesignModel = 0, kSheetModel = 1 };
  ODDG_RECORD_VALUE(uint16_t, Type, record_, 2)
  ODDG_RECORD_BIT(3d, record_, 36, 0)
  ODDG_RECORD_BIT(Locked, record_, 36, 2)
  ODDG_RECORD_BIT(Index, record_, 36, 3)
  bool is3d() const { return get3dFlag(); }

  // --- elements, in drawing order, erased ones included
  const std::vector<OdDgElementId>& graphicElements() const { return graphicElements_; }
  const std::vector<OdDgElementId>& controlElements() const { return controlElements_; }
  template <class Each>
  void forEachElement(OdDgOpenMode mode, Each each) const {
    for (const auto* list : {&graphicElements_, &controlElements_})
      for (size_t i = 0; i < list->size(); ++i)
        if (const OdDgElementPtr e = (*list)[i].openElement(mode)) each(*e);
  }
  OdDgElementId addElement(OdDgElement* element);              // 31, 40, 187; 4 when locked
  void appendElementId(OdDgElementId element, bool control) {  // of an element that is in the model
    (control ? controlElements_ : graphicElements_).push_back(element);
  }
  // What programs keep in a model about its images holds no longer.
  void clearRasterFlags();
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // eOk for an empty model too
  // 63 for what is no view. Of a view with a clip element, that one's.
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

  // --- units
  UnitDescription getMasterUnit() const { return unit(kMasterUnits); }
  UnitDescription getSubUnit() const { return unit(kSubUnits); }
  // Elements keep their place in UORs. Raises 5 for values that aren't positive, or without a
  // label.
  void setMasterUnit(const UnitDescription& unit) { setUnit(kMasterUnits, unit); }
  void setSubUnit(const UnitDescription& unit) { setUnit(kSubUnits, unit); }
  UnitDescription getStorageUnit() const { return unit(kStorageUnits); }  // no label
  double getUorsPerStorageUnit() const { return positive(record_.get<double>(192)); }
  void setStorageUnit(const UnitDescription& unit, double uorsPerUnit);

  OdDgModelUnitKind getWorkingUnit() const { return workingUnit_; }
  void setWorkingUnit(OdDgModelUnitKind kind);  // scales all elements, views and sheets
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
  ODDG_RECORD_POINT(GlobalOrigin, record_, 80)
  ODDG_RECORD_POINT(FrameOrigin, record_, 232)
  OdGeMatrix3d getFrameRotation() const;  // all zeros where none was set
  void setFrameRotation(const OdGeMatrix3d& rotation);
  ODDG_RECORD_VALUE(uint32_t, LineStyleEntryId, record_, 164)
  ODDG_RECORD_VALUE(uint32_t, ColorValue, record_, 172)
  ODDG_RECORD_VALUE(uint16_t, IndexWord, record_, 176)
  ODDG_RECORD_VALUE(uint16_t, RecordWordA, record_, 160)  // these three mean nothing to us
  ODDG_RECORD_VALUE(uint32_t, RecordValueB, record_, 168)
  ODDG_RECORD_POINT(RecordVectorD, record_, 368)
  ODDG_RECORD_VALUE(double, BRepScaleBase, record_, 216)
  ODDG_RECORD_VALUE(uint64_t, AssociatedElementHandle, record_, 224)
  ODDG_RECORD_VALUE(double, LineStyleScale, record_, 400)  // 0: that of the design
  // Its elements' line styles aren't scaled by it.
  ODDG_RECORD_BIT(IgnoreLineStyleScale, record_, 36, 5)
  uint32_t getBackgroundColor() const;  // 0x00BBGGRR
  void setBackgroundColor(uint32_t color);

  // Fits the views of the first view group that shows the model.
  void refreshFirstViewGroup() const;

  // --- the stream that a model has in a file: its record behind a preamble
  void readHeaderChunk(const std::vector<uint8_t>& chunk, OdDgDatabase* database);
  std::vector<uint8_t> writeHeaderChunk();
  // What the model index tells besides.
  struct IndexData {
    bool flag = false;
    std::vector<uint8_t> extra;
  };
  IndexData indexData;

  void references(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;

 private:
  static double positive(double v) { return v > 0 && std::isfinite(v) ? v : 1; }
  UnitDescription unit(OdDgModelUnitKind kind) const;
  void setUnit(OdDgModelUnitKind kind, const UnitDescription& unit);
  void storeUnit(OdDgModelUnitKind kind, const UnitDescription& unit);
  void checkUnlocked() const;
  void storeRange();
  friend class OdDgModelTable;
  double changeWorkingUnit(OdDgModelUnitKind kind);  // of all but the views; answers the factor

  OdDgRawRecord preamble_{4096}, record_;
  OdDgModelUnitKind workingUnit_ = kUors;
  uint32_t number_ = 0;
  std::vector<OdDgElementId> graphicElements_, controlElements_;
};
using OdDgModelPtr = OdSmartPtr<OdDgModel>;

// That of an element, its owner's, and so on; null for elements that belong to no model.
OdDgModelPtr odDgModelOf(const OdDgElement& element);
