#include <gtest/gtest.h>

// What Qt's fonts, and its screen where there is none, leave behind.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\n"
         "leak:libqoffscreen\n"
         "leak:libQt5Gui\n";
}

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
