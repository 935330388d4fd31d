// Blends between two profiles, from all their makers.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendFaces.h"
#include "solids/blends/CreateBlendSolid.h"
#include "solids/blends/CreateSweptBlendFace.h"
#include "solids/transports/FrenetTransport.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Pairs = crs::Set<VertexPair>;

// First tag of the top curves, which count up from here: the third side of a top triangle has 33.
// The bottom loops keep their default tags from 11 on, so the two profiles never share a tag in
// the history keys.
constexpr int TOP_ID = 31;

// One geometry with its history.
struct Blend {
  // Declared before the geometry, which is given a pointer to it. Members are destroyed in reverse
  // order, so the generator outlives the geometry that refers to it.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};

  Blend() { geom.setCurGeomGenerator(&generator); }

  Err make(CurveLoop const& bottom, CurveLoop const& top, Pairs const* pairs = nullptr, bool allowCoplanar = false) {
    return createBlendSolid(&bottom, &top, &geom, BlendHistInfo(), pairs, allowCoplanar, /*options=*/nullptr);
  }
  void expect(int numFaces, int numEdges, double volume, double tol = 1e-6) const {
    EXPECT_EQ(geom.getNumActiveFaces(), numFaces);
    EXPECT_EQ(geom.allEdgeCount(), numEdges);
    expectSolid(geom, volume, tol);
  }
};

// Corners go counterclockwise from the lower left one. The radius is half the diagonal: for side 2
// it is the square root of 2, and at -135 degrees this gives (-1, -1), followed by (1, -1), (1, 1)
// and (-1, 1).
std::vector<XYZ> makeSquare(double side, double z, double angle = 0) {
  std::vector<XYZ> corners;
  for (int i = 0; i < 4; ++i) {
    double const a = angle + (2 * i - 3) * HALF_PI / 2, r = side / std::sqrt(2);
    corners.emplace_back(r * std::cos(a), r * std::sin(a), z);
  }
  return corners;
}

// Turns the direction around but leaves the first corner in place, so 0, 1, 2, 3 becomes 0, 3, 2,
// 1. Loops of both directions thus start at the same point.
std::vector<XYZ> reversed(std::vector<XYZ> corners) {
  std::reverse(corners.begin() + 1, corners.end());
  return corners;
}

Owner<CurveLoop> moveLoop(Owner<CurveLoop> loop, XYZ const& offset) {
  loop->move(offset);
  return loop;
}

