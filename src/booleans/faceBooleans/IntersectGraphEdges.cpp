// Where edges of one operand cross or run along edges of the other.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceBooleanOps";

// The segments, which this would compare within each operand, are only made later.
bool FaceBooleanController::validateInitialEdgeOverlaps() { return true; }

// Takes each pair of graph edges once. New points may join the graph on the way, but no new edges,
// so the boxes stay in step with m_graphEdges by index.
Err FaceBooleanController::addIntersectionsToGraph() {
  // The boxes spare the edges that can't meet.
  double const tol = m_pTessEpsCntrl->getVertexEps() + m_pTessEpsCntrl->getTessTol();
  Arr<Outline> boxes(m_graphEdges.size());
  for (int i = 0; i < boxes.size(); ++i) {
    boxes[i] = m_edgeOutlines[m_graphEdges[i]->m_nGeom].at(m_graphEdges[i]->m_pEdge);
    // Half on each box makes up the whole tolerance between two: with tol 0.04 each grows by 0.02,
    // and edges 0.03 apart are still compared.
    boxes[i].addMargin(tol / 2);
  }
  for (int i = 0; i < m_graphEdges.size(); ++i) {
    for (int j = i + 1; j < m_graphEdges.size(); ++j) {
      if (!boxes[i].intersects(boxes[j])) continue;
      FbGraphEdge *const a = m_graphEdges[i], *const b = m_graphEdges[j];
      if (!graphEdgesShareCoSurfaceFaces(a, b)) continue;
      if (Err const err = intersectEdgesAndUpdateGraph(a, b))
        return A_FAIL(err, 5, "intersectEdgesAndUpdateGraph() failed.");
    }
  }
  return ERR_SUCCESS;
}

// Only edges of different operands qualify, and only if a face beside a and a face beside b are
// listed as partners; one such pair of the four possible is enough.
bool FaceBooleanController::graphEdgesShareCoSurfaceFaces(FbGraphEdge const* a, FbGraphEdge const* b) const {
  if (a->m_nGeom == b->m_nGeom) return false;
  for (int sideA : {0, 1}) {
    auto const partners = m_coSurfaceFaces[a->m_nGeom].find(a->m_pEdge->getFace(sideA));
    if (partners == m_coSurfaceFaces[a->m_nGeom].end()) continue;
    if (partners->second.count(b->m_pEdge->getFace(0)) || partners->second.count(b->m_pEdge->getFace(1))) return true;
  }
  return false;
}

// The edges are compared in both orders before they count as apart. Each overlap has edge a first.
static Err doubleCheckFindEdgeOverlaps(Edge const* a, Edge const* b, double tol, Arr<EdgeOverlap>* overlaps) {
  // An error in the first order isn't final either: it is dropped together with whatever the call
  // left in the list, and the second order decides.
  if (!findEdgeOverlaps(a, b, tol, overlaps) && !overlaps->empty()) return ERR_SUCCESS;
  overlaps->clear();
  if (Err const err = findEdgeOverlaps(b, a, tol, overlaps)) return err;
  if (!overlaps->empty()) A_WARN(5, "Different overlap check results depending on edge order.");
  for (EdgeOverlap& overlap : *overlaps) {
    // Found with b first, so the entries change places to give the caller a at index 0.
    std::swap(overlap.m_edgeParams[0], overlap.m_edgeParams[1]);
    std::swap(overlap.m_edgePnts[0], overlap.m_edgePnts[1]);
  }
  return ERR_SUCCESS;
}

// Overlaps and crossings exclude each other: once a stretch is shared, the ends of the overlaps
// are the only meeting points recorded for this pair.
Err FaceBooleanController::intersectEdgesAndUpdateGraph(FbGraphEdge* a, FbGraphEdge* b) {
  Arr<EdgeOverlap> overlaps;
  if (Err const err = doubleCheckFindEdgeOverlaps(a->m_pEdge, b->m_pEdge, m_pTessEpsCntrl->getVertexEps(), &overlaps))
    return A_FAIL(err, 5, "doubleCheckFindEdgeOverlaps() failed.");
  for (EdgeOverlap const& overlap : overlaps) {
    if (Err const err = addOverlapToGraph(a, b, overlap)) return err;
  }
  return overlaps.empty() ? addCrossingsToGraph(a, b) : ERR_SUCCESS;
}

