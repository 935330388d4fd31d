// Text.
#pragma once

#include <string>
#include <utility>

#include "basalt/containers/Arr.h"

// A string value in UTF-8, ordered by its bytes. Null pointers make empty strings.
class AString {
 public:
  AString() = default;
  AString(char const* utf8) : m_text(utf8 ? utf8 : "") {}
  AString(std::string s) : m_text(std::move(s)) {}
  // Unpaired surrogates become U+FFFD.
  explicit AString(std::u16string const& s);
  explicit AString(char16_t const* s);

  // As printf, but %p gives 16 upper-case hex digits and no "0x".
  static AString format(char const* fmt, ...) __attribute__((format(printf, 1, 2)));
  // The same with the host's text of that number; empty when the host has none.
  static AString formatRes(int resourceId, ...);

  char const* c_str() const { return m_text.c_str(); }
  std::string const& str() const { return m_text; }
  bool isEmpty() const { return m_text.empty(); }
  // For code that counts UTF-16 units. Bytes that are no UTF-8 become U+FFFD.
  std::u16string utf16() const;

  void assign(AString const& s) { m_text = s.m_text; }
  AString& append(AString const& s) { return *this += s; }
  AString& append(int n) { return *this += std::to_string(n); }
  AString& operator+=(AString const& s) {
    m_text += s.m_text;
    return *this;
  }

  // Takes the blanks off both ends.
  void trim();
  // The pieces between separators, without the empty ones.
  Arr<AString> split(char separator = ' ') const;

 private:
  std::string m_text;
};

inline AString operator+(AString const& a, AString const& b) { return a.str() + b.str(); }
inline bool operator==(AString const& a, AString const& b) { return a.str() == b.str(); }
inline bool operator<(AString const& a, AString const& b) { return a.str() < b.str(); }

// Without line feeds (U+000A); carriage returns stay.
AString removeLineFeeds(AString const& text);
