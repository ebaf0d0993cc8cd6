// The XAttributes of a terrain, each a byte for its kind, two for its size, and its payload: read,
// drawn, and written anew.
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/terrain/OdDgTerrain.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"

struct QuietServices : OdDgHostAppServices {
  void warning(const OdString&) override {}
};

static OdDgXAttributeSet read(OdByteReader in) {
  // The low byte is zero, so that the kind from the input can fill it: kind 2 gives 0x58EC0102.
  constexpr uint32_t kTerrainHandlers = 0x58EC0100;
  OdDgXAttributeSet set;
  while (in.left() >= 3) {
    XAttributeSetEntry entry;
    entry.handlerId = kTerrainHandlers | in.u8();
    // The payload loop below also stops at the end of the input, so a size that is too large gives
    // a shorter payload, not an error.
    const uint16_t size = in.u16();
    while (in.left() && entry.payload.size() < size) entry.payload.append(in.u8());
    set.addEntry(entry);
  }
  return set;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  static OdStaticRxObject<QuietServices> services;
  try {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->setHostAppServices(&services);
    database->initializeNewDatabase(true);
    const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    const auto control = OdDgTerrainControlElement::createObject();
    const auto terrain = OdDgTerrain::createObject();
    // Both elements join the model before anything is loaded, and the terrain is linked to its
    // control element by the id read further down.
    model->addElement(terrain);
    model->addElement(control);
    const OdDgXAttributeSet set = read(OdByteReader(data, size));
    // Both elements get the same set, so one input can feed either of them.
    control->loadXAttributes(set);
    terrain->loadXAttributes(set);
    terrain->setTerrainControlElementId(control->elementId());
    // Types count from 1, so the last one is included. All are switched on to let the drawing
    // below reach each kind of display.
    for (uint32_t type = 1; type <= OdDgTerrainOptions::kTypeCount; ++type)
      terrain->getOptions(type)->setOnFlag(true);

    OdGiGeometrySimplifier sink;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer(sink, &context).draw(*terrain);
    // Edits come after the drawing, so that it shows the terrain as loaded.
    control->removeTriangle(0);
    control->addFeature({});
    control->clone();
    terrain->clone();
  } catch (const OdError&) {
  }
  return 0;
}
