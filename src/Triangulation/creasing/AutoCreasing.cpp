/*
 * Divides a region into faces by creases between points with heights. The region is triangulated
 * with its contours and segments as edges, and the triangles become a winged-edge structure whose
 * edges each have a mark in m_marks at the same index. The steps then talk through these marks:
 * they decide which diagonals may be swapped and which edges vanish, and what remains is read off
 * as sub-regions. The input must have passed validation first, since the steps use its indices
 * unchecked.
 */
#include "Triangulation/creasing/AutoCreasing.h"

#include <algorithm>

#include "Triangulation/creasing/AutoCreasingVersion.h"
#include "Triangulation/creasing/CreasingDebug.h"
#include "Triangulation/creasing/CurvedSideMerger.h"
#include "Triangulation/creasing/SegmentRegions.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "basalt/Geometry.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/PolygonalRegion.h"

static char const A_SOURCE[] = "AutoCreasing";

static constexpr int MAX_SWAP_PASSES = 100;
static constexpr double MAX_SWAP_ANGLE = 2.9670597283903573;  // 170 degrees
// Just below pi, so that a quad with a straight corner at its diagonal is refused.
static constexpr double NEARLY_STRAIGHT = 3.14159265258979;

AutoCreasing::AutoCreasing(CreasedPoints const& points, Arr<Arr<int>> const& contours, Arr<int[2]> const& segments,
                           ACDiagonalSwapCriteria swapCriteria, AutoCreasingVersion const* version)
    : m_points(points),
      m_contours(contours),
      m_segments(segments),
      m_swapCriteria(swapCriteria),
      m_version((version ? *version : AutoCreasingVersion()).getVersion()) {}

bool AutoCreasing::validateInput() const {
  int const count = m_points.size();
  if (count < 3 || m_points.heights.size() != count || m_contours.empty()) return false;
  Arr<bool> isOnContour(count);
  Arr<Arr<double[2]>> polygons(m_contours.size());
  for (int i = 0; i < m_contours.size(); ++i) {
    if (m_contours[i].empty()) return false;
    for (int const id : m_contours[i]) {
      if (id < 0 || id >= count) return false;
      isOnContour[id] = true;
      polygons[i].append(m_points.uvs[id]);
    }
  }
  // Points off the contours must lie strictly inside the region, because boundaryCounts is false.
  for (int id = 0; id < count; ++id) {
    if (isOnContour[id]) continue;
    if (!isPntInAnyPolygonalRegion(polygons, m_points.uvs[id], /*boundaryCounts=*/false, /*skipClosureCheck=*/true)) {
      return false;
    }
  }
  for (int const(&ends)[2] : m_segments) {
    if (std::min(ends[0], ends[1]) >= 0 && std::max(ends[0], ends[1]) < count) continue;
    return A_FAIL(false, 5, "Invalid segment start/end point index");
  }
  return true;
}

Err AutoCreasing::makeAutoCreasing(Arr<Arr<Arr<int>>>& subRegions, Arr<int[2]>& innerSegments, bool mergeFixedQuads,
                                   OwnerArr<ACCurvedEdgeVertex>* curvedEdgeVertices, bool useExactArithmetic,
                                   bool segmentRegionsOnly) {
  if (dbgPrintCreasingInput) dbgPrintAutoCreasingInput(m_points.uvs, m_points.heights, m_contours, m_segments);
  Arr<int[3]> triangles, neighbours;
  if (triangulate(useExactArithmetic, triangles, neighbours)) return ERR_FAILURE;
  m_faces.reset(new WingedEdgeDataStructure(m_points.size(), triangles, neighbours));
  // The order matters from here on. Swapping needs the marks to leave fixed edges alone, and
  // flatness is judged after it because a swap changes the normals of both triangles. Inner
  // segments show up once the flat edges are gone.
  classifyEdges(mergeFixedQuads);
  swapDiagonals();
  if (markCoplanarAutoCreaseEdges()) return ERR_FAILURE;
  if (removeFlatEdgesAndCollectInnerSegments(innerSegments)) return ERR_FAILURE;
  if (curvedEdgeVertices && mergeAlongCurves(*curvedEdgeVertices, mergeFixedQuads)) return ERR_FAILURE;
  if (segmentRegionsOnly && extractFaceRegions(*m_faces, m_contours, m_segments)) return ERR_FAILURE;
  return identifySubRegions(subRegions);
}

