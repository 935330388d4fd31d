/*
 * Builds solids with createSweptSolid from a path and a profile across it, and checks them by face
 * and edge counts, volume, history and reports. makePath and makeProfile supply the input, and
 * Sweep holds the geometry, its generator and the options, which a test sets before it calls make.
 * Most volumes are simply profile area times path length, since a centred profile loses on the
 * inside of a bend what it gains on the outside. Curve ids start at PATH_ID, which is how a failed
 * curve is recognised.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "solids/SolidUtils.h"
#include "solids/sweeps/CreateSweptSolid.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "solids/transports/MaintainHorizontalTransport.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

constexpr int PATH_ID = 101;  // of the first curve

Owner<CurveLoop> makePath(std::vector<XYZ> const& corners, bool isClosed = false) {
  // A closed path includes the side from the last corner back to the first, so the first corner
  // isn't repeated.
  if (isClosed) return makePolygonLoop(corners, PATH_ID);
  Owner<CurveLoop> path(new CurveLoop(/*open=*/true));
  // n corners give n - 1 lines, tagged PATH_ID, PATH_ID + 1 and so on.
  for (size_t i = 1; i < corners.size(); ++i)
    path->append(new GLine(corners[i - 1], corners[i], PATH_ID + static_cast<int>(i) - 1));
  return path;
}

// A polygon across the start of the path, counter-clockwise seen against it. v runs along z, or along -x on upright paths.
Owner<CurveLoop> makeProfile(CurveLoop const& path, std::vector<UV> const& polygon, int firstId = 11) {
  XYZ start, tangent, right, up;
  path.first()->evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, tangent);
  // An upright path is parallel to z and would leave no product, hence the other axis. A path
  // along X gives right = -Y and up = Z, and one along Z gives -Y and -X.
  vecCross(tangent, vecsAreParallel(tangent, Z) ? -X : Z, right);
  (void)right.unit();
  vecCross(right, tangent, up);
  std::vector<XYZ> corners;
  for (UV const& corner : polygon) corners.push_back(start + corner.u * right + corner.v * up);
  return makePolygonLoop(corners, firstId);
}

std::vector<UV> makeSquare(double side) { return makeRectangle({-side / 2, -side / 2}, {side / 2, side / 2}); }

// One geometry with its history.
struct Sweep {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  CreateSweptSolidOptions options;
  bool mergesFaces = false;
  // Not owned. Null leaves the start square to the path.
  Surface* startMiter = nullptr;
  // 0 or 1, the end of the first curve at which the profile stands.
  int attachmentEnd = 0;  // of the first curve
  // Starts as 0, which is neither a path id nor the -1 expected after success.
  int failedCurveId = 0;

  explicit Sweep(GeomGenerator* other = nullptr) { geom.setCurGeomGenerator(other ? other : &generator); }

  Err make(CurveLoop const& path, OwnerArr<CurveLoop> const& loops) {
    return createSweptSolid(&geom, path, /*pTransportersLoc=*/nullptr, 0, path.first()->getEndParam(attachmentEnd),
                            loops, startMiter, /*pEndMiterSurf=*/nullptr, mergesFaces, /*keepEndCapIds=*/false,
                            ElementId(), ElementId(), &options, &failedCurveId);
  }
  Err make(CurveLoop const& path, std::vector<UV> const& polygon) {
    OwnerArr<CurveLoop> loops;
    loops.append(makeProfile(path, polygon));
    return make(path, loops);
  }
  int countEdges() const {
    // Inactive edges are left out, as merging faces can take edges out of use.
    Arr<Edge const*> edges;
    geom.getEdges(edges, /*activeOnly=*/true);
    return edges.size();
  }
};

