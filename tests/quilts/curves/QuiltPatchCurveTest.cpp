/*
 * Checks chains of curves in which each piece knows the patch it lies in. The tests build chains
 * of straight lines and then project points onto them, reverse them and move a curve from one
 * piece to another. The expected points follow from the corners of the chain.
 */
#include "quilts/curves/QuiltPatchCurve.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/PolycurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

// Lines through the points, in the patches (0, 0), (1, 0), ...
OwnerArr<QuiltPatchCurve> makeChain(std::initializer_list<XYZ> pnts) {
  // Needs at least one point; n points give n - 1 lines, each starting where the one before ends.
  OwnerArr<QuiltPatchCurve> chain;
  for (XYZ const* pnt = pnts.begin() + 1; pnt != pnts.end(); ++pnt) {
    Owner<GCurve> line(new GLine(pnt[-1], *pnt));
    chain.append(new QuiltPatchCurve);
    chain[chain.size() - 1]->set(chain.size() - 1, 0, line);
    // The piece takes the curve over, which leaves the local owner empty.
    EXPECT_FALSE(line);
  }
  return chain;
}

XYZ getEnd(QuiltPatchCurve const& piece, int end) {
  XYZ pnt;
  piece.getCurve()->getEnd(end, pnt);
  return pnt;
}

// The chain is three sides of a square of size 4. Naming a patch restricts the search: in patch
// (1, 0) only the side x = 4 is left, at distance 3. If no piece matches, the call succeeds with
// piece -1, distance 1e30 and an untouched foot.
TEST(QuiltPatchCurveTest, PointsAreProjectedOntoTheNearestPiece) {
  OwnerArr<QuiltPatchCurve> const chain = makeChain({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}});
  constexpr int ANY = QuiltPatchCurve::ANY_PATCH;
  struct {
    XYZ pnt;
    int patchU, patchV;
    Err err;
    int piece;
    double dist;
    XYZ foot;
  } const cases[] = {
      {{1, 0.5, 0}, ANY, ANY, ERR_SUCCESS, 0, 0.5, {1, 0, 0}},
      {{1, 2, 0}, ANY, ANY, ERR_SUCCESS, 2, 2, {1, 4, 0}},  // equally near: the later piece
      {{1, 0.5, 0}, 1, 0, ERR_SUCCESS, 1, 3, {4, 0.5, 0}},
      {{1, 0.5, 0}, 5, 5, ERR_SUCCESS, -1, 1e30, {7, 7, 7}},
      {{1, 0.5, 0}, ANY, 3, ERR_BAD_ARGUMENTS, 9, 9, {7, 7, 7}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // These starting values show which outputs a call leaves alone. A wildcard for just one of the
    // two patch indices is refused, and then none of them changes.
    XYZ foot(7, 7, 7);
    PolycurveParam param(9, 9);
    double dist = 9;
    EXPECT_EQ(QuiltPatchCurve::findProjectionOn(chain, test.pnt, foot, param, &dist, test.patchU, test.patchV),
              test.err);
    EXPECT_EQ(param.curve, test.piece);
    EXPECT_DOUBLE_EQ(dist, test.dist);
    EXPECT_TRUE(almostEqual(foot, test.foot));
  }
}

TEST(QuiltPatchCurveTest, ChainsAreCheckedAndReversed) {
  OwnerArr<QuiltPatchCurve> chain = makeChain({{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 0, 0}});
  // Reversal turns both the order of the pieces and the direction of each. The piece from column 2
  // comes first and starts at the old end, (3, 0, 0).
  EXPECT_EQ(validateQuiltPolyCurve(chain, /*reverse=*/true), ERR_SUCCESS);
  EXPECT_EQ(getEnd(*chain[0], 0), XYZ(3, 0, 0));
  EXPECT_EQ(getEnd(*chain[1], 0), XYZ(2, 1, 0));
  EXPECT_EQ(getEnd(*chain[2], 1), XYZ(0, 0, 0));
  EXPECT_EQ(chain[0]->getPatchIdxU(), 2);

  (void)chain[1]->getCurveFW()->move(XYZ(0, 0, 1.1e-4));
  // The middle piece is now 1.1e-4 off at both joints, which is too much. The check comes before
  // the reversal, so the chain keeps its order.
  EXPECT_EQ(validateQuiltPolyCurve(chain, /*reverse=*/true), ERR_FAILURE);
  EXPECT_EQ(getEnd(*chain[0], 0), XYZ(3, 0, 0));

  QuiltPatchCurve taker;
  // The curve changes owner and is turned round on the way: its start becomes end 1, and the giver
  // is left without a curve.
  taker.ingest(*chain[0], /*flip=*/true);
  EXPECT_EQ(getEnd(taker, 1), XYZ(3, 0, 0));
  EXPECT_EQ(chain[0]->getCurve(), nullptr);
  EXPECT_EQ(validateQuiltPolyCurve(chain, /*reverse=*/false), ERR_FAILURE);
}

}