// Overlaps

static char const* arcMark(FbGraphEdge const* graphEdge, char const* otherwise) {
  return graphEdge->m_pEdge->is3DArc() ? "arc" : otherwise;
}

static int idOf(FbGraphPoint const* pnt) { return pnt ? pnt->m_id : -1; }

// An overlap starts and ends where one of the edges does, so its ends are points already.
Err FaceBooleanController::addOverlapToGraph(FbGraphEdge* a, FbGraphEdge* b, EdgeOverlap const& overlap) {
  // Both edges must lead to the same two points in the same order. Say a [0,1] lies along b
  // [0.8,0.3], which runs the other way: a's ends are points of the graph already, and b evaluated
  // at 0.8 and 0.3 finds them. They are then put on b as places to cut it, while a has them from
  // the start.
  FbGraphEdge* const graphEdges[] = {a, b};
  FbGraphPoint* pnts[2][2];  // [edge][end]
  for (int i : {0, 1}) {
    // Nothing is created here, so a place without a point shows up as null and fails the check
    // below.
    for (int end : {0, 1})
      pnts[i][end] = findOrCreateGraphPoint(graphEdges[i]->m_pEdge, overlap.m_edgeParams[i][end], /*findOnly=*/true);
  }
  traceFaceBoolean("Ge%d (%s) [%g,%g] overlaps Ge%d (%s) [%g,%g]\n", a->m_id, arcMark(a, "non-arc"),
                   overlap.m_edgeParams[0][0], overlap.m_edgeParams[0][1], b->m_id, arcMark(b, "non-arc"),
                   overlap.m_edgeParams[1][0], overlap.m_edgeParams[1][1]);
  FbGraphPoint *const start = pnts[0][0], *const end = pnts[0][1];
  if (!start || !end || !pnts[1][0] || !pnts[1][1])
    traceFaceBoolean("[[%d %d][%d %d]]\n", idOf(start), idOf(end), idOf(pnts[1][0]), idOf(pnts[1][1]));
  if (!start || !end || start != pnts[1][0] || end != pnts[1][1])
    return A_FAIL(ERR_FAILURE, 5, "Unexpectedly, did not find existing endpoint.");

  for (int i : {0, 1}) {
    for (int j : {0, 1}) {
      if (Err const err = addPointToGraphEdge(pnts[i][j], graphEdges[i], overlap.m_edgeParams[i][j])) return err;
    }
  }
  // Both edges record the overlap with a's start and end, so on an edge that runs the other way
  // the start has the larger parameter.
  a->m_overlaps.append({b, start, end});
  b->m_overlaps.append({a, start, end});
  traceFaceBoolean("Ge%d (Gp%d,Gp%d) overlaps Ge%d (Gp%d,Gp%d)\n", a->m_id, start->m_id, end->m_id, b->m_id,
                   start->m_id, end->m_id);
  return ERR_SUCCESS;
}

// Crossings

// For whoever looks into a failure to intersect them.
static AString describePair(FbGraphEdge const* a, FbGraphEdge const* b) {
  FbGraphEdge const* const graphEdges[] = {a, b};
  Surface const* surfaces[2][2];
  AString text;
  for (int i : {0, 1}) {
    Edge const* const edge = graphEdges[i]->m_pEdge;
    if (i == 1) text += "+";
    text += AString::format("%sEg%dt%d{Ft%d,Ft%d}", operandMark(graphEdges[i]->m_nGeom), graphEdges[i]->m_id,
                            edge->getTag(), tagOf(edge->getFace(0)), tagOf(edge->getFace(1)));
    for (int side : {0, 1}) surfaces[i][side] = edge->getFace(side) ? edge->getFace(side)->getSurface() : nullptr;
  }
  auto const coincide = [&](int sideA, int sideB) {
    return surfaces[0][sideA] && surfaces[1][sideB] && surfacesAreCoincident(surfaces[0][sideA], surfaces[1][sideB]);
  };
  // First which sides have a surface, then which pairs coincide, with a's side 0 before its side
  // 1. So [1,0,1,1]>>{1,0,0,0} means that a has no surface on side 1 and that the one on its side
  // 0 coincides with that on b's side 0.
  text += AString::format(" [%d,%d,%d,%d]>>", surfaces[0][0] != nullptr, surfaces[0][1] != nullptr,
                          surfaces[1][0] != nullptr, surfaces[1][1] != nullptr);
  return text + AString::format("{%d,%d,%d,%d}", coincide(0, 0), coincide(0, 1), coincide(1, 0), coincide(1, 1));
}

