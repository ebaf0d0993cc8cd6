// A flat model, and the elements that drawing it asks for.
#pragma once

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/newDesign.h"

using Ids = std::vector<OdDgElementId>;

struct FlatModel : NewDesign {
  // Held open for writing as long as the fixture lives, so tests can add elements and draw through
  // the same pointer.
  OdDgModelPtr model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  FlatModel() { model->set3dFlag(false); }

  template <class T = OdDgLine2d>
  static OdSmartPtr<T> make(int priority = 0) {
    const auto element = T::createObject();
    element->setDisplayPriority(priority);
    return element;
  }
  template <class T = OdDgLine2d>
  OdDgElementId add(int priority = 0) {
    return model->addElement(make<T>(priority));
  }

  // Goes into none of them.
  struct Asked : OdGiGeometrySimplifier {
    std::vector<const OdDgElement*> elements;
    std::function<void(const OdDgElement&)> atEach;
    void draw(const OdGiDrawable* drawable) override {
      const auto* element = static_cast<const OdDgElement*>(drawable);
      // Runs before the element is recorded, so an element whose callback throws is missing from
      // the list.
      if (atEach) atEach(*element);
      elements.push_back(element);
    }
    void polylineOut(int, const OdGePoint3d*) override {}
  };
  // Draws the model into a recorder and returns the ids in the order asked for. The ids are read
  // only after the drawing has ended, so the drawn elements have to live until then, even those
  // made just for it. The context may be null.
  Ids order(OdGiContext* context, std::function<void(const OdDgElement&)> atEach = {}) const {
    Asked asked;
    asked.atEach = std::move(atEach);
    OdGiBaseVectorizer(asked, context).draw(*model);
    Ids ids;
    for (const OdDgElement* element : asked.elements) ids.push_back(element->elementId());
    return ids;
  }
  // Uses a fresh context for the fixture's database, so nothing set on another context carries
  // over.
  Ids order() const {
    OdGiContextForDgDatabase context(database);
    return order(&context);
  }
};
