/*
 * Traces the edges of flat faces into a tracer over a box of the parameter plane, then asks which
 * traced edges are near another edge and whether a face meets them. A tracer must be constructed
 * properly and have faces traced before its answers mean anything. The tests also cover edges far
 * outside the box and a box without width.
 */
#include "intersection/edgeCrossings/EdgeTracer2d.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

EdgeTracer2d makeTracer(Surface const& plane, UV const& low, UV const& high) {
  Envelope const box(low, high);
  return EdgeTracer2d(&plane, &box, TessEpsCntrl());
}

TEST(EdgeTracer2dTest, EdgesNearbyAreFound) {
  Plane const plane;
  EdgeTracer2d tracer = makeTracer(plane, {0, 0}, {10, 10});
  ASSERT_TRUE(tracer.isConstructedOK());
  Owner<Geometry> const traced = makeSheet({makeRectangle({1, 1}, {4, 8})});
  // Tracing the same face twice must not count its edges twice.
  for (int i = 0; i < 2; ++i) tracer.traceFaceEdges(getFace(*traced, 0));

  struct {
    std::vector<UV> polygon;
    // In the order of the loop. A side lying on a traced one finds that and its two neighbours,
    // hence 3. In the last case the sides at y = 2 and y = 3 cross the traced side x = 4, while
    // the other two stay clear.
    std::vector<int> numNear;  // for each side
    bool intersects;
  } const cases[] = {
      {makeRectangle({1, 1}, {4, 8}), {3, 3, 3, 3}, true},
      {makeRectangle({5, 5}, {6, 6}), {0, 0, 0, 0}, false},
      {makeRectangle({2, 2}, {9, 3}), {1, 0, 1, 0}, true},
  };
  for (auto const& test : cases) {
    Owner<Geometry> const sheet = makeSheet({test.polygon});
    EXPECT_EQ(tracer.doFaceEdgesIntersect(getFace(*sheet, 0)), test.intersects);
    Edge const* edge = getFace(*sheet, 0)->getFirstLoop()->first();
    for (int numNear : test.numNear) {
      Arr<Edge const*> edges;
      tracer.getTracedEdgesNearEdge(edge, 0, &edges);
      EXPECT_EQ(edges.size(), numNear);
      edge = edge->next(getFace(*sheet, 0));
    }
  }
}

TEST(EdgeTracer2dTest, FarPointsFallIntoBorderPixels) {
  Plane const plane;
  EdgeTracer2d tracer = makeTracer(plane, {0, 0}, {1, 1});
  // This is 1e12 widths of the box away, more than a 32-bit integer can count.
  Owner<Geometry> const far = makeSheet({makeRectangle({1e12, 0.2}, {2e12, 0.4})});
  Owner<Geometry> const beside = makeSheet({makeRectangle({1.5, 0.1}, {2, 0.3})});
  tracer.traceFaceEdges(getFace(*far, 0));
  Arr<Edge const*> edges;
  tracer.getTracedEdgesNearEdge(getFace(*beside, 0)->getFirstLoop()->first()->next(getFace(*beside, 0)), 0, &edges);
  // Both faces are beyond the same border and overlap in v from 0.2 to 0.3, so they are found near
  // each other despite their distance. Being near is thus only a first, coarse sign.
  EXPECT_GT(edges.size(), 0);
}

TEST(EdgeTracer2dTest, FlatEnvelopesAreRefused) {
  DbgReportCapture reports;
  Plane const plane;
  // The box runs from 1 to 1 in u and has no width to divide.
  EdgeTracer2d tracer = makeTracer(plane, {1, 0}, {1, 1});
  EXPECT_FALSE(tracer.isConstructedOK());
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  tracer.traceFaceEdges(getFace(*sheet, 0));
  EXPECT_FALSE(tracer.doFaceEdgesIntersect(getFace(*sheet, 0)));
  // One report for each of the two calls above, and none from the construction, which the capture
  // would have seen as well.
  EXPECT_EQ(reports.count("Invalid EdgeTracer2d"), 2);
}

}
