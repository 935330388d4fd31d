#include "intersection/edgeCrossings/RefineEdgeIntersection.h"

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/IntersectEdgesOld.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

void setRefinedCoords(double const* newUV, bool const* isCyclic, double const* periods, double* uv) {
  if (!newUV || !isCyclic || !periods || !uv) {
    A_WARN(8, "Null input to setRefinedCoords.");
    return;
  }
  for (int i = 0; i < 2; ++i) uv[i] = isCyclic[i] ? putInRange(newUV[i], uv[i], periods[i]) : newUV[i];
}

bool facesAgreeOnCrossing(Edge const* edge1, EdgePnt const& pnt1, Edge const* edge2, EdgePnt const& pnt2, double tol) {
  BoundedArr<XYZ, 4> places;
  for (auto const& [edge, pnt] : {std::pair(edge1, &pnt1), std::pair(edge2, &pnt2)}) {
    for (int side : {0, 1}) {
      Face const* const face = edge->getFace(side);
      if (!face) continue;
      XYZ place;
      face->evaluate((*pnt)[side], place);
      for (int i = 0; i < places.size(); ++i)
        if (vecDist(places[i], place) > tol) return false;
      places.append(place);
    }
  }
  return true;
}

namespace {

struct Periodicity {
  bool isCyclic[2] = {false, false};
  double periods[2] = {0, 0};

  Periodicity() = default;
  explicit Periodicity(Surface const& surface) {
    for (int i = 0; i < 2; ++i) isCyclic[i] = surface.isParamCyclic(i, &periods[i]);
  }
  void takeOver(double const* newUV, double* uv) const { setRefinedCoords(newUV, isCyclic, periods, uv); }
};

// An edge that comes from its common face with the other edge, and the present state of the crossing on it.
struct CrossedEdge {
  Edge const* edge;
  int side;
  double* param;
  EdgePnt* pnt;
  Face const* face = nullptr;
  Face const* otherFace = nullptr;  // behind the edge; may be missing
  Surface const* surface = nullptr;
  Surface const* otherSurface = nullptr;
  Periodicity periodicity = {};
  bool isDefinedByOtherFace = false;  // it runs where the two surfaces meet

  double* uv() const { return (*pnt)[side]; }
  double* otherUV() const { return (*pnt)[1 - side]; }
};

// The old rules refine one edge only and don't look at the result.
class CrossingRefiner {
 public:
  CrossingRefiner(CrossedEdge const& edge1, CrossedEdge const& edge2, TessEpsCntrl const& tols, bool oldRules)
      : m_edges{edge1, edge2}, m_tols(tols), m_oldRules(oldRules) {}

  Err refine() {
    if (Err err = findSurfaces()) return err;
    bool const isDefined1 = m_edges[0].isDefinedByOtherFace, isDefined2 = m_edges[1].isDefinedByOtherFace;
    if (!isDefined1 && !isDefined2) return refineOnCommonFace();

    // An edge that runs along a surface crosses it at no definite place.
    bool const isTangent1 = isDefined1 && isDefined2 && runsAlongOtherFace(m_edges[0], m_edges[1]);
    bool const isTangent2 = isTangent1 && runsAlongOtherFace(m_edges[1], m_edges[0]);
    if (isTangent2 && !m_oldRules) {
      // Places beside a smooth edge lie on the face behind it as well: that one tells nothing about a sharp edge.
      bool const isSmooth1 = isSmooth(m_edges[0]), isSmooth2 = isSmooth(m_edges[1]);
      if (isSmooth1 != isSmooth2) return refineAgainstOtherFace(/*movedIdx=*/isSmooth1 ? 0 : 1, /*refineBoth=*/false);
    }
    int const moved = isDefined2 && (!isTangent1 || isTangent2) ? 0 : 1;
    return refineAgainstOtherFace(moved, /*refineBoth=*/isTangent2);
  }

