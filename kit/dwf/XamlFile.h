// Reads the pages of DWFx packages, which are XML markup, as if they were W2D streams.
#pragma once

#include <deque>

#include "kit/dwf/DWFStream.h"
#include "kit/dwf/W2dFile.h"
#include "kit/geometry/OdGeValues.h"

// Gives a page the images and fonts that it names.
class WT_OpcResourceMaterializer {
 public:
  enum Result { kSuccess = 0, kCannotOpen = 10, kBadPath = 15, kNoSuchPart = 17, kNoPlace = 18 };
  virtual ~WT_OpcResourceMaterializer() = default;
  virtual Result getPartInputStream(const OdString& path, DWFInputStreamPtr* stream) = 0;
};

// The sheet that a page is laid on.
struct WT_XAML_Page {
  // From the page's units (1/96 inch, y down) to the paper's, as a package states it. Taken only
  // when it puts the page on the paper; otherwise the page is stretched over it.
  OdGeMatrix2d transform;
  double paperWidth = 0, paperHeight = 0;
  double logicalPerUnit = 96000;  // logical coordinates to a unit of the paper
};

class WT_XAML_File : public WT_File {
 public:
  WT_XAML_File(DWFInputStream& page, const WT_XAML_Page& sheet, WT_OpcResourceMaterializer& parts);
  ~WT_XAML_File() override;

 protected:
  std::unique_ptr<WT_Object> readNext() override;

 private:
  class Reader;
  std::unique_ptr<Reader> reader_;
};
