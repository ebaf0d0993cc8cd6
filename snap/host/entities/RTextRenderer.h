// Texts laid out with real fonts. Needs a QGuiApplication.
#pragma once

#include <QPainterPath>

#include "host/core/RColor.h"
#include "host/shapes/RBox.h"

class RTextBasedData;

// An outline in drawing units.
class RPainterPath : public QPainterPath {
 public:
  RPainterPath() = default;
  explicit RPainterPath(const QPainterPath& path, double featureSize = 0)
      : QPainterPath(path), featureSize_(featureSize) {}
  // The height of the letters it draws; 0 or less for what isn't part of the text, such as a mark.
  double getFeatureSize() const { return featureSize_; }
  RBox getBoundingBox() const;

 private:
  double featureSize_ = 0;
};

// A run of text in one format on one line.
class RTextLayout {
 public:
  QString text, font;
  bool bold = false, italic = false;
  RColor color;
  double height = 0;  // of the letters
  RBox boundingBox;   // where it was drawn
  RPainterPath path;  // the letters there

  const QString& getText() const { return text; }
  const QString& getFont() const { return font; }
  bool isBold() const { return bold; }
  bool isItalic() const { return italic; }
};

class RTextRenderer {
 public:
  explicit RTextRenderer(const RTextBasedData& text);
  QList<RTextLayout> getTextLayouts() const { return layouts_; }
  RBox getBoundingBox() const;

 private:
  QList<RTextLayout> layouts_;
};
