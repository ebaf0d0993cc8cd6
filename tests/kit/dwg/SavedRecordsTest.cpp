// The records that we write, bit by bit against those of other programs and against the layout.
#include <gmock/gmock.h>

#include <map>
#include <set>
#include <string>

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbXref.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

// The data of each object as binary digits, then its references with their kinds.
std::map<OdDbHandle, std::string> recordsOf(const OdByteReader& bytes) {
  OdDwgFaults faults(false);
  const OdDwgFile file = odReadDwgFile(bytes, faults);
  std::map<OdDbHandle, std::string> all;
  // The object map gives handle and offset of each record, and the handle becomes the key. So
  // records can be compared although they lie at different places in two files.
  for (const OdDwgMapEntry& entry :
       odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults)) {
    const OdDwgRecord record =
        odReadDwgRecord(file.section(OdDwgSection::kObjects), entry.offset, file.release);
    OdDwgBitReader in(record.data);
    const OdDwgIdentity identity = odReadDwgIdentity(in, record, file.release);
    // The identity has been read by now, so the digits begin behind it and end where the
    // references start. One bit too many shifts all that follow it, which is why whole strings are
    // compared.
    std::string& text = all[entry.handle];
    while (in.tell() < identity.handlesAt) text += in.b() ? '1' : '0';
    // A reference takes at least one byte, so fewer than eight bits at the end can only be
    // filling.
    while (in.left() >= 8) {
      const OdDwgHandle reference = in.h();
      // Codes above the hard pointer tell the distance from the object's own handle. They are
      // turned into absolute ones and count as soft pointers: in object 100, "one further" and
      // "101" give the same text.
      const bool isRelative = reference.code > OdDbFields::kHardPointer;
      const int kind = isRelative ? int(OdDbFields::kSoftPointer) : reference.code;
      text += ' ' + std::to_string(kind) + '.' + std::to_string(reference.absolute(entry.handle));
    }
  }
  return all;
}

// Written as programs do that have another layout of the class.
template <class Object>
class Varied : public Object {
 public:
  // Zero is the value that the fields are put back to after each object; other numbers choose
  // another way to write the same class.
  int layout = 0;
  void fields(OdDbFields& f) override {
    // The cast holds only for DWG fields, hence the question before it. The layout is set back
    // afterwards, or the next object written through the same fields would get it too.
    if (f.dwg()) static_cast<OdDwgFields&>(f).layout = layout;
    Object::fields(f);
    if (f.dwg()) static_cast<OdDwgFields&>(f).layout = 0;
  }
};

class SavedRecords : public SavedDrawing {
 protected:
  // Of these classes every record is as the other program wrote it.
  void compare(const char* name, const std::set<OdString>& classes) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const QByteArray original = readFile(path);
    db = open(path);
    OdMemoryStream file;
    // The release has to be that of the original, since the bits of a record depend on it.
    db->writeFile(&file, OdDb::kDwg, db->originalVersion());
    auto ours = recordsOf(OdByteReader(file.bytes()));
    int compared = 0;
    for (const auto& [handle, theirs] :
         recordsOf(OdByteReader(original.constData(), uint64_t(original.size())))) {
      const auto* object = db->getOdDbObjectId(handle).get<OdDbObject>();
      // Objects that the database doesn't hold under this handle and classes that aren't asked for
      // are passed over.
      if (!object || !classes.count(object->isA()->name())) continue;
      // A record that we didn't write at all gives an empty text here and so fails too. The
      // failure ends only this call, and the next drawing is still compared.
      ASSERT_EQ(ours[handle], theirs) << qPrintable(object->isA()->name());
      ++compared;
    }
    // Without this, a drawing in which no listed class is found would pass.
    EXPECT_GT(compared, 0);
  }
};

