#include "topology/edges/SortEdgesAtVertexOnFace.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "topology/edges/CyclicSort.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

constexpr double COARSE_ANGLE_TOL = 0.008726646259971639;  // half a degree: stored points show a tangent only roughly
constexpr double MAX_CROSSING = 0.1;                       // as a part of the shorter edge

// The end of an edge that lies at the vertex.
struct EdgeForCyclicSort {
  Edge const* m_pEdge = nullptr;
  int m_side = -1;
  double const* m_vertexUV = nullptr;
  double m_angleTol = TENTH_DEGREE;
  bool m_atStart = false;
  double m_approxEdgeLen = 0;  // in the metric at the vertex

  Err init(PntOnEdge const* pnt, Face const* face) {
    m_pEdge = pnt ? pnt->m_pEdge : nullptr;
    m_side = m_pEdge ? m_pEdge->getSide(face) : -1;
    if (m_side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for EdgeForCyclicSort constructor.");
    if (m_pEdge->numPnts() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Too few EdgePnts.");
    m_atStart = pnt->m_edgeParam < 0.5;
    m_vertexUV = (m_atStart ? m_pEdge->m_first : m_pEdge->m_last)[m_side];
    if (m_pEdge->numPnts() > 2 && !m_pEdge->is3DArc()) m_angleTol = COARSE_ANGLE_TOL;
    return ERR_SUCCESS;
  }

  double getVertexParam() const { return m_atStart ? 0 : 1; }

  Err evalDir(double* uvDir) const {
    EdgePnt deriv;
    if (m_pEdge->evalUV(getVertexParam(), /*pnt=*/nullptr, &deriv)) return ERR_FAILURE;
    vecScale2d(deriv[m_side], m_atStart ? 1 : -1, uvDir);
    if (vecUnit2d(uvDir)) return A_FAIL(ERR_FAILURE, 5, "Singular point on EdgeForCyclicSort.");
    return ERR_SUCCESS;
  }

  // Positive where the edge turns to the left as it leaves the vertex; 0 when there is no telling.
  double evalGeodesicCurvature() const {
    double curvature = 0;
    if (m_pEdge->computeGeodesicCurvature(m_side, getVertexParam(), &curvature)) return 0;
    return m_atStart ? curvature : -curvature;
  }

  void setSecondaryData(double const (*metric)[2]) {
    EdgePnt middle;
    m_approxEdgeLen = 0;
    if (m_pEdge->evalUV(0.5, &middle)) return;
    for (EdgePnt const* end : {&m_pEdge->m_first, &m_pEdge->m_last})
      m_approxEdgeLen += vecDist2d((*end)[m_side], middle[m_side], metric);
  }
};

class EdgeSort : public CyclicSort {
 public:
  Err sort(Arr<PntOnEdge*> const& edges, Face const& face, int mode, Arr<int>* order) {
    m_isClockwise = mode == 1;
    if (edges.size() > 2) {
      for (PntOnEdge const* pnt : edges) {
        m_edges.append(EdgeForCyclicSort());
        if (m_edges.back().init(pnt, &face)) return ERR_FAILURE;
      }
    }
    return sortCyclicallyAtVertexOnFace(edges.size(), face.getSurface(), face.isNormalFlipped(), mode, order);
  }
  bool isAmbiguous() const { return m_isAmbiguous; }

 private:
  double const* getVertexUV(int item) const override { return m_edges[item].m_vertexUV; }
  Err evalDir(int item, double* uvDir) const override { return m_edges[item].evalDir(uvDir); }
  double getAngleTol(int item) const override { return m_edges[item].m_angleTol; }

  Err sortRun(IdxVal* first, IdxVal* last) override {
    for (IdxVal* value = first; value != last; ++value) {
      EdgeForCyclicSort& edge = m_edges[value->m_index];
      value->m_curvature = m_isClockwise ? -edge.evalGeodesicCurvature() : edge.evalGeodesicCurvature();
      edge.setSecondaryData(getMetric());
    }
    stableInsertionSort(first, last, [this](IdxVal const& a, IdxVal const& b) { return isBefore(a, b); });
    return ERR_SUCCESS;
  }

  // Near the vertex the angle decides, but edges that turn towards each other and cross there at once leave it in the
  // order of their curvatures.
  bool isBefore(IdxVal const& a, IdxVal const& b) {
    EdgeForCyclicSort const &edgeA = m_edges[a.m_index], &edgeB = m_edges[b.m_index];
    double const angle = getAngleBetween(a, b), turn = b.m_curvature - a.m_curvature;
    double length = std::min(edgeA.m_approxEdgeLen, edgeB.m_approxEdgeLen);
    if (length < DOUBLE_EPS) {
      A_WARN(5, "m_approxEdgeLen was not set, or an edge is degenerate.");
      length = 1;
    }
    if (!isSingular() && vecLength2d(UV(std::cos(a.m_angle), std::sin(a.m_angle)), getMetric()) <= DOUBLE_EPS) {
      return A_FAIL(false, 5, "Singularity at non-singular point?");
    }
    if (std::abs(turn) < DOUBLE_EPS) {
      if (std::abs(angle) >= DOUBLE_EPS) return angle > 0;
      m_isAmbiguous = true;
      return edgeA.m_pEdge->getTag() < edgeB.m_pEdge->getTag();
    }
    double const crossing = -2 * angle / turn;  // how far along the edges
    return crossing < UNSET_DOUBLE && crossing / length < MAX_CROSSING ? turn > 0 : angle > 0;
  }

  Arr<EdgeForCyclicSort> m_edges;
  bool m_isClockwise = false;
  bool m_isAmbiguous = false;
};

}

Err sortEdgesAtVertexOnFace(Arr<PntOnEdge*> const& edges, Face const* face, int mode, Arr<int>* order,
                            bool* ambiguous) {
  if (ambiguous) *ambiguous = false;
  if (!face || !order) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for sortEdgesAtVertexOnFace.");
  order->clear();
  EdgeSort edgeSort;
  if (edgeSort.sort(edges, *face, mode, order)) return ERR_FAILURE;
  if (ambiguous) *ambiguous = edgeSort.isAmbiguous();
  return ERR_SUCCESS;
}
