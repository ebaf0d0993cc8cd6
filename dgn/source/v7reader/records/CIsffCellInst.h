// Elements with components: complex chains and shapes, cells, shared cells.
#pragma once

#include "dgn/source/v7reader/records/AssocPointData.h"
#include "dgn/source/v7reader/records/CIsffRecordsList.h"

// Complex chain (type 12) or shape (14).
class CIsffComplexShape : public CDispHeader {
 public:
  // Always with attribute data: an empty database linkage to begin with.
  explicit CIsffComplexShape(uint16_t header) : CDispHeader(header) {
    ensureAttribute<CDMRSAttrib>();
  }
  CIsffRecordsList* getComponents() override { return &components_; }

 protected:
  void layout(CIsffStream& s) override;

 private:
  CIsffRecordsList components_;
};

// A cell of a cell library (type 1).
class CIsffCellHeader : public CElHeader {
 public:
  explicit CIsffCellHeader(uint16_t header) : CElHeader(header) {}
  CIsffRecordsList* getComponents() override { return &components_; }

  OdString getName() const { return decodeRadix50(name_); }  // six characters, padded with blanks
  void setName(const OdString& name) { encodeRadix50(name, name_); }
  OdString getDescription() const;
  void setDescription(const OdString& text);  // 27 characters

 protected:
  void layout(CIsffStream& s) override;

 private:
  uint32_t name_ = 0;
  std::array<uint16_t, 9> description_{};
  std::array<uint16_t, 2> words_{};  // the cell's type and an attribute word
  std::array<uint16_t, 7> moreWords_{};
  CIsffRecordsList components_;
};

// What cells and the definitions and instances of shared cells say of themselves.
class CIsffCell : public CDispHeader {
 public:
  ISFF_VALUE(uint16_t, class_, getClass, setClass)
  ISFF_VALUE(uint64_t, levelMask_, getLevelMask, setLevelMask)  // bit n - 1: level n is used
  ISFF_VALUE(OdGeExtents3d, cellRange_, getCellRange, setCellRange)
  ISFF_VALUE(OdGeMatrix3d, transformation_, getTransformation, setTransformation)

 protected:
  using CDispHeader::CDispHeader;
  void classAndLevels(CIsffStream& s);

  uint16_t class_ = 1;
  uint64_t levelMask_ = 1;
  OdGeExtents3d cellRange_{{}, {}};
  OdGeMatrix3d transformation_;
};

// Type 2.
class CIsffCellInst : public CIsffCell {
 public:
  explicit CIsffCellInst(uint16_t header) : CIsffCell(header) { setProperties(0xC200); }
  CIsffRecordsList* getComponents() override { return &components_; }

  OdString getName() const { return decodeRadix50(name_); }  // six characters, padded with blanks
  void setName(const OdString& name) { encodeRadix50(name, name_); }  // of up to six

  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)

 protected:
  void layout(CIsffStream& s) override;

  OdGePoint3d origin_;

 private:
  uint32_t name_ = 0;
  CIsffRecordsList components_;
};

// The name of a shared cell: six characters, and the rest of it.
class CIsffSharedCell : public CIsffCell {
 public:
  const OdString& getName() const { return name_; }
  const OdString& getNameContinuation() const { return continuation_; }
  void setName(const OdString& whole) {
    name_ = whole.left(6);
    continuation_ = whole.mid(6);
  }

 protected:
  using CIsffCell::CIsffCell;
  void name(CIsffStream& s) {
    s.fixedString(name_, 6);
    s.zeroTerminatedString(continuation_);
  }

 private:
  OdString name_, continuation_;
};

// Type 34.
class CIsffSharedCellDef : public CIsffSharedCell {
 public:
  explicit CIsffSharedCellDef(uint16_t header) : CIsffSharedCell(header) { setProperties(0x0200); }
  CIsffRecordsList* getComponents() override { return &components_; }

  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)

 protected:
  void layout(CIsffStream& s) override;

  OdGePoint3d origin_;

 private:
  uint32_t reserved_ = 0, reserved2_ = 0;
  CIsffRecordsList components_;
};

// Type 35.
class CIsffSharedCellInst : public CIsffSharedCell {
 public:
  explicit CIsffSharedCellInst(uint16_t header) : CIsffSharedCell(header) {}

  // What of its definition's look it overrides. 0: level, 2: class, 4: weight, 5: style.
  bool getFlag0() const { return getFlag(0); }
  void setFlag0(bool on) { setFlag(0, on); }
  bool getFlag1() const { return getFlag(1); }
  bool getFlag2() const { return getFlag(2); }
  bool getColorOverride() const { return getFlag(3); }
  void setColorOverride(bool on) { setFlag(3, on); }
  bool getFlag4() const { return getFlag(4); }
  void setFlag4(bool on) { setFlag(4, on); }
  bool getFlag5() const { return getFlag(5); }
  void setFlag5(bool on) { setFlag(5, on); }

  bool isOriginAssociative() const { return getFlag(6); }
  const AssocPointData& getOrigin() const { return origin_; }
  void setOrigin(const AssocPointData& origin, bool associative) {
    origin_ = origin;
    setFlag(6, associative);
  }
  uint32_t getAssocId() const override { return associationId_; }
  void setAssocId(uint32_t id) override { associationId_ = id; }

 protected:
  void layout(CIsffStream& s) override;

 private:
  bool getFlag(int bit) const { return flags_ >> bit & 1; }
  void setFlag(int bit, bool on) { flags_ = uint16_t((flags_ & ~(1 << bit)) | on << bit); }
  uint16_t flags_ = 0;
  uint32_t reserved_ = 0;
  AssocPointData origin_;
  uint32_t associationId_ = 0;
};
