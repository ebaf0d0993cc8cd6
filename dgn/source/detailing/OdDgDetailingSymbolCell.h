// A cell of either form that is a symbol of some kind: it hands on to the symbol whatever concerns
// it. To others it shows neither its name nor its elements.
#pragma once

#include <QScopedValueRollback>

#include "dgn/source/detailing/OdDgDetailingSymbol.h"

// Gives access to the symbol from a cell whose kind isn't known. Each form needs its own class,
// because the cells of the two forms have different bases.
class OdDgDetailingSymbolCellHeader2d : public OdDgCellHeader2d {
  ODRX_DECLARE(OdDgDetailingSymbolCellHeader2d, OdDgCellHeader2d)
  virtual OdDgDetailingSymbol& getDetailingSymbol() = 0;
};
class OdDgDetailingSymbolCellHeader3d : public OdDgCellHeader3d {
  ODRX_DECLARE(OdDgDetailingSymbolCellHeader3d, OdDgCellHeader3d)
  virtual OdDgDetailingSymbol& getDetailingSymbol() = 0;
};

// Joins the element and the symbol in one object: Cell's virtual functions pass on to Kind, and
// Kind reaches the element through cell(). Calls written as Cell:: go to the base, where a plain
// call would come back to the override here.
template <class Cell, class Kind>
class OdDgDetailingSymbolCell : public Cell, public Kind {
 public:
  // Access to the elements is off by default; withElements turns it on for as long as the cell's
  // own work needs it.
  OdDgDetailingSymbolCell() { this->hasChildAccess_ = false; }
  OdDgDetailingSymbol& getDetailingSymbol() override { return *this; }
  int getSpecialSubType() const override { return -1; }
  // Just watches the texts. Nothing is laid out, so the geometry of the file stays.
  void onLoaded() override { this->attachTextReactors(); }

  // A copy shows what its original shows, until it is changed.
  void remapXAttributeIds(OdDgIdMapping& mapping) override {
    // The base must remap first, since the symbol then reads its links and values back from those
    // XAttributes.
    Cell::remapXAttributeIds(mapping);
    this->reloadSymbolData();
  }

  double getAnnotationScale() const override { return Kind::getAnnotationScale(); }
  void setAnnotationScale(double scale) override { Kind::setAnnotationScale(scale); }

  // Moves the whole symbol, except for what it points with.
  void setOrigin(const OdGePoint3d& origin) override { this->moveOrigin(origin); }
  // The matrix is passed along with the change because place judges by it whether the layout still
  // fits.
  void setTransformation(const OdGeMatrix3d& m, bool transformComponents = true) override {
    this->place([&] { Cell::setTransformation(m, transformComponents); }, m);
  }
  OdResult transformWithAttachments(const OdGeMatrix3d& m) override {
    return this->transformSymbol(m);
  }

  // Texts take its class and level, and keep their colour and weight.
  using Part = OdDgGraphicsElement;
  void setColorIndex(uint32_t index) override {
    const auto ofPart = [=](Part& part) {
      // Closed parts take the colour as their fill too. An ellipse is left out, as it stands for a
      // circle, which an arc would draw without fill.
      part.setColorIndex(index);
      if (part.isClosedType() && part.getElementType() != OdDgType::kEllipse)
        part.setFillColorLinkage(index);
    };
    this->changeSymbology([&] { Cell::setColorIndex(index); }, ofPart, false);
  }
  void setLineWeight(uint32_t weight) override {
    this->changeSymbology([&] { Cell::setLineWeight(weight); },
                          [=](Part& part) { part.setLineWeight(weight); }, false);
  }
  void setElementClass(int value) override {
    this->changeSymbology([&] { Cell::setElementClass(value); },
                          [=](Part& part) { part.setElementClass(value); }, true);
  }
  void setLevelEntryId(uint32_t level) override {
    this->changeSymbology([&] { Cell::setLevelEntryId(level); }, [](Part&) {}, true);
  }

  // Drawing, measuring and exploding go through withElements, so none of them meets an outdated
  // layout.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override {
    return withElements([&] { return Cell::worldDrawOwn(draw); });
  }
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override {
    return withElements([&] { return Cell::getGeomExtentsInPlaneOwn(view, extents); });
  }
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override {
    return withElements([&] { return Cell::explodeOwn(into); });
  }

 protected:
  // The const is cast away so that reading functions can bring a due layout about.
  OdDgCellHeader& cell() const override { return const_cast<OdDgDetailingSymbolCell&>(*this); }
  void attachedDataLoaded() override { this->reloadSymbolData(); }
  // Links and values must be in the XAttributes before the base prepares the record from the cell.
  void prepareRecordOwn(OdDgFiler::Kind kind) override {
    this->writeSymbolXAttributes();
    Cell::prepareRecordOwn(kind);
  }
  void onOwnerChanged(OdDgElement& owner) override {
    Cell::onOwnerChanged(owner);
    this->attachTextReactors();
  }
  void scaleOwn(double factor) override {
    // Comes before the base scales the elements, because it first finishes a layout that is due,
    // in the old units.
    this->scaleDetailRadius(factor);
    Cell::scaleOwn(factor);
  }

 private:
  // Lays out first, then opens the elements to the work. The former access returns when the work
  // ends, also by an exception.
  template <class Work>
  auto withElements(Work work) const {
    this->rebuildGeometry();
    const QScopedValueRollback<bool> open(this->hasChildAccess_, true);
    return work();
  }
};

// clang-format off
#define ODDG_DETAILING_SYMBOL_AS(Kind, form, subType)                                            \
  class Kind##form : public OdDgDetailingSymbolCell<OdDgDetailingSymbolCellHeader##form, Kind> { \
    ODDG_ELEMENT(Kind##form, OdDgDetailingSymbolCellHeader##form, OdDgType::kCell, subType)      \
  };
// Makes both forms of a kind; the 3d one takes the next number, so 4 stands for 4 and 5. The
// numbers given to two kinds must therefore lie at least two apart.
#define ODDG_DETAILING_SYMBOL(Kind, subType)  \
  ODDG_DETAILING_SYMBOL_AS(Kind, 2d, subType) \
  ODDG_DETAILING_SYMBOL_AS(Kind, 3d, (subType) + 1)
// clang-format on
