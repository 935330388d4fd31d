#include "solids/blends/VertexPair.h"

#include "basalt/Objects.h"

A_VALUE_CLASS(VertexPair, ADDTable{4, 1, {A_FIELD(VertexPair, m_pp), A_FIELD(VertexPair, m_qq)}})
