// The tables of a design: colours, levels, line styles, the layout and the cameras of its views,
// and the order of its references.
#pragma once

#include "dgn/source/v7reader/records/CRecHeader.h"

// Type 5 level 1.
class CIsffColorMap : public CDispHeader {
 public:
  explicit CIsffColorMap(uint16_t header) : CDispHeader(header) {}
  struct Rgb {
    uint8_t r = 0, g = 0, b = 0;
  };
  using Table = std::array<Rgb, 256>;  // by colour index; 0 is the background
  const Table& getColorTable() const { return colors_; }
  void setColors(int first, int count, const Rgb* colors);  // none when they go beyond the table
  // Filled with blanks to 64 characters.
  OdString getDescription() const;
  // Others than 0 are the colours of a second screen.
  uint16_t getScreenFlag() const { return screenFlag_; }

 protected:
  void layout(CIsffStream& s) override;

 private:
  Table colors_{};
  uint16_t screenFlag_ = 0, descriptionLength_ = 25;
  QByteArray description_ = QByteArray("user attached from dialog").leftJustified(64);
};

// Type 10.
class CIsffLevelSymbology : public CRecHeader {
 public:
  explicit CIsffLevelSymbology(uint16_t header) : CRecHeader(header) {}

  // Of levels 1 to 64, as an element's symbology.
  uint16_t getSymbology(int level) const { return symbology_[inside(level)]; }
  void setSymbology(int level, uint16_t symbology) { symbology_[inside(level)] = symbology; }
  // What of it replaces that of the elements.
  bool getUseOverrideWeight() const { return !(flags_ & 1 << 16); }
  void setUseOverrideWeight(bool on) { setFlag(16, !on); }
  bool getUseOverrideStyle() const { return flags_ & 1 << 17; }
  void setUseOverrideStyle(bool on) { setFlag(17, on); }
  bool getUseOverrideColor() const { return flags_ & 1 << 18; }
  void setUseOverrideColor(bool on) { setFlag(18, on); }
  bool getFlag31() const { return flags_ >> 31; }
  void setFlag31(bool on) { setFlag(31, on); }

 protected:
  void layout(CIsffStream& s) override;

 private:
  static size_t inside(int level) {
    if (level < 1 || level > 64) throw OdError_InvalidIndex();
    return size_t(level - 1);
  }
  void setFlag(int bit, bool on) { flags_ = (flags_ & ~(1u << bit)) | uint32_t(on) << bit; }
  std::array<uint16_t, 10> reserved_{};
  uint32_t flags_ = 0;
  std::array<uint16_t, 64> symbology_{};
};

struct NamedLevelEntry {
  uint16_t number = 0;
  OdString name, comment;  // of 16 and 32 characters
  uint16_t word = 0;
  std::array<uint16_t, 9> reserved{};
  std::array<uint16_t, 17> reserved2{};
};
struct LevelGroupEntry {
  OdString name;  // of 16 characters
  std::array<uint16_t, 2> words{};
  std::array<uint16_t, 9> reserved{};
};

// Type 66 level 6. A design has one record for all its elements of the kind.
class CIsffNamedLevel : public CDispHeader {
 public:
  explicit CIsffNamedLevel(uint16_t header) : CDispHeader(header) {}

  int getLevelCount() const { return levels_.size(); }
  void setLevelCount(int n) { levels_.resize(n); }
  int getGroupCount() const { return groups_.size(); }
  void setGroupCount(int n) { groups_.resize(n); }
#define ISFF_OF_ENTRY(Type, list, field, getter, setter)    \
  const Type& getter(int i) const { return list[i].field; } \
  void setter(int i, const Type& value) { list[i].field = value; }
  ISFF_OF_ENTRY(uint16_t, levels_, number, getLevelNumber, setLevelNumber)
  ISFF_OF_ENTRY(OdString, levels_, name, getLevelName, setLevelName)
  ISFF_OF_ENTRY(OdString, levels_, comment, getLevelComment, setLevelComment)
  ISFF_OF_ENTRY(uint16_t, levels_, word, getLevelWord, setLevelWord)
  ISFF_OF_ENTRY(OdString, groups_, name, getGroupName, setGroupName)
  ISFF_OF_ENTRY(uint16_t, groups_, words[0], getGroupWord1, setGroupWord1)
  ISFF_OF_ENTRY(uint16_t, groups_, words[1], getGroupWord2, setGroupWord2)
#undef ISFF_OF_ENTRY

  NamedLevelEntry* find(int number);  // null when there is none
  // Takes the entries of a later element; a level that is there already is renamed.
  void merge(const CIsffNamedLevel& later);
  void write(CIsffOutStream& s) override;

 protected:
  void layout(CIsffStream& s) override;

 private:
  OdArray<NamedLevelEntry> levels_;
  OdArray<LevelGroupEntry> groups_;
  uint16_t reserved_ = 0, format_ = 0;
};

// Type 66 level 7: where the windows of the views lie.
class CIsffMicroStationViews : public CDispHeader {
 public:
  explicit CIsffMicroStationViews(uint16_t header) : CDispHeader(header) {
    reserved3_.fill(0);
    reserved3_[160] = 1;
  }
  using ViewRect16 = std::array<uint16_t, 4>;  // x1, y1, x2, y2

