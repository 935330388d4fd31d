// Boundaries and silhouettes of triangle meshes.
#pragma once

#include "basalt/Containers.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/nodes/brep/FacetedTopology.h"

// Finds the edges of a mesh once, for walks over them. Vertices within the tolerance of each other count as one.
class FacetedTopolSilhouettesCalculator {
 public:
  // view: towards the viewer in a parallel view, the eye in a perspective one. Zero: there are only boundaries.
  FacetedTopolSilhouettesCalculator(FacetedTopology const* mesh, ProjectionMethodType method, double const view[3],
                                    float tol);

 private:
  friend class FacetedTopolBoundaryOrSilhouetteEdgeIterator;
  struct MeshEdge {
    int vertices[2];  // ascending; of the vertices that count as one, the first
    int facet;        // the first that has the edge
    bool isBoundary, isSilhouette, isVisible;
  };

  bool facesViewer(int facet) const;

  FacetedTopology const* m_mesh;
  ProjectionMethodType m_method;
  XYZ m_view;
  Arr<MeshEdge> m_edges;
};

// Walks over the boundaries and silhouettes, each once, in ascending order of their vertices.
class FacetedTopolBoundaryOrSilhouetteEdgeIterator {
 public:
  FacetedTopolBoundaryOrSilhouetteEdgeIterator(FacetedTopolSilhouettesCalculator const& calculator,
                                               bool alsoVisibleInner);
  bool isDone() const { return m_idx >= m_calculator.m_edges.size(); }
  void increment();
  bool getData(double p0[3], double p1[3], int* facet = nullptr) const;  // false: the edge can't be read
  bool isBoundary() const { return current().isBoundary; }               // of one facet
  bool isSilhouette() const { return current().isSilhouette; }
  bool isVisible() const { return current().isVisible; }  // on some facet

 private:
  FacetedTopolSilhouettesCalculator::MeshEdge const& current() const { return m_calculator.m_edges[m_idx]; }
  void skipOthers();

  FacetedTopolSilhouettesCalculator const& m_calculator;
  bool m_alsoVisibleInner;
  int m_idx = 0;
};
