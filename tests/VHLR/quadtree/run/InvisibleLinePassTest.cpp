/*
 * Checks the pass for invisible lines, first through whole runs and then through its two halves.
 * In the runs, an edge-on wall takes away a part of a sheet's border if the provider asks for
 * that. TakenRim calls takeLinesForInvisiblePass(), which empties a holder and stores its line in
 * pieces; the tests then damage or drop pieces and let mergeStoredPiecesBack() rebuild what is
 * left.
 */
#include "VHLR/quadtree/run/InvisibleLinePass.h"

#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/MakeObjects.h"

namespace {

// The host shows the hidden lines of one representation.
struct PassProvider : GDrawProvider {
  GRep const* m_special = nullptr;
  // The assignment is meant: it sets the flag for the caller and returns true as well.
  bool wantsInvisibleLinePass(bool& flag) const override { return flag = true; }
  int getHiddenLineMode(DBView const*, GRepHolder const& rep) const override { return rep.getGRep() == m_special; }
};

// A wall seen edge-on, which hides nothing, stands over a part of the sheet's border.
TEST(InvisibleLinePassTest, EdgesUnderNearerOnesGo) {
  double const page[2] = {0, 0};
  GView const perspective = GView::makePerspective(XYZ(), XYZ(1, 0, 0), XYZ(0, 1, 0), 1000, 1, 10000, page);
  // The sheet's border is 2 * (8 + 3) = 22 long. In the parallel view the wall covers 2 of it,
  // from x = 0 to 2. In perspective the sheet is twice as far away as the wall, so the covered
  // part doubles to 4 and 18 remain.
  struct {
    GView view;
    bool isSpecial;
    double visibleLength;
  } const cases[] = {{GView(), false, 22}, {GView(), true, 20}, {perspective, true, 18}};
  for (auto const& test : cases) {
    Owner<GRep> const wall =
        makeRep(makePolyhedron({{0, 0, -1001}, {2, 0, -1001}, {2, 0, -1000}, {0, 0, -1000}}, {{{0, 1, 2, 3}}}));
    Owner<GRep> const sheet =
        makeRep(makePolyhedron({{-2, -3, -2000}, {6, -3, -2000}, {6, 0, -2000}, {-2, 0, -2000}}, {{{0, 1, 2, 3}}}));
    RefPtr<PassProvider> const provider(new PassProvider);
    if (test.isSpecial) provider->m_special = wall.get();
    HiddenLineRun run(test.view);
    run.provider = provider.get();
    run.add(wall.get());
    run.add(sheet.get());
    run.run();
    EXPECT_NEAR(countEdges(*sheet).visibleLength, test.visibleLength, 1e-2);
  }
}

// The rim of a cylinder, as an edge of many points.
struct TakenRim {
  SampleView m_view;
  GRep m_rep;
  Owner<Geometry> m_body = makeCylinder();
  int m_numSegments;
  // Needs m_rep and m_view, which must therefore be declared before it.
  HolderVHLR m_holder{&m_rep, SiftModelDefault, &m_view.getRecord()};
  Arr<HolderVHLR*> m_holders;
  OwnerArr<GStoreLineVhlr> m_stored;
  OwnerArr<ObjectBaseVHLR> m_taken;

  TakenRim(double start, double end) {
    m_holder.m_instances.append(makeSampleInstance(m_view, m_rep));
    GInstanceVHLR* const record = m_holder.m_instances[0];
    Face* const cap = getFace(*m_body, 0);
    m_holder.m_faces.append(createFaceFaceVHLR(record, record, cap, m_body.get()));
    Edge* const rim = cap->getFirstLoop()->first();
    m_numSegments = rim->numPnts() - 1;
    m_holder.m_lines.append(createEdgeVHLR(record, record, m_holder.m_faces[0], rim, m_body.get()));
    m_holder.m_lines[0]->m_start = start;
    m_holder.m_lines[0]->m_end = end;
    // The list points into this object, so a TakenRim must stay where it was built.
    m_holders.append(&m_holder);
    takeLinesForInvisiblePass(m_stored, m_taken, m_holders, /*scale=*/1);
    EXPECT_TRUE(m_holder.m_lines.empty());
  }
};

TEST(InvisibleLinePassTest, LinesComeBackWithoutTheirLostSegments) {
  // A start of 0.03 still lies within the first segment, so the number of pieces is the same as
  // for the whole rim.
  for (double const start : {0.0, 0.03}) {
    TakenRim rim(start, 1);
    ASSERT_EQ(rim.m_stored.size(), rim.m_numSegments);
    ASSERT_GT(rim.m_numSegments, 5);
    // Turns one piece around, parameters and points together; the merge has to join it to its
    // neighbours all the same.
    std::swap(rim.m_stored[1]->m_t0, rim.m_stored[1]->m_t1);
    std::swap(rim.m_stored[1]->m_p0, rim.m_stored[1]->m_p1);
    rim.m_stored.remove(3);
    mergeStoredPiecesBack(rim.m_stored);
    EXPECT_FALSE(rim.m_taken[0]);
    OwnerArr<LineVHLR> const& lines = rim.m_holder.m_lines;
    ASSERT_EQ(lines.size(), 2);
    double const ends[] = {lines[0]->m_start, lines[0]->m_end, lines[1]->m_start, lines[1]->m_end};
    // Without piece 3 there is a gap from 3/n to 4/n. The pieces before and after it join into one
    // line each, and the first keeps the start at which the line was taken.
    double const expected[] = {start, 3.0 / rim.m_numSegments, 4.0 / rim.m_numSegments, 1};
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(ends[i], expected[i], 1e-9);
  }
}

TEST(InvisibleLinePassTest, LostLinesStayTaken) {
  TakenRim rim(0, 1);
  rim.m_stored.clear();
  mergeStoredPiecesBack(rim.m_stored);
  // The entry empties only when something of its line comes back, as in the test above.
  EXPECT_TRUE(rim.m_taken[0]);
  EXPECT_TRUE(rim.m_holder.m_lines.empty());
}

}
