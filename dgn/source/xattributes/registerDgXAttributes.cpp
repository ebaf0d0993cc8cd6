// Which class stands for which XAttribute.
#include "dgn/source/xattributes/OdDgAnnotationCellXAttribute.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"
#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"
#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"
#include "dgn/source/xattributes/OdDgMatProjectionXAttribute.h"
#include "dgn/source/xattributes/OdDgRasterClipXAttribute.h"
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"
#include "dgn/source/xattributes/OdDgTerrainGraphicsSettingsXAttribute.h"
#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"
#include "dgn/source/xattributes/OdDgTextStyleDataXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheXAttribute.h"

// Has to run before XAttributes are read by class. Two forms are used: registerClass makes a class
// known to the runtime, and registerDgXAttribute is for the classes that stand for an XAttribute
// in a file. The names are literals beside the class, and the compiler checks the class but not
// the string, so a renamed class needs both changed.
void registerDgXAttributes() {
  // The common base goes first, as the base of the actions does in registerDgGeometryCacheActions.
  OdRxClass::registerClass<OdDgXAttribute>("OdDgXAttribute");
  OdRxClass::registerClass<OdDgProxyXAttribute>("OdDgProxyXAttribute");
  OdRxClass::registerClass<OdDgXmlXAttribute>("OdDgXmlXAttribute");
  OdRxClass::registerClass<OdDgProcessedXmlXAttribute>("OdDgProcessedXmlXAttribute");
  OdRxClass::registerClass<OdDgZippedXAttribute>("OdDgZippedXAttribute");
  OdRxClass::registerClass<OdDgStringXAttribute>("OdDgStringXAttribute");
  // Classes needn't have a header of their own name above, as several can share one. When an
  // include is dropped, look for all the classes that it brings in.
  registerDgXAttribute<OdDgExtendedElementTypeXAttribute>("OdDgExtendedElementTypeXAttribute");
  registerDgXAttribute<OdDgTrueColorXAttribute>("OdDgTrueColorXAttribute");
  registerDgXAttribute<OdDgMaterialXAttribute>("OdDgMaterialXAttribute");
  registerDgXAttribute<OdDgEnvironmentMapXAttribute>("OdDgEnvironmentMapXAttribute");
  registerDgXAttribute<OdDgLuxologySetupXAttribute>("OdDgLuxologySetupXAttribute");
  // Takes the plain form like those at the top, although the display style classes after it take
  // the other. Keep that difference when lines are moved or copied.
  OdRxClass::registerClass<OdDgDisplayStyleXAttribute>("OdDgDisplayStyleXAttribute");
  registerDgXAttribute<OdDgDisplayStyleExtXAttribute>("OdDgDisplayStyleExtXAttribute");
  registerDgXAttribute<OdDgDisplayStyleTypeFilterXAttribute>(
      "OdDgDisplayStyleTypeFilterXAttribute");
  registerDgXAttribute<OdDgDisplayStyleLegendXAttribute>("OdDgDisplayStyleLegendXAttribute");
  registerDgXAttribute<OdDgDisplayStyleAzimuthAltitudeXAttribute>(
      "OdDgDisplayStyleAzimuthAltitudeXAttribute");
  registerDgXAttribute<OdDgMatProjectionXAttribute>("OdDgMatProjectionXAttribute");
  registerDgXAttribute<OdDgRasterClipXAttribute>("OdDgRasterClipXAttribute");
  // The number 0x57180000 stands in the ODDG_XATTRIBUTE line of the class, so just the class and
  // its name are handed over here.
  registerDgXAttribute<OdDgGeometryCacheXAttribute>("OdDgGeometryCacheXAttribute");
  // Belongs to the line above: the recording creates its steps by type code. Without this call the
  // map stays empty and all steps are read as proxies. Their bytes would still be written back,
  // but no shapes could be taken from them.
  registerDgGeometryCacheActions();
  registerDgXAttribute<OdDgTextFieldXAttribute>("OdDgTextFieldXAttribute");
  registerDgXAttribute<OdDgSectionClipDataXAttribute>("OdDgSectionClipDataXAttribute");
  registerDgXAttribute<OdDgSectionClipDataExtXAttribute>("OdDgSectionClipDataExtXAttribute");
  registerDgXAttribute<OdDgClipVolumeSettingsXAttribute>("OdDgClipVolumeSettingsXAttribute");
  registerDgXAttribute<OdDgTerrainVertexCoordinatesXAttribute>(
      "OdDgTerrainVertexCoordinatesXAttribute");
  registerDgXAttribute<OdDgTerrainCorruptedFeatureXAttribute>(
      "OdDgTerrainCorruptedFeatureXAttribute");
  registerDgXAttribute<OdDgTerrainVertexTopologyXAttribute>("OdDgTerrainVertexTopologyXAttribute");
  registerDgXAttribute<OdDgTerrainEdgesXAttribute>("OdDgTerrainEdgesXAttribute");
  registerDgXAttribute<OdDgTerrainFeatureDescriptionXAttribute>(
      "OdDgTerrainFeatureDescriptionXAttribute");
  registerDgXAttribute<OdDgTerrainFeatureTopologyXAttribute>(
      "OdDgTerrainFeatureTopologyXAttribute");
  registerDgXAttribute<OdDgTerrainInfoXAttribute>("OdDgTerrainInfoXAttribute");
  registerDgXAttribute<OdDgTerrainStringXAttribute>("OdDgTerrainStringXAttribute");
  registerDgXAttribute<OdDgTerrainTransformationXAttribute>("OdDgTerrainTransformationXAttribute");
  registerDgXAttribute<OdDgTerrainDisplayStyleXAttribute>("OdDgTerrainDisplayStyleXAttribute");
  registerDgXAttribute<OdDgTerrainControlReferenceXAttribute>(
      "OdDgTerrainControlReferenceXAttribute");
  registerDgXAttribute<OdDgTerrainGraphicsSettingsXAttribute>(
      "OdDgTerrainGraphicsSettingsXAttribute");
  registerDgXAttribute<OdDgTextStyleDataXAttribute>("OdDgTextStyleDataXAttribute");
  registerDgXAttribute<OdDgBinXMLXAttribute>("OdDgBinXMLXAttribute");
  registerDgXAttribute<OdDgItemTypeXAttribute>("OdDgItemTypeXAttribute");
  registerDgXAttribute<OdDgItemLibNameXAttribute>("OdDgItemLibNameXAttribute");
  registerDgXAttribute<OdDgItemLibVersionXAttribute>("OdDgItemLibVersionXAttribute");
  registerDgXAttribute<OdDgItemLibProviderXAttribute>("OdDgItemLibProviderXAttribute");
  registerDgXAttribute<OdDgDisplayStyleNumberXAttribute>("OdDgDisplayStyleNumberXAttribute");
  registerDgXAttribute<OdDgDetailingSymbolXAttribute>("OdDgDetailingSymbolXAttribute");
  registerDgXAttribute<OdDgAnnotationCellXAttribute>("OdDgAnnotationCellXAttribute");
  registerDgXAttribute<OdDgTemplateHeaderXAttribute>("OdDgTemplateHeaderXAttribute");
  registerDgXAttribute<OdDgTemplateIdXAttribute>("OdDgTemplateIdXAttribute");
  registerDgXAttribute<OdDgDgnLinkNodeXAttribute>("OdDgDgnLinkNodeXAttribute");
  // A further class needs a line in this function and, unless a header above already declares it,
  // an include.
  registerDgXAttribute<OdDgColorBookXAttribute>("OdDgColorBookXAttribute");
}
