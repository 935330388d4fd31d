/*
 * Checks what a profile becomes when it turns about an axis, before any solid is made. One half
 * asks for the surface that a single curve sweeps and how the profile is brought into the plane of
 * the frame. The other half tells on which side of the axis curves and whole loops lie, since a
 * profile that passes through the axis would sweep a surface that meets itself. The profiles are
 * mostly in the XZ plane, where the sign of x gives the side.
 */
#include "solids/revolve/RevolveUtils.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/revolve/ProfilePosition.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
Frame const WORLD;

GHermiteSpline makeSpline(std::initializer_list<XYZ> pnts) {
  Arr<XYZ> nodes;
  for (XYZ const& pnt : pnts) nodes.append(pnt);
  GHermiteSpline spline(nodes, nullptr, nullptr, false);
  // Limits the curve to the range of its own nodes. A profile without bounds gets no surface, as
  // the unbounded line below shows.
  spline.boundCurve(spline.getEndParam(0), spline.getEndParam(1));
  return spline;
}

// A unit circle around (x, 0, 0), with its angle counted from X towards Z: the point at t is (x +
// cos t, 0, sin t).
GArc makeArc(double x, double start, double end) {
  double const range[2] = {start, end};
  return GArc(XYZ(x, 0, 0), 1, X, Z, range);
}

TEST(RevolveUtilsTest, KindsOfSurfaces) {
  GLine const level(XYZ(1, 0, 2), XYZ(3, 0, 2)), upright(XYZ(2, 0, 0), XYZ(2, 0, 5)),
      slanted(XYZ(1, 0, 0), XYZ(2, 0, 5)), onAxis(O, Z), open(false, X, Z);
  GArc const centred = makeArc(0, 0, 1), beside = makeArc(5, 0, 1);
  // The nodes lie on one upright line, so the surface must be recognised by shape and not by the
  // type of curve. A bulge of 0.1 in the middle is enough to make it a general one.
  GHermiteSpline const straight = makeSpline({XYZ(2, 0, 0), XYZ(2, 0, 5)}),
                       bent = makeSpline({XYZ(2, 0, 0), XYZ(2.1, 0, 2), XYZ(2, 0, 5)});
  struct {
    char const* name;
    GCurve const* profile;
    SurfRev::SurfRevGeomType kind;
    SurfaceType surface;  // SURF_TYPE_BASE: none
  } const cases[] = {{"across the axis", &level, SurfRev::SurfRevPlane, SURF_TYPE_PLANE},
                     {"along the axis", &upright, SurfRev::SurfRevCylinder, SURF_TYPE_CYLSURF},
                     {"slanted", &slanted, SurfRev::SurfRevCone, SURF_TYPE_SURFREV},
                     {"on the axis", &onAxis, SurfRev::SurfRevDegen, SURF_TYPE_BASE},
                     {"unbounded", &open, SurfRev::SurfRevGeneral, SURF_TYPE_BASE},
                     {"arc about the axis", &centred, SurfRev::SurfRevSphere, SURF_TYPE_SURFREV},
                     {"arc beside the axis", &beside, SurfRev::SurfRevTorus, SURF_TYPE_SURFREV},
                     {"straight spline", &straight, SurfRev::SurfRevCylinder, SURF_TYPE_CYLSURF},
                     {"bent spline", &bent, SurfRev::SurfRevGeneral, SURF_TYPE_SURFREV}};
  for (auto const& c : cases) {
    // Left unset on purpose of the check: the call has to write the kind even when it returns no
    // surface.
    SurfRev::SurfRevGeomType kind;
    Err err = ERR_SUCCESS;
    Owner<Surface> const surface(
        createRevolvedSurface(WORLD, c.profile, TessEpsCntrl(), false, nullptr, &kind, nullptr, &err));
    EXPECT_EQ(kind, c.kind) << c.name;
    EXPECT_EQ(surface ? surface->surfaceType() : SURF_TYPE_BASE, c.surface) << c.name;
    // An error and a missing surface must go together, for each kind.
    EXPECT_EQ(err == ERR_SUCCESS, static_cast<bool>(surface)) << c.name;
  }
}

