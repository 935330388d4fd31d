#include "intersection/faceSurface/IntersectFaceWithSurface.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSurface/BoundaryContacts.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "intersection/faceSurface/FindBoundaryEPVs.h"
#include "intersection/faceSurface/QuickMatchSegmentEnds.h"
#include "intersection/faceSurface/TraceXSegs.h"
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/PntWithinState.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// The directions that lead from the boundary into the face; entry i of each array belongs to one.
struct DirectionsFromBoundary {
  Arr<Edge*> m_edges;
  Arr<double> m_edgeParams;
  Arr<EdgePnt> m_edgePnts;
  Arr<EdgePntVec> m_dirs;
  Arr<int> m_entryKinds;
  bool m_noDirection = false;

  PntOnEdge getPntOnEdge(int i) const { return PntOnEdge(m_edges[i], m_edgeParams[i], m_edgePnts[i]); }
};

Err findDirections(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                   IntersectFaceWithSurfaceOptions const* options, Arr<BoundaryContact>* contacts,
                   DirectionsFromBoundary* found) {
  Arr<double[2]> surfUVs;
  Arr<double[3]> pnts, spaceDirs;
  crs::Set<Edge const*> coincEdges;
  if (findBoundaryContacts(face, surface, tols, contacts, &coincEdges)) return ERR_FAILURE;
  for (BoundaryContact const& contact : *contacts) {
    found->m_edges.append(contact.place.m_pEdge);
    found->m_edgeParams.append(contact.place.m_edgeParam);
    found->m_edgePnts.append(contact.place.m_edgePnt);
    surfUVs.append(contact.surfUV);
    pnts.append(contact.pnt);
  }
  return findBoundaryEPVs(face, surface, tols, options, &found->m_edges, &found->m_edgeParams, &found->m_edgePnts,
                          &surfUVs, &pnts, coincEdges, &found->m_dirs, &spaceDirs, &found->m_entryKinds,
                          &found->m_noDirection, contacts);
}

// Pieces without points are left out: there the surfaces could not be intersected.
void makeXSegs(Surface const& faceSurface, Surface const& surface, TessEpsCntrl const& tols, Arr<XSegEnds> const& pairs,
               DirectionsFromBoundary const& from, Arr<FaceSurfXSeg>* xSegs) {
  bool const arePlanes = faceSurface.surfaceType() == SURF_TYPE_PLANE && surface.surfaceType() == SURF_TYPE_PLANE;
  for (XSegEnds const& ends : pairs) {
    FaceSurfXSeg xSeg;
    EdgePntVec const &start = from.m_dirs[ends.m_start], &end = from.m_dirs[ends.m_end];
    if (arePlanes) {
      xSeg.m_edgePnts.append(start.m_pnt);
      xSeg.m_edgePnts.append(end.m_pnt);
    } else if (intersectSurfacesBetweenPoints(&faceSurface, &surface, start.m_pnt, start.m_dir.m_uv, end.m_pnt, tols,
                                              &xSeg.m_edgePnts, &xSeg.m_is3DArc) ||
               xSeg.m_edgePnts.empty()) {
      continue;
    }
    xSeg.m_pntsOnEdge[0] = from.getPntOnEdge(ends.m_start);
    xSeg.m_pntsOnEdge[1] = from.getPntOnEdge(ends.m_end);
    xSeg.m_bOriented = true;
    xSegs->append(std::move(xSeg));
  }
}

// Whether the face bends away from the surface to both sides of a piece at a point of it, and doesn't reach through the surface
// there by more than the tolerance.
bool touchesAt(UV const& uv, UV const& alongPiece, Face const& face, Surface const& surface, double tol) {
  constexpr double LONGEST_STEP = 0.01;
  XYZ chord, normal, dir;
  UV across;
  if (face.getSurface()->evaluateVec(uv, alongPiece, chord)) return false;
  face.evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (vecCrossUnit(normal, chord, dir) || face.getSurface()->projectVec(uv, dir, across)) return false;
  // Short pieces may lie beside an apex, round which the face bends sharply.
  double const step = std::min(LONGEST_STEP, 0.1 * chord.length());
  double heights[3];
  for (int i : {0, 1, 2}) {
    XYZ pnt;
    double foot[2];
    PntWithinState side;
    face.evaluate(uv + across * ((i - 1) * step), pnt);
    if (surface.getPointPositionWithRespectToSurface(pnt, &side) || surface.projectPntToSurf(pnt, foot, &heights[i]))
      return false;
    if (side == PNT_INSIDE) heights[i] = -heights[i];
  }
  // The piece may lie beside the line of contact. How far the face reaches through there tells the parabola of the heights.
  double const slope = heights[2] - heights[0], bend = heights[0] - 2 * heights[1] + heights[2];
  return slope * slope <= 8 * std::abs(bend) * tol;
}

// Not at the ends, as the piece may begin at an apex.
bool touchesAllAlong(FaceSurfXSeg const& xSeg, Face const& face, Surface const& surface, double tol) {
  Arr<EdgePnt> const& pnts = xSeg.m_edgePnts;
  int const last = pnts.size() - 1;
  auto const touches = [&](UV const& uv, int before, int after) {
    return touchesAt(uv, UV(pnts[after][0]) - UV(pnts[before][0]), face, surface, tol);
  };
  if (last == 1) return touches((UV(pnts.front()[0]) + UV(pnts.back()[0])) * 0.5, 0, 1);
  auto const touchesPnt = [&](int i) { return touches(pnts[i][0], i - 1, i + 1); };
  return last > 1 && touchesPnt(last / 2) && touchesPnt(1) && touchesPnt(last - 1);
}

