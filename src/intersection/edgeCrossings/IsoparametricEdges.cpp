/*
 * Intersects two edges that each keep one surface parameter constant, working mostly with
 * parameter ranges instead of chords. intersectIsoparametricEdges turns its arguments into two
 * IsoEdge records and picks one of three paths. Edges with different constant parameters can cross
 * at one place, which their two constants give directly. Edges with the same constant parameter
 * either share a stretch, which goes to the overlap search, or can only touch at their ends.
 * Tolerances in space are converted to parameter distances by ParamTols at the place in question.
 */
#include "intersection/edgeCrossings/IsoparametricEdges.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "IsoparametricEdges";

static bool isIndex(int i) { return i == 0 || i == 1; }

// The place on an edge

IsoEdgeParamFromEdgePntSolver::IsoEdgeParamFromEdgePntSolver(Edge const* edge, int faceSide, int constParamIdx,
                                                             double value)
    : m_pEdge(edge),
      m_faceSide(faceSide),
      m_constParamIdx(constParamIdx),
      m_value(value),
      m_valid(edge && isIndex(faceSide) && isIndex(constParamIdx)) {
  // Bad input is only remembered here; f then refuses each call, so a solver built on it cannot
  // reach a null edge.
  if (!m_valid) A_WARN(8, "Invalid input for IsoEdgeParamFromEdgePntSolver constructor.");
}

// The value is zero where the varying parameter equals m_value. With constant index 0 and m_value
// 0.3, a point whose second parameter is 0.5 gives 0.2.
Err IsoEdgeParamFromEdgePntSolver::f(double t, double* value) {
  if (!value) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input pResult is null.");
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null or invalid IsoEdgeParamFromEdgePntSolver object.");
  EdgePnt pnt;
  (void)m_pEdge->evalUV(t, &pnt);
  *value = pnt[m_faceSide][1 - m_constParamIdx] - m_value;
  return ERR_SUCCESS;
}

