/*
 * Checks how a chain is followed from a picked curve, how the next curve is chosen at a branch,
 * and how points become loops and loops get a plane. CurveInModel lets computeRightSidedChain walk
 * over a CurveLoop used as a mere bag of curves, finding neighbours by comparing end points. The
 * choice at a branch is also checked directly, with pairs of lines and arcs sorted from the
 * sharpest right turn to the sharpest left one. The tests of points check which corners are left
 * and which tags the lines get, those of planes only the direction of the normal.
 */
#include "curves/loops/RightSidedChain.h"

#include <gtest/gtest.h>

#include "curves/loops/LoopSamples.h"
#include "curves/loops/LoopsFromPoints.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Curves are neighbours where their ends coincide.
class CurveInModel : public CurveInChainWrapper {
 public:
  // nbrEnd is the end at which this curve touches the one whose getNbrs made the wrapper; -1
  // stands for a curve that was not reached from another. The model is held by reference and has
  // to outlive the wrapper and its clones.
  CurveInModel(CurveLoop const& model, int index, int nbrEnd = -1) : m_model(model), m_index(index), m_nbrEnd(nbrEnd) {}

  Owner<CurveInChainWrapper> clone() const override {
    return Owner<CurveInChainWrapper>(new CurveInModel(m_model, m_index, m_nbrEnd));
  }
  void getNbrs(int end, OwnerArr<CurveInChainWrapper const>* nbrs, PickFilter const*, GView*) const override {
    XYZ junction;
    getCurve()->getEnd(end, junction);
    for (int i = 0; i < m_model.numCurves(); ++i)
      for (int otherEnd : {0, 1}) {
        XYZ pnt;
        m_model.getCurves()[i]->getEnd(otherEnd, pnt);
        // Only the very end asked about is left out. The other end of the same curve is kept, so a
        // curve that closes on itself is its own neighbour.
        bool const isItself = i == m_index && otherEnd == end;
        if (!isItself && almostEqual(pnt, junction)) nbrs->append(new CurveInModel(m_model, i, otherEnd));
      }
  }
  GCurve const* getCurve() const override { return m_model.getCurves()[m_index].get(); }
  int getNbrEnd() const override { return m_nbrEnd; }
  // Wrappers are made afresh at each visit, so they are compared by the curve they point to,
  // whatever their m_nbrEnd.
  bool isSame(CurveInChainWrapper const& other) const override { return getCurve() == other.getCurve(); }

 private:
  CurveLoop const& m_model;
  int m_index, m_nbrEnd;
};

struct ChainCase {
  char const* name;
  Owner<CurveLoop> model;  // the first curve is picked; tags count from 1
  bool withNormal;
  std::vector<int> chain;  // tags, negative for reversed curves
  // Index of the picked curve in the chain; in {2, 3, 4, 1} the picked curve 1 is at 3.
  int position;
  bool open;
};

