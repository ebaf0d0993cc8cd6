// What a drawing of any format tells about itself, for programs that list, plot or convert
// drawings: extensions of the classes that a format has for its database, layers, layouts and
// materials.
//
//   OdDbBaseDatabasePE::cast(database)->newLayoutIterator(*database)
#pragma once

#include <QDateTime>

#include "kit/graphics/OdDbEntityHyperlinkPE.h"
#include "kit/graphics/OdDbPageSetup.h"
#include "kit/graphics/OdDbUnitsFormatter.h"
#include "kit/graphics/OdGiDrawable.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/graphics/OdGsDevice.h"
#include "kit/runtime/OdDbHostAppServices.h"

class OdFont;
class OdTextIterator;

class OdRxObjectIterator : public OdRxObject {
 public:
  virtual bool done() const = 0;
  virtual bool next() = 0;  // false at the end
  virtual OdRxObjectPtr object() const = 0;
};
using OdRxObjectIteratorPtr = OdSmartPtr<OdRxObjectIterator>;

struct OdDbLinetypeDescription {
  enum Flag : uint32_t { kIsScaledToFit = 2, kIsSelfIntersecting = 4 };
  struct Dash {
    double length = 0;  // a gap below 0
    double shapeScale = 0;
  };
  uint32_t flags = 0;
  double patternLength = 0;
  std::vector<Dash> dashes;

  void clear() { *this = {flags & ~(kIsScaledToFit | kIsSelfIntersecting), 0, {}}; }
};

// In the pixels of a device, whose rows count downwards.
struct OdGsPixelRect {
  int left = 0, top = 0, right = 0, bottom = 0;
};

// Has a say in what is zoomed to.
struct OdDbExtentsAdjuster {
  virtual ~OdDbExtentsAdjuster() = default;
  virtual void adjustExtents(OdGePoint3d& low, OdGePoint3d& high) {}
  virtual void marginChosen(double factor) {}
};

struct OdDbDatabaseListener {
  virtual ~OdDbDatabaseListener() = default;
  virtual void databaseGoes(OdRxObject& database) = 0;
};

// Ids that lead to nothing are null.
class OdDbBaseDatabasePE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseDatabasePE, OdRxObject)
  virtual OdDbBaseHostAppServices& getAppServices(OdRxObject& database) const = 0;
  virtual OdString getFilename(OdRxObject& database) const = 0;
  virtual OdSmartPtr<OdGiContext> createGiContext(OdRxObject& database) const = 0;
  virtual const OdDbBaseUnitsFormatter& getUnitsFormatter(OdRxObject& database) const = 0;
  virtual QDateTime getCreationTime(OdRxObject& database) const = 0;
  virtual QDateTime getUpdateTime(OdRxObject& database) const = 0;

  virtual int getHeaderCount(OdRxObject& database) const = 0;
  virtual OdCodePageId getCodePage() const = 0;
  // Without a reactor one is made that tells the listener. Answers what has been added.
  virtual OdRxObjectPtr addReactor(OdRxObject& database, OdRxObject* reactor,
                                   OdDbDatabaseListener* listener) const = 0;
  virtual void removeReactor(OdRxObject& database, OdRxObject* reactor) const = 0;

  virtual OdGiId getObjectId(const OdRxObject& object) const = 0;
  virtual OdGiId getObjectIdByHandle(OdRxObject& database, uint64_t handle) const = 0;
  virtual OdGiDrawablePtr openObject(OdGiId id) const = 0;
  virtual OdRxObjectIteratorPtr newLevelIterator(OdRxObject& database) const = 0;
  virtual OdRxObjectIteratorPtr newDisplayStyleIterator(OdRxObject& database) const = 0;
  virtual bool getTextStyle(OdRxObject& database, OdGiId id, OdGiTextStyle& style) const = 0;
  virtual OdSmartPtr<OdTextIterator> createTextIterator(OdRxObject& database, const OdString& text,
                                                        bool isRaw, OdFont* font,
                                                        const OdGiTextStyle& style) const = 0;
  // False, and cleared, for a line style that is more than lines and gaps, or continuous.
  virtual bool getLinetypeFromLineStyle(OdRxObject* database, OdGiId lineStyle,
                                        OdDbLinetypeDescription& linetype) const = 0;

  virtual OdRxObjectIteratorPtr newLayoutIterator(OdRxObject& database) const = 0;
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
  virtual OdGiId getNextVisibleViewId(OdGiContext& context, OdGiId view = nullptr) const = 0;
  virtual OdGiId findVisibleViewOfLayout(OdRxObject& database, const OdString& name) const = 0;

  // --- showing and plotting. These three answer the device to go on with, in place of the given
  // one.
  virtual OdGsDevicePtr setupLayoutViews(OdGsDevice& device, OdGiContext& context,
                                         OdGiId layout) const = 0;
  virtual OdGsDevicePtr setupActiveLayoutViews(OdGsDevice& device, OdGiContext& context) const = 0;
  virtual OdGsDevicePtr setupLayoutView(OdGsDevice& device, OdGiContext& context,
                                        OdGiId view) const = 0;
  // Of the active layout for null. The background counts when its top byte isn't 0.
  virtual void setupPalette(OdGsDevice& device, OdGiContext& context, OdGiId layout,
                            uint32_t background) const = 0;
  virtual void applyPlotSettings(OdGsPixelRect& clip, OdGsDevice& device, OdRxObject& database,
                                 unsigned dotsPerInch) const = 0;
  enum ZoomFlag : uint32_t { kLeaveHalfAUnit = 1 };
  virtual void zoomToExtents(const OdGeExtents2d& pixels, OdGsDevice& device, OdRxObject& database,
                             OdDbExtentsAdjuster* adjuster, uint32_t flags, OdGiId view) const = 0;
  virtual void loadPlotStyleTable(OdGiContext& context, OdRxObject& database) const = 0;
};

class OdDbBaseLayerPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseLayerPE, OdRxObject)
  virtual OdString getLayerName(const OdRxObject& layer) const = 0;
  virtual bool isOff(const OdRxObject& layer) const = 0;
  virtual bool isFrozen(const OdRxObject& layer) const = 0;
  virtual void setOff(OdRxObject& layer, bool off) const = 0;
  virtual void setFrozen(OdRxObject& layer, bool frozen) const = 0;
  virtual bool getLinetype(const OdRxObject& layer, OdDbLinetypeDescription& linetype) const = 0;
};

class OdDbBaseLayoutPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseLayoutPE, OdRxObject)
  virtual OdString getLayoutName(const OdRxObject& layout) const = 0;
  virtual OdGiId getLayoutId(const OdRxObject& layout) const = 0;
  virtual OdDbPageSetup getPageSetup(const OdRxObject& layout) const = 0;
  virtual OdResult getGeomExtents(const OdRxObject& layout, OdGeExtents3d& extents) const = 0;
  virtual bool hasValidExtents(const OdRxObject& layout) const = 0;

  // --- the page setup, value by value
#define ODDB_PAGE_VALUE(Type, Name, member) \
  Type get##Name(const OdRxObject& layout) const { return getPageSetup(layout).member; }
  ODDB_PAGE_VALUE(OdString, PaperName, paperName)
  ODDB_PAGE_VALUE(double, FirstMargin, margins[0])
  ODDB_PAGE_VALUE(double, SecondMargin, margins[1])
  ODDB_PAGE_VALUE(double, ThirdMargin, margins[2])
  ODDB_PAGE_VALUE(double, FourthMargin, margins[3])
  ODDB_PAGE_VALUE(bool, PlotOptionA, optionA)
  ODDB_PAGE_VALUE(bool, PlotOptionB, optionB)
  ODDB_PAGE_VALUE(bool, PlotOptionC, optionC)
  ODDB_PAGE_VALUE(int, PlotIntegerA, rotation)
  ODDB_PAGE_VALUE(int, PlotIntegerC, plotType)
  ODDB_PAGE_VALUE(bool, PlotFlag, usesScale)
  ODDB_PAGE_VALUE(double, PlotScale, scale)
#undef ODDB_PAGE_VALUE
  void getPaperSize(const OdRxObject& layout, double& width, double& height) const;
  void getPlotScalePair(const OdRxObject& layout, double& first, double& second) const;
  void getPlotWindow(const OdRxObject& layout, double& x1, double& y1, double& x2,
                     double& y2) const;
  void getPlotOffset(const OdRxObject& layout, double& x, double& y) const;
};

class OdDbBaseVisualStylePE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseVisualStylePE, OdRxObject)
  virtual OdString getVisualStyleName(const OdRxObject& style) const = 0;
  virtual bool isInternal(const OdRxObject& style) const = 0;  // users aren't offered it
};

class OdDbBaseMaterialPE : public OdRxObject {
  ODRX_DECLARE(OdDbBaseMaterialPE, OdRxObject)
  virtual OdString getMaterialName(const OdRxObject& material) const = 0;
  virtual bool isDefault(const OdRxObject& material) const = 0;
};
