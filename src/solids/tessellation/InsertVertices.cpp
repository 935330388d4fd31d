// Vertices of a neighbouring face put into the sides of triangles, which become fans.

#include <algorithm>
#include <cstdint>
#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "solids/tessellation/TriangulationStructure.h"

// Tags the reports and exceptions raised in this source.
static char const A_SOURCE[] = "SolidUtils";

namespace {

// The segments by their ends, in either order. Of several between the same ends the last one counts.
class SegmentFinder {
 public:
  // Only positions in the list are stored, so what find returns is good as long as the list keeps
  // its order.
  explicit SegmentFinder(Arr<InsertionSegment> const& segments) {
    m_segments.reserve(segments.size());
    for (int i = 0; i < segments.size(); ++i)
      m_segments[makeKey(segments[i].m_startOutVertRefIdx, segments[i].m_endOutVertRefIdx)] = i;
  }

  // Ignores the direction, so the caller has to work out with isOnSegment which way the side runs.
  int find(int from, int to) const {
    auto const found = m_segments.find(makeKey(from, to));
    return found == m_segments.end() ? -1 : found->second;
  }

 private:
  // The higher index fills the upper half and the lower one the lower half: (3, 7) and (7, 3) both
  // give 7 << 32 | 3. The casts to 32 bits come before the widening, or the sign bits of a
  // negative index would spread into the other half.
  static std::uint64_t makeKey(int a, int b) {
    return std::uint64_t(static_cast<std::uint32_t>(std::max(a, b))) << 32 | static_cast<std::uint32_t>(std::min(a, b));
  }

  std::unordered_map<std::uint64_t, int> m_segments;
};

// With a segment from 3 to 7, a side from 7 to 3 matches only if isReversed is true, and one from
// 3 to 7 only if it is false.
bool isOnSegment(int from, int to, InsertionSegment const& segment, bool isReversed) {
  if (isReversed) std::swap(from, to);
  return from == segment.m_startOutVertRefIdx && to == segment.m_endOutVertRefIdx;
}

}

