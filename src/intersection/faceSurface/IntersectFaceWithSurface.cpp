/*
 * Cuts a face with a surface into oriented pieces of curve, starting from the boundary. The
 * contacts of the boundary with the surface become directions into the face, and each piece joins
 * a direction where the curve enters with one where it leaves. For simple pairs of surfaces the
 * ends are matched by sorting and the curve between them is computed afterwards; otherwise the
 * pieces are traced. All public functions run through findXSegs and differ in how they pass on
 * contacts, lost pieces and curves.
 */
#include "intersection/faceSurface/IntersectFaceWithSurface.h"

#include <algorithm>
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
  // Some boundary point got no direction. Quick matching then refuses circles, as an end may be
  // missing from the list.
  bool m_noDirection = false;

  PntOnEdge getPntOnEdge(int i) const { return PntOnEdge(m_edges[i], m_edgeParams[i], m_edgePnts[i]); }
};

// Unpacks the contacts into arrays, which findBoundaryEPVs then rewrites to one entry a direction.
// The contacts keep one entry a point, so afterwards an index into one list means nothing in the
// other.
Err findDirections(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                   IntersectFaceWithSurfaceOptions const* options, Arr<BoundaryContact>* contacts,
                   DirectionsFromBoundary* found) {
  // Needed as input and kept in step by findBoundaryEPVs, but not used after it.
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
    // Two planes meet in a straight line, which its two ends describe completely. Other surfaces
    // are intersected from the start, along its direction in the parameters of both, up to the
    // end.
    if (arePlanes) {
      xSeg.m_edgePnts.append(start.m_pnt);
      xSeg.m_edgePnts.append(end.m_pnt);
    } else if (intersectSurfacesBetweenPoints(&faceSurface, &surface, start.m_pnt, start.m_dir.m_uv, end.m_pnt, tols,
                                              &xSeg.m_edgePnts, &xSeg.m_is3DArc) ||
               xSeg.m_edgePnts.empty()) {
      // The failure of one piece isn't reported. Only when no piece is left does findXSegs set
      // allLost.
      continue;
    }
    xSeg.m_pntsOnEdge[0] = from.getPntOnEdge(ends.m_start);
    xSeg.m_pntsOnEdge[1] = from.getPntOnEdge(ends.m_end);
    // Holds because each pair was matched as start and end along the oriented curve.
    xSeg.m_bOriented = true;
    xSegs->append(std::move(xSeg));
  }
}

// Compares the normals at the first, last and middle point: 0, 4 and 2 of five, or 0, 1 and 1 for
// a piece between planes, which has just its ends. One place where they aren't parallel is enough
// to keep the piece. A piece without points counts as tangential, which also keeps the indices
// valid.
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

void removeTangentialXSegs(Face const& face, Surface const& surface, Arr<FaceSurfXSeg>* xSegs) {
  // The pieces that stay move to the front in their old order, and the resize cuts off the rest:
  // with 2 tangential ones among 5, the size becomes 3.
  auto const last = std::remove_if(xSegs->begin(), xSegs->end(),
                                   [&](FaceSurfXSeg const& xSeg) { return isTangential(xSeg, face, surface); });
  xSegs->resize(static_cast<int>(last - xSegs->begin()));
}

// allLost: pieces begin at the boundary, but none of them could be followed.
Err findXSegs(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
              IntersectFaceWithSurfaceOptions const* options, Arr<FaceSurfXSeg>* xSegs, Arr<BoundaryContact>* contacts,
              bool* allLost) {
  if (!xSegs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectFaceWithSurface.");
  xSegs->clear();
  Surface const* const faceSurface = face.getSurface();
  if (!faceSurface) return A_FAIL(ERR_FAILURE, 5, "Input face has no surface.");
  DirectionsFromBoundary from;
  if (findDirections(face, surface, tols, options, contacts, &from)) return ERR_FAILURE;
  // A piece needs a start and an end. Fewer directions are a success without pieces, and allLost
  // keeps the false that the callers set.
  if (from.m_dirs.size() < 2) return ERR_SUCCESS;

  Arr<XSegEnds> pairs;
  // Any error code from the matching, whether it doesn't apply or failed, leads to the tracing.
  // Only a failure there is returned.
  if (!quickMatchSegmentEnds(*faceSurface, surface, from.m_dirs, from.m_entryKinds, tols, from.m_noDirection, &pairs)) {
    makeXSegs(*faceSurface, surface, tols, pairs, from, xSegs);
  } else if (traceXSegsFromEPVs(faceSurface, &surface, tols, from.m_edges, from.m_edgeParams, from.m_edgePnts,
                                from.m_dirs, from.m_entryKinds, xSegs)) {
    return ERR_FAILURE;
  }
  *allLost = xSegs->empty();
  // Comes after allLost is set, so that pieces left out on request don't count as lost.
  if (options && options->omitTangentialXSegs()) removeTangentialXSegs(face, surface, xSegs);
  return ERR_SUCCESS;
}

}

Err intersectFaceWithSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                             Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options,
                             Arr<BoundaryContact>* contacts) {
  Arr<BoundaryContact> found;
  bool allLost = false;
  Err const err = findXSegs(face, surface, tols, options, xSegs, &found, &allLost);
  // Handed over after a failure as well, replacing what the caller had, as far as contacts were
  // found by then.
  if (contacts) *contacts = std::move(found);
  return err;
}

Err intersectFaceWithSurfaceOrFail(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs) {
  Arr<BoundaryContact> contacts;
  bool allLost = false;
  if (Err const err = findXSegs(face, surface, tols, /*options=*/nullptr, xSegs, &contacts, &allLost)) return err;
  // A surface that doesn't reach the boundary gives no directions and so no error, only an empty
  // result.
  return allLost ? ERR_FAILURE : ERR_SUCCESS;
}

Err intersectFaceWithSurface_DEBUG(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                   Arr<FaceSurfXSeg>* xSegs, IntersectFaceWithSurfaceOptions const* options) {
  // The caller's array changes only after the call, but then also on failure. A null array is
  // passed on as null, so it is refused just as in the plain function.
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
    // No curve without an error is accepted, and that piece is skipped.
    if (curve) curves.append(std::move(curve));
  }
  return ERR_SUCCESS;
}
