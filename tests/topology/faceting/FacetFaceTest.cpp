/*
 * Turns faces into triangles with Face::facet and checks that these cover the face, stay near it
 * and look the same way. Most tests build a Facets object, whose constructor does the faceting and
 * checks the triangles, and compare its area with a known one. makeCntrl chooses the algorithm and
 * tolerance, and checkPatch runs the checks on part of a surface, unflipped and flipped. Tests
 * that need the boundary records, a failure or just an end to the search call facet themselves.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/FacetingInfo.h"
#include "topology/geometry/FaceIter.h"

namespace {

// Facets a face and checks each facet: its middle is on the face, and it looks where the face looks.
struct Facets {
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
  double area = 0;
  double distance = 0;  // from the surface, along its normal

  Facets(Face const& face, FacetCntrl const& cntrl) {
    EXPECT_TRUE(face.facet(cntrl, topology));
    for (int i = 0; i < topology->numFacets(); ++i) {
      XYZ pnts[3], normal;
      double uvs[3][2];
      // The cast relies on XYZ being three doubles in a row and nothing else.
      topology->getFacetPnts(i, reinterpret_cast<double(*)[3]>(pnts));
      EXPECT_TRUE(topology->getFacetUVs(i, uvs));
      // Left at full length: half of it is the area, and further down only the sign of its dot
      // product matters.
      vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0], normal);
      area += normal.length() / 2;

      UV const middle = (UV(uvs[0]) + UV(uvs[1]) + UV(uvs[2])) * (1.0 / 3);
      PntWithinState state;
      EXPECT_EQ(face.isPntWithinFace(middle, 1e-6, &state, nullptr, nullptr, false, nullptr, /*usePolygon=*/true),
                ERR_SUCCESS);
      // A middle on the border is fine, only one outside isn't.
      EXPECT_NE(state, PNT_OUTSIDE);
      // The strict comparison also rejects a triangle without area, whose cross product is zero.
      EXPECT_GT(vecDot(normal, measure(face, middle, (pnts[0] + pnts[1] + pnts[2]) * (1.0 / 3))), 0);
      // The middles of the sides are measured as well, since a chord can be farther from the
      // surface there than at the middle of the triangle. Only distance is of interest, so the
      // normal is dropped.
      for (int k = 0; k < 3; ++k) {
        int const next = (k + 1) % 3;
        measure(face, (UV(uvs[k]) + UV(uvs[next])) * 0.5, (pnts[k] + pnts[next]) * 0.5);
      }
    }
  }

 private:
  // Raises distance if pnt is farther from the face than anything before, and returns the normal
  // of the face at uv. Only the part along the normal counts, because a mean of corners and the
  // surface point at the mean of their parameters may differ sideways without harm.
  XYZ measure(Face const& face, UV const& uv, XYZ const& pnt) {
    XYZ onFace, normal;
    face.evaluate(uv, onFace, nullptr, nullptr, normal);
    distance = std::max(distance, std::fabs(vecDot(pnt - onFace, normal)));
    return normal;
  }
};

// The default tolerance is read from a fresh FacetCntrl, so these tests follow it when it changes.
FacetCntrl makeCntrl(int type, double tolerance = FacetCntrl().m_tolerance) {
  FacetCntrl cntrl;
  cntrl.m_triangulationType = type;
  cntrl.m_tolerance = tolerance;
  return cntrl;
}

TEST(FacetFaceTest, PlanarFacesKeepTheirHoles) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face* const face = getFace(*sheet, 0);
  for (bool const isFlipped : {false, true}) {
    // Sets the state instead of toggling it, so one sheet serves both rounds.
    face->setNormalFlipped(isFlipped);
    for (int const type : {FA_TRAPEZOIDS, FA_DELAUNAY, FA_REFINED_DELAUNAY}) {
      SCOPED_TRACE(testing::Message() << "type " << type << (isFlipped ? ", flipped" : ""));
      Facets const facets(*face, makeCntrl(type));
      EXPECT_NEAR(facets.area, 12, 1e-9);
      EXPECT_EQ(facets.topology->getDistributionOfNormals(), FacetedTopology::OnePerFace);
      // Refinement may add points, so its counts aren't fixed. Without it the 8 corners of an
      // outline with one hole give 8 + 2 - 2 = 8 triangles.
      if (type == FA_REFINED_DELAUNAY) continue;
      EXPECT_EQ(facets.topology->numFacets(), 8);
      EXPECT_EQ(facets.topology->numPoints(), 8);
    }
  }
}

