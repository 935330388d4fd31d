/*
 * Decides which edges near curved sides can go, and merges the two faces beside each of them. For
 * an edge, the loops of both faces are reduced to corners with the sides between them, joined into
 * one, thinned out, and tested for the kinds of their sides and for left turns. The corner flags
 * in the records are shared state: they shape these boundaries, and accepting a merge clears some
 * of them, so one merge can make another possible. Edge numbers hold until the single compaction
 * at the end.
 */
#include "Triangulation/creasing/CurvedSideMerger.h"

#include <algorithm>

#include "Triangulation/creasing/CreasingMarks.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "AutoCreasing";

static constexpr int MAX_MERGE_PASSES = 20;  // of all kinds, one less is made
// Turns to the right, and straight back.
static constexpr double RIGHT_TURNS_FROM = 3.14159265258979, RIGHT_TURNS_TO = 6.28318530617958;

void CurvedSideMerger::updateCurvedEdgeVertexFlags() {
  for (int vertex = m_numGivenPoints; vertex < m_points.size(); ++vertex) {
    bool& isCorner = getRecord(vertex).m_isCorner;
    // Two edges are just the curve arriving and leaving. The flag is only cleared here, never set.
    if (isCorner && m_faces.getNumEdgesConnectedToVertex(vertex) == 2) isCorner = false;
  }
}

// Edges at inner points of curves go first, then those between given points. Each pass tries the
// edges again, because a merge changes the boundaries and corner flags that other tests read. On
// failure the faces stay partly merged and uncompacted.
Err CurvedSideMerger::mergeFacesAlongCurvedEdges(Arr<int>& marks, bool mergeFixedQuads) {
  Arr<int> removedFaces, removedEdges;
  int pass = 0;
  for (bool const isAtCurve : {true, false}) {
    bool isMerged = true;
    // The count isn't reset for the second kind, which gets only the passes the first one left:
    // after 5 of them, up to 14.
    while (isMerged && ++pass < MAX_MERGE_PASSES) {
      isMerged = false;
      for (int e = 0; e < marks.size(); ++e) {
        // A merged edge is marked -1, so it isn't tried again while it still has its number.
        if (marks[e] != CM_INTERNAL) continue;
        WingedEdgeDataStructure::Edge const& edge = m_faces.getEdges()[e];
        bool const touchesCurve = !isGiven(edge.vertexStart) || !isGiven(edge.vertexEnd);
        if (touchesCurve != isAtCurve) continue;
        if (!(isAtCurve ? shouldMergeAtCurvedVertexEdge(e) : shouldMergeAtEdge(marks, e, mergeFixedQuads))) continue;
        if (m_faces.mergeTwoFaces(e, marks, removedFaces, removedEdges)) return ERR_FAILURE;
        isMerged = true;
      }
    }
  }
  // Compaction renumbers edges and faces, so it has to wait until all passes are over.
  if (removedFaces.empty() && removedEdges.empty()) return ERR_SUCCESS;
  return m_faces.removeEdgesAndFaces(marks, removedFaces, removedEdges);
}

bool CurvedSideMerger::shouldMergeAtCurvedVertexEdge(int e) {
  Boundary left, right, merged;
  WingedEdgeDataStructure::Edge const& edge = m_faces.getEdges()[e];
  // The last test must stay last: it clears corner flags, which is right only if the merge
  // follows.
  return getBoundariesBeside(e, left, right) &&
         mergeBoundaryPolygons(edge.vertexStart, edge.vertexEnd, left, right, merged) &&
         isMergedRegionAcceptable(merged);
}

bool CurvedSideMerger::shouldMergeAtEdge(Arr<int> const& marks, int e, bool allowSixSides) {
  Boundary left, right, merged;
  if (!getBoundariesBeside(e, left, right)) return false;
  // The common edge counts once for each face, so the joined shape has two corners less than the
  // sum: 5 gives 3, and 6 gives 4.
  int const count = left.size() + right.size();
  if (count > (allowSixSides ? 6 : 5)) return false;
  WingedEdgeDataStructure::Edge const& edge = m_faces.getEdges()[e];
  return mergeBoundaryPolygons(edge.vertexStart, edge.vertexEnd, left, right, merged) &&
         (count < 6 || hasOnlyFixedStraightSides(marks, merged)) && isMergedRegionAcceptable(merged);
}

