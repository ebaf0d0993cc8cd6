// What each class of record becomes.
#pragma once

#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/v7reader/convert/Dgn7Converter.h"

// Null for records that no element stands for.
using ConvertV7Record = OdDgElementPtr (*)(Dgn7Converter&, const CRecHeader&);
ConvertV7Record findV7Converter(const CRecHeader& record);  // null for classes without one

struct IsffWorkingUnits;
OdDgModelUnitDescription convertV7Unit(const IsffWorkingUnits& units);  // the master unit
// A count that isn't given is the usual one.
IsffWorkingUnits withDefaultCounts(IsffWorkingUnits units);
// Units, levels, line styles, views and colours.
void convertDesignSettings(Dgn7Converter& converter, OdDgModel& model);
class OdDgLevelTableRecord;
void setOverrideSymbology(OdDgLevelTableRecord& level, uint16_t v7Symbology);
// The sets that say which tags there are, and what they say when nothing else is said.
void convertV7TagSets(Dgn7Converter& converter);

// Level, colour, weight, line style, class and group of a displayed record.
void applyV7DisplayProperties(const CDispHeader& record, OdDgGraphicsElement& element,
                              OdDgElement& parent);
void applyV7Linkages(Dgn7Converter& converter, CDispHeader& record, OdDgElement& element);
OdDgAttributeLinkagePtr makeV7Fill(uint32_t color);
// For an element that is still to get it.
OdSmartPtr<OdDgPatternLinkage> convertV7Pattern(Dgn7Converter& converter,
                                                const CPatternAttrib& pattern,
                                                OdDgElement& element);
// Null when it changes nothing.
OdSmartPtr<OdDgLineStyleModificationLinkage> convertV7LineStyleModifiers(
    const CCustStyleAttrib& style);

class CIsffArc;
class CIsffBSplineCurve;
class OdDgBSplineCurve;
double getV7Sweep(const CIsffArc& record);  // a full turn for ellipses, and where the record says 0
OdSmartPtr<OdDgBSplineCurve> makeV7BSplineCurve(const Dgn7Converter& converter,
                                                const CIsffBSplineCurve& record);

struct AssocPointData;
class CIsffMultiLine;
// Where a point lies, also one that is tied to another element: raises an error when that isn't
// there. Points of multilines may count from the first one.
OdGePoint3d resolveV7Point(const Dgn7Converter& converter, const AssocPointData& place);
OdGePoint3d getV7Point(const Dgn7Converter& converter, const CIsffMultiLine& record, int i);
