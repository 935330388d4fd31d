// What is particular to surfaces of revolution.
#include "surfaces/revolved/SurfRev.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/parameters/PathIntegral.h"
#include "surfaces/parameters/SurfParamTrf.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
Frame const WORLD;

// The radius is 2, the centre (0, 0, 1), the poles at (0, 0, 3) and (0, 0, -1).
Owner<SurfRev> makeSphere(Frame const& f = WORLD) { return revolve(f, getProfileArc(0, -HALF_PI, HALF_PI)); }

// Runs line and spline profiles, in frames of both hands and with both orientations, through the
// simplification. The simpler surface must agree in place and normal at matching parameters, not
// just in shape.
TEST(SurfRevTest, StraightProfilesMakeSimplerSurfaces) {
  struct {
    char const* name;
    XYZ start, end;
    SurfaceType type;
  } const cases[] = {{"cylinder", XYZ(3, 0, -1), XYZ(3, 0, 2), SURF_TYPE_CYLSURF},
                     {"cylinder, downwards", XYZ(3, 0, 2), XYZ(3, 0, -1), SURF_TYPE_CYLSURF},
                     {"cone", XYZ(1, 0, 1), XYZ(2, 0, 3), SURF_TYPE_CONESURF},
                     {"cone, downwards", XYZ(2, 0, 3), XYZ(1, 0, 1), SURF_TYPE_CONESURF},
                     {"cone below its apex", XYZ(0, 0, 4), XYZ(5, 0, 1), SURF_TYPE_CONESURF},
                     {"plane", XYZ(1, 0, 2), XYZ(3, 0, 2), SURF_TYPE_PLANE}};
  for (auto const& c : cases)
    for (bool const leftHanded : {false, true})
      for (bool const oriented : {true, false})
        for (bool const isSpline : {false, true}) {
          SCOPED_TRACE(c.name);
          Arr<XYZ> pnts;
          pnts.append(c.start);
          pnts.append(c.end);
          GLine const line(c.start, c.end);
          GHermiteSpline const spline(pnts, nullptr, nullptr, /*periodic=*/false);
          // The cast gives both branches of the conditional a common type; a spline and a line
          // share only their base class.
          Owner<SurfRev> const surface =
              revolve(getObliqueFrame(leftHanded), isSpline ? static_cast<GCurve const&>(spline) : line);
          surface->setOrientFlag(oriented);
          double const v1 = surface->getProfileEndParam(1);
          // The upper v bound is taken from the profile since the line and the spline may be
          // parameterized differently.
          surface->setEnvelope(Envelope(UV(1, 0), UV(2, v1)));

          Owner<SurfParamTrf> map;
          Owner<Surface> const simpler = simplifySurface(*surface, true, &map);
          ASSERT_TRUE(simpler);
          ASSERT_EQ(simpler->surfaceType(), c.type);
          // On a plane, angle and radius turn into straight coordinates, which no affine map can
          // do. There the matching parameters are found by projecting the point.
          ASSERT_EQ(static_cast<bool>(map), c.type != SURF_TYPE_PLANE);
          for (UV const& uv : {UV(1, 0), UV(1.3, 0.4 * v1), UV(2, v1)}) {
            XYZ P, N, Q, M;
            surface->evaluate(uv, P, nullptr, nullptr, N);
            UV mapped;
            if (map) {
              ASSERT_EQ(map->transformSurfParamSpacePoint(uv, mapped), ERR_SUCCESS);
              bool isInside = false;
              // The envelope has to be carried over too: its corners, mapped, must lie within that
              // of the simpler surface.
              EXPECT_EQ(simpler->isPntWithinEnvelope(mapped, 1e-9, &isInside), ERR_SUCCESS);
              EXPECT_TRUE(isInside);
            } else {
              EXPECT_EQ(simpler->projectPntToSurf(P, mapped), ERR_SUCCESS);
            }
            simpler->evaluate(mapped, Q, nullptr, nullptr, M);
            EXPECT_LT((P - Q).length(), 1e-9);
            // Comparing the normals with their signs catches a lost orientation flag or a frame
            // whose hand was ignored.
            EXPECT_LT((N - M).length(), 1e-9);
          }
        }
}

// The middle of the profile has the right place and speed, but its ends lie elsewhere on the cylinder.
TEST(SurfRevTest, UnevenProfilesHaveNoAffineMap) {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  // Places 0 and 3 with end speeds of 1 give z = t + 6t^2 - 4t^3. In the middle z is 1.5 and the
  // speed 4, so an affine map taken from there would put the start at 1.5 - 4 * 0.5 = -0.5 instead
  // of 0.
  for (double const z : {0.0, 3.0}) {
    pnts.append(XYZ(2, 0, z));
    tangents.append(XYZ(0, 0, 1));
    params.append(z / 3);
  }
  Owner<SurfRev> const surface = revolve(WORLD, GHermiteSpline(pnts, tangents, params, false));
  Owner<SurfParamTrf> map;
  // The surface still becomes simpler; the missing map tells the caller that the parameters don't
  // correspond.
  EXPECT_TRUE(simplifySurface(*surface, false, &map));
  EXPECT_FALSE(map);
}

