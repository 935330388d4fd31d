#include "builders/tessellated/TessellatedFace.h"

#include "basalt/Debug.h"

A_CLASS_NO_FACTORY(TessellatedFace)

void TessellatedFace::constructor_(Arr<Arr<XYZ>>& loops, ElementId materialId) {
  m_loops.swap(loops);
  m_materialId = materialId;
}

void TessellatedFace::constructor_(Arr<XYZ>& loop, ElementId materialId) {
  m_loops.resize(1);
  m_loops[0].swap(loop);
  m_materialId = materialId;
}

void TessellatedFace::dump(ADumpContext& context) const {
  context.printf("TessellatedFace (material=%d) : with %d loops :\n", m_materialId.m_id, m_loops.size());
  for (int i = 0; i < m_loops.size(); ++i) {
    if (i == 0)
      context.printf("   0) outer loop ");
    else
      context.printf("   %d) inner loop ", i);
    Arr<XYZ> const& loop = m_loops[i];
    context.printf("with %d points :", loop.size());
    for (int k = 0; k < loop.size(); ++k) {
      if (k % 3 == 0) context.printf("\n       ");
      context.printf("%d=<%f %f %f>,  ", k, loop[k].x, loop[k].y, loop[k].z);
    }
    context.printf("\n");
  }
}
