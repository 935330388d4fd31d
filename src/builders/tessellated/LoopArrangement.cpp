/*
 * Sorts the loops of one face into outer loops and their holes, using the projected points and
 * their boxes. The loops are placed one after another into groups, each led by its outer loop;
 * then the holes are tested for closeness, and last the face is split into one face per group or
 * its outer loop is put in front. Distances measured while placing are kept for the later tests.
 * Loops are moved only after every test has passed, so a refusal leaves them where they were.
 */
#include "builders/tessellated/LoopArrangement.h"

#include <unordered_map>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/PolygonDistances.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

// A box holds its two lower bounds first, then its two upper ones. The gap must exceed the
// tolerance: spans 0 to 1 and 3 to 4 are apart for a tolerance of 1, but not for 2.
static bool areBoxesApart(double const* a, double const* b, double tol) {
  return a[0] > b[2] + tol || b[0] > a[2] + tol || a[1] > b[3] + tol || b[1] > a[3] + tol;
}

LoopRelation classifyLoopPair(Arr<UV> const& loopA, double const* boxA, Arr<UV> const& loopB, double const* boxB,
                              double& smallestDistSqr) {
  // A negative value tells the caller that no distance was measured, as when the boxes alone
  // settle the matter.
  smallestDistSqr = -999.0;
  if (loopA.size() < 3 || loopB.size() < 3) return A_FAIL(LrFailed, 8, "Abused by bad arguments");
  if (areBoxesApart(boxA, boxB, DOUBLE_EPS)) return LrApart;
  if (mock_closedPolylineMinDistSqr(loopA, loopB, smallestDistSqr)) return A_FAIL(LrFailed, 8, "Unexpected");
  if (smallestDistSqr < DOUBLE_EPS * DOUBLE_EPS) return LrTouching;

  // The boundaries are apart: one point of a loop tells where all of it lies.
  if (pntInsidePolygon(loopA[0], loopB)) return LrFirstInside;
  return pntInsidePolygon(loopB[0], loopA) ? LrSecondInside : LrApart;
}

namespace {

// Indices of loops: an outer one, then its holes.
using LoopGroup = Arr<int>;

// Works on one face. A step that fails has recorded why.
class LoopArranger {
 public:
  LoopArranger(Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData, int face, Arr<TessellatedBuildIssue>* counters,
               ShellBuildLog* log)
      : m_faceSet(faceSet), m_faceData(faceData), m_face(face), m_counters(counters), m_log(log) {}

  bool arrange() {
    m_groups.extend().append(0);
    for (int loop = 1; loop < m_faceData[m_face].m_loops.size(); ++loop)
      if (!placeLoop(loop)) return false;
    // Several outer loops are recorded as an issue but don't fail the face; it is split below.
    if (m_groups.size() > 1) record(IssueType::InternalMissingError, {m_face});
    // These tests must come before the results, because the groups hold indices into the present
    // order of the loops.
    if (!areHolesClearOfOuterLoops() || !areHolesClearOfEachOther()) return false;
    if (m_groups.size() > 1)
      splitFace();
    else
      putOuterLoopFirst(m_groups[0][0]);
    return true;
  }

 private:
  void record(IssueType::Enum type, std::initializer_list<int> values) const {
    recordBuildIssue(BuildIssueDetail(type, values), m_log, m_counters);
  }
  bool refuse(IssueType::Enum type, std::initializer_list<int> values) const {
    record(type, values);
    return false;
  }

  // --- Grouping

  LoopRelation classify(int a, int b) {
    TessFaceData const& data = m_faceData[m_face];
    double distSqr;
    LoopRelation const relation = classifyLoopPair(data.m_loops[a].m_projected, data.m_loops[a].m_box,
                                                   data.m_loops[b].m_projected, data.m_loops[b].m_box, distSqr);
    // Pairs settled by their boxes have no distance and get no entry; findWhetherClose measures
    // them if it has to.
    if (distSqr >= 0) m_isClose[getKey(a, b)] = isBelowVertexEps(distSqr);
    return relation;
  }

  // Stops at the first group the loop has to do with. Outer loops lie apart from each other, so a
  // loop inside one can't be inside another. Without such a group the loop starts its own, and may
  // still be taken over by a later loop.
  bool placeLoop(int loop) {
    for (int g = 0; g < m_groups.size(); ++g) {
      int const outer = m_groups[g][0];
      switch (classify(loop, outer)) {
        case LrApart:
          continue;
        case LrTouching:
          return refuse(IssueType::IntersectingOriginalLoops, {m_face, loop, outer});
        case LrFirstInside:
          return addHole(g, loop);
        case LrSecondInside:
          return takeOverGroup(g, loop);
        default:
          A_WARN(8, "InternalUtilityError - have to bailout");
          return refuse(IssueType::InternalUtilityError, {m_face, loop, outer});
      }
    }
    m_groups.extend().append(loop);
    return true;
  }

