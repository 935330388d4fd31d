/*
 * Decides whether two surfaces cover the same place, and checks the map between their parameters
 * and the agreement of their normals. A table of pairs describes one shape in two ways, and each
 * pair is tried in place and after a rotation and a mirror, with all settings of the orientation
 * flags. The map leads from the second surface to the first, so each check starts with a point of
 * the second. Further tests cover surfaces that differ slightly, planes that are merely parallel,
 * angles whole turns apart, cached plane data and the stricter notion of equivalence.
 */
#include "intersection/surfaceSurface/SurfaceCoincidence.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/PlaneDataCache.h"
#include "intersection/surfaceSurface/SurfacePairs.h"
#include "surfaces/SurfaceKinds.h"

namespace {

Owner<Surface> own(Surface* surface) { return Owner<Surface>(surface); }

GHermiteSpline wave(XYZ const& start, bool backwards = false) {
  GHermiteSpline spline = getWave(start, 0.5);
  if (backwards) spline.flip();
  return spline;
}
// Both profiles are the same wave at different heights, so walls of any height range lie in one
// common sheet and can be compared as part and whole.
Owner<Surface> wall(double bottom, double top, bool backwards = false) {
  GHermiteSpline profiles[2] = {wave(O, backwards), wave(O, backwards)};
  // Across the rulings the profile is flat.
  Trf flatten;
  // This squashes the wave onto the plane z = 0 before it is lifted to its height.
  flatten.m[2][2] = 0;
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(profiles[i].transform(flatten), ERR_SUCCESS);
    EXPECT_EQ(profiles[i].move(Z * (i == 0 ? bottom : top)), ERR_SUCCESS);
  }
  return own(new RuledSurf(&profiles[0], &profiles[1]));
}
// Straight lines from a to b and from c to d, joined by straight rulings. Such a surface is ruled
// in both directions, so joining a to c and b to d instead gives the same points with u and v
// exchanged.
Owner<Surface> patch(XYZ const& a, XYZ const& b, XYZ const& c, XYZ const& d) {
  GLine const lines[2] = {GLine(a, b), GLine(c, d)};
  return own(new RuledSurf(&lines[0], &lines[1]));
}
Owner<Surface> cone(XYZ const& x, XYZ const& y) { return own(new ConeSurf(x, y, Z, X, 0.5)); }

// The profile is turned together with the axes, so the surface stays the same for every u0 and
// only the place where its angle begins moves.
Owner<Surface> arcRevolved(double u0, bool backwards) {
  XYZ const x(std::cos(u0), std::sin(u0), 0), y(-std::sin(u0), std::cos(u0), 0);
  double const range[2] = {-1, 1.5};
  GArc profile(x * 5, 2, x, Z, range);
  if (backwards) profile.flip();
  return own(new SurfRev(x, y, Z, O, &profile));
}

// A sheet over 3 x 4 nodes; its grid may run backwards or have u and v exchanged.
Owner<Surface> sheet(bool uBackwards, bool exchanged) {
  Arr<XYZ> pnts;
  for (int j = 0; j < (exchanged ? 3 : 4); ++j)
    for (int i = 0; i < (exchanged ? 4 : 3); ++i) {
      int const a = exchanged ? j : i, b = exchanged ? i : j;
      // The height is worked out from the position and not from the indices. However the grid is
      // numbered, the same nodes come out.
      double const x = uBackwards ? 2 - a : a;
      pnts.append(XYZ(x, b, 0.2 * x * x - 0.1 * b * x + 0.05 * b * b));
    }
  return HermiteSurf::create(exchanged ? 4 : 3, exchanged ? 3 : 4, pnts);
}

// The surfaces are made anew by functions, because each combination of moves and flags changes its
// own copies.
struct SurfacePair {
  char const* name;
  std::function<Owner<Surface>()> first, second;
  UV lo, hi;  // a part of the second surface
  // Whether a map of the parameters is expected; surfaces may coincide without one.
  bool hasMap = true;
};

