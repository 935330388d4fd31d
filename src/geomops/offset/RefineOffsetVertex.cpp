#include "geomops/offset/RefineOffsetVertex.h"

#include "basalt/Vectors.h"
#include "geomops/offset/IsolateFaceAtVertex.h"
#include "geomops/offset/OffsetVertices.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"

double getOffsetVertexTol() { return 0.3 * TessEpsCntrl().getVertexEps(); }

bool isPoleAt(Face const& face, UV const& uv, XYZ const& pnt) {
  if (!face.getSurface()->isSingularPoint(uv)) return false;
  XYZ pole;
  face.evaluate(uv, pole);
  return vecDist(pole, pnt) <= getOffsetVertexTol();
}

static bool isUsable(Err err) { return err == ERR_SUCCESS || err == ERR_SINGULAR; }

namespace {

class OffsetVertexSolver {
 public:
  explicit OffsetVertexSolver(OffsetVertexRec& vertex) : m_vertex(vertex) {}

  // The edge between two faces that haven't moved, which still leads through the vertex; else the first.
  int findFixedEdge(std::unordered_set<Face const*> const& movedFaces) const {
    for (int i = 0; i < m_vertex.size() && !movedFaces.empty(); ++i) {
      if (!movedFaces.count(m_vertex.m_faces[i]) && !movedFaces.count(m_vertex.m_faces[m_vertex.wrap(i - 1)])) return i;
    }
    return 0;
  }

  // Where the edge meets the first other face that it does meet, else the vertex as it was, or beside it on the edge's curve.
  bool solveAlongEdge(int edge) {
    int const prev = m_vertex.wrap(edge - 1);
    XYZ pnt;
    m_vertex.m_faces[edge]->evaluate(m_vertex.m_uvs[edge], pnt);
    for (int face = 0; face < m_vertex.size(); ++face) {
      if (face == edge || face == prev) continue;
      if (m_vertex.areCoincident(face, prev) || m_vertex.areCoincident(face, edge)) continue;
      EdgePnt edgePnt;
      UV uv;
      if (m_vertex.intersectEdgeWithFace(edge, face, &edgePnt, &uv)) continue;
      m_vertex.m_faces[face]->evaluate(uv, pnt);
      return placeOnFaces(pnt);
    }
    if (!placeOnFaces(pnt)) return false;
    return !liesBesideCurve(edge, prev) || solveAcrossEdge(edge, prev) || placeOnFaces(pnt);
  }

  bool solveBySurfaces() {
    if (m_vertex.size() < 3) return false;
    if (!m_vertex.areCoincident(0, 1) && !m_vertex.areCoincident(1, 2) && !m_vertex.areCoincident(0, 2)) {
      Arr<UV>& uvs = m_vertex.m_refinedUVs;
      return !intersectThreeSurfsLoc(m_vertex.getSurface(0), m_vertex.getSurface(1), m_vertex.getSurface(2), uvs[0],
                                     uvs[1], uvs[2]) &&
             placeOnFaces(getRefinedPnt(0));
    }
    for (int face = 0; face < m_vertex.size(); ++face) {
      int const next = m_vertex.wrap(face + 1), second = m_vertex.wrap(face + 2);
      if (m_vertex.areCoincident(face, next) || m_vertex.areCoincident(face, second)) continue;
      if (m_vertex.areCoincident(next, second) && solveAcrossEdge(face, next)) return true;
    }
    return false;
  }

 private:
  // Where two faces meet at a small angle, a point within the tolerance of both may lie far beside their curve.
  bool liesBesideCurve(int a, int b) const {
    XYZ pntA, pntB, normalA, normalB, along;
    m_vertex.m_faces[a]->evaluate(m_vertex.m_refinedUVs[a], pntA, nullptr, nullptr, normalA);
    m_vertex.m_faces[b]->evaluate(m_vertex.m_refinedUVs[b], pntB, nullptr, nullptr, normalB);
    vecCross(normalA, normalB, along);
    double const sine = vecLength(along);
    return sine > TENTH_DEGREE && vecDist(pntA, pntB) > TessEpsCntrl().getVertexEps() * sine;
  }