  // The loop is inside the group's outer loop, so it must be apart from the holes already there.
  // Lying inside a hole, or around one, would make an island, which is refused.
  bool addHole(int g, int loop) {
    LoopGroup& group = m_groups[g];
    for (int i = 1; i < group.size(); ++i) {
      int const hole = group[i];
      switch (classify(loop, hole)) {
        case LrApart:
          break;
        case LrTouching:
          return refuse(IssueType::IntersectingOriginalLoops, {m_face, loop, hole});
        case LrFirstInside:
        case LrSecondInside:
          return refuse(IssueType::FaceWithIslands, {m_face, group[0], loop, hole});
        case LrFailed:
          A_WARN(8, "InternalUtilityError - have to bailout");
          return refuse(IssueType::InternalUtilityError, {m_face, loop, hole});
        default:
          A_WARN(8, "InternalError - have to bailout");
          return refuse(IssueType::InternalError, {m_face, group[0], loop});
      }
    }
    group.append(loop);
    return true;
  }

  // The loop has the group's outer loop inside, and perhaps those of later groups.
  bool takeOverGroup(int g, int loop) {
    int const former = m_groups[g][0];
    // A group that has holes can't become a hole itself, for its own holes would then be islands.
    if (m_groups[g].size() > 1) return refuse(IssueType::FaceWithIslands, {m_face, loop, former, m_groups[g][1]});
    record(IssueType::OuterLoopIsNotFirst, {m_face, loop, former});
    m_groups[g].insert(0, loop);

    // The slot for the next group that stays; it falls behind `later` as soon as one has been
    // absorbed.
    int kept = g + 1;
    for (int later = g + 1; later < m_groups.size(); ++later) {
      int const outer = m_groups[later][0];
      switch (classify(loop, outer)) {
        case LrApart:
          if (kept != later) m_groups[kept].swap(m_groups[later]);
          ++kept;
          break;
        case LrSecondInside:
          if (m_groups[later].size() > 1)
            return refuse(IssueType::FaceWithIslands, {m_face, loop, outer, m_groups[later][1]});
          m_groups[g].append(outer);
          break;
        case LrTouching:
          return refuse(IssueType::IntersectingOriginalLoops, {m_face, loop, outer});
        case LrFailed:
        // Being inside a later outer loop would put this group's former outer loop in there too,
        // though outer loops are kept apart.
        case LrFirstInside:
          A_WARN(8, "InternalError - utility or logic failure - have to bailout");
          return refuse(IssueType::InternalError, {m_face, loop});
        default:
          A_WARN(8, "InternalUtilityError - have to bailout");
          return refuse(IssueType::InternalUtilityError, {m_face, loop, outer});
      }
    }
    m_groups.resize(kept);
    return true;
  }

  // --- Distances

  static uint64_t getKey(int a, int b) {
    // The smaller index goes into the upper half, so that (2, 5) and (5, 2) find the same entry.
    return static_cast<uint64_t>(std::min(a, b)) << 32 | static_cast<uint32_t>(std::max(a, b));
  }
  bool isBelowVertexEps(double distSqr) const { return distSqr < m_vertexEps * m_vertexEps; }

  // Fails when the distance can't be measured.
  Err findWhetherClose(int a, int b, bool& areClose) {
    auto const known = m_isClose.find(getKey(a, b));
    if (known != m_isClose.end()) {
      areClose = known->second;
      return ERR_SUCCESS;
    }
    Arr<TessLoopData> const& loops = m_faceData[m_face].m_loops;
    double distSqr;
    if (Err const err = mock_closedPolylineMinDistSqr(loops[a].m_projected, loops[b].m_projected, distSqr)) return err;
    areClose = m_isClose[getKey(a, b)] = isBelowVertexEps(distSqr);
    return ERR_SUCCESS;
  }

  // Each of these pairs was measured during the grouping, so the answer comes from m_isClose.
  bool areHolesClearOfOuterLoops() {
    for (int g = m_groups.size(); g-- > 0;) {
      int const outer = m_groups[g][0];
      for (int i = 1; i < m_groups[g].size(); ++i) {
        int const hole = m_groups[g][i];
        bool areClose = false;
        if (findWhetherClose(outer, hole, areClose))
          record(IssueType::InternalUtilityError, {m_face, outer, hole});
        else if (areClose)
          return refuse(IssueType::OriginalLoopsProximity, {m_face, outer, hole});
      }
    }
    return true;
  }

