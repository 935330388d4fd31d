// Which vertices of neighbouring faces are one point, and which have to be put into the other face's triangles. Vertices
// are matched by their places along the edge between the faces, not by their distances.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "solids/tessellation/FacetSolidOrShellHelper.h"
#include "topology/Orientation.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SolidUtils";

namespace {

constexpr double GAP_SHARE = 0.25;  // of the least gap between two vertices: all that the tolerance may take up

// For each boundary point the one before it in its loop.
Arr<int> getPointsBefore(Arr<int> const& numPntsInLoop) {
  Arr<int> before;
  for (int const numPnts : numPntsInLoop) {
    int const first = before.size();
    for (int i = 0; i < numPnts; ++i) before.append(first + (i == 0 ? numPnts : i) - 1);
  }
  return before;
}

}

Err FacetSolidOrShellHelper::computeJoiningInfo(TriangulationJoiningInfo* joiningInfo) {
  std::vector<SegmentVertex> verts;
  for (int i = 0; i < m_faceArr.size(); ++i)
    if (Err err = placeBoundaryVertices(i, &verts)) return err;
  verts = sortAlongSegments(verts);
  for (auto vert = verts.cbegin(); vert != verts.cend();) {
    SegmentVertices onSegment;
    for (int side = 0, segment = vert->m_segment; side < 2; ++side) {
      auto const first = vert;
      while (vert != verts.cend() && vert->m_segment == segment && vert->m_side == side) ++vert;
      onSegment[side] = {first, vert};
    }
    double length;
    if (Err err = measureSegment(onSegment, &length)) return err;
    if (Err err = joinSegment(onSegment, length, joiningInfo)) return err;
  }
  return ERR_SUCCESS;
}

Err FacetSolidOrShellHelper::placeBoundaryVertices(int faceIdx, std::vector<SegmentVertex>* verts) {
  FacetingInfo const& info = m_faceFacetingInfos[faceIdx];
  if (info.m_bndInfo.m_hasArtificialEdgeSegs) {
    return A_FAIL(ERR_SINGULAR, 8,
                  "Inconsistency in solid faceting: a triangulation output vertex maps to a singular edge.");
  }
  Arr<TriInputEdgeSegOnFace> const& segs = info.m_bndInfo.m_triInputEdgeSegsOnFace;
  std::vector<int> vertAtPnt(segs.size(), -1);
  for (int i = 0; i < info.m_vertexInfos.size(); ++i) {
    FacetingVertexInfo const& vert = info.m_vertexInfos[i];
    int const outVertRefIdx = m_firstOutVertRefs[faceIdx] + i;
    if (vert.m_kind == FacetingVertexInfo::OTHER_POINT) continue;
    int const prev = vert.m_prevOrigVertIdx, next = vert.m_nextOrigVertIdx;
    if (std::min(prev, next) < 0 || std::max(prev, next) >= segs.size())
      return A_FAIL(ERR_FAILURE, 8, "prevOrigVertIdx or nextOrigVertIdx is invalid in solid faceting.");

    bool const isAtNext = vert.m_param > 1 - DOUBLE_EPS;
    if (isAtNext || vert.m_param < DOUBLE_EPS) {
      vertAtPnt[isAtNext ? next : prev] = outVertRefIdx;
    } else if (Err err = placeOnSegment(segs[prev], outVertRefIdx, vert.m_param, verts)) {
      return err;
    }
  }
  if (Err err = findSharedVertices(*m_faceArr[faceIdx], segs, &vertAtPnt)) return err;

  // A vertex at a given point ends one segment and starts the next.
  Arr<int> const before = getPointsBefore(info.m_bndInfo.m_numPntsInLoop);
  for (int pnt = 0; pnt < segs.size(); ++pnt) {
    if (vertAtPnt[pnt] < 0) continue;
    if (Err err = placeOnSegment(segs[before[pnt]], vertAtPnt[pnt], 1, verts)) return err;
    if (Err err = placeOnSegment(segs[pnt], vertAtPnt[pnt], 0, verts)) return err;
  }
  return ERR_SUCCESS;
}

