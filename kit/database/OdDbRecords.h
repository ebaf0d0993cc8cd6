// The records of the symbol tables, but for blocks.
#pragma once

#include "kit/database/OdDbHeader.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/database/OdDbViewSettings.h"

// The setters only store what they are given; fields() does the translating into signs, bits and
// table indices. frozenInNew_, plotStyle_ and visualStyle_ have no accessors here and are carried
// along so that they pass from a file read to a file written.
class OdDbLayerTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbLayerTableRecord, OdDbSymbolTableRecord)
  const OdCmColor& color() const { return color_; }
  void setColor(const OdCmColor& color) { color_ = color; }
  bool isOff() const { return off_; }
  void setIsOff(bool off) { off_ = off; }
  bool isFrozen() const { return frozen_; }
  void setIsFrozen(bool frozen) { frozen_ = frozen; }
  bool isLocked() const { return locked_; }
  void setIsLocked(bool locked) { locked_ = locked; }
  bool isPlottable() const { return plottable_; }
  void setIsPlottable(bool plottable) { plottable_ = plottable; }
  int lineWeight() const { return lineWeight_; }
  // Takes a number unchecked. Files hold a weight from a fixed table, so another one may come back
  // changed after saving.
  void setLineWeight(int weight) { lineWeight_ = weight; }
  OdDbObjectId linetypeObjectId() const;  // Continuous when none is set
  void setLinetypeObjectId(OdDbObjectId id) { linetype_ = id; }
  OdDbObjectId materialId() const { return material_; }
  void setMaterialId(OdDbObjectId id) { material_ = id; }
  // Both kept in extended data, as drawings do. Transparency is that of entities.
  OdString description() const;
  // Needs a layer that is already in a database; so does setTransparency().
  void setDescription(const OdString& description);
  uint32_t transparency() const;
  void setTransparency(uint32_t transparency);

  void fields(OdDbFields& f) override;

 private:
  // The same colour that reading a DXF file falls back on when the index is unusable.
  OdCmColor color_ = OdCmColor::index(7);
  OdDbObjectId linetype_, plotStyle_, material_, visualStyle_;
  int lineWeight_ = -3;
  bool off_ = false, frozen_ = false, frozenInNew_ = false, locked_ = false, plottable_ = true;
};

// A style names its font in two ways that don't follow each other: setFont() leaves fileName_
// alone, while setFileName() clears the typeface. On saving, a file name that is set wins, and
// only an empty one is derived from the typeface.
class OdDbTextStyleTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbTextStyleTableRecord, OdDbSymbolTableRecord)
  const OdString& fileName() const { return fileName_; }
  void setFileName(const OdString& name);  // drops the typeface
  const OdString& bigFontFileName() const { return bigFont_; }
  void setBigFontFileName(const OdString& name) { bigFont_ = name; }
  struct Font {
    OdString typeface;
    bool bold = false, italic = false;
    // setFont() keeps the low byte of each.
    int charset = 0, pitchAndFamily = 0;
  };
  Font font() const;  // kept in extended data, as drawings do
  void setFont(const Font& font);

  double textSize() const { return size_; }  // 0: each text has its own
  void setTextSize(double size) { size_ = size; }
  double priorSize() const { return priorSize_; }
  double xScale() const { return widthFactor_; }
  // Keeps the factor above zero; zero, negative numbers and a NaN all become 1. fields() uses it
  // for values from files as well.
  void setXScale(double factor) { widthFactor_ = factor > 0 ? factor : 1; }
  double obliquingAngle() const { return oblique_; }
  void setObliquingAngle(double angle) { oblique_ = angle; }
  bool isShapeFile() const { return shapeFile_; }
  void setIsShapeFile(bool is) { shapeFile_ = is; }
  bool isVertical() const { return vertical_; }
  void setIsVertical(bool is) { vertical_ = is; }
  bool isBackwards() const { return generation_ & 2; }
  // Touches only its own bit, so the other direction and unknown bits survive: from 2, setting
  // upside down gives 6, and clearing backwards then gives 4.
  void setIsBackwards(bool is) { generation_ = is ? generation_ | 2 : generation_ & ~2; }
  bool isUpsideDown() const { return generation_ & 4; }
  void setIsUpsideDown(bool is) { generation_ = is ? generation_ | 4 : generation_ & ~4; }

  void fields(OdDbFields& f) override;

 private:
  OdString fileName_, bigFont_;
  double size_ = 0, priorSize_ = 0.2, widthFactor_ = 1, oblique_ = 0;
  int generation_ = 0;
  bool shapeFile_ = false, vertical_ = false;
};

