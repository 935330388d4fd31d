/*
 * Sweeps a rectangle along paths in the plane of x and y with createSweptSolid_V0, which makes a
 * separate closed piece for each curve. PathBuilder chains lines and arcs from a running end
 * point, and SweepV0 supplies the geometry and a profile that stands apart from the path. One test
 * compares face counts and volumes, the other probes how far a profile may reach at corners and
 * arcs.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweptSolid_V0.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const Z(0, 0, 1);

// Goes on from the end of the path at an angle to the x axis; the radius of an arc is positive to the left.
struct PathBuilder {
  Owner<CurveLoop> path{new CurveLoop(/*open=*/true)};
  XYZ pnt;

  PathBuilder& line(double direction, double length) {
    XYZ const end = pnt + length * XYZ(std::cos(direction), std::sin(direction), 0);
    // The tags count up from 101 in the order of the path.
    path->append(new GLine(pnt, end, 101 + path->numCurves()));
    pnt = end;
    return *this;
  }
  PathBuilder& arc(double direction, double radius, double angle) {
    // arc(0, 2, 1) has its centre at (0,2) and runs from the origin to (2 sin 1, 2 - 2 cos 1). The
    // angle is positive for right turns too, so the next piece goes on smoothly at direction +
    // angle after a left turn and at direction - angle after a right one.
    XYZ const ahead(std::cos(direction), std::sin(direction), 0),
        toCentre = XYZ(-ahead.y, ahead.x, 0) * (radius > 0 ? 1 : -1);
    double const range[2] = {0, angle};
    auto* const added = new GArc(pnt + toCentre * std::fabs(radius), std::fabs(radius), -toCentre, ahead, range,
                                 101 + path->numCurves());
    path->append(added);
    added->getEnd(1, pnt);
    return *this;
  }
};

struct SweepV0 {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};

  SweepV0() { geom.setCurGeomGenerator(&generator); }

  // The profile stands beside the path, on the plane of x and z.
  Err make(CurveLoop const& path, double below, double above) {
    XYZ const origin(0, -7, 0);
    OwnerArr<CurveLoop> loops;
    // The height is 1, so the area is below + above.
    loops.append(makePolygonLoop({{-below, -7, -0.5}, {above, -7, -0.5}, {above, -7, 0.5}, {-below, -7, 0.5}}));
    return createSweptSolid_V0(&geom, Z, XYZ(0, 1, 0), origin, loops, path);
  }
};

// Pieces of neighbouring curves touch, but aren't joined.
TEST(SweptSolidV0Test, Paths) {
  struct {
    char const* name;
    PathBuilder path;
    int numFaces;
  } cases[4] = {{"line", {}, 6}, {"corner", {}, 12}, {"tangent arcs", {}, 24}, {"sharp arc", {}, 18}};
  cases[0].path.line(0, 5);
  cases[1].path.line(0, 5).line(1, 5);
  cases[2].path.line(0, 5).arc(0, 3, 1).arc(1, -3, 1).line(0, 4);
  cases[3].path.line(0, 5).arc(0.5, 4, 1).line(2, 5);
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    SweepV0 sweep;
    ASSERT_EQ(sweep.make(*test.path.path, 0.5, 0.5), ERR_SUCCESS);
    // Six faces for each curve of the path, as every piece has its own two ends.
    EXPECT_EQ(sweep.geom.getNumActiveFaces(), test.numFaces);
    double volume = 0;
    ASSERT_EQ(sweep.geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // The profile has the area 1, so the volume is close to the path's length.
    EXPECT_NEAR(volume, test.path.path->exactLengthSlowlyComputed(), 0.1);
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

TEST(SweptSolidV0Test, Refusals) {
  // At a right angle the mitre cuts as much off a line as the profile reaches inwards: 2.1 is more
  // than the line's length 2, and 1.9 is less. On the outer side the lines get longer instead.
  PathBuilder corner, arc, sharpStart;
  corner.line(0, 2).line(HALF_PI, 2);
  arc.arc(0, 2, 1);
  sharpStart.arc(0, 4, 1).line(2, 5);
  struct {
    char const* name;
    CurveLoop const* path;
    double below, above;  // to the left of the path and to the right
    Err err;
  } const cases[] = {
      {"beyond the corner line", corner.path.get(), 2.1, 0.5, ERR_TOPOLOGY},
      {"inside the corner line", corner.path.get(), 1.9, 0.5, ERR_SUCCESS},
      {"outer side", corner.path.get(), 0.5, 2.1, ERR_SUCCESS},
      {"across the axis", arc.path.get(), 2.1, 0.5, ERR_BAD_ARGUMENTS},
      {"up to the axis", arc.path.get(), 2 + 1e-10, 0.5, ERR_SUCCESS},
      {"mitre at an arc that starts the path", sharpStart.path.get(), 0.5, 0.5, ERR_TOPOLOGY},
  };
  for (auto const& test : cases) {
    SweepV0 sweep;
    EXPECT_EQ(sweep.make(*test.path, test.below, test.above), test.err) << test.name;
  }
  // The call that reached 1e-10 past the axis enlarged the radius of the caller's own arc,
  // although the path is passed as const.
  EXPECT_GT(static_cast<GArc const*>(arc.path->first())->getRadius(), 2);

  Geometry withoutGenerator{TessEpsCntrl()};
  OwnerArr<CurveLoop> loops;
  EXPECT_EQ(createSweptSolid_V0(&withoutGenerator, Z, XYZ(0, 1, 0), XYZ(), loops, *arc.path), ERR_BAD_ARGUMENTS);
}

}
