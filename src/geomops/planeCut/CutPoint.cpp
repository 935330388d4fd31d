#include "geomops/planeCut/CutPoint.h"

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "GeomXSec";

// Pieces of edges

Edge* CutPoint::getEdge() const {
  if (!m_pEdge) {
    A_WARN(8,
           "It is a cut point for two consecutive edges in the cut plane. You shouldn't call this function in this "
           "case.");
  }
  return m_pEdge;
}

EdgePnt CutPoint::getEdgePnt() const {
  if (!m_pEdge) {
    A_WARN(5,
           "It is a cut point for two consecutive edges in the cut plane. Are you sure to call this function in this "
           "case?");
  }
  Edge const* const edge = m_pEdge ? m_pEdge : m_pEdgeInCutPlane;
  return edge->getPnt(m_end == 0 ? 0 : edge->numPnts() - 1);
}

int CutPoint::getSegEnd(Face const* face) const {
  if (m_pEdgeInCutPlane) return m_segEnd;
  int const side = m_pEdge->getSide(face);
  if (side < 0) return A_FAIL(-1, 8, "Why pFace is not the associated face of m_pEdge?");
  return edgeRunsWithLoop(m_pEdge, side) ? m_end : 1 - m_end;
}

void CutPoint::getUVOnFace(Face const* face, double* uv) const {
  uv[0] = uv[1] = 0;
  if (!getEdge()) return;
  EdgePnt const pnt = getEdgePnt();
  if (int const side = m_pEdge->getSide(face); side >= 0) {
    uv[0] = pnt[side][0];
    uv[1] = pnt[side][1];
    return;
  }
  int const side = m_pEdge->getFace(0) ? 0 : 1;
  Face const* const own = m_pEdge->getFace(side);
  if (!own) return A_WARN(8, "Edge has no faces.");
  XYZ xyz;
  own->evaluate(pnt[side], xyz);
  if (face->projectPntToSurf(xyz, uv) != ERR_SUCCESS) A_WARN(8, "projectPntToSurf failed.");
}

// Edges in the plane

Err CutPoint::getUVForEdgeInCutPlane(bool onCutFace, Face const* cutFace, double* uv, double* uvVec) const {
  for (double* out : {uv, uvVec})
    if (out) out[0] = out[1] = 0;
  if (!uv && !uvVec) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Expect uv or uvVec");
  if (!m_pEdgeInCutPlane || !m_pOldFace) {
    return A_FAIL(ERR_FAILURE, 8,
                  "You should not call this function if this cut point is not for an edge in the cut plane.");
  }
  int const side = m_pEdgeInCutPlane->getSide(m_pOldFace);
  if (side < 0) return A_FAIL(ERR_FAILURE, 8, "Why m_pOldFace is not on edge m_pEdgeInCutPlane");

  bool const runsWithLoop = edgeRunsWithLoop(m_pEdgeInCutPlane, side);
  bool const isFirstPnt = (m_end == 1) != runsWithLoop;
  int const numPnts = m_pEdgeInCutPlane->numPnts();
  if (!isFirstPnt && numPnts < 2)
    return A_FAIL(ERR_FAILURE, 8, "The number of edge points in m_pEdgeInCutPlane is less than 2.");
  EdgePnt const& pnt = m_pEdgeInCutPlane->getPnt(isFirstPnt ? 0 : numPnts - 1);

  XYZ dir;
  EdgePntVec refinedDirs;
  bool isRefined = false;
  if (m_pEdgeInCutPlane->evalRefinedDir(isFirstPnt ? 0 : 1, &pnt, side, dir, &refinedDirs, &isRefined) != ERR_SUCCESS)
    return A_FAIL(ERR_FAILURE, 5, "Failed to compute a refined direction for the edge in cut plane.");
  if (!isRefined) A_WARN(5, "The direction at the cut point for m_pEdgeInCutPlane is not refined.");

  UV uvOnTarget(pnt[side]), vec;
  Surface const* const oldSurface = m_pOldFace->getSurface();
  if (!onCutFace) {
    if (isRefined) {
      vec = UV(refinedDirs.m_dir[side]);
    } else if (uvVec && oldSurface->projectVec(uvOnTarget, dir, vec) != ERR_SUCCESS) {
      return A_FAIL(ERR_FAILURE, 5,
                    "Failed to compute the uv vec on the m_pOldFace in CutPoint::getUVForEdgeInCutPlane.");
    }
  } else {
    XYZ xyz;
    oldSurface->evaluate(pnt[side], xyz);
    if (cutFace->getSurface()->projectPntToSurf(xyz, uvOnTarget) != ERR_SUCCESS)
      return A_FAIL(ERR_FAILURE, 5, "Failed to project cut point onto cut plane.");
    if (uvVec && cutFace->getSurface()->projectVec(uvOnTarget, dir, vec) != ERR_SUCCESS) {
      return A_FAIL(ERR_FAILURE, 5,
                    "Failed to compute the uv vec of the cut plane in CutPoint::getUVForEdgeInCutPlane.");
    }
  }
  if (!runsWithLoop) vec = vec * -1;
  if (uv) std::copy_n(&uvOnTarget.u, 2, uv);
  if (uvVec) std::copy_n(&vec.u, 2, uvVec);
  return ERR_SUCCESS;
}
