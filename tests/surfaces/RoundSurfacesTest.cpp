// What is particular to cylinders and cones.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

// Checks cylinders and cones by going there and back: a point, curve or offset comes from one
// method and is compared with what evaluate gives at the returned parameters. Tests use the plain
// frame declared here or an oblique one, where mixed-up axes would show. The cone tests add the
// apex, where the angle loses its meaning, and the side with negative v. The last two tests work
// through the Surface base class, the final one over the list from getSurfaceKinds. Beyond these
// constants the tests share no state.
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

TEST(CylSurfTest, ProjectsPoints) {
  CylSurf cyl(X, Y, Z, O, 2);
  double uv[2], dist;
  // The point is 5 away from the axis, which less the radius 2 gives the distance 3. Its angle is
  // atan2(4, 3) = 0.927 and v is its height, 5.
  ASSERT_EQ(cyl.projectPntToSurf(XYZ(3, 4, 5), uv, &dist), ERR_SUCCESS);
  EXPECT_DOUBLE_EQ(uv[0], 0.9272952180016122);
  EXPECT_DOUBLE_EQ(uv[1], 5);
  EXPECT_DOUBLE_EQ(dist, 3);
  // On the axis all angles are equally near, so the result is an error code, yet v is still
  // written and may be used.
  EXPECT_EQ(cyl.projectPntToSurf(XYZ(0, 0, 5), uv, &dist), ERR_SINGULAR);
  EXPECT_EQ(uv[1], 5);

  // The angle comes from the turn about the envelope's middle.
  cyl.setEnvelope(Envelope(UV(10, 0), UV(12, 1)));
  // The envelope's middle is u = 11, so the angle is sought within half a turn of it, from 7.86 to
  // 14.14, and 0.5 + 4 pi = 13.07 fits. That is beyond the envelope's end at 12: the envelope
  // picks the turn but doesn't clamp the result.
  ASSERT_EQ(cyl.projectPntToSurf(XYZ(std::cos(0.5), std::sin(0.5), 0), uv), ERR_SUCCESS);
  EXPECT_NEAR(uv[0], 0.5 + 2 * TWO_PI, 1e-12);
}

TEST(CylSurfTest, RadiusOfACallerNeverEndsTheProcess) {
  DbgReportCapture reports;
  // Raw pointers select another constructor than XYZ values do. With them a negative radius is
  // reported as a failed assertion and becomes 0, whereas the constructor for XYZ values throws.
  double const *x = X, *y = Y, *z = Z, *origin = O;
  EXPECT_EQ(CylSurf(x, y, z, origin, -5.0).getRadius(), 0);
  EXPECT_EQ(reports.count("Assertion failed"), 1);
  EXPECT_THROW(CylSurf(X, Y, Z, O, -5.0), ArgumentOutOfRangeException);
}

TEST(CylSurfTest, SlantedParameterLinesAreHelices) {
  for (bool const leftHanded : {false, true}) {
    Frame const f = getObliqueFrame(leftHanded);
    CylSurf const cyl(f.m_x, f.m_y, f.m_z, f.m_origin, 2);
    // u + 2 v - 3 = 0, once downwards in u.
    for (auto const& [s0, s1] : {std::pair(1.0, 4.0), std::pair(4.0, 1.0)}) {
      Owner<GCurve> curve;
      // The running parameter is u and v follows as (3 - u) / 2. From u = 1 to 4, v falls from 1
      // to -0.5; the swapped pair has to give the same helix run through the other way.
      ASSERT_EQ(cyl.createLinearParametricCurve(0, s0, s1, 1, 2, -3, &curve), ERR_SUCCESS);
      EXPECT_EQ(curve->curveType(), 6);
      for (double const s : {0.0, 0.3, 1.0}) {
        double const u = s0 + s * (s1 - s0);
        XYZ onCurve, onSurface;
        // With true, s is a share of the curve's range: s = 0.3 means u = 1.9 on the way up and u
        // = 3.1 on the way down.
        curve->evaluate(true, s, onCurve);
        cyl.evaluate(UV(u, (3 - u) / 2), onSurface);
        EXPECT_LT((onCurve - onSurface).length(), 1e-9);
      }
    }
  }
}

