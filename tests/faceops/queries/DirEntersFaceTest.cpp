/*
 * Tests dirEntersFace, which sorts a direction from a boundary point of a face into entering, not
 * entering, or running along a boundary edge or a cusp. The sheet cases find their boundary points
 * with findOnEdges and run a second time after turnOver, which must swap only the two edge
 * results. The cusp and pole cases build the point on the edge by hand, because there the
 * parameters matter as much as the position. The last test passes input that doesn't fit together
 * and checks the error, the output value and the report.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "faceops/queries/FaceEdges.h"
#include "intersection/PntOnEdge.h"
#include "topology/SampleSolids.h"

namespace {

// The point as one of each edge that it lies on.
std::vector<PntOnEdge> findOnEdges(Face* face, UV const& uv) {
  // A corner gives two entries, one for each edge that meets there, and a point inside a side
  // gives one. A point off the boundary gives an empty vector, so a caller that uses front() must
  // pass a boundary point.
  std::vector<PntOnEdge> found;
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  for (Edge* const edge : edges) {
    double t, dist;
    EdgePnt pnt;
    EXPECT_EQ(edge->projectUVPnt(face, uv, &t, &dist, nullptr), ERR_SUCCESS);
    // The projection also succeeds for edges that the point isn't on, so the distance decides. An
    // evalUV result other than zero is an error and drops the edge as well.
    if (dist > 1e-9 || edge->evalUV(t, &pnt)) continue;
    found.emplace_back(edge, t, pnt);
  }
  return found;
}

// The loop runs the other way on a face that looks the other way: the face covers the same points.
void turnOver(Face* face) {
  // Both steps belong together. Flipping the normal alone would leave the loops running the wrong
  // way round for the new normal, and the face would no longer cover the same points.
  face->flipNormal();
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->flipDir(/*pairwise=*/false);
}

TEST(DirEntersFaceTest, TellsInsideFromOutside) {
  std::vector<UV> const square = makeRectangle({0, 0}, {2, 2});
  std::vector<UV> const lShape = {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};
  // From corner {0, 0} the direction {1, 0.001} points just inside the square, yet it must count
  // as running along the bottom edge. The test thus requires an angular tolerance of at least
  // about 0.001 radians.
  double const tiny = 0.001;  // of a right angle: less than a tenth of a degree
  struct {
    std::vector<UV> polygon;
    UV pnt, dir;
    EntersFaceType type;
  } const cases[] = {
      {square, {1, 0}, {0, 1}, EFT_ENTERS},
      {square, {1, 0}, {0, -1}, EFT_DOES_NOT_ENTER},
      {square, {1, 0}, {1, 0}, EFT_ALONG_OUT_EDGE},
      {square, {1, 0}, {-1, 0}, EFT_ALONG_IN_EDGE},
      {square, {0, 0}, {1, 1}, EFT_ENTERS},
      {square, {0, 0}, {1, -1}, EFT_DOES_NOT_ENTER},
      {square, {0, 0}, {1, tiny}, EFT_ALONG_OUT_EDGE},
      {square, {0, 0}, {tiny, 1}, EFT_ALONG_IN_EDGE},
      {lShape, {1, 1}, {1, 1}, EFT_DOES_NOT_ENTER},
      {lShape, {1, 1}, {1, -1}, EFT_ENTERS},
      {lShape, {1, 1}, {-1, 0}, EFT_ENTERS},
      {lShape, {1, 1}, {0, 1}, EFT_ALONG_OUT_EDGE},
  };
  for (auto const& test : cases) {
    for (bool const isTurnedOver : {false, true}) {
      // The pointer difference is the index of the case in the table, so a failure names its row.
      SCOPED_TRACE(testing::Message() << &test - cases << (isTurnedOver ? " turned over" : ""));
      Owner<Geometry> const geom = makeSheet({test.polygon});
      Face* const face = getFace(*geom, 0);
      if (isTurnedOver) turnOver(face);
      EntersFaceType expected = test.type;
      // Reversed loops make the outgoing edge the incoming one. Entering and not entering stay as
      // they are, since the face covers the same points.
      if (isTurnedOver && expected == EFT_ALONG_OUT_EDGE) {
        expected = EFT_ALONG_IN_EDGE;
      } else if (isTurnedOver && expected == EFT_ALONG_IN_EDGE) {
        expected = EFT_ALONG_OUT_EDGE;
      }
      // At a corner the answer must be the same whichever of the two edges the point is given on.
      for (PntOnEdge const& pnt : findOnEdges(face, test.pnt)) {
        EntersFaceType type;
        Edge const* edge;
        double param;
        ASSERT_EQ(dirEntersFace(face, test.pnt, test.dir, pnt, TessEpsCntrl(), &type, &edge, &param), ERR_SUCCESS);
        EXPECT_EQ(type, expected);
        // An edge is returned just for the two results that name one. For the others the pointer
        // must be null, and param isn't looked at.
        ASSERT_EQ(edge != nullptr, type == EFT_ALONG_OUT_EDGE || type == EFT_ALONG_IN_EDGE);
        if (!edge) continue;
        EdgePnt found;
        // The parameter belongs to the returned edge, which at a corner may differ from the edge
        // of pnt. Evaluating it there must lead back to the tested point.
        EXPECT_EQ(edge->evalUV(param, &found), ERR_SUCCESS);
        EXPECT_LT(vecDist2d(found[0], test.pnt), 1e-9);
      }
    }
  }
}

