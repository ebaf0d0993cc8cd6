/*
 * Translates between the handler names that files hold and the codes used in memory. A code is
 * simply the place of its name in one constant table, so the two functions are inverses of each
 * other for the names in it. The display style filter uses one when it reads its records and the
 * other when it writes them. There is no state to set up and no order of calls to keep.
 */
#include "dgn/source/xattributes/OdDgHandlerNames.h"

#include <iterator>

// As files hold them, in the order of their codes.
static constexpr std::string_view kNames[] = {
    "struct Bentley::Ustn::Element::BSplineSurfaceHandler",
    "struct Bentley::Ustn::Element::BSplineCurveHandler",
    "struct Bentley::Ustn::Element::MstnCellHeaderHandler",
    "struct Bentley::Ustn::Element::SpiralCurveHandler",
    "class Bentley::Ustn::Element::AssocRegionCellHeaderHandler",
    "struct Bentley::Ustn::Element::DimensionHandler",
    "class Bentley::Ustn::Element::BrepCellHeaderHandler",
    "struct Bentley::Ustn::Element::SharedCellHandler",
    "class Bentley::Ustn::Element::NoteCellHeaderHandler",
    "struct Bentley::Ustn::Element::MultilineHandler",
    "class Bentley::Ustn::Element::GroupedHoleHandler",
    "struct Bentley::Ustn::Element::AttributeHandler",
    "struct Bentley::Ustn::Element::LineStringHandler",
    "struct Bentley::Ustn::Element::RasterHdrHandler",
    "struct Bentley::Ustn::Element::TextNodeHandler",
    "class HIERasterFrameHandler",
    "struct Bentley::Ustn::Element::ComplexStringHandler",
    "struct Bentley::Ustn::Element::MeshHeaderHandler",
    "struct Bentley::Ustn::Element::EllipseHandler",
    "struct XGraphicsDisplayHandler",
    "struct Bentley::Ustn::Element::TextElemHandler",
    "struct NamedViewDisplayHandler",
    "struct Bentley::Ustn::Element::SolidHandler",
    "struct Bentley::Ustn::Element::SectionClipElementHandler",
    "struct Bentley::Ustn::Element::ConeHandler",
    "struct Bentley::Ustn::Element::SectionCalloutHandler",
    "class FeatureNodeHandler",
    "struct Bentley::Ustn::Element::DetailCallout3DViewHandler",
    "class Bentley::Ustn::Element::DigitalSignatureCellHeaderHandler",
    "struct Bentley::Ustn::Element::ElevationCalloutHandler",
    "struct Bentley::Ustn::Element::LineHandler",
    "struct Bentley::Ustn::Element::TitleTextHandler",
    "struct Bentley::Ustn::Element::CurveHandler",
    "struct Bentley::Ustn::Element::SurfaceHandler",
    "struct Bentley::Ustn::Element::PointStringHandler",
    "struct Bentley::Markup::ContentAreaHandler",
    "struct Bentley::Ustn::Element::OleCellHeaderHandler",
    "class Bentley::Ustn::Element::AnnotationCellHeaderHandler",
    "struct Bentley::Ustn::Element::ShapeHandler",
    "struct Bentley::Ustn::Element::ComplexShapeHandler",
    "struct Bentley::Ustn::Element::DrawingTitleHandler",
    "struct Bentley::Ustn::Element::UnderlineDrawingTitleHandler",
    "struct Bentley::Ustn::Element::DrawingTitleProxyClipElementHandler",
    "struct Bentley::Ustn::Element::PlanCalloutHandler",
    "struct Bentley::Ustn::Element::OrthogonalSectionCalloutHandler",
    "struct Bentley::Ustn::Element::InteriorElevationCalloutHandler",
    "struct Bentley::Ustn::Element::DetailCalloutHandler",
    "struct Bentley::Ustn::Element::ArcHandler",
};
// Taken from the table, so both functions follow when a name is added. New names belong at the
// end: one put in between would shift the codes after it, and code that holds such numbers would
// then mean other handlers.
static constexpr int kCount = int(std::size(kNames));

// The whole text must match, with the leading "struct" or "class" and the namespaces. The full
// name of LineHandler gives 30, while "LineHandler" by itself gives -1. The table isn't sorted, so
// the search goes through it from the start.
int handlerCodeFromName(std::string_view name) {
  for (int code = 0; code < kCount; ++code)
    if (kNames[code] == name) return code;
  return -1;
}

// The view points into constant text, so it stays valid as long as the program runs. Negative
// codes and those from 48 up give an empty view, which the filter takes as a sign to write no
// record.
std::string_view handlerNameFromCode(int code) {
  return code >= 0 && code < kCount ? kNames[code] : std::string_view();
}