TEST(CylSurfTest, RingsProjectAllRoundUnlessTheyStandBeside) {
  CylSurf const cyl(X, Y, Z, O, 2);
  double const turn[2] = {0, TWO_PI};
  // The first ring encloses the axis, as its centre is 0.5 away and its radius is 1, so its
  // nearest points go round once. The second spans x = 4 to 6: its angle swings between -asin(1/5)
  // and asin(1/5), about 0.2 each way, and would cover the same piece of the cylinder twice.
  GArc const around(XYZ(0.5, 0, 1), 1, X, Y, turn), beside(XYZ(5, 0, 1), 1, X, Y, turn);
  Arr<double[2]> uvs;
  bool isArc = false;
  Owner<GCurve> curve;
  ASSERT_EQ(cyl.projectCurve(&around, nullptr, nullptr, TessEpsCntrl(), &uvs, nullptr, &isArc, &curve), ERR_SUCCESS);
  EXPECT_TRUE(isArc);
  // The angles have to run on past the seam; wrapped into one turn, the last and the first would
  // be equal. The length is 4 pi because the image has the cylinder's radius 2, not the ring's.
  EXPECT_NEAR(uvs.back()[0] - uvs[0][0], TWO_PI, 1e-9);
  EXPECT_NEAR(curve->approxLength(), 2 * TWO_PI, 1e-4);
  EXPECT_EQ(cyl.projectCurve(&beside, nullptr, nullptr, TessEpsCntrl(), &uvs, nullptr, &isArc, &curve), ERR_FAILURE);
}

TEST(ConeSurfTest, PointsBelowTheApexProjectBack) {
  ConeSurf const cone(X, Y, Z, O, 0.5);
  XYZ P;
  cone.evaluate(UV(1, -2), P);
  double uv[2], dist;
  DbgReportCapture reports;
  ASSERT_EQ(cone.projectPntToSurf(P, uv, &dist), ERR_SUCCESS);
  // A point with negative v is still projected, but the call leaves one report. The capture has to
  // exist before the call to count it.
  EXPECT_EQ(reports.count("v < 0 side"), 1);
  EXPECT_NEAR(dist, 0, 1e-12);
  EXPECT_NEAR(uv[1], -2, 1e-12);
  // The angle may come back on another turn, so it is brought into a single turn before the
  // comparison.
  EXPECT_NEAR(putInRange(uv[0], 1, TWO_PI), 1, 1e-12);
}

TEST(ConeSurfTest, CirclesHaveTheParameterUOnBothNappes) {
  for (double const halfAngle : {0.5, -0.5})
    for (double const v : {2.0, -2.0}) {
      ConeSurf const cone(X, Y, Z, O, halfAngle);
      Owner<GCurve> circle;
      ASSERT_EQ(cone.createIsoparametricCurve(0, 1, 2, v, &circle), ERR_SUCCESS);
      XYZ onCircle, onCone;
      // The circle's own parameter must be the cone's u, not an angle counted from the start of
      // the arc at u = 1. For negative v a ruling has crossed the axis, so a circle built on the
      // axes for positive v would be half a turn off.
      circle->evaluate(false, 1.3, onCircle);
      cone.evaluate(UV(1.3, v), onCone);
      EXPECT_LT((onCircle - onCone).length(), 1e-12);
      // Preset to the opposite of what is expected, so the check shows that the flag is written
      // even when ERR_SINGULAR is returned.
      bool hasApex = halfAngle < 0;
      EXPECT_EQ(cone.findSingularities(&hasApex), halfAngle > 0 ? ERR_SUCCESS : ERR_SINGULAR);
      EXPECT_EQ(hasApex, halfAngle > 0);
    }
}