TEST(SurfRevTest, PointsNearPolesHaveProjections) {
  Owner<SurfRev> const sphere = makeSphere();
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(2, 0, 0), XYZ(1.5, 0, 2), XYZ(0, 0, 4)}) pnts.append(pnt);
  Owner<SurfRev> const spike = revolve(WORLD, GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
  Owner<SurfRev> const apple = revolve(WORLD, getProfileArc(1, -1, 1));
  XYZ nearTip;
  spike->evaluate(UV(1, spike->getProfileEndParam(1) - 1e-5), nearTip);
  // Beside the pole of the sphere of radius 2, a point 1e-5 off the axis at z = 3 has its foot
  // lower by (1e-5)^2 / (2 * 2) = 2.5e-11. For the last case the full circle of the profile
  // counts: at angle PI its radius is 1 - 2 = -1, which from the opposite side is x = 1, nearer to
  // 1.5 than the outer side at 3.
  struct {
    char const* name;
    SurfRev const* surface;
    XYZ pnt, foot;
  } const cases[] = {{"beside the pole", sphere.get(), XYZ(-1e-5, 0, 3), XYZ(-1e-5, 0, 3 - 2.5e-11)},
                     {"above the pole", sphere.get(), XYZ(0, 0, 5), XYZ(0, 0, 3)},
                     {"below the lower pole", sphere.get(), XYZ(0, 0, -2), XYZ(0, 0, -1)},
                     {"beside the tip of a spline", spike.get(), nearTip, nearTip},
                     {"beside the arc's way on across the axis", apple.get(), XYZ(1.5, 0, 1), XYZ(1, 0, 1)}};
  for (auto const& c : cases) {
    double uv[2], dist = -1;
    XYZ P;
    EXPECT_EQ(c.surface->projectPntToSurf(c.pnt, uv, &dist), ERR_SUCCESS) << c.name;
    c.surface->evaluate(uv, P);
    EXPECT_LT((P - c.foot).length(), 1e-9) << c.name;
    // The distance reported must be that to the point at the returned parameters, not one left
    // from an earlier step of the search.
    EXPECT_NEAR(dist, (c.pnt - P).length(), 1e-12) << c.name;
  }
  // Newton's method runs into the pole from other angles.
  GEllipse const quarter(O, 30, 12, X, Z, UV(0, HALF_PI));
  Owner<SurfRev> const dome = revolve(WORLD, quarter);
  // The points lie on the dome itself, so the distance must vanish even though the guess is 1.5
  // off in u.
  for (double const v : {0.2, 1.2, 1.5}) {
    XYZ pnt;
    UV foot;
    double dist = -1;
    dome->evaluate(UV(1, v), pnt);
    EXPECT_EQ(dome->projectPntToSurfwGuess(pnt, foot, &dist, UV(2.5, 1.3)), ERR_SUCCESS) << v;
    EXPECT_LT(dist, 1e-9) << v;
  }
  // All of the sphere is equally far from its centre.
  double uv[2], dist = -1;
  // No parameters can be preferred here, which the error tells, yet the distance is well defined
  // and still returned.
  EXPECT_EQ(sphere->projectPntToSurf(XYZ(0, 0, 1), uv, &dist), ERR_SINGULAR);
  EXPECT_NEAR(dist, 2, 1e-12);
}

// As that of a pipe bend, which may lie anywhere around the pipe.
TEST(SurfRevTest, ProjectionsStayInTheEnvelope) {
  Owner<SurfRev> const ring = revolve(WORLD, getProfileArc(5, 0, TWO_PI));
  // The windows lie at different turns: the first has negative angles, the second crosses TWO_PI
  // in v, the third crosses it in u. A foot in the standard range from 0 to TWO_PI would be a full
  // turn off in some of them.
  for (UV const& low : {UV(-2, -3), UV(1, 5), UV(6, 2)}) {
    ring->setEnvelope(Envelope(low, low + UV(1, 3)));
    for (double const share : {0.1, 0.9}) {
      // Samples close to both corners, so a shift by a period that is right for one end of the
      // window but wrong for the other shows up.
      UV const uv = low + UV(1, 3) * share;
      XYZ pnt;
      UV foot;
      ring->evaluate(uv, pnt);
      EXPECT_EQ(ring->projectPntToSurf(pnt, foot), ERR_SUCCESS);
      EXPECT_LT(vecDist2d(foot, uv), 1e-9);
    }
  }
}

