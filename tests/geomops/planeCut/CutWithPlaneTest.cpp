/*
 * Cuts sample bodies by planes and checks what is left: volume, area of the section, number of
 * faces, tags and validity. A plane has a normal and an origin, and the half that stays is the one
 * its normal points into. SampleHalf runs the cut and holds the outcome; if it has no geometry,
 * m_isFullyInside tells whether the whole body stays or nothing does. Several tests cut again with
 * the normal turned round, so that both results can be set against the whole. Others cut a body in
 * place or cut a half once more.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/planeCut/SampleHalf.h"
#include "geomops/shells/GeometryServices.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "solids/blends/CreateBlendSolid.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A prism with a hole through it.
Owner<Geometry> makeFrame() {
  // Corners 0 to 3 are the outer ones at the bottom and 4 to 7 those of the hole; adding 8 gives
  // the same corner at the top. A base has two loops that run in opposite senses. The walls of the
  // hole run from next to i, against the outer sides, so that their normals point out of the
  // material and into the hole.
  std::vector<XYZ> corners;
  for (double const z : {0.0, 1.5}) {
    for (XYZ const& p : {XYZ(0, 0, z), XYZ(3, 0, z), XYZ(3, 2, z), XYZ(0, 2, z)}) corners.push_back(p);
    for (XYZ const& p : {XYZ(1, 0.5, z), XYZ(2, 0.5, z), XYZ(2, 1.5, z), XYZ(1, 1.5, z)}) corners.push_back(p);
  }
  std::vector<CornerLoops> faces = {{{0, 3, 2, 1}, {4, 5, 6, 7}}, {{8, 9, 10, 11}, {12, 15, 14, 13}}};
  for (int i = 0; i < 4; ++i) {
    int const next = (i + 1) % 4;
    faces.push_back({{i, next, next + 8, i + 8}});
    faces.push_back({{next + 4, i + 4, i + 12, next + 12}});
  }
  return makePolyhedron(corners, faces);
}

// Its edges end beside the poles, as after some rounding.
Owner<Geometry> makeRoughSphere() {
  Owner<Geometry> sphere = makeSphere();
  for (ActiveFaceIter face(sphere.get()); !face.isDone(); face.increment()) {
    for (EdgeLoopIter it(face.data()); !it.isDone(); it.increment()) {
      // An edge stores its ends once for each side. getSide picks the pair that belongs to the
      // visited face, so an edge between two faces has each of its pairs moved once, in the visit
      // of that face.
      int const side = it.data()->getSide(face.data());
      for (EdgePnt* end : {&it.data()->m_first, &it.data()->m_last}) (*end)[side][1] += 3e-8;
    }
  }
  return sphere;
}

// A truncated cone whose side was drawn as a curve with a control point on each end.
Owner<Geometry> makeDrawnFrustum() {
  XYZ const foot(1.5, 0, 0), rim(1, 0, 1);
  Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
  profile->append(new GLine(XYZ(), foot, 11));
  // The doubled control points keep the side straight, but the speed of the curve falls to zero at
  // both ends. Its parameter is thus no measure of length: the middle, 0.5, gives (1.25, 0, 0.5),
  // while equal steps near an end hardly move at all.
  Arr<WPoint> const poles = makeArr<WPoint>({{1.5, 0, 0, 1}, {1.5, 0, 0, 1}, {1, 0, 1, 1}, {1, 0, 1, 1}});
  profile->append(
      new GNurbSpline(3, /*rational=*/false, /*periodic=*/false, poles, makeArr<double>({0, 0, 0, 0, 1, 1, 1, 1}), 12));
  profile->last()->boundCurve(0, 1);
  profile->append(new GLine(rim, XYZ(0, 0, 1), 13));
  profile->append(new GLine(XYZ(0, 0, 1), XYZ(), 14));
  return makeRevolvedSolid(std::move(profile), 0, TWO_PI);
}

// The texts are in prefix form: an operation, then its two bodies. A box is given by two opposite
// corners, a prism by the vector along which it is drawn and the number of its sides. Here the top
// of the wall and the lower edge of the roof both lie at z = 3, and the two bodies share nothing
// but the line x = 0 from y = 0 to 1. A plane at z = 3 therefore leaves the roof above, with a
// volume of 50, and the wall below, with 30.
constexpr char ROOF_ON_WALL[] = "union box 0 0 0 10 1 3 prism 0 10 0 4 line 0 0 3 line 5 0 6 line 5 0 7 line 0 0 4";
// A gable and a roof whose corners were rounded one by one.
constexpr char NEEDLE_UNDER_ROOF[] =
    "union prism -0.768 0.64 0 3 line 0 0 3 line 6.405 7.68 3 line 3.202 3.84 6 "
    "prism -7.68 6.405 0 4 line 0 0 3 line 3.202 3.84 6 line 3.202 3.84 7 line 0 0 4";

// Names a flat face of a body by its outward normal, or a plane by the normal of the half that
// stays. removeFaceAt compares the normal as it is, so there it must have length one.
struct Side {
  XYZ normal, pnt;
};

// Removes the first face that lies in the given plane and looks the same way, and does nothing if
// there is none. The point at UV() need not lie within the face: for a flat face, its distance
// from the plane is the same everywhere. The opposite face of a box fails the test of the normal,
// a parallel one that looks the same way fails the test of the distance. The walk ends with the
// removal, so the iterator isn't used on the changed body.
void removeFaceAt(Side const& side, Geometry& body) {
  for (ActiveFaceIter it(&body); !it.isDone(); it.increment()) {
    XYZ pnt, normal;
    it.data()->evaluate(UV(), pnt, nullptr, nullptr, normal);
    if (vecDist(normal, side.normal) > 1e-9 || std::abs(vecDot(pnt - side.pnt, normal)) > 1e-9) continue;
    return body.removeFace(it.data(), /*makeInactive=*/false);
  }
}

// Lets bodies that were not divided take part in the sums: without geometry, the half counts as
// the whole body or as zero. A half that does have geometry must also be a valid solid, so a right
// volume alone won't pass.
double getVolumeOfValid(SampleHalf const& half, double whole) {
  if (!half.m_geom) return half.m_isFullyInside ? whole : 0;
  EXPECT_TRUE(half.isValidSolid());
  return half.getVolume();
}

}

