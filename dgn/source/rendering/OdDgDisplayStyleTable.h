// Display styles: how views render what they show. Files keep no records of them: each is XML in an
// XAttribute of the table, whose number is its entry id.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"
#include "kit/graphics/OdGiVisualStyle.h"

class OdDgDisplayStyleExtXAttribute;
class OdDgView;

class OdDgDisplayStyleTableRecord : public OdDgElement {
  ODDG_ELEMENT(OdDgDisplayStyleTableRecord, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kDisplayStyle)
  enum DisplayMode { kWireframe = 0, kHiddenLine = 3, kFilledHiddenLine = 4, kSmooth = 6 };
  struct Color {
    double red = 0, green = 0, blue = 0;  // 0 to 1
  };

  ODDG_VALUE(uint32_t, EntryId, entryId_)
  ODDG_VALUE(OdString, Name, s_.name)
  ODDG_VALUE(OdString, EnvironmentName, s_.environmentName)
  ODDG_VALUE(int32_t, EnvironmentTypeDisplayed, s_.environmentType)
  ODDG_VALUE(Color, GroundPlaneColor, s_.groundColor)
  ODDG_VALUE(double, GroundPlaneHeight, s_.groundHeight)
  ODDG_VALUE(double, GroundPlaneTransparency, s_.groundTransparency)
  ODDG_VALUE(bool, ShowGroundFromBelowFlag, s_.showsGroundFromBelow)
  ODDG_VALUE(bool, Usage0Flag, s_.usages[0])
  ODDG_VALUE(bool, Usage1Flag, s_.usages[1])
  // getFillColor() counts where getFillColorOverrideFlag() is set, and so on.
#define FLAG(Name, ...) ODDG_VALUE(bool, Name##Flag, s_.flag##Name)
#define VALUE(Type, Name, ...) ODDG_VALUE(Type, Name, s_.value##Name)
#include "dgn/source/rendering/OdDgDisplayStyleSettings.def"

  // Keys that mean nothing to us are kept.
  void readSettings(const OdDgDisplayStyleExtXAttribute& from, uint32_t entryId);
  void writeSettings(OdDgDisplayStyleExtXAttribute& into) const;

  void applyToView(OdDgView* view) const;  // the switches that views have as well
  OdGiVisualStyle getVisualStyle() const;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  void takeNumberOf(const OdDgElement& replaced) override {
    setEntryId(static_cast<const OdDgDisplayStyleTableRecord&>(replaced).getEntryId());
  }

 protected:
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  bool canUnloadWhenErased() const override { return false; }

 private:
  friend class OdDgDisplayStyleTable;
  struct Settings {
    OdString name, environmentName;
    int32_t environmentType = 0;
    Color groundColor{0.6, 0.74, 0.56};
    double groundHeight = 0, groundTransparency = 0;
    bool showsGroundFromBelow = false;
    bool usages[2] = {true, false};
#define FLAG(Name, key, whenMissing, whenNew) bool flag##Name = whenNew;
#define VALUE(Type, Name, key, usual) Type value##Name = usual;
#include "dgn/source/rendering/OdDgDisplayStyleSettings.def"
    OdDgXmlPropertyList unknown{"DisplayStyle"};
  };
  OdDgXmlPropertyList toList() const;

  uint32_t entryId_ = 0;
  Settings s_;
  OdString stored_;  // the XML that the settings gave when the XAttribute last agreed with them
};
using OdDgDisplayStyleTableRecordPtr = OdSmartPtr<OdDgDisplayStyleTableRecord>;

// There is one in a design that has display styles. Outside of a database it has no records.
class OdDgDisplayStyleTable : public OdDgElement {
  ODDG_ELEMENT(OdDgDisplayStyleTable, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kDisplayStyles)
  OdDgDisplayStyleTable() { header_.set(CDGDispHeader::kControl, true); }

  // The first that fits, or a null id. Capital letters count.
  OdDgElementId getAt(uint32_t entryId, bool getErased = false) const;
  OdDgElementId getAt(const OdString& name, bool getErased = false) const;
  bool has(OdDgElementId record) const;  // erased or not
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const;
  // Gives the record another entry id where its own is taken. Raises eAlreadyInDb and eNoDatabase,
  // and with the check eEmptyRecordName and eDuplicateRecordName.
  void add(OdDgDisplayStyleTableRecord* record, bool checksName = true);

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override { isLoaded_ = false; }
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  const std::vector<OdDgElementId>& records() const;
  OdDgElementId find(bool getErased,
                     const std::function<bool(const OdDgDisplayStyleTableRecord&)>& fits) const;
  uint32_t freeEntryId() const;
  OdDgElementId enrol(OdDgDisplayStyleTableRecord* record) const;

  uint32_t word_ = 0;  // carried
  mutable bool isLoaded_ = false;
  mutable std::vector<OdDgElementId> records_;
  mutable std::vector<uint32_t> storedIds_;  // of the XAttributes that the records stand for
};
using OdDgDisplayStyleTablePtr = OdSmartPtr<OdDgDisplayStyleTable>;

// Of graphics elements, which may be rendered in a style of their own.
class OdDgDisplayStyleGraphicsElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgDisplayStyleGraphicsElementPE, OdRxObject)
  virtual OdDgDisplayStyleTableRecordPtr getDisplayStyle(const OdDgElement* element,
                                                         OdDgOpenMode mode = kOdDgForRead) const;
  // Null takes the style away. eNullObjectPointer without an element.
  virtual OdResult setDisplayStyle(OdDgElement* element,
                                   const OdDgDisplayStyleTableRecord* style) const;
};