TEST(SurfRevTest, FindsPoles) {
  GLine const slanted(XYZ(3, 0, 0), XYZ(1, 0, 2));  // its carrier meets the axis sqrt(2) beyond the end
  GArc const quarter = getProfileArc(0, 0, HALF_PI);
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(2, 0, 1), XYZ(3, 0, 4)}) pnts.append(pnt);
  Frame const f = getObliqueFrame(true);
  // Poles are sought on the full carrier of the profile, so the quarter arc has a lower one
  // outside its bounds. The slanted line loses a radius of 1 per sqrt(2) of length and reaches the
  // axis from radius 3 at 3 * sqrt(2). The spline has no carrier to follow, so its one pole is its
  // start. Where there is no pole, v is expected to be 0.
  struct {
    char const* name;
    Owner<SurfRev> surface;
    bool isPole[2];
    double v[2];
    int numSingular, numExtended;
  } const cases[] = {
      {"sphere", makeSphere(f), {true, true}, {-HALF_PI, HALF_PI}, 2, 2},
      {"quarter arc", revolve(f, quarter), {true, true}, {-HALF_PI, HALF_PI}, 1, 2},
      {"line", revolve(f, slanted), {false, true}, {0, 3 * std::sqrt(2.0)}, 0, 1},
      {"torus", revolve(f, getProfileArc(5, 0, 2)), {false, false}, {0, 0}, 0, 0},
      {"spline", revolve(f, GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false)), {true, false}, {0, 0}, 1, 1}};
  for (auto const& c : cases) {
    bool isPole[2], found = false;
    double v[2];
    ASSERT_EQ(c.surface->getPoles(&isPole[0], &isPole[1], &v[0], &v[1], false), ERR_SUCCESS) << c.name;
    for (int i = 0; i < 2; ++i) {
      EXPECT_EQ(isPole[i], c.isPole[i]) << c.name;
      EXPECT_NEAR(v[i], c.v[i], 1e-9) << c.name;
    }
    Arr<UV> pnts;
    // Without extension the poles within the bounds of the profile count: one for the quarter arc,
    // none for the slanted line.
    ASSERT_EQ(c.surface->findSingularities(&found, &pnts, false), ERR_SUCCESS) << c.name;
    EXPECT_EQ(found, c.numSingular > 0) << c.name;
    EXPECT_EQ(pnts.size(), c.numSingular) << c.name;
    // The array still holds the points of the previous call. The expected size shows that they are
    // replaced: 2 for the sphere, not 4.
    ASSERT_EQ(c.surface->findSingularities(nullptr, &pnts, true), ERR_SUCCESS) << c.name;
    EXPECT_EQ(pnts.size(), c.numExtended) << c.name;
  }
}

// A plane through a pole cuts the surface along meridians: the directions found lie in the plane and on the cone.
TEST(SurfRevTest, PlanesCutTangentConesAtPoles) {
  GLine const slanted(XYZ(1, 0, 2), XYZ(0, 0, 3));
  for (bool const leftHanded : {false, true})
    for (bool const isSmooth : {true, false}) {
      Frame const f = getObliqueFrame(leftHanded);
      Owner<SurfRev> const surface = isSmooth ? makeSphere(f) : revolve(f, slanted);
      // At a pole all angles meet in one point, so u = 0 is arbitrary. The directions found must
      // bring their own u.
      UV const pole(0, surface->getProfileEndParam(1));
      // The share of 0.3 along the axis tilts the plane, yet it stays steeper than the 45 degree
      // cone, so that it cuts it in two rulings.
      XYZ apex, normal = f.m_x + f.m_y * 0.4 + f.m_z * 0.3;
      surface->evaluate(pole, apex);
      EXPECT_EQ(normal.unit(), ERR_SUCCESS);
      Plane const plane(normal, apex);
      Arr<EdgePntVec> vecs;
      ASSERT_EQ(surface->intersectTangentConeWithPlane(pole, &plane, &vecs), ERR_SUCCESS);
      // One direction for each of the two opposite branches of the section.
      ASSERT_EQ(vecs.size(), 2);
      Owner<ConeSurf> cone;
      TrfUV coneToSurface;
      ASSERT_EQ(surface->getTangentConeAtSingularPnt(pole, &cone, &coneToSurface), ERR_SUCCESS);
      // Index 0 holds the point and direction in the parameters of the surface, index 1 those in
      // the plane. Lifted into space, both must give the same vector, length included.
      for (EdgePntVec const& vec : vecs) {
        XYZ onSurface, onPlane, onCone;
        EXPECT_EQ(surface->evaluateVec(vec.m_pnt[0], vec.m_dir[0], onSurface), ERR_SUCCESS);
        EXPECT_EQ(plane.evaluateVec(vec.m_pnt[1], vec.m_dir[1], onPlane), ERR_SUCCESS);
        EXPECT_LT((onSurface - onPlane).length(), 1e-9);
        EXPECT_NEAR(vecDot(onSurface, normal), 0, 1e-9);
        EXPECT_LT(vec.m_dir[0][1], 0);  // down from the upper end
        // The ruling of the cone at the same angle must equal the surface's derivative, so the
        // cone shares not only the direction but also the speed of the profile.
        EXPECT_EQ(cone->evaluateVec(UV(vec.m_pnt[0][0], 0), UV(0, 1), onCone), ERR_SUCCESS);
        EXPECT_LT((onCone - onSurface).length(), 1e-9);
      }
    }
}