std::vector<SurfacePair> getCoincidentPairs() {
  XYZ const A(0, 0, 0), B(4, 0, 1), C(0, 3, 2), D(5, 4, -1);
  return {
      {"PlaneTurnedOver", plane(Z, X), [] { return own(new Plane(Y, X, -Z, X * 3 + Y)); }, {-1, -1}, {2, 2}},
      {"CylinderTurned", cylinder(Z, O, 2), [] { return own(new CylSurf(Y, -X, Z, Z * 3, 2)); }, {0.1, -1}, {6, 2}},
      {"CylinderUpsideDown", cylinder(Z, O, 2), [] { return own(new CylSurf(X, -Y, -Z, Z, 2)); }, {0.1, -1}, {6, 2}},
      {"CylinderLeftHanded", cylinder(Z, O, 2), [] { return own(new CylSurf(Y, X, Z, Z, 2)); }, {0.1, -1}, {6, 2}},
      {"ConeTurned", [] { return cone(X, Y); }, [] { return cone(-Y, X); }, {0.1, 0.5}, {6, 2}},
      {"TorusTurned",
       [] { return arcRevolved(0, false); },
       [] { return arcRevolved(2, false); },
       {0.1, -0.9},
       {6, 1.4}},
      {"TorusWithReversedProfile",
       [] { return arcRevolved(0, false); },
       [] { return arcRevolved(2, true); },
       {0.1, -0.9},
       {6, 0.9},
       false},
      {"ProfilesExchanged", [=] { return patch(A, B, C, D); }, [=] { return patch(C, D, A, B); }, {0, 0}, {1, 1}},
      {"ProfilesReversed", [=] { return patch(A, B, C, D); }, [=] { return patch(B, A, D, C); }, {0, 0}, {1, 1}},
      {"RuledTheOtherWay", [=] { return patch(A, B, C, D); }, [=] { return patch(A, C, B, D); }, {0, 0}, {1, 1}},
      {"WallPart", [] { return wall(0, 4); }, [] { return wall(1, 3); }, {0, 0}, {1, 1}},
      {"WallUpsideDown", [] { return wall(0, 4); }, [] { return wall(3, 1); }, {0, 0}, {1, 1}},
      {"WallDrawnBackwards", [] { return wall(0, 4); }, [] { return wall(1, 3, true); }, {0, 0}, {1, 1}},
      {"SheetBackwards",
       [] { return sheet(/*uBackwards=*/false, /*exchanged=*/false); },
       [] { return sheet(/*uBackwards=*/true, /*exchanged=*/false); },
       {0, 0},
       {2, 3}},
      {"SheetExchanged",
       [] { return sheet(/*uBackwards=*/false, /*exchanged=*/false); },
       [] { return sheet(/*uBackwards=*/true, /*exchanged=*/true); },
       {0, 0},
       {3, 2}},
  };
}

class CoincidentSurfacesTest : public testing::TestWithParam<SurfacePair> {};

// Also where the first surface has to be moved onto the second, by a turn or a mirror.
TEST_P(CoincidentSurfacesTest, MapAndOrientationHold) {
  SurfacePair const& pair = GetParam();
  // The first entry stays as it is and is passed as a null pointer, to cover the call without a
  // move.
  Trf moves[3];
  ASSERT_EQ(moves[1].setToRotationAtPoint(0.8, XYZ(1, 2, 3), XYZ(-1, 0, 2)), ERR_SUCCESS);
  moves[2].setMirrorTrf(XYZ(0, 1, 0), XYZ(1, 1, 2));
  for (int move = 0; move < 3; ++move)
    for (bool const flag1 : {true, false})
      for (bool const flag2 : {true, false}) {
        SCOPED_TRACE(testing::Message() << "move " << move << ", flags " << flag1 << flag2);
        Owner<Surface> const inPlace = pair.first(), second = pair.second();
        inPlace->setOrientFlag(flag1);
        second->setOrientFlag(flag2);
        Owner<Surface> const first = inPlace->copySurface();
        // The first surface is moved away by the inverse, so that the move handed to the test
        // brings it back onto the second. The untouched one remains as the reference.
        Trf back;
        ASSERT_EQ(moves[move].getInverse(&back), ERR_SUCCESS);
        if (move > 0) {
          ASSERT_EQ(first->transform(back), ERR_SUCCESS);
        }

        bool foundMap = false, agree = false, isExact = false;
        TrfUV map;
        TessEpsCntrl const tols;
        // Coincident surfaces must be recognised without any diagnostic report on the way.
        DbgReportCapture const reports;
        ASSERT_TRUE(surfacesAreCoincident(first.get(), second.get(), move ? &moves[move] : nullptr, &foundMap, &map,
                                          &agree, &tols, &isExact));
        EXPECT_EQ(reports.get().size(), 0);
        EXPECT_EQ(foundMap, pair.hasMap);
        for (double const s : {0.1, 0.6}) {
          // The factor 0.8 keeps the two parameters apart: on a unit square 0.6 gives (0.6, 0.48).
          // On the diagonal a map that wrongly exchanged u and v would pass unnoticed.
          UV const uv2(std::lerp(pair.lo.u, pair.hi.u, s), std::lerp(pair.lo.v, pair.hi.v, 0.8 * s));
          UV uv1 = uv2;
          XYZ P1, N1, P2, N2;
          second->evaluate(uv2, P2, nullptr, nullptr, N2);
          if (foundMap)
            (void)map.transformPoint(uv1);
          else
            ASSERT_EQ(inPlace->projectPntToSurf(P2, uv1), ERR_SUCCESS);
          // The map leads to the parameters of the surface that was moved away, so its point has
          // to be moved before it is compared.
          first->evaluate(uv1, P1);
          moves[move].transformPoint(P1);
          if (foundMap) {
            EXPECT_LT(vecDist(P1, P2), 1e-8);
          }
          UV foot;
          ASSERT_EQ(inPlace->projectPntToSurf(P2, foot), ERR_SUCCESS);
          // The normal is taken from the surface in place and not from the moved one, so the
          // expected answer is the same for every move, the mirror included.
          inPlace->evaluate(foot, nullptr, nullptr, nullptr, N1);
          EXPECT_EQ(agree, vecDot(N1, N2) > 0);
        }
      }
}

