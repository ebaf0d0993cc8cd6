// Enumerations and constants of the host. Values are those of the drawing formats where those have
// a number for the same thing.
#pragma once

#include <QMetaObject>
#include <QStringList>

namespace KV {
Q_NAMESPACE

constexpr double PointTolerance = 1e-9;  // equal points and lengths, drawing units
constexpr double AngleTolerance = 1e-9;  // equal angles, radians

enum Unit {  // as $INSUNITS
  None,
  Inch,
  Foot,
  Mile,
  Millimeter,
  Centimeter,
  Meter,
  Kilometer,
  Microinch,
  Mil,
  Yard,
  Angstrom,
  Nanometer,
  Micron,
  Decimeter,
  Decameter,
  Hectometer,
  Gigameter,
  Astro,
  Lightyear,
  Parsec
};

Q_ENUM_NS(Unit)

enum HAlign { HAlignLeft, HAlignCenter, HAlignRight, HAlignAlign, HAlignMid, HAlignFit };
enum VAlign { VAlignTop, VAlignMiddle, VAlignBase, VAlignBottom };
enum TextDrawingDirection { LeftToRight = 1, TopToBottom = 3 };
enum TextLineSpacingStyle { AtLeast = 1, Exact = 2 };

enum Ending { EndingStart, EndingEnd, EndingNone };
enum Orientation { UnknownOrientation, Clockwise = 1, CounterClockwise = 2 };

// From which end a distance counts. AlongPolyline measures a polyline as a whole, otherwise each of
// its segments by itself.
enum From { FromStart = 1, FromEnd = 2, FromAny = FromStart | FromEnd, AlongPolyline = 4 };

// The variables that every document knows, named as in a drawing's header.
// clang-format off
enum KnownVariable {
  ANGBASE = 0, ANGDIR, ATTMODE, AUNITS, AUPREC, CECOLOR, CELTSCALE, CHAMFERA, CHAMFERB,
  CHAMFERC, CHAMFERD, CLAYER, CMLJUST = 12, CMLSCALE, DIMADEC, DIMALT, DIMALTD, DIMALTF,
  DIMALTRND, DIMALTTD, DIMALTTZ, DIMALTU, DIMALTZ, DIMAPOST, DIMASZ = 24, DIMATFIT, DIMAUNIT,
  DIMAZIN, DIMBLK, DIMBLK1, DIMBLK2, DIMCEN, DIMCLRD, DIMCLRE, DIMCLRT, DIMDEC, DIMDLE = 36,
  DIMDLI, DIMDSEP, DIMEXE, DIMEXO, DIMFRAC, DIMGAP, DIMJUST, DIMLDRBLK, DIMLFAC, DIMLIM,
  DIMLUNIT, DIMLWD = 48, DIMLWE, DIMPOST, DIMRND, DIMSAH, DIMSCALE, DIMSD1, DIMSD2, DIMSE1,
  DIMSE2, DIMSOXD, DIMTAD, DIMTDEC = 60, DIMTFAC, DIMTIH, DIMTIX, DIMTM, DIMTOFL, DIMTOH,
  DIMTOL, DIMTOLJ, DIMTP, DIMTSZ, DIMTVP, DIMTXSTY = 72, DIMTXT, DIMTZIN, DIMUPT, DIMZIN,
  DISPSILH, DRAGVS, DRAWORDERCTL, ELEVATION, EXTMAX, EXTMIN, FACETRES, FILLETRAD = 84, FILLMODE,
  INSBASE, INSUNITS, ISOLINES, LIMCHECK, LIMMAX, LIMMIN, LTSCALE, LUNITS, LUPREC, MAXACTVP,
  MEASUREMENT = 96, MIRRTEXT, ORTHOMODE, PDMODE, PDSIZE, PELEVATION, PELLIPSE, PEXTMAX, PEXTMIN,
  PINSBASE, PLIMCHECK, PLIMMAX, PLIMMIN = 108, PLINEGEN, PLINEWID, PROXYGRAPHICS, PSLTSCALE,
  PUCSNAME, PUCSORG, PUCSXDIR, PUCSYDIR, QTEXTMODE, REGENMODE, SHADEDGE, SHADEDIF = 120,
  SKETCHINC, SKPOLY, SPLFRAME, SPLINESEGS, SPLINETYPE, SURFTAB1, SURFTAB2, SURFTYPE, SURFU,
  SURFV, TEXTQLTY, TEXTSIZE = 132, TEXTSTYLE, THICKNESS, TILEMODE, TRACEWID, TREEDEPTH, UCSNAME,
  UCSORG, UCSXDIR, UCSYDIR, UNITMODE, USERI1, USERI2 = 144, USERI3, USERI4, USERI5, USERR1,
  USERR2, USERR3, USERR4, USERR5, USRTIMER, VISRETAIN, WORLDVIEW,
  KnownVariableCount
};
Q_ENUM_NS(KnownVariable)
// clang-format on

// Folders that hold the host's data files of one kind ("patterns", "fonts"), first choice first.
QStringList getDirectoryList(const QString& kind);

}  // namespace KV
