/*
 * Checks offsetFaces, which moves faces of a body along their normals while the neighbours stretch
 * or shrink to meet them, and the refineGeometry step. Most tests build a body, move faces picked
 * by index, and compare the volume with one worked out apart from the code under test. Counts of
 * edges and vertices show whether corners were split or kept. Further tests cover copied faces,
 * moves that go too far, splines that are hard to offset, and input that is refused.
 */
#include "geomops/offset/OffsetFaces.h"

#include <gtest/gtest.h>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/offset/RefineGeometry.h"
#include "geomops/planeCut/SampleHalf.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

double getVolume(Geometry const& geom) {
  double volume = 0;
  // A volume that can't be computed becomes -1, which no expected value matches, so the calling
  // test fails.
  return geom.computeVolume(&volume, /*allowOpen=*/false) ? -1 : volume;
}

// Of height 1. The base is the first face.
Owner<Geometry> makePyramid(std::vector<UV> const& base) {
  int const numSides = static_cast<int>(base.size());
  std::vector<XYZ> corners;
  std::vector<CornerLoops> faces = {{{}}};
  for (int i = 0; i < numSides; ++i) {
    corners.emplace_back(base[i].u, base[i].v, 0);
    // Each corner is put in front, so the base runs against the order of the given points and
    // faces down if they run counterclockwise. The side over base edge i is face i + 1, and the
    // apex is the last corner, with the index numSides.
    faces[0][0].insert(faces[0][0].begin(), i);
    faces.push_back({{i, (i + 1) % numSides, numSides}});
  }
  corners.emplace_back(0, 0, 1);
  return makePolyhedron(corners, faces);
}

// The volume enclosed by the planes of the faces, one of which has moved.
double getVolumeBetweenPlanes(Geometry const& geom, int movedFace, double distance) {
  // Starts from a cube of side 10 and cuts it down by the plane of each face. This gives the right
  // volume only for a convex body that stays within the cube after the move.
  TaggedBody const whole(*makeBoxBetween({-5, -5, -5}, {5, 5, 5}));
  for (int i = 0; i < geom.m_faces.size(); ++i) {
    XYZ pnt, normal;
    getFace(geom, i)->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
    if (i == movedFace) pnt = pnt + normal * distance;
    // The normal is reversed so that the inner side of the face is the part that is kept.
    whole.m_geom->cutWithPlaneInPlace(Plane(-normal, pnt), CutWithPlaneOptions());
  }
  return getVolume(*whole.m_geom);
}

int countEdges(Geometry const& geom) {
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  return edges.size();
}

int countVertices(Geometry const& geom) {
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  std::vector<XYZ> vertices;
  for (Edge const* edge : edges) {
    XYZ ends[2];
    EXPECT_EQ(edge->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
    for (XYZ const& end : ends) {
      // Vertices are told apart by position alone, so the ends of several edges that meet within
      // 1e-6 count once, and so do the two ends of a closed edge.
      auto const isHere = [&](XYZ const& vertex) { return vecDist(vertex, end) < 1e-6; };
      if (std::none_of(vertices.begin(), vertices.end(), isHere)) vertices.push_back(end);
    }
  }
  return static_cast<int>(vertices.size());
}

Arr<Face*> pickFaces(Geometry const& geom, std::vector<int> const& idxs) {
  Arr<Face*> faces;
  for (int i : idxs) faces.append(getFace(geom, i));
  return faces;
}

}

// All faces pass each other, and each of them is still sound.
TEST(OffsetFaces, BodiesAreNeverTurnedInsideOut) {
  Owner<Geometry> const box = makeBox();
  // Opposite faces are 1 apart and both move in by 0.75, so the width would come out as -0.5.
  EXPECT_EQ(offsetFaces(box.get(), -0.75, pickFaces(*box, {0, 1, 2, 3, 4, 5}), /*bValidate=*/true, false, false),
            ERR_FAILURE);
}

