/*
 * Tests how a geometry makes a face from a loop of curves or by sweeping a single curve. A level
 * square and an upright wall that share one curve serve as input for most of it. The tests follow
 * the ids of the curves to the edges they became, by way of the generator, a map of edges or the
 * tags. For refused input they check what comes back, and in places the report and what the
 * geometry still holds.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

using EdgeCurves = crs::Map<Edge*, GCurve*, CompareGNodesByTags>;

Plane const GROUND;
Plane const WALL(XYZ(1, 0, 0), XYZ(1, 0, 0));  // x = 1
FaceHist const HIST(SheetFace, 7, -1);

// The generator is declared before the geometry and so outlives it, as the geometry is given a
// pointer to it.
struct AddFaceTest : testing::Test {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Owner<CurveLoop> const ground = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
  // Shares the curve from (1, 0, 0) to (1, 1, 0), which has the id 12 there, and runs back along it.
  Owner<CurveLoop> const wall = makePolygonLoop({{1, 1, 0}, {1, 0, 0}, {1, 0, 1}, {1, 1, 1}}, 12);

  AddFaceTest() { geom.setCurGeomGenerator(&generator); }

  Face* addGround(EdgeCurves* edgeCurves = nullptr) {
    return geom.addFace(ground.get(), GROUND, &HIST, 5, 6, /*twoSided=*/true, edgeCurves);
  }
};

XYZ evaluateOn(Edge const& edge, int side, int pntIdx) {
  XYZ pnt;
  edge.getFace(side)->evaluate(edge.getPnt(pntIdx)[side], pnt);
  return pnt;
}

TEST_F(AddFaceTest, EachCurveBecomesAnEdge) {
  EdgeCurves edgeCurves;
  Face* const face = addGround(&edgeCurves);
  ASSERT_TRUE(face);
  EXPECT_TRUE(face->isFlagSet(GF_TWO_SIDED));
  EXPECT_EQ(generator.getFaceId(HIST), face->getTag());
  ASSERT_EQ(edgeCurves.size(), 4u);
  Edge const* edge = face->getFirstLoop()->first();
  for (int i = 0; i < 4; ++i, edge = edge->next(face)) {
    EXPECT_EQ(edgeCurves[const_cast<Edge*>(edge)], ground->getCurves()[i].get());
    // 5 and 6 are the keys that addGround() passed. Together with the kind and the curve's id they
    // lead to the edge's tag.
    EXPECT_EQ(generator.getEdgeId({CurveProjection, 11 + i, 5, 6}), edge->getTag());
    XYZ start;
    ground->getCurves()[i]->getEnd(0, start);
    EXPECT_EQ(evaluateOn(*edge, 0, 0), start);
    EXPECT_TRUE(edge->isSingleSided(nullptr));
  }
}

TEST_F(AddFaceTest, FacesShareTheEdgesOfCurves) {
  Edge* const shared = addGround()->getFirstLoop()->first()->next(getFace(geom, 0));
  crs::Map<int, Edge*> const edgesById = {{12, shared}};
  auto const addWall = [&] {
    return geom.addFace(wall.get(), WALL, nullptr, -1, -1, false, nullptr, nullptr, &edgesById);
  };
  Face* const face = addWall();
  ASSERT_TRUE(face);
  EXPECT_EQ(face->getFirstLoop()->first(), shared);
  EXPECT_EQ(shared->getFace(1), face);
  for (int i : {0, 1}) EXPECT_EQ(evaluateOn(*shared, 0, i), evaluateOn(*shared, 1, i));
  // Four edges of the ground and three new ones, as the wall takes over the shared edge.
  EXPECT_EQ(geom.allEdgeCount(), 7);

  DbgReportCapture const reports;
  // The shared edge now has a face on both sides, so the second wall reports it and gets four
  // edges of its own: 7 + 4 = 11.
  EXPECT_TRUE(addWall());
  EXPECT_EQ(reports.count("Existing edge is invalid"), 1);
  EXPECT_EQ(geom.allEdgeCount(), 11);
}

