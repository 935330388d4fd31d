/*
 * Runs hidden line removal on scenes that show one symbol at several places, and checks both what
 * is left at each place and how many outputs the symbol gets. Most tests build a TwoPlaces, add
 * covers that hide parts of one place, run it, and then measure lengths or areas. Places whose
 * results are equal share one output, and others get their own, which an instance refers to by its
 * index.
 */
#include "VHLR/quadtree/run/SymbolOutputs.h"

#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GText.h"

namespace {

// The length of the lines that are left right of x, up to 50.
double getLengthFrom(HiddenLineRun const& run, GRep const& rep, double x) {
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(&rep, lines);
  double length = 0;
  // A segment counts for the place where its end point lies. The window opens 1 before x, so that
  // points at x itself and curves that begin at -0.5 are included, and its end at x + 50 keeps out
  // the other place.
  for (Arr<double[3]> const& pnts : lines)
    for (int i = 1; i < pnts.size(); ++i)
      if (pnts[i][0] > x - 1 && pnts[i][0] < x + 50) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}

// Two instances of the symbol 100 apart, behind the covers.
struct TwoPlaces {
  // The run is handed bare pointers, so the scene owns the bodies. As the last member, m_run is
  // destroyed before them.
  Owner<GRep> m_rep;
  OwnerArr<GRep> m_covers;
  HiddenLineRun m_run{GView()};

  // Sub node 0 is the place at the origin and sub node 1 the one at x = 100; getOutputIndex()
  // relies on this order.
  explicit TwoPlaces(Owner<GRep> const& symbol) : m_rep(makeRep(makeInstance(symbol, 7))) {
    m_rep->attachSubNode(makeInstance(symbol, 7, makeShift({100, 0, 0})).release());
    m_run.add(m_rep.get());
  }
  // The slab lies at z = 50, above the symbols, and hides whatever is between from and to in x.
  // Covers have to be added before run().
  void cover(double from, double to) {
    m_covers.append(makeRep(makeBoxBetween({from, -5, 50}, {to, 5, 51})));
    m_run.add(m_covers[m_covers.size() - 1]);
  }
  // The capture has to exist before the run starts, since the run must not report anything.
  void run(double firstLength, double secondLength) {
    DbgReportCapture const reports;
    m_run.run();
    EXPECT_TRUE(reports.get().empty());
    EXPECT_NEAR(getLengthFrom(m_run, *m_rep, 0), firstLength, 1e-6);
    EXPECT_NEAR(getLengthFrom(m_run, *m_rep, 100), secondLength, 1e-6);
  }
  // The result is an index into symbols() of the run.
  int getOutputIndex(int i) const {
    return static_cast<GInstance const*>(m_rep->getSubNode(i))->getInstanceInfo()->m_repIndex;
  }
};

TEST(SymbolOutputsTest, InstancesShareEqualResults) {
  // The box shows an outline of length 4. A cover from 100.5 leaves one side and two halves at the
  // second place, 1 + 0.5 + 0.5 = 2, so the results differ and two outputs are needed. A place
  // that is hidden completely, as by the cover from 99, adds no output.
  struct {
    double coverFrom, coverTo;
    double firstLength, secondLength;
    int numOutputs;
  } const cases[] = {{40, 50, 4, 4, 1}, {100.5, 105, 4, 2, 2}, {-5, 0.5, 2, 4, 2}, {99, 105, 4, 0, 1}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.coverFrom);
    Owner<GRep> const symbol = makeSymbol(makeBox());
    TwoPlaces scene(symbol);
    scene.cover(test.coverFrom, test.coverTo);
    scene.run(test.firstLength, test.secondLength);
    EXPECT_EQ(scene.m_run.symbols().size(), test.numOutputs);
    EXPECT_EQ(scene.m_run.symbolIds().size(), test.numOutputs);
    // A place of which nothing is left has no output to refer to, so it isn't asked for its index.
    if (test.numOutputs == 1 && test.secondLength > 0) {
      EXPECT_EQ(scene.getOutputIndex(0), 0);
      EXPECT_EQ(scene.getOutputIndex(1), 0);
    }
  }
}

// The view fills the symbol at each place with a pattern that runs on from the last.
struct PatternProvider : GDrawProvider {
  int const m_kind;
  explicit PatternProvider(int kind) : m_kind(kind) {}
  void fillInstanceStyle(DBView const*, GRepHolder const&, Overrides& out, SiftLayer, void const*, bool,
                         bool) const override {
    out.setFillPatternId(m_kind, ElementId(5));
  }
};

TEST(SymbolOutputsTest, PatternsOfTheViewKeepInstancesApart) {
  for (int const kind : {1, 2, 3}) {
    Owner<GRep> const symbol = makeSymbol(makeBox());
    TwoPlaces scene(symbol);
    scene.m_run.provider = new PatternProvider(kind);
    scene.run(4, 4);
    // Both places look alike here, so only the pattern can separate them: kinds 1 and 2 do, kind 3
    // lets them share.
    EXPECT_EQ(scene.m_run.symbols().size(), kind == 3 ? 1 : 2) << kind;
  }
}

