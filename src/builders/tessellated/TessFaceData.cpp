/*
 * Drops a face's plane and loops but keeps its flip, component and source.
 */
#include "builders/tessellated/TessFaceData.h"

void clearFaceData(TessFaceData& data) {
  data.m_plane.reset();
  data.m_loops.clear();
}
