// Which class stands for which XAttribute. Families with XAttributes of their own register those.
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

void registerDgXAttributes() {
  OdRxClass::add<OdDgXAttribute>("OdDgXAttribute");
  OdRxClass::add<OdDgProxyXAttribute>("OdDgProxyXAttribute");
  OdRxClass::add<OdDgXmlXAttribute>("OdDgXmlXAttribute");
  OdRxClass::add<OdDgProcessedXmlXAttribute>("OdDgProcessedXmlXAttribute");
  OdRxClass::add<OdDgZippedXAttribute>("OdDgZippedXAttribute");
  OdRxClass::add<OdDgStringXAttribute>("OdDgStringXAttribute");
  registerDgXAttribute<OdDgExtendedElementTypeXAttribute>("OdDgExtendedElementTypeXAttribute");
  registerDgXAttribute<OdDgTrueColorXAttribute>("OdDgTrueColorXAttribute");
  registerDgXAttribute<OdDgMaterialXAttribute>("OdDgMaterialXAttribute");
  registerDgXAttribute<OdDgEnvironmentMapXAttribute>("OdDgEnvironmentMapXAttribute");
  registerDgXAttribute<OdDgLuxologySetupXAttribute>("OdDgLuxologySetupXAttribute");
  OdRxClass::add<OdDgDisplayStyleXAttribute>("OdDgDisplayStyleXAttribute");
  registerDgXAttribute<OdDgDisplayStyleExtXAttribute>("OdDgDisplayStyleExtXAttribute");
  registerDgXAttribute<OdDgDisplayStyleTypeFilterXAttribute>(
      "OdDgDisplayStyleTypeFilterXAttribute");
  registerDgXAttribute<OdDgDisplayStyleLegendXAttribute>("OdDgDisplayStyleLegendXAttribute");
  registerDgXAttribute<OdDgDisplayStyleAzimuthAltitudeXAttribute>(
      "OdDgDisplayStyleAzimuthAltitudeXAttribute");
  registerDgXAttribute<OdDgTextFieldXAttribute>("OdDgTextFieldXAttribute");
  registerDgXAttribute<OdDgSectionClipDataXAttribute>("OdDgSectionClipDataXAttribute");
  registerDgXAttribute<OdDgSectionClipDataExtXAttribute>("OdDgSectionClipDataExtXAttribute");
  registerDgXAttribute<OdDgClipVolumeSettingsXAttribute>("OdDgClipVolumeSettingsXAttribute");
  registerDgXAttribute<OdDgItemLibNameXAttribute>("OdDgItemLibNameXAttribute");
  registerDgXAttribute<OdDgItemLibVersionXAttribute>("OdDgItemLibVersionXAttribute");
  registerDgXAttribute<OdDgItemLibProviderXAttribute>("OdDgItemLibProviderXAttribute");
}
