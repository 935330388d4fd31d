// The vertices and intersection edges of two solids.
#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

constexpr double PI_EXACT = std::numbers::pi;

// The x axis goes to the first vector and so on.
Owner<Geometry> place(Owner<Geometry> geom, XYZ const& origin, XYZ const& x = {1, 0, 0}, XYZ const& y = {0, 1, 0},
                      XYZ const& z = {0, 0, 1}) {
  EXPECT_EQ(geom->transform(Trf(x, y, z, origin)), ERR_SUCCESS);
  return geom;
}
Owner<Geometry> makeBoxAt(XYZ const& low, XYZ const& high) { return place(makeBox(high - low), low); }

// The faces of both operands stand in the first, and nothing has been intersected yet.
struct IntersectionGraph {
  IntersectionGraph(Owner<Geometry> geom0, Owner<Geometry> geom1)
      : first(std::move(geom0)),
        second(std::move(geom1)),
        controller(first.get(), second.get(), BtIntersect, false, false, BooleanOptionsAbsorb(),
                   /*shrinkBoxTest=*/true) {
    first->setCurGeomGenerator(&generator);
    for (ActiveFaceIter face(second.get()); !face.isDone(); face.increment())
      controller.m_geom1Faces.append(face.data());
    for (int operand : {0, 1})
      EXPECT_EQ((operand == 0 ? first : second)
                    ->computeBBoxes(&controller.m_outlines[operand], &controller.m_faceOutlines,
                                    &controller.m_edgeOutlines, nullptr, /*keepEntries=*/true),
                ERR_SUCCESS);
    first->transferContent(second.get());
  }

  Err build() {
    if (Err const err = controller.findVertices(/*transverseTest=*/false, nullptr)) return err;
    if (Err const err = controller.splitEdgesAtVertex()) return err;
    return controller.createIntEdges();
  }

  std::vector<Edge*> getIntEdges() const {
    std::vector<Edge*> edges;
    for (VertexInfo const& vertex : controller.m_vertices) {
      for (PntOnEdge const& pnt : vertex.m_pntsOnIntEdges) {
        if (std::find(edges.begin(), edges.end(), pnt.m_pEdge) == edges.end()) edges.push_back(pnt.m_pEdge);
      }
    }
    return edges;
  }

  LocalGeomGenerator generator;
  Owner<Geometry> const first, second;
  BooleanController controller;
};

double getLength(Edge const& edge) {
  constexpr int NUM_STEPS = 200;
  double length = 0;
  XYZ last, next;
  for (int i = 0; i <= NUM_STEPS; ++i, last = next) {
    EXPECT_EQ(edge.evalxyz(double(i) / NUM_STEPS, next, nullptr, nullptr), ERR_SUCCESS);
    if (i > 0) length += vecDist(last, next);
  }
  return length;
}

TEST(IntersectionGraphTest, FacesMeetAlongEdgesBetweenVertices) {
  struct {
    char const* name;
    Owner<Geometry> first, second;
    int numVertices, numEdges;
    double length;
  } cases[] = {
      {"boxes that overlap at a corner", makeBoxAt({0, 0, 0}, {2, 2, 2}), makeBoxAt({1, 1, 1}, {3, 3, 3}), 6, 6, 6},
      {"a block and a cylinder through it", makeBoxAt({-2, -2, 0}, {2, 2, 4}), place(makeCylinder(1, 6), {0, 0, -1}), 4,
       4, 4 * PI_EXACT},
      {"apart, though the boxes overlap", makeSphere(1), makeBoxAt({0.7, 0.7, 0.7}, {2, 2, 2}), 0, 0, 0},
      {"a sphere that touches a box", makeSphere(1), makeBoxAt({-2, 1, -2}, {2, 2, 2}), 0, 0, 0},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    IntersectionGraph graph(std::move(c.first), std::move(c.second));
    ASSERT_EQ(graph.build(), ERR_SUCCESS);
    EXPECT_EQ(graph.controller.m_numVertices, c.numVertices);
    std::vector<Edge*> const edges = graph.getIntEdges();
    EXPECT_EQ(int(edges.size()), c.numEdges);
    double length = 0;
    for (Edge const* edge : edges) length += getLength(*edge);
    EXPECT_NEAR(length, c.length, 1e-3 * (1 + c.length));
  }
}

}
