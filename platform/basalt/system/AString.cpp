#include "basalt/system/AString.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr char32_t REPLACEMENT = 0xFFFD;

bool isSurrogate(char32_t c) { return c >= 0xD800 && c < 0xE000; }

// Reads one character of UTF-8 and moves on; a byte that starts none is a replacement character by itself.
char32_t nextCharacter(std::string_view text, size_t* at) {
  unsigned char const lead = text[(*at)++];
  if (lead < 0x80) return lead;
  int const following = lead >= 0xF0 && lead < 0xF5 ? 3 : lead >= 0xE0 && lead < 0xF0 ? 2 : lead >= 0xC2 && lead < 0xE0;
  if (following == 0 || text.size() - *at < static_cast<size_t>(following)) return REPLACEMENT;

  char32_t c = lead & (0x3F >> following);
  for (int i = 0; i < following; ++i) {
    unsigned char const next = text[*at + i];
    if ((next & 0xC0) != 0x80) return REPLACEMENT;
    c = c << 6 | (next & 0x3F);
  }
  char32_t const smallest = following == 3 ? 0x10000 : following == 2 ? 0x800 : 0x80;
  if (c < smallest || c > 0x10FFFF || isSurrogate(c)) return REPLACEMENT;
  *at += following;
  return c;
}

void appendCharacter(std::string* text, char32_t c) {
  if (c < 0x80) {
    *text += static_cast<char>(c);
    return;
  }
  int const following = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
  *text += static_cast<char>(0xFF00 >> (following + 1) | c >> 6 * following);
  for (int i = following - 1; i >= 0; --i) *text += static_cast<char>(0x80 | (c >> 6 * i & 0x3F));
}

}

AString::AString(std::u16string const& s) {
  m_text.reserve(s.size());
  for (size_t i = 0; i < s.size(); ++i) {
    char32_t c = s[i];
    if (isSurrogate(c)) {
      bool const isPair = c < 0xDC00 && i + 1 < s.size() && s[i + 1] >= 0xDC00 && s[i + 1] < 0xE000;
      c = isPair ? 0x10000 + ((c - 0xD800) << 10) + (s[++i] - 0xDC00) : REPLACEMENT;
    }
    appendCharacter(&m_text, c);
  }
}

AString::AString(char16_t const* s) : AString(s ? std::u16string(s) : std::u16string()) {}

std::u16string AString::utf16() const {
  std::u16string result;
  result.reserve(m_text.size());
  for (size_t at = 0; at < m_text.size();) {
    char32_t const c = nextCharacter(m_text, &at);
    if (c < 0x10000) {
      result += static_cast<char16_t>(c);
    } else {
      result += static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10));
      result += static_cast<char16_t>(0xDC00 + ((c - 0x10000) & 0x3FF));
    }
  }
  return result;
}

void AString::trim() {
  char const* const blanks = " \t\r\n\v\f";
  m_text.erase(m_text.find_last_not_of(blanks) + 1);
  m_text.erase(0, m_text.find_first_not_of(blanks));
}

Arr<AString> AString::split(char separator) const {
  Arr<AString> pieces;
  for (size_t from = 0; (from = m_text.find_first_not_of(separator, from)) != std::string::npos;) {
    size_t const to = std::min(m_text.find(separator, from), m_text.size());
    pieces.append(m_text.substr(from, to - from));
    from = to;
  }
  return pieces;
}

AString removeLineFeeds(AString const& text) {
  std::string result = text.str();
  std::erase(result, '\n');
  return result;
}
