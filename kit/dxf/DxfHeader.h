// The header of DXF files. Both directions walk the rows of odDbHeaderVars().
#pragma once

#include <vector>

#include "kit/dxf/DxfFieldReader.h"
#include "kit/dxf/DxfFieldWriter.h"

// Takes the variables from the header's groups: first all but references, then, when the tables
// that they name are there, the references.
void dxfReadHeader(DxfFieldReader& in, const std::vector<DxfGroup>& header, bool references);

// The variables from the section's begin to its end.
void dxfWriteHeader(DxfFieldWriter& out);
