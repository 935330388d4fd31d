/*
 * Thickens single faces of sample bodies into slabs and compares volumes, cap areas, numbers of
 * faces and history with values worked out by hand. SampleSlab ties the source body, its generator
 * and the new geometry together and keeps the error, which a test has to check before it looks at
 * the caps. The tests that expect failures call thickenFace directly and look for leftovers.
 */
#include "geomops/offset/ThickenFace.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/SampleDisc.h"
#include "geomops/planeCut/SampleHalf.h"
#include "history/GeomTable.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), UP(0, 0, 1);

// A wall of height 1 on part of the unit circle, looking outwards.
Owner<Geometry> makeRoundWall(double from, double to, XYZ const& up = UP) {
  Owner<Geometry> wall(new Geometry(TessEpsCntrl()));
  double const range[] = {from, to};
  GArc const arc(XYZ(), 1, X, Y, range);
  EXPECT_TRUE(wall->addExtrudedFace(&arc, up, /*hist=*/nullptr, /*edgeKey=*/-1, /*twoSided=*/false));
  for (int i = 0; i < wall->allEdgeCount(); ++i) wall->getEdgeList()[i]->setTag(101 + i);
  return wall;
}

// The area is 3 * 2 - 1 * 1 = 5, and outline and hole have 4 edges each.
Owner<Geometry> makeHoledSheet() { return makeSheet({makeRectangle({0, 0}, {3, 2}), makeHole({1, 0.5}, {2, 1.5})}); }

// Takes the body over and hands it back with its faces looking the other way, so that positive
// distances lead to the former inside.
Owner<Geometry> turnedRound(Owner<Geometry> body) {
  body->flipOrientation();
  return body;
}

Arr<Edge const*> getEdges(Geometry const& geom) {
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  return edges;
}

// An id up to the highest one may have no node, so each is looked up rather than taking the
// highest id as the count.
int getNumNodes(GeomTable const& table) {
  int numNodes = 0;
  for (int id = 0; id <= table.getMaxId(); ++id) numNodes += table.getGNode(id) != nullptr;
  return numNodes;
}

// The slab on one face of a tagged body made from the given one. A failure of thickenFace is kept
// in m_err, so the constructor itself does not report it.
struct SampleSlab {
  SampleSlab(Geometry const& body, int faceIdx, double bottomDist, double topDist, SurfaceMakerType type,
             bool useFaceTag = true)
      : m_source(body), m_geom(new Geometry(TessEpsCntrl())) {
    // The slab records its history in the generator of the source, which therefore has to live as
    // long as m_geom.
    m_geom->setCurGeomGenerator(&m_source.m_generator);
    m_err = thickenFace(*getFace(*m_source.m_geom, faceIdx), *m_geom, bottomDist, topDist, m_caps, nullptr, type,
                        SlabShapeEditBottomFace, SlabShapeEditTopFace, &m_edgeMap, useFaceTag);
  }
  // The geometry of a copy would still point to the generator inside the first slab.
  SampleSlab(SampleSlab const&) = delete;
  // The faces and edges go while the generator they were recorded in still exists.
  ~SampleSlab() { m_geom->removeAll(); }

  // A solid that is open or cannot be measured gives -1, which is far from all expected volumes.
  double getVolume() const {
    double volume = 0;
    return m_geom->computeVolume(&volume, /*allowOpen=*/false) ? -1 : volume;
  }

  // Declared before m_geom and so destroyed after it, since m_geom points to the generator in
  // here.
  TaggedBody m_source;
  Owner<Geometry> m_geom;
  // The bottom cap, then the top cap.
  Face* m_caps[2] = {nullptr, nullptr};
  // Leads from the edges of the source face to their copies on the top cap.
  crs::Map<GEdgeBase const*, GEdgeBase*> m_edgeMap;
  Err m_err = ERR_SUCCESS;
};

}

