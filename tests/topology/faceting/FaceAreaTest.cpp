/*
 * Compares the areas and volume integrals of faces with values worked out by hand or measured on
 * the bare surface by measurePatch. The faces come from flat sheets, from patches cut out of
 * surfaces by parameter ranges, and from a loop of curves. Between them they cover holes, turned
 * faces, sides that shrink to a point, bent edges, very small faces and profiles with many nodes.
 * Surfaces are measured before they are handed to a face.
 */
#include <gtest/gtest.h>

#include "MakeArr.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/EnvelopeFace.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

TEST(FaceAreaTest, HolesAndIslandsCount) {
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({0, 0}, {10, 10}), makeHole({2, 2}, {8, 8}), makeRectangle({4, 4}, {6, 6})});
  Face* const face = getFace(*sheet, 0);
  // The outer square less the hole plus the island: 100 - 36 + 4 = 68.
  EXPECT_NEAR(face->computeArea(/*allowNegative=*/false), 68, 1e-9);

  // Turned alone, the face has its loops the wrong way round.
  face->flipNormal();
  DbgReportCapture const reports;
  EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), -68, 1e-9);
  // Looked at before the next call, which gives the same area but does file a report.
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_NEAR(face->computeArea(/*allowNegative=*/false), -68, 1e-9);
  EXPECT_EQ(reports.count("Inside-out face?"), 1);
}

TEST(FaceAreaTest, EveryKindOfSurface) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    Geometry geom{TessEpsCntrl()};
    Owner<Surface> surface = kind.make();
    Envelope const box(kind.lo, kind.hi);
    surface->setEnvelope(box);
    PatchMeasures const patch = measurePatch(*surface, kind.lo, kind.hi);
    // The area is positive either way, but the volume integral changes its sign with the
    // orientation of the surface.
    double const sign = surface->getOrientFlag() ? 1 : -1;
    Face const* const face = makeFaceForEnvelope(surface, &geom, &box);
    ASSERT_TRUE(face);
    double const tol = 1e-3 * patch.area;
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/false), patch.area, tol);
    double volume;
    ASSERT_EQ(face->integrateVolume2Form(/*point=*/nullptr, &volume), ERR_SUCCESS);
    EXPECT_NEAR(volume, sign * patch.volume, tol);
  }
}

// Roofs with an eave that bulges outwards or inwards. The side at the other end has no points but its corners.
TEST(FaceAreaTest, StraightSidesMayLieOppositeCurvedOnes) {
  constexpr double DEPTH = 40;
  for (double const width : {30.0, 1.0}) {
    for (double const bulge : {0.8, -0.4}) {
      SCOPED_TRACE(testing::Message() << width << " wide, bulge " << bulge);
      Arr<XYZ> pnts;
      // The factor is 1 at both ends and 1 + bulge in the middle row. With width 30 and bulge 0.8
      // the eave runs from x = 30 out to 54 and back, while the side at i = 0 stays straight at x
      // = 0.
      for (int j = 0; j < 5; ++j)
        for (int i = 0; i < 3; ++i) pnts.append(XYZ(width * i / 2 * (1 + bulge * j * (4 - j) / 4), DEPTH * j / 4, 0));
      Owner<HermiteSurf> const surface = HermiteSurf::create(3, 5, pnts);
      double corners[2][2];
      ASSERT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
      Owner<GCurve> eave;
      // The eave is taken from the surface itself, at its highest u, so that it lies on the
      // surface and ends at the corners where the lines meet it.
      ASSERT_EQ(surface->createIsoparametricCurve(1, corners[0][1], corners[1][1], corners[1][0], &eave), ERR_SUCCESS);
      eave->setTag(12);
      CurveLoop outline(/*open=*/false);
      // The curves go round counterclockwise, each starting where the one before ends.
      outline.append(new GLine(XYZ(0, 0, 0), XYZ(width, 0, 0), /*tag=*/11));
      outline.append(eave.release());
      outline.append(new GLine(XYZ(width, DEPTH, 0), XYZ(0, DEPTH, 0), /*tag=*/13));
      outline.append(new GLine(XYZ(0, DEPTH, 0), XYZ(0, 0, 0), /*tag=*/14));

      // Declared before geom, which is given a pointer to it, so that it is destroyed after geom.
      LocalGeomGenerator generator;
      Geometry geom{TessEpsCntrl()};
      geom.setCurGeomGenerator(&generator);
      Face const* const roof = geom.addFace(&outline, *surface, /*pNewFaceHist=*/nullptr);
      ASSERT_TRUE(roof);
      double const area = measurePatch(*surface, corners[0], corners[1]).area;
      EXPECT_NEAR(roof->computeArea(/*allowNegative=*/false), area, 1e-3 * area);
    }
  }
}

