// printf as all texts of this system use it.
#pragma once

#include <cstdarg>
#include <string>

// As vsnprintf, but %p gives 16 upper-case hex digits and no "0x", on every platform.
std::string formatText(char const* format, va_list args) __attribute__((format(printf, 1, 0)));