TEST_F(SavedRecords, areThoseOfTheProgramThatMadeTheDrawing) {
  // Other classes differ in what is free to choose: erased entries of lists, two ways to say one
  // thing.
  const std::set<OdString> dimensions{"AcDb3PointAngularDimension", "AcDbAlignedDimension",
                                      "AcDbDiametricDimension", "AcDbRotatedDimension"};
  std::set<OdString> classes{"AcDbArc",
                             "AcDbAttribute",
                             "AcDbAttributeDefinition",
                             "AcDbEllipse",
                             "AcDbLayerTableRecord",
                             "AcDbLinetypeTableRecord",
                             "AcDbMLeaderStyle",
                             "AcDbMText",
                             "AcDbMlineStyle",
                             "AcDbPoint",
                             "AcDbPolyline",
                             "AcDbSolid",
                             "AcDbSpline",
                             "AcDbText",
                             "AcDbTextStyleTableRecord",
                             "AcDbViewportTableRecord"};
  // The dimensions have a set of their own because the last drawing is held to these classes only,
  // while the others are held to all.
  classes.insert(dimensions.begin(), dimensions.end());
  for (const char* name : {"r2000-text.dwg", "r2004.dwg", "dwg/multileaders.dwg", "r2010.dwg",
                           "dwg/r2013-solids.dwg", "dwg/r2018-sparse-section.dwg"})
    compare(name, classes);
  compare("dwg/dimension-factor.dwg", dimensions);
}

// The names are looked up by id in the material dictionary after a save, so both the entries and
// the references to them must have survived. The letters' case counts.
TEST_F(SavedRecords, nameMaterialsAsNewerProgramsExpect) {
  const OdDbDatabasePtr again = reopened(OdDb::kDwg, OdDb::kR2007);
  const OdDbDictionary& materials = *again->dictionaryNamed("ACAD_MATERIAL");
  EXPECT_EQ(materials.nameAt(again->header().CMATERIAL), "ByLayer");
  const auto* layer = again->getLayerZeroId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(materials.nameAt(layer->materialId()), "Global");
}

TEST_F(SavedRecords, tellTheDictionaryThatHoldsThem) {
  const OdDbDatabasePtr again = reopened(OdDb::kDwg);
  int entries = 0;
  for (const OdDbDictionary* dictionary : all<OdDbDictionary>(*again))
    for (const OdDbDictionary::Entry& entry : dictionary->entries()) {
      // Dictionary and entry point to each other: the dictionary lists the id, and the object has
      // the dictionary among its reactors. Both directions have to be in the file.
      EXPECT_THAT(entry.id.get<OdDbObject>()->persistentReactors(),
                  testing::Contains(dictionary->objectId()))
          << qPrintable(entry.name);
      ++entries;
    }
  // A drawing that came back without dictionaries would otherwise pass with nothing looked at.
  EXPECT_GT(entries, 5);
}

TEST_F(SavedRecords, tellTheModelFromTheSheets) {
  const OdDbDatabasePtr again = reopened(OdDb::kDwg);
  for (const OdDbLayout* layout : all<OdDbLayout>(*again)) {
    // The flag has to be set for the layout of the model space and clear for each other one, so
    // both a missing and a surplus flag fail.
    const bool isModel = layout->getBlockTableRecordId() == again->getModelSpaceId();
    EXPECT_EQ((layout->plotFlags & OdDbPlotSettings::kModelType) != 0, isModel);
  }
}

TEST_F(SavedRecords, aTrueColourHasItsNearestIndexBesideIt) {
  OdDwgFieldWriter fields(db, OdDb::kR2004);
  OdCmColor red = OdCmColor::rgb(254, 0, 0);
  uint32_t opaque = 0;
  fields.entityColor(red, opaque);
  OdDwgBitReader in{OdByteReader(fields.data.bytes())};
  // The low part is index 1, the nearest to this red, and the top bit announces the full colour.
  // In the long that follows, FE is the 254 of the red and the last two bytes are green and blue.
  // The casts keep the sign out of the comparison.
  EXPECT_EQ(uint16_t(in.bs()), 0x8001);
  EXPECT_EQ(uint32_t(in.bl()), 0xC2FE0000);
}

