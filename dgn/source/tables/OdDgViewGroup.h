// The views of one model: up to eight, of which some are open.
#pragma once

#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/tables/OdDgView.h"

class OdDgViewGroup : public OdDgElement {
  ODDG_ELEMENT(OdDgViewGroup, OdDgElement, OdDgType::kViewGroup, 0)
  OdDgViewGroup();

  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }
  void setDescription(const OdString& text) { setStringLinkage(2, text); }
  ODDG_VALUE(uint32_t, LevelEntryId, levelEntryId_)
  ODDG_VALUE(SymbologyRecord, Symbology, symbology_)
  ODDG_VALUE(uint32_t, Word20, word20_)  // means nothing to us

  void add(OdDgView* view);  // one with index 0 gets the next one; eInvalidInput for a ninth
  uint16_t getNextViewIndex() const;
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }
  template <class Each>
  void forEachView(OdDgOpenMode mode, Each each) const {
    components()->forEach(mode, [&](OdDgElement& e) { each(static_cast<OdDgView&>(e)); });
  }
  // The model of the first view that tells it, else OdDgView::kNoModel.
  uint32_t getModelNumber() const;
  OdDgElementId getModelId() const;
  void setModel(const OdDgModel& model);
  void fitViewsToModel();
  // Top, isometric, front, right, and four more; the first four fill two by two windows.
  void setupStandardViews(const OdDgView::Window& first, const OdDgView::Window& last);

  bool isAllowedChild(const OdRxClass* type) const override {
    return type->isDerivedFrom(OdDgView::rxClass());
  }
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint16_t words0_[2] = {}, words24_[6] = {};
  uint32_t levelEntryId_ = kDgDefaultLevel, word20_ = 0;
  SymbologyRecord symbology_{kDgLineStyleByLevel, kDgByLevel, kDgByLevel};
  double values36_[12] = {};
};
using OdDgViewGroupPtr = OdSmartPtr<OdDgViewGroup>;

// Views that were saved under a name. They belong to no view group.
class OdDgNamedViewTable : public OdDgNonDBROCollection<OdDgView> {
  ODDG_COLLECTION(OdDgNamedViewTable)
};

class OdDgViewGroupTable : public OdDgNonDBROCollection<OdDgViewGroup> {
  ODDG_COLLECTION(OdDgViewGroupTable)
  // With eight views that show every level, the first ones open.
  OdDgViewGroupPtr createViewGroup(const OdString& name, int viewsOn);
  OdDgViewGroupPtr createDefaultViewGroup() { return createViewGroup("Default", 1); }
  OdDgViewGroupPtr createViewGroupForModel(const OdDgModel& model);
  OdDgElementId getViewGroupOfModel(uint32_t modelNumber) const;  // the first one
};

// Of the view groups that are the model's, those of the one that was open last, else of the first.
std::vector<OdDgViewPtr> viewsOfModel(const OdDgModel& model);
