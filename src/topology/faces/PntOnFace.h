// A point of a face by its parameters.
#pragma once

#include "basalt/geometry/UV.h"

class Face;

struct PntOnConstFace {
  Face const* m_pFace = nullptr;  // null: none
  UV m_uv;
};

struct PntOnFace {
  Face* m_pFace = nullptr;
  UV m_uv;

  operator PntOnConstFace() const { return {m_pFace, m_uv}; }
};
