// Reading and writing whole DXF files.
#pragma once

#include <string_view>

#include "kit/database/OdDbFields.h"

class OdDbDatabase;
class OdStreamBuf;

// Text and binary. Objects that are damaged cost only themselves and a message each.
void dxfRead(OdDbDatabase& database, const char* data, size_t size);

// The same file in its binary form, which writeFile doesn't choose.
void dxfWriteBinary(OdDbDatabase& database, OdStreamBuf* stream, OdDb::DwgVersion version);

// Register DXF, and DXB with it, with the drawing database.
void dxfInitialize();
void dxbInitialize();

// --- what reading and writing share

constexpr std::pair<std::string_view, OdDb::DwgVersion> kDxfVersions[] = {
    {"AC1002", OdDb::kR2_5},  {"AC1003", OdDb::kR2_6},  {"AC1004", OdDb::kR9},
    {"AC1006", OdDb::kR10},   {"AC1009", OdDb::kR12},   {"AC1012", OdDb::kR13},
    {"AC1014", OdDb::kR14},   {"AC1015", OdDb::kR2000}, {"AC1018", OdDb::kR2004},
    {"AC1021", OdDb::kR2007}, {"AC1024", OdDb::kR2010}, {"AC1027", OdDb::kR2013},
    {"AC1032", OdDb::kR2018}};

// In the order in which they are written.
constexpr OdDbFields::Table kDxfTables[] = {
    OdDbFields::kViewports,  OdDbFields::kLinetypes, OdDbFields::kLayers,
    OdDbFields::kTextStyles, OdDbFields::kViews,     OdDbFields::kUcs,
    OdDbFields::kRegApps,    OdDbFields::kDimStyles, OdDbFields::kBlocks};
