#include "VHLR/quadtree/run/ApplyHiddenLineResults.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/lines/GPolyLineVHLR.h"

namespace {

// Can't be cut near its start.
struct StubbornLine : GPolyLineVHLR {
  using GPolyLineVHLR::GPolyLineVHLR;
  Owner<LineVHLR> clone() const override { return Owner<LineVHLR>(new StubbornLine(*this, m_polyline)); }
  Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) override {
    return t < 0.3 ? ERR_FAILURE : GPolyLineVHLR::splitAt(t, first, second, reversed);
  }
};

TEST(ApplyHiddenLineResultsTest, CutsThatFailDontTurnTheOthersAround) {
  GGroup group;
  auto* const polyline = new GPolyLine;
  Arr<XYZ> pnts;
  pnts.append(XYZ(0, 0, 0));
  pnts.append(XYZ(10, 0, 0));
  polyline->setCoord(pnts);
  group.attachSubNode(polyline);
  StubbornLine line(/*instance=*/nullptr, /*context=*/nullptr, /*index=*/0, /*ownerFace=*/nullptr, polyline, &group);
  OwnerArr<LineVHLR> seen;
  for (double const start : {0.0, 0.4}) {
    seen.append(line.clone().release());
    seen[seen.size() - 1]->m_start = start;
    seen[seen.size() - 1]->m_end = start == 0 ? 0.1 : 0.6;
  }
  showVisibleParts(line, seen, /*isOutline=*/false, /*perspective=*/false);

  ASSERT_EQ(group.numSubNodes(), 3);
  for (int i = 0; i < 3; ++i) {
    auto const& part = static_cast<GPolyLine const&>(*group.getSubNode(i));
    EXPECT_EQ(part.getVisibleType() == VT_VISIBLE, std::abs(part.getCoord(0)[0] - 4) < 1e-9) << part.getCoord(0)[0];
  }
}

}
