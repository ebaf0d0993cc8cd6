// What all have in common that make new objects of what an element draws.
#pragma once

#include <optional>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

class OdDgExplodeSink : public OdGiGeometrySimplifier {
 protected:
  OdDgExplodeSink(OdDgDatabase* design, OdGiRegenType type) : context_(design) {
    vectorizer_.type = type;
    context_.marksTextFields = false;
    context_.hiddenLevelsDrawn = true;
  }

  // What depends on the view is drawn as seen from above.
  void drawWithTraitsSet(const OdGiDrawable& drawable);

  // Where a text comes to lie in the world, and how much larger it gets.
  struct TextPlace {
    OdGePoint3d position;
    OdGeVector3d normal;
    double rotation = 0, heightScale = 1, widthScale = 1;
  };
  std::optional<TextPlace> placeText(const OdGePoint3d& position, const OdGeVector3d& normal,
                                     const OdGeVector3d& direction) const;
  static OdString withoutTrailingSpace(OdString text);

  struct Vectorizer : OdGiBaseVectorizer {
    // Lines keep their style and aren't broken into dashes, whatever objects are told.
    Vectorizer(OdGiGeometrySimplifier& output, OdGiContext* context)
        : OdGiBaseVectorizer(output, context, kOdGiForExplode) {}
    OdGiRegenType type = kOdGiStandardDisplay;
    OdGiRegenType regenType() const override { return type; }
  };

  int depth_ = 0;
  OdGiContextForDgDatabase context_;
  Vectorizer vectorizer_{*this, &context_};
};
