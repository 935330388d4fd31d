#include "intersection/faceSplitting/FindCutsAlongSurface.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/faceSplitting/RefineCuts.h"
#include "intersection/faceSurface/BoundaryContacts.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/PntWithinState.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

// Whether the face bends away from the surface to both sides of a cut at a point of it, and doesn't reach through the surface
// there by more than the tolerance.
static bool touchesAt(UV const& uv, UV const& alongCut, Face const& face, Surface const& surface, double tol) {
  constexpr double LONGEST_STEP = 0.01;
  XYZ chord, normal, dir;
  UV across;
  if (face.getSurface()->evaluateVec(uv, alongCut, chord)) return false;
  face.evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (vecCrossUnit(normal, chord, dir) || face.getSurface()->projectVec(uv, dir, across)) return false;
  // Short cuts may lie beside an apex, round which the face bends sharply.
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
  // The cut may lie beside the line of contact. How far the face reaches through there tells the parabola of the heights.
  double const slope = heights[2] - heights[0], bend = heights[0] - 2 * heights[1] + heights[2];
  return slope * slope <= 8 * std::abs(bend) * tol;
}

// Not at the ends, as the cut may begin at an apex.
static bool touchesAllAlong(FaceSurfXSeg const& cut, Face const& face, Surface const& surface, double tol) {
  Arr<EdgePnt> const& pnts = cut.m_edgePnts;
  int const last = pnts.size() - 1;
  auto const touches = [&](UV const& uv, int before, int after) {
    return touchesAt(uv, UV(pnts[after][0]) - UV(pnts[before][0]), face, surface, tol);
  };
  if (last == 1) return touches((UV(pnts.front()[0]) + UV(pnts.back()[0])) * 0.5, 0, 1);
  auto const touchesPnt = [&](int i) { return touches(pnts[i][0], i - 1, i + 1); };
  return last > 1 && touchesPnt(last / 2) && touchesPnt(1) && touchesPnt(last - 1);
}

// Whether cuts start and end where the boundary passes through the surface, and go on where the intersection does. Places of
// which nothing is known, or from which the boundary doesn't lead away by more than the tolerance, may be missed.
static bool meetAllCrossings(Arr<FaceSurfXSeg> const& cuts, Arr<BoundaryContact> const& contacts) {
  crs::Map<std::pair<Edge const*, double>, int> numEnds;
  for (FaceSurfXSeg const& cut : cuts)
    for (PntOnEdge const& end : cut.m_pntsOnEdge) ++numEnds[{end.m_pEdge, end.m_edgeParam}];
  return std::all_of(contacts.begin(), contacts.end(), [&](BoundaryContact const& contact) {
    int const count = numEnds[{contact.place.m_pEdge, contact.place.m_edgeParam}];
    return !contact.isClear ||
           count == (count > 0 ? contact.runsAhead + contact.runsBehind : contact.runsAhead != contact.runsBehind);
  });
}

// Across a thin face or its tip: such an edge would have both ends in one vertex.
static bool isTooShort(FaceSurfXSeg const& cut, Face const& face, double vertexTol) {
  if (cut.m_edgePnts.size() != 2) return false;
  XYZ start, end;
  face.evaluate(cut.m_edgePnts.front()[0], start);
  face.evaluate(cut.m_edgePnts.back()[0], end);
  return vecDist(start, end) <= vertexTol;
}

template <class Condition>
static void removeCuts(Arr<FaceSurfXSeg>* cuts, Condition const& isSuperfluous) {
  cuts->resize(static_cast<int>(std::remove_if(cuts->begin(), cuts->end(), isSuperfluous) - cuts->begin()));
}

Err findCutsAlongSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                         IntersectFaceWithSurfaceOptions const& options, Arr<FaceSurfXSeg>* cuts) {
  Arr<BoundaryContact> contacts;
  if (Err const err = intersectFaceWithSurface(face, surface, tols, cuts, &options, &contacts)) return err;
  double const tol = tols.getVertexEps();
  removeCuts(cuts, [&](FaceSurfXSeg const& cut) { return touchesAllAlong(cut, face, surface, tol); });
  if (!meetAllCrossings(*cuts, contacts))
    return A_FAIL(ERR_FAILURE, 5, "Cannot split a face where a cut along the surface is missing.");
  removeCuts(cuts, [&](FaceSurfXSeg const& cut) { return isTooShort(cut, face, tol); });
  refineCuts(face, surface, tols, cuts);
  return ERR_SUCCESS;
}
