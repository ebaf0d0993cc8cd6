// The arrowheads that all drawings know by name, as blocks: the tip lies at the origin, the line
// comes from the left, and the length is 1.
#pragma once

#include "kit/database/OdDbObjectId.h"
#include "kit/runtime/OdString.h"

class OdDbDatabase;
class OdDbFields;

// "_NONE", "_OPEN", "_CLOSEDBLANK", "_OBLIQUE", "_ORIGIN" or "_DOT", made when it is missing. Null
// for an empty name: the filled arrow needs no block.
OdDbObjectId odDbArrowhead(OdDbDatabase& drawing, const OdString& name);

// The block that a file names: the standard arrowheads are named without the underscore that their
// blocks have. Null when there is none.
OdDbObjectId odDbArrowNamed(const OdDbDatabase& drawing, const OdString& name);
// For the styles of releases before 2000, which name their arrow blocks.
void odDbArrowField(OdDbFields& f, int code, OdDbObjectId& block);