TEST(OffsetFaces, NeighboursFollow) {
  Owner<Geometry> const box = makeBox(), pyramid = makePyramid(makeRectangle({-1, -1}, {1, 1})),
                        cylinder = makeCylinder(), sphere = makeSphere(), torus = makeTorus(), cone = makeCone();
  TaggedSolid const slab =
      makeSolid("union box 0 0 0 4 4 1 prism 0 0 1.5 4 line 2 0 0.5 line 3 1 0.5 line 2 2 0.5 line 1 1 0.5");
  // A half and a quarter, whose tops run smoothly into their rounded rims.
  std::string const rounded = " 5 line 0 0 0 line 2 0 0 arc 2 0 1 1.6 0 1.8 line 1 0 2 line 0 0 2";
  TaggedSolid const half = makeSolid("revolution 0 0 0 0 0 1 180" + rounded),
                    quarter = makeSolid("revolution 0 0 0 0 0 1 90" + rounded),
                    baluster = makeSolid(
                        "revolution 0 0 0 0 0 1 360 5 line 0 0 0 line 0.2 0 0 line 0.21 0 1 line 0.2 0 2 line 0 0 2");
  struct Case {
    char const* name;
    Geometry const* body;
    std::vector<int> faces;
    double distance;
    int numFaces, numEdges, numVertices;
    double volume;
  };
  // A slope of the pyramid has the area root 2 and moves by 0.1 / root 2, which adds 0.1. Its apex
  // becomes a ridge, hence 6 vertices. Lowering the base by 1 doubles height and width: 4 * 4 * 2
  // / 3 = 32 / 3. The cylinder grows to the radius 1.5, so its volume is 2.25 pi. The column has a
  // cross-section of area 2, so raising its top by 1 adds 2.
  Case const cases[] = {
      {"top of a box", box.get(), {1}, 0.5, 6, 12, 8, 1.5},
      {"top of a box, inwards", box.get(), {1}, -0.5, 6, 12, 8, 0.5},
      {"all of a box", box.get(), {0, 1, 2, 3, 4, 5}, 0.25, 6, 12, 8, 3.375},
      {"slope of a pyramid", pyramid.get(), {2}, 0.1 / std::sqrt(2.0), 5, 9, 6, 4.0 / 3 + 0.1},
      {"base of a pyramid", pyramid.get(), {0}, 1, 5, 8, 5, 32.0 / 3},
      {"shells of a cylinder", cylinder.get(), {0, 1}, 0.5, 4, 6, 4, 2.25 * PI},
      {"top of a cylinder", cylinder.get(), {3}, 0.5, 4, 6, 4, 1.5 * PI},
      {"sphere", sphere.get(), {0, 1}, 0.5, 2, 2, 2, 4.5 * PI},
      {"torus", torus.get(), {0, 1, 2, 3}, -0.5, 4, 8, 4, PI * PI},
      {"base of a cone", cone.get(), {0, 1}, 1, 4, 6, 4, 8 * PI / 3},
      {"top of a column that touches the edge of its slab", slab.m_geom.get(), {6}, 1, 11, 25, 16, 20},
      {"top with a rounded rim", half.m_geom.get(), {5}, -0.5, 6, 12, 8, 9.291173582},
      {"side with a rounded rim", quarter.m_geom.get(), {0}, -0.1, 6, 12, 8, 5.305928875},
      {"all of a baluster", baluster.m_geom.get(), {0, 1, 2, 3, 4, 5, 6, 7}, 1.0 / 96, 8, 14, 8, 0.2945172221},
  };
  for (Case const& c : cases) {
    // Moving the faces themselves and moving copies of them must give the same body. Faces that
    // were replaced stay behind as inactive, which is why active ones are counted.
    for (bool copiesFaces : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (copiesFaces ? ", copied" : ""));
      TaggedBody const body(*c.body);
      Geometry& geom = *body.m_geom;
      ASSERT_EQ(offsetFaces(&geom, c.distance, pickFaces(geom, c.faces), /*bValidate=*/true,
                            /*bMergeEquivalentEdges=*/false, copiesFaces),
                ERR_SUCCESS);
      EXPECT_EQ(geom.getNumActiveFaces(), c.numFaces);
      EXPECT_EQ(countEdges(geom), c.numEdges);
      EXPECT_EQ(countVertices(geom), c.numVertices);
      // The tolerance is relative, as the volumes range from about 0.3 to 20.
      EXPECT_NEAR(getVolume(geom), c.volume, 1e-6 * c.volume);
    }
  }
}

