// Two solids and the graph in which they intersect, as the classification finds it.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "booleans/solid/BooleanController.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

// The x axis goes to the first vector and so on.
inline Owner<Geometry> place(Owner<Geometry> geom, XYZ const& origin, XYZ const& x = {1, 0, 0},
                             XYZ const& y = {0, 1, 0}, XYZ const& z = {0, 0, 1}) {
  EXPECT_EQ(geom->transform(Trf(x, y, z, origin)), ERR_SUCCESS);
  return geom;
}

// The faces of both operands stand in the first, and nothing has been intersected yet.
struct IntersectionGraph {
  IntersectionGraph(Owner<Geometry> geom0, Owner<Geometry> geom1, BooleanType opType = BtIntersect)
      : first(std::move(geom0)),
        second(std::move(geom1)),
        controller(first.get(), second.get(), opType, false, false, BooleanOptionsAbsorb(), /*shrinkBoxTest=*/true) {
    first->setCurGeomGenerator(&generator);
    for (ActiveFaceIter face(second.get()); !face.isDone(); face.increment())
      controller.m_geom1Faces.append(face.data());
    for (int operand : {0, 1})
      EXPECT_EQ((operand == 0 ? first : second)
                    ->computeBBoxes(&controller.m_outlines[operand], &controller.m_faceOutlines,
                                    &controller.m_edgeOutlines, nullptr, /*keepEntries=*/true),
                ERR_SUCCESS);
    if (opType == BtDifference) {
      for (Face* face : controller.m_geom1Faces) Geometry::flipFaceAndEdgeLoops(face);
    }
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
