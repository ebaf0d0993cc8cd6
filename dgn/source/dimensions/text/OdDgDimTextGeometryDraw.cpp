/*
 * Draws a laid-out dimension text in the drawing's space. drawBlock turns each place in the block
 * into a point, with the origin it gets and the axes that the constructor fixed, passes the runs
 * to drawString and then draws the bars. drawString puts background and lines first, then the
 * letters, then the diameter and square symbols over gaps left in the letters.
 */
#include "dgn/source/dimensions/text/OdDgDimTextBlock.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/text/OdDgTextPicture.h"
#include "kit/geometry/OdGeCurve3d.h"

OdDgDimTextGeometryDraw::OdDgDimTextGeometryDraw(const OdDgDimension& dimension,
                                                 const OdGiCommonDraw& draw,
                                                 const OdGeVector3d& xDirection,
                                                 const OdGeVector3d& normal)
    : dimension_(dimension),
      draw_(draw),
      x_(xDirection),
      y_(xDirection.rotateBy(kPi / 2, normal)),
      normal_(normal) {
  const auto option = dimension.getOption<OdDgDimOptionDiameterSymbol>();
  // Without a symbol character diameterSymbol_ stays empty, and drawString then draws a circle
  // with a stroke through it.
  if (!option || !option->getSymbolChar()) return;
  diameterSymbol_ = QChar(option->getSymbolChar());
  symbolFace_ = OdDgDimTextFace::of(dimension, option->getSymbolFont(), 1, 1);
}

void OdDgDimTextGeometryDraw::drawString(const OdDgDimTextRun& run,
                                         const OdGePoint3d& origin) const {
  const TextExtendedPropertiesData& own = run.face.decorations;
  const double height = run.face.getHeight();
  const OdGiTextStyle& style = run.face.style;
  OdDgTextPicture around(dimension_, draw_, origin, x_, y_, normal_);
  // Dividing by the cosine keeps the slanted side as high as the text: at 30 degrees it gets 1 /
  // 0.866 = 1.155 long. The test keeps the divisor away from zero.
  if (own.has(own.kSlanted) && std::fabs(std::cos(own.slant)) > kGeTol)
    around.up = y_.rotateBy(-own.slant, normal_) / std::cos(own.slant);
  if (own.has(own.kBackground)) around.background(own, 0, 0, run.length, height);
  around.lines(own, run.length, height, style.upsideDown);
  if (own.get(own.kFractionSection) == OdDgText::kDenominator &&
      own.get(own.kFractionType) == OdDgText::kSideBySide)
    around.line(around.at(-run.face.width / 2, 0), around.at(run.face.width / 2, height));

  // Room for the symbols, then the letters in one piece.
  const OdString space = run.face.symbolSpace();
  OdString letters = run.text;
  struct Symbol {
    int at;
    bool isSquare;
  };
  std::vector<Symbol> symbols;
  for (int i = 0; i < letters.size(); ++i) {
    const bool isSquare = letters[i] == QChar(kDimSquare);
    if (!isSquare && letters.mid(i, 3).toLower() != "%%c") continue;
    // Each position counts in the string as changed so far, so measuring the letters before a
    // symbol takes in the gaps of earlier ones.
    letters.replace(i, isSquare ? 1 : 3, space);
    symbols.push_back({i, isSquare});
  }
  if (!letters.trimmed().isEmpty()) {
    // The fill is needed for the letters alone; the saved traits come back at the end of this
    // block, before the symbols are drawn.
    const OdGiSavedTraits saved(draw_.subEntityTraits());
    draw_.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
    draw_.geometry().text(origin, normal_, x_, letters, false, &style);
  }
  for (const Symbol& s : symbols) {
    double start = s.at ? run.face.measure(letters.left(s.at)) : 0;
    double cell = run.face.measure(letters.left(s.at + space.size())) - start;
    // A narrow gap counts twice: at height 10 a gap of 4 becomes 8. At the start of the text the
    // symbol then begins at -1.6, has its middle at 2.4 and reaches 3.6 to each side.
    if (height > 2 * cell) cell *= 2;
    if (!s.at) start = -0.2 * cell;
    const OdGePoint3d center = origin + x_ * (start + cell / 2) + y_ * (height / 2);
    const double half = 0.45 * std::min(cell, height);
    const OdGeVector3d x = x_ * half, y = y_ * half;
    if (s.isSquare) {
      const OdGePoint3d corners[] = {center - x - y, center + x - y, center + x + y, center - x + y,
                                     center - x - y};
      draw_.geometry().polyline(5, corners, &normal_);
    } else if (diameterSymbol_.isEmpty()) {
      draw_.geometry().ellipArc(OdGeEllipArc3d(center, x_, y_, half, half, 0, k2Pi));
      around.line(center - x - y, center + x + y);
    } else {
      const OdGiTextStyle font = symbolFace_.scaled(height).style;
      draw_.geometry().text(origin + x_ * start, normal_, x_, diameterSymbol_, true, &font);
    }
  }
}

void OdDgDimTextGeometryDraw::drawBlock(const OdDgDimTextBlock& block,
                                        const OdGePoint3d& origin) const {
  const auto at = [&](const OdGePoint2d& p) { return origin + x_ * p.x + y_ * p.y; };
  for (const OdDgDimTextRun& run : block.runs) drawString(run, at(run.place));
  for (const auto& [from, to] : block.bars) {
    const OdGePoint3d line[] = {at(from), at(to)};
    draw_.geometry().polyline(2, line, &normal_);
  }
}
