#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GapEdgeChooser.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
double const SLANT = std::sqrt(2.0);  // v where the cone has the radius 1

// Faces that look outwards, on a cone that opens upwards from the origin at 45 degrees or on another surface. An edge is
// given by its ends in (u, v), as it runs around the face.
struct PeriodicityGapsTest : testing::TestWithParam<bool> {
  using Ends = std::pair<UV, UV>;

  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};

  PeriodicityGapsTest() { geom.setCurGeomGenerator(&generator); }

  Face* addFace(Surface* surface, std::vector<Ends> const& loop, Face* other = nullptr, bool isStoredReversed = false) {
    FaceHist const hist(SheetFace, 1, -1);
    auto* const face = new Face(&hist, surface, &geom, /*normalFlipped=*/false);
    EdgeLoop* const edges = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    EdgeLoop* const edgesOfOther = other ? other->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false) : nullptr;
    for (Ends const& ends : loop) {
      auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, other, /*flip=*/false, /*is3DArc=*/false);
      constexpr int STEPS = 20;
      Arr<EdgePnt> pnts;
      for (int i = 0; i <= STEPS; ++i) {
        UV const uv = ends.first + (ends.second - ends.first) * (double(i) / STEPS);
        XYZ xyz;
        face->evaluate(uv, xyz);
        pnts.append(EdgePnt(uv, other ? UV(xyz.x, xyz.y) : UV()));
      }
      edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
      if (isStoredReversed) EXPECT_EQ(edge->reverseParametrization(), ERR_SUCCESS);
      edges->append(edge, /*updateEnvelopes=*/false);
      if (other) edgesOfOther->append(edge, /*updateEnvelopes=*/false);  // the order counts from three edges on
    }
    if (other) other->updateEnvelope(/*updateLoops=*/true);
    face->updateEnvelope(/*updateLoops=*/true);
    return face;
  }

  static Surface* makeCone() { return new ConeSurf(X, Y, Z, XYZ(), PI / 4); }
};

bool isClosedInParameters(Face const* face) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge const *const edge = it.data(), *const next = edge->next(face);
    UV end, start;
    edge->getEndUV(edge->getSide(face), 1, end);
    next->getEndUV(next->getSide(face), 0, start);
    bool const isAtApex = std::fabs(end.v) + std::fabs(start.v) < 1e-9;
    if (!isAtApex && vecDist2d(end, start) > 1e-9) return false;
  }
  return true;
}

double getAngleAroundAxis(Face const* face) {
  Envelope envelope;
  EXPECT_EQ(face->getEnvelope(&envelope), ERR_SUCCESS);
  return envelope[1][0] - envelope[0][0];
}

INSTANTIATE_TEST_SUITE_P(, PeriodicityGapsTest, testing::Bool());

// The whole cone, with nothing but its rim.
TEST_P(PeriodicityGapsTest, LoopAroundTheAxisIsSplit) {
  for (bool allowSplitting : {false, true}) {
    auto* const lid = new Face(/*hist=*/nullptr, new Plane(X, Y, Z), &geom, /*normalFlipped=*/false);
    Face* const cone =
        addFace(makeCone(), {{{TWO_PI, SLANT}, {PI, SLANT}}, {{PI, SLANT}, {0, SLANT}}}, lid, GetParam());
    int const numFaces = geom.getNumActiveFaces();
    if (!allowSplitting) {
      EXPECT_EQ(fixSingleFacePeriodicityGaps(&geom, cone, allowSplitting), ERR_FAILURE);
      EXPECT_EQ(geom.getNumActiveFaces(), numFaces);
      continue;
    }
    ASSERT_EQ(fixSingleFacePeriodicityGaps(&geom, cone, allowSplitting), ERR_SUCCESS);
    Face const* const sector = generator.getFaceForHist({SplitPeriodicFace, cone->getTag(), -1});
    ASSERT_TRUE(sector);
    for (Face const* face : {static_cast<Face const*>(cone), sector}) {
      EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
      EXPECT_TRUE(isClosedInParameters(face));
      EXPECT_NEAR(getAngleAroundAxis(face), PI, 1e-9);
      EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), PI * SLANT / 2, 1e-6);
    }
  }
}

