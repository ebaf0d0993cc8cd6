// Drawings of other programs, which are witnesses for what reader and writer could get wrong
// together.
#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <cmath>
#include <map>
#include <set>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "kit/dxf/DxfGroups.h"
#include "kit/modeler/OdModelerBody.h"
#include "tests/support/samples.h"

namespace {

// Each call runs the initialisers first, so a test can also be run alone. What the reader
// complains about stays in db->messages for the caller to judge.
OdDbDatabasePtr open(const QString& path) {
  odDbInitialize();
  odDwgInitialize();
  dxfInitialize();
  OdFileBuf file(path, QIODevice::ReadOnly);
  OdDbDatabasePtr db = odNew<OdDbDatabase>();
  db->readFile(&file);
  return db;
}

// Every field of every record and entity, as "LAYER WALLS" or "LINE DOOR 17" and its values by
// group code.
using Fields = std::map<int, QByteArrayList>;
// Both databases go through the same DXF writer and are then taken apart into groups, so
// differences come from what reading made of the files. Entities have a running number for each
// kind and block in place of a handle, which makes their order part of the comparison.
std::map<QByteArray, Fields> fieldsOf(OdDbDatabase& db, OdDb::DwgVersion version) {
  OdMemoryStream file;
  db.writeFile(&file, OdDb::kDxf, version);
  DxfGroups in(reinterpret_cast<const char*>(file.bytes().data()), file.bytes().size());
  std::map<QByteArray, Fields> all;
  std::map<QByteArray, int> counts;
  QByteArray section, block;
  std::vector<DxfGroup> groups;
  for (DxfGroup start; in.next(start);) {
    in.object(groups);
    Fields fields;
    // Old releases have names in capitals and without blanks; handles differ for what a file lacks.
    for (const DxfGroup& g : groups)
      if (OdResBuf::typeOfCode(g.code) != OdResBuf::kHandle && g.code != 5 && g.code != 102)
        fields[g.code] << (g.code == 1 ? g.toBytes()
                                       : g.toBytes().trimmed().toUpper().replace(' ', '_'));
    const QByteArray kind = start.toBytes();
    if (kind == "SECTION") {
      section = fields[2].first();
    } else if (section == "TABLES" && fields.count(2) && kind != "TABLE") {
      constexpr int kReferenced = 64;  // which DXF files don't tell
      // Only bit 64 is taken out of the flags: 68 becomes 4, and 4 stays 4. first() needs a filled
      // list, so each of these records has to carry a group 70.
      if (kind != "BLOCK_RECORD")
        fields[70].first() = QByteArray::number(fields[70].first().toInt() & ~kReferenced);
      all[kind + ' ' + fields[2].first()] = fields;
    } else if (section == "BLOCKS" || section == "ENTITIES") {
      if (kind == "BLOCK") block = fields[2].first();
      // One file may name the standard style where the other leaves it out. Entities without any
      // text get the default too, which changes nothing as both sides get it.
      if (!fields.count(7)) fields[7] << "STANDARD";
      const QByteArray place = kind + ' ' + block;
      all[place + ' ' + QByteArray::number(++counts[place])] = fields;
      // The end mark is still counted in its block; the name is cleared after that, so that
      // entities outside of blocks don't get the name of the last one.
      if (kind == "ENDBLK") block.clear();
    }
  }
  return all;
}

// Old DXF files have six decimals.
bool isSame(const QByteArray& a, const QByteArray& b) {
  // Only a decides whether numbers are compared, and a b that is no number counts as 0. So "0"
  // agrees with "ABC" but "ABC" doesn't agree with "0", and a difference is sure to show only if
  // both directions are compared.
  bool isNumber = false;
  const double number = a.toDouble(&isNumber);
  return isNumber ? std::fabs(number - b.toDouble()) < 1e-6 : a == b;
}

}  // namespace

