// Attribute data: linkages that applications hang on an element.
#pragma once

#include <memory>
#include <vector>

#include "dgn/source/v7reader/isff/CIsffInStream.h"
#include "dgn/source/v7reader/isff/CIsffOutStream.h"

// The getter and the setter of a member.
#define ISFF_VALUE(Type, member, getter, setter) \
  const Type& getter() const { return member; }  \
  void setter(const Type& value) { member = value; }

// The same for a list: of the number of its items, and of item i.
#define ISFF_LIST(Type, member, getCount, setCount, getItem, setItem) \
  int getCount() const { return member.size(); }                      \
  void setCount(int n) { member.resize(n); }                          \
  const Type& getItem(int i) const { return member[i]; }              \
  void setItem(int i, const Type& value) { member[i] = value; }

enum IsffLinkageId : uint16_t {
  kIsffFill = 65,
  kIsffVertex = 20905,
  kIsffLineStyle = 31225,
  kIsffPattern = 32040,
  kIsffAssociation = 32047,
  kIsffText = 32980,
};

class CBaseAttrib {
 public:
  // Linkages come as the class of their id. One that is too short for its class is a CUnknownAttrib
  // with the same id.
  static std::unique_ptr<CBaseAttrib> read(CIsffInStream& s);
  void write(CIsffOutStream& s);

  virtual ~CBaseAttrib() = default;
  uint16_t getLinkageId() const { return id_; }  // of a database linkage its first data word
  virtual bool isDmrs() const { return false; }
  uint64_t getSizeInWords();  // without what writing fills up with

  // The fields behind the linkage's id.
  virtual void layout(CIsffStream& s) = 0;

 protected:
  explicit CBaseAttrib(uint16_t id, uint8_t flags = 0x10) : id_(id), flags_(flags) {}
  uint16_t id_;

 private:
  static std::unique_ptr<CBaseAttrib> make(uint16_t id, bool dmrs);
  uint8_t flags_;
  uint8_t words_ = 0;  // that follow the first one, as read; 0 for a new linkage
  OdBinaryData rest_;
};

using CAttribs = std::vector<std::unique_ptr<CBaseAttrib>>;

// The row of a database table that belongs to the element.
class CDMRSAttrib : public CBaseAttrib {
 public:
  CDMRSAttrib() : CBaseAttrib(0, 0) {}
  bool isDmrs() const override { return true; }
  void layout(CIsffStream& s) override { s.raw(words); }

  std::array<uint16_t, 2> words{};  // the second and the third data word
};

class CUnknownAttrib : public CBaseAttrib {
 public:
  explicit CUnknownAttrib(uint16_t id) : CBaseAttrib(id) {}
  void layout(CIsffStream& s) override { s.rest(data); }

  OdBinaryData data;  // everything behind the id
};

class CFillAttrib : public CBaseAttrib {
 public:
  CFillAttrib() : CBaseAttrib(kIsffFill) {}
  void layout(CIsffStream& s) override {
    s.raw(reserved_);
    s.word(color);
  }

  uint16_t color = 0;  // the low byte is the colour index

 private:
  std::array<uint16_t, 2> reserved_{};
};

class CAssocAttrib : public CBaseAttrib {
 public:
  CAssocAttrib() : CBaseAttrib(kIsffAssociation) {}
  void layout(CIsffStream& s) override { s.nativeLong(associationId); }

  uint32_t associationId = 0;
};

// What the element's points have beyond the file's resolution.
class CVertexAttrib : public CBaseAttrib {
 public:
  CVertexAttrib() : CBaseAttrib(kIsffVertex) {}
  void layout(CIsffStream& s) override;

  // What to add to each of n points; empty when the linkage isn't for so many. Dimensions and
  // multilines take any count, as far as it goes, and in 2D files also three values to a point.
  OdGeVector3dArray fractions(int n, bool anyCount = false) const;

 private:
  OdArray<int16_t> values_;
  uint16_t reserved_ = 0;
  bool is3d_ = false;
};

struct DG_TEXT_OPTIONS {
  enum Flag {
    kSpaced = 1,
    kFixedWidth = 2,  // which of the two spacings counts
    kUnderlined = 4,  // at a distance of its own, unless the text is vertical
    kSlanted = 8,
    kVertical = 16,
  };
  uint16_t flags = 0;
  double interCharacterSpacing = 0;
  double fixedWidthSpacing = 0;
  double underlineSpacing = 0;
  double slantAngle = 0;  // degrees
};

class CTextAttrib : public CBaseAttrib {
 public:
  CTextAttrib() : CBaseAttrib(kIsffText) {}
  void layout(CIsffStream& s) override;

  DG_TEXT_OPTIONS options;
};