TEST(SurfRevTest, PlanesTouchTangentConesAlongOneRuling) {
  Frame const f = getObliqueFrame(false);
  Owner<SurfRev> const surface = revolve(f, GLine(XYZ(1, 0, 2), XYZ(0, 0, 3)));
  double const v = surface->getProfileEndParam(1);
  for (double const u : {0.3, 1.0, 2.5, 4.0, 5.5})
    for (double const sense : {1, -1}) {
      XYZ apex, normal;
      // At the apex the normal belongs to the ruling at u, so the plane through the apex with this
      // normal touches the cone along that ruling.
      surface->evaluate(UV(u, v), apex, nullptr, nullptr, normal);
      Plane const plane(normal * sense, apex);
      Arr<EdgePntVec> vecs;
      ASSERT_EQ(surface->intersectTangentConeWithPlane(UV(0, v), &plane, &vecs), ERR_SUCCESS);
      // Rounding could split the double solution into two close ones or lose it; exactly one is
      // expected, for either sense of the normal.
      ASSERT_EQ(vecs.size(), 1) << u << ' ' << sense;
      // The cosine ignores full turns, since the angle returned may lie in another period than u.
      EXPECT_NEAR(std::cos(vecs[0].m_pnt[0][0] - u), 1, 1e-9);
    }
}

// As the tips of finials do. There only planes through the axis meet the surface, in two opposite meridians.
TEST(SurfRevTest, PlanesCutTipsThatRunOutAlongTheAxis) {
  Frame const f = getObliqueFrame(false);
  // The arc about (2, 0, 1) ends at angle PI, at radius 2 - 2 = 0, where it runs parallel to the
  // axis. The tangent cone has closed to a line there.
  Owner<SurfRev> const surface = revolve(f, getProfileArc(2, HALF_PI, PI));
  UV const tip(0, surface->getProfileEndParam(1));
  XYZ apex, normal = f.m_x + f.m_y * 0.4;
  surface->evaluate(tip, apex);
  EXPECT_EQ(normal.unit(), ERR_SUCCESS);
  Arr<EdgePntVec> vecs;
  // The leaning plane meets the axis in the apex alone; the upright one contains it.
  Plane const leaning(normal + f.m_z * 0.3, apex), upright(normal, apex);
  EXPECT_EQ(surface->intersectTangentConeWithPlane(tip, &leaning, &vecs), ERR_SUCCESS);
  EXPECT_EQ(vecs.size(), 0);
  ASSERT_EQ(surface->intersectTangentConeWithPlane(tip, &upright, &vecs), ERR_SUCCESS);
  ASSERT_EQ(vecs.size(), 2);
  // A cosine of -1 means that the two angles are half a turn apart.
  EXPECT_NEAR(std::cos(vecs[0].m_pnt[0][0] - vecs[1].m_pnt[0][0]), -1, 1e-9);
  for (EdgePntVec const& vec : vecs) {
    XYZ onMeridian;
    // At the tip the derivative points along the axis for whatever angle, so it can't show which
    // meridian was found. A whole step in the parameters leaves the tip far enough to test that
    // the point lies in the plane.
    surface->evaluate(UV(vec.m_pnt[0]) + UV(vec.m_dir[0]), onMeridian);
    EXPECT_NEAR(vecDot(onMeridian - apex, normal), 0, 1e-9);
    EXPECT_GT((onMeridian - apex).length(), 0.9);
  }
}

