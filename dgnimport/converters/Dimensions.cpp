// Dimensions stay dimensions: each segment becomes one, with the picture that it had in the design.
#include <algorithm>
#include <cmath>

#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/dimensions/DimensionAssociations.h"
#include "dgnimport/dimensions/DimensionSettings.h"
#include "dgnimport/dimensions/NoteContent.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbMText.h"

namespace TD_DGN_IMPORT {

namespace {

using OdDbDimensionPtr = OdSmartPtr<OdDbDimension>;

// The frame for converters that make real dimensions. A derived class creates the entity with its
// points and may add settings of its own; appending, common settings, picture and associations are
// done here, once for each measured segment.
class OdDgnDimensionImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& dimension = static_cast<const OdDgDimension&>(element);
    // Lays the dimension out as it is drawn, which yields the measured segments and their texts.
    const OdDgDimensionLayout drawing(dimension);
    const DimensionAssociations associations = collectDimensionAssociations(dimension);
    ImportedObjects all;
    for (const OdDgDimDrawListener::Measure& measure : drawing.getMeasures()) {
      const DimensionSegment segment{dimension, measure, drawing.getText(measure.textNumber)};
      const OdDbDimensionPtr entity = createDimension(segment);
      // Appending comes before the rest because attachDgnDimensionBlock takes the database from
      // the entity. The derived class's settings follow the common ones, so theirs hold where both
      // set the same variable.
      all.ids.push_back(appendImportedEntity(dimension, entity, owner));
      applyDgnDimensionSettings(segment, *entity);
      applySettings(segment, *entity);
      attachDgnDimensionBlock(segment, drawing.getMeasures().size() == 1, *entity);
      addDimensionAssociation(segment, associations, *entity);
    }
    // Nothing to measure means that no dimension was made, and the element is drawn with plain
    // entities. Otherwise the new ids are registered under the element's id, several for a chain
    // of segments.
    if (all.ids.empty())
      explodeElement(element, owner);
    else
      OdDgnImportContext::current().registerImportedObjects(element.elementId(), all);
  }

  // The only segment looks as the element does, which may show a picture that came with the file.
  static void attachDgnDimensionBlock(const DimensionSegment& segment, bool isOnlyOne,
                                      OdDbDimension& entity) {
    // With this option the picture is drawn anew from the entity's settings instead of being taken
    // from the design.
    if (OdDgnImportContext::current().options().recomputeDimensionsAfterImport)
      return entity.drawBlock(segment.text.number >= 0);
    // A dimension with several segments gives each entity just its own part, or each block would
    // show the whole chain.
    OdDbBlockTableRecord& block = makeAnonymousBlock(*entity.database(), "*D");
    if (isOnlyOne)
      explodeElement(segment.dimension, block);
    else
      explodeDimensionPart(segment.dimension, segment.measure.segment, block);
    // Exploding writes the picture where it lies in the design. The inverse takes it back into
    // block space, so that the entity's own transform puts it in the same place again and doesn't
    // move it twice.
    transformNewEntities(block, 0, entity.blockTransform().inverse());
    entity.setDimBlockId(block.objectId());
  }

 protected:
  // With its points and its normal.
  virtual OdDbDimensionPtr createDimension(const DimensionSegment& segment) const = 0;
  // Does nothing unless a derived class has more to set.
  virtual void applySettings(const DimensionSegment& segment, OdDbDimension& entity) const {}
};

// Also of diameters that are measured beside their circle.
class OdDgnLinearDimensionImportPE : public OdDgnDimensionImportPE {
  OdDbDimensionPtr createDimension(const DimensionSegment& s) const override {
    const auto& m = s.measure;
    const auto entity = odNew<OdDbRotatedDimension>();
    entity->setNormal(m.normal);
    entity->setXLine1Point(m.from);
    entity->setXLine2Point(m.to);
    entity->setDimLinePoint(m.lineEnd);
    // The angle counts from the normal's perpendicular vector, about the normal, so the normal has
    // to be set first.
    entity->setRotation(entity->normal().perpVector().angleTo(m.along, entity->normal()));
    // Extension lines at right angles to the measured direction need no oblique angle. If they
    // lean at 60 degrees to it, the product of the unit vectors is 0.5 and the angle is set to 60
    // degrees, in radians.
    if (std::fabs(m.along.dot(m.up)) > 1e-6)
      entity->setOblique(m.along.angleTo(m.up, entity->normal()));
    return entity;
  }
};

class OdDgnAngularDimensionImportPE : public OdDgnDimensionImportPE {
  OdDbDimensionPtr createDimension(const DimensionSegment& s) const override {
    const auto& m = s.measure;
    // What shows no angle measures the length of the arc. Both kinds take the same points, so the
    // rest is shared.
    const OdSmartPtr<OdDb3PointAngularDimension> entity =
        s.dimension.showsAngle()
            ? odNew<OdDb3PointAngularDimension>()
            : OdSmartPtr<OdDb3PointAngularDimension>(odNew<OdDbArcDimension>());
    entity->setNormal(m.normal);
    entity->setCenterPoint(s.dimension.getPosition(0));
    entity->setXLine1Point(m.from);
    entity->setXLine2Point(m.to);
    entity->setArcPoint(computeArcPoint(s));
    return entity;
  }

