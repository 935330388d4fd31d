// Curves that run over many patches of a quilt.
#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "quilts/SampleQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/curves/QuiltPatchIsoCurve.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

using Patches = std::initializer_list<std::pair<int, int>>;

// The pieces follow each other from `start` to `end` through the patches.
template <class Piece>
void expectChain(OwnerArr<Piece> const& chain, Patches patches, XYZ const& start, XYZ const& end, double length) {
  // Stops on a wrong size, because the loop reads one expected patch for each piece.
  ASSERT_EQ(chain.size(), static_cast<int>(patches.size()));
  XYZ reached = start;
  double total = 0;
  for (int i = 0; i < chain.size(); ++i) {
    EXPECT_EQ(std::make_pair(chain[i]->getPatchIdxU(), chain[i]->getPatchIdxV()), patches.begin()[i]) << i;
    XYZ pieceStart, pieceEnd;
    chain[i]->getCurve()->getEnds(pieceStart, pieceEnd);
    // Each piece has to start where the one before ended, so gaps and pieces in the wrong
    // direction show up here.
    EXPECT_LT(vecDist(pieceStart, reached), 1e-6) << i;
    reached = pieceEnd;
    total += chain[i]->getCurve()->approxLength();
  }
  EXPECT_LT(vecDist(reached, end), 1e-6);
  // The ends alone would not reveal a detour, so the total length is compared too.
  EXPECT_NEAR(total, length, 1e-6);
}

// The parameter varIdx runs over the range while the other one stays at value. The columns are
// divided at -1, 0, 1, 2 and the rows at -1, 0, 0.5, 1, 2, so v from 0.25 to 1.5 passes rows 1, 2
// and 3. A belt must run through the base columns or rows: it fails at u = -0.5 but works at 0.5.
TEST(QuiltPolycurvesTest, IsoLines) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  struct {
    int varIdx;
    double range[2], value;
    bool asBelt;
    Err err;
    Patches patches;
  } const cases[] = {
      {0, {-1, 2}, 0.25, false, ERR_SUCCESS, {{0, 1}, {1, 1}, {2, 1}}},
      {0, {0, 1}, 1, false, ERR_SUCCESS, {{1, 2}}},  // dividers belong to the base
      {0, {0, 1}, 0, false, ERR_SUCCESS, {{1, 1}}},
      {1, {0.25, 1.5}, -0.5, false, ERR_SUCCESS, {{0, 1}, {0, 2}, {0, 3}}},
      {1, {0.25, 1.5}, -0.5, true, ERR_FAILURE, {}},
      {1, {0.25, 1.5}, 0.5, true, ERR_SUCCESS, {{1, 1}, {1, 2}, {1, 3}}},
      {0, {-1, 2.1}, 0.25, false, ERR_OUTSIDE, {}},
      {0, {1, 1}, 0.25, false, ERR_BAD_ARGUMENTS, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<QuiltPatchIsoCurve> chain;
    EXPECT_EQ(quilt->setIsoParametricPolyCurve(test.varIdx, test.range, test.value, chain, test.asBelt, nullptr),
              test.err);
    // After a failure the contents of the chain are not checked.
    if (test.err) continue;
    XYZ start, end;
    // On the x-y plane the parameters are the coordinates, so the ends can be written down
    // directly; z stays 0.
    start[test.varIdx] = test.range[0];
    end[test.varIdx] = test.range[1];
    start[1 - test.varIdx] = end[1 - test.varIdx] = test.value;
    expectChain(chain, test.patches, start, end, test.range[1] - test.range[0]);
  }

  OwnerArr<QuiltPatchIsoCurve> chain;
  double range[2];
  // The part after 0.5 runs to the upper end of the quilt, which is 2. The range that was used is
  // handed back.
  EXPECT_EQ(quilt->setIsoParametricPrePostPolyCurves(0, /*post=*/true, 0.5, 0.25, chain, range, nullptr), ERR_SUCCESS);
  expectChain(chain, {{1, 1}, {2, 1}}, XYZ(0.5, 0.25, 0), XYZ(2, 0.25, 0), 1.5);
  EXPECT_EQ(range[0], 0.5);
  EXPECT_EQ(range[1], 2);
}

