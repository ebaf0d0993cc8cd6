// Texts, attribute definitions, and the attributes of block references.
#include <QRegularExpression>

#include "host/entities/RTextEntity.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "plugin/RDwgOwnProperty.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// The defaults stand for a text whose style can't be found: no font names, upright, normal weight
// and a width factor of 1.
struct Style {
  QString typeface, fontFile, bigFontFile;
  bool bold = false, italic = false;
  double widthFactor = 1;
};

Style readStyle(const RDwgImporter& importer, OdDbObjectId id) {
  const auto* record = id.get<OdDbTextStyleTableRecord>();
  if (!record) return {};
  const auto font = record->font();
  return {importer.text(font.typeface),
          importer.text(record->fileName()),
          importer.text(record->bigFontFileName()),
          font.bold,
          font.italic,
          record->xScale()};
}

// The sine makes half and full turns count as upright: an angle of 2 pi gives about -2e-16, far
// below the tolerance.
bool isSlant(double angle) { return std::fabs(std::sin(angle)) > KV::AngleTolerance; }

bool isSlanted(const OdDbMText& text) {
  // Finds a slant code whose number isn't zero: \Q15 and \Q-0.5 match, \Q0 does not.
  static const QRegularExpression slantCode("\\\\Q-?[0.]*[1-9]");
  const auto* style = text.textStyle().get<OdDbTextStyleTableRecord>();
  // The slant may come from the style or from a code within the text; one of them is enough. A
  // missing style counts as upright.
  return (style && isSlant(style->obliquingAngle())) || text.contents().contains(slantCode);
}

// The text must be in data before this is called, because its letters decide whether a big font
// matters. The file of that font is kept in a document variable named after the font set here, so
// texts with the same font share one entry.
void setFont(const RDwgImporter& importer, const OdDbEntity& text, const Style& style,
             RTextBasedData& data) {
  data.setFontFile(style.fontFile);
  data.setFontName(importer.getFontName(style.typeface, style.fontFile, text));
  data.setBold(style.bold);
  data.setItalic(style.italic);
  // The host has such letters in every font; the saved drawing will need this one again.
  if (!style.bigFontFile.isEmpty() && !RDwgServices::bigFontFor(data.getText()).isEmpty())
    importer.getDocument().setVariable(RDwgServices::bigFontBeside(data.getFontName()),
                                       style.bigFontFile, false);
}

// The host can't draw mirrored letters, nor letters from behind. Such a text stays readable in the
// same place: it runs the other way, from its other end, and never upside down.
void unmirror(const OdDbEntity& text, bool isMirroredInX, bool isMirroredInY,
              RTextBasedData& data) {
  const bool isFromBehind = RDwgServices::isExtrusionDirectionInverted(text);
  // Done for unmirrored texts too, since the plane of a text can also change its angle as seen
  // from above.
  data.setAngle(rdwgAngleFromAbove(text, data.getAngle()));
  if (!isFromBehind && !isMirroredInX && !isMirroredInY) return;
  const auto turnTo = [&data](double a) { data.setAngle(RMath::getNormalizedAngle(a)); };
  // A mirror that swaps top and bottom equals one that swaps left and right plus half a turn, and
  // so does a view from behind. If both apply, the half turns cancel.
  if (isFromBehind != isMirroredInY) turnTo(data.getAngle() + RMath::Pi);
  const KV::HAlign align = data.getHAlign();
  // Such a text is stretched between two points, so its direction follows from them. Where the
  // angle was turned the points change places; otherwise they already fit.
  if (align == KV::HAlignAlign || align == KV::HAlignFit) {
    if (isFromBehind == isMirroredInY) return;
    const RVector start = data.getPosition();
    data.setPosition(data.getAlignmentPoint());
    data.setAlignmentPoint(start);
    return;
  }
  // Two mirrors are a turn.
  if (isFromBehind ^ isMirroredInX ^ isMirroredInY) {
    // Mirrored text at 180 degrees, left aligned on its base line, really runs to the right with
    // its letters hanging down. It becomes text at 0 degrees, still left aligned, but hung from
    // its top. At 0 degrees the same text runs to the left of its point and becomes right aligned
    // instead. Vertical text lies within the tolerance and takes the second way.
    if (std::cos(data.getAngle()) < -KV::AngleTolerance) {
      turnTo(data.getAngle() + RMath::Pi);
      // Turning the text swaps top and bottom. Simple texts stand on their base line, others on
      // their lower edge, and the middle stays the middle.
      if (data.getVAlign() == KV::VAlignTop)
        data.setVAlign(data.isSimple() ? KV::VAlignBase : KV::VAlignBottom);
      else if (data.getVAlign() != KV::VAlignMiddle)
        data.setVAlign(KV::VAlignTop);
    } else if (align == KV::HAlignLeft || align == KV::HAlignRight) {
      data.setHAlign(align == KV::HAlignLeft ? KV::HAlignRight : KV::HAlignLeft);
    }
  }
  // The old position was the start of the mirrored text and no longer fits; the alignment point is
  // what stays in place.
  data.setPosition(data.getAlignmentPoint());
}