  // Through which the arc runs: a third of it away from one of its ends, not where the text is.
  static OdGePoint3d computeArcPoint(const DimensionSegment& s) {
    // Two candidates are built, one third of the arc from either end, and the one farther from the
    // text wins. On an arc from 0 to 90 degrees they lie at 30 and 60; a text at 30 leads to the
    // one at 60. If both are equally far, the first is taken.
    const auto& m = s.measure;
    const OdGeVector3d start = m.lineStart - m.center, end = m.lineEnd - m.center;
    // Without a starting radius there is no direction to turn, so the end of the line has to do.
    if (start.isZeroLength()) return m.lineEnd;
    double angle = start.angleTo(end, m.normal);
    // Equal directions stand for a full circle, not for an empty arc; the candidates are then 120
    // degrees from the start on either side.
    if (angle <= kGeTol) angle = k2Pi;
    const OdGePoint3d first = m.center + start.rotateBy(angle / 3, m.normal),
                      second = m.center + end.rotateBy(-angle / 3, m.normal);
    const double toFirst = s.text.middle.distanceTo(first),
                 toSecond = s.text.middle.distanceTo(second);
    return toSecond > toFirst + kGeTol ? second : first;
  }
};

// What radii and diameters have in common: they lie on the circle's own plane, beside or in it.
class OdDgnRadialDimensionImportPE : public OdDgnDimensionImportPE {
  void applySettings(const DimensionSegment& s, OdDbDimension& entity) const override {
    // The last point tells where the dimension ends: with the second point 10 from the center and
    // the last one 4, it is inside.
    const OdGePoint3d center = s.dimension.getPosition(0);
    const bool isInside =
        s.dimension.getPosition(s.dimension.getPointsCount() - 1).distanceTo(center) <
        s.dimension.getPosition(1).distanceTo(center);
    const bool hasLine = s.dimension.getRadialMode();
    entity.setDimVar(&OdDbDimVars::DIMTOFL, hasLine);
    entity.setDimVar(&OdDbDimVars::DIMTIX, isInside);
    // These overrides are for inside dimensions alone; others keep what the common settings gave
    // them. DIMTMOVE 2 lets the text stand away from its line without a leader.
    if (isInside) entity.setDimVar(&OdDbDimVars::DIMATFIT, 1);
    if (isInside && hasLine && !s.dimension.getOption<OdDgDimOptionOffset>())
      entity.setDimVar(&OdDbDimVars::DIMTMOVE, 2);
  }
};

class OdDgnRadiusDimensionImportPE : public OdDgnRadialDimensionImportPE {
  OdDbDimensionPtr createDimension(const DimensionSegment& s) const override {
    const auto entity = odNew<OdDbRadialDimension>();
    entity->setNormal(s.measure.normal);
    // For a radius the measure runs from the center to the circle.
    entity->setCenter(s.measure.from);
    entity->setChordPoint(s.measure.to);
    return entity;
  }
};

class OdDgnDiameterDimensionImportPE : public OdDgnRadialDimensionImportPE {
  OdDbDimensionPtr createDimension(const DimensionSegment& s) const override {
    const auto entity = odNew<OdDbDiametricDimension>();
    entity->setNormal(s.measure.normal);
    // For a diameter the measure runs from one side of the circle to the other, so neither point
    // is the center.
    entity->setFarChordPoint(s.measure.from);
    entity->setChordPoint(s.measure.to);
    return entity;
  }
};

class OdDgnOrdinateDimensionImportPE : public OdDgnDimensionImportPE {
  OdDbDimensionPtr createDimension(const DimensionSegment& s) const override {
    const auto& m = s.measure;
    const auto entity = odNew<OdDbOrdinateDimension>();
    entity->setNormal(m.normal);
    entity->setOrigin(m.from);
    entity->setDefiningPoint(m.to);
    entity->setLeaderEndPoint(m.lineEnd);

    // The X axis of what is measured, nearest to that of the view.
    const OdGeVector3d viewX = s.dimension.getViewRotation().axis(0);
    // The measure may be turned against the view, so whichever of its two directions lies closer
    // to the view's X axis, either way round, serves as X.
    const bool isX = std::fabs(m.up.dot(viewX)) > std::fabs(m.along.dot(viewX));
    OdGeVector3d x = isX ? m.up : m.along;
    // Pointing it along the view's X axis keeps the turn from being half a circle off.
    if (x.dot(viewX) < 0) x = -x;
    isX ? entity->useXAxis() : entity->useYAxis();
    const double turn = x.angleTo(m.normal.perpVector(), m.normal);
    // angleTo gives 0 to 360 degrees, and this brings it to between -180 and 180. An axis 10
    // degrees counter-clockwise of the perpendicular vector gives 350, stored as -10.
    entity->setHorizontalRotation(turn > kPi ? turn - k2Pi : turn);
    return entity;
  }
};