TEST(ThickenFace, SlabsFillTheSpaceBetweenTheOffsets) {
  struct Case {
    char const* name;
    Owner<Geometry> body;
    int faceIdx;
    double bottomDist, topDist;
    SurfaceMakerType type;
    int numFaces, numHiddenEdges;
    double volume, bottomArea, topArea;
  };
  // The walls are parts of rings: a quarter between the radii 1 and 1.5 has (2.25 - 1) * PI / 4 =
  // 5 * PI / 16, and 2 radians between 0.5 and 1.5 have (2.25 - 0.25) * 2 / 2 = 2. Half a sphere
  // between the radii 1 and 2 has 2 * PI / 3 * (8 - 1). The faces are two caps and one side per
  // edge, as 2 + 8 for the sheet with a hole, but the single closed edge of the disc gets two
  // sides.
  Case const cases[] = {
      {"wall", makeRoundWall(0, HALF_PI), 0, 0, 0.5, SM_Normal, 6, 0, 5 * PI / 16, HALF_PI, 3 * PI / 4},
      {"wall, horizontally", makeRoundWall(0, HALF_PI), 0, 0, 0.5, SM_ProjNormal, 6, 0, 5 * PI / 16, HALF_PI,
       3 * PI / 4},
      {"wall, on both sides", makeRoundWall(5, 7), 0, -0.5, 0.5, SM_Normal, 6, 0, 2, 1, 3},
      {"wall, inwards", turnedRound(makeRoundWall(0, HALF_PI)), 0, 0, 0.5, SM_Normal, 6, 0, 3 * PI / 16, HALF_PI,
       PI / 4},
      {"sheet with a hole", makeHoledSheet(), 0, -0.25, 0.5, SM_ProjNormal, 10, 0, 3.75, 5, 5},
      // On its round sides the start and the end of an arc lie on both sides of u = 0.
      {"end of a cylinder", makeCylinder(), 3, 0.5, 1.5, SM_Normal, 4, 2, PI, PI, PI},
      {"half of a cylinder", makeCylinder(), 1, 0, 0.5, SM_ProjNormal, 6, 0, 5 * PI / 8, PI, 3 * HALF_PI},
      {"half of a sphere", makeSphere(), 0, 0, 1, SM_Normal, 4, 2, 14 * PI / 3, 2 * PI, 8 * PI},
      {"disc with a closed edge", makeDisc(), 0, 0, 0.5, SM_Normal, 4, 2, HALF_PI, PI, PI},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    SampleSlab const slab(*c.body, c.faceIdx, c.bottomDist, c.topDist, c.type);
    // The caps are null after a failure, so nothing below may run then.
    ASSERT_EQ(slab.m_err, ERR_SUCCESS);
    EXPECT_EQ(slab.m_geom->getNumActiveFaces(), c.numFaces);
    EXPECT_TRUE(slab.m_geom->validate(GVT_SOLID));
    EXPECT_EQ(slab.m_geom->checkGeneratedStatus(slab.m_source.m_generator.getGeomTable()), GeneratedConsistent);
    EXPECT_NEAR(slab.getVolume(), c.volume, 1e-4 * c.volume);
    EXPECT_NEAR(slab.m_caps[0]->computeArea(/*allowNegative=*/false), c.bottomArea, 1e-4 * c.bottomArea);
    EXPECT_NEAR(slab.m_caps[1]->computeArea(/*allowNegative=*/false), c.topArea, 1e-4 * c.topArea);
    // Slabs with just two sides expect 2 hidden edges, the others none.
    int numHiddenEdges = 0;
    for (Edge const* edge : getEdges(*slab.m_geom)) numHiddenEdges += edge->getVisibleType() == VT_HIDDEN;
    EXPECT_EQ(numHiddenEdges, c.numHiddenEdges);
  }
}

// Steep faces get sides that run horizontally, flatter ones such as stand on the face.
TEST(ThickenFace, SidesFollowTheSlope) {
  struct Case {
    double rise, lowestOfTop;
  };
  // With a rise of 0.8 the sides run horizontally, so the lowest point of the top stays at z = 0.
  // With 0.6 they follow the normal (0, -0.6, 0.8), which lifts it to 0.8. The top lies at a
  // distance of 1 from the face either way, so the volume is 3 * 2 * 1 both times.
  for (Case const& c : {Case{0.8, 0}, Case{0.6, 0.8}}) {
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {3, 2})});
    double const run = std::sqrt(1 - c.rise * c.rise);
    // Turns the sheet about the x axis: its y axis now climbs the slope, and its normal becomes
    // (0, -rise, run), still of length 1.
    ASSERT_EQ(sheet->transform(Trf(X, XYZ(0, run, c.rise), XYZ(0, -c.rise, run), XYZ())), ERR_SUCCESS);
    SampleSlab const slab(*sheet, 0, 0, 1, SM_ProjNormal);
    ASSERT_EQ(slab.m_err, ERR_SUCCESS);
    EXPECT_TRUE(slab.m_geom->validate(GVT_SOLID));
    EXPECT_NEAR(slab.getVolume(), 6, 1e-9);
    double lowest = UNSET_DOUBLE;
    for (BoundaryPnt const& pnt : getBoundary(slab.m_caps[1])) lowest = std::min(lowest, pnt.pnt.z);
    EXPECT_NEAR(lowest, c.lowestOfTop, 1e-9);
  }
  // Round sides reach as far below the face as above it.
  for (double const bottomDist : {-1, 0}) {
    Owner<Geometry> const column = makeCylinder();
    // The end of the column now has the normal (0, -0.8, 0.6), steep enough for horizontal sides.
    // They shear the slab, but with a thickness of 1 on a unit disc its volume is still PI.
    ASSERT_EQ(column->transform(Trf(X, XYZ(0, 0.6, 0.8), XYZ(0, -0.8, 0.6), XYZ())), ERR_SUCCESS);
    SampleSlab const slab(*column, 3, bottomDist, bottomDist + 1, SM_ProjNormal);
    ASSERT_EQ(slab.m_err, ERR_SUCCESS);
    EXPECT_NEAR(slab.getVolume(), PI, 1e-4);
  }
  // Where the slope changes along an edge, the sides are free-form surfaces.
  Owner<Geometry> const leaning = makeRoundWall(0, HALF_PI, XYZ(0.2, 0.1, 1));
  SampleSlab const slab(*leaning, 0, 0, 0.5, SM_ProjNormal);
  ASSERT_EQ(slab.m_err, ERR_SUCCESS);
  EXPECT_TRUE(slab.m_geom->validate(GVT_SOLID));
}

