// Edges on one face, given by its parameters, without loops.
#pragma once

#include <vector>

#include "intersection/surfaceSurface/SurfacePairs.h"
#include "topology/faces/Face.h"

class SampleFaceWithEdges {
 public:
  explicit SampleFaceWithEdges(Owner<Surface> surface) { addFace(std::move(surface)); }
  SampleFaceWithEdges() : SampleFaceWithEdges(Owner<Surface>(new Plane)) {}  // (u, v) is (x, y, 0)

  Face* get() const { return m_faces[0].get(); }
  Edge* addEdge(std::vector<UV> const& uvs, Face* other = nullptr) {
    auto* const edge = new Edge(/*geom=*/nullptr, /*hist=*/nullptr, get(), other, /*flip=*/false, /*is3DArc=*/false);
    m_edges.emplace_back(edge);
    Arr<EdgePnt> pnts;
    for (UV const& uv : uvs) {
      EdgePnt pnt(uv, nullptr);
      XYZ xyz;
      get()->evaluate(uv, xyz);
      if (other) (void)other->projectPntToSurf(xyz, pnt[1]);
      pnts.append(pnt);
    }
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    return edge;
  }
  // The edge is where the surfaces meet, near the points.
  Edge* addEdge(std::vector<UV> const& uvs, Owner<Surface> other) { return addEdge(uvs, addFace(std::move(other))); }
  Face* addFace(Owner<Surface> surface) {
    m_faces.emplace_back(new Face(/*hist=*/nullptr, surface.release(), /*geom=*/nullptr, /*normalFlipped=*/false));
    return m_faces.back().get();
  }

 private:
  std::vector<Owner<Face>> m_faces;
  std::vector<Owner<Edge>> m_edges;
};

inline std::vector<UV> sampleArc(int numPnts, UV const& centre, double radius, double start, double end) {
  std::vector<UV> uvs;
  for (int i = 0; i < numPnts; ++i) {
    double const angle = start + (end - start) * i / (numPnts - 1);
    uvs.emplace_back(centre.u + radius * std::cos(angle), centre.v + radius * std::sin(angle));
  }
  return uvs;
}
