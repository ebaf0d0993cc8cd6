// What each class of record becomes.
#pragma once

#include "dgn/source/linestyles/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/linestyles/OdDgPatternLinkage.h"
#include "dgn/source/v7reader/convert/Dgn7Converter.h"

// Null for records that no element stands for.
using ConvertV7Record = OdDgElementPtr (*)(const Dgn7Converter&, const CRecHeader&);
ConvertV7Record findV7Converter(const CRecHeader& record);  // null for classes without one

// Units, levels, views, line styles and colours.
void convertDesignSettings(const Dgn7Converter& converter, OdDgModel& model);

// Level, colour, weight, line style, class and group of a displayed record.
void applyV7DisplayProperties(const CDispHeader& record, OdDgGraphicsElement& element,
                              OdDgElement& parent);
void applyV7Linkages(const Dgn7Converter& converter, CDispHeader& record, OdDgElement& element);
OdSmartPtr<OdDgPatternLinkage> convertV7Pattern(const CPatternAttrib& pattern);
// Null when it changes nothing.
OdSmartPtr<OdDgLineStyleModificationLinkage> convertV7LineStyleModifiers(
    const CCustStyleAttrib& style);