// The two faces together are the side of a cylinder, 2 * PI * 1 * 3 = 6 * PI. Flat facets may miss
// that by one percent.
void checkCylinder(int type) {
  Owner<Geometry> const cylinder = makeCylinder(1, 3);
  double area = 0;
  for (int i : {0, 1}) area += Facets(*getFace(*cylinder, i), makeCntrl(type, 0.001)).area;
  EXPECT_NEAR(area, 6 * PI, 0.06 * PI);
}

TEST(FacetFaceTest, CylindersKeepTheirArea) {
  checkCylinder(FA_DELAUNAY);
  checkCylinder(FA_REFINED_DELAUNAY);
}

Owner<Surface> makeCone() { return Owner<Surface>(new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 0.6)); }

void checkPatch(Owner<Surface> surface, UV const& lo, UV const& hi, int type) {
  Geometry geom{TessEpsCntrl()};
  Envelope const box(lo, hi);
  surface->setEnvelope(box);
  // Measured while the surface is still at hand, before the face is made from it.
  double const area = measurePatch(*surface, lo, hi).area;
  Face* const face = makeFaceForEnvelope(surface, &geom, &box);
  ASSERT_TRUE(face);
  for (bool const isFlipped : {false, true}) {
    SCOPED_TRACE(isFlipped ? "flipped" : "");
    face->setNormalFlipped(isFlipped);
    Facets const facets(*face, makeCntrl(type));
    EXPECT_NEAR(facets.area, area, 0.025 * area);
    // The tolerance may be used up along u and along v.
    EXPECT_LT(facets.distance, 2 * FacetCntrl().m_tolerance);
  }
}

void checkAllKinds(int type) {
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    SCOPED_TRACE(kind.name);
    checkPatch(kind.make(), kind.lo, kind.hi, type);
  }
}

// So coarse that boundary points are left out: then the segments between the others set the size of the triangles.
TEST(FacetFaceTest, CoarseFacetsFollowTheirBoundary) {
  // The cylinder of checkCylinder a thousand times as large, so its area is a million times as
  // large, again within one percent.
  Owner<Geometry> const cylinder = makeCylinder(1000, 3000);
  FacetCntrl cntrl = makeCntrl(FA_REFINED_DELAUNAY, 12);
  cntrl.m_bndPntIncr = 6;
  double area = 0;
  for (int i : {0, 1}) area += Facets(*getFace(*cylinder, i), cntrl).area;
  EXPECT_NEAR(area, 6e6 * PI, 0.06e6 * PI);
}

TEST(FacetFaceTest, CurvedFacesAreCovered) { checkAllKinds(FA_REFINED_DELAUNAY); }

TEST(FacetFaceTest, FullTurnsAndPolesAreCovered) {
  Frame const frame = getObliqueFrame(/*leftHanded=*/false);
  // Half turns leave two sides apart; full turns make them meet. The cones have their apex at the
  // low end, at the high end or not at all, the sphere has both poles, and the last surface also
  // closes along its profile.
  for (double const turn : {PI, TWO_PI}) {
    SCOPED_TRACE(turn);
    checkPatch(makeCone(), {0, 0}, {turn, 3}, FA_REFINED_DELAUNAY);
    checkPatch(makeCone(), {0, -3}, {turn, 0}, FA_REFINED_DELAUNAY);
    checkPatch(makeCone(), {0, -3}, {turn, -1}, FA_TRAPEZOIDS);
    checkPatch(revolve(frame, getProfileArc(0, -HALF_PI, HALF_PI)), {0, -HALF_PI}, {turn, HALF_PI},
               FA_REFINED_DELAUNAY);
    checkPatch(revolve(frame, getProfileArc(5, -PI, PI)), {0, -PI}, {turn, PI}, FA_REFINED_DELAUNAY);
  }
}

