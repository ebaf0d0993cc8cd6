// The characters of a text, as a design hands them to those who draw it.
#include <string>

#include "kit/graphics/OdDbBasePE.h"
#include "kit/graphics/OdTextIterator.h"
#include "tests/support/newDesign.h"

namespace {

using TextIterator = NewDesign;

TEST_F(TextIterator, ResolvesCodesUnlessTheTextIsRaw) {
  // For each character: u below a line, o above one, b both.
  const struct {
    const char* text;
    // startsUnderlined goes in through the style. In "a%%ub%%u" it makes the first code switch the
    // line off rather than on, which is why the b has none.
    bool isRaw, startsUnderlined;
    std::u32string characters;
    const char* lines;
  } cases[] = {{"9%%d%%P%%c%%%", false, false, U"9\u00B0\u00B1\u2205%", "     "},
               {"%%0651", false, false, U"A1", "  "},
               {"a%%ub%%Oc%%ud", false, false, U"abcd", " ubo"},
               {"a%%ub%%u", false, true, U"ab", "u "},
               {"%%x%%6%%", false, false, U"%%x%%6%%", "        "},
               {"a%%000b", false, false, U"ab", "  "},
               {"%%u%%d", true, false, U"%%u%%d", "      "},
               {"\U0001D11Ea", false, false, U"\U0001D11Ea", "  "},
               {"", false, false, U"", ""}};
  for (const auto& c : cases) {
    OdGiTextStyle style;
    style.underlined = c.startsUnderlined;
    const auto it = OdDbBaseDatabasePE::cast(database)->createTextIterator(*database, c.text,
                                                                           c.isRaw, nullptr, style);
    std::u32string characters;
    std::string lines;
    // Zero marks the end, so a code for character 0 has to vanish: if "a%%000b" handed its zero
    // out, the loop would stop after the a.
    while (const char32_t next = it->nextChar()) {
      characters += next;
      // Neither line picks index 0, the blank; a line below adds 1 and one above adds 2, so both
      // together pick 3, the b.
      lines += " uob"[it->isUnderlined() + 2 * it->isOverlined()];
    }
    EXPECT_EQ(characters, c.characters) << c.text;
    EXPECT_EQ(lines, c.lines) << c.text;
    EXPECT_EQ(it->nextChar(), U'\0') << c.text;
  }
}

}  // namespace
