// Packs DWF packages for the tests.
#pragma once

#include <zip.h>

#include <string>
#include <vector>

// A file of the package. The content may hold any bytes, zeros included, as its length is passed
// on.
struct PackagePart {
  std::string name, content;
};

// With a password, every part is encrypted with it.
inline std::vector<uint8_t> packDwf(const std::vector<PackagePart>& parts,
                                    const char* password = nullptr,
                                    std::string head = "(DWF V06.00)") {
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* out = zip_source_buffer_create(nullptr, 0, 0, &error);
  // Opening the archive hands the source over to it, and zip_close would free it; the additional
  // reference keeps it for reading the result back.
  zip_source_keep(out);
  zip_t* zip = zip_open_from_source(out, ZIP_CREATE | ZIP_TRUNCATE, &error);
  for (const PackagePart& p : parts) {
    const zip_int64_t i = zip_file_add(
        zip, p.name.c_str(), zip_source_buffer(zip, p.content.data(), p.content.size(), 0), 0);
    zip_set_file_compression(zip, zip_uint64_t(i), ZIP_CM_DEFLATE, 1);
    if (password) zip_file_set_encryption(zip, zip_uint64_t(i), ZIP_EM_TRAD_PKWARE, password);
  }
  // Only now are the parts packed. Their sources point into the strings of the caller without a
  // copy, so parts must live until here.
  zip_close(zip);
  zip_source_open(out);
  zip_source_seek(out, 0, SEEK_END);
  std::vector<uint8_t> archive(size_t(zip_source_tell(out)));
  zip_source_seek(out, 0, SEEK_SET);
  zip_source_read(out, archive.data(), archive.size());
  zip_source_close(out);
  zip_source_free(out);
  // Put in front afterwards, so the offsets in the ZIP directory don't count it.
  archive.insert(archive.begin(), head.begin(), head.end());
  return archive;
}
