// Drawings in which something else than the elements decides about their look: a display style, or
// a pen table when they are made for a plotter.
#pragma once

#include "dgn/source/db/OdDgDisplayStyleContextData.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgPlotStyleEntry.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "kit/graphics/OdPsPlotStyleData.h"

class OdGiContextForDgDatabaseToDisplayStyleSupport : public OdGiContextForDgDatabase {
  ODRX_DECLARE(OdGiContextForDgDatabaseToDisplayStyleSupport, OdGiContextForDgDatabase)
  using OdGiContextForDgDatabase::OdGiContextForDgDatabase;

  OdDgDisplayStyleContextData& displayStyleData() { return displayStyle_; }
  void applyDisplayStyle(OdDgElementId style) {
    displayStyle_.applyDisplayStyle(dgnDatabase(), style);
  }
  bool getTransparencyOverride(uint32_t& out) const {
    return displayStyle_.getTransparencyOverride(out);
  }
  bool getMaterialOverride(OdDgElementId& out) const {
    return displayStyle_.getMaterialOverride(out);
  }

  bool resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                    bool useLevelSymbology = true) const override;
  bool resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                         bool applyViewWeightDisplay = true,
                         bool useLevelSymbology = true) const override;
  bool resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                        bool useLevelSymbology = true) const override;

 protected:
  OdDgDisplayStyleContextData displayStyle_;
};

class OdGiContextForDgDatabaseToPlotStyleSupport
    : public OdGiContextForDgDatabaseToDisplayStyleSupport {
  ODRX_DECLARE(OdGiContextForDgDatabaseToPlotStyleSupport,
               OdGiContextForDgDatabaseToDisplayStyleSupport)
  using OdGiContextForDgDatabaseToDisplayStyleSupport::
      OdGiContextForDgDatabaseToDisplayStyleSupport;

  // --- what holds for everything that is drawn from now on, each while its flag is on. Setting a
  // value switches that on.
  template <class T>
  struct Switched {
    T value{};
    bool isOn = false;
  };
  struct Fixed {
    Switched<OdDgPlotColor> color;
    Switched<OdDgPlotLineWeight> weight;
    Switched<OdDgPlotLineStyle> lineStyle;
    uint32_t lineStyleEntryId = 0;
    Switched<int32_t> fillStyle;
    Switched<uint8_t> screening;
  };
  const Fixed& getFixedOverrides() const { return fixed_; }  // for those who put them back
  void setFixedOverrides(const Fixed& all) { fixed_ = all; }
#define ODDG_FIXED(Type, Name, member)                               \
  const Type& getFixed##Name() const { return fixed_.member.value; } \
  bool getFixed##Name##Flag() const { return fixed_.member.isOn; }   \
  void setFixed##Name##Flag(bool on) { fixed_.member.isOn = on; }
  ODDG_FIXED(OdDgPlotColor, Color, color)
  ODDG_FIXED(OdDgPlotLineWeight, Weight, weight)
  ODDG_FIXED(OdDgPlotLineStyle, LineStyle, lineStyle)
  ODDG_FIXED(int32_t, FillStyle, fillStyle)
  ODDG_FIXED(uint8_t, Screening, screening)
#undef ODDG_FIXED
  void setFixedColor(const OdDgPlotColor& color) { fixed_.color = {color, true}; }
  void setFixedWeight(const OdDgPlotLineWeight& weight) { fixed_.weight = {weight, true}; }
  void setFixedLineStyle(const OdDgPlotLineStyle& style);  // nothing for a name that isn't known
  void setFixedFillStyle(int32_t style) { fixed_.fillStyle = {style, true}; }
  void setFixedScreening(uint8_t percent) { fixed_.screening = {percent, true}; }

  // --- the pen table
  // By name, from a module that may not be there. False when none is in force afterwards.
  bool loadPlotStyleTable(const OdString& name);
  OdDgPsPlotStyle* getPlotStyleTable() const { return plotStyleTable_; }  // may be null
  void setPlotStyleTable(OdDgPsPlotStyle* table) { plotStyleTable_ = table; }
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

 protected:
  uint32_t withFixedWeight(uint32_t own) const;

 private:
  friend class OdDgPlotStyleOverrides;
  Fixed fixed_;
  OdSmartPtr<OdDgPsPlotStyle> plotStyleTable_;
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
