// A group of elements under a name. The elements lie where they are to be seen; origin and
// transformation only tell how the group was placed.
#pragma once

#include "dgn/source/elements/OdDgTwoForms.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgModel;
struct OdGiClipBoundary;

class OdDgCellHeader : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgCellHeader, OdDgGraphicsElement)
  OdDgCellHeader();

  OdString getName() const { return hasChildAccess_ ? getStringLinkage(1) : OdString(); }
  void setName(const OdString& name) {
    if (hasChildAccess_ && canBeRenamed()) setStringLinkage(1, name);
  }
  OdGePoint3d getOrigin() const { return origin_; }
  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  virtual void setOrigin(const OdGePoint3d& origin) {
    prepareWrite();
    origin_ = origin;
  }
  const OdGeMatrix3d& getTransformation() const { return transformation_; }  // without the origin
  virtual void setTransformation(const OdGeMatrix3d& m, bool transformComponents = true);
  // Around the elements, in the cell's own coordinates. Found anew whenever the cell is saved.
  ODDG_VALUE(OdGePoint3d, RangeLow, range_.min)
  ODDG_VALUE(OdGePoint3d, RangeHigh, range_.max)
  void add(OdDgElement* element);
  OdDgElementIteratorPtr createIterator(bool = true, bool = true) const {
    return hasChildAccess_ ? createChildIterator() : nullptr;
  }
  uint32_t getFirstChildColorIndex() const;  // 0 without elements
  // Copies what a model shows, placed as the cell is. Its references to other models come along as
  // cells, without those in them. True when there was anything.
  bool fillFromModel(OdDgModel& model);

  // Its elements are one area with holes.
  bool isClosedElement() const override;
  bool hasClosedGeometry() const;  // and at least one hole

  // Annotation cells keep their size on paper.
  bool isAnnotationCell() const;
  void setAnnotationCell(bool on);
  virtual double getAnnotationScale() const;         // 1 for others
  virtual void setAnnotationScale(double newScale);  // of the elements too; only above 0

  // In the coordinates that the cell lies in; false when it isn't clipped.
  bool getClipBoundary(OdGiClipBoundary& boundary) const;
  // Solids are 3D cells with the body's bytes beside its edges.
  enum BRepType { kNoBRep = 0, kSmartSolid = 1, kSmartSurface = 2, kFeatureSolid = 3 };
  BRepType getBRepEntityType() const;
  static constexpr int kUnknownVersion = 0x7FFFFFFF;
  int getBRepVersion() const;  // 0 or 1
  // The bytes that lie in pieces among its components, and what they are.
  enum ContentKind { kOleContent = 1, kSolidContent = 2, kOtherContent = 0x7FFFFFFF };
  ContentKind getSpecialContentKind() const;
  std::vector<uint8_t> getSmartSolidData() const;
  size_t getSmartSolidDataSize() const;
  OdResult setSmartSolidData(const uint8_t* bytes, size_t size);  // eInvalidInput for null bytes

  uint16_t getClassMap() const;  // a bit for each class that is found in it
  int getSpecialSubType() const override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // eOk for an empty cell too
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  OdDgElementPtr convertTo(bool is3d) const override;
  bool getElementNormal(OdGeVector3d& normal) const override;

 protected:
  virtual bool canBeRenamed() const { return true; }
  bool isMereGroup() const override { return getBRepEntityType() == kNoBRep; }
  void markAsAnnotationCell();  // by which a file tells the class
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool is3dForm() const override { return is3dElement(); }

  // Off in cells that make their elements themselves: these have no name and no iterator, and take
  // nothing in.
  mutable bool hasChildAccess_ = true;

 private:
  static constexpr uint16_t kFeatureLinkage = 0x5229;
  OdGeExtents3d measure() const;
  void refreshSolidStore();
  void rescaleSmartSolidAfterClone(const OdDgIdMapping& mapping);
  bool drawAsRegion(OdGiWorldDraw& draw) const;

  uint16_t classMap_ = 1, flags_ = 0;
  OdGeExtents3d range_;
  OdGeMatrix3d transformation_;
  OdGePoint3d origin_;
};
using OdDgCellHeaderPtr = OdSmartPtr<OdDgCellHeader>;
ODDG_2D_AND_3D(OdDgCellHeader, OdDgType::kCell)

class OdDgAnnotationCellHeader2d : public OdDgCellHeader2d {
  ODDG_ELEMENT(OdDgAnnotationCellHeader2d, OdDgCellHeader2d, OdDgType::kCell,
               OdDgKind::kAnnotationCell2d)
  OdDgAnnotationCellHeader2d() { markAsAnnotationCell(); }
};
class OdDgAnnotationCellHeader3d : public OdDgCellHeader3d {
  ODDG_ELEMENT(OdDgAnnotationCellHeader3d, OdDgCellHeader3d, OdDgType::kCell,
               OdDgKind::kAnnotationCell3d)
  OdDgAnnotationCellHeader3d() { markAsAnnotationCell(); }
};

// 1 to 5 for the names of distant, point, spot, area and sky lights; else 0.
int lightTypeFromCellName(const OdDgCellHeader& cell);

// The clip boundary that an element's linkage tells, whose lengths are in `unit`s, placed as the
// element is.
bool getLinkedClipBoundary(const OdDgElement& element, double unit, const OdGeMatrix3d& placement,
                           OdGiClipBoundary& boundary);
