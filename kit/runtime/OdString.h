// Text. OdString counts UTF-16 units, as the file formats do.
#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>

using OdString = QString;

// Numbers of the code pages as drawings store them; the names are those of OdCodePage.cpp's table.
using OdCodePageId = int;
constexpr OdCodePageId kCodePageUndefined = 0;
constexpr OdCodePageId kCodePage1252 = 30;
constexpr OdCodePageId kCodePageUtf16 = 43;
constexpr OdCodePageId kCodePageUtf8 = 45;
constexpr OdCodePageId kCodePageDefault = 46;

// Narrow text with the code page that it is written in.
struct OdAnsiString {
  QByteArray bytes;
  OdCodePageId codePage = kCodePageUndefined;
};

// printf into an OdString; %ls takes wide, %s UTF-8 text. Numbers never depend on the locale.
#define odFormat QString::asprintf

// The same order and equality on every machine: Unicode case folding, no locale.
int odCompareNoCase(const OdString& a, const OdString& b);
inline bool odEqualNoCase(const OdString& a, const OdString& b) {
  return odCompareNoCase(a, b) == 0;
}

// Conversions through a drawing's code page. What the page can't hold becomes "\U+XXXX" on the way
// out; on the way in, "\U+XXXX" and "\M+nXXXX" are resolved.
OdString odDecode(const char* text, qsizetype length, OdCodePageId codePage);
inline OdString odDecode(const QByteArray& text, OdCodePageId codePage) {
  return odDecode(text.constData(), text.size(), codePage);
}
QByteArray odEncode(const OdString& text, OdCodePageId codePage);
// The second half of odDecode, for text that came another way; without multibyte only "\U+XXXX".
OdString odResolveEscapes(const OdString& text, bool multibyte = true);

// The page's name in a DXF header ("ANSI_1252"), and back (0 when unknown).
const char* odCodePageName(OdCodePageId codePage);
OdCodePageId odCodePageFromName(const OdString& name);
OdCodePageId odCodePageFromWindows(int windowsNumber);
