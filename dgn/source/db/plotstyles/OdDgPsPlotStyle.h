// A pen table: which elements look how when a design is plotted. Its sections are tried one after
// the other.
#pragma once

#include <map>
#include <set>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgPlotStyleEntry.h"
#include "dgn/source/elements/OdDgPlainAccessors.h"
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

struct OdDgPsPlotStyleSettings {
  int32_t levelSymbologyMode = 1;  // 1: criteria go by what levels say, where the view does
  int32_t matchAllSections = 0;    // 0: the first section that fits is the only one
  // These mean nothing to us.
  int32_t headerValue = 890;
  std::set<int32_t> headerSet{1, 2, 3, 4, 5, 6, 7, 8};
  uint16_t word = 0;
  uint8_t byte = 0;
};

// Places count from 0, in the order of the keys. What names one that isn't there answers false or
// does nothing.
class OdDgPsPlotStyle : public OdRxObject {
  ODRX_DECLARE(OdDgPsPlotStyle, OdRxObject)
  ODDG_PLAIN(OdString, Name, name_)
  ODDG_PLAIN(OdDgPsPlotStyleSettings, Settings, settings_)

  // --- how wide the weights of designs are. Without a default, only those that the table has.
  std::optional<OdDgPlotLineWidth> getWeightWidth(uint32_t weight, bool useDefault) const;
  uint32_t getWeightWidthCount() const { return uint32_t(weightWidths_.size()); }
  bool getWeightWidthAt(uint32_t place, OdDgPlotLineWidth& width, uint32_t& weight) const;
  void setWeightWidth(const OdDgPlotLineWidth& width, uint32_t weight) {
    weightWidths_[weight] = width;
  }
  void removeWeightWidth(uint32_t weight) { weightWidths_.erase(weight); }
  bool hasWeightWidth(uint32_t weight) const { return weightWidths_.count(weight); }

  // --- pens, by colour index
  bool getPen(uint32_t color, OdDgPsPen& pen) const;
  uint32_t getPenCount() const { return uint32_t(pens_.size()); }
  bool getPenAt(uint32_t place, OdDgPsPen& pen, uint32_t& color) const;
  void setPen(const OdDgPsPen& pen, uint32_t color) { pens_[color] = pen; }
  void removePen(uint32_t color) { pens_.erase(color); }
  bool hasPen(uint32_t color) const { return pens_.count(color); }
  bool hasPens() const { return !pens_.empty(); }

  // --- texts that are plotted in place of others
  OdString substituteText(const OdString& text) const;  // itself, where it has none
  uint32_t getTextSubstitutionCount() const { return uint32_t(substitutes_.size()); }
  bool getTextSubstitutionAt(uint32_t place, OdString& text, OdString& substitute) const;
  void setTextSubstitution(const OdString& text, const OdString& substitute) {
    substitutes_[text] = substitute;
  }
  void removeTextSubstitution(const OdString& text) { substitutes_.erase(text); }
  bool hasTextSubstitution(const OdString& text) const { return substitutes_.count(text); }

  // --- sections
  uint32_t getSectionCount() const { return uint32_t(sections_.size()); }
  OdDgPsPlotStyleSection getSectionAt(uint32_t place) const;  // a new one behind the last
  void setSectionAt(uint32_t place, const OdDgPsPlotStyleSection& section);
  void appendSection(const OdDgPsPlotStyleSection& section) { sections_.push_back(section); }
  void removeSectionAt(uint32_t place);

  OdDgPlotStyleEntry evaluate(const OdDgElement& element, const OdGiContextForDgDatabase& c) const;
  bool matchCriteria(const OdDgElement& element, const OdGiContextForDgDatabase& context,
                     const OdDgPsSelectionCriteria& criteria) const;

 private:
  OdString name_;
  OdDgPsPlotStyleSettings settings_;
  std::map<uint32_t, OdDgPlotLineWidth> weightWidths_;
  std::map<uint32_t, OdDgPsPen> pens_;
  std::map<OdString, OdString> substitutes_;
  std::vector<OdDgPsPlotStyleSection> sections_;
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
