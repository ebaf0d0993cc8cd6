// How dimensions write what they measure. The host says it in the same words, so that nothing here
// needs more than the variables.
#pragma once

#include "kit/database/OdDbHeader.h"

// A length or an angle in its unit, with its tolerance: "12'-0 5/8\"", "45%%d".
OdString odDbFormatLength(double length, const OdDbDimVars& vars);
OdString odDbFormatAngle(double angle, const OdDbDimVars& vars);
// What follows a length or an angle for its tolerance; mostly nothing.
OdString odDbFormatTolerance(const OdDbDimVars& vars, bool isAngle = false);

// All that a dimension says. In its own words "<>" stands for the measured value, with the words of
// the style, and "[]" for the same in the second unit; no words stand for "<>". The sign is that of
// a radius or a diameter: "R", "%%c".
OdString odDbLengthText(const OdString& words, double length, const OdString& sign,
                        const OdDbDimVars& vars);
OdString odDbAngleText(const OdString& words, double angle, const OdDbDimVars& vars);
// The words of a dimension with those of its style: "<> mm []", where nothing else is to be added.
// Angles have no second unit.
OdString odDbWithStyleWords(const OdString& words, const OdDbDimVars& vars, bool isAngle = false);