// Each place shows another one of the two boxes.
TEST(SymbolOutputsTest, NestedInstancesAreHiddenWhereTheyStand) {
  Owner<GRep> const box = makeSymbol(makeBox());
  Owner<GRep> const pair = makeSymbol(makeInstance(box, 8));
  pair->attachSubNode(makeInstance(box, 8, makeShift({10, 0, 0})).release());
  TwoPlaces scene(pair);
  // The boxes stand at 0 and 10, and at 100 and 110. The covers hide the first and the last of
  // them, so each place keeps a length of 4, but from a different box.
  scene.cover(-1, 5);
  scene.cover(105, 115);
  scene.run(4, 4);
  EXPECT_NEAR(getLengthFrom(scene.m_run, *scene.m_rep, 8), 4, 1e-6);
  EXPECT_NEAR(getLengthFrom(scene.m_run, *scene.m_rep, 105), 0, 1e-6);
}

// Each copy stands a step further along the array's own axes.
TEST(SymbolOutputsTest, ArraysKeepTheirCopies) {
  Owner<GRep> const box = makeSymbol(makeBox());
  Trf halfTurn = makeShift({1, 1, 0});  // about the middle of the box
  halfTurn.m[0][0] = halfTurn.m[1][1] = -1;
  // With the half turn the array's x axis points backwards, so steps of -10 along it lead to 10
  // and 20 in the symbol, just as steps of 10 do without it. The cover hides the copy at 110,
  // which leaves 12 - 4 = 8.
  for (bool const isCovered : {false, true})
    for (bool const isTurned : {false, true}) {
      Owner<GRep> const row =
          makeSymbol(Owner<GNode>(new GArray(new SampleSymbolInfo(box.get(), ElementId(8), isTurned ? halfTurn : Trf()),
                                             /*numCopies=*/3, makeShift({isTurned ? -10. : 10., 0, 0}))));
      TwoPlaces scene(row);
      if (isCovered) scene.cover(105, 115);
      scene.run(12, isCovered ? 8 : 12);
    }
}

// The box of the symbol hides the middle of its curves, and covers hide more of them.
TEST(SymbolOutputsTest, CurvesAreCutForEachPlace) {
  for (bool const isStraight : {false, true}) {
    SCOPED_TRACE(isStraight);
    Owner<GRep> const symbol = makeSymbol(makeBox());
    XYZ const from(-0.5, 0.5, 0.5), to(4.5, 0.5, 0.5);
    double const halfTurn[2] = {0, PI};  // seen from above it is the same line
    symbol->attachSubNode(isStraight ? static_cast<GCurve*>(new GLine(from, to))
                                     : new GArc((from + to) * 0.5, 2.5, XYZ(-1, 0, 0), XYZ(0, 0, -1), halfTurn));
    TwoPlaces scene(symbol);
    scene.cover(102.5, 110);
    if (isStraight) {
      // The line is 5 long and the box hides 1 of it, which leaves 4 beside the outline of 4. At
      // the second place the cover also takes the part from 2.5 to 4.5, so 2 remain.
      scene.run(4 + 4, 4 + 2);
      continue;
    }
    scene.m_run.run();
    // What the box hides is the same at both places and cancels out. The arc has its middle at x =
    // 2 and the cover begins 0.5 right of it, so it hides an angle of acos(0.2), about 1.37, which
    // makes a length of about 3.42.
    double const hidden = getLengthFrom(scene.m_run, *scene.m_rep, 0) - getLengthFrom(scene.m_run, *scene.m_rep, 100);
    EXPECT_NEAR(hidden, 2.5 * std::acos(0.5 / 2.5), 0.01);
  }
}

// Outlines that the engine adds to the symbol.
TEST(SymbolOutputsTest, SilhouettesGoAlong) {
  Owner<Geometry> cylinder = makeCylinder(1, 2);
  Trf lying;
  (void)lying.setToRotation(PI / 2, XYZ(0, 1, 0));  // along x
  ASSERT_EQ(cylinder->transform(lying), ERR_SUCCESS);
  Owner<GRep> const symbol = makeSymbol(std::move(cylinder));
  TwoPlaces scene(symbol);
  scene.cover(101, 105);
  scene.m_run.run();
  double const first = getLengthFrom(scene.m_run, *scene.m_rep, 0),
               second = getLengthFrom(scene.m_run, *scene.m_rep, 100);
  EXPECT_GT(first, 12);
  // The cylinder lies from 100 to 102 at the second place, and the cover begins at its middle.
  EXPECT_NEAR(second, first / 2, 1e-3);
}

