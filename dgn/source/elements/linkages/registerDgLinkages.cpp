// Which class stands for which linkage.
#include "dgn/source/elements/linkages/OdDgBoundaryClipLinkage.h"
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgFilterMemberLinkage.h"
#include "dgn/source/elements/linkages/OdDgInfiniteLineLinkage.h"
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"
#include "dgn/source/elements/linkages/OdDgNoteLinkage.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"
#include "dgn/source/elements/linkages/OdDgSeedPointsLinkage.h"
#include "dgn/source/elements/linkages/OdDgSheetModelLinkage.h"
#include "dgn/source/elements/linkages/OdDgStringLinkage.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"

// The first 16 bits of the payload tell the kind of dimension linkage. A new kind needs a case
// here and its class registered in registerDgLinkages(), whose last lines hook this function up.
static OdDgAttributeLinkagePtr createDgnDimensionLinkage(OdByteReader payload) {
  switch (payload.u16()) {
    case OdDgDimensionLinkage::kOverall:
      return odNew<OdDgDimensionOverallLinkage>();
    case OdDgDimensionLinkage::kSegment:
      return odNew<OdDgDimensionSegmentLinkage>();
    case OdDgDimensionLinkage::kPoint:
      return odNew<OdDgDimensionPointLinkage>();
    case OdDgDimensionLinkage::kSegmentFlags:
      return odNew<OdDgDimensionSegmentFlagsLinkage>();
    case OdDgDimensionLinkage::kRefValue:
      return odNew<OdDgDimensionRefValueLinkage>();
    case OdDgDimensionLinkage::kTextItem:
      return odNew<OdDgDimensionTextItemLinkage>();
    case OdDgDimensionLinkage::kInfo:
      return odNew<OdDgDimensionInfoLinkage>();
    default:
      // A kind outside the list yields null instead of some general class, so whoever calls the
      // creator has to cope with that.
      return nullptr;
  }
}

// Bit masks and white space share an id, and only the type at the start of the payload tells them
// apart. OdDgTextWhiteSpaceLinkage writes its type 6 as 32 bits; looking at the first byte relies
// on the low byte coming first.
static OdDgAttributeLinkagePtr createDgnMaskLinkage(OdByteReader payload) {
  if (payload.u8() == 6) return odNew<OdDgTextWhiteSpaceLinkage>();
  return odNew<OdDgBitMaskLinkage>();
}

// Registers a creator for each given kind. The kind is a template argument rather than a loop
// variable, so each lambda has its number built in and captures nothing: for kind 3 the id is
// kIds[3] and the creator makes OdDgDBLinkage(3). The payload isn't needed for the choice, as the
// id alone decides.
template <int... Kind>
static void registerDBLinkages(std::integer_sequence<int, Kind...>) {
  (LinkageFactoryMap::registerCreator(
       OdDgDBLinkage::kIds[Kind],
       [](OdByteReader) -> OdDgAttributeLinkagePtr { return odNew<OdDgDBLinkage>(Kind); }),
   ...);
}

