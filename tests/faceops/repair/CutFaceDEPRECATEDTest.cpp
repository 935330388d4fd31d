/*
 * Cuts a face along a slit and compares the resulting loops tag by tag. The slit runs from the end
 * of one edge to the start of another and becomes two new edges in opposite directions. Joining
 * two corners of one loop splits it, joining two loops merges them, and an end inside the face
 * leaves a spur or a loop of its own. Refused cuts must leave the loops and the number of edges
 * untouched.
 */
#include "faceops/repair/CutFaceDEPRECATED.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Edges 101 to 104 around the outside, 105 to 108 around the hole.
struct FrameToCut {
  Owner<Geometry> geom = makeSheet({makeRectangle({0, 0}, {4, 2}), makeHole({1, 0.5}, {2, 1})});
  Face* face = getFace(*geom, 0);

  // Gives null for a tag that isn't there, which is how 0 in the table below comes to mean no
  // edge.
  Edge* getEdge(int tag) const {
    for (EdgeLoopIter it(face); !it.isDone(); it.increment())
      if (it.data()->getTag() == tag) return it.data();
    return nullptr;
  }
};

XYZ evaluate(Edge const* edge, Face const* face, double t) {
  XYZ pnt;
  EXPECT_EQ(edge->evalxyz(t, face, pnt, nullptr, nullptr), ERR_SUCCESS);
  return pnt;
}

// The slit is 201 on the way there and 202 on the way back.
TEST(CutFaceDEPRECATEDTest, LoopsRunAlongTheSlit) {
  using Loops = std::vector<std::vector<int>>;
  struct {
    char const* name;
    int from, to;  // 0: none
    // The edge tags follow the leading 1 in loop order. In the first case 201 runs from (4, 0),
    // the end of 101, to (0, 2), the start of 104. So 104 and 101 close one part, while 202, 102
    // and 103 close the other.
    Loops loops;
  } const cases[] = {
      {"across one loop", 101, 104, {{1, 201, 104, 101}, {1, 105, 106, 107, 108}, {1, 202, 102, 103}}},
      {"between two loops", 101, 105, {{1, 201, 105, 106, 107, 108, 202, 102, 103, 104, 101}}},
      {"between two loops, back", 105, 101, {{1, 201, 101, 102, 103, 104, 202, 106, 107, 108, 105}}},
      {"from the boundary", 101, 0, {{1, 201, 202, 102, 103, 104, 101}, {1, 105, 106, 107, 108}}},
      {"to the boundary", 0, 103, {{1, 201, 103, 104, 101, 102, 202}, {1, 105, 106, 107, 108}}},
      {"inside", 0, 0, {{1, 101, 102, 103, 104}, {1, 105, 106, 107, 108}, {1, 201, 202}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    FrameToCut const sample;
    Face* const face = sample.face;
    Edge *const from = sample.getEdge(test.from), *const to = sample.getEdge(test.to);
    Arr<double[2]> line;
    // The line starts at the end of one edge and stops at the start of the other. Where there is
    // no edge, a point inside the face and clear of the hole takes its place.
    line.append(from ? evaluate(from, face, 1) : XYZ(3, 1, 0));
    line.append(UV(3.1, 1.2));
    line.append(to ? evaluate(to, face, 0) : XYZ(3.5, 1.5, 0));
    Edge *cut = nullptr, *back = nullptr;
    ASSERT_EQ(cutFaceDEPRECATED(face, sample.geom.get(), from, to, /*reversed=*/false, /*is3DArc=*/true, &line, nullptr,
                                nullptr, &cut, &back),
              ERR_SUCCESS);
    cut->setTag(201);
    back->setTag(202);
    EXPECT_EQ(getLoopTags(*sample.geom), test.loops);
    EXPECT_TRUE(cut->is3DArc() && back->is3DArc());
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      // The links must agree both ways, and an edge must end where the next one begins.
      Edge* const next = it.data()->next(face);
      EXPECT_EQ(next->prev(face), it.data());
      EXPECT_TRUE(almostEqual(evaluate(it.data(), face, 1), evaluate(next, face, 0)));
    }
  }
}

TEST(CutFaceDEPRECATEDTest, RefusalsLeaveTheFaceAsItIs) {
  FrameToCut const sample, other;
  auto const cut = [&](Edge* from, Edge* to, Arr<double[2]>* line = nullptr) {
    return cutFaceDEPRECATED(sample.face, sample.geom.get(), from, to, false, false, line, nullptr, nullptr, nullptr,
                             nullptr);
  };
  auto const before = getLoopTags(*sample.geom);
  Arr<double[2]> pnt(1);
  // 101 ends at the corner where 102 starts, so this slit would have no length.
  EXPECT_EQ(cut(sample.getEdge(101), sample.getEdge(102)), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(cut(sample.getEdge(101), other.getEdge(104)), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(cut(sample.getEdge(101), sample.getEdge(104), &pnt), ERR_BAD_ARGUMENTS);
  // Set after the other refusals, so that those can't be due to the open loop.
  sample.face->getFirstLoop()->m_isOpen = true;
  DbgReportCapture const reports;
  EXPECT_EQ(cut(nullptr, sample.getEdge(101)), ERR_FAILURE);
  EXPECT_EQ(reports.count("cutFaceDEPRECATED does not handle open loops."), 1);
  EXPECT_EQ(getLoopTags(*sample.geom), before);
  // Four edges outside and four around the hole, so no stray edge was added.
  EXPECT_EQ(sample.geom->allEdgeCount(), 8);
}

}
