#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"

ODRX_DEFINE(OdDgPrototypeElementTable)
ODRX_DEFINE(OdDgTablePrototypeElement)

void registerDgTablePrototypes() {
  registerDgElement<OdDgTablePrototypeElement>("OdDgTablePrototypeElement");
}

// The first of its records that describes a schema tells number and name.
void OdDgTablePrototypeElement::attachedDataLoaded() {
  constexpr uint32_t kRecords = 0xECDA0000;
  constexpr uint64_t kFields = 21, kIndex = 25, kNameEnds = 37;
  for (const OdDgXAttributePtr& x : getXAttributes(kRecords)) {
    OdByteWriter bytes;
    x->writeData(bytes);
    const OdByteReader record(bytes.bytes);
    if (record.size() < kNameEnds + 8 || record.slice(0, 4).u32()) continue;
    OdByteReader ends = record.slice(kNameEnds, 8);
    const uint64_t from = kFields + ends.u32(), to = kFields + ends.u32();
    if (from > to || to > record.size()) continue;
    schemaIndex_ = uint16_t(record.slice(kIndex, 4).u32());
    OdDgFiler(record.slice(from, to - from)).text(schemaName_, int(to - from) / 2);
    return;
  }
}