// Who joins faces by their boundary records can't use any of an apex.
TEST(FacetFaceTest, ApexesLeaveNoBoundaryRecords) {
  Geometry geom{TessEpsCntrl()};
  Owner<Surface> surface = makeCone();
  UV const lo(0, 0), hi(TWO_PI, 3);
  Envelope const box(lo, hi);
  surface->setEnvelope(box);
  Face const* const face = makeFaceForEnvelope(surface, &geom, &box);
  ASSERT_TRUE(face);
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
  FacetingInfo info;
  ASSERT_TRUE(face->facet(makeCntrl(FA_REFINED_DELAUNAY, 0.01), topology, nullptr, &info));
  // The records of the vertices have to match the points of the topology one for one.
  EXPECT_EQ(info.m_vertexInfos.size(), topology->numPoints());
  for (TriInputEdgeSegOnFace const& seg : info.m_bndInfo.m_triInputEdgeSegsOnFace) EXPECT_FALSE(seg.m_bIsSingularEdge);
  // Added up here because this test passes an info to facet, which Facets doesn't.
  double area = 0;
  for (int i = 0; i < topology->numFacets(); ++i) {
    XYZ pnts[3], cross;
    topology->getFacetPnts(i, reinterpret_cast<double(*)[3]>(pnts));
    vecCross(pnts[1] - pnts[0], pnts[2] - pnts[0], cross);
    area += cross.length() / 2;
  }
  // A cone with half angle 0.6 and slant length 3 has a radius of 3 * sin(0.6), so its side is PI
  // * 3 * sin(0.6) * 3.
  EXPECT_NEAR(area, 9 * PI * std::sin(0.6), 0.1);
}

TEST(FacetFaceTest, StripsCoverCurvedFaces) {
  checkCylinder(FA_TRAPEZOIDS);
  checkAllKinds(FA_TRAPEZOIDS);
}

// A side that is straight in the parameters bends on a cone, and thin triangles lie along it.
TEST(FacetFaceTest, ThinFacetsDontTurnOver) {
  for (double const nappe : {1.0, -1.0}) {
    SCOPED_TRACE(nappe);
    std::vector<UV> corners = {{0, nappe}, {0.5, 3 * nappe}, {-0.5, 3 * nappe}};
    // Negating v turns the outline round, so the corners are reversed to keep it counterclockwise.
    if (nappe < 0) std::reverse(corners.begin(), corners.end());
    Owner<Geometry> const patch = makePatch(makeCone(), corners);
    (void)Facets(*getFace(*patch, 0), makeCntrl(FA_TRAPEZOIDS, 0.01));
  }
}

// A boundary that bends in the parameters has thin triangles along it, whatever was added inside.
TEST(FacetFaceTest, RefinedFacetsDontTurnOverAlongACut) {
  TaggedSolid const solid = makeSolid("difference sphere 0 0 0 0 0 1 1 0 0 2 sphere 1.6 0 0.8 0 0 1 1 0 0 2");
  ASSERT_TRUE(solid.m_geom);
  // The objects are thrown away at once; the checks are made in the constructor of Facets.
  for (ConstActiveFaceIter face(solid.m_geom.get()); !face.isDone(); face.increment())
    (void)Facets(*face.data(), makeCntrl(FA_REFINED_DELAUNAY));
}

// Around the apex and along the cut there are many ways to give thin facets other sides, and the search for one must end.
TEST(FacetFaceTest, FacetsOfACutConeSettle) {
  TaggedSolid const solid = makeSolid(
      "difference cone 0.488 -0.216 0.274 0.6 0 0.8 0 1 0 1.498 0 1.264 "
      "cone 0.784 0.852 -0.896 0.6 0 0.8 0 1 0 0.378 0.888 2.44");
  ASSERT_TRUE(solid.m_geom);
  for (ConstActiveFaceIter face(solid.m_geom.get()); !face.isDone(); face.increment()) {
    // Facets isn't used here: what matters is that the call returns, and with success.
    Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
    EXPECT_TRUE(face.data()->facet(makeCntrl(FA_TRAPEZOIDS, 0.01), topology));
  }
}