// How far a text can reach from its alignment. Definitions may have been placed by their tag.
double reachOf(const OdDbText& text) {
  constexpr double kWidestLetter = 1.5;  // of its height; those of East Asia are wider than high
  const auto* definition = dynamic_cast<const OdDbAttributeDefinition*>(&text);
  const int letters = std::max(text.textString().size(), definition ? definition->tag().size() : 0);
  // Ten letters of height 2 with a width factor of 1 reach 2 * (1.5 * 10 + 1) = 32. The extra
  // height allows for the direction across the text.
  return text.height() * (kWidestLetter * text.widthFactor() * letters + 1);
}

// What simple texts, attributes and their definitions share.
void importTextCommon(RDwgImporter& importer, const OdDbText& text, RTextBasedData& data) {
  // The order counts in this function: unmirror() asks whether the text is simple, and setFont()
  // looks at its letters.
  data.setSimple(true);
  data.setText(importer.text(text.textString()));
  data.setHAlign(RDwgServices::toHAlign(text.horizontalMode()));
  // This horizontal mode means the middle in both directions, so the vertical mode is not asked.
  data.setVAlign(text.horizontalMode() == OdDb::kTextMid
                     ? KV::VAlignMiddle
                     : RDwgServices::toVAlign(text.verticalMode()));
  data.setAngle(text.rotation());
  data.setXScale(text.widthFactor());
  data.setTextHeight(text.height());

  const Style style = readStyle(importer, text.textStyle());
  setFont(importer, text, style, data);

  const RVector position = importer.toRVector(text.position());
  const RVector alignment = importer.toRVector(text.alignmentPoint());
  data.setPosition(position);
  // Texts that start at their position have no other point, and some programs write none for
  // others: then it is the origin, and lies farther away than the text can reach.
  const bool atPosition = data.getHAlign() == KV::HAlignLeft && data.getVAlign() == KV::VAlignBase;
  // With a reach of 32, a text at (500, 300) can't be aligned to the origin, so that point is
  // taken as not written. At (10, 5) it can be, and the origin is kept. Only texts whose style has
  // the plain txt font and no typeface are tested.
  const bool noAlignment = style.typeface.isEmpty() && style.fontFile == "txt" &&
                           RVector(alignment.x, alignment.y).isZero() &&
                           position.getMagnitude2D() > reachOf(text);
  data.setAlignmentPoint(atPosition || noAlignment ? position : alignment);
  // Comes after angle, alignment and both points are set, because it reads them all and changes
  // them in place.
  unmirror(text, text.isMirroredInX(), text.isMirroredInY(), data);
  rdwgTellTextLosses(importer, text);
}

struct RDwgTextImporter {
  static void import(RDwgImporter& importer, const OdDbText& text) {
    RTextData data(&importer.getDocument());
    importTextCommon(importer, text, data);
    rdwgAddEntity<RTextEntity>(importer, text, std::move(data));
  }
};

struct RDwgAttributeDefinitionImporter {
  // A definition that shows in references itself arrives as a simple text, without its tag and
  // prompt.
  static void import(RDwgImporter& importer, const OdDbAttributeDefinition& definition) {
    // The host never does that.
    if (definition.isSeenInReferences()) return RDwgTextImporter::import(importer, definition);
    RTextData data;
    importTextCommon(importer, definition, data);
    rdwgAddEntity<RAttributeDefinitionEntity>(
        importer, definition,
        RAttributeDefinitionData(data, importer.text(definition.tag()),
                                 importer.text(definition.prompt())));
  }
};

