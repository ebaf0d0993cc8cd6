// What a save must not change besides the geometry.
#pragma once

#include <QString>

class RDocument;

inline constexpr const char* kUsualFilters[] = {"R32 [2018] DWG",        "R32 [2018] DXF",
                                                "R15 [2000/LT2000] DWG", "R15 [2000/LT2000] DXF",
                                                "R14 [LT98/LT97] DWG",   "R14 [LT98/LT97] DXF"};

// What every release leaves of a name.
QString plainName(const QString& name);

// The unit, the texts of dimensions, the states of layers, variables, views, papers and plot
// settings.
void expectSettingsKept(const RDocument& before, const RDocument& after);
