// Lets a vectorizer draw the lines of a drawing, in their line types:
//
//   OdGiContextForDbDatabase context;
//   OdGiBaseVectorizer(sink, &context).draw(*context.openDrawable(entityId.stub()));
#pragma once

#include "kit/graphics/OdGiDrawable.h"

class OdGiContextForDbDatabase : public OdGiContext {
 public:
  // Of a line type, an entity or a block; null for other objects.
  OdGiDrawablePtr openDrawable(OdGiId id) override;
};