Err FaceBooleanController::addCrossingsToGraph(FbGraphEdge* a, FbGraphEdge* b) {
  Arr<ConstEdgeIntPnt> crossings;
  // No overlaps are asked for, since this runs only for pairs in which none was found.
  if (Err const err = intersectEdges(a->m_pEdge, b->m_pEdge, *m_pTessEpsCntrl, &crossings, /*overlaps=*/nullptr,
                                     /*oldRules=*/false)) {
    // The description compares surfaces, so it is put together only when something will list it.
    if (isListingFaceBooleanGraph()) {
      AString const pair = describePair(a, b);
      if (isTracingFaceBoolean()) dbgReportGraphStructure(*this, "-;Intersection Failed;", /*journal=*/true);
      traceFaceBoolean("intersectEdges() failed: %s.\n", pair.c_str());
      if (isFaceBooleanTestHarnessOn())
        journalFaceBoolean(AString::format("FBTH;-;intersectEdges() failed;%s", pair.c_str()));
    }
    return A_FAIL(err, 5, "intersectEdges() failed.");
  }
  if (crossings.size() > 2)
    traceFaceBoolean("Ge%d (%s,%d) and Ge%d (%s,%d) intersect %d times.\n", a->m_id, arcMark(a, "other"),
                     a->m_pEdge->numPnts(), b->m_id, arcMark(b, "other"), b->m_pEdge->numPnts(), crossings.size());
  for (ConstEdgeIntPnt const& crossing : crossings) {
    if (Err const err = addCrossingToGraph(a, b, crossing.m_pnts[0].m_edgeParam, crossing.m_pnts[1].m_edgeParam))
      return err;
  }
  return ERR_SUCCESS;
}

Err FaceBooleanController::addCrossingToGraph(FbGraphEdge* a, FbGraphEdge* b, double tA, double tB) {
  // The crossing is looked up from both edges, a first. As a rule b's place then gives the point
  // just found or made for a, and that one point goes on both edges, which joins the two operands
  // in the graph.
  FbGraphPoint* const pnt = findOrCreateGraphPoint(a->m_pEdge, tA, /*findOnly=*/false);
  FbGraphPoint* const pntB = findOrCreateGraphPoint(b->m_pEdge, tB, /*findOnly=*/false);
  if (!pnt || !pntB) return ERR_FAILURE;
  // The first listed point within the tolerance wins, so the two searches can part. On a line with
  // tolerance 0.01, a known point at 0, a at 0.012 and b at 0.009, a gets a new point and b the
  // old one.
  if (pnt != pntB) {
    XYZ const &p = pnt->m_pnt, &q = pntB->m_pnt;
    traceFaceBoolean("[Et%d@%g Gp%d [%g,%g,%g]] and [Et%d@%g Gp%d [%g,%g,%g]] are not identical at intersection\n",
                     a->m_pEdge->getTag(), tA, pnt->m_id, p.x, p.y, p.z, b->m_pEdge->getTag(), tB, pntB->m_id, q.x, q.y,
                     q.z);
    double const tol = m_pTessEpsCntrl->getVertexEps();
    // A distance that is NaN fails here as well. Where the two are near enough, a's point stands
    // for both.
    if (!(vecDistSqr(p, q) < tol * tol)) return ERR_FAILURE;
  }
  // Joins the flags for ends: an end of operand 0 that touches an edge of operand 1 has 6.
  pnt->m_flags |= FbgpIntersection;
  if (Err const err = addPointToGraphEdge(pnt, a, tA)) return err;
  if (Err const err = addPointToGraphEdge(pnt, b, tB)) return err;
  traceFaceBoolean("Ge%d @ %g intersects Ge%d @ %g\n", a->m_id, tA, b->m_id, tB);
  return ERR_SUCCESS;
}