TEST(BlendSolidsTest, BetweenLoops) {
  auto const square = makeSquare(2, 0), small = makeSquare(1, 3);
  // Volumes follow from h / 3 * (A + B + sqrt(A * B)): squares of area 4 and 1 at distance 3 give
  // 4 + 1 + 2 = 7, and circles of radius 2 and 1 give 7 pi. Slanting a cylinder changes neither
  // its height nor its sections, so its volume stays. A circle loop consists of two arcs, hence
  // two side faces, two caps and 2 + 2 + 2 edges.
  struct {
    char const* name;
    Owner<CurveLoop> bottom, top;
    int numFaces, numEdges;
    double volume, tol;
  } const cases[] = {
      {"squares", makePolygonLoop(square), makePolygonLoop(small, TOP_ID), 6, 12, 7, 1e-6},
      {"bottom clockwise", makePolygonLoop(reversed(square)), makePolygonLoop(small, TOP_ID), 6, 12, 7, 1e-6},
      {"top clockwise", makePolygonLoop(square), makePolygonLoop(reversed(small), TOP_ID), 6, 12, 7, 1e-6},
      {"downwards", makePolygonLoop(small), makePolygonLoop(square, TOP_ID), 6, 12, 7, 1e-6},
      {"cylinder", makeCircleLoop(1), moveLoop(makeCircleLoop(1, TOP_ID), {0, 0, 2}), 4, 6, TWO_PI, 1e-3},
      {"slanting cylinder", makeCircleLoop(1), moveLoop(makeCircleLoop(1, TOP_ID), {1, 0, 2}), 4, 6, TWO_PI, 1e-3},
      {"cut cone", makeCircleLoop(2), moveLoop(makeCircleLoop(1, TOP_ID), {0, 0, 3}), 4, 6, 7 * PI, 1e-3},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Blend blend;
    ASSERT_EQ(blend.make(*test.bottom, *test.top), ERR_SUCCESS);
    blend.expect(test.numFaces, test.numEdges, test.volume, test.tol);
    // A blend that succeeds must do so silently, so each captured report fails the case and shows
    // its source.
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

TEST(BlendSolidsTest, ToAPoint) {
  XYZ const apex(0, 0, 3), below(0.5, 0, -3);
  auto const square = makePolygonLoop(makeSquare(2, 0)), circle = makeCircleLoop(1);
  // A third of base times height: 4 * 3 / 3 = 4 for the pyramid and pi for the cone. Moving the
  // apex sideways, or to the other side of the base, leaves the volume as it is. There is one cap,
  // and the side edges meet in the apex, so the pyramid has 4 + 4 edges.
  struct {
    char const* name;
    CurveLoop const* base;
    XYZ apex;
    int numFaces, numEdges;
    double volume, tol;
  } const cases[] = {
      {"pyramid", square.get(), apex, 5, 8, 4, 1e-6},
      {"pyramid, apex down", square.get(), below, 5, 8, 4, 1e-6},
      {"cone", circle.get(), apex, 3, 4, PI, 1e-3},
      {"slanting cone", circle.get(), below, 3, 4, PI, 1e-3},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Blend blend;
    ASSERT_EQ(createConicalBlendSolid(test.base, test.apex, &blend.geom, BlendHistInfo()), ERR_SUCCESS);
    blend.expect(test.numFaces, test.numEdges, test.volume, test.tol);
  }

  DbgReportCapture const reports;
  Blend blend;
  // This apex lies in the plane of the base, so the solid would have no height. The geometry is
  // used for both refused calls and must still be empty after them.
  EXPECT_EQ(createConicalBlendSolid(square.get(), XYZ(0.3, 0, 0), &blend.geom, BlendHistInfo()), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Degenerate blend or swept blend input."), 1);
  EXPECT_EQ(createConicalBlendSolid(square.get(), nullptr, &blend.geom, BlendHistInfo()), ERR_BAD_ARGUMENTS);
  EXPECT_TRUE(blend.geom.m_faces.empty());
}

TEST(BlendSolidsTest, GivenMappingFollowsReversedLoops) {
  std::vector<XYZ> const square = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}},
                         triangle = {{-1, -1, 3}, {1, -1, 3}, {0, 1, 3}};
  // Reversed, corner i of the square stands at 4 - i.
  Pairs const pairs = {{0, 0}, {1, 1}, {2, 2}, {3, 2}}, pairsReversed = {{0, 0}, {3, 1}, {2, 2}, {1, 2}};
  for (bool isReversed : {false, true}) {
    Blend blend;
    Pairs given = isReversed ? pairsReversed : pairs;
    // Reversed loops need their pairs renumbered inside the maker. The copy shows that this
    // doesn't reach the caller's set.
    Pairs const before = given;
    ASSERT_EQ(blend.make(*makePolygonLoop(isReversed ? reversed(square) : square), *makePolygonLoop(triangle, TOP_ID),
                         &given),
              ERR_SUCCESS);
    // The volume is height / 6 times bottom, four times the middle section, and top. The middle
    // section is a trapezoid with sides 2 and 1 and height 2, so its area is 3, and 3 / 6 * (4 + 4
    // * 3 + 2) = 9. The third side of the square ends in a triangle corner, which leaves 4 + 3 + 4
    // edges.
    blend.expect(6, 11, 9);
    EXPECT_EQ(given, before);
  }

  DbgReportCapture const reports;
  Blend blend;
  // The square has corners 0 to 3, so the pair with corner 4 points past its end.
  Pairs const wrong = {{0, 0}, {1, 1}, {2, 2}, {4, 2}};
  EXPECT_EQ(blend.make(*makePolygonLoop(square), *makePolygonLoop(triangle, TOP_ID), &wrong), ERR_REFUSED);
  EXPECT_EQ(reports.count("createBlendInternal: encountered invalid vertex pair set."), 1);
  EXPECT_TRUE(blend.geom.m_faces.empty());
}

TEST(BlendSolidsTest, ProfilesThatMakeNoSolidAreRefused) {
  auto const square = makePolygonLoop(makeSquare(2, 0)), inside = makePolygonLoop(makeSquare(1, 0), TOP_ID);
  auto const above = makePolygonLoop(makeSquare(1, 3), TOP_ID);
  // Its plane passes through the square.
  auto const upright = makePolygonLoop({{0.5, -1, 1}, {0.5, 1, 1}, {0.5, 1, 2}, {0.5, -1, 2}}, TOP_ID);
  Owner<CurveLoop> const circle(new CurveLoop(/*open=*/false)), empty(new CurveLoop(/*open=*/false)),
      open(new CurveLoop(/*open=*/true));
  double const turn[2] = {0, TWO_PI};
  // One arc around the whole turn has a single vertex, unlike the circles of two arcs that blend
  // well in the other tests.
  circle->append(new GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), turn, 11));
  open->append(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0), 11));
  open->append(new GLine(XYZ(1, 0, 0), XYZ(1, 1, 0), 12));
  struct {
    char const* name;
    CurveLoop const *bottom, *top;
    Err err;
  } const cases[] = {
      {"one plane", square.get(), inside.get(), ERR_BAD_ARGUMENTS},
      {"crossing planes", square.get(), upright.get(), ERR_FAILURE},
      {"full circle of one curve", circle.get(), above.get(), ERR_BAD_ARGUMENTS},
      {"no curves", empty.get(), above.get(), ERR_BAD_ARGUMENTS},
      {"open", open.get(), above.get(), ERR_BAD_ARGUMENTS},
  };
  for (auto const& test : cases) {
    Blend blend;
    EXPECT_EQ(blend.make(*test.bottom, *test.top), test.err) << test.name;
    EXPECT_TRUE(blend.geom.m_faces.empty()) << test.name;
  }
}

