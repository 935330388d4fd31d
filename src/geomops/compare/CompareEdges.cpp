/*
 * Finds the edges of one geometry that may match an edge of the other, and measures where two such
 * edges coincide on their faces. findComparisonEdges pairs edges by their tags and the tags of the
 * faces beside them. compareEdgeGeoms first compares the stored points in the parameters of face
 * A, and asks for overlaps only if those differ and the caller wants intervals. Overlaps are kept
 * in a map that the caller owns, so a pair needn't be worked out again for its second face.
 */
#include "geomops/compare/CompareEdges.h"

#include <algorithm>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryComparison";

// Counterparts

namespace {

// The active faces of an edge.
struct EdgeFaces {
  // A side without an active face keeps null and -1, so -1 is an error only beside a face.
  Face const* m_faces[2] = {nullptr, nullptr};
  int m_tags[2] = {-1, -1};

  explicit EdgeFaces(Edge const& edge) {
    for (int side : {0, 1}) {
      Face const* const face = edge.getFace(side);
      if (!face || !face->isActive()) continue;
      m_faces[side] = face;
      m_tags[side] = face->getTag();
    }
  }

  bool contain(Face const* face) const { return face == m_faces[0] || face == m_faces[1]; }
  Err checkTags() const {
    for (int side : {0, 1}) {
      if (m_faces[side] && m_tags[side] == -1) return A_FAIL(ERR_FAILURE, 5, "Unset face tag.");
    }
    return ERR_SUCCESS;
  }
  // The order of the sides doesn't matter: {3, 7} matches {7, 3}, and an edge with one face, {3,
  // -1}, matches {-1, 3}.
  bool haveTagsOf(EdgeFaces const& other) const { return std::is_permutation(m_tags, m_tags + 2, other.m_tags); }
};

// Whether the candidate runs between faces with these tags, one of which should be `face`.
Err runsBetween(EdgeFaces const& faces, Edge const& candidate, Face const* face, bool* matches) {
  EdgeFaces const candidateFaces(candidate);
  if (Err const err = candidateFaces.checkTags()) return err;
  *matches = candidateFaces.haveTagsOf(faces);
  // This only warns: the match stands, since the tags decide.
  if (*matches && !candidateFaces.contain(face)) {
    A_WARN(8, "Found an edge with matching edge/face tags, but the face itself does not match.");
  }
  return ERR_SUCCESS;
}

}

Err findComparisonEdges(Edge const* edge, int geomIdx, Face const* face0, Face const* face1, EdgesByTag const* edgeMaps,
                        FacesByTag const* faceMaps, bool byTagOnly, Arr<Edge const*>* edges, bool* foundByTag) {
  if (edges) edges->clear();
  if (foundByTag) *foundByTag = false;
  if (!edge || (geomIdx != 0 && geomIdx != 1) || !face0 || !face1 || !edgeMaps || !faceMaps || !edges || !foundByTag) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findComparisonEdges.");
  }
  if (edge->getTag() == -1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unset edge tag.");
  int const otherIdx = 1 - geomIdx;
  Face const *const ownFace = geomIdx == 0 ? face0 : face1, *const otherFace = geomIdx == 0 ? face1 : face0;
  EdgeFaces const faces(*edge);
  if (!faces.contain(ownFace)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for findComparisonEdges: edge does not lie on either face.");
  }
  if (Err const err = faces.checkTags()) return err;

  bool matches = false;
  if (auto const found = edgeMaps[otherIdx].find(edge->getTag()); found != edgeMaps[otherIdx].end()) {
    if (!found->second) return A_FAIL(ERR_FAILURE, 8, "Null edge.");
    if (Err const err = runsBetween(faces, *found->second, otherFace, &matches)) return err;
    if (matches) {
      *foundByTag = true;
      edges->append(found->second);
      return ERR_SUCCESS;
    }
  }
  // The same two face tags can't occur unless the other geometry has the neighbour across the
  // edge. For an edge between its own face 4 and face 9, a map without 9 ends the search here with
  // no edges and success.
  if (byTagOnly || !faceMaps[otherIdx].count(faces.m_tags[1 - edge->getSide(ownFace)])) return ERR_SUCCESS;

  for (ConstEdgeLoopIter it(otherFace); !it.isDone(); it.increment()) {
    if (Err const err = runsBetween(faces, *it.data(), otherFace, &matches)) return err;
    // Several edges may be added here, and foundByTag stays false for them.
    if (matches) edges->append(it.data());
  }
  return ERR_SUCCESS;
}

// Comparison

