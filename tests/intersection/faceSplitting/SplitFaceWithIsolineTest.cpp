/*
 * Splits faces along a line on which one surface parameter is constant. Some tests look at the
 * steps below the split, which are spacing points on the line and cutting it where it meets the
 * boundary. The others split whole faces and compare the areas of the two pieces, where pieces[0]
 * is the part below the value and pieces[1] the part above it. They go from polygons whose corners
 * and sides touch the line through discs, rounded slabs and tubes to a run over the available
 * kinds of surface.
 */
#include "intersection/faceSplitting/SplitFaceWithIsoline.h"

#include <gtest/gtest.h>

#include <random>

#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "intersection/faceSplitting/FaceWithHole.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/Orientation.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Where the pieces of the line start and end.
std::vector<std::pair<double, double>> getPieces(Face const* face, int direction, double value, Err expected) {
  // Declared before the segments, so it is destroyed after them.
  Owner<Edge> isoline;
  Arr<FaceSurfXSeg> xSegs;
  EXPECT_EQ(getXSegsFromIsoline(face, direction, value, TessEpsCntrl(), isoline, &xSegs), expected);
  std::vector<std::pair<double, double>> pieces;
  for (FaceSurfXSeg const& xSeg : xSegs) {
    // A point of an edge is indexed by side first and by parameter second. Both sides are on the
    // same face here, so the start is read from side 1 and the end from side 0.
    EdgePnt const &first = xSeg.m_edgePnts.front(), &last = xSeg.m_edgePnts.back();
    EXPECT_EQ(first[0][direction], value);
    pieces.emplace_back(first[1][1 - direction], last[0][1 - direction]);
    for (int end : {0, 1}) {
      PntOnEdge const& pnt = xSeg.m_pntsOnEdge[end];
      // The end of a segment is also stored as a point on the boundary edge it hits. There the
      // parameters have to be read from the side that belongs to the face, and both records must
      // agree.
      EXPECT_NEAR(pnt.m_edgePnt[pnt.m_pEdge->getSide(face)][1 - direction], (end == 0 ? first : last)[0][1 - direction],
                  1e-9);
    }
  }
  return pieces;
}

TEST(SplitFaceWithIsolineTest, LinesAreCutAtTheBoundary) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 2})});
  Owner<Geometry> const rhombus = makeSheet({{{0, -2}, {2, 0}, {0, 2}, {-2, 0}}});
  using Pieces = std::vector<std::pair<double, double>>;
  // Direction 0 fixes u and the pieces run towards larger v; direction 1 fixes v and they run
  // towards smaller u. So v = 1.5 gives 4 to 3 and then 1 to 0, with the hole left out between
  // them. A line on the boundary, within tolerance of it or outside the face gives no pieces,
  // which is a success. A direction other than 0 or 1 is an error.
  struct {
    Geometry const& geom;
    int direction;
    double value;
    Pieces pieces;
    Err err;
  } const cases[] = {
      {*sheet, 0, 2, {{0, 1}, {2, 4}}, ERR_SUCCESS},
      {*sheet, 1, 1.5, {{4, 3}, {1, 0}}, ERR_SUCCESS},
      {*sheet, 1, 3, {{4, 0}}, ERR_SUCCESS},
      {*sheet, 1, 4 - 5e-10, {}, ERR_SUCCESS},
      {*sheet, 0, 0, {}, ERR_SUCCESS},
      {*sheet, 0, 9, {}, ERR_SUCCESS},
      {*sheet, 2, 1, {}, ERR_BAD_ARGUMENTS},
      {*rhombus, 0, 0, {{-2, 2}}, ERR_SUCCESS},  // through corners
      {*rhombus, 1, 1, {{1, -1}}, ERR_SUCCESS},
  };
  for (auto const& test : cases) {
    // The difference of the pointers is the index of the case.
    SCOPED_TRACE(&test - cases);
    Pieces const pieces = getPieces(getFace(test.geom, 0), test.direction, test.value, test.err);
    ASSERT_EQ(pieces.size(), test.pieces.size());
    for (size_t i = 0; i < pieces.size(); ++i) {
      EXPECT_NEAR(pieces[i].first, test.pieces[i].first, 1e-9);
      EXPECT_NEAR(pieces[i].second, test.pieces[i].second, 1e-9);
    }
  }
}

