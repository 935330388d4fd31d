// Where projected curves cross the boundary of a planar face, and the vertices of its split.
#pragma once

#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "pictor/curves/GCurve.h"

class Face;
class ProjectedCurveIntersectionRefiner;

// The curves that describe the boundary edges of a face. Each runs as its edge is stored.
using CurvesOfEdges = crs::Map<Edge*, GCurve*, CompareGNodesByTags>;

// The vertices of one split, with their places on the face.
class VerticesOnFace {
 public:
  VerticesOnFace(Face* face, TessEpsCntrl const& tols) : m_face(face), m_tols(tols) {}

  Face* getFace() const { return m_face; }
  TessEpsCntrl const& getTols() const { return m_tols; }
  double getVertexEps() const { return m_tols.getVertexEps(); }

  // The vertex within the vertex tolerance of the point, made if there is none.
  Err findOrAdd(XYZ const& pnt, int* vertexIdx);
  UV const& getUV(int vertexIdx) const { return m_uvs[vertexIdx]; }
  void setUV(int vertexIdx, UV const& uv) { m_uvs[vertexIdx] = uv; }
  // Records that an edge ends at the vertex or is to be split there.
  Err addPntOnEdge(int vertexIdx, PntOnEdge const& pnt);
  // The same for an edge inside the face.
  Err addPntOnInnerEdge(int vertexIdx, Edge* edge, double edgeParam);

  Arr<VertexInfo2d>& getVertexInfos() { return m_vertices; }

 private:
  Face* m_face;
  TessEpsCntrl m_tols;
  Arr<VertexInfo2d> m_vertices;
  std::vector<UV> m_uvs;  // one a vertex
};

// The vertices on one projected curve.
class ProjectedCurveCrossings {
 public:
  struct Crossing {
    double param;  // on the curve
    int vertexIdx;
  };

  void add(double param, int vertexIdx);
  // Orders the crossings along the curve and leaves one of each run on one vertex.
  void sortAndReduce();

  std::vector<Crossing> const& get() const { return m_crossings; }
  // The parameters between which all crossings lie, those that were left out too.
  double const* getRange() const { return m_range; }

 private:
  std::vector<Crossing> m_crossings;
  double m_range[2] = {1e30, -1e30};
};

// Both make vertices for what they find. After a failure the split can't go on.
Err intersectCurveWithFaceEdges(GCurve const* curve, CurvesOfEdges const& curvesOfEdges, VerticesOnFace& vertices,
                                ProjectedCurveIntersectionRefiner const* refiner, ProjectedCurveCrossings* crossings);
Err addVertexAtEndOfCurve(GCurve const* curve, int end, VerticesOnFace& vertices, ProjectedCurveCrossings* crossings);

// Crossings of two curves within their bounds; entry i of each array belongs to one of them, and parameters are raw.
struct CurveCurveCrossings {
  Arr<double> params1, params2;
  Arr<double[3]> points;
};
// The refiner, if any, sees all but the crossings of two lines. caller: the function that warnings name.
Err intersectAndRefineCurves(GCurve const* curve1, GCurve const* curve2,
                             ProjectedCurveIntersectionRefiner const* refiner, char const* caller,
                             CurveCurveCrossings* crossings);
