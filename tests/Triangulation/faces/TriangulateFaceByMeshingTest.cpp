#include "Triangulation/faces/TriangulateFaceByMeshing.h"

#include <gtest/gtest.h>

#include <map>

#include "Triangulation/faces/StripChecks.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"

namespace {

using Polygons = std::vector<std::vector<UV>>;

// With sides that are straight in (u, v). The polygons are given as they run on a face that looks along Su x Sv.
struct SheetOn {
  Geometry geom{TessEpsCntrl()};
  Face* face;

  SheetOn(Surface* surface, Polygons polygons, bool isFlipped)
      : face(new Face(/*hist=*/nullptr, surface, &geom, isFlipped)) {
    for (std::vector<UV>& polygon : polygons) {
      if (isFaceAgainstParameters(face)) std::reverse(polygon.begin(), polygon.end());
      addLoop(polygon, /*isOpen=*/false);
    }
    face->updateEnvelope(/*updateLoops=*/true);
  }

  void addLoop(std::vector<UV> const& polygon, bool isOpen) {
    EdgeLoop* const loop = face->addLoop(/*atFront=*/isOpen, /*withChainEnvelopes=*/false);
    loop->m_isOpen = isOpen;
    for (size_t i = 0; i + isOpen < polygon.size(); ++i) addEdge(loop, {polygon[i], polygon[(i + 1) % polygon.size()]});
  }

  void addEdge(EdgeLoop* loop, std::vector<UV> const& uvs) {
    auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    for (UV const& uv : uvs) {
      ASSERT_EQ(edge->addEdgePnt(EdgePnt(uv, nullptr), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/false),
                ERR_SUCCESS);
    }
    loop->append(edge, /*updateEnvelopes=*/false);
  }
};

double getArea(Arr<double[2]> const& polygon) {
  double doubleArea = 0;
  for (int i = 0; i < polygon.size(); ++i) doubleArea += vecCross2d(polygon[i], polygon[(i + 1) % polygon.size()]);
  return doubleArea / 2;
}

// The facets look where the face looks, cover it once, and meet along whole sides: only the boundary is left over.
void checkFacets(FacetedTopology const& facets, double area, double boundaryLength) {
  double sum = 0;
  std::map<std::pair<int, int>, int> sides;
  for (int i = 0; i < facets.numFacets(); ++i) {
    double uvs[3][2], normals[3][3];
    XYZ pnts[3], cross;
    ASSERT_TRUE(facets.getFacetUVs(i, uvs) && facets.getFacetNormals(i, normals));
    facets.getFacetPnts(i, reinterpret_cast<double(*)[3]>(pnts));
    vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0], cross);
    EXPECT_GE(vecDot(cross, normals[0]), -1e-9);
    sum += std::fabs(vecCross2d(UV(uvs[1]) - UV(uvs[0]), UV(uvs[2]) - UV(uvs[0]))) / 2;
    for (int k = 0; k < 3; ++k) ++sides[{facets.getFacets()[i][k], facets.getFacets()[i][(k + 1) % 3]}];
  }
  EXPECT_NEAR(sum, area, 1e-6);

  double length = 0;
  for (auto const& [side, count] : sides) {
    EXPECT_EQ(count, 1);
    if (sides.count({side.second, side.first})) continue;
    UV a, b;
    facets.getUV(side.first, a);
    facets.getUV(side.second, b);
    length += vecDist2d(a, b);
  }
  EXPECT_NEAR(length, boundaryLength, 1e-6);
}

