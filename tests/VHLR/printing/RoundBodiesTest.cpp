// What round bodies hide in prints, of others and of themselves.
#include <gtest/gtest.h>

#include <cmath>

#include "VHLR/printing/PrintedView.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

// Its leaves lie above each other, and the one below bends back behind the near one.
TEST(RoundBodiesTest, StraightOutlinesBehindTheirOwnFaceAreHidden) {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  for (XYZ const& pnt : {XYZ(1, 0, 1), XYZ(8, 0, 0.7), XYZ(2, 0, 0.3), XYZ(6, 0, 0), XYZ(1.5, 0, -0.4)}) {
    params.append(pnts.size());
    pnts.append(pnt);
  }
  for (XYZ const& tangent : {XYZ(7, 0, 0), XYZ(0, 0, -0.8), XYZ(0, 0, -0.8), XYZ(0, 0, -0.8), XYZ(-4.5, 0, 0)})
    tangents.append(tangent);
  GHermiteSpline const profile(pnts, tangents, params, /*periodic=*/false);
  Owner<GCurve> const moved = profile.copy();
  Trf aside;
  aside.t[1] = 4;
  ASSERT_EQ(moved->transform(aside), ERR_SUCCESS);
  PrintedView print(1000);
  double const centre[] = {100, -500};
  print.m_view = GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(), /*s=*/60, centre);
  print.add(makePatch(Owner<Surface>(new RuledSurf(&profile, moved.get())), UV(0, 0), UV(1, 1)));
  print.print();
  std::vector<double> outlines;
  for (Rec::Entry const& line : print.getLines(ElementId(1)))
    if (line.pnts.size() == 2) outlines.push_back(std::round(line.pnts[0][0]));
  EXPECT_EQ(outlines, std::vector<double>{8});
}

}