TEST(SymbolOutputsTest, FillingsAreCutForEachPlace) {
  Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
  Owner<GRep> const symbol = makeSymbol(std::move(sheet));
  TwoPlaces scene(symbol);
  scene.cover(101, 102);
  scene.m_run.run();
  ASSERT_EQ(scene.m_run.symbols().size(), 2);
  // The sheet measures 4 by 4. The cover takes out the strip from 1 to 2, which leaves two
  // separate pieces of 1 * 4 and 2 * 4.
  expectFilledAreas(*scene.m_run.symbols()[scene.getOutputIndex(0)], {16});
  expectFilledAreas(*scene.m_run.symbols()[scene.getOutputIndex(1)], {4, 8});
}

// A plate, and the same one leaning through it by 45 degrees.
TEST(SymbolOutputsTest, SolidFillingsEndWhereInstancesRunThroughEachOther) {
  Owner<Geometry> plate = makeBoxBetween({-2, -2, -0.5}, {2, 2, 0.5});
  for (GFaceIter it(plate.get()); !it.isDone(); it.increment())
    it.current()->getFillingForWrite()->setFlags(GFilling::Solid);
  Owner<GRep> const symbol = makeSymbol(std::move(plate)), scene = makeRep(makeInstance(symbol, 7));
  double const c = std::sqrt(0.5);
  // x where the upper sides meet, and of the upper corner and the end of the leaning plate.
  double const crossing = 0.5 - c, top = 1.5 * c, end = 2.5 * c;
  // The leaning plate is also moved by 1 along y, so the two overlap over a width of 3 and each
  // has a strip of width 1 to itself.
  scene->attachSubNode(makeInstance(symbol, 7, Trf(XYZ(c, 0, c), XYZ(0, 1, 0), XYZ(-c, 0, c), XYZ(0, 1, 0))).release());
  HiddenLineRun run((GView()));
  run.add(scene.get());
  run.run();
  ASSERT_EQ(run.symbols().size(), 2);
  // The free strip gives 4 * 1. Over the other 3 the level plate is seen from -2 up to the
  // crossing, and again from the end of the leaning one up to 2.
  EXPECT_NEAR(getFilledArea(*run.symbols()[0]), 4 + 3 * (2 + crossing + 2 - end), 1e-6);
  // Areas are measured in the plane of each face, hence the division by c. Over the width of 3 the
  // upper side is seen from the crossing to its corner, together with the end face of height 1;
  // the free strip adds 4 + 1 = 5.
  EXPECT_NEAR(getFilledArea(*run.symbols()[1]), 3 * ((top - crossing) / c + 1) + 5, 1e-6);
}

TEST(SymbolOutputsTest, TextsAreHiddenForEachPlace) {
  Owner<GRep> const symbol = makeSymbol(makeBox());
  auto* const text = new GText;
  text->setCoord(XYZ(5, 0, 0));
  symbol->attachSubNode(text);
  TwoPlaces scene(symbol);
  scene.cover(104, 106);
  scene.run(4, 4);
  ASSERT_EQ(scene.m_run.symbols().size(), 2);
  // Only the text at 105 is covered, so the second output has one sub node less, while the box
  // keeps its full length at both places.
  for (int i : {0, 1}) EXPECT_EQ(scene.m_run.symbols()[scene.getOutputIndex(i)]->numSubNodes(), 2 - i);
}

// Filled curved faces are cut along their silhouettes before the symbol is shared.
TEST(SymbolOutputsTest, CutFacesGoAlong) {
  Owner<Geometry> cylinder = makeCylinder(1, 2);
  Trf lying;
  (void)lying.setToRotation(1, XYZ(1, 0, 0));
  ASSERT_EQ(cylinder->transform(lying), ERR_SUCCESS);
  for (GFaceIter it(cylinder.get()); !it.isDone(); it.increment()) it.current()->getFillingForWrite()->setFlags(0);
  Owner<GRep> const symbol = makeSymbol(std::move(cylinder));
  TwoPlaces scene(symbol);
  // Turning about x keeps the cylinder symmetric about x = 0, so a cover that begins at 100 halves
  // both areas: the cap of PI and the visible half of the side, 2 * PI.
  scene.cover(100, 105);
  scene.m_run.run();
  ASSERT_EQ(scene.m_run.symbols().size(), 2);
  expectFilledAreas(*scene.m_run.symbols()[scene.getOutputIndex(0)], {PI, 2 * PI});
  expectFilledAreas(*scene.m_run.symbols()[scene.getOutputIndex(1)], {PI / 2, PI});
}

TEST(SymbolOutputsTest, InstancesOfATagStay) {
  auto* const tag = new GGTag(XYZ(), /*checkVisibility=*/false);
  tag->setVisibleType(VT_TAG);
  Owner<GRep> const symbol = makeSymbol(Owner<GNode>(tag));
  TwoPlaces scene(symbol);
  scene.m_run.run();
  // The run must not pass the tag's visible type on to the instances that show it.
  for (int i : {0, 1}) EXPECT_EQ(scene.m_rep->getSubNode(i)->getVisibleType(), VT_VISIBLE);
}

}