bool CurvedSideMerger::hasOnlyFixedStraightSides(Arr<int> const& marks, Boundary const& boundary) const {
  for (int i = 0; i < boundary.size(); ++i) {
    if (boundary[i].curve >= 0) continue;
    int const e = m_faces.getEdgeId(boundary[i].vertex, boundary[(i + 1) % boundary.size()].vertex);
    if (e < 0) return A_FAIL(false, 5, "Unexpected Error");
    if (marks[e] != CM_CONTOUR && marks[e] != CM_SEGMENT) return false;
  }
  return true;
}

// Boundaries of faces

// Fails when the faces have another edge at an end of this one in common, and when neither is at a curve.
bool CurvedSideMerger::getBoundariesBeside(int e, Boundary& left, Boundary& right) const {
  WingedEdgeDataStructure::Edge const& edge = m_faces.getEdges()[e];
  // Where both loops go on to the same edge, removing only this one would leave that edge hanging
  // inside the merged face.
  if (edge.edgeLeftPrev == edge.edgeRightNext || edge.edgeLeftNext == edge.edgeRightPrev) return false;
  if (!getFaceBoundaryCurves(edge.faceLeft, left) || !getFaceBoundaryCurves(edge.faceRight, right)) return false;
  auto const isCurved = [](Corner const& corner) { return corner.curve >= 0; };
  return std::any_of(left.begin(), left.end(), isCurved) || std::any_of(right.begin(), right.end(), isCurved);
}

// Points within a curve tell which curve a side runs along. Fails for a face with holes.
bool CurvedSideMerger::getFaceBoundaryCurves(int face, Boundary& boundary) const {
  Arr<int> loop;
  if (m_faces.getNumLoops(face) != 1 || m_faces.getFaceLoopVertices(face, 0, loop)) return false;
  // The closing side runs from the last corner round to the first, so its points can lie at either
  // end of the loop. For a point within curve 3 followed by corners A and B, the first point sets
  // closingCurve to 3, and B receives it after the loop.
  int curve = -1, closingCurve = -1;
  for (int i = 0; i < loop.size(); ++i) {
    if (isGiven(loop[i]) || getRecord(loop[i]).m_isCorner) {
      if (!boundary.empty()) boundary.back().curve = curve;
      boundary.append({loop[i], -1});
      curve = -1;
    } else {
      curve = getRecord(loop[i]).m_curveIndex;
      if (i == 0 || i == loop.size() - 1) closingCurve = curve;
    }
  }
  if (boundary.empty()) return false;
  boundary.back().curve = closingCurve;
  creditSidesToCurves(boundary);
  return true;
}

// A side between neighbours on a curve runs along it, too.
void CurvedSideMerger::creditSidesToCurves(Boundary& boundary) const {
  for (int i = 0; i < boundary.size(); ++i) {
    if (boundary[i].curve >= 0) continue;
    int const from = boundary[i].vertex, to = boundary[(i + 1) % boundary.size()].vertex;
    // Given points have no records, so either end may supply the match. A side between two given
    // points stays straight.
    if (!isGiven(from) && getRecord(from).m_nextVertex == to) {
      boundary[i].curve = getRecord(from).m_curveIndex;
    } else if (!isGiven(to) && getRecord(to).m_prevVertex == from) {
      boundary[i].curve = getRecord(to).m_curveIndex;
    }
  }
}

// Joins them where the left one runs straight from a to b, and the right one back.
bool CurvedSideMerger::mergeBoundaryPolygons(int a, int b, Boundary const& left, Boundary const& right,
                                             Boundary& merged) {
  auto const findSide = [](Boundary const& boundary, int from, int to) {
    for (int i = 0; i < boundary.size(); ++i) {
      // A curved side may join the same two corners, so only a straight one counts as the common
      // edge.
      if (boundary[i].vertex == from && boundary[i].curve < 0 && boundary[(i + 1) % boundary.size()].vertex == to) {
        return i;
      }
    }
    return -1;
  };
  int const leftSide = findSide(left, a, b), rightSide = findSide(right, b, a);
  if (leftSide < 0 || rightSide < 0) return false;
  // Both copies start behind the common edge, which drops out. Left a, b, c and right b, a, d give
  // a, d, b, c.
  for (int i = 1; i < right.size(); ++i) merged.append(right[(rightSide + i) % right.size()]);
  for (int i = 1; i < left.size(); ++i) merged.append(left[(leftSide + i) % left.size()]);
  return true;
}

// Shapes that may be made

