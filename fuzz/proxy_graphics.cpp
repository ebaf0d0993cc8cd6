// Stored pictures of unknown entities.
#include "kit/graphics/OdGiProxyGraphics.h"

namespace {

// Gives the player plain base objects to draw into and no context. The members are mutable because
// const accessors hand out references that can be changed.
class Nowhere : public OdGiWorldDraw {
 public:
  OdGiSubEntityTraits& subEntityTraits() const override { return traits_; }
  OdGiGeometry& geometry() const override { return geometry_; }
  OdGiContext* context() const override { return nullptr; }

 private:
  mutable OdStaticRxObject<OdGiSubEntityTraits> traits_;
  mutable OdStaticRxObject<OdGiGeometry> geometry_;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  OdStaticRxObject<Nowhere> draw;
  odgiPlayProxyGraphics(OdByteReader(data, size), draw);
  return 0;
}
