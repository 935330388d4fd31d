/*
 * Adjusts the end faces of a finished sweep. One function moves the start face a little, so that a
 * closed sweep whose ends don't match keeps a gap between them. The other serves open paths: it
 * carries the attachment frame along the path to both ends and lays each cap's plane into the
 * frame that arrives there.
 */
#include "solids/sweeps/SweepEndFaces.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/offset/OffsetFaces.h"
#include "solids/sweeps/SweepSegmentFaces.h"
#include "solids/transports/Transport.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateSweptSolid";

constexpr double GAP = 1.0 / 192;

Err addGapForMismatchedClosedSweep(GCurve const* firstCurve, Face* startFace, GCurve const* lastCurve, Face* endFace,
                                   Geometry* geometry) {
  if (!firstCurve || !startFace || !lastCurve || !endFace || !geometry || !firstCurve->isBound() ||
      !lastCurve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for addGapForMismatchedClosedSweep.");
  // Both curves must be at least four gaps long, 4/192 = 1/48, so that the gap takes no more than
  // a quarter of either.
  if (std::min(firstCurve->approxLength(), lastCurve->approxLength()) < 4 * GAP - DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Cannot add gap between start and end faces of sweep; a path curve is too short.");
  // Only the start face moves, by the whole gap; endFace stays where it is.
  if (offsetFace(geometry, -GAP, startFace, /*bValidate=*/false, /*bMergeEquivalentEdges=*/true,
                 /*bCopyOffsetFaces=*/false))
    return A_FAIL(ERR_FAILURE, 5, "offsetFace failed addGapForMismatchedClosedSweep.");
  return ERR_SUCCESS;
}

// The x axis of the new plane is the frame's z, its normal the path's direction.
static Err alignCap(Face& cap, Frame const& frame) {
  if (cap.surfaceType() != SURF_TYPE_PLANE) return A_FAIL(ERR_FAILURE, 5, "Expected a planar face.");
  // In a right-handed frame z x x = y, so this order of the axes gives a right-handed plane as
  // well.
  Owner<Surface> plane(new Plane(frame.m_z, frame.m_x, frame.m_y, frame.m_origin));
  return cap.replaceSurface(&plane, /*updateEnvelopes=*/true) ? ERR_FAILURE : ERR_SUCCESS;
}

Err reparametrizeEndFaces(CurveLoop const& path, int pathAttachmentCrvIdx, double pathAttachmentPar,
                          Frame const* attachmentFrame, OwnerArr<Transport> const* transports,
                          SweepSegmentFaces const& endFaces) {
  // The order matters: the loop's end, 0 or 1, picks the cap, the path curve and the end of that
  // curve alike.
  Face* const caps[2] = {endFaces.pStartFace, endFaces.pEndFace};
  if (!path.isOpen() || !transports || !caps[0] || !caps[1])
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for reparametrizeEndFaces.");
  if (transports->size() != path.numCurves()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input sizes.");

  Arr<GCurve const*> curves;
  path.getCurveArray(&curves);
  for (int end : {0, 1}) {
    // With 3 curves the ends are the start of curve 0 and the end of curve 2. With a single curve
    // both passes use index 0 and differ just in the parameter.
    int const index = end == 0 ? 0 : curves.size() - 1;
    if (!curves[index]->isBound()) return A_FAIL(ERR_FAILURE, 5, "Unbounded sweep path curve.");
    Trf trf;
    // Each pass starts from a fresh copy, because transform changes the frame in place and the
    // second end would otherwise add its motion to the first.
    Frame frame = *attachmentFrame;
    if (Transport::getTransportTrf(curves, *transports, pathAttachmentCrvIdx, pathAttachmentPar, index,
                                   curves[index]->getEndParam(end), &trf) ||
        frame.transform(trf))
      return ERR_FAILURE;
    if (Err const err = alignCap(*caps[end], frame)) return err;
  }
  return ERR_SUCCESS;
}
