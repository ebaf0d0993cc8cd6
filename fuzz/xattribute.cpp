// A handler id and the payload of an XAttribute: read, written anew, and read once more.
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"
#include "tests/support/dgn.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  try {
    OdByteReader in(data, size);
    XAttributeSetEntry entry;
    entry.handlerId = in.u32();
    for (size_t i = 4; i < size; ++i) entry.payload.append(data[i]);
    const OdDgXAttributePtr object = XAttributeClassMap::createXAttribute(entry, nullptr);
    if (const auto item = OdDgItemTypeXAttribute::cast(object.get()))
      itemTypeInstanceFromXAttribute(*item);
    OdByteWriter out;
    object->writeData(out);
    object->readData(OdByteReader(out.bytes), nullptr);
  } catch (const OdError&) {
  }
  return 0;
}
