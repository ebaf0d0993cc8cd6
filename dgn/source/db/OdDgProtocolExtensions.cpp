// Designs among drawings of all formats: their models are layouts, and their levels are layers.
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/graphics/OdDbBasePE.h"

namespace {

// Raises eNotThatKindOfClass for an object of another class.
template <class T>
OdSmartPtr<T> as(const OdRxObject& object) {
  return OdRxObjectPtr(&object);
}

struct DatabasePE : OdDbBaseDatabasePE {
  OdDbBaseHostAppServices& getAppServices(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getHostAppServices();
  }
  OdString getFilename(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getFilename();
  }
  OdSmartPtr<OdGiContext> createGiContext(OdRxObject& database) const override {
    return odNew<OdGiContextForDgDatabaseToExport>(as<OdDgDatabase>(database));
  }
  const OdDbBaseUnitsFormatter& getUnitsFormatter(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getUnitsFormatter();
  }
  QDateTime getCreationTime(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getSummaryInformation().getCreatedTime();
  }
  QDateTime getUpdateTime(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getSummaryInformation().getLastSavedTime();
  }

  OdGiId getObjectIdByHandle(OdRxObject& database, uint64_t handle) const override {
    return as<OdDgDatabase>(database)->getElementId(handle);
  }
  OdGiDrawablePtr openObject(OdGiId id) const override {
    return OdDgElementId::from(id).openElement();
  }
  std::vector<OdGiId> getLayers(OdRxObject& database) const override {
    std::vector<OdGiId> ids;
    as<OdDgDatabase>(database)->getLevelTable()->forEachRecord(
        kOdDgForRead, [&ids](OdDgLevelTableRecord& level) { ids.push_back(level.elementId()); });
    return ids;
  }
  bool getTextStyle(OdGiId id, OdGiTextStyle& style) const override {
    const auto record = OdDgElementId::from(id).open<OdDgTextStyleTableRecord>();
    if (record) style = record->getGiTextStyle();
    return record;
  }
  std::vector<double> getLinetypeFromLineStyle(OdGiId id) const override {
    const auto style = OdDgElementId::from(id).open<OdDgLineStyleTableRecord>();
    const auto definition = style ? style->findDefinition() : nullptr;
    if (!style || (definition && !definition->resourceAs<OdDgLineCodeResource>())) return {};
    for (const OdGiDgLinetypeComponent& c : style->getComponents())
      for (const OdGiDgLinetypeStroke& s : c.strokes)
        if (s.widthMode && std::max(std::fabs(s.startWidth), std::fabs(s.endWidth)) > kGeTol)
          return {};
    return style->getPlainDashes();
  }

  std::vector<OdGiId> getLayouts(OdRxObject& database) const override {
    std::vector<OdGiId> ids;
    as<OdDgDatabase>(database)->getModelTable()->forEach(
        kOdDgForRead, [&ids](OdDgModel& model) { ids.push_back(model.elementId()); });
    return ids;
  }
  OdGiId findLayoutNamed(OdRxObject& database, const OdString& name) const override {
    return as<OdDgDatabase>(database)->getModelTable()->getAt(name);
  }
  OdGiId getActiveLayoutId(OdRxObject& database) const override {
    return as<OdDgDatabase>(database)->getActiveModelId();
  }
  void setCurrentLayout(OdRxObject& database, const OdString& name) const override {
    const auto design = as<OdDgDatabase>(database);
    if (const OdDgElementId id = design->getModelTable()->getAt(name); id.isValid())
      design->setActiveModelId(id);
  }
  OdGiId getLayoutOf(const OdGiDrawable& object) const override {
    const bool isPart = object.isKindOf(OdDgReferenceAttachmentHeader::rxClass());
    if (!isPart && !object.isKindOf(OdDgModel::rxClass())) return nullptr;
    const OdDgModelPtr model = odDgModelOf(static_cast<const OdDgElement&>(object));
    return model ? model->elementId() : OdDgElementId();
  }

