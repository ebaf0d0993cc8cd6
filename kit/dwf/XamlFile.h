// Reads the pages of DWFx packages, which are XML markup, as if they were W2D streams.
#pragma once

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

// The sheet that a page is laid on, and the resource of the package that is read from it.
struct WT_XAML_Page {
  double paperWidth = 0, paperHeight = 0;
  OdGeMatrix2d transform;  // from logical units to the paper's, as the package states it
  // Resources share a page, each in a canvas with its name. Without a name, the whole page is read;
  // that of the sheet itself also where the page lacks the canvas.
  OdString canvas;
  bool isSheetItself = true;

  // False where the transform is missing, or too coarse for a drawing in whole units.
  bool hasLogicalUnits() const;
  // For the objects that are read: the stated transform, else one of the reader's own.
  OdGeMatrix2d logicalToPaper() const;
};

class WT_XAML_File : public WT_File {
 public:
  // extension: the part beside the page (see XamlExtension), where the package has one.
  WT_XAML_File(DWFInputStream& page, const WT_XAML_Page& sheet, WT_OpcResourceMaterializer& parts,
               DWFInputStream* extension = nullptr);
  ~WT_XAML_File() override;

 protected:
  std::unique_ptr<WT_Object> readNext() override;

 private:
  class Reader;
  std::unique_ptr<Reader> reader_;
};
