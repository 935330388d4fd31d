/*
 * Tests how a curve becomes the geometry of an edge. Accepted curves are reduced to the simplest
 * kind that describes them, and the stored curve must still trace the same points; curves that
 * can't bound an edge must be refused with an exception that names the argument and the reason.
 */
#include "builders/brep/BRepBuilderEdgeGeometry.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GEllipse.h"

namespace {

using Type = BRepBuilderEdgeGeomType;

TEST(BRepBuilderEdgeGeometryTest, CurvesBecomeTheSimplestKind) {
  XYZ const x(1, 0, 0), y(0, 1, 0);
  GArc const arc(XYZ(), 2.0, x, y, UV(0, 2));
  GLine const line(XYZ(1, 2, 3), XYZ(4, 5, 6));
  // Equal radii make an ellipse a circle, so the first one is expected as an arc and the second
  // stays generic.
  GEllipse const circular(XYZ(), 2.0, 2.0, x, y, UV(0, 2)), ellipse(XYZ(), 2.0, 1.0, x, y, UV(0, 2));
  struct {
    GCurve const& curve;
    Type::Enum type;
  } const cases[] = {
      {line, Type::LinearEdgeEndPnts3D},
      {arc, Type::ArcEdge},
      {circular, Type::ArcEdge},
      {ellipse, Type::GenericCurveEdge},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    DbgReportCapture const reports;
    Owner<BRepBuilderEdgeGeometry> const original = BRepBuilderEdgeGeometry::create(test.curve);
    Owner<BRepBuilderEdgeGeometry> const copy = original->copy();
    EXPECT_EQ(reports.get().size(), 0);
    // The copy has to pass the same checks as the original.
    for (BRepBuilderEdgeGeometry const* geom : {original.get(), copy.get()}) {
      EXPECT_EQ(geom->getEdgeGeomType(), test.type);
      ASSERT_TRUE(geom->getGCurve()->isBound());
      // Both ends and a point between them, at the same normalized parameters. A curve of the
      // right shape that ran backwards would fail at 0 and 1.
      for (double const t : {0.0, 0.3, 1.0}) {
        XYZ expected, pnt;
        test.curve.evaluate(/*normalized=*/true, t, expected);
        geom->getGCurve()->evaluate(/*normalized=*/true, t, pnt);
        EXPECT_TRUE(almostEqual(pnt, expected)) << t;
      }
    }
  }
}

TEST(BRepBuilderEdgeGeometryTest, UselessCurvesAreRefused) {
  XYZ const x(1, 0, 0), y(0, 1, 0);
  struct {
    Owner<GCurve> curve;
    char const* message;
  } const cases[] = {
      {Owner<GCurve>(new GLine(false, XYZ(), x)), "The input curve is not bound."},
      {Owner<GCurve>(new GLine(x, x)), "The curve is degenerate (its length is too close to zero)."},
      {Owner<GCurve>(new GArc(XYZ(), 1.0, x, y, UV(0, TWO_PI))),
       "The endpoints of the curve are close enough that Tavro considers it a closed curve."},
  };
  for (auto const& test : cases) {
    try {
      (void)BRepBuilderEdgeGeometry::create(*test.curve);
      // Reached only if nothing was thrown.
      ADD_FAILURE() << test.message;
    } catch (ArgumentException const& e) {
      EXPECT_EQ(e.getArgumentName(), "curve");
      EXPECT_STREQ(e.what(), test.message);
    }
  }
  // Two equal points are refused with another exception than a degenerate curve, since neither
  // argument is wrong by itself.
  EXPECT_THROW((void)BRepBuilderEdgeGeometry::create(x, x), ArgumentsInconsistentException);
}

}