TEST(ConeSurfTest, MeetsLines) {
  double const halfAngle = PI / 4;
  ConeSurf const cone(X, Y, Z, O, halfAngle), slim(X, Y, Z, O, 1e-3);
  // The half angle of 45 degrees makes the radius equal to the height. "Across" at height 2 gives
  // x = -2 and 2. "Parallel to a ruling" leaves t * t + 1 = (3 + t) * (3 + t), whose square terms
  // cancel, so t = -4/3 is the one meeting. "A hair deep" has its roots about 0.0005 on either
  // side of x = 0, so the two points must not be merged into a touching one.
  struct {
    char const* name;
    ConeSurf const* cone;
    XYZ pnt, dir;
    CompareSetResult result;
    int count;
  } const cases[] = {{"along a ruling", &cone, XYZ(1, 0, 1), XYZ(1, 0, 1), CSR_WHOLE_A, 0},
                     {"along a ruling, towards the apex", &cone, XYZ(1, 0, 1), XYZ(-1, 0, -1), CSR_WHOLE_A, 0},
                     {"along the axis of a slim cone", &slim, O, Z, CSR_POINTS, 1},
                     {"across", &cone, XYZ(0, 0, 2), X, CSR_POINTS, 2},
                     {"parallel to a ruling", &cone, XYZ(0, 1, 3), XYZ(1, 0, 1), CSR_POINTS, 1},
                     {"across the other nappe", &cone, XYZ(0, 0, -2), X, CSR_DISJOINT, 0},
                     {"through the apex", &cone, O, XYZ(1, 0, 0.2), CSR_POINTS, 1},
                     {"touching", &cone, XYZ(3, 1, 1), X, CSR_POINTS, 1},
                     {"a hair deep", &cone, XYZ(3, 1 - 1.3e-7, 1), X, CSR_POINTS, 2},
                     {"a hair beside", &cone, XYZ(3, 1 + 7e-8, 1), X, CSR_DISJOINT, 0}};
  for (auto const& c : cases) {
    GLine const line(false, c.pnt, c.dir);
    Arr<double[3]> pnts;
    Arr<double> params;
    // A line that lies wholly on the cone gives CSR_WHOLE_A and no points. Only the side with v >=
    // 0 counts, which is why the line at height -2 is disjoint.
    EXPECT_EQ(intConeSurfWithLine(c.cone, &line, false, false, nullptr, &params, &pnts), c.result) << c.name;
    EXPECT_EQ(pnts.size(), c.count) << c.name;
    for (int i = 0; i < pnts.size(); ++i) {
      XYZ P;
      line.evaluate(false, params[i], P);
      EXPECT_LT((P - XYZ(pnts[i])).length(), 1e-12) << c.name;
    }
  }
}

TEST(ConeSurfTest, PlanesThroughTheApexCutItAlongRulings) {
  Frame const f = getObliqueFrame(false);
  // The normal's share along the axis is 0.2 / 0.877 = 0.228, so the plane leans 0.23 from the
  // axis. That is less than the half angle 0.6, so it cuts the cone in two rulings instead of
  // touching just the apex.
  Plane const plane(f.m_x * 0.3 - f.m_y * 0.8 + f.m_z * 0.2, f.m_origin);
  for (double const halfAngle : {0.6, -0.6}) {
    ConeSurf const cone(f.m_x, f.m_y, f.m_z, f.m_origin, halfAngle);
    Arr<EdgePntVec> vecs;
    ASSERT_EQ(cone.intersectTangentConeWithPlane(UV(0, 0), &plane, &vecs), ERR_SUCCESS);
    ASSERT_EQ(vecs.size(), 2);
    for (int i = 0; i < 2; ++i) {
      XYZ ruling, onPlane;
      // Index 0 holds the place and direction in the cone's parameters, index 1 those in the
      // plane's. Both must give the same vector in space, in length as well as in direction.
      EXPECT_EQ(cone.evaluateVec(vecs[i].m_pnt[0], vecs[i].m_dir[0], ruling), ERR_SUCCESS);
      EXPECT_EQ(plane.evaluateVec(vecs[i].m_pnt[1], vecs[i].m_dir[1], onPlane), ERR_SUCCESS);
      EXPECT_LT((ruling - onPlane).length(), 1e-9) << halfAngle;
    }
  }
}

// At the apex there is no tangent plane, only the ruling to follow.
TEST(ConeSurfTest, SilhouettesLeaveTheApexAlongRulings) {
  ConeSurf const cone(X, Y, Z, O, 0.5);
  UV uvDir;
  double curvature = 1;
  // At u = pi / 2 the normals along the ruling have no part in X, so seen along X this ruling is
  // the silhouette. Following it changes v alone, hence the direction (0, 1).
  ASSERT_EQ(cone.findSilhouetteDir(X, UV(HALF_PI, 0), uvDir, &curvature), ERR_SUCCESS);
  EXPECT_TRUE(uvDir == UV(0, 1));
}

