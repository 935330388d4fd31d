#include "booleans/faceBooleans/CommonBoundary.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceOverlap";

// Edges in loops

static bool runsWithLoop(Edge const* edge, Face const* face) {
  int const side = getSideOfFace(edge, face);
  A_REQUIRE(side >= 0, false);
  return edgeRunsWithLoop(edge, side);
}

// Where the edge starts and ends as its loop runs.
static double getStartParam(Edge const* edge, Face const* face) { return runsWithLoop(edge, face) ? 0 : 1; }
static double getEndParam(Edge const* edge, Face const* face) { return runsWithLoop(edge, face) ? 1 : 0; }

static Err overlap(Edge const* a, Edge const* b, double tol, Arr<EdgeOverlap>* overlaps) {
  overlaps->clear();
  return findEdgeOverlaps(a, b, tol, overlaps) ? ERR_FAILURE : ERR_SUCCESS;
}

Err edgeOverlapsFace(Edge const* edge, Face const* face, double tol, bool* overlaps, double* t0, double* t1) {
  if (overlaps) *overlaps = false;
  if (t0) *t0 = 0;
  if (t1) *t1 = 0;
  if (!edge || !face) return ERR_BAD_ARGUMENTS;
  Arr<EdgeOverlap> found;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    if (Err const err = overlap(edge, it.data(), std::max(tol, DOUBLE_EPS), &found)) return err;
    if (found.empty()) continue;
    if (overlaps) *overlaps = true;
    if (t0) *t0 = found[0].m_edgeParams[0][0];
    if (t1) *t1 = found[0].m_edgeParams[0][1];
    break;
  }
  return ERR_SUCCESS;
}

// The edges at a point

// The edge that meets this one at the point; null when the point isn't at an end.
static Edge const* getNeighborAtPnt(Edge const* edge, double param, Face const* face, double tol) {
  WhichEnd const end = isEndpointOfEdge(param, edge, tol);
  if (end == NOT_AN_ENDPOINT) return nullptr;
  return (end == START_OF_EDGE) == runsWithLoop(edge, face) ? edge->prev(face) : edge->next(face);
}

