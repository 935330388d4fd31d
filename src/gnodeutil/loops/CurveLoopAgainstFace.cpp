/*
 * Decides whether a loop of curves touches a face's edges and, if not, on which side of the
 * boundary it lies. Each edge is converted to a curve and intersected with the loop's curves; the
 * first contact ends the search with position 0. Without contact, one point of the loop is tested
 * against the face.
 */
#include "gnodeutil/loops/CurveLoopAgainstFace.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "MockUtils";

// The last curve of the loop is all that is left to test when none meets the edge.
static Err meetsEdge(CurveLoop const& loop, GCurve const& edge, GCurve const** lastCurve, bool* meets) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    // A null curve is passed over with a warning and never becomes the curve to test.
    if (!curve) {
      A_WARN(8, "Was not able to convert to curve");
      continue;
    }
    *lastCurve = curve.get();
    switch (intersectCurves(&edge, curve.get(), /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/false,
                            /*normalized2=*/false, nullptr, nullptr, nullptr)) {
      case CSR_DISJOINT:
        // Goes on with the loop's next curve, not just out of the switch.
        continue;
      case CSR_POINTS:
      case CSR_WHOLE_A:
      case CSR_WHOLE_B:
      case CSR_OVERLAP:
        *meets = true;
        return ERR_SUCCESS;
      default:
        // An unknown or failed result can't be taken for "disjoint", since the point test relies
        // on there being no contact.
        return A_FAIL(ERR_FAILURE, 8, "Did not manage to intersect curves");
    }
  }
  return ERR_SUCCESS;
}

Err mockCheckFaceCurveLoopPosition(Face const* face, CurveLoop const* loop, int& position) {
  position = 0;
  if (!face || !loop) return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  GCurve const* lastCurve = nullptr;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Owner<GCurve> const edge =
        it.data()->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!edge) {
      A_WARN(8, "Was not able to convert to curve");
      continue;
    }
    bool meets = false;
    if (Err const err = meetsEdge(*loop, *edge, &lastCurve, &meets)) return err;
    // The position is still the 0 set at the start.
    if (meets) return ERR_SUCCESS;
  }
  if (!lastCurve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "A curve loop without a single non-null curve");

  // With no contact found, the start of one curve speaks for the whole loop.
  XYZ start;
  lastCurve->getEnd(0, start);
  PntWithinState state;
  // A point on the boundary contradicts the finding that no curve meets an edge, so it is a
  // failure and not position 0.
  if (face->pntxyzWithinFace(start, TessEpsCntrl(), &state) || state == PNT_ON_BOUNDARY)
    return A_FAIL(ERR_FAILURE, 8, "Did not mamange to check point within state");
  position = state == PNT_INSIDE ? -1 : 1;
  return ERR_SUCCESS;
}