// Sorts the loops but not the tags within a loop. The order in which faces were made then doesn't
// count, while the order of edges around a face still does.
std::vector<std::vector<int>> getSortedTags(Geometry const& geom) {
  std::vector<std::vector<int>> tags = getLoopTags(geom);
  std::sort(tags.begin(), tags.end());
  return tags;
}

TEST(BlendSolidsTest, RegeneratedBlendsKeepTheirTags) {
  Blend first;
  ASSERT_EQ(first.make(*makePolygonLoop(makeSquare(2, 0)), *makePolygonLoop(makeSquare(1, 3), TOP_ID)), ERR_SUCCESS);
  Geometry again{TessEpsCntrl()};
  // Both geometries use the generator of the first, which already knows the history keys from that
  // run. The loops have new sizes and another height, but their curves carry the same tags, so the
  // same keys must lead to the same face and edge tags.
  again.setCurGeomGenerator(&first.generator);
  ASSERT_EQ(createBlendSolid(makePolygonLoop(makeSquare(3, 0)).get(), makePolygonLoop(makeSquare(1, 5), TOP_ID).get(),
                             &again, BlendHistInfo(), /*vertexPairs=*/nullptr,
                             /*useFirstGenerationIfCoplanar=*/false, /*options=*/nullptr),
            ERR_SUCCESS);
  EXPECT_EQ(getSortedTags(first.geom), getSortedTags(again));
}

