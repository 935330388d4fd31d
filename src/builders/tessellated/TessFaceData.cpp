#include "builders/tessellated/TessFaceData.h"

void clearFaceData(TessFaceData& data) {
  data.m_plane.reset();
  data.m_loopFlags.clear();
  data.m_vertexIds.clear();
  data.m_projectedLoops.clear();
  data.m_loopBoxes.clear();
}
