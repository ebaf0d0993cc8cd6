// Reads W3D streams: HSF models, a tree of segments with geometry and attributes, one opcode each.
//
//   struct Lines : TK_Line { void execute() override { ... points[0] ... } };
//   BStreamFileToolkit toolkit;
//   toolkit.setHandler(TKE_Line, std::make_unique<Lines>());
//   while (... && toolkit.parse(piece.data(), piece.size()) == BStreamFileToolkit::kMore) {}
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdBytes.h"

enum TK_Opcode : uint8_t {
  TKE_Termination = 0,
  TKE_Edge_Weight = 14,
  TKE_Text_Spacing = 32,
  TKE_Color = 34,
  TKE_Window_Frame = 35,
  TKE_Modelling_Matrix = 37,
  TKE_Repeat_Object = 38,
  TKE_Open_Segment = 40,
  TKE_Close_Segment = 41,
  TKE_Text_Alignment = 42,
  TKE_Marker_Size = 43,
  TKE_Comment = 59,
  TKE_Include_Segment = 60,
  TKE_Line_Weight = 61,
  TKE_Camera = 62,
  TKE_Marker_Symbol = 64,
  TKE_NURBS_Surface = 65,
  TKE_Circle = 67,
  TKE_Ellipse = 69,
  TKE_Text_Font = 70,
  TKE_Polygon = 71,
  TKE_File_Info = 73,
  TKE_Polyline = 76,
  TKE_Mesh = 77,
  TKE_NURBS_Curve = 78,
  TKE_Clip_Region = 79,
  TKE_Face_Pattern = 80,
  TKE_Shell = 83,
  TKE_Text = 84,
  TKE_User_Options = 85,
  TKE_Visibility = 86,
  TKE_Start_Compression = 90,
  TKE_Circular_Chord = 92,
  TKE_Circular_Arc = 99,
  TKE_Elliptical_Arc = 101,
  TKE_Handedness = 104,
  TKE_Line = 108,
  TKE_Clip_Rectangle = 111,
  TKE_Window_Pattern = 112,
  TKE_Reopen_Segment = 115,
  TKE_Circular_Wedge = 119,
  TKE_Text_With_Encoding = 120,
  TKE_Stop_Compression = 122,
  TKE_Style_Segment = 123,
  TKE_View = 125,
  TKE_Color_RGB = 126
};

// Kinds of geometry, as masks of attributes name them.
enum TK_Geometry : uint32_t {
  TKO_Geo_Face = 1,
  TKO_Geo_Edge = 2,
  TKO_Geo_Line = 4,
  TKO_Geo_Marker = 8,
  TKO_Geo_Text = 16
};

// Holds what was read last of its opcode. A handler may serve several opcodes of one layout.
class BBaseOpcodeHandler {
 public:
  virtual ~BBaseOpcodeHandler() = default;
  virtual void read(OdByteReader& in) = 0;  // raises 46 where the data are not all there yet
  virtual void execute() {}
  int opcode = 0;
};

struct TK_Named : BBaseOpcodeHandler {
  QByteArray name;
  void read(OdByteReader& in) override;
};
struct TK_Open_Segment : TK_Named {};
struct TK_Referenced_Segment : TK_Named {};
struct TK_Close_Segment : BBaseOpcodeHandler {
  void read(OdByteReader&) override {}
};
struct TK_Matrix : BBaseOpcodeHandler {
  float matrix[16] = {};  // by rows, for row vectors
  void read(OdByteReader& in) override;
};
struct TK_Color_RGB : BBaseOpcodeHandler {
  uint32_t mask = 0;
  float rgb[3] = {};
  void read(OdByteReader& in) override;
};
struct TK_Visibility : BBaseOpcodeHandler {
  uint32_t mask = 0, value = 0;
  void read(OdByteReader& in) override;
};
struct TK_Text_Font : BBaseOpcodeHandler {
  enum Options : uint32_t {
    Names = 0x1,
    Size = 0x2,
    Rotation = 0x10,
    Slant = 0x20,
    Width_Scale = 0x40,
    Extra_Space = 0x100,
    Strikethrough = 0x400,
    Underline = 0x800,
    Overline = 0x2000
  };
  uint32_t options = 0;
  QByteArray names;
  float size = 0, rotation = 0, slant = 0, widthScale = 1, extraSpace = 0;
  void read(OdByteReader& in) override;
};
struct TK_Camera : BBaseOpcodeHandler {
  OdGePoint3d position, target;
  OdGeVector3d up;
  double width = 0, height = 0;
  bool perspective = false;
  QByteArray name;  // of a view
  void read(OdByteReader& in) override;
};

struct TK_Polypoint : BBaseOpcodeHandler {
  OdGePoint3dArray points;
  void read(OdByteReader& in) override;
};
struct TK_Line : BBaseOpcodeHandler {
  OdGePoint3d points[2];
  void read(OdByteReader& in) override;
};
struct TK_Circle : BBaseOpcodeHandler {
  OdGePoint3d start, middle, end;
  void read(OdByteReader& in) override;
};
struct TK_Ellipse : BBaseOpcodeHandler {
  OdGePoint3d center;
  OdGeVector3d major, minor;
  float limits[2] = {0, 1};  // parts of a turn
  void read(OdByteReader& in) override;
};
struct TK_NURBS_Curve : BBaseOpcodeHandler {
  int degree = 0;
  OdGePoint3dArray points;
  OdGeDoubleArray weights, knots;  // empty where the stream has none
  void read(OdByteReader& in) override;
};
struct TK_Shell : BBaseOpcodeHandler {
  OdGePoint3dArray points;
  // For each face the number of its corners and their places in points; a negative number begins a
  // hole in the face before it.
  std::vector<int32_t> faces;
  std::vector<std::array<float, 3>> faceColors;  // for each face, or none
  void read(OdByteReader& in) override;
};
struct TK_Text : BBaseOpcodeHandler {
  OdGePoint3d position;
  int encoding = 0;  // 4 and 5: 16-bit characters
  QByteArray string;
  void read(OdByteReader& in) override;
};

class BStreamFileToolkit {
 public:
  enum Status { kMore, kComplete, kError };
  BStreamFileToolkit();
  ~BStreamFileToolkit();

  void setHandler(TK_Opcode opcode, std::shared_ptr<BBaseOpcodeHandler> handler);
  // Takes the next piece of the stream and executes the opcodes that are whole by now. Exceptions
  // of a handler's execute step pass through.
  Status parse(const void* data, size_t size);
  // The stream has no more: an error when the model isn't complete.
  Status finish();
  const OdString& error() const { return error_; }

 private:
  struct Inflater;
  void append(const uint8_t* data, size_t size);
  void run();
  void fail(const OdString& why);
  std::shared_ptr<BBaseOpcodeHandler> handlers_[256];
  std::vector<uint8_t> buffer_;
  size_t nextTry_ = 0;  // size of the buffer that makes another try worth while
  std::unique_ptr<Inflater> inflater_;
  uint64_t unpacked_ = 0;
  Status status_ = kMore;
  OdString error_;
};
