/*
 * Checks how the visible part of a filled face is divided into regions. FilledFace holds the face,
 * the lines that cut it and the resulting regions; a test adds cuts, calls rebuildVisibleRegion or
 * applySilhouettes, and compares the areas of the regions with values worked out by hand. Along
 * the way getAreas verifies that the regions keep the tag and the filling and have properly
 * oriented loops. Plane sheets come first, in parallel and perspective views, then cylinders,
 * whose cuts must follow the surface and whose silhouettes separate the side that is seen.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// One filled face, and lines in front of it.
struct FilledFace {
  SampleView m_view;
  GRep m_rep;
  Owner<GInstanceVHLR> m_record;
  Owner<Geometry> m_geom;
  Owner<FaceFaceVHLR> m_face;
  // The cut lines refer to these curves, so the curves are declared first and destroyed later.
  OwnerArr<GCurve> m_curves;
  OwnerArr<LineVHLR> m_cutLines;
  OwnerArr<FaceVHLR> m_regions;

  FilledFace(Owner<Geometry> geom, Trf const& trf = {}, bool perspective = false)
      : m_view(perspective),
        m_record(makeSampleInstance(m_view, m_rep, SiftModelDefault, trf)),
        m_geom(std::move(geom)) {
    Face* const face = getFace(*m_geom, 0);
    // An arbitrary number, by which getAreas recognises that a region descends from this face.
    face->setTag(7);
    face->getFillingForWrite()->setFlags(0);
    m_face = createFaceFaceVHLR(m_record.get(), m_record.get(), face, m_geom.get());
    EXPECT_TRUE(m_face->hasFlag(FaceVHLR::FILLED));
    if (perspective) {
      // One vector serves as both, because the plane passes through (0, 0, -1) and looks along the
      // same direction.
      XYZ const near(0, 0, -1);  // a point of the near plane, and its normal
      for (int i = 0; i < 2; ++i) m_view.getRecord().getCropPlanesFW().append(near);
      m_view.getRecord().computeClipDists(Trf());
    }
    (void)updateFaceViewBox(*m_face);
  }

  void addCut(XYZ const& start, XYZ const& end) {  // in the model
    m_curves.append(new GLine(start, end));
    m_cutLines.append(createGCurveVHLR(m_record.get(), nullptr, m_curves[m_curves.size() - 1], nullptr));
  }
  // Joins consecutive corners only, so a closed contour has to repeat its first corner at the end.
  void addCuts(std::vector<XYZ> const& corners) {
    for (size_t i = 1; i < corners.size(); ++i) addCut(corners[i - 1], corners[i]);
  }

  // Regions must look to the viewer and have their loops in order. Areas, from the smallest.
  std::vector<double> getAreas() const {
    std::vector<double> areas;
    for (int i = 0; i < m_regions.size(); ++i) {
      auto const& region = static_cast<FaceFaceVHLR const&>(*m_regions[i]);
      EXPECT_EQ(region.m_face->getTag(), 7);
      EXPECT_TRUE(region.hasFlag(FaceVHLR::REGION) && region.hasFlag(FaceVHLR::FILLED));
      EXPECT_TRUE(region.m_face->loopsOrientOk());
      // Signed, so a region with reversed loops would show up as a negative area instead of
      // passing.
      areas.push_back(region.m_face->computeArea(/*allowNegative=*/true));
    }
    std::sort(areas.begin(), areas.end());
    return areas;
  }
};

void expectAreas(FilledFace const& sample, std::vector<double> const& expected, double tol = 1e-9) {
  std::vector<double> const areas = sample.getAreas();
  ASSERT_EQ(areas.size(), expected.size());
  for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], expected[i], tol);
}

}

TEST(FaceRegions, linesCutAFaceIntoRegions) {
  Trf mirror, turned, shrunk;
  mirror.m[0][0] = -1;
  // Two axes change sign, which makes it a half turn about y and no mirroring. The face must be
  // two-sided in this view to be seen at all.
  turned.m[0][0] = turned.m[2][2] = -1;  // seen from behind
  struct {
    char const* m_name;
    Trf m_trf;
    bool m_isTwoSided;
  } const views[] = {
      {"from above", {}, false}, {"two-sided", {}, true}, {"mirrored", mirror, false}, {"from behind", turned, true}};
  for (auto const& view : views) {
    SCOPED_TRACE(view.m_name);
    Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {2, 2})});
    getFace(*sheet, 0)->setFlag(GF_TWO_SIDED, view.m_isTwoSided);
    FilledFace sample(std::move(sheet), view.m_trf);
    // Runs past both sides of the sheet and cuts off the strip above y = 3.
    sample.addCut({-1, 3, 1}, {5, 3, 1});
    sample.addCuts({{2.5, 1, 1}, {3.5, 1, 1}, {3.5, 2, 1}, {2.5, 2, 1}, {2.5, 1, 1}});
    sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/false, sample.m_regions);
    // The sheet has 16 - 1 = 15. The strip takes 4 and the closed square 1, which leaves 10 around
    // the hole and the square.
    expectAreas(sample, {1, 4, 10});
    for (int i = 0; i < sample.m_regions.size(); ++i)
      EXPECT_FALSE(sample.m_regions[i]->isBackFacing(false, false, /*ignoreNodeFlags=*/true));
  }
}