// The edges of the ground are found in the table under the ids of their curves.
TEST_F(AddFaceTest, CurveIdsServeAsTags) {
  generator.getGeomTableForWrite()->reserveId(20);
  auto const add = [&](CurveLoop* loop, Plane const& plane) {
    return geom.addFace(loop, plane, nullptr, -1, -1, false, nullptr, nullptr, nullptr, /*normalFlipped=*/false,
                        /*useCurveIdsAsTags=*/true);
  };
  Face const* const first = add(ground.get(), GROUND);
  EXPECT_EQ(first->getFirstLoop()->last()->getTag(), 14);
  Owner<CurveLoop> const other = makePolygonLoop({{1, 1, 0}, {1, 0, 0}, {1, 0, 1}}, 12);
  // The ids 13 and 14 belong to edges of the ground, so the other two curves are renamed and only
  // 12 is shared.
  other->last()->setTag(15);
  other->getCurves()[1]->setTag(16);
  Face const* const second = add(other.get(), WALL);
  ASSERT_TRUE(second);
  EXPECT_EQ(second->getFirstLoop()->first()->getOtherFace(second), first);
}

TEST_F(AddFaceTest, FailureLeavesNothingOfAFaceThatNobodyHas) {
  Edge* const elsewhere = addGround()->getFirstLoop()->first();
  Edge* const shared = elsewhere->next(getFace(geom, 0));
  // The wall's third curve, from (1, 0, 1) to (1, 1, 1), is given an edge that runs from (0, 0, 0)
  // to (1, 0, 0). The call fails on it after it has dealt with the shared edge, which must end up
  // with one face again.
  crs::Map<int, Edge*> const edgesById = {{12, shared}, {14, elsewhere}};
  EdgeCurves edgeCurves;
  DbgReportCapture const reports;
  FaceHist const hist(SheetFace, 8, -1);
  EXPECT_FALSE(geom.addFace(wall.get(), WALL, &hist, -1, -1, false, &edgeCurves, nullptr, &edgesById, false, false,
                            /*bAttachFaceToGeom=*/false));
  EXPECT_EQ(reports.count("Edge points are inconsistent"), 1);
  EXPECT_EQ(geom.allEdgeCount(), 4);
  EXPECT_TRUE(shared->isSingleSided(nullptr) && elsewhere->isSingleSided(nullptr));
  EXPECT_EQ(edgeCurves.size(), 1u);  // the shared edge
  EXPECT_EQ(generator.getFaceForHist(hist), nullptr);
}

TEST_F(AddFaceTest, ClosedCurvesAreRefused) {
  Owner<CurveLoop> const circle(new CurveLoop(/*open=*/false));
  circle->append(new GArc(11));
  DbgReportCapture const reports;
  EXPECT_FALSE(geom.addFace(circle.get(), GROUND, &HIST));
  EXPECT_EQ(reports.count("Closed curve in input to Geometry::addFace."), 1);
  Owner<CurveLoop> const halves = makeCircleLoop(1);
  // In two halves each curve has a start and an end that differ, and the circle is accepted.
  Face const* const disc = geom.addFace(halves.get(), GROUND, &HIST);
  ASSERT_TRUE(disc);
  EXPECT_TRUE(disc->getFirstLoop()->first()->is3DArc());
}

TEST_F(AddFaceTest, CurvesSweepFaces) {
  GLine const line(XYZ(0, 0, 0), XYZ(2, 0, 0));
  XYZ const along(3, 0, 0), up(1, 0, 1);
  // A line swept along itself spans no area.
  EXPECT_FALSE(geom.addExtrudedFace(&line, along, &HIST, 4, false));
  Face const* const plane = geom.addExtrudedFace(&line, up, &HIST, 4, false);
  ASSERT_TRUE(plane);
  // Along the line, up, back and down. The sweep leans, so the upper corners lie 1 further in x.
  XYZ const corners[] = {{0, 0, 0}, {2, 0, 0}, {3, 0, 1}, {1, 0, 1}};
  Edge const* edge = plane->getFirstLoop()->first();
  for (int i = 0; i < 4; ++i, edge = edge->next(plane)) {
    EXPECT_TRUE(almostEqual(evaluateOn(*edge, 0, 0), corners[i]));
    EXPECT_EQ(edge->numPnts(), 2);
    // The edges of a swept face are numbered 0 to 3 round the loop instead of by a curve's id,
    // next to the key 4 from the call.
    EXPECT_EQ(generator.getEdgeId({CurveProjection, i, 4, -1}), edge->getTag());
  }

  double const quarter[2] = {0, HALF_PI};
  GArc const arc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter);
  Face const* const shell = geom.addExtrudedFace(&arc, XYZ(0, 0, 1), nullptr, -1, false);
  ASSERT_TRUE(shell);
  EXPECT_EQ(shell->surfaceType(), SURF_TYPE_CYLSURF);
  EXPECT_TRUE(shell->getFirstLoop()->isCCW());
  // The call got no history and the key -1, and the edge is left with the tag -1.
  EXPECT_EQ(shell->getFirstLoop()->first()->getTag(), -1);
}

}
