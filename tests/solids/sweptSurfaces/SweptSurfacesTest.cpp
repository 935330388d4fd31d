/*
 * Tests the surfaces made by carrying one profile along a path, and those blended through several
 * profiles placed along it. A small reference model recomputes swept points and normals from the
 * transport, and these are projected onto the surface, so the comparison doesn't depend on how the
 * surface is represented. The paths and profiles of the simple sweeps are laid out around (5, 0,
 * 0), so the case tables can combine them freely. For blends, sections are gathered with their
 * path parameters first; profiles drawn at the path's start have to be carried to their places
 * before the surface is created.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendSurface.h"
#include "solids/sweptSurfaces/CreateSweptSurface.h"
#include "solids/transports/SampleTransport.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/TransportFactory.h"
#include "surfaces/Surface.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

// All paths start at (5, 0, 0) along y.
Owner<GCurve> makeLinePath() {
  Owner<GCurve> line(new GLine(5 * X - Y, 5 * X + 2 * Y));
  // The line starts at (5, -1, 0), so parameter 1 is (5, 0, 0) and 3 is (5, 2, 0). The range
  // begins at 1, which shows up code that takes a path to start at 0.
  line->boundCurve(1, 3);
  return line;
}
Owner<GCurve> makeArcPath(double end) {
  double const range[2] = {0, end};
  return Owner<GCurve>(new GArc(O, 5, X, Y, range));
}
Owner<GCurve> makeEllipsePath(double end) {
  Owner<GCurve> ellipse(new GEllipse(O, 5, 4, X, Y));
  ellipse->boundCurve(0, end);
  return ellipse;
}

Owner<GCurve> makeLineProfile() { return Owner<GCurve>(new GLine(5 * X, XYZ(5.5, 0, 0.25))); }
Owner<GCurve> makeFlatProfile() { return Owner<GCurve>(new GLine(5 * X, XYZ(5.5, 0, 0))); }
// Centred on the path's start and square to the path. The angles end at 2 radians, short of half a
// circle.
Owner<GCurve> makeArcProfile(double radius = 0.5) {
  double const range[2] = {0, 2};
  return Owner<GCurve>(new GArc(5 * X, radius, X, Z, range));
}
Owner<GCurve> makeEllipseProfile() {
  Owner<GCurve> ellipse(new GEllipse(5 * X, 0.5, 0.25, X, Z));
  ellipse->boundCurve(0, 2);
  return ellipse;
}

// Holds references, so path, profile and transport must outlive it.
struct Sweep {
  GCurve const& path;
  GCurve const& profile;
  Transport const& transport;

  // The profile's point and the normal of the sweep there, at shares of both curves.
  XYZ evaluate(double alongProfile, double alongPath, XYZ* normal = nullptr) const {
    double range[2];
    path.getEndParams(range);
    double const param = range[0] + alongPath * (range[1] - range[0]);
    Trf trf;
    // EXPECT, because ASSERT can't be used in a function that returns a value.
    EXPECT_EQ(transport.getCurveTransportTrf(&path, range[0], param, &trf, nullptr), ERR_SUCCESS);
    XYZ pnt, along, pathDeriv;
    profile.evaluate(true, alongProfile, pnt, along);
    path.evaluate(false, param, nullptr, pathDeriv);
    trf.transformPoint(pnt);
    trf.transformVector(along);
    // The order sets the sign: the carried profile's direction first, the path's second. The
    // length has no meaning; callers use just the side that the vector points to.
    if (normal) vecCross(along, pathDeriv, *normal);
    return pnt;
  }
};

void expectIsAt(Surface const& surface, UV const& uv, XYZ const& pnt) {
  XYZ found;
  surface.evaluate(uv, found);
  EXPECT_LT((found - pnt).length(), 1e-4) << uv.u << ' ' << uv.v;
}

// At each point the surface's normal must oppose the swept one exactly when flipOrient is set. An
// ASSERT that fails here leaves this function, but the calling test goes on.
void expectHoldsSweep(Surface const& surface, bool flipOrient, Sweep const& sweep) {
  for (double const s : {0.1, 0.5, 0.9}) {
    for (double const t : {0.0, 0.3, 0.7, 1.0}) {
      XYZ sweptNormal, normal;
      XYZ const pnt = sweep.evaluate(s, t, &sweptNormal);
      UV uv;
      double dist = 1;
      ASSERT_EQ(surface.projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-4) << s << ' ' << t;
      XYZ found;
      surface.evaluate(uv, found, nullptr, nullptr, normal);
      EXPECT_EQ(vecDot(normal, sweptNormal) < 0, flipOrient) << s << ' ' << t;
    }
  }
}

// For profile images k picks the start or the end of the path, for side images the first or the
// last point of the profile. Image points are taken to lie at even shares: with 4 steps, i = 1 is
// share 0.25.
void expectImagesFit(Surface const& surface, SweptBlendSurfUVData const& images, Sweep const& sweep) {
  for (int k = 0; k < 2; ++k) {
    int const profileSteps = images.m_profileUVs[k].size() - 1, sideSteps = images.m_sideUVs[k].size() - 1;
    // An empty image gives -1 steps, and its loop would pass without testing anything; a single
    // point would lead to 0 / 0.
    ASSERT_GT(profileSteps, 0);
    ASSERT_GT(sideSteps, 0);
    for (int i = 0; i <= profileSteps; ++i)
      expectIsAt(surface, images.m_profileUVs[k][i], sweep.evaluate(double(i) / profileSteps, k));
    for (int i = 0; i <= sideSteps; ++i)
      expectIsAt(surface, images.m_sideUVs[k][i], sweep.evaluate(k, double(i) / sideSteps));
  }
}

TEST(SweptSurfacesTest, ProfilesTravelAlongThePath) {
  struct {
    char const* name;
    Owner<GCurve> path, profile;
    // The flat profile stays in the xy-plane together with the arc and the ellipse, hence a plane.
    // Tilted out of it, the line gives a surface of revolution round the arc. Along the helix even
    // the flat profile needs a spline surface.
    SurfaceType type;
  } const cases[] = {
      {"line along line", makeLinePath(), makeLineProfile(), SURF_TYPE_PLANE},
      {"arc along line", makeLinePath(), makeArcProfile(), SURF_TYPE_CYLSURF},
      {"ellipse along line", makeLinePath(), makeEllipseProfile(), SURF_TYPE_RULEDSURF},
      {"flat along arc", makeArcPath(2), makeFlatProfile(), SURF_TYPE_PLANE},
      {"line along arc", makeArcPath(2), makeLineProfile(), SURF_TYPE_SURFREV},
      {"arc along half turn", makeArcPath(PI), makeArcProfile(), SURF_TYPE_SURFREV},
      {"flat along ellipse", makeEllipsePath(2), makeFlatProfile(), SURF_TYPE_PLANE},
      {"line along ellipse", makeEllipsePath(2), makeLineProfile(), SURF_TYPE_RULEDSURF},
      // Both ends of the sweep lie in one plane.
      {"arc along half ellipse", makeEllipsePath(PI), makeArcProfile(), SURF_TYPE_HERMITESURF},
      {"flat along helix", GCylindricalHelix::create(O, X, Z, 5, 1, 0, 2), makeFlatProfile(), SURF_TYPE_HERMITESURF},
  };
  // Both settings of the option must give the same kind of surface and hold the same points,
  // images and sides.
  for (bool const useOld : {false, true}) {
    for (auto const& c : cases) {
      SCOPED_TRACE(std::string(c.name) + (useOld ? ", old" : ""));
      Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
      TessEpsCntrl const tols;
      CreateSweptSolidOptions const options = CreateSweptSolidOptions().setUseOldCreateSweptBlendSurface(useOld);
      Owner<Surface> surface;
      Owner<GCurve> sides[2];
      SweptBlendSurfUVData images;
      bool flipOrient = false;
      ASSERT_EQ(
          createSweptSurface(c.path.get(), nullptr, c.profile.get(), transport.get(), &tols,
                             /*bSetSurfEnvelope=*/true, &surface, &flipOrient, &sides[0], &sides[1], &images, &options),
          ERR_SUCCESS);
      EXPECT_EQ(surface->surfaceType(), c.type);
      Sweep const sweep{*c.path, *c.profile, *transport};
      expectHoldsSweep(*surface, flipOrient, sweep);
      expectImagesFit(*surface, images, sweep);
      for (int side = 0; side < 2; ++side) {
        XYZ end;
        // A side is the track of one end of the profile: side 0 belongs to share 0 and side 1 to
        // share 1. Its last point must be where that end arrives.
        sides[side]->getEnd(1, end);
        EXPECT_LT((end - sweep.evaluate(side, 1)).length(), 1e-4);
      }
    }
  }
}