TEST(FaceRegions, separateContoursBecomeFaces) {
  FilledFace sample(
      makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {2, 2}), makeRectangle({6, 0}, {7, 1})}));
  sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/false, sample.m_regions);
  // No cut is needed for this: 16 - 1 = 15 with the hole, and the detached square with 1.
  expectAreas(sample, {1, 15});
}

TEST(FaceRegions, cutsOfAPerspectiveViewAreLiftedOntoTheFace) {
  Trf back;
  back.t[2] = -2000;
  FilledFace sample(makeSheet({makeRectangle({-1, -1}, {1, 1})}), back, /*perspective=*/true);
  // The shift puts it at a depth of 1000 and the face at 2000. Seen from the eye, y = 0.25 on the
  // line covers y = 0.5 on the face, which leaves 2 * 0.5 = 1 above and 2 * 1.5 = 3 below.
  sample.addCut({-1, 0.25, 1000}, {1, 0.25, 1000});  // half-way to the eye
  sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/true, sample.m_regions);
  expectAreas(sample, {1, 3}, 1e-6);
}

TEST(FaceRegions, cutsThatMeetWithinTheToleranceAlsoDivideAFaceNearTheViewer) {
  // Projection scales by 1000 / depth, so the gap of 0.00004 between the cuts grows to about 0.033
  // at 1.2 and to 0.01 at 4. The cuts must still count as joined at x = 0, or the face would stay
  // in one piece.
  for (double const dist : {1.2, 4.0}) {
    SCOPED_TRACE(dist);
    Trf back;
    back.t[2] = -dist;
    FilledFace sample(makeSheet({makeRectangle({-1, -1}, {1, 1})}), back, /*perspective=*/true);
    sample.addCut({-1, 0.5, 0}, {0, 0.5, 0});
    sample.addCut({0, 0.50004, 0}, {1, 0.50004, 0});
    sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/true, sample.m_regions);
    expectAreas(sample, {1, 3}, 1e-3);
  }
}

TEST(FaceRegions, nearlyStraightCutsLeaveFewPoints) {
  FilledFace sample(makeSheet({makeRectangle({0, 0}, {4, 4})}));
  Arr<double[3]> pnts;
  // 1001 points that leave the line y = 1 by at most 0.0001. The bulge changes the areas by about
  // 0.00025, well within the tolerance below.
  for (int i = 0; i <= 1000; ++i) pnts.append(XYZ(i * 0.004, 1 + 1e-4 * std::sin(i * PI / 1000), 1));
  GPolyLine needle;
  needle.setCoord(pnts);
  sample.m_cutLines.append(
      createGPolyLineVHLR(sample.m_record.get(), sample.m_record.get(), /*ownerFace=*/nullptr, &needle, nullptr));
  sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/false, sample.m_regions);
  expectAreas(sample, {4, 12}, 1e-3);
  for (int i = 0; i < sample.m_regions.size(); ++i) {
    Face const* const region = static_cast<FaceFaceVHLR const&>(*sample.m_regions[i]).m_face;
    int numPnts = 0;
    for (ConstEdgeLoopIter it(region->getFirstLoop()); !it.isDone(); it.increment()) numPnts += it.data()->numPnts();
    // Nearly all the points of the cut must have been dropped, though the areas stay right.
    EXPECT_LT(numPnts, 30);
  }
}