namespace {

// Whether the edges have the same points in the parameters of face A, each in the order of its loop.
Err havePntsInCommon(Edge const& edgeA, int sideA, Edge const& edgeB, int sideB, TrfUV const* uvMap, bool* same) {
  *same = false;
  int const numPnts = edgeA.numPnts();
  if (edgeB.numPnts() != numPnts) return ERR_SUCCESS;
  // If one edge runs with its loop and the other against it, B is read backwards: with 4 points,
  // point 0 of A meets point 3 of B.
  bool const isReversed = edgeA.runsWithLoop(sideA) != edgeB.runsWithLoop(sideB);
  for (int i = 0; i < numPnts; ++i) {
    UV const uvA = edgeA.getPnt(i)[sideA];
    UV uvB = edgeB.getPnt(isReversed ? numPnts - 1 - i : i)[sideB];
    if (uvMap && uvMap->transformPoint(uvB)) return ERR_FAILURE;
    if (!almostEqual(uvA.u, uvB.u) || !almostEqual(uvA.v, uvB.v)) return ERR_SUCCESS;
  }
  *same = true;
  return ERR_SUCCESS;
}

EdgeIvl makeIvl(EdgeOverlap const& overlap, int edgeIdx) {
  double const* const params = overlap.m_edgeParams[edgeIdx];
  // An overlap may run down the edge: parameters 0.8 and 0.2 make start 1, so the interval becomes
  // 0.2 to 0.8 and its points are swapped with it.
  int const start = params[0] <= params[1] ? 0 : 1;
  EdgeIvl ivl;
  ivl.m_startParam = params[start];
  ivl.m_endParam = params[1 - start];
  ivl.m_startPnt = overlap.m_edgePnts[edgeIdx][start];
  ivl.m_endPnt = overlap.m_edgePnts[edgeIdx][1 - start];
  return ivl;
}

// Null: the edges can't be compared.
Arr<EdgeOverlap> const* getOverlaps(Edge const* edgeA, Edge const* edgeB, double tol, EdgePairOverlapMap* overlaps) {
  // The key is ordered, A before B, so callers must keep that order to find an earlier result.
  auto const [entry, isNew] = overlaps->try_emplace({edgeA, edgeB});
  if (isNew && findEdgeOverlaps(edgeA, edgeB, tol, &entry->second)) return nullptr;
  return &entry->second;
}

}

Err compareEdgeGeoms(Edge const* edgeA, Face const* faceA, Edge const* edgeB, Face const* faceB,
                     TessEpsCntrl const* tol, TrfUV const* uvMap, bool isIdentity, bool isTranslation, bool collectIvls,
                     EdgePairOverlapMap* overlaps, bool* edgesDiffer, Arr<EdgeIvl>* ivlsA, Arr<EdgeIvl>* ivlsB) {
  if (edgesDiffer) *edgesDiffer = true;
  int const sideA = edgeA ? edgeA->getSide(faceA) : -1, sideB = edgeB ? edgeB->getSide(faceB) : -1;
  if (sideA < 0 || sideB < 0 || !tol || (!uvMap && !isIdentity) || !overlaps || !edgesDiffer || !ivlsA || !ivlsB) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for compareEdgeGeoms.");
  }
  bool same = false;
  if (havePntsInCommon(*edgeA, sideA, *edgeB, sideB, isIdentity ? nullptr : uvMap, &same)) return ERR_FAILURE;
  *edgesDiffer = !same;
  if (!collectIvls) return ERR_SUCCESS;

  // ivlsB may hold intervals from earlier counterparts that are already mapped; the loop at the
  // end must start behind them or it would map them twice.
  int const numIvlsBefore = ivlsB->size();
  if (same) {
    ivlsA->append(EdgeIvl(edgeA));
    ivlsB->append(EdgeIvl(edgeB));
  } else {
    // Different points don't rule out that the edges coincide in part, for instance when one is
    // longer.
    Arr<EdgeOverlap> const* const found = getOverlaps(edgeA, edgeB, tol->getVertexEps(), overlaps);
    if (!found) return ERR_FAILURE;
    for (EdgeOverlap const& overlap : *found) {
      ivlsA->append(makeIvl(overlap, 0));
      ivlsB->append(makeIvl(overlap, 1));
    }
  }
  // uvMap may be null for the identity, so this return also keeps the loop below from using it.
  if (isIdentity || isTranslation) return ERR_SUCCESS;
  for (int i = numIvlsBefore; i < ivlsB->size(); ++i) {
    EdgeIvl& ivl = (*ivlsB)[i];
    if (uvMap->transformPoint(ivl.m_startPnt[sideB]) || uvMap->transformPoint(ivl.m_endPnt[sideB])) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
