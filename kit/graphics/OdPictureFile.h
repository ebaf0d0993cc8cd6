// Drawings keep pictures in files of their own, also those that they found within another file.
#pragma once

#include "kit/runtime/OdString.h"

class QImage;

// The path of a new file, which is named by its content: opening the same drawing again writes
// nothing new. Empty where it can't be written.
OdString odWritePictureFile(const QImage& picture, const OdString& folder);