// Where the boundary of a face touches itself at a corner, its triangles use one vertex alone, which knows only one of the
// points there.
Err FacetSolidOrShellHelper::findSharedVertices(Face const& face, Arr<TriInputEdgeSegOnFace> const& segs,
                                                std::vector<int>* vertAtPnt) {
  std::vector<int> const known = *vertAtPnt;
  for (int pnt = 0; pnt < segs.size(); ++pnt) {
    Edge const* const edge = segs[pnt].m_pEdge;
    if (known[pnt] >= 0 || !edge || segs[pnt].m_edgeSegIdx != 0) continue;
    XYZ corner;
    if (edge->evalxyz(0, &face, corner, /*d1=*/nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
    auto const shared = std::find_if(known.begin(), known.end(), [&](int vert) {
      return vert >= 0 && vecDist(m_triStructure.getOutVertRefPosition(vert), corner) < m_vertexEps;
    });
    if (shared == known.end()) continue;
    (*vertAtPnt)[pnt] = *shared;
    m_sharesVertices = true;
  }
  return ERR_SUCCESS;
}

// The parameter comes as the loop runs.
Err FacetSolidOrShellHelper::placeOnSegment(TriInputEdgeSegOnFace const& seg, int outVertRefIdx, double param,
                                            std::vector<SegmentVertex>* verts) const {
  Edge const* const edge = seg.m_pEdge;
  EdgeSegments const& segments = m_edgeSegments.at(edge);
  int const side = seg.m_faceIdx, numSegs = segments.m_counts[side];
  if (seg.m_edgeSegIdx < 0 || seg.m_edgeSegIdx >= numSegs)
    return A_FAIL(ERR_FAILURE, 8, "Inconsistency in solid faceting: adjacentEdgeSegIndex is out of range.");
  Face* onlyFace;
  if (edge->isSingleSided(&onlyFace)) return ERR_SUCCESS;  // the border of an open shell
  int const idxOnSide0 = side == 0 ? seg.m_edgeSegIdx : numSegs - 1 - seg.m_edgeSegIdx;
  verts->push_back({segments.m_first + idxOnSide0, side, outVertRefIdx, toLoopParam(edge, side, param)});
  return ERR_SUCCESS;
}

// By segment, then by side, then by parameter.
std::vector<FacetSolidOrShellHelper::SegmentVertex> FacetSolidOrShellHelper::sortAlongSegments(
    std::vector<SegmentVertex> const& verts) const {
  auto const getPlace = [](SegmentVertex const& vert) { return 2 * vert.m_segment + vert.m_side; };
  std::vector<int> firsts(2 * m_numSegments + 1);
  for (SegmentVertex const& vert : verts) ++firsts[getPlace(vert) + 1];
  std::partial_sum(firsts.begin(), firsts.end(), firsts.begin());
  std::vector<SegmentVertex> sorted(verts.size());
  std::vector<int> next(firsts);
  for (SegmentVertex const& vert : verts) sorted[next[getPlace(vert)]++] = vert;
  for (int i = 0; i < 2 * m_numSegments; ++i) {
    std::sort(sorted.begin() + firsts[i], sorted.begin() + firsts[i + 1],
              [](SegmentVertex const& a, SegmentVertex const& b) { return a.m_param < b.m_param; });
  }
  return sorted;
}

// Both sides must see the same chord. Each of its ends may lie a tolerance off on either face.
Err FacetSolidOrShellHelper::measureSegment(SegmentVertices const& verts, double* length) const {
  double lengths[2];
  for (int side = 0; side < 2; ++side) {
    if (verts[side].size() < 2) {
      return A_FAIL(ERR_FAILURE, 5,
                    "Inconsistency in solid faceting: an edge triangulation segment has fewer than two output "
                    "vertices.");
    }
    XYZ const start = m_triStructure.getOutVertRefPosition(verts[side].front().m_outVertRefIdx);
    XYZ const end = m_triStructure.getOutVertRefPosition(verts[side].back().m_outVertRefIdx);
    lengths[side] = (end - start).length();
  }
  if (std::min(lengths[0], lengths[1]) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "Degenerate triangulation edge segment in solid faceting.");
  if (std::fabs(lengths[1] - lengths[0]) > std::max(DOUBLE_EPS, 4 * m_vertexEps)) {
    return A_FAIL(ERR_FAILURE, 5,
                  "Triangulation edge segment lengths differ on two sides of an edge in solid faceting.");
  }
  *length = lengths[0];
  return ERR_SUCCESS;
}

namespace {

// How far apart two places along a segment may be to be one.
template <class SegmentVertices>
double getPlaceTolerance(SegmentVertices const& verts, double tol) {
  double gap = 1e30;
  for (auto const& side : verts)
    for (std::size_t i = 1; i < side.size(); ++i) gap = std::min(gap, side[i].m_param - side[i - 1].m_param);
  bool const hasInnerVerts = verts[0].size() > 2 || verts[1].size() > 2;
  if (!hasInnerVerts || tol <= GAP_SHARE * gap) return tol;
  if (tol * 0.1 > GAP_SHARE * gap) {
    A_WARN(5,
           "Very closely spaced triangulation vertices: solid faceting may not be able to merge the faces' "
           "triangulations.");
  }
  return GAP_SHARE * gap;
}

}

// Walks along both sides at once.
Err FacetSolidOrShellHelper::joinSegment(SegmentVertices const& verts, double length,
                                         TriangulationJoiningInfo* joiningInfo) const {
  double const tol = getPlaceTolerance(verts, m_vertexEps / length);
  auto const areBothAt = [&](double place, SegmentVertex const& a, SegmentVertex const& b) {
    return std::fabs(a.m_param - place) <= tol && std::fabs(b.m_param - place) <= tol;
  };
  if (!areBothAt(0, verts[0].front(), verts[1].front())) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency or tolerance issue in solid faceting: initial vertices for edge segment do not "
                  "coincide at start of edge segment.");
  }
  if (Err err = joiningInfo->addToMergeList(verts[0].front().m_outVertRefIdx, verts[1].front().m_outVertRefIdx))
    return err;

  std::size_t at[2] = {0, 0};
  Arr<int> pending[2];  // vertices of the other side since this side's latest one
  while (at[0] + 1 < verts[0].size() && at[1] + 1 < verts[1].size()) {
    double const place0 = verts[0][at[0] + 1].m_param, place1 = verts[1][at[1] + 1].m_param;
    bool const advances[2] = {place0 - tol <= place1, place1 - tol <= place0};
    for (int side = 0; side < 2; ++side) {
      if (!advances[side]) continue;
      int const from = verts[side][at[side]].m_outVertRefIdx, to = verts[side][++at[side]].m_outVertRefIdx;
      if (!advances[1 - side]) pending[1 - side].append(to);
      if (pending[side].empty()) continue;
      if (Err err = joiningInfo->addInsertionList(from, to, &pending[side])) return err;
      pending[side].clear();
    }
    if (!advances[0] || !advances[1]) continue;
    if (Err err = joiningInfo->addToMergeList(verts[0][at[0]].m_outVertRefIdx, verts[1][at[1]].m_outVertRefIdx))
      return err;
  }
  if (at[0] + 1 < verts[0].size() || at[1] + 1 < verts[1].size()) {
    return A_FAIL(
        ERR_FAILURE, 5,
        "Inconsistency in solid faceting: we reached the end of the list of vertices on one face, but not the "
        "other.");
  }
  if (!areBothAt(1, verts[0].back(), verts[1].back())) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency or tolerance issue in solid faceting: final vertices for edge segment do not coincide "
                  "at end of edge segment.");
  }
  return ERR_SUCCESS;
}
