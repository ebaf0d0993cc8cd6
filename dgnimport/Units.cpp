/*
 * Looks up constant tables: a length in metres gives the unit code of a drawing and the code gives
 * the length, and a size in millimetres gives the nearest standard sheet. Nothing is kept between
 * calls. A unit that isn't in the table comes back as 0 or as no value, whereas a paper size is
 * answered with some sheet, however far off it is.
 */
#include "dgnimport/Units.h"

#include <cmath>
#include <limits>

namespace TD_DGN_IMPORT {

namespace {

// Entries 2 and 21 differ by only two parts in a million, so the tolerance of the search must stay
// well below that to tell them apart.
constexpr std::pair<int, double> kMetersOfUnits[] = {{1, 0.0254},
                                                     {2, 0.3048},
                                                     {3, 1609.344},
                                                     {4, 0.001},
                                                     {5, 0.01},
                                                     {6, 1},
                                                     {7, 1000},
                                                     {8, 2.54e-8},
                                                     {9, 2.54e-5},
                                                     {10, 0.9144},
                                                     {11, 1e-10},
                                                     {12, 1e-9},
                                                     {13, 1e-6},
                                                     {14, 0.1},
                                                     {15, 10},
                                                     {16, 100},
                                                     {17, 1e9},
                                                     {18, 1.495978707e11},
                                                     {19, 9.4607304725808e15},
                                                     {20, 3.0856775814913673e16},
                                                     {21, 1200 / 3937.0}};

struct StandardPaper {
  const char* name;
  double shortSide, longSide;
  bool inInches;
};
constexpr StandardPaper kPapers[] = {
    {"ISO_A4", 210, 297, false},    {"ISO_A3", 297, 420, false},  {"ISO_A2", 420, 594, false},
    {"ISO_A1", 594, 841, false},    {"ISO_A0", 841, 1189, false}, {"ISO_2A0", 1189, 1682, false},
    {"ISO_4A0", 1682, 2378, false}, {"ISO_A5", 148, 210, false},  {"ISO_B4", 250, 353, false},
    {"ISO_B3", 353, 500, false},    {"ISO_B2", 500, 707, false},  {"ISO_B1", 707, 1000, false},
    {"ISO_B0", 1000, 1414, false},  {"ANSI_A", 8.5, 11, true},    {"ANSI_B", 11, 17, true},
    {"ANSI_C", 17, 22, true},       {"ANSI_D", 22, 34, true},     {"ANSI_E", 34, 44, true},
    {"ARCH_A", 9, 12, true},        {"ARCH_B", 12, 18, true},     {"ARCH_C", 18, 24, true},
    {"ARCH_D", 24, 36, true},       {"ARCH_E1", 30, 42, true},    {"ARCH_E", 36, 48, true}};

}  // namespace

int insertionUnitOfMeters(double meters) {
  // The difference is relative, so one tolerance serves tiny and huge units alike. A length of 0
  // gives a ratio of 0, which matches no entry.
  for (const auto& [unit, length] : kMetersOfUnits)
    if (std::fabs(meters / length - 1) < 1e-7) return unit;
  return 0;
}

std::optional<double> metersOfInsertionUnit(int unit) {
  for (const auto& [known, length] : kMetersOfUnits)
    if (known == unit) return length;
  return std::nullopt;
}

// Sheets are compared by the distance between the two sizes. For 300 by 200 the lying ISO_A4 is
// off by 3 and 10, about 10.4 in all, and wins as ISO_A4_(297.00_x_210.00_MM). A square counts as
// lying.
PaperSize closestPaperSize(double width, double height) {
  const bool isUpright = height > width;
  PaperSize closest{};
  double distance = std::numeric_limits<double>::infinity();
  for (const StandardPaper& paper : kPapers) {
    const double across = isUpright ? paper.shortSide : paper.longSide,
                 up = isUpright ? paper.longSide : paper.shortSide;
    const double unit = paper.inInches ? 25.4 : 1;
    const double own = std::hypot(across * unit - width, up * unit - height);
    // The first sheet is taken at any distance, so even a size that isn't a number gets a name.
    // Later a tie leaves the earlier sheet.
    if (!closest.name.isEmpty() && !(own < distance)) continue;
    distance = own;
    const OdString size = OdString::number(across, 'f', 2) + "_x_" + OdString::number(up, 'f', 2);
    // The name tells the sides in the sheet's own unit, but width and height are in millimetres
    // for inch sheets too.
    closest = {paper.name + ("_(" + size + (paper.inInches ? "_Inches)" : "_MM)")), across * unit,
               up * unit};
  }
  return closest;
}

}  // namespace TD_DGN_IMPORT
