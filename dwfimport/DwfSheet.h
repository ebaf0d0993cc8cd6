// One pass over one stream of a sheet's graphics.
#pragma once

#include "kit/dwf/W2dFile.h"

namespace TD_DWF_IMPORT {

class DwfImporter;

class DwfSheet {
 public:
  // The name leads the messages about the stream.
  DwfSheet(DwfImporter& importer, WT_File& file, OdString name)
      : importer_(importer), file_(file), name_(std::move(name)) {}

  // Makes nothing: collects the extents, the paper and the units for the page set-up.
  void measure();
  // Makes the entities and tells what was lost. False when the stream had nothing to draw.
  bool draw();

 private:
  template <class Action>
  void onDrawables(Action action);
  void followAttributes();
  void followViews();
  void followInformation();
  void showInitialView(const WT_View& view);
  void addNamedView(const WT_Named_View& view);
  void startViewport(const WT_Viewport& viewport);

  DwfImporter& importer_;
  WT_File& file_;
  OdString name_;
};

}  // namespace TD_DWF_IMPORT
