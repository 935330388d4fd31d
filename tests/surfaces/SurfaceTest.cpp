// What the base class answers for a surface that has no closed forms.
#include "surfaces/Surface.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/WavySurface.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

// Exercises what Surface provides by itself: the cached tessellation grid, Newton projection,
// isolines, tracing of parameter curves and range checks. WavySurface serves as the main subject
// since its evaluation has a simple formula; planes, a cylinder and a sphere add unbounded, cyclic
// and singular cases. Curves are judged by sampling them and measuring against the surface, with
// the vertex tolerance as the usual limit. The last test writes an envelope in an older layout and
// reads it back with the present Plane class.
double const VERTEX_EPS = TessEpsCntrl().getVertexEps(), TESS_TOL = TessEpsCntrl().getTessTol();
XYZ const DOWN(0, 0, -1);

XYZ pointOn(Surface const& surface, UV const& uv) {
  XYZ P;
  surface.evaluate(uv, P);
  return P;
}
XYZ normalAt(Surface const& surface, UV const& uv) {
  XYZ N;
  surface.evaluate(uv, nullptr, nullptr, nullptr, N);
  return N;
}

TEST(SurfaceTessGridTest, ServesCoarserRequestsAndIsRebuiltForOthers) {
  WavySurface const surface;
  int nu = 0, nv = 0;
  ASSERT_TRUE(surface.initTessGrid(0.01, false, &nu, &nv));
  // WavySurface asks for steps of 2 * sqrt(0.01) = 0.2 and its parameters span 6. The result
  // counts nodes, so the last valid index is nu - 1.
  EXPECT_EQ(nu, 30);  // 6 / 0.2
  double const ends[2] = {-3, 3};
  double corner[3];
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) {
      ASSERT_EQ(surface.getTessGridPnt(i * (nu - 1), j * (nv - 1), corner), ERR_SUCCESS);
      EXPECT_LT((XYZ(corner) - pointOn(surface, UV(ends[i], ends[j]))).length(), 1e-12);
    }
  DbgReportCapture reports;
  EXPECT_EQ(surface.getTessGridPnt(0, nv, corner), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid index"), 1);

  struct {
    char const* name;
    double tol;
    bool flag;
    int expected;
  } const requests[] = {{"coarser", 0.04, false, 30}, {"finer", 0.0025, false, 60}, {"other flag", 0.04, true, 16}};
  // The order of the requests matters, as each one meets the grid left by the one before.
  // Tolerance 0.04 would need only steps of 0.4, yet the grid of 30 is kept; 0.0025 needs steps of
  // 0.1, hence 60. A different flag forces a new grid even though the present one is finer.
  for (auto const& r : requests) {
    ASSERT_TRUE(surface.initTessGrid(r.tol, r.flag, &nu, &nv)) << r.name;
    EXPECT_EQ(nu, r.expected) << r.name;
  }
  EXPECT_FALSE(Plane().initTessGrid(0.01, false, &nu, &nv));
}

TEST(SurfaceProjectionTest, NewtonFindsTheFoot) {
  WavySurface const surface;
  UV const foot(0.7, -0.4);
  // The surface bends nowhere more sharply than with a radius of 2, so at a height of 0.8 the foot
  // is still a proper minimum.
  XYZ const pnt = pointOn(surface, foot) + normalAt(surface, foot) * 0.8;
  UV uv(0.9, -0.1);
  double dist = 0;
  // The same uv is passed as start and as result, so the start must be read before the result is
  // written.
  ASSERT_EQ(surface.projectPntToSurfByNewton(pnt, uv, uv, &dist), ERR_SUCCESS);
  EXPECT_LT(vecDist2d(uv, foot), 1e-9);
  EXPECT_NEAR(dist, 0.8, 1e-9);
}

// Makes the Newton projection of Surface callable from the test and keeps the constructors of
// SurfRev.
struct OpenSphere : SurfRev {
  using Surface::projectPntToSurfByNewton;
  using SurfRev::SurfRev;
};