TEST(SweptSolidsTest, AlongLines) {
  std::vector<XYZ> const corner = {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}};
  // The corner has two pieces of four sides and two caps, so 10 faces, with three rings of four
  // edges and eight edges along. Its volume is 4 · 20 and its area 8 · 20 + 2 · 4. Merging joins
  // the flat top and the flat bottom across the mitre, which saves two faces and two edges. Closed
  // frames have no caps: 4 · 4 faces and twice as many edges.
  struct {
    char const* name;
    std::vector<XYZ> path;
    bool isClosed, mergesFaces;
    double side;
    int numFaces, numEdges;
    double volume, area;
  } const cases[] = {
      {"straight", {{0, 0, 0}, {0, 0, 5}}, false, false, 2, 6, 12, 20, 48},
      {"corner", corner, false, false, 2, 10, 20, 80, 168},
      {"corner, merged", corner, false, true, 2, 8, 18, 80, 168},
      {"frame", {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, true, false, 1, 16, 32, 40, 160},
      {"frame out of plane",
       {{0, 0, 0}, {10, 0, 0}, {10, 10, 4}, {0, 10, 0}},
       true,
       false,
       1,
       16,
       32,
       20 + 2 * std::sqrt(116),
       4 * (20 + 2 * std::sqrt(116))},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Sweep sweep;
    sweep.mergesFaces = test.mergesFaces;
    ASSERT_EQ(sweep.make(*makePath(test.path, test.isClosed), makeSquare(test.side)), ERR_SUCCESS);
    EXPECT_EQ(sweep.failedCurveId, -1);
    EXPECT_EQ(sweep.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(sweep.countEdges(), test.numEdges);
    expectSolid(sweep.geom, test.volume, 1e-6);
    EXPECT_NEAR(sweep.geom.computeTotalArea(), test.area, 1e-6 * test.area);
    // Reports from CurveLoop are let through here, while those of any other source fail the test.
    for (DbgReport const& report : reports.get())
      if (report.source != "CurveLoop") ADD_FAILURE() << report.source << ": " << report.message;
  }
}

// A line to the origin, then an arc to the left that starts 26.6 degrees to the right of it. The mitre is curved.
Owner<CurveLoop> makeSharpCornerAtAnArc() {
  Owner<CurveLoop> path = makePath({{-5, 0, 0}, {0, 0, 0}});
  XYZ const centre(2, 1, 0);
  double const radius = centre.length(), range[2] = {0, HALF_PI};
  // From the centre to the origin, (-2,-1)/√5. A quarter turn of it, (1,-2)/√5, is the direction
  // in which the arc sets out.
  XYZ const toStart = centre * (-1 / radius);
  path->append(new GArc(centre, radius, toStart, XYZ(-toStart.y, toStart.x, 0), range, PATH_ID + 1));
  return path;
}

// An arc of that angle and its chord.
Owner<CurveLoop> makeBow(double angle) {
  Owner<CurveLoop> path(new CurveLoop(/*open=*/false));
  double const range[2] = {-angle / 2, angle / 2};
  auto* const arc = new GArc(XYZ(), 6, X, Y, range, PATH_ID);
  // The path takes ownership, and the pointer stays good for reading the ends from which the chord
  // is made.
  path->append(arc);
  XYZ start, end;
  arc->getEnds(start, end);
  path->append(new GLine(end, start, PATH_ID + 1));
  return path;
}

TEST(SweptSolidsTest, CurvedMiters) {
  // These volumes differ a little from the path's length, as a curved mitre doesn't divide the
  // profile evenly: the corner is 5 + √5 · π/2 = 8.5124 long and the bow 27 + 12 sin 2.25 =
  // 36.3369. The bow is closed, so it has two curved mitres and no caps.
  struct {
    char const* name;
    Owner<CurveLoop> path;
    XYZ up;
    int numFaces, numEdges;
    double volume;
  } const cases[] = {
      {"corner", makeSharpCornerAtAnArc(), {}, 10, 20, 8.51696},
      {"corner, up direction in the plane of the path", makeSharpCornerAtAnArc(), Y, 10, 20, 8.51696},
      {"bow", makeBow(4.5), {}, 8, 16, 36.3354},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Sweep sweep;
    // Cases without an up direction pass the zero vector.
    sweep.options.setFrameUpVec(test.up);
    ASSERT_EQ(sweep.make(*test.path, makeSquare(1)), ERR_SUCCESS);
    EXPECT_EQ(sweep.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(sweep.countEdges(), test.numEdges);
    expectSolid(sweep.geom, test.volume, 1e-4);
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

// On a curved mitre the edges of both pieces have their ends in common, but not quite their course.
TEST(SweptSolidsTest, NoWallStaysInAHandrail) {
  CurveLoop path(/*open=*/true);
  // Both arcs turn left by one radian. The first starts along x and ends at heading 1, and the
  // second sets out at 1.5.
  double const turn[] = {0, 1}, heading = 1.5;  // half a radian at the corner
  auto* const first = new GArc(XYZ(0, 4, 0), 4, -Y, X, turn, PATH_ID);
  path.append(first);
  XYZ start, corner;
  first->getEnds(start, corner);
  XYZ const ahead(std::cos(heading), std::sin(heading), 0), left(-ahead.y, ahead.x, 0);
  path.append(new GArc(corner + 6 * left, 6, -left, ahead, turn, PATH_ID + 1));
  std::vector<UV> hexagon;
  // Turned by 0.2 so that no corner of the hexagon lies in the plane of the path.
  for (int i = 0; i < 6; ++i) hexagon.emplace_back(0.5 * std::cos(0.2 + i * PI / 3), 0.5 * std::sin(0.2 + i * PI / 3));
  Sweep sweep;
  ASSERT_EQ(sweep.make(path, hexagon), ERR_SUCCESS);
  // Two pieces of six sides and two caps. A wall left at the joint would add to the 14.
  EXPECT_EQ(sweep.geom.getNumActiveFaces(), 14);
  EXPECT_TRUE(sweep.geom.validate(GVT_SOLID));
}

// Flat and round sides go on from each other, and the edge at the tip of one comes to the border of the mitre.
TEST(SweptSolidsTest, RoundedRailsTurnAtBends) {
  constexpr double RADIUS = 0.1, WIDTH = 0.3;
  OwnerArr<CurveLoop> profile;
  profile.append(new CurveLoop(/*open=*/false));
  int id = 11;
  for (int side : {1, -1}) {
    XYZ const centre = X * (side * WIDTH / 2), top = Y * (side * RADIUS);
    // One end of the profile is a single half circle and the other two quarters, which puts an
    // edge at the tip of that end only.
    double const step = side == 1 ? PI : HALF_PI;
    // The small allowance keeps rounding from adding an arc once the half turn is complete.
    for (double angle = -HALF_PI; angle < HALF_PI - DOUBLE_EPS; angle += step) {
      double const arc[2] = {angle, angle + step};
      // For side -1 both axes are reversed, so both ends run counter-clockwise and each flat side
      // starts where the arc before it stopped.
      profile[0]->append(new GArc(centre, RADIUS, X * side, Y * side, arc, id++));
    }
    profile[0]->append(new GLine(centre + top, top - centre, id++));
  }
  double const range[2] = {0.8, 2};
  for (Owner<GCurve> const& bend :
       {Owner<GCurve>(new GEllipse(XYZ(), 6, 4, -X, -Z, range)),
        Owner<GCurve>(GCylindricalHelix::create(XYZ(), XYZ(0.6, 0.8, 0), -Z, /*radius=*/3, /*rise=*/3, 0, 1))}) {
    SCOPED_TRACE(bend->curveType());
    Owner<CurveLoop> const path = makePath({{0, 0, 0}, {0, 0, -5}});
    XYZ start;
    bend->getEnd(0, start);
    // Either bend is moved to the foot of the upright line, since the path has to be connected.
    ASSERT_EQ(bend->move(XYZ(0, 0, -5) - start), ERR_SUCCESS);
    bend->setTag(PATH_ID + 1);
    path->appendCopy(bend.get());
    Sweep sweep;
    ASSERT_EQ(sweep.make(*path, profile), ERR_SUCCESS);
    // The two ends make up a full circle, and the rectangle between them is WIDTH by 2 · RADIUS:
    // 0.0314 + 0.06.
    double const area = PI * RADIUS * RADIUS + 2 * RADIUS * WIDTH;
    expectSolid(sweep.geom, area * path->exactLengthSlowlyComputed(), 1e-2);
  }
}

Owner<GCurve> makeSpiral(double radius, double rise, double step) {
  Arr<XYZ> pnts;
  for (int i = 0; i < 12; ++i) {
    // rise is the climb per radian, not per turn. Twelve points with a step of 0.5 cover 5.5
    // radians.
    double const angle = i * step;
    pnts.append(XYZ(radius * std::cos(angle), radius * std::sin(angle), rise * angle));
  }
  return Owner<GCurve>(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
}

// Straight legs, with an arc at each of two corners.
Owner<GCurve> makeRoundedPath() {
  // The fourth number is the weight. At a corner it is the cosine of half the turn seen from
  // above: the directions (1,0) and (0.8,0.6) have the cosine 0.8, and √((1 + 0.8) / 2) = √0.9. At
  // the second corner the cosine is 0.6, which gives √0.8. The middle points of the legs are
  // halfway, so these stay straight.
  std::vector<WPoint> const pnts = {
      {0, 0, 0, 1},        {4.5, 0, 0.9, 1},      {9, 0, 1.8, 1},      {10, 0, 2, std::sqrt(0.9)},
      {10.8, 0.6, 2.2, 1}, {13.8, 2.85, 2.95, 1}, {16.8, 5.1, 3.7, 1}, {18, 6, 4, std::sqrt(0.8)},
      {18, 7.5, 4.3, 1},   {18, 11.75, 5.15, 1},  {18, 16, 6, 1}};
  // Eleven points of degree 2 need 11 + 2 + 1 = 14 knots. The double knots inside make the curve
  // pass through the points where legs and arcs meet.
  auto const knots = makeArr<double>({0, 0, 0, 9, 9, 11, 11, 19, 19, 22, 22, 31, 31, 31});
  return Owner<GCurve>(new GNurbSpline(/*degree=*/2, /*rational=*/true, /*periodic=*/false, makeArr(pnts), knots));
}

// Each side is approximated by itself, and yet their edges must meet.
TEST(SweptSolidsTest, RoadsAlongOneCurve) {
  struct {
    Owner<GCurve> course;
    double width;
  } cases[] = {{makeSpiral(20, 1.6, 0.5), 12}, {makeSpiral(30, 2.4, 0.25), 3}, {makeRoundedPath(), 2}};
  // Not const, because each course is bounded and tagged and then handed over to its path.
  for (auto& road : cases) {
    SCOPED_TRACE(road.width);
    CurveLoop path(/*open=*/true);
    road.course->boundCurve(0, road.course->getEndParam(1));
    road.course->setTag(PATH_ID);
    path.append(road.course.release());
    Sweep sweep;
    ASSERT_EQ(sweep.make(path, makeRectangle({-road.width / 2, -0.25}, {road.width / 2, 0.25})), ERR_SUCCESS);
    expectSolid(sweep.geom, 0.5 * road.width * path.exactLengthSlowlyComputed(), 1e-5);
    Owner<TriangulatedSolidOrShell> mesh;
    // The mesh is the real test of the edges: if neighbouring sides disagreed along them, it
    // wouldn't be one closed shell.
    ASSERT_NO_THROW(mesh = SolidUtils::tessellateSolidOrShell(sweep.geom, {}));
    ASSERT_EQ(mesh->getShellComponentCount(), 1);
    EXPECT_TRUE(mesh->getShellComponent(0)->getIsClosed());
  }
}

// Where a mitre must be flat, two walls stay at a joint whose true mitre is curved. The older test of joints agrees.
TEST(SweptSolidsTest, FlatMiters) {
  Owner<CurveLoop> const equalArcs(new CurveLoop(/*open=*/true));
  double const range[2] = {0, HALF_PI};
  // The first arc ends at (6,6) heading along y, and the second starts there with the same heading
  // but turns the other way. The joint is smooth, so a flat mitre fits. Together they are 2 · 6 ·
  // π/2 = 6π long.
  equalArcs->append(new GArc(XYZ(0, 6, 0), 6, -Y, X, range, PATH_ID));
  equalArcs->append(new GArc(XYZ(12, 6, 0), 6, -X, Y, range, PATH_ID + 1));
  Owner<CurveLoop> const lines = makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), sharp = makeSharpCornerAtAnArc();
  struct {
    CurveLoop const& path;
    int numFaces;
    double volume;
  } const cases[] = {{*lines, 10, 20}, {*equalArcs, 10, 6 * PI}, {*sharp, 12, 8.517}};
  // Two pieces and two caps make 10 faces. The two walls that stay at the sharp joint bring it to
  // 12.
  for (auto const& test : cases) {
    for (bool const usesOldTest : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.volume << ", " << usesOldTest);
      Sweep sweep;
      sweep.options.setAllowCurvedMiterSurfs(false).setUseOldCanMergeMiterFaces(usesOldTest);
      ASSERT_EQ(sweep.make(test.path, makeSquare(1)), ERR_SUCCESS);
      EXPECT_EQ(sweep.geom.getNumActiveFaces(), test.numFaces);
      expectSolid(sweep.geom, test.volume, 1e-4);
    }
  }
}

TEST(SweptSolidsTest, ProfilesStayLevel) {
  CurveLoop path(/*open=*/true);
  path.append(GCylindricalHelix::create(XYZ(), X, Z, /*radius=*/10, /*rise=*/4, 0, HALF_PI).release());
  Owner<CurveLoop> const profile = makeProfile(path, makeRectangle({-1, -0.5}, {1, 0.5}));
  OwnerArr<CurveLoop> loops;
  loops.append(profile->copy(/*keepTags=*/true));
  // One transport list made for this very path replaces the default, so that the profile keeps
  // level while the helix climbs.
  OwnerArr<Transport> level = getTransportersListMaintainHorizontal(TessEpsCntrl(), path, &Z);
  Sweep sweep;
  ASSERT_EQ(createSweptSolid(&sweep.geom, path, &level, 0, 0, loops, nullptr, nullptr, /*mergeCoincidentFaces=*/false,
                             /*keepEndCapIds=*/false, ElementId(), ElementId(), &sweep.options, nullptr),
            ERR_SUCCESS);
  // The helix is √(10² + 4²) · π/2 long and the profile has the area 2, so the product is √116 ·
  // π.
  expectSolid(sweep.geom, std::sqrt(116) * PI, 1e-3);
  for (FaceHistType const end : {ExtrusionEnd0, ExtrusionEnd1}) {
    Face const* const cap = sweep.generator.getFaceForHist({end, -1, -1});
    ASSERT_TRUE(cap);
    // Two of the cap's four edges must have both ends at one height. A profile that had rolled
    // with the helix would have none.
    int numLevel = 0;
    for (ConstEdgeLoopIter it(cap); !it.isDone(); it.increment()) {
      XYZ ends[2];
      for (int i : {0, 1}) EXPECT_EQ(it.data()->evalxyz(i, ends[i], nullptr, nullptr), ERR_SUCCESS);
      numLevel += std::abs(ends[1].z - ends[0].z) < 1e-6;
    }
    EXPECT_EQ(numLevel, 2);
  }
}

// Either way round, surfaces through the ends of the path cut the profile on a slant.
TEST(SweptSolidsTest, EndsOnGivenSurfaces) {
  Owner<CurveLoop> const line = makePath({{0, 0, 0}, {10, 0, 0}}), arc(new CurveLoop(/*open=*/true));
  double const range[2] = {0, 1};
  // Radius 10 and one radian make this as long as the line, so both are expected to have the
  // volume 10.
  arc->append(new GArc(XYZ(0, 10, 0), 10, -Y, X, range, PATH_ID));
  for (CurveLoop const* path : {line.get(), arc.get()}) {
    for (double side : {1, -1}) {
      SCOPED_TRACE(side);
      // The factor turns the normal round but leaves the plane where it is, at 45 degrees to the
      // path. As it passes through the middle of the profile, it adds on one side what it takes
      // off on the other.
      Plane start(XYZ(side, 0, side), XYZ());
      Sweep sweep;
      sweep.startMiter = &start;
      ASSERT_EQ(sweep.make(*path, makeSquare(1)), ERR_SUCCESS);
      EXPECT_EQ(sweep.geom.getNumActiveFaces(), 6);
      expectSolid(sweep.geom, 10, 1e-3);
      Face const* const cap = sweep.generator.getFaceForHist({ExtrusionEnd0, -1, -1});
      // A unit square cut at 45 degrees is longer by √2 in one direction. On the arc the cut is
      // not checked.
      if (path == line.get()) EXPECT_NEAR(cap->computeArea(/*allowNegative=*/false), std::sqrt(2), 1e-9);
    }
  }
}

// Beside the line in which both only touch, the edge would go on round the back of the column.
TEST(SweptSolidsTest, RoundBarsAtARoundColumn) {
  Owner<CurveLoop> const path = makePath({{0, 0, 0}, {0, 0, -5}});
  struct {
    double offset;
    Err err;
    double volume;
  } const cases[] = {{0.9, ERR_SUCCESS, 16.0188}, {1, ERR_TOPOLOGY, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.offset);
    // The axis runs along x, and the centre is placed so that the surface passes through the
    // origin for any offset. Seen along the bar, the column ends at y = 2 - offset: at 1.1, clear
    // of the bar of radius 1, or at exactly 1, where both touch.
    CylSurf column(Z, -Y, X, XYZ(0, -test.offset, std::sqrt(4 - test.offset * test.offset)), 2);
    column.updateEnvelopeForEnv(Envelope(UV(0, -5), UV(TWO_PI, 5)));
    Sweep sweep;
    sweep.startMiter = &column;
    OwnerArr<CurveLoop> loops;
    loops.append(makeCircleLoop(1));
    ASSERT_EQ(sweep.make(*path, loops), test.err);
    if (!test.err) expectSolid(sweep.geom, test.volume);
  }
}

// The edges there run over both sides of the wall, as they follow its fold.
TEST(SweptSolidsTest, BarsAtAFoldedWall) {
  Arr<XYZ> pnts;
  // y turns back between 0.2 and -0.2, so there a line along z meets the wall three times.
  for (UV const& pnt : {UV(-2, 0.5), UV(-1, 0.6), UV(0.2, 0.3), UV(-0.2, -0.3), UV(1, -0.6), UV(2, -0.5)})
    pnts.append(XYZ(0, pnt.u, pnt.v));
  GHermiteSpline fold(pnts, nullptr, nullptr, /*periodic=*/false);
  fold.boundCurve(0, fold.getEndParam(1));
  Owner<Surface> const wall = createExtrudedRuledSurf(&fold, X, -3, 3);
  ASSERT_TRUE(wall);
  wall->updateEnvelopeForEnv(Envelope(UV(0, 0), UV(1, 1)));
  Sweep sweep;
  sweep.startMiter = wall.get();
  // The bar covers y from -1.2 to 1.2 and is 1 wide along x. The wall's points are symmetric about
  // the origin, so its height averages 0 over the bar, and the volume is 2.4 · 5 = 12 although the
  // path starts at z = 0.6.
  ASSERT_EQ(sweep.make(*makePath({{0, -1, 0.6}, {0, -1, -5}}), makeRectangle({-0.2, -0.5}, {2.2, 0.5})), ERR_SUCCESS);
  expectSolid(sweep.geom, 12);
}

// Their parameters follow the up direction along the path.
TEST(SweptSolidsTest, CapsWithAnUpDirection) {
  Sweep sweep;
  sweep.options.setFrameUpVec(Y);
  ASSERT_EQ(sweep.make(*makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), makeSquare(1)), ERR_SUCCESS);
  struct {
    FaceHistType type;
    XYZ origin, x, normal;
  } const caps[] = {{ExtrusionEnd0, {0, 0, 0}, Y, X}, {ExtrusionEnd1, {10, 10, 0}, -X, Y}};
  for (auto const& cap : caps) {
    Face const* const face = sweep.generator.getFaceForHist({cap.type, -1, -1});
    ASSERT_TRUE(face);
    auto const& plane = static_cast<Plane const&>(*face->getSurface());
    EXPECT_LT(vecDist(plane.getOrigin(), cap.origin), 1e-9);
    EXPECT_LT(vecDist(plane.getXDir(), cap.x), 1e-9);
    EXPECT_LT(vecDist(plane.getNorm(), cap.normal), 1e-9);
  }
  expectSolid(sweep.geom, 20);
}

TEST(SweptSolidsTest, FullCircleOfOneCurve) {
  for (bool isOpen : {false, true}) {
    // The second angle falls short of a full turn by less than 1e-8 and still has to give a
    // complete ring.
    for (double angle : {TWO_PI, 6.2831853}) {
      Owner<CurveLoop> const path(new CurveLoop(isOpen));
      double const range[2] = {0, angle};
      path->append(new GArc(XYZ(), 3, X, Y, range, PATH_ID));
      Sweep sweep;
      // An open loop is given an up direction although the circle comes back to its start.
      if (isOpen) sweep.options.setFrameUpVec(Z);
      ASSERT_EQ(sweep.make(*path, makeSquare(1)), ERR_SUCCESS);
      expectSolid(sweep.geom, 3 * TWO_PI);
    }
  }
}

// The curves of the path miss each other by a trace, and the profile leans as much.
TEST(SweptSolidsTest, CoordinatesWithFewDigits) {
  for (double unit : {1e-7, 1e-5}) {
    SCOPED_TRACE(unit);
    // Rounds to multiples of unit, like coordinates that were stored with few decimals.
    auto const round = [unit](XYZ const& pnt) {
      return XYZ(std::round(pnt.x / unit), std::round(pnt.y / unit), std::round(pnt.z / unit)) * unit;
    };
    double const range[2] = {0.3, 1.7};
    XYZ end, tangent, outwards;
    GArc const arc(XYZ(), 3, X, Y, range, PATH_ID);
    arc.evaluate(/*normalized=*/true, 1, end, nullptr, nullptr, tangent);
    vecCross(tangent, Z, outwards);
    CurveLoop path(/*open=*/true);
    path.appendCopy(&arc);
    // The arc keeps its exact end while the line starts at the rounded one, which is where the
    // tiny gap comes from.
    path.append(new GLine(round(end), round(end + 2 * tangent), PATH_ID + 1));
    std::vector<XYZ> corners;
    for (UV const& corner : makeSquare(0.2)) corners.push_back(round(end + corner.u * outwards + corner.v * Z));
    OwnerArr<CurveLoop> loops;
    loops.append(makePolygonLoop(corners));
    Sweep sweep;
    // The profile was built at the joint, so it belongs to the end of the first curve and not to
    // its start.
    sweep.attachmentEnd = 1;
    ASSERT_EQ(sweep.make(path, loops), ERR_SUCCESS);
    expectSolid(sweep.geom, 0.04 * (3 * 1.4 + 2), 1e-3);
  }
}

TEST(SweptSolidsTest, ClosedPathThatTurnsTheProfile) {
  Owner<CurveLoop> const path = makePath({{0, 0, 0}, {10, 0, 0}, {20, 10, 6}, {0, 10, 0}}, /*isClosed=*/true);
  // By default a closed sweep whose profile comes back turned is refused, and the first curve is
  // named as the one that failed.
  Sweep refused;
  EXPECT_EQ(refused.make(*path, makeSquare(1)), ERR_CLOSED_SWEEP);
  EXPECT_EQ(refused.failedCurveId, PATH_ID);

  // The two end faces lie on each other, or with a gap between them.
  for (bool addsGap : {false, true}) {
    DbgReportCapture const reports;
    Sweep sweep;
    sweep.options.setFailForClosedSweepWithMismatchedEnds(false).setAddGapForMistmatchedClosedSweeps(addsGap);
    ASSERT_EQ(sweep.make(*path, makeSquare(1)), ERR_SUCCESS);
    // Four pieces of four sides, and two end faces that a matching closed sweep wouldn't have.
    EXPECT_EQ(sweep.geom.getNumActiveFaces(), 18);
    EXPECT_EQ(reports.count("Unable to add a small gap"), 0);
    double volume = 0;
    ASSERT_EQ(sweep.geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    double const gap = std::sqrt(2) / 192;  // the path turns by a right angle there
    // The profile has the area 1, so the gap takes away as much volume as it takes off the length.
    EXPECT_NEAR(volume, path->exactLengthSlowlyComputed() - (addsGap ? gap : 0), 1e-6);
  }
}

TEST(SweptSolidsTest, Refusals) {
  auto const corner = makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}});
  auto const frame = makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}, /*isClosed=*/true);
  Owner<CurveLoop> const arc(new CurveLoop(/*open=*/true));
  double const quarter[2] = {0, HALF_PI};
  // The arc starts at (2,0), so u = -2 is exactly its centre. The nearer profile stops 0.1 short
  // of it and must succeed.
  arc->append(new GArc(XYZ(), 2, X, Y, quarter, PATH_ID));
  // The path runs towards y, so that u leads away from the centre.
  std::vector<UV> const toAxis = makeRectangle({-2, -0.5}, {0.5, 0.5}),
                        nearAxis = makeRectangle({-1.9, -0.5}, {0.5, 0.5});
  std::vector<UV> const square = makeSquare(1);
  Trf tilt;
  // The path starts at the origin, so the rotation leaves the profile in place and only makes it
  // lean.
  ASSERT_EQ(tilt.setToRotation(5 * PI / 180, Z), ERR_SUCCESS);
  Plane across(X, XYZ());

  struct {
    char const* name;
    CurveLoop const* path;
    std::vector<UV> polygon;
    bool isTilted;
    Surface* startMiter;
    XYZ up;
    Err err;
    int failedCurveId;
    char const* message;
  } const cases[] = {
      {"profile at the axis", arc.get(), toAxis, false, nullptr, {}, ERR_SINGULAR, PATH_ID, nullptr},
      {"profile near the axis", arc.get(), nearAxis, false, nullptr, {}, ERR_SUCCESS, -1, nullptr},
      {"mitre surface on a closed path",
       frame.get(),
       square,
       false,
       &across,
       {},
       ERR_BAD_ARGUMENTS,
       -1,
       "createSweptSolid: Optional mitering surf's not allowed for closed sweep paths."},
      {"tilted profile",
       corner.get(),
       square,
       true,
       nullptr,
       {},
       ERR_BAD_ARGUMENTS,
       -1,
       "createSweptSolid: The profile sketch plane is misplaced or misaligned."},
      {"up direction along the path",
       corner.get(),
       square,
       false,
       nullptr,
       {1, 0, 1},
       ERR_FAILURE,
       -1,
       "Inconsistency or invalid sweep option (m_frameUpVec)."},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Sweep sweep;
    sweep.startMiter = test.startMiter;
    sweep.options.setFrameUpVec(test.up);
    OwnerArr<CurveLoop> loops;
    loops.append(makeProfile(*test.path, test.polygon));
    // Done after the profile was placed squarely, so the tilt is its one fault.
    if (test.isTilted) loops[0]->transform(tilt);
    EXPECT_EQ(sweep.make(*test.path, loops), test.err);
    EXPECT_EQ(sweep.failedCurveId, test.failedCurveId);
    // Only rows with a message are refused before anything is built, and there the geometry must
    // still be empty.
    if (test.message) {
      EXPECT_EQ(reports.count(test.message), 1);
      EXPECT_TRUE(sweep.geom.m_faces.empty());
    }
  }
}

