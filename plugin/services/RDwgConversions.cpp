/*
 * Translates values between the host and drawings: releases and file filters, code pages and
 * texts, colours, alignments, units and lists of points. Two constant tables hold the releases and
 * the codecs; both are searched from the top, and the first match wins. To decode a text, a caller
 * first gets a codec for the code page and then hands it over together with the text. No result
 * depends on an earlier call, so the functions can be used in any order. Numbers and names that a
 * table doesn't know give a default, an empty string or null.
 */
#include <QCoreApplication>
#include <QRegularExpression>
#include <QTextCodec>

#include "plugin/services/RDwgServices.h"

const QString RDwgServices::keyValueSeparator = QStringLiteral(":");

namespace {

// Two numbers stand for most releases: the one in development and the one that shipped.
struct Release {
  // Both ends belong to the range: 30 and 31 give "R27 (2013)". Numbers between the ranges, such
  // as 12 or 17, match no entry, and toVersionString returns an empty string for them.
  int first, last;
  const char* label;
  // Looked for anywhere in the filter, with case. The second is null where a release has one name,
  // so it must be tested before use.
  const char* inFilter[2];  // any of these names it
  OdDb::DwgVersion version;
};

// Newest first: a filter is asked in this order.
constexpr Release kReleases[] = {
    {32, 33, "R32 (2018)", {"R32", "2018"}, OdDb::kR2018},
    {30, 31, "R27 (2013)", {"R27", "2013"}, OdDb::kR2013},
    {28, 29, "R24 (2010)", {"R24", "2010"}, OdDb::kR2010},
    {26, 27, "R21 (2007)", {"R21", "2007"}, OdDb::kR2007},
    {24, 25, "R18 (2004)", {"R18", "2004"}, OdDb::kR2004},
    {22, 23, "R15 (2000)", {"R15", "2000"}, OdDb::kR2000},
    {20, 21, "R14", {"R14", nullptr}, OdDb::kR14},
    {19, 19, "R13", {"R13", nullptr}, OdDb::kR13},
    {16, 16, "R11/R12", {"R12", nullptr}, OdDb::kR12},
    {13, 13, "R10", {"R10", nullptr}, OdDb::kR10},
    {11, 11, "R9", {"R9", nullptr}, OdDb::kR9},
    {10, 10, "R2.6", {"R2.6", nullptr}, OdDb::kR2_6},
    {9, 9, "R2.5", {"R2.5", nullptr}, OdDb::kR2_5},
};

struct Codec {
  OdCodePageId id;
  const char* name;
};
// Several ids may share a codec, as 24 and 41 do with Big5. An id that is absent, such as 26, gets
// no codec.
constexpr Codec kCodecs[] = {
    {1, "ASCII"},      {2, "ISO-8859-1"}, {3, "ISO-8859-2"}, {4, "ISO-8859-3"}, {5, "ISO-8859-4"},
    {6, "ISO-8859-5"}, {7, "ISO-8859-6"}, {8, "ISO-8859-7"}, {9, "ISO-8859-8"}, {10, "ISO-8859-9"},
    {23, "ASCII"},     {24, "Big5"},      {25, "EUC-KR"},    {28, "CP1250"},    {29, "CP1251"},
    {31, "GB2312"},    {32, "CP1253"},    {33, "CP1254"},    {34, "CP1255"},    {35, "CP1256"},
    {36, "CP1257"},    {37, "CP874"},     {38, "Shift_JIS"}, {39, "CP936"},     {40, "CP949"},
    {41, "Big5"},  // Qt doesn't know it as CP950
    {44, "CP1258"},
};

// Keeps order and count. The target needs reserve and append, the source size and iteration, which
// lists of the host and arrays of the platform both offer.
template <class To, class From, class Convert>
To convertAll(const From& from, Convert convert) {
  To to;
  to.reserve(from.size());
  for (const auto& x : from) to.append(convert(x));
  return to;
}

}  // namespace

QString RDwgServices::toVersionString(int version) {
  for (const Release& r : kReleases)
    if (version >= r.first && version <= r.last) return r.label;
  return {};
}

// "R27 (2013) DWG" contains "R27" and gives kR2013. "Beta" matters only once R14 has matched; with
// other releases it is ignored.
OdDb::DwgVersion RDwgServices::toOdVersion(const QString& filter) {
  for (const Release& r : kReleases)
    for (const char* name : r.inFilter)
      if (name && filter.contains(QLatin1String(name)))
        return r.version == OdDb::kR14 && filter.contains(QLatin1String("Beta")) ? OdDb::kR14Beta
                                                                                 : r.version;
  return OdDb::kR2010;
}

