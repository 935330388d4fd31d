// Solids of revolution from all their makers.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/revolve/CreateRevolvedSolidOrShell.h"
#include "solids/revolve/CreateRevolvedSolid_V0.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
// Two different values, so that a history with the keys mixed up is not found.
constexpr int FACE_KEY = 7, EDGE_KEY = 8;

enum Maker { SOLID, SOLID_OR_SHELL, FIRST_VERSION };

// One geometry with its history, and the caps of the last solid.
struct Revolution {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Face *startCap = nullptr, *endCap = nullptr;

  Revolution() { geom.setCurGeomGenerator(&generator); }

  // Gives the three makers one signature. The first version has no parameters for the caps, so
  // startCap and endCap stay null after it. The call to it stands behind the switch so that every
  // path returns a value.
  Err make(Maker maker, OwnerArr<CurveLoop> const& loops, double start, double end, int faceKey = FACE_KEY,
           int edgeKey = EDGE_KEY) {
    switch (maker) {
      case SOLID:
        return createRevolvedSolid(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false, ElementId(),
                                   ElementId(), &startCap, &endCap, nullptr, ExtrusionOfCurve);
      case SOLID_OR_SHELL:
        return createRevolvedSolidOrShell(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false,
                                          ElementId(), ElementId(), &startCap, &endCap, nullptr);
      case FIRST_VERSION:
        break;
    }
    return createRevolvedSolid_V0(O, X, Y, Z, loops, start, end, &geom, faceKey, edgeKey, false, false, ElementId());
  }

  double getArea() const {
    double area = 0;
    // Adds up signed areas, so a face that counts as negative lowers the sum instead of passing
    // unnoticed.
    for (ConstActiveFaceIter face(&geom); !face.isDone(); face.increment()) area += face.data()->computeArea(true);
    return area;
  }
};

OwnerArr<CurveLoop> asList(Owner<CurveLoop> loop) {
  OwnerArr<CurveLoop> loops;
  loops.append(std::move(loop));
  return loops;
}

