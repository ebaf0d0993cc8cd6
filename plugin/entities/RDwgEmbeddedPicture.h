// The picture that a document of another program carries, for those who can't open it.
#pragma once

#include <QImage>

#include "kit/runtime/OdArray.h"

// Null where the compound file is damaged or holds no bitmap.
QImage rdwgEmbeddedPicture(const OdBinaryData& compoundDocument);
