// The stored points of edges. A point given on one face finds its place on the other by projection.

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Edge";

static bool isFailure(Err err) { return err != ERR_SUCCESS && err != ERR_SINGULAR; }

static Err combine(Err first, Err second) {
  if (isFailure(first) || isFailure(second)) return ERR_FAILURE;
  return first ? first : second;
}

namespace {

// Finds the place of a new point on the face of one side, so that the edge goes on from its last point there.
class PlaceOnFace {
 public:
  // last: the (u, v) from which the edge goes on; null when there is none.
  PlaceOnFace(Face const& face, Surface const& surface, double const* last)
      : m_face(face), m_surface(surface), m_last(last) {}

  // ERR_SINGULAR: found, but others would do as well.
  Err find(double const* xyz, UV* uv) const {
    Err const err = project(xyz, uv);
    if (isFailure(err)) return A_FAIL(ERR_FAILURE, 5, "Error adding EdgePnt to edge.");
    return goOnFromLast(err, uv);
  }

  // Chooses among the names of the point that a projection found. The result is that of the projection, but for a pole
  // that goes on from the last point.
  Err goOnFromLast(Err err, UV* uv) const {
    // A surface of revolution answers at its poles as everywhere else.
    if (m_surface.surfaceType() == SURF_TYPE_SURFREV && m_surface.isSingularPoint(*uv)) err = ERR_SINGULAR;
    if (err == ERR_SINGULAR && keepFreeCoordinate(uv)) err = ERR_SUCCESS;
    adjustPeriods(uv);
    return err;
  }

  Err project(double const* xyz, UV* uv) const {
    if (m_last) {
      double dist = 0;
      Err const err = m_surface.projectPntToSurfwGuess(xyz, *uv, &dist, m_last);
      if (!isFailure(err) && dist <= TessEpsCntrl(0).getVertexEps()) return err;
    }
    return m_surface.projectPntToSurf(xyz, *uv);
  }

 private:
  // At a pole one coordinate is free: it stays what it was, if that names the same pole.
  bool keepFreeCoordinate(UV* uv) const {
    if (!m_last) return false;
    for (UV const& candidate : {UV(m_last[0], uv->v), UV(uv->u, m_last[1])}) {
      if (!sameSingularPoint(&m_surface, candidate, *uv, DOUBLE_EPS)) continue;
      *uv = candidate;
      return true;
    }
    return false;
  }

  void adjustPeriods(UV* uv) const {
    for (int i : {0, 1}) {
      double period = 0;
      if (!m_surface.isParamCyclic(i, &period)) continue;
      bool ambiguous = false;
      if (m_last) {
        (*uv)[i] = putInRange((*uv)[i], m_last[i], period, nullptr, &ambiguous);
        if (ambiguous) {
          A_WARN(5, "Ambiguous adjustment of a periodic coordinate in Edge::addEdgePnt, based on neighboring uv.");
        }
        continue;
      }
      Envelope envelope;
      if (m_face.getEnvelope(&envelope)) continue;
      (*uv)[i] = putInRange((*uv)[i], (envelope[0][i] + envelope[1][i]) * 0.5, period, nullptr, &ambiguous);
      if (ambiguous) {
        A_WARN(5, "Ambiguous adjustment of a periodic coordinate in Edge::addEdgePnt, based on face envelope.");
      }
    }
  }

  Face const& m_face;
  Surface const& m_surface;
  double const* m_last;
};

}

bool Edge::isLinked() const {
  for (int side : {0, 1}) {
    if (m_face[side] && (next(m_face[side]) || prev(m_face[side]))) return true;
  }
  return false;
}

void Edge::removePnts() {
  notifyWatcherBeforeChange();
  m_edgeFlags &= ~(EF_FIRST | EF_LAST | EF_ARC);
  m_pnts.clear();
}

Err Edge::addEdgePnt(EdgePnt const& pnt, bool updateEnvelopes, bool skipConsistencyCheck) {
  if (!skipConsistencyCheck && updateEnvelopes != isLinked()) A_WARN(5, "Envelope updating may be inconsistent.");
  notifyWatcherBeforeChange();
  if (!(m_edgeFlags & EF_FIRST)) {
    m_first = pnt;
    m_edgeFlags |= EF_FIRST;
  } else {
    if (m_edgeFlags & EF_LAST) m_pnts.append(m_last);
    m_last = pnt;
    m_edgeFlags |= EF_LAST;
  }
  m_edgeFlags &= ~EF_ARC;
  if (updateEnvelopes) updateLoopAndFaceEnvelopes(/*wholeEdge=*/false);
  return ERR_SUCCESS;
}