bool isTangential(FaceSurfXSeg const& xSeg, Face const& face, Surface const& surface) {
  int const n = xSeg.m_edgePnts.size();
  if (n == 0) return true;
  for (int const i : {0, n - 1, n / 2}) {
    XYZ faceNormal, surfaceNormal;
    face.evaluate(xSeg.m_edgePnts[i][0], nullptr, nullptr, nullptr, faceNormal);
    surface.evaluate(xSeg.m_edgePnts[i][1], nullptr, nullptr, nullptr, surfaceNormal);
    if (!vecsAreParallelApprox(faceNormal, surfaceNormal)) return false;
  }
  return true;
}

void removeTangentialXSegs(Face const& face, Surface const& surface, double tol, Arr<FaceSurfXSeg>* xSegs) {
  auto const last = std::remove_if(xSegs->begin(), xSegs->end(), [&](FaceSurfXSeg const& xSeg) {
    return isTangential(xSeg, face, surface) || touchesAllAlong(xSeg, face, surface, tol);
  });
  xSegs->resize(static_cast<int>(last - xSegs->begin()));
}

// Whether a piece starts or ends wherever the boundary passes through the surface. Where it comes back at once, both places may
// be missed.
bool meetAllCrossings(Arr<FaceSurfXSeg> const& xSegs, Arr<BoundaryContact> const& contacts) {
  crs::Set<std::pair<Edge const*, double>> ends;
  for (FaceSurfXSeg const& xSeg : xSegs)
    for (PntOnEdge const& end : xSeg.m_pntsOnEdge) ends.insert({end.m_pEdge, end.m_edgeParam});
  int numMissed = 0;
  bool mayMissOneMore = false;
  for (BoundaryContact const& contact : contacts) {
    if (ends.contains({contact.place.m_pEdge, contact.place.m_edgeParam})) continue;
    if (contact.isCrossing && contact.isClear) return false;
    numMissed += contact.isCrossing;
    mayMissOneMore = mayMissOneMore || !contact.isKnown;
  }
  return numMissed % 2 == 0 || mayMissOneMore;
}

// allLost: pieces begin at the boundary, but none of them could be followed.
Err findXSegs(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
              IntersectFaceWithSurfaceOptions const* options, Arr<FaceSurfXSeg>* xSegs, bool* isComplete,
              bool* allLost) {
  if (!xSegs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectFaceWithSurface.");
  xSegs->clear();
  Surface const* const faceSurface = face.getSurface();
  if (!faceSurface) return A_FAIL(ERR_FAILURE, 5, "Input face has no surface.");
  DirectionsFromBoundary from;
  Arr<BoundaryContact> contacts;
  if (findDirections(face, surface, tols, options, &contacts, &from)) return ERR_FAILURE;
  if (isComplete) *isComplete = meetAllCrossings(*xSegs, contacts);
  if (from.m_dirs.size() < 2) return ERR_SUCCESS;

  Arr<XSegEnds> pairs;
  if (!quickMatchSegmentEnds(*faceSurface, surface, from.m_dirs, from.m_entryKinds, tols, from.m_noDirection, &pairs)) {
    makeXSegs(*faceSurface, surface, tols, pairs, from, xSegs);
  } else if (traceXSegsFromEPVs(faceSurface, &surface, tols, from.m_edges, from.m_edgeParams, from.m_edgePnts,
                                from.m_dirs, from.m_entryKinds, xSegs)) {
    return ERR_FAILURE;
  }
  if (allLost) *allLost = xSegs->empty();
  if (options && options->omitTangentialXSegs()) removeTangentialXSegs(face, surface, tols.getVertexEps(), xSegs);
  if (isComplete) *isComplete = meetAllCrossings(*xSegs, contacts);
  return ERR_SUCCESS;
}

}

Err intersectFaceWithSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                             Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options,
                             bool* isComplete) {
  return findXSegs(face, surface, tols, options, xSegs, isComplete, /*allLost=*/nullptr);
}

Err intersectFaceWithSurfaceOrFail(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs) {
  bool allLost = false;
  if (Err const err = findXSegs(face, surface, tols, /*options=*/nullptr, xSegs, /*isComplete=*/nullptr, &allLost))
    return err;
  return allLost ? ERR_FAILURE : ERR_SUCCESS;
}

Err intersectFaceWithSurface_DEBUG(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options) {
  Arr<FaceSurfXSeg> found;
  Err const err = intersectFaceWithSurface(face, surface, tols, xSegs ? &found : nullptr, options);
  if (xSegs) *xSegs = found;
  return err;
}

Err intersectFaceWithSurfaceToCurves(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                     OwnerArr<GCurve>& curves) {
  Arr<FaceSurfXSeg> xSegs;
  if (Err const err = intersectFaceWithSurface(face, surface, tols, &xSegs)) return err;
  for (FaceSurfXSeg const& xSeg : xSegs) {
    Owner<GCurve> curve;
    if (Err const err = faceSurfXSegToCurve(xSeg, &face, &surface, curve, /*mode=*/0)) return err;
    if (curve) curves.append(std::move(curve));
  }
  return ERR_SUCCESS;
}
