// The two compressions of DWG sections, both of the LZ77 family: one for the files of 2004, 2010
// and later, another for those of 2007.
#pragma once

#include "kit/runtime/OdBytes.h"

// Unpacks into exactly the bytes [out, out + size); what the packed data leaves open is zero.
// Raises eDwgObjectImproperlyRead for data that point outside, eEndOfFile where they end early.
void odDwgUnpack18(const OdByteReader& packed, uint8_t* out, uint64_t size);
void odDwgUnpack21(const OdByteReader& packed, uint8_t* out, uint64_t size);

// Needs at least four bytes.
std::vector<uint8_t> odDwgPack18(const uint8_t* data, size_t size);
std::vector<uint8_t> odDwgPack21(const uint8_t* data, size_t size);
