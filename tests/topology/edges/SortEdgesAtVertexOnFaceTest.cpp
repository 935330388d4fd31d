/*
 * Checks the order in which edges that share a vertex are met when going round that vertex on one
 * face. The helper builds a face in its own geometry, adds edges as lists of parameter points and
 * hands their ends to the sort, which answers with indices in the order of adding. Each test adds
 * all its edges before sorting, and the error of the last sort stays readable. The last test
 * covers the signed angle gap by itself.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/edges/CyclicSort.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"

namespace {

// Edges on one face, all at one vertex. Every second one is stored towards it.
class Vertex {
 public:
  explicit Vertex(Surface* surface, bool normalFlipped = false)
      : m_face(new Face(/*hist=*/nullptr, surface, &m_geom, normalFlipped)) {}

  // The points are given leaving the vertex. For the second, fourth and later even ones they are
  // stored reversed, so the vertex is then the last point and the end index is 1 instead of 0.
  void addEdge(std::vector<UV> pnts) {
    bool const isTowards = m_ends.size() % 2 == 1;
    if (isTowards) std::reverse(pnts.begin(), pnts.end());
    auto* const edge = new Edge(&m_geom, /*hist=*/nullptr, m_face, /*face1=*/nullptr, /*flip=*/false, false);
    for (UV const& uv : pnts)
      EXPECT_EQ(edge->addEdgePnt(EdgePnt(uv, nullptr), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/true),
                ERR_SUCCESS);
    // Tags fall as edges are added: 100, 99, 98. An order by tag therefore differs from the order
    // of adding.
    edge->setTag(100 - m_ends.size());
    m_ends.append(PntOnEdge(edge, isTowards ? 1 : 0, isTowards ? edge->m_last : edge->m_first));
  }
  void addStraightEdge(double degrees) {
    double const angle = degrees * PI / 180;
    addEdge({{0, 0}, {std::cos(angle), std::sin(angle)}});
  }
  // Leaves in the direction of u.
  void addBow(double curvature) {
    // An arc of radius 1 / |curvature| in 21 points, up to 0.4 radians.
    std::vector<UV> pnts;
    for (int i = 0; i <= 20; ++i) {
      double const angle = i * 0.02;
      pnts.push_back(UV(std::sin(angle), 1 - std::cos(angle)) * (1 / curvature));
    }
    // Dividing by a negative curvature mirrored both coordinates. Turning u back leaves a bow that
    // still starts along u but bends to negative v.
    if (curvature < 0)
      for (UV& pnt : pnts) pnt.u = -pnt.u;
    addEdge(pnts);
  }

  // Keeps the error in m_err instead of expecting success, as one test wants the sort to fail.
  std::vector<int> sort(int mode, bool* ambiguous = nullptr) {
    Arr<PntOnEdge*> ends;
    for (PntOnEdge& end : m_ends) ends.append(&end);
    Arr<int> order;
    m_err = sortEdgesAtVertexOnFace(ends, m_face, mode, &order, ambiguous);
    return {order.begin(), order.end()};
  }

  // Declared before m_face because the constructor hands its address to the new face.
  Geometry m_geom{TessEpsCntrl()};
  Face* m_face;
  Arr<PntOnEdge> m_ends;
  Err m_err = ERR_SUCCESS;
};

using Order = std::vector<int>;

TEST(SortEdgesAtVertexOnFace, goesRoundTheNormal) {
  for (bool const normalFlipped : {false, true}) {
    Vertex vertex(new Plane, normalFlipped);
    for (double const angle : {180, 0, 270, 90}) vertex.addStraightEdge(angle);
    bool isAmbiguous = true;
    // Indices 2, 1, 3, 0 stand for 270, 0, 90 and 180 degrees, which is counterclockwise. Flipping
    // the normal swaps what modes 0 and 1 give.
    EXPECT_EQ(vertex.sort(normalFlipped ? 1 : 0, &isAmbiguous), (Order{2, 1, 3, 0}));
    EXPECT_FALSE(isAmbiguous);
    EXPECT_EQ(vertex.sort(normalFlipped ? 0 : 1, &isAmbiguous), (Order{0, 3, 1, 2}));
    EXPECT_FALSE(isAmbiguous);
  }
}