TEST(RevolvedSolidsTest, Rectangles) {
  // Both have an area of 1. Their mean radii are 1.5 and 0.5, so a quarter turn sweeps 0.75 * PI
  // and 0.25 * PI.
  std::vector<UV> const beside = {{1, 0}, {2, 0}, {2, 1}, {1, 1}}, onAxis = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  struct {
    char const* name;
    Maker maker;
    std::vector<UV> corners;
    double start, end;
    // A part of a turn gives one side face for each curve off the axis, and 2 caps. A full turn
    // has no caps but splits each side in two: 4 * 2 = 8 faces for the rectangle beside the axis,
    // and 3 * 2 = 6 for the one on it.
    int numFaces, numEdges;
    // For the quarter the caps have 2, the two cylinders (1 + 2) * PI / 2 and the two flat rings 2
    // * 3 * PI / 4, which makes 2 + 3 * PI. The case with eight digits misses a full turn by about
    // 7e-9 and the axis by up to 4e-5, and must still match the exact solid. The tiny top of 4e-5
    // vanishes, which leaves a quarter of a cone with 4 faces.
    double volume, area;
  } const cases[] = {
      {"quarter", SOLID, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter back", SOLID, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter further on", SOLID, beside, 3, 3 + HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter, by curves", SOLID_OR_SHELL, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"quarter back, by curves", SOLID_OR_SHELL, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"first version", FIRST_VERSION, beside, 0, HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"first version back", FIRST_VERSION, beside, 0, -HALF_PI, 6, 12, 0.75 * PI, 2 + 3 * PI},
      {"on the axis", SOLID, onAxis, 0, HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis back", SOLID, onAxis, 0, -HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis, by curves", SOLID_OR_SHELL, onAxis, 0, HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"on the axis back, by curves", SOLID_OR_SHELL, onAxis, 0, -HALF_PI, 5, 9, 0.25 * PI, 2 + PI},
      {"full turn", SOLID, beside, 0, TWO_PI, 8, 16, 3 * PI, 12 * PI},
      {"full turn, by curves", SOLID_OR_SHELL, beside, 1, 1 - TWO_PI, 8, 16, 3 * PI, 12 * PI},
      {"full turn behind the axis, by curves",
       SOLID_OR_SHELL,
       {{-1, 0}, {-2, -1}, {-3, 0}, {-2, 1}},
       0,
       TWO_PI,
       8,
       16,
       8 * PI,
       16 * std::sqrt(2) * PI},
      {"full turn on the axis", SOLID, onAxis, 0, TWO_PI, 6, 10, PI, 4 * PI},
      {"full turn to eight digits, beside the axis",
       SOLID,
       {{-2e-5, 0}, {1, 0}, {1, 1}, {4e-5, 1}},
       1,
       1 - 6.2831853,
       6,
       10,
       PI,
       4 * PI},
      {"quarter with a tiny top",
       SOLID,
       {{0, 0}, {1, 0}, {4e-5, 1}, {0, 1}},
       0,
       HALF_PI,
       4,
       6,
       PI / 12,
       1 + PI / 4 * (1 + std::sqrt(2))},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Revolution made;
    ASSERT_EQ(made.make(test.maker, asList(makeProfile(test.corners)), test.start, test.end), ERR_SUCCESS);
    EXPECT_EQ(made.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(made.geom.allEdgeCount(), test.numEdges);
    expectSolid(made.geom, test.volume);
    EXPECT_NEAR(made.getArea(), test.area, 1e-4 * test.area);
    // Turns each report into a failure that names its source, since a bare count would not tell
    // what went wrong.
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

TEST(RevolvedSolidsTest, RoundSolids) {
  // The volumes follow from the usual formulas: a cone of radius 1 and height 3 has PI, and the
  // torus has 2 * PI^2 * 3 * 0.5^2. The last one turns a disc of area PI / 4 at radius 3 by one
  // radian.
  expectSolid(*makeSphere(2), 4 * PI / 3 * 8);
  expectSolid(*makeCone(1, 3), PI);
  expectSolid(*makeTorus(3, 0.5), 2 * PI * PI * 3 * 0.25);
  expectSolid(*makeRevolvedSolid(makeRoundProfile({3, 1}, 0.5), 1, 2), PI * 0.25 * 3);

  // A dome whose arc ends a hair beside the axis.
  Owner<CurveLoop> dome(new CurveLoop(/*open=*/false));
  // Ends at x = cos(HALF_PI - 1e-5), about 1e-5. The line from there down to the origin must count
  // as lying on the axis, so only the arc and the bottom make faces, two each.
  GArc const almostQuarter = makeProfileArc({0, 0}, 1, 0, HALF_PI - 1e-5, 11);
  XYZ top;
  almostQuarter.getEnd(1, top);
  dome->appendCopy(&almostQuarter);
  dome->append(new GLine(top, O, 12));
  dome->append(new GLine(O, X, 13));
  Owner<Geometry> const turned = makeRevolvedSolid(std::move(dome), 0, TWO_PI);
  EXPECT_EQ(turned->getNumActiveFaces(), 4);
  expectSolid(*turned, 2 * PI / 3);

  // A slice of a sphere with a cone on its top: both poles lie between the caps.
  for (Maker maker : {SOLID, SOLID_OR_SHELL}) {
    for (double angle : {2.0, -2.0}) {
      Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
      GArc const arc = makeProfileArc({0, 0}, 1, -HALF_PI, 0, 11);
      profile->appendCopy(&arc);
      profile->append(new GLine(X, Z, 12));
      profile->append(new GLine(Z, -Z, 13));
      Revolution made;
      ASSERT_EQ(made.make(maker, asList(std::move(profile)), 1, 1 + angle), ERR_SUCCESS);
      EXPECT_EQ(made.geom.getNumActiveFaces(), 4);
      // Each radian sweeps 1/3 for the quarter disc and 1/6 for the triangle above it. The line on
      // the axis makes no face, which leaves two sides and two caps.
      expectSolid(made.geom, 2.0 * (1.0 / 3 + 1.0 / 6));
    }
  }
}

// A polygon around (4, 0) whose sides bulge, now and then, and the volume that it sweeps by one radian.
struct RandomProfile {
  Owner<CurveLoop> loop{new CurveLoop(/*open=*/false)};
  double moment = 0;

  // The order of the draws decides the shape, so a new call to pick() changes all later profiles
  // of the same seed. The distribution may also give other numbers with another standard library.
  explicit RandomProfile(std::mt19937& random) {
    auto const pick = [&](double low, double high) { return std::uniform_real_distribution<>(low, high)(random); };
    // The cast cuts off the fraction, so there are 3 to 7 corners.
    int const numCorners = static_cast<int>(pick(3, 8));
    std::vector<UV> corners;
    for (int i = 0; i < numCorners; ++i) {
      // Each corner stays in the first half of its own sector, so the angles rise and the polygon
      // runs anticlockwise. With a radius of at most 3 around (4, 0) no corner comes closer to the
      // axis than 1.
      double const angle = TWO_PI * (i + pick(0, 0.5)) / numCorners, radius = pick(2, 3);
      corners.emplace_back(4 + radius * std::cos(angle), radius * std::sin(angle));
    }
    for (int i = 0; i < numCorners; ++i) {
      // About half of the sides stay straight, marked by a half angle of 0. The ids count up from
      // 11, one for each side.
      addSide(corners[i], corners[(i + 1) % numCorners], pick(0, 1) < 0.5 ? 0 : pick(0.1, 0.5), 11 + i);
    }
  }

 private:
  // The arc turns by twice the angle, outwards.
  void addSide(UV const& a, UV const& b, double halfAngle, int id) {
    // Green: the moment about the axis is the integral of x^2 / 2 dz.
    moment += (b.v - a.v) * (a.u * a.u + a.u * b.u + b.u * b.u) / 6;
    if (halfAngle == 0) return loop->append(new GLine(XYZ(a.u, 0, a.v), XYZ(b.u, 0, b.v), id));
    UV const chord = b - a, middle = (a + b) * 0.5;
    double const length = std::hypot(chord.u, chord.v), radius = length / 2 / std::sin(halfAngle);
    // The chord turned clockwise by a right angle. This points out of the polygon only because the
    // corners run anticlockwise.
    UV const outwards(chord.v / length, -chord.u / length);
    // The centre lies on the inner side of the chord, so that the arc passes through both corners:
    // half the chord is radius * sin(halfAngle), and the distance to it is radius *
    // cos(halfAngle).
    UV const centre = middle - outwards * (radius * std::cos(halfAngle));
    double const direction = std::atan2(outwards.v, outwards.u);
    GArc const arc = makeProfileArc(centre, radius, direction - halfAngle, direction + halfAngle, id);
    loop->appendCopy(&arc);
    double const sine = std::sin(halfAngle);
    // The segment between arc and chord. At a half angle of PI / 2 it is the half disc, with PI /
    // 2 * radius^2.
    double const area = radius * radius * (halfAngle - sine * std::cos(halfAngle));
    // The segment's area times the x of the circle's centre, plus its moment about that centre,
    // which points outwards. For a half disc the latter is 2 / 3 * radius^3.
    moment += area * centre.u + 2 * std::pow(radius * sine, 3) / 3 * outwards.u;
  }
};

TEST(RevolvedSolidsTest, RandomProfiles) {
  // A fixed seed, so that a failing index can be run again.
  std::mt19937 random(5);
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE(i);
    RandomProfile profile(random);
    double const start = std::uniform_real_distribution<>(-4, 4)(random);
    // Stays below a full turn, which is tested apart, and changes its direction from one profile
    // to the next.
    double const angle = std::uniform_real_distribution<>(0.1, 6.2)(random) * (i % 2 ? 1 : -1);
    // Takes the loop out of the profile; the moment is a plain number and stays valid. All makers
    // get the same const loops, so their solids must agree.
    OwnerArr<CurveLoop> const loops = asList(std::move(profile.loop));
    for (Maker maker : {SOLID, SOLID_OR_SHELL, FIRST_VERSION}) {
      Revolution made;
      ASSERT_EQ(made.make(maker, loops, start, start + angle), ERR_SUCCESS);
      expectSolid(made.geom, profile.moment * std::abs(angle), 1e-3);
    }
    Revolution whole;
    ASSERT_EQ(whole.make(SOLID, loops, start, start + TWO_PI), ERR_SUCCESS);
    expectSolid(whole.geom, profile.moment * TWO_PI, 1e-3);
  }
}

TEST(RevolvedSolidsTest, HolesAndCurvesWithoutIds) {
  for (Maker maker : {SOLID, SOLID_OR_SHELL, FIRST_VERSION}) {
    OwnerArr<CurveLoop> loops = asList(makeProfile({{1, 0}, {4, 0}, {4, 3}, {1, 3}}));
    // The hole runs clockwise, against the outer loop, and its ids start at 21 so that they do not
    // clash with those from 11 on.
    loops.append(makeProfile({{2, 1}, {2, 2}, {3, 2}, {3, 1}}, 21));
    Revolution made;
    ASSERT_EQ(made.make(maker, loops, 0, 2), ERR_SUCCESS);
    EXPECT_EQ(made.geom.getNumActiveFaces(), 10);
    // Both squares have their centre at x = 2.5, so the area of 9 - 1 = 8 sweeps 20 for each
    // radian. The 10 faces are 8 sides and 2 caps.
    expectSolid(made.geom, 2 * (9 - 1) * 2.5);
  }
  // The hole may come first, and all loops may run the other way.
  for (double angle : {TWO_PI, 2.0, -2.0})
    for (bool runBackwards : {false, true}) {
      SCOPED_TRACE(testing::Message() << angle << ' ' << runBackwards);
      OwnerArr<CurveLoop> loops = asList(makeProfile({{2, 1}, {2, 2}, {3, 2}, {3, 1}}, 21));
      loops.append(makeProfile({{1, 0}, {4, 0}, {4, 3}, {1, 3}}));
      if (runBackwards)
        for (int i : {0, 1}) loops[i]->flip();
      Revolution made;
      ASSERT_EQ(made.make(SOLID_OR_SHELL, loops, 0, angle), ERR_SUCCESS);
      expectSolid(made.geom, std::abs(angle) * (9 - 1) * 2.5);
    }
  for (Maker maker : {SOLID, FIRST_VERSION}) {
    OwnerArr<CurveLoop> const loops = asList(makeProfile({{1, 0}, {2, 0}, {2, 1}, {1, 1}}));
    // Takes away the ids that makeProfile gave to the curves. The solid must not depend on them,
    // though its history would.
    for (Owner<GCurve> const& curve : loops[0]->getCurves()) curve->setTag(-1);
    Revolution made;
    ASSERT_EQ(made.make(maker, loops, 0, HALF_PI), ERR_SUCCESS);
    expectSolid(made.geom, 0.75 * PI);
  }
}

TEST(RevolvedSolidsTest, HistoryOfFacesAndEdges) {
  OwnerArr<CurveLoop> const loops = asList(makeProfile({{1, 0}, {2, 0}, {2, 1}, {1, 1}}));
  for (Maker maker : {SOLID, SOLID_OR_SHELL}) {
    Revolution made;
    LocalGeomGenerator& generator = made.generator;
    ASSERT_EQ(made.make(maker, loops, 0, 1), ERR_SUCCESS);
    ASSERT_TRUE(made.startCap && made.endCap);
    EXPECT_EQ(made.startCap, generator.getFaceForHist({ExtrusionEnd0, FACE_KEY, -1}));
    EXPECT_EQ(made.endCap, generator.getFaceForHist({ExtrusionEnd1, FACE_KEY, -1}));
    for (int id = 11; id < 15; ++id) {
      Edge const* const start = generator.getEdgeForHist({CurveProjection, id, 0, EDGE_KEY});
      Edge const* const end = generator.getEdgeForHist({CurveProjection, id, 1, EDGE_KEY});
      ASSERT_TRUE(start && end);
      // In a part of a turn the side faces are known by the tag of the start edge, not by the id
      // of the curve. So the edge has to be looked up first.
      Face const* const side = generator.getFaceForHist({ExtrusionOfCurve, start->getTag(), FACE_KEY});
      ASSERT_TRUE(side);
      EXPECT_EQ(start->getOtherFace(side), made.startCap);
      EXPECT_EQ(end->getOtherFace(side), made.endCap);
      EXPECT_TRUE(generator.getEdgeForHist({SweptEdge, start->getTag(), -1, -1}));
    }
  }
  Revolution whole;
  ASSERT_EQ(whole.make(SOLID, loops, 0, TWO_PI), ERR_SUCCESS);
  // A full turn closes on itself and has no caps to hand back.
  EXPECT_FALSE(whole.startCap || whole.endCap);
  for (int id = 11; id < 15; ++id) {
    for (int half : {0, 1}) {
      // Here the sides are known by the id of the curve, and the sign of the face key tells the
      // two halves apart. This needs a key other than 0.
      EXPECT_TRUE(whole.generator.getFaceForHist({ExtrusionOfCurve, id, half ? -FACE_KEY : FACE_KEY}));
      EXPECT_TRUE(whole.generator.getEdgeForHist({CurveProjection, id, half ? -1 : 1, EDGE_KEY}));
      EXPECT_TRUE(whole.generator.getEdgeForHist({SweptEdge, id, half, -1}));
    }
  }
}

// The caps follow a profile that leans out of the plane through the axis, as long as the side faces meet it.
TEST(RevolvedSolidsTest, CapsOfLeaningProfiles) {
  struct {
    double offset;  // of the outer side
    Err err;
  } const cases[] = {{2e-5, ERR_SUCCESS}, {0.1, ERR_FAILURE}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.offset);
    // Only the outer side leaves the plane y = 0. At 2e-5 the volume is still 1.5 for one radian
    // within the tolerance, and at 0.1 no solid may result.
    OwnerArr<CurveLoop> const loops =
        asList(makePolygonLoop({{1, 0, 0}, {2, test.offset, 0}, {2, test.offset, 1}, {1, 0, 1}}));
    Revolution made;
    ASSERT_EQ(made.make(SOLID_OR_SHELL, loops, 0, 1), test.err);
    if (test.err) continue;
    EXPECT_EQ(made.geom.getNumActiveFaces(), 6);
    expectSolid(made.geom, 1.5);
  }
}

TEST(RevolvedSolidsTest, FirstVersionMakesAFullTurnOfTwoSolids) {
  OwnerArr<CurveLoop> const loops = asList(makeProfile({{1, 0}, {2, 0}, {2, 1}, {1, 1}}));
  Revolution made;
  ASSERT_EQ(made.make(FIRST_VERSION, loops, 0, TWO_PI, -1, -1), ERR_SUCCESS);
  // Each half turn is a closed solid with 4 sides and 2 caps, so there are 6 faces in each.
  EXPECT_EQ(made.geom.getNumActiveFaces(), 12);
  expectSolid(made.geom, 3 * PI);
  // The four caps need four different histories. The two with key -1 differ by their type, and 0
  // and 1 belong to the other two.
  for (FaceHist const& cap : {FaceHist(ExtrusionEnd0, -1, -1), FaceHist(ExtrusionEnd1, 0, -1),
                              FaceHist(ExtrusionEnd0, 1, -1), FaceHist(ExtrusionEnd1, -1, -1)}) {
    EXPECT_TRUE(made.generator.getFaceForHist(cap));
  }
}

// Open profiles leave borders on which only one face lies.
TEST(RevolvedSolidsTest, OpenShells) {
  for (double angle : {1.0, -1.0, TWO_PI}) {
    SCOPED_TRACE(angle);
    Owner<CurveLoop> profile(new CurveLoop(/*open=*/true));
    // A quarter circle from (2, 0) up to the pole at (0, 2), where it meets the axis and leaves no
    // swept edge.
    GArc const arc = makeProfileArc({0, 0}, 2, 0, HALF_PI, 12);
    profile->append(new GLine(XYZ(2, 0, -1), XYZ(2, 0, 0), 11));
    profile->appendCopy(&arc);
    Revolution made;
    ASSERT_EQ(made.make(SOLID_OR_SHELL, asList(std::move(profile)), 0, angle), ERR_SUCCESS);
    EXPECT_TRUE(made.geom.validate(GVT_OPEN_SHELL));
    // For each radian the cylinder has 2 * 1 and the part of the sphere 2 * 2, its radius times
    // its height, so 6 in all.
    EXPECT_NEAR(made.getArea(), std::abs(angle) * 6, 1e-3);
    // A part of a turn has 2 curves at both ends and 2 swept edges. A full turn has the 2 curves
    // twice, too, but each swept edge is split in two.
    EXPECT_EQ(made.geom.allEdgeCount(), angle == TWO_PI ? 8 : 6);
  }
}

// The maker by curves knows no other type of side faces than its own.
TEST(RevolvedSolidsTest, DebugModesChangeTheMaker) {
  OwnerArr<CurveLoop> const loops = asList(makeProfile({{0, 0}, {1, 0}, {2, 1}, {0, 1}}));
  // Found by name. The pointers lead to state that outlives this test, so a missing mode stops the
  // test before anything is set.
  auto const* const otherMaker = DebugModes::find("CodeCleanUp_UseCreateRevolvedSolidOrShell");
  auto const* const keepsLoops = DebugModes::find("CreateRevolvedSolidOrShell_DontFlipLoops");
  ASSERT_TRUE(otherMaker && keepsLoops);
  // First no mode, then the other maker, then the other maker with its loops left as they are.
  for (int modes = 0; modes < 3; ++modes) {
    otherMaker->set(modes > 0);
    keepsLoops->set(modes > 1);
    for (double angle : {1.0, -1.0}) {
      SCOPED_TRACE(testing::Message() << modes << " modes, angle " << angle);
      Revolution made;
      EXPECT_EQ(createRevolvedSolid(O, X, Y, Z, loops, 0, angle, &made.geom, FACE_KEY, EDGE_KEY, false, false,
                                    ElementId(), ElementId(), nullptr, nullptr, nullptr, BlendSideFace),
                ERR_SUCCESS);
      // The outer side runs from radius 1 to 2 over a height of 1, so a radian sweeps (8 - 1) / 6.
      expectSolid(made.geom, 7.0 / 6);
      int const edgeTag = made.generator.getEdgeId({CurveProjection, 11, 0, EDGE_KEY});
      // The type asked for is found only while the default maker runs; the solid itself is the
      // same with each setting.
      EXPECT_EQ(made.generator.getFaceForHist({BlendSideFace, edgeTag, FACE_KEY}) == nullptr, modes > 0);
    }
  }
  // The modes would otherwise stay on for the tests that follow. An ASSERT inside the loop would
  // return before this point, so the loop uses EXPECT only.
  otherMaker->set(false);
  keepsLoops->set(false);
}

TEST(RevolvedSolidsTest, Refusals) {
  std::vector<UV> const square = {{1, 0}, {2, 0}, {2, 1}, {1, 1}};
  Owner<CurveLoop> circle(new CurveLoop(/*open=*/false));
  GArc const whole = makeProfileArc({3, 0}, 1, 0, TWO_PI, 11);
  circle->appendCopy(&whole);
  struct {
    char const* name;
    Maker maker;
    Owner<CurveLoop> profile;
    double angle;
    // For a full turn key 0 is refused, since it equals its own negative and could not tell the
    // halves apart. The first version refuses a key of 5 there but takes -1, as tested above.
    int faceKey;
    Err err;
    char const* message;
  } const cases[] = {
      {"full turn without a key", SOLID, makeProfile(square), TWO_PI, 0, ERR_BAD_ARGUMENTS, "Invalid auxFaceKey"},
      {"full turn, by curves", SOLID_OR_SHELL, makeProfile(square), TWO_PI, 0, ERR_BAD_ARGUMENTS, "Invalid auxFaceKey"},
      {"full turn with a key", FIRST_VERSION, makeProfile(square), TWO_PI, 5, ERR_BAD_ARGUMENTS, nullptr},
      {"no turn", SOLID, makeProfile(square), 1e-9, 1, ERR_BAD_ARGUMENTS, nullptr},
      {"endless turn", SOLID, makeProfile(square), -HUGE_VAL, 1, ERR_BAD_ARGUMENTS, nullptr},
      {"closed curve", SOLID, std::move(circle), TWO_PI, 1, ERR_BAD_ARGUMENTS, "Invalid input"},
      {"on the axis", SOLID, makeProfile({{0, 0}, {0, 1}}), TWO_PI, 1, ERR_FAILURE, "No face has been created"},
      {"side too short", SOLID, makeProfile({{1, 0}, {2, 0}, {2, 1}, {2, 1.00001}}), 1, 1, ERR_TOPOLOGY, nullptr},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    OwnerArr<CurveLoop> const loops = asList(test.profile->copy(/*keepTags=*/true));
    DbgReportCapture const reports;
    Revolution made;
    // All turns start at 0, so the angle of the case is also the end.
    EXPECT_EQ(made.make(test.maker, loops, 0, test.angle, test.faceKey), test.err);
    if (test.message) EXPECT_EQ(reports.count(test.message), 1);
    // Bad arguments must be noticed before any face is made. The closed curve is left out by the
    // first letter of its name, so a new case whose name starts with c would escape this check as
    // well.
    if (test.err == ERR_BAD_ARGUMENTS && test.name[0] != 'c') EXPECT_EQ(made.geom.getNumActiveFaces(), 0);
  }

  DbgReportCapture const reports;
  Revolution made;
  OwnerArr<CurveLoop> const loops = asList(makeProfile(square));
  // With -Y the three directions form a left-handed frame, as X cross -Y is -Z.
  EXPECT_EQ(createRevolvedSolid(O, X, -Y, Z, loops, 0, 1, &made.geom, 1, 1, false, false, ElementId(), ElementId(),
                                nullptr, nullptr, nullptr, ExtrusionOfCurve),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("frame for revolution is not valid"), 1);

  // No generator is set here, while all other arguments are valid. The capture above covers both
  // calls, so the messages are counted by their text.
  Geometry withoutGenerator{TessEpsCntrl()};
  EXPECT_EQ(createRevolvedSolid(O, X, Y, Z, loops, 0, 1, &withoutGenerator, 1, 1, false, false, ElementId(),
                                ElementId(), nullptr, nullptr, nullptr, ExtrusionOfCurve),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("has no generator"), 1);
}

}
