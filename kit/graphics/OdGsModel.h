// What a graphics system that shows a drawing keeps of it. Ours draws without one; a host that has
// one gives its objects their nodes.
#pragma once

#include "kit/graphics/OdGiDrawable.h"
#include "kit/runtime/OdRxModule.h"

// One object on the way from the outermost container to what is meant.
struct OdGiPathStep {
  OdGiId id = nullptr;
  const OdGiDrawable* drawable = nullptr;  // of an object that isn't in a drawing
  int64_t marker = 0;                      // a part of the object; 0: all of it
};
using OdGiPath = std::vector<OdGiPathStep>;

class OdGsModel : public OdRxObject {
  ODRX_DECLARE(OdGsModel, OdRxObject)
  virtual void highlight(const OdGiPath& path, bool on) {}
  virtual void onAdded(const OdGiDrawable& drawable, OdGiId parent) {}
  virtual void onModified(const OdGiDrawable& drawable, OdGiId parent) {}
  virtual void onErased(const OdGiDrawable& drawable, OdGiId parent) {}
  virtual void onUnerased(const OdGiDrawable& drawable, OdGiId parent) {}
};

class OdGsDevice;

// The module that a host's graphics system comes in.
class OdGsModule : public OdRxModule {
  ODRX_DECLARE(OdGsModule, OdRxModule)
  virtual OdSmartPtr<OdGsDevice> createDevice();
};

// What it keeps of one object, for as long as the object lives.
class OdGsNode {
 public:
  virtual OdGsModel& model() const = 0;
  virtual void drawableGoes() = 0;

 protected:
  ~OdGsNode() = default;
};
