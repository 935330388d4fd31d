/*
 * Decides for the boundary edges of a face on which of the two pieces of a split they lie.
 * classifyAllEdges leads the way: the order of the edges around each split vertex gives types to
 * those that meet there, and these types are carried along the loops to the next typed edge. Loops
 * that the split doesn't reach are judged by their points or take over the type of their outer
 * loop. The steps share one EdgeToType, in which a first mark is never overwritten, so
 * contradictions show up as errors.
 */
#include "intersection/faceSplitting/ClassifyEdgesForSplit.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComponents.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/EdgeEndIsVertex.h"
#include "intersection/faceSplitting/SplitFaceCallback.h"
#include "topology/Orientation.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";
constexpr int UNSUPPORTED_SPLIT = -3;  // the number of reports about faces that can't be split yet

// The record

Err EdgeToType::getType(Edge const* edge, int* type) const {
  if (!edge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to EdgeToType::getType.");
  auto const found = m_types.find(edge);
  // An edge without a type gives an error code, so callers read a nonzero result as "not
  // classified yet". They may pass null for type to ask just that.
  if (found == m_types.end()) return ERR_NONE_FOUND;
  if (type) *type = found->second;
  return ERR_SUCCESS;
}

Err EdgeToType::markEdge(Edge const* edge, int type) {
  if (!edge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to EdgeToType::markEdge.");
  // The insert leaves an existing entry alone. Marking an edge again with the same type succeeds;
  // another type gives ERR_ALREADY and the first one stays.
  return m_types.insert({edge, type}).first->second == type ? ERR_SUCCESS : ERR_ALREADY;
}

Err markEdgesInLoop(EdgeLoop const* loop, int type, EdgeToType* types) {
  if (!loop || !types) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to markEdgesInLoop.");
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    if (types->markEdge(it.data(), type)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// Edges and loops by their points

static int combineTypes(int soFar, int next) {
  // Points on the split say nothing about the side, so any other type replaces them: on split,
  // piece 0, on split gives piece 0. Piece 0 followed by piece 1 gives both sides, and that stays
  // whatever comes next.
  if (soFar == ST_UNKNOWN || soFar == ST_ON_SPLIT) return next;
  return next == soFar || next == ST_ON_SPLIT ? soFar : ST_BOTH_SIDES;
}

static Err classifyPoint(double const* uv, SplitFaceCallback const& callback, int* type) {
  PntWithinState position = PNT_ON_BOUNDARY;
  if (callback.getPointPositionWithRespectToSplit(uv, &position)) return ERR_FAILURE;
  switch (position) {
    case PNT_OUTSIDE:
      *type = ST_PIECE_1;
      return ERR_SUCCESS;
    case PNT_INSIDE:
      *type = ST_PIECE_0;
      return ERR_SUCCESS;
    case PNT_ON_BOUNDARY:
      *type = ST_ON_SPLIT;
      return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "classifyEdge: unexpected result");
}

Err classifyEdge(Edge const* edge, Face const* face, SplitFaceCallback const& callback, int* type) {
  *type = ST_UNKNOWN;
  int const side = edge ? edge->getSide(face) : -1;
  if (side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to classifyEdge.");
  // An edge without points would otherwise succeed with ST_UNKNOWN, which callers don't expect.
  if (edge->numPnts() == 0) return ERR_FAILURE;
  int typeSoFar = ST_UNKNOWN;
  // Only the stored points are tested, in the coordinates of this face's side. Once both sides
  // have been seen, no further point can change the result.
  for (int i = 0; i < edge->numPnts() && typeSoFar != ST_BOTH_SIDES; ++i) {
    int pntType;
    if (classifyPoint(edge->getPnt(i)[side], callback, &pntType)) return ERR_FAILURE;
    typeSoFar = combineTypes(typeSoFar, pntType);
  }
  *type = typeSoFar;
  return ERR_SUCCESS;
}

Err classifyLoop(EdgeLoop const* loop, SplitFaceCallback const& callback, int* type) {
  *type = ST_UNKNOWN;
  if (!loop) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to classifyLoop.");
  if (!loop->getFace()) return A_FAIL(ERR_FAILURE, 5, "EdgeLoop has no face.");
  int typeSoFar = ST_UNKNOWN;
  // Combines edges as classifyEdge combines points, so a loop lying wholly on the split ends as
  // ST_ON_SPLIT.
  for (ConstEdgeLoopIter it(loop); !it.isDone() && typeSoFar != ST_BOTH_SIDES; it.increment()) {
    int edgeType;
    if (classifyEdge(it.data(), loop->getFace(), callback, &edgeType)) return ERR_FAILURE;
    typeSoFar = combineTypes(typeSoFar, edgeType);
  }
  *type = typeSoFar;
  return ERR_SUCCESS;
}

// Edges at a vertex. Around it, the first piece lies between a new edge that starts there and the next one that ends
// there; the second piece lies before the one that starts.

static bool startsAtVertex(PntOnEdge const& end) { return end.m_edgeParam < 0.5; }

// One new edge ends at the vertex, another starts there.
static Err classifyAroundTwoNewEdges(Arr<PntOnEdge> const& ends, Arr<int> const& order, EdgeToType* types) {
  if (startsAtVertex(ends[0]) == startsAtVertex(ends[1])) {
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in classifyAdjacentEdges.");
  }
  // The new edges are at indices 0 and 1 because classifyAdjacentEdges puts them first.
  int const outgoing = startsAtVertex(ends[0]) ? 0 : 1;
  int const numEnds = order.size();
  int const incomingPos = order.find(1 - outgoing);
  int type = ST_PIECE_1;
  // Goes once round the vertex from the incoming edge, changing from the second piece to the first
  // at the outgoing one. With order 2, 1, 3, 0 and 0 outgoing, the walk starts after 1: edge 3
  // gets ST_PIECE_1, then 0 switches the type, and edge 2 gets ST_PIECE_0.
  for (int i = 1; i < numEnds; ++i) {
    int const end = order[(incomingPos + i) % numEnds];
    if (end == outgoing) {
      type = ST_PIECE_0;
    } else {
      (void)types->markEdge(ends[end].m_pEdge, type);  // the walk along the loops finds contradictions
    }
  }
  return ERR_SUCCESS;
}

static Err classifyBesideNewEdge(Arr<PntOnEdge> const& ends, Arr<int> const& order, EdgeToType* types) {
  int const numEnds = order.size();
  int const pos = order.find(0);
  // The order is circular, hence the modulo. With order 1, 0, 2 and a new edge that starts here, 2
  // follows it and gets ST_PIECE_0, while 1 precedes it and gets ST_PIECE_1. The two must be
  // different edges: a single one would be marked with both types and fail.
  Edge const* const prev = ends[order[(pos + numEnds - 1) % numEnds]].m_pEdge;
  Edge const* const next = ends[order[(pos + 1) % numEnds]].m_pEdge;
  bool const starts = startsAtVertex(ends[0]);
  if (types->markEdge(starts ? next : prev, ST_PIECE_0) || types->markEdge(starts ? prev : next, ST_PIECE_1)) {
    return A_FAIL(ERR_FAILURE, 5, "classifyAdjacentEdges: Already classified this edge!");
  }
  return ERR_SUCCESS;
}

Err classifyAdjacentEdges(VertexInfo2d const& vertex, Face const* face, SplitFaceCallback const& callback,
                          EdgeToType* types) {
  if (!face || !types) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to classifyAdjacentEdges.");
  int const numNewEdges = vertex.m_pntsOnNewEdges.size();
  if (numNewEdges != 1 && numNewEdges != 2) return A_FAIL(ERR_FAILURE, 5, "Unexpected numXSegs.");
  // classifyBesideNewEdge types just the two direct neighbours of the new edge, so further old
  // edges would be left without a type.
  if (numNewEdges == 1 && vertex.m_pntsOnEdges.size() >= 3) return ERR_FAILURE;

  Arr<PntOnEdge> ends = vertex.m_pntsOnNewEdges;
  ends.appendAll(vertex.m_pntsOnEdges);
  Arr<PntOnEdge*> toSort;
  for (PntOnEdge& end : ends) {
    if (!end.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge field.");
    // These pointers lead into ends, which must not grow from here on.
    toSort.append(&end);
  }
  Arr<int> order;
  if (sortEdgesAtVertexOnFace(toSort, face, callback.flipSides() ? 1 : 0, &order, /*ambiguous=*/nullptr)) {
    return ERR_FAILURE;
  }
  // The order holds indices into ends. If the sort had left some out, the neighbours read from it
  // would be wrong.
  if (order.size() != ends.size()) return A_FAIL(ERR_FAILURE, 5, "Inconsistent array sizes.");
  return numNewEdges == 2 ? classifyAroundTwoNewEdges(ends, order, types) : classifyBesideNewEdge(ends, order, types);
}

// From the vertices along the loops

Err propagateEdgeType(Edge const* edge, double param, Face const* face, Arr<VertexInfo2d> const& vertices,
                      EdgeToType* types, double vertexEps) {
  if (!edge || !face || !types) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to propagateEdgeType.");
  int type;
  // The type to carry must already be there, from classifyAdjacentEdges.
  if (types->getType(edge, &type)) return ERR_BAD_ARGUMENTS;
  WhichEnd const end = isEndpointOfEdge(param, edge, vertexEps);
  if (end == NOT_AN_ENDPOINT) return ERR_BAD_ARGUMENTS;
  bool const isStart = end == START_OF_EDGE;
  // When the far end is also a vertex, the edge beyond it has been typed there, so there is
  // nothing to carry on.
  if (edgeEndIsVertex(edge, isStart ? 1 : 0, vertices, vertexEps)) return ERR_SUCCESS;

  // The walk leads away from the vertex. An edge that runs with the loop and starts at the vertex
  // goes on to the next edge, as does one that runs against the loop and ends there; the other two
  // cases go back.
  bool const goesAhead = edgeRunsWithLoop(edge, edge->getSide(face)) == isStart;
  auto const step = [&](Edge const* from) { return goesAhead ? from->next(face) : from->prev(face); };
  for (Edge const* other = step(edge); other && other != edge; other = step(other)) {
    int otherType;
    // The first edge that already has a type ends the walk. It was typed at another vertex or by
    // an earlier walk, and a different type there means that the local decisions contradict each
    // other.
    if (!types->getType(other, &otherType)) return otherType == type ? ERR_SUCCESS : ERR_FAILURE;
    (void)types->markEdge(other, type);  // it has none yet
  }
  dbgWarn(__LINE__, A_SOURCE, "propagateEdgeType: Propagation terminated abnormally.", 8, getDbgWarnDontSuppress(),
          UNSUPPORTED_SPLIT);
  return ERR_FAILURE;
}

Err classifyLocallyAndPropagate(Face const* face, Arr<VertexInfo2d> const& vertices, double vertexEps,
                                SplitFaceCallback const& callback, EdgeToType* types) {
  if (!face || !types) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to classifyLocallyAndPropagate.");
  for (VertexInfo2d const& vertex : vertices) {
    if (classifyAdjacentEdges(vertex, face, callback, types)) return ERR_FAILURE;
  }
  // A second pass, because walks stop at typed edges. If some vertices were still untreated, a
  // walk could run past one and carry its type over to the wrong piece.
  for (VertexInfo2d const& vertex : vertices) {
    for (PntOnEdge const& pnt : vertex.m_pntsOnEdges) {
      if (types->getType(pnt.m_pEdge, nullptr)) {
        return A_FAIL(ERR_FAILURE, 5, "classifyLocallyAndPropagate: Unclassified edge.");
      }
      if (propagateEdgeType(pnt.m_pEdge, pnt.m_edgeParam, face, vertices, types, vertexEps)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

// Loops that the split doesn't reach

namespace {

// A loop counts as reached when its first edge has a type: the types have gone all the way round it.
class UntouchedLoops {
 public:
  UntouchedLoops(FaceComponents const& components, SplitFaceCallback const& callback, EdgeToType* types)
      : m_components(components), m_callback(callback), m_types(types) {}

  // Where the split parts what lies in an outer loop, by that loop or from hole to hole, the others must tell by themselves
  // where they lie.
  Err classifyHolesInPartedLoops() {
    crs::Set<EdgeLoop const*> parted;
    // The first round looks at typed holes and notes their outer loops; the second tests the
    // untyped holes in outer loops that are typed or noted. If the split runs between holes A and
    // B, the outer loop itself has no type, yet a third hole C may lie on either side and has to
    // be tested.
    for (bool const isSearching : {true, false}) {
      for (int i = 0; i < m_components.getCWLoops().size(); ++i) {
        EdgeLoop const* const hole = m_components.getCWLoops()[i];
        if (isClassified(hole) != isSearching) continue;
        EdgeLoop const* outer;
        if (findOuterLoop(i, &outer)) return ERR_FAILURE;
        if (isSearching)
          parted.insert(outer);
        else if ((isClassified(outer) || parted.contains(outer)) && classifyHole(hole))
          return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err classifyOuterLoops() {
    for (EdgeLoop const* loop : m_components.getCCWLoops()) {
      if (isClassified(loop)) continue;
      int type;
      if (classifyLoop(loop, m_callback, &type)) {
        return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unable to classify outer loop");
      }
      // The split met no vertex of this loop, yet its points lie on both sides, so no single type
      // fits.
      if (type == ST_BOTH_SIDES) {
        dbgWarn(__LINE__, A_SOURCE,
                "classifyAllEdges: Currently does not handle loops which straddle the splitting surface.", 8,
                getDbgWarnDontSuppress(), UNSUPPORTED_SPLIT);
        return ERR_FAILURE;
      }
      if (markEdgesInLoop(loop, type, m_types)) {
        return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unable to classify edges in outer loop");
      }
    }
    return ERR_SUCCESS;
  }

  Err classifyRemainingHoles() {
    for (int i = 0; i < m_components.getCWLoops().size(); ++i) {
      EdgeLoop const* const hole = m_components.getCWLoops()[i];
      // Holes still without a type lie in an outer loop that the split leaves whole, so the type
      // of its first edge holds for everything inside. That is true only after
      // classifyHolesInPartedLoops, and the type exists only after classifyOuterLoops.
      if (isClassified(hole)) continue;
      EdgeLoop const* outer;
      if (findOuterLoop(i, &outer)) return ERR_FAILURE;
      int type;
      if (m_types->getType(outer->first(), &type)) {
        return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Found an unclassified outer loop.");
      }
      if (markEdgesInLoop(hole, type, m_types)) {
        return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unable to classify edges in inner loop");
      }
    }
    return ERR_SUCCESS;
  }

 private:
  // getType returns zero when a type is found, hence the negation.
  bool isClassified(EdgeLoop const* loop) const { return !m_types->getType(loop->first(), nullptr); }

  Err classifyHole(EdgeLoop const* hole) {
    int type;
    if (classifyLoop(hole, m_callback, &type))
      return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unable to classify inner loop");
    if (type == ST_BOTH_SIDES) return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unexpected loop type.");
    if (markEdgesInLoop(hole, type, m_types))
      return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Unable to classify edges in inner loop");
    return ERR_SUCCESS;
  }

  Err findOuterLoop(int holeIdx, EdgeLoop const** outer) const {
    *outer = nullptr;
    if (m_components.getContainingCCWLoop(holeIdx, outer)) return ERR_FAILURE;
    return *outer ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Cannot find containing outer loop.");
  }

  FaceComponents const& m_components;
  SplitFaceCallback const& m_callback;
  EdgeToType* m_types;
};

}

Err classifyAllEdges(Face* face, SplitFaceCallback const& callback, Arr<VertexInfo2d> const& vertices, double vertexEps,
                     Arr<Edge*>* edgesOfPiece0, Arr<Edge*>* edgesOfPiece1, EdgeToType* types) {
  if (!face || !edgesOfPiece0 || !edgesOfPiece1 || !types) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to classifyAllEdges.");
  }
  // Results of an earlier call must go, above all the types: an old mark can't be overwritten and
  // would look like a contradiction.
  edgesOfPiece0->clear();
  edgesOfPiece1->clear();
  types->clear();
  if (classifyLocallyAndPropagate(face, vertices, vertexEps, callback, types)) {
    return A_FAIL(ERR_FAILURE, 5, "classifyAllEdges: Problem with propagation");
  }
  Err err = ERR_SUCCESS;
  FaceComponents const components(face, &err);
  if (err) return A_FAIL(ERR_FAILURE, 5, "Invalid face in classifyAllEdges.");
  UntouchedLoops untouched(components, callback, types);
  // The order matters. Holes in parted loops are recognised by outer loops that are typed or
  // noted, so they come before the untouched outer loops get their types; the remaining holes then
  // copy from those.
  if (untouched.classifyHolesInPartedLoops() || untouched.classifyOuterLoops() || untouched.classifyRemainingHoles()) {
    return ERR_FAILURE;
  }
  return assignEdgesToOutputArrays(face, *types, edgesOfPiece0, edgesOfPiece1);
}

Err assignEdgesToOutputArrays(Face* face, EdgeToType const& types, Arr<Edge*>* edgesOfPiece0,
                              Arr<Edge*>* edgesOfPiece1) {
  if (!face || !edgesOfPiece0 || !edgesOfPiece1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to assignEdgesToOutputArrays.");
  }
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    int type;
    if (types.getType(it.data(), &type)) {
      return A_FAIL(ERR_FAILURE, 5, "assignEdgesToOutputArrays: Edge was not classified.");
    }
    // Refuses a loop that was marked ST_ON_SPLIT because its points all lie on the split, since it
    // belongs to neither piece. Edges handed out before a failure stay in the arrays.
    if (type != ST_PIECE_0 && type != ST_PIECE_1) {
      return A_FAIL(ERR_FAILURE, 5, "assignEdgesToOutputArrays: Unexpected type.");
    }
    (type == ST_PIECE_0 ? edgesOfPiece0 : edgesOfPiece1)->append(it.data());
  }
  return ERR_SUCCESS;
}
