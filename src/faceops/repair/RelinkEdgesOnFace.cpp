/*
 * Builds the loops of a face from the places where its edges end, without regard to earlier links.
 * relinkEdgesOnFaceWithTol wipes loops and links, groups the edge ends by place, links them at
 * each place, has loops made from the links and then closes periodic jumps, which needs the
 * finished loops. relinkEdgesOnFaceGeometrically runs this and, after a failure, runs it once more
 * with a doubled tolerance.
 */
#include "faceops/repair/RelinkEdgesOnFace.h"

#include <cmath>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "faceops/repair/EdgeStartEnd.h"
#include "faceops/repair/PeriodicityGaps.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "faceops/repair/RelinkEdgesAtVertex.h"
#include "pictor/curves/Tolerances.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

DebugModes::DebugMode const s_suppressWarning("SuppressWarningForFaceBoolean", 5, "");

// Either mode silences the warnings. The harness mode is looked up by name at each call and may
// not exist.
bool reportsFailures() {
  DebugModes::DebugMode const* const harness = DebugModes::find("FaceBooleanTestHarness");
  return !s_suppressWarning.isSet() && !(harness && harness->isSet());
}

void removeLoops(Face* face) {
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
  face->removeAllLoops();
}

// Where nothing is linked below, an old link would lead to an edge that is no longer there.
Err unlinkEdges(Arr<Edge*> const& edges, Face const* face) {
  for (Edge* const edge : edges) {
    // A null edge is treated like one that isn't on the face.
    int const side = edge ? edge->getSide(face) : -1;
    if (side < 0) return ERR_FAILURE;
    edge->setNext(nullptr, side);
    edge->setPrev(nullptr, side);
  }
  return ERR_SUCCESS;
}

Arr<EdgeStartEnd> getSortedEnds(Arr<Edge*> const& edges, Face* face, bool atStart, double vertexTol) {
  Arr<EdgeStartEnd> ends(edges.size());
  for (int i = 0; i < edges.size(); ++i) {
    ends[i].init(edges[i], face, atStart, /*markOpenSide=*/true, /*sortWithTol=*/true, vertexTol);
  }
  sortEdgeStartEnds(&ends);
  return ends;
}

// The edge ends at each place. A place is that of the first end found there; an end goes to the first place near enough.
Arr<Arr<PntOnEdge*>> groupByVertex(Arr<EdgeStartEnd>& starts, Arr<EdgeStartEnd>& ends, double vertexTol) {
  // The groups point into starts and ends, so both arrays must outlive them and must not be
  // resized meanwhile.
  Arr<Arr<PntOnEdge*>> vertices;
  PointFinder places(std::nextafter(vertexTol, UNSET_DOUBLE));  // it finds points closer than that
  auto const add = [&](EdgeStartEnd& end) {
    // With a tolerance of 1, ends at 0, 0.8 and 1.6 on a line make two places: 0.8 joins the one
    // at 0, but 1.6 is too far from it and opens its own, although 0.8 is near.
    int place = places.find(end.m_xyz);
    if (place < 0) {
      place = vertices.size();
      vertices.extend();
      places.add(end.m_xyz, place);
    }
    vertices[place].append(&end.m_pntOnEdge);
  };
  // The two arrays were sorted separately, so starts[i] and ends[i] may belong to different edges.
  // They share just their length.
  for (int i = 0; i < starts.size(); ++i) {
    add(starts[i]);
    add(ends[i]);
  }
  return vertices;
}

}

Err relinkEdgesOnFaceWithTol(Face* face, Arr<Edge*>& edges, double vertexTol, bool allowUnlinked,
                             Arr<EdgeLoop*>* newLoops) {
  if (!face) return ERR_BAD_ARGUMENTS;
  if (newLoops) newLoops->clear();
  removeLoops(face);
  if (edges.empty() || unlinkEdges(edges, face)) return ERR_FAILURE;

  Arr<EdgeStartEnd> starts = getSortedEnds(edges, face, /*atStart=*/true, vertexTol);
  Arr<EdgeStartEnd> ends = getSortedEnds(edges, face, /*atStart=*/false, vertexTol);
  for (Arr<PntOnEdge*> const& vertex : groupByVertex(starts, ends, vertexTol)) {
    if (relinkEdgesAtVertexOnFace(face, vertex, /*alternating=*/false, allowUnlinked)) return ERR_FAILURE;
  }
  bool hasOpenLoop;
  // ERR_SINGULAR is a failure here too: if all loops were degenerate and removed, the face has no
  // boundary left.
  if (rebuildEdgeLoops(face, edges, /*keepDegenerateLoops=*/false, newLoops, &hasOpenLoop)) return ERR_FAILURE;
  if (hasOpenLoop && !allowUnlinked) return ERR_FAILURE;
  if (correctEdgesForPeriodicity(face, /*updateFaceEnvelope=*/false)) return ERR_FAILURE;
  face->updateEnvelope(/*updateLoops=*/true);
  return ERR_SUCCESS;
}

Err relinkEdgesOnFaceGeometrically(Face* face, Arr<Edge*>& edges, TessEpsCntrl const& tolerances, bool allowUnlinked,
                                   Arr<EdgeLoop*>* newLoops) {
  if (!face) return ERR_BAD_ARGUMENTS;
  double const vertexTol = tolerances.getVertexEps();
  if (!relinkEdgesOnFaceWithTol(face, edges, vertexTol, allowUnlinked, newLoops)) return ERR_SUCCESS;
  if (reportsFailures()) {
    A_WARN(5, "Failed to relink edges on face; trying again with increased vertex tolerance.");
  }
  // At a tolerance of 0.01, two ends 0.015 apart are different places in the first attempt but can
  // be one in the second, which allows 0.02.
  if (!relinkEdgesOnFaceWithTol(face, edges, 2 * vertexTol, allowUnlinked, newLoops)) return ERR_SUCCESS;
  if (reportsFailures()) {
    A_WARN(5, "Failed to relink edges on face, even with increased vertex tolerance; abandoning all hope.");
  }
  return ERR_FAILURE;
}
