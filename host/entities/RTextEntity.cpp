/*
 * Derives other forms of a text from its stored string and placement: simple blocks, escaped or
 * plain text, a bounding box and painter paths. The box is an estimate from the letter count of
 * the plain text, while the paths come from the layouts of RTextRenderer. Splitting into blocks is
 * left to one proxy that all texts share; until it is set, a text is its own single block.
 */
#include "host/entities/RTextEntity.h"

#include <algorithm>
#include <string_view>

#include "host/core/ROwnedProxy.h"
#include "host/entities/RTextFormat.h"
#include "host/entities/RTextRenderer.h"
#include "kit/graphics/OdFont.h"

static ROwnedProxy<RTextProxy> proxy;

void RTextBasedData::setTextProxy(RTextProxy* newProxy) { proxy.set(newProxy); }

QList<RTextBasedData> RTextBasedData::getSimpleTextBlocks() const {
  return simple_ || !proxy.get() ? QList<RTextBasedData>{*this}
                                 : proxy.get()->getSimpleTextBlocks(*this);
}

QString RTextBasedData::getEscapedText(bool escapeUnicode) const {
  if (!escapeUnicode) return text_;
  QString escaped;
  for (const QChar c : text_) {
    if (c.unicode() < 128) {
      escaped += c;
    } else {
      // Writes é as \U+00E9. A character beyond 16 bits is two QChars and gives two codes.
      escaped += QString("\\U+%1").arg(c.unicode(), 4, 16, QChar('0')).toUpper();
    }
  }
  return escaped;
}

QString RTextBasedData::getPlainText() const {
  // Text with none of these characters skips the parser. A character that gains a meaning in
  // parseText has to be added here, or it would come back unparsed.
  constexpr std::u16string_view kCodes = u"%\\{}^\r\n";
  const auto mayBeCode = [&](QChar c) { return kCodes.find(c.unicode()) != kCodes.npos; };
  if (std::none_of(text_.begin(), text_.end(), mayBeCode)) return text_;
  QStringList lines;
  for (const auto& runs : parseText(*this)) {
    QString line;
    for (const RTextRun& run : runs) line += run.text;
    lines.append(line);
  }
  return lines.join('\n');
}

void RTextBasedData::move(const RVector& offset) {
  // Both points have to move together, as the box hangs on the alignment point alone.
  position_ += offset;
  alignmentPoint_ += offset;
}

RBox RTextBasedData::getBoundingBox() const {
  constexpr double kLetterWidth = 0.9, kLineHeight = 5.0 / 3;  // of the text height
  const QStringList lines = getPlainText().split('\n');
  double width = 0;
  for (const QString& line : lines) {
    double letters = 0;
    for (const QChar c : line)
      letters = c == '\t' ? OdFont::afterTab(letters, 1 / kLetterWidth) : letters + 1;
    width = std::max(width, letters);
  }
  width *= textHeight_ * kLetterWidth * xScale_;
  if (!simple_ && textWidth_ > 0) width = std::min(width, textWidth_);
  // Two lines of height 3 at factor 1 give 3 * (1 + 5/3) = 8. Empty text still splits into one
  // line, so it keeps one text height.
  const double height = textHeight_ * (1 + (lines.size() - 1) * kLineHeight * lineSpacingFactor_);

  // Offsets from the alignment point before rotation; alignments not named here start at it.
  double left = 0, bottom = 0;
  if (hAlign_ == KV::HAlignCenter || hAlign_ == KV::HAlignMid) left = -width / 2;
  if (hAlign_ == KV::HAlignRight) left = -width;
  if (vAlign_ == KV::VAlignTop) bottom = -height;
  if (vAlign_ == KV::VAlignMiddle) bottom = -height / 2;
  RBox box;
  // Turns each corner about the alignment point, so a 4 by 1 text at a right angle gets a box 1
  // wide and 4 high.
  for (const double x : {left, left + width}) {
    for (const double y : {bottom, bottom + height}) {
      box.growToInclude(alignmentPoint_ + RVector(x, y).rotate(angle_));
    }
  }
  return box;
}

QList<RPainterPath> RTextBasedData::getPainterPaths() const {
  QList<RPainterPath> paths;
  for (const RTextLayout& layout : RTextRenderer(*this).getTextLayouts()) {
    paths.append(layout.path);
  }
  return paths;
}
