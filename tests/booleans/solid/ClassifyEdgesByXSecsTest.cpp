/*
 * Runs Booleans on pairs of sample solids as far as the classification of their edges, and
 * compares the kept edges with known results. An IntersectionGraph takes two operands and an
 * operation; classify drives its controller, and the checks read the classes and flags that the
 * controller has gathered. Two tests compare counts of kept edges and one compares area and volume
 * with a count of unit cells. The last one goes without a graph and asks a controller about single
 * edges made by hand.
 */
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>

#include "booleans/solid/SampleIntersectionGraph.h"
#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "topology/Orientation.h"
#include "topology/SampleRevolutions.h"

namespace {

int countKept(BooleanController const& controller) {
  return static_cast<int>(std::count_if(controller.m_edgeClass.begin(), controller.m_edgeClass.end(),
                                        [](auto const& entry) { return entry.second == EdgeClassKept; }));
}

// The steps build on each other and must run in this order. The first error ends the sequence and
// is returned, so a later step does not run on a half-finished graph.
Err classify(IntersectionGraph& graph) {
  if (Err const err = graph.build()) return err;
  if (Err const err = graph.controller.classifyIntersectionEdges()) return err;
  return graph.controller.classifyEdgesAtVertices();
}

struct Measures {
  double area = 0, volume = 0;
};

// Of the faces inside the kept edges, as these run around them.
Measures measurePlanarFaces(BooleanController const& controller) {
  // Vector areas, summed edge by edge. Around a closed loop the part that depends on the origin
  // cancels out, so the cross products can be taken from the coordinate origin, wherever the face
  // lies.
  std::map<Face const*, XYZ> areas;
  for (auto const& [edge, edgeClass] : controller.m_edgeClass) {
    if (edgeClass != EdgeClassKept) continue;
    XYZ start, end, twice;
    EXPECT_EQ(edge->getEndsXyz(start, end), ERR_SUCCESS);
    vecCross(start, end, twice);
    // An edge counts for both of its faces, with the sign reversed on the side where the loop runs
    // against it.
    for (int side : {0, 1})
      areas[edge->getFace(side)] = areas[edge->getFace(side)] + twice * (edgeRunsWithLoop(edge, side) ? 0.5 : -0.5);
  }
  Measures sum;
  for (auto const& [face, area] : areas) {
    // Any point of a plane will do here, since only its distance from the origin along the normal
    // is used.
    XYZ pnt, normal;
    face->evaluate(UV(), pnt, nullptr, nullptr, normal);
    sum.area += vecDot(area, normal);
    // The pyramid from the origin over the face. For a cube from 0 to 2 the face x = 2 gives 4 * 2
    // / 3, and so do y = 2 and z = 2, while the faces through the origin give 0; together that is
    // 8.
    sum.volume += vecDot(area, normal) * vecDot(pnt, normal) / 3;
  }
  return sum;
}

TEST(ClassifyEdgesByXSecsTest, KeptEdgesBoundTheResult) {
  struct {
    char const* name;
    std::function<Owner<Geometry>()> makeSecond;
    int numKept[3];  // union, difference, intersection
    bool changesFirst[3], hasCoincidentFaces;
  } const cases[] = {
      {"over a corner",
       [] {
         // Three edges of either box are cut in two. The union keeps 12 edges or outer halves of
         // each box and the 6 intersection edges, the difference 12 + 6 and the 3 inner halves of
         // the second box, the intersection 3 + 3 + 6.
         return makeBoxBetween({1, 1, 1}, {3, 3, 3});
       },
       {30, 21, 12},
       {true, true, true},
       false},
      {"inside",
       [] {
         return makeBoxBetween({0.5, 0.5, 0.5}, {1.5, 1.5, 1.5});
       },
       {12, 24, 12},
       {false, true, true},
       false},
      {"around",
       [] {
         return makeBoxBetween({-1, -1, -1}, {3, 3, 3});
       },
       {12, 0, 12},
       {true, true, false},
       false},
      {"apart",
       [] {
         return makeBoxBetween({5, 5, 5}, {6, 6, 6});
       },
       {24, 12, 0},
       {true, false, true},
       false},
      {"a drill",
       [] {
         // The intersection consists of four arcs and two straight edges between them. The
         // difference adds the 12 edges of the box to these 6. The union has the box, the four
         // arcs and, at either end, two straight pieces and two rim arcs: 12 + 4 + 8.
         return place(makeCylinder(0.5, 4), {1, 1, -1});
       },
       {24, 18, 6},
       {true, true, true},
       false},
      {"side by side",
       [] {
         // The four edges around the common face coincide in pairs and count once in the union: 24
         // - 4 = 20.
         return makeBoxBetween({2, 0, 0}, {4, 2, 2});
       },
       {20, 12, 0},
       {true, false, true},
       true},
      {"the same",
       [] {
         return makeBox({2, 2, 2});
       },
       {12, 0, 12},
       {false, true, false},
       true},
  };
  for (auto const& c : cases)
    for (BooleanType opType : {BtUnion, BtDifference, BtIntersect}) {
      SCOPED_TRACE(testing::Message() << c.name << ", operation " << opType);
      IntersectionGraph graph(makeBox({2, 2, 2}), c.makeSecond(), opType);
      ASSERT_EQ(classify(graph), ERR_SUCCESS);
      // The operation serves as the index, so the arrays of the cases must follow the order of the
      // enum values.
      EXPECT_EQ(countKept(graph.controller), c.numKept[opType]);
      EXPECT_EQ(graph.controller.m_geom0Changed, c.changesFirst[opType]);
      EXPECT_EQ(graph.controller.m_coincidentFacesMet, c.hasCoincidentFaces);
    }
}

// Whole coordinates make most of the boxes touch or lie flush.
TEST(ClassifyEdgesByXSecsTest, RandomBoxesHaveTheVolumeOfTheirCells) {
  constexpr int NUM_RUNS = 300, SIZE = 4;
  std::mt19937 rng(5);
  auto const draw = [&rng](int n) { return static_cast<int>(rng() % n); };
  for (int run = 0; run < NUM_RUNS; ++run) {
    XYZ low[2], high[2];
    for (int operand : {0, 1})
      for (int i = 0; i < 3; ++i) {
        low[operand][i] = draw(SIZE - 1);
        // Keeps the boxes at least 1 thick and below SIZE: from low = 2 only 3 can follow, from
        // low = 0 it is 1, 2 or 3.
        high[operand][i] = low[operand][i] + 1 + draw(SIZE - 1 - static_cast<int>(low[operand][i]));
      }
    auto const opType = static_cast<BooleanType>(draw(3));
    auto const isInResult = [&](XYZ const& cell) {
      bool in[2];
      // Cells are given by their centres, which lie at halves and so not on a face of a box with
      // whole coordinates.
      for (int operand : {0, 1}) in[operand] = Outline(low[operand], high[operand]).contains(cell);
      // The comparison binds before the conjunction: a cell of the first box must be in the second
      // one for an intersection and must not be for a difference.
      return opType == BtUnion ? in[0] || in[1] : in[0] && in[1] == (opType == BtIntersect);
    };
    Measures expected;
    // Starts one layer below the boxes, so that the faces at coordinate 0 are also found as a
    // change between neighbours.
    for (double x = -0.5; x < SIZE; ++x)
      for (double y = -0.5; y < SIZE; ++y)
        for (double z = -0.5; z < SIZE; ++z) {
          bool const isIn = isInResult({x, y, z});
          expected.volume += isIn;
          for (XYZ const& next : {XYZ(x + 1, y, z), XYZ(x, y + 1, z), XYZ(x, y, z + 1)})
            expected.area += isIn != isInResult(next);
        }

    IntersectionGraph graph(makeBoxBetween(low[0], high[0]), makeBoxBetween(low[1], high[1]), opType);
    ASSERT_EQ(classify(graph), ERR_SUCCESS) << run;
    Measures const found = measurePlanarFaces(graph.controller);
    EXPECT_NEAR(found.area, expected.area, 1e-6) << run;
    EXPECT_NEAR(found.volume, expected.volume, 1e-6) << run;
  }
}

// The poles of the sphere lie on the cylinder, where the parameters don't tell how the sphere goes on.
TEST(ClassifyEdgesByXSecsTest, SpheresReachCylindersWithTheirPoles) {
  struct {
    XYZ centre;
    int numKept;                                          // of the union
  } const cases[] = {{{0, 1, 0}, 8}, {{-1, 1, -1}, 11}};  // inside, touching along a circle; outside in part
  for (auto const& c : cases) {
    // The three vectors turn the axis of the cylinder to y. The points (0, 1, 1) and (0, 1, -1) of
    // the first sphere are then at distance 1 from it, which is the radius.
    IntersectionGraph graph(place(makeSphere(1), c.centre),
                            place(makeCylinder(1, 4), XYZ(), {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), BtUnion);
    ASSERT_EQ(classify(graph), ERR_SUCCESS);
    EXPECT_EQ(countKept(graph.controller), c.numKept);
  }
}

// Edges on z = 0 leave a cylinder's side at its middle.
TEST(ClassifyEdgesByXSecsTest, EdgesAwayFromTheOtherBodyAreClassifiedByTheirDirection) {
  struct {
    XYZ dir;
    // Where an edge is not classified, isOutside is not looked at. This concerns directions that
    // are almost, but not exactly, tangent.
    bool isClassified, isOutside;
  } const cases[] = {
      {{0, 1, 0}, true, true},         {{1, -1, 0}, true, false}, {{1, 0.0009, 0}, false, false},
      {{1, -0.0009, 0}, false, false}, {{1, 0, 0}, true, true},  // a tangent
  };
  Owner<Geometry> const cylinder = makeCylinder(), box = makeBox();
  Face* const shell = getFace(*cylinder, 0);
  VertexInfo vertex;
  // Filled in by hand as a vertex in the interior of the side face; the classification needs the
  // face together with the parameters of the point on it.
  vertex.m_xyz = {0, 1, 0};
  vertex.m_interiorFaces[0].m_pFace = shell;
  ASSERT_EQ(shell->projectPntToSurf(vertex.m_xyz, vertex.m_interiorFaces[0].m_uv), ERR_SUCCESS);
  for (bool isFlipped : {false, true}) {
    for (auto const& c : cases)
      for (BooleanType opType : {BtUnion, BtIntersect})
        for (int end : {0, 1}) {
          SCOPED_TRACE(testing::Message() << "case " << &c - cases << " flipped " << isFlipped << " operation "
                                          << opType << " end " << end);
          SampleFaceWithEdges faces;
          // The direction counts from the vertex. For end 1 the points are given in reverse, so
          // that the edge arrives there instead of starting.
          UV const start(0, 1), target(c.dir.x, 1 + c.dir.y), middle = (start + target) * 0.5;
          Edge* const edge =
              faces.addEdge(end == 0 ? std::vector{start, middle, target} : std::vector{target, middle, start},
                            Owner<Surface>(new Plane(XYZ(c.dir.y, -c.dir.x, 0), vertex.m_xyz)));
          PntOnEdge pnt(edge, end, end == 0 ? edge->m_first : edge->m_last);
          BooleanController controller(cylinder.get(), box.get(), opType, false, false, BooleanOptionsAbsorb(),
                                       /*shrinkBoxTest=*/true);
          bool discard, isClassified;
          EXPECT_EQ(controller.classifyIsolatedEdge(&vertex, 1, &pnt, &discard, &isClassified), ERR_SUCCESS);
          EXPECT_EQ(isClassified, c.isClassified);
          // An intersection discards what is outside and a union what is inside. With a flipped
          // normal the two change places: an outside edge is then kept by the intersection and
          // discarded by the union.
          if (c.isClassified) EXPECT_EQ(discard, (c.isOutside != isFlipped) == (opType == BtIntersect));
        }
    // The first flip prepares the second pass, the second one restores the face.
    shell->flipNormal();
  }
}

}
