// A terrain in a model: where the surface of a control element lies, and which parts of it are
// shown how.
//
//   const auto control = OdDgTerrainControlElement::createObject();
//   control->setVertices(points);
//   control->addTriangle({{0, 1, 2}});
//   const auto terrain = OdDgTerrain::createObject();
//   model->addElement(terrain);
//   terrain->setTerrainControlElementId(model->addElement(control));
//   terrain->getOptions<OdDgTerrainOptionsMajorContour>().setOnFlag(true);
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/terrain/OdDgTerrainControlElement.h"
#include "dgn/source/terrain/OdDgTerrainOptions.h"

class OdDgTerrain : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgTerrain, OdDgGraphicsElement, OdDgType::kExtendedGraphics, OdDgKind::kTerrain)
  OdDgTerrain();

  // The terrain's own: changing them changes it, however it is open. Null for an unknown type.
  OdDgTerrainOptionsPtr getOptions(uint32_t type) const;
  template <class Options>
  Options& getOptions() const {
    return static_cast<Options&>(*options_[Options::kType - 1]);
  }
  void setOptions(const OdDgTerrainOptions* options);  // copies them

  OdDgElementId getTerrainControlElementId() const;
  // Which takes this one's transformation. eNotThatKindOfClass for another element.
  void setTerrainControlElementId(OdDgElementId control);
  OdDgTerrainControlElementPtr openControl(OdDgOpenMode mode = kOdDgForRead) const;  // may be null

  ODDG_VALUE(OdGeMatrix3d, Transformation, transformation_)  // from the surface into UORs
  double getUnitFactor() const;                              // from UORs into working units
  OdGeMatrix3d getPlacement() const;                         // both
  double getTextStyleUnit() const;  // from the lengths of text styles into working units

  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  std::vector<OdDgXAttributePtr> makeXAttributes() const;
  struct Snapshot {
    std::vector<OdBinaryData> settings, others;
  };
  Snapshot snapshot() const;
  void storeTextStyles();

  uint64_t reserved_ = 0;
  double timeStamp_ = currentTimeStampMs();
  OdGeMatrix3d transformation_;
  uint64_t control_ = 0;
  std::array<OdDgTerrainOptionsPtr, OdDgTerrainOptions::kTypeCount> options_;
  // As they were last read or written; a terrain that hasn't changed since keeps its bytes.
  Snapshot stored_;
};
using OdDgTerrainPtr = OdSmartPtr<OdDgTerrain>;
