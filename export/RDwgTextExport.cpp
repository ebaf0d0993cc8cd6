// Texts. The host keeps the font with each text, drawings keep it in a style, so that every text
// gets a style of its own.
#include "export/RDwgExporter.h"
#include "host/core/RFontList.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "plugin/services/RDwgServices.h"

// Makes a new record on each call and doesn't look for one of the same name, so the caller has to
// see to it that names differ.
OdDbObjectId RDwgExporter::addTextStyle(const QString& name, const TextStyle& style) {
  OdSmartPtr<OdDbTextStyleTableRecord> record = odNew<OdDbTextStyleTableRecord>();
  record->setName(RDwgServices::toOdString(name));
  database->table(OdDbFields::kTextStyles)->add(record);
  record->setXScale(style.width);
  record->setFileName(RDwgServices::toOdString(style.fontFile));
  record->setBigFontFileName(RDwgServices::toOdString(style.bigFontFile));
  // styleOf() fills either the typeface or the font file. Without a typeface, bold and italic are
  // not written either.
  if (!style.typeface.isEmpty()) {
    OdDbTextStyleTableRecord::Font font;
    font.typeface = RDwgServices::toOdString(style.typeface);
    font.bold = style.bold;
    font.italic = style.italic;
    record->setFont(font);
  }
  return record->objectId();
}

RDwgExporter::TextStyle RDwgExporter::styleOf(const RTextBasedData& text) const {
  TextStyle style;
  style.width = text.getXScale();
  style.bold = text.isBold();
  style.italic = text.isItalic();
  // A CAD font is named by its file, any other by its typeface, so the same font name goes into
  // one of two fields.
  const bool isTypeface = !RFontList::isCadFont(text.getFontName(), text.getFontFile());
  (isTypeface ? style.typeface : style.fontFile) = text.getFontName();
  // A big font is added only beside a CAD font, and only if the text has characters for which
  // bigFontFor() names one. That name is just the fallback: a variable of the document, looked up
  // by the font file, comes first.
  if (const QString usual = RDwgServices::bigFontFor(text.getText());
      !usual.isEmpty() && style.typeface.isEmpty())
    style.bigFontFile =
        getDocument().getVariable(RDwgServices::bigFontBeside(style.fontFile), usual).toString();
  return style;
}

OdDbObjectId RDwgExporter::addNumberedTextStyle(const TextStyle& style) {
  // The counter moves on with each call, so numbered names don't repeat within an export. Dashes
  // of line types draw from the same counter.
  return addTextStyle(QString("textstyle%1").arg(textStyleCounter++), style);
}

// Fills what plain texts and attribute definitions have in common. It adds a text style to the
// drawing but doesn't put the text into a block; the callers do that afterwards.
void RDwgExporter::initSimpleTextBased(OdDbText& text, const RTextBasedData& data) {
  const OdDbObjectId styleId = addNumberedTextStyle(styleOf(data));

  text.setDatabaseDefaults(database);
  // For a text at the left of its base line the alignment point is the place of the text itself;
  // for others the position is a point apart.
  const bool atStart = data.getVAlign() == KV::VAlignBase && data.getHAlign() == KV::HAlignLeft;
  // Both points lie at one height, that of the one which holds the text.
  RVector position = atStart ? data.getAlignmentPoint() : data.getPosition();
  // With a position of (1, 2, 0) and an alignment point of (5, 2, 3) the text is placed at (1, 2,
  // 3).
  position.z = data.getAlignmentPoint().z;
  text.setPosition(RDwgServices::toOdGePoint3d(position));
  text.setHeight(data.getTextHeight());
  text.setAlignmentPoint(RDwgServices::toOdGePoint3d(data.getAlignmentPoint()));
  // The number is passed on as it is, so the host's horizontal alignments must keep the same
  // values as those of the kit.
  text.setHorizontalMode(OdDb::TextHorzMode(data.getHAlign()));
  // Between two points, or around one, there is no vertical alignment.
  const bool isWhole = data.getHAlign() >= KV::HAlignAlign;
  // The test for whole texts relies on the order of the host's values: HAlignAlign and those after
  // it are written with the base line, whatever vertical alignment the host holds.
  switch (isWhole ? KV::VAlignBase : data.getVAlign()) {
    case KV::VAlignTop:
      text.setVerticalMode(OdDb::kTextTop);
      break;
    case KV::VAlignMiddle:
      text.setVerticalMode(OdDb::kTextVertMid);
      break;
    case KV::VAlignBase:
      text.setVerticalMode(OdDb::kTextBase);
      break;
    default:
      text.setVerticalMode(OdDb::kTextBottom);
  }
  text.setTextString(RDwgServices::toOdString(data.getEscapedText(false)));
  text.setRotation(data.getAngle());
  text.setWidthFactor(data.getXScale());
  text.setTextStyle(styleId);
}

