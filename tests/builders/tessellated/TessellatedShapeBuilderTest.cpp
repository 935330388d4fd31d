/*
 * Exercises TessellatedShapeBuilder from face sets to finished bodies and meshes. A set is opened,
 * filled with faces and closed; a build with a target and a fallback then yields a result whose
 * objects are fetched from it. Sets stay in the builder after a build, whether it succeeds or
 * throws, so several tests build again from the same ones. Built does the whole round for one set.
 * The last tests cut a solid into facets and expect the same solid back, or a sound result when
 * the facets are damaged at random.
 */
#include "builders/tessellated/TessellatedShapeBuilder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "basalt/Host.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/SampleFaceSets.h"
#include "curves/loops/CurveLoop.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/BodyMeasures.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Target = TessellatedShapeBuilderTarget;
using Fallback = TessellatedShapeBuilderFallback;
using Outcome = TessellatedShapeBuilderOutcome;
using Issue = TessellatedBuildIssueType;
using Faces = std::vector<std::vector<Polygon3d>>;

double const VERTEX_EPS = TessEpsCntrl().getVertexEps();

// A target and a fallback have to match; the setters accept a wrong pair, and only the builder's
// build throws.
struct Wish {
  Target::Enum target;
  Fallback::Enum fallback;
};
constexpr Wish SOLID = {Target::Solid, Fallback::Abort};
constexpr Wish ANY = {Target::AnyGeometry, Fallback::Mesh};
constexpr Wish MESH = {Target::Mesh, Fallback::Salvage};

void addFaceSet(TessellatedShapeBuilder& builder, Faces const& faces, int materialId = -1) {
  builder.openConnectedFaceSet(true);
  for (auto const& loops : faces) {
    TessFaceDesc points = makeFaceDesc(loops);
    TessellatedFace face(points.getBoundaryFW(), ElementId(materialId));
    builder.addFace(face);
    // The builder takes the corners out of the face, so a TessellatedFace is spent after one
    // successful addFace. A face that was refused because no set was open keeps them.
    EXPECT_TRUE(face.getBouVertices().empty());
  }
  builder.closeConnectedFaceSet();
}

Owner<TessellatedShapeBuilderResult> build(TessellatedShapeBuilder& builder, Wish wish) {
  builder.setTarget(wish.target);
  builder.setFallback(wish.fallback);
  builder.build();
  return builder.getBuildResult();
}

// One set, built at once.
struct Built {
  Owner<TessellatedShapeBuilderResult> m_result;
  std::vector<int> m_issues;
  OwnerArr<GNode> m_nodes;

  Built(Faces const& faces, Wish wish) {
    TessellatedShapeBuilder builder;
    addFaceSet(builder, faces);
    m_result = build(builder, wish);
    m_issues = getCountedTypes(m_result->getIssuesForFaceSet(0));
    // Fetched once and kept, as a second fetch from the same result throws. Without objects the
    // array stays empty and both getBody and getMesh return null.
    if (m_result->getAreObjectsAvailable()) m_nodes = m_result->getGeometricalObjects();
  }
  Outcome::Enum getOutcome() const { return m_result->getOutcome(); }
  Geometry* getBody() const { return m_nodes.size() == 1 ? dynamic_cast<Geometry*>(m_nodes[0]) : nullptr; }
  FacetedTopology const* getMesh() const {
    auto const* const mesh = m_nodes.size() == 1 ? dynamic_cast<GPolyMesh const*>(m_nodes[0]) : nullptr;
    return mesh ? mesh->getTopology() : nullptr;
  }
};

int getActiveEdgeCount(Geometry const& body) {
  Arr<Edge const*> edges;
  body.getEdges(edges, /*activeOnly=*/true);
  return edges.size();
}

// The text at the end makes a call that throws nothing fail the comparison. Exceptions not derived
// from ApplicationException pass through to the test.
AString getErrorMessage(std::function<void()> const& call) {
  try {
    call();
  } catch (ApplicationException const& e) {
    return e.getMessage();
  }
  return "no exception";
}

