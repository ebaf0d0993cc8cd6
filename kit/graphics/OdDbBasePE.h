// What a drawing of any format tells about itself, for programs that list, plot or convert
// drawings: extensions of the classes that a format has for its database, layers, layouts and
// materials.
//
//   OdDbBaseDatabasePE::cast(database)->getLayouts(*database)
#pragma once

#include <QDateTime>

#include "kit/graphics/OdDbPageSetup.h"
#include "kit/graphics/OdDbUnitsFormatter.h"
#include "kit/graphics/OdGiDrawable.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/runtime/OdDbHostAppServices.h"

// Ids that lead to nothing are null.
class OdDbBaseDatabasePE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseDatabasePE, OdRxObject)
  virtual OdDbBaseHostAppServices& getAppServices(OdRxObject& database) const = 0;
  virtual OdString getFilename(OdRxObject& database) const = 0;
  virtual OdSmartPtr<OdGiContext> createGiContext(OdRxObject& database) const = 0;
  virtual const OdDbBaseUnitsFormatter& getUnitsFormatter(OdRxObject& database) const = 0;
  virtual QDateTime getCreationTime(OdRxObject& database) const = 0;
  virtual QDateTime getUpdateTime(OdRxObject& database) const = 0;

  virtual OdGiId getObjectIdByHandle(OdRxObject& database, uint64_t handle) const = 0;
  virtual OdGiDrawablePtr openObject(OdGiId id) const = 0;
  virtual std::vector<OdGiId> getLayers(OdRxObject& database) const = 0;
  virtual bool getTextStyle(OdGiId id, OdGiTextStyle& style) const = 0;
  // Lines, and gaps below 0; none for a line style that is more than that, or continuous.
  virtual std::vector<double> getLinetypeFromLineStyle(OdGiId lineStyle) const = 0;

  virtual std::vector<OdGiId> getLayouts(OdRxObject& database) const = 0;
  virtual OdGiId findLayoutNamed(OdRxObject& database, const OdString& name) const = 0;
  virtual OdGiId getActiveLayoutId(OdRxObject& database) const = 0;
  virtual void setCurrentLayout(OdRxObject& database, const OdString& name) const = 0;
  virtual OdGiId getLayoutOf(const OdGiDrawable& object) const = 0;

  struct NamedView {
    OdString name;
    OdGeExtents3d extents;
  };
  // The one of that id; all of them for the active layout.
  virtual std::vector<NamedView> getNamedViews(OdRxObject& database, OdGiId id) const = 0;
  // Of the active layout's open views the one behind a given one, or the first.
  virtual OdGiId getNextVisibleViewId(OdRxObject& database, OdGiId view = nullptr) const = 0;
  virtual OdGiId findVisibleViewOfLayout(OdRxObject& database, const OdString& name) const = 0;
};

class OdDbBaseLayerPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseLayerPE, OdRxObject)
  virtual OdString getLayerName(const OdRxObject& layer) const = 0;
  virtual bool isOff(const OdRxObject& layer) const = 0;
  virtual bool isFrozen(const OdRxObject& layer) const = 0;
  virtual void setOff(OdRxObject& layer, bool off) const = 0;
  virtual void setFrozen(OdRxObject& layer, bool frozen) const = 0;
};

class OdDbBaseLayoutPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseLayoutPE, OdRxObject)
  virtual OdString getLayoutName(const OdRxObject& layout) const = 0;
  virtual OdGiId getLayoutId(const OdRxObject& layout) const = 0;
  virtual OdDbPageSetup getPageSetup(const OdRxObject& layout) const = 0;
  virtual OdResult getGeomExtents(const OdRxObject& layout, OdGeExtents3d& extents) const = 0;
  virtual bool hasValidExtents(const OdRxObject& layout) const = 0;
};

class OdDbBaseMaterialPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseMaterialPE, OdRxObject)
  virtual OdString getMaterialName(const OdRxObject& material) const = 0;
  virtual bool isDefault(const OdRxObject& material) const = 0;
};
