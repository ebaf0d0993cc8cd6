// What a real design has become can be saved, and opens again with the same entities.
#include <map>

#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimAssoc.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

// Imports a sample design, counts what the drawing holds by kind, then writes the drawing to
// memory as DWG and as DXF, reads each back into a new database and expects the same counts. The
// counting folds together kinds that may stand for one another, so a mere change of form is no
// difference, while a lost or added entity is. Both formats are initialized before the first
// write.
class SavedDesign : public DgnImport, public testing::WithParamInterface<const char*> {};

// How many there are of each kind. Files get regions as their curves, tables as their blocks,
// and polygons as a hatch and its outline.
std::map<std::string, int> census(const OdDbDatabase& drawing) {
  std::map<std::string, int> counts;
  drawing.table(OdDbFields::kBlocks)->forEach<OdDbBlockTableRecord>([&](const auto& block) {
    block.forEachEntity([&](const OdDbEntity& e) {
      const OdString kind = e.isA()->name();
      // A polygon adds one hatch and one curve, just what a separate hatch and outline would add.
      // The early return keeps it from being counted under its own name too.
      if (kind == "AcDbMPolygon") {
        ++counts["AcDbHatch"];
        ++counts["curve"];
        return;
      }
      ++counts[kind == "AcDbTable"                                        ? "AcDbBlockReference"
               : kind == "AcDbRegion" || e.isKindOf(OdDbCurve::rxClass()) ? "curve"
                                                                          : kind.toStdString()];
      // A note counts twice, once by kind and once by its words, so changed text shows even where
      // the number of notes stays the same.
      if (const auto note = OdDbMLeader::cast(&e)) ++counts[note->content.text.toStdString()];
    });
  });
  // Associations of dimensions aren't entities of a block, so the loop above can't meet them; they
  // are looked for among the objects of the whole database.
  for (OdDbObjectId id : drawing.allObjects())
    if (id.get<OdDbDimAssoc>()) ++counts["tie"];
  return counts;
}

TEST_P(SavedDesign, OpensAgainWithTheSameEntities) {
  REQUIRE_SAMPLE(path, std::string("dgn/").append(GetParam()).c_str());
  odDwgInitialize();
  dxfInitialize();
  ASSERT_EQ(import(path), 0);
  // Counted before either write, so both formats are held against the drawing as it was imported.
  const auto arrived = census(*drawing);
  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    OdMemoryStream file;
    drawing->writeFile(&file, type, OdDb::kR2018);
    const auto again = odNew<OdDbDatabase>();
    again->readFile(&file);
    EXPECT_THAT(again->messages, testing::IsEmpty());
    EXPECT_EQ(census(*again), arrived);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Samples, SavedDesign,
    testing::Values("campus-3d.dgn", "complex-elements.dgn", "detail/sheet.dgn",
                    "dimension-odd-style.dgn", "dimension-own-text.dgn", "dimensions-74.dgn",
                    "dimensions-and-tags.dgn", "item-types.dgn", "line-styles.dgn", "links.dgn",
                    "materials.dgn", "mesh-kinds.dgn", "multilines.dgn", "note.dgn", "rasters.dgn",
                    "schematic.dgn", "section-plan.dgn", "solids.dgn", "stored-image.dgn",
                    "table-2.7.dgn", "tags.dgn", "text-nodes.dgn", "three-models.dgn"));

}  // namespace