TEST(SweptSurfacesTest, ProfilesTravelRoundManyTurns) {
  // The range is about 75.4 long, against 2 for the helix in the table above, so errors that build
  // up along the path would show.
  Owner<GCurve> const path = GCylindricalHelix::create(O, X, Z, 5, 0.5, 0, 12 * TWO_PI), profile = makeArcProfile();
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  TessEpsCntrl const tols;
  Owner<Surface> surface;
  bool flipOrient = false;
  ASSERT_EQ(createSweptSurface(path.get(), nullptr, profile.get(), transport.get(), &tols, /*bSetSurfEnvelope=*/true,
                               &surface, &flipOrient),
            ERR_SUCCESS);
  expectHoldsSweep(*surface, flipOrient, {*path, *profile, *transport});
}

TEST(SweptSurfacesTest, SweepsThatFoldAreRefused) {
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  TessEpsCntrl const tols;
  Owner<GCurve> const path = makeEllipsePath(2), farArc = makeArcProfile(4.5);
  double const range[2] = {1, 1};
  Owner<Surface> surface;
  bool flipOrient = false;
  // Up to angle 2 the arc reaches just 4.5 * 0.416 = 1.87 inwards of the path. Up to 3 it reaches
  // 4.5 * 0.99 = 4.46, more than the ellipse's radius of curvature at its start, 4 * 4 / 5 = 3.2,
  // so the inner part would run backwards.
  farArc->boundCurve(1, 3);
  EXPECT_EQ(createSweptSurface(path.get(), nullptr, farArc.get(), transport.get(), &tols, true, &surface, &flipOrient),
            ERR_SINGULAR);
  // The same arc with an empty range: the bad range is what gets reported, not the fold.
  EXPECT_EQ(createSweptSurface(path.get(), range, farArc.get(), transport.get(), &tols, true, &surface, &flipOrient),
            ERR_BAD_ARGUMENTS);
  // On the circle of radius 5 the arc stays about 0.5 away from the axis and doesn't fold, yet the
  // full turn is refused, with an error of its own.
  EXPECT_EQ(createSweptSurface(makeArcPath(TWO_PI).get(), nullptr, farArc.get(), transport.get(), &tols, true, &surface,
                               &flipOrient),
            ERR_FAILURE);
  EXPECT_FALSE(surface);
}