TEST(TessellatedShapeBuilderTest, CubesBecomeSolidsWhateverTheSenseOfTheirLoops) {
  for (int const step : {0, 1, 2}) {  // none, all, every second one reversed
    SCOPED_TRACE(step);
    Faces faces = makeCubeFaces(2);
    // Step 0 has to be kept out of the loop, where i would never advance; step 2 turns faces 0, 2
    // and 4.
    for (size_t i = 0; step > 0 && i < faces.size(); i += step) faces[i][0] = reversed(faces[i][0]);
    Built const built(faces, SOLID);
    EXPECT_EQ(built.getOutcome(), Outcome::Solid);
    ASSERT_TRUE(built.getBody());
    Geometry const& body = *built.getBody();
    EXPECT_TRUE(body.validate(GVT_SOLID));
    EXPECT_EQ(body.getNumActiveFaces(), 6);
    EXPECT_EQ(getActiveEdgeCount(body), 12);
    EXPECT_NEAR(getVolume(body), 8, 1e-9);
    EXPECT_TRUE(built.m_issues.empty());
  }
}

// Boxes in each other: the second one is a cavity, the third one a body in it. What doesn't lie in another one is turned.
TEST(TessellatedShapeBuilderTest, WallsOfCavitiesLookIntoTheHollow) {
  struct Cube {
    double size, offset;
    bool looksInwards;
  };
  struct {
    char const* name;
    std::vector<Cube> cubes;
    // Bodies count in full and hollows are taken off: 64 - 8 + 1 - 0.125 = 56.875 for the four
    // nested boxes. If the outer box is inside out, the sense of the inner one relative to it
    // decides, so opposite senses give 64 - 1 = 63 and equal ones 64 + 1 = 65.
    double volume;
  } const cases[] = {
      {"cavity", {{4, 0, false}, {1, 1, true}}, 63},
      {"cavity of a body that is inside out", {{4, 0, true}, {1, 1, false}}, 63},
      {"bodies in each other, inside out", {{4, 0, true}, {1, 1, true}}, 65},
      {"body in a cavity", {{4, 0, false}, {2, 1, true}, {1, 1.5, true}}, 57},
      {"cavity of a body in a cavity", {{4, 0, false}, {2, 1, true}, {1, 1.5, true}, {0.5, 1.75, true}}, 56.875},
      {"side by side", {{4, 0, false}, {1, 4, true}}, 65},
  };
  for (auto const& test : cases)
    for (int const arrangement : {0, 1, 2}) {  // one set, a set each, and these in reverse order
      SCOPED_TRACE(testing::Message() << test.name << ", " << arrangement);
      std::vector<Faces> sets;
      for (Cube const& cube : test.cubes) {
        Faces faces = makeCubeFaces(cube.size);
        for (auto& loops : faces) {
          for (XYZ& corner : loops[0]) corner = corner + XYZ(cube.offset, cube.offset, cube.offset);
          if (cube.looksInwards) loops[0] = reversed(loops[0]);
        }
        // Arrangement 0 gathers all cubes in the first set, so that nesting has to be found within
        // a set as well as across sets.
        if (arrangement > 0 || sets.empty())
          sets.push_back(faces);
        else
          sets[0].insert(sets[0].end(), faces.begin(), faces.end());
      }
      if (arrangement == 2) std::reverse(sets.begin(), sets.end());
      TessellatedShapeBuilder builder;
      for (Faces const& faces : sets) addFaceSet(builder, faces);
      Owner<TessellatedShapeBuilderResult> const result = build(builder, SOLID);
      ASSERT_EQ(result->getOutcome(), Outcome::Solid);
      OwnerArr<GNode> const nodes = result->getGeometricalObjects();
      auto const& body = dynamic_cast<Geometry const&>(*nodes[0]);
      EXPECT_TRUE(body.validate(GVT_SOLID));
      EXPECT_NEAR(getVolume(body), test.volume, 1e-9);
    }
}