INSTANTIATE_TEST_SUITE_P(All, CoincidentSurfacesTest, testing::ValuesIn(getCoincidentPairs()),
                         [](auto const& info) { return std::string(info.param.name); });

TEST(SurfaceCoincidenceTest, OtherSurfacesDiffer) {
  // Offsets of twice the tolerance are the smallest used here, to show that the limit is not drawn
  // much wider than that.
  double const tol = TessDefaults::VertexEps;
  struct {
    char const* name;
    MakeSurface first, second;
  } const cases[] = {
      {"parallel planes", plane(Z, O), plane(Z, Z * (2 * tol))},
      {"tilted planes", plane(Z, O), plane(XYZ(0, 0.01, 1), O)},
      {"plane and cylinder", plane(Z, O), cylinder(Z, O, 2)},
      {"radii", cylinder(Z, O, 2), cylinder(Z, O, 2 + 2 * tol)},
      {"axes apart", cylinder(Z, O, 2), cylinder(Z, X * (2 * tol), 2)},
      {"half-angles", cone(O, 0.5), cone(O, 0.502)},
      {"apexes", cone(O, 0.5), cone(Z, 0.5)},
      {"minor radii", torus(O, 5, 1), torus(O, 5, 1.1)},
      {"walls", [] { return wall(0, 4); },
       [] {
         Owner<Surface> moved = wall(0, 4);
         Trf shift;
         shift.setToTranslation(Y * 0.1);
         (void)moved->transform(shift);
         return moved;
       }},
      {"patches", [] { return patch(O, X, Y, Z); }, [] { return patch(O, X, Z, Y); }},
  };
  TessEpsCntrl const tols;
  for (auto const& c : cases)
    EXPECT_FALSE(surfacesAreCoincident(c.first().get(), c.second().get(), nullptr, nullptr, nullptr, nullptr, &tols))
        << c.name;
}

// The planes are 1 apart and do not coincide, yet their parameters correspond along the normal:
// the origin of the second lies over (2, 3) of the first, which is the shift of the map.
TEST(SurfaceCoincidenceTest, ParallelPlanesStillHaveAMap) {
  bool foundMap = false;
  TrfUV map;
  Plane const low(X, Y, Z, O), high(X, Y, Z, XYZ(2, 3, 1));
  EXPECT_FALSE(surfacesAreCoincident(&low, &high, nullptr, &foundMap, &map));
  EXPECT_TRUE(foundMap);
  EXPECT_LT(vecDist2d(map.m_t, UV(2, 3)), 1e-12);
  // Without a place to put the map none is reported as found, and the flag left true by the call
  // before must be cleared.
  EXPECT_FALSE(surfacesAreCoincident(&low, &high, nullptr, &foundMap));
  EXPECT_FALSE(foundMap);
}

TEST(SurfaceCoincidenceTest, AnglesAreBroughtTogetherByWholeTurns) {
  Owner<Surface> const first = cylinder(Z, O, 2)(), second = first->copySurface();
  first->setEnvelope(Envelope(UV(0, 0), UV(TWO_PI, 1)));
  // This envelope lies two turns on, from 4 PI to 6 PI. The map must lead into the range 0 to 2 PI
  // of the first, hence the shift by -2 * TWO_PI.
  second->setEnvelope(Envelope(UV(2 * TWO_PI, 0), UV(3 * TWO_PI, 1)));
  bool foundMap = false, isExact = false;
  TrfUV map;
  EXPECT_TRUE(surfacesAreCoincident(first.get(), second.get(), nullptr, &foundMap, &map, nullptr, nullptr, &isExact));
  EXPECT_TRUE(foundMap && isExact);
  EXPECT_NEAR(map.m_t.u, -2 * TWO_PI, 1e-12);
}

TEST(SurfaceCoincidenceTest, PlaneDataAreKept) {
  Owner<Surface> const floor = plane(Z, X)(), pipe = cylinder(Z, O, 2)();
  PlaneDataCache caches[2];
  // Each cache belongs to the surface in the same position. The one for the cylinder stays empty,
  // and the one for the plane is filled although the surfaces do not coincide.
  EXPECT_FALSE(surfacesAreCoincident(pipe.get(), floor.get(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                     &caches[0], &caches[1]));
  EXPECT_FALSE(caches[0].isSet());
  ASSERT_TRUE(caches[1].isSet());
  EXPECT_LT(vecDist(caches[1].getNormal(), Z), 1e-12);
  EXPECT_LT(vecDist(*caches[1].getOriginPtr(), X), 1e-12);
}

TEST(SurfaceCoincidenceTest, EquivalentSurfacesShareTheirParameters) {
  // The turned plane covers the same points, but its u runs along Y. Equal parameters then mean
  // different places, which is enough to deny equivalence.
  Plane const floor(X, Y, Z, O), same(X, Y, Z, O), turned(Y, -X, Z, O);
  EXPECT_TRUE(surfacesAreEquivalent(&floor, &same));
  EXPECT_FALSE(surfacesAreEquivalent(&floor, &turned));
}

}