// A round hole with two edges, in (u, v).
static void addHole(Geometry& geom, Face* face, UV const& centre, double radius) {
  constexpr int NUM_SEGMENTS = 16;
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (int half : {0, 1}) {
    Arr<EdgePnt> pnts;
    for (int i = 0; i <= NUM_SEGMENTS; ++i) {
      // A hole runs against the outer loop: clockwise in (u, v), or counter-clockwise where the
      // face is oriented against its parameters. The second half starts at the angle where the
      // first one ends, so the two edges close the circle.
      double const angle = (half + double(i) / NUM_SEGMENTS) * (isFaceAgainstParameters(face) ? PI : -PI);
      pnts.append(EdgePnt(centre + UV(std::cos(angle), std::sin(angle)) * radius, nullptr));
    }
    auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  // The envelopes were skipped while the edges were added, so they are computed here once for the
  // complete loop.
  face->updateEnvelope(/*updateLoops=*/true);
}

// Cylinders about z are seen with their axis upwards, y away from the viewer.
static Trf getSideView() { return Trf(XYZ(1, 0, 0), XYZ(0, 0, -1), XYZ(0, 1, 0), XYZ()); }

TEST(FaceRegions, cutsOfACurvedFaceFollowItsSurface) {
  for (double const turn : {0.0, TWO_PI}) {  // also where the face lies in the next period
    SCOPED_TRACE(turn);
    Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
    // Negative angles give negative y, the side towards the viewer. The patch spans 0.8 * PI by 2.
    FilledFace sample(makePatch(std::move(surface), {turn - 0.9 * PI, 0}, {turn - 0.1 * PI, 2}), getSideView());
    // Lies in front of the cylinder, in the plane z = x + 1. The patch is symmetrical about its
    // middle, so the halves have 0.8 * PI each.
    sample.addCut({-2, -5, -1}, {2, -5, 3});
    sample.m_face->rebuildVisibleRegion(sample.m_cutLines, /*perspective=*/false, sample.m_regions);
    expectAreas(sample, {0.8 * PI, 0.8 * PI}, 0.01);

    // The cut is as near to the plane of the line as the surface is traced.
    int numPnts = 0;
    for (int i = 0; i < sample.m_regions.size(); ++i) {
      for (BoundaryPnt const& pnt : getBoundary(static_cast<FaceFaceVHLR&>(*sample.m_regions[i]).m_face))
        numPnts += std::fabs(pnt.pnt.z - 1 - pnt.pnt.x) < 0.01;
    }
    // A straight chord would have little more than its ends in that plane; this many points show
    // that the cut bends with the surface.
    EXPECT_GE(numPnts, 16);
  }
}

TEST(FaceRegions, silhouettesDivideACurvedFace) {
  for (bool const isSurfaceReversed : {false, true}) {
    for (bool const looksInwards : {false, true}) {
      SCOPED_TRACE(std::to_string(isSurfaceReversed) + std::to_string(looksInwards));
      Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
      // Reversing the surface would also turn the face round. The last argument of makePatch makes
      // up for it, so looksInwards alone decides which side is seen.
      if (isSurfaceReversed) surface->setOrientFlag(!surface->getOrientFlag());
      Owner<Geometry> patch =
          makePatch(std::move(surface), {0.5 * PI, 0}, {1.75 * PI, 2}, looksInwards != isSurfaceReversed);
      // The hole has to lie in the visible part: between 0.5 * PI and PI when the face looks
      // inwards, between PI and 1.75 * PI otherwise.
      addHole(*patch, getFace(*patch, 0), {looksInwards ? 0.75 * PI : 1.3 * PI, 1}, 0.3);
      FilledFace sample(std::move(patch), getSideView());

      Edge* const round = sample.m_geom->getEdgeList()[0];
      OwnerArr<LineVHLR> lines;
      lines.append(createEdgeVHLR(sample.m_record.get(), sample.m_record.get(), sample.m_face.get(), round,
                                  sample.m_geom.get()));
      // The result is false here as well as in the next test, where the division fails. Success is
      // told by DONE and the regions.
      EXPECT_FALSE(sample.m_face->applySilhouettes(lines, sample.m_regions, /*perspective=*/false));
      ASSERT_EQ(lines.size(), 3);  // the edge in two pieces, and the silhouette
      // The silhouette is at the angle PI, and the edge runs from 0.5 * PI to 1.75 * PI: 0.5 /
      // 1.25 = 0.4.
      EXPECT_NEAR(lines[0]->m_end, 0.4, 1e-6);
      EXPECT_TRUE(lines[2]->hasFlag(LineVHLR::OUTLINE));
      EXPECT_EQ(lines[2]->getParentGRep(), nullptr);
      EXPECT_TRUE(sample.m_face->hasFlag(FaceVHLR::DONE));
      // The visible part is 0.5 * PI or 0.75 * PI wide and 2 high, less the hole of radius 0.3.
      // Its 32 segments enclose about 0.002 less than the circle, hence the coarser tolerance.
      expectAreas(sample, {(looksInwards ? PI : 1.5 * PI) - 0.09 * PI}, 0.01);
      EXPECT_EQ(sample.m_regions[0]->getBaseFace(), sample.m_face.get());
    }
  }
}

// Edges that don't meet bound no region.
TEST(FaceRegions, facesThatCantBeDividedKeepTheirFilling) {
  Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1));
  Owner<Geometry> patch = makePatch(std::move(surface), {0.5 * PI, 0}, {1.75 * PI, 2});
  Edge* const edge = getFace(*patch, 0)->getFirstLoop()->first();
  // Shifts both ends of one edge by 0.01 along v, so it no longer touches its neighbours.
  for (EdgePnt* pnt : {&edge->m_first, &edge->m_last}) (*pnt)[0][1] += 0.01;
  FilledFace sample(std::move(patch), getSideView());
  OwnerArr<LineVHLR> lines;
  EXPECT_FALSE(sample.m_face->applySilhouettes(lines, sample.m_regions, /*perspective=*/false));
  // The silhouette is still found and handed over, though it divides nothing.
  EXPECT_EQ(lines.size(), 1);
  EXPECT_EQ(sample.m_regions.size(), 0);
  EXPECT_FALSE(sample.m_face->hasFlag(FaceVHLR::DONE));
}
