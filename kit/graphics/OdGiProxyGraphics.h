// The picture that a drawing keeps of an entity whose own class may be missing: a list of drawing
// calls.
#pragma once

#include "kit/graphics/OdGiDrawable.h"
#include "kit/runtime/OdBytes.h"

// Draws the picture again. Calls that are damaged or unknown are left out; texts of older drawings
// are in the given code page.
void odgiPlayProxyGraphics(OdByteReader picture, OdGiCommonDraw& draw,
                           OdCodePageId codePage = kCodePage1252);