std::vector<std::vector<int>> getSortedTags(Geometry const& geom) {
  std::vector<std::vector<int>> tags = getLoopTags(geom);
  // Sorted so that the order of the faces doesn't count, only which tags go together in a loop.
  std::sort(tags.begin(), tags.end());
  return tags;
}

TEST(SweptSolidsTest, RegeneratedSweepsKeepTheirTags) {
  Sweep first;
  ASSERT_EQ(first.make(*makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), makeSquare(2)), ERR_SUCCESS);
  // Both look up their history in the first sweep's generator, which is how equal pieces can get
  // the same tags again.
  Sweep same(&first.generator), longer(&first.generator);
  ASSERT_EQ(same.make(*makePath({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}}), makeSquare(2)), ERR_SUCCESS);
  // The second leg is twice as long, but the pieces and their neighbours are the same, so the tags
  // mustn't change.
  ASSERT_EQ(longer.make(*makePath({{0, 0, 0}, {10, 0, 0}, {10, 20, 0}}), makeSquare(2)), ERR_SUCCESS);
  EXPECT_EQ(getSortedTags(first.geom), getSortedTags(same.geom));
  EXPECT_EQ(getSortedTags(first.geom), getSortedTags(longer.geom));
}

// Lines and arcs that go on from each other, the arcs about any axis across the path.
Owner<CurveLoop> makeRandomPath(std::mt19937& random, bool isPlanar) {
  auto const pick = [&](double low, double high) { return std::uniform_real_distribution<>(low, high)(random); };
  Owner<CurveLoop> path(new CurveLoop(/*open=*/true));
  XYZ pnt, tangent = X;
  // From 2 to 6 curves.
  int const numCurves = 2 + static_cast<int>(pick(0, 5));
  for (int i = 0; i < numCurves; ++i) {
    // Lines and arcs alternate, and the parity makes the last curve an arc. An even number
    // therefore starts with a line.
    if ((i + numCurves) % 2 == 0) {
      XYZ const end = pnt + tangent * pick(2, 6);
      path->append(new GLine(pnt, end, PATH_ID + i));
      pnt = end;
      continue;
    }
    XYZ axis, toCentre = Y;
    if (isPlanar) {
      axis = pick(0, 1) < 0.5 ? Z : -Z;
    } else {
      // Drawn again as long as the axis is too close to the tangent for a cross product. The line
      // after the loop then keeps just the part of it across the path.
      do axis = XYZ(pick(-1, 1), pick(-1, 1), pick(-1, 1)) - tangent * 0.0;
      while (vecCrossUnit(axis, tangent, toCentre));
      (void)vecCrossUnit(tangent, toCentre, axis);
    }
    vecCross(axis, tangent, toCentre);
    // The radius is at least 3, far more than the half diagonal 0.71 of the unit square, so the
    // profile can't reach the axis.
    double const radius = pick(3, 6), range[2] = {0, pick(0.3, 1.2)};
    auto* const arc = new GArc(pnt + toCentre * radius, radius, -toCentre, tangent, range, PATH_ID + i);
    path->append(arc);
    // Carries the end point and the direction over to the next curve, which keeps the joints
    // smooth.
    arc->evaluate(/*normalized=*/true, 1, pnt, nullptr, nullptr, tangent);
  }
  return path;
}

TEST(SweptSolidsTest, RandomSmoothPaths) {
  // A fixed seed repeats the same paths on each run. They share one sequence, so leaving out an i
  // would change those after it.
  std::mt19937 random(7);
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE(i);
    Owner<CurveLoop> const path = makeRandomPath(random, /*isPlanar=*/i % 2 == 0);
    Sweep sweep;
    ASSERT_EQ(sweep.make(*path, makeSquare(1)), ERR_SUCCESS);
    // Smooth joints add no walls, so there are four sides for each curve and the two caps.
    EXPECT_EQ(sweep.geom.getNumActiveFaces(), 4 * path->numCurves() + 2);
    expectSolid(sweep.geom, path->exactLengthSlowlyComputed(), 1e-3);
  }
}

}
