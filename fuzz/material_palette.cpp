// Damaged and hostile material palettes: what can be read of them is written, as a palette and as
// the XML that designs keep, and read again.
#include "dgn/source/db/OdDgnModule.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "kit/graphics/OdGiModule.h"
#include "kit/runtime/OdRxSystemServices.h"

static bool start() {
  odInitialize();
  odrxAddStaticModules(kOdGiModules);
  odrxAddStaticModules(kOdDgnModules);
  return odrxLoadModule("DA_Da");
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const bool started = start();
  const auto materials =
      readMaterialPalette(QByteArray(reinterpret_cast<const char*>(data), int(size)));
  const QByteArray written = writeMaterialPalette(materials);
  if (readMaterialPalette(written).size() != materials.size()) __builtin_trap();
  for (const auto& material : materials) {
    OdDgMaterialParameters again;
    readMaterialXml(writeMaterialXml(material->parameters()), again);
  }
  return !started;
}
