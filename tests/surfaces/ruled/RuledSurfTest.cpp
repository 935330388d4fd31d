// What is particular to ruled surfaces.
#include "surfaces/ruled/RuledSurf.h"

#include <gtest/gtest.h>

#include <cmath>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/parameters/SurfParamTrf.h"

namespace {

// O is default-constructed and used as the origin throughout, so the tests rest on XYZ() being
// zero.
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

// Angles count from x towards y. Passing -Y for y therefore makes an arc that turns the other way.
GArc makeArc(XYZ const& centre, double radius, double start, double end, XYZ const& x = X, XYZ const& y = Y) {
  double const range[2] = {start, end};
  return GArc(centre, radius, x, y, range);
}

// The curves are borrowed from locals of forProfiles, so an entry may be used only while the check
// is running and must not be kept.
struct Profiles {
  char const* name;
  GCurve const *curve1, *curve2;  // null: the point
  XYZ pnt;
  RuledSurf::RuledSurfGeomType type;
  // Whether getSimplifiedSurface can also hand out a map from the ruled parameters to those of the
  // simpler surface.
  bool hasMap;
};

// Every kind of profiles with what they make.
template <class Check>
void forProfiles(Check const& check) {
  // beside is line moved by (1, 3, 0), so points depend linearly on u and v. With shorter x = 4 u
  // + v - 2 u v, and the product rules out a linear map. With back x = 4 u + 5 v - 8 u v, so at v
  // = 0.5 all rulings meet at x = 2.5, which makes the surface singular.
  GLine const line(O, XYZ(4, 0, 0)), beside(XYZ(1, 3, 0), XYZ(5, 3, 0)), back(XYZ(5, 3, 0), XYZ(1, 3, 0)),
      shorter(XYZ(1, 3, 0), XYZ(3, 3, 0)), slanting(XYZ(1, 3, 0), XYZ(5, 4, 0)), skew(XYZ(1, 3, 0), XYZ(5, 3, 1));
  // shifted starts at 0, but from an axis turned by 0.5, so it covers the same angles as arc, 0.5
  // to 2.5. turned has its axis at -0.5 and covers -0.5 to 1.5, which tilts the rulings. mirrored
  // runs clockwise, and ring lies in the plane of arc.
  GArc const arc = makeArc(O, 2, 0.5, 2.5), above = makeArc(Z * 3, 2, 0.5, 2.5), wider = makeArc(Z * 3, 5, 0.5, 2.5),
             shifted =
                 makeArc(Z * 3, 2, 0, 2, XYZ(std::cos(0.5), std::sin(0.5), 0), XYZ(-std::sin(0.5), std::cos(0.5), 0)),
             turned =
                 makeArc(Z * 3, 2, 0, 2, XYZ(std::cos(0.5), -std::sin(0.5), 0), XYZ(std::sin(0.5), std::cos(0.5), 0)),
             longer = makeArc(Z * 3, 2, 0.5, 3), mirrored = makeArc(Z * 3, 2, PI - 0.5, PI + 1.5, X, -Y),
             ring = makeArc(O, 5, 0.5, 2.5);
  XYZ const none;
  for (Profiles const& p : {
           Profiles{"parallelogram", &line, &beside, none, RuledSurf::RuledSurfPlane, true},
           {"trapezoid", &line, &shorter, none, RuledSurf::RuledSurfPlane, false},
           {"coplanar lines", &line, &slanting, none, RuledSurf::RuledSurfPlane, false},
           {"crossing rulings", &line, &back, none, RuledSurf::RuledSurfSingular, false},
           {"skew lines", &line, &skew, none, RuledSurf::RuledSurfOther, false},
           {"line and point", &line, nullptr, XYZ(1, 1, 1), RuledSurf::RuledSurfPlane, false},
           {"cylinder", &arc, &above, none, RuledSurf::RuledSurfCylinder, true},
           {"cylinder, downwards", &above, &arc, none, RuledSurf::RuledSurfCylinder, true},
           {"cylinder, arcs with different frames", &arc, &shifted, none, RuledSurf::RuledSurfCylinder, true},
           {"arcs turned against each other", &arc, &turned, none, RuledSurf::RuledSurfOther, false},
           {"arcs of different sweeps", &arc, &longer, none, RuledSurf::RuledSurfOther, false},
           {"arcs that turn opposite ways", &arc, &mirrored, none, RuledSurf::RuledSurfOther, false},
           {"coplanar arcs", &arc, &ring, none, RuledSurf::RuledSurfPlane, false},
           {"cone", &arc, &wider, none, RuledSurf::RuledSurfCone, true},
           {"cone, downwards", &wider, &arc, none, RuledSurf::RuledSurfCone, true},
           {"arc and apex", &arc, nullptr, XYZ(0, 0, 5), RuledSurf::RuledSurfCone, true},
           {"apex and arc", nullptr, &arc, XYZ(0, 0, 5), RuledSurf::RuledSurfCone, true},
           {"apex below", nullptr, &arc, XYZ(0, 0, -5), RuledSurf::RuledSurfCone, true},
           {"apex off the axis", &arc, nullptr, XYZ(0, 1, 5), RuledSurf::RuledSurfOther, false},
           {"apex on the circle beside the arc", &arc, nullptr, XYZ(0, -2, 0), RuledSurf::RuledSurfOther, false},
       }) {
    SCOPED_TRACE(p.name);
    // A failed ASSERT in the check leaves only that call, so the other kinds are still tried, and
    // the trace above names the one that failed.
    check(p);
  }
}

TEST(RuledSurfTest, SimplerSurfacesHaveTheSamePointsAndNormals) {
  forProfiles([](Profiles const& p) {
    // The simpler surface must take over the orientation as well: its normals are compared with
    // their sign below.
    for (bool const oriented : {true, false}) {
      RuledSurf surface(p.curve1, p.pnt, p.curve2, p.pnt);
      surface.setOrientFlag(oriented);
      // Two of the points tried below are corners of this envelope, so one that shrinks on the way
      // to the simpler surface is noticed.
      surface.setEnvelope(Envelope(UV(0.1, 0.2), UV(0.9, 0.7)));
      Owner<Surface> simpler;
      Owner<SurfParamTrf> map;
      ASSERT_EQ(surface.getSimplifiedSurface(&simpler, true, &map), p.type);
      // Relies on the order of the enumerators: plane, cylinder and cone have to stand together,
      // with RuledSurfOther and RuledSurfSingular outside the range.
      bool const isSimple = p.type >= RuledSurf::RuledSurfPlane && p.type <= RuledSurf::RuledSurfCone;
      ASSERT_EQ(static_cast<bool>(simpler), isSimple);
      ASSERT_EQ(static_cast<bool>(map), p.hasMap);
      if (!simpler) continue;
      for (UV const& uv : {UV(0.1, 0.2), UV(0.5, 0.4), UV(0.9, 0.7)}) {
        XYZ P, N, Q, M;
        UV mapped;
        surface.evaluate(uv, P, nullptr, nullptr, N);
        // With a map the parameters must correspond exactly. Without one they are found by
        // projection, and the comparison then shows that the point lies on the simpler surface and
        // that the normals agree.
        if (map)
          EXPECT_EQ(map->transformSurfParamSpacePoint(uv, mapped), ERR_SUCCESS);
        else
          EXPECT_EQ(simpler->projectPntToSurf(P, mapped), ERR_SUCCESS);
        simpler->evaluate(mapped, Q, nullptr, nullptr, M);
        EXPECT_LT((P - Q).length(), 1e-8);
        EXPECT_LT((N - M).length(), 1e-8);
        if (simpler->isEnvelopeSet()) {
          Envelope env;
          EXPECT_EQ(simpler->getEnvelope(&env), ERR_SUCCESS);
          EXPECT_TRUE(env.pntInside(mapped, 1e-9));
        }
      }
      // Planes come without an envelope, cylinders and cones with one that contains the mapped
      // points.
      EXPECT_EQ(simpler->isEnvelopeSet(), p.type != RuledSurf::RuledSurfPlane);
    }
  });
}

TEST(RuledSurfTest, CreatedSurfacesHoldTheirProfiles) {
  forProfiles([](Profiles const& p) {
    // Both functions take the same arguments and have to agree on each kind of profiles.
    for (auto const create : {createRuledSurf, createRuledSurf_DEPRECATED}) {
      // Neither value is expected in any case, so an output that is left unwritten fails the
      // checks.
      Err err = ERR_CANCELLED;
      RuledSurf::RuledSurfGeomType type = RuledSurf::RuledSurfBad;
      bool flip = false, isRuled = false;
      // On each side either the curve or the point is given, and the other one is null.
      Owner<Surface> const surface =
          create(p.curve1, p.curve2, p.curve1 ? nullptr : static_cast<double const*>(p.pnt),
                 p.curve2 ? nullptr : static_cast<double const*>(p.pnt), true, &err, &type, &flip, &isRuled, nullptr);
      EXPECT_EQ(type, p.type);
      EXPECT_EQ(err, p.type == RuledSurf::RuledSurfSingular ? ERR_SINGULAR : ERR_SUCCESS);
      ASSERT_EQ(static_cast<bool>(surface), p.type != RuledSurf::RuledSurfSingular);
      EXPECT_EQ(isRuled, p.type == RuledSurf::RuledSurfOther);
      if (!surface) continue;
      // Built directly from the same profiles as the reference for points and normals, whatever
      // kind the function chose.
      RuledSurf const ruled(p.curve1, p.pnt, p.curve2, p.pnt);
      for (UV const& uv : {UV(0.05, 0.1), UV(0.5, 0.5), UV(0.95, 0.9)}) {
        XYZ P, N, M;
        UV found;
        double dist = 1;
        ruled.evaluate(uv, P, nullptr, nullptr, N);
        ASSERT_EQ(surface->projectPntToSurf(P, found, &dist), ERR_SUCCESS);
        EXPECT_LT(dist, 1e-8);
        surface->evaluate(found, nullptr, nullptr, nullptr, M);
        // The new surface may face the other way, provided that flip says so. The product of the
        // unit normals is then -1.
        EXPECT_NEAR(vecDot(N, M), flip ? -1 : 1, 1e-8);
        // On a periodic surface the projection may answer a period away from the envelope, so the
        // parameters are brought back before the test for being inside.
        surface->adjustUVForPeriodicities(found, found);
        Envelope env;
        // A surface that has no envelope to give passes, since getEnvelope then returns an error,
        // which is not zero.
        EXPECT_TRUE(surface->getEnvelope(&env) || env.pntInside(found, 1e-9));
      }
    }
  });
}

TEST(RuledSurfTest, ProfilesMayTouchButNotCoincide) {
  GLine const line(XYZ(-2, 2, 0), XYZ(2, 2, 0));
  // With -Y the arc runs from (-2, 0) over (0, 2) to (2, 0). It touches the line at u = 0.5, where
  // the ruling has no length.
  GArc const arc = makeArc(O, 2, PI, 2 * PI, X, -Y);
  Err err = ERR_SUCCESS;
  EXPECT_FALSE(createRuledSurf(&arc, &arc, nullptr, nullptr, false, &err));
  EXPECT_EQ(err, ERR_SINGULAR);
  Owner<Surface> const touching = createRuledSurf(&line, &arc, nullptr, nullptr, /*envelope=*/false, &err);
  ASSERT_EQ(err, ERR_SUCCESS);
  EXPECT_EQ(touching->surfaceType(), SURF_TYPE_PLANE);
  // Z is the normal of the common plane. The ruling without length must not be taken for one that
  // is parallel to it.
  EXPECT_FALSE(RuledSurf(&line, &arc).isParallelToVec(Z));
}

TEST(RuledSurfTest, SweepsCurvesAlongADirection) {
  GArc const arc = makeArc(O, 2, 0.5, 2.5);
  EXPECT_EQ(createExtrudedRuledSurf(&arc, Z, -1, 4)->surfaceType(), SURF_TYPE_CYLSURF);
  // The direction leans against the plane of the arc, so the sweep is no circular cylinder and
  // stays ruled.
  EXPECT_EQ(createExtrudedRuledSurf(&arc, XYZ(0, 1, 1), -1, 4)->surfaceType(), SURF_TYPE_RULEDSURF);
  // Without a direction, or with equal bounds as in the next line, the sweep has no extent and
  // nothing is created.
  EXPECT_FALSE(createExtrudedRuledSurf(&arc, O, -1, 4));
  EXPECT_FALSE(createExtrudedRuledSurf(&arc, Z, 1, 1));
}

// The rulings go on beyond their profiles, and the points there may be nearer to profiles elsewhere.
TEST(RuledSurfTest, PointsFarAlongTheRulingsAreFound) {
  for (XYZ const& way : {XYZ(-0.4, 0.04, 0.9), XYZ(0.2, 0.3, 0.9), XYZ(0.6, 0, 0.3)}) {
    // The second arc is the first moved by way, so the point at v lies v times way from the first
    // arc. At v = 20 that is about twenty times the distance between the profiles.
    GArc const arc = makeArc(O, 3, 0.4, 1), moved = makeArc(way, 3, 0.4, 1);
    RuledSurf const surface(&arc, &moved);
    for (double const v : {-20.0, -6.0, -2.0, 2.0, 6.0, 20.0}) {
      for (double const u : {0.0, 0.3, 1.0}) {
        XYZ pnt;
        UV found;
        double dist = 1;
        surface.evaluate(UV(u, v), pnt);
        EXPECT_EQ(surface.projectPntToSurf(pnt, found, &dist), ERR_SUCCESS);
        // Only the distance is judged, not the parameters: any that lead to the point will do.
        EXPECT_LT(dist, 1e-9) << u << ' ' << v;
      }
    }
  }
}

// Two stretches of a strongly twisted surface may pass each other closely.
TEST(RuledSurfTest, PointsOfTwistedSurfacesAreFound) {
  GLine const line1(XYZ(0.9, -0.7, 1.8), XYZ(0, -1.8, 1)), line2(XYZ(3, -2.9, -1.5), XYZ(-1.9, -1.5, 2.4));
  RuledSurf const surface(&line1, &line2);
  for (int i = 0; i <= 10; ++i)
    for (int j = 0; j <= 10; ++j) {
      XYZ pnt;
      UV found;
      double dist = 1;
      // The points come from the surface itself, so the nearest distance is zero. A search that
      // settles on the other stretch would leave a gap.
      surface.evaluate(UV(0.1 * i, 0.1 * j), pnt);
      EXPECT_EQ(surface.projectPntToSurf(pnt, found, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-9) << i << ' ' << j;
    }
}

// Beyond its end a curve that rests there runs back beside itself.
TEST(RuledSurfTest, PointsBesideAnEndAtRestLieWithin) {
  // The tangent at the start is zero and x = 6 t^2 - 3 t^3, so t = 0.1 and t = -0.1 give 0.057 and
  // 0.063, with y nearly alike too. A search can easily end up on the wrong side of the start.
  GHermiteSpline curve(makeArr<XYZ>({O, {3, 0, 0}}), makeArr<XYZ>({{}, {3, 6, 0}}), makeArr<double>({0, 1}),
                       /*periodic=*/false);
  curve.boundCurve(0, 1);
  Owner<GCurve> const above = curve.copy();
  ASSERT_EQ(above->move(Z), ERR_SUCCESS);
  RuledSurf const surface(&curve, above.get());
  for (UV const& uv : {UV(0.01, 0.5), UV(0.05, 0.5), UV(0.2, 0.5)}) {
    XYZ pnt;
    UV found;
    surface.evaluate(uv, pnt);
    // The guess lies before the start on purpose. The answer must still be the u within the curve.
    ASSERT_EQ(surface.projectPntToSurfwGuess(pnt, found, /*dist=*/nullptr, UV(-0.1, 0.5)), ERR_SUCCESS);
    EXPECT_NEAR(found.u, uv.u, 1e-6);
  }
}

// So slim that its parameter directions look parallel.
TEST(RuledSurfTest, PointsOfSlimParallelogramsKeepTheirPlace) {
  // The directions of u and v differ by an angle of about 1e-6. For the point below only y =
  // 2.8e-6 tells v, as 2.8e-6 / 4e-6 = 0.7, so the system must not be given up as singular.
  GLine const line(O, XYZ(3, 0, 0)), beside(XYZ(4, 4e-6, 0), XYZ(7, 4e-6, 0));
  RuledSurf const surface(&line, &beside);
  XYZ pnt;
  UV found;
  surface.evaluate(UV(0.8, 0.7), pnt);
  ASSERT_EQ(surface.projectPntToSurf(pnt, found), ERR_SUCCESS);
  EXPECT_LT(vecDist2d(found, UV(0.8, 0.7)), 1e-6);
}

TEST(RuledSurfTest, IsolinesAtProfilesKeepTheirParameter) {
  GLine profile(false, O, X), other(false, Y, X);
  // The profiles run from 5 to 10 in their own parameter, so u = 0.2 corresponds to 5 + 0.2 * 5 =
  // 6. The isoline must keep these numbers instead of starting from 0, and toU leads back from 6
  // to 0.2.
  profile.boundCurve(5, 10);
  other.boundCurve(5, 10);
  RuledSurf const surface(&profile, &other);
  for (double const v : {0.0, 1.0}) {
    Owner<GCurve> isoline;
    TrfParam toU;
    ASSERT_EQ(surface.createIsoparametricCurve(0, 0.2, 1, v, &isoline, /*exactOnly=*/true, &toU), ERR_SUCCESS);
    EXPECT_NEAR(isoline->getEndParam(0), 6, 1e-12);
    EXPECT_NEAR(isoline->getEndParam(1), 10, 1e-12);
    EXPECT_NEAR(toU.transformPoint(6), 0.2, 1e-12);
  }
}

TEST(RuledSurfTest, ProfilesWithoutLengthArePoints) {
  GLine const line(O, XYZ(4, 0, 0)), dot(XYZ(1, 2, 3), XYZ(1, 2, 3));
  // This constructor turns a curve without length into a point. The one that takes just two curves
  // throws instead, as checked below.
  RuledSurf const surface(&line, nullptr, &dot, nullptr);
  EXPECT_FALSE(surface.hasFirstProfilePoint());
  ASSERT_TRUE(surface.hasSecondProfilePoint());
  EXPECT_LT((surface.getSecondProfilePoint() - XYZ(1, 2, 3)).length(), 1e-12);
  EXPECT_THROW(surface.getFirstProfilePoint(), InvalidOperationException);
  EXPECT_THROW(RuledSurf(&line, &dot), ArgumentException);
  EXPECT_THROW(RuledSurf::create(&line, nullptr), ArgumentNullException);

  // Files of the first version may hold such a curve; shrinking makes one here.
  GLine const tiny(XYZ(1, 0, 0), XYZ(1, 0.01, 0));
  RuledSurf old(&tiny, &line);
  Trf shrink;
  shrink.scaleLeft(1e-8);
  ASSERT_EQ(old.transform(shrink), ERR_SUCCESS);
  // transform alone leaves the short curve in place; it's the upgrade that replaces it with a
  // point.
  ASSERT_FALSE(old.isPoint(0));
  // Runs the upgraders registered from version 1 on by hand, in the order of the table, without
  // reading a file.
  for (ADDUpgrader const& upgrader : old.getRuntimeClass()->getTable().m_upgraders)
    if (upgrader.m_version >= 1) upgrader.m_upgrade(&old);
  ASSERT_TRUE(old.isPoint(0));
  EXPECT_NEAR(old.getFirstProfilePoint().x, 1e-8, 1e-15);
}

TEST(RuledSurfTest, MeetsLines) {
  GLine const foot(O, XYZ(4, 0, 0)), top(XYZ(0, 4, 0), XYZ(4, 4, 4));  // z = x y / 4
  GArc const arc = makeArc(O, 2, 0, PI), movedArc = makeArc(XYZ(0, 1, 5), 2, 0, PI);
  GArc const quarter = makeArc(O, 4, 0, HALF_PI), smallQuarter = makeArc(XYZ(2, 1, 4), 1, 0, HALF_PI);
  RuledSurf const saddle(&foot, &top), pipe(&arc, &movedArc), tent(&arc, XYZ(1, 1, 5)), chute(&quarter, &smallQuarter);
  GLine const edge1(XYZ(2.1, -1, -2.9), XYZ(-1.4, -0.6, 1.2)), edge2(XYZ(-0.5, 2.4, -2.4), XYZ(-0.7, -2.7, 2.2));
  RuledSurf const twisted(&edge1, &edge2);
  RuledSurf widePipe(pipe), wideTent(tent);
  // The arcs are half circles, so a range of 2 in u makes a full turn and brings in the lower half
  // that the profiles leave out.
  for (RuledSurf* wide : {&widePipe, &wideTent}) wide->setEnvelope(Envelope(UV(-0.5, 0), UV(1.5, 1)));
  struct {
    char const* name;
    RuledSurf const& surface;
    XYZ start, end;
    // Bounded or not refers to the line alone; the surface keeps its bounds in both cases, as the
    // misses beside the saddle and beyond the pipe's profiles show. CSR_WHOLE_A means that the
    // line runs within the surface, and then no points are listed.
    CompareSetResult bounded, unbounded;
    int count, unboundedCount;
  } const cases[] = {
      {"through a saddle", saddle, XYZ(2, 2, 0), XYZ(2, 2, 3), CSR_POINTS, CSR_POINTS, 1, 1},
      {"twice through a saddle", saddle, XYZ(0.5, 3.5, 0.6), XYZ(3.5, 0.5, 0.6), CSR_POINTS, CSR_POINTS, 2, 2},
      {"once within its bounds", saddle, XYZ(0.5, 3.5, 0.6), XYZ(2, 2, 0.6), CSR_POINTS, CSR_POINTS, 1, 2},
      {"beside a saddle", saddle, XYZ(6, 2, 0), XYZ(6, 2, 8), CSR_DISJOINT, CSR_DISJOINT, 0, 0},
      {"along its ruling", saddle, XYZ(2, 1, 0.5), XYZ(2, 3, 1.5), CSR_WHOLE_A, CSR_WHOLE_A, 0, 0},
      {"along its other lines", saddle, XYZ(1, 2, 0.5), XYZ(3, 2, 1.5), CSR_WHOLE_A, CSR_WHOLE_A, 0, 0},
      {"across a pipe", pipe, XYZ(-5, 1.5, 1), XYZ(5, 1.5, 1), CSR_POINTS, CSR_POINTS, 2, 2},
      {"into a pipe", pipe, XYZ(-5, 1.5, 1), XYZ(0, 1.5, 1), CSR_POINTS, CSR_POINTS, 1, 2},
      {"along its ruling", pipe, XYZ(0, 2, 0), XYZ(0, 3, 5), CSR_WHOLE_A, CSR_WHOLE_A, 0, 0},
      {"along its hollow", pipe, O, XYZ(0, 1, 5), CSR_DISJOINT, CSR_DISJOINT, 0, 0},
      {"beyond its profiles", pipe, XYZ(-5, -0.8, 1), XYZ(5, -0.8, 1), CSR_DISJOINT, CSR_DISJOINT, 0, 0},
      {"across a wider pipe", widePipe, XYZ(-5, -0.8, 1), XYZ(5, -0.8, 1), CSR_POINTS, CSR_POINTS, 2, 2},
      {"along a wider tent", wideTent, XYZ(0, -2, 0), XYZ(0.5, -0.5, 2.5), CSR_WHOLE_A, CSR_WHOLE_A, 0, 0},
      {"along a tent", tent, XYZ(0, 2, 0), XYZ(0.5, 1.5, 2.5), CSR_WHOLE_A, CSR_WHOLE_A, 0, 0},
      {"through its top", tent, XYZ(1, 1, 6), XYZ(1, 1, 4), CSR_POINTS, CSR_POINTS, 1, 1},
      {"twice close together", twisted, XYZ(0.376, -0.79, -0.13), XYZ(-0.624, -0.69, -0.43), CSR_POINTS, CSR_POINTS, 2,
       2},
      {"through a chute", chute, XYZ(3, -1, 4), XYZ(3, 3, 2), CSR_POINTS, CSR_POINTS, 2, 2},
  };
  for (auto const& c : cases)
    for (bool const bounded : {true, false}) {
      SCOPED_TRACE(c.name);
      GLine const line(c.start, c.end);
      Arr<double[2]> uvs;
      Arr<double> params;
      Arr<double[3]> pnts;
      // The parameters on the line are asked for in normalized form, which is how they are
      // evaluated below.
      EXPECT_EQ(c.surface.intWithLine(&line, bounded, true, &uvs, &params, &pnts), bounded ? c.bounded : c.unbounded);
      ASSERT_EQ(pnts.size(), bounded ? c.count : c.unboundedCount);
      for (int i = 0; i < pnts.size(); ++i) {
        XYZ onSurface, onLine;
        c.surface.evaluate(uvs[i], onSurface);
        line.evaluate(true, params[i], onLine);
        EXPECT_LT((onSurface - XYZ(pnts[i])).length(), 1e-8);
        EXPECT_LT((onLine - XYZ(pnts[i])).length(), 1e-8);
        double period;
        // On a surface that closes in u, a hit could be given a period away. The one nearest to
        // the middle of the profiles, 0.5, is expected.
        if (c.surface.isParamCyclic(0, &period)) EXPECT_LE(std::fabs(uvs[i][0] - 0.5), period / 2);
      }
    }
}

// A wall along a spline keeps what it found out for the first line, but not beyond a change.
TEST(RuledSurfTest, MeetsLinesWhereItStands) {
  GHermiteSpline const foot(makeArr({O, XYZ(4, 1, 0), XYZ(8, -1, 0), XYZ(12, 0, 0)}), nullptr, nullptr, false);
  Trf raise, move;
  raise.setToTranslation(Z * 3);
  move.setToTranslation(X * 20);
  Owner<GCurve> const top = foot.copy();
  ASSERT_EQ(top->transform(raise), ERR_SUCCESS);
  RuledSurf wall(&foot, top.get());
  // Sends a line across the wall at the given x and at height 1, between the foot at 0 and the top
  // at 3.
  auto const expectHit = [&](double x, bool isHit) {
    GLine const line(XYZ(x, -5, 1), XYZ(x, 5, 1));
    Arr<double[2]> uvs;
    Arr<double[3]> pnts;
    ASSERT_EQ(wall.intWithLine(&line, /*withinBounds=*/true, /*normalized=*/false, &uvs, nullptr, &pnts),
              isHit ? CSR_POINTS : CSR_DISJOINT);
    // Without a hit there is no first entry to read below.
    if (!isHit) return;
    XYZ onWall;
    wall.evaluate(uvs[0], onWall);
    EXPECT_LT((onWall - XYZ(pnts[0])).length(), 1e-8);
  };
  // This first query lets the wall gather its data. Each change that follows is checked with an x
  // whose answer it alters, so data kept from before would show.
  expectHit(6, true);
  expectHit(12.5, false);
  // The spline ends at x = 12. A tenth more in u at both ends takes the wall past 12.5.
  wall.setEnvelope(Envelope(UV(-0.1, 0), UV(1.1, 1)));
  expectHit(12.5, true);
  wall.unsetEnvelope();
  expectHit(12.5, false);
  // The wall now stands between x = 20 and 32, so the old place must be empty and the hit from 6
  // has to turn up at 26.
  ASSERT_EQ(wall.transform(move), ERR_SUCCESS);
  expectHit(6, false);
  expectHit(26, true);
}

// Curves along a side of the domain keep their parameter.
TEST(RuledSurfTest, ProjectsCurvesOnItsBorder) {
  // The piece covers the angles 0.5 to 1.5 of an arc from 0 to 2, hence u = 0.25 to 0.75 on the
  // side v = 0.
  GArc const arc = makeArc(O, 2, 0, 2), piece = makeArc(O, 2, 0.5, 1.5);
  GLine const line(XYZ(5, 0, 4), XYZ(1, 6, 4));
  RuledSurf const surface(&arc, &line);
  XYZ P, Q;
  surface.evaluate(UV(1, 0.75), P);
  surface.evaluate(UV(1, 0.25), Q);
  // Runs against the ruling, from v = 0.75 down to 0.25, and the image must keep that direction.
  GLine const onRuling(P, Q);
  struct {
    GCurve const& curve;
    UV start, end;
    bool isArc;
  } const cases[] = {{piece, UV(0.25, 0), UV(0.75, 0), true}, {onRuling, UV(1, 0.75), UV(1, 0.25), false}};
  for (auto const& c : cases) {
    Arr<double[2]> uvs;
    // Starts as the opposite of what is expected, so the call has to set it.
    bool isArc = !c.isArc;
    Owner<GCurve> image;
    ASSERT_EQ(surface.projectCurve(&c.curve, nullptr, nullptr, TessEpsCntrl(), &uvs, nullptr, &isArc, &image),
              ERR_SUCCESS);
    EXPECT_EQ(isArc, c.isArc);
    EXPECT_LT(vecLength2d(UV(uvs[0]) - c.start), 1e-9);
    EXPECT_LT(vecLength2d(UV(uvs.back()) - c.end), 1e-9);
    // The image is a curve of the same type as the one projected: an arc remains an arc and a line
    // a line.
    EXPECT_EQ(image->curveType(), c.curve.curveType());
  }
}

// The arcs are shorter than their radius, and the envelope is wider than they are.
TEST(RuledSurfTest, BoundsHoldForShortArcsAndWideEnvelopes) {
  GArc const arc = makeArc(O, 9, 0, 0.3), above = makeArc(Z, 9, 0, 0.3);
  RuledSurf surface(&arc, &above);
  // In u this is eight times the length of the arcs, from angle -0.9 to 1.5. Step and bounds must
  // hold there as well, not only between 0 and 1.
  surface.setEnvelope(Envelope(UV(-3, 0), UV(5, 1)));
  double const tol = 1e-3;
  double steps[2], bounds[2];
  ASSERT_EQ(surface.getMeshStep(tol, TWO_PI, false, false, steps), ERR_SUCCESS);
  // The exact lengths are the same at each u: 9 * 0.3 = 2.7 for the first derivative and 9 * 0.3 *
  // 0.3 = 0.81 for the second.
  for (int const order : {1, 2})
    ASSERT_EQ(surface.getIsoLineDerivBound(1, 0.5, order, &bounds[order - 1]), ERR_SUCCESS);
  for (double const u : {-3.0, 0.2, 4.0}) {
    XYZ start, middle, end;
    double D1[2][3], D2[2][2][3];
    surface.evaluate(UV(u, 0.5), start, D1, D2);
    surface.evaluate(UV(u + steps[0] / 2, 0.5), middle);
    surface.evaluate(UV(u + steps[0], 0.5), end);
    // Compares the surface with the middle of the chord over one step, allowing one percent above
    // the tolerance.
    EXPECT_LT((middle - (start + end) * 0.5).length(), 1.01 * tol);
    EXPECT_LE(vecLength(D1[0]), bounds[0] + 1e-9);
    EXPECT_LE(vecLength(D2[0][0]), bounds[1] + 1e-9);
  }
}

// Between the middles of chords along a profile and the surface.
static double measureSag(RuledSurf const& surface, double step) {
  double sag = 0;
  // The chords start at fixed places and overlap when the step is longer than 0.01, so a short
  // bend is met wherever it falls. The last ones reach beyond u = 1.
  for (int i = 0; i < 100; ++i) {
    double const u = i * 0.01;
    XYZ start, middle, end;
    surface.evaluate(UV(u, 0), start);
    surface.evaluate(UV(u + step / 2, 0), middle);
    surface.evaluate(UV(u + step, 0), end);
    // The distance to the middle of the chord is never less than that to the chord itself, so this
    // is the stricter measure.
    sag = std::max(sag, (middle - (start + end) * 0.5).length());
  }
  return sag;
}

// A parabola whose speed doubles within a tiny span, as where fitted splines pass a knot.
TEST(RuledSurfTest, SpeedsMayChangeAtOnce) {
  // Between 0.5 and 0.50001 the speed goes from 2 to 4, a second derivative of about 2 / 1e-5 =
  // 2e5. The path itself hardly bends there, as the points stay on y = x^2 / 4 and the tangents
  // follow it.
  double const places[][3] = {{0, 0, 2}, {0.5, 1, 2}, {0.50001, 1.00003, 4}, {1, 2.99999, 4}};  // parameter, x, speed
  Arr<XYZ> pnts, above, tangents;
  Arr<double> params;
  for (auto const& [param, x, speed] : places) {
    params.append(param);
    pnts.append(XYZ(x, x * x / 4, 0));
    above.append(XYZ(x, x * x / 4, 1));
    tangents.append(XYZ(speed, speed * x / 2, 0));
  }
  GHermiteSpline const curve(pnts, tangents, params, false), copy(above, tangents, params, false);
  RuledSurf const surface(&curve, &copy);
  double const tol = 1e-3;
  double steps[2];
  ASSERT_EQ(surface.getMeshStep(tol, TWO_PI, false, false, steps), ERR_SUCCESS);
  EXPECT_GT(steps[0], 1e-3);  // 1e-4 would heed the second derivative alone
  EXPECT_LT(measureSag(surface, steps[0]), tol);
}

// A closed curve from its seam on, a period later: rounding takes its knots into the spans beside them there. It goes around
// half of its loop in a short span.
TEST(RuledSurfTest, StepsHoldInASecondLap) {
  Arr<XYZ> pnts, above, tangents;
  // First and last point coincide and have the same tangent (0, 1, 0), so the loop closes
  // smoothly.
  for (XYZ const& pnt : {O, XYZ(1, 1, 0), XYZ(1, -1, 0), O}) {
    pnts.append(pnt);
    above.append(pnt + Z);
    tangents.append(XYZ(pnt.y, 1 - 2 * pnt.x, 0));
  }
  Arr<double> params;
  // The period is 2, and the way from (1, 1) to (1, -1) takes only 0.05 of it. A step fitted to
  // the long spans would cut this part short.
  for (double const param : {0.0, 0.55, 0.6, 2.0}) params.append(param);
  GHermiteSpline curve(pnts, tangents, params, true), copy(above, tangents, params, true);
  // Moves both profiles into the second lap, so that u = 0 falls on parameter 2 and the short span
  // on 2.55 to 2.6.
  for (GCurve* const profile : {&curve, &copy}) profile->boundCurve(2, 4);
  RuledSurf const surface(&curve, &copy);
  double const tol = 1e-3;
  double steps[2];
  ASSERT_EQ(surface.getMeshStep(tol, TWO_PI, false, false, steps), ERR_SUCCESS);
  EXPECT_LT(measureSag(surface, steps[0]), tol);
}

// The rulings are parallel, the profiles aren't.
TEST(RuledSurfTest, BoundsHoldBeyondATrapezoid) {
  GLine const line(O, XYZ(4, 0, 0)), slanting(XYZ(0, 1, 0), XYZ(4, 3, 0));
  RuledSurf const surface(&line, &slanting);
  double bound, D1[2][3];
  ASSERT_EQ(surface.getIsoLineDerivBound(1, -1, 1, &bound), ERR_SUCCESS);
  // At v = -1 the derivative is 2 * (4, 0, 0) - (4, 2, 0) = (4, -2, 0), about 4.47 long. The
  // nearer profile has just 4, so a bound taken from it would be too small.
  surface.evaluate(UV(0.5, -1), nullptr, D1);
  EXPECT_LE(vecLength(D1[0]), bound + 1e-9);
}

TEST(RuledSurfTest, KeptRulingsServeCoarserRequests) {
  GHermiteSpline const curve1 = getWave(O, 0.5), curve2 = getWave(XYZ(0, 4, 1), -0.8);
  RuledSurf const surface(&curve1, &curve2);
  int numU = 0, numV = 0, again = 0;
  ASSERT_TRUE(surface.initTessGrid(1e-3, false, &numU, &numV));
  // The coarser request comes second and is answered with the rulings already kept, so the count
  // stays the same.
  ASSERT_TRUE(surface.initTessGrid(4e-3, false, &again, &numV));
  EXPECT_EQ(again, numU);
  for (int const i : {0, numU / 3, numU - 1}) {
    XYZ onGrid, expected;
    ASSERT_EQ(surface.getTessGridPnt(i, 0.3, onGrid), ERR_SUCCESS);
    // The kept rulings are spread evenly over u with one at each end, so ruling i stands at i /
    // (numU - 1).
    surface.evaluate(UV(double(i) / (numU - 1), 0.3), expected);
    EXPECT_LT((onGrid - expected).length(), 1e-9);
  }
  double steps[2], fromGrid[2];
  ASSERT_EQ(surface.getMeshStep(4e-3, TWO_PI, false, false, steps), ERR_SUCCESS);
  ASSERT_EQ(surface.getMeshStep(4e-3, TWO_PI, true, false, fromGrid), ERR_SUCCESS);
  EXPECT_LE(fromGrid[0], steps[0]);
  EXPECT_GT(fromGrid[0], 1.5 / numU);  // but uses the coarser tolerance

  // The rulings cover u from 0 to 1. A domain up to 1.5 isn't served by them, nor is a tolerance
  // finer than the 1e-3 they were made for.
  double const inside[2][2] = {{0, 0}, {1, 1}}, beyond[2][2] = {{0, 0}, {1.5, 1}};
  EXPECT_TRUE(surface.tessGridIsOk(1e-3, inside, false));
  EXPECT_FALSE(surface.tessGridIsOk(1e-3, beyond, false));
  EXPECT_FALSE(surface.tessGridIsOk(5e-4, nullptr, false));
  surface.releaseTessGrid();
  EXPECT_FALSE(surface.tessGridIsOk(1e-3, nullptr, false));
}

TEST(RuledSurfTest, ItsKindIsThatOfItsPresentSize) {
  GLine const line(O, XYZ(4, 0, 0));
  GArc const arc = makeArc(XYZ(2, 5, 1e-4), 2, 0.5, 2.5);
  RuledSurf surface(&line, &arc);
  // Asking here gives the surface the chance to remember its kind, which the transformation must
  // then make it forget.
  ASSERT_EQ(surface.getGeomType(), RuledSurf::RuledSurfOther);
  Trf shrink;
  // The arc lies 1e-4 above the line, enough to count as out of plane. Shrunk to 1e-10 it no
  // longer does, and the surface becomes a plane.
  shrink.scaleLeft(1e-6);
  ASSERT_EQ(surface.transform(shrink), ERR_SUCCESS);
  EXPECT_EQ(surface.getGeomType(), RuledSurf::RuledSurfPlane);
}

// A surface keeps the rulings from which projections start; its copies begin without.
TEST(RuledSurfTest, ProjectionsAreThoseOfItsPresentShape) {
  double const range[2] = {0, 5};
  GEllipse const bottom(O, 5, 2, X, Y, range), top(Z * 3, 5, 2, X, Y, range);
  RuledSurf surface(&bottom, &top);
  // Compares for exact equality with a fresh copy. Both must start from the same rulings to end on
  // the very same numbers, so rulings left over from an earlier shape would give themselves away.
  auto const expectLikeCopy = [&surface] {
    UV found, expected;
    ASSERT_EQ(surface.projectPntToSurf(XYZ(3, 1, 2), found), ERR_SUCCESS);
    ASSERT_EQ(surface.copyRuledSurf()->projectPntToSurf(XYZ(3, 1, 2), expected), ERR_SUCCESS);
    EXPECT_EQ(found.u, expected.u);
    EXPECT_EQ(found.v, expected.v);
  };
  expectLikeCopy();
  // Half a turn about z puts another part of the ellipses near the point, so old starting places
  // would mislead.
  ASSERT_EQ(surface.transform(Trf(-X, -Y, Z, O)), ERR_SUCCESS);
  expectLikeCopy();
  // Widens the domain in u below 0 and in v down to -3, which also has to renew the kept rulings.
  surface.updateEnvelopeForEnv(Envelope(UV(-0.2, -3), UV(1, 1)));
  expectLikeCopy();
}

TEST(RuledSurfTest, AnApexHasNoUniqueParameters) {
  GArc const arc = makeArc(O, 2, 0, 2);
  XYZ const apex(1, 1, 5);
  RuledSurf const surface(&arc, apex);
  double uv[2], dist;
  // The status is singular because each u fits, but v and the distance are filled in and valid all
  // the same.
  EXPECT_EQ(surface.projectPntToSurf(apex, uv, &dist), ERR_SINGULAR);
  EXPECT_EQ(uv[1], 1);
  EXPECT_LT(dist, 1e-9);
  // Its normal is the limit along the ruling.
  XYZ atApex, before;
  // At v = 1 the derivative along u vanishes, so the normal can't come from the cross product
  // there. On a ruling of a cone it has one direction throughout, which is why v = 0.5 serves for
  // comparison.
  surface.evaluate(UV(0.3, 1), nullptr, nullptr, nullptr, atApex);
  surface.evaluate(UV(0.3, 0.5), nullptr, nullptr, nullptr, before);
  EXPECT_LT((atApex - before).length(), 1e-9);
  Arr<UV> pnts;
  bool found = false;
  EXPECT_EQ(surface.findSingularities(&found, &pnts), ERR_SUCCESS);
  // The whole side v = 1 is one point in space and is reported once, not for each u.
  ASSERT_EQ(pnts.size(), 1);
  EXPECT_EQ(pnts[0].v, 1);
}

}
