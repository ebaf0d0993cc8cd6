// A design for dimensions of all kinds.
#pragma once

#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "tests/dgnimport/ElementImport.h"

using Points = std::vector<OdGePoint3d>;

// The font is the one that dimension() and its users call 1024. The dimensions it builds are not
// yet in a model: a test may change them first and then add them to a model or a cell.
class DimensionImport : public ElementImport {
 protected:
  DimensionImport() {
    const auto font = OdDgFontTableRecord::createObject();
    font->setType(font->kTrueType);
    font->setName("Arial");
    design->getFontTable(kOdDgForWrite)->add(font);
  }
  // Letters 2 high, arrows 3 long, one decimal.
  OdDgDimensionPtr dimension(int type, const Points& points, double offset = 0) {
    const OdDgDimensionPtr d = ElementClassMap::createElement(OdDgType::kDimension, type);
    d->setDatabase(design.get());
    d->setLevelEntryId(kDgDefaultLevel);
    for (const OdGePoint3d& p : points) {
      OdDgDimPoint point;
      point.position = p;
      // The count before adding is the index of this point. The offset belongs to the first point,
      // for angles to the second, since their first is the vertex, and for ordinates to each.
      if (type == d->kOrdinate || d->getPointsCount() == (d->isAngular() ? 1 : 0))
        point.offset1 = offset;
      point.setModeCode(OdDgDimPoint::kCenter);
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
    // The same code differs by kind: 1 is one decimal for an angle but halves for a length, where
    // one decimal is 129.
    format.primaryAccuracy = d->isAngular() ? 1 : 129;
    format.flags.set(format.kShowAngle, type == d->kAngleSize || type == d->kAngleLocation);
    d->setTextFormat(format);
    d->setFlag(kDimArrowheadMode, 2);
    return d;
  }
};

// Compares by distance, so the tolerance holds for the three coordinates together.
inline void expectNear(const OdGePoint3d& a, const OdGePoint3d& b, double tolerance = 1e-9) {
  EXPECT_LT(a.distanceTo(b), tolerance) << a.x << ' ' << a.y << ' ' << a.z;
}