TEST(SurfaceProjectionTest, PolesAnswerWithAFreeCoordinate) {
  double const range[2] = {-HALF_PI, HALF_PI};
  GArc const profile(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 0, 1), range);
  OpenSphere sphere(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0), &profile);
  sphere.setEnvelope(Envelope(UV(0, 0), UV(1, HALF_PI)));
  UV uv;
  double dist = 0;
  // Every u gives the same point at the pole, hence the error, but the outputs are filled all the
  // same. The start u = 2 lies outside the envelope and ends at its border 1, and the distance is
  // 3 - 2 = 1.
  EXPECT_EQ(sphere.projectPntToSurfByNewton(XYZ(0, 0, 3), UV(2, 1.4), uv, &dist), ERR_SINGULAR);
  EXPECT_NEAR(uv.u, 1, 1e-9);
  EXPECT_NEAR(uv.v, HALF_PI, 1e-9);
  EXPECT_NEAR(dist, 1, 1e-9);

  // At u = 0 the profile leaves the pole towards -x.
  struct {
    XYZ vec;
    Err err;
    double along;
  } const cases[] = {
      {XYZ(-3, 0, 0), ERR_SUCCESS, 1.5}, {XYZ(-3, 0.001, 0), ERR_SUCCESS, 1.5}, {XYZ(-3, 0.01, 0), ERR_SINGULAR, 0}};
  // The derivative by u vanishes at the pole, so only v can carry the vector. The derivative by v
  // has length 2, which turns -3 along x into 3 / 2 = 1.5. A sideways part of 0.001 is tolerated;
  // 0.01 isn't, and the result is then zero.
  for (auto const& c : cases) {
    UV uvVec;
    EXPECT_EQ(sphere.projectVec(UV(0, HALF_PI), c.vec, uvVec), c.err);
    EXPECT_EQ(uvVec.u, 0);
    EXPECT_NEAR(uvVec.v, c.along, 1e-9);
  }
}

TEST(SurfaceIsolinesTest, FollowTheSurfaceInBothDirections) {
  WavySurface const surface;
  for (int varying = 0; varying < 2; ++varying)
    for (auto const& [start, end] : {std::pair(-2.0, 2.5), std::pair(2.5, -2.0)}) {
      Owner<GCurve> curve;
      TrfParam toSurface;
      ASSERT_EQ(surface.createIsoparametricCurve(varying, start, end, 0.6, &curve, false, &toSurface), ERR_SUCCESS);
      double length = 0;
      XYZ before;
      for (int i = 0; i <= 1000; ++i) {
        XYZ P;
        curve->evaluate(true, i / 1000.0, P);
        UV uv(0.6, 0.6);
        uv[varying] = toSurface.transformPoint(curve->rawParam(i / 1000.0));
        // The parameter has to run evenly: halfway from -2 to 2.5 it must be 0.25.
        EXPECT_NEAR(uv[varying], start + (end - start) * i / 1000, 1e-9);
        ASSERT_LT((P - pointOn(surface, uv)).length(), VERTEX_EPS);
        // The chords are at most about 0.01 long, so their sum falls short of the arc length by
        // far less than the 1e-4 allowed below.
        if (i > 0) length += (P - before).length();
        before = P;
      }
      double found = 0;
      bool flag = true;
      ASSERT_EQ(surface.getIsoparametricCurveLength(start, end, varying, found, flag, 0.6), ERR_SUCCESS);
      EXPECT_NEAR(found, length, 1e-4);
    }
  // The owner starts with a curve to show that a failed call for an empty range clears it rather
  // than leaving the old one.
  Owner<GCurve> curve(new GLine);
  EXPECT_EQ(surface.createIsoparametricCurve(0, 1, 1, 0, &curve), ERR_SINGULAR);
  EXPECT_FALSE(curve);
}

// The greatest distance from the trace of a parameter curve to a curve in space.
double getDeviation(Surface const& surface, GCurve const& uvCurve, GCurve const& curve) {
  double deviation = 0;
  for (int i = 0; i <= 200; ++i) {
    double uv[3], foot[3], t, dist;
    uvCurve.evaluate(true, i / 200.0, uv);
    // EXPECT is needed here because the fatal ASSERT macros can't be used in a function that
    // returns a value.
    EXPECT_EQ(curve.projectPoint(pointOn(surface, uv), foot, &t, false, &dist), ERR_SUCCESS);
    deviation = std::max(deviation, dist);
  }
  return deviation;
}

TEST(SurfaceIsolinesTest, CurvesOfTheParameterPlaneAreTracedInSpace) {
  WavySurface const surface;
  Plane const plane(XYZ(1, 2, 3), XYZ(4, 5, 6));
  double const turn[2] = {0, TWO_PI};
  // The x and y of these curves are u and v. One line crosses the isolines, the other follows v =
  // 1 backwards, and the circle stays within u from -1 to 2 and v from -1.5 to 1.5, inside the
  // surface's extent.
  GLine const steep(XYZ(-1, -2, 0), XYZ(0.5, 2, 0)), level(XYZ(2, 1, 0), XYZ(-2, 1, 0));
  GArc const circle(XYZ(0.5, 0, 0), 1.5, XYZ(1, 0, 0), XYZ(0, 1, 0), turn);
  for (GCurve const* uvCurve :
       {static_cast<GCurve const*>(&steep), static_cast<GCurve const*>(&level), static_cast<GCurve const*>(&circle)}) {
    for (Surface const* traced : {static_cast<Surface const*>(&surface), static_cast<Surface const*>(&plane)}) {
      Owner<GCurve> curve;
      ASSERT_EQ(traced->convertParametricCurveTo3DCurve(uvCurve, &curve), ERR_SUCCESS);
      EXPECT_LT(getDeviation(*traced, *uvCurve, *curve), 1.1 * VERTEX_EPS);
      double start[3];
      uvCurve->evaluate(true, 0, start);
      double onCurve[3];
      curve->getEnd(0, onCurve);
      // The curve in space must start where the parameter curve starts, which getDeviation()
      // wouldn't notice.
      EXPECT_LT((XYZ(onCurve) - pointOn(*traced, start)).length(), 1e-9);
    }
    Owner<GCurve> curve;
    EXPECT_NE(surface.convertParametricCurveTo3DCurve(uvCurve, &curve, true), ERR_SUCCESS);
    EXPECT_FALSE(curve);
  }
}