// For 30 and "dwg" the result begins with "R27 (2013) DWG". Each label contains a name from its
// own inFilter, so toOdVersion finds the release again; a change to a label must keep that.
QString RDwgServices::toFilterString(int version, const QString& suffix) {
  return toVersionString(version) + ' ' + suffix.toUpper() + ' ' + QObject::tr("Drawing") +
         " (Vizive) (*." + suffix.toLower() + ')';
}

QTextCodec* RDwgServices::toQTextCodec(OdCodePageId codePage) {
  for (const Codec& c : kCodecs)
    if (c.id == codePage) return QTextCodec::codecForName(c.name);
  return nullptr;
}

QString RDwgServices::toQString(const OdString& text, QTextCodec* codec) {
  if (!codec) return odResolveEscapes(text, false);
  // The text holds one character for each byte of its code page. Encoding it as 1252 brings the
  // bytes back, and the codec reads them properly: À is byte C0, which CP1251 decodes as the
  // Cyrillic А.
  QString decoded = codec->toUnicode(odEncode(text, kCodePage1252));
  if (codec->name().toLower() == "shift_jis") decoded.replace('\\', QChar(0xA5));
  decoded = odResolveEscapes(decoded, false);
  // Matches a multibyte escape such as \M+5B0A1. The digit after the plus sign isn't captured, so
  // the codec at hand decides: with GB2312 the bytes B0 A1 become 啊.
  static const QRegularExpression multibyte("\\\\[Mm]\\+[0-9A-Fa-f]([0-9A-Fa-f]{4})");
  for (int at = 0;;) {
    const QRegularExpressionMatch match = multibyte.match(decoded, at);
    if (!match.hasMatch()) return decoded;
    const QString character = codec->toUnicode(QByteArray::fromHex(match.captured(1).toLatin1()));
    decoded.replace(match.capturedStart(), match.capturedLength(), character);
    // Goes on behind the inserted character, so that it isn't searched again. Each round removes
    // an escape, which ends the loop even if the codec returns nothing for it.
    at = match.capturedStart() + character.size();
  }
}

QString RDwgServices::bigFontFor(const QString& text) {
  constexpr ushort kFirst = 0x1100;  // of such letters; nearly all others lie below
  const auto has = [&](std::initializer_list<QChar::Script> scripts) {
    return std::any_of(text.begin(), text.end(), [&](QChar c) {
      return c.unicode() >= kFirst &&
             std::find(scripts.begin(), scripts.end(), c.script()) != scripts.end();
    });
  };
  // The order decides: Korean and Japanese texts may contain Han letters too, so those count as
  // Chinese only when neither Hangul nor kana occurs.
  if (has({QChar::Script_Hangul})) return "whgtxt.shx";
  if (has({QChar::Script_Hiragana, QChar::Script_Katakana})) return "bigfont.shx";
  if (!has({QChar::Script_Han})) return {};
  // This code page has the letters of simplified texts where both bytes are high.
  const QTextCodec* chinese = QTextCodec::codecForName("GBK");
  const bool isTraditional = std::any_of(text.begin(), text.end(), [&](QChar c) {
    // 国 becomes B9 FA, both above A0, and counts as simplified; 國 becomes 87 F8, and its first
    // byte marks the text as traditional. One such letter is enough. Without the codec the bytes
    // stay empty and the text counts as simplified.
    const QByteArray bytes = chinese && c.script() == QChar::Script_Han
                                 ? chinese->fromUnicode(QString(c))
                                 : QByteArray();
    // The cast is needed where char is signed: B9 would be negative there and pass for a low byte.
    return std::any_of(bytes.begin(), bytes.end(), [](char b) { return uint8_t(b) <= 0xA0; });
  });
  return isTraditional ? "chineset.shx" : "gbcbig.shx";
}

OdCodePageId RDwgServices::codePageFor(const QString& text) {
  constexpr QChar kDiameter(0xD8);  // a letter only to Danes
  QString letters;
  // ASCII and signs don't count, since they say nothing about the language. If no letter is left,
  // the first page needs 0 bytes for 0 letters and wins at once.
  for (const QChar c : text)
    if (c.unicode() >= 0x80 && c.isLetter() && c != kDiameter) letters += c;
  OdCodePageId best = kCodePageUndefined;
  int fewest = 0;
  for (const int page : {1252, 1251, 1250, 1253, 1254, 1255, 1256, 1257, 874, 932, 949, 950, 936}) {
    const OdCodePageId id = odCodePageFromWindows(page);
    const int bytes = odEncode(letters, id).size();
    // The first page is taken in any case, as best is still undefined. Later ones must need fewer
    // bytes, so on a tie the earlier page stays and the order of the list is a ranking.
    if (best && bytes >= fewest) continue;
    best = id;
    fewest = bytes;
    // One byte for each letter can't be beaten, so the remaining pages needn't be tried.
    if (fewest == letters.size()) break;
  }
  return best;
}

