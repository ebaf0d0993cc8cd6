// Text styles measure in the UORs of their design's first model, whichever model a text is in.
#pragma once

class OdDgModel;

// The length of one of those in the working units of a model, which has to be in a design.
double odDgTextStyleUnit(const OdDgModel& model);
