/*
 * Cuts a divided region down to the faces that directed segments enclose on their left. Edges are
 * marked by the way a segment runs along them. Then faces at the contours, faces without a segment
 * along them and faces that would spoil a merge are dropped, the remaining neighbours are merged,
 * and merged faces with a segment against them are dropped, too. The marks are made once and serve
 * all steps, as each removal moves them along with the edges.
 */
#include "Triangulation/creasing/SegmentRegions.h"

#include "Triangulation/creasing/CreasingDebug.h"
#include "Triangulation/creasing/CreasingMarks.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"

static char const A_SOURCE[] = "AutoCreasing";

static Arr<int> classifyEdgesBySegmentDirection(WingedEdgeDataStructure const& faces, Arr<Arr<int>> const& contours,
                                                Arr<int[2]> const& segments) {
  Arr<int> marks;
  // Contours must be marked first, so that a segment along a contour replaces its mark and the
  // face there doesn't count as one at the contour. With an edge stored from 4 to 7, the segment
  // 7, 4 is a backward one.
  markContours(faces, contours, marks);
  for (int const(&ends)[2] : segments) {
    int const e = faces.getEdgeId(ends[0], ends[1]);
    if (e >= 0) marks[e] = faces.getEdges()[e].vertexStart == ends[0] ? CM_FORWARD_SEGMENT : CM_BACKWARD_SEGMENT;
  }
  return marks;
}

namespace {

// Which edges a face has around it, as its loops run.
struct Surroundings {
  bool hasContour = false, hasSegmentAlong = false, hasSegmentAgainst = false;
};

}

static Err findSurroundings(WingedEdgeDataStructure const& faces, Arr<int> const& marks, int face,
                            Surroundings& result) {
  // The flags are only raised, so the result must come in fresh. With a forward segment on an edge
  // from 4 to 7, the face whose loop runs from 4 to 7 has it along, and the one running from 7 to
  // 4 has it against.
  Arr<Arr<int>> loops;
  if (faces.getFaceLoops(face, loops)) return ERR_FAILURE;
  for (Arr<int> const& loop : loops) {
    for (int i = 0; i < loop.size(); ++i) {
      int const e = faces.getEdgeId(loop[i], loop[(i + 1) % loop.size()]);
      if (e < 0) continue;
      bool const runsWithEdge = faces.getEdges()[e].vertexStart == loop[i];
      if (marks[e] == CM_CONTOUR) result.hasContour = true;
      if (marks[e] == (runsWithEdge ? CM_FORWARD_SEGMENT : CM_BACKWARD_SEGMENT)) result.hasSegmentAlong = true;
      if (marks[e] == (runsWithEdge ? CM_BACKWARD_SEGMENT : CM_FORWARD_SEGMENT)) result.hasSegmentAgainst = true;
    }
  }
  return ERR_SUCCESS;
}

// Faces that would merge into one with a segment against it are discarded here, except those that segments enclose already:
// they would be lost with it.
static void discardBesideNegativeEdges(WingedEdgeDataStructure const& faces, Arr<int> const& marks,
                                       Arr<bool> const& isEnclosed, Arr<bool>& discard) {
  // Groups the faces as mergeAdjacentFaces will join them, across whatever edges two kept faces
  // share.
  DisjointIntSets merged(discard.size());
  Arr<bool> hasNegativeEdge(discard.size());
  auto const isKept = [&](int face) { return face >= 0 && !discard[face]; };
  for (WingedEdgeDataStructure::Edge const& edge : faces.getEdges())
    if (isKept(edge.faceLeft) && isKept(edge.faceRight)) merged.makeUnion(edge.faceLeft, edge.faceRight);
  for (int e = 0; e < marks.size(); ++e) {
    WingedEdgeDataStructure::Edge const& edge = faces.getEdges()[e];
    bool const isLeftKept = isKept(edge.faceLeft);
    // Only an edge with a kept face on just one side will border a merged face. Those within a
    // group vanish in the merge, whichever way their segments run.
    if (isLeftKept == isKept(edge.faceRight)) continue;
    if (marks[e] == (isLeftKept ? CM_BACKWARD_SEGMENT : CM_FORWARD_SEGMENT))
      hasNegativeEdge[merged.findKing(isLeftKept ? edge.faceLeft : edge.faceRight)] = true;
  }
  for (int face = 0; face < discard.size(); ++face)
    discard[face] = discard[face] || (!isEnclosed[face] && hasNegativeEdge[merged.findKing(face)]);
}

