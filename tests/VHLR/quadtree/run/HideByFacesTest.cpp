#include "VHLR/quadtree/run/HideByFaces.h"

#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "topology/SampleRevolutions.h"

namespace {

double const PAGE[2] = {0, 0};

// Seen along y. Its front leans by that much from its left end to its right one.
Owner<GRep> makeStorey(double bottom, double lean) {
  std::vector<XYZ> corners;
  for (double const z : {bottom, bottom + 3})
    corners.insert(corners.end(), {{0, -lean / 2, z}, {10, lean / 2, z}, {10, 5, z}, {0, 5, z}});
  return makeRep(makePolyhedron(
      corners, {{{3, 2, 1, 0}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}}));
}

// The upper front passes the lower one in depth.
TEST(HideByFacesTest, FacadesSlightlyOutOfLineKeepTheLineBetweenThem) {
  XYZ const right(1, 0, 0), up(0, 0, 1), eye(2, -30, 3);
  for (GView const& view :
       {GView::makeParallel(right, up, XYZ(), 1, PAGE), GView::makePerspective(eye, right, up, 30, 1, 100, PAGE)}) {
    for (double const lean : {-0.01, 0.01}) {
      SCOPED_TRACE(testing::Message() << "perspective: " << (view.getProjectionMethod() == ProjectionPerspective)
                                      << ", lean: " << lean);
      Owner<GRep> const storeys[] = {makeStorey(0, lean), makeStorey(3, -lean)};
      HiddenLineRun run(view);
      for (Owner<GRep> const& storey : storeys) run.add(storey.get());
      run.run();
      double length = 0;
      for (Owner<GRep> const& storey : storeys) {
        Arr<Arr<double[3]>> lines;
        run.getDrawnLines(storey.get(), lines);
        for (Arr<double[3]> const& pnts : lines)
          if (pnts[0][2] == 3 && pnts.back()[2] == 3) length += std::fabs(pnts.back()[0] - pnts[0][0]);
      }
      EXPECT_GT(length, 9.99);
    }
  }
}

// Rounding decides where the rim of the far one touches the outline of the near one.
TEST(HideByFacesTest, ConeHidesItsTwinBehindIt) {
  Owner<Geometry> far = makeCone();
  ASSERT_EQ(far->transform(makeShift({0, 0, -4})), ERR_SUCCESS);
  Owner<GRep> const cones[] = {makeRep(makeCone()), makeRep(std::move(far))};
  HiddenLineRun run(GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(), 1, PAGE));
  for (Owner<GRep> const& cone : cones) run.add(cone.get());
  run.run();
  Arr<Arr<double[3]>> lines;
  run.getDrawnLines(cones[1].get(), lines);
  EXPECT_TRUE(lines.empty());
}

}
