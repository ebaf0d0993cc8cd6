// Title texts, and markers that lead from one drawing to another: cells whose settings lie in
// XAttributes. What is seen of them are the cell's elements.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"

class OdDgDetailingSymbol {
 public:
  enum DetailingSymbolType {
    kSectionMarker = 1,
    kTitleText = 2,
    kArrowMarker = 3,
    kDetailMarker = 4
  };
  virtual ~OdDgDetailingSymbol() = default;
  virtual DetailingSymbolType getDetailingSymbolType() const = 0;

  // As the cell's XAttributes tell.
  double getSizeFactor() const;
  double getDetailRadius() const { return view()->getViewValue3(); }
  bool isFlipped() const { return view()->getViewFlag7(); }
  bool getUseAnnotationScale() const { return view()->getViewFlag6(); }
  double getAnnotationScale() const { return view()->getViewValue1(); }

 protected:
  virtual const OdDgCellHeader& cell() const = 0;

 private:
  OdSmartPtr<OdDgDetailingSymbolXAttribute> view() const;
};

class OdDgDetailingSymbolCellHeader2d : public OdDgCellHeader2d, public OdDgDetailingSymbol {
  ODRX_DECLARE(OdDgDetailingSymbolCellHeader2d, OdDgCellHeader2d)
  using OdDgDetailingSymbol::getAnnotationScale;  // not that of annotation cells
 protected:
  const OdDgCellHeader& cell() const override { return *this; }
};
class OdDgDetailingSymbolCellHeader3d : public OdDgCellHeader3d, public OdDgDetailingSymbol {
  ODRX_DECLARE(OdDgDetailingSymbolCellHeader3d, OdDgCellHeader3d)
  using OdDgDetailingSymbol::getAnnotationScale;  // not that of annotation cells
 protected:
  const OdDgCellHeader& cell() const override { return *this; }
};

#define ODDG_DETAILING_SYMBOL_AS(Class, Parent, subType, type)                   \
  class Class : public Parent {                                                  \
    ODDG_ELEMENT(Class, Parent, OdDgType::kCell, subType)                        \
    DetailingSymbolType getDetailingSymbolType() const override { return type; } \
  };
#define ODDG_DETAILING_SYMBOL(Class, subType, type)                                   \
  ODDG_DETAILING_SYMBOL_AS(Class##2d, OdDgDetailingSymbolCellHeader2d, subType, type) \
  ODDG_DETAILING_SYMBOL_AS(Class##3d, OdDgDetailingSymbolCellHeader3d, (subType) + 1, type)
ODDG_DETAILING_SYMBOL(OdDgTitleText, OdDgKind::kTitleText2d, kTitleText)
ODDG_DETAILING_SYMBOL(OdDgSectionMarker, OdDgKind::kSectionMarker2d, kSectionMarker)
ODDG_DETAILING_SYMBOL(OdDgArrowMarker, OdDgKind::kArrowMarker2d, kArrowMarker)
ODDG_DETAILING_SYMBOL(OdDgDetailMarker, OdDgKind::kDetailMarker2d, kDetailMarker)
#undef ODDG_DETAILING_SYMBOL
#undef ODDG_DETAILING_SYMBOL_AS
