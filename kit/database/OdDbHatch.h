// An area filled with a colour, a gradient or a pattern of lines.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/geometry/OdGeCurve2d.h"
#include "kit/graphics/OdHatchPatternLine.h"

class OdDbHatch : public OdDbEntity {
  ODDB_DECLARE(OdDbHatch, OdDbEntity)
  enum LoopType : int {
    kDefault = 0,
    kExternal = 1,
    kPolyline = 2,
    kDerived = 4,
    kTextbox = 8,
    kOutermost = 16,
    kNotClosed = 32,
    kSelfIntersecting = 64,
    kTextIsland = 128,
    kDuplicate = 256
  };
  enum PatternType : int { kUserDefined = 0, kPreDefined = 1, kCustomDefined = 2 };
  enum HatchStyle : int { kNormal = 0, kOuter = 1, kIgnore = 2 };

  // An edge as files have it; curve() is what it looks like.
  struct Edge {
    enum Type : int { kLine = 1, kCircArc = 2, kEllipArc = 3, kSpline = 4 };
    Type type = kLine;
    OdGePoint2d start,
        end;  // of a line; start is the centre of an arc, end a vector to its major axis' end
    double radius = 0;  // of an ellipse: minor axis by major axis
    double startAngle = 0, endAngle = 0;
    bool counterClockwise = true;  // angles of clockwise arcs grow clockwise
    int degree = 3;
    bool rational = false, periodic = false;
    OdGeKnotVector knots;
    OdGePoint2dArray points, fitPoints;
    OdGeDoubleArray weights;
    OdGeVector2d startTangent, endTangent;

    OdGeCurve2dPtr curve() const;  // raises eGeneralModelingFailure for an edge that is none
    static Edge of(const OdGeCurve2d& curve);
  };
  struct Vertex {
    OdGePoint2d point;
    double bulge = 0;
  };
  // A polyline where the type says so, else edges. Points are in the hatch's own coordinate system.
  struct Loop {
    int type = kDefault;
    bool closed = true;
    std::vector<Vertex> vertices;
    std::vector<Edge> edges;
    std::vector<OdDbObjectId> sources;  // the entities that it was made from
    bool isPolyline() const { return type & kPolyline; }
    bool hasBulges() const;
    OdGeCurve2dArray curves() const;  // of either kind
  };

  int numLoops() const { return int(loops_.size()); }
  const Loop& getLoopAt(int index) const;
  void appendLoop(Loop loop) { loops_.push_back(std::move(loop)); }
  void appendLoop(int type, const OdGeCurve2dArray& edges);
  void removeLoopAt(int index);

  bool isSolidFill() const { return solid_; }
  bool isGradient() const { return gradient.on; }
  const OdString& patternName() const { return patternName_; }
  double patternAngle() const { return angle_; }
  void setPatternAngle(double angle);
  double patternScale() const { return scale_; }
  OdGePoint2d originPoint() const;  // kept in extended data, as drawings do
  void setOriginPoint(const OdGePoint2d& origin);
  // "SOLID" fills. The lines of a pattern that is known by its name come from the pattern files.
  void setPattern(PatternType type, const OdString& name);
  void setPattern(PatternType type, const OdString& name, double angle, double scale,
                  const std::vector<OdHatchPatternLine>& lines, const OdGePoint2d& origin = {});
  std::vector<OdHatchPatternLine> patternLines() const;

  bool associative() const { return associative_; }
  void setAssociative(bool on) { associative_ = on; }
  double elevation() const { return elevation_; }
  void setElevation(double elevation) { elevation_ = elevation; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  struct Gradient {
    bool on = false, oneColor = false;
    OdString name = QStringLiteral("LINEAR");
    double angle = 0, shift = 0, tint = 1;
    struct Key {
      double value = 0;  // 0 to 1
      OdCmColor color;
    };
    std::vector<Key> colors;
  };
  Gradient gradient;
  OdGePoint2dArray seedPoints;

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  // Lines of a pattern, areas of a fill.
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  void loopFields(OdDbFields& f, Loop& loop);
  void edgeFields(OdDbFields& f, Edge& edge);
  void patternFields(OdDbFields& f);
  void gradientFields(OdDbFields& f);

  std::vector<Loop> loops_;
  OdString patternName_ = QStringLiteral("SOLID");
  std::vector<OdHatchPatternLine> lines_;  // turned, scaled and moved, as files have them
  OdGeVector3d normal_{0, 0, 1};
  double elevation_ = 0, angle_ = 0, scale_ = 1, pixelSize_ = 0;
  PatternType patternType_ = kPreDefined;
  HatchStyle style_ = kNormal;
  bool solid_ = true, associative_ = false, double_ = false;
};
