// Tags become attributes of the block that their cell has become, or else texts.
#include <cmath>

#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/TextContents.h"
#include "kit/database/OdDbBlockReference.h"

namespace TD_DGN_IMPORT {

namespace {

// A tag whose cell has become a block reference in the same owner is made an attribute of it; any
// other becomes a text of its own. One path serves both: `text` points to the attribute if there
// is one, so what is set through it reaches either kind.
class OdDgTagImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgTagElement&>(element);
    const double height = std::fabs(from.getHeight()), width = std::fabs(from.getWidth());
    if (!(height > kGeTol)) return;

    auto* host = OdDgnImportContext::current()
                     .getImportedObjectId(from.getAssociatedElementId())
                     .get<OdDbBlockReference>();
    if (host && host->ownerId() != owner.objectId()) host = nullptr;  // its coordinates are others
    const OdString letters =
        host ? from.getValue().toString() : from.getDisplayText(!odDgModelOf(from));
    if (!host && letters.isEmpty()) return;  // a blank attribute can be filled in
    const auto attribute = host ? odNew<OdDbAttribute>() : nullptr;
    const OdSmartPtr<OdDbText> text = host ? OdSmartPtr<OdDbText>(attribute) : odNew<OdDbText>();
    text->setTextString(lettersInOtherFonts(from.database(), from.getFontEntryId(), letters));
    text->setHeight(height);
    // Width 3 and height 4 give 0.75. The signs are gone here; a text of its own gets them back
    // below as mirroring.
    if (width > kGeTol) text->setWidthFactor(width / height);
    // Drawings take no slant beyond 85 degrees; for a steeper one none is set.
    constexpr double kMaxSlant = 85 * kPi / 180;
    if (from.getSlantFlag() && std::fabs(from.getSlant()) <= kMaxSlant)
      text->setOblique(from.getSlant());
    text->setTextStyle(
        textStyleFor(from.database(), from.getUseTextStyleFlag() ? from.getTextStyleEntryId() : 0,
                     from.getFontEntryId(), {from.getVerticalFlag()}, *owner.database()));
    OdGePoint3d place = from.getOrigin();
    // An attribute takes the offset whether or not the flag is set.
    if (host || from.getUseOffsetFlag()) place += from.getOffset();
    const OdGeMatrix3d axes = from.getAxes();
    const OdDgTextAnchor anchor(from.getShownJustification());
    place -= axes.axis(1) * ((anchor.level() - anchor.up) * height);  // as for texts
    placeText(*text, axes, from.getShownJustification(), place);
    if (!host) {
      text->mirrorInX(from.getWidth() < 0);
      text->mirrorInY(from.getHeight() < 0);
      appendImportedEntity(from, text, owner);
    } else {
      const auto set = from.getTagDefinitionSet();
      const auto definition = set ? set->getDefinitionById(from.getTagDefinitionId()) : nullptr;
      // Attribute tags can't hold spaces, so PART NO becomes PART_NO.
      if (definition) attribute->setTag(odDbValidName(definition->getName()).replace(' ', '_'));
      host->appendAttribute(attribute);
      copyEntityProperties(from, *attribute);
    }
    // Comes last, as the aligned place depends on the letters, height, style and justification set
    // above.
    text->adjustAlignment();
  }
};

}  // namespace

void attachDgnTagsImport(OdDgnImportPEs& all) { all.attach<OdDgTagElement, OdDgTagImportPE>(); }

}  // namespace TD_DGN_IMPORT
