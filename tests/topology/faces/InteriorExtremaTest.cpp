/*
 * Checks the search for points inside a face at which it reaches farthest in given directions, and
 * the bounding boxes that depend on such points. Most tests build a surface, limit it with an
 * envelope and wrap it in a PatchFace; then findInteriorExtremaInDirections fills one list of UVs
 * for each direction, with lows and highs kept apart. An extreme on the border leaves its list
 * empty. The points found are evaluated on the face and compared with positions known from the
 * shape.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"
#include "topology/faces/FaceSwitches.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

// geom comes before face because members are initialised in that order and the face is made from
// &geom.
struct PatchFace {
  Geometry geom{TessEpsCntrl()};
  Face* face;

  explicit PatchFace(Owner<Surface> surface) : face(makeFaceForEnvelope(surface, &geom)) {}
};

// Over x and y from -2 to 2.
Owner<Surface> makeDome(double topX, double height) {
  Arr<XYZ> pnts;
  // With height 1 and topX 0 the middle is at 0 and the corners at -(4 + 4) / 4 = -2. A topX of
  // 0.3 puts the top between two columns of points, a topX of 0 right on one of them.
  for (int j = -2; j <= 2; ++j)
    for (int i = -2; i <= 2; ++i) pnts.append(XYZ(i, j, -height * ((i - topX) * (i - topX) + j * j) / 4));
  Owner<HermiteSurf> surface = HermiteSurf::create(5, 5, pnts);
  double corners[2][2];
  // EXPECT rather than ASSERT, since ASSERT returns without a value and can't be used in a
  // function that returns one.
  EXPECT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
  surface->setEnvelope(Envelope(corners));
  return surface;
}

TEST(InteriorExtremaTest, DomesHaveOneTop) {
  Arr<double[3]> dirs;
  for (XYZ const& dir : {X, Z, -Z}) dirs.append(dir);
  struct {
    char const* name;
    double topX, height;
  } const cases[] = {{"shifted", 0.3, 1}, {"symmetric", 0, 1}, {"symmetric and shallow", 0, 0.2}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    PatchFace const dome(makeDome(test.topX, test.height));
    Arr<Arr<UV>> lows, highs;
    ASSERT_EQ(dome.face->findInteriorExtremaInDirections(dirs, &lows, &highs), ERR_SUCCESS);
    ASSERT_TRUE(lows.size() == 3 && highs.size() == 3);
    // Along X the dome is farthest at its border, so neither list gets a point.
    EXPECT_TRUE(lows[0].empty() && highs[0].empty());
    EXPECT_TRUE(lows[1].empty() && highs[2].empty());
    // The top is the highest point along Z and therefore the lowest along -Z.
    ASSERT_TRUE(highs[1].size() == 1 && lows[2].size() == 1);
    XYZ top, normal;
    dome.face->evaluate(highs[1][0], top, nullptr, nullptr, normal);
    EXPECT_TRUE(vecsAreParallelExact(normal, Z));
    // The surface passes through samples of a paraboloid, so its top may be slightly off 0.3. In y
    // the samples are symmetric, which allows a much tighter bound.
    EXPECT_NEAR(top.x, test.topX, 0.03);
    EXPECT_NEAR(top.y, 0, 1e-9);

    Outline box;
    ASSERT_EQ(dome.face->computeBBox(TessEpsCntrl(), &box), ERR_SUCCESS);
    // The border of the symmetric dome of height 1 gets no higher than about -1, so a box drawn
    // round the border alone would miss the top.
    EXPECT_GE(box.m_max[2], top.z);

    // Older journal files expect that a direction without extrema ends the search.
    DebugModes::UseEarlyReturnInFindInteriorExtremaInDirections.set(true);
    // X comes first and has no extrema, so the search ends before it gets to Z. The lists still
    // have one entry for each direction.
    ASSERT_EQ(dome.face->findInteriorExtremaInDirections(dirs, &lows, &highs), ERR_SUCCESS);
    DebugModes::UseEarlyReturnInFindInteriorExtremaInDirections.set(false);
    EXPECT_TRUE(highs.size() == 3 && highs[1].empty());
  }
}

// The half of a sphere at positive y, and the outer half of a torus' tube.
TEST(InteriorExtremaTest, SurfacesOfRevolutionBulgeInTheirMeridians) {
  double const halfTurn[2] = {-HALF_PI, HALF_PI};
  Arr<double[3]> dirs;
  for (XYZ const& dir : {X, Y, -Y, Z}) dirs.append(dir);
  struct {
    char const* name;
    double centreX;
    XYZ axis;
  } const cases[] = {{"sphere", 0, Z}, {"torus", 5, Z}, {"left-handed sphere", 0, -Z}};
  for (auto const& [name, centreX, axis] : cases) {
    SCOPED_TRACE(name);
    GArc const profile(XYZ(centreX, 0, 0), 2, X, Z, halfTurn);
    Owner<Surface> surface(new SurfRev(X, Y, axis, ORIGIN, &profile));
    // Half a turn from X by way of Y: y is largest at a quarter turn, while the extremes along X
    // and Z fall on the border.
    double const low[2] = {0, -HALF_PI}, high[2] = {PI, HALF_PI};
    surface->setEnvelope(Envelope(low, high));
    PatchFace const patch(std::move(surface));
    Arr<Arr<UV>> lows, highs;
    ASSERT_EQ(patch.face->findInteriorExtremaInDirections(dirs, &lows, &highs), ERR_SUCCESS);
    for (int k = 0; k < dirs.size(); ++k) {
      SCOPED_TRACE(k);
      // The comparison counts as 1 or 0, so one high is expected for Y and one low for -Y.
      EXPECT_EQ(highs[k].size(), k == 1);
      EXPECT_EQ(lows[k].size(), k == 2);
    }
    XYZ pnt;
    patch.face->evaluate(highs[1][0], pnt);
    EXPECT_TRUE(almostEqual(pnt, XYZ(0, centreX + 2, 0)));
  }
}

// A vase that is widest at its rim, cut off below that: its belly is the farthest part left.
TEST(InteriorExtremaTest, LesserWavesOfAProfileCount) {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(2, 0, 0), XYZ(3, 0, 1), XYZ(2, 0, 2), XYZ(5, 0, 4)}) pnts.append(pnt);
  GHermiteSpline const profile(pnts, nullptr, nullptr, false);
  Owner<Surface> surface(new SurfRev(X, Y, Z, ORIGIN, &profile));
  UV low(-1, 0), high(1, 0), neck;
  // Projecting the third profile point gives the v of the neck, whatever parameters the spline has
  // chosen for its nodes.
  ASSERT_EQ(surface->projectPntToSurf(XYZ(2, 0, 2), neck), ERR_SUCCESS);
  low.v = 0.1 * neck.v;
  high.v = neck.v;
  surface->setEnvelope(Envelope(low, high));
  PatchFace const patch(std::move(surface));
  Outline box;
  ASSERT_EQ(patch.face->computeBBox(TessEpsCntrl(), &box), ERR_SUCCESS);
  // The borders in v have radii below 3, so only the belly at height 1 brings the box out to x =
  // 3.
  EXPECT_GE(box.m_max[0], 3);
}

TEST(InteriorExtremaTest, RequestsWithoutAnswer) {
  Owner<Geometry> const cylinder = makeCylinder();
  DbgReportCapture const reports;
  Arr<double[3]> dirs;
  Arr<Arr<UV>> lows;
  EXPECT_EQ(getFace(*cylinder, 0)->findInteriorExtremaInDirections(dirs, &lows, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("No input directions!"), 1);
  dirs.append(Y);
  // Leaving out both outputs is an error, but one of them may be null, as the last call shows.
  EXPECT_EQ(getFace(*cylinder, 0)->findInteriorExtremaInDirections(dirs, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for Face::findInteriorExtremaInDirections."), 1);
  // Whatever is highest on straight rulings is so at their ends too.
  EXPECT_EQ(getFace(*cylinder, 0)->findInteriorExtremaInDirections(dirs, &lows, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(lows.size() == 1 && lows[0].empty());
}

}
