#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/FacetingAlgorithm.h"

namespace {

// Facets a face and checks each facet: its middle is on the face, and it looks where the face looks.
struct Facets {
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
  double area = 0;

  Facets(Face const& face, FacetCntrl const& cntrl) {
    EXPECT_TRUE(face.facet(cntrl, topology));
    for (int i = 0; i < topology->numFacets(); ++i) {
      XYZ pnts[3], normal, faceNormal;
      topology->getFacetPnts(i, reinterpret_cast<double(*)[3]>(pnts));
      vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0], normal);
      area += normal.length() / 2;
      double uvs[3][2];
      EXPECT_TRUE(topology->getFacetUVs(i, uvs));
      UV const middle = (UV(uvs[0]) + UV(uvs[1]) + UV(uvs[2])) * (1.0 / 3);
      PntWithinState state;
      EXPECT_EQ(face.isPntWithinFace(middle, 1e-6, &state), ERR_SUCCESS);
      EXPECT_NE(state, PNT_OUTSIDE);
      face.evaluate(middle, nullptr, nullptr, nullptr, faceNormal);
      EXPECT_GT(vecDot(normal, faceNormal), 0);
    }
  }
};

TEST(FacetFaceTest, PlanarFacesKeepTheirHoles) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face* const face = getFace(*sheet, 0);
  for (bool const isFlipped : {false, true}) {
    face->setNormalFlipped(isFlipped);
    for (int const type : {FA_TRAPEZOIDS, FA_DELAUNAY, FA_REFINED_DELAUNAY}) {
      SCOPED_TRACE(testing::Message() << "type " << type << (isFlipped ? ", flipped" : ""));
      FacetCntrl cntrl;
      cntrl.m_triangulationType = type;
      Facets const facets(*face, cntrl);
      EXPECT_NEAR(facets.area, 12, 1e-9);
      EXPECT_EQ(facets.topology->getDistributionOfNormals(), FacetedTopology::OnePerFace);
      if (type == FA_REFINED_DELAUNAY) continue;
      EXPECT_EQ(facets.topology->numFacets(), 8);
      EXPECT_EQ(facets.topology->numPoints(), 8);
    }
  }
}

}
