// What all records of a V7 design share.
//
// Every element becomes one record. Records are told apart by getType(), or by dynamic_cast; an
// element that no class knows is a CIsffUnknown. They hold what the file holds: coordinates and
// distances in its units of resolution, angles in radians unless said otherwise, and whatever has
// no meaning to us, so that a design that is written again is the same. Indices outside a list
// raise OdError_InvalidIndex.
#pragma once

#include "dgn/source/v7reader/records/CBaseAttrib.h"

class CIsffRecordsList;

class CRecHeader {
 public:
  virtual ~CRecHeader() = default;
  CRecHeader(CRecHeader&&) = default;
  CRecHeader& operator=(CRecHeader&&) = default;

  int getType() const { return isffType(header_); }    // 0 to 127
  int getLevel() const { return isffLevel(header_); }  // 0 to 63
  void setLevel(int level) { header_ = uint16_t((header_ & ~0x3F) | (level & 0x3F)); }
  bool isDeleted() const { return header_ & kIsffDeleted; }
  // Many new records are born deleted, and so aren't written before their maker calls them valid.
  void setValid(bool valid) {
    header_ = uint16_t(valid ? header_ & ~kIsffDeleted : header_ | kIsffDeleted);
  }

  // The elements that make up a complex one; null for others.
  virtual CIsffRecordsList* getComponents() { return nullptr; }

  // The element whose header the stream has just read, with its components; and back.
  void read(CIsffInStream& s);
  virtual void write(CIsffOutStream& s);

 protected:
  explicit CRecHeader(uint16_t header) : header_(header) {}

  // The element's fields behind its two header words, in file order, for both directions. A class
  // begins with its parent's.
  virtual void layout(CIsffStream& s) = 0;
  virtual void writeAttributes(CIsffOutStream&) {}
  virtual void readComponents(CIsffInStream& s);
  virtual void writeComponents(CIsffOutStream& s);

  uint16_t header_;

 private:
  OdBinaryData rest_;
};

class CIsffUnknown : public CRecHeader {
 public:
  explicit CIsffUnknown(uint16_t header) : CRecHeader(header) {}
  const OdBinaryData& getData() const { return data_; }

 protected:
  void layout(CIsffStream& s) override { s.rest(data_); }

 private:
  OdBinaryData data_;
};

// An element with a range.
class CElHeader : public CRecHeader {
 public:
  const OdGeExtents3d& getRange() const { return range_; }
  void setRange(const OdGeExtents3d& range) { range_ = range; }

 protected:
  explicit CElHeader(uint16_t header) : CRecHeader(header), range_({}, {}) {}
  void layout(CIsffStream& s) override;

 private:
  OdGeExtents3d range_;
};

// A displayable element.
class CDispHeader : public CElHeader {
 public:
  static constexpr uint16_t kHasAttributes = 0x800;

  // Bits 0 to 3: the element's class.
  ISFF_VALUE(uint16_t, properties_, getProperties, setProperties)
  // Bits 0 to 2: line style, 3 to 7: weight, 8 to 15: colour index.
  ISFF_VALUE(uint16_t, symbology_, getSymbology, setSymbology)
  ISFF_VALUE(uint16_t, graphicGroup_, getGraphicGroup, setGraphicGroup)

  CAttribs& getAttributes() { return attributes_; }
  bool hasAttribute(uint16_t linkageId) const {
    for (const auto& a : attributes_)
      if (!a->isDmrs() && a->getLinkageId() == linkageId) return true;
    return false;
  }
  template <class Attrib>
  Attrib* findAttribute() const {
    for (const auto& a : attributes_)
      if (auto* found = dynamic_cast<Attrib*>(a.get())) return found;
    return nullptr;
  }

  // The number by which other elements refer to this one; 0 when it has none.
  virtual uint32_t getAssocId() const;
  virtual void setAssocId(uint32_t id);
  virtual int getFillColor() const;  // -1 when it isn't filled
  virtual void setFillColor(int color);

 protected:
  explicit CDispHeader(uint16_t header) : CElHeader(header) {}
  void layout(CIsffStream& s) override;
  void writeAttributes(CIsffOutStream& s) override;

  template <class Attrib>
  Attrib& ensureAttribute() {
    properties_ |= kHasAttributes;
    if (auto* found = findAttribute<Attrib>()) return *found;
    attributes_.push_back(std::make_unique<Attrib>());
    return static_cast<Attrib&>(*attributes_.back());
  }

  // What a vertex linkage adds to n points of the element; empty when there is none for so many.
  OdGeVector3dArray vertexFractions(int n, bool anyCount = false) const;
  // Runs points through a field of the stream, without what the vertex linkage adds to them.
  void refined(CIsffStream& s, OdGePoint3dArray& points, void (CIsffStream::*field)(OdGePoint3d&));
  void refined(CIsffStream& s, OdGePoint3d& point, void (CIsffStream::*field)(OdGePoint3d&));

  OdBinaryData attributesRest_;  // behind the last linkage

  uint16_t properties_ = 0;
  uint16_t symbology_ = 0;
  uint16_t graphicGroup_ = 0;

 private:
  void readAttributes(CIsffInStream& s);
  CAttribs attributes_;
};