// Makes the linkage classes known and ties ids to what creates their objects, so it has to run
// before linkages are created through LinkageFactoryMap. A class with an id to itself takes a
// single registerDgLinkage() call. Where several classes share an id, each is registered as a
// class, and one creator for the id picks among them by the payload.
void registerDgLinkages() {
  // The common base goes ahead of the classes derived from it; keep that order when adding some.
  OdRxClass::registerClass<OdDgAttributeLinkage>("OdDgAttributeLinkage");
  OdRxClass::registerClass<OdDgProxyLinkage>("OdDgProxyLinkage");
  registerDgLinkage<OdDgStringLinkage>("OdDgStringLinkage");
  registerDgLinkage<OdDgBrepLinkage>("OdDgBrepLinkage");
  registerDgLinkage<OdDgByteArrayLinkage>("OdDgByteArrayLinkage");
  registerDgLinkage<OdDgDoubleArrayLinkage>("OdDgDoubleArrayLinkage");
  registerDgLinkage<OdDgFilterMemberLinkage>("OdDgFilterMemberLinkage");
  registerDgLinkage<OdDgTextIndentationLinkage>("OdDgTextIndentationLinkage");
  registerDgLinkage<OdDgLineStyleModificationLinkage>("OdDgLineStyleModificationLinkage");
  registerDgLinkage<OdDgSeedPointsLinkage>("OdDgSeedPointsLinkage");
  registerDgLinkage<OdDgNoteLinkage>("OdDgNoteLinkage");
  registerDgLinkage<OdDgDimensionTextStyleDataLinkage>("OdDgDimensionTextStyleDataLinkage");
  registerDgLinkage<OdDgThicknessLinkage>("OdDgThicknessLinkage");
  registerDgLinkage<OdDgInfiniteLineLinkage>("OdDgInfiniteLineLinkage");
  registerDgLinkage<OdDgSheetModelLinkage>("OdDgSheetModelLinkage");
  registerDgLinkage<OdDgSheetAnnotationScaleLinkage>("OdDgSheetAnnotationScaleLinkage");
  registerDgLinkage<OdDgSheetModelExtensionLinkage>("OdDgSheetModelExtensionLinkage");
  registerDgLinkage<OdDgDMRSLinkage>("OdDgDMRSLinkage");
  registerDgLinkage<OdDgMaterialLinkage>("OdDgMaterialLinkage");
  registerDgLinkage<OdDgReferenceAttachPathLinkage>("OdDgReferenceAttachPathLinkage");
  registerDgLinkage<OdDgOleLinkage>("OdDgOleLinkage");
  registerDgLinkage<OdDgBoundaryClipLinkage>("OdDgBoundaryClipLinkage");
  registerDgLinkage<OdDgLevelIndexBitsLinkage>("OdDgLevelIndexBitsLinkage");

  // One class serves ten ids, so the class is registered once and the creators separately.
  OdRxClass::registerClass<OdDgDBLinkage>("OdDgDBLinkage");
  // The sequence is 0 to 9 and each number indexes kIds, so the count must not exceed the entries
  // there.
  registerDBLinkages(std::make_integer_sequence<int, 10>());

  registerDgDependencies();

  OdRxClass::registerClass<OdDgBitMaskLinkage>("OdDgBitMaskLinkage");
  OdRxClass::registerClass<OdDgTextWhiteSpaceLinkage>("OdDgTextWhiteSpaceLinkage");
  // This one entry serves both classes above. The white space class gets no creator of its own,
  // since its id is already answered for here.
  LinkageFactoryMap::registerCreator(OdDgBitMaskLinkage::kPrimaryId, createDgnMaskLinkage);

  OdRxClass::registerClass<OdDgPatternLinkage>("OdDgPatternLinkage");
  OdRxClass::registerClass<OdDgLinearPatternLinkage>("OdDgLinearPatternLinkage");
  OdRxClass::registerClass<OdDgCrossPatternLinkage>("OdDgCrossPatternLinkage");
  OdRxClass::registerClass<OdDgSymbolPatternLinkage>("OdDgSymbolPatternLinkage");
  OdRxClass::registerClass<OdDgDWGPatternLinkage>("OdDgDWGPatternLinkage");
  OdRxClass::registerClass<OdDgProxyPatternLinkage>("OdDgProxyPatternLinkage");
  // The creator for this id has to choose among the pattern classes, so a new one needs more than
  // its registration above.
  LinkageFactoryMap::registerCreator(OdDgPatternLinkage::kPrimaryId, createDgnPatternLinkage);

  OdRxClass::registerClass<OdDgFillLinkage>("OdDgFillLinkage");
  OdRxClass::registerClass<OdDgFillColorLinkage>("OdDgFillColorLinkage");
  OdRxClass::registerClass<OdDgGradientFillLinkage>("OdDgGradientFillLinkage");
  OdRxClass::registerClass<OdDgTransparencyLinkage>("OdDgTransparencyLinkage");
  OdRxClass::registerClass<OdDgInternalMaterialLinkage>("OdDgInternalMaterialLinkage");
  OdRxClass::registerClass<OdDgDisplayStyleLinkage>("OdDgDisplayStyleLinkage");
  LinkageFactoryMap::registerCreator(OdDgFillLinkage::kPrimaryId, createDgnFillLinkage);

  // OdDgDimensionLinkage and OdDgMaskedDimensionLinkage are registered as classes, but
  // createDgnDimensionLinkage() never creates them; it makes only the seven more specific ones
  // that follow.
  OdRxClass::registerClass<OdDgDimensionLinkage>("OdDgDimensionLinkage");
  OdRxClass::registerClass<OdDgMaskedDimensionLinkage>("OdDgMaskedDimensionLinkage");
  OdRxClass::registerClass<OdDgDimensionOverallLinkage>("OdDgDimensionOverallLinkage");
  OdRxClass::registerClass<OdDgDimensionSegmentLinkage>("OdDgDimensionSegmentLinkage");
  OdRxClass::registerClass<OdDgDimensionPointLinkage>("OdDgDimensionPointLinkage");
  OdRxClass::registerClass<OdDgDimensionSegmentFlagsLinkage>("OdDgDimensionSegmentFlagsLinkage");
  OdRxClass::registerClass<OdDgDimensionRefValueLinkage>("OdDgDimensionRefValueLinkage");
  OdRxClass::registerClass<OdDgDimensionTextItemLinkage>("OdDgDimensionTextItemLinkage");
  OdRxClass::registerClass<OdDgDimensionInfoLinkage>("OdDgDimensionInfoLinkage");
  LinkageFactoryMap::registerCreator(OdDgDimensionLinkage::kPrimaryId, createDgnDimensionLinkage);
}
