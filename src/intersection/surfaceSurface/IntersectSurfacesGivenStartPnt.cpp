#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/UVContinuation.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "intersection/surfaceSurface/IntersectSurfacesNumeric.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The part of a surface that the curve must not leave.
struct TraceBounds {
  bool areChecked = false;
  Envelope envelope;
  double tol = DOUBLE_EPS;  // a tenth of the envelope's smaller side

  Err enter(Surface const& surface, double const* start) {
    double sides[2];
    if (surface.getEnvelope(&envelope)) return ERR_SUCCESS;
    areChecked = true;
    (void)envelope.getDimensions(sides);
    tol = std::max(std::min(sides[0], sides[1]) / 10, DOUBLE_EPS);
    if (envelope.inflate(1.01)) return A_FAIL(ERR_FAILURE, 5, "Cannot inflate surface envelope.");
    if (envelope.pntInside(start, DOUBLE_EPS)) return ERR_SUCCESS;
    if (!envelope.pntInside(start, tol))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Start point is far outside the surface envelope(s).");
    A_WARN(5, "Start point is slightly outside the surface envelope(s); proceeding with intersection.");
    return ERR_SUCCESS;
  }
  bool hold(double const* uv) const { return !areChecked || envelope.pntInside(uv, tol); }
};

class ExactTracer {
 public:
  ExactTracer(Surface const& s1, Surface const& s2, EdgePntVec const& start, Arr<EdgePntVec> const& ends,
              Arr<bool> const* activeEnds, bool ignoreEndDirs, TessEpsCntrl const& tol)
      : m_surfaces{&s1, &s2},
        m_start(start),
        m_ends(ends),
        m_activeEnds(activeEnds),
        m_ignoreEndDirs(ignoreEndDirs),
        m_tol(tol),
        m_vertexTol(tol.getVertexEps()) {}

  // No curve: the surfaces have no exact one, or none of them leads from the start to an end.
  Err findCurve() {
    OwnerArr<GCurve> curves;
    if (Err const err = findCandidates(&curves)) return err;
    if (curves.empty()) return ERR_SUCCESS;
    if (evaluate(m_start, m_startPnt, m_startDir)) return ERR_SINGULAR;
    for (int i = 0; i < curves.size(); ++i) {
      Err const err = tryCurve(&curves.slot(i));
      if (err && !m_curve) return err;  // else the curve found before stands
    }
    return ERR_SUCCESS;
  }
  GCurve const* getCurve() const { return m_curve.get(); }
  int getEnd() const { return m_end; }

  Err trace(TraceBounds const (&bounds)[2], Arr<EdgePnt>* pnts) const {
    Arr<double[3]> places;
    TessellationTols const tols(m_tol.getTessTol(), 0, m_tol.getTessAngleTol());
    if (tessellateCurve(m_curve.get(), tols, nullptr, &places)) return ERR_FAILURE;
    int const last = places.size() - 1;
    pnts->reserve(last + 1);
    pnts->append(m_start.m_pnt);
    for (int i = 1; i <= last; ++i) {
      EdgePnt pnt = m_ends[m_end].m_pnt;
      for (int k = 0; k < 2; ++k) {
        double const* const before = pnts->back()[k];
        double dist = 0;
        if (i == last)
          continueUVFrom(before, *m_surfaces[k], pnt[k]);
        else if (projectPntBeside(before, *m_surfaces[k], places[i], m_vertexTol, pnt[k], &dist))
          return A_FAIL(ERR_FAILURE, 5,
                        "projectPntToSurf failed for an analytical surface an an interior intersection point.");
        if (!bounds[k].hold(pnt[k]))
          return A_FAIL(ERR_FAILURE, 5,
                        "Intersection curve moved far outside envelope: aborting surface intersection.");
      }
      pnts->append(pnt);
    }
    return ERR_SUCCESS;
  }

