// A W3D model becomes blocks: one for each segment, the inner ones inserted into the outer ones.
#pragma once

#include <functional>

#include "kit/database/OdDbBlockReference.h"
#include "kit/dwf/HsfToolkit.h"

class OdDbBlockTableRecord;

namespace TD_DWF_IMPORT {

class DwfImporter;

// Models stand with y up, drawings with z up.
OdGeMatrix3d w3dUpright();

// What holds for the geometry of a segment; inner segments begin with it.
struct W3dAttributes {
  OdGeMatrix3d matrix;
  double textSize = 0;  // 0: the usual height
  OdDbObjectId textStyle;
  bool textIsBelow = false;               // its position, not above it
  std::map<uint32_t, OdCmColor> colours;  // by the kind of geometry (TK_Geometry)
  uint32_t hidden = 0;                    // kinds that are not shown
};

class DwfModel {
 public:
  // Takes entities whose points are transformed already.
  struct Output {
    OdDbBlockTableRecord& block;
    const W3dAttributes& attributes;
    const OdGeMatrix3d& matrix() const { return attributes.matrix; }
    void append(OdDbEntity& entity, uint32_t kind) const;  // 0 for an inserted segment
  };
  using Draw = std::function<void(const Output&)>;

  explicit DwfModel(DwfImporter& importer) : importer_(importer) {}
  ~DwfModel() { closeAll(); }
  void install(BStreamFileToolkit& toolkit);

  void openSegment(const QByteArray& name);
  // What follows stays in the current segment, which its closing then doesn't end.
  void reopenSegment();
  void closeSegment();
  void closeAll();
  void includeSegment(const QByteArray& name);
  // Of the current segment; outside of all segments those that the next ones begin with.
  W3dAttributes& attributes();
  // Drawn when the segment ends: its matrix may come after its geometry.
  void addW3dEntity(Draw draw);

  OdDbDatabase& database() const;
  DwfImporter& importer() const { return importer_; }

 private:
  struct W3dSegmentState {
    OdDbObjectId block;
    OdSmartPtr<OdDbBlockReference> reference;  // null where the segment is only included
    W3dAttributes attributes;
    struct Pending {
      Draw draw;
      W3dAttributes attributes;
    };
    std::vector<Pending> pending;
    int closeCount = 0;  // closings that belong to reopened segments
  };
  W3dSegmentState& current();

  DwfImporter& importer_;
  W3dAttributes outermost_;
  std::vector<W3dSegmentState> open_;
};

}  // namespace TD_DWF_IMPORT