TEST(RealDrawings, openWithoutRecovery) {
  REQUIRE_SAMPLE(known, "dwg/r2007-large.dwg");
  for (const QFileInfo& file : QFileInfo(known).dir().entryInfoList({"*.dwg", "*.dxf"})) {
    SCOPED_TRACE(qPrintable(file.fileName()));
    const OdDbDatabasePtr db = open(file.filePath());
    // The text behind the check is put together only when it fails, so front() isn't called on an
    // empty list.
    EXPECT_TRUE(db->messages.empty()) << qPrintable(db->messages.front());
  }
}

TEST(RealDrawings, solidsHaveAllTheirFaces) {
  const struct {
    const char* name;
    int solids, lostFaces;
  } cases[] = {{"dwg/r2013-solids.dwg", 13, 0},  {"dwg/r2018-sparse-section.dwg", 14, 0},
               {"dwg/r2018-joint.dwg", 1, 0},    {"dwg/threads.dwg", 11, 0},
               {"dwg/lofts.dwg", 1, 0},          {"dwg/ball-corner.dwg", 30, 0},
               {"dwg/cylinder-faces.dwg", 1, 0}, {"dwg/domes.dwg", 2, 0},
               {"dwg/fan-blade.dwg", 1, 0},      {"dwg/elbow.dwg", 2, 0},
               {"dwg/spring.dwg", 1, 1}};  // a face without width
  for (const auto& [name, expected, expectedLost] : cases) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const OdDbDatabasePtr db = open(path);
    int solids = 0, lostFaces = 0;
    // This goes through the whole database and not just the model space, so solids inside of
    // blocks count as well.
    for (OdDbObjectId id : db->allObjects())
      if (const auto* solid = id.get<OdDb3dSolid>()) {
        int lost = 0;
        // A solid counts when it yields at least one mesh. The faces that it lost come back
        // through the argument and are summed apart.
        solids += !OdModelerBody(solid->body()).meshes(lost).empty();
        lostFaces += lost;
      }
    EXPECT_EQ(solids, expected);
    EXPECT_EQ(lostFaces, expectedLost);
  }
}

TEST(RealDrawings, dwgAndDxfOfOneDrawingAgree) {
  const struct {
    std::string name;
    std::set<std::string> differences;  // of the files themselves
  } cases[] = {
      {"dwg/r14-pair", {}},
      // The data of a foreign class, whose texts stand apart in the DXF file.
      {"dwg/r2010-pair", {"ACAD_PROXY_ENTITY 161", "ACAD_PROXY_ENTITY 310"}},
      // Its DXF file is of R12: no outline fonts, and none of the newer extended data.
      {"dwg/r2018-pair",
       {"STYLE 3", "STYLE 1000", "STYLE 1001", "STYLE 1002", "STYLE 1070", "STYLE 1071",
        "DIMSTYLE 1000", "DIMSTYLE 1001", "DIMSTYLE 1002", "DIMSTYLE 1040", "DIMSTYLE 1070",
        "VPORT 1001", "VPORT 1070"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    REQUIRE_SAMPLE(dwgPath, (c.name + ".dwg").c_str());
    REQUIRE_SAMPLE(dxfPath, (c.name + ".dxf").c_str());
    const OdDbDatabasePtr dwg = open(dwgPath), dxf = open(dxfPath);
    // Both are written as the older of the two releases, so that neither shows fields for which
    // the other's release has no place.
    const OdDb::DwgVersion version = std::min(dwg->originalVersion(), dxf->originalVersion());
    auto a = fieldsOf(*dwg, version), b = fieldsOf(*dxf, version);
    EXPECT_GT(a.size(), 100u);
    std::set<std::string> differences;
    // The second map is taken by value because looking up a missing object or code adds an empty
    // list to it. That empty list then differs from the values, and the caller's map stays as it
    // was for the second call.
    const auto compare = [&](const auto& from, auto to) {
      for (const auto& [object, fields] : from)
        for (const auto& [code, values] : fields) {
          const QByteArrayList& others = to[object][code];
          if (!std::equal(values.begin(), values.end(), others.begin(), others.end(), isSame))
            differences.insert(object.split(' ').first().toStdString() + ' ' +
                               std::to_string(code));
        }
    };
    compare(a, b);
    compare(b, a);
    // The sets must be equal, so a listed difference that no longer occurs fails as well.
    EXPECT_EQ(differences, c.differences);
  }
}