 private:
  Err findSurfaces() {
    for (CrossedEdge& e : m_edges) {
      e.face = e.edge->getFace(e.side);
      e.surface = e.face ? e.face->getSurface() : nullptr;
    }
    if (m_edges[0].face != m_edges[1].face && (!m_edges[0].surface || !m_edges[1].surface))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refinedEdgeIntersection");
    if (!m_edges[0].surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface for face!");

    for (CrossedEdge& e : m_edges) {
      e.periodicity = Periodicity(*e.surface);
      e.otherFace = e.edge->getFace(1 - e.side);
      if (!e.otherFace) continue;
      e.otherSurface = e.otherFace->getSurface();
      if (!e.otherSurface) return A_FAIL(ERR_FAILURE, 8, "A face has no surface in refinedEdgeIntersection.");
      e.isDefinedByOtherFace = e.otherFace != e.face && !surfacesAreCoincident(e.otherSurface, e.surface);
    }
    return ERR_SUCCESS;
  }

  // Whether an edge keeps within a tenth of a degree of the face behind the other one.
  static bool runsAlongOtherFace(CrossedEdge const& e, CrossedEdge const& other) {
    XYZ tangent, normal;
    if (e.edge->evalxyz(*e.param, nullptr, tangent, nullptr) || tangent.unit()) return true;
    other.otherFace->evaluate(other.otherUV(), nullptr, nullptr, nullptr, normal);
    return std::abs(vecDot(tangent, normal)) < TENTH_DEGREE;
  }

  static bool isSmooth(CrossedEdge const& e) {
    return edgeFacesAreTangent(e.edge, TENTH_DEGREE, /*ignoreOrientation=*/true);
  }

  // Moves one edge's point onto the face behind the other edge, then the other edge's point there.
  Err refineAgainstOtherFace(int movedIdx, bool refineBoth) {
    CrossedEdge const &moved = m_edges[movedIdx], &other = m_edges[1 - movedIdx];
    EdgePnt const entryPnts[2] = {*moved.pnt, *other.pnt};
    double const entryParam = *other.param;

    bool isTangential = false;
    Err const err = m_oldRules ? refineEdgeSurfaceIntersectionOld(moved.edge, other.otherSurface, moved.pnt,
                                                                  other.otherUV(), moved.param)
                               : refineEdgeSurfaceIntersection(moved.edge, other.otherSurface, moved.pnt,
                                                               other.otherUV(), moved.param, &isTangential);
    if (err) return ERR_FAILURE;
    other.periodicity.takeOver(moved.uv(), other.uv());
    if (refineEdgeParamFromEdgePnt(other.edge, other.pnt, other.param) && !m_oldRules)
      A_WARN(5, "Ignoring failure of refineEdgeParamFromEdgePnt in refineEdgeSurfaceIntersection.");
    if (!isTangential) return ERR_SUCCESS;

    if (refineBoth && refineOtherEdge(moved, other, entryPnts[0], entryPnts[1], entryParam)) return ERR_FAILURE;
    return checkAccuracy();
  }

  // Where each edge runs along the other's face, neither result tells the place on both. Without an own result, the other
  // edge keeps that of the first.
  static Err refineOtherEdge(CrossedEdge const& moved, CrossedEdge const& other, EdgePnt const& entryOfMoved,
                             EdgePnt pnt, double param) {
    UV surfUV = entryOfMoved[1 - moved.side];
    Err const err = refineEdgeSurfaceIntersection(other.edge, moved.otherSurface, &pnt, surfUV, &param);
    if (err) return err == ERR_OFF_CURVE ? ERR_FAILURE : ERR_SUCCESS;
    *other.pnt = pnt;
    *other.param = param;
    moved.pnt->set(1 - moved.side, surfUV);
    return ERR_SUCCESS;
  }

  Err checkAccuracy() const {
    bool const isAccurate =
        facesAgreeOnCrossing(m_edges[0].edge, *m_edges[0].pnt, m_edges[1].edge, *m_edges[1].pnt, m_tols.getVertexEps());
    return isAccurate ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Inaccurate output for refineEdgeIntersection.");
  }

  // For edges that no other surface defines: in the parameter plane of their common face.
  Err refineOnCommonFace() {
    UV uv;
    if (refineEdgeIntersectionForOneSidedEdges(m_edges[0].edge, *m_edges[0].param, m_edges[0].face, m_edges[1].edge,
                                               *m_edges[1].param, m_edges[1].face, m_edges[0].param, m_edges[1].param,
                                               uv, m_tols)) {
      return ERR_FAILURE;
    }
    XYZ place;
    m_edges[0].face->evaluate(uv, place);
    for (CrossedEdge const& e : m_edges) {
      e.periodicity.takeOver(uv, e.uv());
      if (!e.otherFace) continue;
      UV otherUV;
      double dist = 0;
      if (e.otherSurface->projectPntToSurfwGuess(place, otherUV, &dist, e.otherUV()))
        return A_FAIL(ERR_FAILURE, 5, "refineEdgeIntersection%s cannot project point.", m_oldRules ? "Old" : "");
      Periodicity(*e.otherSurface).takeOver(otherUV, e.otherUV());
    }
    return ERR_SUCCESS;
  }

  CrossedEdge m_edges[2];
  TessEpsCntrl const& m_tols;
  bool m_oldRules;
};

Err refineByRules(CrossedEdge const& edge1, CrossedEdge const& edge2, TessEpsCntrl const& tols, bool oldRules) {
  for (CrossedEdge const* e : {&edge1, &edge2})
    if (!e->edge || (e->side != 0 && e->side != 1) || !e->param || !e->pnt)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refinedEdgeIntersection");
  return CrossingRefiner(edge1, edge2, tols, oldRules).refine();
}

}

Err refinedEdgeIntersection(Edge const* edge1, Edge const* edge2, int side1, int side2, double* param1, double* param2,
                            EdgePnt* pnt1, EdgePnt* pnt2, TessEpsCntrl const& tols) {
  return refineByRules({edge1, side1, param1, pnt1}, {edge2, side2, param2, pnt2}, tols, /*oldRules=*/false);
}

Err refineEdgeIntersectionOld(Edge const* edge1, Edge const* edge2, int side1, int side2, double* param1,
                              double* param2, EdgePnt* pnt1, EdgePnt* pnt2, TessEpsCntrl const& tols) {
  return refineByRules({edge1, side1, param1, pnt1}, {edge2, side2, param2, pnt2}, tols, /*oldRules=*/true);
}