// Collects the triangles first and splits them afterwards. The collected indices stay right
// because a split puts its first part in the triangle's own place and appends the others. If a
// split fails, those made before it remain, and the caller gets ERR_FAILURE whatever the split
// returned.
Err TriangulationStructure::insertVertices(Arr<InsertionSegment> const* insertionList) {
  if (!insertionList) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::insertVertices.");
  if (insertionList->empty()) return ERR_SUCCESS;
  Arr<TriangleInsertionInfo> infos;
  if (Err err = getTrianglesToSplit(*insertionList, &infos)) return err;
  for (TriangleInsertionInfo const& info : infos)
    if (splitAtAllSides(info, *insertionList)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err TriangulationStructure::getTrianglesToSplit(Arr<InsertionSegment> const& insertionList,
                                                Arr<TriangleInsertionInfo>* infos) const {
  SegmentFinder const segments(insertionList);
  for (int i = 0; i < m_triangles.size(); ++i) {
    if (!m_triangles[i].m_active) continue;
    TriangleInsertionInfo info;
    for (int side = 0; side < 3; ++side) {
      int const from = m_triangles[i].m_outVertRefIdx[side], to = m_triangles[i].m_outVertRefIdx[(side + 1) % 3];
      int const segIdx = segments.find(from, to);
      if (segIdx < 0) continue;
      info.m_triIdx = i;
      // The finder matches both directions, so the one found is recorded here: for a segment from
      // 3 to 7, a side from 7 to 3 is stored as reversed, and splitTriangle then reads the
      // inserted vertices backwards.
      info.m_sides[side] = {segIdx, !isOnSegment(from, to, insertionList[segIdx], /*isReversed=*/false)};
    }
    if (info.m_triIdx >= 0) infos->append(info);
  }
  // Each triangle listed has at least one segment, so more triangles than segments means that two
  // triangles claim the same one. Fewer is fine: a triangle with segments on all three sides
  // counts once.
  if (infos->size() > insertionList.size()) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency in TriangulationStructure::insertVertices: numTrianglesForInsertion > numSegments.");
  }
  return ERR_SUCCESS;
}

// Only the outermost triangles of the first fan touch the other two sides, so that two rounds are enough. The indices of
// triangles further on stay as they are.
Err TriangulationStructure::splitAtAllSides(TriangleInsertionInfo const& info,
                                            Arr<InsertionSegment> const& insertionList) {
  TriSideSplittingInfo first{info}, remaining[2];
  first.m_firstSideIdx = chooseFirstInsertionSide(&info, &insertionList, /*numSidesWithInsertions=*/nullptr);
  if (Err err = splitTriangle(&first, &insertionList, &remaining)) return err;
  for (TriSideSplittingInfo const& rest : remaining) {
    // The first split has moved each leftover side to a known place in an outermost part. One
    // without a segment needs no second round.
    if (!rest.hasSplittingVertices()) continue;
    if (Err err = splitTriangle(&rest, &insertionList)) return err;
  }
  return ERR_SUCCESS;
}

bool TriangulationStructure::TriSideSplittingInfo::hasSplittingVertices() const {
  if (m_firstSideIdx < 0 || m_firstSideIdx > 2)
    return A_FAIL(false, 8, "Invalid input for TriSideSplittingInfo::hasSplittingVertices.");
  return m_sides[m_firstSideIdx].m_segIdx >= 0;
}

// Compares the squared lengths of the sides that have a segment. On failure it returns 0, which is
// also a valid side, while the count of sides stays 0.
int TriangulationStructure::chooseFirstInsertionSide(TriangleInsertionInfo const* info,
                                                     Arr<InsertionSegment> const* insertionList,
                                                     int* numSidesWithInsertions) const {
  if (numSidesWithInsertions) *numSidesWithInsertions = 0;
  if (!info || !insertionList)
    return A_FAIL(0, 8, "Invalid input for TriangulationStructure::chooseFirstInsertionSide.");
  if (info->m_triIdx < 0 || info->m_triIdx >= m_triangles.size())
    return A_FAIL(0, 8, "triIdx is out of range in TriangulationStructure::chooseFirstInsertionSide.");
  TriangulationTriangle const& triangle = m_triangles[info->m_triIdx];
  if (!triangle.m_active)
    return A_FAIL(0, 8, "TriangulationStructure::chooseFirstInsertionSide called for an inactive triangle.");

  int longest = -1, numSides = 0;
  // Below any squared length, so that even a side of length zero can be chosen.
  double maxLengthSquared = -1;
  for (int side = 0; side < 3; ++side) {
    if (info->m_sides[side].m_segIdx == -1) continue;
    ++numSides;
    XYZ const along = getOutVertRefPosition(triangle.m_outVertRefIdx[(side + 1) % 3]) -
                      getOutVertRefPosition(triangle.m_outVertRefIdx[side]);
    double const lengthSquared = vecDot(along, along);
    // On a tie the earlier side stays: lengths 3, 5, 5 give side 1.
    if (lengthSquared <= maxLengthSquared) continue;
    maxLengthSquared = lengthSquared;
    longest = side;
  }
  if (longest < 0) {
    return A_FAIL(0, 8, "Inconsistency in TriangulationStructure::chooseFirstInsertionSide: maxSideIdx was not set.");
  }
  if (numSidesWithInsertions) *numSidesWithInsertions = numSides;
  return longest;
}

// Runs before splitTriangle touches the mesh, so that a refused split leaves the triangles as they
// were.
Err TriangulationStructure::checkSplit(TriSideSplittingInfo const* info,
                                       Arr<InsertionSegment> const* insertionList) const {
  if (!info || !insertionList)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TriangulationStructure::splitTriangle.");
  if (info->m_triIdx < 0 || info->m_triIdx >= m_triangles.size()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for TriangulationStructure::splitTriangle: idxOfTriToSplit is out of range.");
  }
  TriangulationTriangle const& triangle = m_triangles[info->m_triIdx];
  if (!triangle.m_active) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for TriangulationStructure::splitTriangle: triangle to split is inactive.");
  }
  int const side = info->m_firstSideIdx;
  if (side < 0 || side > 2) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for TriangulationStructure::splitTriangle: firstSideIdx is out of range.");
  }
  auto const [segIdx, isReversed] = info->m_sides[side];
  if (segIdx < 0 || segIdx >= insertionList->size()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Inconsistency in TriangulationStructure::splitTriangle: firstSegIdx is out of range.");
  }
  InsertionSegment const& segment = (*insertionList)[segIdx];
  // A wrong direction flag would put the vertices in from the far end, and the triangles of the
  // fan would overlap.
  if (!isOnSegment(triangle.m_outVertRefIdx[side], triangle.m_outVertRefIdx[(side + 1) % 3], segment, isReversed)) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency in TriangulationStructure::splitTriangle: segment's start/end vertices do not match "
                  "triangle's start/end vertices.");
  }
  // Without vertices, splitTriangle would compute the index of its last part as oldCount - 1,
  // which belongs to a triangle that is already there.
  if (segment.m_insertionVerts.empty()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Inconsistency in TriangulationStructure::splitTriangle: numInsertionVerts is zero.");
  }
  return ERR_SUCCESS;
}

