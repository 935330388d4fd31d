/*
 * Offsets the curves of a closed planar loop one by one, joins them up again by trimming, and
 * accepts the outcome only if it still resembles the original. The moved copies are put in a new
 * loop, whose tags are noted before trimming and compared afterwards, and whose direction of turn
 * must match that of the input. Only a loop that passes both tests is handed to the caller.
 */
#include "gnodeutil/loops/PartialLoopOffset.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"

static char const A_SOURCE[] = "MockUtils";

static Err appendMovedCurves(CurveLoop const& loop, double const* normal, Arr<double> const& offsets, bool tagByIndex,
                             CurveLoop& moved) {
  for (int i = 0; i < offsets.size(); ++i) {
    GCurve const* const curve = loop.getCurves()[i].get();
    if (!curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "The origial loop misses some curves");
    Err err = ERR_SUCCESS;
    // A curve with a negligible distance is copied as it is, without going through the offset.
    Owner<GCurve> copy = std::abs(offsets[i]) < DOUBLE_EPS ? curve->copy() : curve->offset(offsets[i], normal, &err);
    if (err) return A_FAIL(ERR_FAILURE, 8, "Did not manage to offset a curve - failing");
    // No error but no curve either: the distance doesn't suit this curve, which is reported
    // without a warning.
    if (!copy) return ERR_NO_CURVE;
    copy->setTag(tagByIndex ? i : curve->getTag());
    moved.appendOwned(std::move(copy));
  }
  return ERR_SUCCESS;
}

Err mock_partiallyOffsetPlanarClosedCurveLoop(CurveLoop const* loop, double const* normal, Owner<CurveLoop>& result,
                                              Arr<double> const& offsets, bool tagByIndex, GeomGenerator* generator,
                                              int gapHist0, int gapHist1, int gapHist2) {
  // Moving it out empties the result at once, so an early return leaves it empty, while the old
  // loop lives until the function ends.
  Owner<CurveLoop> const old(std::move(result));  // may be the loop to offset
  if (!loop || loop->isOpen() || !normal || offsets.size() != loop->numCurves() || (tagByIndex && generator))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  TessEpsCntrl const tolerances;
  bool isDegenerate = false;
  // Noted before anything moves, for the comparison at the end; a loop without a clear direction
  // can't be checked that way.
  bool const wasCCW = loop->isCCW(normal, tolerances, &isDegenerate);
  if (isDegenerate) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "A degenerate loop is passed");
  if (generator)
    return A_FAIL(ERR_FAILURE, 8,
                  "Geom generators are not currently supported by this function - time to implement this branch");

  Owner<CurveLoop> moved(new CurveLoop(/*open=*/false));
  if (Err const err = appendMovedCurves(*loop, normal, offsets, tagByIndex, *moved)) return err;
  Arr<int> const tags = moved->getTags();

  // The generator is null from here on, since any other has been turned away above.
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTagHelper(generator, gapHist0, gapHist1, gapHist2);
  TrimCurvesOptions options(tolerances);
  options.connectNonInt().alwaysIntersectPerpLines().gapTagHelper(&gapTagHelper);
  if (moved->trimCurvesToNbrs(options, /*removed=*/nullptr, /*cleanUp=*/true))
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to trim the offset loop");

  // Trimming that drops a curve changes the list, for example from 0, 1, 2, 3 to 0, 1, 3.
  if (!std::ranges::equal(moved->getTags(), tags)) return ERR_NO_CURVE;
  bool const isCCW = moved->isCCW(normal, tolerances, &isDegenerate);
  // Catches curves that have passed one another. If two opposite sides of a square of side 10 each
  // move 6 inwards, they swap places and the loop turns the other way.
  if (isDegenerate || isCCW != wasCCW) return ERR_NO_CURVE;
  result = std::move(moved);
  return ERR_SUCCESS;
}
