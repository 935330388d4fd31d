/*
 * Builds the graph of two operands that a boolean operation works on and checks its points,
 * segments and overlaps against expected counts. The operands hold both geometries and a
 * controller; some tests run buildGraph in one go, others call the first steps themselves and look
 * at the controller's lists afterwards. The second geometry's faces are copied first, then paired
 * with those of the first and turned if the operation needs it. A face that finds no pair ends in
 * the list of those to remove.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/SampleFaceOperands.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

Polygons makeSquare(double u, double v, double size) { return {makeRectangle({u, v}, {u + size, v + size})}; }

// A common stretch is entered at the edges of both faces and so counts twice: equal squares share
// 4 sides and give 8.
int countOverlaps(FaceBooleanController const& controller) {
  int count = 0;
  for (int i = 0; i < controller.m_graphEdges.size(); ++i) count += controller.m_graphEdges[i]->m_overlaps.size();
  return count;
}

TEST(FaceBooleanGraphTest, BoundariesAreCutWhereTheyMeetAndEachPieceKnowsItsPlace) {
  Polygons const square = makeSquare(0, 0, 2);
  Polygons const frame = {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})};
  struct {
    char const* name;
    Polygons second;
    // Overlapping squares have 8 corners and 2 crossings, 10 points; two sides of each are cut,
    // which makes 6 + 6 = 12 segments, the sum over all types.
    int numPnts, numOverlaps;
    int numSegments[5];  // by type
  } const cases[] = {
      {"overlapping", makeSquare(1, 1, 2), 10, 0, {0, 2, 4, 2, 4}},
      {"inside", makeSquare(0.5, 0.5, 1), 8, 0, {0, 0, 4, 4, 0}},
      {"side by side", makeSquare(2, 0, 2), 6, 2, {0, 1, 3, 1, 3}},
      {"sides shifted", makeSquare(2, 1, 2), 8, 2, {0, 1, 4, 1, 4}},
      {"corner at corner", makeSquare(2, 2, 2), 7, 0, {0, 0, 4, 0, 4}},
      {"corner on side", {{{2, 1}, {3, 0}, {3, 2}}}, 7, 0, {0, 0, 5, 0, 3}},
      {"equal", square, 4, 8, {0, 4, 0, 4, 0}},
      // The sides of the square run in the frame up to the hole.
      {"into a hole", frame, 13, 4, {0, 4, 2, 4, 8}},
  };
  // Which way the second face looks must not change any count.
  for (bool const looksDown : {false, true}) {
    for (auto const& c : cases) {
      SampleFaceOperands operands(square, c.second, FbtUnion, looksDown);
      operands.buildGraph();
      EXPECT_EQ(operands.controller.m_graphPoints.size(), c.numPnts) << c.name;
      EXPECT_EQ(countOverlaps(operands.controller), c.numOverlaps) << c.name;
      for (int type = 0; type < 5; ++type)
        EXPECT_EQ(operands.countSegments(FbEdgeSegmentType(type)), c.numSegments[type]) << c.name << type << looksDown;
    }
  }
}

// A face whose only edge comes back to its start.
Owner<Geometry> makeDisc(UV const& centre) {
  Owner<Geometry> geom = makeSheet(makeSquare(0, 0, 1));
  Face* const face = getFace(*geom, 0);
  Arr<Edge*> oldEdges;
  // The edges are collected first, since the iterator walks the very loops that are taken away
  // next.
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) oldEdges.append(it.data());
  face->removeAllLoops();
  for (Edge* edge : oldEdges) {
    for (int side : {0, 1}) {
      edge->setNext(nullptr, side);
      edge->setPrev(nullptr, side);
    }
    geom->removeEdge(edge);
  }
  auto* const edge = new Edge(geom.get(), nullptr, face, nullptr, false, false);
  // A repeated tag would make the geometry invalid, as BadOperandsAreRefused shows; the old edges
  // are gone by now.
  edge->setTag(101);
  std::vector<UV> circle = makeCircle(24, 1, centre);
  // Repeating the first point closes the edge: 24 points become 25.
  circle.push_back(circle.front());
  Arr<EdgePnt> pnts;
  for (UV const& uv : circle) {
    EdgePnt& pnt = pnts.extend();
    pnt[0][0] = uv.u;
    pnt[0][1] = uv.v;
  }
  edge->setEdgePnts(pnts, false);
  face->addLoop(false, false)->append(edge, false);
  face->updateEnvelope(true);
  return geom;
}

TEST(FaceBooleanGraphTest, ClosedEdgesAreHalved) {
  // The disc lies inside the square, or reaches over its right side.
  for (double const x : {2.0, 4.0}) {
    SampleFaceOperands operands(makeSheet(makeSquare(0, 0, 4)), makeDisc({x, 2}), FbtUnion);
    Edge const* const source = getFace(*operands.second, 0)->getFirstLoop()->first();
    operands.buildGraph();
    // The closed edge is cut in two. Around (2, 2) both halves lie inside; around (4, 2) the
    // circle also crosses the side at (4, 1) and (4, 3), which makes four pieces, two inside and
    // two outside.
    EXPECT_EQ(operands.countSegments(FbesIn1on0), 2);
    EXPECT_EQ(operands.countSegments(FbesIn1off0), x == 2 ? 0 : 2);
    FaceBooleanController const& controller = operands.controller;
    // Both halves are copies, and origins leads each back to the one edge of the operand.
    EXPECT_EQ(controller.m_geom1CopiedEdges.size(), 2u);
    for (Edge* edge : controller.m_geom1CopiedEdges) EXPECT_EQ(operands.origins.at(edge), source);
  }
}

TEST(FaceBooleanGraphTest, SecondFaceIsTurnedToSuitTheOperation) {
  struct {
    FaceBooleanType type;
    // Union, intersection and split want the second face to look the same way as the first, a
    // difference wants the opposite. With opposingOnly a face that already looks the same way
    // makes no pair.
    bool looksDown, keepWhole, opposingOnly;
    int flip;  // -1: no pair
  } const cases[] = {
      {FbtUnion, false, false, false, 0},     {FbtUnion, true, false, false, 1},
      {FbtIntersect, true, false, false, 1},  {FbtDifference, false, false, false, 1},
      {FbtDifference, true, false, false, 0}, {FbtSplit, false, true, false, 0},
      {FbtSplit, true, true, false, 1},       {FbtSplit, false, true, true, -1},
      {FbtSplit, true, true, true, 1},
  };
  for (auto const& c : cases) {
    Owner<Geometry> second = makeSheet(makeSquare(1, 1, 2));
    if (c.looksDown) Geometry::flipFaceAndEdgeLoops(getFace(*second, 0));
    SampleFaceOperands operands(makeSheet(makeSquare(0, 0, 2)), std::move(second), c.type, c.keepWhole, c.opposingOnly);
    FaceBooleanController& controller = operands.controller;
    EXPECT_EQ(controller.copyGeom1AndComputeFaceBoundingBoxes(), ERR_SUCCESS);
    EXPECT_EQ(controller.identifyCosurfaceFaces(), c.flip >= 0);
    ASSERT_EQ(controller.m_faces[1].size(), 1u);
    EXPECT_EQ(controller.m_facesToRemove.size(), c.flip >= 0 ? 0u : 1u);
    // Read only if there is a pair, as the map may be empty otherwise.
    if (c.flip >= 0) EXPECT_EQ(controller.m_bFlipGeomFacesFlags.begin()->second, c.flip == 1) << c.type << c.looksDown;
  }
}

TEST(FaceBooleanGraphTest, NeighborsThatAreTurnedAlikeKeepTheirCommonEdges) {
  // The small box stands in a corner of the large one, so that three of its faces take part.
  for (bool const isInsideOut : {false, true}) {
    SampleFaceOperands operands(makeBox({4, 4, 4}), makeBoxBetween({0, 0, 0}, {1, 1, 1}, isInsideOut), FbtSplit,
                                /*keepGeomWhole=*/true);
    operands.buildGraph();
    int numFaces = 0;
    for (Face* face : operands.controller.m_faces[1]) {
      // Only the faces in x = 0, y = 0 and z = 0 lie in a face of the large box; the rest are
      // skipped.
      if (!operands.controller.m_coSurfaceFaces[1].count(face)) continue;
      ++numFaces;
      EXPECT_TRUE(face->loopsOrientOk());
      EXPECT_EQ(operands.controller.m_faceOwnSegments.at(face).size(), 4u);
      for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
        // Neighboring faces share edges, so turning one face must not break the run around the
        // other: each edge still has to end where the next begins.
        Edge const* const next = it.data()->next(face);
        XYZ end, start;
        EXPECT_EQ(it.data()->evalxyz(1, face, end, nullptr, nullptr), ERR_SUCCESS);
        EXPECT_EQ(next->evalxyz(0, face, start, nullptr, nullptr), ERR_SUCCESS);
        EXPECT_LT(vecDist(end, start), 1e-9);
      }
    }
    EXPECT_EQ(numFaces, 3);
  }
}

