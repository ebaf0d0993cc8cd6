/*
 * Parses arbitrary bytes as a compound file and traps when its streams outgrow the input or a
 * saved copy fails to parse with the same entry count.
 */
#include "dgn/source/io/storage/SstgFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  SstgFile file;
  if (file.parse({data, data + size}) != kSstgOk) return 0;
  uint64_t total = 0;
  for (uint32_t i = 1; i < file.count(); ++i)
    if (const std::vector<uint8_t>* bytes = file.read(i)) total += bytes->size();
  if (total > size) __builtin_trap();  // streams never share sectors
  OdMemoryStream out;
  file.save(out);
  SstgFile again;
  if (again.parse(out.bytes()) != kSstgOk || again.count() != file.count()) __builtin_trap();
  return 0;
}