TEST(TessellatedShapeBuilderTest, MeshesHideTheEdgesInsideFaces) {
  Built const built(makeCubeFaces(2), MESH);
  EXPECT_EQ(built.getOutcome(), Outcome::Mesh);
  ASSERT_TRUE(built.getMesh());
  FacetedTopology const& mesh = *built.getMesh();
  EXPECT_EQ(mesh.numPoints(), 8);
  ASSERT_EQ(mesh.numFacets(), 12);
  EXPECT_EQ(mesh.validate(), 0);
  for (int i = 0; i < 12; ++i) {
    int corners[3];
    mesh.getFacet(i, corners);
    double p[3][3];
    mesh.getFacetPnts(i, p);
    XYZ const normal = mesh.getNormals()[i];
    EXPECT_GT(vecDot(normal, XYZ(p[0]) - XYZ(1, 1, 1)), 0);
    for (int k = 0; k < 3; ++k) {
      // The sides of the cube are 2 long and the diagonals of its faces about 2.83, so 2.5
      // separates them.
      bool const isDiagonal = vecDist(p[k], p[(k + 1) % 3]) > 2.5;
      EXPECT_EQ((mesh.getEdgeFlags(i) & (1 << k)) == 0, isDiagonal);
    }
  }
}

// Two sides of a roof, of which the planes are almost one.
TEST(TessellatedShapeBuilderTest, FlatRidgesAreEdges) {
  for (double const degrees : {0.1, 1., 2., 5.}) {
    SCOPED_TRACE(degrees);
    // Each half of the roof is 1 wide and rises by half the angle, so the two planes differ by the
    // whole of it. At 0.1 degrees the ridge is less than 0.001 higher than the eaves.
    double const ridge = 1 + std::tan(degrees / 2 * PI / 180);
    Polygon3d const gable = {{0, 0, 0}, {0, 0, 1}, {1, 0, ridge}, {2, 0, 1}, {2, 0, 0}};  // clockwise seen from y < 0
    Polygon3d back;
    for (XYZ const& pnt : gable) back.push_back(pnt + XYZ(0, 3, 0));
    Faces faces = {{back}, {reversed(gable)}};
    for (int i = 0; i < 5; ++i) faces.push_back({{gable[i], gable[(i + 1) % 5], back[(i + 1) % 5], back[i]}});
    Built const built(faces, ANY);
    EXPECT_EQ(built.m_issues, std::vector<int>());
    ASSERT_EQ(built.getOutcome(), Outcome::Solid);
    // The gable is a 2 by 1 rectangle with a triangle of area ridge - 1 on top, thus 1 + ridge,
    // and the body is 3 deep.
    EXPECT_NEAR(getVolume(*built.getBody()), 3 * (1 + ridge), 1e-6);
  }
}

TEST(TessellatedShapeBuilderTest, HolesMayComeFirst) {
  Built const built({{reversed(makeSquare3d(1, 3)), makeSquare3d(0, 4)}}, ANY);
  EXPECT_EQ(built.getOutcome(), Outcome::Sheet);
  ASSERT_TRUE(built.getBody());
  EXPECT_EQ(built.getBody()->getNumActiveFaces(), 1);
  EXPECT_EQ(getFace(*built.getBody(), 0)->numLoops(), 2);
  // The outer square less the hole, 16 - 4, although the hole was passed first.
  EXPECT_NEAR(built.getBody()->computeTotalArea(), 12, 1e-9);
  EXPECT_EQ(built.m_issues, std::vector<int>{Issue::OuterLoopIsNotFirst});
}

