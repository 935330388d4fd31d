/*
 * Checks the chains of edges that bound a set of faces or a whole shell, in both directions.
 * expectClosedChains tests the geometry, that each edge ends where the next one starts, while
 * getTags flattens the chains so that their order can be compared with a list. The later tests
 * damage the links between edges, pass a null face and use a very long loop, to see that the walk
 * along the edges gives up with an error instead of running on.
 */
#include "geomops/shells/EdgeOnFace.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

using Chains = Arr<Arr<EdgeOnFace>>;

// Each record names the face that carries its edge, and edges follow each other head to tail.
void expectClosedChains(Chains const& chains, bool backwards) {
  auto const getEnd = [](EdgeOnFace const& record, int end) {
    // An edge has a side for each of its faces, and its ends are looked up on the side of the
    // recorded face. A record with the wrong face would give the wrong end.
    int const side = record.m_pEdge->getSide(record.m_pFace);
    UV uv;
    record.m_pEdge->getEndUV(side, end, uv);
    XYZ pnt;
    record.m_pFace->evaluate(uv, pnt);
    return pnt;
  };
  for (Arr<EdgeOnFace> const& chain : chains) {
    for (int i = 0; i < chain.size(); ++i) {
      // The remainder pairs the last record with the first, so an open chain fails too. Backwards,
      // the start of an edge has to meet the end of the next one.
      EdgeOnFace const &record = chain[i], &next = chain[(i + 1) % chain.size()];
      EXPECT_TRUE(almostEqual(getEnd(record, backwards ? 0 : 1), getEnd(next, backwards ? 1 : 0)));
    }
  }
}

std::vector<int> getTags(Chains const& chains) {
  std::vector<int> tags;
  for (Arr<EdgeOnFace> const& chain : chains) {
    for (EdgeOnFace const& record : chain) tags.push_back(record.m_pEdge->getTag());
    // Marks the end of a chain, so that the same tags divided differently among chains don't
    // compare equal.
    tags.push_back(0);
  }
  return tags;
}

TEST(EdgeOnFaceTest, FaceSetsHaveTheirOuterEdgesAsBoundary) {
  Owner<Geometry> const box = makeBox(), sheet = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
  // Edges between two faces of the set are no boundary: all six faces of the box leave none, and
  // the neighbours 2 and 3 leave 4 + 4 - 2 = 6, as their common edge counts in both.
  struct {
    Geometry const* geom;
    std::vector<int> faces;
    std::vector<int> forwards, backwards;  // tags, with 0 behind each chain
  } const cases[] = {
      {box.get(), {}, {}, {}},
      {box.get(), {0, 1, 2, 3, 4, 5}, {}, {}},
      {box.get(), {2, 3}, {104, 103, 111, 106, 105, 110, 0}, {}},
      {sheet.get(),
       {0},
       {101, 102, 103, 104, 0, 105, 106, 107, 108, 0},
       {101, 104, 103, 102, 0, 105, 108, 107, 106, 0}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    crs::Set<Face*> faces;
    for (int i : c.faces) faces.insert(getFace(*c.geom, i));
    for (bool backwards : {false, true}) {
      Chains chains;
      ASSERT_EQ(getFaceSetBoundary(&faces, &chains, backwards), ERR_SUCCESS);
      expectClosedChains(chains, backwards);
      // An empty backwards list means that the order isn't compared, only that the chains are
      // closed.
      if (!backwards || !c.backwards.empty()) {
        EXPECT_EQ(getTags(chains), backwards ? c.backwards : c.forwards);
      }
    }
  }
}

TEST(EdgeOnFaceTest, ShellsHaveFreeEdgesAsBoundary) {
  Owner<Geometry> const box = makeBox();
  Chains chains;
  ASSERT_EQ(getShellBoundary(box.get(), &chains, /*backwards=*/false), ERR_SUCCESS);
  EXPECT_TRUE(chains.empty());

  box->removeFace(getFace(*box, 1), /*makeInactive=*/false);
  for (bool backwards : {false, true}) {
    // The second round reuses chains and still expects one, so the call has to drop what was there
    // before.
    ASSERT_EQ(getShellBoundary(box.get(), &chains, backwards), ERR_SUCCESS);
    ASSERT_EQ(chains.size(), 1);
    EXPECT_EQ(chains[0].size(), 4);
    expectClosedChains(chains, backwards);
  }
}

TEST(EdgeOnFaceTest, BrokenLinksAreNoBoundary) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(5)});
  Face* const face = getFace(*sheet, 0);
  Edge *const first = face->getFirstLoop()->first(), *const second = first->next(face),
              *const third = second->next(face);
  // Kept to mend the loop after the two damaged runs, so that the null face is the only thing
  // wrong in the last call.
  GEdgeBase* const afterThird = third->m_next[0];
  Chains chains;
  DbgReportCapture const reports;
  third->m_next[0] = nullptr;
  EXPECT_EQ(getShellBoundary(sheet.get(), &chains, /*backwards=*/false), ERR_FAILURE);
  // The walk now goes first, second, third, second and so on. A test for being back at the start
  // would never stop it; only a limit on the steps does.
  third->m_next[0] = second;  // never back at the first edge
  EXPECT_EQ(getShellBoundary(sheet.get(), &chains, /*backwards=*/false), ERR_FAILURE);
  third->m_next[0] = afterThird;

  crs::Set<Face*> const withNull = {nullptr, face};
  EXPECT_EQ(getFaceSetBoundary(&withNull, &chains, /*backwards=*/false), ERR_FAILURE);
  EXPECT_TRUE(chains.empty());
  for (char const* message : {"Null edge.", "Probable infinite loop in getShellBoundary.", "Null face in input set."}) {
    EXPECT_EQ(reports.count(message), 1) << message;
  }
}

TEST(EdgeOnFaceTest, LongChainsAreTakenForEndless) {
  // The limit counts edges and can't tell a long loop from an endless one: a proper loop of 9999
  // edges passes, one of 10000 is refused.
  for (int numEdges : {9999, 10000}) {
    Owner<Geometry> const sheet = makeSheet({makeCircle(numEdges, 1000)});
    crs::Set<Face*> const faces = {getFace(*sheet, 0)};
    Chains chains;
    EXPECT_EQ(getFaceSetBoundary(&faces, &chains, /*backwards=*/false), numEdges < 10000 ? ERR_SUCCESS : ERR_FAILURE);
  }
}

}