TEST(ConeSurfTest, CoaxialArcsProjectToArcsOfTheCone) {
  Frame const f = getObliqueFrame(false);
  double const range[2] = {0.5, 2};
  // For the half angle 0.6 the image along the axis keeps the radius 2 and lies at height 2 /
  // tan(0.6) = 2.92. The nearest points form another circle, of radius about 2.97 at height 4.34.
  GArc const arc(f.m_origin + f.m_z * 5, 2, f.m_x, f.m_y, range);
  for (double const halfAngle : {0.6, -0.6})
    for (bool const alongAxis : {false, true}) {
      SCOPED_TRACE(testing::Message() << halfAngle << alongAxis);
      ConeSurf const cone(f.m_x, f.m_y, f.m_z, f.m_origin, halfAngle);
      Arr<double[2]> uvs;
      Arr<double> params;
      bool isArc = false;
      Owner<GCurve> curve;
      ASSERT_EQ(cone.projectCurve(&arc, nullptr, alongAxis ? &f.m_z.x : nullptr, TessEpsCntrl(), &uvs, &params, &isArc,
                                  &curve),
                ERR_SUCCESS);
      EXPECT_TRUE(isArc);
      ASSERT_TRUE(curve && curve->curveType() == GCT_ARC);
      ASSERT_GT(uvs.size(), 2);
      for (int i = 0; i < uvs.size(); ++i) {
        XYZ onArc, onCurve, onCone, normal;
        arc.evaluate(false, params[i], onArc);
        // The image takes over the arc's parameters, so one value is used on both curves.
        curve->evaluate(false, params[i], onCurve);
        cone.evaluate(uvs[i], onCone, nullptr, nullptr, normal);
        EXPECT_LT((onCurve - onCone).length(), 1e-9);
        EXPECT_TRUE(vecsAreParallel(onCone - onArc, alongAxis ? f.m_z : normal));
      }
    }
}

// Seen along the direction, a line and its image cover each other; from the apex the image is a ruling.
TEST(ConeSurfTest, LinesProjectAlongADirection) {
  ConeSurf cone(X, Y, Z, O, 0.5);
  XYZ const dir(0, 1, 0);
  struct {
    char const* name;
    GLine line;
    bool isRuling;
  } const cases[] = {{"from the apex", GLine(O, XYZ(0.5, 0, 4)), true},
                     {"towards the apex", GLine(XYZ(0.5, 0, 4), O), true},
                     {"past the apex", GLine(XYZ(-1, 0, 4), XYZ(1, 0.2, 5)), false}};
  // Along Y a line meets the cone once in front and once behind. The envelope's half turn decides
  // which image is returned: y >= 0 from u = 0, y <= 0 from u = pi.
  for (double const startU : {0.0, PI})  // of the half that the image lies on
    for (auto const& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << ", u from " << startU);
      cone.setEnvelope(Envelope(UV(startU, 0), UV(startU + PI, 20)));
      Arr<double[2]> uvs;
      Arr<double> params;
      Owner<GCurve> curve;
      ASSERT_EQ(cone.projectCurve(&c.line, nullptr, dir, TessEpsCntrl(), &uvs, &params, nullptr, &curve), ERR_SUCCESS);
      ASSERT_GE(uvs.size(), 2);
      for (int i = 0; i < uvs.size(); ++i) {
        XYZ onLine, onCone;
        c.line.evaluate(false, params[i], onLine);
        cone.evaluate(uvs[i], onCone);
        EXPECT_LT(linePntDist(onCone, onLine, dir), 1e-6);
        EXPECT_GE(startU == 0 ? onCone.y : -onCone.y, -1e-9);
        // Points on a line from the apex scale together with their images, so the angle is
        // constant. It has to hold at the apex too, where the point itself gives no angle.
        if (c.isRuling) EXPECT_NEAR(uvs[i][0], uvs[0][0], 1e-9);
      }
      for (int end : {0, 1}) EXPECT_NEAR(params[end ? params.size() - 1 : 0], c.line.getEndParam(end), 1e-6);
      // All of the curve lies on the cone, not only its ends.
      for (double const t : {0.0, 0.05, 0.4, 0.95}) {
        XYZ onCurve;
        UV uv;
        double dist = 0;
        curve->evaluate(true, t, onCurve);
        Err const err = cone.projectPntToSurf(onCurve, uv, &dist);
        // At the apex the projection reports a singular place, but the distance is still usable.
        EXPECT_TRUE(!err || err == ERR_SINGULAR);
        EXPECT_LT(dist, TessEpsCntrl().getTessTol());
      }
    }
}