// Between a quarter of a circle and its tangents, or around it.
TEST(DirEntersFaceTest, AtCuspsTheFaceIsThinOrAllAround) {
  // Loop direction and normal vary independently. If they match, the face is the thin region
  // between arc and tangents, of area 1 - PI/4. If just one is reversed, it is everything around
  // that region.
  for (bool const runsClockwise : {false, true}) {
    for (bool const isNormalFlipped : {false, true}) {
      // The trace reads 0, 1, 10 or 11: the tens stand for the clockwise loop, the units for the
      // flipped normal.
      SCOPED_TRACE(runsClockwise * 10 + isNormalFlipped);
      Geometry geom{TessEpsCntrl()};
      Edge* const arc = addQuarterCircle(geom, 1, /*isFlipped=*/true);
      Face* const face = arc->getFace(0);
      EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      UV const corners[] = {{1, 0}, {1, 1}, {0, 1}};
      // The sides run {1, 0} to {1, 1} to {0, 1}, and the arc appended after them closes the loop
      // back to {1, 0}. Appending in another order would break the chain of edges.
      for (int i : {0, 1}) {
        auto* const side = new Edge(&geom, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
        EXPECT_EQ(side->add2EdgePnts(0, corners[i], corners[i + 1], /*updateEnvelopes=*/false), ERR_SUCCESS);
        loop->append(side, /*updateEnvelopes=*/false);
      }
      loop->append(arc, /*updateEnvelopes=*/false);
      if (runsClockwise) loop->flipDir(/*pairwise=*/false);
      face->setNormalFlipped(isNormalFlipped);
      // Directions other than the cusp's own leave the thin face and enter the one around it.
      EntersFaceType const other = runsClockwise == isNormalFlipped ? EFT_DOES_NOT_ENTER : EFT_ENTERS;

      // At {1, 0} the tangent of the arc and the straight side both point along {0, 1}, so that
      // direction is the cusp in all four variants.
      PntOnEdge const cusp(arc, 0, arc->m_first);
      struct {
        UV dir;
        EntersFaceType type;
      } const cases[] = {{{0, 1}, EFT_ALONG_CUSP}, {{0, -1}, other}, {{1, 1}, other}, {{-1, 0}, other}};
      for (auto const& test : cases) {
        EntersFaceType type;
        EXPECT_EQ(dirEntersFace(face, corners[0], test.dir, cusp, TessEpsCntrl(), &type), ERR_SUCCESS);
        EXPECT_EQ(type, test.type) << test.dir.u << ' ' << test.dir.v;
      }
    }
  }
}

// At v = 0 all u values are the same point in space, so one apex point serves every case although
// u differs. The sector spans u from 0 to 1.5: 0.7 lies between its sides, 0 and 1.5 are on them,
// and 2 is outside.
TEST(DirEntersFaceTest, AtAPoleTheBoundaryCrossesTheParameterPlane) {
  Owner<Geometry> const geom = makeConeSector();
  Face* const face = getFace(*geom, 0);
  face->flipNormal();  // its loop runs clockwise
  Edge* const edge = face->getFirstLoop()->first();
  PntOnEdge const apex(edge, 0, edge->m_first);
  struct {
    UV pnt, dir;
    EntersFaceType type;
  } const cases[] = {
      {{0.7, 0}, {0, 1}, EFT_ENTERS},          {{0.7, 0}, {0, -1}, EFT_DOES_NOT_ENTER},
      {{0, 0}, {0.3, 1}, EFT_ENTERS},          {{0, 0}, {0, 1}, EFT_ALONG_OUT_EDGE},
      {{0, 0}, {-0.3, 1}, EFT_DOES_NOT_ENTER}, {{1.5, 0}, {0, 1}, EFT_ALONG_IN_EDGE},
      {{2, 0}, {0, 1}, EFT_DOES_NOT_ENTER},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    EntersFaceType type;
    EXPECT_EQ(dirEntersFace(face, test.pnt, test.dir, apex, TessEpsCntrl(), &type), ERR_SUCCESS);
    EXPECT_EQ(type, test.type);
  }
}

// Each row breaks one condition: a direction about 1.3e-9 long, a point without an edge, an edge
// of another face, and a uv that is 0.1 away from the point on the edge.
TEST(DirEntersFaceTest, BadInputIsRefused) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 2})}), other = makeSheet({makeCircle(5)});
  Face* const face = getFace(*geom, 0);
  // The foreign point has the same uv as the good one, so only the face it belongs to can give it
  // away.
  PntOnEdge const pnt = findOnEdges(face, {1, 0}).front(), foreign = findOnEdges(getFace(*other, 0), {1, 0}).front();
  struct {
    UV uv, dir;
    PntOnEdge pnt;
    char const* message;
  } const cases[] = {
      {{1, 0}, {9e-10, -9e-10}, pnt, "Input uvVec is degenerate."},
      {{1, 0}, {0, 1}, PntOnEdge(), "Null edge in dirEntersFace."},
      {{1, 0}, {0, 1}, foreign, "Inconsistent input for dirEntersFace."},
      {{1, 0.1}, {0, 1}, pnt, "Inconsistent input for dirEntersFace."},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    DbgReportCapture reports;
    // Starts with the opposite of the expected value, which shows that a refused call still writes
    // its output.
    EntersFaceType type = EFT_ENTERS;
    EXPECT_EQ(dirEntersFace(face, test.uv, test.dir, test.pnt, TessEpsCntrl(), &type), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(type, EFT_DOES_NOT_ENTER);
    EXPECT_EQ(reports.count(test.message), 1);
  }
}

}
