// The outlines of a typeface that this machine has, or of one like it.
#pragma once

#include "kit/graphics/OdFont.h"

// Null in a program that has no access to fonts.
OdSmartPtr<OdFont> odLoadTypeface(const OdGiTextStyle& style);