OdDbEntityPtr RDwgExporter::exportTextEntity(OdDbBlockTableRecord& block, RTextEntity& entity) {
  // Texts that the host calls simple become a single-line text, the others an MText.
  return entity.getData().isSimple() ? exportSimpleTextEntity(block, entity)
                                     : exportMTextEntity(block, entity);
}

OdDbEntityPtr RDwgExporter::exportSimpleTextEntity(OdDbBlockTableRecord& block,
                                                   RTextEntity& entity) {
  OdSmartPtr<OdDbText> text = odNew<OdDbText>();
  initSimpleTextBased(*text, entity.getData());
  addEntityToBlock(block, text, entity, false);
  return text;
}

OdDbEntityPtr RDwgExporter::exportAttributeDefinitionEntity(OdDbBlockTableRecord& block,
                                                            RAttributeDefinitionEntity& entity) {
  OdSmartPtr<OdDbAttributeDefinition> definition = odNew<OdDbAttributeDefinition>();
  // The definition is filled as a text first; the tag and the prompt are all that it has beyond
  // that.
  initSimpleTextBased(*definition, entity.getData());
  definition->setTag(RDwgServices::toOdString(entity.getData().getTag()));
  definition->setPrompt(RDwgServices::toOdString(entity.getData().getPrompt()));
  addEntityToBlock(block, definition, entity, false);
  return definition;
}

// Attachment points are numbered by rows from the top left, 1, to the bottom right, 9. Middle and
// right are row 1 and column 2, hence 1 + 3 + 2 = 6. Base and bottom share the last row, and
// horizontal alignments not named here count as left.
static OdDbMText::AttachmentPoint attachmentOf(KV::VAlign vAlign, KV::HAlign hAlign) {
  const int row = vAlign == KV::VAlignTop ? 0 : vAlign == KV::VAlignMiddle ? 1 : 2;
  const int column = hAlign == KV::HAlignCenter || hAlign == KV::HAlignMid ? 1
                     : hAlign == KV::HAlignRight                           ? 2
                                                                           : 0;
  return OdDbMText::AttachmentPoint(1 + 3 * row + column);
}

OdDbEntityPtr RDwgExporter::exportMTextEntity(OdDbBlockTableRecord& block, RTextEntity& entity) {
  const RTextData& data = entity.getData();
  auto text = newEntity<OdDbMText>(block, entity);
  text->setLocation(RDwgServices::toOdGePoint3d(data.getAlignmentPoint()));
  text->setTextHeight(data.getTextHeight());
  // An MText takes factors from 0.25 to 4 only, so 0.1 is written as 0.25 and 5 as 4.
  text->setLineSpacingFactor(qBound(0.25, data.getLineSpacingFactor(), 4.0));
  text->setAttachment(attachmentOf(data.getVAlign(), data.getHAlign()));
  text->setContents(RDwgServices::toOdString(data.getEscapedText(false)));
  text->setWidth(data.getTextWidth());
  text->setRotation(data.getAngle());
  text->setFlowDirection(OdDbMText::kLtoR);
  // The horizontal scale of the text gets into the drawing only through this style, as no width
  // factor is set on the MText.
  text->setTextStyle(addNumberedTextStyle(styleOf(data)));
  return text;
}
