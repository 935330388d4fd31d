// Single edges between faces on any surfaces, without loops.
#pragma once

#include <functional>
#include <vector>

#include "intersection/surfaceSurface/SurfacePairs.h"
#include "topology/faces/Face.h"

// Stored through points in space, near ones on both surfaces. An empty second surface leaves that side free.
class SampleEdge {
 public:
  SampleEdge(Owner<Surface> surface0, Owner<Surface> surface1, std::vector<XYZ> const& pnts, bool isArc = false) {
    m_faces[0].reset(new Face(nullptr, surface0.release(), nullptr, false));
    if (surface1) m_faces[1].reset(new Face(nullptr, surface1.release(), nullptr, false));
    m_edge.reset(new Edge(nullptr, nullptr, m_faces[0].get(), m_faces[1].get(), false, false));
    Arr<EdgePnt> edgePnts;
    for (XYZ const& pnt : pnts) {
      EdgePnt edgePnt;
      for (int side = 0; side < 2; ++side)
        if (m_faces[side]) (void)m_faces[side]->projectPntToSurf(pnt, edgePnt[side]);
      edgePnts.append(edgePnt);
    }
    m_edge->setEdgePnts(edgePnts, /*updateEnvelopes=*/false);
    if (isArc) m_edge->m_edgeFlags |= EF_ARC;
  }

  Edge* get() const { return m_edge.get(); }
  Edge* operator->() const { return m_edge.get(); }
  Face* getFace(int side) const { return m_faces[side].get(); }

 private:
  Owner<Face> m_faces[2];
  Owner<Edge> m_edge;
};

inline std::vector<XYZ> samplePnts(int n, double t0, double t1, std::function<XYZ(double)> const& curve) {
  std::vector<XYZ> pnts;
  for (int i = 0; i < n; ++i) pnts.push_back(curve(t0 + (t1 - t0) * i / (n - 1)));
  return pnts;
}
