/*
 * Checks the conversion between bytes in a drawing's code page and Unicode, the escapes for
 * characters that a page lacks, and the lookup of pages by name or number. Most cases run both
 * ways, so decoding and encoding must stay each other's inverse.
 */
#include "kit/runtime/OdString.h"

#include <gtest/gtest.h>

namespace {

TEST(String, CodePagesBothWays) {
  const struct {
    OdCodePageId page;
    QByteArray bytes;
    const char* text;
  } cases[] = {
      {kCodePage1252, "\xE9t\xE9 \x80 5", "été € 5"},
      {29, "\xCF\xEB\xE0\xED", "План"},
      {11, "\x81\xF8", "ü°"},
      {38, "\x93\xFA\x96\x7B \xB1", "日本 ｱ"},
      {39, "\xD6\xD0\xCE\xC4", "中文"},
      {40, "\xC7\xD1\xB1\xDB", "한글"},
      {41, "\xA4\xA4\xA4\xE5", "中文"},
      {42, "\xD0\x65\x8B\x69", "한글"},
      {kCodePageUtf8, "\xC3\xA9", "é"},
      {kCodePageUtf16, QByteArray("\xE9\0\x2D\x4E", 4), "é中"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(odDecode(c.bytes, c.page), OdString(c.text)) << c.page;
    EXPECT_EQ(odEncode(c.text, c.page), c.bytes) << c.page;
  }
  // A double-byte character that the end cuts in half, and bytes that the page doesn't define,
  // stay.
  EXPECT_EQ(odDecode(QByteArray("a\x93"), 38).size(), 2);
  EXPECT_EQ(odEncode(odDecode(QByteArray("\x81\x8D"), kCodePage1252), kCodePage1252), "\x81\x8D");
}

TEST(String, Escapes) {
  // After \M+ comes one digit for the page and four for the two bytes: 1 and 93FA give 日. The
  // digit 9 names no page, so that text stays as it is, like an escape that is cut short. Two \U+
  // halves of a surrogate pair join into one character.
  const char* const cases[][2] = {
      {"\\U+00E9t\\u+00e9", "été"}, {"\\U+00E", "\\U+00E"},
      {"\\M+193FA!", "日!"},        {"\\M+4D065", "한"},
      {"\\M+993FA", "\\M+993FA"},   {"C:\\Users\\Ulf", "C:\\Users\\Ulf"},
      {"\\P\\U+0041\\", "\\PA\\"},  {"\\U+D83D\\U+DE00", "😀"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(odDecode(QByteArray(c[0]), kCodePage1252), OdString(c[1])) << c[0];
  EXPECT_EQ(odEncode("Ø 日", kCodePage1252), "\xD8 \\U+65E5");
  // Page 29 has neither Ø nor 日 nor the emoji, so all three survive as escapes.
  EXPECT_EQ(odDecode(odEncode("Ø 日 😀", 29), 29), OdString("Ø 日 😀"));
}

TEST(String, CodePageNames) {
  for (const char* name : {"ANSI_1252", "ansi_1252"})
    EXPECT_EQ(odCodePageFromName(name), kCodePage1252);
  EXPECT_EQ(odCodePageFromName("8859_1"), odCodePageFromName("ISO8859-1"));
  EXPECT_EQ(odCodePageFromName("EBCDIC"), kCodePageUndefined);
  EXPECT_EQ(odCodePageFromWindows(932), 38);
  for (int id = 1; id <= 45; ++id) EXPECT_EQ(odCodePageFromName(odCodePageName(id)), id);
}

}  // namespace
