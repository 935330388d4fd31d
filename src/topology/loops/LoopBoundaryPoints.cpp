/*
 * Decides how many points of an edge a coarser boundary takes, and helps the crossing checks to
 * place edge ends and choose a loop. The count, the choice of single points and the adjustment of
 * the increment depend on each other: getReducedEdgePntCount must give the number of points that
 * useEdgePnt accepts when the last one is kept.
 */
#include "topology/loops/LoopBoundaryPoints.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Edge";

int getReducedEdgePntCount(int numEPs, int bndPntIncr) {
  A_REQUIRE(numEPs >= 0 && (bndPntIncr >= 1 || bndPntIncr == BPI_VALUE_MEANING_USE_MIN_NUM_UVS), 0);
  if (bndPntIncr == BPI_VALUE_MEANING_USE_MIN_NUM_UVS) return numEPs == 2 ? 2 : 3;
  if (bndPntIncr == 1) return numEPs;
  // Points are counted from both ends, and a middle one is taken once if it falls on the
  // increment. For 9 points and an increment of 2 these are 0, 2, 4, 6 and 8: 2 * 1 + 2 + 1 = 5.
  bool const takesMiddle = numEPs % (2 * bndPntIncr) == 1;
  return 2 * ((numEPs / 2 - 1) / bndPntIncr) + 2 + (takesMiddle ? 1 : 0);
}

bool useEdgePnt(int idx, int numEPs, bool skipLastPnt, int bndPntIncr) {
  if (bndPntIncr == BPI_VALUE_MEANING_USE_MIN_NUM_UVS) {
    return A_FAIL(true, 5, "Invalid useEdgePnt call: bndPntIncr == BPI_VALUE_MEANING_USE_MIN_NUM_UVS.");
  }
  A_REQUIRE(idx >= 0 && idx < numEPs && bndPntIncr >= 1, false);
  if (idx == numEPs - 1) return !skipLastPnt;
  // Counting from the nearer end picks the same points whichever way the edge is run.
  return (idx <= numEPs / 2 - 1 ? idx : numEPs - 1 - idx) % bndPntIncr == 0;
}

// Faces that want all points of their boundary, or bend inwards, where a coarser boundary would leave the surface.
static bool needsAllPnts(Face const* face) {
  if (face->isFlagSet(GF_KEEP_BOUNDARY_POINTS)) return true;
  bool mayBeConcave = false;
  return betterTesselationOfConcaveSurfaces() && (face->mayHaveConcavities(&mayBeConcave) || mayBeConcave);
}

Err adjustBndPntIncrForEdge(Edge const* edge, int numEPs, double angleTol, int bndPntIncr, int* adjusted) {
  if (adjusted) *adjusted = bndPntIncr;
  // Two points cannot be thinned out, so this passes before the other arguments are checked.
  if (numEPs == 2) return ERR_SUCCESS;
  if (!edge || numEPs < 2 || bndPntIncr < 1 || angleTol <= DOUBLE_EPS || !adjusted) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for adjustBndPntIncrForEdge.");
  }
  Face const *const face0 = edge->getFace(0), *const face1 = edge->getFace(1);
  if (numEPs <= 4 * bndPntIncr || (face0 && needsAllPnts(face0)) || (face1 && needsAllPnts(face1))) {
    *adjusted = 1;
    return ERR_SUCCESS;
  }

  XYZ pnt, d1, d2;
  if (edge->evalxyz(0.5, pnt, d1, d2)) return ERR_FAILURE;
  double const speed = d1.length(), bend = d2.length();
  if (speed <= DOUBLE_EPS) {
    A_WARN(8, "Singular point at center of edge.");
    *adjusted = 1;
  } else if (bend > speed * angleTol) {
    double const step = 1.0 / (getReducedEdgePntCount(numEPs, bndPntIncr) - 1);
    // The turn over one step is about step * bend / speed. With 21 points and an increment of 4, 6
    // points remain and the step is 0.2: at speed 1, bend 1 and a tolerance of 0.1 all points are
    // kept, at bend 0.4 the increment stays.
    if (step > speed * angleTol / bend) *adjusted = 1;
  }
  return ERR_SUCCESS;
}

// Helpers of the checks for crossings

Err addPOEToArray(Face const* face, Edge const* edge, bool atStart, Arr<PntOnEdge>* pnts) {
  if (!face || !edge || !pnts) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for addPOEToArray");
  int const side = edge->getSide(face);
  A_REQUIRE(side >= 0, ERR_FAILURE);
  // atStart is meant along the loop, so an edge that runs against it starts at parameter 1.
  PntOnConstEdge pnt(edge, atStart == edgeRunsWithLoop(edge, side) ? 0 : 1, {});
  (void)edge->evalUV(pnt.m_edgeParam, &pnt.m_edgePnt);
  pnts->append(pnt);
  return ERR_SUCCESS;
}

Err getCheckIdx(EdgeLoop const* loop0, EdgeLoop const* loop1, int* idx) {
  if (idx) *idx = -1;
  if (!loop0 || !loop1 || !idx) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getCheckIdx.");
  if (loop0->isOpen() != loop1->isOpen()) {
    *idx = loop0->isOpen() ? 0 : 1;
    return ERR_SUCCESS;
  }
  ConstEdgeLoopIter it0(loop0), it1(loop1);
  // Stepping both together costs no more than the shorter loop. The longer one is chosen, the
  // first on a tie: 3 edges against 5 give 1.
  for (; !it0.isDone() && !it1.isDone(); it0.increment()) it1.increment();
  *idx = it0.isDone() && !it1.isDone() ? 1 : 0;
  return ERR_SUCCESS;
}
