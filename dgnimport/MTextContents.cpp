/*
 * Builds the contents of a multi-line text run by run, with codes only where the look changes.
 * MTextContents::add asks mTextFormatCodes for the codes that lead from the running state to the
 * look of the run; this also moves the state on, so runs have to come in the order of the text. A
 * numerator stays open for the next run, which may close it to a stacked fraction.
 */
#include "dgnimport/MTextContents.h"

#include <cmath>

#include "dgnimport/Fonts.h"
#include "kit/database/OdDbMText.h"

namespace TD_DGN_IMPORT {

namespace {

// "\H2.000000x;"
OdString numberCode(char letter, double value, const char* end = ";") {
  return QStringLiteral("\\") + letter + QString::number(value, 'f', 6) + end;
}

// Relative, so that small and large heights are judged alike; two zeros are equal.
bool differ(double a, double b) {
  return std::fabs(a - b) > 1e-4 * std::max(std::fabs(a), std::fabs(b));
}

}  // namespace

OdString mTextFormatCodes(OdGiTextStyle style, const OdCmColor& color, MTextFormatState& state,
                          int charsetDigits) {
  OdString run;
  // Another character set alone is no other font.
  state.style.charset = style.charset;
  state.style.pitchAndFamily = style.pitchAndFamily;
  if (fontCode(style) != fontCode(state.style)) run += fontCode(style, charsetDigits);
  if (style.underlined != state.style.underlined) run += style.underlined ? "\\L" : "\\l";
  if (style.overlined != state.style.overlined) run += style.overlined ? "\\O" : "\\o";
  if (color != state.color) {
    // Blue lies in the highest byte of a true colour.
    run += color.method() == OdCmColor::kByColor
               ? odFormat("\\c%d;", color.blue() << 16 | color.green() << 8 | color.red())
               : odFormat("\\C%d;", color.colorIndex());
    state.color = color;
  }
  // Heights are told as factors of the one before.
  if (style.textSize > kGeTol && state.style.textSize > kGeTol) {
    // From height 2 to 3 this gives \H1.500000x;
    if (differ(style.textSize, state.style.textSize))
      run += numberCode('H', style.textSize / state.style.textSize, "x;");
  } else {
    // Without two positive heights there is no factor, so the state keeps the height it had.
    style.textSize = state.style.textSize;
  }
  if (std::fabs(style.obliquingAngle - state.style.obliquingAngle) > 1e-4)
    run += numberCode('Q', style.obliquingAngle * 180 / kPi);
  if (differ(style.widthFactor, state.style.widthFactor)) run += numberCode('W', style.widthFactor);
  if (differ(style.tracking, state.style.tracking)) run += numberCode('T', style.tracking);
  state.style = style;
  return run;
}

void MTextContents::add(const Run& run, const OdDgTextExtendedProperties& properties) {
  const OdString letters = escapeMText(run.letters);
  const int section = properties.getFractionSection();
  const std::optional<int> numerator = std::exchange(openNumerator_, {});
  if (numerator && section == properties.kDenominator) {  // as large as its numerator
    // The numerator's letters are in the text already, so the code goes in before them: 1 and 2
    // become \S1/2; or \S1#2; here. The denominator's own look is dropped, and the state stays as
    // it was.
    const bool isSideBySide = properties.getFractionType() == properties.kSideBySide;
    text_.insert(*numerator, "\\S") += (isSideBySide ? '#' : '/') + letters + ';';
    return;
  }
  const bool isNumerator = section == properties.kNumerator;
  // Where fractions can't be stacked, 11 1/2 mustn't become 111/2.
  if (isNumerator && !text_.isEmpty() && text_.back().isDigit()) text_ += ' ';
  text_ += mTextFormatCodes(run.style, run.color, state_, run.charsetDigits);
  // Behind the format codes, so that these stay outside the stack.
  if (isNumerator) openNumerator_ = text_.size();
  // A fraction of one part is above or below the line.
  text_ += properties.getSuperscriptFlag() ? "\\S" + letters + "^;"
           : properties.getSubscriptFlag() ? "\\S^" + letters + ';'
                                           : letters;
}

void MTextContents::addSpace(const OdString& space) {
  text_ += space;
  if (space.contains("\\P")) openNumerator_.reset();
}

OdString MTextContents::withoutEmptyEnd() const {
  // A letter P behind an escaped backslash ends in the same two signs as a line break, so that
  // ending stops the loop.
  OdString text = text_;
  while (text.endsWith("\\P") && !text.endsWith("\\\\P")) text.chop(2);
  return text;
}

}  // namespace TD_DGN_IMPORT
