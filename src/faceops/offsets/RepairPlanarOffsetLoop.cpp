/*
 * Tests a trimmed offset loop against the strips between the edges of a planar face and their
 * offset curves, and replaces it by one made from the strips where it doesn't fit. Edge curves,
 * offset curves and untrimmed share one index, which goes into the history of each offset curve's
 * tag. From the tags of the new loop findSide reads it back, so that its curves get their origins
 * again.
 */
#include "faceops/offsets/RepairPlanarOffsetLoop.h"

#include <algorithm>

#include "faceops/offsets/OffsetPlanarFaceEdgeLoopGapTagHelper.h"
#include "faceops/offsets/SweptStrips.h"
#include "faceops/offsets/TrimOffsetPlanarFaceCurveLoop.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

constexpr int SIDE_KEY = 0, GAP_KEY = 1;

// The side from which the curve with the tag comes; -1: a line between them.
static int findSide(LocalGeomGenerator const& generator, int tag) {
  CurveHist hist;
  if (generator.getCurveHistForId(tag, &hist)) return -1;
  // A split piece names the tag it was cut from: a side split twice is followed through two such
  // tags to the one with its index.
  if (hist.getKeys()[0] == SplitCurve) return findSide(generator, hist.getKeys()[1]);
  return hist.getKeys()[0] == SIDE_KEY ? hist.getKeys()[1] : -1;
}

// Offset ellipses and splines run on past the edge.
static void boundBesideEdge(GCurve const& edge, GCurve* offsetCurve) {
  XYZ ends[2];
  double range[2];
  edge.getEnds(ends[0], ends[1]);
  for (int end : {0, 1})
    if (offsetCurve->projectPoint(ends[end], /*foot=*/nullptr, &range[end])) return;
  // The feet of the edge's ends become the bounds. If they don't come in rising order, the curve
  // stays as it is.
  if (range[0] < range[1]) offsetCurve->boundCurve(range);
}

static void sortByLength(OwnerArr<CurveLoop>* loops) {
  if (loops->empty()) return;
  std::stable_sort(&loops->slot(0), &loops->slot(0) + loops->size(),
                   [](Owner<CurveLoop> const& a, Owner<CurveLoop> const& b) {
                     return a->exactLengthSlowlyComputed() < b->exactLengthSlowlyComputed();
                   });
}

Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop const& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           bool forSplit, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins) {
  Face const& face = *loop.getFace();
  LocalGeomGenerator generator;
  CurveLoop edgeCurves(/*open=*/false);
  Owner<CurveLoop> const offsetCurves = untrimmed.copy(/*keepTags=*/false);
  for (Owner<GCurve> const& curve : untrimmed.getCurves()) {
    Owner<GCurve> edgeCurve = untrimmedOrigins.at(curve.get())
                                  .first->convertToCrv(&face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/false,
                                                       /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!edgeCurve) return ERR_FAILURE;
    int const place = edgeCurves.numCurves();
    boundBesideEdge(*edgeCurve, offsetCurves->getCurves()[place].get());
    offsetCurves->getCurves()[place]->setTag(generator.updateForCurve(nullptr, CurveHist(SIDE_KEY, place, -1, -1, -1)));
    edgeCurves.appendOwned(std::move(edgeCurve));
  }

  Owner<Plane> const plane = getPlaneAlongLoop(face, loop.isCCW());
  SweptStrips const strips(edgeCurves, *offsetCurves, *plane);
  OwnerArr<CurveLoop> loops, newLoops;
  if (offsetLoop->numCurves() > 0) loops.append(std::move(offsetLoop));
  auto const takeLoop = [&] { offsetLoop.reset(loops.empty() ? new CurveLoop(/*open=*/true) : loops.take(0)); };
  // The given loop is tried first, and where it is accepted origins stays as it came. If no loop
  // remains, takeLoop supplies an open one without curves.
  if (strips.leave(&loops, /*mayLeaveLess=*/!forSplit)) {
    takeLoop();
    return ERR_SUCCESS;
  }
  OffsetPlanarFaceEdgeLoopGapTagHelper gapTags(&generator, GAP_KEY, -1, -1);
  if (strips.makeLoops(&gapTags, &generator, &newLoops)) return ERR_FAILURE;
  // One of them must be all that is left, since one loop answers one. Where this isn't known, it is the longest.
  sortByLength(&newLoops);
  // Each is tried alone: lengths of 12, 30 and 7 in the order 30, 12, 7. When none is accepted,
  // newLoops runs empty and the repair fails.
  do {
    if (newLoops.empty()) return ERR_FAILURE;
    loops.clear();
    loops.append(newLoops.take(newLoops.size() - 1));
  } while (!strips.leave(&loops, /*mayLeaveLess=*/false));
  takeLoop();

  // Its keys are addresses of curves in the loop just replaced.
  origins.clear();
  for (Owner<GCurve> const& curve : offsetLoop->getCurves()) {
    int const side = findSide(generator, curve->getTag());
    GCurve* const source = side < 0 ? nullptr : untrimmed.getCurves()[side].get();
    // The local generator's tags end with this function, so the curve takes over the tag of its
    // untrimmed one. A line between sides gets -1 and no origin.
    curve->setTag(source ? source->getTag() : -1);
    if (source) origins.insert({curve.get(), untrimmedOrigins.at(source)});
  }
  return ERR_SUCCESS;
}