 private:
  // On coincident planes any line is common.
  Err findCandidates(OwnerArr<GCurve>* curves) const {
    bool const arePlanes =
        m_surfaces[0]->surfaceType() == SURF_TYPE_PLANE && m_surfaces[1]->surfaceType() == SURF_TYPE_PLANE;
    if (arePlanes && surfacesAreCoincident(m_surfaces[0], m_surfaces[1], nullptr, nullptr, nullptr, nullptr, &m_tol)) {
      A_WARN(5, "Using a hack that should be removed.");
      double pnt[3], dir[3];
      if (evaluate(m_start, pnt, dir)) return ERR_SINGULAR;
      curves->append(new GLine(false, pnt, dir));
    } else if (!m_ends.empty() && intersectSurfaces(m_surfaces[0], m_surfaces[1], curves, true)) {
      curves->clear();
    }
    return ERR_SUCCESS;
  }

  // The point and its unit direction on the first surface.
  Err evaluate(EdgePntVec const& pntVec, double* pnt, double* dir) const {
    double D1[2][3];
    m_surfaces[0]->evaluate(pntVec.m_pnt[0], pnt, D1);
    vecLinCom(pntVec.m_dir[0][0], D1[0], pntVec.m_dir[0][1], D1[1], dir);
    return vecUnit(dir);
  }

  // Whether a point lies on the curve, and where.
  Err locate(GCurve const& curve, double const* pnt, double* t, bool* isOn) const {
    double dist = UNSET_DOUBLE;
    Err const err = curve.invertPoint(pnt, t, &dist);
    *isOn = dist <= m_vertexTol;
    return err;
  }

  // Keeps the curve, from the start to the first end on it, if there is one. Several may cross at the start, as the two lines
  // at the apex of a cone: then the one that leaves it in the right direction.
  Err tryCurve(Owner<GCurve>* curve) {
    double start = 0, tangent[3], period = 0, end = UNSET_DOUBLE;
    bool isOn = false;
    if (locate(**curve, m_startPnt, &start, &isOn)) return ERR_FAILURE;
    if (!isOn) return ERR_SUCCESS;
    (*curve)->evaluate(false, start, nullptr, tangent);
    double const alignment = std::abs(vecDot(tangent, m_startDir)) / vecLength(tangent);
    if (m_curve && alignment <= m_alignment + DOUBLE_EPS) return ERR_SUCCESS;
    if (vecDot(tangent, m_startDir) < 0) {
      TrfParam oldToNew;
      (*curve)->flip(&oldToNew);
      start = oldToNew.transformPoint(start);
    }
    // Along a very large curve the parameter hardly changes from the start to the end.
    double const leastStep = DOUBLE_EPS / std::max(vecLength(tangent), 1.0);
    (*curve)->isParamCyclic(&period);
    int endIdx = -1;
    for (int i = 0; i < m_ends.size(); ++i) {
      double pnt[3], dir[3], t = 0;
      if (m_activeEnds && !(*m_activeEnds)[i]) continue;
      bool const isSingular = evaluate(m_ends[i], pnt, dir);
      if (vecDist(pnt, m_startPnt) < m_vertexTol) continue;
      if (locate(**curve, pnt, &t, &isOn)) return ERR_FAILURE;
      if (!isOn) continue;
      if (period > 0) t = putInRange(t, start + period / 2, period);
      if (t <= start + leastStep || t >= end) continue;
      if (!m_ignoreEndDirs) {
        if (isSingular) return ERR_SINGULAR;
        (*curve)->evaluate(false, t, nullptr, tangent);
        if (vecsAreParallel(dir, tangent) != -1) continue;
      }
      end = t;
      endIdx = i;
    }
    if (endIdx < 0) return ERR_SUCCESS;
    (*curve)->boundCurve(start, end);
    m_end = endIdx;
    m_alignment = alignment;
    m_curve = std::move(*curve);
    return ERR_SUCCESS;
  }

