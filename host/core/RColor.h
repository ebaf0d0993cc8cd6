// Colours and line weights of layers and entities.
#pragma once

#include <QColor>
#include <QMetaType>

// By layer, by block, or a fixed colour.
class RColor {
 public:
  enum Mode : quint8 { ByLayer, ByBlock, Fixed };

  RColor() = default;  // by layer
  explicit RColor(Mode mode) : mode_(mode) {}
  RColor(int red, int green, int blue, int alpha = 255, Mode mode = Fixed)
      : rgba_(qRgba(red, green, blue, alpha)), mode_(mode) {}
  // A QColor can't say by layer or by block: an invalid one means by layer.
  explicit RColor(const QColor& color) : RColor(color, color.isValid() ? Fixed : ByLayer) {}
  RColor(const QColor& color, Mode mode) : rgba_(color.rgba()), mode_(mode) {}

  bool isByLayer() const { return mode_ == ByLayer; }
  bool isByBlock() const { return mode_ == ByBlock; }
  bool isFixed() const { return mode_ == Fixed; }
  int red() const { return qRed(rgba_); }
  int green() const { return qGreen(rgba_); }
  int blue() const { return qBlue(rgba_); }
  int alpha() const { return qAlpha(rgba_); }
  QColor toQColor() const { return isFixed() ? QColor::fromRgba(rgba_) : QColor(); }
  // "ByLayer", "ByBlock", or a number sign and six hexadecimal digits.
  QString name() const;

  bool operator==(const RColor& c) const {
    return mode_ == c.mode_ && (mode_ != Fixed || rgba_ == c.rgba_);
  }
  bool operator!=(const RColor& c) const { return !(*this == c); }

 private:
  QRgb rgba_ = qRgb(0, 0, 0);
  Mode mode_ = ByLayer;
};
Q_DECLARE_METATYPE(RColor)

namespace RLineweight {
// Hundredths of a millimetre, or one of the three names; the same numbers as in drawings.
enum Lineweight : qint16 {
  WeightByLwDefault = -3,
  WeightByBlock = -2,
  WeightByLayer = -1,
  Weight000 = 0,
  Weight005 = 5,
  Weight009 = 9,
  Weight013 = 13,
  Weight015 = 15,
  Weight018 = 18,
  Weight020 = 20,
  Weight025 = 25,
  Weight030 = 30,
  Weight035 = 35,
  Weight040 = 40,
  Weight050 = 50,
  Weight053 = 53,
  Weight060 = 60,
  Weight070 = 70,
  Weight080 = 80,
  Weight090 = 90,
  Weight100 = 100,
  Weight106 = 106,
  Weight120 = 120,
  Weight140 = 140,
  Weight158 = 158,
  Weight200 = 200,
  Weight211 = 211
};
}  // namespace RLineweight
