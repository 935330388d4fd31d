/*
 * Cuts the edges of one face where those of another face run along them, and marks the pieces that
 * coincide. One-sided edges are first turned to run with their loop, then the overlaps are
 * computed, and each edge concerned is replaced by pieces for its segments and for the gaps
 * between them. Only the segment pieces get tags, styles or visibilities from here. Chains of the
 * loops are rebuilt last, when no more cuts can drop them.
 */
#include "intersection/edgeEditing/OverlappingSegments.h"

#include <tbb/spin_mutex.h>

#include <algorithm>

#include "basalt/Threads.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "intersection/edgeEditing/TopologicalEdgeSegments.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "EdgeUtils";

// cutOutSegments needs a face on the side along which the edge runs. A one-sided edge that runs
// against its loop has none there, so it is reversed beforehand.
static void alignOneSidedEdgesWithLoop(Face* face) {
  static tbb::spin_mutex s_mutex;
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    if (edge->getOtherFace(face)) continue;
    // Holds nothing until acquire is called, so single-threaded use pays for no locking. The lock
    // is given back after each edge.
    tbb::spin_mutex::scoped_lock lock;
    if (accessedBy_isMultithreadedScope()) lock.acquire(s_mutex);
    // Asked under the lock: another thread may just have reversed the edge.
    if (!edge->runsWithLoop(edge->getSide(face))) (void)edge->reverseParametrization();
  }
}

// Makes the segments edges of their own, between others. *numAdded: by how many edges the loops have grown.
static Err cutOutSegments(Geometry* geom, Face* face, Edge* edge, Arr<OverlapSegment> const& segments,
                          Arr<Edge*>* segmentEdges, int* numAdded) {
  // Along this face's loop the segments have the parameters of the edge.
  Face* const faceAlong = edge->runsWithLoop(edge->getSide(face)) ? face : edge->getOtherFace(face);
  // Happens for a one-sided edge that runs against the loop of its only face.
  if (!faceAlong) return ERR_FAILURE;
  Arr<double[2]> intervals;
  Arr<intervalPnts> pnts;
  for (OverlapSegment const& segment : segments) {
    intervals.append(UV(segment.m_start, segment.m_end));
    pnts.append({segment.m_startPnt, segment.m_endPnt});
  }
  Arr<Edge*> gapEdges;
  // The pieces get tags of their own here; the caller replaces them where the source's tag is
  // wanted. The count below leaves out the source, which goes: two segments with three gaps make 5
  // - 1 = 4 more edges, one segment over the whole edge makes 0.
  Err const err = splitToTopologicallyEquivalentEdges(geom, edge, faceAlong, &intervals, &pnts, geom->getVertexTol(),
                                                      segmentEdges, &gapEdges, /*copyTag=*/false);
  *numAdded = segmentEdges->size() + gapEdges.size() - 1;
  return err;
}

// The splits have dropped their chains.
static Err restoreChains(EdgeLoopWithChainEnvelopes* loop) {
  // Loops that still have chains are left as they are.
  if (loop->numChains() > 0) return ERR_SUCCESS;
  Arr<EdgeChainWithEnvelope> chains;
  if (Err err = loop->updateEnvelopeOptimizeChains(chains)) return err;
  if (!chains.empty()) loop->setChainsWithEnvelopes(chains);
  return ERR_SUCCESS;
}

Err convertOverlappingSegmentsToEdges(Geometry* geom, Face* face, Geometry const* otherGeom, Face const* otherFace,
                                      ElementId elementId, crs::Set<int>* tags, bool useVisibility10,
                                      FacePairs const* excludedPairs, bool oppositeNormals, bool markMode,
                                      bool ignoreNeighbours, bool includeVisibility7, int* edgeCount,
                                      int* otherEdgeCount, FaceEdgeCounts* edgeCounts) {
  // The two counts are kept together: without the map no edges are counted for this face either.
  if (!edgeCounts) edgeCount = nullptr;
  if (face) alignOneSidedEdgesWithLoop(face);
  bool const hasElement = elementId != ElementId();
  if (useVisibility10 && hasElement) A_WARN(5, "unexpected parameters passed to convertOverlappingSegme...");
  TopologicalEdgeSegments found;
  if (Err err = computeTopologicalEdgeSegments(geom, face, otherGeom, otherFace, /*testNeighbours=*/!ignoreNeighbours,
                                               excludedPairs, oppositeNormals, edgeCount, otherEdgeCount, &found)) {
    return err;
  }
  if (found.m_segments.empty()) return ERR_NONE_FOUND;

  std::sort(found.m_edges.begin(), found.m_edges.end(), [](auto const& a, auto const& b) { return a.first < b.first; });
  for (auto const& [place, foundEdge] : found.m_edges) {
    auto* const edge = const_cast<Edge*>(foundEdge);  // of a face that may change
    // Hidden edges stay uncut, even if overlaps were found on them.
    if (edge->getVisibleType() == VT_HIDDEN && !includeVisibility7) continue;
    Arr<Edge*> segmentEdges;
    int numAdded;
    if (Err err = cutOutSegments(geom, face, edge, found.m_segments[edge], &segmentEdges, &numAdded)) return err;
    if (edgeCount) {
      *edgeCount += numAdded;
      // The pieces also stand in the loop of the face across the edge, so its count grows by the
      // same number. A count of -1 is left alone, because counting later will include the new
      // edges.
      auto const neighbour = edgeCounts->find(edge->getOtherFace(face));
      if (neighbour != edgeCounts->end() && neighbour->second.second != -1) neighbour->second.second += numAdded;
    }
    for (Edge* segmentEdge : segmentEdges) {
      // Comes before the tags are collected, so that the set receives the source's tag and not the
      // one the piece was made with. All segments of one edge then share a single entry.
      if (ignoreNeighbours && !markMode) takeOverTag(*geom, segmentEdge, *edge);
      if (tags && segmentEdge->getTag() != -1) tags->insert(segmentEdge->getTag());
      // Here the visibility is the whole mark; style and tag stay as they were made.
      if (markMode && !hasElement) {
        segmentEdge->setVisibleType(useVisibility10 ? VT_10 : VT_9);
        continue;
      }
      segmentEdge->setGStyleId(elementId);
      VisibleType const visibility = segmentEdge->getVisibleType();
      // A piece inherits the visibility of its source, so an edge that was hidden or marked
      // earlier would pass that on to its segments.
      if (includeVisibility7 && (visibility == VT_HIDDEN || visibility == VT_9 || visibility == VT_10)) {
        segmentEdge->setVisibleType(VT_VISIBLE);
      }
    }
  }
  // Waits until all edges are cut, since a later cut in the same loop could drop the chains again.
  for (EdgeLoopWithChainEnvelopes const* loop : found.m_loopsWithChains) {
    if (Err err = restoreChains(const_cast<EdgeLoopWithChainEnvelopes*>(loop))) return err;
  }
  return ERR_SUCCESS;
}
