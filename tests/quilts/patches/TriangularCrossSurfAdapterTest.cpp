/*
 * Exercises the adapter that spreads a unit square over a triangle O, U, V in the parameters of a
 * surface. Lines of constant a run from side OU to V and lines of constant b from side OV to U,
 * and a place is where two such lines cross. The side a = 1 therefore shrinks to U, b = 1 shrinks
 * to V, and the corner (1, 1) stands for the whole segment UV. The tests go through the map, its
 * inverse, the curves drawn through it and the replacement of unusable corners.
 */
#include "quilts/patches/TriangularCrossSurfAdapter.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

// With z = 0 the corners serve both as parameters of the default plane and as the points found
// there.
XYZ const O(1, 1, 0), U(4, 1, 0), V(1, 7, 0);

struct Triangle {
  Plane const plane;
  TriangularCrossSurfAdapter const adapter{UV(O), UV(U), UV(V)};
};

TEST(TriangularCrossSurfAdapterTest, TheSquareCoversTheTriangle) {
  Triangle const t;
  struct {
    UV uv;
    Err err;
    XYZ pnt;
    SurfaceAdapter::SingularityType type;
    // Tells which part is singular: 0 for U, 1 for V, 2 for the segment between them.
    int index;
  } const cases[] = {
      {{0, 0}, ERR_SUCCESS, O, SurfaceAdapter::NOT_SINGULAR, -1},
      {{1 + 5e-10, 0}, ERR_SINGULAR, U, SurfaceAdapter::POINT_SINGULARITY, 0},
      {{1, 0.4}, ERR_SINGULAR, U, SurfaceAdapter::POINT_SINGULARITY, 0},
      {{0, 1}, ERR_SINGULAR, V, SurfaceAdapter::POINT_SINGULARITY, 1},
      {{1, 1}, ERR_SINGULAR, (U + V) * 0.5, SurfaceAdapter::SEGMENT_SINGULARITY, 2},
      {{0.5, 0}, ERR_SUCCESS, (O + U) * 0.5, SurfaceAdapter::NOT_SINGULAR, -1},
      {{0, 0.5}, ERR_SUCCESS, (O + V) * 0.5, SurfaceAdapter::NOT_SINGULAR, -1},
      {{0.5, 0.5}, ERR_SUCCESS, (O + U + V) * (1.0 / 3), SurfaceAdapter::NOT_SINGULAR, -1},
      {{1 + 2e-9, 0}, ERR_OUTSIDE, XYZ(), SurfaceAdapter::NOT_SINGULAR, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    XYZ pnt;
    // These starting values are also what the regular and outside cases expect, so those pass
    // whether or not the adapter writes them.
    SurfaceAdapter::SingularityType type = SurfaceAdapter::NOT_SINGULAR;
    int index = -1;
    EXPECT_EQ(t.adapter.evaluateUVa(&t.plane, test.uv, pnt, nullptr, &type, &index), test.err);
    EXPECT_TRUE(almostEqual(pnt, test.pnt));
    EXPECT_EQ(type, test.type);
    EXPECT_EQ(index, test.index);
  }
}

TEST(TriangularCrossSurfAdapterTest, FlatTrianglesHaveNoInside) {
  // The corners differ but lie on one line, so they are kept and the evaluation fails. Corners
  // that coincide are replaced instead, as a later test shows.
  TriangularCrossSurfAdapter const adapter(UV(0, 0), UV(1, 0), UV(2, 0));
  XYZ pnt;
  // The temporary owner lives until the end of the full expression, so the plane outlasts the
  // call.
  EXPECT_EQ(adapter.evaluateUVa(Owner<Surface>(new Plane).get(), UV(0.5, 0.5), pnt, nullptr, nullptr, nullptr),
            ERR_FAILURE);
}

TEST(TriangularCrossSurfAdapterTest, PointsFindTheirCoordinates) {
  Triangle const t;
  // (0.999, 0.999) lies close to the corner that has no single point, where small errors of the
  // point weigh most on the coordinates.
  for (UV const& uv : {UV(0.2, 0.9), UV(0.999, 0.999), UV(0, 0.3), UV(0.3, 0), UV(0, 0)}) {
    XYZ pnt;
    EXPECT_EQ(t.adapter.evaluateUVa(&t.plane, uv, pnt, nullptr, nullptr, nullptr), ERR_SUCCESS);
    UV found;
    XYZ foot;
    double dist;
    // The point is lifted 2 above the plane, so the foot must be the point itself and the distance
    // 2.
    EXPECT_EQ(t.adapter.projectPntToSurf(&t.plane, pnt + XYZ(0, 0, 2), found, foot, &dist, nullptr, nullptr),
              ERR_SUCCESS);
    EXPECT_NEAR(found.u, uv.u, 1e-9);
    EXPECT_NEAR(found.v, uv.v, 1e-9);
    EXPECT_TRUE(almostEqual(foot, pnt));
    EXPECT_DOUBLE_EQ(dist, 2);
  }
  // At U any b would do and 0 is returned, likewise a = 0 at V. A point inside the segment UV has
  // just the corner (1, 1) to go to, reported as an error although the coordinates are set.
  struct {
    XYZ pnt;
    Err err;
    UV uv;
  } const cases[] = {
      {U, ERR_SINGULAR, {1, 0}},        {V, ERR_SINGULAR, {0, 1}},        {(U + V) * 0.5, ERR_NO_SINGLE_POINT, {1, 1}},
      {U + V - O, ERR_OUTSIDE, {7, 7}}, {U * 2 - O, ERR_OUTSIDE, {7, 7}}, {U * 2 - V, ERR_OUTSIDE, {7, 7}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // Points outside the triangle must leave the caller's value alone, which 7 makes visible.
    UV found(7, 7);
    EXPECT_EQ(t.adapter.projectPntToSurf(&t.plane, test.pnt, found, nullptr, nullptr, nullptr, nullptr), test.err);
    EXPECT_EQ(found, test.uv);
  }
}

TEST(TriangularCrossSurfAdapterTest, IsoLinesAreStraight) {
  Triangle const t;
  // The index names the running coordinate and value is the fixed other one. With a = 1 fixed, b
  // from 0.2 to 0.8 stays on U, hence too short, while a range up to 1 touches the undecided
  // corner. A range that runs backwards also counts as too short.
  struct {
    int idx;
    double t0, t1, value;
    Err err;
    XYZ start, end;
  } const cases[] = {{1, 0, 1, 0.5, ERR_SUCCESS, (O + U) * 0.5, V}, {0, 0, 1, 0, ERR_SUCCESS, O, U},
                     {1, 0.2, 0.8, 1, ERR_TOO_SHORT, {}, {}},       {1, 0.2, 1, 1, ERR_NO_SINGLE_POINT, {}, {}},
                     {0, 0.5, 0.2, 0, ERR_TOO_SHORT, {}, {}},       {0, 0.5, 1.2, 0, ERR_OUTSIDE, {}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<GCurve> curve;
    EXPECT_EQ(t.adapter.createIsoparametricCurve(&t.plane, test.idx, test.t0, test.t1, test.value, &curve, false),
              test.err);
    // A failure must leave the owner empty, and a success must fill it.
    ASSERT_EQ(!curve, test.err != ERR_SUCCESS);
    if (!curve) continue;
    XYZ start, end;
    curve->getEnds(start, end);
    EXPECT_TRUE(almostEqual(start, test.start));
    EXPECT_TRUE(almostEqual(end, test.end));
  }
}

TEST(TriangularCrossSurfAdapterTest, SlantedLinesAreApproximated) {
  Triangle const t;
  Owner<GCurve> curve;
  // b = 0.9 - 0.8 a
  ASSERT_EQ(t.adapter.createLinearParametricCurve(&t.plane, 0, 0, 1, 0.8, 1, -0.9, &curve, false), ERR_SUCCESS);
  // The image is not straight: for a = 0.5 and b = 0.5 the weight of U is a (1 - b) / (1 - a b) =
  // 1/3, a quotient that a spline can only approach. The curve's parameter is a itself.
  for (double const a : {0.0, 0.13, 0.5, 0.77, 1.0}) {
    XYZ expected, pnt;
    (void)t.adapter.evaluateUVa(&t.plane, UV(a, 0.9 - 0.8 * a), expected, nullptr, nullptr, nullptr);
    curve->evaluate(/*normalized=*/false, a, pnt);
    EXPECT_LE(vecDist(pnt, expected), 2 * TessDefaults::VertexEps);
  }
  // a + b = 3 misses the square, where the sum is at most 2.
  EXPECT_EQ(t.adapter.createLinearParametricCurve(&t.plane, 0, 0, 1, 1, 1, -3, &curve, false), ERR_OUTSIDE);
  // The diagonal ends where the square has no point.
  EXPECT_EQ(t.adapter.createLinearParametricCurve(&t.plane, 0, 0, 1, 1, -1, 0, &curve, false), ERR_SUCCESS);
}

TEST(TriangularCrossSurfAdapterTest, DegenerateTrianglesAreReplaced) {
  Plane const plane;
  XYZ pnt;
  // O and U coincide, and U is moved one unit along the first parameter, from (2, 3) to (3, 3).
  TriangularCrossSurfAdapter const flat(UV(2, 3), UV(2, 3), UV(5, 5));
  EXPECT_EQ(flat.evaluateUVa(&plane, UV(1, 0), pnt, nullptr, nullptr, nullptr), ERR_SINGULAR);
  EXPECT_EQ(pnt, XYZ(3, 3, 0));
  // With a corner missing the given ones are not used either: V comes out at (0, 1), not at (5,
  // 5).
  TriangularCrossSurfAdapter const missing(nullptr, UV(2, 3), UV(5, 5));
  EXPECT_EQ(missing.evaluateUVa(&plane, UV(0, 1), pnt, nullptr, nullptr, nullptr), ERR_SINGULAR);
  EXPECT_EQ(pnt, XYZ(0, 1, 0));
}

TEST(TriangularCrossSurfAdapterTest, DebugFacesAreBounded) {
  Triangle const t;
  // Up to 0.75 the box keeps four sides. Up to 1, two of them shrink to U and V and the segment UV
  // closes the gap, which leaves three.
  for (double const high : {0.75, 1.0}) {
    double const box[2][2] = {{0.25, 0.25}, {high, high}};
    Geometry geometry{TessEpsCntrl()};
    OwnerArr<GNode> nodes;
    EXPECT_EQ(t.adapter.generateDebugGraphicsForFaces(&t.plane, box, 85, 3, &geometry, &nodes), ERR_SUCCESS);
    EXPECT_EQ(nodes.size(), high == 1 ? 3 : 4);
    EXPECT_EQ(geometry.m_faces.size(), 1);
  }
}

}