Err findIsoEdgeParam(Edge const* edge, int faceSide, int constParamIdx, double value, double* param) {
  if (param) *param = 0;
  if (!edge || !param || !isIndex(faceSide) || !isIndex(constParamIdx)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findIsoEdgeParam.");
  }
  double root;
  // The bracket reaches slightly past both ends so that a root at exactly 0 or 1 lies inside it;
  // the clamp below removes that excess.
  if (IsoEdgeParamFromEdgePntSolver(edge, faceSide, constParamIdx, value).solve(-DOUBLE_EPS, 1 + DOUBLE_EPS, &root)) {
    return A_FAIL(ERR_FAILURE, 5, "Cannot find isoparametric edge parameter for a given EdgePnt");
  }
  if (root < -DOUBLE_EPS || root > 1 + DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Edge parameter is out of range.");
  *param = std::clamp(root, 0.0, 1.0);
  return ERR_SUCCESS;
}

// Crossings

namespace {

// One edge as seen from the face. The range is stored in ascending order, so m_runsDown has to
// keep the direction that ordering loses.
struct IsoEdge {
  Edge const* m_edge;
  int m_side;      // of the face
  int m_constIdx;  // of the parameter that is constant along the edge
  double m_constValue;
  Interval m_range;  // of the other one
  bool m_runsDown;
  bool m_isLinear;

  // Values just beyond an end count as that end.
  Err findParam(double value, double* param) const {
    double const inRange = std::clamp(value, m_range.m_lo, m_range.m_hi);
    if (m_isLinear) {
      // For a range of 2 to 6 the value 3 gives 0.25, or 0.75 if the edge runs down. The divisor
      // is not zero because intersectIsoparametricEdges turns away degenerate ranges first.
      double const share = (inRange - m_range.m_lo) / (m_range.m_hi - m_range.m_lo);
      *param = m_runsDown ? 1 - share : share;
      return ERR_SUCCESS;
    }
    if (findIsoEdgeParam(m_edge, m_side, m_constIdx, inRange, param)) {
      return A_FAIL(ERR_FAILURE, 5, "Cannot compute isoparametric edge parameter.");
    }
    return ERR_SUCCESS;
  }

  // The point is known on the face.
  Err makePnt(double param, EdgePnt pnt, PntOnEdge* out) const {
    // The point is a copy, so the caller's stays as it was. The result is written even on an
    // error, which makes the returned code the only sign of an incomplete point.
    Err const err = setEdgePntFromOtherFace(m_edge, 1 - m_side, param, &pnt);
    *out = PntOnConstEdge(m_edge, param, pnt);
    return err;
  }
};

// Distances in the parameters that correspond to one in space.
struct ParamTols {
  double m_tols[2];

  ParamTols(Face const& face, UV const& uv, double eps) {
    XYZ pnt;
    double d1[2][3];
    face.evaluate(uv, pnt, d1);
    for (int i : {0, 1}) {
      double const length = vecLength(d1[i]);
      if (length < DOUBLE_EPS)
        A_WARN(5, "Degenerate point on face; result of isoparametric edge intersection may be incorrect.");
      // With eps 0.01 and a derivative of length 4 the tolerance is 0.0025. The lower bound on the
      // length prevents a division by zero at degenerate points.
      m_tols[i] = eps / std::max(length, DOUBLE_EPS);
    }
  }
  double operator[](int i) const { return m_tols[i]; }
};

}

// Edges that lie on each other, one after the other, share an end but no stretch.
static bool shareStretch(IsoEdge const& edge1, IsoEdge const& edge2, Face const& face, double eps) {
  int const k = edge1.m_constIdx;
  UV middle;
  middle[k] = edge1.m_constValue;
  middle[1 - k] = (edge1.m_range.m_lo + edge1.m_range.m_hi) / 2;
  ParamTols const tols(face, middle, eps);

  // On a closed surface the same line can have two constants one period apart. With period 1,
  // constants 0 and 1 give a delta of 1, which becomes 0; the second branch serves the reverse
  // order.
  double delta = edge2.m_constValue - edge1.m_constValue, period;
  if (face.getSurface()->isParamCyclic(k, &period)) {
    if (std::abs(delta - period) <= DOUBLE_EPS)
      delta -= period;
    else if (std::abs(delta + period) <= DOUBLE_EPS)
      delta += period;
  }
  Interval common;
  return std::abs(delta) < tols[k] && intersectTwoIntervals(edge1.m_range, edge2.m_range, tols[1 - k], &common) &&
         common.m_hi - common.m_lo > tols[1 - k];
}

static Err findSharedEnds(IsoEdge const& edge1, IsoEdge const& edge2, Face const& face, double eps,
                          Arr<EdgeIntPnt>* crossings) {
  if (edge1.m_edge->numPnts() < 2 || edge2.m_edge->numPnts() < 2) {
    return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
  }
  for (int end1 : {0, 1}) {
    EdgePnt const& pnt1 = end1 ? edge1.m_edge->m_last : edge1.m_edge->m_first;
    for (int end2 : {0, 1}) {
      EdgePnt const& pnt2 = end2 ? edge2.m_edge->m_last : edge2.m_edge->m_first;
      XYZ xyz1, xyz2;
      // Ends are compared in space, each through the parameters on its own edge's side, so ends
      // that meet across a seam match although their parameters differ.
      face.getSurface()->evaluate(pnt1[edge1.m_side], xyz1);
      face.getSurface()->evaluate(pnt2[edge2.m_side], xyz2);
      if (vecDist(xyz1, xyz2) >= eps) continue;
      // The search goes on after a match, since two edges can share both ends and then give two
      // crossings.
      EdgeIntPnt& crossing = crossings->extend();
      if (edge1.makePnt(end1, pnt1, &crossing.m_pnts[0]) || edge2.makePnt(end2, pnt2, &crossing.m_pnts[1])) {
        return ERR_FAILURE;
      }
    }
  }
  return ERR_SUCCESS;
}

static Err findCrossing(IsoEdge const& edge1, IsoEdge const& edge2, Face const& face, double eps,
                        Arr<EdgeIntPnt>* crossings) {
  // The constant indices must differ here, or one component of uv would stay unset.
  UV uv;
  uv[edge1.m_constIdx] = edge1.m_constValue;
  uv[edge2.m_constIdx] = edge2.m_constValue;
  ParamTols const tols(face, uv, eps);
  for (IsoEdge const* edge : {&edge1, &edge2}) {
    int const i = 1 - edge->m_constIdx;
    // Each edge's varying parameter is the other's constant. If edge 1 has u = 2 with v from 0 to
    // 1, edge 2 has v = 1.2 and the tolerance is 0.1, then 1.2 >= 1.1 and there is no crossing,
    // which is still a success.
    if (uv[i] <= edge->m_range.m_lo - tols[i] || uv[i] >= edge->m_range.m_hi + tols[i]) return ERR_SUCCESS;
  }

  EdgeIntPnt crossing;
  double params[2];
  if (edge1.findParam(edge2.m_constValue, &params[0]) || edge2.findParam(edge1.m_constValue, &params[1])) {
    return ERR_FAILURE;
  }
  // Both sides start with the same uv because the face may be side 0 of one edge and side 1 of the
  // other.
  EdgePnt const pnt(uv, uv);
  bool const isComplete =
      !edge1.makePnt(params[0], pnt, &crossing.m_pnts[0]) && !edge2.makePnt(params[1], pnt, &crossing.m_pnts[1]);
  crossings->append(crossing);
  return isComplete ? ERR_SUCCESS : ERR_FAILURE;
}

Err intersectIsoparametricEdges(Edge const* edge1, int constParamIdx1, double constValue1, double const* range1,
                                bool linearParam1, Edge const* edge2, int constParamIdx2, double constValue2,
                                double const* range2, bool linearParam2, Face const* face, TessEpsCntrl const& tols,
                                Arr<EdgeIntPnt>* crossings, Arr<EdgeOverlap>* overlaps) {
  // Clearing comes before the checks, so a call with bad input leaves no old results behind.
  if (crossings) crossings->clear();
  if (overlaps) overlaps->clear();
  if (!face || !edge1 || !edge2 || !range1 || !range2 || !isIndex(constParamIdx1) || !isIndex(constParamIdx2) ||
      (!crossings && !overlaps)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectIsoparametricEdges.");
  }
  // A range given as 5 to 2 is stored as 2 to 5 with m_runsDown set. The edges must have passed
  // the null check by now, as getSide is called on them.
  auto const describe = [&](Edge const* edge, int constIdx, double constValue, double const* range, bool isLinear) {
    Interval const ordered(std::min(range[0], range[1]), std::max(range[0], range[1]));
    return IsoEdge{edge, edge->getSide(face), constIdx, constValue, ordered, range[1] < range[0], isLinear};
  };
  IsoEdge const first = describe(edge1, constParamIdx1, constValue1, range1, linearParam1);
  IsoEdge const second = describe(edge2, constParamIdx2, constValue2, range2, linearParam2);
  for (IsoEdge const* edge : {&first, &second}) {
    if (edge->m_range.m_hi - edge->m_range.m_lo <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate input edge.");
  }
  // The sides index the parameter pairs of edge points later on, so a negative one has to stop
  // here.
  if (first.m_side < 0 || second.m_side < 0) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "An input edge does not lie on the input face.");
  }
  if (!face->getSurface()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");

  double const eps = tols.getVertexEps();
  if (constParamIdx1 != constParamIdx2) {
    return crossings ? findCrossing(first, second, *face, eps, crossings) : ERR_SUCCESS;
  }
  if (shareStretch(first, second, *face, eps)) {
    // Without an overlap list this is a plain success with no crossings, so such a caller is not
    // told that the edges coincide.
    return overlaps && findEdgeOverlaps(edge1, edge2, eps, overlaps) ? ERR_FAILURE : ERR_SUCCESS;
  }
  return crossings ? findSharedEnds(first, second, *face, eps, crossings) : ERR_SUCCESS;
}