static Err identifyFacesWithABoundaryEdgeOrAllNegativeEdges(WingedEdgeDataStructure const& faces, Arr<int> const& marks,
                                                            Arr<bool>& discard) {
  discard.resize(faces.getNumFaces());
  Arr<bool> isEnclosed(discard.size());
  for (int face = 0; face < discard.size(); ++face) {
    Surroundings around;
    if (findSurroundings(faces, marks, face, around)) {
      return A_FAIL(ERR_FAILURE, 8, "Error in AutoCreasing::identifyFacesWithABoundaryEdgeOrAllNegativeEdges");
    }
    // Internal edges raise no flag, so a face with a segment along one side and internal edges
    // elsewhere is kept, and counts as enclosed.
    discard[face] = around.hasContour || !around.hasSegmentAlong;
    isEnclosed[face] = !discard[face] && !around.hasSegmentAgainst;
  }
  discardBesideNegativeEdges(faces, marks, isEnclosed, discard);
  return ERR_SUCCESS;
}

static Err identifyFacesWithANegativeEdge(WingedEdgeDataStructure const& faces, Arr<int> const& marks,
                                          Arr<bool>& discard) {
  // The merge has changed the number of faces, so the list is sized anew, and each entry is set
  // again.
  discard.resize(faces.getNumFaces());
  for (int face = 0; face < discard.size(); ++face) {
    Surroundings around;
    if (findSurroundings(faces, marks, face, around)) {
      return A_FAIL(ERR_FAILURE, 8, "Error in AutoCreasing::identifyFacesWithANegativeEdge");
    }
    discard[face] = around.hasSegmentAgainst;
  }
  return ERR_SUCCESS;
}

static Err mergeAdjacentFaces(WingedEdgeDataStructure& faces, Arr<int>& marks) {
  bool isAdjacent = false;
  for (int e = 0; e < marks.size(); ++e) {
    WingedEdgeDataStructure::Edge const& edge = faces.getEdges()[e];
    // An edge with a face on one side only borders the result. It keeps its mark, which
    // identifyFacesWithANegativeEdge reads next.
    if (edge.faceLeft < 0 || edge.faceRight < 0) continue;
    marks[e] = CM_REMOVED;
    isAdjacent = true;
  }
  return isAdjacent ? faces.removeMarkedEdges(marks, CM_REMOVED) : ERR_SUCCESS;
}

static void dbgCheckFaces(WingedEdgeDataStructure const& faces) {
  if (dbgCheckExtractedRegions && faces.checkValidity()) A_WARN(8, "Invalid pWEStruct");
}

Err extractFaceRegions(WingedEdgeDataStructure& faces, Arr<Arr<int>> const& contours, Arr<int[2]> const& segments) {
  dbgCheckFaces(faces);
  Arr<int> marks = classifyEdgesBySegmentDirection(faces, contours, segments);
  Arr<bool> discard;
  // This must come before the merge, which joins whatever still touches and would draw the faces
  // at the contours into the enclosed ones.
  if (identifyFacesWithABoundaryEdgeOrAllNegativeEdges(faces, marks, discard)) return ERR_FAILURE;
  if (faces.removeDiscardedFaces(marks, discard)) return ERR_FAILURE;
  dbgCheckFaces(faces);
  if (mergeAdjacentFaces(faces, marks)) return ERR_FAILURE;
  dbgCheckFaces(faces);
  if (identifyFacesWithANegativeEdge(faces, marks, discard)) return ERR_FAILURE;
  if (faces.removeDiscardedFaces(marks, discard)) return ERR_FAILURE;
  dbgCheckFaces(faces);
  return ERR_SUCCESS;
}
