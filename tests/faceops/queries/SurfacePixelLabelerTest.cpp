/*
 * Checks which pixels of a grid over a face or surface get a label, and where in each pixel the
 * label is sampled. A small labeler turns the place (u, v) into a number, so a label tells where
 * it was asked for. Pixels outside the face succeed with the label -1, whereas bad input makes
 * getLabel() itself fail. The grid spans the domain passed in or, without one, the extent of the
 * surface.
 */
#include "faceops/queries/SurfacePixelLabeler.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/SurfaceUVLabeler.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// 100 u + v, rounded down; no answer for u > 50.
struct PlaceLabeler : SurfaceUVLabeler {
  // The label is written even where the call fails, so the tests can see that the caller does not
  // pass it on.
  Err getLabelForUV(double const uv[2], int* label) const override {
    *label = static_cast<int>(std::floor(100 * uv[0] + uv[1]));
    return uv[0] > 50 ? ERR_FAILURE : ERR_SUCCESS;
  }
};

int countLabels(SurfacePixelLabeler const& labeler, int const numPixels[2]) {
  int count = 0;
  for (int pixel[2] = {0, 0}; pixel[0] < numPixels[0]; ++pixel[0]) {
    for (pixel[1] = 0; pixel[1] < numPixels[1]; ++pixel[1]) {
      // Starting from a value other than -1 makes a pixel that is left unwritten count as
      // labelled.
      int label = 7;
      EXPECT_EQ(labeler.getLabel(pixel, &label), ERR_SUCCESS);
      count += label != -1;
    }
  }
  return count;
}

TEST(SurfacePixelLabelerTest, PixelsOutsideTheFaceHaveNoLabel) {
  std::vector<UV> const triangle = {{0, 0}, {4, 0}, {0, 4}}, rectangle = makeRectangle({0, 0}, {4, 2});
  double wide[2][2] = {{-2, -2}, {6, 6}}, inner[2][2] = {{1, 0.5}, {2, 1}};
  int const numPixels[2] = {8, 8};
  struct {
    char const* name;
    std::vector<UV> polygon;
    double (*domain)[2];
    // Centres on the boundary count. The triangle's own envelope gives pixels of 0.5, with 28
    // centres inside and 8 on the slanted side, 36 in all. The wide domain gives pixels of 1, of
    // which 4 * 2 = 8 have their centres in the rectangle.
    int numLabels;
  } const cases[] = {{"triangle", triangle, nullptr, 36},
                     {"triangle in a wide domain", triangle, wide, 10},
                     {"rectangle", rectangle, nullptr, 64},
                     {"rectangle in a wide domain", rectangle, wide, 8},
                     {"part of a rectangle", rectangle, inner, 64}};
  PlaceLabeler const places;
  for (auto const& test : cases) {
    for (bool const isShared : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << isShared);
      // Each run gets a new geometry, since sharing the surface changes it. The counts must be the
      // same either way.
      Owner<Geometry> const geom = makeSheet({test.polygon});
      Face* const face = getFace(*geom, 0);
      geom->allowSurfaceSharing(true);
      if (isShared) ASSERT_EQ(geom->shareSurface(face), ERR_SUCCESS);
      SurfacePixelLabeler const labeler(numPixels, face, places, test.domain);
      EXPECT_EQ(countLabels(labeler, numPixels), test.numLabels);
      EXPECT_EQ(labeler.getNumPixelsInFaceOrSurface(), test.numLabels);
    }
  }
}

TEST(SurfacePixelLabelerTest, FaceThatFillsPartOfASharedSurface) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {4, 2})});
  Face* const face = getFace(*geom, 0);
  // The envelope is widened before the surface is shared and fitted to the loops again afterwards.
  // The grid then spans 8 by 8 with pixels of 1, and 4 * 2 = 8 of them lie in the face; a grid
  // over the face alone would have all 64 labelled.
  face->updateEnvelopeForEnv(Envelope(UV(0, 0), UV(8, 8)), /*force=*/false);
  geom->allowSurfaceSharing(true);
  ASSERT_EQ(geom->shareSurface(face), ERR_SUCCESS);
  face->updateEnvelope(/*updateLoops=*/true);
  int const numPixels[2] = {8, 8};
  EXPECT_EQ(countLabels(SurfacePixelLabeler(numPixels, face, PlaceLabeler()), numPixels), 8);
}

TEST(SurfacePixelLabelerTest, SamplesAreMovedWithinTheirPixels) {
  Plane plane;
  plane.setEnvelope(Envelope(UV(0, 0), UV(10, 10)));
  int const numPixels[2] = {5, 5}, pixel[2] = {2, 3}, outside[2] = {5, 0};
  double toCorner[2] = {0.5, -0.5};
  PlaceLabeler const places;
  int label = 0;
  EXPECT_EQ(SurfacePixelLabeler(numPixels, &plane, places).getLabel(pixel, &label), ERR_SUCCESS);
  // Pixels are 2 wide, so the centre of pixel (2, 3) is (5, 7), which gives 100 * 5 + 7.
  EXPECT_EQ(label, 507);
  SurfacePixelLabeler const atCorner(numPixels, &plane, places, nullptr, toCorner);
  EXPECT_EQ(atCorner.getLabel(pixel, &label), ERR_SUCCESS);
  // The offset is a fraction of the pixel: half of 2 to the right and half of 2 down leads to (6,
  // 6).
  EXPECT_EQ(label, 606);
  EXPECT_EQ(atCorner.getLabel(outside, &label), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(label, -1);
}

TEST(SurfacePixelLabelerTest, BadInputGivesNoLabels) {
  Plane plane;
  int const numPixels[2] = {5, 5}, noPixels[2] = {5, 0}, pixel[2] = {0, 0};
  // An offset of 0.6 leaves the pixel, since 0.5 already reaches its edge.
  double domain[2][2] = {{60, 0}, {70, 1}}, flat[2][2] = {{0, 0}, {0, 1}}, far[2] = {0.6, 0};
  PlaceLabeler const places;
  Face const* const noFace = nullptr;
  DbgReportCapture const reports;
  SurfacePixelLabeler const labelers[] = {{numPixels, noFace, places},
                                          {noPixels, &plane, places, domain},
                                          {numPixels, &plane, places, domain, far},
                                          {numPixels, &plane, places, flat},
                                          {numPixels, &plane, places}};
  // These are the missing face, the grid without rows and the offset that is too large.
  EXPECT_EQ(reports.count("Invalid input for SurfacePixelLabeler constructor."), 3);
  EXPECT_EQ(reports.count("Degenerate surface domain"), 1);
  EXPECT_EQ(reports.count("Surface has an unset envelope"), 1);
  for (SurfacePixelLabeler const& labeler : labelers) {
    int label = 7;
    EXPECT_EQ(labeler.getLabel(pixel, &label), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(label, -1);
  }
  int label = 7;
  // The domain makes up for the unset envelope, but the first sample has u = 61, where the labeler
  // fails. Its error comes through, and the label it wrote is replaced by -1.
  EXPECT_EQ(SurfacePixelLabeler(numPixels, &plane, places, domain).getLabel(pixel, &label), ERR_FAILURE);
  EXPECT_EQ(label, -1);
}

}
