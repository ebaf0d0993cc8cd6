// The pictures that we draw of dimensions, beside those that the dimensions' own programs stored.
#include <map>

#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/database/OdDbMText.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

// Holds sums and counts rather than single entities, so that a line drawn in two parts equals the
// same line drawn in one.
struct Picture {
  double lines = 0;                // their length
  std::map<OdString, int> pieces;  // by class; of lines it only matters whether there are any
  QStringList labels;
  OdGePoint3d text;
  double textHeight = 0;
};

// The dimension must have a block, since the record is used without a check.
Picture pictureOf(const OdDbDimension& dimension) {
  Picture picture;
  const OdGeMatrix3d place = dimension.blockTransform();
  dimension.dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& e) {
    if (e.isA()->name() == "AcDbPoint") return;
    // This makes an entry of 0 for lines and arcs too, so comparing the maps also finds pictures
    // where one has arcs and the other none.
    int& count = picture.pieces[e.isA()->name()];
    if (const auto line = OdDbLine::cast(&e)) {
      picture.lines += line->startPoint().distanceTo(line->endPoint());
    } else if (const auto arc = OdDbArc::cast(&e)) {
      // An arc across the zero direction, say from 5.5 to 1, gives -4.5 here and 1.78 after a full
      // turn is added.
      const double angle = arc->endAngle() - arc->startAngle();
      picture.lines += (angle < 0 ? angle + k2Pi : angle) * arc->radius();
    } else {
      ++count;
    }
    if (const auto text = OdDbMText::cast(&e)) {
      picture.labels << OdString(text->contents()).remove("\\A1;");
      picture.text = picture.text + (place * text->location()).asVector();
      picture.textHeight = text->textHeight();
    }
  });
  if (!picture.labels.isEmpty())
    picture.text = OdGePoint3d() + picture.text.asVector() / picture.labels.size();
  return picture;
}

class DimensionPictures : public SavedDrawing {};

TEST_F(DimensionPictures, LookAsOtherProgramsDrawThem) {
  struct Share {
    int all = 0, right = 0;
  };
  std::map<OdString, Share> kinds;
  for (const char* name :
       {"dwg/diameters.dwg", "dwg/dimension-colors.dwg", "dwg/dimension-factor.dwg",
        "dwg/fractions.dwg", "dwg/linear-dimensions.dwg", "dwg/long-solid.dwg",
        "dwg/multileaders.dwg", "dwg/r2013-solids.dwg", "dwg/r2018-sparse-section.dwg",
        "dwg/radial-dimensions.dwg", "dwg/tolerances-and-logo.dwg"}) {
    REQUIRE_SAMPLE(path, name);
    const OdDbDatabasePtr drawing = open(path);
    for (OdDbDimension* dimension : all<OdDbDimension>(*drawing)) {
      if (!dimension->dimBlockId().get<OdDbBlockTableRecord>()) continue;
      const Picture theirs = pictureOf(*dimension);
      // The stored words are used again, so the comparison is about layout and not about how a
      // number is written. \X splits a dimension's text at its line: labels 12 and [305] become
      // 12\X[305].
      dimension->setDimensionText(theirs.labels.join("\\X"));
      dimension->setDimBlockId({});
      dimension->recomputeDimBlock();
      const Picture ours = pictureOf(*dimension);
      // For 100 units of lines, 97 to 103 pass. If neither picture has labels, the distance and
      // its limit are both 0, which passes too.
      const bool isRight = std::fabs(ours.lines - theirs.lines) <= 0.03 * theirs.lines &&
                           ours.pieces == theirs.pieces &&
                           ours.text.distanceTo(theirs.text) <= theirs.textHeight;
      Share& share = kinds[dimension->isA()->name()];
      ++share.all;
      share.right += isRight;
      if (!isRight)
        printf("%s %s: %g of lines for %g\n", name, qPrintable(dimension->objectId().handleText()),
               ours.lines, theirs.lines);
    }
  }
  const struct {
    const char* kind;
    int all, right;
  } reached[] = {{"AcDbRotatedDimension", 164, 160},  {"AcDbAlignedDimension", 7, 7},
                 {"AcDbRadialDimension", 20, 20},     {"AcDbDiametricDimension", 24, 24},
                 {"AcDb2LineAngularDimension", 3, 3}, {"AcDb3PointAngularDimension", 1, 1}};
  for (const auto& r : reached) {
    // The total must match exactly, so dimensions that are no longer read or have lost their block
    // are noticed; the count of right ones is a floor. A class that never occurred counts as 0 and
    // fails.
    EXPECT_EQ(kinds[r.kind].all, r.all) << r.kind;
    EXPECT_GE(kinds[r.kind].right, r.right) << r.kind;
  }
}

// Their text style has a height, which the scale of the other sizes leaves alone.
TEST_F(DimensionPictures, LettersAreAsTallAsTheirTextStyleSays) {
  REQUIRE_SAMPLE(path, "dwg/r2004-hatches.dwg");
  const OdDbDatabasePtr drawing = open(path);
  const double drawn = pictureOf(*all<OdDbDimension>(*drawing)[0]).textHeight;
  // The product is the height drawn, so under a scale of 2 a fixed height of 5 needs a DIMTXT of
  // 2.5.
  const OdDbDimVars usual = OdDbDimensionUse(*drawing).usualVars();
  EXPECT_NEAR(usual.DIMTXT * usual.DIMSCALE, drawn, 1e-6);
}

}  // namespace