TEST(CutWithPlane, HalvesHaveTheVolumeAndTheCutFaceOfTheSection) {
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder(1, 4), cone = makeCone(), sphere = makeSphere();
  // A cylinder of volume PI with a cone of depth 0.5 taken out of its top, PI / 6, which leaves 5
  // * PI / 6. A plane through the axis halves this to 5 * PI / 12 and shows the profile twice, 2 *
  // 0.75 = 1.5.
  Owner<Geometry> const pit = makeRevolvedSolid(makeProfile({{0, 0}, {1, 0}, {1, 1}, {0, 0.5}}), 0, TWO_PI);
  XYZ const middle(0, 0, 2);
  struct Case {
    char const* name;
    Geometry const* body;
    XYZ normal, origin;
    int numFaces;
    double volume, cutArea;
    bool hasArcs;
  };
  // The numbers follow from the shapes. The slanted plane cuts the cylinder in an ellipse with
  // half axes 1 and sqrt(2), which is no arc. The plane through the apex alone meets the base at y
  // = -0.5, in a chord of half length 0.866; with a height of 1.118 the triangle has the area
  // 0.968246. The plane beside the pole is sqrt(0.5) from the centre, so its circle has the area
  // PI / 2. Halves listed in pairs add up to the body: 0.842469 + 0.204728 = PI / 3.
  Case const cases[] = {
      {"box", box.get(), {0, 0, 1}, {0, 0, 0.5}, 6, 0.5, 1, false},
      {"box, on its top", box.get(), {0, 0, -1}, {0, 0, 1}, 6, 1, 1, false},
      {"cylinder across", cylinder.get(), {0, 0, 1}, middle, 4, TWO_PI, PI, true},
      {"cylinder along", cylinder.get(), {1, 0, 0}, middle, 5, TWO_PI, 8, false},
      {"cylinder at a slant", cylinder.get(), {1, 0, 1}, middle, 4, TWO_PI, PI * std::sqrt(2.0), false},
      {"cone, at its seams", cone.get(), {0, 1, 0}, {0, 0, 0}, 3, PI / 6, 1, false},
      {"cone, back", cone.get(), {0, -1, 0}, {0, 0, 0}, 3, PI / 6, 1, false},
      {"cone, across the seams", cone.get(), {1, 0, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
      {"cone, across and back", cone.get(), {-1, 0, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
      {"cone, turned", cone.get(), {3, 4, 0}, {0, 0, 0}, 5, PI / 6, 1, false},
      // Two lines leave the apex on one face, the section lies in the other.
      {"cone, through its apex alone", cone.get(), {0, 2, -1}, {0, 0, 1}, 5, 0.842469, 0.968246, false},
      {"cone, the rest", cone.get(), {0, -2, 1}, {0, 0, 1}, 3, 0.204728, 0.968246, false},
      {"conical pit", pit.get(), {3, 4, 0}, {0, 0, 0}, 7, 5 * PI / 12, 1.5, false},
      // A circle that starts and ends at the pole, along the seams.
      {"sphere, beside its pole", sphere.get(), {0, 1, 1}, {0, 0, 1}, 2, 0.243194, HALF_PI, false},
      {"sphere, the rest", sphere.get(), {0, -1, -1}, {0, 0, 1}, 3, 3.945596, HALF_PI, false},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedBody const body(*c.body);
    SampleHalf const half(*body.m_geom, c.normal, c.origin);
    ASSERT_TRUE(half.m_geom);
    EXPECT_EQ(half.m_err, ERR_SUCCESS);
    EXPECT_FALSE(half.m_isFullyInside);
    EXPECT_TRUE(half.isValidSolid());
    EXPECT_EQ(half.m_geom->getNumActiveFaces(), c.numFaces);
    // The map pairs new faces with the old ones they come from, so the cut face has no entry. The
    // box that is cut on its top keeps six faces but has five entries: its old top has given way
    // to the cut face.
    EXPECT_EQ(static_cast<int>(half.m_faceMap.size()), c.numFaces - 1);
    EXPECT_NEAR(half.getVolume(), c.volume, 1e-4 * c.volume);
    ASSERT_TRUE(half.m_cutFace);
    EXPECT_NEAR(half.getCutArea(), c.cutArea, 1e-4 * c.cutArea);
    // The cut face looks out of the half it closes, against the normal of the plane. The normals
    // in the table have no set length, so the expected one is scaled first: (3, 4, 0) becomes
    // (-0.6, -0.8, 0).
    XYZ normal, expected = -c.normal;
    half.m_cutFace->evaluate(UV(0, 0), nullptr, nullptr, nullptr, normal);
    (void)expected.unit();
    EXPECT_LT(vecDist(normal, expected), 1e-9);
    for (ConstEdgeLoopIter it(half.m_cutFace); !it.isDone(); it.increment()) EXPECT_EQ(it.data()->is3DArc(), c.hasArcs);
  }
}

// Planes at random, and planes through vertices and edges, whose cut faces have to fit as well.
TEST(CutWithPlane, TwoHalvesMakeTheWhole) {
  struct Body {
    char const* name;
    Owner<Geometry> geom;
  };
  Body const bodies[] = {
      {"box", makeBox({1, 2, 3})}, {"frame", makeFrame()}, {"cylinder", makeCylinder(1, 2)},      {"cone", makeCone()},
      {"sphere", makeSphere()},    {"torus", makeTorus()}, {"drawn frustum", makeDrawnFrustum()},
  };
  // The kinds take turns as i % 4, while i / 4 chooses the edge or the face. Planes 4 to 7 thus
  // share the second edge, and a body with 12 edges starts again with its first one at plane 48.
  enum PlaneKind { ANYWHERE, THROUGH_VERTEX, THROUGH_EDGE, ON_FACE };
  // The seed is fixed, so a failure comes back in the next run, and the number of the plane in the
  // trace is enough to find it.
  std::mt19937 random(7);
  std::uniform_real_distribution<double> uniform(-1.5, 1.5);
  auto const getRandom = [&] {
    // Three variables rather than three arguments: the order in which arguments are evaluated is
    // left open, and x, y and z could change places from one compiler to another.
    double const x = uniform(random), y = uniform(random), z = uniform(random);
    return XYZ(x, y, z);
  };
  for (Body const& sample : bodies) {
    TaggedBody const body(*sample.geom);
    double whole = 0;
    ASSERT_EQ(body.m_geom->computeVolume(&whole, /*allowOpen=*/false), ERR_SUCCESS);
    Arr<Edge const*> edges;
    std::as_const(*body.m_geom).getEdges(edges, /*activeOnly=*/true);
    for (int i = 0; i < 100; ++i) {
      auto const kind = static_cast<PlaneKind>(i % 4);
      SCOPED_TRACE(testing::Message() << sample.name << ", plane " << i);
      // Both points are drawn for each plane, even where the kind replaces them below. The later
      // planes therefore stay the same whatever the kinds do with theirs.
      XYZ normal = getRandom(), origin = getRandom(), end;
      Edge const* const edge = edges[i / 4 % edges.size()];
      if (kind == THROUGH_VERTEX || kind == THROUGH_EDGE) ASSERT_EQ(edge->getEndsXyz(origin, end), ERR_SUCCESS);
      // The product is at right angles to the line between the ends of the edge, so the plane
      // holds both ends. A straight edge lies in it as a whole, a curved one need not.
      if (kind == THROUGH_EDGE) vecCross(end - origin, normal, normal);
      if (kind == ON_FACE) {
        Face const* const face = getFace(*body.m_geom, i / 4 % body.m_geom->m_faces.size());
        // Curved faces have no plane of their own, so the sphere and the torus get no plane of
        // this kind.
        if (!face->isPlanar()) continue;
        face->evaluate(UV(0, 0), origin, nullptr, nullptr, normal);
      }
      SampleHalf const above(*body.m_geom, normal, origin), below(*body.m_geom, -normal, origin);
      EXPECT_NEAR(getVolumeOfValid(above, whole) + getVolumeOfValid(below, whole), whole, 1e-3 * whole);
      // A plane on a face leaves its section to one side: at the top of a box, the body below gets
      // a cut face and there is nothing above. The areas are compared just for the kinds that
      // aren't laid along an edge or a face.
      if (kind == ANYWHERE || kind == THROUGH_VERTEX) EXPECT_NEAR(above.getCutArea(), below.getCutArea(), 1e-3);
    }
  }
}

TEST(CutWithPlane, PlanesMeetEdgesWithinTheToleranceOrBetweenStoredPoints) {
  // The torus has the radii 2 and 1, hence its volume of TWO_PI * TWO_PI. The tube is a ring
  // between the radii 2 and 3 with a height of 1, which gives 5 * PI, and the frustum narrows from
  // 3 to 2, which gives 19 * PI / 3.
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder(1, 2), torus = makeTorus(), sphere = makeSphere(),
                        cone = makeCone();
  Owner<Geometry> const tube = makeRevolvedSolid(makeProfile({{2, 0}, {3, 0}, {3, 1}, {2, 1}}), 0, TWO_PI);
  Owner<Geometry> const frustum = makeRevolvedSolid(makeProfile({{0, 0}, {3, 0}, {2, 1}, {0, 1}}), 0, TWO_PI);
  TaggedSolid const pierced = makeSolid("difference sphere 0 0 0 0 0 1 1 0 0 1 box -0.3 -0.3 -2 0.3 0.4 2");
  TaggedSolid const domed = makeSolid("difference sphere 0 0 0 0 0 1 1 0 0 10 box -3 -1 -20 4 1 20");
  TaggedSolid const roof = makeSolid("union cone 0 0 0 0 0 1 1 0 0 9 0 12 cylinder 1.5 -0.75 1 0 0 1 1 0 0 0.75 15");
  TaggedSolid const bored = makeSolid("difference cylinder 0 0 -2 0 0 1 1 0 0 1 4 cylinder -2 0 0 1 0 0 0 0 1 0.5 4");
  TaggedSolid const niche = makeSolid("difference cylinder 0 0 0 0 0 1 1 0 0 2 3 box -1 1 -1 1 3 2");
  TaggedSolid const pillar = makeSolid("cylinder 0 0 0 0 0 1 1 0 0 1 2");
  TaggedSolid const grooved =
      makeSolid("revolution 0 0 0 0 0 1 360 4 line 1 0 0 line 3 0 0 arc 3 0 2 2 0 1 line 1 0 2");
  TaggedSolid const bowl = makeSolid("difference box -1 -1 0 1 1 1 sphere 0 0 1 0 0 1 1 0 0 0.6");
  TaggedSolid const shell = makeSolid("difference sphere 0 0 0 0 0 1 1 0 0 1 sphere 0 0 0.3 0 0 1 1 0 0 0.9");
  TaggedSolid const drilled = makeSolid("difference box -1 -1 0 1 1 0.5 cylinder 0 0 -1 0 0 1 1 0 0 0.05 3");
  TaggedSolid const lens = makeSolid("intersection sphere 0 0 0 0 0 1 1 0 0 1 sphere 0 0 1 0 0 1 1 0 0 1");
  TaggedSolid const dome = makeSolid("intersection sphere 0 0 0 0 0 1 1 0 0 3 box -4 -4 0 4 4 4");
  TaggedSolid const slab = makeSolid(
      "difference difference box -3 -2 0 3 2 0.3 cylinder -1 0 -1 0 0 1 1 0 0 0.5 2 cylinder 1 0 -1 0 0 1 1 0 0 0.5 2");
  TaggedSolid const arch = makeSolid("prism 1 0 0 4 line 0 0 0 line 0 3 0 arc 0 3 7 0 1.5 8.5 line 0 0 7");
  // The two unit balls of the lens meet in a rim at z = 0.5, which is PI / 3 from the axis as seen
  // from the first centre. atLens is a direction 1e-3 short of it. A plane at the distance
  // cos(1e-3) cuts off a cap that reaches 1e-3 to each side and so ends just at the rim. The cap
  // is about 5e-7 high, and its volume counts as zero.
  double const besideRim = PI / 3 - 1e-3;
  XYZ const atLens(0.6 * std::sin(besideRim), 0.8 * std::sin(besideRim), std::cos(besideRim));
  // The plane at 0.999994 along this direction cuts 6e-6 deep into the cylinder. It reaches sqrt(2
  // * 6e-6), about 0.0035, to either side of the angle -0.0053 and so ends before the angle 0.
  XYZ const besideVertex(std::cos(0.0053), -std::sin(0.0053), 0);
  XYZ const side(0.983015535, 0.183522371, 0);  // stored points lie beyond the plane on the bore's edges only
  // Half of a step of ten degrees. With the normal radial + z and the origin 0.999 * radial, the
  // plane rises from just above the base at one side of the cylinder. The part below has a mean
  // height of 0.999, which leaves 1.001 * PI of TWO_PI above it.
  double const betweenPnts = 0.5 * PI / 18;
  XYZ const radial(std::cos(betweenPnts), std::sin(betweenPnts), 0);
  // A unit vector that leans 30 degrees from the axis. As sin(30 degrees) = 1 / 2 is the ratio of
  // the radii, a plane through the centre with this normal touches the torus twice and cuts it in
  // two circles that cross (Villarceau circles). The case moves the plane by 3e-5, so that they
  // just fail to meet.
  XYZ const twoCircles(-0.5 * std::cos(1.1), -0.5 * std::sin(1.1), std::sqrt(0.75));
  struct Case {
    char const* name;
    Geometry const* body;
    XYZ normal, origin;
    // Both are volumes: of the body, and of the part the normal points into. The other part has to
    // have the difference.
    double whole, above;
  };
  // Where a plane misses an edge or a corner by less than the tolerance, the expected volume is
  // that of the simple shape. The first two planes keep what lies below z = x / 2, a quarter of
  // the box, though they are 8e-5 apart. The next two keep what lies below z = (x + 2y) / 9, whose
  // mean is 1.5 / 9 = 1 / 6. The sliver along the edge is at most 1.6e-4 wide, so the whole box
  // may stay.
  Case const cases[] = {
      {"into the body from just below its edge", box.get(), {1, 0, -2}, {0, 0, -4e-5}, 1, 0.25},
      {"into the body from just above its edge", box.get(), {1, 0, -2}, {0, 0, 4e-5}, 1, 0.25},
      {"into the body from just below its corner", box.get(), {1, 2, -9}, {0, 0, -4e-5}, 1, 1 / 6.0},
      {"into the body from just above its corner", box.get(), {1, 2, -9}, {0, 0, 4e-5}, 1, 1 / 6.0},
      {"along an edge, with a sliver thinner than the tolerance", box.get(), {1, 0, 4}, {0, 0, 4e-5}, 1, 1},
      {"almost along a rim from its end", cylinder.get(), {-3, -0.0075, 4}, {1, 0, 2}, TWO_PI, 0.75 * PI},
      {"along a seam, off which the body bends", cylinder.get(), {1, 0, 0}, {1, 0, 0}, TWO_PI, 0},
      {"touching both rims", cylinder.get(), {0, 1, 0}, {0, 1, 0}, TWO_PI, 0},
      {"on top of a ring", torus.get(), {0, 0, 1}, {0, 0, 1}, TWO_PI * TWO_PI, 0},
      {"on top of a ring, leaning by a hair", torus.get(), {2e-6, 2e-7, 1}, {0, 0, 1}, TWO_PI * TWO_PI, 0},
      {"at the side of a ring, where its seams cross", torus.get(), {1, 0, 0}, {3, 0, 0}, TWO_PI * TWO_PI, 0},
      {"along the bore of a ring, at its seam", tube.get(), {1, 0, 0}, {2 - 1e-7, 0, 0}, 5 * PI, 3.097482},
      {"along the bore of a ring, leaning by a hair", tube.get(), radial + XYZ(0, 0, 1e-7), (2 - 1e-9) * radial, 5 * PI,
       3.097482},
      {"beside a seam, which the section touches",
       sphere.get(),
       {0.168, 0.96, -0.224},
       {0.6, 1e-5, -0.8},
       4.18879,
       1.23773},
      {"along the seams, leaning by a hair",
       sphere.get(),
       {-8.96128e-05, 1, 1.65736e-05},
       {-9.52325e-06, 5.5035e-06, -1},
       4.18879,
       2.09443},
      {"past a diameter of the base, at its seams", frustum.get(), {0, -5, 12}, {0, 0, 4.5e-5}, 19 * PI / 3, 14.891162},
      {"along a ruling, just below the apex", cone.get(), {0, 1, 1}, {0, 0.499999, 0.5}, PI / 3, 0},
      {"along a ruling, from which it leans away by a hair",
       cone.get(),
       {0, 0.7071063, 0.7071077},
       {0, 0.4999747, 0.5000205},
       PI / 3,
       0},
      {"close round the apex",
       cone.get(),
       {-0.4433, 0.77908, -0.4433},
       {0.112546, -0.00029965, 0.88753},
       PI / 3,
       0.839537},
      {"just beyond the end of a rim", cone.get(), {1, 3.5e-5, 0}, {-1.000045, 0, 0}, PI / 3, PI / 3},
      {"at a pole, leaning by a hair", sphere.get(), {-7e-7, -8e-7, 1}, {0, 0, -0.9999995}, 4.18879, 4.18879},
      {"just above a pole, across the seams", sphere.get(), {1e-4, 1e-3, 1}, {0, 0, 1.000001}, 4.18879, 0},
      {"through a pole, almost along the seams", sphere.get(), {0.001, 0.6, 0.8}, {0, 0, 1}, 4.18879, 0.117286},
      {"through a pole, half a degree from the seams",
       sphere.get(),
       {0.0043633, 0.499981, 0.866025},
       {0, 0, 1},
       4.18879,
       0.053871},
      {"through the top of a dome, as far as its rim", dome.m_geom.get(), {0, 1, 1}, {0, 0, 3}, 18 * PI, 6.566234},
      {"between two circles that nearly meet", torus.get(), twoCircles, twoCircles * 3e-5, TWO_PI * TWO_PI, 19.7387},
      {"touching the hole of a torus at a vertex", torus.get(), {1, 0, 0}, {1, 0, 0}, TWO_PI * TWO_PI, 13.0321},
      {"touching the rim of a ring", torus.get(), {0.6, 0.8, -1}, {1.8, 2.4, 0}, TWO_PI * TWO_PI, 0.500811},
      {"all but touching a seam of a ring",
       torus.get(),
       {0.123, -0.0118, 0.9923},
       {1.877, 0, -0.9924132},
       TWO_PI * TWO_PI,
       36.1718},
      {"dipping into a groove",
       grooved.m_geom.get(),
       {-0.058467072, -0.418243366, -0.906451371},
       {3, 0, 0},
       30.526269,
       10.354811},
      {"dipping into a groove from its centre", grooved.m_geom.get(), {3, 4, 9}, {0, 0, 0}, 30.526269, 21.23862},
      {"from the pole of a bowl to its rim", bowl.m_geom.get(), {0, 1, 1}, {0, 0, 0.4}, 3.547611, 1.800141},
      {"touching the wall of a small hole", drilled.m_geom.get(), {0, 1, 0}, {0, 0.05, 0}, 1.996073, 0.95},
      {"closely past the pole of a shell",
       shell.m_geom.get(),
       {-0.01826879, -0.6533875, 0.75680316},
       {-0.00107523929, 0, -0.5999993577},
       1.507964,
       0.866509},
      {"all but touching a bored side", bored.m_geom.get(), side, 0.99996437 * side, 11.04633, 0},
      {"along a wall of a hole", pierced.m_geom.get(), {0, -1, 0}, {0, -0.3, 0}, 3.380473, 1.180192},
      {"closely beside a wall of a hole", domed.m_geom.get(), {0, 1, 0}, {0, 1.0001, 0}, 3915.468968, 1781.251936},
      {"below a chimney that touches a seam", roof.m_geom.get(), {0, 0, 1}, {0, 0, 0.5}, 1028.9957, 906.989},
      {"touching a ball beside the corner of a hole",
       pierced.m_geom.get(),
       {0.30000101306, -0.296403492812, 0.906721766372},
       {0.300001264822, -0.296403183922, 0.906721630266},
       3.380473,
       0},
      {"all but touching a lens, as far as its rim", lens.m_geom.get(), atLens, std::cos(1e-3) * atLens, 5 * PI / 12,
       0},
      {"all but touching a side beside a vertex", pillar.m_geom.get(), besideVertex, 0.999994 * besideVertex, TWO_PI,
       0},
      {"through the jamb and the head of a niche",
       niche.m_geom.get(),
       {std::cos(75 * PI / 180), std::sin(75 * PI / 180), 0},
       {0, 2, 0},
       34.046219,
       PI / 3 - 1},
      {"flush with the jamb of an arch, leaning by a hair", arch.m_geom.get(), {-1e-6, 1, 0}, {0, 3, 0}, 24.534292, 0},
      {"touching the rims of two holes", slab.m_geom.get(), {0, 1, 1}, {0, 0.5, 0}, 6.728761, 2.920955},
      {"through a rim between its points", cylinder.get(), radial + XYZ(0, 0, 1), 0.999 * radial, TWO_PI, 1.001 * PI},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedBody const body(*c.body);
    SampleHalf const above(*body.m_geom, c.normal, c.origin), below(*body.m_geom, -c.normal, c.origin);
    // The margin is absolute here, unlike in the tests above, since many of the expected volumes
    // are zero. A film of less than 1e-3 may go to either side, but what stays must still be a
    // valid solid.
    EXPECT_NEAR(getVolumeOfValid(above, c.whole), c.above, 1e-3);
    EXPECT_NEAR(getVolumeOfValid(below, c.whole), c.whole - c.above, 1e-3);
  }
}

// Planes at an angle of some seconds to a face, along which they run within the tolerance, one that turns close round the apex,
// one whose two circles on a torus all but cross, some just beside the corners of a hole, one that touches a wall where a slit
// begins, one through a corner that all but lies on another side, one across a slot behind its neck, one that leaves two parts
// of a face which touch at a corner, and one that passes a pole where an edge already does.
TEST(CutWithPlane, NoHalfOfASolidIsSpoilt) {
  Owner<Geometry> const cone = makeCone(), torus = makeTorus();
  Owner<Geometry> const tube = makeRevolvedSolid(makeProfile({{2, 0}, {3, 0}, {3, 1}, {2, 1}}), 0, TWO_PI);
  Owner<Geometry> const rough = makeRoughSphere();
  TaggedSolid const frame = makeSolid("difference box 0 0 0 3 3 1 box 1 1 -1 2 2 2");
  // The plane of this case lies 1e-8 beyond the bore, whose radius is 2, and touches it along y =
  // 0. The slit begins at y = 0.008, where the bore has drawn back from the plane by just 1.6e-5.
  TaggedSolid const tower = makeSolid(
      "difference difference cylinder 0 0 0 0 0 1 1 0 0 3 6 cylinder 0 0 -1 0 0 1 1 0 0 2 8 box 0 0.008 2 5 1 4");
  TaggedSolid const bowl = makeSolid("difference box -1 -1 0 1 1 1 sphere 0 0 1 0 0 1 1 0 0 0.6");
  TaggedSolid const bored = makeSolid("difference cylinder 0 0 0 0 0 1 1 0 0 2 3 cylinder 0 -5 1.5 0 1 0 1 0 0 1 10");
  // The corner at x = 4 lies 1e-5 from the long side along y = 0. Between the two, the solid is a
  // spike that begins there and thins out towards x = 0.
  TaggedSolid const spiked = makeSolid("prism 0 0 8 4 line 0 0 0 line 4 -1e-5 0 line 1 -1 0 line 6 0 0");
  // A slot open at x = 0 that narrows to 1e-5 at x = 4 and widens again up to x = 6. The plane
  // goes through the corner at the neck and leans away from it across the wide part.
  TaggedSolid const slotted = makeSolid(
      "prism 0 0 2 9 line 0 -2 0 line 8 -2 0 line 8 2 0 line 0 2 0 line 0 0 0 line 6 0 0 line 6 -1 0 line 4 -1e-5 0 "
      "line 0 -1 0");
  // The cylinder of radius 2 round (0, -2) leaves the box through its side y = -3, at x = sqrt(3),
  // since 3 + 1 = 4. The plane of this case goes through that corner.
  TaggedSolid const hollowed = makeSolid(
      "difference difference box -3 -3 0 3 3 2 cylinder 0 -2 1 0 0 1 1 0 0 2 3 cone 0 1 -1 0 0 1 1 0 0 2 1 3");
  // A half that serves as a body itself in the last case. It has to exist before the table takes
  // its address, and the test stops here if the cut gave none.
  SampleHalf const halfBowl(*bowl.m_geom, {0.017014909122, -0.780098800989, 0.625424938392},
                            {-0.000572476084548, -0.000360662216392, 0.399978019583});
  ASSERT_TRUE(halfBowl.m_geom);
  struct Case {
    char const* name;
    Geometry const* body;
    XYZ normal, origin;
  };
  Case const cases[] = {
      {"rounded poles", rough.get(), {0.546352466, 0.837555361, 0}, {0, 0, 0}},
      {"edge of a hole", frame.m_geom.get(), {-0.44721, 0.894429, -1.098e-6}, {-3.1163e-5, 3.9358e-5, 0.305383}},
      {"corner of a hole", frame.m_geom.get(), {0.3123475, 0.1561738, -0.9370426}, {7.264e-5, 7.678e-5, 6.26e-5}},
      {"base", cone.get(), {-4.62089e-05, 1.10415e-05, -1}, {0.99999, -9.95063e-06, -1.64943e-06}},
      {"ruling", cone.get(), {6.06866e-07, 0.70710617, -0.70710704}, {8.20909e-05, -0.499948, 0.5000147}},
      {"round the apex", cone.get(), {-0.46109539, 0.75814384, 0.46109539}, {-0.99991613, -7.47869e-05, -9.80768e-05}},
      {"circles", torus.get(), {0.40011028, -0.2998529, 0.8660254}, {-1.38995925e-06, 1.0416711e-06, -3.0085206e-06}},
      {"top", tube.get(), {-4.94556e-06, 1.34553e-05, 1}, {-2, 0, 0.99999916}},
      {"beside a slit", tower.m_geom.get(), {1, 0, 0}, {2.00000001, 0, 0}},
      {"where a thin spike begins", spiked.m_geom.get(), {1, 0, 0}, {4, -1e-5, 0}},
      {"behind a slot's neck", slotted.m_geom.get(), {2, 0, -1}, {4, -1e-5, 0}},
      {"between two hollows", hollowed.m_geom.get(), {1, 2, 0}, {std::sqrt(3), -3, 1}},
      {"through a bore's rim",
       bored.m_geom.get(),
       {-9.8322045e-9, -0.889149606063, 0.457616627799},
       {-7.45383733e-7, 1.99999999999986, 2.49999999971643}},
      {"round a pole close to an edge",
       halfBowl.m_geom.get(),
       {-0.309303212221, 0.234720453582, 0.921541009169},
       {0.000128269032557, 0.000119952704388, 0.399877473263}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedBody const body(*c.body);
    for (double const sense : {1, -1}) {
      SampleHalf const half(*body.m_geom, c.normal * sense, c.origin);
      // A body may come out undivided, as several planes just graze it. No volume is compared
      // here: the test is about halves that exist but aren't valid.
      EXPECT_TRUE(!half.m_geom || half.isValidSolid());
    }
  }
}

// As views are clipped, at the face of a wall, and as sections run through houses.
TEST(CutWithPlane, RoundedHousesAreDivided) {
  // Two named objects that outlive the table, since its rows hold references to them. They differ
  // in a single option, the handling of edges that lie in the plane.
  CutWithPlaneOptions const plain, clip = CutWithPlaneOptions().setHandleEdgeInCutPlane(false);
  struct Case {
    char const* name;
    char const* body;
    XYZ normal, origin;
    CutWithPlaneOptions const& options;
  };
  Case const cases[] = {
      {"a trace above the eaves",
       "prism 20 0 0 5 line 0 0 0 line 0 12 0 line 0 12 8 line 0 6 12 line 0 0 8",
       {0, 0, 1},
       {0, 0, 8.00001},
       clip},
      {"at the top of a wall", ROOF_ON_WALL, {0, 0, 1}, {0, 0, 3}, clip},
      {"the same, beside a sliver that slopes",
       "union prism 0 1 0 5 line 0 0 0 line 10 0 0 line 10 0 2.9995 line 9.99 0 3 line 0 0 3 "
       "prism 0 10 0 4 line 0 0 3 line 5 0 6 line 5 0 7 line 0 0 4",
       {0, 0, 1},
       {0, 0, 3},
       clip},
      {"with a film that spoils the half",
       "union prism 0 0 3 4 line 0 0 0 line 10 0.0003 0 line 10 0.9999 0 line 0 1 0 "
       "prism 0 0 3 4 line 0 0 0 line 0.9998 0.0004 0 line 1.0002 10 0 line 0 10 0",
       {0, 1, 0},
       {0, 1, 0},
       clip},
      {"the same, where edges in the plane are handled",
       "union prism 0 0 3 4 line 0 0 0 line 10 -0.0002 0 line 10 1.0001 0 line 0 1 0 box 4 0.5 0 5 10 3",
       {0, 1, 0},
       {10, 1.0001, 0},
       plain},
      {"through the tip of a needle", NEEDLE_UNDER_ROOF, {0, 0, 1}, {0, 0, 3.05}, plain},
      {"below a place where corners all but meet",
       "union union prism 12.559 -12.187 0 4 line 0 0 0 line 0.348 0.358 0 line 0.348 0.358 8.5 line 0 0 8.5 "
       "prism 0.358 -0.349 0 3 line 0 0 8.5 line 14.623 15.071 8.5 line 7.311 7.535 16.375 "
       "prism 12.559 -12.187 0 4 line 0 0 8.5 line 7.311 7.535 16.375 line 7.311 7.535 16.875 line 0 0 9",
       {0, 0, 1},
       {0, 0, 7},
       plain},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedSolid const solid = makeSolid(c.body);
    double whole = 0, sum = 0;
    ASSERT_EQ(solid.m_geom->computeVolume(&whole, /*allowOpen=*/false), ERR_SUCCESS);
    for (double const sense : {1, -1}) {
      SampleHalf const half(*solid.m_geom, c.normal * sense, c.origin, c.options);
      ASSERT_TRUE(half.m_geom);
      EXPECT_TRUE(half.isValidSolid());
      double range[2];
      // Measures how far the half reaches along its normal, counted from the plane. The lower end
      // must be zero within 0.001: a negative one would mean that something was left on the wrong
      // side, a positive one that a layer at the plane is missing. For the wall below z = 3 the
      // range is 0 to 3.
      ASSERT_EQ(half.m_geom->findExtremaInDirection(c.normal * sense, range, c.origin), ERR_SUCCESS);
      EXPECT_NEAR(range[0], 0, 0.001);
      sum += half.getVolume();
    }
    // Two halves that each look right could still both lack a piece or share one. The sum shows
    // it.
    EXPECT_NEAR(sum, whole, 1e-3 * whole);
  }
}

// The cut face has no open loop where the first plane touches the bore. The next clip would be refused.
TEST(CutWithPlane, TubesAreClippedAtTheirBoreAndOnceMore) {
  CutWithPlaneOptions const clip = CutWithPlaneOptions().setHandleEdgeInCutPlane(false);
  // The bore has the radius 1, so the plane x = -1 touches it along the line y = 0. The second
  // plane, y = 0, runs through that very line and divides the part into two mirror images, hence
  // half of its volume.
  TaggedSolid const tube = makeSolid("difference cylinder 0 0 0 0 0 1 1 0 0 2 3 cylinder 0 0 -1 0 0 1 1 0 0 1 5");
  SampleHalf const part(*tube.m_geom, {1, 0, 0}, {-1, 0, 0}, clip);
  ASSERT_TRUE(part.m_geom);
  SampleHalf const half(*part.m_geom, {0, 1, 0}, {0, 0, 0}, clip);
  ASSERT_TRUE(half.m_geom);
  EXPECT_NEAR(half.getVolume(), part.getVolume() / 2, 1e-3);
}

// As a side is missing, the section at the first plane is open. The second plane crosses it. In the last case it tears faces of
// a closed part beside it, unless edges in the plane are handled.
TEST(CutWithPlane, OpenShellsAreCutOnceMore) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  struct Case {
    char const* name;
    char const* body;
    Side missing, planes[2];
    int numFaces;
  };
  // In the last case the second plane keeps what lies below z = 8.00001. The open box starts at z
  // = 9 and goes altogether. The house keeps its floor, four walls and a cut face, which makes
  // six; the strips of the roof, 1e-5 high, must not stay as faces of their own.
  Case const cases[] = {
      {"a box without its top", "box 0 0 0 4 3 2", {z, {0, 0, 2}}, {{x, {1, 0, 0}}, {y, {0, 1, 0}}}, 4},
      {"one without a side, beside a closed one",
       "union box 0 0 0 4 3 2 box 10 0 0 14 3 2",
       {-x, {10, 0, 0}},
       {{z, {0, 0, 1}}, {y, {0, 1, 0}}},
       9},
      {"one without its top, above a house that is cut a trace above the eaves",
       "union prism 20 0 0 5 line 0 0 0 line 0 12 0 line 0 12 8 line 0 6 12 line 0 0 8 box 30 0 9 34 3 11",
       {z, {0, 0, 11}},
       {{-x, {33, 0, 0}}, {-z, {0, 0, 8.00001}}},
       6},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedSolid const shell = makeSolid(c.body);
    removeFaceAt(c.missing, *shell.m_geom);
    CutWithPlaneOptions const clip = CutWithPlaneOptions().setHandleEdgeInCutPlane(false);
    SampleHalf const part(*shell.m_geom, c.planes[0].normal, c.planes[0].pnt, clip);
    ASSERT_TRUE(part.m_geom);
    SampleHalf const half(*part.m_geom, c.planes[1].normal, c.planes[1].pnt, clip);
    ASSERT_TRUE(half.m_geom);
    EXPECT_EQ(half.m_geom->getNumActiveFaces(), c.numFaces);
    // The map leads back by one cut, to the faces of part and not to those of shell. Whoever needs
    // the first body has to follow the maps of both cuts.
    for (auto const& [newFace, oldFace] : half.m_faceMap) {
      EXPECT_TRUE(part.m_geom->ownsFace(oldFace));
      for (EdgeLoop const* loop = newFace->getFirstLoop(); loop; loop = loop->nextLoop()) EXPECT_FALSE(loop->isOpen());
    }
  }
}

// One side of the pit is missing, and its open section can't be left out either.
TEST(CutWithPlane, OpenShellsStayWholeWhereTheirCutIsRefused) {
  TaggedSolid const basin = makeSolid("difference box 0 0 0 4 4 4 box 1 1 1 3 3 5");
  // Means the wall of the pit at y = 1, which looks into the pit. The outer side at y = 4 has the
  // same normal but lies 3 farther on, so it stays.
  removeFaceAt({{0, 1, 0}, {0, 1, 0}}, *basin.m_geom);
  CutWithPlaneOptions const options = CutWithPlaneOptions().setFixDefectForOutputIsFullyInside(false);
  SampleHalf const part(*basin.m_geom, {0, 0, 1}, {0, 0, 1.5}, options);
  ASSERT_TRUE(part.m_geom);
  SampleHalf const half(*part.m_geom, {1, 0, 0}, {1.5, 0, 0}, options);
  // The body lies on both sides of x = 1.5. Whether it is cut or kept whole is left open, but the
  // outcome must not read as if it lay on the far side, as it would then vanish.
  EXPECT_TRUE(half.m_geom || half.m_isFullyInside);
}

// The first try is refused here, and has given tags as well.
TEST(CutWithPlane, SecondTriesKeepTheTags) {
  TaggedSolid const solid = makeSolid(ROOF_ON_WALL);
  std::vector<std::vector<int>> tags[2];
  // The same solid is cut twice with one generator. If the first cut used up tags or left some
  // behind, the second would come out with others.
  for (std::vector<std::vector<int>>& tagsOfCut : tags) {
    SampleHalf const half(*solid.m_geom, {0, 0, 1}, {0, 0, 3}, CutWithPlaneOptions().setHandleEdgeInCutPlane(false));
    ASSERT_TRUE(half.m_geom);
    tagsOfCut = getLoopTags(*half.m_geom);
    for (auto const& [newFace, oldFace] : half.m_faceMap) {
      EXPECT_EQ(newFace->getTag(), oldFace->getTag());
      // The generator has to lead from a tag to the face of the newest half. In the second round
      // this also shows that it has let go of the faces of the first one.
      EXPECT_EQ(solid.m_generator->getGeomFromId(newFace->getTag()), newFace);
    }
  }
  EXPECT_EQ(tags[0], tags[1]);
}

// The plane passes by a corner within the tolerance, but meets one of its edges farther away.
TEST(CutWithPlane, EveryFaceOfAHalfHasFacets) {
  // The corner is (0, 2, 3), which lies 1.7e-5 behind the plane. The edge down from it runs at a
  // flat angle to the plane, with a slope of 0.208, and so meets it 8.4e-5 below the corner.
  TaggedBody const body(*makeBox({1, 2, 3}));
  SampleHalf const half(*body.m_geom, {-0.623796914, -0.753421288, -0.207927328}, {1, 1.172024558, 3});
  ASSERT_TRUE(half.m_geom);
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  for (ConstActiveFaceIter it(half.m_geom.get()); !it.isDone(); it.increment())
    EXPECT_TRUE(it.data()->facet(FacetCntrl(), facets));
}

// Without a word the body would seem to lie on the other side.
TEST(CutWithPlane, FailuresAreTold) {
  TaggedSolid const bend = makeSolid("difference torus 0 0 0 0 0 1 1 0 0 2 0.5 box -3 -3 -1 0 3 1");
  // Has to stand before the cut, so that it is there to catch the reports.
  DbgReportCapture const reports;
  SampleHalf const half(*bend.m_geom, {0, 1, 0}, {0, -2.499999999, 0});
  // The plane is 1e-9 inside the outermost point of the bend, and nearly the whole body lies on
  // the side that stays. The cut may give a half, keep the body whole or report a failure. The one
  // outcome ruled out is none of these.
  EXPECT_TRUE(half.m_geom || half.m_isFullyInside || !reports.get().empty());
}

// The section is an eight: the plane touches the inner side of a ring.
TEST(CutWithPlane, NoCutFaceIsLostWhereTheSectionCrossesItself) {
  // The origin is the point of the tube where the outward normal is that of the plane: its
  // distance from the axis is 1.3566 - 0.3583 * 0.2995 = 1.2493. That is less than the radius of
  // the ring, where the surface is a saddle, so the plane touches it and crosses it at the same
  // point.
  TaggedSolid const ring = makeSolid("torus 0 0 0 0 0 1 0 1 0 1.3566023124891546 0.29953810297014249");
  SampleHalf const half(*ring.m_geom, {0, -0.35828071296931047, 0.9336139088050277},
                        {0, 1.2492835792393491, 0.27965296040353005}, CutWithPlaneOptions().setCreateOnlyCutFace(true));
  EXPECT_TRUE(!half.m_geom || half.m_cutFace);
}

// Sections that meet no edge but at a pole, or run along the edges within the tolerance.
TEST(CutWithPlane, DividedBodiesDontSeemToLieOnOneSide) {
  TaggedBody const sphere(*makeSphere());
  struct Case {
    char const* name;
    XYZ normal, origin;
  };
  // Neither plane just grazes the ball. The first one passes its centre at a distance of 0.707,
  // the second at less than 1e-4, so there is something on both sides for either sense.
  Case const cases[] = {
      {"just inside a pole", {0, 1, 1}, {0, 0, -0.9999999}},
      {"along the seams", {1.228e-5, 1, -1.0507e-4}, {-0.327951, 0, -0.944695}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    for (double const sense : {1, -1}) {
      DbgReportCapture const reports;
      SampleHalf const half(*sphere.m_geom, c.normal * sense, c.origin);
      // A failure is allowed if it is reported by name. Being fully inside is wrong for both
      // senses, since a caller would then keep the whole ball in each half.
      EXPECT_TRUE(half.m_geom || reports.count("Failure during cross-section") > 0);
      EXPECT_FALSE(half.m_isFullyInside);
    }
  }
}

// One of the balls lies on one side, the other one on both.
TEST(CutWithPlane, NoBallHidesTheSectionOfAnother) {
  // The plane almost halves the ball at the origin, while the one round (0, 10, 10) lies wholly in
  // front of it. The second ball alone could pass for a result; the cut face shows that the first
  // one was divided too.
  TaggedSolid const balls = makeSolid("union sphere 0 0 0 0 0 1 1 0 0 1 sphere 0 10 10 0 0 1 1 0 0 1");
  for (double const sense : {1, -1}) {
    SampleHalf const half(*balls.m_geom, XYZ(1.228e-5, 1, -1.0507e-4) * sense, {-0.327951, 0, -0.944695});
    EXPECT_TRUE(!half.m_geom || half.m_cutFace);
  }
}

// z = 4 - x^2 - y^2. No edge of the face leads to the section.
TEST(CutWithPlane, HilltopsOfSplineFacesAreCut) {
  // The parameters are the coordinates themselves, so u is x and v is y, and the patch runs from
  // -2 to 2 in both. On its border z is at most 0, well below the plane z = 3. The section is the
  // circle x * x + y * y = 1, whose area is PI; the margin of 0.01 leaves room for the surface
  // between its points.
  Arr<XYZ> pnts;
  Arr<double> params;
  for (int i = 0; i < 9; ++i) {
    params.append(i / 2. - 2);
    for (int j = 0; j < 9; ++j) {
      double const x = j / 2. - 2, y = i / 2. - 2;
      pnts.append({x, y, 4 - x * x - y * y});
    }
  }
  Owner<Geometry> const sheet =
      makePatch(HermiteSurf::create(9, 9, pnts, false, false, params, params, {}, {}, {}, {}), UV(-2, -2), UV(2, 2));
  for (int const side : {1, -1}) {
    SampleHalf const half(*sheet, XYZ(0, 0, side), {0, 0, 3});
    ASSERT_TRUE(half.m_geom && half.m_cutFace);
    EXPECT_NEAR(half.getCutArea(), PI, 0.01);
  }
}

TEST(CutWithPlane, BodiesOnOneSideStayOrGo) {
  for (bool const isKept : {true, false}) {
    SCOPED_TRACE(isKept);
    TaggedBody const body(*makeBox());
    XYZ const normal(0, 0, isKept ? -1 : 1), origin(0, 0, 2);
    SampleHalf const half(*body.m_geom, normal, origin);
    EXPECT_FALSE(half.m_geom);
    // The error is the same whether the body stays or goes, so it can't tell the two apart.
    // Callers have to read m_isFullyInside.
    EXPECT_EQ(half.m_err, ERR_FAILURE);
    EXPECT_EQ(half.m_isFullyInside, isKept);
    auto const tags = getLoopTags(*body.m_geom);
    // In place the same two outcomes show in the body itself: it keeps its loops and tags as they
    // were, or it is emptied.
    body.m_geom->cutWithPlaneInPlace(Plane(normal, origin), CutWithPlaneOptions());
    if (isKept)
      EXPECT_EQ(getLoopTags(*body.m_geom), tags);
    else
      EXPECT_TRUE(geomIsEmpty(body.m_geom.get()));
  }
}

TEST(CutWithPlane, InPlaceTheGeometryTakesTheHalfWithOrWithoutItsCutFace) {
  for (bool const wantsSolid : {true, false}) {
    TaggedBody body(*makeBox());
    Face* cutFace = nullptr;
    body.m_geom->cutWithPlaneInPlace(Plane(XYZ(0, 0, 1), XYZ(0, 0, 0.5)),
                                     CutWithPlaneOptions().setWantASolid(wantsSolid), nullptr, &cutFace);
    EXPECT_EQ(cutFace != nullptr, wantsSolid);
    EXPECT_EQ(body.m_geom->getNumActiveFaces(), wantsSolid ? 6 : 5);
    EXPECT_EQ(body.m_geom->isGeometryOpen(), !wantsSolid);
    // The generator knows what is there now.
    for (ConstActiveFaceIter it(body.m_geom.get()); !it.isDone(); it.increment())
      if (it.data()->getTag() >= 0) EXPECT_EQ(body.m_generator.getGeomFromId(it.data()->getTag()), it.data());
  }
}

TEST(CutWithPlane, OptionsDecideAboutTagsAndTheOtherFaces) {
  TaggedBody const body(*makeBox());
  XYZ const up(0, 0, 1), middle(0, 0, 0.5);
  auto const keepsTags = [](SampleHalf const& half) {
    bool keeps = true;
    for (auto const& [newFace, oldFace] : half.m_faceMap) keeps &= newFace->getTag() == oldFace->getTag();
    return keeps;
  };
  {
    SampleHalf const half(*body.m_geom, up, middle);
    EXPECT_TRUE(keepsTags(half));
    EXPECT_EQ(half.m_cutFace->getTag(), -1);
  }
  {
    // With new histories the faces no longer all carry their old tags. The cut face gets a tag
    // too, under which the generator finds its history; without the option it has -1.
    SampleHalf const half(*body.m_geom, up, middle, CutWithPlaneOptions().setCreateNewFaceHistories(true));
    EXPECT_FALSE(keepsTags(half));
    FaceHist hist;
    EXPECT_EQ(body.m_generator.getFaceHistForId(half.m_cutFace->getTag(), &hist), ERR_SUCCESS);
    EXPECT_EQ(hist, FaceHist(CutPlaneFace, -1, -1));
  }
  {
    SampleHalf const half(*body.m_geom, up, middle, CutWithPlaneOptions().setNoGeomGenerator(true));
    EXPECT_FALSE(half.m_geom->getCurGeomGenerator());
    EXPECT_TRUE(keepsTags(half));
  }
  {
    DbgReportCapture const reports;
    // Just the cut face is built as a face of the result, yet the map still has the five entries
    // of a full half. Its size is thus no count of the faces that are there.
    SampleHalf const half(*body.m_geom, up, middle,
                          CutWithPlaneOptions().setUseVertexTol(true).setCreateOnlyCutFace(true));
    EXPECT_EQ(reports.get().size(), 0);
    EXPECT_EQ(half.m_geom->getNumActiveFaces(), 1);
    EXPECT_NEAR(half.getCutArea(), 1, 1e-9);
    EXPECT_EQ(half.m_faceMap.size(), 5u);
  }
}

// The section touches a seam, which is divided there, or leaves one edge of two.
TEST(CutWithPlane, PiecesOfEdgesKeepTheirTagWithoutAGenerator) {
  struct Case {
    char const* body;
    XYZ normal, origin;
  };
  Case const cases[] = {
      {"sphere 0 0 0 0 0 1 1 0 0 1", {0.0007, 0.8163, 0.004}, {-0.17056, 0, -0.98535}},
      {NEEDLE_UNDER_ROOF, {0, 0, -1}, {0, 0, 3.05}},
  };
  for (Case const& c : cases) {
    TaggedSolid const solid = makeSolid(c.body);
    SampleHalf const half(*solid.m_geom, c.normal, c.origin, CutWithPlaneOptions().setNoGeomGenerator(true));
    ASSERT_TRUE(half.m_geom);
    // An edge may lack a tag just where it bounds the cut face, for there it is new. Others are
    // whole edges or pieces of old ones and keep theirs.
    for (auto const& [newFace, oldFace] : half.m_faceMap)
      for (ConstEdgeLoopIter it(newFace); !it.isDone(); it.increment())
        EXPECT_TRUE(it.data()->getTag() >= 0 || it.data()->getSide(half.m_cutFace) >= 0);
  }
}

// The second cut merges two edges of the plate. One bounds the first one's cut face, which has no tag.
TEST(CutWithPlane, PlatesAreCutAlongTheirSidesWithoutAGenerator) {
  // Two sides meet at (2, 0.001), so the area is 12 - 0.5 * 4 * 0.001 = 11.998. Neither plane
  // takes anything off: the first lies on the side x = 0, the second along the dented front. The
  // volume must therefore stay as it is.
  TaggedSolid const plate = makeSolid("prism 0 0 1 5 line 0 0 0 line 2 0.001 0 line 4 0 0 line 4 3 0 line 0 3 0");
  CutWithPlaneOptions const options = CutWithPlaneOptions().setNoGeomGenerator(true);
  plate.m_geom->cutWithPlaneInPlace(Plane(XYZ(1, 0, 0), XYZ()), options);
  SampleHalf const half(*plate.m_geom, {0, 1, 0}, {}, options);
  ASSERT_EQ(half.m_err, ERR_SUCCESS);
  EXPECT_TRUE(half.isValidSolid());
  EXPECT_NEAR(half.getVolume(), 11.998, 1e-9);
  Arr<Edge const*> edges;
  std::as_const(*half.m_geom).getAllEdges(&edges);
  // Holds in both directions: an edge has no tag exactly if one of its two faces has none. Both
  // faces are read without a check, which needs a closed body.
  for (Edge const* edge : edges)
    EXPECT_EQ(edge->getTag() < 0, edge->getFace(0)->getTag() < 0 || edge->getFace(1)->getTag() < 0);
}

TEST(CutWithPlane, ClosedSectionsOfTwoSidedFacesBoundTheCutFaceOnRequest) {
  Owner<Geometry> const ball = makeSphere();
  for (int const i : {0, 1}) getFace(*ball, i)->setFlag(GF_TWO_SIDED, true);
  SampleHalf const half(*ball, {0, 1, 0}, {0, 0.5, 0}, CutWithPlaneOptions().setCutPlaneEdgesForTwoSidedFace(true));
  // The plane is 0.5 from the centre of a unit ball, so the square of the circle's radius is 0.75.
  EXPECT_NEAR(half.getCutArea(), 0.75 * PI, 1e-3);
}

TEST(CutWithPlane, RegionsAreCutWithTheirFace) {
  Owner<Geometry> const box = makeBox();
  Face* const front = getFace(*box, 2);
  // Each region is a copy of the front face with edges of its own, handed over to the face. Both
  // start out with its full area of 1, and the cut at z = 0.75 leaves 0.25.
  for (int i = 0; i < 2; ++i)
    front->acquireOneFaceRegion(front->standAloneCopy(box.get(), nullptr, nullptr, /*edgesWithoutHistory=*/true,
                                                      /*markEdgesByNeighbor=*/false, /*hideEdges=*/false,
                                                      /*clearHatch=*/false, -1, -1, -1));
  ASSERT_EQ(front->numFaceRegions(), 2);
  SampleHalf const half(*box, {0, 0, 1}, {0, 0, 0.75});
  ASSERT_TRUE(half.m_geom);
  EXPECT_TRUE(half.isValidSolid());
  for (auto const& [newFace, oldFace] : half.m_faceMap) {
    if (oldFace != front) continue;
    ASSERT_EQ(newFace->numFaceRegions(), 2);
    for (GFaceRegionIter it(newFace); !it.isDone(); it.increment()) {
      auto const* const region = static_cast<Face const*>(it.current());
      EXPECT_NEAR(region->computeArea(/*allowNegative=*/false), 0.25, 1e-9);
      // The edges of a region must not be tied to a neighbour of the face, or the region would
      // take part in the topology of the solid.
      for (ConstEdgeLoopIter edge(region); !edge.isDone(); edge.increment())
        EXPECT_TRUE(edge.data()->isSingleSided(nullptr));
    }
  }
}

// The section of a two-sided face belongs to that face alone.
TEST(CutWithPlane, FacesWithARegionThatFailsAreLeftOut) {
  Owner<Geometry> const box = makeBox();
  Face* const front = getFace(*box, 2);
  front->setFlag(GF_TWO_SIDED, true);
  front->m_regions.append(nullptr);
  SampleHalf const half(*box, {0, 0, 1}, {0, 0, 0.75});
  ASSERT_TRUE(half.m_geom);
  // Above z = 0.75 a box would have its top and four sides in the map. The front is left out
  // because its region is null, so four remain.
  EXPECT_EQ(half.m_faceMap.size(), 4);
  Arr<Edge const*> edges;
  std::as_const(*half.m_geom).getAllEdges(&edges);
  // An edge without a face on either side would be a remnant of the section of the front, which
  // was dropped.
  for (Edge const* edge : edges) EXPECT_TRUE(edge->getFace(0) || edge->getFace(1));
}

// The plane leans by so little that it can't be told where it meets the edge.
TEST(CutWithPlane, EdgesAlongThePlaneAreKeptWholeWithoutTheVertexTolerance) {
  TaggedSolid const box = makeSolid("box 0 0 0 4 3 2");
  SampleHalf const half(*box.m_geom, {-0.80849640381959009, -3e-10, 0.58850111725534582}, {4, 3, 2},
                        CutWithPlaneOptions().setHandleEdgeInCutPlane(false));
  // The plane runs through the top edge at x = 4 and falls to the floor 1.4558 before it. The
  // wedge that goes has the volume 0.5 * 1.4558 * 2 * 3 = 4.3674, which leaves 19.6326 of 24.
  EXPECT_NEAR(getVolumeOfValid(half, /*whole=*/24), 19.6326, 1e-3);
}

// The ring's last edge is the one before its first, but no walk comes to it.
TEST(CutWithPlane, BodiesWithAGapInARingAreCut) {
  TaggedSolid const ball = makeSolid("sphere 0 0 0 0 0 1 1 0 0 1");
  Face* const face = getFace(*ball.m_geom, 0);
  Edge* const first = face->getFirstLoop()->first();
  // Cuts the link forwards on this face's side and leaves the one backwards, so the ring can still
  // be followed the other way.
  first->m_next[first->getSide(face)] = nullptr;
  SampleHalf const half(*ball.m_geom, {1, 0.3, 0.2}, {0, 0, 1});
  EXPECT_NEAR(getVolumeOfValid(half, /*whole=*/4.18879), 1.51028, 1e-3);
}

// The plane holds the straight edge between two faces that twist about it. They also cross the plane along a curve that comes
// out of the inside of this edge.
TEST(CutWithPlane, SectionsThatComeOutOfAnEdgeInThePlaneAreRefused) {
  double const turn = -0.3;
  CurveLoop bottom(/*open=*/false), top(/*open=*/false);
  XYZ const corners[] = {{-4, -4, 0}, {4, -4, 0}, {4, 4, 0}, {-4, 4, 0}}, middle(1, 0, 10);
  XYZ const x(std::cos(turn), std::sin(turn), 0), y(-std::sin(turn), std::cos(turn), 0);
  XYZ starts[4];
  for (int i = 0; i < 4; ++i) {
    bottom.append(new GLine(corners[i], corners[(i + 1) % 4], i + 1));
    // Arc i is a quarter turn centred on side i of the square: the first runs from -135 to -45
    // degrees, before the whole circle is turned by -0.3. Its start is joined to corner i, and the
    // turn is what makes the faces between twist.
    double const range[] = {(i - 1.5) * HALF_PI, (i - 0.5) * HALF_PI};
    top.append(new GArc(middle, 3, x, y, range, i + 1));
    top.last()->getEnd(0, starts[i]);
  }
  LocalGeomGenerator generator;
  Geometry funnel{TessEpsCntrl()};
  funnel.setCurGeomGenerator(&generator);
  ASSERT_EQ(createBlendSolid(&bottom, &top, &funnel, BlendHistInfo(), /*vertexPairs=*/nullptr,
                             /*useFirstGenerationIfCoplanar=*/false, /*options=*/nullptr),
            ERR_SUCCESS);
  XYZ normal;
  // Three points span the plane: a corner, the start of its arc and the start of the next one. The
  // edge from the corner to its arc therefore lies in it.
  vecCross(starts[2] - corners[2], starts[3] - corners[2], normal);
  ASSERT_EQ(normal.unit(), ERR_SUCCESS);
  for (double const sign : {1.0, -1.0}) {
    Err err;
    Owner<Geometry> const half(
        funnel.cutWithPlane(Plane(sign * normal, corners[2]), CutWithPlaneOptions().setNoGeomGenerator(true),
                            /*fullyInside=*/nullptr, /*cutFace=*/nullptr, /*faceMap=*/nullptr, &err));
    // A refusal returns no half and the same error as a body on one side. In place the two differ:
    // a refused body keeps its faces and a report is made, which the checks below rely on.
    EXPECT_FALSE(half) << sign;
    EXPECT_EQ(err, ERR_FAILURE);

    int const numFaces = funnel.getNumActiveFaces();
    DbgReportCapture const reports;
    funnel.cutWithPlaneInPlace(Plane(sign * normal, corners[2]), CutWithPlaneOptions());
    EXPECT_EQ(funnel.getNumActiveFaces(), numFaces);
    EXPECT_GT(reports.count("The plane cut has failed and leaves the geometry as it was."), 0);
  }
}
