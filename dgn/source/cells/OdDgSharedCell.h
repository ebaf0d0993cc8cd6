// Shared cells: a definition holds a group of elements once, references show it in many places,
// each with its own placement and symbology.
#pragma once

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"

class OdDgModel;
struct OdDgModelDisplay;
struct OdGiClipBoundary;

// Belongs to no model. Its lengths are UORs, whatever the models are in: the transformations of its
// references bring them into the units of their model.
class OdDgSharedCellDefinition : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgSharedCellDefinition, OdDgGraphicsElement, OdDgType::kSharedCellDefinition, 0)
  OdDgSharedCellDefinition();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name);
  OdString getDescription() const { return getStringLinkage(2); }
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  ODDG_VALUE(OdGeMatrix3d, Transformation, transformation_)
  void set3dFormat(bool on) { set3dElement(on); }
  void add(OdDgElement* element);
  OdDgElementIteratorPtr createIterator(bool = true, bool = true) const {
    return createChildIterator();
  }
  bool fillFromModel(OdDgModel& model);  // as of a cell

  // Does nothing while it runs already: in a damaged file a definition may hold itself.
  template <class Each>
  void forEachElement(Each each) const {
    if (busy_) return;
    const Busy busy(busy_);
    components()->forEach(kOdDgForRead, each);
  }

  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  void scaleOwn(double factor) override;
  void onChildClosed(OdDgElement& child) override { display_.reset(); }

 private:
  friend class OdDgSharedCellReference;
  void drawElements(OdGiCommonDraw& draw) const;
  struct Busy {
    explicit Busy(bool& flag) : flag(flag) { flag = true; }
    ~Busy() { flag = false; }
    bool& flag;
  };
  mutable bool busy_ = false;
  // The order of a 2D definition's elements, and of how many it was made.
  mutable std::shared_ptr<const OdDgModelDisplay> display_;
  mutable size_t displayedCount_ = 0;
  uint8_t byte1_ = 0, byte2_ = 0;  // carried, as is the word
  uint16_t word_ = 1;
  OdGeExtents3d range_;  // as of the last writing
  OdGeMatrix3d transformation_;
  OdGePoint3d origin_;
};
using OdDgSharedCellDefinitionPtr = OdSmartPtr<OdDgSharedCellDefinition>;

class OdDgSharedCellDefinitionTable : public OdDgNonDBROCollection<OdDgSharedCellDefinition> {
  ODDG_COLLECTION(OdDgSharedCellDefinitionTable)

  // What the definitions' UORs have been multiplied by. References look the same whatever it is,
  // and files get UORs. eInvalidInput for a factor that isn't positive.
  double getScale() const { return design().definitionsScale_; }
  OdResult setScale(double scale);  // the definitions stay as they are
  OdResult scale(double factor);
  OdResult scaleToModelUnits(const OdDgModel* model);
  OdResult resetScale() { return scaleTo(1); }

 private:
  OdResult scaleTo(double scale);
};

class OdDgSharedCellReference : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgSharedCellReference, OdDgGraphicsElement, OdDgType::kSharedCellReference, 0)
  OdDgSharedCellReference() { is3dAsOwner_ = true; }

  // The definition's name, whatever its letters' case.
  OdString getDefinitionName() const { return getStringLinkage(1); }
  void setDefinitionName(const OdString& name);
  void setDefinition(const OdDgSharedCellDefinition& definition);
  OdDgSharedCellDefinitionPtr findDefinition() const;  // may be null
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  const OdGeMatrix3d& getTransformation() const { return transformation_; }  // without the origin
  void setTransformation(const OdGeMatrix3d& m);
  OdGeMatrix3d getPlacement() const;  // both, for the elements of the definition as they are

  // What the reference sets for all elements. Elements by cell take its symbology in any case.
  ODDG_BIT(LevelOverride, flags_, 0x1)
  ODDG_BIT(OverrideFlagBit1, flags_, 0x2)
  ODDG_BIT(ClassOverride, flags_, 0x4)
  ODDG_BIT(ColorOverride, flags_, 0x8)
  ODDG_BIT(WeightOverride, flags_, 0x10)
  ODDG_BIT(StyleOverride, flags_, 0x20)
  ODDG_BIT(OverrideFlagBit6, flags_, 0x40)
  void applyOverridesTo(OdDgGraphicsElement& copy) const;  // of one of the definition's elements
  void setClassMap(uint16_t map) { classMap_ = map; }

  bool getClipBoundary(OdGiClipBoundary& boundary) const;
  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;  // into one cell
  OdDgElementPtr convertTo(bool is3d) const override;                     // always a new cell
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;

 private:
  void drawDefinition(OdGiCommonDraw& draw, const OdGeMatrix3d& placement) const;

  uint32_t word_ = 0;  // carried
  uint16_t flags_ = 0, classMap_ = 1;
  OdGeExtents3d range_;
  OdGeMatrix3d transformation_;
  OdGePoint3d origin_;
  mutable OdDgElementId definition_;  // as last found
};
using OdDgSharedCellReferencePtr = OdSmartPtr<OdDgSharedCellReference>;

// A bit for each element class that is found in an element, at any depth.
uint16_t classMapOf(const OdDgGraphicsElement& element);