OdCmColor RDwgServices::toOdCmColor(const RColor& color) {
  // Asked before the components are read: as plain red, green and blue the colour would no longer
  // follow its layer or block.
  if (color.isByLayer()) return OdCmColor(OdCmColor::kByLayer);
  if (color.isByBlock()) return OdCmColor(OdCmColor::kByBlock);
  return OdCmColor::rgb(color.red(), color.green(), color.blue());
}

RColor RDwgServices::toRColor(const OdCmColor& color) {
  if (color.isByLayer()) return RColor(RColor::ByLayer);
  if (color.isByBlock()) return RColor(RColor::ByBlock);
  return RColor(color.red(), color.green(), color.blue());
}

KV::HAlign RDwgServices::toHAlign(int horizontalMode) {
  // The cast relies on both sides numbering the modes alike. Zero, negative numbers and those
  // beyond HAlignFit become left.
  return horizontalMode > 0 && horizontalMode <= KV::HAlignFit ? KV::HAlign(horizontalMode)
                                                               : KV::HAlignLeft;
}

KV::VAlign RDwgServices::toVAlign(int verticalMode) {
  switch (verticalMode) {
    case OdDb::kTextBase:
      return KV::VAlignBase;
    case OdDb::kTextBottom:
      return KV::VAlignBottom;
    case OdDb::kTextVertMid:
      return KV::VAlignMiddle;
    default:
      return KV::VAlignTop;
  }
}

KV::TextLineSpacingStyle RDwgServices::toLineSpacingStyle(int style) {
  return style == OdDb::kAtLeast ? KV::AtLeast : KV::Exact;
}

int RDwgServices::toOdRasterUnit(KV::Unit unit) {
  // None, inch, foot, mile, millimetre, centimetre, metre, kilometre, microinch, mil, yard; from
  // there on both count alike.
  constexpr int kUnits[] = {0, 5, 6, 8, 1, 2, 3, 4, 9, 10, 7};
  // Guards the index below. The table needs an entry for each unit up to Yard; inch, at place 1,
  // gives 5, and millimetre, at place 4, gives 1.
  if (unit < 0 || unit > KV::Parsec) return 0;
  return unit <= KV::Yard ? kUnits[unit] : int(unit);
}

bool RDwgServices::hasPlace(const RBox& box) {
  // One coordinate out of six is enough to refuse the box. NaN is refused too, because isEndless
  // negates a comparison that NaN fails.
  for (const RVector& v : {box.c1, box.c2})
    for (double d : {v.x, v.y, v.z})
      if (isEndless(d)) return false;
  return true;
}

QList<RVector> RDwgServices::toRVectorList(const OdGePoint2dArray& points) {
  // toRVector has overloads, so a lambda picks the right one; toOdGePoint2d has none and can be
  // passed by name.
  return convertAll<QList<RVector>>(points, [](const OdGePoint2d& p) { return toRVector(p); });
}
QList<RVector> RDwgServices::toRVectorList(const OdGePoint3dArray& points, bool flat) {
  return convertAll<QList<RVector>>(points,
                                    [flat](const OdGePoint3d& p) { return toRVector(p, flat); });
}
OdGePoint2dArray RDwgServices::toOdGePoint2dArray(const QList<RVector>& points) {
  return convertAll<OdGePoint2dArray>(points, toOdGePoint2d);
}
OdGePoint3dArray RDwgServices::toOdGePoint3dArray(const QList<RVector>& points) {
  return convertAll<OdGePoint3dArray>(points, toOdGePoint3d);
}
OdGeDoubleArray RDwgServices::toOdGeDoubleArray(const QList<double>& numbers) {
  return convertAll<OdGeDoubleArray>(numbers, [](double d) { return d; });
}
OdGeKnotVector RDwgServices::toOdGeKnotVector(const QList<double>& knots) {
  return convertAll<OdGeKnotVector>(knots, [](double d) { return d; });
}
QList<double> RDwgServices::toDoubleList(const OdGeKnotVector& knots) {
  return convertAll<QList<double>>(knots, [](double d) { return d; });
}