TEST(RightSidedChainTest, ChainTurnsRightWhereItBranches) {
  // Takes the loop over and hands it back, so calls can be nested in the table. The new line
  // carries on the count: after the four sides of a rectangle it gets the tag 5.
  auto const addLine = [](Owner<CurveLoop> loop, XYZ const& start, XYZ const& end) {
    loop->append(new GLine(start, end, loop->numCurves() + 1));
    return loop;
  };
  XYZ const corner(4, 4, 0);
  // Followed backwards from curve 1, the ring reaches the corner (4, 4) along 3, heading for
  // positive x; there 2 goes off to the right and the branch to the left. Without a normal there
  // is no right: 4 and 3 are put before 1 and 2 after it, and both sides stop at the corner. The
  // stem ends at (5, 0), where two curves of its ring start; going round that ring would only lead
  // back to the same point.
  ChainCase const cases[] = {
      {"ring", makeRectangle(4, 4), true, {2, 3, 4, 1}, 3, false},
      {"ring with a branch outside", addLine(makeRectangle(4, 4), corner, XYZ(9, 9, 0)), true, {2, 3, 4, 1}, 3, false},
      {"no normal: the branch is reached from both sides",
       addLine(makeRectangle(4, 4), corner, XYZ(9, 9, 0)),
       false,
       {3, 4, 1, 2},
       2,
       false},
      {"reversed neighbour",
       addLine(makeChain({XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(2, 1, 0)}), XYZ(0, 3, 0), XYZ(2, 1, 0)),
       true,
       {1, 2, -3},
       0,
       true},
      {"stem of a ring",
       addLine(makeChain({XYZ(0, 0, 0), XYZ(3, 0, 0), XYZ(5, 0, 0), XYZ(8, 3, 0), XYZ(8, -3, 0)}), XYZ(8, -3, 0),
               XYZ(5, 0, 0)),
       true,
       {1, 2},
       0,
       true}};
  for (ChainCase const& test : cases) {
    CurveInModel const picked(*test.model, 0);
    OwnerArr<CurveInChainWrapper const> chain;
    OwnerArr<GCurve> curves;
    Arr<bool> reversed;
    // Both outputs start with a wrong value, so a call that leaves one of them unset fails.
    bool open = !test.open;
    int position = -1;
    // The cast is needed because the two branches of the conditional, an XYZ and nullptr, have no
    // common type.
    computeRightSidedChain(&picked, test.withNormal ? static_cast<double const*>(Z_AXIS) : nullptr, &chain, nullptr,
                           &reversed, &curves, &open, &position, nullptr);
    std::vector<int> tags;
    // chain, curves and reversed run in parallel, so one index serves for them.
    for (int i = 0; i < chain.size(); ++i) tags.push_back(reversed[i] ? -curves[i]->getTag() : curves[i]->getTag());
    EXPECT_EQ(tags, test.chain) << test.name;
    EXPECT_TRUE(position == test.position && open == test.open) << test.name << ": " << position;
  }
}

// An arc that starts at the origin.
GArc* makeTurn(XYZ const& centre, XYZ const& dir) {
  // Parameter 0 must lie at the origin, so x is the unit vector from the centre to it, and dir is
  // the direction in which the arc leaves. dir has to be a unit vector square to centre, and
  // centre can't be zero. With the centre (0, -3, 0) the radius is 3 and x is (0, 1, 0).
  double const range[2] = {0, 1};
  XYZ const x = -centre * (1 / centre.length());
  return new GArc(centre, centre.length(), x, dir, range);
}

// Returns 0 if a is chosen, 1 if b is, and -1 if neither is better. The chain arrives with end 1
// of arrival, and both candidates touch it with the given end.
int choose(GCurve const& arrival, GCurve const& a, GCurve const& b, int end) {
  Arr<GCurve const*> candidates;
  Arr<int> ends;
  for (GCurve const* candidate : {&a, &b}) {
    candidates.append(candidate);
    ends.append(end);
  }
  return getIdxOfCurveThatBestFollowsChain(&arrival, 1, candidates, ends, Z_AXIS);
}

TEST(RightSidedChainTest, SharperRightTurnIsChosen) {
  XYZ const junction(0, 0, 0), ahead(1, 0, 0), back(-1, 0, 0), left(0, 3, 0), right(0, -3, 0);
  GLine const arrival(back, junction);
  OwnerArr<GCurve> branches;
  // From the sharpest right turn to the sharpest left one, seen by a chain that heads for positive
  // x. An arc that bends to the right ranks before the straight line with the same start
  // direction, and one that bends to the left after it.
  for (GCurve* branch : std::initializer_list<GCurve*>{
           makeTurn(right, back), new GLine(junction, right), makeTurn(right, ahead), new GLine(junction, ahead),
           makeTurn(left, ahead), new GLine(junction, left), makeTurn(left, back)})
    branches.append(branch);
  for (int end : {0, 1}) {
    for (int i = 0; i < branches.size(); ++i) {
      // k comes before i in the sorted list, so k has to win whether it is passed first or second.
      for (int k = 0; k < i; ++k) {
        EXPECT_EQ(choose(arrival, *branches[k], *branches[i], end), 0) << k << ' ' << i;
        EXPECT_EQ(choose(arrival, *branches[i], *branches[k], end), 1) << i << ' ' << k;
      }
      EXPECT_EQ(choose(arrival, *branches[i], *branches[i], end), -1);
    }
    // Puts the other end of the branches at the junction for the pass with end 1. The second flip
    // restores them, which the last check needs, as it uses branches[5] with end 0.
    for (int i = 0; i < branches.size(); ++i) branches[i]->flip();
  }

  // The arrival bends to the right, so that the line back lies on its left.
  Owner<GCurve> const bentArrival(makeTurn(right, back));
  // makeTurn starts at the origin, but an arrival has to end there.
  bentArrival->flip();
  EXPECT_EQ(choose(*bentArrival, GLine(junction, back), *branches[5], 0), 1);
}

