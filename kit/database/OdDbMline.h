// Several parallel lines as one object, and their styles.
#pragma once

#include "kit/database/OdDbCurves.h"

class OdDbMlineStyle : public OdDbObject {
  ODDB_DECLARE(OdDbMlineStyle, OdDbObject)
  enum Flag {
    kFillOn = 1,
    kShowMiters = 2,
    kStartSquareCap = 16,
    kStartInnerArcs = 32,
    kStartRoundCap = 64,
    kEndSquareCap = 256,
    kEndInnerArcs = 512,
    kEndRoundCap = 1024
  };
  OdString name, description;
  int flags = 0;
  OdCmColor fillColor;
  double startAngle = kPi / 2, endAngle = kPi / 2;
  struct Element {
    double offset = 0;
    OdCmColor color;
    OdDbObjectId linetype;
  };
  std::vector<Element> elements{{0.5, {}, {}}, {-0.5, {}, {}}};  // by falling offset

  void fields(OdDbFields& f) override;
};

class OdDbMline : public OdDbCurve {
  ODDB_DECLARE(OdDbMline, OdDbCurve)
  enum Justification : int { kTop = 0, kZero = 1, kBottom = 2 };
  enum Flag { kHasVertices = 1, kClosed = 2, kNoStartCaps = 4, kNoEndCaps = 8 };

  OdDbObjectId style() const { return style_; }
  void setStyle(OdDbObjectId id) { style_ = id; }
  Justification justification() const { return justification_; }
  void setJustification(Justification j) { justification_ = j; }
  double scale() const { return scale_; }
  void setScale(double scale) { scale_ = scale; }
  bool isClosed() const { return flags_ & kClosed; }
  void setClosed(bool on) { setFlag(kClosed, on); }
  void suppressStartCaps(bool on) { setFlag(kNoStartCaps, on); }
  void suppressEndCaps(bool on) { setFlag(kNoEndCaps, on); }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  int numVertices() const { return int(vertices_.size()); }
  const OdGePoint3d& vertexAt(int index) const;
  // Joints and the lines' places in them are worked out when the drawing is saved.
  void appendSeg(const OdGePoint3d& vertex);

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;  // lines, without breaks

 private:
  struct Vertex {
    OdGePoint3d point;
    OdGeVector3d direction, miter;
    // For each line of the style: where it crosses the miter, then where it breaks and goes on; and
    // the same for the fill.
    struct Cuts {
      OdGeDoubleArray lines, fill;
    };
    std::vector<Cuts> cuts;
  };
  void setFlag(int bit, bool on) { flags_ = on ? flags_ | bit : flags_ & ~bit; }
  void layOut();

  std::vector<Vertex> vertices_;
  OdDbObjectId style_;
  OdGeVector3d normal_{0, 0, 1};
  double scale_ = 1;
  Justification justification_ = kTop;
  int flags_ = kHasVertices;
  bool isLaidOut_ = true;
};
