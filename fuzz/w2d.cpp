/*
 * Reads the input as a W2D stream, object by object, while handlers add the bounds of drawables to
 * one box and apply each object's default.
 */
#include "kit/dwf/DWFStream.h"
#include "kit/dwf/W2dFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  DWFBufferInputStream stream({data, data + size});
  WT_File file(stream);
  WT_Logical_Box all;
  for (int id = 0; id < int(WT_ID::Layer); ++id)
    file.onAny(WT_ID(id), [&](const WT_Object& o) {
      if (auto* drawable = dynamic_cast<const WT_Drawable*>(&o)) all.add(drawable->bounds());
      file.applyDefault(o);
    });
  while (file.processNext()) {
  }
  return 0;
}