TEST_F(SavedRecords, ofHatchesTellBySizeWhetherTheirSplinesHaveTangents) {
  for (const bool hasTangents : {false, true}) {
    SCOPED_TRACE(hasTangents);
    OdDbHatch::Edge spline;
    spline.type = OdDbHatch::Edge::kSpline;
    // Eight knots fit four points of a cubic curve: 4 + 3 + 1.
    for (double knot : {0, 0, 0, 0, 1, 1, 1, 1}) spline.knots.append(knot);
    spline.points = {{0, 0}, {3, 5}, {7, 5}, {9, 0}};
    OdDbHatch::Loop loop;
    // The empty second edge stands behind the spline as a probe: if the reader takes the wrong
    // layout, it starts at the wrong bit and doesn't find a line there.
    loop.edges = {spline, {}};
    const auto hatch = add<Varied<OdDbHatch>>();
    hatch->appendLoop(loop);
    hatch->layout = hasTangents;
    const OdDbDatabasePtr again = reopened(OdDb::kDwg, OdDb::kR2010);
    // The hatch of the first pass stays in the drawing, so the second one is found at index 1. It
    // also means that the second file holds both layouts at once.
    const OdDbHatch& read = *all<OdDbHatch>(*again).at(hasTangents);
    ASSERT_EQ(read.numLoops(), 1);
    EXPECT_EQ(read.getLoopAt(0).edges.at(0).points.size(), 4);
    EXPECT_EQ(read.getLoopAt(0).edges.at(1).type, OdDbHatch::Edge::kLine);
  }
}

TEST_F(SavedRecords, ofLeadersTellBySizeWhatTheyHold) {
  for (int variant = 0; variant < 4; ++variant) {
    SCOPED_TRACE(variant);
    const auto leader = add<Varied<OdDbLeader>>();
    leader->appendVertex({2, 3, 4});
    leader->enableArrowHead(false);
    leader->layout = variant;
    const OdDbDatabasePtr again = reopened(OdDb::kDwg, OdDb::kR2010);
    // Each pass adds one more leader, so the variant is also the index of the newest. The arrow
    // head was switched off before, and the reader has to find it so in all four layouts.
    EXPECT_FALSE(all<OdDbLeader>(*again).at(size_t(variant))->hasArrowHead());
  }
}

TEST_F(SavedRecords, ofExternalReferencesTellBySizeWhetherTheyCountEntities) {
  const auto xref = odNew<Varied<OdDbBlockTableRecord>>();
  xref->setName("Site");
  xref->setPathName("../site.dwg");
  xref->setBlockFlags(OdDbBlockTableRecord::kXref | OdDbBlockTableRecord::kOverlay);
  xref->setOrigin({1, 2, 3});
  db->table(OdDbFields::kBlocks)->add(xref);
  for (const int variant : {0, 1})
    for (const OdDb::DwgVersion release : {OdDb::kR2004, OdDb::kR2018}) {
      // The same block is written four times, with two layouts in two releases. Path and origin
      // must both come back, as the block is looked up by its path.
      xref->layout = variant;
      const OdDbDatabasePtr again = reopened(OdDb::kDwg, release);
      const auto* read = odDbFindXref(*again, "../site.dwg").get<OdDbBlockTableRecord>();
      ASSERT_TRUE(read);
      EXPECT_EQ(read->origin(), OdGePoint3d(1, 2, 3));
    }
}

TEST_F(SavedRecords, thePlaneOfALeaderGoesThroughItsFirstPoint) {
  const auto leader = add<OdDbLeader>();
  leader->appendVertex({2, 3, 4});
  OdDwgFieldWriter fields(db, OdDb::kR2000);
  // The fields are written without a file around them, so the bits start with the leader's own
  // data and can be read in order.
  leader->fields(fields);
  OdDwgBitReader in{OdByteReader(fields.data.bytes())};
  in.b();
  in.bs();  // the kind of note
  in.bs();  // straight or curved
  ASSERT_EQ(in.bl(), 1);
  // The first three numbers are the only vertex, the next three the origin of the plane, which has
  // to be the same point.
  for (double coordinate : {2, 3, 4, 2, 3, 4}) EXPECT_EQ(in.bd(), coordinate);
}

TEST_F(SavedRecords, anAttributeOfSeveralLinesHasAllOfThem) {
  const auto lines = odNew<OdDbMText>();
  // The paragraph mark between the lines comes back as a blank in the plain text, and neither line
  // may be dropped.
  lines->setContents("Town hall\\PFirst floor");
  add<OdDbAttributeDefinition>()->setMText(lines);
  EXPECT_EQ(all<OdDbAttributeDefinition>(*reopened(OdDb::kDwg)).at(0)->textString(),
            "Town hall First floor");
}

}  // namespace
