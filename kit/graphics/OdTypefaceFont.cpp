/*
 * Draws characters of an installed typeface as filled outlines. odLoadTypeface() sets up the font
 * at a fixed pixel size, and the font then makes the outline of each character when it is first
 * drawn and keeps it.
 */
#include "kit/graphics/OdTypefaceFont.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QPainterPath>

#include "kit/graphics/OdGiTextStyle.h"
#include "kit/graphics/OdGlyphOutline.h"

namespace {

class Typeface : public OdFont {
 public:
  explicit Typeface(const QFont& font) : font_(font), metrics_(font) {}
  double getAbove() const override { return metrics_.capHeight(); }
  double getBelow() const override { return metrics_.descent(); }
  bool hasCharacter(uint16_t code) const override { return metrics_.inFont(QChar(code)); }

  using OdFont::drawCharacter;
  OdResult drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry& out,
                         const OdTextProperties& properties) const override {
    const double width = metrics_.horizontalAdvance(QChar(code));
    // Vertical text steps down by the height of a capital, whatever the character's width, and
    // tracking has no effect on it.
    moved = properties.vertical ? OdGePoint2d(0, -getAbove())
                                : OdGePoint2d(width * properties.tracking, 0);
    // The properties change only the advance, never the outline, so the code alone is enough as a
    // key.
    const auto [known, isNew] = outlines_.try_emplace(code);
    if (isNew) {
      QPainterPath path;
      path.addText(0, 0, font_, QChar(code));
      std::vector<OdGlyphOutline::Loop> loops;
      for (const QPolygonF& polygon : path.toSubpathPolygons()) {
        OdGlyphOutline::Loop& loop = loops.emplace_back();
        // Qt's y axis points down, that of a drawing up.
        for (const QPointF& p : polygon) loop.emplace_back(p.x(), -p.y(), 0);
      }
      known->second = OdGlyphOutline(loops);
    }
    known->second.draw(out);
    return eOk;
  }

 private:
  QFont font_;
  QFontMetricsF metrics_;
  mutable std::map<uint16_t, OdGlyphOutline> outlines_;
};

}  // namespace

OdSmartPtr<OdFont> odLoadTypeface(const OdGiTextStyle& style) {
  constexpr int kPixels = 256;  // curves are cut into lines that are good to about one
  // Qt's fonts need a QGuiApplication; a plain QCoreApplication won't do.
  if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance())) return nullptr;
  QFont font(style.typeface, -1, style.bold ? QFont::Bold : QFont::Normal, style.italic);
  font.setPixelSize(kPixels);
  const auto typeface = odNew<Typeface>(font);
  // A typeface without a Latin A is turned down, so the caller gets null for it as well.
  return typeface->hasCharacter('A') ? typeface : nullptr;
}