TEST(FaceBooleanGraphTest, FacesFarApartTakePartInAUnionOnly) {
  struct {
    FaceBooleanType type;
    double distance;  // in vertex tolerances
    bool goesOn;
    // Half a tolerance away counts as touching: the face is copied, but the intersection does not
    // go on and the copy ends in the list for removal.
    unsigned numCopies;
  } const cases[] = {{FbtUnion, 1e6, true, 1}, {FbtIntersect, 1e6, false, 0}, {FbtIntersect, 0.5, false, 1}};
  for (auto const& c : cases) {
    double const tol = TessEpsCntrl().getVertexEps();
    SampleFaceOperands operands(makeSquare(0, 0, 2), makeSquare(2 + c.distance * tol, 0, 2), c.type);
    FaceBooleanController& controller = operands.controller;
    EXPECT_EQ(controller.copyGeom1AndComputeFaceBoundingBoxes(), ERR_SUCCESS);
    EXPECT_EQ(controller.m_faces[1].size(), c.numCopies);
    EXPECT_EQ(controller.continueWithDisjointGeometry(), c.goesOn);
    EXPECT_EQ(controller.m_facesToRemove.size(), c.goesOn ? 0u : c.numCopies);
  }
}

TEST(FaceBooleanGraphTest, BadOperandsAreRefused) {
  struct {
    char const* name;
    void (*damage)(Geometry&);
    // isValid is expected without keepWhole, isValidWhole with it; an edge with a face on both
    // sides is refused only without it.
    bool isValid, isValidWhole;
  } const cases[] = {
      {"sound", [](Geometry&) {}, true, true},
      {"one tag twice", [](Geometry& geom) { getFace(geom, 0)->setTag(101); }, false, false},
      {"face on side 1", [](Geometry& geom) { getFace(geom, 0)->getFirstLoop()->first()->swapSides(); }, false, false},
      {"two faces", [](Geometry& geom) { getFace(geom, 0)->getFirstLoop()->first()->setFace(1, getFace(geom, 0)); },
       false, true},
  };
  for (auto const& c : cases) {
    for (bool const keepWhole : {false, true}) {
      SampleFaceOperands operands(makeSheet(makeSquare(0, 0, 2)), makeSheet(makeSquare(1, 1, 2)), FbtSplit, keepWhole);
      c.damage(*operands.second);
      EXPECT_EQ(operands.controller.validateGeometry(true), keepWhole ? c.isValidWhole : c.isValid) << c.name;
    }
  }
}