// From a corner the line may go on inside, along the boundary or outside, on either side.
TEST(SplitFaceWithIsolineTest, LinesMayTouchTheBoundary) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4});
  // In the fifth case one triangular hole touches the line from above and one from below, each
  // with a corner and an area of 0.5, so both halves have 8 - 0.5 = 7.5. In the last the tip at
  // (2, 2) just reaches the line: below it 8 - 1 = 7 remain, and above it two separate arms of 1 *
  // 2 make up a single piece of 4.
  struct {
    std::vector<std::vector<UV>> polygons;
    double areas[2];  // below v = 2 and above it
  } const cases[] = {
      {{{{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}}, {8, 4}},
      {{{{0, 0}, {2, 0}, {2, 2}, {4, 2}, {4, 4}, {0, 4}}}, {4, 8}},
      {{square, makeHole({1, 1}, {3, 2})}, {6, 8}},
      {{square, makeHole({1, 2}, {3, 3})}, {8, 6}},
      {{square, {{1, 3}, {2, 3}, {1, 2}}, {{2, 1}, {2, 2}, {3, 1}}}, {7.5, 7.5}},
      {{{{0, 0}, {4, 0}, {4, 4}, {3, 4}, {3, 1}, {2, 2}, {1, 1}, {1, 4}, {0, 4}}}, {7, 4}},
  };
  GeomValidationOptions options;
  // Pieces may touch themselves in a point, as where the corner (1, 2) of a triangular hole lies
  // on the new side.
  options.setAllowBorderlineIntersections(true);
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet(test.polygons);
    Face* pieces[2];
    ASSERT_EQ(splitFaceWithIsoline(sheet.get(), getFace(*sheet, 0), /*direction=*/1, /*value=*/2, pieces,
                                   /*keepInputFace=*/true, /*ignored=*/true, /*faceHists=*/nullptr,
                                   /*splittingEdgeHistGen=*/nullptr, /*splitEdgeHistGen=*/nullptr, /*edgeHistId=*/-1,
                                   /*flipSides=*/false),
              ERR_SUCCESS);
    for (int i : {0, 1}) {
      ASSERT_TRUE(pieces[i]);
      EXPECT_TRUE(pieces[i]->validate(TessEpsCntrl(), options, nullptr));
      EXPECT_NEAR(pieces[i]->computeArea(/*allowNegative=*/true), test.areas[i], 1e-9);
    }
  }
}

// Where a disc is widest, the stored points of its boundary end short of it. It may have a round hole.
TEST(SplitFaceWithIsolineTest, RoundFacesAreCutThroughTheMiddle) {
  Trf turn;
  // Turning the circles about their centre moves the places where their curves join but leaves the
  // expected areas as they are.
  ASSERT_EQ(turn.setToRotation(1, XYZ(0, 0, 1)), ERR_SUCCESS);
  for (double const hole : {0, 1}) {
    for (int const direction : {0, 1}) {
      SCOPED_TRACE(testing::Message() << hole << ' ' << direction);
      OwnerArr<CurveLoop> loops;
      loops.append(makeCircleLoop(2).release());
      if (hole > 0) loops.append(makeCircleLoop(hole).release());
      // A hole has to run the opposite way round from the outer loop.
      if (hole > 0) loops[1]->flip();
      for (int i = 0; i < loops.size(); ++i) loops[i]->transform(turn);
      Geometry disc{TessEpsCntrl()};
      ASSERT_TRUE(disc.addFace(loops, Plane(), /*hist=*/nullptr));
      Face* pieces[2];
      ASSERT_EQ(splitFaceWithIsoline(&disc, getFace(disc, 0), direction, /*value=*/0, pieces, /*keepInputFace=*/true,
                                     /*ignored=*/true, /*faceHists=*/nullptr, /*splittingEdgeHistGen=*/nullptr,
                                     /*splitEdgeHistGen=*/nullptr, /*edgeHistId=*/-1, /*flipSides=*/false),
                ERR_SUCCESS);
      for (int i : {0, 1}) {
        ASSERT_TRUE(pieces[i]);
        // Half of PI * (2 * 2 - hole * hole). The square is left out because hole is 0 or 1, so
        // another radius would need it: for 1 this is 3 * HALF_PI, about 4.71.
        EXPECT_NEAR(pieces[i]->computeArea(/*allowNegative=*/true), (4 - hole) * HALF_PI, 1e-2);
      }
    }
  }
}

