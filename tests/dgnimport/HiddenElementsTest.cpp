// What is hidden in a design may arrive or not: what people see is the same.
#include <map>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbRecords.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

using Counts = std::map<std::string, size_t>;

// Counts by class what a viewer would see, so that two imports can be compared even if one of them
// holds hidden entities. References are followed and not counted. A frozen layer hides a reference
// with its contents, while a layer that is off hides what lies on it directly, so that check has
// to come after the step into the block.
void countShown(const OdDbBlockTableRecord& block, Counts& counts) {
  block.forEachEntity([&counts](const OdDbEntity& e) {
    const auto& layer = *e.layerId().get<OdDbLayerTableRecord>();
    if (!e.isVisible() || layer.isFrozen()) return;
    if (const auto reference = OdDbBlockReference::cast(&e))
      return countShown(*reference->blockTableRecord().get<OdDbBlockTableRecord>(), counts);
    if (layer.isOff()) return;
    ++counts[e.isA()->name().toStdString()];
    // Leaders are counted too, because a note could lose some of them and still be one entity.
    if (const auto note = OdDbMLeader::cast(&e)) counts["leaders"] += note->leaders.size();
  });
}

class HiddenElements : public DgnImport, public testing::WithParamInterface<const char*> {};

TEST_P(HiddenElements, AreNotSeenWhetherTheyArriveOrNot) {
  REQUIRE_SAMPLE(path, std::string("dgn/").append(GetParam()).c_str());
  Counts shown[2];
  for (const bool leftOut : {false, true}) {
    importer->properties()->put("DontImportInvisibleElements", leftOut);
    // Without this reset the second import would be given the drawing of the first as its target.
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(path), OdImporter::kSuccess);
    countShown(*drawing->getModelSpaceId().get<OdDbBlockTableRecord>(), shown[leftOut]);
  }
  EXPECT_EQ(shown[0], shown[1]);
}

INSTANTIATE_TEST_SUITE_P(Samples, HiddenElements,
                         testing::Values("text-on-curve.dgn", "road/BSI400-P02-Plan_Profile.dgn",
                                         "dimensions-and-tags.dgn", "schematic.dgn",
                                         "city/BSI200-R03-Public Works.dgn"));

}  // namespace
