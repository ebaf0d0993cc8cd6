// The shape of a solid, surface or region: faces on analytic or spline surfaces, bounded by edges.
#pragma once

#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/modeler/OdSatFile.h"

// Faces of up to four corners. Corners count from 1; a negative one begins an edge that isn't
// shown, a fourth corner of 0 means a triangle.
struct OdModelerMesh {
  std::vector<OdGePoint3d> points;
  struct Face {
    int corners[4];
  };
  std::vector<Face> faces;
};

class OdModelerBody {
 public:
  // The modeler data of an entity, text or binary. eDwgObjectImproperlyRead for others.
  explicit OdModelerBody(const QByteArray& data);

  // Every edge once, in world coordinates.
  std::vector<OdGeCurve3dPtr> edges() const;

  // The faces as one mesh for each lump, planar ones whole where they have up to four corners.
  // Curved ones show their outline as it is seen from there. Faces that are damaged or of an
  // unknown kind are left out and counted.
  std::vector<OdModelerMesh> meshes(int& lostFaces,
                                    const OdGeVector3d& seenFrom = OdGeVector3d::kZAxis) const;

 private:
  friend class OdModelerMesher;
  // The records of a chain: this one, the one that its first reference names, and so on.
  std::vector<int64_t> chain(int64_t first, const char* name) const;

  // A knot vector from values that each stand with their number; the outer ones lack one each.
  static OdGeKnotVector readKnots(OdSatReader& in, int count);

  struct Edge {
    int64_t start, end;    // vertices
    OdGeCurve3dPtr curve;  // from one to the other; null for an edge without length
  };
  Edge edge(int64_t record) const;
  OdGePoint3d vertex(int64_t record) const;
  OdGeCurve3dPtr curve(int64_t record, bool reversed, const OdGePoint3d& from,
                       const OdGePoint3d& to) const;
  // At the name of a nested record, or of the earlier one that it refers to.
  OdSatReader openNested(OdSatReader in) const;
  OdGeNurbCurve3d spline(const OdSatReader& nested) const;
  // From one value to another; eNotImplementedYet for one without an end.
  static OdGeInterval readRange(OdSatReader& in);
  // A helix, which is stored as a formula, with its radius times this width.
  static OdGeNurbCurve3d helix(OdSatReader in, double width = 1);

  OdSatFile file_;
  std::vector<int64_t> lumps_;
  OdGeMatrix3d toWorld_;
};