TEST(TessellatedShapeBuilderTest, SetsThatAreNoShellsBecomeMeshes) {
  XYZ const p(0, 0, 0), q(0, 2, 0);
  Polygon3d const standing = {p, q, {0, 1, 1}};
  // With a flat face that has both ends of that side, and neighbours at which all corners are shared.
  auto const touchSide = [&](double x1, double x2) {
    // With 1 and -1 the flat face is a rhomb whose diagonal is the side from p to q, so the
    // standing triangle meets it in its inside, where it has no edge.
    Faces faces = {{standing}, {{p, {x1, 1, 0}, q, {x2, 1, 0}}}};
    for (XYZ const& corner : {XYZ(x1, 1, 0), XYZ(x2, 1, 0), standing[2]})
      faces.push_back({{p, corner, corner + XYZ(0.5, -1, 1)}});
    return faces;
  };
  // Triangles around five points, each of which shares two sides with others.
  std::vector<XYZ> const ring = {{0, 0, 0}, {4, 0, 1}, {5, 3, 0}, {2, 5, 2}, {-1, 3, 5}};
  Faces band;
  // Neighbours run along their common side in the same sense, so each next triangle has to be
  // turned against the one before. Five turns are an odd number, and the last triangle can't agree
  // with the first.
  for (int i = 0; i < 5; ++i) band.push_back({{ring[i], ring[(i + 1) % 5], ring[(i + 2) % 5]}});
  // The planes of the two meet far from the side that the faces share.
  double const a = VERTEX_EPS / 2, slope = std::tan(PI / 180);
  // The corners are only a off in height, but the planes are just one degree apart: this moves
  // their line of intersection by up to about a / 0.0175, or 57 a, away from the shared side.
  Faces const flatAngle = {{{{0, 0, a}, {1, 0, -a}, {1, 1, a}, {0, 1, -a}}},
                           {{{1, 0, -a}, {2, 0, slope - a}, {2, 1, slope + a}, {1, 1, a}}}};
  // The tip of the notch moves too close to the side below when it becomes one with the corner of the last face.
  Faces const notch = {{{{5, 0, 0}, {6, 0, 0}, {5, 1, 0}}},
                       {{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {1.2, 2, 0}, {1, 2.4 * a, 0}, {0.8, 2, 0}, {0, 2, 0}}},
                       {{{1, 0.6 * a, 0}, {1.05, 1, 0}, {0.95, 1, 0}}}};
  struct {
    Faces faces;
    std::vector<int> issues;
    Outcome::Enum outcome;
  } const cases[] = {
      {{{standing}, {{p, q, {1, 1, 0}}}, {{p, q, {-1, 1, 0}}}}, {Issue::NonManifoldEdge}, Outcome::Mesh},
      {{{makeSquare3d(0, 2)}, {{{0, 0, 0}, {2, 0, 0}, {1, 1, 0}}}}, {Issue::OverlappingAdjacentFaces}, Outcome::Mesh},
      {touchSide(1, -1), {Issue::UnarticulatedNonManifoldEdge}, Outcome::Mesh},
      {touchSide(-1, -2), {}, Outcome::Sheet},  // the side lies outside the face
      {band, {Issue::EdgeTraversalForFlip}, Outcome::Mesh},
      {flatAngle, {Issue::PartitionPointsTooFarFromTrueEdge}, Outcome::Mesh},
      {notch, {Issue::TooSmallVertexSegementDistInFinalLoop}, Outcome::Mesh},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Built const built(test.faces, ANY);
    EXPECT_EQ(built.m_issues, test.issues);
    EXPECT_EQ(built.getOutcome(), test.outcome);
    EXPECT_EQ(built.m_nodes.size(), 1);  // nothing comes out twice
    // None of these sets makes a solid, not even the one that gives a sheet, and with
    // Fallback::Abort each is refused with the same message.
    EXPECT_EQ(getErrorMessage([&] { Built(test.faces, SOLID); }), "Could not create consistent vertex list.");
  }
}

TEST(TessellatedShapeBuilderTest, FacesWithoutUseLeaveNoTraceInTheMesh) {
  Polygon3d bent = makeSquare3d(5, 7);
  // Lifting one corner leaves four points that share no plane, so the face is dropped; its corners
  // must not remain among the mesh points, which would then be 8.
  bent[0].z = 1;
  Built const built({{makeSquare3d(1, 2)}, {bent}}, ANY);
  EXPECT_TRUE(built.m_result->getHasInvalidData());
  ASSERT_TRUE(built.getMesh());
  EXPECT_EQ(built.getMesh()->numPoints(), 4);
}

