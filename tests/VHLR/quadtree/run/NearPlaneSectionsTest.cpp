#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

Owner<GRep> makeFilledSheet(UV const& low, UV const& high, Trf const& place = {}) {
  Owner<Geometry> sheet = makeSheet({makeRectangle(low, high)});
  getFace(*sheet, 0)->getFillingForWrite()->setFlags(0);
  EXPECT_FALSE(sheet->transform(place));
  return makeRep(std::move(sheet));
}

// The viewer looks down from a height of 10, and sees what lies below 6.
TEST(NearPlaneSectionsTest, BodiesThatTheNearPlaneCutsCoverWhatIsBehindThem) {
  for (bool const isMesh : {false, true}) {
    HiddenLineRun run(GView::makePerspective(XYZ(0, 0, 10), XYZ(1, 0, 0), XYZ(0, 1, 0), 100, 4, 100, XYZ()));
    XYZ const low(-1, -1, 1), high(1, 1, 8);
    Owner<GRep> const body = makeRep(isMesh ? Owner<GNode>(makeMeshBox(low, high)) : makeBoxBetween(low, high));
    Owner<GRep> const floor = makeFilledSheet({-5, -5}, {5, 5});
    Owner<GRep> const wall =
        makeFilledSheet({-1, 0}, {1, 8}, Trf(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(-3, 0, 0)));
    Owner<GRep> const line = makeRep(Owner<GNode>(new GLine(XYZ(0, -5, 0.4), XYZ(0, 5, 0.4))));
    for (Owner<GRep> const* rep : {&body, &floor, &wall, &line}) run.add(rep->get());
    run.run();

    // The section reaches from -2.5 to 2.5 on the floor, where the wall hides a strip that widens outwards.
    expectFilledAreas(*wall, {12});
    expectFilledAreas(*floor, {100 - 25 - 2 * (1 + 5 / 3.0)});
    Arr<Arr<double[3]>> drawn;
    run.getDrawnLines(line.get(), drawn);
    double length = 0;
    for (Arr<double[3]> const& pnts : drawn) length += vecDist(pnts[0], pnts[1]);
    EXPECT_NEAR(length, 10 - 4.8, 1e-6);
  }
}

}