// A line style by its number, with changes to it. A value counts when its modifier bit is set.
class CCustStyleAttrib : public CBaseAttrib {
 public:
  CCustStyleAttrib() : CBaseAttrib(kIsffLineStyle) {}
  void layout(CIsffStream& s) override;
  // The parts of the layout, which a multiline stores apart, and without distances.
  void styleNumberLayout(CIsffStream& s) { s.flippedLong(styleNumber_); }
  void modifiersLayout(CIsffStream& s, bool withDistances);

  ISFF_VALUE(uint32_t, styleNumber_, getStyleNumber, setStyleNumber)
  ISFF_VALUE(uint32_t, modifiers_, getModifiers, setModifiers)
  ISFF_VALUE(double, scale_, getScale, setScale)                             // bit 0
  ISFF_VALUE(double, modifierValue3_, getModifierValue3, setModifierValue3)  // bit 3
  ISFF_VALUE(double, modifierValue4_, getModifierValue4, setModifierValue4)  // bit 4
  ISFF_VALUE(double, modifierValue5_, getModifierValue5, setModifierValue5)  // bit 5 or 6

 private:
  uint32_t styleNumber_ = 0;
  uint32_t modifiers_ = 0;
  double scale_ = 1;
  double modifierValue3_ = 0;
  double modifierValue4_ = 0;
  double modifierValue5_ = 0;
  // The same four as distances: bits 16, 17, 18, and 19 or 20.
  std::array<double, 4> distances_{1, 0, 0, 0};
  bool hasFlags_ = false;
};

// A hatch, or a cell that is repeated over an area. A value counts when its option bit is set;
// setters leave the options alone.
class CPatternAttrib : public CBaseAttrib {
 public:
  enum Option : uint16_t {
    kSpacing1 = 0x1,
    kAngle1 = 0x2,
    kSpacing2 = 0x4,
    kAngle2 = 0x8,
    kScale = 0x10,
    kCell = 0x20,
    kTolerance = 0x40,
    kStyle = 0x80,
    kWeight = 0x100,
    kColor = 0x200,
    kSnappable = 0x400,
    kMatrix = 0x800,
    kOffset = 0x1000,
    kBit13Word = 0x2000,
  };
  enum SecondOption : uint16_t { kSecondDouble = 2, kSecondWord = 4, kExtraByte = 8 };

  CPatternAttrib() : CBaseAttrib(kIsffPattern) {}
  void layout(CIsffStream& s) override;

  OdString getCellName() const { return decodeRadix50(cellName_); }  // bit 5; padded with blanks
  void setCellName(const OdString& name) { encodeRadix50(name, cellName_); }
  // In a multiline: the two lines between which the pattern lies, high byte first.
  std::array<uint8_t, 2> getIdBytes() const { return {uint8_t(id_ >> 8), uint8_t(id_)}; }
  void setIdWord(uint16_t word) { id_ = word; }

  ISFF_VALUE(uint16_t, options_, getOptions, setOptions)
  ISFF_VALUE(uint16_t, secondOptions_, getSecondOptions, setSecondOptions)
  ISFF_VALUE(double, spacing1_, getSpacing1, setSpacing1)              // bit 0
  ISFF_VALUE(double, angle1_, getAngle1, setAngle1)                    // bit 1
  ISFF_VALUE(double, spacing2_, getSpacing2, setSpacing2)              // bit 2
  ISFF_VALUE(double, angle2_, getAngle2, setAngle2)                    // bit 3
  ISFF_VALUE(double, scale_, getScale, setScale)                       // bit 4
  ISFF_VALUE(double, tolerance_, getTolerance, setTolerance)           // bit 6
  ISFF_VALUE(uint16_t, symbology_, getSymbology, setSymbology)         // bits 7, 8, 9
  ISFF_VALUE(IsffRotation, matrix_, getMatrix, setMatrix)              // bit 11; 2D: (2, 2) is 0
  ISFF_VALUE(OdGePoint3d, offset_, getOffset, setOffset)               // bit 12
  ISFF_VALUE(uint16_t, bit13Word_, getBit13Word, setBit13Word)         // bit 13
  ISFF_VALUE(double, secondDouble_, getSecondDouble, setSecondDouble)  // second options, bit 1
  ISFF_VALUE(uint16_t, secondWord_, getSecondWord, setSecondWord)      // second options, bit 2
  ISFF_VALUE(uint8_t, extraByte_, getExtraByte, setExtraByte)          // never stored

 private:
  uint16_t options_ = 0;
  uint16_t secondOptions_ = 0;
  double spacing1_ = 0;
  double angle1_ = 0;
  double spacing2_ = 0;
  double angle2_ = 0;
  double scale_ = 0;
  double tolerance_ = 0;
  uint16_t symbology_ = 0;
  IsffRotation matrix_;
  OdGePoint3d offset_;
  uint16_t bit13Word_ = 0;
  double secondDouble_ = 0;
  uint16_t secondWord_ = 0;
  uint8_t extraByte_ = 0;
  uint32_t cellName_ = 0;
};