// Sails and awnings. None of the edges that meet there has points along the side that has shrunk.
TEST(FaceAreaTest, FreeFormFacesMayEndInAPoint) {
  // Both grids are triangles with a base of 9 and a height of 12, so the area is 54. In upwards
  // the last row falls together in one point, in sideways the last column. The ruled surface has
  // the same size, with both wires starting at the origin.
  Arr<XYZ> upwards, sideways;
  for (int j = 0; j < 4; ++j)
    for (int i = 0; i < 4; ++i) {
      upwards.append(XYZ((i - 1.5) * (3 - j), 4 * j, 0));
      sideways.append(XYZ(4 * i, (j - 1.5) * (3 - i), 0));
    }
  GLine const wires[] = {GLine(XYZ(0, 0, 0), XYZ(12, -4.5, 0)), GLine(XYZ(0, 0, 0), XYZ(12, 4.5, 0))};
  Owner<Surface> surfaces[] = {HermiteSurf::create(4, 4, upwards), HermiteSurf::create(4, 4, sideways),
                               Owner<Surface>(new RuledSurf(&wires[0], &wires[1]))};
  for (Owner<Surface>& surface : surfaces) {
    double corners[2][2];
    ASSERT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
    Owner<Geometry> const sheet = makePatch(std::move(surface), corners[0], corners[1]);
    // Only the size counts here, so either sign is accepted.
    EXPECT_NEAR(std::fabs(getFace(*sheet, 0)->computeArea(/*allowNegative=*/true)), 54, 0.01);
  }
}

// Too small or too thin for facets.
TEST(FaceAreaTest, SpecksAndThinStripsOfEveryKindOfSurface) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    UV const low = (UV(kind.lo) + UV(kind.hi)) * 0.5;
    for (bool const isStrip : {false, true}) {
      // The strip runs from the middle of the range to its end in u but is only 1e-11 high in v.
      // The speck is tiny both ways.
      UV const high = isStrip ? UV(kind.hi[0], low.v + 1e-11) : low + UV(2e-5, 1e-5);
      Owner<Surface> surface = kind.make();
      PatchMeasures const patch = measurePatch(*surface, low, high);
      // Specks are held to a share of their own area. For strips a fixed bound is enough: their
      // area has to come out as almost nothing.
      double const sign = surface->getOrientFlag() ? 1 : -1, tol = isStrip ? 1e-9 : 1e-3 * patch.area;
      Owner<Geometry> const geom = makePatch(std::move(surface), low, high);
      EXPECT_NEAR(getFace(*geom, 0)->computeArea(/*allowNegative=*/false), patch.area, tol);
      double volume;
      ASSERT_EQ(getFace(*geom, 0)->integrateVolume2Form(/*point=*/nullptr, &volume), ERR_SUCCESS);
      EXPECT_NEAR(volume, sign * patch.volume, tol);
    }
  }
}

TEST(FaceAreaTest, ConesBelowAndAcrossTheApex) {
  // From -2 to -1 the patch stays on one side of the apex at v = 0; up to 0.5 it has parts on
  // both.
  for (double high : {-1.0, 0.5}) {
    UV const lo(0, -2), hi(1, high);
    Owner<Surface> surface(new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 0.5));
    double const area = measurePatch(*surface, lo, hi).area;
    EXPECT_NEAR(getFace(*makePatch(std::move(surface), lo, hi), 0)->computeArea(/*allowNegative=*/false), area, 1e-3);
  }
}

