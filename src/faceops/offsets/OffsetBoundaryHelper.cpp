#include "faceops/offsets/OffsetBoundaryHelper.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "faceops/offsets/RepairPlanarOffsetLoop.h"
#include "faceops/queries/PointInsideFace.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

OffsetBoundaryHelper::~OffsetBoundaryHelper() = default;

static void addOffsetLoopToResult(Owner<CurveLoop> loop, OffsetCurveOrigins const& origins,
                                  OffsetBoundaryResult* result) {
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    auto const origin = origins.find(curve.get());
    if (origin == origins.end()) continue;
    auto const& [edge, distance] = origin->second;
    result->second[edge].append({distance, curve.get()});
  }
  result->first.append(std::move(loop));
}

Err OffsetBoundaryHelper::offsetFaceBoundary(OffsetBoundaryResult& result, bool forSplit) {
  Face const* const face = getFace();
  if (!face) return ERR_FAILURE;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen() || !loop->first()) continue;
    if (createOffsetCurveLoop(loop, result, forSplit)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

static int countEdges(EdgeLoop const* loop) {
  int count = 0;
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) ++count;
  return count;
}

// Whether a point well inside the face is farther from each side face than that moves, so that it lies in no strip.
static bool isSurelyLeft(Face const* face, OffsetCurveOrigins const& origins) {
  TessEpsCntrl const tols;
  UV uv;
  XYZ pnt;
  if (findAPointInsideFace(face, uv, tols)) return false;
  face->evaluate(uv, pnt);
  return std::all_of(origins.begin(), origins.end(), [&](auto const& origin) {
    auto const& [edge, distance] = origin.second;
    Face const* const sideFace = edge->getOtherFace(face);
    UV foot;
    double dist;
    return sideFace && !sideFace->projectPntToSurf(pnt, foot, &dist) && dist > distance + tols.getShortCurveTol();
  });
}

// Whether sides that go on in one line move unevenly. Between their offset curves would have to be a step.
static bool needsStep(CurveLoop const& untrimmed, OffsetCurveOrigins const& origins, Face const* face) {
  Arr<Owner<GCurve>> const& curves = untrimmed.getCurves();
  for (int i = 0; i < curves.size(); ++i) {
    auto const& [edge, distance] = origins.at(curves[i].get());
    auto const& [nextEdge, nextDistance] = origins.at(curves[(i + 1) % curves.size()].get());
    XYZ pnt, dir, nextDir;
    if (std::abs(distance - nextDistance) > TessDefaults::VertexEps && !edge->evalxyz(1, face, pnt, dir, nullptr) &&
        !nextEdge->evalxyz(0, face, pnt, nextDir, nullptr) && vecsAreParallel(dir, nextDir) == 1)
      return true;
  }
  return false;
}

// Whether an offset loop is closed, doesn't meet itself and runs the same way round as the loop of the face.
static bool isSound(CurveLoop const& offsetLoop, EdgeLoop const& loop) {
  if (offsetLoop.isOpen() || offsetLoop.checkNotNbrsIntersect(/*allPairs=*/true)) return false;
  Face const* const face = loop.getFace();
  Arr<double[2]> polygon;
  bool isClosed = false;
  if (projectCurveLoopOntoSurface(face->getSurface(), &offsetLoop, /*dir=*/nullptr, TessEpsCntrl(),
                                  /*projectedLoop=*/nullptr, PTT_KEEP_PROJECTED, &polygon, &isClosed) ||
      !isClosed)
    return true;  // it runs around the surface
  return isPolygonClockwise(polygon) == (loop.isCCW() == isFaceAgainstParameters(face));
}

Err OffsetBoundaryHelper::createOffsetCurveLoop(EdgeLoop const* loop, OffsetBoundaryResult& result, bool forSplit) {
  Owner<CurveLoop> curves;
  OffsetCurveOrigins origins;
  if (getOffsetCurves(loop, curves, &origins)) return ERR_FAILURE;
  bool const hasAllSides = curves->numCurves() > 1 && curves->numCurves() == countEdges(loop);
  if (forSplit && hasAllSides && !getFace()->isPlanar() && needsStep(*curves, origins, getFace())) return ERR_FAILURE;
  Owner<CurveLoop> const untrimmed = curves->copy(/*keepTags=*/true);
  OffsetCurveOrigins untrimmedOrigins;
  for (int i = 0; i < curves->numCurves(); ++i)
    untrimmedOrigins.insert({untrimmed->getCurves()[i].get(), origins.at(curves->getCurves()[i].get())});
  if (trimOffsetCurveLoop(curves.get(), origins)) return ERR_FAILURE;
  if (hasAllSides && getFace()->isPlanar()) {
    if (repairPlanarOffsetLoop(*loop, *untrimmed, untrimmedOrigins, forSplit, curves, origins)) return ERR_FAILURE;
  } else if (hasAllSides && curves->numCurves() > 0) {
    if (!isSound(*curves, *loop)) return ERR_FAILURE;
  } else if (hasAllSides && getFace()->numLoops() == 1 && isSurelyLeft(getFace(), origins)) {
    return ERR_FAILURE;  // what has vanished did so too early
  }
  if (curves->numCurves() > 0 && getFace()->isNormalFlipped()) curves->flip();
  addOffsetLoopToResult(std::move(curves), origins, &result);
  return ERR_SUCCESS;
}

Err OffsetBoundaryHelper::getOffsetCurves(EdgeLoop const* loop, Owner<CurveLoop>& curves, OffsetCurveOrigins* origins) {
  curves.reset(new CurveLoop(/*open=*/false));
  if (origins) origins->clear();
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    GCurve* curve = nullptr;
    double distance = 0;
    Err const err = getOffsetCurve(*it.data(), &curve, &distance);
    if (err && err != ERR_NONE_FOUND) return err;
    if (!curve) continue;
    curves->append(curve);
    if (origins) origins->insert({curve, {it.data(), distance}});
  }
  return ERR_SUCCESS;
}
