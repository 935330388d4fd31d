// A tag with the number of a member.
#pragma once

#include "basalt/Objects.h"

struct TagIdxPair {
  A_RUNTIME_PLAIN(TagIdxPair)

  explicit TagIdxPair(int tag = -1, int memberIdx = -1) : m_tag(tag), m_memberIdx(memberIdx) {}

  int32_t m_tag, m_memberIdx;
};