TEST(FacetFaceTest, AdditionalPointsInsideAreKept) {
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6}), makeRectangle({20, 0}, {29, 9})});
  Arr<double[2]> pnts;
  // Only (1, 1) and (22, 5) lie inside. (4, 4) is in the hole, (9, 5) on a side and (15, 5)
  // between the rectangles, so 2 points join the 12 corners.
  for (UV const& uv : {UV(1, 1), UV(4, 4), UV(9, 5), UV(22, 5), UV(15, 5)}) pnts.append(uv);
  FacetCntrl cntrl = makeCntrl(FA_DELAUNAY);
  // The control holds a pointer, so pnts has to live until the faceting is done.
  cntrl.m_pAdditionalPoints = &pnts;
  Facets const facets(*getFace(*sheet, 0), cntrl);
  EXPECT_NEAR(facets.area, 72 + 81, 1e-9);
  EXPECT_EQ(facets.topology->numPoints(), 12 + 2);
}

// A ring whose ends touch at one point: what lies within is cut off from the outside, but no hole.
TEST(FacetFaceTest, EnclosedGapsStayOpen) {
  UV const touch(3, 6);
  // One loop that passes through touch twice. The square has an area of 36 and the enclosed gap
  // one of 10, which leaves 26.
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {6, 0}, {6, 6}, touch, {5, 3}, {3, 1}, {1, 3}, touch, {0, 6}}});
  for (int const type : {FA_DELAUNAY, FA_REFINED_DELAUNAY}) {
    SCOPED_TRACE(type);
    EXPECT_NEAR(Facets(*getFace(*sheet, 0), makeCntrl(type)).area, 26, 1e-9);
  }
}

// Wants flat triangles in the parameters of the face.
class HeightTester : public FaceFacetingTriangleTester {
 public:
  static constexpr double MAX_HEIGHT = 0.4;

  // Has no state to carry over, so a new tester is as good as a copy.
  Owner<FaceFacetingTriangleTester> copy() const override { return Owner<HeightTester>(new HeightTester); }
  bool triangleIsAcceptable(UV const corners[3]) const override {
    // Given a braced list, minmax returns a pair of values rather than references, so the result
    // outlives the list.
    auto const [low, high] = std::minmax({corners[0].v, corners[1].v, corners[2].v});
    return high - low <= MAX_HEIGHT;
  }
};

TEST(FacetFaceTest, TrianglesAreJudgedInTheParametersOfTheFace) {
  // The face is 3 high, so triangles of at most 0.4 need at least 8 layers, which the shape of a
  // cylinder wouldn't call for by itself.
  Owner<Geometry> const cylinder = makeCylinder(10, 3);
  FacetCntrl cntrl = makeCntrl(FA_REFINED_DELAUNAY);
  Owner<FaceFacetingTriangleTester> tester(new HeightTester);
  ASSERT_EQ(cntrl.setTriangleTester(tester), ERR_SUCCESS);
  Facets const facets(*getFace(*cylinder, 0), cntrl);
  for (int i = 0; i < facets.topology->numFacets(); ++i) {
    double uvs[3][2];
    facets.topology->getFacetUVs(i, uvs);
    auto const [low, high] = std::minmax({uvs[0][1], uvs[1][1], uvs[2][1]});
    EXPECT_LE(high - low, HeightTester::MAX_HEIGHT + 1e-6);
  }
  // Asks the tester that the control holds, as that is where the faceting leaves its verdict.
  EXPECT_FALSE(cntrl.getTriangleTester()->isNotHonoured());

  // With no points added inside, triangles reach over more than 0.4, and the tester has to be told
  // that its wish wasn't met.
  cntrl.m_noRefinement = true;
  Facets const unrefined(*getFace(*cylinder, 0), cntrl);
  EXPECT_TRUE(cntrl.getTriangleTester()->isNotHonoured());
}

TEST(FacetFaceTest, FailuresLeaveNoFacets) {
  // A rectangle without height has an outline but no area. It fails quietly, whereas the face
  // without loops is reported.
  Owner<Geometry> const flat = makeSheet({makeRectangle({0, 0}, {4, 0})});
  Face const empty(nullptr, new Plane, nullptr, false);
  struct {
    Face const* face;
    char const* report;
  } const cases[] = {{&empty, "Empty face passed to Face::facet."}, {getFace(*flat, 0), nullptr}};
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
    // A point from before shows that a failed call empties the topology and doesn't just leave it
    // alone.
    topology->addPoint(XYZ(1, 2, 3));
    EXPECT_FALSE(test.face->facet(FacetCntrl(), topology));
    EXPECT_EQ(topology->numPoints(), 0);
    EXPECT_EQ(reports.get().size(), test.report ? 1 : 0);
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
  }
}

}