TEST(TessellatedShapeBuilderTest, SetsOfOneBuildAreBroughtTogether) {
  TessellatedShapeBuilder builder;
  Faces openBox = makeCubeFaces(1);
  openBox.pop_back();
  addFaceSet(builder, makeCubeFaces(2));
  addFaceSet(builder, openBox);
  EXPECT_EQ(build(builder, ANY)->getOutcome(), Outcome::Sheet);

  Polygon3d bent = makeSquare3d(5, 7);
  bent[0].z = 1;
  // The two earlier sets are still in the builder. They give the body its 6 + 5 faces, while each
  // of the four new sets loses its bent face and adds one square, 2 facets, to a common mesh.
  for (int const material : {8, 7, 8, 7}) addFaceSet(builder, {{makeSquare3d(0, 1)}, {bent}}, material);
  builder.setGraphicsStyleId(ElementId(5));
  Owner<TessellatedShapeBuilderResult> const result = build(builder, ANY);
  EXPECT_EQ(result->getOutcome(), Outcome::Mixed);
  OwnerArr<GNode> nodes = result->getGeometricalObjects();
  ASSERT_EQ(nodes.size(), 2);
  auto const* const body = dynamic_cast<Geometry const*>(nodes[0]);
  auto const* const mesh = dynamic_cast<GPolyMesh const*>(nodes[1]);
  ASSERT_TRUE(body && mesh);
  EXPECT_EQ(body->getNumActiveFaces(), 11);
  EXPECT_EQ(getFace(*body, 0)->getGStyleId(), 5);
  // The common mesh has one material although its sets have two; 7 is expected even though 8 was
  // added first.
  EXPECT_EQ(mesh->m_materialId, 7);
  EXPECT_EQ(mesh->m_styleId2, 5);
  EXPECT_EQ(mesh->getTopology()->numFacets(), 8);
  // A result gives its objects away once. If the second fetch didn't throw, the helper would
  // return its own text for that.
  EXPECT_EQ(getErrorMessage([&] { (void)result->getGeometricalObjects(); }), "");
}

TEST(TessellatedShapeBuilderTest, BigSetsFitIntoAMeshOnly) {
  TessellatedShapeBuilder builder;
  builder.openConnectedFaceSet(false);
  for (int i = 0; i < 100000; ++i) {
    // A grid of 400 by 250 with spacing 2 keeps the triangles, whose legs are 1, from touching; i
    // / 400 relies on integer division.
    double const x = 2 * (i % 400), y = 2 * (i / 400);
    TessFaceDesc points = makeFaceDesc({{{x, y, 0}, {x + 1, y, 0}, {x, y + 1, 0}}});
    TessellatedFace face(points.getBoundaryFW(), ElementId());
    builder.addFace(face);
  }
  builder.closeConnectedFaceSet();
  EXPECT_EQ(getErrorMessage([&] { build(builder, SOLID); })
                .str()
                .find("The geometric object contains too many faces to import.  The upper memory limit"),
            0u);
  OwnerArr<GNode> const nodes = build(builder, MESH)->getGeometricalObjects();
  ASSERT_EQ(nodes.size(), 1);
  EXPECT_EQ(dynamic_cast<GPolyMesh const&>(*nodes[0]).getTopology()->numFacets(), 100000);
}

