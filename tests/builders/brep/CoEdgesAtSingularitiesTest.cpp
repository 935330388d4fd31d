/*
 * Checks that an edge leaving a singular point is moved by whole turns in u to suit the edge
 * arriving there. Each case puts two meridian edges on a cone or sphere face, passes them to the
 * adjustment and reads the second edge back. Its two points must move together, while v stays as
 * it was.
 */
#include "builders/brep/CoEdgesAtSingularities.h"

#include <gtest/gtest.h>

#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

namespace {

Owner<Edge> makeEdge(Face* face, UV const& from, UV const& to) {
  Owner<Edge> edge(new Edge(nullptr, nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false));
  EXPECT_EQ(edge->add2EdgePnts(0, from, to, /*updateEnvelopes=*/false), ERR_SUCCESS);
  return edge;
}

// Sectors of a cone and of a sphere, whose loops come up one meridian to the singular point and leave along another.
TEST(CoEdgesAtSingularitiesTest, SectorsStayWithinOnePeriod) {
  struct {
    bool isNormalFlipped;
    double arrival, departure;  // angles
    // Turns that the second edge must move. From arrival 0, departure 1.5 - 2 pi needs one turn to
    // reach 1.5; on a flipped face, arrival 1.5 and departure 2 pi need -1, which ends at 0, below
    // the arrival.
    int periods;
    // Equal angles leave no sector between the edges, so that case expects ERR_SINGULAR and an
    // unmoved edge.
    Err err = ERR_SUCCESS;
  } const cases[] = {
      {false, 0, 1.5, 0},      {false, 0, 1.5 - TWO_PI, 1}, {false, 0, 1.5 + TWO_PI, -1},   {true, 1.5, 0, 0},
      {true, 1.5, TWO_PI, -1}, {true, 1.5, -TWO_PI, 1},     {false, 1, 1, 0, ERR_SINGULAR},
  };
  for (bool const isSphere : {false, true})
    for (auto const& test : cases) {
      SCOPED_TRACE(testing::Message() << (isSphere ? "sphere " : "cone ") << &test - cases);
      XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
      // Both with the singular point at the low end of v.
      GArc const meridian(XYZ(), 1.0, XYZ(0, 0, -1), x, UV(0, PI));
      Owner<Surface> surface(isSphere ? static_cast<Surface*>(new SurfRev(x, y, z, XYZ(), &meridian))
                                      : new ConeSurf(x, y, z, XYZ(), 0.5));
      Face face(nullptr, surface.release(), nullptr, test.isNormalFlipped);
      Owner<Edge> const prev = makeEdge(&face, {test.arrival, 1}, {test.arrival, 0});
      Owner<Edge> const next = makeEdge(&face, {test.departure, 0}, {test.departure, 1});
      TessEpsCntrl const tols;
      EXPECT_EQ(adjustEdgeForPeriodicityAtASingularity(prev.get(), next.get(), &face, &tols), test.err);
      for (int i : {0, 1}) {
        EXPECT_NEAR(next->getPnt(i)[0][0], test.departure + test.periods * TWO_PI, 1e-9);
        EXPECT_EQ(next->getPnt(i)[0][1], i);
      }
    }
}

}
