// Dimensions of designs in drawings.
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgFormat.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

using Points = std::vector<OdGePoint3d>;

class DimensionImport : public DgnImport {
 protected:
  DimensionImport() {
    const auto font = odNew<OdDgFontTableRecord>();
    font->setKind(font->kTrueType);
    font->setName("Arial");
    design->getTable<OdDgFontTable>(kOdDgForWrite)->add(font);
  }
  // Letters 2 high, arrows 3 long, one decimal.
  OdDgDimensionPtr dimension(int type, const Points& points, double offset = 0) {
    const OdDgDimensionPtr d = ElementClassMap::createElement(33, type);
    d->setDatabase(design.get());
    d->setLevelEntryId(kDgDefaultLevel);
    for (const OdGePoint3d& p : points) {
      OdDgDimPoint point;
      point.position = p;
      if (d->getPointsCount() == (d->isAngular() ? 1 : 0)) point.offset1 = offset;
      point.setJustification(OdDgDimPoint::kCenter);
      d->addPoint(point);
    }
    OdDgDimTextInfo info = d->getTextInfo();
    info.textWidth = info.textHeight = 2;
    info.font = 1024;
    d->setTextInfo(info);
    OdDgDimGeometry g;
    for (double* distance : g.distances()) *distance = 0.5;
    g.terminatorWidth = 3;
    g.terminatorHeight = 1;
    d->setGeometry(g);
    OdDgDimTextFormat format;
    format.primaryAccuracy = d->isAngular() ? 1 : 129;
    d->setTextFormat(format);
    d->setFlag(kDimArrowheadMode, 2);
    return d;
  }
};

// Its letters, without codes for their look.
OdString shownText(const OdDbDimension& d) {
  OdString text;
  d.dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&text](const OdDbEntity& e) {
    if (const auto line = OdDbText::cast(&e)) text += line->textString();
    if (const auto lines = OdDbMText::cast(&e)) text += lines->contents();
  });
  return text;
}

TEST_F(DimensionImport, EachKindStaysADimension) {
  struct Expected {
    const char* kind;
    double value;
    Points points;  // measured
  };
  const struct {
    int type;
    Points points;
    double offset;
    std::vector<Expected> expected;
  } cases[] = {
      {OdDgDimension::kSizeArrow, {{0, 0, 0}, {40, 5, 0}, {90, 0, 0}}, 10, {}},
      {OdDgDimension::kSingleLocation, {{0, 0, 0}, {40, 5, 0}, {90, 0, 0}}, 10, {}},
      {OdDgDimension::kStackedLocation, {{0, 0, 0}, {40, 5, 0}, {90, 0, 0}}, 10, {}},
      {OdDgDimension::kAngleSize, {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}}, 5, {}},
      {OdDgDimension::kArcSize, {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}}, 5, {}},
      {OdDgDimension::kAngleLocation, {{0, 0, 0}, {30, 0, 0}, {30, 30, 0}, {0, 30, 0}}, 5, {}},
      {OdDgDimension::kRadius, {{10, 10, 0}, {50, 10, 0}, {90, 10, 0}}, 0, {}},
      {OdDgDimension::kDiameter, {{10, 10, 0}, {50, 10, 0}, {20, 10, 0}}, 0, {}},
      {OdDgDimension::kDiameterParallel, {{10, 10, 0}, {50, 10, 0}, {10, 80, 0}}, 0, {}},
      {OdDgDimension::kOrdinate, {{0, 0, 0}, {5, 40, 0}, {0, -30, 0}}, 20, {}},
  };
  for (const auto& c : cases) {
    const OdDgDimensionPtr d = dimension(c.type, c.points, c.offset);
    if (c.type == OdDgDimension::kAngleSize || c.type == OdDgDimension::kAngleLocation) {
      OdDgDimTextFormat f = d->getTextFormat();
      f.flags.set(f.kShowAngle, true);
      d->setTextFormat(f);
    }
    if (c.type == OdDgDimension::kOrdinate)
      for (int i = 0; i < 3; ++i) {
        OdDgDimPoint p = d->getPoint(i);
        p.offset1 = 20;
        d->setPoint(i, p);
      }
    model->addElement(d);
  }
  EXPECT_EQ(import(), 0);
  for (const OdString& m : drawing->messages) printf("%s\n", qPrintable(m));
  for (const auto* d : all<OdDbDimension>()) {
    const OdDbDimVars v = d->dimVars();
    OdGeExtents3d e;
    d->getGeomExtents(e);
    printf("%s %g text [%s] [%s] shown [%s] at %g %g TXT %g ASZ %g SCALE %g  ext %g %g .. %g %g\n",
           qPrintable(d->isA()->dxfName), d->measurement(), qPrintable(d->dimensionText()),
           qPrintable(v.DIMPOST), qPrintable(shownText(*d)), d->textPosition().x,
           d->textPosition().y, v.DIMTXT, v.DIMASZ, v.DIMSCALE, e.min.x, e.min.y, e.max.x, e.max.y);
  }
}

}  // namespace