// Stored models find their faces and edges by these. The third side narrows to a corner of the triangle.
TEST(BlendSolidsTest, HistoryKeys) {
  FaceHistType const side = BlendSideFace;
  EdgeHistType const profile = BlendEdge, ruling = BlendSideEdge;
  // Scheme 0 names everything by bottom tags, even the top edge. Scheme 1 adds the top curve to
  // the side face, as in (14, 33), and names the top edge by its own tag. Scheme 2 also names
  // rulings by the top and bottom curves that start there, so the one at corner 3 is (33, 14)
  // instead of (13, 14). The third face has no top curve, so its second key is -1 throughout. In
  // profile keys the 1 stands for the bottom and the 0 for the top.
  struct {
    int scheme;
    FaceHist thirdFace, lastFace;
    EdgeHist lastBottom, lastTop, beforeLast, afterLast;
  } const cases[] = {
      {0,
       {side, 13, -1},
       {side, 14, -1},
       {profile, 14, 1, -1},
       {profile, 14, 0, -1},
       {ruling, 13, 14, -1},
       {ruling, 14, 11, -1}},
      {1,
       {side, 13, -1},
       {side, 14, 33},
       {profile, 14, 1, -1},
       {profile, 33, 0, -1},
       {ruling, 13, 14, -1},
       {ruling, 14, 11, -1}},
      {2,
       {side, 13, -1},
       {side, 14, 33},
       {profile, 14, 1, -1},
       {profile, 33, 0, -1},
       {ruling, 33, 14, -1},
       {ruling, 31, 11, -1}},
  };
  auto const square = makePolygonLoop(makeSquare(2, 0));
  auto const triangle = makePolygonLoop({{-1, -1, 3}, {1, -1, 3}, {0, 1, 3}}, TOP_ID);
  Pairs const pairs = {{0, 0}, {1, 1}, {2, 2}, {3, 2}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.scheme);
    Blend blend;
    ASSERT_EQ(createBlendSolid(square.get(), triangle.get(), &blend.geom, BlendHistInfo(BlendHistScheme(test.scheme)),
                               &pairs, /*useFirstGenerationIfCoplanar=*/false, /*options=*/nullptr),
              ERR_SUCCESS);
    // An id of -1 means that the generator has no entry for the key. The two extrusion ends are
    // the caps, which have the same keys in each scheme.
    for (FaceHist const& hist :
         {test.thirdFace, test.lastFace, FaceHist(ExtrusionEnd0, -1, -1), FaceHist(ExtrusionEnd1, -1, -1)})
      EXPECT_NE(blend.generator.getFaceId(hist), -1) << hist.getKeys()[1] << " " << hist.getKeys()[2];
    for (EdgeHist const& hist : {test.lastBottom, test.lastTop, test.beforeLast, test.afterLast})
      EXPECT_NE(blend.generator.getEdgeId(hist), -1) << hist.getKeys()[1] << " " << hist.getKeys()[2];
  }
}

// Sums the signed triangles between the origin and each side, ignoring z. The result is positive
// for counterclockwise corners and needs them in order around the polygon: (0, 0), (2, 0), (0, 2)
// gives 2.
double getArea(std::vector<XYZ> const& polygon) {
  double area = 0;
  for (size_t i = 0; i < polygon.size(); ++i) {
    XYZ const &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    area += (a.x * b.y - a.y * b.x) / 2;
  }
  return area;
}

// Makes 3 to 7 corners on an ellipse with half axes 3 and 2, which keeps the polygon convex. Each
// corner stays in the first half of its own slot of the turn, so the corners come in
// counterclockwise order and never coincide. Even with three corners neighbours are less than half
// a turn apart, so the polygon contains the origin.
std::vector<XYZ> makeRandomPolygon(std::mt19937& random, double z) {
  auto const pick = [&](double low, double high) { return std::uniform_real_distribution<>(low, high)(random); };
  int const numCorners = static_cast<int>(pick(3, 8));
  std::vector<XYZ> corners;
  for (int i = 0; i < numCorners; ++i) {
    double const angle = TWO_PI * (i + pick(0, 0.5)) / numCorners;
    corners.emplace_back(3 * std::cos(angle), 2 * std::sin(angle), z);
  }
  return corners;
}

