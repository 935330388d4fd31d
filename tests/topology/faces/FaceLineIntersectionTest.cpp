/*
 * Intersects straight lines with faces and checks what comes back: surface parameters, line
 * parameters, and the edge that was struck. Hits wraps one call of intersectFaceWithLine and keeps
 * its output arrays, so a test can ask the same question with and without the containment check
 * and compare. Without the check the unbounded surface answers; with it, a hit has to lie within
 * the loops of the face. The last test calls the function directly, because it needs argument
 * combinations that Hits doesn't offer.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

struct Hits {
  Arr<double[2]> uvs;
  Arr<GEdge*> edges;
  Arr<double> edgeParams, lineParams;
  // Must stay the last member: members are initialised in the order of their declaration, and the
  // call that sets this one fills the arrays above, which have to exist by then.
  bool isHit;

  // Edges and edge parameters are asked for only together with containment. Asking for edges
  // without it makes the call fail with a report, as the last test shows.
  Hits(Face const* face, GLine const& line, bool checkContainment)
      : isHit(intersectFaceWithLine(face, &line, &uvs, 1e-6, checkContainment, checkContainment ? &edges : nullptr,
                                    checkContainment ? &edgeParams : nullptr, &lineParams)) {}
};

TEST(FaceLineIntersectionTest, LinesMeetPlanarFacesWithinTheirLoops) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
  Face const* const face = getFace(*geom, 0);
  // The segments end at z = 4 and z = 6 or lie parallel to the face at z = 0, so a hit is found
  // beyond their ends: the line counts as unbounded. Through the hole, the plane is met at (4, 4),
  // but the face is not.
  struct {
    char const* name;
    XYZ from, to;
    bool meetsPlane, meetsFace;
  } const cases[] = {{"through the face", {1, 2, 4}, {1, 2, 6}, true, true},
                     {"through the hole", {4, 4, 4}, {4, 4, 6}, true, false},
                     {"through the right side", {9, 2, 4}, {9, 2, 6}, true, true},
                     {"above", {1, 2, 1}, {2, 2, 1}, false, false},
                     {"in the plane", {1, 2, 0}, {2, 2, 0}, false, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    GLine const line(test.from, test.to);
    Hits const onPlane(face, line, /*checkContainment=*/false), onFace(face, line, /*checkContainment=*/true);
    EXPECT_EQ(onPlane.isHit, test.meetsPlane);
    EXPECT_EQ(onFace.isHit, test.meetsFace);
    // The bool is compared as a number: one hit where the plane is met, none otherwise.
    EXPECT_EQ(onPlane.uvs.size(), test.meetsPlane);
    EXPECT_TRUE(onFace.uvs.size() == test.meetsFace && onFace.lineParams.size() == test.meetsFace);
    if (!test.meetsFace) continue;
    EXPECT_TRUE(vecAlmostEqual(XYZ(onFace.uvs[0][0], onFace.uvs[0][1], 0), XYZ(test.from.x, test.from.y, 0)));
    XYZ pnt;
    // The parameter is not normalized, so it must be evaluated the same way to get back to the
    // plane z = 0.
    line.evaluate(/*normalized=*/false, onFace.lineParams[0], pnt);
    EXPECT_NEAR(pnt.z, 0, 1e-9);
    bool const isOnRightSide = test.from.x == 9;
    // A hit inside the face has a null edge, one on the boundary names its edge. The assertion
    // also guards the dereference below.
    ASSERT_EQ(onFace.edges[0] != nullptr, isOnRightSide);
    if (!isOnRightSide) continue;
    EXPECT_EQ(onFace.edges[0]->getTag(), 102);
    // The right side runs from (9, 0) to (9, 9), so the hit at y = 2 lies 2/9 of the way along.
    EXPECT_NEAR(onFace.edgeParams[0], 2.0 / 9, 1e-9);
  }
}

TEST(FaceLineIntersectionTest, HitsBehindAnotherFaceAreLeftOut) {
  Owner<Geometry> const geom = makeCylinder(2, 3);
  GLine const line(XYZ(0, -5, 1), XYZ(0, 5, 1));
  for (int half : {0, 1}) {
    // Both halves lie on a full cylinder of radius 2, so the line along y meets either surface
    // twice, at y = -2 and y = 2. Containment then leaves y = 2 for half 0 and y = -2 for half 1.
    EXPECT_EQ(Hits(getFace(*geom, half), line, /*checkContainment=*/false).uvs.size(), 2);
    Hits const hits(getFace(*geom, half), line, /*checkContainment=*/true);
    ASSERT_TRUE(hits.isHit && hits.uvs.size() == 1 && hits.lineParams.size() == 1);
    XYZ onSurface, onLine;
    getFace(*geom, half)->evaluate(hits.uvs[0], onSurface);
    line.evaluate(/*normalized=*/false, hits.lineParams[0], onLine);
    EXPECT_TRUE(almostEqual(onSurface, XYZ(0, half ? -2 : 2, 1)));
    EXPECT_TRUE(almostEqual(onLine, onSurface));
  }
}

TEST(FaceLineIntersectionTest, WhatCantBeAnsweredIsToldToTheCaller) {
  DbgReportCapture const reports;
  GLine const line(XYZ(-1, 0, 0), XYZ(1, 0, 0));
  Arr<double[2]> uvs;
  Owner<Geometry> const cone = makeConeSector();
  bool isNonUnique = false;
  // A caller that passes isNonUnique gets the news there and nothing is reported. The call further
  // down leaves it out, and the same situation is reported instead.
  EXPECT_TRUE(intersectFaceWithLine(getFace(*cone, 0), &line, &uvs, 1e-6, /*checkContainment=*/false, nullptr, nullptr,
                                    nullptr, &isNonUnique));
  EXPECT_TRUE(isNonUnique);
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_TRUE(intersectFaceWithLine(getFace(*cone, 0), &line, &uvs));
  EXPECT_EQ(reports.count("Non-unique intersection parameters."), 1);

  Arr<GEdge*> edges;
  EXPECT_FALSE(intersectFaceWithLine(getFace(*cone, 0), &line, &uvs, 1e-6, /*checkContainment=*/false, &edges));
  EXPECT_EQ(reports.count("Inconsistency in Face::lineIntersectsFace."), 1);

  // Nothing is hit, and the caller may look for the nearest hit.
  Face const withoutSurface(nullptr, nullptr, nullptr, /*normalFlipped=*/false);
  EXPECT_FALSE(intersectFaceWithLine(&withoutSurface, &line, &uvs));
  EXPECT_EQ(reports.count("Missing surface."), 1);
}

}
