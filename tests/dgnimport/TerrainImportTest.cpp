// Terrains arrive as what they show, and the user is told what doesn't.
#include <functional>

#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "tests/dgn/terrain/Terrains.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

using TerrainImport = ElementImport;
using Major = OdDgTerrainOptionsMajorContour;
using Minor = OdDgTerrainOptionsMinorContour;

// Imports one small terrain per case and compares the number of entities and the messages with
// what the case expects. Each case starts from the same terrain with one surface, one major and
// two minor contours, then changes its options or erases its surface, so a lower count shows what
// was left out.
TEST_F(TerrainImport, WhatIsLeftOutIsTold) {
  const struct {
    std::function<void(OdDgTerrain&)> change;
    size_t entities;
    std::vector<std::string> told;
  } cases[] = {
      {[](OdDgTerrain&) {}, 1 + 1 + 2, {}},
      {[](OdDgTerrain& t) { t.getOptions<Minor>().setInterval(1e-9); },  // too many elevations
       1 + 1,
       {"The terrain \"Quarry\" is shown without its minor contours: their interval is too small "
        "for it"}},
      {[](OdDgTerrain& t) {
         // Without this the minor contours would still add their two entities.
         t.getOptions<Minor>().setOnFlag(false);
         // Just 3000 elevations, but each contour has many segments.
         t.getOptions<Major>().setInterval(1e-3);  // too many segments
       },
       1,
       {"The terrain \"Quarry\" is shown without its major contours: their interval is too small "
        "for it"}},
      {[](OdDgTerrain& t) {
         t.getOptions<Major>().setTextFlag(true);
         t.getOptions<Major>().setTextInterval(1e-5);
       },
       1 + 1 + 2,
       {"The terrain \"Quarry\" has contours without their labels: there would be too many"}},
      {[](OdDgTerrain& t) { t.openControl(kOdDgForWrite)->erase(); },
       0,
       {"A terrain isn't shown: its surface is missing"}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    beginDesign();
    // Each case gets a drawing of its own; otherwise the counts would add up.
    importer->properties()->putAt("Database", nullptr);
    const auto tiny = odNew<OdDgTextStyleTableRecord>();
    tiny->setName("Tiny");
    tiny->setWidth(model->convertWorkingUnitsToUORs(1e-5));
    design->getTextStyleTable(kOdDgForWrite)->add(tiny);
    // From -1.5 to 1.5: the major contour at 0, the minor ones at -1 and 1.
    const auto terrain = addTerrain(*model, 3, [](double x, double) { return x / 2; });
    terrain->openControl(kOdDgForWrite)->setName("Quarry");
    terrain->getOptions<Minor>().setOnFlag(true);
    terrain->getOptions<Major>().setOnFlag(true);
    terrain->getOptions<Major>().setInterval(5);
    terrain->getOptions<Major>().setTextStyleEntryId(tiny->getEntryId());
    // Comes after the common options so that the case can override them.
    c.change(*terrain);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_EQ(kinds().size(), c.entities);
    EXPECT_EQ(messages(), c.told);
  }
}

}  // namespace