// Gives triangles and neighbours as the winged edges want them.
Err AutoCreasing::triangulate(bool useExactArithmetic, Arr<int[3]>& triangles, Arr<int[3]>& neighbours) {
  Arr<std::pair<int, int>> pairs;
  pairs.reserve(m_segments.size());
  for (int const(&ends)[2] : m_segments) pairs.append({ends[0], ends[1]});
  Owner<DelaunayEdgeIter> const edges(new ContourAndSegmentEdgeIter(m_contours, pairs));
  Arr<double[2]> holePoints;
  if (DelaunayTriangulation::determineHolePtsForPlanarDomain(m_contours, m_points.uvs, /*outerLoopsClockwise=*/false,
                                                             holePoints, /*firstLoopIsOuter=*/false)) {
    return ERR_FAILURE;
  }
  int const count = m_points.size();
  DelaunayTriangulation triangulation(m_points.uvs, edges, holePoints, /*isPlanarStraightLineGraph=*/true,
                                      useExactArithmetic, /*envForPerturbation=*/nullptr);
  triangulation.setMaximumVertexNumber(0);
  // Version 0 stands for rules without perturbation, so geometry made under it must not get any.
  bool const perturbs = m_version >= 1 && !DebugModes::NoPerturbationForDelaunayTriangulation.isSet();
  bool hasDuplicates;
  if (triangulation.makeTriangulation(triangles, perturbs, &hasDuplicates, nullptr, &neighbours, nullptr, nullptr)) {
    return ERR_FAILURE;
  }
  // An added point would have no height, so it is a failure here rather than a new corner.
  if (m_points.size() != count) {
    return A_FAIL(ERR_FAILURE, 5, "Invalid input vertices or contours in AutoCreasing::makeAutoCreasing");
  }
  // Corners are counted from 1 and become indices from 0, while neighbours count from 0 already
  // and just change places: {n0, n1, n2} becomes {n2, n0, n1}, because the side from corner 0 to
  // corner 1 lies across from corner 2.
  for (int(&corners)[3] : triangles) {
    for (int& corner : corners) --corner;
  }
  // From the neighbours across from the corners to those across the sides that start there.
  for (int(&triangle)[3] : neighbours) std::rotate(triangle, triangle + 2, triangle + 3);
  return ERR_SUCCESS;
}

void AutoCreasing::classifyEdges(bool markQuads) {
  Arr<WingedEdgeDataStructure::Edge> const& edges = m_faces->getEdges();
  markContours(*m_faces, m_contours, m_marks);
  // Segments come after the contours, so an edge that is both ends up as a segment.
  for (int const(&ends)[2] : m_segments) {
    int const e = m_faces->getEdgeId(ends[0], ends[1]);
    if (e >= 0) m_marks[e] = CM_SEGMENT;
  }
  if (!markQuads) return;
  // A negative wing means there is no edge there, so such a diagonal doesn't count as enclosed.
  auto const isFixed = [&](int e) { return e >= 0 && (m_marks[e] == CM_CONTOUR || m_marks[e] == CM_SEGMENT); };
  for (int e = 0; e < edges.size(); ++e) {
    WingedEdgeDataStructure::Edge const& edge = edges[e];
    if (m_marks[e] == CM_INTERNAL && isFixed(edge.edgeLeftPrev) && isFixed(edge.edgeLeftNext) &&
        isFixed(edge.edgeRightPrev) && isFixed(edge.edgeRightNext) && isQuadConvexEnough(getQuad(e), NEARLY_STRAIGHT)) {
      // This mark takes the diagonal out of swapping and the flatness test, which look at internal
      // edges, and gets it removed later even if the quad is bent.
      m_marks[e] = CM_QUAD_DIAGONAL;
    }
  }
}

