/*
 * Breaks a formatted text into simple ones by taking the renderer's layouts one by one, copying
 * the text's attributes and overriding them with the layout's format.
 */
#include "proxies/RDwgTextProxy.h"

#include "host/entities/RTextRenderer.h"

QList<RTextBasedData> RDwgTextProxy::getSimpleTextBlocks(const RTextBasedData& text) try {
  if (text.isSimple()) return {text};
  QList<RTextBasedData> blocks;
  const RTextRenderer renderer(text);
  for (const RTextLayout& layout : renderer.getTextLayouts()) {
    if (layout.height < KV::PointTolerance || layout.getText().isEmpty()) continue;
    RTextBasedData block(text.getDocument());
    block.copyAttributesFrom(text);
    block.setColor(layout.color);
    block.setSimple(true);
    block.setText(layout.getText());
    block.setTextHeight(layout.height);
    block.setTextWidth(100);
    block.setFontName(layout.getFont());
    block.setBold(layout.isBold());
    block.setItalic(layout.isItalic());
    block.setAngle(text.getAngle());
    block.setXScale(text.getXScale());
    block.setHAlign(text.getHAlign());
    block.setVAlign(text.getVAlign() == KV::VAlignBottom ? KV::VAlignBase : text.getVAlign());

    // The block is drawn where it stands, after its format is set, since that decides its extent.
    // Moving it by the difference of the centers, say from (10, 5) to (30, 5), makes it cover its
    // layout.
    RBox drawn;
    for (const RPainterPath& path : block.getPainterPaths())
      if (path.getFeatureSize() > 0) drawn.growToInclude(path.getBoundingBox());
    // Blanks draw nothing.
    block.move(drawn.isValid() ? layout.boundingBox.getCenter() - drawn.getCenter()
                               : text.getAlignmentPoint());
    blocks.append(block);
  }
  return blocks;
} catch (...) {
  // Blocks already finished are dropped too.
  return {};
}
