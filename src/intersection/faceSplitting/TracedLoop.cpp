/*
 * Keeps a walked loop as a list of edges with directions, answers questions about it in the
 * parameter plane of a face, and finally turns it into a real loop of a face. Orientation and
 * containment use a polygon strung together from the points of the edges in the order of the walk.
 * The boundary edges must stand on the face that is passed in at that time, since their sides are
 * looked up through it.
 */
#include "intersection/faceSplitting/TracedLoop.h"

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/edges/EdgeProjectPntCurveCacheInfo.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

TracedLoop::TracedLoop(EdgeLoop* loop) {
  A_REQUIRE(loop && loop->getFace());
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    addEdge(edge, /*isChainEdge=*/false, !edgeRunsWithLoop(edge, edge->getSide(loop->getFace())));
  }
}

// The three arrays grow together, so one index describes the same edge in each of them.
void TracedLoop::addEdge(Edge* edge, bool isChainEdge, bool reversed, int) {
  m_edges.append(edge);
  m_isChainEdge.append(isChainEdge);
  m_reversed.append(reversed);
}

Err TracedLoop::getEdge(int i, Edge** edge, bool* isChainEdge, bool* reversed) const {
  if (edge) *edge = nullptr;
  if (isChainEdge) *isChainEdge = false;
  if (reversed) *reversed = false;
  if (i < 0 || i >= numEdges()) return ERR_BAD_ARGUMENTS;
  if (edge) *edge = m_edges[i];
  if (isChainEdge) *isChainEdge = m_isChainEdge[i];
  if (reversed) *reversed = m_reversed[i];
  return ERR_SUCCESS;
}

// Place and orientation

bool TracedLoop::runsBackwards(int i, Face const* face) const {
  // With the face on both sides of a chain edge, the face cannot tell which way the edge was
  // walked; the recorded flag does.
  return m_isChainEdge[i] ? m_reversed[i] : !edgeRunsWithLoop(m_edges[i], m_edges[i]->getSide(face));
}

static void appendUVs(Edge const* edge, int side, bool backwards, int numPnts, Arr<double[2]>* uvs) {
  int const last = edge->numPnts() - 1;
  // Backwards along an edge of four points with three wanted, this gives points 3, 2, 1.
  for (int i = 0; i < numPnts; ++i) uvs->append(edge->getPnt(backwards ? last - i : i)[side]);
}

bool TracedLoop::isCcwOnFace(Face const* face) const {
  if (!face) return A_FAIL(false, 5, "Bad input to TracedLoop::isCcwOnFace.");
  Arr<double[2]> polygon;
  for (int i = 0; i < numEdges(); ++i) {
    int const side = m_edges[i]->getSide(face);
    A_REQUIRE(side >= 0, false);
    // The last point is left out because the next edge begins with it.
    appendUVs(m_edges[i], side, runsBackwards(i, face), m_edges[i]->numPnts() - 1, &polygon);
  }
  // A polygon that is counterclockwise in the parameters is so about the normal too (false ==
  // false), unless the face runs against its parameters; then the clockwise polygon is the one
  // that qualifies (true == true).
  return isPolygonClockwise(polygon) == isFaceAgainstParameters(face);
}

Err TracedLoop::pntWithin(Face const* face, double const uv[2], double tol, PntWithinState* state) const {
  Arr<EdgeProjectPntCurveCacheInfo> caches(numEdges());
  return pntWithin(face, uv, tol, caches, state);
}