TEST(RevolveUtilsTest, ProfilesTurnToTheFrame) {
  // All but the last of these lie in the YZ plane, a quarter turn away from the XZ plane of the
  // frame.
  GLine const upright(XYZ(0, 2, 1), XYZ(0, 2, 5)), slanted(XYZ(0, 1, 1), XYZ(0, 2, 5)),
      crossing(XYZ(-1, 0, 0), XYZ(1, 0, 1));
  double const angles[2] = {1, 2};
  for (GLine const* profile : {&upright, &slanted}) {
    Owner<Surface> const surface(createRevolvedSurface(WORLD, profile, TessEpsCntrl(), true, angles));
    ASSERT_TRUE(surface);
    double corners[2][2];
    ASSERT_EQ(surface->getEnvelopeCorners(corners), ERR_SUCCESS);
    // The angles must come back exactly as given, so there is no tolerance.
    EXPECT_EQ(corners[0][0], 1);
    EXPECT_EQ(corners[1][0], 2);
    // Its start stands at u = 0, a quarter turn from where it was.
    XYZ P, start;
    profile->getEnd(0, start);
    // Angle 0 lies outside the range from 1 to 2, yet it shows where the surface counts from. The
    // start of the upright line, (0, 2, 1), must be found at (2, 0, 1).
    surface->evaluate(UV(0, corners[0][1]), P);
    EXPECT_LT((P - XYZ(start.y, 0, start.z)).length(), 1e-12);
  }

  Err err = ERR_SUCCESS;
  // This line meets the axis at z = 0.5, between its ends. It is refused by default and accepted
  // once the adjustment of profiles is switched off.
  EXPECT_FALSE(createRevolvedSurface(WORLD, &crossing, TessEpsCntrl(), false, nullptr, nullptr, nullptr, &err));
  EXPECT_EQ(err, ERR_SINGULAR);
  CreateRevolvedSolidOptions const options =
      makeCreateRevolvedSolidOptions(&CreateSweptSolidOptions().setAdjustProfileForSurfRev(false));
  EXPECT_TRUE(
      Owner<Surface>(createRevolvedSurface(WORLD, &crossing, TessEpsCntrl(), false, nullptr, nullptr, &options)));

  // The range may neither exceed a full turn, here by 1e-6, nor run downwards.
  double const tooWide[2] = {0, TWO_PI + 1e-6}, descending[2] = {1, 0};
  for (double const* bad : {tooWide, descending})
    EXPECT_FALSE(createRevolvedSurface(WORLD, &upright, TessEpsCntrl(), true, bad));
}

TEST(ProfilePositionTest, Curves) {
  using enum PositionOverAxis;
  GLine const beside(XYZ(1, 0, 0), XYZ(2, 0, 3)), fromAxis(O, XYZ(-2, 0, 3)), onAxis(O, Z), skew(X, XYZ(2, 1, 0));
  // The first arc ends at x = 0.5 + cos 3, about -0.49, and so crosses. The second reaches x = 1 +
  // cos PI = 0 between its ends and stays positive elsewhere.
  GArc const through = makeArc(0.5, 0, 3), touching = makeArc(1, 2, 4);
  GHermiteSpline const waving = makeSpline({XYZ(1, 0, 0), XYZ(-1, 0, 2), XYZ(1, 0, 4)}),
                       grazing = makeSpline({XYZ(1, 0, 0), XYZ(-1e-5, 0, 2), XYZ(1, 0, 4)});
  struct {
    char const* name;
    GCurve const* curve;
    bool planar;
    // An end on the axis does not count as touching: the line that starts at the origin is simply
    // on the negative side. Touching means a contact between the ends.
    PositionOverAxis position;
  } const cases[] = {{"beside", &beside, true, PositiveSide},
                     {"from the axis to the far side", &fromAxis, true, NegativeSide},
                     {"on the axis", &onAxis, true, OnAxis},
                     {"out of the plane", &skew, false, PositiveSide},
                     {"through the axis", &through, true, CrossesAxis},
                     {"touching the axis", &touching, true, PositiveSideTouchingAxis},
                     {"waving across the axis", &waving, true, CrossesAxis},
                     {"across it within the tolerance", &grazing, true, PositiveSideTouchingAxis}};
  for (auto const& c : cases) {
    bool planar = false;
    PositionOverAxis position = PositionUnknown;
    ASSERT_EQ(computeCurvePlanarityAndPositionOverAxis(WORLD, c.curve, &planar, &position), ERR_SUCCESS) << c.name;
    EXPECT_EQ(planar, c.planar) << c.name;
    EXPECT_EQ(position, c.position) << c.name;
  }
}

TEST(ProfilePositionTest, Loops) {
  using enum PositionOverAxis;
  // onAxis runs against the direction of the axis, which must not matter.
  GLine const axis(O, Z), onAxis(Z, O), beside(XYZ(1, 0, 0), XYZ(1, 0, 2)), behind(XYZ(-1, 0, 0), XYZ(-1, 0, 2)),
      skew(X, XYZ(2, 1, 0));
  GArc const touching = makeArc(1, 2, 4);
  struct {
    char const* name;
    // These curves need not join end to end, since only their positions are compared. Curves on
    // the axis leave the side to the others, and one that touches it marks the whole loop,
    // wherever it stands in the list.
    std::initializer_list<GCurve const*> curves;
    Err err;
    PositionOverAxis position;
  } const cases[] = {{"one side on the axis", {&onAxis, &beside}, ERR_SUCCESS, PositiveSide},
                     {"both sides", {&beside, &onAxis, &behind}, ERR_SUCCESS, CrossesAxis},
                     {"touching first", {&touching, &beside}, ERR_SUCCESS, PositiveSideTouchingAxis},
                     {"touching last", {&beside, &touching}, ERR_SUCCESS, PositiveSideTouchingAxis},
                     {"touching from the other side", {&behind, &touching}, ERR_SUCCESS, CrossesAxis},
                     {"out of the plane", {&beside, &skew}, ERR_BAD_ARGUMENTS, PositionUnknown}};
  for (auto const& c : cases) {
    CurveLoop loop;
    // The loop takes ownership of the raw pointer, so each case works on copies.
    for (GCurve const* curve : c.curves) loop.append(curve->copy().release());
    Arr<PositionOverAxis> positions;
    // Must still be unknown after a loop is refused for leaving the plane.
    PositionOverAxis position = PositionUnknown;
    EXPECT_EQ(computeLoopCurvePositionsOverAxis(loop, Y, &axis, positions, position), c.err) << c.name;
    EXPECT_EQ(position, c.position) << c.name;
  }
}

}
