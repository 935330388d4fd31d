// The polygon of a loop.
#include <gtest/gtest.h>

#include <random>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TestBRep.h"

namespace {
// The order of the members matters: the loop needs the face, and makeRing() needs the loop.
// makeRing() leaves the edge to its caller, so the ring holds it.
struct Ring {
  TestPlaneFace m_face;
  GEdgeLoop m_loop{&m_face};
  Owner<GEdge> m_edge;
  explicit Ring(std::vector<UV> const& uvs) : m_edge(makeRing(&m_loop, uvs)) {}
};

std::vector<UV> const SQUARE = {UV(0, 0), UV(4, 0), UV(4, 4), UV(0, 4)};
// A square with a deep, slanting notch from the top.
std::vector<UV> const NOTCHED = {UV(0, 0), UV(4, 0), UV(4, 4), UV(3, 4), UV(1.5, 0.5), UV(2, 4), UV(0, 4)};

double distToSegment(UV const& p, UV const& a, UV const& b) {
  UV const side = b - a, toPnt = p - a;
  // Clamping keeps the foot on the segment: for p = (5, 1) and the side from (0, 0) to (4, 0), 20
  // / 16 becomes 1 and the distance is taken to the end (4, 0). The side must not have zero
  // length.
  double const t = std::clamp(vecDot2d(toPnt, side) / vecDot2d(side, side), 0.0, 1.0);
  return vecDist2d(toPnt, side * t);
}
}

TEST(LoopPolygon, NarrowsTheBoxToWhereAllPointsShareTheAnswer) {
  Ring ring(NOTCHED);
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(-1, 5), fraction(0, 1);
  double metric[2][2] = {{4, 0}, {0, 1}};  // u counts double
  for (double(*metricOrNone)[2] : {static_cast<double(*)[2]>(nullptr), metric}) {
    for (double const tol : {0.0, 0.05}) {
      // The metric gives a squared length of 4du² + dv², so tol reaches half as far in u. Taking
      // off 1e-12 lets corners lie right on the border.
      double const marginV = tol - 1e-12, marginU = metricOrNone ? marginV / 2 : marginV;
      double area = 0;
      for (int i = 0; i < 500; ++i) {
        UV const pnt(coordinate(random), coordinate(random));
        double box[2][2] = {{-10, -10}, {10, 10}};
        bool const inside = ring.m_loop.pntInsidePolygon(pnt, box, tol, metricOrNone);
        for (int c = 0; c < 2; ++c) ASSERT_TRUE(box[0][c] <= pnt[c] && pnt[c] <= box[1][c]);
        // No corner may lie within the box grown by the margins, unless the box has shrunk to no
        // width in u.
        for (UV const& corner : NOTCHED)
          EXPECT_FALSE(corner.u > box[0][0] - marginU && corner.u < box[1][0] + marginU &&
                       corner.v > box[0][1] - marginV && corner.v < box[1][1] + marginV && box[0][0] < box[1][0]);
        for (int k = 0; k < 5; ++k) {
          UV const other(box[0][0] + fraction(random) * (box[1][0] - box[0][0]),
                         box[0][1] + fraction(random) * (box[1][1] - box[0][1]));
          EXPECT_EQ(ring.m_loop.pntInsidePolygon(other), inside) << pnt.u << ' ' << pnt.v;
          // A box shrunk to the point promises no distance to the sides, and distToSegment()
          // measures without the metric.
          if (other == pnt || metricOrNone) continue;
          for (size_t j = 0; j < NOTCHED.size(); ++j)
            EXPECT_GE(distToSegment(other, NOTCHED[j], NOTCHED[(j + 1) % NOTCHED.size()]), tol - 1e-9);
        }
        if (inside) area += (box[1][0] - box[0][0]) * (box[1][1] - box[0][1]);
      }
      // Shrinking each box to its point would pass the checks above, so the boxes of inside points
      // must add up to more than 0.2 per try over all 500.
      EXPECT_GT(area / 500, 0.2) << "boxes too small to save a test";
    }
  }
}