struct RDwgMTextImporter {
  static void import(RDwgImporter& importer, const OdDbMText& text) {
    RTextData data(&importer.getDocument());
    data.setSimple(false);
    QString contents = importer.text(text.contents());
    // Rewrites the contents in place, so it has to run before they are stored.
    if (importer.getVersion2Compatibility()) importer.fixVersion2String(contents);
    data.setText(contents);
    data.setAlignmentPoint(importer.toRVector(text.location()));
    // These texts have a single point, which serves as position and as alignment; unmirror() needs
    // both.
    data.setPosition(data.getAlignmentPoint());
    data.setAngle(text.rotation());
    data.setHAlign(RDwgServices::toHAlign(text.horizontalMode()));
    data.setVAlign(RDwgServices::toVAlign(text.verticalMode()));
    data.setTextHeight(text.textHeight());
    data.setTextWidth(text.width());
    data.setLineSpacingStyle(RDwgServices::toLineSpacingStyle(text.lineSpacingStyle()));
    data.setLineSpacingFactor(text.lineSpacingFactor());
    // A direction left to the style counts as top to bottom.
    const bool down =
        text.flowDirection() == OdDbMText::kTtoB || text.flowDirection() == OdDbMText::kByStyle;
    data.setDrawingDirection(down ? KV::TopToBottom : KV::LeftToRight);
    // No mirror flags are passed for this kind, so apart from the angle only a view from behind
    // can change it.
    unmirror(text, false, false, data);
    const Style style = readStyle(importer, text.textStyle());
    setFont(importer, text, style, data);
    if (style.widthFactor != 1) data.setXScale(style.widthFactor);
    rdwgTellTextLosses(importer, text);

    // The data is moved away here, so what follows changes the text through the entity.
    const auto entity = rdwgAddEntity<RTextEntity>(importer, text, std::move(data));
    // Drawings only hold factors from 0.25 to 4; the host's own stands beside.
    rdwgFoldProperty(*entity, importer.getAppId(), "linespacingfactor", [&](const QString& value) {
      bool isNumber = false;
      const double factor = value.toDouble(&isNumber);
      // A value that is no number leaves the factor of the drawing in force, and false reports
      // that it wasn't used.
      if (isNumber) entity->getData().setLineSpacingFactor(factor);
      return isNumber;
    });
  }
};

}  // namespace

void rdwgTellTextLosses(RDwgImporter& importer, const OdDbEntity& entity) {
  constexpr int kMask = 1 | 2;  // in a colour, or in that of the drawing's background
  // Attributes and their definitions are handled as simple texts as well. For an entity of neither
  // kind both pointers are null and nothing is noted.
  const auto* line = dynamic_cast<const OdDbText*>(&entity);
  const auto* lines = dynamic_cast<const OdDbMText*>(&entity);
  if ((line && isSlant(line->oblique())) || (lines && isSlanted(*lines)))
    importer.noteDropped("%n slanted text(|s) arrive(s|) upright");
  if (lines && lines->backgroundFlags & kMask)
    importer.noteDropped("%n text(|s) arrive(s|) without the mask behind (it|them)");
}

void importBlockAttributes(RDwgImporter& importer, const OdDbBlockReference& reference,
                           RObject::Id blockReference) {
  // The host's block reference must exist already, since its id ties the attributes to it.
  // Invisible ones are imported too and keep their state as a flag.
  reference.subObjects()->forEach<OdDbAttribute>([&](const OdDbAttribute& attribute) {
    RTextData text;
    importTextCommon(importer, attribute, text);
    RAttributeData data(text, blockReference, RDwgServices::toQString(attribute.tag()));
    data.setInvisible(attribute.isInvisible());
    rdwgAddEntity<RAttributeEntity>(importer, attribute, std::move(data));
  });
}

// Attributes have no entry here: they arrive through importBlockAttributes(), which knows the
// reference that they belong to.
RDwgEntityImportList rdwgTextImports() {
  return {rdwgEntityImport<OdDbText, RDwgTextImporter>(),
          rdwgEntityImport<OdDbMText, RDwgMTextImporter>(),
          rdwgEntityImport<OdDbAttributeDefinition, RDwgAttributeDefinitionImporter>()};
}
