// The colour of a level, a material or a colour book's entry, as designs have it: by level, by
// cell, an index, or red, green and blue; with the names that a colour book gives it.
#pragma once

#include "kit/graphics/OdCmColor.h"

class OdDgCmColor : public OdCmColor {
 public:
  OdDgCmColor() = default;               // by level
  OdDgCmColor(const OdCmColor& color) {  // of a drawing: with the rules of setRgbmValue
    setRgbmValue(color.value());
    setName(color.name());
  }

  Method getColorMethod() const { return method(); }
  uint32_t getRgbmValue() const { return value(); }
  bool isByPlatformIndex() const { return false; }
  bool isByColor() const { return method() == kByColor; }
  bool isByLevel() const { return is(kByLayer, 256); }
  bool isByCell() const { return is(kByBlock, 0); }
  bool isForeground() const { return is(kForeground, 7); }
  bool isByDgnIndex() const { return method() == kByDgnIndex; }

  // All of them raise eInvalidInput for what is no method and no index.
  void setColorMethod(Method method);  // an index stays where the new method has one
  // Method and value. An index of a design becomes one of drawings.
  void setRgbmValue(uint32_t value);
  void setColorIndex(uint16_t index);  // of a design; 0xFFFF is by level, 0xFFFE by cell
  int getColorIndex() const;           // of either kind, or the nearest one

  void setRgb(int red, int green, int blue) { set(rgb(red, green, blue).value()); }
  // eNotApplicable unless the colour is red, green and blue.
  void setRed(int value) { setPart(16, value); }
  void setGreen(int value) { setPart(8, value); }
  void setBlue(int value) { setPart(0, value); }
  int getRed() const { return part(16); }
  int getGreen() const { return part(8); }
  int getBlue() const { return part(0); }

  // False when there is a book but no colour: then neither is kept.
  bool setNames(const OdString& colorName, const OdString& bookName);
  OdString getColorName() const { return name().mid(separator() + 1); }
  OdString getBookName() const { return name().left(std::max(0, separator())); }
  OdString getDisplayName() const;

 private:
  int separator() const;  // between the two names; -1 without a book
  void set(uint32_t value);
  bool is(Method own, uint32_t index) const;
  int part(int shift) const;
  void setPart(int shift, int value);

  int bookLength_ = 0;  // of a name that was set in two parts: the book may have a separator too
};

// As OdDgCmColor::setColorIndex does.
void setDgnColorIndex(OdCmColor& color, uint16_t index);