TEST(TriangulateFaceByMeshingTest, FacetsCoverTheFace) {
  Polygons const shapes[] = {
      {makeRectangle({0, 0}, {3, 2})},
      {makeRectangle({0, 0}, {3, 2}), makeHole({0.5, 0.5}, {1, 1.5}), makeHole({1.5, 1}, {2.5, 1.5})},
      {makeCircle(17, 1.5), makeHole({-0.3, -0.4}, {0.5, 0.6})},
      {{{0, 0}, {3, 0}, {3, 2}, {2.4, 0.6}, {1.8, 1.7}, {1.1, 0.6}, {0, 2}}},
      {{{0, 0}, {1, 0}, {1, 0.7}, {2, 0.7}, {2, 0}, {3, 0}, {3, 2}, {0, 2}}, {{0.5, 1.2}, {1.5, 1.7}, {2.5, 1.2}}},
      {makeRectangle({0, 0}, {1, 1}), makeRectangle({1.2, 0.5}, {3, 2})},
      // Holes that touch: on the isoline through their common corner both have a crossing there.
      {makeRectangle({0, 0}, {3, 2}), {{1, 0.5}, {1, 1}, {1.5, 0.75}}, {{1, 1}, {1, 1.5}, {1.5, 1.25}}},
  };
  std::function<Surface*()> const surfaces[] = {
      [] { return new Plane; },
      [] { return new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2); },
  };
  FacetCntrl cntrl;
  dbgCheckStrips = true;
  for (int i = 0; i < int(std::size(shapes)); ++i) {
    for (int kind = 0; kind < 4; ++kind) {
      for (bool const isOriented : {true, false}) {
        SCOPED_TRACE(testing::Message() << "shape " << i << ", kind " << kind << (isOriented ? "" : ", reversed"));
        Surface* const surface = surfaces[kind / 2]();
        surface->setOrientFlag(isOriented);
        SheetOn const sheet(surface, shapes[i], /*isFlipped=*/kind % 2);
        double area = 0, boundaryLength = 0;
        for (std::vector<UV> const& polygon : shapes[i]) {
          for (size_t k = 0; k < polygon.size(); ++k) {
            UV const a = polygon[k], b = polygon[(k + 1) % polygon.size()];
            area += vecCross2d(a, b) / 2;
            boundaryLength += vecDist2d(a, b);
          }
        }

        Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
        OwnerArr<Arr<double[2]>> outlines;
        EXPECT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, &outlines), ERR_SUCCESS);
        checkFacets(*facets, area, boundaryLength);
        double sum = 0;
        for (int k = 0; k < outlines.size(); ++k) sum += getArea(*outlines[k]);
        EXPECT_NEAR(sum, area, 1e-6);
      }
    }
  }
  dbgCheckStrips = false;
}

// Two turns of the boundary are just far enough apart for a strip, and the points between them lie on both its isolines.
TEST(TriangulateFaceByMeshingTest, PointsOnBothIsolinesOfAStrip) {
  std::vector<UV> const polygon = {{0, 0}, {3, 0}, {1.3, 1.00006}, {1.2, 1.00001}, {1.1, 1}, {1, 1.00002}, {0, 2}};
  SheetOn const sheet(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2), {polygon}, /*isFlipped=*/false);
  FacetCntrl cntrl;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  OwnerArr<Arr<double[2]>> outlines;
  ASSERT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, &outlines), ERR_SUCCESS);
  double area = 0;
  for (int i = 0; i < outlines.size(); ++i) area += getArea(*outlines[i]);
  EXPECT_NEAR(area, 2.65, 1e-4);
}

// A point on a side, close above the tip, brings an isoline there.
TEST(TriangulateFaceByMeshingTest, TipsThinnerThanTheTolerance) {
  std::vector<UV> const polygon = {{0, 0}, {1.5, 1.47}, {3, 0.001}, {3, 2}, {2, 2}};
  SheetOn const sheet(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2), {polygon}, /*isFlipped=*/false);
  FacetCntrl cntrl;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  OwnerArr<Arr<double[2]>> outlines;
  ASSERT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, &outlines), ERR_SUCCESS);
  double area = 0;
  for (int i = 0; i < outlines.size(); ++i) area += getArea(*outlines[i]);
  EXPECT_NEAR(area, 1.79425, 1e-4);
}

