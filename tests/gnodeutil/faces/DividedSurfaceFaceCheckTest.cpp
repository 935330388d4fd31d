/*
 * Checks which faces are reported as unsuitable for the divided surface code. A helper builds a
 * face on a given surface and envelope, runs the check and expects either no report or exactly one
 * with the given text. The cases go through surfaces with sides shrunk to points, ruled surfaces
 * reaching beyond their rules, and shared and offset surfaces.
 */
#include "gnodeutil/faces/DividedSurfaceFaceCheck.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

// What the check says of a face whose surface has that envelope.
void expectReport(Owner<Surface> surface, UV const& low, UV const& high, char const* expected, bool isShared = false) {
  surface->setEnvelope(Envelope(low, high));
  // Without the inner parentheses this line would declare a function instead of an object.
  Geometry geom((TessEpsCntrl()));
  auto* const face = new Face(/*hist=*/nullptr, surface.release(), &geom, /*normalFlipped=*/false);
  if (isShared) {
    // Sharing has to be allowed before it is asked for, and the face's envelope is set again once
    // the surface is shared.
    geom.allowSurfaceSharing(true);
    ASSERT_EQ(geom.shareSurface(face), ERR_SUCCESS);
    face->updateEnvelopeForEnv(Envelope(low, high), /*force=*/true);
  }
  // Capturing starts after the face is built, so reports from the setup are not counted.
  DbgReportCapture const reports;
  checkWhetherFaceBeHandledByDividedSurfaceCode(face);
  EXPECT_EQ(reports.get().size(), expected ? 1 : 0);
  if (expected) {
    EXPECT_EQ(reports.count(expected), 1);
  }
}

// A sheet over 4 x 4 points, of which some sides are points: at low u, high u, low v, high v.
Owner<Surface> makeSheetWithPoles(bool lowU, bool highU, bool lowV, bool highV) {
  Arr<XYZ> pnts;
  for (int j = 0; j < 4; ++j)
    for (int i = 0; i < 4; ++i) {
      bool const isAtPoleInU = (lowU && i == 0) || (highU && i == 3),
                 isAtPoleInV = (lowV && j == 0) || (highV && j == 3);
      // At a pole in v the whole row gets x = 0 and so falls on the one point (0, j). At a pole in
      // u the column falls on (i, 0). The product in z bends the rest out of the plane.
      double const x = isAtPoleInV ? 0 : i, y = isAtPoleInU ? 0 : j;
      pnts.append(XYZ(x, y, x * y * 0.1));
    }
  return HermiteSurf::create(4, 4, pnts);
}

TEST(DividedSurfaceFaceCheckTest, HermiteSurfacesWithSidesThatArePoints) {
  struct {
    bool poles[4];
    char const* expected;
  } const cases[] = {
      {{false, false, false, false}, nullptr},        {{true, false, false, false}, nullptr},
      {{false, false, true, true}, nullptr},          {{true, true, false, false}, "two opposite sides"},
      {{true, false, true, false}, "adjacent sides"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Surface> surface = makeSheetWithPoles(test.poles[0], test.poles[1], test.poles[2], test.poles[3]);
    ASSERT_TRUE(surface);
    // The corners are read while the surface is still owned here, since it is moved into the
    // helper below.
    double corners[2][2];
    ASSERT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
    expectReport(std::move(surface), corners[0], corners[1], test.expected);
  }
}

TEST(DividedSurfaceFaceCheckTest, RuledSurfacesThatProtrude) {
  GLine const line(XYZ(-2, 0, 0), XYZ(2, 0, 0)), shifted(XYZ(-2, 1, 0), XYZ(2, 1, 3));
  double const halfTurn[2] = {0, PI}, quarter[2] = {0, HALF_PI};
  // The half turn runs from (-2, 0, 0) to (2, 0, 0) and meets the line at both ends. The quarter
  // stops at (0, 0, 2) and shares just the start.
  GArc const bow(XYZ(), 2, XYZ(-1, 0, 0), XYZ(0, 0, 1), halfTurn),
      halfBow(XYZ(), 2, XYZ(-1, 0, 0), XYZ(0, 0, 1), quarter);
  struct {
    GCurve const* profile;  // the other one is the line
    UV low, high;
    char const* expected;
  } const cases[] = {
      {&bow, {0, 0}, {1, 1}, nullptr},
      {&bow, {-0.5, 0}, {1, 1}, "two merged rule ends' surface and protruding along U-axis"},
      {&halfBow, {0, 0}, {1, 1.5}, "single merged rule end' surface and protruding along V-axis"},
      {&shifted, {-0.5, 0}, {1, 1}, nullptr},
      {nullptr, {0, 0}, {1, 1.5}, "point-rule ruled surface and protruding along V-axis"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    expectReport(rule(Frame(), &line, test.profile), test.low, test.high, test.expected);
  }
}

TEST(DividedSurfaceFaceCheckTest, KindsOfSurfaces) {
  expectReport(Owner<Surface>(new Plane()), {0, 0}, {1, 1}, nullptr);
  // The same plane passed the check above, so sharing alone causes the report.
  expectReport(Owner<Surface>(new Plane()), {0, 0}, {1, 1}, "uses shared surfaces", /*isShared=*/true);
  GLine const line(XYZ(0, 0, 0), XYZ(4, 0, 0)), other(XYZ(0, 3, -1), XYZ(5, 4, 2));
  Owner<Surface> const ruled = rule(Frame(), &line, &other);
  expectReport(Owner<Surface>(new OffsetSurf(ruled.get(), 0.3, /*copyEnvelope=*/false)), {0, 0}, {1, 1},
               "uses offset surfaces");
}

}
