// The parts of designs among those of drawings of all formats: models are layouts, and levels are
// layers.
#include "dgn/source/db/OdDgDatabasePE.h"
#include "dgn/source/db/OdDgWriteAccess.h"
#include "dgn/source/db/gs/OdDgAbstractViewPE.h"
#include "dgn/source/db/gs/OdGsDeviceForDgModel.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgDisplayStyleViewPE.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"

namespace {

// Lets a level answer as a layer. Off is the opposite of the level's displayed flag, so both isOff
// and setOff negate, while frozen is passed on as it is.
struct LayerPE : OdDbBaseLayerPE {
  OdString getLayerName(const OdRxObject& layer) const override {
    return odDgAs<OdDgLevelTableRecord>(layer)->getName();
  }
  bool isOff(const OdRxObject& layer) const override {
    return !odDgAs<OdDgLevelTableRecord>(layer)->getIsDisplayedFlag();
  }
  bool isFrozen(const OdRxObject& layer) const override {
    return odDgAs<OdDgLevelTableRecord>(layer)->getIsFrozenFlag();
  }
  void setOff(OdRxObject& layer, bool off) const override {
    const auto level = odDgAs<OdDgLevelTableRecord>(layer);
    // Has to exist before the flag is set and lasts until the method returns; the same holds in
    // setFrozen.
    const OdDgWriteAccess access(*level);
    level->setIsDisplayedFlag(!off);
  }
  void setFrozen(OdRxObject& layer, bool frozen) const override {
    const auto level = odDgAs<OdDgLevelTableRecord>(layer);
    const OdDgWriteAccess access(*level);
    level->setIsFrozenFlag(frozen);
  }
  bool getLinetype(const OdRxObject&, OdDbLinetypeDescription& linetype) const override {
    // Levels report no line type here. Clearing keeps the caller from going on with what the
    // description held before.
    linetype.clear();
    return false;
  }
};

// All models of a design are plotted alike.
struct LayoutPE : OdDbBaseLayoutPE {
  OdString getLayoutName(const OdRxObject& layout) const override {
    return odDgAs<OdDgModel>(layout)->getName();
  }
  OdGiId getLayoutId(const OdRxObject& layout) const override {
    return odDgAs<OdDgModel>(layout)->elementId();
  }
  OdDbPageSetup getPageSetup(const OdRxObject& layout) const override {
    // The setup comes from the design, so its models give the same one. A model that is in no
    // design yet gets the usual values, with optionA off.
    OdDgDatabase* design = odDgAs<OdDgModel>(layout)->database();
    if (design) return design->pageSetup();
    OdDbPageSetup usual;
    usual.optionA = false;
    return usual;
  }
  OdResult getGeomExtents(const OdRxObject& layout, OdGeExtents3d& extents) const override {
    return odDgAs<OdDgModel>(layout)->getGeomExtents(extents);
  }
  bool hasValidExtents(const OdRxObject& layout) const override {
    // Looks at the range stored with the model, while getGeomExtents asks the model for its
    // extents, so the two answers have different sources.
    return odDgAs<OdDgModel>(layout)->getStoredRange().isValidExtents();
  }
};

// An object that is no display style record has an empty name and counts as internal.
struct VisualStylePE : OdDbBaseVisualStylePE {
  OdString getVisualStyleName(const OdRxObject& style) const override {
    const auto record = OdDgDisplayStyleTableRecord::cast(&style);
    return record ? record->getName() : OdString();
  }
  bool isInternal(const OdRxObject& style) const override {
    const auto record = OdDgDisplayStyleTableRecord::cast(&style);
    return !record || record->getHideInPickerFlag();
  }
};

// Serves table records as well as the white material, hence the cast that may fail: what is no
// record has an empty name. Being the default depends on the class, not on the name.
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
  // One object for each pair of template arguments, shared by the classes in the list and living
  // until the program ends. An extension must therefore keep no state about the object it is asked
  // about.
  static OdStaticRxObject<Extension> extension;
  for (OdRxClass* c : classes) c->addX(Protocol::rxClass(), &extension);
}

}  // namespace

// Makes designs answer through the protocols shared with other drawings, and has to run before
// anyone asks for them. An extension is filed under the protocol's class, not its own, since
// callers look it up by the protocol.
void registerDgProtocolExtensions() {
  OdRxClass::registerClass<OdGsDeviceForDgModel>("OdGsDeviceForDgModel");
  OdRxClass::registerClass<OdDgAbstractViewPE>("OdDgAbstractViewPE");
  // The database's extension is an object that exists elsewhere, so it is added directly instead
  // of through attach, which would create another.
  OdDgDatabase::rxClass()->addX(OdDbBaseDatabasePE::rxClass(), &odDgDatabasePE());
  attach<OdDgAbstractViewPE, OdAbstractViewPE>({OdDgView::rxClass()});
  // The class is registered before attach uses it, here as both the extension and the protocol.
  OdRxClass::registerClass<OdDgDisplayStyleViewPE>("OdDgDisplayStyleViewPE");
  attach<OdDgDisplayStyleViewPE, OdDgDisplayStyleViewPE>({OdDgView::rxClass()});
  attach<VisualStylePE, OdDbBaseVisualStylePE>({OdDgDisplayStyleTableRecord::rxClass()});
  attach<OdDbEntityHyperlinkPE, OdDbEntityHyperlinkPE>({OdDgElement::rxClass()});

  attach<LayerPE, OdDbBaseLayerPE>({OdDgLevelTableRecord::rxClass()});
  attach<OdDgFontTablePE, OdDgFontTablePE>({OdDgFontTable::rxClass()});
  attach<LayoutPE, OdDbBaseLayoutPE>({OdDgModel::rxClass()});
  attach<MaterialPE, OdDbBaseMaterialPE>(
      {OdDgMaterialTableRecord::rxClass(), OdDgWhiteMaterial::rxClass()});
}