TEST(SurfRevTest, CoaxialCirclesProjectToParallels) {
  for (bool const leftHanded : {false, true})
    for (bool const opposite : {false, true}) {
      Frame const f = getObliqueFrame(leftHanded);
      Owner<SurfRev> const sphere = makeSphere(f);
      // The circle lies 1 above the centre of the sphere, so its points are sqrt(25 + 1) =
      // sqrt(26) from that centre. Scaled down to radius 2, it becomes a parallel of radius 10 /
      // sqrt(26), about 1.96.
      GArc circle(f.m_origin + f.m_z * 2, 5, f.m_x, opposite ? -f.m_y : f.m_y);
      circle.boundCurve(1, 1 + TWO_PI);
      sphere->setEnvelope(Envelope(UV(1 - PI, -1), UV(1 + PI, 1)));  // the circle starts on the edge of a turn

      Arr<double[2]> uvs;
      Arr<double> params;
      bool isArc = false;
      Owner<GCurve> projected;
      ASSERT_EQ(sphere->projectCurve(&circle, nullptr, nullptr, TessEpsCntrl(), &uvs, &params, &isArc, &projected),
                ERR_SUCCESS);
      EXPECT_TRUE(isArc);
      EXPECT_NEAR(projected->approxLength(), TWO_PI * 2 * 5 / std::sqrt(26.0), 1e-9);
      ASSERT_EQ(uvs.size(), params.size());
      // The points have to cover the whole turn without a jump where the angle passes the border
      // of a period.
      EXPECT_NEAR(params.back() - params.front(), TWO_PI, 1e-9);
      for (int i = 0; i < uvs.size(); ++i) {
        XYZ onCircle, foot, P;
        circle.evaluate(false, params[i], onCircle);
        sphere->evaluate(uvs[i], P);
        XYZ const centre = f.m_origin + f.m_z;
        EXPECT_LT((P - centre - (onCircle - centre) * (2 / std::sqrt(26.0))).length(), 1e-9);
        // Ties the two results together: the points are expected at even steps, so the i-th lies
        // at the share i / (size - 1) of the projected arc.
        projected->evaluate(true, static_cast<double>(i) / (uvs.size() - 1), foot);
        EXPECT_LT((P - foot).length(), 1e-9);
      }
    }
}

// Start and end of a whole circle agree in v wherever it lies.
TEST(SurfRevTest, CirclesBesideTheAxisProjectPointByPoint) {
  Owner<SurfRev> const sphere = makeSphere();
  GArc circle(XYZ(1, 0, 5), 0.5, X, Y);
  circle.boundCurve(0, TWO_PI);
  Arr<double[2]> uvs;
  ASSERT_EQ(sphere->projectCurve(&circle, nullptr, nullptr, TessEpsCntrl(), &uvs), ERR_SUCCESS);
  for (int i = 0; i < uvs.size(); ++i) {
    // Seen from the centre (0, 0, 1), the circle stands on a cone.
    XYZ P;
    sphere->evaluate(uvs[i], P);
    // Stretches the ray from the centre through P until it is 4 high, the height of the circle
    // above the centre. It must then meet the circle of radius 0.5 about (1, 0, 4). This works
    // because the points lie above the centre, where P.z - 1 is positive.
    XYZ const ray = (P - Z) * (4 / (P.z - 1));
    EXPECT_NEAR((ray - XYZ(1, 0, 4)).length(), 0.5, 1e-8);
  }
}

TEST(SurfRevTest, OffsetsStopAtTheAxis) {
  // A slanted profile keeps the part that stays on its side of the axis. The line from the origin
  // at 45 degrees, moved inwards by 1, has radius (v - 1) / sqrt(2), so it begins at v = 1. The
  // parameters aren't renumbered: the other end stays at sqrt(32). A profile parallel to the axis
  // is lost as a whole, also when it lands right on the axis.
  struct {
    char const* name;
    XYZ start, end;
    double distance;
    bool exists;
    double v[2];  // where the profile begins and ends
  } const cases[] = {{"outwards", XYZ(1, 0, 0), XYZ(1, 0, 3), 1, true, {0, 3}},
                     {"inwards by more than the radius", XYZ(1, 0, 0), XYZ(1, 0, 3), -2, false, {}},
                     {"onto the axis", XYZ(1, 0, 0), XYZ(1, 0, 3), -1, false, {}},
                     {"start across the axis", XYZ(0, 0, 0), XYZ(4, 0, 4), -1, true, {1, std::sqrt(32.0)}},
                     {"end across the axis", XYZ(4, 0, 4), XYZ(0, 0, 8), -1, true, {0, std::sqrt(32.0) - 1}}};
  for (auto const& c : cases) {
    Owner<SurfRev> const surface = revolve(getObliqueFrame(true), GLine(c.start, c.end));
    // Away from the axis counts as outwards.
    XYZ P, N;
    surface->evaluate(UV(0, 1), P, nullptr, nullptr, N);
    // Which way the normal points depends on the direction of the profile and the hand of the
    // frame. Turning it outwards here gives the signs in the table one meaning.
    if (vecDot(N, getObliqueFrame(true).m_x) < 0) surface->reverseOrientation();
    Err err = ERR_SUCCESS;
    Owner<Surface> const moved = surface->offset(c.distance, nullptr, &err);
    ASSERT_EQ(static_cast<bool>(moved), c.exists) << c.name;
    EXPECT_EQ(err == ERR_SUCCESS, c.exists) << c.name;
    // Skips the comparison where no surface was expected, as there is no profile to ask.
    for (int i = 0; moved && i < 2; ++i)
      EXPECT_NEAR(static_cast<SurfRev const&>(*moved).getProfileEndParam(i), c.v[i], 1e-9) << c.name;
  }
}