TEST(FaceBooleanGraphTest, PointsCloseToTheToleranceAreReportedOnce) {
  struct {
    double distance;  // in vertex tolerances
    // Below 1 the points count as one, above it as two. Only distances near that limit are
    // reported, so 0.6 and 5 stay silent.
    char const* text;
  } const cases[] = {
      {0.6, nullptr}, {0.75, "equivalences as great as 0.75 "}, {1.5, "distances as low as 1.5 "}, {5, nullptr}};
  for (auto const& c : cases) {
    SampleFaceOperands operands(makeSquare(0, 0, 2), makeSquare(1, 1, 2));
    FaceBooleanController& controller = operands.controller;
    double const tol = controller.m_pTessEpsCntrl->getVertexEps();
    // No graph is built; two points placed by hand give one known distance.
    controller.m_graphPoints.append(new FbGraphPoint({0, 0, 0}));
    controller.m_graphPoints.append(new FbGraphPoint({c.distance * tol, 0, 0}));
    AString report;
    EXPECT_EQ(controller.reportSuspiciousPoints(true, &report), c.text != nullptr) << c.distance;
    if (c.text) EXPECT_NE(report.str().find(c.text), std::string::npos) << report.c_str();
  }
}

TEST(FaceBooleanGraphTest, FacesBesideACommonSegmentLieOnOneSideOrOnBoth) {
  struct {
    // At u = 2 the second square lies beyond the line x = 2, at u = 0 on the same side of it as
    // the first square.
    double u;
    FbEdgeFaceOverlap expected;
  } const cases[] = {{2, EfoOppositeSides}, {0, EfoSameSide}};
  for (bool const looksDown : {false, true}) {
    for (auto const& c : cases) {
      SampleFaceOperands operands(makeSquare(0, 0, 2), makeSquare(c.u, 0, 2), FbtUnion, looksDown);
      operands.buildGraph();
      FaceBooleanController const& controller = operands.controller;
      FbEdgeSegment const* shared[2] = {};  // at u = 2 or, for equal squares, any side
      for (int i = 0; i < controller.m_edgeSegments.size(); ++i) {
        FbEdgeSegment const* const segment = controller.m_edgeSegments[i];
        // Each square has one segment with both ends on x = 2, so one slot per operand is enough.
        if (segment->m_pStartPnt->m_pnt.x == 2 && segment->m_pEndPnt->m_pnt.x == 2)
          shared[segment->getOperand()] = segment;
      }
      ASSERT_TRUE(shared[0] && shared[1]);
      EXPECT_EQ(categorizeFaceOverlap(shared[0], 0, shared[1], 0), c.expected) << looksDown;
    }
  }
}

}
