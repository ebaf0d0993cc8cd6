// How the geometry that follows is drawn.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/graphics/OdCmColor.h"
#include "kit/runtime/OdRxObject.h"

class OdGiContext;

// The address behind an object's id (OdDbObjectId::stub() or that of a DGN element id): layers,
// line types and materials may belong to either kind of drawing.
using OdGiId = const void*;

enum OdGiFillType { kOdGiFillAlways = 1, kOdGiFillNever = 2 };

struct OdGiTraits {
  OdGiId layer = nullptr;
  OdCmColor color;
  OdCmColor secondaryColor;  // of gradients, and of fills drawn with kFillInSecondaryColor
  OdGiId linetype = nullptr;
  double linetypeScale = 1;
  OdRxObjectPtr lineStyleModifiers;  // what a DGN line style needs besides
  int lineWeight = 0;                // 1/100 mm; -1 by layer, -2 by block
  OdGiFillType fillType = kOdGiFillNever;
  uint32_t transparency =
      0;  // method in the top byte (0 by layer, 1 by block, 2 by alpha), alpha in the lowest
  double thickness = 0;
  OdGiId material = nullptr;
  OdRxObjectPtr mapper;
  OdGiId visualStyle = nullptr;
  OdGiId plotStyle = nullptr;
  intptr_t selectionMarker = -1;
  int shadowFlags = 0;

  enum DrawFlag {
    kGradientShell = 0x10,
    kFillInSecondaryColor = 0x8000,
    kOneLinetypeForPolyline = 0x400000  // the pattern runs on over the vertices
  };
  uint32_t drawFlags = 0;
};

// The current traits of a drawing in progress:
//   OdGiSavedTraits saved(traits);
//   traits.set(&OdGiTraits::lineWeight, 25);
class OdGiSubEntityTraits : public OdRxObject {
  ODRX_DECLARE(OdGiSubEntityTraits, OdRxObject)
  explicit OdGiSubEntityTraits(OdGiContext* context = nullptr) : context_(context) {}

  const OdGiTraits& get() const { return traits_; }
  template <class T, class V>
  void set(T OdGiTraits::*trait, const V& value) {
    traits_.*trait = value;
    onTraitsChanged();
  }
  void setAll(const OdGiTraits& traits) {
    traits_ = traits;
    onTraitsChanged();
  }
  OdGiContext* context() const { return context_; }  // that resolves the symbology; may be null

 protected:
  virtual void onTraitsChanged() {}

 private:
  OdGiTraits traits_;
  OdGiContext* context_;
};

// Puts the traits back at the end of the scope.
class OdGiSavedTraits {
 public:
  explicit OdGiSavedTraits(OdGiSubEntityTraits& traits) : traits_(traits), before_(traits.get()) {}
  ~OdGiSavedTraits() { traits_.setAll(before_); }
  OdGiSavedTraits(const OdGiSavedTraits&) = delete;

 private:
  OdGiSubEntityTraits& traits_;
  const OdGiTraits before_;
};
