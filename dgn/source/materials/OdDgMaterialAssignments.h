// Beside a design there may be a file of the same name with the ending ".mat". It tells the
// palettes that the design uses, the materials of its levels, for each colour of their elements,
// and the pictures around it.
#pragma once

#include "kit/runtime/OdString.h"

class OdDgDatabase;

// Does nothing for a design without such a file, except that it takes in the palettes that the host
// services name.
void loadMaterialAssignments(OdDgDatabase& database);
// The file itself: beside the design or in one of the host services' folders; else empty.
OdString findMaterialFile(OdDgDatabase& database, const OdString& name);
