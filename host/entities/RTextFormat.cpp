/*
 * Turns the raw text of a drawing into lines of runs, each run being a stretch of characters in
 * one format. A single pass reads the text from left to right and collects characters in the
 * current format; a change of format or line closes the run. Braces save and restore formats on a
 * stack. Percent codes are read in all texts, backslash codes and braces only in those that aren't
 * simple. A Parser is used for one text and one call of parse.
 */
#include "host/entities/RTextFormat.h"

#include <algorithm>

#include "host/entities/RTextEntity.h"

namespace {

// Bounds the stack of saved formats, however many opening braces a text has.
constexpr int kMaxNesting = 100;

// The colour of an index in drawings: seven named ones, 24 hues in ten shades each, greys.
RColor indexColor(int index) {
  // Written without alpha, which QColor ignores when it is made from a QRgb, so these are opaque.
  static const QRgb named[] = {0xff0000, 0xffff00, 0x00ff00, 0x00ffff, 0x0000ff,
                               0xff00ff, 0xffffff, 0x808080, 0xc0c0c0};
  if (index <= 0) return RColor(RColor::ByBlock);
  if (index >= 256) return RColor(RColor::ByLayer);
  if (index < 10) return RColor(QColor(named[index - 1]));
  if (index >= 250) {
    // Six even steps from 51 at 250 to 255 at 255; 252 gives 51 + 408 / 5 = 132.
    const int grey = 51 + (index - 250) * 204 / 5;
    return RColor(grey, grey, grey);
  }
  static const int values[] = {255, 204, 153, 127, 76};
  // The division must come first, so that ten neighbours share a hue. Index 34: hue 24 / 10 * 15 =
  // 30, shade 4, so full saturation and value 153.
  const int hue = (index - 10) / 10 * 15, shade = (index - 10) % 10;
  return RColor(QColor::fromHsv(hue, shade % 2 ? 127 : 255, values[shade / 2]));
}

class Parser {
 public:
  explicit Parser(const RTextBasedData& data) : text_(data.getText()), simple_(data.isSimple()) {
    format_.font = data.getFontName();
    format_.bold = data.isBold();
    format_.italic = data.isItalic();
    format_.color = data.getColor();
    format_.height = data.getTextHeight();
    format_.widthFactor = data.getXScale();
  }

  QList<QList<RTextRun>> parse() {
    // There is a line from the start, so lines_.last() is valid and even an empty text gives one
    // empty line.
    lines_.append(QList<RTextRun>());
    while (at_ < text_.size()) {
      const QChar c = text_[at_++];
      if (c == '%' && text_.midRef(at_, 1) == "%") {
        ++at_;
        percentCode();
      } else if (simple_) {
        format_.text += c;
      } else if (c == '\\') {
        backslashCode();
      } else if (c == '{') {
        // The run stays open here, so the saved copy also holds the characters read so far;
        // changeFormat drops them later.
        if (outer_.size() < kMaxNesting) outer_.append(format_);
      } else if (c == '}') {
        if (!outer_.isEmpty()) changeFormat(outer_.takeLast());
      } else if (c == '^' && text_.midRef(at_, 1) == " ") {
        format_.text += c;
        ++at_;
      } else if (c == '\n') {
        newLine();
      } else if (c != '\r') {
        // Carriage returns are dropped, so that one followed by a line feed makes a single new
        // line.
        format_.text += c;
      }
    }
    endRun();
    return lines_;
  }

 private:
  void endRun() {
    if (!format_.text.isEmpty()) lines_.last().append(format_);
    format_.text.clear();
  }

  void changeFormat(RTextRun format) {
    endRun();
    // A format from the stack still has the text from before its brace. In "a{b}c" the saved copy
    // holds "a", which is already part of the run "ab" and would appear twice.
    format.text.clear();
    format_ = format;
  }

  void newLine() {
    endRun();
    lines_.append(QList<RTextRun>());
  }