// As when the side and the line come from rounded coordinates.
TEST(SplitFaceWithIsolineTest, LinesMayRunAHairBesideASideWithRoundCorners) {
  // Divides by 304.8, the number of millimetres in a foot, so 152 becomes about 0.4987.
  auto const at = [](double x, double y) { return XYZ(x, y, 0) * (1 / 304.8); };  // millimetres
  CurveLoop outline(/*open=*/false);
  outline.append(new GLine(at(152, 0), at(1067, 0)));
  // The middle of a true quarter circle would be near (1174.5, 44.5). Rounded to (1175, 45), it
  // gives an arc that doesn't quite continue the direction of the lower side.
  outline.append(create3PntArc(at(1067, 0), at(1219, 152), at(1175, 45)));
  outline.append(new GLine(at(1219, 152), at(1219, 1219)));
  outline.append(new GLine(at(1219, 1219), at(0, 1219)));
  outline.append(new GLine(at(0, 1219), at(0, 152)));
  outline.append(create3PntArc(at(0, 152), at(152, 0), at(45, 45)));
  Geometry slab{TessEpsCntrl()};
  ASSERT_TRUE(slab.addFace(&outline, Plane(), /*hist=*/nullptr));
  Face* pieces[2];
  // The lower side is at v = 0, so the line misses it by 1e-5 and has to end on the two arcs. The
  // piece below it is a sliver about 3 long.
  EXPECT_EQ(splitFaceWithIsoline(&slab, getFace(slab, 0), /*direction=*/1, /*value=*/1e-5, pieces,
                                 /*keepInputFace=*/true, /*ignored=*/true, /*faceHists=*/nullptr,
                                 /*splittingEdgeHistGen=*/nullptr, /*splitEdgeHistGen=*/nullptr, /*edgeHistId=*/-1,
                                 /*flipSides=*/false),
            ERR_SUCCESS);
}

// A line round a cylinder would end where it starts. Where the face leaves a gap, it doesn't, however narrow that is.
TEST(SplitFaceWithIsolineTest, FacesStayWhereTheLineCloses) {
  for (double const gap : {0.0, 1e-5}) {
    SCOPED_TRACE(gap);
    Owner<Surface> cylinder(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0), 1));
    Owner<Geometry> const tube = makePatch(std::move(cylinder), {0, 0}, {TWO_PI - gap, 2});
    // Left uninitialised, so the call has to set pieces[0] even when it fails, as its area is read
    // below.
    Face* pieces[2];
    EXPECT_EQ(splitFaceWithIsoline(tube.get(), getFace(*tube, 0), /*direction=*/1, /*value=*/1, pieces,
                                   /*keepInputFace=*/true, /*ignored=*/true, /*faceHists=*/nullptr,
                                   /*splittingEdgeHistGen=*/nullptr, /*splitEdgeHistGen=*/nullptr, /*edgeHistId=*/-1,
                                   /*flipSides=*/false),
              gap > 0 ? ERR_SUCCESS : ERR_FAILURE);
    EXPECT_EQ(tube->getNumActiveFaces(), gap > 0 ? 2 : 1);
    // The whole tube has 2 * TWO_PI, which is what pieces[0] still has after the failure. With the
    // gap each half has TWO_PI less the gap, well within 1e-4.
    EXPECT_NEAR(pieces[0]->computeArea(/*allowNegative=*/true), gap > 0 ? TWO_PI : 2 * TWO_PI, 1e-4);
  }
}