// One of each face, and if possible two that overlap; null both when the point isn't on both boundaries. runAlike: their
// loops run the same way there, as those of faces that look at each other or of which one lies in the other.
static Err findOverlappingEdgesAtPoint(double const* pnt, Face const* const (&faces)[2], double tol,
                                       Edge const* (&edges)[2], bool* runAlike) {
  *runAlike = false;
  Edge const* candidates[2][2] = {};  // [face]: the edge found there and its neighbour
  for (int i : {0, 1}) {
    edges[i] = nullptr;
    double param = 0;
    PntWithinState state;
    if (faces[i]->pntxyzWithinFace(pnt, TessEpsCntrl(), &state, &candidates[i][0], &param)) return ERR_FAILURE;
    if (candidates[i][0]) candidates[i][1] = getNeighborAtPnt(candidates[i][0], param, faces[i], tol);
  }
  if (!candidates[0][0] || !candidates[1][0]) return ERR_SUCCESS;
  for (int i : {0, 1}) edges[i] = candidates[i][0];

  Arr<EdgeOverlap> overlaps;
  for (Edge const* first : candidates[0]) {
    for (Edge const* second : candidates[1]) {
      if (!first || !second) continue;
      if (Err const err = overlap(first, second, tol, &overlaps)) return err;
      if (overlaps.empty()) continue;
      edges[0] = first;
      edges[1] = second;
      bool const areStoredAlike = overlaps[0].m_edgeParams[1][0] < overlaps[0].m_edgeParams[1][1];
      *runAlike = areStoredAlike == (runsWithLoop(first, faces[0]) == runsWithLoop(second, faces[1]));
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}

// How far boundaries coincide

namespace {

// The part of an edge that consecutive edges of another loop cover.
struct CoveredPart {
  double m_min = 1, m_max = 0;
  Edge const* m_lastCover = nullptr;  // null: nothing covers it
};

// Along two loops at once: forward, or back, in the first one and in the one that covers it.
struct Walk {
  bool m_forward, m_coverForward;
};

}

// Whether the walk comes to the edge where it leaves the cover.
static bool meet(Edge const* edge, Face const* face, Edge const* cover, Face const* coverFace, Walk const& walk,
                 double tol, Err* err) {
  XYZ start, end;
  double const tStart = walk.m_forward ? getStartParam(edge, face) : getEndParam(edge, face);
  double const tEnd = walk.m_coverForward ? getEndParam(cover, coverFace) : getStartParam(cover, coverFace);
  *err = edge->evalxyz(tStart, start, nullptr, nullptr) || cover->evalxyz(tEnd, end, nullptr, nullptr) ? ERR_FAILURE
                                                                                                       : ERR_SUCCESS;
  return !*err && vecDist(start, end) <= tol;
}

// The covering edges are sought from one edge of their loop on.
static Err findOverlappingEdgesInLoop(EdgeLoop const* loop, Edge const* edge, EdgeLoop const* coverLoop,
                                      Edge const* firstCover, Walk const& walk, double tol, CoveredPart* part) {
  *part = CoveredPart();
  Face const *const face = loop->getFace(), *const coverFace = coverLoop->getFace();
  if (!face || !coverFace) return ERR_BAD_ARGUMENTS;
  if (loop == coverLoop) {
    if (edge != firstCover) return ERR_SUCCESS;
    Edge const* const before = edge->prev(face);
    if (!before) return ERR_SUCCESS;
    *part = {getStartParam(edge, face), getEndParam(before, face), before};
    return ERR_SUCCESS;
  }

  // Further covers belong to the next edge, or to the other end of this one: two can cover a whole circle.
  WhichEnd const lastEnd = walk.m_forward == runsWithLoop(edge, face) ? END_OF_EDGE : START_OF_EDGE;
  Arr<EdgeOverlap> overlaps;
  Edge const* cover = firstCover;
  do {
    if (Err const err = overlap(edge, cover, tol, &overlaps)) return err;
    if (overlaps.size() > 1) return A_FAIL(ERR_FAILURE, 8, "findOverlappingEdgesInLoop: Too many overlap intervals");
    if (!overlaps.empty()) {
      auto const [low, high] = std::minmax(overlaps[0].m_edgeParams[0][0], overlaps[0].m_edgeParams[0][1]);
      part->m_min = std::min(part->m_min, low);
      part->m_max = std::max(part->m_max, high);
      part->m_lastCover = cover;
      if (isEndpointOfEdge(lastEnd == END_OF_EDGE ? high : low, edge, tol) == lastEnd) break;
    } else {
      // The edge where the search starts may only touch the stretch.
      Err err = ERR_SUCCESS;
      bool const goesOn = cover == firstCover && meet(edge, face, cover, coverFace, walk, tol, &err);
      if (err) return err;
      if (!goesOn) break;
    }
    cover = walk.m_coverForward ? cover->next(coverFace) : cover->prev(coverFace);
  } while (cover && cover != firstCover);
  return ERR_SUCCESS;
}

namespace {

// The last edge that a walk along the first face's loop found covered, and that part of it.
struct StretchEnd {
  Edge const* m_edge = nullptr;
  CoveredPart m_part;
};

}

// As long as edges of the other loop cover what comes.
static Err followStretch(EdgeLoop const* loop, Edge const* first, EdgeLoop const* coverLoop, Edge const* cover,
                         Walk const& walk, double tol, StretchEnd* end) {
  Edge const* edge = first;
  do {
    CoveredPart part;
    if (findOverlappingEdgesInLoop(loop, edge, coverLoop, cover, walk, tol, &part)) return ERR_FAILURE;
    if (!part.m_lastCover) break;
    *end = {edge, part};
    cover = part.m_lastCover;
    edge = walk.m_forward ? edge->next(loop->getFace()) : edge->prev(loop->getFace());
  } while (edge && edge != first);
  return ERR_SUCCESS;
}

Err findOverlapAtPoint(double const* pnt, Face const* face1, Face const* face2, double tol, Edge** startEdge,
                       double* startParam, Edge** endEdge, double* endParam) {
  if (startEdge) *startEdge = nullptr;
  if (startParam) *startParam = 0;
  if (endEdge) *endEdge = nullptr;
  if (endParam) *endParam = 0;
  if (!pnt || !face1 || !face2) return ERR_BAD_ARGUMENTS;
  tol = std::max(tol, DOUBLE_EPS);

  Edge const* edges[2];
  bool runAlike;
  if (findOverlappingEdgesAtPoint(pnt, {face1, face2}, tol, edges, &runAlike)) return ERR_FAILURE;
  if (!edges[0]) return ERR_SUCCESS;
  EdgeLoop const *const loop = edges[0]->getLoop(face1), *const coverLoop = edges[1]->getLoop(face2);
  if (!loop || !coverLoop) return A_FAIL(ERR_FAILURE, 8, "getCommonBndyAtPoint: Could not determine edge loops");

  // The point may lie within the first edge, which both walks take.
  Walk const along{/*m_forward=*/true, runAlike}, back{/*m_forward=*/false, !runAlike};
  StretchEnd start{edges[0], {}}, end;
  if (followStretch(loop, edges[0], coverLoop, edges[1], along, tol, &end) ||
      findOverlappingEdgesInLoop(loop, edges[0], coverLoop, edges[1], back, tol, &start.m_part))
    return ERR_FAILURE;
  if (!end.m_edge || !start.m_part.m_lastCover) return ERR_SUCCESS;
  Edge const* const before = edges[0]->prev(face1);
  if (before && followStretch(loop, before, coverLoop, start.m_part.m_lastCover, back, tol, &start)) return ERR_FAILURE;

  if (startEdge) *startEdge = const_cast<Edge*>(start.m_edge);
  if (startParam) *startParam = runsWithLoop(start.m_edge, face1) ? start.m_part.m_min : start.m_part.m_max;
  if (endEdge) *endEdge = const_cast<Edge*>(end.m_edge);
  if (endParam) *endParam = runsWithLoop(end.m_edge, face1) ? end.m_part.m_max : end.m_part.m_min;
  return ERR_SUCCESS;
}

// Curves

static double getRawParam(GCurve const* curve, Edge const* edge, Face const* face, double param) {
  return curve->rawParam(toLoopParam(edge, getSideOfFace(edge, face), param));
}

static Err getCurveLoopFromEdgeRange(EdgeLoop const* loop, Edge const* startEdge, double startParam,
                                     Edge const* endEdge, double endParam, Owner<CurveLoop>* result) {
  for (double const param : {startParam, endParam}) {
    if (param < -DOUBLE_EPS || param > 1 + DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  }
  Face const* const face = loop->getFace();
  if (!face || startEdge->getLoop(face) != endEdge->getLoop(face)) return ERR_BAD_ARGUMENTS;

  OwnerArr<GCurve> curves;
  Edge const* edge = startEdge;
  do {
    Owner<GCurve> curve = edge->convertToCrv(face, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                             /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!curve) return A_FAIL(ERR_FAILURE, 8, "getCommonBndyAtPoint: Could not convert edge to curve");
    curves.append(curve.release());
    if (edge == endEdge) break;
    edge = edge->next(face);
  } while (edge);
  // It may be one curve: trimming one end changes what the other parameter means.
  GCurve *const first = curves[0], *const last = curves[curves.size() - 1];
  double const start = getRawParam(first, startEdge, face, startParam),
               end = getRawParam(last, endEdge, face, endParam);
  first->setEndParam(0, start);
  last->setEndParam(1, end);

  Arr<GCurve const*> inOrder;
  for (int i = 0; i < curves.size(); ++i) inOrder.append(curves[i]);
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurvesOLD(inOrder, &loops)) return ERR_FAILURE;
  if (loops.size() == 1) result->reset(loops.take(0));
  return ERR_SUCCESS;
}

Err getCommonBndyAtPoint(double const* pnt, Face const* face1, Face const* face2, double tol, Owner<CurveLoop>* loop) {
  if (!pnt || !loop) return ERR_BAD_ARGUMENTS;
  loop->reset();
  if (!face1 || !face2) return ERR_SUCCESS;
  Edge *startEdge, *endEdge;
  double startParam, endParam;
  if (findOverlapAtPoint(pnt, face1, face2, tol, &startEdge, &startParam, &endEdge, &endParam)) return ERR_FAILURE;
  if (!startEdge) return ERR_SUCCESS;
  EdgeLoop const* const edgeLoop = startEdge->getLoop(face1);
  if (!edgeLoop) return A_FAIL(ERR_FAILURE, 8, "getCommonBndyAtPoint: Could not determine edge loop");
  return getCurveLoopFromEdgeRange(edgeLoop, startEdge, startParam, endEdge, endParam, loop) ? ERR_FAILURE
                                                                                             : ERR_SUCCESS;
}

Err getCommonBndy(Face const* face1, Face const* face2, double tol, OwnerArr<CurveLoop>* loops) {
  if (!face1 || !face2 || !loops) return ERR_BAD_ARGUMENTS;
  tol = std::max(tol, DOUBLE_EPS);
  Arr<EdgeOverlap> overlaps;
  for (ConstEdgeLoopIter it1(face1); !it1.isDone(); it1.increment()) {
    for (ConstEdgeLoopIter it2(face2); !it2.isDone(); it2.increment()) {
      if (Err const err = overlap(it1.data(), it2.data(), tol, &overlaps)) return err;
      if (overlaps.empty()) continue;
      XYZ pnt;
      if (it1.data()->evalxyz(overlaps[0].m_edgeParams[0][0], pnt, nullptr, nullptr)) return ERR_FAILURE;
      Owner<CurveLoop> loop;
      Err const err = getCommonBndyAtPoint(pnt, face1, face2, tol, &loop);
      if (!err && loop) loops->append(loop.release());
      return err;
    }
  }
  return ERR_SUCCESS;
}

Err getCurveLoopFromEdgeUsingGStyle(Face const* face, Edge const* edge, Owner<CurveLoop>* loop) {
  if (!face || !edge || !loop) return ERR_BAD_ARGUMENTS;
  auto const belongs = [edge](Edge const* other) { return other && other->getGStyleId() == edge->getGStyleId(); };
  Edge const *start = edge, *end = edge;
  for (Edge const* next = edge->next(face); belongs(next) && next != edge; next = next->next(face)) end = next;
  for (Edge const* prev = edge->prev(face); belongs(prev) && prev != end; prev = prev->prev(face)) start = prev;
  EdgeLoop const* const edgeLoop = start->getLoop(face);
  if (!edgeLoop) return ERR_FAILURE;
  return getCurveLoopFromEdgeRange(edgeLoop, start, getStartParam(start, face), end, getEndParam(end, face), loop)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}