// Near the corner between two edges of three points, the curves through these lie the other way round than the points.
TEST(TriangulateFaceByMeshingTest, CurvesThatPassEachOther) {
  SheetOn sheet(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2), {}, /*isFlipped=*/false);
  EdgeLoop* const loop = sheet.face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  sheet.addEdge(loop, {{0, 0}, {1.5, 0.5}, {3, 2.7}});
  sheet.addEdge(loop, {{3, 2.7}, {3, 3.7}});
  sheet.addEdge(loop, {{3, 3.7}, {1.1, 0.5}, {0, 0}});
  sheet.face->updateEnvelope(/*updateLoops=*/true);
  FacetCntrl const cntrl;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  ASSERT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, /*outlines=*/nullptr), ERR_SUCCESS);
  checkFacets(*facets, 1.49, 10.1737076);
}

TEST(TriangulateFaceByMeshingTest, OpenLoopsArePassedOver) {
  SheetOn sheet(new Plane, {makeRectangle({0, 0}, {3, 2})}, /*isFlipped=*/false);
  sheet.addLoop({{1, 1}, {2, 1}, {2, 1.5}}, /*isOpen=*/true);
  FacetCntrl const cntrl;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  EXPECT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, /*outlines=*/nullptr), ERR_SUCCESS);
  checkFacets(*facets, 6, 10);

  Owner<FacetedTopology> none;
  EXPECT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &none, /*outlines=*/nullptr), ERR_BAD_ARGUMENTS);
  sheet.face->removeAllLoops();
  sheet.addLoop({{1, 1}, {2, 1}, {2, 1.5}}, /*isOpen=*/true);
  EXPECT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, /*outlines=*/nullptr), ERR_FAILURE);
}

TEST(TriangulateFaceByMeshingTest, StepsFromAWrongEnvelopeAreRefused) {
  auto* const plane = new Plane;
  SheetOn sheet(plane, {makeRectangle({0, 0}, {3, 2})}, /*isFlipped=*/false);
  double const low[2] = {0, 0}, high[2] = {1e-7, 2};
  plane->setEnvelope(Envelope(low, high));
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  FacetCntrl const cntrl;
  EXPECT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, &facets, /*outlines=*/nullptr), ERR_FAILURE);
}

// Beside a wrong point the curve of an edge swings out so far that steps are lost in its coordinates.
TEST(TriangulateFaceByMeshingTest, EdgesThatLeadFarAwayAreFollowedPointByPoint) {
  for (double const place : {1e20, 1e39}) {
    Owner<Geometry> const cylinder = makeCylinder();
    Face* const cap = getFace(*cylinder, 2);
    Edge* const edge = cylinder->getEdgeList()[0];
    edge->m_pnts[3][edge->getSide(cap)][1] = place;
    cap->updateEnvelope(/*updateLoops=*/true);
    Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
    FacetCntrl const cntrl;
    EXPECT_EQ(triangulateFaceByMeshing(cap, &cntrl, &facets, /*outlines=*/nullptr), ERR_SUCCESS);
  }
}

// An isoline, through a corner of the outer loop, crosses the edge shortly before its end.
TEST(TriangulateFaceByMeshingTest, OneEdgeAroundAHole) {
  SheetOn sheet(new Plane, {{{0, 0}, {3, 0}, {3, 2}, {1.4, 1.7}, {1.6, 1.9}, {0, 2}}}, /*isFlipped=*/false);
  std::vector<UV> circle;
  for (int i = 0; i <= 36; ++i) {
    double const angle = (7 - i) * PI / 18;
    circle.push_back(UV(1.5 + 0.4 * std::cos(angle), 0.8 + 0.4 * std::sin(angle)));
  }
  sheet.addEdge(sheet.face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false), circle);

  FacetCntrl const cntrl;
  OwnerArr<Arr<double[2]>> outlines;
  ASSERT_EQ(triangulateFaceByMeshing(sheet.face, &cntrl, /*topology=*/nullptr, &outlines), ERR_SUCCESS);
  double area = 0;
  for (int i = 0; i < outlines.size(); ++i) area += getArea(*outlines[i]);
  EXPECT_NEAR(area, 5.72 - 0.16 * PI, 0.005);
}

}