// At these heights integration rules of few and of many points agree on a wrong area below the edge.
TEST(FaceAreaTest, EdgesMayBend) {
  Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
  Owner<Geometry> const patch = makePatch(std::move(surface), UV(0, 0), UV(5, 2));
  // The edge is lifted at u = 1 and u = 4. Its ends stay at 0, so the neighbouring edges still
  // meet it.
  double const heights[] = {0, 0, 0.3, 0, 0, 0, 0, 0, 0.3 * 0.95572223787538813, 0, 0};
  Arr<EdgePnt> pnts;
  for (int i = 0; i <= 10; ++i) pnts.append(EdgePnt(UV(i * 0.5, heights[i]), nullptr));
  Edge* const edge = EdgeLoopIter(getFace(*patch, 0)).data();
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/true);

  constexpr int N = 10000;
  // On a cylinder of radius 1 areas are the same as in the parameters, so the patch starts with 5
  // * 2 = 10. The loop takes away the part below the bent edge, the integral of v du, by the
  // midpoint rule in N steps.
  double area = 10;
  for (int i = 0; i < N; ++i) {
    double uv[2], d1[2];
    ASSERT_EQ(edge->evalUVAlongFaceLoop((i + 0.5) / N, /*side=*/0, uv, d1), ERR_SUCCESS);
    area -= uv[1] * d1[0] / N;
  }
  EXPECT_NEAR(getFace(*patch, 0)->computeArea(/*allowNegative=*/false), area, 1e-6);
}

// Where splines have these heights, integration rules of few and of many points agree on a wrong area or volume.
TEST(FaceAreaTest, ProfilesMayHaveManyNodes) {
  Arr<XYZ> pnts, tangents;
  Arr<double> nodes;
  // The spline is level at its nodes, which are 1 apart, so the area under each piece is the mean
  // of its two heights. Half of each end plus the seven heights between gives 1 + 8.7207666 =
  // 9.7207666.
  for (double const height : {1., 1., 1., 2., 1.7207666, 1., 1., 1., 1.}) {
    nodes.append(pnts.size());
    pnts.append(XYZ(pnts.size(), 0, height));
    tangents.append(XYZ(1, 0, 0));
  }
  GHermiteSpline ridge(pnts, tangents, nodes, /*periodic=*/false);
  ridge.boundCurve(0, 8);
  GLine const floor(XYZ(0, 0, 0), XYZ(8, 0, 0));
  // Swapping the two curves puts the ridge at v = 0 instead of v = 1; the area has to stay the
  // same.
  for (bool const hangs : {false, true}) {
    Owner<Surface> wall(hangs ? new RuledSurf(&ridge, &floor) : new RuledSurf(&floor, &ridge));
    Owner<Geometry> const patch = makePatch(std::move(wall), UV(0, 0), UV(1, 1));
    EXPECT_NEAR(getFace(*patch, 0)->computeArea(/*allowNegative=*/false), 9.7207666, 1e-6);
  }

  GHermiteSpline side(makeArr<XYZ>({{1, 0, 0}, {3, 0, 1}, {1, 0, 2}, {2, 0, 3}, {1, 0, 4}}), /*startTangent=*/nullptr,
                      /*endTangent=*/nullptr, /*periodic=*/false);
  double const end = side.getEndParam(1);
  side.boundCurve(0, end);
  Owner<Surface> baluster(new SurfRev(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), &side));
  // The expected volume is added up from 16 short pieces, so that a single measurement needn't
  // follow all the waves of the profile.
  constexpr int NUM_PIECES = 16;
  double expected = 0, volume = 0;
  for (int i = 0; i < NUM_PIECES; ++i)
    expected += measurePatch(*baluster, UV(0, end * i / NUM_PIECES), UV(1, end * (i + 1) / NUM_PIECES)).volume;
  Owner<Geometry> const patch = makePatch(std::move(baluster), UV(0, 0), UV(1, end));
  ASSERT_EQ(getFace(*patch, 0)->integrateVolume2Form(/*point=*/nullptr, &volume), ERR_SUCCESS);
  EXPECT_NEAR(volume, expected, 1e-4);
}

// The loop, which runs clockwise, jumps at the apex.
TEST(FaceAreaTest, PolesAreBridged) {
  EXPECT_NEAR(getFace(*makeConeSector(), 0)->computeArea(/*allowNegative=*/true), -0.75 * std::sqrt(0.5), 1e-6);
}

}