  std::vector<NamedView> getNamedViews(OdRxObject& database, OdGiId id) const override {
    const auto design = as<OdDgDatabase>(database);
    const OdDgElementId wanted = OdDgElementId::from(id);
    const bool all = wanted == design->getActiveModelId();
    std::vector<NamedView> views;
    OdDgNamedViewTable(*design).forEach(kOdDgForRead, [&](OdDgView& view) {
      if (all || view.elementId() == wanted) views.push_back({view.getName(), view.getExtents()});
    });
    return views;
  }
  OdGiId getNextVisibleViewId(OdRxObject& database, OdGiId view) const override {
    const auto design = as<OdDgDatabase>(database);
    return openView(design->getViewGroupIdOfActiveModel(), OdDgElementId::from(view));
  }
  OdGiId findVisibleViewOfLayout(OdRxObject& database, const OdString& name) const override {
    const auto design = as<OdDgDatabase>(database);
    OdDgElementId found;
    OdDgViewGroupTable(*design).forEach(kOdDgForRead, [&](OdDgViewGroup& group) {
      const auto model = group.getModelId().open<OdDgModel>();
      if (!model || model->getName() != name) return;
      if (const OdDgElementId id = openView(group.elementId()); id.isValid()) found = id;
    });
    return found;
  }

 private:
  // The open view of a group behind a given one, or its first.
  static OdDgElementId openView(OdDgElementId group, OdDgElementId behind = {}) {
    OdDgElementId found;
    bool isNext = behind.isNull();
    if (const auto views = group.open<OdDgViewGroup>())
      views->forEachView(kOdDgForRead, [&](OdDgView& view) {
        if (!view.getVisibleFlag()) return;
        if (isNext && found.isNull()) found = view.elementId();
        isNext |= view.elementId() == behind;
      });
    return found;
  }
};

struct LayerPE : OdDbBaseLayerPE {
  OdString getLayerName(const OdRxObject& layer) const override {
    return as<OdDgLevelTableRecord>(layer)->getName();
  }
  bool isOff(const OdRxObject& layer) const override {
    return !as<OdDgLevelTableRecord>(layer)->getIsDisplayedFlag();
  }
  bool isFrozen(const OdRxObject& layer) const override {
    return as<OdDgLevelTableRecord>(layer)->getIsFrozenFlag();
  }
  void setOff(OdRxObject& layer, bool off) const override {
    openForWrite(layer)->setIsDisplayedFlag(!off);
  }
  void setFrozen(OdRxObject& layer, bool frozen) const override {
    openForWrite(layer)->setIsFrozenFlag(frozen);
  }

 private:
  static OdDgLevelTableRecordPtr openForWrite(OdRxObject& layer) {
    const auto level = as<OdDgLevelTableRecord>(layer);
    (void)level->elementId().openElement(kOdDgForWrite);
    return level;
  }
};

// All models of a design are plotted alike.
struct LayoutPE : OdDbBaseLayoutPE {
  OdString getLayoutName(const OdRxObject& layout) const override {
    return as<OdDgModel>(layout)->getName();
  }
  OdGiId getLayoutId(const OdRxObject& layout) const override {
    return as<OdDgModel>(layout)->elementId();
  }
  OdDbPageSetup getPageSetup(const OdRxObject& layout) const override {
    OdDgDatabase* design = as<OdDgModel>(layout)->database();
    return design ? design->pageSetup() : OdDbPageSetup();
  }
  OdResult getGeomExtents(const OdRxObject& layout, OdGeExtents3d& extents) const override {
    return as<OdDgModel>(layout)->getGeomExtents(extents);
  }
  bool hasValidExtents(const OdRxObject& layout) const override {
    OdGeExtents3d extents;
    return getGeomExtents(layout, extents) == eOk && extents.isValidExtents();
  }
};

struct MaterialPE : OdDbBaseMaterialPE {
  OdString getMaterialName(const OdRxObject& material) const override {
    const auto record = OdDgMaterialTableRecord::cast(&material);
    return record ? record->getName() : OdString();
  }
  bool isDefault(const OdRxObject& material) const override {
    return material.isKindOf(OdDgWhiteMaterial::rxClass());
  }
};

template <class Extension, class Protocol>
void attach(std::initializer_list<OdRxClass*> classes) {
  static OdStaticRxObject<Extension> extension;
  for (OdRxClass* c : classes) c->addX(Protocol::rxClass(), &extension);
}

}  // namespace

void registerDgProtocolExtensions() {
  attach<DatabasePE, OdDbBaseDatabasePE>({OdDgDatabase::rxClass()});
  attach<LayerPE, OdDbBaseLayerPE>({OdDgLevelTableRecord::rxClass()});
  attach<OdDgFontTablePE, OdDgFontTablePE>({OdDgFontTable::rxClass()});
  attach<LayoutPE, OdDbBaseLayoutPE>({OdDgModel::rxClass()});
  attach<MaterialPE, OdDbBaseMaterialPE>(
      {OdDgMaterialTableRecord::rxClass(), OdDgWhiteMaterial::rxClass()});
}
