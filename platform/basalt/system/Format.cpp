#include "basalt/system/Format.h"

#include <cstdio>
#include <cstring>

#include "basalt/system/AString.h"

namespace {

// Replaces each %p, whatever its flags and width, by a conversion of the same argument to hex digits.
std::string spellOutPointers(char const* format) {
  std::string result;
  for (char const* p = format; *p;) {
    if (*p != '%') {
      result += *p++;
      continue;
    }
    char const* const end = p + 1 + std::strspn(p + 1, "-+ #0123456789.*'hlLqjzt");
    if (*end == 'p') {
      result += "%016lX";
    } else {
      result.append(p, *end ? end + 1 : end);
    }
    p = *end ? end + 1 : end;
  }
  return result;
}

}

std::string formatText(char const* format, va_list args) {
  static_assert(sizeof(unsigned long) == sizeof(void*));
  std::string const spelled = spellOutPointers(format);
  char small[512];
  va_list again;
  va_copy(again, args);
  int const length = std::vsnprintf(small, sizeof small, spelled.c_str(), args);
  std::string result;
  if (length < 0) {
    result = format;  // an argument that can't be converted; the bare text still says where we are
  } else if (length < static_cast<int>(sizeof small)) {
    result.assign(small, length);
  } else {
    result.resize(length);
    std::vsnprintf(result.data(), length + 1, spelled.c_str(), again);
  }
  va_end(again);
  return result;
}

AString AString::format(char const* fmt, ...) {
  va_list args;
  va_start(args, fmt);
  std::string text = formatText(fmt, args);
  va_end(args);
  return text;
}