TEST(LoopsFromPointsTest, PolylineLosesWhatIsNoCorner) {
  using Pnts = std::vector<XYZ>;
  // corners holds the start of the loop and then the end of each line, so a closed loop names its
  // first corner twice. In "seam within a side" the first point (1, 0, 0) is no corner, so the
  // loop starts at (0, 0, 0) instead. In "to and fro" the closed path runs back over itself and
  // nothing is left of it.
  struct {
    char const* name;
    Pnts pnts;
    bool closed;
    Err result;
    Pnts corners;
  } const cases[] = {{"straight stretch",
                      {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}},
                      false,
                      ERR_SUCCESS,
                      {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}}},
                     {"spike and repeated point",
                      {{0, 0, 0}, {0, 0, 0}, {2, 0, 0}, {5, 5, 0}, {2, 0, 0}, {2, 1, 0}},
                      false,
                      ERR_SUCCESS,
                      {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}}},
                     {"seam within a side",
                      {{1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}},
                      true,
                      ERR_SUCCESS,
                      {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0, 0, 0}}},
                     {"first point repeated inexactly",
                      {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0.001, 0.001, 0}},
                      true,
                      ERR_SUCCESS,
                      {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}}},
                     {"seam on a spike",
                      {{0, -3, 0}, {0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}},
                      true,
                      ERR_SUCCESS,
                      {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 0, 0}}},
                     {"to and fro", {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, true, ERR_TOO_SHORT, {}},
                     {"one point", {{0, 0, 0}, {0, 0, 0}}, false, ERR_TOO_SHORT, {}}};
  for (auto const& test : cases) {
    Arr<double[3]> pnts;
    for (XYZ const& pnt : test.pnts) pnts.append(pnt);
    Owner<CurveLoop> loop;
    ASSERT_EQ(getCurveLoopFromPoints(pnts, loop, 5, test.closed), test.result) << test.name;
    // The remaining checks need a loop, which the cases with an error don't have.
    if (test.result) continue;
    EXPECT_TRUE(loop->isValid(nullptr, ValidateAlways)) << test.name;
    Pnts corners = {getStart(*loop->first())};
    for (Owner<GCurve> const& curve : loop->getCurves()) corners.push_back(getEnd(*curve));
    ASSERT_EQ(corners.size(), test.corners.size()) << test.name;
    for (size_t i = 0; i < corners.size(); ++i) EXPECT_TRUE(almostEqual(corners[i], test.corners[i])) << test.name << i;
    // The first tag passed in is 5, so two lines get 5 and 6, and the last one is 4 + 2.
    EXPECT_EQ(loop->last()->getTag(), 4 + loop->numCurves());
  }
}

TEST(LoopsFromPointsTest, PlaneNearestToLoops) {
  // Many planes hold a single line, so the first two cases pin down which one is taken. The third
  // has corners 0.1 above and below a level square.
  struct {
    std::vector<XYZ> pnts;
    XYZ normal;
  } const cases[] = {{{{0, 0, 0}, {1, 0, 0}}, {0, 0, 1}},
                     {{{0, 0, 0}, {0, 0, 1}}, {1, 0, 0}},
                     {{{0, 0, 0}, {4, 0, 0.1}, {4, 4, -0.1}, {0, 4, 0.1}, {0, 0, -0.1}}, {0, 0, 1}}};
  for (auto const& c : cases) {
    Owner<CurveLoop> const loop = makeChain(c.pnts);
    Arr<CurveLoop const*> loops;
    loops.append(loop.get());
    Plane plane;
    ASSERT_EQ(getBestProjectionPlane(loops, &plane, TessEpsCntrl(), true, PPM_BEST_FIT), ERR_SUCCESS);
    // The normal may point either way. The limit lets it lean by about 8 degrees, since a cosine
    // of 0.99 still passes.
    EXPECT_NEAR(std::abs(vecDot(plane.getNorm(), c.normal)), 1, 1e-2);
  }
}

}
