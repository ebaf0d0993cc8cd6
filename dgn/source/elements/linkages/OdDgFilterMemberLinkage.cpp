/*
 * Reads and writes a filter member: fixed values first, then the byte sizes of two texts, then
 * their bytes.
 */
#include "dgn/source/elements/linkages/OdDgFilterMemberLinkage.h"

ODRX_DEFINE(OdDgFilterMemberLinkage)

void OdDgFilterMemberLinkage::fields(OdDgFiler& f) {
  f.u32(memberId_);
  f.i16(memberType_);
  uint16_t reserved = 0;
  f.u16(reserved);
  std::vector<uint8_t> name, second;
  if (!f.reading()) {
    name = encodeDgnTextBytes(memberName_);
    second = encodeDgnTextBytes(secondString_);
  }
  uint64_t nameSize = name.size(), secondSize = second.size(), total = nameSize + secondSize;
  f.u32(nameSize);
  f.u32(secondSize);
  // Worked out anew for writing; reading moves past it and relies on the two single sizes.
  f.u32(total);
  f.bytes(name, nameSize);
  f.bytes(second, secondSize);
  if (!f.reading()) return;
  memberName_ = decodeDgnTextBytes(name.data(), name.size());
  secondString_ = decodeDgnTextBytes(second.data(), second.size());
}