Err Edge::addEdgePnt(int side, double const* uv, bool updateEnvelopes, bool, bool startFresh) {
  if ((side != 0 && side != 1) || !uv) return A_FAIL(ERR_FAILURE, 5, "Invalid input for Edge::addEdgePnt.");
  m_edgeFlags &= ~EF_ARC;
  EdgePnt pnt;
  pnt.set(side, uv);
  Err err = ERR_SUCCESS;
  int const otherSide = 1 - side;
  if (Face const* const other = getFace(otherSide)) {
    Surface const* const surface = other->getSurface();
    if (!surface || !m_face[side]) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
    XYZ xyz;
    getFace(side)->evaluate(uv, xyz);
    int const n = numPnts();
    UV place;
    err = PlaceOnFace(*other, *surface, startFresh || n == 0 ? nullptr : getPnt(n - 1)[otherSide]).find(xyz, &place);
    if (isFailure(err)) return err;
    pnt.set(otherSide, place);
  }
  (void)addEdgePnt(pnt, updateEnvelopes, /*skipConsistencyCheck=*/true);
  return err;
}

Err Edge::addEdgePnt(double const* xyz, bool updateEnvelopes, bool ignored) {
  if (!xyz) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::addEdgePnt.");
  Surface const* const surface = m_face[0] ? getFace(0)->getSurface() : nullptr;
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null face or surface.");
  int const n = numPnts();
  PlaceOnFace const place(*getFace(0), *surface, n == 0 ? nullptr : getPnt(n - 1)[0]);
  UV uv;
  Err projected = place.project(xyz, &uv);
  if (isFailure(projected)) return A_FAIL(ERR_FAILURE, 8, "projectPntToSurf failed in Edge::addEdgePnt.");
  if (n > 0) projected = place.goOnFromLast(projected, &uv);
  Err const added = addEdgePnt(0, uv, updateEnvelopes, ignored, /*startFresh=*/false);
  return added ? added : projected;
}

Err Edge::add2EdgePnts(int side, double const* uv1, double const* uv2, bool updateEnvelopes) {
  Err const first = addEdgePnt(side, uv1, updateEnvelopes, /*ignored=*/true, /*startFresh=*/false);
  return combine(first, addEdgePnt(side, uv2, updateEnvelopes, /*ignored=*/true, /*startFresh=*/false));
}

Err Edge::add2EdgePnts(double const* xyz1, double const* xyz2, bool updateEnvelopes) {
  Err const first = addEdgePnt(xyz1, updateEnvelopes, /*ignored=*/true);
  return combine(first, addEdgePnt(xyz2, updateEnvelopes, /*ignored=*/true));
}

void Edge::setEdgePnts(Arr<EdgePnt> const& pnts, bool updateEnvelopes) {
  int const n = pnts.size();
  if (n < 2) return A_WARN(8, "Invalid input for Edge::setEdgePnts; function needs error return.");
  notifyWatcherBeforeChange();
  m_first = pnts[0];
  m_last = pnts[n - 1];
  m_pnts.resize(n - 2);
  std::copy_n(pnts.begin() + 1, n - 2, m_pnts.begin());
  m_edgeFlags = (m_edgeFlags | EF_FIRST | EF_LAST) & ~EF_ARC;
  if (updateEnvelopes) updateLoopAndFaceEnvelopes(/*wholeEdge=*/true);
}

Err Edge::computeEdgePoints(int side, Arr<double[2]>& uvs, bool updateEnvelopes) {
  removePnts();
  for (double const* uv : uvs) {
    if (isFailure(addEdgePnt(side, uv, /*updateEnvelopes=*/false, /*ignored=*/true, /*startFresh=*/false))) {
      return ERR_FAILURE;
    }
  }
  if (updateEnvelopes) updateLoopAndFaceEnvelopes(/*wholeEdge=*/true);
  return ERR_SUCCESS;
}