  ViewRect16 getViewRect(int view) const;  // 0 to 7; all 0 when the view is closed
  void setViewRect(int view, const ViewRect16& rect);
  ISFF_VALUE(ViewRect16, layoutRect_, getLayoutRect, setLayoutRect)

 protected:
  void layout(CIsffStream& s) override;

  ViewRect16 layoutRect_{};

 private:
  struct Window {
    uint16_t isOpen = 0;
    std::array<uint16_t, 5> reserved{};
    ViewRect16 rect{};
  };
  static size_t inside(int view) {
    if (view < 0 || view > 7) throw OdError_InvalidIndex();
    return size_t(view);
  }
  std::array<uint16_t, 20> reserved_{0x0400, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1};
  std::array<uint16_t, 12> reserved2_{};
  std::array<Window, 8> windows_;
  std::array<uint16_t, 168> reserved3_;
};

// Type 66 level 9.
struct TcbViewCamera {
  enum Flag : uint32_t { kShowFills = 1 << 16, kHasCamera = 1 << 22 };
  uint32_t flags = 0;
  std::array<uint16_t, 2> words{};
  double reserved = 0;
  double lensAngle = 0;
  double focalLength = 0;
  OdGePoint3d position;
  std::array<uint16_t, 32> reserved2{};
};

struct MicroStationTcbData {
  std::array<double, 2> values{};
  std::array<TcbViewCamera, 8> cameras;
  uint32_t long1 = 0;
  OdString name1, name2, name3, name4;  // of six characters, padded with blanks
  double double1 = 0, double2 = 0, double3 = 0, double4 = 0;
  uint32_t long2 = 0, long3 = 0;
  std::array<uint16_t, 4> words{};
  OdString text;  // of 50 characters
  std::array<uint16_t, 2> moreWords{};
};

class CIsffMicroStationTCB : public CDispHeader {
 public:
  explicit CIsffMicroStationTCB(uint16_t header) : CDispHeader(header) {}
  ISFF_VALUE(MicroStationTcbData, data_, getData, setData)

 protected:
  void layout(CIsffStream& s) override;

  MicroStationTcbData data_;

 private:
  std::array<uint32_t, 4> nameCodes_{};
};

struct CustLineStyleEntry {
  uint32_t number = 0;
  OdString name;
};

// Type 66 level 23: the names of line styles by their number.
class CIsffCustLineStyleDef : public CDispHeader {
 public:
  explicit CIsffCustLineStyleDef(uint16_t header) : CDispHeader(header) {}
  ISFF_LIST(CustLineStyleEntry, styles_, getStyleCount, setStyleCount, getStyle, setStyle)

 protected:
  void layout(CIsffStream& s) override;

  OdArray<CustLineStyleEntry> styles_;

 private:
  uint32_t room_ = 1480;  // for the entries
};

// Type 66 level 25, with a mark: the numbers of the references in the order in which they are
// drawn.
class CIsffReferenceOrder : public CElHeader {
 public:
  explicit CIsffReferenceOrder(uint16_t header) : CElHeader(header) {}
  // Whether the element that the stream is about to read is one.
  static bool isNext(const CIsffInStream& s);

  int getCount() const { return order_.size(); }
  // Outside the list there are only zeros, which can't be changed.
  uint8_t getEntry(int i) const { return i < getCount() ? order_[i] : 0; }
  void setEntry(int i, uint8_t number);
  void appendEntry(uint8_t number) { order_.append(number); }
  void removeEntry(int i);

 protected:
  void layout(CIsffStream& s) override;

 private:
  OdArray<uint8_t> order_;
  std::array<uint8_t, 8> reserved_{};
  std::array<uint8_t, 4> mark_{'c', 'T', 'x', 'U'};
  std::array<uint8_t, 10> reserved2_{};
};

// Type 38: a piece of data of another program. What isn't in the first piece lies in those behind
// it.
class CIsffDgnStoreComponent : public CRecHeader {
 public:
  explicit CIsffDgnStoreComponent(uint16_t header) : CRecHeader(header) {}

  ISFF_VALUE(uint32_t, pieceSize_, getPieceSize, setPieceSize)
  ISFF_VALUE(uint32_t, pieceIndex_, getPieceIndex, setPieceIndex)
  ISFF_VALUE(uint32_t, typeTag_, getTypeTag, setTypeTag)
  ISFF_VALUE(uint32_t, subTypeTag_, getSubTypeTag, setSubTypeTag)
  // Only in the piece with index 0.
  ISFF_VALUE(uint32_t, totalSize_, getTotalSize, setTotalSize)
  ISFF_VALUE(uint32_t, firstPieceSize_, getFirstPieceSize, setFirstPieceSize)
  ISFF_VALUE(uint32_t, checksum_, getChecksum, setChecksum)
  ISFF_VALUE(OdBinaryData, data_, getData, setData)
  ISFF_VALUE(OdBinaryData, extraData_, getExtraData, setExtraData)  // whatever follows the piece

 protected:
  void layout(CIsffStream& s) override;

  uint32_t pieceSize_ = 0;
  uint32_t pieceIndex_ = 0;
  uint32_t typeTag_ = 0;
  uint32_t subTypeTag_ = 0;
  uint32_t totalSize_ = 0;
  uint32_t firstPieceSize_ = 0;
  uint32_t checksum_ = 0;
  OdBinaryData data_;
  OdBinaryData extraData_;

 private:
  std::array<uint8_t, 36> displayHeader_{};
};
