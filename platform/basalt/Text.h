// Strings, host identifiers and enumeration names.
#pragma once

#include <cstdint>
#include <string>

#include "basalt/Containers.h"

class AString {  // UTF-8 inside; value type, ordered by bytes
 public:
  AString();
  AString(char const* utf8);
  AString(std::string s);
  explicit AString(std::u16string const& s);
  explicit AString(char16_t const* s);
  static AString format(char const* fmt, ...)
      __attribute__((format(printf, 1, 2)));      // %p: 16 upper-case hex digits, no "0x"
  static AString formatRes(int resourceId, ...);  // host text by number
  char const* c_str() const;
  std::string const& str() const;
  bool isEmpty() const;
  std::u16string utf16() const;  // for code that counts UTF-16 units
  void assign(AString const& s);
  AString& append(AString const& s);
  AString& append(int n);  // decimal
  AString& operator+=(AString const& s);
  void trim();
  Arr<AString> split(char separator = ' ') const;  // blanks at both ends; no empty pieces
};
AString operator+(AString const& a, AString const& b);
bool operator==(AString const& a, AString const& b);
bool operator<(AString const& a, AString const& b);
AString removeLineFeeds(AString const& text);  // without U+000A; U+000D stays

class ARuntimeClass;
class ElementId {
 public:
  constexpr explicit ElementId(int32_t id = -1) : m_id(id) {}
  constexpr operator int32_t() const { return m_id; }
  static ARuntimeClass const* s_GetARunTimeClass();
  int32_t m_id;
};  // -1 none; compares, orders and prints ("%d") as its integer
struct ElementIdIntPair {
  ElementId m_id;
  int m_int = -1;
  bool operator<(ElementIdIntPair const& o) const;
};  // element first
struct ForeignElemRef {
  int m_id = -1;
};
struct HostOrLinkElementId {
  ElementId m_elementId;
  ForeignElemRef m_foreignRef;
  HostOrLinkElementId();
  HostOrLinkElementId(
      ElementId link,
      ElementId
          element);  // link -1: a host element, m_elementId = element; else m_elementId = link, m_foreignRef = element
  bool operator<(HostOrLinkElementId const& o) const;
  bool operator==(HostOrLinkElementId const& o) const;
};
namespace Enum {
template <class E>
char const* getNameAsConstChar(E value);
}  // specialised by the module; null: no such value