  bool areHolesClearOfEachOther() {
    Arr<TessLoopData> const& loops = m_faceData[m_face].m_loops;
    for (LoopGroup const& group : m_groups) {
      for (int i = 1; i < group.size(); ++i) {
        for (int k = i + 1; k < group.size(); ++k) {
          // Boxes this far apart rule out closeness, which saves measuring the distance.
          if (areBoxesApart(loops[group[i]].m_box, loops[group[k]].m_box, 2 * m_vertexEps)) continue;
          bool areClose = false;
          if (findWhetherClose(group[i], group[k], areClose)) {
            A_WARN(8, "InternalError");
            // A distance that can't be measured is recorded, but doesn't refuse the face.
            record(IssueType::InternalError, {m_face, group[i], group[k]});
          } else if (areClose) {
            return refuse(IssueType::OriginalLoopsProximity, {m_face, group[i], group[k]});
          }
        }
      }
    }
    return true;
  }

  // --- Results

  void splitFace() {
    int const oldCount = m_faceSet.size();
    // The first group keeps the old face and the others go to the end: with 10 faces and 3 groups
    // there are 12, and groups 1 and 2 become faces 10 and 11. References into the arrays are
    // taken only after they have grown.
    m_faceSet.resize(oldCount + m_groups.size() - 1);
    m_faceData.resize(oldCount + m_groups.size() - 1);
    for (int g = m_groups.size(); g-- > 1;) {
      int const newFace = oldCount + g - 1;
      TessFaceData& data = m_faceData[newFace];
      m_faceSet[newFace].setMaterialId(m_faceSet[m_face].getMaterialId());
      m_faceSet[newFace].setStatus(m_faceSet[m_face].getStatus());
      moveLoops(m_groups[g], m_faceSet[newFace].getBoundaryFW(), data.m_loops);
      data.m_plane.reset(new Plane);
      // Each new face needs a plane of its own, because orientFaceLoops turns the planes face by
      // face.
      data.m_plane->assign(*m_faceData[m_face].m_plane, /*copyEnvelope=*/true);
      data.m_sourceFace = m_face;
    }

    // The remaining loops are gathered aside, since the face's own arrays are still the source.
    // The swap then drops the entries that were emptied.
    Arr<Arr<XYZ>> boundary;
    Arr<TessLoopData> loops;
    moveLoops(m_groups[0], boundary, loops);
    m_faceSet[m_face].getBoundaryFW().swap(boundary);
    m_faceData[m_face].m_loops.swap(loops);
    m_faceData[m_face].m_sourceFace = m_face;
  }

  void moveLoops(LoopGroup const& group, Arr<Arr<XYZ>>& toBoundary, Arr<TessLoopData>& to) {
    for (int const loop : group) {
      // Leaves an empty polygon behind, so a loop may be moved only once; this holds because its
      // index stands in a single group. Points and records are added in the same order, which
      // keeps their indices matched.
      toBoundary.extend().swap(m_faceSet[m_face].getBoundaryFW()[loop]);
      to.append(std::move(m_faceData[m_face].m_loops[loop]));
    }
  }

  // Exchanges two entries and keeps the rest in place: with outer loop 2, the order 0, 1, 2
  // becomes 2, 1, 0. Both arrays must change alike.
  void putOuterLoopFirst(int outer) {
    if (outer == 0) return;
    Arr<Arr<XYZ>>& boundary = m_faceSet[m_face].getBoundaryFW();
    Arr<TessLoopData>& loops = m_faceData[m_face].m_loops;
    boundary[0].swap(boundary[outer]);
    std::swap(loops[0], loops[outer]);
  }

  Arr<TessFaceDesc>& m_faceSet;
  Arr<TessFaceData>& m_faceData;
  int const m_face;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;

  double const m_vertexEps = TessEpsCntrl().getVertexEps();
  // Each placed loop stands in one group, and the first entries of the groups are loops that lie
  // apart from each other.
  Arr<LoopGroup> m_groups;
  std::unordered_map<uint64_t, bool> m_isClose;  // pairs of loops whose distance was measured
};

}

Err arrangeFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                     int faceIndex, bool& failed, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  failed = false;
  // A face already marked unusable must not be passed in. This error leaves `failed` false, so the
  // code returned has to be checked as well.
  if (faceSet.size() != faceData.size() || faceIndex < 0 || faceIndex >= faceSet.size() ||
      faceSet[faceIndex].getStatus() == TessFaceDesc::MeshUnusable) {
    A_WARN(8, "InternalError - Inconsistent input data");
    recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {faceIndex}), log, counters);
    return ERR_FAILURE;
  }

  failed = !LoopArranger(faceSet, faceData, faceIndex, counters, log).arrange();
  if (!failed) return ERR_SUCCESS;
  if (mode == TessShapeFactory::SOLIDS_ONLY) return ERR_CANCELLED;
  // Outside the mode for solids a refused face is cleared and marked, and the call succeeds; only
  // `failed` tells the caller.
  clearFaceData(faceData[faceIndex]);
  faceSet[faceIndex].setStatus(TessFaceDesc::MeshUnusable);
  return ERR_SUCCESS;
}
