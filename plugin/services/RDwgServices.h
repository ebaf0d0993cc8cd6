// The plug-in's side of the drawing platform: the services that it offers to it, its start, and the
// conversions between values of the host and of drawings. The conversions need no start.
#pragma once

#include <QList>

#include "host/core/KV.h"
#include "host/core/RColor.h"
#include "host/shapes/RBox.h"
#include "kit/database/OdDb.h"
#include "kit/database/OdDbEntity.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdRxSystemServices.h"

class OdDbArc;
class OdDbCircle;
class OdDbEllipse;
class OdDbLine;
class OdDbSpline;
class OdGeNurbCurve3d;
class QTextCodec;
class RArc;
class RCircle;
class REllipse;
class RLine;
class RShape;
class RSpline;

class RDwgServices : public OdDbHostAppServices, public OdRxSystemServices {
 public:
  // The services, with the platform started on the first call.
  static RDwgServices* init();
  static void uninit();

  OdString findFile(const OdString& fileName, OdRxObject* database, FindFileHint hint) override;

  void aborted() { getProgressMeter().stop(); }

  // Logs an error with those that led to it.
  static void printErrorStackTrace(const OdError& error);

  static const QString
      keyValueSeparator;  // parts name and value of a custom property in extended data

  // --- releases and the file filters that name them
  enum DwgVersion : int {
    kNoVersion = -1,
    kFirstVersion = 0,
    kLastVersion = 31
  };  // as OdDb::DwgVersion counts
  static DwgVersion toRDwgVersion(int version) {
    return version >= kFirstVersion && version <= kLastVersion ? DwgVersion(version) : kNoVersion;
  }
  static QString toVersionString(
      int version);  // "R15 (2000)"; empty for numbers that are no release
  static OdDb::DwgVersion toOdVersion(const QString& filter);
  static QString toFilterString(int version, const QString& suffix);

  // --- texts. Null where the code page has no codec: its texts are taken as the Unicode that they
  // are.
  static QTextCodec* toQTextCodec(OdCodePageId codePage);
  static QString toQString(const OdString& text, QTextCodec* codec = nullptr);
  static OdString toOdString(const QString& text) { return text; }
  // The font file that drawings usually take East Asian letters from, as other font files have
  // none. Empty for a text without them.
  static QString bigFontFor(const QString& text);
  // The one of Windows in which the text's letters take the fewest bytes; 1252 for those of ASCII.
  static OdCodePageId codePageFor(const QString& text);
  // The document's variable for the one that the opened drawing had beside another font.
  static QString bigFontBeside(const QString& font) { return "$BIGFONT_" + font.toLower(); }

  // --- numbers and colours
  static OdCmColor toOdCmColor(const RColor& color);
  static RColor toRColor(const OdCmColor& color);
  // Of index 255 and of fills that hide what lies behind them: white on paper too, where any other
  // white turns black. It is a shade off, which nobody sees.
  static RColor paperWhite() { return RColor(254, 254, 254); }
  static KV::HAlign toHAlign(int horizontalMode);
  static KV::VAlign toVAlign(int verticalMode);
  static KV::TextLineSpacingStyle toLineSpacingStyle(int style);
  static int toOdDbLineWeight(RLineweight::Lineweight weight) { return weight; }
  static int toOdRasterUnit(KV::Unit unit);

  // Whether a drawing can reach there. Larger numbers come from errors, and with them "show all"
  // shows nothing.
  static bool hasPlace(const RBox& box);
  static bool isEndless(double coordinate) { return !(std::fabs(coordinate) < 1e20); }

  // --- points and lists. flat: z becomes 0. So does an endless z, which nobody sees from above.
  static OdGePoint2d toOdGePoint2d(const RVector& v) { return {v.x, v.y}; }
  static OdGeVector2d toOdGeVector2d(const RVector& v) { return {v.x, v.y}; }
  static OdGePoint3d toOdGePoint3d(const RVector& v) { return {v.x, v.y, v.z}; }
  static OdGeVector3d toOdGeVector3d(const RVector& v) { return {v.x, v.y, v.z}; }
  static OdGeScale3d toOdGeScale3d(const RVector& v) { return {v.x, v.y, v.z}; }
  static RVector toRVector(const OdGePoint2d& p) { return {p.x, p.y}; }
  static RVector toRVector(const OdGeVector2d& v) { return {v.x, v.y}; }
  static RVector toRVector(const OdGePoint3d& p, bool flat = false) {
    return {p.x, p.y, flat || isEndless(p.z) ? 0 : p.z};
  }
  static RVector toRVector(const OdGeVector3d& v, bool flat = false) {
    return {v.x, v.y, flat ? 0 : v.z};
  }
  static RVector toRVector(const OdGeScale3d& s, bool flat = false) {
    return {s.sx, s.sy, flat ? 0 : s.sz};
  }
  static QList<RVector> toRVectorList(const OdGePoint2dArray& points);
  static QList<RVector> toRVectorList(const OdGePoint3dArray& points, bool flat = false);
  static OdGePoint2dArray toOdGePoint2dArray(const QList<RVector>& points);
  static OdGePoint3dArray toOdGePoint3dArray(const QList<RVector>& points);
  static OdGeDoubleArray toOdGeDoubleArray(const QList<double>& numbers);
  static OdGeKnotVector toOdGeKnotVector(const QList<double>& knots);  // as they are
  // All knots: a host spline leaves out the outer two.
  static OdGeKnotVector toOdGeKnotVector(const RSpline& spline);
  static QList<double> toDoubleList(const OdGeKnotVector& knots);

  // Whether the entity is seen from below: its arcs and bulges then turn the other way.
  static bool isExtrusionDirectionInverted(const OdDbEntity& entity) {
    return entity.normal().z < 0;
  }

  // --- shapes. Platform errors of the setters reach the caller.
  static void initOdLine(OdDbLine& line, const RLine& shape);
  static void initOdArc(OdDbArc& arc, const RArc& shape);
  static void initOdCircle(OdDbCircle& circle, const RCircle& shape);
  static void initOdEllipse(OdDbEllipse& ellipse, const REllipse& shape);
  static void initOdSpline(OdDbSpline& spline, const RSpline& shape);
  // From control points and knots (all of them: a host spline lacks the outer two). False, and the
  // host spline unchanged, when they are no spline.
  static bool initSpline(RSpline& spline, int degree, const QList<RVector>& controlPoints,
                         const OdGeDoubleArray& knots);
  static bool initSpline(RSpline& spline, const OdDbSpline& entity, bool flat);
  static bool initSpline(RSpline& spline, const OdGeNurbCurve3d& curve, bool flat);
  // A free-standing entity; null for shapes other than those above.
  static OdDbEntityPtr getOdEntity(const RShape& shape);
};
