// References to geometry by tag, for the host's objects.
#pragma once

#include <compare>

#include "basalt/Objects.h"

// A tag with the end that is meant.
class TagEnd {
  A_RUNTIME_PLAIN(TagEnd)

  TagEnd() = default;
  TagEnd(int tag, int end) : m_tag(tag), m_end(end) {}
  int getTag() const { return m_tag; }
  int getEnd() const { return m_end; }
  void setTag(int tag) { m_tag = tag; }
  void setEnd(int end) { m_end = end; }
  auto operator<=>(TagEnd const& other) const = default;

 private:
  int m_tag = -1;
  int m_end = -1;
};

class TagPair {
  A_RUNTIME_PLAIN(TagPair)

  TagPair() = default;
  TagPair(int first, int second) : m_first(first), m_second(second) {}
  int first() const { return m_first; }
  int second() const { return m_second; }
  void setFirst(int tag) { m_first = tag; }
  void setSecond(int tag) { m_second = tag; }
  auto operator<=>(TagPair const& other) const = default;

 private:
  int m_first = -1;
  int m_second = -1;
};
