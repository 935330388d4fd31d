/*
 * Turns single lines and arcs about the Z axis and checks the face that results: its type of
 * surface, orientation, area, border, tag and style. Each case starts with an empty geometry that
 * has its own history generator, because the checks find edges by their place in the edge list and
 * by their history. A full turn is split into two faces, and the one handed back is the last.
 * Profiles or angles that allow no face must leave the geometry empty.
 */
#include "solids/revolve/CreateRevolvedFace.h"

#include <gtest/gtest.h>

#include <cmath>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/Surface.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

TEST(CreateRevolvedFaceTest, FacesOfLinesAndArcs) {
  GLine outwards(O, X);
  // The disc is the only case with a style of its own, so it shows that the face takes the style
  // from its profile.
  outwards.setGStyleId(ElementId(77));
  GLine const inwards(XYZ(3, 0, 1), XYZ(1, 0, 1)), up(X, XYZ(1, 0, 2)), down(XYZ(1, 0, 2), X), slanted(X, XYZ(2, 0, 1));
  GArc const meridian = makeProfileArc({0, 0}, 1, -HALF_PI, HALF_PI, 11);
  struct {
    char const* name;
    GCurve const* profile;
    double start, end;
    SurfaceType type;
    int numFaces, numEdges;
    bool isFlipped;
    // The ring covers a quarter of PI * (9 - 1), which is 2 * PI. The cone has a slant of sqrt(2)
    // at a mean radius of 1.5. A full turn gives half of 4 * PI, since the last face covers only
    // the second half.
    double area;  // of the last face
    // In the full turn this edge stands at angle PI, where the normal of the cylinder is -X.
    XYZ normal;   // half-way along the first edge
  } const cases[] = {
      {"disc", &outwards, 0, HALF_PI, SURF_TYPE_PLANE, 1, 3, true, PI / 4, -Z},
      {"ring", &inwards, 0, HALF_PI, SURF_TYPE_PLANE, 1, 4, false, 2 * PI, Z},
      {"cylinder", &up, 0, 1, SURF_TYPE_CYLSURF, 1, 4, false, 2, X},
      {"cylinder from above", &down, 0, 1, SURF_TYPE_CYLSURF, 1, 4, true, 2, -X},
      {"backwards", &up, 0, -1, SURF_TYPE_CYLSURF, 1, 4, false, 2, X},
      {"further on", &up, HALF_PI, PI, SURF_TYPE_CYLSURF, 1, 4, false, PI, Y},
      {"cone", &slanted, 0, 1, SURF_TYPE_SURFREV, 1, 4, false, 1.5 * std::sqrt(2), (X - Z) * std::sqrt(0.5)},
      {"slice of a sphere", &meridian, 0, 1, SURF_TYPE_SURFREV, 1, 2, false, 2, X},
      {"full turn", &up, 0, TWO_PI, SURF_TYPE_CYLSURF, 2, 4, false, TWO_PI, -X},
      {"almost a full turn", &up, 0, TWO_PI - 2e-9, SURF_TYPE_CYLSURF, 1, 4, false, 2 * TWO_PI, X},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    LocalGeomGenerator generator;
    Geometry geom{TessEpsCntrl()};
    geom.setCurGeomGenerator(&generator);
    FaceHist const hist(ExtrusionOfCurve, 5, -1);
    Face* face = nullptr;
    ASSERT_EQ(createRevolvedFace(&geom, test.profile, O, X, Y, Z, test.start, test.end, &hist, /*edgeKey=*/3,
                                 /*twoSided=*/true, &face),
              ERR_SUCCESS);
    ASSERT_TRUE(face);
    EXPECT_EQ(geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(face->surfaceType(), test.type);
    EXPECT_EQ(face->isNormalFlipped(), test.isFlipped);
    EXPECT_EQ(face->getTag(), generator.getFaceId(hist));
    EXPECT_TRUE(face->isFlagSet(GF_TWO_SIDED));
    EXPECT_EQ(face->getGStyleId(), test.profile->getGStyleId());
    EXPECT_TRUE(face->validate(geom.getTessEpsCntrl(), nullptr));
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), test.area, 1e-4 * test.area);

    int numEdges = 0;
    Edge const* profileEdge = nullptr;
    for (ConstEdgeLoopIter edge(face); !edge.isDone(); edge.increment(), ++numEdges) {
      // The copies of a straight profile share one tag and are the only straight edges. All others
      // are arcs about the axis, and with the meridian the profile's copies are arcs too.
      bool const isArc = test.profile == &meridian || edge.data()->getTag() != generator.getEdgeId({1, 0, 3, -1});
      EXPECT_EQ(edge.data()->is3DArc(), isArc);
      // The edges of the last face end the list, and the first of them is the profile at the start
      // angle of that face.
      if (edge.data() == geom.getEdgeList()[geom.allEdgeCount() - test.numEdges]) profileEdge = edge.data();
    }
    EXPECT_EQ(numEdges, test.numEdges);
    ASSERT_TRUE(profileEdge);
    EdgePnt middle;
    ASSERT_EQ(profileEdge->evalUV(0.5, &middle), ERR_SUCCESS);
    XYZ pnt, normal;
    face->evaluate(middle[0], pnt, nullptr, nullptr, normal);
    EXPECT_TRUE(almostEqual(normal, test.normal)) << normal.x << " " << normal.y << " " << normal.z;
  }
}

TEST(CreateRevolvedFaceTest, WithoutSurfaceOrEnd) {
  GLine const onAxis(O, Z), beside(X, XYZ(1, 0, 1));
  Geometry geom{TessEpsCntrl()};
  Face* face = nullptr;
  // A line on the axis sweeps no area, and an infinite end angle gives no end to the face. Neither
  // call may touch the output pointer or leave a face behind.
  EXPECT_EQ(createRevolvedFace(&geom, &onAxis, O, X, Y, Z, 0, 1, nullptr, 3, false, &face), ERR_TOPOLOGY);
  EXPECT_EQ(createRevolvedFace(&geom, &beside, O, X, Y, Z, 0, HUGE_VAL, nullptr, 3, false, &face), ERR_TOPOLOGY);
  EXPECT_FALSE(face);
  EXPECT_EQ(geom.getNumActiveFaces(), 0);
}

}