TEST(ThickenFace, EdgesLeadToTheirCopiesOnTheTop) {
  Owner<Geometry> const sheet = makeHoledSheet();
  for (bool const useFaceTag : {false, true}) {
    SampleSlab const slab(*sheet, 0, 0, 1, SM_Normal, useFaceTag);
    ASSERT_EQ(slab.m_err, ERR_SUCCESS);
    EXPECT_EQ(slab.m_edgeMap.size(), 8u);
    // Without the face tag the history of the copies holds -1 in its place.
    int const faceKey = useFaceTag ? getFace(*slab.m_source.m_geom, 0)->getTag() : -1;
    for (auto const& [source, copy] : slab.m_edgeMap) {
      auto const* const edge = dynamic_cast<Edge const*>(copy);
      ASSERT_TRUE(edge && slab.m_geom->ownsEdge(edge));
      // A side of 0 or above means that the copy borders the top cap.
      EXPECT_GE(edge->getSide(slab.m_caps[1]), 0);
      EdgeHist hist;
      // The copy has a tag of its own, from which the generator leads back to the tag of the
      // source edge.
      ASSERT_EQ(slab.m_source.m_generator.getEdgeHistForId(edge->getTag(), &hist), ERR_SUCCESS);
      EXPECT_TRUE(hist == EdgeHist(StandAloneCopiedEdge, source->getTag(), 0, faceKey));
    }
  }
}

TEST(ThickenFace, FailuresLeaveNothingBehind) {
  // The offset of a cone has its apex elsewhere.
  TaggedBody cone(*makeCone());
  // Here the slab goes into the geometry of the cone itself, so whatever a failed attempt leaves
  // behind shows up in these counts.
  int const numFaces = cone.m_geom->m_faces.size(), numEdges = cone.m_geom->allEdgeCount();
  Face const* const face = getFace(*cone.m_geom, 2);
  struct Case {
    double topDist;
    FaceHistType topType;
    Err err;
    bool isWarned;
  };
  // The first case fails with a warning. A thickness of 9e-10 and the same history type for both
  // caps are bad arguments, which are refused without one.
  for (Case const& c :
       {Case{0.5, SlabShapeEditTopFace, ERR_FAILURE, true}, Case{9e-10, SlabShapeEditTopFace, ERR_BAD_ARGUMENTS, false},
        Case{0.5, SlabShapeEditBottomFace, ERR_BAD_ARGUMENTS, false}}) {
    DbgReportCapture const reports;
    Face* caps[2] = {nullptr, nullptr};
    crs::Map<GEdgeBase const*, GEdgeBase*> edgeMap;
    EXPECT_EQ(thickenFace(*face, *cone.m_geom, 0, c.topDist, caps, nullptr, SM_Normal, SlabShapeEditBottomFace,
                          c.topType, &edgeMap, true),
              c.err);
    EXPECT_EQ(!reports.get().empty(), c.isWarned);
    EXPECT_TRUE(!caps[0] && !caps[1] && edgeMap.empty());
    EXPECT_EQ(cone.m_geom->m_faces.size(), numFaces);
    EXPECT_EQ(cone.m_geom->allEdgeCount(), numEdges);
    // The table holds one node for each face and edge of the cone, so a failed attempt has to take
    // back the nodes it added.
    EXPECT_EQ(getNumNodes(cone.m_generator.getGeomTable()), numFaces + numEdges);
  }

  for (Owner<Geometry> const& body : {makeBox(), makeDisc()}) {
    Geometry withoutGenerator{TessEpsCntrl()};
    // The target has no generator, which has to be an error and not a crash, for straight edges as
    // for a closed one, and also when neither caps nor a map are asked for.
    EXPECT_EQ(thickenFace(*getFace(*body, 0), withoutGenerator, 0, 0.5, nullptr, nullptr, SM_Normal,
                          SlabShapeEditBottomFace, SlabShapeEditTopFace, nullptr, false),
              ERR_FAILURE);
  }
}

