// A point on a face.
#pragma once

class Face;

struct PntOnFace {
  Face const* m_pFace = nullptr;
  double m_uv[2] = {0, 0};
};