  Surface const* m_surfaces[2];
  EdgePntVec const& m_start;
  Arr<EdgePntVec> const& m_ends;
  Arr<bool> const* m_activeEnds;
  bool m_ignoreEndDirs;
  TessEpsCntrl const& m_tol;
  double m_vertexTol;
  double m_startPnt[3], m_startDir[3];
  Owner<GCurve> m_curve;
  double m_alignment = 0;
  int m_end = -1;
};

}

Err intersectSurfacesGivenStartPnt(Surface const* pSurf1, Surface const* pSurf2, EdgePntVec const& startPnt,
                                   Arr<EdgePntVec> const& candidateEndPnts, Arr<bool> const* pActiveEndPnts,
                                   bool bIgnoreEndPntDirs, bool bCheckEnvelope1, bool bCheckEnvelope2,
                                   TessEpsCntrl const& tessEps, Arr<EdgePnt>* pIntPnts, int* pEndPntIdx, bool* pIsArc,
                                   bool* pStoppedAtATangencyPoint, EdgePnt* pTangencyEP, double* pTangencyVec) {
  if (pIntPnts) pIntPnts->clear();
  if (pEndPntIdx) *pEndPntIdx = -1;
  if (pIsArc) *pIsArc = false;
  if (pStoppedAtATangencyPoint) *pStoppedAtATangencyPoint = false;
  if (pTangencyEP) *pTangencyEP = EdgePnt();
  if (pTangencyVec) vecZero(pTangencyVec);
  char const invalid[] = "Invalid input for intersectSurfacesGivenStartPnt.";
  if (!pSurf1 || !pSurf2 || !pIntPnts) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "%s", invalid);
  if (!pStoppedAtATangencyPoint && (pTangencyEP || pTangencyVec))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input: pStoppedAtATangencyPoint is null but pTangencyEP is not null.");
  bool const arePlanes = pSurf1->surfaceType() == SURF_TYPE_PLANE && pSurf2->surfaceType() == SURF_TYPE_PLANE;
  if ((candidateEndPnts.empty() && arePlanes) || (pActiveEndPnts && pActiveEndPnts->size() != candidateEndPnts.size()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "%s", invalid);
  if (!pStoppedAtATangencyPoint && candidateEndPnts.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No candidate end points for intersectSurfacesGivenStartPnt.");
  if (!pStoppedAtATangencyPoint && pActiveEndPnts && pActiveEndPnts->find(true) < 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No active candidate end points for intersectSurfacesGivenStartPnt.");

  TraceBounds bounds[2];
  if (bCheckEnvelope1)
    if (Err const err = bounds[0].enter(*pSurf1, startPnt.m_pnt[0])) return err;
  if (bCheckEnvelope2)
    if (Err const err = bounds[1].enter(*pSurf2, startPnt.m_pnt[1])) return err;
  double P1[3], P2[3];
  pSurf1->evaluate(startPnt.m_pnt[0], P1);
  pSurf2->evaluate(startPnt.m_pnt[1], P2);
  if (vecDist(P1, P2) > tessEps.getVertexEps()) return ERR_BAD_ARGUMENTS;

  ExactTracer tracer(*pSurf1, *pSurf2, startPnt, candidateEndPnts, pActiveEndPnts, bIgnoreEndPntDirs, tessEps);
  if (Err const err = tracer.findCurve()) return err;
  if (GCurve const* curve = tracer.getCurve()) {
    if (pEndPntIdx) *pEndPntIdx = tracer.getEnd();
    if (tracer.trace(bounds, pIntPnts)) return ERR_FAILURE;
    if (pIsArc) *pIsArc = curve->curveType() == GCT_ARC;
    return ERR_SUCCESS;
  }
  return intersectSurfacesNumeric(pSurf1, pSurf2, startPnt, candidateEndPnts, pActiveEndPnts, bIgnoreEndPntDirs,
                                  bounds[0].areChecked, bounds[1].areChecked, tessEps, pIntPnts, pEndPntIdx, pIsArc,
                                  pStoppedAtATangencyPoint, pTangencyEP, pTangencyVec)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
