/*
 * Checks how an edge leaves a point on the boundary of a face. The answer is 0 for into the face,
 * 1 for out of it, 2 for along the boundary in its direction and 3 for along it backwards. Edges
 * are laid out in the parameter plane by setPnts and judged by classify, first by direction at a
 * straight side, then by curvature where directions agree.
 */
#include "intersection/edgeCrossings/EdgeEntersFace.h"

#include "intersection/edgeCrossings/SampleEdge.h"
#include "topology/SampleSolids.h"

namespace {

// Points in the parameter plane of a face.
void setPnts(Edge* edge, Face* face, std::vector<UV> const& uvs) {
  // The points belong to side 0 and have no counterpart on a second face. Old points are replaced,
  // so one edge can serve several cases.
  edge->setFace(0, face);
  Arr<EdgePnt> pnts;
  for (UV const& uv : uvs) pnts.append(EdgePnt(uv, nullptr));
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
}

int classify(Edge const& edge, double t, Face const* face, Edge const* boundary, double boundaryParam,
             bool useBoundaryDirection = false) {
  TessEpsCntrl const tols;
  // Not a valid answer, so a call that writes nothing is noticed.
  int result = -1;
  EXPECT_EQ(edgeEntersFace(&edge, face, boundary, t, boundaryParam, useBoundaryDirection, &tols, &result), ERR_SUCCESS);
  return result;
}

TEST(EdgeEntersFaceTest, DirectionsAtAStraightBoundary) {
  struct {
    UV dir;
    // The corner is (0, 0), where the side along +u follows the side coming down along -v. So (0,
    // 1) runs backwards along the previous side there, which gives 3, but leads inside from the
    // middle of the side.
    int atCorner, inMiddle, alongEdge;
  } const cases[] = {
      {{1, 1}, 0, 0, 2},  {{-1, -1}, 1, 1, 3}, {{1, 0}, 2, 2, 2},
      {{-1, 0}, 1, 3, 3}, {{0, 1}, 3, 0, 3},   {{0, -1}, 1, 1, 3},
  };
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 4}, {0, 4}}});
  Face* const face = getFace(*sheet, 0);
  Edge const* const side = face->getFirstLoop()->first();
  // What lies right of the loop is inside when the face looks against its parameters, whichever flag makes it so.
  for (bool const flipFace : {false, true})
    for (bool const flipSurface : {false, true}) {
      face->setNormalFlipped(flipFace);
      const_cast<Surface*>(face->getSurface())->setOrientFlag(!flipSurface);
      for (auto const& test : cases) {
        SCOPED_TRACE(&test - cases);
        Edge edge;
        // One flag set swaps 0 and 1, and both together cancel out. Answers 2 and 3 concern the
        // boundary only and stay: (1, 1) changes from 0 to 1, (1, 0) remains 2.
        auto const expected = [=](int result) { return result < 2 && flipFace != flipSurface ? 1 - result : result; };
        setPnts(&edge, face, {UV(0, 0), test.dir});
        EXPECT_EQ(classify(edge, 0, face, side, 0), expected(test.atCorner));
        // The same corner seen from the end of the previous side must give the same answer.
        EXPECT_EQ(classify(edge, 0, face, side->prev(face), 1), expected(test.atCorner));
        // Here only the side's own direction counts: a positive component along +u gives 2 and the
        // rest 3, even for (0, 1) at a right angle. Flipping has no effect.
        EXPECT_EQ(classify(edge, 0, face, side, 0, /*useBoundaryDirection=*/true), test.alongEdge);
        setPnts(&edge, face, {UV(2, 0), UV(2, 0) + test.dir});
        EXPECT_EQ(classify(edge, 0, face, side, 0.5), expected(test.inMiddle));
      }
    }
}

std::vector<UV> makeArc(double radius, double start, double end) {
  std::vector<UV> uvs;
  for (int i = 0; i <= 20; ++i) {
    double const angle = start + (end - start) * i / 20;
    // The centre is at (0, 1 - radius), so the arcs touch each other at (0, 1), at the angle
    // HALF_PI, whatever their radius.
    uvs.emplace_back(radius * std::cos(angle), 1 - radius + radius * std::sin(angle));
  }
  return uvs;
}

TEST(EdgeEntersFaceTest, TangentEdgesAreToldApartByCurvature) {
  Edge upper, lower;  // outlive the loop
  Face face(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  setPnts(&upper, &face, makeArc(1, 0, PI));
  setPnts(&lower, &face, makeArc(1, PI, TWO_PI));
  EdgeLoop* const loop = face.addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  loop->append(&upper, false);
  loop->append(&lower, false);
  for (double const turn : {1.0, -1.0}) {
    struct {
      double radius;
      // The face is the unit disc. Radius 2 bends less than its rim and stays outside, radius 0.5
      // bends more and goes inside, whichever way they run. Radius 1 is the rim itself, so only
      // its direction is left to tell.
      int expected;
    } const cases[] = {{2, 1}, {0.5, 0}, {1, turn > 0 ? 2 : 3}};
    for (auto const& test : cases) {
      Edge edge;
      setPnts(&edge, &face, makeArc(test.radius, HALF_PI - turn, HALF_PI + turn));
      EXPECT_EQ(classify(edge, 0.5, &face, &upper, 0.5), test.expected) << test.radius << ' ' << turn;
    }
  }
}

}
