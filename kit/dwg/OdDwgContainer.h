// The three containers of DWG sections.
#pragma once

#include "kit/dwg/OdDwgFile.h"

// What finds the sections is damaged; they were found otherwise.
constexpr const char* kDwgContentsDamaged = "The table of contents of the file is damaged";

// R13 to 2000: sections stand openly in the file, found by a few locators.
void odReadDwgContainer15(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults);
std::vector<uint8_t> odWriteDwgContainer15(const OdDwgFile& file);

// 2004, 2010 and later: sections are cut into packed pages.
void odReadDwgContainer18(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults);
std::vector<uint8_t> odWriteDwgContainer18(const OdDwgFile& file);

// 2007: packed pages within an error-correcting code.
void odReadDwgContainer21(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults);
std::vector<uint8_t> odWriteDwgContainer21(const OdDwgFile& file);

// How the paged containers keep each section, in the order of the pages in a file.
struct OdDwgSectionKind {
  const char* name;
  uint32_t id;    // since 2004
  bool packed;    // if not, the section is a single open page
  uint32_t unit;  // to whose multiple an open section is filled up
  uint32_t encryption;
  uint32_t hash;      // of the name, in 2007
  uint32_t pageSize;  // of a packed section in 2007; 0: 2007 doesn't have it
};
constexpr OdDwgSectionKind kDwgSectionKinds[] = {
    {OdDwgSection::kSummaryInfo, 9, false, 0x80, 0, 0x717A060F, 0},
    {OdDwgSection::kPreview, 10, false, 0x400, 0, 0x40AA0473, 0},
    {OdDwgSection::kAppInfo, 11, false, 0x80, 0, 0x3FA0043E, 0},
    {OdDwgSection::kAppInfoHistory, 12, false, 0x80, 0, 0x96DE0737, 0},
    {OdDwgSection::kFileDepList, 14, false, 0x80, 2, 0x6C4205CA, 0},
    {OdDwgSection::kAcDs, 13, true, 0, 0, 0, 0},
    {OdDwgSection::kRevHistory, 8, true, 0, 0, 0x60A205B3, 0x1000},
    {OdDwgSection::kObjects, 7, true, 0, 0, 0x674C05A9, 0xF800},
    {OdDwgSection::kObjFreeSpace, 6, true, 0, 0, 0x77E2061F, 0xF800},
    {OdDwgSection::kTemplate, 5, true, 0, 0, 0x4A1404CE, 0x400},
    {OdDwgSection::kHandles, 4, true, 0, 0, 0x3F6E0450, 0xF800},
    {OdDwgSection::kClasses, 3, true, 0, 0, 0x3F54045F, 0xF800},
    {OdDwgSection::kAuxHeader, 2, true, 0, 0, 0x54F0050A, 0x800},
    {OdDwgSection::kHeader, 1, true, 0, 0, 0x32B803D9, 0x800}};

// The plain start of a paged file, 0x80 bytes; places are those of the sections' data in the file.
std::vector<uint8_t> odWriteDwgFileStart(const OdDwgFile& file,
                                         const std::map<std::string, uint32_t>& places);

// The pictures of a preview are found by their place in the file: moves them along with the
// section, which is to stand there.
std::vector<uint8_t> odPlaceDwgPreview(const OdByteReader& section, uint64_t at);
