// The views of one model: up to eight, of which some are open.
#pragma once

#include "dgn/source/tables/OdDgView.h"

class OdDgViewGroup : public OdDgElement {
  ODDG_ELEMENT(OdDgViewGroup, OdDgElement, 97, 0)
  OdDgViewGroup();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }
  ODDG_VALUE(uint32_t, LevelEntryId, levelEntryId_)
  ODDG_VALUE(SymbologyRecord, Symbology, symbology_)

  void add(OdDgView* view);  // one with index 0 gets the next one; 5 beyond the eighth
  template <class Each>
  void forEachView(OdDgOpenMode mode, Each each) const {
    components()->forEach(mode, [&](OdDgElement& e) { each(static_cast<OdDgView&>(e)); });
  }
  // That of the first view that tells it, else OdDgView::kNoModel.
  uint32_t getModelNumber() const;
  OdDgElementId getModelId() const;
  void setModel(const OdDgModel& model);
  void fitViewsToModel();
  // Top, isometric, front, right, and four more; the first four fill two by two windows.
  void setupStandardViews(const OdDgView::Window& first, const OdDgView::Window& last);

  bool isAllowedChild(const OdRxClass* type) const override {
    return type->isDerivedFrom(OdDgView::desc());
  }
  void references(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint16_t words0_[2] = {}, words24_[6] = {};
  uint32_t levelEntryId_ = kDgDefaultLevel, word20_ = 0;
  SymbologyRecord symbology_{kDgLineStyleByLevel, kDgByLevel, kDgByLevel};
  double values36_[12] = {};
};
using OdDgViewGroupPtr = OdSmartPtr<OdDgViewGroup>;

// With eight views that show every level, the first ones open.
OdDgViewGroupPtr createViewGroup(OdDgDatabase& database, const OdString& name, int viewsOn);
OdDgViewGroupPtr createViewGroupForModel(const OdDgModel& model);
// Letter case doesn't count.
OdDgElementId findViewGroup(const OdDgDatabase& database, const OdString& name);
