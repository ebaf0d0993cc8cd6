// How the models of a design are plotted: all alike. No file keeps it. See OdDbPageSetup for what
// the values mean.
#pragma once

#include "kit/graphics/OdDbPageSetup.h"

// A thin layer over one OdDbPageSetup: the getters and setters work on the same object that
// pageSetup() hands out, so a change made either way shows in the other at once. Setters store
// what they get, without checking ranges.
class OdDgPlotSettings {
 public:
  OdDbPageSetup& pageSetup() { return setup_; }

// The setter converts to the member's own type, so the type in the interface may differ from it,
// as an int does from an enumeration. The names don't always match: PlotOptionD is isCentered,
// PlotIntegerA is rotation and PlotIntegerC is plotType.
#define ODDG_PLOT_VALUE(Type, Name, member)        \
  Type get##Name() const { return setup_.member; } \
  void set##Name(const Type& value) { setup_.member = decltype(setup_.member)(value); }
  ODDG_PLOT_VALUE(OdString, PlotPaperName, paperName)
  ODDG_PLOT_VALUE(bool, PlotOptionA, optionA)
  ODDG_PLOT_VALUE(bool, PlotOptionB, optionB)
  ODDG_PLOT_VALUE(bool, PlotOptionC, optionC)
  ODDG_PLOT_VALUE(bool, PlotOptionD, isCentered)
  ODDG_PLOT_VALUE(int, PlotIntegerA, rotation)
  ODDG_PLOT_VALUE(int, PlotIntegerB, integerB)
  ODDG_PLOT_VALUE(int, PlotIntegerC, plotType)
  ODDG_PLOT_VALUE(bool, PlotFlag, usesScale)
  ODDG_PLOT_VALUE(double, PlotScale, scale)
  ODDG_PLOT_VALUE(OdString, StoredString, plotStyleTable)
#undef ODDG_PLOT_VALUE

  void getPlotPaperSize(double& width, double& height) const {
    width = setup_.paperWidth;
    height = setup_.paperHeight;
  }
  void setPlotPaperSize(double width, double height) {
    setup_.paperWidth = width;
    setup_.paperHeight = height;
  }
  // The four values keep the order of the array, first being margins[0], here and in the setter;
  // callers have to use the same order for both.
  void getPlotMargins(double& first, double& second, double& third, double& fourth) const {
    first = setup_.margins[0];
    second = setup_.margins[1];
    third = setup_.margins[2];
    fourth = setup_.margins[3];
  }
  void setPlotMargins(double first, double second, double third, double fourth) {
    setup_.margins[0] = first;
    setup_.margins[1] = second;
    setup_.margins[2] = third;
    setup_.margins[3] = fourth;
  }
  void getPlotScalePair(double& first, double& second) const {
    first = setup_.scalePair[0];
    second = setup_.scalePair[1];
  }
  void setPlotScalePair(double first, double second) {
    setup_.scalePair[0] = first;
    setup_.scalePair[1] = second;
  }
  // Same order as in setPlotWindow, so four values read here can be passed back unchanged.
  void getPlotWindow(double& first, double& second, double& third, double& fourth) const {
    first = setup_.window[0];
    second = setup_.window[1];
    third = setup_.window[2];
    fourth = setup_.window[3];
  }
  void setPlotWindow(double first, double second, double third, double fourth) {
    setup_.window[0] = first;
    setup_.window[1] = second;
    setup_.window[2] = third;
    setup_.window[3] = fourth;
  }
  void getPlotOffset(double& first, double& second) const {
    first = setup_.offset[0];
    second = setup_.offset[1];
  }
  void setPlotOffset(double first, double second) {
    setup_.offset[0] = first;
    setup_.offset[1] = second;
  }

 private:
  // Until something is set, the values are those that OdDbPageSetup starts with.
  OdDbPageSetup setup_;
};