// The lines obey a * u + b * v + c = 0, with the range given for the parameter varIdx. A falling
// range, 2 to -1, makes the chain run backwards. The line u = v passes through the corner (1, 1)
// and steps straight from patch (2, 3) to (1, 2), with no empty piece in between. With a = 0, b =
// 4 and c = -1 the line is v = 0.25.
TEST(QuiltPolycurvesTest, SlantedLines) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  double const diagonal = 3 * std::sqrt(2);
  OwnerArr<QuiltPatchCurve> chain;
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 0, 2, -1, 1, -1, 0, true, nullptr), ERR_SUCCESS);
  expectChain(chain, {{2, 3}, {1, 2}, {1, 1}, {0, 0}}, XYZ(2, 2, 0), XYZ(-1, -1, 0), diagonal);
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 1, -1, 2, 1, 1, -1, true, nullptr), ERR_SUCCESS);
  expectChain(chain, {{2, 0}, {1, 1}, {1, 2}, {0, 3}}, XYZ(2, -1, 0), XYZ(-1, 2, 0), diagonal);
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 0, -1, 2, 0, 4, -1, true, nullptr), ERR_SUCCESS);
  expectChain(chain, {{0, 1}, {1, 1}, {2, 1}}, XYZ(-1, 0.25, 0), XYZ(2, 0.25, 0), 3);
  // A range without length is singular, and a = b = 0 describes no line.
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 0, 1, 1, 1, -1, 0, true, nullptr), ERR_SINGULAR);
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 0, 0, 1, 0, 0, 0, true, nullptr), ERR_FAILURE);
}

// Here the line gets no range but is cut by the borders of the quilt. If the caller asks for the
// seed piece, the part in the base becomes a single piece with the patch indices -1, and its place
// in the chain is returned. Without that request the base is split into its patches like the rest.
TEST(QuiltPolycurvesTest, LinesAcrossTheWholeQuilt) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  double const diagonal = 3 * std::sqrt(2), backwards = 3;
  OwnerArr<QuiltPatchCurve> chain;
  int seedPiece = 7;
  // The line u = v has three pieces here: one before the base, one through both base patches and
  // one after it.
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 1, -1, 0, &seedPiece, UNSET_DOUBLE), ERR_SUCCESS);
  expectChain(chain, {{0, 0}, {-1, -1}, {2, 3}}, XYZ(-1, -1, 0), XYZ(2, 2, 0), diagonal);
  EXPECT_EQ(seedPiece, 1);
  // With this last argument the line runs towards smaller u, the other way round than in the call
  // before.
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 1, -1, 0, nullptr, backwards), ERR_SUCCESS);
  expectChain(chain, {{2, 3}, {1, 2}, {1, 1}, {0, 0}}, XYZ(2, 2, 0), XYZ(-1, -1, 0), diagonal);
  // The line u + v = 0.4 enters at (1.4, -1), crosses the base from (0.4, 0) to (0, 0.4) and
  // leaves at (-1, 1.4). Two pieces lie before the base, so the seed piece has index 2.
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 1, 1, -0.4, &seedPiece, backwards), ERR_SUCCESS);
  expectChain(chain, {{2, 0}, {1, 0}, {-1, -1}, {0, 1}, {0, 2}, {0, 3}}, XYZ(1.4, -1, 0), XYZ(-1, 1.4, 0),
              2.4 * std::sqrt(2));
  EXPECT_EQ(seedPiece, 2);
  // The line u + v = 9 misses the quilt. That is no error: the chain is emptied and the seed piece
  // is -1.
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 1, 1, -9, &seedPiece, backwards), ERR_SUCCESS);
  EXPECT_TRUE(chain.empty());
  EXPECT_EQ(seedPiece, -1);
  // The line u + v = 4 only touches the corner (2, 2), which leaves no length for a curve.
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 1, 1, -4, nullptr, backwards), ERR_SINGULAR);
  EXPECT_EQ(quilt->createSpanningLinearParametricPolyCurve(chain, 0, 0, 1, nullptr, backwards), ERR_BAD_ARGUMENTS);
}