Err Edge::setEdgePntsByIntersectingFaces(TessEpsCntrl const& tol, EdgePnt const& start, EdgePnt const& end, UV* hints,
                                         bool updateEnvelopes) {
  Surface const* surfaces[2];
  for (int side : {0, 1}) {
    surfaces[side] = m_face[side] ? getFace(side)->getSurface() : nullptr;
    if (!surfaces[side]) return ERR_BAD_ARGUMENTS;
  }
  double dirs[2][2] = {};
  if (hints) {
    for (int side : {0, 1}) std::copy_n(&hints[side][0], 2, dirs[side]);
  }
  Arr<EdgePnt> pnts;
  bool isArc = false;
  if (intersectSurfacesBetweenPoints(surfaces[0], surfaces[1], start, hints ? dirs : nullptr, end, tol, &pnts,
                                     &isArc)) {
    return ERR_FAILURE;
  }
  setEdgePnts(pnts, updateEnvelopes);
  if (isArc) m_edgeFlags |= EF_ARC;
  return ERR_SUCCESS;
}

Err Edge::recomputePntsForTrf(int side, TrfUV const& trf) {
  if (side != 0 && side != 1) return ERR_BAD_ARGUMENTS;
  for (int i = 0, n = numPnts(); i < n; ++i) {
    notifyWatcherBeforeChange();
    if (Err const err = trf.transformPoint(getPnt(i)[side])) return err;
  }
  return ERR_SUCCESS;
}

Err Edge::refineTessellationForScaling(double scale) {
  if (scale <= DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  int const n = numPnts();
  if (scale <= 1.000000001 || n <= 2) return ERR_SUCCESS;
  // A chord of half the length leaves a quarter of the distance to the curve.
  int const numNeeded = std::max(static_cast<int>(std::ceil((n - 1) * guardedSqrt(scale))) + 1, n);
  Owner<GCurve> const refinementCurve = getRefinementCurveForEdge(this);
  Arr<EdgePnt> pnts(numNeeded);
  double t = 0;
  for (EdgePnt& pnt : pnts) {
    if (evalRefinedEdgePoint(this, t, &pnt, refinementCurve.get(), /*refineParam=*/true)) {
      return A_FAIL(ERR_FAILURE, 5, "evalRefinedEdgePoint failed.");
    }
    t += 1.0 / (numNeeded - 1);
  }
  uint8_t const arcFlag = m_edgeFlags & EF_ARC;
  setEdgePnts(pnts, /*updateEnvelopes=*/false);
  m_edgeFlags |= arcFlag;
  return ERR_SUCCESS;
}

Err Edge::movePntsToFace(int side, Face const* oldFace) {
  if (m_face[1 - side]) return recomputePntsForFace(side, /*reverseParam=*/false, /*curve=*/nullptr);
  Face const& face = *getFace(side);
  Surface const& surface = *face.getSurface();
  int const n = numPnts();
  Arr<double[2]> uvs;
  for (int i = 0; i < n; ++i) {
    XYZ xyz;
    oldFace->evaluate(getPnt(i)[side], xyz);
    UV uv;
    Err const err = i == 0 ? surface.projectPntToSurf(xyz, uv)
                           : surface.projectPntToSurfwGuess(xyz, uv, /*dist=*/nullptr, uvs[i - 1]);
    if (isFailure(err)) return ERR_FAILURE;
    // Not every surface heeds the guess.
    if (i > 0) (void)PlaceOnFace(face, surface, uvs[i - 1]).goOnFromLast(err, &uv);
    uvs.append(uv);
  }
  if (n > 1 && surface.isSingularPoint(uvs[0])) {
    UV start(uvs[0]);
    (void)PlaceOnFace(face, surface, uvs[1]).goOnFromLast(ERR_SINGULAR, &start);
    std::copy_n(&start.u, 2, uvs[0]);
  }
  return computeEdgePoints(side, uvs, /*updateEnvelopes=*/false);
}

void Edge::getEndUV(int side, int end, double* uv) const {
  // One point is both ends. Without any the answer is (0, 0), which m_first holds then.
  bool const isLast = runsWithLoop(side) == (end == 1) && (m_edgeFlags & EF_LAST);
  std::copy_n((isLast ? m_last : m_first)[side], 2, uv);
}