// All of its edges but one go to the new face.
TEST_F(PeriodicityGapsTest, ARimOfManyEdgesIsSplit) {
  int const numEdges = 1002;
  std::vector<Ends> rim;
  for (int i = numEdges; i > 0; --i)
    rim.push_back({{i * TWO_PI / numEdges, SLANT}, {(i - 1) * TWO_PI / numEdges, SLANT}});
  Face* const cone = addFace(makeCone(), rim);
  ASSERT_EQ(fixSingleFacePeriodicityGaps(&geom, cone, /*allowSplitting=*/true), ERR_SUCCESS);
  Face const* const sector = generator.getFaceForHist({SplitPeriodicFace, cone->getTag(), -1});
  ASSERT_TRUE(sector);
  EXPECT_NEAR(getAngleAroundAxis(cone), TWO_PI / numEdges, 1e-9);
  EXPECT_NEAR(getAngleAroundAxis(sector), TWO_PI - TWO_PI / numEdges, 1e-9);
}

// A quarter of the cone. At the apex the loop turns by a quarter, not by a quarter less a turn.
TEST_P(PeriodicityGapsTest, RulingsMeetAtTheApex) {
  double const end = HALF_PI - TWO_PI;
  Face* const face =
      addFace(makeCone(), {{{HALF_PI, SLANT}, {0, SLANT}}, {{0, SLANT}, {0, 0}}, {{end, 0}, {end, SLANT}}}, nullptr,
              GetParam());
  EXPECT_EQ(fixSingleFacePeriodicityGaps(&geom, face, /*allowSplitting=*/false), ERR_SUCCESS);
  EXPECT_TRUE(isClosedInParameters(face));
}

// The whole cone, slit along a ruling that leads to the apex and back at one angle. It becomes a side of the new face too.
TEST_P(PeriodicityGapsTest, SlitServesAsRuling) {
  Face* const cone =
      addFace(makeCone(),
              {{{TWO_PI, SLANT}, {PI, SLANT}}, {{PI, SLANT}, {0, SLANT}}, {{0, SLANT}, {0, 0}}, {{0, 0}, {0, SLANT}}},
              nullptr, GetParam());
  ASSERT_EQ(fixSingleFacePeriodicityGaps(&geom, cone, /*allowSplitting=*/true), ERR_SUCCESS);
  Face const* const sector = generator.getFaceForHist({SplitPeriodicFace, cone->getTag(), -1});
  ASSERT_TRUE(sector);
  for (Face const* face : {static_cast<Face const*>(cone), sector}) {
    EXPECT_TRUE(isClosedInParameters(face));
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), PI * SLANT / 2, 1e-6);
  }
}

struct FirstEdgeOnDemand : GapEdgeChooser {
  Err chooseGapEdgeForEdgeLoop(EdgeLoop const*, Edge**) const override { return ERR_FAILURE; }
};

// Patches with one edge a turn away.
TEST_F(PeriodicityGapsTest, EdgesFollowEachOther) {
  auto const add = [this](Surface* surface, double shift) {
    return addFace(surface, {{{1, 1}, {2, 1}}, {{2 + shift, 1}, {2 + shift, 2}}, {{2, 2}, {1, 2}}, {{1, 2}, {1, 1}}});
  };
  DbgReportCapture const reports;
  Face* const patch = add(makeCone(), TWO_PI);
  EXPECT_EQ(fixAllPeriodicityGaps(&geom, /*allowSplitting=*/false), ERR_SUCCESS);
  EXPECT_TRUE(isClosedInParameters(patch));

  FirstEdgeOnDemand const chooser;
  EXPECT_EQ(fixSingleFacePeriodicityGaps(&geom, add(makeCone(), PI), false, &chooser), ERR_FAILURE);
  EXPECT_EQ(reports.count("Caller's chooseGapEdgeForEdgeLoop function failed; using default gap edge."), 1);
  EXPECT_EQ(reports.count("Non-periodic gap between edges."), 1);

  Face* const onCylinder = add(new CylSurf(X, Y, Z, XYZ(), 1), TWO_PI);
  EXPECT_EQ(fixSingleFacePeriodicityGaps(&geom, onCylinder, false), ERR_SUCCESS);
  EXPECT_EQ(reports.count("currently handles only planes and cones."), 1);
  EXPECT_FALSE(isClosedInParameters(onCylinder));
}

}
