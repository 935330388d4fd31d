// Two flat geometries and the Boolean of their faces, to be run stage by stage.
#pragma once

#include <gtest/gtest.h>

#include "booleans/faceBooleans/FaceBooleanController.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

using Polygons = std::vector<std::vector<UV>>;

// Owns what the controller works on through raw pointers: two sheets or other geometries, the
// generator that tags the first one, and the edge origins. A test builds the operands, calls
// buildGraph and then looks at the controller's segments.
struct SampleFaceOperands {
  SampleFaceOperands(Owner<Geometry> geom0, Owner<Geometry> geom1, FaceBooleanType type, bool keepGeomWhole = false,
                     bool opposingOnly = false)
      : first(std::move(geom0)),
        second(std::move(geom1)),
        controller(first.get(), second.get(), type, /*copyHistAux=*/1, keepGeomWhole, opposingOnly,
                   /*geom1FaceMap=*/nullptr, /*geom1FaceMap2=*/nullptr, &origins, /*options=*/nullptr) {
    // The first operand's faces and edges must be in the generator's table before it becomes the
    // current generator.
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(first.get(), /*inactiveFaces=*/true, /*allEdges=*/true,
                                                    /*skipUntagged=*/true),
              ERR_SUCCESS);
    first->setCurGeomGenerator(&generator);
  }
  SampleFaceOperands(Polygons const& face0, Polygons const& face1, FaceBooleanType type = FbtUnion,
                     bool secondLooksDown = false)
      : SampleFaceOperands(makeSheet(face0), makeSheet(face1), type) {
    // The controller already holds a pointer to this sheet, so it is turned over in place, not
    // replaced.
    if (secondLooksDown) Geometry::flipFaceAndEdgeLoops(getFace(*second, 0));
  }

  // Up to where every segment knows whether it lies on the other operand.
  void buildGraph() {
    // Each stage uses what the ones before it left in the controller, so the order is fixed. A
    // failed expectation doesn't stop the later stages.
    EXPECT_TRUE(controller.validateGeometry(/*strict=*/true));
    EXPECT_EQ(controller.copyGeom1AndComputeFaceBoundingBoxes(), ERR_SUCCESS);
    EXPECT_TRUE(controller.identifyCosurfaceFaces());
    EXPECT_EQ(controller.initializeGraphEdges(), ERR_SUCCESS);
    EXPECT_EQ(controller.addIntersectionsToGraph(), ERR_SUCCESS);
    EXPECT_TRUE(controller.createEdgeSegments());
    EXPECT_EQ(controller.categorizeEdgeSegments(), ERR_SUCCESS);
  }
  int countSegments(FbEdgeSegmentType type) const {
    int count = 0;
    for (int i = 0; i < controller.m_edgeSegments.size(); ++i)
      count += controller.m_edgeSegments[i]->m_nSegmentType == type;
    return count;
  }

  // The controller comes last, as its constructor takes pointers to the members above. It is also
  // destroyed first, and the generator outlives the geometry that refers to it.
  LocalGeomGenerator generator;
  Owner<Geometry> first, second;
  EdgeOriginMap origins;
  FaceBooleanController controller;
};