// Past the wall all faces would still be sound by themselves.
TEST(OffsetFaces, NichesEndInTheirWall) {
  for (double const distance : {0.25, -0.25, -0.49994, -0.75}) {
    for (bool const validates : {false, true}) {
      SCOPED_TRACE(testing::Message() << distance << (validates ? ", validated" : ""));
      TaggedSolid const wall = makeSolid("difference box 0 0 0 4 1 3 box 1 -1 1 3 0.5 2");
      // The niche is 0.5 deep in a wall that is 1 thick, so its back can move 0.5 further before
      // it breaks through. At -0.49994 a skin of 0.00006 is left. Without validation even -0.75 is
      // reported as a success.
      bool const mustFail = validates && distance < -0.5;
      EXPECT_EQ(offsetFace(wall.m_geom.get(), distance, getFace(*wall.m_geom, 9), validates, false, false),
                mustFail ? ERR_FAILURE : ERR_SUCCESS);
      // The wall has 12 - 1 = 11, and the back of the niche has the area 2. The formula holds
      // after a failure too: the body isn't put back, and at -0.75 it gives 9.5.
      EXPECT_NEAR(getVolume(*wall.m_geom), 11 + 2 * distance, 1e-9);
    }
  }
}

// A slope that moves outwards leaves the apex by a ridge between its neighbours; inwards it cuts the apex off.
TEST(OffsetFaces, VerticesOfManyFacesAreSplit) {
  for (int numSides = 3; numSides <= 8; ++numSides) {
    for (double distance : {0.02, -0.02}) {
      SCOPED_TRACE(testing::Message() << numSides << " sides, by " << distance);
      Owner<Geometry> const pyramid = makePyramid(makeCircle(numSides));
      ASSERT_EQ(offsetFace(pyramid.get(), distance, getFace(*pyramid, 2), /*bValidate=*/true, false, false),
                ERR_SUCCESS);
      // The pyramid has 2n edges. Outwards, the ridge adds one, except with three sides, where the
      // three planes still meet in one point. Inwards, the slope cuts the n - 3 sides that aren't
      // its neighbours, which adds n - 3 edges: 8 sides give 16 + 5 = 21.
      EXPECT_EQ(countEdges(*pyramid), distance < 0 ? 3 * numSides - 3 : numSides == 3 ? 6 : 2 * numSides + 1);
      // The planes come from a new pyramid, since the other one has already been changed.
      double const expected = getVolumeBetweenPlanes(*makePyramid(makeCircle(numSides)), 2, distance);
      EXPECT_NEAR(getVolume(*pyramid), expected, 1e-9);
    }
  }
}

