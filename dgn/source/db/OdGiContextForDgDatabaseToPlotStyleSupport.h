// Drawings in which something else than the elements decides about their look: a display style, or
// a pen table when they are made for a plotter.
#pragma once

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgPlotStyleEntry.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "kit/graphics/OdPsPlotStyleData.h"

class OdDgDisplayStyleTableRecord;

class OdGiContextForDgDatabaseToDisplayStyleSupport : public OdGiContextForDgDatabase {
  ODRX_DECLARE(OdGiContextForDgDatabaseToDisplayStyleSupport, OdGiContextForDgDatabase)
  using OdGiContextForDgDatabase::OdGiContextForDgDatabase;

  // What a display style puts in place of all that elements say. A colour and a material exclude
  // each other.
  struct DisplayStyle {
    std::optional<uint32_t> color, lineStyle, lineWeight;
    std::optional<double> transparency;
    OdDgElementId material;
  } displayStyle;
  void applyDisplayStyle(const OdDgDisplayStyleTableRecord& style);  // and nothing else

  bool resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                    bool useLevelSymbology = true) const override;
  bool resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                         bool applyViewWeightDisplay = true,
                         bool useLevelSymbology = true) const override;
  bool resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                        bool useLevelSymbology = true) const override;
};

class OdGiContextForDgDatabaseToPlotStyleSupport
    : public OdGiContextForDgDatabaseToDisplayStyleSupport {
  ODRX_DECLARE(OdGiContextForDgDatabaseToPlotStyleSupport,
               OdGiContextForDgDatabaseToDisplayStyleSupport)
  using OdGiContextForDgDatabaseToDisplayStyleSupport::
      OdGiContextForDgDatabaseToDisplayStyleSupport;

  // What holds for everything that is drawn from now on.
  struct Fixed : OdDgPlotSymbology {
    uint32_t lineStyleEntryId = 0;
  } fixed;
  void setFixedLineStyle(const OdDgPlotLineStyle& style);  // nothing for a name that isn't known

  // --- the pen table
  // By name, from a module that may not be there. False when none is in force afterwards.
  bool loadPlotStyleTable(const OdString& name);
  OdSmartPtr<OdDgPsPlotStyle> plotStyleTable;
  int plotStyleType() const;  // 0 without one; 2; 3 for one that has pens for colours
  // What it says about an element of the model that is being drawn; null when that is nothing.
  const OdDgPlotStyleEntry* entryOf(const OdDgElement& element) const;

  // For the plotter: what an internal plot style or a colour index stands for. What they don't tell
  // stays in the data.
  void getPlotStyleData(OdGiId plotStyle, OdPsPlotStyleData& data);
  void getPlotStyleData(uint32_t colorIndex, OdPsPlotStyleData& data);

  bool resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                    bool useLevelSymbology = true) const override;
  bool resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                         bool applyViewWeightDisplay = true,
                         bool useLevelSymbology = true) const override;
  bool resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                        bool useLevelSymbology = true) const override;

 private:
  friend class OdDgPlotStyleOverrides;
  std::unordered_map<OdGiId, OdDgPlotStyleEntry> entries_;
  OdPsPlotStyleData plotted_, ofColor_;
};

// Other programs get the weights that elements have, not those of a display style.
class OdGiContextForDgDatabaseToExport : public OdGiContextForDgDatabaseToPlotStyleSupport {
  ODRX_DECLARE(OdGiContextForDgDatabaseToExport, OdGiContextForDgDatabaseToPlotStyleSupport)
  using OdGiContextForDgDatabaseToPlotStyleSupport::OdGiContextForDgDatabaseToPlotStyleSupport;
  bool resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                         bool applyViewWeightDisplay = true,
                         bool useLevelSymbology = true) const override;
};

// Null when the traits belong to another kind of drawing.
OdGiContextForDgDatabaseToPlotStyleSupport* plotStyleContextFromTraits(
    const OdGiSubEntityTraits& traits);
