// A host's device that shows a model. It stands in for that device, keeps its views in step with
// the design, and tells it what changes there. It keeps the design alive.
#pragma once

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "kit/graphics/OdGsDevice.h"

class OdGsDeviceForDgModel : public OdGsDevice {
  ODRX_DECLARE(OdGsDeviceForDgModel, OdGsDevice)
  // eNotThatKindOfClass unless the device has the context of a design, eNoDatabase without one.
  OdGsDeviceForDgModel(OdGsDevice& device, OdDgElementId model);
  ~OdGsDeviceForDgModel() override;

  OdGsViewPtr getActiveView() const;                   // null without any
  void setActiveView(const OdGsView* view);            // eInvalidInput for one of another device
  bool activateViewAtPoint(const OdGePoint2d& pixel);  // the topmost visible one there
  OdGsModel* getGsModel() const { return gsModel_ ? gsModel_->get() : nullptr; }  // may be null
  OdGsDevicePtr getUnderlyingDevice() const { return device_; }
  OdDgElementId getModelId() const { return model_; }
  // From now on the one follows the other, in all but its render mode. eInvalidInput for null.
  void addLinkReactor(OdDgElement* dgView, OdGsView* gsView);

  // First gives all views what the first one shows, and the clip of the context's view.
  void update(OdGeExtents2d* redrawn = nullptr) override;

  OdGiContext* userGiContext() const override { return device_->userGiContext(); }
  void setUserGiContext(OdGiContext* context) override { device_->setUserGiContext(context); }
  OdGsViewPtr createView() override { return device_->createView(); }
  void insertView(int index, OdGsView* view) override { device_->insertView(index, view); }
  int numViews() const override { return device_->numViews(); }
  OdGsView* viewAt(int index) const override { return device_->viewAt(index); }
  OdSmartPtr<OdGsModel> createModel() override { return device_->createModel(); }
  bool isModelCompatible(const OdGsModel& model) const override {
    return device_->isModelCompatible(model);
  }
  void setLogicalPalette(const std::vector<uint32_t>& colors) override {
    device_->setLogicalPalette(colors);
  }
  void setBackgroundColor(uint32_t color) override { device_->setBackgroundColor(color); }
  void onSize(const OdGeExtents2d& pixels) override { device_->onSize(pixels); }
  OdGeExtents2d getSize() const override { return device_->getSize(); }
  void invalidate() override { device_->invalidate(); }

 private:
  void shareGsModel();

  OdDgDatabasePtr database_;  // goes last: the device has its elements
  const OdGsDevicePtr device_;
  const OdDgElementId model_;
  int activeView_ = 0;
  std::shared_ptr<OdSmartPtr<OdGsModel>> gsModel_;
  OdSmartPtr<OdDgDatabaseReactor> binding_;
  std::vector<std::pair<OdDgElementId, OdSmartPtr<OdDgElementReactor>>> links_;
};
using OdGsDeviceForDgModelPtr = OdSmartPtr<OdGsDeviceForDgModel>;
