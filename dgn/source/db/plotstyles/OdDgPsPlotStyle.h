// A pen table: which elements look how when a design is plotted. Its sections are tried one after
// the other.
#pragma once

#include <map>
#include <set>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgPlotStyleEntry.h"
#include "kit/runtime/OdRxModule.h"

class OdDgModel;
class OdGiContextForDgDatabaseToPlotStyleSupport;

// Which elements a section is for. An empty set asks for nothing, but something must be asked for.
struct OdDgPsSelectionCriteria {
  bool inactive = true;
  std::set<int32_t> elementTypes, elementClasses;
  std::set<uint32_t> colors, fillColors, weights;  // as they are drawn; 0 for no fill
  std::set<OdString> lineStyleNames, levelNames;
  OdString levelNamePattern;  // ".*" stands for any text
  struct IdRange {
    uint32_t low, high;
  };
  std::vector<IdRange> elementIdRanges;
  std::set<int32_t> modelNumbers;
  std::set<OdString> referenceNames;
};

struct OdDgPsPlotStyleSection {
  OdString name;
  OdDgPsSelectionCriteria criteria;
  OdDgPlotStyleEntry entry;
};

// What is plotted in a colour of the palette.
struct OdDgPsPen {
  bool isUsable = true;
  std::optional<OdCmColor> color;
  bool isGrey = false;
  double screening = 100;  // percent
  double width = 0;        // 0: that of the element
  int32_t widthKind = 0;   // 1: inches
};

class OdDgPsPlotStyle : public OdRxObject {
  ODRX_DECLARE(OdDgPsPlotStyle, OdRxObject)
  OdString name;
  bool usesLevelSymbology = true;  // where the view does
  bool matchAllSections = false;   // instead of the first one that fits
  std::map<uint32_t, OdDgPlotLineWidth> weightWidths;
  std::map<uint32_t, OdDgPsPen> pens;  // by colour index
  std::map<OdString, OdString> textSubstitutions;
  std::vector<OdDgPsPlotStyleSection> sections;

  // Of a weight of designs. Without a default, only those that the table has.
  std::optional<OdDgPlotLineWidth> getWeightWidth(uint32_t weight, bool useDefault) const;
  OdDgPlotStyleEntry evaluate(const OdDgElement& element, const OdGiContextForDgDatabase& c) const;
  bool matchCriteria(const OdDgElement& element, const OdGiContextForDgDatabase& context,
                     const OdDgPsSelectionCriteria& criteria) const;
};
using OdDgPsPlotStylePtr = OdSmartPtr<OdDgPsPlotStyle>;

bool matchLevelPattern(const OdString& pattern, const OdString& name);

// The module "DgPlotStyleServices", for programs that have pen tables.
class OdDgPsPlotStyleServices : public OdRxModule {
  ODRX_DECLARE(OdDgPsPlotStyleServices, OdRxModule)
  virtual OdDgPsPlotStylePtr loadPlotStyleTable(const OdString& name) = 0;
};

// While it lives, the drawing knows what its pen table says about each element of a model.
class OdDgPlotStyleOverrides {
 public:
  OdDgPlotStyleOverrides(const OdDgModel& model, const OdGiCommonDraw& draw);
  ~OdDgPlotStyleOverrides();
  OdDgPlotStyleOverrides(const OdDgPlotStyleOverrides&) = delete;
  // The elements' order may have changed: by a display priority, or as there are references.
  bool needsResort() const { return needsResort_; }

 private:
  void evaluate(const OdDgElement& element);
  OdGiContextForDgDatabaseToPlotStyleSupport* context_ = nullptr;
  std::unordered_map<OdGiId, OdDgPlotStyleEntry> outer_;
  bool needsResort_ = false;
};
