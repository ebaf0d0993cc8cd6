// Texts stay texts, and text nodes become texts of several lines.
#include <cmath>
#include <optional>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/TextContents.h"
#include "kit/database/OdDbText.h"

namespace TD_DGN_IMPORT {

namespace {

// Texts of one line have no spacing in drawings: their letters become wider instead.
double stretchOfSpacing(const OdString& letters, const OdGiTextStyle& style) {
  constexpr double kMost = 10;  // more, and less than a tenth, is no spacing that can be meant
  if (letters.size() < 2 || style.vertical) return 1;
  OdGiTextStyle unspaced = style;
  unspaced.tracking = 1;
  unspaced.characterSpacing = 0;
  unspaced.fixedWidth = false;
  const double stretch = OdFont::textExtents(letters, style).ink.max.x /
                         OdFont::textExtents(letters, unspaced).ink.max.x;
  return stretch >= 1 / kMost && stretch <= kMost ? stretch : 1;
}

class OdDgTextImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgText&>(element);
    const OdGiTextStyle style = shownStyleOf(from);
    OdString letters = lettersOf(from);
    if (!(style.textSize > kGeTol) || letters.isEmpty()) return;
    const double widthFactor = style.widthFactor * stretchOfSpacing(letters, from.getGiTextStyle());
    if (from.isUnderlined()) letters.prepend("%%u");
    if (from.isOverlined()) letters.prepend("%%o");

    const auto text = odNew<OdDbText>();
    text->setTextString(letters);
    text->setHeight(style.textSize * from.getScriptSize());
    text->setWidthFactor(widthFactor);
    text->mirrorInX(style.backwards);
    text->mirrorInY(style.upsideDown);
    constexpr double kMaxSlant = 85 * kPi / 180;
    if (std::fabs(style.obliquingAngle) <= kMaxSlant) text->setOblique(style.obliquingAngle);
    text->setTextStyle(textStyleFor(
        from.database(), from.getTextStyleFlag() ? from.getTextStyleId() : 0, from.getFontEntryId(),
        {style.vertical, style.bold, style.italic}, *owner.database()));

    const OdGeMatrix3d axes = from.getAxes();
    OdGePoint3d place = from.getPosition();
    int justification = int(from.getJustification());
    if (from.getVerticalFlag() || from.isScript()) {  // a column hangs from its top
      constexpr int kLeftOnBaseline = 2;
      const double rise = from.getHeightMultiplier() * from.getScriptRise();
      place = from.getOrigin() + axes.axis(1) * rise;
      justification = kLeftOnBaseline;
    } else if (OdDgTextAnchor(justification).isBaseline) {  // a drawing names no point below it
      place += axes.axis(1) * axes.axis(1).dot(from.getOrigin() - place);
    }
    if (from.getOffsetFlag())
      place += axes * OdGeVector3d(from.getOffset().x, from.getOffset().y, 0);
    placeText(*text, axes, justification, place);
    appendImportedEntity(from, text, owner);
    text->adjustAlignment();
  }
};

// The attachment point as a text node's justification code names it.
OdDbMText::AttachmentPoint attachmentOf(uint32_t justification) {
  const OdDgTextAnchor anchor{int(justification)};
  const int row = anchor.up == 1 ? 0 : anchor.up == 0.5 ? 1 : 2;
  return OdDbMText::AttachmentPoint(1 + row * 3 + int(anchor.along * 2));
}

// A factor of 1 stands for 5/3 of the height, from one base line to the next.
double lineSpacingFactorOf(const OdDgTextNode& node, double height) {
  const double spacing = node.getLineSpacing();
  if (std::fabs(spacing) <= kGeTol) return 0.8;  // none given: a third of the height between lines
  if (node.getLineSpacingType() == node.kSpacingAtLeast) return spacing;
  const bool isWholeLine = node.getLineSpacingType() == node.kSpacingFromLineTop;
  return (isWholeLine ? spacing : spacing + height) / height * 3 / 5;
}

// Text of several lines can't be mirrored, follow a curve, or hold anything else.
bool fitsIntoMText(const OdDgTextNode& node) {
  constexpr double kParallel = 0.01;
  const OdGeVector3d along = node.getAxes().axis(0);
  bool fits = true;
  node.components()->forEach(kOdDgForRead, [&](const OdDgElement& child) {
    const auto text = OdDgText::cast(&child);
    fits = fits && text && !text->isBackwards() && !text->isUpsideDown() &&
           text->getAxes().axis(0).angleTo(along) <= kParallel;
  });
  return fits;
}

bool showsAnything(const OdDgTextNode& node) {
  bool shows = false;
  node.components()->forEach(kOdDgForRead, [&shows](const OdDgElement& child) {
    const auto text = OdDgText::cast(&child);
    shows = shows || !text || text->showsAnything();
  });
  return shows;
}

// Indented lines all begin beside the node's place, and their texts tell how far.
OdGeVector3d indentOf(const OdDgTextNode& node) {
  const auto indentation = node.findLinkage<OdDgTextIndentationLinkage>();
  const bool isOnLeft = !OdDgTextAnchor(int(node.getJustification())).along;
  if (!indentation || !(indentation->getFirstIndent() > 0) || !isOnLeft || node.getVerticalFlag())
    return {};
  const OdGeVector3d x = node.getAxes().axis(0);
  std::optional<double> least;
  node.components()->forEachOf<OdDgText>(kOdDgForRead, [&](const OdDgText& text) {
    const double begin = (text.getOrigin() - node.getOrigin()).dot(x);
    least = std::min(least.value_or(begin), begin);
  });
  return x * std::max(least.value_or(0), 0.0);
}

class OdDgnTextNodeImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& node = static_cast<const OdDgTextNode&>(element);
    if (!showsAnything(node)) return;
    const double height = node.getLetterHeight();
    if (!fitsIntoMText(node) || !(height > kGeTol) ||
        OdDgnImportContext::current().explodeTextNodes) {
      node.components()->forEach(
          kOdDgForRead, [&owner](const OdDgElement& child) { importElement(child, owner); });
      return;
    }

    const auto text = odNew<OdDbMText>();
    text->setTextHeight(height);
    MTextFormatState state;
    text->setTextStyle(getTextNodeTextStyle(node, height, *owner.database(), state));
    appendImportedEntity(node, text, owner);
    state.color = text->color();
    text->setContents(textNodeToMTextContents(node, state));
    text->setWidth(0);  // any width would break its lines anew in a font that is a little wider

    const OdGeMatrix3d axes = node.getAxes();
    text->setNormal(axes.axis(2).normal());
    text->setDirection(axes.axis(0));
    text->setLocation(node.getOrigin() + indentOf(node));
    text->setAttachment(attachmentOf(node.getJustification()));
    const auto [spacingStyle, spacingFactor] = lineSpacingOf(node, height);
    text->setLineSpacingStyle(spacingStyle);
    text->setLineSpacingFactor(spacingFactor);
  }
};

}  // namespace

std::pair<OdDb::LineSpacingStyle, double> lineSpacingOf(const OdDgTextNode& node, double height) {
  const bool isAtLeast = node.getLineSpacingType() == node.kSpacingAtLeast;
  return {isAtLeast ? OdDb::kAtLeast : OdDb::kExactly,
          std::clamp(lineSpacingFactorOf(node, height), 0.25, 4.0)};
}

void attachDgnTextsImport(OdDgnImportPEs& all) {
  all.attach<OdDgText, OdDgTextImportPE>();
  all.attach<OdDgTextNode, OdDgnTextNodeImportPE>();
}

}  // namespace TD_DGN_IMPORT
