/*
 * Tests a tester that refuses parameter triangles stretching once round a closed surface, here a
 * unit cylinder that closes in its first parameter. A copy must answer like the tester it came
 * from.
 */
#include "solids/tessellation/TriangleTesterToAvoidSpanningTriangles.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

TEST(TriangleTesterToAvoidSpanningTrianglesTest, TrianglesAroundTheAxisAreRefused) {
  CylSurf surface(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1);
  surface.setEnvelope(Envelope(UV(0, 0), UV(TWO_PI, 3)));
  bool const avoid[2] = {true, false};
  Err err;
  TriangleTesterToAvoidSpanningTriangles const tester(&surface, avoid, &err);
  ASSERT_EQ(err, ERR_SUCCESS);
  Owner<FaceFacetingTriangleTester> const twin = tester.copy();
  // The width decides, with a small tolerance: TWO_PI - 2e-10 still counts as a full turn and is
  // refused, TWO_PI - 1e-6 is accepted.
  struct {
    double start, end;
    bool isAcceptable;
  } const cases[] = {
      {0, TWO_PI, false}, {0, TWO_PI - 1e-6, true}, {1e-10, TWO_PI - 1e-10, false}, {1e-6, TWO_PI, true}};
  for (auto const& test : cases) {
    UV const corners[3] = {{test.start, 0}, {test.end, 0}, {PI, 3}};
    EXPECT_EQ(tester.triangleIsAcceptable(corners), test.isAcceptable) << test.start << " " << test.end;
    EXPECT_EQ(twin->triangleIsAcceptable(corners), test.isAcceptable);
  }

  DbgReportCapture const reports;
  TriangleTesterToAvoidSpanningTriangles const invalid(nullptr, avoid, &err);
  UV const around[3] = {{0, 0}, {TWO_PI, 0}, {PI, 3}};
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
  // Without a surface the tester refuses nothing and cannot be copied; construction, question and
  // copy together leave three reports.
  EXPECT_TRUE(invalid.triangleIsAcceptable(around));
  EXPECT_FALSE(invalid.copy());
  EXPECT_EQ(reports.get().size(), 3);
}

}
