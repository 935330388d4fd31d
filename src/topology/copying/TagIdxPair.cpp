#include "topology/copying/TagIdxPair.h"

A_CLASS(TagIdxPair, ADDTable{4, 1, {A_FIELD(TagIdxPair, m_tag), A_FIELD(TagIdxPair, m_memberIdx)}})
