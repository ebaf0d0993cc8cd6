// Takes what a drawing entity draws of itself and turns each line, arc and area into a host entity
// with the properties of that entity. Works in the plane.
#pragma once

#include <QDebug>
#include <QTransform>

#include "host/shapes/RPolyline.h"
#include "kit/graphics/OdGiDrawable.h"
#include "plugin/entities/RDwgEntityImporter.h"

// Declared only, because this header names it just in a reference; code that reads an arc's
// members needs its full definition.
class RArc;

// Holds the importer and the entity by reference, so both must outlive this object. The overrides
// with bodies below end in lose or loseText, which get only a name or the string; the positions,
// directions and sizes that come with them are dropped.
class RDwgWorldGeometry : public OdGiGeometry {
 public:
  RDwgWorldGeometry(RDwgImporter& importer, const OdDbEntity& entity)
      : importer_(importer), entity_(entity) {}

  void pushModelTransform(const OdGeMatrix3d& matrix) override;
  void pushModelTransform(const OdGeVector3d& normal) override;
  void popModelTransform() override;

  void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) override;
  void circle(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3) override;
  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                   const OdGeVector3d& startVector, double sweep, OdGiArcType type) override;
  void circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc, const OdGePoint3d& end,
                   OdGiArcType type) override;
  void nurbs(const OdGeNurbCurve3d& curve) override;
  void polyline(int count, const OdGePoint3d* points, const OdGeVector3d* normal,
                Marker marker) override;
  void polygon(int count, const OdGePoint3d* points, const OdGeVector3d* normal) override;
  void pline(const OdGiPolyline& line, int firstSegment, int segments) override;
  void shell(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
             const OdGiEdgeData*, const OdGiFaceData*, const OdGiVertexData*) override;
  void xline(const OdGePoint3d& p1, const OdGePoint3d& p2) override;
  void ray(const OdGePoint3d& base, const OdGePoint3d& through) override;
  void worldLine(const OdGePoint3d& start, const OdGePoint3d& end) override;
  void rowOfDots(int count, const OdGePoint3d& start, const OdGeVector3d& step) override;

  // Without a counterpart in the host.
  void ellipArc(const OdGeEllipArc3d&, const OdGePoint3d*, OdGiArcType) override {
    // The parameters have no names because nothing of the curve is used, not even its centre; only
    // the word goes on.
    lose("ellipse");
  }
  void mesh(int, int, const OdGePoint3d*, const OdGiEdgeData*, const OdGiFaceData*,
            const OdGiVertexData*) override {
    qDebug() << "mesh";
    lose("mesh");
  }
  void text(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, double, double, double,
            const OdString& text) override {
    // Both overloads for text meet here, so a string is handled alike whether it comes with a text
    // style or with plain numbers.
    loseText(text);
  }
  void text(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, const OdString& text,
            bool, const OdGiTextStyle*) override {
    loseText(text);
  }
  void image(const OdGiRasterImage&, const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&,
             const OdGiImageDisplay&) override {
    lose("image");
  }
  void draw(const OdGiDrawable*) override {
    qDebug() << "RDwgWorldGeometry::draw";
    // The nested drawable isn't asked to draw itself, so nothing of its content comes through this
    // object.
    lose("nested object");
  }

 private:
  // Const, so it can read the transforms in force but not change them.
  RVector point(const OdGePoint3d& p) const;
  void addArc(const RArc& arc, OdGiArcType type);
  void addArea(const std::vector<RVector>& corners);
  void lose(const char* what);
  void loseText(const OdString& text);

  RDwgImporter& importer_;
  const OdDbEntity& entity_;
  // Each entry is a matrix of the plane, so what a three-dimensional matrix says about z has no
  // room here. Pushes and pops must balance, or later geometry lands under the wrong transform.
  std::vector<QTransform> transforms_;
  bool isPlaceholder_ = false;  // all that follows is the box of the entity
};

// Draws the picture that the drawing keeps of the entity into the document.
struct RDwgProxyEntityImporter {
  // Static and without state: what it needs comes in with the two arguments.
  static void import(RDwgImporter& importer, const OdDbEntity& entity);
};