// Distance decides first: one edge within tol settles the answer as on the boundary, and the
// polygon is tested only if there is none. caches[i] must belong to m_edges[i].
Err TracedLoop::pntWithin(Face const* face, double const uv[2], double tol, Arr<EdgeProjectPntCurveCacheInfo>& caches,
                          PntWithinState* state) const {
  if (numEdges() < 2) return ERR_BAD_ARGUMENTS;
  Arr<double[2]> polygon;
  for (int i = 0; i < numEdges(); ++i) {
    Edge const* const edge = m_edges[i];
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge stored.");
    // New edges may have moved on to faces of their own, which lie on the same surface.
    Face const* const edgeFace = m_isChainEdge[i] ? edge->getFace(edge->getFace(0) ? 0 : 1) : face;
    if (!edgeFace) return A_FAIL(ERR_FAILURE, 5, "Null face in TracedLoop::pntWithin.");
    int const side = edge->getSide(edgeFace);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in TracedLoop::pntWithin.");
    double t = 0, dist = 0;
    if (edge->projectUVPnt(edgeFace, uv, &t, &dist, &caches[i])) return ERR_FAILURE;
    if (dist <= tol) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    appendUVs(edge, side, runsBackwards(i, edgeFace), edge->numPnts(), &polygon);
  }
  *state = pntInsidePolygon(uv, polygon) ? PNT_INSIDE : PNT_OUTSIDE;
  return ERR_SUCCESS;
}

Err TracedLoop::containsTracedLoop(TracedLoop const* other, Face const* face, bool* contains) const {
  *contains = false;
  if (!other) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to TracedLoop::containsTracedLoop.");
  Arr<EdgeProjectPntCurveCacheInfo> caches(numEdges());
  for (Edge const* edge : other->m_edges) {
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "TracedLoop stored a null edge.");
    int const side = edge->getSide(face);
    if (side < 0) return ERR_BAD_ARGUMENTS;
    for (int i = 0; i < edge->numPnts(); ++i) {
      PntWithinState state;
      if (pntWithin(face, edge->getPnt(i)[side], TessDefaults::VertexEps, caches, &state)) return ERR_FAILURE;
      // A point on the boundary does not count, so a loop that merely touches this one is not
      // contained.
      if (state != PNT_INSIDE) continue;
      *contains = true;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}

// Becoming a loop of a face

static Err moveToLoop(Edge* edge, bool isChainEdge, bool reversed, Face* oldFace, EdgeLoop* newLoop) {
  // The envelope of the old face waits until tracedLoopToLoopOnFace() has finished moving edges.
  if (!isChainEdge) edge->removeFromLoop(oldFace, /*updateFaceEnvelope=*/false);
  int const side = edge->getSide(oldFace);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in tracedLoopToLoopOnFace.");
  // The flag is toggled if the direction on this side disagrees with the walk: the edge runs with
  // the loop but was walked reversed, or the opposite.
  if (isChainEdge && edgeRunsWithLoop(edge, side) == reversed) {
    edge->notifyWatcherBeforeChange();
    edge->m_edgeFlags ^= EF_FLIPPED;
  }
  // Once this side has another face, a lookup through the old face can find just the other side,
  // which is the one left for the second loop.
  edge->setFace(side, newLoop->getFace());
  newLoop->append(edge, /*updateEnvelopes=*/true);
  return ERR_SUCCESS;
}

static void detachEmptyLoopsOf(Face* face) {
  for (EdgeLoop* loop = face->getFirstLoop(); loop;) {
    // Read before the loop may be taken out of the list.
    EdgeLoop* const next = loop->nextLoop();
    if (!loop->first()) face->removeLoop(loop);
    loop = next;
  }
}

Err tracedLoopToLoopOnFace(TracedLoop const* loop, Face* oldFace, Face* newFace, EdgeLoop** out,
                           bool detachEmptyLoops) {
  if (out) *out = nullptr;
  if (!oldFace || !newFace) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to tracedLoopToLoopOnFace.");
  // After a failure this loop stays on the new face with the edges moved so far, while out remains
  // null.
  EdgeLoop* const newLoop = newFace->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  Err err = ERR_SUCCESS;
  for (int i = 0; i < loop->numEdges() && !err; ++i) {
    Edge* edge = nullptr;
    bool isChainEdge = false, reversed = false;
    (void)loop->getEdge(i, &edge, &isChainEdge, &reversed);
    err = moveToLoop(edge, isChainEdge, reversed, oldFace, newLoop);
  }
  // Needed after a failure too, since some edges may have left the face by then.
  oldFace->updateEnvelope(/*updateLoops=*/true);
  if (err) return ERR_FAILURE;
  if (detachEmptyLoops) detachEmptyLoopsOf(oldFace);
  if (out) *out = newLoop;
  return ERR_SUCCESS;
}