// patternLength_ isn't computed from the dashes, so whoever calls setDashes() must see to
// setPatternLength() too.
class OdDbLinetypeTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbLinetypeTableRecord, OdDbSymbolTableRecord)
  struct Dash {
    double length = 0;  // negative: a gap
    int flags = 0;      // 1 rotation is absolute, 2 text, 4 shape
    // For a dash with a text, DWG files use this as the offset of the text. Writing one sets it,
    // and reading resets it to 0 once the text is found.
    int shapeNumber = 0;
    OdDbObjectId style;
    double scale = 1, rotation = 0;
    OdGePoint2d offset;
    OdString text;
  };
  const OdString& comments() const { return comments_; }
  void setComments(const OdString& comments) { comments_ = comments; }
  double patternLength() const { return patternLength_; }
  void setPatternLength(double length) { patternLength_ = length; }
  const std::vector<Dash>& dashes() const { return dashes_; }
  // Replaces the whole list with a copy.
  void setDashes(const std::vector<Dash>& dashes) { dashes_ = dashes; }

  void fields(OdDbFields& f) override;

 private:
  OdString comments_;
  double patternLength_ = 0;
  std::vector<Dash> dashes_;
};

// Walks through dimension variables; in a header or a style alike.
void odDbDimVarFields(OdDbFields& f, OdDbDimVars& vars);
// R13 and R14 have one number for DIMLUNIT and DIMFRAC, and one for DIMATFIT and DIMTMOVE.
int odDbOldDimUnit(const OdDbDimVars& vars);
int odDbOldDimFit(const OdDbDimVars& vars);
// Each of these two overwrites both variables of its pair, so earlier separate values don't
// survive it.
void odDbSetOldDimUnit(OdDbDimVars& vars, int unit);
void odDbSetOldDimFit(OdDbDimVars& vars, int fit);
// These two carry a pair through a file as one number, in either direction.
void odDbDimUnitField(OdDbFields& f, int code, OdDbDimVars& vars);
void odDbDimFitField(OdDbFields& f, int code, OdDbDimVars& vars);

// Holds the same set of variables as the drawing's header, which lets fields() take units over
// from there when an old file has none.
class OdDbDimStyleTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbDimStyleTableRecord, OdDbSymbolTableRecord)
  OdDbDimVars vars;  // style->vars.DIMSCALE
  void fields(OdDbFields& f) override;
};

class OdDbRegAppTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbRegAppTableRecord, OdDbSymbolTableRecord)
  void fields(OdDbFields& f) override;
};

class OdDbUCSTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbUCSTableRecord, OdDbSymbolTableRecord)
  OdGePoint3d origin;
  // Nothing here makes the axes perpendicular or of unit length; whoever sets them has to.
  OdGeVector3d xAxis{1, 0, 0}, yAxis{0, 1, 0};
  void fields(OdDbFields& f) override;

 private:
  double elevation_ = 0;
  int orthographicType_ = 0;
  OdDbObjectId base_, named_;
  // An origin of its own for one orthographic type, told by the number beside it.
  struct OrthographicOrigin {
    int type = 0;
    OdGePoint3d origin;
  };
  std::vector<OrthographicOrigin> origins_;
};

// What a view and a viewport of model space share.
class OdDbAbstractViewTableRecord : public OdDbSymbolTableRecord, public OdDbViewSettings {
  ODRX_DECLARE(OdDbAbstractViewTableRecord, OdDbSymbolTableRecord)
  OdGePoint2d centerPoint;
  // Views save both in DWG and DXF, but a DXF viewport saves the height and a ratio, from which
  // the width is worked out on reading.
  double width = 1, height = 1;  // of the field of view, in drawing units
  OdGePoint3d target;
  OdGeVector3d viewDirection{0, 0, 1};
  double viewTwist = 0;
  // 1 perspective, 2 front clipping, 4 back clipping, 16 front clipping not at the eye
  int viewMode = 0;
};

class OdDbViewTableRecord : public OdDbAbstractViewTableRecord {
  ODDB_DECLARE(OdDbViewTableRecord, OdDbAbstractViewTableRecord)
  bool isPaperspaceView = false, hasUcs = false, cameraPlottable = false;
  OdDbObjectId liveSection;
  OdDbObjectId layout;  // that a view of paper space shows; not saved
  void fields(OdDbFields& f) override;
};

class OdDbViewportTableRecord : public OdDbAbstractViewTableRecord {
  ODDB_DECLARE(OdDbViewportTableRecord, OdDbAbstractViewTableRecord)
  OdGePoint2d lowerLeft, upperRight{1, 1};  // on the screen
  OdGePoint2d snapBase, snapIncrements{0.5, 0.5}, gridIncrements{0.5, 0.5};
  bool snapEnabled = false, gridEnabled = false, isometricSnap = false, fastZoom = true;
  // ucsFollow is kept apart from viewMode, although DXF files have both in one number.
  bool ucsFollow = false, ucsPerViewport = true, ucsAtOrigin = true, ucsIcon = true;
  double snapAngle = 0;
  int snapPair = 0, circleSides = 1000, gridFlags = 3, gridMajor = 5;
  void fields(OdDbFields& f) override;
};