TEST(SurfRevTest, OffsetsOfUnboundedAndFreeProfiles) {
  // The options are handed to each case, though the extension they allow concerns profiles such as
  // the spline, not lines.
  SurfaceOffsetOptions extending;
  extending.setExtendNonAnalyticalCurve(true);
  GLine const ruling(false, XYZ(2, 0, 1), Z), axis(O, Z);
  GHermiteSpline const vase = getProfileSpline();
  // Pairs each outcome with its message. A distance of 0 must pass without a word even for an
  // unbounded profile, and a profile on the axis itself is no valid surface to start from.
  struct {
    char const* name;
    GCurve const& profile;
    double distance;
    bool exists;
    char const* warning;  // none: nothing is said
  } const cases[] = {{"unbounded", ruling, 1, true, "unbounded profile curve"},
                     {"unbounded, by nothing", ruling, 0, true, nullptr},
                     {"along the axis", axis, 1, false, "invalid SurfRev."},
                     {"extended", vase, 0.1, true, "A branch of adjustOffsetSurfRevData was called"}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<SurfRev> const surface = revolve(WORLD, c.profile);
    DbgReportCapture const reports;
    // Starts as an error, so that success has to be written by the call.
    Err err = ERR_CANCELLED;
    EXPECT_EQ(static_cast<bool>(surface->offset(c.distance, &extending, &err)), c.exists);
    EXPECT_EQ(err == ERR_SUCCESS, c.exists);
    if (c.warning)
      EXPECT_EQ(reports.count(c.warning), 1);
    else
      EXPECT_TRUE(reports.get().empty());
  }
}

// The waist of an hourglass reaches the axis before its ends: two pieces would be left.
TEST(SurfRevTest, OffsetsThatFallApartFail) {
  // The profile is an arc of radius 2 about (3, 0, 1), with its waist at angle PI and radius 1.
  // Moved towards the axis by 1.5, the waist would be at -0.5 while the ends stay at about 1.54
  // and 0.71.
  Owner<SurfRev> const hourglass = revolve(WORLD, getProfileArc(3, 2, 4));
  for (double const distance : {-1.5, 1.5}) {
    Err err = ERR_SUCCESS;
    XYZ N;
    hourglass->evaluate(UV(0, PI), nullptr, nullptr, nullptr, N);
    Owner<Surface> const moved = hourglass->offset(distance, nullptr, &err);
    // At u = 0 the waist's normal lies along x. Whichever way it points, one of the two distances
    // leads away from the axis and succeeds, the other fails.
    EXPECT_EQ(static_cast<bool>(moved), N.x * distance > 0);
    EXPECT_EQ(err == ERR_SUCCESS, static_cast<bool>(moved));
  }
}

TEST(SurfRevTest, UnitSphereHasItsAreaAndVolume) {
  double const range[2] = {-HALF_PI, HALF_PI};
  Owner<SurfRev> const sphere = revolve(getObliqueFrame(false), GArc(O, 1, X, Z, range));
  // Each form turns an integral over the surface into one along the border of its parameter
  // domain.
  Owner<ParamOneForm> area, volume;
  ASSERT_EQ(sphere->getArea1Form(&area), ERR_SUCCESS);
  // The reference point X is neither the centre nor on the axis. Over a closed surface the signed
  // cones from whatever point add up to the enclosed volume.
  ASSERT_EQ(sphere->getVolume1Form(X, &volume), ERR_SUCCESS);
  double sums[2] = {0, 0};
  // Once round the whole domain, counter-clockwise. Two sides lie on the poles and two on the same
  // meridian, but the forms live in the parameter plane, so all four have to be summed.
  XYZ const corners[5] = {
      {0, -HALF_PI, 0}, {TWO_PI, -HALF_PI, 0}, {TWO_PI, HALF_PI, 0}, {0, HALF_PI, 0}, {0, -HALF_PI, 0}};
  for (int i = 0; i < 4; ++i)
    for (int k = 0; k < 2; ++k) {
      double part = 0;
      ASSERT_EQ(pathIntegral(k == 0 ? *area : *volume, GLine(corners[i], corners[i + 1]), true, 0, 1, &part), 0);
      sums[k] += part;
    }
  EXPECT_NEAR(sums[0], 4 * PI, 1e-6);
  EXPECT_NEAR(sums[1], 4 * PI / 3, 1e-6);
}