// The blend takes bare pointers, so the profiles are kept alive here. All three arrays run in
// step, one entry for each section.
struct Sections {
  OwnerArr<GCurve> m_owned;
  Arr<GCurve const*> m_profiles;
  Arr<double> m_params;

  void add(double param, Owner<GCurve> profile) {
    m_params.append(param);
    // Has to come before the move, which empties profile.
    m_profiles.append(profile.get());
    m_owned.append(std::move(profile));
  }
};

// Half circles about z; the surface through the outer two alone would be a cylinder.
TEST(SweptSurfacesTest, Barrel) {
  GLine const path(O, 2 * Z);
  Sections sections;
  double const range[2] = {0, PI}, radii[3] = {1, 1.5, 1};
  for (int i = 0; i < 3; ++i) sections.add(i, Owner<GCurve>(new GArc(i * Z, radii[i], X, -Y, range)));
  Owner<Transport> const transport = makeTransport(TRANSPORT_CLOSEST_FRAME);
  Owner<Surface> surface;
  SweptBlendSurfUVData images;
  // Starts as the opposite of what is expected, so the call must write it.
  bool flipOrient = true;
  ASSERT_EQ(createMultiSectionSweptBlendSurface(&path, nullptr, sections.m_params, sections.m_profiles, *transport,
                                                TessEpsCntrl(), true, &surface, &flipOrient, nullptr, nullptr, &images),
            ERR_SUCCESS);
  EXPECT_EQ(surface->surfaceType(), SURF_TYPE_HERMITESURF);
  EXPECT_FALSE(flipOrient);
  EXPECT_TRUE(images.m_profileIsArc[0] && images.m_profileIsArc[1] && !images.m_sideIsArc[0]);
  for (double const angle : {0.1, 1.5, 3.0}) {
    UV uv;
    double dist = 1;
    // The radii 1, 1.5 and 1 at 0, 1 and 2 lie on the parabola 1 + 0.5 * (1 - (z - 1)^2). At z =
    // 0.5 that is 1 + 0.5 * 0.75 = 1.375, where straight pieces would give 1.25. The minus follows
    // the sections' second axis, -Y.
    XYZ const pnt(1.375 * std::cos(angle), -1.375 * std::sin(angle), 0.5);
    ASSERT_EQ(surface->projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
    EXPECT_LT(dist, 1e-4);
  }

  Arr<double> grid;
  // Steps of 0.25 from 0 to 2 contain the section params 0, 1 and 2, and also 0.5, where the check
  // below looks.
  for (int i = 0; i <= 8; ++i) grid.append(i / 4.0);
  ASSERT_EQ(createMultiSectionSweptBlendSurface(&path, nullptr, sections.m_params, sections.m_profiles, *transport,
                                                TessEpsCntrl(), true, &surface, &flipOrient, nullptr, nullptr, &images,
                                                nullptr, /*interpolate=*/true, &grid),
            ERR_SUCCESS);
  // Unlike a projection, this fixes the parameters too: u = 0 is the start of the half circles, on
  // the x side, and v is the path's parameter.
  expectIsAt(*surface, UV(0, 0.5), XYZ(1.375, 0, 0.5));
}

// A bend whose ends lie in one plane and differ in size.
TEST(SweptSurfacesTest, ReducerAlongHalfTurn) {
  Owner<GCurve> const path = makeArcPath(PI);
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  // Drawn at the path's start like the larger one, then moved by the transport to the far end, as
  // sections are expected in their final places.
  Owner<GCurve> end = makeArcProfile(0.25);
  Trf trf;
  ASSERT_EQ(transport->getCurveTransportTrf(path.get(), 0, PI, &trf, nullptr), ERR_SUCCESS);
  ASSERT_EQ(end->transform(trf), ERR_SUCCESS);
  Sections sections;
  sections.add(0, makeArcProfile());
  sections.add(PI, std::move(end));
  Owner<Surface> surface;
  ASSERT_EQ(createMultiSectionSweptBlendSurface(path.get(), nullptr, sections.m_params, sections.m_profiles, *transport,
                                                TessEpsCntrl(), true, &surface),
            ERR_SUCCESS);
  UV uv;
  double dist = 1;
  // Half way the path is at (0, 5, 0) and the radius is the mean of 0.5 and 0.25, so the outermost
  // point has y = 5 + 0.375.
  ASSERT_EQ(surface->projectPntToSurf(XYZ(0, 5.375, 0), uv, &dist), ERR_SUCCESS);
  EXPECT_LT(dist, 1e-4);
}

Owner<GCurve> makeSplinePath(std::vector<XYZ> const& corners) {
  Arr<XYZ> pnts;
  for (XYZ const& corner : corners) pnts.append(corner);
  Owner<GCurve> spline(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
  // addCarried counts on the range starting at 0.
  spline->boundCurve(0, spline->getEndParam(1));
  return spline;
}

// The profile is given at the start of the path.
void addCarried(Sections* sections, GCurve const& path, Transport const& transport, double share,
                Owner<GCurve> profile) {
  double const param = path.rawParam(share);
  Trf trf;
  // Takes 0 for the path's start, so the path must be bound from 0. If an ASSERT fails here, the
  // section is left out and the calling test still goes on.
  ASSERT_EQ(transport.getCurveTransportTrf(&path, 0, param, &trf, nullptr), ERR_SUCCESS);
  ASSERT_EQ(profile->transform(trf), ERR_SUCCESS);
  sections->add(param, std::move(profile));
}

// Where this path begins to bend the other way, its normal turns over within a millionth of it.
TEST(SweptSurfacesTest, FramesThatTurnOverAreNotFollowed) {
  // In x the steps are 13, 11.6 and 12.4 while y gains about 38 each time, so the path bends one
  // way and then slightly back.
  Owner<GCurve> const path = makeSplinePath({O, {13, 37.8, 0.8}, {24.6, 76.1, 1.6}, {37, 114.1, 2.4}});
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  // Sixteen sections cut the path into 15 stretches, but the place where the normal turns over
  // remains, and the outcome must be the same as with two.
  for (int const numSections : {2, 16}) {
    Sections sections;
    for (int i = 0; i < numSections; ++i)
      addCarried(&sections, *path, *transport, i / (numSections - 1.0), Owner<GCurve>(new GLine(O, 0.5 * Z)));
    Owner<Surface> surface;
    DbgReportCapture const reports;
    EXPECT_EQ(createMultiSectionSweptBlendSurface(path.get(), nullptr, sections.m_params, sections.m_profiles,
                                                  *transport, TessEpsCntrl(), true, &surface),
              ERR_FAILURE)
        << numSections;
    EXPECT_FALSE(surface);
    EXPECT_EQ(reports.count("Cannot approximate multi-section swept blend surface by a Hermite surface."), 1);
  }
}

// Straight, a quarter of a circle, and straight again, in one curve. Steps are tiny where it begins to turn.
TEST(SweptSurfacesTest, KerbsAreSweptRoundCorners) {
  // A weight of sqrt(0.5), the cosine of half the 90 degree turn, makes the middle piece a true
  // circle of radius 2 about (8, 2, 0).
  WPoint const corner{10, 0, 0, std::sqrt(0.5)};
  // Seven control points of degree 2 need 7 + 2 + 1 = 10 knots. The double knots at 8 and 11.1
  // part the curve into spans of 8, 3.1 and 8.
  Owner<GCurve> const path(
      new GNurbSpline(/*degree=*/2, /*rational=*/true, /*periodic=*/false,
                      makeArr<WPoint>({{0, 0, 0}, {4, 0, 0}, {8, 0, 0}, corner, {10, 2, 0}, {10, 6, 0}, {10, 10, 0}}),
                      makeArr<double>({0, 0, 0, 8, 8, 11.1, 11.1, 19.1, 19.1, 19.1})));
  path->boundCurve(0, 19.1);
  GLine const profile(O, 0.5 * Y + 0.5 * Z);
  // A straight stretch has no curvature and so no Frenet normal to follow, hence the closest
  // frame.
  Owner<Transport> const transport = makeTransport(TRANSPORT_CLOSEST_FRAME);
  Sections sections;
  // Copies are carried, because the transformation works in place and the profile at the path's
  // start is still needed for the comparison below.
  for (double const share : {0.0, 1.0}) addCarried(&sections, *path, *transport, share, profile.copy());
  Owner<Surface> surface;
  bool flipOrient = false;
  ASSERT_EQ(createMultiSectionSweptBlendSurface(path.get(), nullptr, sections.m_params, sections.m_profiles, *transport,
                                                TessEpsCntrl(), true, &surface, &flipOrient),
            ERR_SUCCESS);
  expectHoldsSweep(*surface, flipOrient, {*path, profile, *transport});
}

// A wide ramp with a tiny step. Between its sections there is less of the path than is ever refined to.
TEST(SweptSurfacesTest, SectionsMayBeCloseTogether) {
  std::vector<XYZ> corners;
  for (int i = 0; i < 12; ++i) corners.emplace_back(20 * std::cos(0.5 * i), 20 * std::sin(0.5 * i), 0.8 * i);
  Owner<GCurve> const path = makeSplinePath(corners);
  Owner<Transport> const transport = makeTransport(TRANSPORT_FRENET);
  Sections sections;
  // The two middle sections are 0.00002 of a path about 110 long apart, some 0.002, and between
  // them the ramp widens from 6 to 6.002.
  for (double const share : {0.0, 0.5, 0.50002, 1.0}) {
    double const end = share > 0.5 ? 3.001 : 3;
    addCarried(&sections, *path, *transport, share, Owner<GCurve>(new GLine((20 - end) * X, (20 + end) * X)));
  }
  Owner<Surface> surface;
  EXPECT_EQ(createMultiSectionSweptBlendSurface(path.get(), nullptr, sections.m_params, sections.m_profiles, *transport,
                                                TessEpsCntrl(), true, &surface),
            ERR_SUCCESS);
}

}
