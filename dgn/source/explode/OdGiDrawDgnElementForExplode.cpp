#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdGiTextStyle.h"

OdGiDrawDgnElementForExplode::OdGiDrawDgnElementForExplode(const OdDgGraphicsElement& source)
    : source_(source), context_(source.database()) {}

OdResult OdGiDrawDgnElementForExplode::explode(std::vector<OdDgElementPtr>& into) {
  OdGiBaseVectorizer draw(*this, &context_, kOdGiForExplode);
  source_.setAttributes(draw.subEntityTraits());
  ownTraits_ = draw.subEntityTraits().get();
  drawSource(draw);
  into.insert(into.end(), parts_.begin(), parts_.end());
  return parts_.empty() ? eCannotExplodeEntity : eOk;
}

void OdGiDrawDgnElementForExplode::draw(const OdGiDrawable* drawable) {
  if (!drawable || !drawable->isKindOf(OdDgElement::rxClass()))
    return OdGiGeometrySimplifier::draw(drawable);
  const OdDgElementPtr copy = static_cast<const OdDgElement*>(drawable)->clone();
  if (copy->transformBy(toWorld()) == eOk) parts_.push_back(copy);
}

void OdGiDrawDgnElementForExplode::add(const OdDgGraphicsElementPtr& part) {
  part->copySymbologyFrom(source_);
  const OdGiTraits& t = traits();
  if (source_.database() && !(t.color == ownTraits_.color))
    part->setColorIndex(getColorIndexByRgb(source_.database(), t.color));
  if (t.lineWeight != ownTraits_.lineWeight)
    part->setLineWeight(lineWeightToDgnWeight(t.lineWeight));
  if (t.linetype != ownTraits_.linetype)
    if (const auto style = OdDgElementId::from(t.linetype).open<OdDgTableRecord>())
      part->setLineStyleEntryId(style->getEntryId());
  parts_.push_back(part->convertTo(source_.is3dElement()));
}

void OdGiDrawDgnElementForExplode::polylineOut(int count, const OdGePoint3d* points) {
  if (count < 2) return;
  if (count == 2) {
    const auto line = odNewInForm<OdDgLine>(true);
    line->setStartPoint(points[0]);
    line->setEndPoint(points[1]);
    return add(line);
  }
  const auto line = odNewInForm<OdDgLineString>(true);
  for (int i = 0; i < count; ++i) line->addVertex(points[i]);
  add(line);
}

void OdGiDrawDgnElementForExplode::polygonOut(int count, const OdGePoint3d* points) {
  if (count > 1 && points[0].isEqualTo(points[count - 1])) --count;
  if (count < 3) return;
  const auto shape = odNewInForm<OdDgShape>(true);
  for (int i = 0; i < count; ++i) shape->addVertex(points[i]);
  add(shape);
  const OdGiTraits& t = traits();
  if (source_.database() && t.drawFlags & t.kFillInSecondaryColor)
    static_cast<OdDgGraphicsElement&>(*parts_.back())
        .setFillColorLinkage(getColorIndexByRgb(source_.database(), t.secondaryColor));
}

void OdGiDrawDgnElementForExplode::curveOut(const OdGeCurve3d& curve) {
  if (const auto element = OdDgCurveElement::createFromGeCurve(curve))
    add(element);
  else
    OdGiGeometrySimplifier::curveOut(curve);
}

void OdGiDrawDgnElementForExplode::textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
                                           const OdGeVector3d& direction, const OdString& letters,
                                           bool raw, const OdGiTextStyle* style) {
  if (letters.trimmed().isEmpty()) return;
  const auto text = odNewInForm<OdDgText>(true);
  text->setDatabase(source_.database());
  text->setOrigin(position);
  text->setAxes(rotationFromAxes(direction, normal.cross(direction)));
  text->setHeightMultiplier(style->textSize);
  text->setLengthMultiplier(style->textSize * style->widthFactor);
  if (style->obliquingAngle != 0) text->setSlant(style->obliquingAngle);
  if (style->underlined) text->setUnderlineFlag(true);
  text->setBackwardsFlag(style->backwards);
  text->setUpsideDownFlag(style->upsideDown);
  if (source_.database()) {
    const OdString name = style->isShapeFont() ? style->fileName.section('/', -1).section('.', 0, 0)
                                               : style->typeface;
    if (const auto font = source_.database()->getFontTable()->getFontByName(name))
      text->setFontEntryId(font->getNumber());
  }
  text->setText(raw ? OdString(letters).replace("%%", "%%%%") : letters);
  add(text);
}
