// The points of an edge on a face that has got another surface or other parameters. The other side keeps its own and
// gives them.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

namespace {

// Projects the points of an edge one by one. At a pole the point in space leaves a coordinate open, which the ends of the
// edge take from the direction in which it leaves there, or from the isoline that it follows.
class PntsForFace {
 public:
  PntsForFace(Edge& edge, int side) : m_edge(edge), m_side(side), m_fixedSide(1 - side), m_numPnts(edge.numPnts()) {
    m_fixedUVs.reserve(m_numPnts);
    for (int i = 0; i < m_numPnts; ++i) m_fixedUVs.append(UV(edge.getPnt(i)[m_fixedSide]));
    for (int i : {0, 1}) m_surfaces[i] = edge.getFace(i)->getSurface();
  }

  // Leaves an edge with part of its points when it fails.
  Err compute(SurfParamSpaceCurve const* curve) {
    m_edge.m_pnts.clear();
    m_edge.m_edgeFlags &= ~(EF_FIRST | EF_LAST);
    for (int i = 0; i < m_numPnts; ++i) {
      bool const isEnd = i == 0 || i == m_numPnts - 1;
      Err const err = curve && isEnd ? addEndOfCurve(*curve, i) : project(i);
      if (err == ERR_SUCCESS) continue;
      if (err != ERR_SINGULAR) return ERR_FAILURE;
      if (isStraightCorner(m_edge.getPnt(i)[m_side])) continue;
      if (!isEnd) return A_FAIL(ERR_FAILURE, 5, "Unexpected: singularity at interior of edge.");
      if (Err const unplaced = placeByDirection(i)) return unplaced;
    }
    return m_isOpen[0] || m_isOpen[1] ? placeOnIsoline() : ERR_SUCCESS;
  }

 private:
  Err project(int i) {
    return m_edge.addEdgePnt(m_fixedSide, m_fixedUVs[i], /*updateEnvelopes=*/false, /*ignored=*/true,
                             /*startFresh=*/i == 1 && m_isOpen[0]);
  }

  // The curve runs with the loop of its face.
  Err addEndOfCurve(SurfParamSpaceCurve const& curve, int i) {
    double const t = i == 0 ? 0 : 1;
    UV uv;
    curve.evaluate(/*normalized=*/true, m_edge.runsWithLoop(m_side) ? t : 1 - t, &uv);
    EdgePnt pnt;
    pnt.set(m_side, uv);
    pnt.set(m_fixedSide, m_fixedUVs[i]);
    return m_edge.addEdgePnt(pnt, /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/true);
  }

  // A point where the derivatives are parallel, but no coordinate is free: two sides of the surface meet there in a straight
  // angle.
  bool isStraightCorner(double const* uv) const {
    double D1[2][3];
    m_surfaces[m_side]->evaluate(uv, /*P=*/nullptr, D1);
    return !vecIsNull(D1[0]) && !vecIsNull(D1[1]);
  }