// A spherical dome cut by a plane beside its axis: the section is a circle, whose top lies on the facing meridian.
TEST(SurfRevTest, PlanesBesideTheAxisGetTheTopOfTheirSection) {
  for (bool const leftHanded : {false, true}) {
    Frame const f = getObliqueFrame(leftHanded);
    Owner<SurfRev> const dome = revolve(f, getProfileArc(0, 0, HALF_PI));
    // A unit vector, 0.36 + 0.64 = 1, so the plane lies at distance 1 from the axis. It cuts the
    // sphere of radius 2 in a circle of radius sqrt(4 - 1) = sqrt(3), whose top is at height 1 +
    // sqrt(3).
    XYZ const normal = f.m_x * 0.6 + f.m_y * 0.8;
    Plane const plane(normal, f.m_origin + normal);
    Arr<double[2]> uvs, dirs;
    ASSERT_TRUE(dome->addInnerVerticesForCutting(&plane, uvs, dirs));
    ASSERT_EQ(uvs.size(), 1);
    XYZ P, along;
    EXPECT_EQ(dome->evaluateVec(uvs[0], dirs[0], along, P), ERR_SUCCESS);
    EXPECT_LT((P - (f.m_origin + normal + f.m_z * (1 + std::sqrt(3.0)))).length(), 1e-9);
    // Perpendicular to both the plane's normal and the axis: at the top the section runs level.
    EXPECT_NEAR(vecDot(along, normal), 0, 1e-9);
    EXPECT_NEAR(vecDot(along, f.m_z), 0, 1e-9);
    // Planes through the axis or across it have none.
    EXPECT_FALSE(dome->addInnerVerticesForCutting(&static_cast<Plane const&>(Plane(normal, f.m_origin)), uvs, dirs));
    // The temporary plane lives until the end of the full expression, so its address is good for
    // the length of the call. This plane cuts the dome in a parallel, which is level everywhere
    // and has no single top.
    EXPECT_FALSE(dome->addInnerVerticesForCutting(&static_cast<Plane const&>(Plane(f.m_z, P)), uvs, dirs));
  }
}

TEST(SurfRevTest, CurvesTurnIntoTheProfilePlane) {
  Frame const f = getObliqueFrame(true);
  Owner<SurfRev> const sphere = makeSphere(f);
  auto const place = [&f](double x, double y, double z) { return f.m_origin + f.m_x * x + f.m_y * y + f.m_z * z; };
  // The first two lines pass the axis at distance 1, so their images are curved; the third starts
  // on the axis. The point (1, -3, 0), for example, turns to radius sqrt(10) at height 0.
  struct {
    char const* name;
    GLine line;
  } const cases[] = {{"past the axis", GLine(place(1, -3, 0), place(1, 2, 2))},
                     {"unbounded", GLine(false, place(1, -3, 0), f.m_y)},
                     {"from the axis", GLine(place(0, 0, 1), place(2, 3, 2))}};
  for (auto const& c : cases) {
    Owner<GCurve> const image(sphere->projectCrvInSurfRevXYZ(&c.line));
    ASSERT_TRUE(image) << c.name;
    for (double const s : {0.0, 0.2, 0.5, 0.9, 1.0}) {
      double const t = image->rawParam(s);
      XYZ onLine, onImage;
      // Bounded lines are read by share and unbounded ones by raw parameter. The image is read by
      // its raw parameter in both cases, so it has to keep the parameter of the line.
      c.line.evaluate(c.line.isBound(), t, onLine);
      image->evaluate(false, t, onImage);
      XYZ const fromOrigin = onLine - f.m_origin;
      // Turning about the axis keeps the height and the distance from the axis, which become z and
      // x in the profile plane.
      double const radius = std::hypot(vecDot(fromOrigin, f.m_x), vecDot(fromOrigin, f.m_y));
      EXPECT_LT((onImage - XYZ(radius, 0, vecDot(fromOrigin, f.m_z))).length(), 2 * TessDefaults::VertexEps) << c.name;
    }
  }
}

// The line nears the axis only far from the surface, whose rim lies farther out than its height or its radius alone.
TEST(SurfRevTest, ImagesOfUnboundedLinesReachAllOfTheSurface) {
  Frame const f = getObliqueFrame(false);
  Owner<SurfRev> const drum = revolve(f, GLine(XYZ(3, 0, -4), XYZ(2, 0, 1)));
  // The rim has radius 3 and height -4 and is thus 5 from the origin. The radius of the line falls
  // by 0.01 per unit of height, so it meets the axis about 300 farther up. An image bounded around
  // that place or by 3 or 4 alone would miss the rim.
  XYZ const rim = f.m_origin + f.m_x * 3 - f.m_z * 4, dir = f.m_x * -0.01 + f.m_z;
  GLine const line(false, rim, dir);
  Owner<GCurve> const image(drum->projectCrvInSurfRevXYZ(&line));
  ASSERT_TRUE(image);
  double dist = 1;
  EXPECT_EQ(image->projectPoint(XYZ(3, 0, -4), nullptr, nullptr, false, &dist), ERR_SUCCESS);
  EXPECT_LT(dist, 2 * TessDefaults::VertexEps);
}