TEST(LoopPolygon, ContainsLoopsThatMayTouchIt) {
  struct Row {
    char const* name;
    std::vector<UV> outer, inner;
    bool contains;
  };
  // Touching still counts as contained. The notch row shows that corners are not enough: all three
  // inner corners are corners of the outer loop, yet the triangle fills the notch outside it.
  for (Row const& row : {Row{"hole", SQUARE, {UV(1, 1), UV(2, 1), UV(1, 2)}, true},
                         Row{"beside", SQUARE, {UV(5, 1), UV(6, 1), UV(5, 2)}, false},
                         Row{"crossing", SQUARE, {UV(3, 1), UV(6, 1), UV(3, 2)}, false},
                         Row{"in a corner", SQUARE, {UV(0, 0), UV(2, 0), UV(0, 2)}, true},
                         Row{"corners on the sides", SQUARE, {UV(2, 0), UV(4, 2), UV(2, 4), UV(0, 2)}, true},
                         Row{"across the notch", NOTCHED, {UV(3, 4), UV(1.5, 0.5), UV(2, 4)}, false},
                         Row{"around", {UV(1, 1), UV(2, 1), UV(1, 2)}, SQUARE, false}}) {
    Ring outer(row.outer), inner(row.inner);
    // The first pass runs before the envelopes are set, the second with them; the answer must not
    // change.
    for (bool withEnvelopes : {false, true}) {
      if (withEnvelopes) {
        EXPECT_EQ(outer.m_edge->calculateEnvelope(0, &outer.m_loop.m_envelope), ERR_SUCCESS);
        EXPECT_EQ(inner.m_edge->calculateEnvelope(0, &inner.m_loop.m_envelope), ERR_SUCCESS);
      }
      // Starts out wrong, so a result that is never written fails the check.
      bool contains = !row.contains;
      EXPECT_EQ(outer.m_loop.containsLoop(&inner.m_loop, 1e-9, &contains), ERR_SUCCESS);
      EXPECT_EQ(contains, row.contains) << row.name;
    }
  }
  Ring open(SQUARE);
  open.m_loop.m_isOpen = true;
  GEdgeLoop empty;
  bool contains;
  EXPECT_EQ(Ring(SQUARE).m_loop.containsLoop(&open.m_loop, 1e-9, &contains), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Ring(SQUARE).m_loop.containsLoop(&empty, 1e-9, &contains), ERR_BAD_ARGUMENTS);
}

TEST(LoopPolygon, HasAreaAndCornersInLoopDirection) {
  Ring ring(SQUARE);
  EXPECT_DOUBLE_EQ(ring.m_loop.signedAreaOfPolygonWRTCoordSys(), 16);
  ring.m_edge->m_edgeFlags |= EF_FLIPPED;
  EXPECT_DOUBLE_EQ(ring.m_loop.signedAreaOfPolygonWRTCoordSys(), -16);

  Arr<UV> corners;
  for (GEdgeLoopPntIter iter(ring.m_loop); !iter.isDone(); iter.increment()) corners.append(iter.getUV());
  ASSERT_EQ(corners.size(), 4);
  // The flipped edge is walked from (0, 0) straight to (0, 4). The closing point is not given
  // twice, hence four corners.
  EXPECT_EQ(corners[1], UV(0, 4));

  DbgReportCapture reports;
  EXPECT_TRUE(GEdgeLoopPntIter(GEdgeLoop()).isDone());
  EXPECT_TRUE(GEdgeLoopPntIter(Ring({UV(1, 1)}).m_loop).isDone());
  EXPECT_EQ(reports.count("Invalid number of the GEdgeLoop points [0]."), 1);
  EXPECT_EQ(reports.count("Invalid number of the GEdgeLoop points [1]."), 1);
}
