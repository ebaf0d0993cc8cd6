// For those who draw a shared cell definition without a reference to it.
#pragma once

class OdDgDatabase;

// What the UORs of the design's definitions have been multiplied by: see their table.
double odDgDefinitionsScale(OdDgDatabase& design);