TEST(SurfRevTest, WithoutProfileAnswersAreNeutral) {
  SurfRev const surface;
  DbgReportCapture reports;
  // The values start nonzero to show that evaluation without a profile clears the point and both
  // derivatives.
  XYZ P = X;
  double D1[2][3] = {{1, 1, 1}, {1, 1, 1}}, uv[2], steps[2];
  surface.evaluate(UV(1, 1), P, D1);
  EXPECT_TRUE(P.isZero() && vecIsNull(D1[0]) && vecIsNull(D1[1]));
  EXPECT_EQ(surface.projectPntToSurf(X, uv), ERR_FAILURE);
  EXPECT_EQ(surface.projectPntToSurfwGuess(X, uv, nullptr, UV(1, 1)), ERR_FAILURE);
  EXPECT_EQ(surface.getMeshStep(0.1, 1, false, false, steps), ERR_FAILURE);
  EXPECT_EQ(surface.getGeomType(), SurfRev::SurfRevGeneral);
  EXPECT_FALSE(surface.getProfileCurveInWorldCoordinates());
  // The two getters differ: the one above returns null, this one throws.
  EXPECT_THROW(surface.getProfileCurveInWorldCoordinatesForAPI(), InternalException);
  // Copying a surface without profile must still give an object; it is the offset of the copy that
  // fails.
  EXPECT_FALSE(surface.copySurface()->offset(1, nullptr));
  EXPECT_GE(reports.count("profile curve"), 7);
}

TEST(SurfRevTest, FactoriesCheckTheirArguments) {
  // Seen from the z axis, the first is fine, the second passes from x = -1 to x = 2 through the
  // axis, and the third leaves the plane y = 0.
  GLine const beside(XYZ(2, 0, 0), XYZ(3, 0, 4)), across(XYZ(-1, 0, 0), XYZ(2, 0, 4)), skew(XYZ(2, 0, 0), XYZ(2, 3, 4));
  EXPECT_TRUE(SurfRev::isValidProfileCurve(WORLD, &beside));
  EXPECT_FALSE(SurfRev::isValidProfileCurve(WORLD, &across));
  EXPECT_FALSE(SurfRev::isValidProfileCurve(WORLD, &skew));
  // Given an axis alone, a profile may lie in whatever plane through it, but this line shares no
  // plane with z.
  EXPECT_FALSE(SurfRev::isValidProfileCurve(O, Z, &skew));

  EXPECT_THROW(SurfRev::create(WORLD, nullptr), ArgumentNullException);
  EXPECT_THROW(SurfRev::create(WORLD, &across), ArgumentException);
  // The zero axis direction is reported ahead of the profile, which would be refused as well.
  EXPECT_THROW(SurfRev::create(O, O, &across), ArgumentOutOfRangeException);
  EXPECT_THROW(SurfRev::create(WORLD, &beside, 1, 1), ArgumentsInconsistentException);
  // The frame is unusable too, but the missing profile is found first. With a profile in the next
  // line the frame is what fails.
  EXPECT_THROW(SurfRev(X, X, X, O, nullptr), ArgumentNullException);
  EXPECT_THROW(SurfRev(X, X, X, O, &beside), ArgumentsInconsistentException);

  // A full turn at full precision; the axis gets its frame from the profile.
  Owner<Surface> const cone = SurfRev::create(O, Z, &beside, 0, 2 * std::acos(-1.0));
  ASSERT_TRUE(cone);
  EXPECT_EQ(cone->surfaceType(), SURF_TYPE_SURFREV);
  double corners[2][2];
  ASSERT_EQ(cone->getEnvelopeCorners(corners), ERR_SUCCESS);
  // Compared exactly: an angle of a full turn must end up as TWO_PI itself, not as a value that
  // differs in the last digits.
  EXPECT_EQ(corners[1][0], TWO_PI);
  // Lies in the plane x = 0, so a frame fixed to the x axis wouldn't contain it. Parallel to the
  // axis it yields a cylinder, whereas the slanted profile above stays a surface of revolution.
  GLine const parallel(XYZ(0, 2, 0), XYZ(0, 2, 4));
  EXPECT_EQ(SurfRev::create(O, Z, &parallel)->surfaceType(), SURF_TYPE_CYLSURF);
}

}
