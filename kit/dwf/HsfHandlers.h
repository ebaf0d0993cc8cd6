// What the opcodes of a W3D stream hold.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "kit/dwf/HsfOpcodes.h"
#include "kit/dwf/HsfReader.h"

// Kinds of geometry, as masks of attributes name them.
enum TK_Geometry : uint32_t {
  TKO_Geo_Face = 1,
  TKO_Geo_Edge = 2,
  TKO_Geo_Line = 4,
  TKO_Geo_Marker = 8,
  TKO_Geo_Text = 16
};
constexpr TK_Geometry kW3dKinds[] = {TKO_Geo_Face, TKO_Geo_Line, TKO_Geo_Marker, TKO_Geo_Text};

using HsfColor = std::array<uint8_t, 3>;      // red, green, blue
using HsfEdge = std::pair<int32_t, int32_t>;  // the places of its ends, the lesser one first

// Holds what was read last of its opcode. A handler may serve several opcodes of one layout.
class BBaseOpcodeHandler {
 public:
  virtual ~BBaseOpcodeHandler() = default;
  virtual void read(HsfReader& in) = 0;  // eEndOfFile where data are still missing
  virtual void execute() {}
  int opcode = 0;
};

struct TK_Named : BBaseOpcodeHandler {
  QByteArray name;
  void read(HsfReader& in) override;
};
struct TK_Open_Segment : TK_Named {};
struct TK_Referenced_Segment : TK_Named {};
struct TK_Close_Segment : BBaseOpcodeHandler {
  void read(HsfReader&) override {}
};
struct TK_Reopen_Segment : BBaseOpcodeHandler {
  void read(HsfReader& in) override { in.u32(); }  // which one, by the count of tags
};
struct TK_Matrix : BBaseOpcodeHandler {
  OdGeMatrix3d matrix;
  void read(HsfReader& in) override;
};
struct TK_Color_RGB : BBaseOpcodeHandler {
  uint32_t mask = 0;
  HsfColor rgb{};
  void read(HsfReader& in) override;
};
// A material. Its other channels, and textures, are read past.
struct TK_Color : BBaseOpcodeHandler {
  uint32_t mask = 0;
  std::optional<HsfColor> diffuse;
  void read(HsfReader& in) override;
};
struct TK_Visibility : BBaseOpcodeHandler {
  uint32_t mask = 0, value = 0;
  void read(HsfReader& in) override;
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
  uint32_t options = 0;  // those that are stated and on
  QByteArray names;
  float size = 0, rotation = 0, slant = 0, widthScale = 1, extraSpace = 0;
  void read(HsfReader& in) override;
};
// Where texts lie at their position.
struct TK_Text_Alignment : BBaseOpcodeHandler {
  bool isBelow = false;  // with the upper left corner there, not the start of the base line
  void read(HsfReader& in) override { isBelow = in.u8() == 1; }
};
struct TK_Camera : BBaseOpcodeHandler {
  OdGePoint3d position, target;
  OdGeVector3d up;
  double width = 0, height = 0;
  bool perspective = false;
  QByteArray name;  // of a view; cameras have none
  void read(HsfReader& in) override;
};

struct TK_Polypoint : BBaseOpcodeHandler {
  OdGePoint3dArray points;
  void read(HsfReader& in) override;
};
struct TK_Line : BBaseOpcodeHandler {
  OdGePoint3d points[2];
  void read(HsfReader& in) override;
};
struct TK_Circle : BBaseOpcodeHandler {
  OdGePoint3d start, middle, end;
  void read(HsfReader& in) override;
};
struct TK_Ellipse : BBaseOpcodeHandler {
  OdGePoint3d center;
  OdGeVector3d major, minor;
  float limits[2] = {0, 1};  // parts of a turn
  void read(HsfReader& in) override;
};
struct TK_NURBS_Curve : BBaseOpcodeHandler {
  int degree = 0;
  OdGePoint3dArray points;
  OdGeDoubleArray weights, knots;  // no weights: not rational
  void read(HsfReader& in) override;
};
// Strips arrive as triangles. A shell that only stands in for a finer one has no points.
struct TK_Shell : BBaseOpcodeHandler {
  OdGePoint3dArray points;
  // For each face the number of its corners and their places in points; a negative number begins a
  // hole in the face before it.
  std::vector<int32_t> faces;
  std::vector<std::optional<HsfColor>> faceColors;  // for each face and hole, or empty
  std::vector<HsfEdge> hiddenEdges;                 // sorted
  bool statesEdges = false;                         // else those are hidden that lie in a flat face
  void clear();
  void read(HsfReader& in) override;
};
// Rows and columns of points, as triangles.
struct TK_Mesh : TK_Shell {
  void read(HsfReader& in) override;
};
// Arrives with flat sides.
struct TK_Cylinder : TK_Shell {
  void read(HsfReader& in) override;
};
struct TK_Marker : BBaseOpcodeHandler {
  OdGePoint3d position;
  void read(HsfReader& in) override { position = in.point(); }
};
struct TK_Text : BBaseOpcodeHandler {
  OdGePoint3d position;
  int encoding = 0;  // 4 and 5: 16-bit characters
  QByteArray string;
  void read(HsfReader& in) override;
};

// By opcode; none for a byte that is no opcode.
using HsfHandlers = std::array<std::shared_ptr<BBaseOpcodeHandler>, 256>;
// Handlers that read every opcode and do nothing.
HsfHandlers hsfDefaultHandlers();
// Handlers that pass over every opcode, and don't even keep what they read.
HsfHandlers hsfPassingHandlers();