  // Two faces meet in a curve; the third surface is a plane across it.
  bool solveAcrossEdge(int a, int b) {
    UV &uvA = m_vertex.m_refinedUVs[a], &uvB = m_vertex.m_refinedUVs[b];
    if (!isAtPoleOnOther(a, b)) {
      XYZ pntA, pntB, normalA, normalB, along;
      m_vertex.m_faces[a]->evaluate(uvA, pntA, nullptr, nullptr, normalA);
      m_vertex.m_faces[b]->evaluate(uvB, pntB, nullptr, nullptr, normalB);
      vecCross(normalA, normalB, along);
      if (along.unit()) return false;
      XYZ const middle = pntA * 0.5 + pntB * 0.5;
      Plane const across(along, middle);
      UV uvAcross;
      (void)across.projectPntToSurf(middle, uvAcross);
      if (intersectThreeSurfsLoc(m_vertex.getSurface(a), m_vertex.getSurface(b), &across, uvA, uvB, uvAcross)) {
        return false;
      }
    }
    return placeOnFaces(getRefinedPnt(a));
  }

  bool isAtPoleOnOther(int face, int other) {
    if (!m_vertex.getSurface(face)->isSingularPoint(m_vertex.m_refinedUVs[face])) return false;
    double dist = -1;
    Err const err = m_vertex.m_faces[other]->projectPntToSurf(getRefinedPnt(face), m_vertex.m_refinedUVs[other], &dist);
    return isUsable(err) && dist < m_tol;
  }

  XYZ getRefinedPnt(int face) const {
    XYZ pnt;
    m_vertex.m_faces[face]->evaluate(m_vertex.m_refinedUVs[face], pnt);
    return pnt;
  }

  // Whether the point lies on all faces. Each gets its parameters, or the old ones where it has none.
  bool placeOnFaces(XYZ const& pnt) {
    m_vertex.m_refinedUVs.resize(m_vertex.size());
    bool liesOnAll = true;
    for (int i = 0; i < m_vertex.size(); ++i) {
      if (isPoleAt(*m_vertex.m_faces[i], m_vertex.m_uvs[i], pnt)) {
        m_vertex.m_refinedUVs[i] = m_vertex.m_uvs[i];
        continue;
      }
      double dist = -1;
      Err const err = m_vertex.m_faces[i]->projectPntToSurf(pnt, m_vertex.m_refinedUVs[i], &dist);
      if (!isUsable(err)) m_vertex.m_refinedUVs[i] = m_vertex.m_uvs[i];
      liesOnAll = liesOnAll && isUsable(err) && dist <= m_tol;
    }
    return liesOnAll;
  }

  OffsetVertexRec& m_vertex;
  double const m_tol = getOffsetVertexTol();
};

enum class SplitResult { DONE, NOT_POSSIBLE, FAILED };

SplitResult splitVertex(OffsetVertices* vertices, int vertex, Geometry* geom) {
  int const numVertices = vertices->m_vertices.size(), face = whichFaceToIsolate(vertices->m_vertices[vertex]);
  if (face < 0) return SplitResult::NOT_POSSIBLE;
  if (!isolateFaceAtVertex(vertices, vertex, face, geom)) return SplitResult::DONE;
  return vertices->m_vertices.size() == numVertices ? SplitResult::NOT_POSSIBLE : SplitResult::FAILED;
}

}

Err refineOffsetVertex(OffsetVertices* vertices, int vertex, std::unordered_set<Face const*> const& movedFaces,
                       Geometry* geom, bool* wasSplit) {
  for (;;) {
    OffsetVertexSolver solver(vertices->m_vertices[vertex]);
    int const numFaces = vertices->m_vertices[vertex].size(), start = solver.findFixedEdge(movedFaces);
    SplitResult split = SplitResult::NOT_POSSIBLE;
    for (int attempt = 0; attempt <= numFaces && split == SplitResult::NOT_POSSIBLE; ++attempt) {
      if (solver.solveAlongEdge((start + attempt) % numFaces)) return ERR_SUCCESS;
      split = splitVertex(vertices, vertex, geom);
    }
    if (split == SplitResult::FAILED) return ERR_FAILURE;
    if (split == SplitResult::NOT_POSSIBLE) return solver.solveBySurfaces() ? ERR_SUCCESS : ERR_FAILURE;
    *wasSplit = true;
  }
}