// Replaces a triangle by a fan around the corner opposite the side: n inserted vertices give n + 1
// parts. Triangle 4 of 50 with corners 10, 11, 12 and the vertices 20, 21 on side 0 becomes {12,
// 10, 20} at 4, {12, 20, 21} at 50 and {12, 21, 11} at 51.
Err TriangulationStructure::splitTriangle(TriSideSplittingInfo const* info, Arr<InsertionSegment> const* insertionList,
                                          TriSideSplittingInfo (*remaining)[2], Arr<int>* triIndicesAfterSplit) {
  if (remaining) std::fill_n(*remaining, 2, TriSideSplittingInfo());
  if (triIndicesAfterSplit) triIndicesAfterSplit->clear();
  if (Err err = checkSplit(info, insertionList)) return err;

  int const side = info->m_firstSideIdx, triIdx = info->m_triIdx, oldCount = m_triangles.size();
  InsertionSegment const& segment = (*insertionList)[info->m_sides[side].m_segIdx];
  int const numVerts = segment.m_insertionVerts.size();
  if (s_dbgDrawSolidFaceting) {
    debugDrawTriangle(triIdx);
    debugDrawVertexInsertionsForOneSeg(&segment);
  }

  // A copy, because the first part overwrites this place and appending may move the array.
  TriangulationTriangle const whole = m_triangles[triIdx];
  int const apex = whole.m_outVertRefIdx[(side + 2) % 3];
  int from = whole.m_outVertRefIdx[side];
  auto const append = [&](int index, int to) {
    // The old corners in the order apex, from, to are only rotated, so each part keeps the winding
    // of the whole.
    TriangulationTriangle const part{{apex, from, to}, true};
    if (index == triIdx) {
      m_triangles[index] = part;
    } else {
      m_triangles.append(part);
    }
    if (triIndicesAfterSplit) triIndicesAfterSplit->append(index);
    if (s_dbgDrawSolidFaceting) debugDrawTriangle(index);
    from = to;
  };
  for (int i = 0; i < numVerts; ++i) {
    append(i == 0 ? triIdx : oldCount + i - 1,
           segment.m_insertionVerts[info->m_sides[side].m_reversed ? numVerts - 1 - i : i]);
  }
  int const last = oldCount + numVerts - 1;
  append(last, whole.m_outVertRefIdx[(side + 1) % 3]);

  // Sides are numbered anew in the parts. In the first, side 0 runs from the apex to the old
  // start; in the last, side 2 runs from the old end to the apex. Both keep their old direction,
  // so the reversed flags carry over unchanged.
  if (remaining) {
    TriSideSplittingInfo &atStart = (*remaining)[0], &atEnd = (*remaining)[1];
    atStart.m_firstSideIdx = 0;
    atStart.m_triIdx = triIdx;
    atStart.m_sides[0] = info->m_sides[(side + 2) % 3];
    atEnd.m_firstSideIdx = 2;
    atEnd.m_triIdx = last;
    atEnd.m_sides[2] = info->m_sides[(side + 1) % 3];
  }
  return ERR_SUCCESS;
}
