// What every element record begins with, and for elements that are displayed, how they look.
#pragma once

#include "dgn/source/OdDgElementTypes.h"
#include "dgn/source/io/OdDgFiler.h"

struct DisplayBlock {
  static constexpr int32_t kNoPriority = INT32_MIN;
  enum Property : uint16_t {
    kClassMask = 0x000F,
    kInvisible = 0x0080,
    kBit9 = 0x0200,  // of cells, and of the 2D forms of lists of vertices
    k3d = 0x0800,
    kBit12 = 0x1000,
    kBit13 = 0x2000,
    kBit14 = 0x4000,
    kBit15 = 0x8000
  };

  uint32_t graphicGroup = 0;
  int32_t displayPriority = kNoPriority;
  uint16_t properties = 0;
  uint16_t reserved = 0;
  uint32_t lineStyle = 0, lineWeight = 0, color = 0;
  // The box that the element lies in, in the file's units: lowest corner, then size.
  int64_t low[3] = {}, size[3] = {};

  void fields(OdDgFiler& f);
  // Leaves the range as it was when the extents don't fit into it.
  void setRange(const OdGeExtents3d& extents);
  OdGeExtents3d range() const;
};

struct CDGDispHeader {
  static constexpr uint64_t kSize = 36, kDisplaySize = 72;
  enum Flag : uint16_t {
    kBit6 = 0x0040,     // of views, their groups and tag definition sets
    kControl = 0x0400,  // tables, styles, views
    kBit11 = 0x0800,
    kHasDisplay = 0x1000,
    kComplex = 0x2000,   // components follow
    kComponent = 0x4000  // belongs to a complex element
  };

  uint32_t reserved = 0;
  uint16_t type = 0;  // 0 in a new element: its class tells it
  uint16_t flags = 0;
  uint32_t wordsToFollow = 0;    // 16-bit words behind the first four bytes
  uint32_t attributeOffset = 0;  // where the linkages begin, in the same count
  uint32_t levelEntryId = 0;     // of records without a level, the kind of table
  uint64_t elementId = 0;
  double lastModified = currentTimeStampMs();
  DisplayBlock display;  // as far as kHasDisplay says

  bool has(Flag flag) const { return flags & flag; }
  void set(Flag flag, bool on) { flags = on ? flags | flag : uint16_t(flags & ~flag); }
  bool hasDisplay() const { return has(kHasDisplay); }
  // Reference attachments have no block, whatever the flag says.
  bool blockFollows() const { return hasDisplay() && type != OdDgType::kReferenceAttachment; }
  uint64_t recordSize() const { return 4 + 2 * uint64_t(wordsToFollow); }
  uint64_t fieldsEnd() const { return 4 + 2 * uint64_t(attributeOffset); }
  // Where the fields begin, or the component count of a complex element.
  uint64_t headerEnd() const { return kSize + (blockFollows() ? kDisplaySize : 0); }

  void createDisplayBlock();
  void fields(OdDgFiler& f);
};