TEST(SortEdgesAtVertexOnFace, ordersEqualEdgesByTag) {
  Vertex vertex(new Plane);
  for (double const angle : {0, 90, 90}) vertex.addStraightEdge(angle);
  bool isAmbiguous = false;
  // Both edges at 90 degrees coincide; index 2 has tag 98 and goes before index 1 with tag 99.
  EXPECT_EQ(vertex.sort(0, &isAmbiguous), (Order{0, 2, 1}));
  EXPECT_TRUE(isAmbiguous);
}

TEST(SortEdgesAtVertexOnFace, ordersTangentEdgesByCurvature) {
  for (bool const normalFlipped : {false, true}) {
    Vertex vertex(new Plane, normalFlipped);
    vertex.addBow(0.5);
    // Though 0.05 degrees is a little above the bows' tangent, the line must sort as straight,
    // between curvatures -0.5 and 0.5.
    vertex.addStraightEdge(0.05);
    vertex.addStraightEdge(90);
    vertex.addBow(-0.5);
    vertex.addBow(2);
    bool isAmbiguous = true;
    EXPECT_EQ(vertex.sort(normalFlipped ? 1 : 0, &isAmbiguous), (Order{3, 1, 0, 4, 2}));
    EXPECT_EQ(vertex.sort(normalFlipped ? 0 : 1, &isAmbiguous), (Order{2, 4, 0, 1, 3}));
    EXPECT_FALSE(isAmbiguous);
  }
}

TEST(SortEdgesAtVertexOnFace, goesRoundAnApex) {
  auto* const cone = new ConeSurf({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, XYZ(), 0.5);
  for (UV const& corner : {UV(0, 0), UV(TWO_PI, 3)}) cone->updateEnvelopeForPnt(corner);
  Vertex vertex(cone);
  // All four start at v = 0, the apex, so only u tells their directions apart.
  for (double const u : {2.0, 5.0, 1.0, 3.0}) vertex.addEdge({{u, 0}, {u, 3}});
  // The normal looks away from the axis, so that the apex is seen from below.
  EXPECT_EQ(vertex.sort(0), (Order{1, 3, 0, 2}));
  EXPECT_EQ(vertex.sort(1), (Order{2, 0, 3, 1}));
}

TEST(SortEdgesAtVertexOnFace, needsAGapToStartFrom) {
  Vertex vertex(new Plane);
  // Neighbours are about 0.097 degrees apart all the way round, so no gap is wide enough to begin
  // the order at.
  for (int i = 0; i < 3700; ++i) vertex.addStraightEdge(i * 360.0 / 3700);
  DbgReportCapture reports;
  vertex.sort(0);
  EXPECT_EQ(vertex.m_err, ERR_FAILURE);
  EXPECT_EQ(reports.count("Edges at vertex are cyclically dense."), 1);
}

TEST(AngleGap, goesTheNearestWayRound) {
  struct {
    double from, to;
    bool periodic;
    double gap;
    bool exceeds;
  } const cases[] = {
      {3, -3, true, TWO_PI - 6, true}, {3, -3, false, -6, true},    {-3, 3, true, 6 - TWO_PI, true},
      {1, 1.1, true, 0.1, false},      {1.1, 1, true, -0.1, false}, {0, TWO_PI, true, 0, false},
  };
  for (auto const& c : cases) {
    // Both results start with values the case doesn't expect, so a call that leaves them unwritten
    // is noticed.
    bool exceeds = !c.exceeds;
    double gap = 7;
    ASSERT_EQ(angleGapExceedsTol(c.from, c.to, 0.2, c.periodic, TWO_PI, &exceeds, &gap), ERR_SUCCESS);
    EXPECT_NEAR(gap, c.gap, 1e-12);
    EXPECT_EQ(exceeds, c.exceeds) << c.from << ' ' << c.to;
  }
  bool exceeds = false;
  // 7 is more than one period of about 6.283 away from 0, while the table's distance of exactly
  // one period is accepted.
  EXPECT_EQ(angleGapExceedsTol(0, 7, 0.2, true, TWO_PI, &exceeds, nullptr), ERR_BAD_ARGUMENTS);
}

}
