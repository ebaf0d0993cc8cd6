/*
 * Reads and writes a record of fixed size, 4 + 4 + 5 * 4 = 28 bytes, and rejects other versions
 * and tags.
 */
#include "dgn/source/elements/linkages/OdDgNoteLinkage.h"

ODRX_DEFINE(OdDgNoteLinkage)

void OdDgNoteLinkage::fields(OdDgFiler& f) {
  if (f.reading() && f.left() != 28) throw OdError(eInvalidInput);
  uint32_t version = 4;
  char tag[4] = {'N', 'o', 't', 'e'};
  f.u32(version);
  f.bytes(tag, 4);
  if (version != 4 || std::memcmp(tag, "Note", 4)) throw OdError(eInvalidInput);
  for (uint32_t& word : carried_) f.u32(word);
}
