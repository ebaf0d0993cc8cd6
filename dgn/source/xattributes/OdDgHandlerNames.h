// Files name kinds of elements by the handler that draws them; in memory those are codes from 0
// to 47.
#pragma once

#include <string_view>

int handlerCodeFromName(std::string_view name);  // -1 unless it is exactly one of them
std::string_view handlerNameFromCode(int code);  // empty for a code without a name
