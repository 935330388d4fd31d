/*
 * Builds one closed loop from a polygon: a line for each side, moved by the offset if there is a
 * normal, then all of them trimmed to meet again. The loop is handed to the caller's array only
 * after trimming has succeeded, so each failure before that leaves the array empty.
 */
#include "gnodeutil/OffsetLoopFromPoints.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "MockUtils";

Err makeOfsetCurveLoopFromPnts(OwnerArr<CurveLoop>& loops, Arr<XYZ> const& pnts, double offset, XYZ const* normal,
                               GeomGenerator* generator, int hist0, int hist1, int hist2) {
  loops.clear();
  if (pnts.size() < 3) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  TessEpsCntrl const tols;
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  for (int i = 0; i < pnts.size(); ++i) {
    XYZ const& next = pnts[(i + 1) % pnts.size()];
    // The side from the last point back to the first is checked too, so the polygon must not
    // repeat its first point at the end.
    if (vecDist(pnts[i], next) < tols.getShortCurveTol())
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Degenerate curve is requested");
    Owner<GCurve> curve(new GLine(/*bounded=*/true, pnts[i], next, -1));
    if (normal && std::abs(offset) > DOUBLE_EPS) {
      Err err = ERR_SUCCESS;
      curve = curve->offset(offset, *normal, &err);
      if (err || !curve) return A_FAIL(ERR_FAILURE, 8, "Did not manage to offset a curve - failing");
    }
    // The point's number is the key's fourth number, which keeps the sides apart.
    curve->setTag(generator ? generator->updateForCurve(nullptr, CurveHist(hist0, hist1, hist2, i, -1)) : i);
    loop->appendOwned(std::move(curve));
  }

  OffsetPlanarFaceEdgeLoopGapTagHelper gapTagHelper(generator, hist0, hist1, hist2);
  TrimCurvesOptions options(tols);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTagHelper);
  if (loop->trimCurvesToNbrs(options, /*removed=*/nullptr, /*cleanUp=*/true))
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to trim the offset loop");
  loops.append(std::move(loop));
  return ERR_SUCCESS;
}