TEST(TessellatedShapeBuilderTest, CallsInTheWrongOrderAreRefused) {
  TessellatedShapeBuilder builder;
  TessFaceDesc square = makeFaceDesc({makeSquare3d(0, 1)}), line = makeFaceDesc({{{0, 0, 0}, {1, 0, 0}}});
  TessellatedFace face(square.getBoundaryFW(), ElementId()), shortFace(line.getBoundaryFW(), ElementId());
  EXPECT_FALSE(builder.getBuildResult());
  EXPECT_EQ(getErrorMessage([&] { builder.addFace(face); }), "A face set is closed and faces cannot be added to it.");
  EXPECT_EQ(getErrorMessage([&] { builder.build(); }), "Could not create solid.");
  builder.openConnectedFaceSet(true);
  EXPECT_EQ(getErrorMessage([&] { builder.openConnectedFaceSet(true); }),
            "A face set is open and a geometry cannot be build until it is closed.");
  EXPECT_EQ(getErrorMessage([&] { builder.closeConnectedFaceSet(); }),
            "A face set is empty and cannot be closed until some faces are added.");
  EXPECT_EQ(getErrorMessage([&] { builder.addFace(shortFace); }),
            "The 'face' does not have enough loops and/or vertices to be valid.");
  builder.addFace(face);
  builder.closeConnectedFaceSet();
  builder.setTarget(Target::Solid);  // doesn't go with the fallback
  EXPECT_THROW(builder.build(), InternalException);
  EXPECT_THROW(builder.setTarget(static_cast<Target::Enum>(3)), ArgumentOutOfRangeException);

  // Answering message 1 with false cancels the build. The answer isn't tied to the builder, so it
  // is reset below before the build that has to succeed.
  DataExchangeLogWrapper::setAnswer([](int message, int, bool) { return message != 1; });
  EXPECT_THROW(build(builder, ANY), OperationCanceledException);
  DataExchangeLogWrapper::setAnswer(nullptr);
  EXPECT_EQ(build(builder, ANY)->getOutcome(), Outcome::Sheet);
}

TEST(TessellatedShapeBuilderTest, SetsStayUntilTheyAreCancelledOrCleared) {
  auto const dump = [](auto const& object) {
    AString text;
    ADumpContext context(&text);
    object.dump(context);
    return std::string(text.c_str());
  };
  Faces const triangle = {{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}};
  TessellatedShapeBuilder builder;
  // Dumps serve as snapshots here: equal text means that cancelling or clearing has left nothing
  // behind that dump prints.
  std::string const nothing = dump(builder);
  addFaceSet(builder, triangle);
  std::string const oneSet = dump(builder);
  EXPECT_NE(oneSet.find("2)=<0.000000 1.000000 0.000000>"), std::string::npos);

  builder.openConnectedFaceSet(true);
  TessFaceDesc points = makeFaceDesc(triangle[0]);
  TessellatedFace face(points.getBoundaryFW(), ElementId());
  builder.addFace(face);
  // The open set doesn't count as completed, and cancelling it leaves the closed one untouched.
  EXPECT_EQ(builder.getNumberOfCompletedFaceSets(), 1);
  builder.cancelConnectedFaceSet();
  EXPECT_EQ(dump(builder), oneSet);
  EXPECT_EQ(dump(*build(builder, MESH)),
            "TessellatedShapeBuilderResult - 1 geom objects for 1 sets\n"
            "   outcome='Mesh', invalidData=0, areObjectsAvailable=1\n"
            "   set 0 - 0 issues\n");
  builder.clear();
  EXPECT_EQ(dump(builder), nothing);
}

// The facets of a body, each as a face.
Faces getFacets(Geometry const& body) {
  Faces faces;
  for (ConstActiveFaceIter it(&body); !it.isDone(); it.increment()) {
    // Brings the facets up to date before they are read from the face.
    EXPECT_TRUE(it.data()->updateCachedFacets());
    FacetedTopology const& facets = *it.data()->getFacetedTopology();
    for (int i = 0; i < facets.numFacets(); ++i) {
      double p[3][3];
      facets.getFacetPnts(i, p);
      faces.push_back({{p[0], p[1], p[2]}});
    }
  }
  return faces;
}