TEST(SplitFaceWithIsolineTest, PointsAreEvenlySpaced) {
  Arr<EdgePnt> pnts;
  // Three points from u = 3 to u = 1 at v = 5 are (3, 5), (2, 5) and (1, 5), the same on both
  // sides.
  ASSERT_EQ(fillIsolineEdgePnts(1, 5, 3, 1, 3, &pnts), ERR_SUCCESS);
  ASSERT_EQ(pnts.size(), 3);
  for (int side : {0, 1}) {
    for (int i = 0; i < 3; ++i) EXPECT_EQ(UV(pnts[i][side]), UV(3 - i, 5));
  }
  // A line needs two different ends and at least two points.
  EXPECT_EQ(fillIsolineEdgePnts(1, 5, 3, 3, 3, &pnts), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(fillIsolineEdgePnts(1, 5, 3, 1, 1, &pnts), ERR_BAD_ARGUMENTS);
}

TEST(SplitFaceWithIsolineTest, EveryKindOfSurface) {
  // A fixed seed repeats the same sequence of values, and the trace shows the one that failed.
  std::mt19937 random(3);
  // Keeps the line at least 5% of the range away from the borders.
  std::uniform_real_distribution<double> fraction(0.05, 0.95);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    for (int direction : {0, 1}) {
      for (bool const isFlipped : {false, true}) {
        double const value = kind.lo[direction] + fraction(random) * (kind.hi[direction] - kind.lo[direction]);
        SCOPED_TRACE(testing::Message() << kind.name << ' ' << direction << ' ' << value << ' ' << isFlipped);
        Geometry geom{TessEpsCntrl()};
        Face* const face = makeFaceWithHole(kind, geom, isFlipped);
        ASSERT_TRUE(face);
        // Measured before the split, which reuses the face as a piece and so changes its area.
        double const area = face->computeArea(/*allowNegative=*/true);
        Face* pieces[2];
        // A face that runs against its parameters would get its pieces in the opposite order.
        // Passing that as flipSides keeps pieces[0] below the value for flipped faces too.
        ASSERT_EQ(splitFaceWithIsoline(&geom, face, direction, value, pieces, /*keepInputFace=*/true, /*ignored=*/true,
                                       /*faceHists=*/nullptr, /*splittingEdgeHistGen=*/nullptr,
                                       /*splitEdgeHistGen=*/nullptr, /*edgeHistId=*/-1, isFaceAgainstParameters(face)),
                  ERR_SUCCESS);
        ASSERT_TRUE(pieces[1]);
        EXPECT_NEAR(pieces[0]->computeArea(true) + pieces[1]->computeArea(true), area, 1e-2 * area);
        for (int i : {0, 1}) {
          EXPECT_TRUE(pieces[i]->validate(TessEpsCntrl(), nullptr));
          for (ConstEdgeLoopIter it(pieces[i]); !it.isDone(); it.increment()) {
            for (int k = 0; k < it.data()->numPnts(); ++k) {
              // An edge stores parameters for both of its sides, so those of this piece are
              // picked. No point of the piece's boundary may lie beyond the line by more than
              // 1e-6.
              double const height = it.data()->getPnt(k)[it.data()->getSide(pieces[i])][direction] - value;
              EXPECT_GT(i == 1 ? height : -height, -1e-6);
            }
          }
        }
      }
    }
  }
}

}