TEST(ConeSurfTest, ImagesRunOnAcrossTheSeam) {
  ConeSurf const cone(X, Y, Z, O, 0.5);
  // The line passes behind the axis at y = 0, where an angle from atan2 jumps by a whole turn.
  // Steps below 1 rule out such a jump of 6.28.
  GLine const line(XYZ(-1, -1, 2), XYZ(-1, 1, 3));
  for (double const* dir : {static_cast<double const*>(nullptr), static_cast<double const*>(X)}) {
    Arr<double[2]> uvs;
    ASSERT_EQ(cone.projectCurve(&line, nullptr, dir, TessEpsCntrl(), &uvs, nullptr, nullptr, nullptr), ERR_SUCCESS);
    for (int i = 1; i < uvs.size(); ++i) EXPECT_LT(std::abs(uvs[i][0] - uvs[i - 1][0]), 1);
  }
}

TEST(RoundSurfacesTest, HollowSidesAreConcave) {
  CylSurf const outward(X, Y, Z, O, 2);
  ConeSurf const cone(X, Y, Z, O, 0.5);
  for (Surface const* model : {static_cast<Surface const*>(&outward), static_cast<Surface const*>(&cone)})
    for (bool const inward : {false, true})
      for (bool const flip : {false, true}) {
        Owner<Surface> const surface = model->copySurface();
        // The range of v from 1 to 3 keeps the cone's piece on one side of the apex and clear of
        // it.
        surface->setEnvelope(Envelope(UV(0, 1), UV(2, 3)));
        if (inward) surface->reverseOrientation();
        // Starts as the wrong answer, so a call that doesn't write it fails. Reversing the surface
        // and flipping the side cancel each other, so exactly one of the two makes the outside
        // hollow.
        bool concave = flip == inward;
        ASSERT_EQ(surface->mayHaveConcavities(flip, &concave), ERR_SUCCESS);
        EXPECT_EQ(concave, inward != flip);
      }
}

// Every offset lies at its distance along the normal, at the mapped parameters.
TEST(RoundSurfacesTest, OffsetsKeepTheirDistance) {
  for (SurfaceKind const& kind : getSurfaceKinds())
    for (bool const bounded : {false, true}) {
      Owner<Surface> const surface = kind.make();
      if (bounded) surface->setEnvelope(Envelope(kind.lo, kind.hi));
      // The curvature of a grid of nodes jumps, so that offsets farther away have kinks and can't be fitted.
      double const distance = surface->surfaceType() == SURF_TYPE_HERMITESURF ? 0.1 : 0.25;
      Err err = ERR_FAILURE;
      bool flag = false;
      TrfUV map;
      Owner<Surface> const moved = surface->offset(distance, nullptr, &err, &flag, &map);
      ASSERT_TRUE(moved && !err) << kind.name;
      // Surfaces are fitted less closely than curves.
      SurfaceType const type = moved->surfaceType();
      bool const hasFittedCurves = type == SURF_TYPE_RULEDSURF || kind.name.starts_with("RevolvedSpline");
      // The tolerance follows the type of the result, not of the source: fitted grids get the
      // widest, fitted curves the middle one, and the others must match to 1e-9.
      double const tol = type == SURF_TYPE_HERMITESURF ? 20 * TessDefaults::VertexEps
                         : hasFittedCurves             ? TessDefaults::VertexEps
                                                       : 1e-9;
      EXPECT_EQ(moved->isEnvelopeSet(), bounded) << kind.name;
      for (double const s : {0.1, 0.5, 0.9}) {
        UV const uv(kind.lo[0] + s * (kind.hi[0] - kind.lo[0]), kind.lo[1] + s * (kind.hi[1] - kind.lo[1]));
        UV mapped = uv;
        // The offset may have other parameters than its source, so uv is kept for the source and
        // the transformed copy goes to the offset.
        EXPECT_EQ(map.transformPoint(mapped), ERR_SUCCESS);
        XYZ P, N, Q;
        surface->evaluate(uv, P, nullptr, nullptr, N);
        moved->evaluate(mapped, Q);
        EXPECT_LT((P + N * distance - Q).length(), tol) << kind.name;
      }
    }
}

}
