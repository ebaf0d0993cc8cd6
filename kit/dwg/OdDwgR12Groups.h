// What DWG files of R11 and R12 hold as groups of a DXF file. Both formats of those releases hold
// the same, record for record and value for value, so the reader of the one builds the drawing of
// the other.
#pragma once

#include <string>
#include <utility>

#include "kit/dwg/OdDwgR12Layouts.h"
#include "kit/dxf/DxfLetters.h"

class OdDwgR12Groups {
 public:
  explicit OdDwgR12Groups(const OdDwgR12File& file);

  // In the drawing's code page; the second one takes all bytes for letters.
  void text(int code, std::string_view text);
  void wholeText(int code, const OdByteReader& bytes);
  void number(int code, double v);
  void point(int code, double x, double y, double z);
  void handle(int code, const OdByteReader& bytes);  // the highest first
  void bytes(int code, const OdByteReader& bytes);
  void record(int code, OdDwgR12File::Table table, size_t number);
  // Takes the value from the bytes; the height is that of flat points.
  void field(const OdDwgR12Field& field, OdByteReader& from, double height = 0);
  double real(OdByteReader& from);

  const std::vector<std::string>& names(OdDwgR12File::Table table) const { return names_[table]; }
  // Whether all that was taken since the last call can be sizes, texts and records of a drawing.
  bool wereLikely() { return std::exchange(likely_, true); }

  // What the reader of the entities has learned of the file: one of these flags marks an entity of
  // the sheet, and this is the way in which the others fit.
  uint8_t sheetFlags = 4;
  unsigned usualWay = 0;

  // Its name stands nowhere in such files.
  const char* codePage() const { return letters_.codePage(); }

  size_t tell() const { return out_.tell(); }
  void takeBack(size_t place) { out_.bytes.resize(place); }
  const std::vector<uint8_t>& bytes() const { return out_.bytes; }

 private:
  OdByteWriter out_;
  std::vector<std::string> names_[9];
  bool likely_ = true;
  DxfLetters letters_;
};

// Puts an entity with its extended data. False when a part of it has an unknown layout, and was
// left out.
bool odPutDwgR12Entity(const OdDwgR12File::Entity& entity, OdDwgR12Groups& out);
