// What texts and text nodes share: their place, font and size, and how their letters look.
#pragma once

#include "dgn/source/elements/OdDgTwoForms.h"
#include "dgn/source/elements/linkages/OdDgTextExtendedProperties.h"

class OdDgTextStyleTableRecord;
struct OdGiTextStyle;
struct TextStyleData;

// The point of a text's box that its justification code names.
struct OdDgTextAnchor {
  double along = 0;  // 0 left, 0.5 centre, 1 right
  double up = 0;     // 0 bottom, 0.5 middle, 1 top; from the base line where that is asked for
  bool isBaseline = false;
  bool isKnown = true;
  explicit OdDgTextAnchor(int justification);
  double level() const { return isBaseline ? -0.3 : up; }  // in heights above the base line
};

class OdDgTextBase : public OdDgGraphicsElement, public OdDgTextExtendedProperties {
  ODRX_DECLARE(OdDgTextBase, OdDgGraphicsElement)

  // --- place
  OdGePoint3d getOrigin() const { return origin_; }
  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  void setOrigin(const OdGePoint3d& origin);
  // The 2D form is only turned about Z. Its getRotation gives an angle, the 3D form's a quaternion.
  OdGeMatrix3d getAxes() const { return orientation_.axes(is3dForm()); }
  void setRotation(double angle);
  void setRotation(const OdGeQuaternion& rotation);
  void setAxes(const OdGeMatrix3d& axes);

  // --- font and size. A font that the design doesn't have changes nothing.
  uint32_t getFontEntryId() const { return fontEntryId_; }
  void setFontEntryId(uint32_t font);
  uint32_t getJustification() const { return justification_; }
  void setJustification(uint32_t code);
  // The width and height of a character. A negative width is drawn backwards, a negative height
  // upside down.
  double getLengthMultiplier() const { return lengthMultiplier_ * kMultiplierUnit; }
  void setLengthMultiplier(double width) {
    setMultiplier(lengthMultiplier_, width, kLengthMultiplier);
  }
  double getHeightMultiplier() const { return heightMultiplier_ * kMultiplierUnit; }
  void setHeightMultiplier(double height) {
    setMultiplier(heightMultiplier_, height, kHeightMultiplier);
  }
  bool isBackwards() const { return (!is3dForm() && getBackwardsFlag()) || lengthMultiplier_ < 0; }
  bool isUpsideDown() const {
    return (!is3dForm() && getUpsideDownFlag()) || heightMultiplier_ < 0;
  }
  uint32_t getColorIndex() const override;  // the text's own colour where it has one

  // Numbers that the design doesn't have change nothing.
  void setBigFont(uint32_t font) override;
  void setTextStyleId(uint32_t entryId) override;

  const TextExtendedPropertiesData& extendedProperties() const override { return properties_; }

  // Takes over the settings of a text style, by a null id those that the design has for new texts.
  // False without a design or model to measure them in.
  bool applyTextStyle(OdDgElementId style);
  void applyTextStyle(const OdDgTextStyleTableRecord& style, double lengthOfUor);

  // By the text itself or else by its text style.
  bool isUnderlined() const;
  bool isOverlined() const;

  // How the letters are drawn: the text style where it says something, else what is set here.
  OdGiTextStyle getGiTextStyle() const;
  OdGiTextStyle getGiTextStyle(bool vertical) const;  // whichever way the text itself runs

  OdDgElementPtr convertTo(bool is3d) const override;

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  static constexpr double kMultiplierUnit = 0.006;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool getElementNormal(OdGeVector3d& normal) const override;
  void attachedDataLoaded() override { properties_.load(linkages()); }
  void prepareRecordOwn(OdDgFiler::Kind kind) override { properties_.save(editLinkages()); }

  virtual bool acceptsMultiplier(double value) const { return true; }
  virtual void scaleLengths(double along, double across);
  virtual void takeSettings(const TextStyleData& settings);
  virtual void layFlat();  // on the way into the 2D form it gets as small as it looks from above
  virtual void beforeChange() const {}
  TextExtendedPropertiesData& editExtendedProperties() override {
    prepareWrite();
    beforeChange();
    return properties_;
  }

  uint32_t fontEntryId_ = 0;
  uint16_t justification_ = 0;
  double lengthMultiplier_ = 0, heightMultiplier_ = 0;  // in parts of kMultiplierUnit
  OdDgOrientation orientation_;
  OdGePoint3d origin_;

 private:
  OdSmartPtr<OdDgTextStyleTableRecord> openTextStyle() const;  // null without one
  void setMultiplier(double& member, double value, int property);

  TextExtendedPropertiesData properties_;
};

#define ODDG_TEXT_2D_AND_3D(Class, Type)                                      \
  ODDG_2D_AND_3D_WITH(                                                        \
      Class, Type, double getRotation() const { return orientation_.angle; }, \
      const OdGeQuaternion& getRotation() const { return orientation_.quaternion; })