  // Two percent signs: a degree, plus-minus or diameter sign, a character by its number, or a
  // switch for lines over and under the text.
  void percentCode() {
    if (at_ >= text_.size()) {
      format_.text += "%%";
      return;
    }
    const QChar code = text_[at_].toLower();
    static const QMap<QChar, QChar> signs = {
        {'d', QChar(0xb0)}, {'p', QChar(0xb1)}, {'c', QChar(0x2300)}, {'%', '%'}};
    bool isNumber = false;
    // Needs three digits, as in "%%065" for A; with fewer left in the text the percent signs stay
    // as they are.
    const int number = text_.mid(at_, 3).toInt(&isNumber);
    if (signs.contains(code)) {
      format_.text += signs[code];
      ++at_;
    } else if (isNumber && number > 0 && number < 256 && at_ + 3 <= text_.size()) {
      format_.text += QChar(number);
      at_ += 3;
    } else if (QString("uok").contains(code)) {
      ++at_;
    } else {
      // The character after the signs hasn't been consumed and is read next as usual.
      format_.text += "%%";
    }
  }

  QString argument() {
    const int end = text_.indexOf(';', at_);
    const QString value = text_.mid(at_, end < 0 ? -1 : end - at_);
    // Without a semicolon the argument is the whole rest of the text.
    at_ = end < 0 ? text_.size() : end + 1;
    return value;
  }

  void backslashCode() {
    if (at_ >= text_.size()) {
      format_.text += '\\';
      return;
    }
    const QChar code = text_[at_++];
    RTextRun format = format_;
    switch (code.toLatin1()) {
      case '\\':
      case '{':
      case '}':
        format_.text += code;
        return;
      case '~':
        format_.text += QChar::Nbsp;
        return;
      case 'P':
      case 'X':
      case 'N':
        newLine();
        return;
      case 'L':
      case 'l':
      case 'O':
      case 'o':
      case 'K':
      case 'k':
        return;
      case 'U':
      case 'u': {
        bool ok = false;
        const int number = text_.mid(at_ + 1, 4).toInt(&ok, 16);
        if (text_.midRef(at_, 1) == "+" && ok) {
          format_.text += QChar(number);
          // Skips the plus sign and four digits: "\U+00B0" gives a degree sign.
          at_ += 5;
        }
        return;
      }
      case 'S': {
        QString stacked = argument();
        // Stacked parts end up side by side: "1#2" becomes "1/2", and "+0.1^-0.2" becomes "+0.1
        // -0.2".
        format_.text += stacked.replace('#', '/').replace('^', ' ').trimmed();
        return;
      }
      case 'F':
      case 'f': {
        const QStringList parts = argument().split('|');
        format.font = parts.first();
        // A font code without these switches turns bold and italic off, even if the text had them
        // on.
        format.bold = parts.contains("b1");
        format.italic = parts.contains("i1");
        break;
      }
      case 'H':
        format.height = relative(argument(), format.height);
        break;
      case 'W':
        format.widthFactor = relative(argument(), format.widthFactor);
        break;
      case 'C':
        format.color = indexColor(argument().toInt());
        break;
      case 'c': {
        const int bgr = argument().toInt();
        // Red is in the lowest byte: 255 is red, 16711680 is blue.
        format.color = RColor(bgr & 255, bgr >> 8 & 255, bgr >> 16 & 255);
        break;
      }
      case 'A':
      case 'T':
      case 'Q':
      case 'p':
        // Has no effect on the runs, but must be consumed or it would show up as text.
        argument();
        return;
      default:
        format_.text += code;
        return;
    }
    changeFormat(format);
  }

  // "2.5", or "0.7x" for so many times the value before.
  static double relative(QString value, double before) {
    const bool isFactor = value.endsWith('x', Qt::CaseInsensitive);
    if (isFactor) value.chop(1);
    const double number = value.toDouble();
    // "0.7x" after 2.5 gives 1.75. Zero, negative and unreadable numbers leave the value as it
    // was.
    return number > 0 ? number * (isFactor ? before : 1) : before;
  }

  const QString text_;
  const bool simple_;
  int at_ = 0;
  // Both the current format and the characters collected in it since the last run ended.
  RTextRun format_;
  QList<RTextRun> outer_;
  QList<QList<RTextRun>> lines_;
};

}  // namespace

QList<QList<RTextRun>> parseText(const RTextBasedData& text) { return Parser(text).parse(); }
