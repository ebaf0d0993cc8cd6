// A graphics device that draws nothing and keeps all that it is told.
#pragma once

#include <vector>

#include "kit/graphics/OdGsDevice.h"

// Keeps what graphics code passes to its device and views in public fields, or counts the calls,
// so that a test can check them afterwards. A view made by createView refers back to its device
// and asks it for the context, so it must not be used once the device is gone.
struct RecordingView : OdGsView {
  explicit RecordingView(const OdGsDevice& of) : device(of) {}
  const OdGsDevice& device;
  // In the order added, repeats included; these bare pointers keep no drawable alive.
  std::vector<const OdGiDrawable*> drawables;
  OdGeMatrix3d worldToDevice;

  void add(const OdGiDrawable* drawable, OdGsModel*) override { drawables.push_back(drawable); }
  OdGeMatrix3d worldToDeviceMatrix() const override { return worldToDevice; }
  OdGiContext* userGiContext() const override { return device.userGiContext(); }
};

struct RecordingDevice : OdGsDevice {
  OdSmartPtr<OdGiContext> context;
  std::vector<OdSmartPtr<RecordingView>> views;
  std::vector<uint32_t> palette;
  uint32_t background = 0;
  OdGeExtents2d size;
  int invalidations = 0, updates = 0;

  OdGiContext* userGiContext() const override { return context; }
  void setUserGiContext(OdGiContext* given) override { context = given; }
  // The new view isn't in views until insertView is given it.
  OdGsViewPtr createView() override { return odNew<RecordingView>(*this); }
  void insertView(int index, OdGsView* view) override {
    // The cast is unchecked, so the view must be a RecordingView. Index 0 puts it first,
    // numViews() last.
    views.insert(views.begin() + index, static_cast<RecordingView*>(view));
  }
  int numViews() const override { return int(views.size()); }
  OdGsView* viewAt(int index) const override { return views.at(size_t(index)); }
  void setLogicalPalette(const std::vector<uint32_t>& colors) override { palette = colors; }
  void setBackgroundColor(uint32_t color) override { background = color; }
  void onSize(const OdGeExtents2d& pixels) override { size = pixels; }
  OdGeExtents2d getSize() const override { return size; }
  void invalidate() override { ++invalidations; }
  void update(OdGeExtents2d*) override { ++updates; }
};