bool CurvedSideMerger::isMergedRegionAcceptable(Boundary boundary) {
  Arr<int> const withinCurves = removeVerticesWithin(boundary);
  if (!hasGoodSides(boundary) || !turnsLeftEverywhere(boundary)) return false;
  // Flags are cleared only when all tests have passed, so a refused merge leaves the records as
  // they were.
  for (int const vertex : withinCurves) {
    if (isGiven(vertex)) {
      A_WARN(5, "Unexpected Error");
    } else {
      getRecord(vertex).m_isCorner = false;
    }
  }
  return true;
}

// Removes the corners between sides of one curve, which it returns, and those where a straight side goes straight on.
Arr<int> CurvedSideMerger::removeVerticesWithin(Boundary& boundary) const {
  Arr<int> withinCurves;
  Boundary rest;
  int const count = boundary.size();
  for (int j = 0; j < count; ++j) {
    // Neighbours come from the untouched boundary, so dropping one corner doesn't change the test
    // of the next.
    Corner const &before = boundary[(j + count - 1) % count], &corner = boundary[j], &after = boundary[(j + 1) % count];
    if (before.curve >= 0 && before.curve == corner.curve) {
      withinCurves.append(corner.vertex);
      continue;
    }
    if (before.curve < 0 && corner.curve < 0 && isGiven(before.vertex) && isGiven(corner.vertex) &&
        isGiven(after.vertex)) {
      // The test is made in space: a corner that is straight in u and v but bends in height stays.
      XYZ const pnt = m_points[corner.vertex];
      if (vecsAreParallelExact(pnt - m_points[before.vertex], m_points[after.vertex] - pnt)) continue;
    }
    rest.append(corner);
  }
  boundary = std::move(rest);
  return withinCurves;
}

bool CurvedSideMerger::hasGoodSides(Boundary const& boundary) {
  auto const isCurved = [](Corner const& corner) { return corner.curve >= 0; };
  auto const curved = std::count_if(boundary.begin(), boundary.end(), isCurved);
  // Two corners need a curve, since two straight sides enclose nothing. With four corners, two
  // curves must be opposite: if sides 0 and 1 are curved, sides 0 and 2 differ and the shape is
  // refused.
  switch (boundary.size()) {
    case 2:
      return curved >= 1;
    case 3:
      return curved <= 2;
    case 4:
      return curved <= 1 || (curved == 2 && isCurved(boundary[0]) == isCurved(boundary[2]));
    default:
      return false;
  }
}

bool CurvedSideMerger::turnsLeftEverywhere(Boundary const& boundary) const {
  int const count = boundary.size();
  for (int i = 0; i < count; ++i) {
    Corner const &side = boundary[i], &corner = boundary[(i + 1) % count];
    if (count == 3 && side.curve < 0 && corner.curve < 0) continue;
    int const vertex = corner.vertex;
    // Along a curve the direction is taken to the nearest point on it, not to the far corner, as
    // the chord may differ from how the curve meets this corner.
    int const before = side.curve < 0 ? side.vertex : findNeighbourOnCurve(vertex, side.curve, /*before=*/true);
    int const after = corner.curve < 0 ? boundary[(i + 2) % count].vertex
                                       : findNeighbourOnCurve(vertex, corner.curve, /*before=*/false);
    if (before < 0 || after < 0) return A_FAIL(false, 5, "Unexpected Error");
    UV const pnt = m_points.uvs[vertex];
    double const turn = vecAngle2d(pnt - UV(m_points.uvs[before]), UV(m_points.uvs[after]) - pnt);
    // Both limits lie 1e-9 below pi and two pi, so a reversal is refused, while a right turn of
    // less than 1e-9 passes as straight.
    if (turn >= RIGHT_TURNS_FROM && turn <= RIGHT_TURNS_TO) return false;
  }
  return true;
}

int CurvedSideMerger::findNeighbourOnCurve(int vertex, int curve, bool before) const {
  // An inner point has its neighbours on record. A given one has no record, so the points around
  // it are searched for one on this curve that names it as a neighbour.
  if (!isGiven(vertex)) return before ? getRecord(vertex).m_prevVertex : getRecord(vertex).m_nextVertex;
  Arr<int> edges;
  m_faces.getNumEdgesConnectedToVertex(vertex, &edges);
  for (int const e : edges) {
    WingedEdgeDataStructure::Edge const& edge = m_faces.getEdges()[e];
    int const other = edge.vertexStart == vertex ? edge.vertexEnd : edge.vertexStart;
    if (isGiven(other) || getRecord(other).m_curveIndex != curve) continue;
    if ((before ? getRecord(other).m_nextVertex : getRecord(other).m_prevVertex) == vertex) return other;
  }
  return -1;
}