// The section halfway up runs through the middles of the side edges.
TEST(BlendSolidsTest, RandomConvexPolygons) {
  // The fixed seed gives the same polygons in each run, so a failing index from the trace can be
  // repeated.
  std::mt19937 random(5);
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE(i);
    std::vector<XYZ> const bottom = makeRandomPolygon(random, 0), top = makeRandomPolygon(random, 4);
    Blend blend;
    ASSERT_EQ(blend.make(*makePolygonLoop(bottom), *makePolygonLoop(top, TOP_ID)), ERR_SUCCESS);
    std::vector<XYZ> middle;
    Arr<Edge*> edges;
    blend.geom.getEdges(edges, /*activeOnly=*/true);
    for (Edge const* edge : edges) {
      XYZ ends[2];
      for (int end : {0, 1}) ASSERT_EQ(edge->evalxyz(end, ends[end], nullptr, nullptr), ERR_SUCCESS);
      // Side edges climb from z = 0 to z = 4 while profile edges stay level, so the difference in
      // height picks out the side edges.
      if (std::fabs(ends[0].z - ends[1].z) > 1) middle.push_back((ends[0] + ends[1]) * 0.5);
    }
    // The edges come in no order that fits the polygon, but getArea needs its corners in sequence.
    // Sorting by angle works because the section surrounds the z axis.
    std::sort(middle.begin(), middle.end(),
              [](XYZ const& a, XYZ const& b) { return std::atan2(a.y, a.x) < std::atan2(b.y, b.x); });
    // The corners of a section move linearly with z, so its area is a quadratic function of z. The
    // formula from bottom, middle and top is then exact, and the tolerance only has to cover
    // rounding.
    expectSolid(blend.geom, 4 * (getArea(bottom) + 4 * getArea(middle) + getArea(top)) / 6, 1e-6);
  }
}

TEST(BlendSolidsTest, AlongAPath) {
  // A quarter turn about the y axis, from the origin up and over to x = 4.
  double const quarter[2] = {0, HALF_PI};
  GArc const arc(XYZ(4, 0, 0), 4, XYZ(-1, 0, 0), XYZ(0, 0, 1), quarter, 5);
  GLine const line(XYZ(0, 0, 0), XYZ(0, 0, 4), 5);
  auto const bottom = makePolygonLoop(makeSquare(1, 0));
  auto const beyond = makePolygonLoop({{4, -0.5, 3.5}, {4, 0.5, 3.5}, {4, 0.5, 4.5}, {4, -0.5, 4.5}}, TOP_ID);
  auto const above = makePolygonLoop(makeSquare(1, 4), TOP_ID);
  auto const triangle = makePolygonLoop({{-0.5, -0.5, 4}, {0.5, -0.5, 4}, {0, 0.5, 4}}, TOP_ID);
  auto const circle = makeCircleLoop(1), circleAbove = moveLoop(makeCircleLoop(1, TOP_ID), {0, 0, 4});
  // The arc has radius 4 and so length 2 pi, which times a section of area 1 gives the volume.
  // Towards the triangle the area falls from 1 through 0.75 halfway to 0.5, and 4 / 6 * (1 + 3 +
  // 0.5) = 3.
  struct {
    char const* name;
    GCurve const* path;
    CurveLoop const *bottom, *top;
    int numFaces, numEdges;
    double volume;
  } const cases[] = {{"arc", &arc, bottom.get(), beyond.get(), 6, 12, TWO_PI},
                     {"line", &line, bottom.get(), above.get(), 6, 12, 4},
                     {"line to a triangle", &line, bottom.get(), triangle.get(), 6, 11, 3},
                     {"round duct", &line, circle.get(), circleAbove.get(), 4, 6, 4 * PI}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Blend blend;
    ASSERT_EQ(createSweptBlendSolid(test.path, FrenetTransport(TessEpsCntrl()), test.bottom, test.top, &blend.geom,
                                    BlendHistInfo(), /*vertexPairs=*/nullptr, /*options=*/nullptr),
              ERR_SUCCESS);
    blend.expect(test.numFaces, test.numEdges, test.volume, 1e-3);
  }

  Blend blend;
  DbgReportCapture const reports;
  // The path arrives at (4, 0, 4) along x, so the top profile has to lie in a plane of constant x.
  // This one leans by 0.1 over a half height of 0.5, about 11 degrees.
  auto const tilted = makePolygonLoop({{3.9, -0.5, 3.5}, {3.9, 0.5, 3.5}, {4.1, 0.5, 4.5}, {4.1, -0.5, 4.5}}, TOP_ID);
  EXPECT_EQ(createSweptBlendSolid(&arc, FrenetTransport(TessEpsCntrl()), bottom.get(), tilted.get(), &blend.geom,
                                  BlendHistInfo(), /*vertexPairs=*/nullptr, /*options=*/nullptr),
            ERR_FAILURE);
  EXPECT_EQ(reports.count("not perpendicular to the swept blend path curve"), 1);
}

