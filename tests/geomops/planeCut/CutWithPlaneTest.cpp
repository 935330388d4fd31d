#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "geomops/planeCut/SampleHalf.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

TEST(CutWithPlane, HalvesHaveTheVolumeAndTheCutFaceOfTheSection) {
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder(1, 4), cone = makeCone();
  XYZ const middle(0, 0, 2);
  struct Case {
    char const* name;
    Geometry const* body;
    XYZ normal, origin;
    int numFaces;
    double volume, cutArea;
    bool hasArcs;
  };
  Case const cases[] = {
      {"box", box.get(), {0, 0, 1}, {0, 0, 0.5}, 6, 0.5, 1, false},
      {"box, on its top", box.get(), {0, 0, -1}, {0, 0, 1}, 6, 1, 1, false},
      {"cylinder across", cylinder.get(), {0, 0, 1}, middle, 4, TWO_PI, PI, true},
      {"cylinder along", cylinder.get(), {1, 0, 0}, middle, 5, TWO_PI, 8, false},
      {"cylinder at a slant", cylinder.get(), {1, 0, 1}, middle, 4, TWO_PI, PI * std::sqrt(2.0), false},
      {"cone, at its seams", cone.get(), {0, 1, 0}, {0, 0, 0}, 3, PI / 6, 1, false},
      {"cone, back", cone.get(), {0, -1, 0}, {0, 0, 0}, 3, PI / 6, 1, false},
      {"cone, across the seams", cone.get(), {1, 0, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
      {"cone, across and back", cone.get(), {-1, 0, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
      {"cone, turned", cone.get(), {3, 4, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedBody const body(*c.body);
    SampleHalf const half(*body.m_geom, c.normal, c.origin);
    ASSERT_TRUE(half.m_geom);
    EXPECT_EQ(half.m_err, ERR_SUCCESS);
    EXPECT_FALSE(half.m_isFullyInside);
    EXPECT_TRUE(half.isValidSolid());
    EXPECT_EQ(half.m_geom->getNumActiveFaces(), c.numFaces);
    EXPECT_EQ(static_cast<int>(half.m_faceMap.size()), c.numFaces - 1);
    EXPECT_NEAR(half.getVolume(), c.volume, 1e-4 * c.volume);
    ASSERT_TRUE(half.m_cutFace);
    EXPECT_NEAR(half.getCutArea(), c.cutArea, 1e-4 * c.cutArea);
    XYZ normal, expected = -c.normal;
    half.m_cutFace->evaluate(UV(0, 0), nullptr, nullptr, nullptr, normal);
    (void)expected.unit();
    EXPECT_LT(vecDist(normal, expected), 1e-9);
    for (ConstEdgeLoopIter it(half.m_cutFace); !it.isDone(); it.increment()) EXPECT_EQ(it.data()->is3DArc(), c.hasArcs);
  }
}
