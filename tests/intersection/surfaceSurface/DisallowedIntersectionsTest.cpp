/*
 * Asks facesOrSurfsHaveDisallowedIntersection whether two surfaces, or a face and a surface, meet
 * anywhere but at their borders. Surfaces are limited by envelopes and faces by their loops, and a
 * surface passed twice is tested against itself. Each side takes either a face or a surface, and
 * the answer comes back through a pointer beside the error code.
 */
#include "intersection/surfaceSurface/DisallowedIntersections.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/DebugMode.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

template <class S>
S withEnvelope(S surface, UV const& low, UV const& high) {
  surface.setEnvelope(Envelope(low, high));
  return surface;
}

struct DisallowedIntersectionsTest : testing::Test {
  TessEpsCntrl const tols;
  Plane const ground = withEnvelope(Plane(), UV(-3, -3), UV(3, 3));

  bool crosses(Surface const& a, Surface const& b, bool skipAnalyticPair = false) const {
    bool answer = false;
    EXPECT_EQ(facesOrSurfsHaveDisallowedIntersection(nullptr, &a, nullptr, &b, &tols, &answer, &skipAnalyticPair),
              ERR_SUCCESS);
    return answer;
  }
};

TEST_F(DisallowedIntersectionsTest, SurfacesMayMeetAtTheirBordersOnly) {
  // Stands on y = 0.3 and cuts through the inside of the ground, whereas atBorder stands on y = 3
  // with its lowest edge on the ground's border.
  Plane const upright = withEnvelope(Plane(X, Z, XYZ(0, 0.3, 0)), UV(-3, -3), UV(3, 3));
  Plane const atBorder = withEnvelope(Plane(X, Z, XYZ(0, 3, 0)), UV(-3, 0), UV(3, 6));
  Plane const above = withEnvelope(Plane(Z, XYZ(0, 0, 1)), UV(-3, -3), UV(3, 3));
  EXPECT_TRUE(crosses(ground, upright));
  EXPECT_FALSE(crosses(ground, upright, /*skipAnalyticPair=*/true));
  EXPECT_FALSE(crosses(ground, atBorder));
  EXPECT_FALSE(crosses(ground, above));
  EXPECT_FALSE(crosses(ground, ground));

  // The mode is looked up by name and outlives the test, so it is switched off again; EXPECT lets
  // the test reach that line even after a failure.
  DebugModes::DebugMode const& allowed = *DebugModes::find("AllowSelfIntersectingGeometry");
  allowed.set(true);
  EXPECT_FALSE(crosses(ground, upright));
  allowed.set(false);
}

TEST_F(DisallowedIntersectionsTest, ASurfaceMayFoldOverItself) {
  // Between two arcs that run the other way, rulings cross each other.
  double const half[2] = {0, PI};
  GArc const below(XYZ(), 2, X, Y, half), above(XYZ(0, 0, 3), 2, X, Y, half), crossed(XYZ(0, 0, 3), 2, -X, Y, half);
  // The end rulings of folded run from (2, 0, 0) to (-2, 0, 3) and from (-2, 0, 0) to (2, 0, 3),
  // and meet at (0, 0, 1.5).
  RuledSurf straight(&below, nullptr, &above, nullptr), folded(&below, nullptr, &crossed, nullptr);
  for (RuledSurf* surface : {&straight, &folded}) surface->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  EXPECT_FALSE(crosses(straight, straight));
  EXPECT_TRUE(crosses(folded, folded));
}

TEST_F(DisallowedIntersectionsTest, FacesCountWithinTheirBoundary) {
  Owner<Geometry> const plate = makeSheet({makeRectangle({-3, -3}, {3, 3}), makeHole({-2, -2}, {2, 2})});
  Face const* const face = getFace(*plate, 0);
  // Starts as true so that the first pass, through the hole, has to clear it. The second leaves it
  // true, and the refused call after the loop has to clear it again.
  bool answer = true;
  for (double x : {0.0, 2.5}) {  // through the hole, through the plate
    Plane const post = withEnvelope(Plane(Y, Z, XYZ(x, 0, 0.1)), UV(-1, -1), UV(1, 1));
    EXPECT_EQ(facesOrSurfsHaveDisallowedIntersection(face, nullptr, nullptr, &post, &tols, &answer, nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(answer, x > 0);
  }
  EXPECT_EQ(facesOrSurfsHaveDisallowedIntersection(face, face->getSurface(), nullptr, &ground, &tols, &answer, nullptr),
            ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(answer);
}

}
