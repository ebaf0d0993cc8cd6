// One import of a DWF file: the way through the package, and the state that the conversion of its
// sheets and models shares.
#pragma once

#include "dwfimport/DwfEntityWriter.h"
#include "dwfimport/DwfImageTable.h"
#include "dwfimport/DwfPageMapper.h"
#include "dwfimport/DwfProgress.h"
#include "dwfimport/DwfProperties.h"
#include "dwfimport/DwfTables.h"
#include "kit/dwf/DWFPackage.h"

class OdDbRasterImage;

namespace TD_DWF_IMPORT {

class DwfImporter : public OdDwfImport {
 public:
  DwfImporter() : properties_(odNew<DwfProperties>()) {}
  int import() override;
  OdRxDictionaryPtr properties() override { return properties_; }

  // --- what the conversions share
  OdDbDatabase& database() const { return *properties_->database; }
  DwfProperties& options() const { return *properties_; }
  // Tells the person who opens the drawing what was lost.
  void addMessage(const OdString& text);
  // Of the sheet, model or drawing with this title. Why it can't be read is for the log.
  void addDamage(const OdString& title, const OdString& why);

  bool xamlInput = false;
  // The blocks of model segments by the latest use of their names.
  std::map<OdString, OdDbObjectId> w3dSegments;
  DwfPageMapper pageMapper;
  DwfEntityWriter entityWriter{pageMapper};
  DwfFontTable fontTable{*this};
  DwfImageTable imageTable{*this};
  DwfLinetypeTable linetypeTable{*this};

 private:
  // One walk over a section's graphics of one role. The measuring pass only collects what the page
  // set-up needs.
  struct ResourcePass {
    DWFPackageReader& reader;
    const DWFSection& section;
    ProgressScope& progress;
    int layoutCount;  // the sheets and models that share the progress
    const char* role;
    bool measuringPass;
  };
  using Images = std::vector<OdSmartPtr<OdDbRasterImage>>;

  void hideImageFrames();
  int importInput(OdStreamBuf& stream);
  int importStream(OdStreamBuf& stream);
  int importPackage(OdStreamBuf& stream);
  int resultOfReading();
  int importPlotSection(DWFPackageReader& reader, DWFSection& section, ProgressScope& progress,
                        int layoutCount);
  int importW3dSection(DWFPackageReader& reader, DWFSection& section, ProgressScope& progress,
                       int layoutCount);

  void readDescriptor(DWFPackageReader& reader, DWFSection& section);
  OdString sectionLayoutName(const DWFSection& section) const;
  void makeSectionLayout(OdString name);
  Images importRasterOverlays(DWFPackageReader& reader, const DWFSection& section);
  void loadEmbeddedFonts(DWFPackageReader& reader, const DWFSection& section);

  int importSheet(const ResourcePass& pass, const Images& overlays);
  int importW2dSheet(ResourcePass pass, const Images& overlays);
  int measureStreamingGraphics(DWFPackageReader& reader, const DWFSection& section);
  int importW2dResources(const ResourcePass& pass);
  int importXamlSheet(ResourcePass pass, const Images& overlays);
  void importXamlResources(const ResourcePass& pass);
  void readXamlResource(const ResourcePass& pass, const DWFResource& resource);
  void setupSheet(const DWFPaper& paper, const Images& overlays);
  void loseResource(const ResourcePass& pass, const DWFException& why);
  // Reads every object of a sheet's graphics; the name is that of messages.
  void processW2dStream(WT_File& file, bool measuringPass, const OdString& name);
  void resetState();

  OdSmartPtr<DwfProperties> properties_;
  std::vector<OdString> usedLayoutNames_;
  int modelUnits_ = 0;  // as INSUNITS counts them; 0: not stated
  // Whether anything could be read, and whether anything couldn't.
  bool readSomething_ = false, lostSomething_ = false;
};

}  // namespace TD_DWF_IMPORT