AutoCreasing::Quad AutoCreasing::getQuad(int e) const {
  Arr<WingedEdgeDataStructure::Edge> const& edges = m_faces->getEdges();
  int const a = edges[e].vertexStart;
  // Both wings used below touch a, but either may be stored in the opposite direction, so the end
  // that isn't a has to be picked.
  auto const getOtherEnd = [&](int wing) {
    return edges[wing].vertexStart == a ? edges[wing].vertexEnd : edges[wing].vertexStart;
  };
  return {a, edges[e].vertexEnd, getOtherEnd(edges[e].edgeRightNext), getOtherEnd(edges[e].edgeLeftPrev)};
}

// Only the angles at the diagonal matter.
bool AutoCreasing::isQuadConvexEnough(Quad const& quad, double limit) const {
  // Each angle spans the corners of both triangles at one end of the diagonal. If it exceeds a
  // half turn, the other diagonal would leave the quad. An angle of 175 degrees is thus too wide
  // for a swap, whose limit is 170, but not for merging a fixed quad.
  XYZ const up(0, 0, 1), a = m_points[quad.a], b = m_points[quad.b], c = m_points[quad.c], d = m_points[quad.d];
  return vecAngle(c - a, d - a, up) <= limit && vecAngle(d - b, c - b, up) <= limit;
}

void AutoCreasing::swapDiagonals() {
  if (m_swapCriteria != ACDiagonalSwapShorter && m_swapCriteria != ACDiagonalSwapHigher) return;
  bool isSwapped = true;
  // A swap can make a neighbouring edge worth swapping, so passes repeat until one changes
  // nothing, 99 at most.
  for (int pass = 1; isSwapped && pass < MAX_SWAP_PASSES; ++pass) {
    isSwapped = false;
    for (int e = 0; e < m_marks.size(); ++e) {
      if (m_marks[e] != CM_INTERNAL || !shouldSwap(e)) continue;
      // The edge keeps its index and its mark, so the new diagonal can be looked at again in a
      // later pass.
      m_faces->swapEdge(e);
      isSwapped = true;
    }
  }
}

bool AutoCreasing::shouldSwap(int e) const {
  // An edge at the rim that isn't a contour side, which happens when a contour runs through a point, is refused later.
  WingedEdgeDataStructure::Edge const& edge = m_faces->getEdges()[e];
  if (edge.faceLeft < 0 || edge.faceRight < 0) return false;
  Quad const quad = getQuad(e);
  XYZ const a = m_points[quad.a], b = m_points[quad.b], c = m_points[quad.c], d = m_points[quad.d];
  // Strict comparisons leave ties alone, so a swap isn't undone by the next pass. With heights a =
  // 0, b = 2, c = 1 and d = 3, the diagonal moves to c and d because 3 > 2, and then stays.
  bool const isBetter =
      m_swapCriteria == ACDiagonalSwapHigher ? std::max(c.z, d.z) > std::max(a.z, b.z) : vecDist(a, b) > vecDist(c, d);
  return isBetter && isQuadConvexEnough(quad, MAX_SWAP_ANGLE);
}

Err AutoCreasing::markCoplanarAutoCreaseEdges() {
  Arr<XYZ> normals;
  if (computeFaceNormals(normals)) return ERR_FAILURE;
  for (int e = 0; e < m_marks.size(); ++e) {
    if (m_marks[e] != CM_INTERNAL) continue;
    WingedEdgeDataStructure::Edge const& edge = m_faces->getEdges()[e];
    if (edge.faceLeft < 0 || edge.faceRight < 0) {
      return A_FAIL(ERR_FAILURE, 8, "Unexpected Error - An internal edge does not have valid triangles on both sides");
    }
    if (vecsAreParallelExact(normals[edge.faceLeft], normals[edge.faceRight])) m_marks[e] = CM_FLAT;
  }
  return ERR_SUCCESS;
}