  // For the end that was added last. It stays open where the surfaces tell no directions, as where they touch.
  Err placeByDirection(int i) {
    if (!m_surfaces[0] || !m_surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    EdgePnt& pnt = m_edge.getPnt(i);
    Arr<EdgePntVec> candidates;
    Arr<double[3]> dirs;
    Err const failure = findSurfIntDirs(m_surfaces[0], pnt[0], m_surfaces[1], pnt[1], &candidates, &dirs);
    if (failure || dirs.empty()) {
      if (!failure) A_WARN(5, "No surface intersection directions for recomputePntsOnFace.");
      m_isOpen[i == 0 ? 0 : 1] = true;
      return ERR_SUCCESS;
    }
    if (dirs.size() != candidates.size()) {
      return A_FAIL(ERR_SINGULAR, 5, "Inconsistent array sizes returned by findSurfIntDirs.");
    }
    int choice = 0;
    if (dirs.size() > 1) {
      if (Err const err = chooseAlongEdge(i, dirs, &choice)) return err;
    }
    pnt = candidates[choice].m_pnt;
    return ERR_SUCCESS;
  }

  Err chooseAlongEdge(int i, Arr<double[3]> const& dirs, int* choice) const {
    XYZ edgeDir;
    if (m_surfaces[m_fixedSide]->evaluateVec(m_fixedUVs[i], getFixedDir(i), edgeDir)) {
      return A_FAIL(ERR_SINGULAR, 5, "Unexpected: evaluateVec failed for a non-singular surface.");
    }
    if (edgeDir.isZero()) return A_FAIL(ERR_SINGULAR, 5, "Singular edge at singular point on surface.");
    double smallest = UNSET_DOUBLE;
    *choice = -1;
    for (int k = 0; k < dirs.size(); ++k) {
      double const angle = vecAngle(dirs[k], edgeDir);
      if (!(angle < smallest)) continue;
      smallest = angle;
      *choice = k;
    }
    return *choice < 0 ? A_FAIL(ERR_SINGULAR, 5, "Inconsistency in Edge::recomputePntsForFace.") : ERR_SUCCESS;
  }

  // The direction of the edge at an end on the side that stays, from up to three points there.
  UV getFixedDir(int i) const {
    if (m_numPnts == 2) return m_fixedUVs[1] - m_fixedUVs[0];
    GEdge nearEnd;
    nearEnd.m_face[m_fixedSide] = m_edge.m_face[m_fixedSide];
    nearEnd.m_pnts.resize(1);
    int const start = i == 0 ? 0 : m_numPnts - 3;
    nearEnd.m_first.set(m_fixedSide, m_fixedUVs[start]);
    nearEnd.m_pnts[0].set(m_fixedSide, m_fixedUVs[start + 1]);
    nearEnd.m_last.set(m_fixedSide, m_fixedUVs[start + 2]);
    nearEnd.m_edgeFlags = EF_FIRST | EF_LAST | m_arcFlag;
    EdgePnt dir;
    (void)nearEnd.evalUV(i == 0 ? 0 : 1, /*pnt=*/nullptr, &dir);  // there are points
    return UV(dir[m_fixedSide]);
  }

  // Gives the open ends the coordinate that the rest of the edge keeps.
  Err placeOnIsoline() {
    if (m_isOpen[0] && m_isOpen[1] && m_numPnts == 2) {
      return A_FAIL(ERR_SINGULAR, 5, "Unexpected: a line joins two singular points.");
    }
    int freeCoord = -1;
    if (Err const err = findFreeCoordinate(&freeCoord)) return err;
    int const reference = !m_isOpen[0] ? 0 : !m_isOpen[1] ? m_numPnts - 1 : m_numPnts / 2;
    double const value = m_edge.getPnt(reference)[m_side][freeCoord];
    if (m_numPnts > 3) {
      for (EdgePnt const& pnt : m_edge.m_pnts) {
        UV onIsoline(pnt[m_side]);
        onIsoline[freeCoord] = value;
        if (!areOnePlace(m_side, pnt[m_side], m_side, onIsoline)) return ERR_SINGULAR;
      }
    }
    for (int end : {0, 1}) {
      if (!m_isOpen[end]) continue;
      EdgePnt& pnt = getEnd(end);
      pnt[m_side][freeCoord] = value;
      if (!areOnePlace(0, pnt[0], 1, pnt[1])) return ERR_SINGULAR;
    }
    return ERR_SUCCESS;
  }

  bool areOnePlace(int side1, double const* uv1, int side2, double const* uv2) const {
    XYZ places[2];
    m_surfaces[side1]->evaluate(uv1, places[0]);
    m_surfaces[side2]->evaluate(uv2, places[1]);
    return vecDist(places[0], places[1]) <= TessEpsCntrl().getVertexEps();
  }

  // The coordinate that doesn't move the point: 0 for u, 1 for v.
  Err findFreeCoordinate(int* freeCoord) {
    for (int end : {0, 1}) {
      if (!m_isOpen[end]) continue;
      double D1[2][3];
      if (!m_surfaces[m_side]->isSingularPoint(getEnd(end)[m_side], D1)) {
        return A_FAIL(ERR_SINGULAR, 5, "Expected a singular point.");
      }
      bool const vanishes[2] = {vecLength(D1[0]) < DOUBLE_EPS, vecLength(D1[1]) < DOUBLE_EPS};
      int const free = vanishes[0] ? 0 : 1;
      if (vanishes[0] == vanishes[1] || (*freeCoord >= 0 && *freeCoord != free)) {
        return A_FAIL(ERR_SINGULAR, 5, "Unhandled type of singularity.");
      }
      *freeCoord = free;
    }
    return ERR_SUCCESS;
  }

  EdgePnt& getEnd(int end) { return end == 0 ? m_edge.m_first : m_edge.m_last; }

  Edge& m_edge;
  int const m_side, m_fixedSide, m_numPnts;
  uint8_t const m_arcFlag = m_edge.m_edgeFlags & EF_ARC;
  Arr<UV> m_fixedUVs;
  Surface const* m_surfaces[2];
  bool m_isOpen[2] = {false, false};  // start and end, while a pole leaves one of their coordinates open
};

}

Err Edge::recomputePntsForFace(int side, bool reverseParam, SurfParamSpaceCurve const* curve) {
  if ((side != 0 && side != 1) || !m_face[0] || !m_face[1]) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::recomputePntsForFace.");
  }
  if (numPnts() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Too few EdgePnts.");

  // This edge keeps its points until all new ones are known.
  Edge scratch(/*geom=*/nullptr, /*hist=*/nullptr, getFace(0), getFace(1), isFlipped(), is3DArc());
  scratch.m_edgeFlags = m_edgeFlags;
  scratch.m_first = m_first;
  scratch.m_last = m_last;
  scratch.m_pnts = m_pnts;
  if (reverseParam) (void)scratch.reverseParametrization();
  if (Err const err = PntsForFace(scratch, side).compute(curve)) return err;
  if (reverseParam) (void)scratch.reverseParametrization();
  notifyWatcherBeforeChange();
  m_first = scratch.m_first;
  m_last = scratch.m_last;
  m_pnts = std::move(scratch.m_pnts);
  return ERR_SUCCESS;
}
