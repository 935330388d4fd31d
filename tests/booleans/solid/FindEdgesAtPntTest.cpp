/*
 * Asks findEdgesAtPnt which edges meet at a place on a given edge, for closed and open corners and
 * for a place inside an edge. Answers are compared by the tags of the edges and by the points they
 * evaluate to, so the tests don't depend on the order of the result. The sample solid has to
 * outlive the answers, which point to its edges.
 */
#include "booleans/solid/FindEdgesAtPnt.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "topology/SampleSolids.h"

namespace {

constexpr double TOL = 1e-6;

// Duplicates are kept, so a std::set made from the result is smaller than the list if an edge was
// found twice.
std::vector<int> getTags(Arr<PntOnEdge> const& pnts) {
  std::vector<int> tags;
  for (PntOnEdge const& pnt : pnts) tags.push_back(pnt.m_pEdge->getTag());
  std::sort(tags.begin(), tags.end());
  return tags;
}

XYZ getPlace(PntOnEdge const& pnt) {
  XYZ place;
  EXPECT_EQ(pnt.m_pEdge->evalxyz(pnt.m_edgeParam, place, nullptr, nullptr), ERR_SUCCESS);
  return place;
}

// From every edge at the corner the same three are found, each with the end that lies there.
TEST(FindEdgesAtPntTest, AllEdgesOfACornerAreFound) {
  Owner<Geometry> const box = makeBox();
  for (int i = 0; i < box->allEdgeCount(); ++i)
    for (int end : {0, 1}) {
      Edge* const edge = box->getEdgeList()[i];
      PntOnEdge const pnt(edge, end, end == 0 ? edge->m_first : edge->m_last);
      Arr<PntOnEdge> found;
      ASSERT_EQ(findEdgesAtPnt(pnt, TOL, /*twoSided=*/true, &found), ERR_SUCCESS);
      ASSERT_EQ(found.size(), 3);
      std::vector<int> const tags = getTags(found);
      EXPECT_EQ(std::set<int>(tags.begin(), tags.end()).size(), 3u);
      EXPECT_TRUE(std::count(tags.begin(), tags.end(), edge->getTag()));
      for (PntOnEdge const& other : found) {
        EXPECT_LT(vecDist(getPlace(other), getPlace(pnt)), TOL);
        XYZ onFace;
        // The face parameters are checked apart from the edge parameter; both must lead to the
        // corner.
        other.m_pEdge->getFace(0)->evaluate(other.m_edgePnt[0], onFace);
        EXPECT_LT(vecDist(onFace, getPlace(pnt)), TOL);
      }
    }
}

// Four faces meet at the apex of a pyramid. Without one of them the walk has to turn back at the gap.
TEST(FindEdgesAtPntTest, OpenCornersAreWalkedBothWays) {
  std::vector<XYZ> const corners = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 1, 1}};
  Owner<Geometry> const roof = makePolyhedron(corners, {{{0, 1, 4}}, {{1, 2, 4}}, {{2, 3, 4}}});
  int numChecked = 0;
  for (int i = 0; i < roof->allEdgeCount(); ++i) {
    Edge* const edge = roof->getEdgeList()[i];
    PntOnEdge const pnt(edge, 1, edge->m_last);
    // The apex has z = 1 and the base z = 0, so just the edges whose end 1 is the apex go on.
    if (getPlace(pnt).z < 0.5) continue;
    ++numChecked;
    DbgReportCapture const reports;
    Arr<PntOnEdge> found;
    EXPECT_EQ(findEdgesAtPnt(pnt, TOL, /*twoSided=*/false, &found), ERR_SUCCESS);
    // Three triangles around the apex have four edges there, and the outer two of these have one
    // face each.
    EXPECT_EQ(found.size(), 4);
    std::vector<int> const tags = getTags(found);
    EXPECT_EQ(std::set<int>(tags.begin(), tags.end()).size(), 4u);
    EXPECT_EQ(findEdgesAtPnt(pnt, TOL, /*twoSided=*/true, &found), ERR_FAILURE);
    EXPECT_EQ(reports.count("Single-sided input edge"), 1);
  }
  // Without this, a roof whose edges all end at the base would pass unchecked.
  EXPECT_GT(numChecked, 1);
}

TEST(FindEdgesAtPntTest, PointsInsideAnEdgeStandAlone) {
  Owner<Geometry> const box = makeBox();
  Arr<PntOnEdge> found;
  EXPECT_EQ(findEdgesAtPnt({box->getEdgeList()[4], 0.25, {}}, TOL, /*twoSided=*/true, &found), ERR_SUCCESS);
  ASSERT_EQ(found.size(), 1);
  EXPECT_EQ(found[0].m_edgeParam, 0.25);
  EXPECT_EQ(findEdgesAtPnt({}, TOL, /*twoSided=*/true, &found), ERR_BAD_ARGUMENTS);
  // The answer of the call before is still in found, so the failing call has to empty it.
  EXPECT_TRUE(found.empty());
}

}