// Of triangles.
Err AutoCreasing::computeFaceNormals(Arr<XYZ>& normals) const {
  normals.resize(m_faces->getNumFaces());
  Arr<int> corners;
  for (int face = 0; face < normals.size(); ++face) {
    if (m_faces->getFaceLoopVertices(face, 0, corners)) return ERR_FAILURE;
    // Three corners stand for the whole face, so this must run before any edge is removed and
    // faces grow beyond triangles.
    XYZ const start = m_points[corners[0]], a = m_points[corners[1]] - start, b = m_points[corners[2]] - start;
    // The product itself is too short to have a direction where the triangle is tiny.
    if (vecCrossUnit(a, b, normals[face])) vecCross(a, b, normals[face]);
  }
  return ERR_SUCCESS;
}

Err AutoCreasing::removeFlatEdgesAndCollectInnerSegments(Arr<int[2]>& innerSegments) {
  // Flat edges and quad diagonals get one common mark, so a single removal takes both.
  for (int& mark : m_marks) {
    if (mark == CM_FLAT || mark == CM_QUAD_DIAGONAL) mark = CM_REMOVED;
  }
  if (m_faces->removeMarkedEdges(m_marks, CM_REMOVED)) return ERR_FAILURE;
  for (int e = 0; e < m_marks.size(); ++e) {
    WingedEdgeDataStructure::Edge const& edge = m_faces->getEdges()[e];
    // The same face on both sides means that the segment divides nothing, as when it ends in the
    // middle of a face. It is handed to the caller and then taken out, so that it doesn't show up
    // in the loops of that face.
    if (m_marks[e] != CM_SEGMENT || edge.faceLeft != edge.faceRight) continue;
    m_marks[e] = CM_INNER_SEGMENT;
    int const ends[2] = {edge.vertexStart, edge.vertexEnd};
    innerSegments.append(ends);
  }
  return m_faces->removeMarkedEdges(m_marks, CM_INNER_SEGMENT) ? ERR_FAILURE : ERR_SUCCESS;
}

Err AutoCreasing::mergeAlongCurves(OwnerArr<ACCurvedEdgeVertex>& curvedEdgeVertices, bool mergeFixedQuads) {
  CurvedSideMerger merger(*m_faces, m_points, curvedEdgeVertices);
  merger.updateCurvedEdgeVertexFlags();
  // The edges have changed since the first marking, so the marks are made anew. Quad diagonals are
  // left out, as finding them relies on triangles on both sides.
  classifyEdges(/*markQuads=*/false);
  if (merger.mergeFacesAlongCurvedEdges(m_marks, mergeFixedQuads)) return ERR_FAILURE;
  merger.updateCurvedEdgeVertexFlags();
  return ERR_SUCCESS;
}

Err AutoCreasing::identifySubRegions(Arr<Arr<Arr<int>>>& subRegions) const {
  static char const COMPLAINT[] = "Error in AutoCreasing::identifySubRegions";
  subRegions.resize(m_faces->getNumFaces());
  Arr<double[2]> polygon;
  auto const isClockwise = [&](Arr<int> const& loop) {
    polygon.clear();
    for (int const id : loop) polygon.append(m_points.uvs[id]);
    return isPolygonClockwise(polygon);
  };
  for (int face = 0; face < subRegions.size(); ++face) {
    Arr<Arr<int>>& loops = subRegions[face];
    if (m_faces->getFaceLoops(face, loops)) return A_FAIL(ERR_FAILURE, 5, COMPLAINT);
    // A single loop has nothing to be ordered against and is kept without a look at its direction.
    if (loops.size() < 2) continue;
    // The outer loop runs counter-clockwise and holes run clockwise. It trades places with the
    // first one, so {hole, hole, outer} starts with the outer loop afterwards. A face whose loops
    // are all clockwise is a failure.
    Arr<int>* const outer = std::find_if_not(loops.begin(), loops.end(), isClockwise);
    if (outer == loops.end()) return A_FAIL(ERR_FAILURE, 5, COMPLAINT);
    std::swap(loops[0], *outer);
  }
  return ERR_SUCCESS;
}