TEST(SurfaceIsolinesTest, RangesAreMeasuredAgainstTheExtent) {
  Frame const frame;
  CylSurf const cylinder(frame.m_x, frame.m_y, frame.m_z, frame.m_origin, 2);
  WavySurface const surface;
  // Clipped ranges come out in ascending order. From 8 to 1 is 7, more than a turn of 6.28, so one
  // turn from the lower end remains. A range wholly outside gives a lower bound above the upper
  // one: 4 and 3.
  struct {
    char const* name;
    Surface const* surface;
    int index;
    double range[2];
    Err err;
    bool fits;
    double clipped[2];
  } const cases[] = {{"more than a turn", &cylinder, 0, {8, 1}, ERR_SUCCESS, false, {1, 1 + TWO_PI}},
                     {"unbounded", &cylinder, 1, {-1e6, 1e6}, ERR_SUCCESS, true, {-1e6, 1e6}},
                     {"inside", &surface, 0, {2, -1}, ERR_SUCCESS, true, {-1, 2}},
                     {"beyond by less than a vertex tolerance", &surface, 1, {1, 3 + 4e-5}, ERR_SUCCESS, true, {1, 3}},
                     {"beyond", &surface, 1, {1, 3.001}, ERR_SUCCESS, false, {1, 3}},
                     {"outside", &surface, 0, {4, 5}, ERR_OUT_OF_EXTENT, false, {4, 3}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    // Starts with the wrong answer, so a call that leaves it unset fails the check.
    bool fits = !c.fits;
    double clipped[2];
    EXPECT_EQ(c.surface->checkIsoparametricRange(c.index, c.range[0], c.range[1], &fits, clipped), c.err);
    EXPECT_EQ(fits, c.fits);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(clipped[i], c.clipped[i]);
  }
}

// The layout of older documents: the envelope was an object of its own.
struct OldSurface {
  Owner<Envelope> m_pEnvelope;

  // Carries the name of the real class but describes the fields of this struct, so that data
  // written with it can be read as a Surface. The static object is built on the first call and
  // shared afterwards.
  static ARuntimeClass const* getClass() {
    static ARuntimeClass const cls("Surface", sizeof(OldSurface), nullptr, nullptr, nullptr,
                                   ADDTable{8, 0, {A_FIELD(OldSurface, m_pEnvelope)}}, /*listed=*/false);
    return &cls;
  }
};

TEST(SurfaceTest, EnvelopesOfOlderDocumentsAreKept) {
  using Factory = AClassFactory<OldSurface>;
  // Stands for a Plane without fields of its own on top of the old Surface layout.
  ARuntimeClass const oldPlane("Plane", sizeof(OldSurface), Factory::create, Factory::destroy, OldSurface::getClass,
                               ADDTable{8, 3, {}}, false);
  OldSurface old;
  for (bool const isSet : {true, false}) {
    // An envelope without bounds is stored as an object too, not as a null pointer, and must come
    // back as unset.
    old.m_pEnvelope.reset(isSet ? new Envelope(UV(1, 2), UV(3, 4)) : new Envelope);
    std::vector<uint8_t> bytes;
    void* read = nullptr;
    ASSERT_EQ(storeObject(&old, &oldPlane, &bytes), ERR_SUCCESS);
    ASSERT_EQ(loadObject(bytes, Plane::s_GetARunTimeClass(), &read), ERR_SUCCESS);
    Owner<Plane> const plane(static_cast<Plane*>(read));
    double corners[2][2];
    EXPECT_EQ(plane->getEnvelopeCorners(corners), isSet ? ERR_SUCCESS : ERR_FAILURE);
    // The corners are filled even when the call fails; an unset envelope then has a negative upper
    // bound.
    EXPECT_EQ(corners[1][1], isSet ? 4 : -UNSET_DOUBLE);
  }
}

}