TEST(BlendSolidsTest, RuledFacesShareTheirRuling) {
  Blend blend;
  BlendHistInfo const types;
  std::vector<XYZ> const bottom = {{0, 0, 0}, {2, 0, 0}, {2, 3, 0}}, top = {{0, 0, 1}, {2, 0, 1}, {2, 3, 1}};
  Edge* ruling = nullptr;
  for (int i : {0, 1}) {
    GLine const low(bottom[i], bottom[i + 1], i), high(top[i], top[i + 1], i);
    EdgeHist const startHist(types.m_rulingEdgeType, i, -1, -1), endHist(types.m_rulingEdgeType, i + 1, -1, -1);
    Face* face = nullptr;
    // The call below writes the new end edge into ruling, so the edge from the round before is put
    // aside first. In the first round there is none, and startHist is passed to have the start
    // edge made. Later the edge itself is passed and the key left out.
    Edge* const shared = ruling;
    ASSERT_EQ(createRuledFace(bottom[i], top[i], &low, EdgeHist(types.m_profileEdgeType, i, 1, -1), &high,
                              EdgeHist(types.m_profileEdgeType, i, 0, -1), FaceHist(types.m_sideFaceType, i, -1),
                              /*bottomFace=*/nullptr, /*topFace=*/nullptr, &blend.geom, &face, shared,
                              shared ? nullptr : &startHist, /*endEdge=*/nullptr, &endHist, /*outBottomEdge=*/nullptr,
                              /*outTopEdge=*/nullptr, /*outStartEdge=*/nullptr, &ruling),
              ERR_SUCCESS);
    EXPECT_NEAR(face->computeArea(/*allowNegative=*/true), i == 0 ? 2 : 3, 1e-9);
    if (shared) EXPECT_TRUE(shared->getFace(0) && shared->getFace(1));
  }
  // Two faces of four edges would have eight, but the ruling between them is shared. There are no
  // caps, so the result is validated as an open shell.
  EXPECT_EQ(blend.geom.allEdgeCount(), 7);
  EXPECT_TRUE(blend.geom.validate(GVT_OPEN_SHELL));
}

TEST(BlendSolidsTest, FlatBlendsPairParallelSides) {
  std::vector<XYZ> const outer = makeSquare(4, 0);
  std::vector<XYZ> inner = makeSquare(2, 0);
  // Starts the inner square one corner further on, at (1, -1). Joining sides by index would now
  // twist the blend, so the sides have to be matched by direction.
  std::rotate(inner.begin(), inner.begin() + 1, inner.end());
  for (int const lastTag : {14, -1}) {  // the last side needs none
    Owner<CurveLoop> const bottom = makePolygonLoop(outer);
    bottom->getCurves()[3]->setTag(lastTag);
    Blend blend;
    ASSERT_EQ(blend.make(*bottom, *makePolygonLoop(inner, TOP_ID), nullptr, /*allowCoplanar=*/true), ERR_SUCCESS);
    EXPECT_EQ(blend.geom.getNumActiveFaces(), 6);
    EXPECT_EQ(blend.geom.allEdgeCount(), 12);
    double area = 0;
    for (ConstActiveFaceIter face(&blend.geom); !face.isDone(); face.increment())
      area += face.data()->computeArea(true);
    // The caps have 16 and 4, and the four trapezoids between the squares (4 + 2) / 2 * 1 = 3
    // each. Signed areas are summed, so a face turned the wrong way would make the total too
    // small.
    EXPECT_NEAR(area, 16 + 4 + 12, 1e-9);
  }

  struct {
    char const* name;
    Owner<CurveLoop> inner;
    // The error tells the cases apart: with equal numbers of sides the search for a match fails,
    // while differing numbers are refused as bad input.
    Err err;
  } const refused[] = {
      {"runs the other way", makePolygonLoop(reversed(inner), TOP_ID), ERR_NONE_FOUND},
      {"fewer sides", makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, TOP_ID), ERR_BAD_ARGUMENTS},
  };
  for (auto const& test : refused) {
    Blend other;
    EXPECT_EQ(other.make(*makePolygonLoop(outer), *test.inner, nullptr, /*allowCoplanar=*/true), test.err) << test.name;
  }
}

