/*
 * Lays a text out as glyph outlines at their place in the drawing. parseText supplies lines of
 * runs, wrap breaks them to the frame, and shape turns each run into a path on a base line at the
 * origin. The constructor then stacks the base lines, works out the shift for the vertical
 * alignment, and maps each piece through one transform into a layout. Widths are summed from left
 * to right, because both tab stops and line breaks depend on what stands before a piece.
 */
#include "host/entities/RTextRenderer.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <algorithm>

#include "host/core/RFontList.h"
#include "host/entities/RTextEntity.h"
#include "host/entities/RTextFormat.h"
#include "kit/graphics/OdFont.h"

namespace {

constexpr double kFontSize = 100;        // in which glyphs are measured before they are scaled
constexpr double kLineHeight = 5.0 / 3;  // from line to line, in text heights

// A run with its glyphs on a base line that starts at the origin, y upwards.
struct Piece {
  RTextRun run;
  QPainterPath path;
  double width = 0;
};

struct Line {
  QList<Piece> pieces;
  double width = 0, height = 0;
};

// lineWidth: of what stands before it.
Piece shape(const RTextRun& run, double lineWidth) {
  // Fonts that only CAD programs have are drawn with the system's own.
  QFont font(RFontList::isCadFont(run.font, {}) ? QString("DejaVu Sans") : run.font);
  font.setPixelSize(int(kFontSize));
  font.setBold(run.bold);
  font.setItalic(run.italic);
  const QFontMetricsF metrics(font);
  // The height of a text is that of its capitals.
  const double scale = run.height / std::max(1.0, metrics.capHeight());
  const double across = scale * run.widthFactor;
  QPainterPath path;
  double x = 0;
  const QStringList parts = run.text.split('\t');
  for (const QString& part : parts) {
    if (&part != &parts.front() && across > 0)
      x = (OdFont::afterTab(lineWidth + x * across, run.height) - lineWidth) / across;
    path.addText(x, 0, font, part);
    x += metrics.horizontalAdvance(part);
  }
  const double width = x * across;
  // Qt's glyphs have y downwards, so the negative factor turns them upright for drawings.
  return {run, QTransform::fromScale(across, -scale).map(path), width};
}

void append(Line& line, const Piece& piece) {
  line.pieces.append(piece);
  line.width += piece.width;
  line.height = std::max(line.height, piece.run.height);
}

// Breaks runs at blanks where the line would become wider than the frame.
void wrap(const QList<RTextRun>& runs, double frame, QList<Line>& lines) {
  lines.append(Line());
  for (const RTextRun& run : runs) {
    // Tried in one piece first; only a run that doesn't fit is split into words.
    const Piece whole = shape(run, lines.last().width);
    if (frame <= 0 || lines.last().width + whole.width <= frame) {
      append(lines.last(), whole);
      continue;
    }
    RTextRun part = run;
    part.text.clear();
    Piece fitting;
    for (int from = 0; from < run.text.size();) {
      const int blank = run.text.indexOf(' ', from);
      // A blank belongs to the word before it, so its width counts when the word is fitted.
      const int to = blank < 0 ? run.text.size() : blank + 1;
      const QString word = run.text.mid(from, to - from);
      RTextRun longer = part;
      longer.text += word;
      // The whole part is shaped again with each word rather than adding up widths, so that tabs
      // come out right.
      const Piece piece = shape(longer, lines.last().width);
      // The first word of a line is placed even if it is wider than the frame; breaking before it
      // would only leave an empty line.
      const bool isFirst = part.text.isEmpty() && lines.last().pieces.isEmpty();
      if (!isFirst && lines.last().width + piece.width > frame) {
        if (!part.text.isEmpty()) append(lines.last(), fitting);
        lines.append(Line());
        part.text = word;
        // Shaped anew for the start of a line, since its tabs no longer follow other text.
        fitting = shape(part, 0);
      } else {
        part = longer;
        fitting = piece;
      }
      from = to;
    }
    if (!part.text.isEmpty()) append(lines.last(), fitting);
  }
}

}  // namespace

RBox RPainterPath::getBoundingBox() const {
  // Qt would give an empty path a rectangle at the origin, which would stretch a box around other
  // things.
  if (isEmpty()) return RBox();
  const QRectF rect = boundingRect();
  // With y upwards, Qt's top is the lower edge: it is the smaller y.
  return {RVector(rect.left(), rect.top()), RVector(rect.right(), rect.bottom())};
}

RTextRenderer::RTextRenderer(const RTextBasedData& text) {
  // Fonts need a QGuiApplication. Without one there are no layouts and the box stays empty.
  if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance())) return;
  QList<Line> lines;
  const double frame = text.isSimple() ? 0 : text.getTextWidth();
  for (const QList<RTextRun>& runs : parseText(text)) wrap(runs, frame, lines);

  // Base lines below each other, the first one at 0.
  QList<double> baselines;
  double y = 0;
  for (const Line& line : lines) {
    const double height = line.height > 0 ? line.height : text.getTextHeight();
    // The step depends on the height of the lower line. Three lines of height 3 with factor 1 lie
    // at 0, -5 and -10.
    if (!baselines.isEmpty()) y -= height * kLineHeight * text.getLineSpacingFactor();
    baselines.append(y);
  }
  const double top = lines.first().height, bottom = baselines.last();
  double up = 0;
  if (text.getVAlign() == KV::VAlignTop) up = -top;
  // In that example the text reaches from 3 to -10, so it moves up by 3.5 and then reaches from
  // 6.5 to -6.5.
  if (text.getVAlign() == KV::VAlignMiddle) up = -(top + bottom) / 2;
  if (text.getVAlign() == KV::VAlignBottom) up = -bottom;

  // Aligned and fitted texts run from one point to the other.
  const bool between = text.getHAlign() == KV::HAlignAlign || text.getHAlign() == KV::HAlignFit;
  const RVector way = text.getAlignmentPoint() - text.getPosition();
  const RVector anchor = between ? text.getPosition() : text.getAlignmentPoint();
  // Qt applies the last operation first: glyphs are stretched, then turned, then moved to the
  // anchor.
  QTransform place = QTransform::fromTranslate(anchor.x, anchor.y);
  place.rotateRadians(between ? way.getAngle() : text.getAngle());
  if (between && lines.first().width > 0 && way.getMagnitude2D() > 0) {
    const double stretch = way.getMagnitude2D() / lines.first().width;
    place.scale(stretch, text.getHAlign() == KV::HAlignAlign ? stretch : 1);
  }

  for (int i = 0; i < lines.size(); ++i) {
    double x = 0;
    if (text.getHAlign() == KV::HAlignCenter || text.getHAlign() == KV::HAlignMid) {
      x = -lines[i].width / 2;
    } else if (text.getHAlign() == KV::HAlignRight) {
      x = -lines[i].width;
    }
    for (const Piece& piece : lines[i].pieces) {
      RTextLayout layout;
      layout.text = piece.run.text;
      layout.font = piece.run.font;
      layout.bold = piece.run.bold;
      layout.italic = piece.run.italic;
      layout.color = piece.run.color;
      layout.height = piece.run.height;
      layout.path =
          RPainterPath(place.map(piece.path.translated(x, baselines[i] + up)), piece.run.height);
      layout.boundingBox = layout.path.getBoundingBox();
      layouts_.append(layout);
      x += piece.width;
    }
  }
}

RBox RTextRenderer::getBoundingBox() const {
  RBox box;
  for (const RTextLayout& layout : layouts_) box.growToInclude(layout.boundingBox);
  return box;
}
