// Polylines and polycurves: nodes made of many pieces.
#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/GPolyCurve.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

TEST(GPolyLine, everySideHasTheSameShare) {
  GPolyLine line(3);
  // Filled with ones beforehand, so the zeros must come from evaluating a line without points.
  XYZ p(1, 1, 1), dir(1, 1, 1);
  line.evaluate(0.5, p, dir);
  EXPECT_TRUE(p == XYZ() && dir == XYZ());

  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 1, 0)}) pnts.append(pnt);
  line.setCoord(pnts);
  // The sides are 10 and 1 long but take half of the parameter each: 0.25 is the middle of the
  // first and 0.75 that of the second, at (10, 0.5, 0). Parameters outside 0 to 1 give the nearer
  // end.
  struct {
    double t;
    XYZ p, dir;
  } const cases[] = {{-1, XYZ(0, 0, 0), XYZ(1, 0, 0)},
                     {0.25, XYZ(5, 0, 0), XYZ(1, 0, 0)},
                     {0.75, XYZ(10, 0.5, 0), XYZ(0, 1, 0)},
                     {9, XYZ(10, 1, 0), XYZ(0, 1, 0)}};
  for (auto const& c : cases) {
    line.evaluate(c.t, p, dir);
    EXPECT_TRUE(p == c.p && dir == c.dir) << c.t;
  }
}

TEST(GPolyLine, copyTakesTheOpenMembersAlong) {
  GPolyLine line(3);
  line.m_filled = true;
  line.m_flags = 5;
  line.m_extra = 6;
  Owner<GPolyLine> const copy = line.copy();
  EXPECT_TRUE(copy->m_filled && copy->m_flags == 5 && copy->m_extra == 6 && copy->getTag() == 3);
}

TEST(GPolyCurve, copiesAndStoredOnesOwnTheirCurves) {
  OwnerArr<GCurve> curves;
  curves.append(new GLine(XYZ(), XYZ(1, 0, 0), 7));
  // The empty place in the middle must survive storing and copying, so that the arc stays at index
  // 2.
  curves.append(nullptr);
  curves.append(new GArc(8));
  GPolyCurve const chain(curves, 9);
  // The curves have moved into the chain, which leaves the caller's array empty.
  EXPECT_EQ(curves.size(), 0);

  std::vector<uint8_t> file;
  void* loaded = nullptr;
  ASSERT_EQ(storeObject(&chain, chain.getRuntimeClass(), &file), ERR_SUCCESS);
  ASSERT_EQ(loadObject(file, GPolyCurve::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<GPolyCurve> const restored(static_cast<GPolyCurve*>(loaded)), copy = chain.copy();
  for (GPolyCurve const* twin : {restored.get(), copy.get()}) {
    EXPECT_TRUE(areObjectsSame(chain, *twin, chain.getRuntimeClass(), 0));
    // Equal contents at another address show that each twin has a curve of its own, so destroying
    // one chain leaves the others whole.
    EXPECT_NE(twin->getCurve(2), chain.getCurve(2));
    EXPECT_EQ(twin->getCurve(2)->getTag(), 8);
  }
}

TEST(PolyNodes, haveABoxOfAllTheirPieces) {
  GPolyLine line;
  Outline box;
  // Without points there is nothing to enclose, which is reported as false and not as an empty
  // box.
  EXPECT_FALSE(line.getBoundingBoxDirectly(&box));
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 5, 0), XYZ(10, 0, 0), XYZ(10, 1, -2)}) pnts.append(pnt);
  line.setCoord(pnts);
  ASSERT_TRUE(line.getBoundingBoxDirectly(&box));
  EXPECT_TRUE(box.getMinimumPoint() == XYZ(0, 0, -2) && box.getMaximumPoint() == XYZ(10, 5, 0));

  GPolyCurve chain;
  EXPECT_FALSE(chain.getBoundingBoxDirectly(&box));
  chain.getCurvesFW().append(new GLine(XYZ(-3, 0, 0), XYZ(0, 0, 0)));
  chain.getCurvesFW().append(new GLine(XYZ(0, 0, 0), XYZ(0, 4, 0)));
  ASSERT_TRUE(chain.getBoundingBoxDirectly(&box));
  EXPECT_TRUE(box.getMinimumPoint() == XYZ(-3, 0, 0) && box.getMaximumPoint() == XYZ(0, 4, 0));
  // An unbound line runs on without end, so one such piece leaves the whole chain without a box.
  chain.getCurvesFW()[1]->unBoundCurve();
  EXPECT_FALSE(chain.getBoundingBoxDirectly(nullptr));
}

TEST(GCurve, dumpIsOneLineOfAllFields) {
  AString text;
  {
    // The inner block destroys the context before the text is compared.
    ADumpContext context(&text);
    GLine(XYZ(1, 0, 0), XYZ(1, 0, 2.5), 7).dump(context);
  }
  // The parameters run from 0 to the length 2.5, and the direction is the unit vector between the
  // two points.
  EXPECT_STREQ(text.c_str(), "GLine tag 7 m_bound 1 m_params 0 2.5 m_origin 1 0 0 m_dir 0 0 1\n");

  GPolyCurve chain;
  chain.getCurvesFW().append(new GLine(XYZ(1, 0, 0), XYZ(1, 0, 2.5)));
  chain.getCurvesFW().append(nullptr);
  text = "";
  {
    ADumpContext context(&text);
    chain.dump(context);
  }
  EXPECT_EQ(std::string(text.c_str()).find("GPolyCurve tag -1 m_curves [2] { "), 0u);
  // The null curve is written as a word, and the line break comes once, after the whole chain and
  // not after the nested line.
  EXPECT_NE(std::string(text.c_str()).find("m_params 0 2.5 m_origin 1 0 0 m_dir 0 0 1 } null\n"), std::string::npos);
}

}