// Patches that are no surface leave a gap in the line, behind which it goes on in the right place.
TEST(QuiltPolycurvesTest, SingularPatchesAreSkipped) {
  // One wide column with three rows; the line u = v stays within it and passes from row to row.
  Owner<SurfaceQuilt> const quilt = SampleQuilt::make(Plane(), {0, 4}, {0, 1, 2, 3}, {{0, 0}, {2, 2}});
  SampleQuilt::getPatch(*quilt, 0, 0).setAsPointSingularity(0, XYZ());
  OwnerArr<QuiltPatchCurve> chain;
  bool isSingular = false;
  EXPECT_EQ(
      quilt->createLinearParametricPolyCurve(chain, 0, 0.5, 2.5, 1, -1, 0, /*includeSingular=*/false, &isSingular),
      ERR_FAILURE);  // it doesn't begin where it should
  EXPECT_TRUE(isSingular);
  // The part from 0.5 to 1 lies in the singular patch and is missing. The other two pieces are
  // there in spite of the failure and cover 1 to 2.5.
  expectChain(chain, {{0, 1}, {0, 2}}, XYZ(1, 1, 0), XYZ(2.5, 2.5, 0), 1.5 * std::sqrt(2));
}

// The envelope starts as the unit square and grows in u and v until it holds the box. Even a box
// that lies inside gets a margin of 1/32 on each side. To reach y = -0.6 the lower end goes to
// -0.625, which is 20/32. The quilt ends at u = 2, so a box up to 2.5 gets no farther than that.
TEST(QuiltPolycurvesTest, EnvelopesGrowTowardsABox) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  Envelope const start(UV(0, 0), UV(1, 1));
  struct {
    XYZ low, high;
    double expected[2][2];
  } const cases[] = {
      {{0.2, 0.2, -1}, {0.4, 0.4, 1}, {{-1 / 32.0, -1 / 32.0}, {1 + 1 / 32.0, 1 + 1 / 32.0}}},
      {{0.2, 0.2, -1}, {2.5, 0.4, 1}, {{-1 / 32.0, -1 / 32.0}, {2, 1 + 1 / 32.0}}},
      {{0.2, -0.6, -1}, {0.4, 0.4, 1}, {{-1 / 32.0, -0.625}, {1 + 1 / 32.0, 1 + 1 / 32.0}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Envelope out;
    EXPECT_EQ(quilt->findUvEnvelopeForBBox(Outline(test.low, test.high), start, out), ERR_SUCCESS);
    for (int i = 0; i < 2; ++i)
      for (int axis = 0; axis < 2; ++axis) EXPECT_NEAR(out[i][axis], test.expected[i][axis], 1e-9) << i << axis;
  }
  Envelope out;
  // An outline without any points gives no box to grow towards.
  EXPECT_EQ(quilt->findUvEnvelopeForBBox(Outline(), start, out), ERR_BAD_ARGUMENTS);
}

// Places on a chain, given as a piece and a parameter on its curve, are turned into parameters of
// the quilt. They have to increase strictly: a step of 5e-10 is too small, and the end of one
// piece followed by the start of the next is the same point twice. Past the very end, 5e-10 is
// tolerated but 0.1 is not.
TEST(QuiltPolycurvesTest, PartitionsBecomeQuiltParameters) {
  Owner<SurfaceQuilt> const flat = SampleQuilt::quiltUnitSquare();
  OwnerArr<QuiltPatchIsoCurve> chain;
  double const range[2] = {-1, 2};
  ASSERT_EQ(flat->setIsoParametricPolyCurve(0, range, 0.25, chain, false, nullptr), ERR_SUCCESS);
  struct {
    std::vector<PolycurveParam> places;  // normalised
    char const* message;                 // null: success
  } const cases[] = {
      {{}, nullptr},
      {{{0, 0.25}, {1, 0.5}, {1, 0.75}, {2, 1 + 5e-10}}, nullptr},
      {{{1, 0.5}, {1, 0.5 + 5e-10}}, "in a wrong order"},
      {{{1, 0.5}, {0, 0.75}}, "in a wrong order"},
      {{{3, 0}}, "illegal curve idx"},
      {{{2, 1.1}}, "missing curve"},
      {{{0, 1}, {1, 0}}, "out of the order"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    DbgReportCapture const reports;
    Arr<PolycurveParam> places;
    // The table holds parameters from 0 to 1, while the call expects those of the curve itself.
    // One case names piece 3, which doesn't exist, so the conversion borrows the last curve, 2.
    for (PolycurveParam const& place : test.places)
      places.append({place.curve, chain[std::min(place.curve, 2)]->getCurve()->rawParam(place.param)});
    // Starts with seven entries, so the size check below shows that the call adjusts the array,
    // even when it fails.
    Arr<double> params(7);
    EXPECT_EQ(flat->translatePartitionsIntoUVs(chain, places, 0, -1, 2, params),
              test.message ? ERR_FAILURE : ERR_SUCCESS);
    ASSERT_EQ(params.size(), places.size());
    if (test.message) EXPECT_EQ(reports.count(test.message), 1);
    // Piece i covers i - 1 to i, so the place {1, 0.5} has to become 1 - 1 + 0.5 = 0.5.
    for (int i = 0; i < params.size() && !test.message; ++i)
      EXPECT_NEAR(params[i], test.places[i].curve - 1 + test.places[i].param, 1e-6);
  }
  Arr<PolycurveParam> places;
  Arr<double> params;
  places.append({0, 0.25});
  // The first piece covers -1 to 0 and so lies below the lower limit of 0 given here.
  EXPECT_EQ(flat->translatePartitionsIntoUVs(chain, places, 0, /*low=*/0, 2, params), ERR_FAILURE);

  // Around a cylinder, to both sides of where its own angles start.
  CylSurf seed(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1);
  // The seed is a quarter of the cylinder; the quilt has to go on around it in both directions.
  Envelope const env(UV(0, 0), UV(HALF_PI, 1));
  seed.setEnvelope(env);
  SurfaceQuilt round(&seed);
  ASSERT_EQ(round.quiltForEnvelope(env, 0.5, 0.5, true, nullptr, false, false), ERR_SUCCESS);
  // From -2.5 to 4 is 6.5, slightly more than a full turn. The results must therefore keep
  // counting along the quilt instead of falling back into a single turn.
  double const turn[2] = {-2.5, 4};
  ASSERT_EQ(round.setIsoParametricPolyCurve(0, turn, 0.5, chain, false, nullptr), ERR_SUCCESS);
  places.clear();
  Arr<double> expected;
  for (int i = 0; i < chain.size(); ++i) {
    places.append({i, chain[i]->getCurve()->rawParam(0.3)});
    // The point at 0.3 of a piece lies at 0.3 of its range in the quilt, since angle and parameter
    // grow at the same rate.
    expected.append(0.7 * chain[i]->getIsoQuiltRange0() + 0.3 * chain[i]->getIsoQuiltRange1());
  }
  EXPECT_EQ(round.translatePartitionsIntoUVs(chain, places, 0, -2.5, 4, params), ERR_SUCCESS);
  for (int i = 0; i < expected.size(); ++i) EXPECT_NEAR(params[i], expected[i], 1e-6);
}

}