TEST(OffsetFaces, EdgesAreMergedBeforehand) {
  for (bool merges : {false, true}) {
    // The last corner, (0.5, 0, 1), divides one edge of the top in two, so the box has 13 edges.
    // Merging joins the two pieces before the move and leaves 12.
    Owner<Geometry> const box = makePolyhedron(
        {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {0.5, 0, 1}},
        {{{0, 3, 2, 1}}, {{4, 8, 5, 6, 7}}, {{0, 1, 5, 8, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
    TaggedBody const body(*box);
    EXPECT_EQ(offsetFace(body.m_geom.get(), 0.5, getFace(*body.m_geom, 1), /*bValidate=*/true, merges, false),
              ERR_SUCCESS);
    EXPECT_EQ(countEdges(*body.m_geom), merges ? 12 : 13);
    EXPECT_NEAR(getVolume(*body.m_geom), 1.5, 1e-9);
  }
}

// The tags of the copies name the face and the edges whose place they take.
TEST(OffsetFaces, CopiesTakeThePlaceOfTheFaces) {
  TaggedBody const body(*makeBox());
  Geometry& geom = *body.m_geom;
  Face* const top = getFace(geom, 1);
  int const oldTag = top->getTag();
  DbgReportCapture const reports;
  // The one offset is zero, so the copy lies exactly where the face was. With copying this is
  // allowed and gives no report.
  Arr<double> offsets(1);
  ASSERT_EQ(offsetFaces(&geom, offsets, pickFaces(geom, {1}), true, false, /*bCopyOffsetFaces=*/true), ERR_SUCCESS);
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_FALSE(top->isActive());
  EXPECT_EQ(top->getFirstLoop(), nullptr);
  EXPECT_EQ(geom.allEdgeCount(), 12);

  // The copy is appended after the six faces of the box. The old face keeps its index but is
  // inactive and has lost its loops.
  Face const* const copy = getFace(geom, 6);
  FaceHist hist;
  ASSERT_EQ(body.m_generator.getFaceHistForId(copy->getTag(), &hist), ERR_SUCCESS);
  EXPECT_EQ(hist, FaceHist(CopiedFace, oldTag, -1));
  EXPECT_NEAR(getVolume(geom), 1, 1e-9);
}

// By its tag a neighbour counts as part of the face, whose boundary then isn't known.
TEST(OffsetFaces, FacesBesideOneWithTheirTagAreNotCopied) {
  for (Owner<Geometry> const& body : {makeBox(), makeSphere()}) {
    for (int i = 0; i < body->m_faces.size(); ++i) getFace(*body, i)->setTag(7);
    double const volume = getVolume(*body);
    DbgReportCapture const reports;
    EXPECT_EQ(offsetFace(body.get(), 0.5, getFace(*body, 1), true, false, /*bCopyOffsetFaces=*/true), ERR_FAILURE);
    EXPECT_EQ(reports.count("Invalid face index."), 1);
    // The volumes are compared exactly, as the refusal must come before anything has been moved.
    EXPECT_EQ(getVolume(*body), volume);
  }
}

// Past 0.35 the upper end of the slope would come out on the other side, past 0.71 all of it.
TEST(OffsetFaces, SlopesStayOnTheirSideOfTheAxis) {
  for (double const distance : {-0.3, -0.4, -0.6, -0.8}) {
    SCOPED_TRACE(distance);
    Owner<Geometry> const body = makeRevolvedSolid(makeProfile({{0, 0}, {1, 0}, {0.5, 0.5}, {0, 0.5}}), 0, TWO_PI);
    Arr<Face*> slopes;
    // The slope is the one part of the profile that sweeps out faces that aren't flat, so this
    // finds its faces without relying on their order.
    for (ActiveFaceIter it(body.get()); !it.isDone(); it.increment())
      if (!it.data()->isPlanar()) slopes.append(it.data());
    EXPECT_EQ(offsetFaces(body.get(), distance, slopes, /*bValidate=*/true, false, false),
              distance > -0.5 / std::sqrt(2.0) ? ERR_SUCCESS : ERR_FAILURE);
  }
}

// Outwards the spline has to be extended to the axis at both ends.
TEST(OffsetFaces, SpindlesKeepTheirTips) {
  for (double const distance : {0.05, -0.05}) {
    Arr<XYZ> const pnts = makeArr<XYZ>({{0, 0, -1}, {1, 0, 0.5}, {0, 0, 2}});
    Owner<CurveLoop> profile(new CurveLoop(/*open=*/false));
    profile->append(new GHermiteSpline(pnts, XYZ(1, 0, 0.5), XYZ(-1, 0, 0.5), /*periodic=*/false, nullptr, 11));
    profile->last()->boundCurve(profile->last()->getEndParam(0), profile->last()->getEndParam(1));
    profile->append(new GLine(pnts[2], pnts[0], 12));
    Owner<Geometry> const spindle = makeRevolvedSolid(std::move(profile), 0, TWO_PI);
    Arr<Face*> const sides = pickFaces(*spindle, {0, 1});
    double expected = getVolume(*spindle);
    // To first order the volume changes by the distance times the area of the moved sides. The
    // wide tolerance of 0.05 makes up for the terms that the curvature adds.
    for (Face const* side : sides) expected += distance * side->computeArea(/*allowNegative=*/false);
    ASSERT_EQ(offsetFaces(spindle.get(), distance, sides, /*bValidate=*/true, false, false), ERR_SUCCESS);
    EXPECT_NEAR(getVolume(*spindle), expected, 0.05);
  }
}

// The bay has shrunk to all but a cusp, at which its spline bends as if it needed millions of samples.
TEST(OffsetFaces, OutlinesNearTheirTightestBendTakeNoMinutes) {
  constexpr double TIGHTEST_RADIUS = 0.534709956, DISTANCE = -0.05;
  Arr<XYZ> const bay = makeArr<XYZ>({{0, 0, 0}, {8, 0, 0}, {10, -2, 0}, {12, 0, 0}, {20, 0, 0}});
  CurveLoop outline(/*open=*/false);
  outline.append(new GHermiteSpline(bay, nullptr, nullptr, /*periodic=*/false, nullptr, 1));
  outline.last()->boundCurve(outline.last()->getEndParam(0), outline.last()->getEndParam(1));
  outline.append(new GLine(bay.back(), XYZ(20, 20, 0), 2));
  outline.append(new GLine(XYZ(20, 20, 0), XYZ(0, 20, 0), 3));
  outline.append(new GLine(XYZ(0, 20, 0), bay.front(), 4));
  // The offset stops just short of the tightest radius of the spline, where the curve would get a
  // true cusp.
  Owner<CurveLoop> const inner = CurveLoop::createViaOffset(outline, -0.999999 * TIGHTEST_RADIUS, XYZ(0, 0, 1));
  // Declared before the body, which keeps a pointer to it, so that it is destroyed after the body
  // even if an assertion leaves the test early.
  LocalGeomGenerator generator;
  Geometry body{TessEpsCntrl()};
  body.setCurGeomGenerator(&generator);
  ASSERT_EQ(body.extrudeCurveLoop(inner.get(), XYZ(0, 0, 1), 8, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);

  Arr<Face*> const side = pickFaces(body, {2});
  double const expected = getVolume(body) + DISTANCE * side[0]->computeArea(/*allowNegative=*/false);
  ASSERT_EQ(offsetFaces(&body, DISTANCE, side, /*bValidate=*/true, false, false), ERR_SUCCESS);
  EXPECT_NEAR(getVolume(body), expected, 0.1);
  double steps[2];
  ASSERT_EQ(side[0]->getSurface()->getMeshStep(1e-3, TWO_PI, false, false, steps), ERR_SUCCESS);
  // A lower bound for the step keeps the number of samples bounded, so the test can show this
  // without measuring time.
  EXPECT_GT(steps[0], 4e-5);
  body.setCurGeomGenerator(nullptr);
}

TEST(OffsetFaces, UnusableInputIsRefused) {
  Owner<Geometry> const box = makeBox();
  Arr<Face*> const top = pickFaces(*box, {1}), two = pickFaces(*box, {1, 2});
  Arr<Face*> withNull = top;
  withNull.append(nullptr);
  // Holds a single zero offset. It doesn't fit the list of two faces, which must be refused, but
  // it does fit the list with just the top.
  Arr<double> const none(1);
  DbgReportCapture const reports;
  auto const offset = [&](Arr<double> const& offsets, Arr<Face*> const& faces) {
    return offsetFaces(box.get(), offsets, faces, false, false, false);
  };
  EXPECT_EQ(offsetFace(box.get(), 1, nullptr, false, false, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(offset(none, two), ERR_BAD_ARGUMENTS);
  // A missing face and a wrong number of offsets give the same message, hence two reports. A null
  // inside the list is told apart by its own error and message.
  EXPECT_EQ(reports.count("Invalid input for offsetFaces."), 2);
  EXPECT_EQ(offsetFaces(box.get(), 1, withNull, false, false, false), ERR_FAILURE);
  EXPECT_EQ(reports.count("Null face."), 1);

  Owner<Geometry> const other = makeBox();
  // A tiny distance passed as a single number is accepted without a report. The same kind of
  // offset passed as an array succeeds as well, but is reported once.
  EXPECT_EQ(offsetFace(other.get(), 1e-9, getFace(*other, 1), false, false, false), ERR_SUCCESS);
  EXPECT_EQ(reports.count("almost zero"), 0);
  EXPECT_EQ(offset(none, top), ERR_SUCCESS);
  EXPECT_EQ(reports.count("The face offset is almost zero but bCopyOffsetFaces is false."), 1);
}

TEST(RefineGeometry, FacesMustBelongToAClosedBody) {
  Owner<Geometry> const box = makeBox(), sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Geometry empty{TessEpsCntrl()};
  Arr<Face*> const top = pickFaces(*box, {1}), bottom = pickFaces(*box, {0});
  Arr<Face*> none;
  none.append(nullptr);
  DbgReportCapture const reports;
  EXPECT_EQ(refineGeometry(&empty, nullptr, nullptr, false), ERR_NOT_APPLICABLE);
  EXPECT_EQ(refineGeometry(sheet.get(), nullptr, nullptr, false), ERR_GAP);
  // The top is to be offset but isn't among the faces to refine, which hold just the bottom. A
  // list of faces to offset must be part of the list to refine when both are given.
  EXPECT_EQ(refineGeometry(box.get(), &top, &bottom, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("A face is in the array pFacesBeOffset, but not in array pFacesToRefine."), 1);
  EXPECT_EQ(refineGeometry(box.get(), nullptr, &none, false), ERR_BAD_ARGUMENTS);
  // Without lists the call takes the body as a whole. The box is already exact, so its volume must
  // not change.
  EXPECT_EQ(refineGeometry(box.get(), nullptr, nullptr, true), ERR_SUCCESS);
  EXPECT_NEAR(getVolume(*box), 1, 1e-12);
}