TEST(BlendSolidsTest, ShellsHaveSideFacesAlone) {
  Owner<CurveLoop> const chain(new CurveLoop(/*open=*/true));
  chain->append(new GLine(XYZ(0, 0, 0), XYZ(2, 0, 0), 11));
  chain->append(new GLine(XYZ(2, 0, 0), XYZ(2, 1, 1), 12));
  chain->append(new GLine(XYZ(2, 1, 1), XYZ(0, 1, 2), 13));  // out of the plane of the others
  Blend extruded;
  ASSERT_EQ(extruded.geom.extrudeShellFromCurveLoop(chain.get(), XYZ(0, 0, 1), 3, ElementId()), ERR_SUCCESS);
  EXPECT_EQ(extruded.geom.getNumActiveFaces(), 3);
  // Three edges below, three above and four upright ones, since an open chain of three lines has
  // four vertices.
  EXPECT_EQ(extruded.geom.allEdgeCount(), 10);
  // Only the width across the z direction counts. The middle line runs from (2, 0, 0) to (2, 1,
  // 1), which is 1 wide, so its face has area 1 * 3; the others are 2 wide.
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(getFace(extruded.geom, i)->computeArea(true), i == 1 ? 3 : 6, 1e-9);

  Owner<CurveLoop> const above = chain->copy(/*keepTags=*/true);
  above->move(XYZ(0, 0, 3));
  // The incomplete set leaves the last vertex of both chains without a partner, and that is
  // refused. The same geometry is used again for the complete set, so its count of three faces
  // also shows that the refusal added none.
  Pairs const pairs = {{0, 0}, {1, 1}, {2, 2}, {3, 3}}, incomplete = {{0, 0}, {1, 1}, {2, 2}};
  Blend blend;
  EXPECT_EQ(createBlendSolidSideFaces(chain.get(), above.get(), BlendHistInfo(), &blend.geom, &incomplete),
            ERR_REFUSED);
  ASSERT_EQ(createBlendSolidSideFaces(chain.get(), above.get(), BlendHistInfo(), &blend.geom, &pairs), ERR_SUCCESS);
  EXPECT_EQ(blend.geom.getNumActiveFaces(), 3);

  Owner<CurveLoop> const line(new CurveLoop(/*open=*/true));
  line->append(new GLine(XYZ(0, 0, 0), XYZ(2, 0, 0), 11));
  Blend single;
  ASSERT_EQ(single.geom.extrudeShellFromCurveLoop(line.get(), XYZ(0, 0, 1), 3, ElementId()), ERR_SUCCESS);
  EXPECT_EQ(single.geom.getNumActiveFaces(), 1);

  Blend ring;
  ASSERT_EQ(ring.geom.extrudeShellFromCurveLoop(makeCircleLoop(1).get(), XYZ(0, 0, 1), 3, ElementId()), ERR_SUCCESS);
  // The closed loop gives a tube: two faces from its two arcs, with two edges below, two above and
  // two rulings, and no caps although the loop is planar.
  EXPECT_EQ(ring.geom.getNumActiveFaces(), 2);
  EXPECT_EQ(ring.geom.allEdgeCount(), 6);
}

}
