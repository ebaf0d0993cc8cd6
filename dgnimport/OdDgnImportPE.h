// What becomes of an element in a drawing. Each kind of element has its converter; what has none,
// and what a converter fails at, is drawn and arrives as the lines that it shows.
//
//   class OdDgnArcImportPE : public OdDgnImportPE {
//     void convertElement(const OdDgElement& e, OdDbBlockTableRecord& owner) const override {
//       const auto arc = odNew<OdDbArc>();
//       …
//       appendImportedEntity(static_cast<const OdDgArc&>(e), arc, owner);
//     }
//   };
//   void attachDgnCurvesImport(OdDgnImportPEs& all) { all.attach<OdDgArc, OdDgnArcImportPE>(); }
//
// and a row for each such function in converters.def.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

class OdDgnImportPE : public OdRxObject {
  ODRX_DECLARE(OdDgnImportPE, OdRxObject)

  // Puts what the element becomes into a block, unless it isn't to be seen. Raises no errors: what
  // is lost is told in the drawing's messages.
  static void importElement(const OdDgElement& element, OdDbBlockTableRecord& owner);

  // Where an image among the control elements of a model lies: below all else (negative) or above
  // it, the lowest first. None for other control elements.
  static std::optional<int> drawingOrder(const OdDgElement& element);

 protected:
  virtual bool allowImportElement(const OdDgElement& element) const;
  virtual void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const;
  virtual std::optional<int> getDrawingOrder(const OdDgElement&) const { return std::nullopt; }
};

// In the units of the drawing.
double lengthOfUorAt(const OdDgElement& element);

// What a person calls it.
OdString kindOfElement(const OdDgElement& element);

// The converters, attached to the classes of elements for as long as this lives. Inside of another
// one it does nothing.
class OdDgnImportPEs {
 public:
  OdDgnImportPEs();
  ~OdDgnImportPEs();
  OdDgnImportPEs(const OdDgnImportPEs&) = delete;

  template <class Element, class Converter>
  void attach() {
    attach(Element::rxClass(), odNew<Converter>());
  }

 private:
  void attach(OdRxClass* elements, const OdRxObjectPtr& converter);
  std::vector<OdRxClass*> attached_;
};

}  // namespace TD_DGN_IMPORT
