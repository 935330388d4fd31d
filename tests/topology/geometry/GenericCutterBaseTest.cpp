/*
 * Checks that a cutter judges a representation by its box: inside, outside or, when the box
 * straddles the limit, neither.
 */
#include "topology/geometry/GenericCutterBase.h"

#include <gtest/gtest.h>

#include "pictor/nodes/GRep.h"

namespace {

// Cuts away what lies above z = 0.
struct CutterBelow : GenericCutterBase {
  void dump(ADumpContext&) const override {}
  void hostOperation0() override {}
  void hostOperation1() override {}
  void hostOperation2() override {}
  void hostOperation3() override {}
  void hostOperation4() override {}
  void hostOperation5() override {}
  void hostOperation6() override {}
  void hostOperation7() override {}
  // The first test wins, so a flat box at z = 0 counts as inside.
  int classifyBox(double const (*box)[3]) const override { return box[1][2] <= 0 ? 1 : box[0][2] >= 0 ? -1 : 0; }
};

TEST(GenericCutterBaseTest, RepresentationsAreClassifiedByTheirBoxes) {
  CutterBelow const cutter;
  // Each box is 1 high: from -3 it ends at -2 and lies inside, from -0.5 it reaches 0.5 and is
  // neither, from 1 it lies outside.
  for (auto const& [low, isInside, isOutside] :
       {std::tuple(-3.0, true, false), {-0.5, false, false}, {1.0, false, true}}) {
    GRep grep;
    EXPECT_FALSE(cutter.insideCutter(&grep));  // has no box yet
    grep.m_info.m_box.reset(new Outline(XYZ(0, 0, low), XYZ(1, 1, low + 1)));
    EXPECT_EQ(cutter.insideCutter(&grep), isInside);
    EXPECT_EQ(cutter.outsideCutter(&grep), isOutside);
  }
  EXPECT_FALSE(cutter.outsideCutter(static_cast<GRep const*>(nullptr)));
}

}
