/*
 * Checks the V7 reader and writer against one real design. The first test reads it and compares
 * totals, header values and known strings, going through nested records with walk; the second
 * writes the design it has just read and expects the very bytes of the file. Both depend on the
 * contents of the sample, so the expected numbers hold for that file alone.
 */
#include <gmock/gmock.h>

#include <map>

#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/support/samples.h"

// Every record, components included.
static void walk(const CIsffRecordsList& list,
                 const std::function<void(CRecHeader&, int depth)>& visit, int depth = 0) {
  for (const auto& r : list) {
    visit(*r, depth);
    // Plain records return null here, which ends the recursion; a parent is visited before its
    // components.
    if (CIsffRecordsList* components = r->getComponents()) walk(*components, visit, depth + 1);
  }
}

TEST(V7Design, HoldsWhatTheFileHolds) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  const auto design = I_dgLibraryImpl::readFile(path);
  EXPECT_EQ(design->getCount(), 124);

  const CIsffSettings& header = *design->getDesignHeader();
  EXPECT_FALSE(header.is3D());
  EXPECT_EQ(header.getWorkingUnits().masterUnitName, "ft");
  EXPECT_EQ(header.getWorkingUnits().subunitsPerMasterUnit, 100u);
  EXPECT_EQ(header.getWorkingUnits().uorsPerSubunit, 1u);
  EXPECT_EQ(design->getColorMapInterface()->getDescription().trimmed(), "j:\\ctb\\jgcolor.tbl");

  // Lines are counted by depth, index 0 for the design itself and 1 for components, so the array
  // has room for one level of nesting.
  int lines[2] = {0, 0}, cells = 0;
  QStringList texts, references;
  walk(*design, [&](CRecHeader& r, int depth) {
    if (auto* line = dynamic_cast<CIsffLine*>(&r)) {
      ++lines[depth];
      // The stored range must match the box of the end points. Z is left out of it, as the design
      // is 2D.
      OdGeExtents3d box;
      for (int i : {0, 1}) box.addPoint(line->getVertex(i));
      EXPECT_EQ(line->getRange().min.convert2d(), box.min.convert2d());
      EXPECT_EQ(line->getRange().max.convert2d(), box.max.convert2d());
    } else if (auto* cell = dynamic_cast<CIsffCellInst*>(&r)) {
      // The comparison counts as 1 or 0, so only cells of that name add up.
      cells += cell->getName() == "DIVIOF";
    } else if (auto* text = dynamic_cast<CIsffText*>(&r)) {
      texts += text->getText();
    } else if (auto* reference = dynamic_cast<CIsffReference*>(&r)) {
      references += reference->getFileSpecification();
    }
  });
  EXPECT_EQ(lines[0], 24);
  EXPECT_EQ(lines[1], 168);
  EXPECT_EQ(cells, 24);
  EXPECT_EQ(texts.size(), 52);
  EXPECT_TRUE(texts.contains("WSDOT") && texts.contains("COLFAX"));
  EXPECT_EQ(references.size(), 10);
  EXPECT_TRUE(references.contains("j:\\special\\EmergMgtDOT\\wallst.dgn"));
}

TEST(V7Design, ComesBackByteForByte) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  const QByteArray file = readFile(path);
  const std::vector<uint8_t> again =
      I_dgLibraryImpl::writeBytes(*I_dgLibraryImpl::readBytes(OdByteReader(file)));
  EXPECT_EQ(QByteArray(reinterpret_cast<const char*>(again.data()), int(again.size())), file);
}