// Where a half sphere leans far over, level sides would leave it beside its poles.
TEST(ThickenFace, NoSlabIsOpenBesideAPole) {
  // At 0.4 rad there is a closed slab. At 1.0 rad the call has to fail rather than hand out an
  // open one.
  for (double const lean : {0.4, 1.0}) {
    SCOPED_TRACE(lean);
    TaggedBody sphere(*makeSphere(2));
    double const c = std::cos(lean), s = std::sin(lean);
    ASSERT_EQ(sphere.m_geom->transform(Trf(XYZ(1, 0, 0), XYZ(0, c, s), XYZ(0, -s, c), XYZ(0, 0, 0))), ERR_SUCCESS);
    Geometry slab{TessEpsCntrl()};
    slab.setCurGeomGenerator(&sphere.m_generator);
    Face* caps[2];
    Err const err = thickenFace(*getFace(*sphere.m_geom, 0), slab, -0.3, 0, caps, nullptr, SM_ProjNormal,
                                SlabShapeEditBottomFace, SlabShapeEditTopFace, nullptr, false);
    EXPECT_EQ(err, lean < 0.5 ? ERR_SUCCESS : ERR_FAILURE);
    EXPECT_EQ(slab.m_faces.empty(), err != ERR_SUCCESS);
    // A nonzero error skips the validation, as the geometry is empty then.
    EXPECT_TRUE(err || slab.validate(GVT_SOLID));
    slab.removeAll();
  }
}

// Two of its sides run into the apex.
TEST(ThickenFace, SidesOfConesStayStraight) {
  Owner<Geometry> const sector = makeConeSector();
  getFace(*sector, 0)->flipNormal();  // it looks into the cone, as its loop runs
  // The normal points into the cone now, so the distances from -0.2 to 0 fill a layer on its
  // outside.
  SampleSlab const slab(*sector, 0, -0.2, 0, SM_Normal);
  ASSERT_EQ(slab.m_err, ERR_SUCCESS);
  EXPECT_NEAR(slab.getVolume(), 0.364 * std::sqrt(0.125), 1e-6);
}

// Two wires leave one mast.
TEST(ThickenFace, SlabsOfAwningsAreWholeAtTheirTip) {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(3, 2, -1), XYZ(7, 5, -1), XYZ(10, 7, 0)}) pnts.append(pnt);
  GHermiteSpline slack(pnts, nullptr, nullptr, /*periodic=*/false);
  slack.boundCurve(slack.getParams().front(), slack.getParams().back());
  GLine const taut(XYZ(0, 0, 0), XYZ(10, 0, 3));
  // Both curves start at the origin, so the ruled surface shrinks to a point there and one side of
  // the patch has no length.
  Owner<Geometry> const awning = makePatch(RuledSurf::create(&taut, &slack), {0, 0}, {1, 1});
  // The sign of the area depends on the way the patch runs, and the volume below needs its size.
  double const area = std::fabs(getFace(*awning, 0)->computeArea(/*allowNegative=*/true));
  SampleSlab const slab(*awning, 0, -0.1, 0.1, SM_Normal);
  ASSERT_EQ(slab.m_err, ERR_SUCCESS);
  // The slab reaches 0.1 to both sides of the face. What the curvature adds on one side it takes
  // away on the other, up to terms of higher order, which leaves thickness times area.
  EXPECT_NEAR(slab.getVolume(), 0.2 * area, 2e-4 * area);
}

// The corner of a hole lies on the middle of a side.
TEST(ThickenFace, FacesWhoseLoopsTouchHaveSlabsToo) {
  // The triangle touches the left side with its corner (0, 2) and has the area 2 * 1 / 2 = 1, so
  // the slab has (16 - 1) * 0.3 = 4.5.
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), {{0, 2}, {1, 3}, {1, 1}}});
  SampleSlab const slab(*sheet, 0, 0, 0.3, SM_Normal);
  ASSERT_EQ(slab.m_err, ERR_SUCCESS);
  EXPECT_NEAR(slab.getVolume(), 4.5, 1e-9);
}