// No dimension of a drawing shows a mark alone: it becomes a block with its origin in the middle.
class OdDgnCenterMarkDimensionImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& mark = static_cast<const OdDgDimension&>(element);
    // Turns first and moves afterwards. Its inverse takes the drawn mark to the block's origin,
    // and the reference applies it again, so the mark stays in its place.
    const OdGeMatrix3d placement =
        OdGeMatrix3d::translation(mark.getPosition(0).asVector()) * mark.getRotation();
    OdDbBlockTableRecord& block = makeAnonymousBlock(*owner.database(), "*D");
    explodeElement(mark, block);
    transformNewEntities(block, 0, placement.inverse());
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block.objectId());
    appendImportedEntity(mark, reference, owner);
    reference->setBlockTransform(placement);
  }
};

// The texts of a label become one: below each other with the line between them, or side by side.
class OdDgnLabelLineDimensionImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& label = static_cast<const OdDgDimension&>(element);
    // Modes 0 and 1 put the texts below each other.
    const bool isStacked = label.getLabelLineMode() < 2;
    OdGeExtents3d extents;
    OdDbMTextPtr all;
    for (const OdDbMTextPtr& text : textsDrawnBy(label, *owner.database())) {
      // A text whose extents can't be found still adds its contents, but has no say in where the
      // middle is.
      if (OdGeExtents3d own; text->getGeomExtents(own) == eOk) extents.addExt(own);
      // The first text becomes the result and keeps its format; later ones give only their
      // contents. \P starts a new paragraph in an MText.
      if (all)
        all->setContents(all->contents() + (isStacked ? "\\P" : "  ") + text->contents());
      else
        all = text;
    }
    // Valid extents also prove that there was at least one text, so the pointer can be used from
    // here on.
    if (!extents.isValidExtents()) return;

    OdGePoint3d middle = extents.min + (extents.max - extents.min) / 2;
    const OdGePoint3d start = label.getPosition(0);
    OdGeVector3d along = label.getPosition(1) - start;
    // Stacked texts are centered on the label's line, by dropping the middle onto it: from (0,0)
    // to (10,0), a middle of (4,3) becomes (4,0). If both ends coincide there is no direction, and
    // the middle stays.
    if (isStacked && along.normalizeSafe()) middle = start + along * (middle - start).dot(along);
    all->setLocation(middle);
    all->setAttachment(OdDbMText::kMiddleCenter);
    // From one base line to the next; a factor of 1 stands for 5/3 of the height.
    const double height = label.getTextInfo().textHeight,
                 distance = height + 2 * label.getGeometry().textLift;
    // The exact style keeps taller characters from widening the gap. A height of 3 and a lift of 1
    // make a distance of 5, thus a factor of 1; the clamp holds it to the range that an MText
    // allows.
    all->setLineSpacingStyle(OdDb::kExactly);
    all->setLineSpacingFactor(std::clamp(distance / height * 3 / 5, 0.25, 4.0));
    // The drawn text has its own color and weight, which are kept across the append so that those
    // of the element don't replace them.
    const OdCmColor color = all->color();
    const int weight = all->lineWeight();
    appendImportedEntity(label, all, owner);
    all->setColor(color);
    all->setLineWeight(weight);
  }
};

}  // namespace

// The type of the dimension decides what it becomes. Center marks and label lines have converters
// outside the common frame, as they end up as a block reference and a text.
void attachDgnDimensionsImport(OdDgnImportPEs& all) {
  all.attach<OdDgDimSizeArrow, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimSizeStroke, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimSingleLocation, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimStackedLocation, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimCustomLinear, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimDiameterParallel, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimDiameterPerpendicular, OdDgnLinearDimensionImportPE>();
  all.attach<OdDgDimAngleSize, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimArcSize, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimAngleLocation, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimArcLocation, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimAngleLines, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimAngleAxis, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimAngleAxisX, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimAngleAxisY, OdDgnAngularDimensionImportPE>();
  all.attach<OdDgDimDiameter, OdDgnDiameterDimensionImportPE>();
  all.attach<OdDgDimDiameterExtended, OdDgnDiameterDimensionImportPE>();
  all.attach<OdDgDimRadius, OdDgnRadiusDimensionImportPE>();
  all.attach<OdDgDimRadiusExtended, OdDgnRadiusDimensionImportPE>();
  all.attach<OdDgDimOrdinate, OdDgnOrdinateDimensionImportPE>();
  all.attach<OdDgDimCenter, OdDgnCenterMarkDimensionImportPE>();
  all.attach<OdDgDimLabelLine, OdDgnLabelLineDimensionImportPE>();
}

}  // namespace TD_DGN_IMPORT