// The outline has an area of (30 + 6 + 12) / 2 = 24 by the shoelace formula and is not convex at
// (3, 3, 0). The hole runs the other way round and takes off 1, which with height 2 gives the 46
// of PRISM_VOLUME.
Faces makePrismFacets() {
  OwnerArr<CurveLoop> loops;
  loops.append(makePolygonLoop({{0, 0, 0}, {6, 0, 0}, {7, 5, 0}, {3, 3, 0}, {0, 4, 0}}));
  loops.append(makePolygonLoop({{1, 1, 0}, {1, 2, 0}, {2, 2, 0}, {2, 1, 0}}, 21));
  // Declared before the prism, which is given its address, so that it is destroyed after the
  // prism.
  LocalGeomGenerator generator;
  Geometry prism{TessEpsCntrl()};
  prism.setCurGeomGenerator(&generator);
  EXPECT_EQ(prism.extrudeCurveLoops(loops, XYZ(0, 0, 1), 2, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  return getFacets(prism);
}
constexpr double PRISM_VOLUME = 2 * (24 - 1);

TEST(TessellatedShapeBuilderTest, FacetsOfASolidGiveTheSolid) {
  Built const built(makePrismFacets(), SOLID);
  EXPECT_EQ(built.getOutcome(), Outcome::Solid);
  ASSERT_TRUE(built.getBody());
  EXPECT_NEAR(getVolume(*built.getBody()), PRISM_VOLUME, 1e-6);
}

TEST(TessellatedShapeBuilderTest, SpoiltSetsGiveSoundResultsOrAreRefused) {
  Faces const sound = makePrismFacets();
  // A fixed seed makes the engine produce the same numbers on each run, so a round named by
  // SCOPED_TRACE can be repeated.
  std::mt19937 random(7);
  auto const pick = [&](size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random); };
  auto const getShift = [&](double most) { return std::uniform_real_distribution<double>(-most, most)(random); };
  for (int i = 0; i < 300; ++i) {
    SCOPED_TRACE(i);
    Faces faces = sound;
    Polygon3d& polygon = faces[pick(faces.size())][0];
    XYZ& corner = polygon[pick(3)];
    switch (i % 6) {
      case 0:
        // Every corner of each facet moves on its own, so corners that were one point drift apart.
        // In these rounds i is even and i % 4 is 0 or 2, which allows shifts of up to 1 or 3
        // VERTEX_EPS per coordinate.
        for (auto& loops : faces)
          for (XYZ& pnt : loops[0])
            for (int k = 0; k < 3; ++k) pnt[k] += getShift(VERTEX_EPS * (1 + i % 4));
        break;
      case 1:
        corner[pick(3)] = i % 4 ? std::nan("") : 1e30;
        break;
      case 2:
        // Leaves a hole in the shell. polygon and corner refer into faces and must not be used
        // after the erase.
        faces.erase(faces.begin() + pick(faces.size()));
        break;
      case 3:
        // The braces copy the polygon before push_back can move the storage it lies in.
        faces.push_back({polygon});
        break;
      case 4:
        polygon = reversed(polygon);
        break;
      case 5:
        corner = sound[pick(sound.size())][0][pick(3)];
        break;
    }
    for (Wish const wish : {SOLID, ANY, MESH}) {
      try {
        Built const built(faces, wish);
        if (Geometry const* const body = built.getBody()) {
          EXPECT_TRUE(body->validate(built.getOutcome() == Outcome::Solid ? GVT_SOLID : GVT_OPEN_SHELL));
          if (built.getOutcome() == Outcome::Solid) {
            // A solid made from damaged facets has to be close to the undamaged one; the tolerance
            // leaves room for shifted corners.
            EXPECT_NEAR(getVolume(*body), PRISM_VOLUME, 0.02);
          }
        } else if (FacetedTopology const* const mesh = built.getMesh()) {
          EXPECT_EQ(mesh->validate(), 0);
        }
      } catch (InvalidOperationException const&) {
        // Only the demand for a solid may end in a refusal; the other two wishes have to come back
        // without this exception.
        EXPECT_EQ(wish.target, Target::Solid);
      }
    }
  }
}

}
