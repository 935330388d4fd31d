// The first and the last thing that a ray meets in a node tree.
#include <gtest/gtest.h>

#include <functional>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/visitors/FirstRayIntersector.h"
#include "gnodeutil/visitors/RayIntersector.h"
#include "gnodeutil/visitors/SampleInstance.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/draw/StyleSettings.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "topology/SampleSolids.h"

namespace {

// The ray along x goes through the middle of two sides: face 5 at x = 0, where it enters, and face
// 3 at x = 1, where it leaves. The tests rely on these two indices.
Owner<Geometry> makeCube() { return makeBoxBetween({0, -0.5, -0.5}, {1, 0.5, 0.5}); }

// A ray from the origin along x meets what the tests put into the scene.
struct Scene : testing::Test {
  struct Hit {
    Face const* face = nullptr;
    double param = UNSET_DOUBLE, dot = 0;
    Trf trf;
  };

  // Makes a new intersector for each call, so that changes to the members of the scene take effect
  // and nothing is left over from an earlier walk. What the members can't express is set by the
  // callback, after construction and before the walk.
  Hit findFirst(std::function<void(FirstRayIntersector&)> const& prepare = {}) {
    Hit hit;
    FirstRayIntersector first(&m_ray, GFilterTestData(), &m_clipPlanes, /*drawFilter=*/nullptr, &m_view,
                              m_stopAtFirstFace, m_projectionDir, m_tolerance, &hit.face, &hit.param, &hit.trf,
                              /*pick=*/nullptr, /*outline=*/nullptr, &hit.dot);
    if (prepare) prepare(first);
    first.traverse(m_root);
    return hit;
  }

  // The ray is fixed here: from the origin along x with unit direction. A test that moves m_ray
  // changes findFirst() only, so the parameters of the two can have different starts. Results may
  // be null if just the hit matters.
  bool findLast(RayIntersectorResults* results, std::function<void(RayIntersector&)> const& prepare = {}) {
    RayIntersector last({0, 0, 0}, {1, 0, 0}, GFilterTestData(), &m_clipPlanes, /*drawFilter=*/nullptr, &m_view,
                        m_options);
    last.outputResults(results);
    if (prepare) prepare(last);
    last.traverse(m_root);
    return last.hit();
  }

  // The planes are a flat list in which a point and its normal take turns, so both have to be
  // appended together and in this order. The side that the normal points to stays.
  void clip(XYZ const& pnt, XYZ const& normal) {
    m_clipPlanes.append(pnt);
    m_clipPlanes.append(normal);
  }
  template <class Instance = GInstance>
  Instance* addInstance(Trf const& trf, int numCopies = 1) {
    // The instances share one cube and hold a bare pointer to it, so a test that releases m_cube
    // can't call this afterwards.
    RefPtr<InstInfoBase> const info(new SampleInstanceInfo(m_cube.get(), trf, &m_linkedView));
    Instance* instance;
    if constexpr (std::is_same_v<Instance, GArray>) {
      // The copies follow each other at a distance of 3 along x. Other kinds of instances ignore
      // the number of copies.
      instance = new GArray(info, numCopies, makeTranslation({3, 0, 0}));
    } else {
      instance = new Instance(info);
    }
    m_root.attachSubNode(instance);
    return instance;
  }

  // Declared before m_root, so it is destroyed after it, and the instances there never outlive the
  // cube they point to.
  Owner<Geometry> m_cube = makeCube();
  GRep m_root;
  GLine m_ray{/*bounded=*/false, XYZ(0, 0, 0), XYZ(1, 0, 0)};
  Arr<double[3]> m_clipPlanes;
  DBView m_view, m_linkedView;
  bool m_stopAtFirstFace = false;
  double const* m_projectionDir = nullptr;
  double m_tolerance = 0;
  RayIntersectorOptions m_options;
};

TEST_F(Scene, RaysGoThroughInstances) {
  GInstance* const instance = addInstance(makeTranslation({10, 0, 0}));
  Hit const hit = findFirst();
  // The cube now reaches from 10 to 11. The ray enters against the normal of face 5, which gives a
  // dot of -1.
  EXPECT_EQ(hit.face, getFace(*m_cube, 5));
  EXPECT_NEAR(hit.param, 10, 1e-9);
  EXPECT_NEAR(hit.dot, -1, 1e-9);
  EXPECT_TRUE(vecAlmostEqual(hit.trf.t, XYZ(10, 0, 0)));

  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  EXPECT_EQ(results.face(), getFace(*m_cube, 3));
  EXPECT_NEAR(results.param(), 11, 1e-9);
  EXPECT_TRUE(vecAlmostEqual(results.faceToGlobalTrf().t, XYZ(10, 0, 0)));
  EXPECT_TRUE(almostEqual(results.gPick().m_globalPoint, {11, 0, 0}));
  EXPECT_TRUE(results.gPick().m_hasUV);
  EXPECT_EQ(results.gPick().getPath().size(), 4);  // root, instance, body, face

  // Cuts off the front of the cube at 10. The ray then starts inside, as it were, and first meets
  // face 3 at 11 from behind, with a dot of 1.
  clip({10.5, 0, 0}, {1, 0, 0});
  EXPECT_NEAR(findFirst().param, 11, 1e-9);
  EXPECT_NEAR(findFirst().dot, 1, 1e-9);

  // An instance of this visible type is passed over by both walks.
  instance->setVisibleType(VT_3);
  EXPECT_EQ(findFirst().face, nullptr);
  EXPECT_FALSE(findLast(nullptr));
}

TEST_F(Scene, ParametersAreThoseOfTheRayInScaledInstancesToo) {
  DbgReportCapture const reports;
  addInstance(makeScaling(2));  // from 0 to 2
  addInstance(makeTranslation({1.5, 0, 0}));
  // The scaled cube starts at 0, which is 1 from here. In its own coordinates the ray starts at
  // -0.5 and the way is just 0.5, so the parameter has to be brought back to the length of the
  // outer ray.
  m_ray.setOrigin(XYZ(-1, 0, 0));
  EXPECT_NEAR(findFirst().param, 1, 1e-9);
  EXPECT_EQ(reports.count("Code coverage: Non-trivial transform found!"), 1);
  clip({1.9, 0, 0}, {1, 0, 0});
  // What is left of the scaled cube ends at 2, which is 3 from the start at -1. The front of the
  // other one at 1.5 is cut off too, and its back comes later, at 3.5.
  EXPECT_NEAR(findFirst().param, 3, 1e-9);
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  // Measured from 0 and not from -1, as findLast() doesn't use m_ray.
  EXPECT_NEAR(results.param(), 2.5, 1e-9);
}

TEST_F(Scene, InstancesWithoutAnInverseAreSkipped) {
  Trf flat;
  // Squashes x, so the matrix has no inverse and the ray can't be expressed in the coordinates of
  // the symbol.
  flat.m[0][0] = 0;
  addInstance(flat);
  EXPECT_EQ(findFirst().face, nullptr);
  EXPECT_FALSE(findLast(nullptr));
  // A skipped instance must not end the walk: the next one is still found.
  addInstance(makeTranslation({5, 0, 0}));
  EXPECT_NEAR(findFirst().param, 5, 1e-9);
}

TEST_F(Scene, ArraysRepeatTheirSymbol) {
  // The copies start at 2, 5 and 8, and the last one ends at 9.
  addInstance<GArray>(makeTranslation({2, 0, 0}), /*numCopies=*/3);
  EXPECT_NEAR(findFirst().param, 2, 1e-9);
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  EXPECT_NEAR(results.param(), 9, 1e-9);
  // Removes the whole first copy, from 2 to 3, so the second one at 5 comes first.
  clip({4, 0, 0}, {1, 0, 0});
  EXPECT_NEAR(findFirst().param, 5, 1e-9);
}

TEST_F(Scene, FiltersAreAskedInTheCoordinatesOfTheirInstance) {
  // The view along x is one along y for a symbol that was turned by a quarter.
  auto* const filter = new GFilter;
  filter->addDirectionCondition(4, /*comparison=*/8, XYZ(0, 1, 0));
  filter->attachSubNode(m_cube.release());
  GRep symbol;
  symbol.attachSubNode(filter);
  Trf turn;
  // Turning by -90 degrees about z takes the y axis of the symbol to the x axis of the scene. The
  // condition on (0, 1, 0) therefore holds for a view along x.
  ASSERT_EQ(turn.setToRotation(-HALF_PI, XYZ(0, 0, 1)), ERR_SUCCESS);
  m_root.attachSubNode(new GInstance(new SampleInstanceInfo(&symbol, turn)));
  EXPECT_NE(findFirst().face, nullptr);
  EXPECT_TRUE(findLast(nullptr));
  // The turned instance has to go first, or it would still be hit. Without a turn the view runs
  // along x in the symbol as well, and the filter hides the cube.
  m_root.deleteSubNodes();
  m_root.attachSubNode(new GInstance(new SampleInstanceInfo(&symbol)));
  EXPECT_EQ(findFirst().face, nullptr);
  EXPECT_FALSE(findLast(nullptr));
}

TEST_F(Scene, TransparentFacesLetTheRayPass) {
  addInstance(makeTranslation({10, 0, 0}));
  CategoryTable categories;
  MaterialTable materials;
  materials.m_materials[ElementId(1)].transparency = 0.5f;
  materials.m_materials[ElementId(2)].transparency = 0;
  StyleSettings const settings{&categories, &materials};
  // The two faces get the transparent material in different ways: this one directly, the other
  // through its graphics style and the material of that category. Both have to be followed for the
  // ray to pass the whole cube.
  getFace(*m_cube, 5)->setRenderStyleId(ElementId(1));
  getFace(*m_cube, 3)->setGStyleId(ElementId(7));
  categories.m_recs[ElementId(7)].materialId = ElementId(1);
  EXPECT_NEAR(findFirst().param, 10, 1e-9);
  EXPECT_EQ(findFirst([&](auto& first) { first.enableTransparencyChecks(&settings, true); }).face, nullptr);
  EXPECT_FALSE(findLast(nullptr, [&](auto& last) { last.skipTransparentFaces(&settings); }));
  Hit const hit = findFirst([&](auto& first) {
    first.enableTransparencyChecks(&settings, true);
    // The override replaces the materials of the faces, so the opaque material 2 makes the front
    // count again.
    first.setOvrMaterialId(ElementId(2));
  });
  EXPECT_NEAR(hit.param, 10, 1e-9);
}

TEST_F(Scene, CurvesAreHitAsSeenAlongADirection) {
  addInstance(makeTranslation({10, 0, 0}));
  // Both lines are 3 above the ray, so they can only be met in the projection. This one crosses it
  // at x = 5, while the next one ends 0.2 beside it at x = 4.
  m_root.attachSubNode(new GLine(XYZ(5, -1, 3), XYZ(5, 1, 3)));
  m_root.attachSubNode(new GLine(XYZ(4, 0.2, 3), XYZ(4, 1, 3)));
  EXPECT_NEAR(findFirst().param, 10, 1e-9);
  double const down[3] = {0, 0, -1};
  m_projectionDir = down;
  EXPECT_NEAR(findFirst().param, 5, 1e-9);
  EXPECT_EQ(findFirst().face, nullptr);
  m_tolerance = 0.1;
  // 0.1 is less than the gap of 0.2, so the nearer line is still missed. The tolerance doesn't
  // shift the result for the line at 5.
  EXPECT_NEAR(findFirst().param, 5, 1e-5);
  m_tolerance = 0.25;  // reaches the end of the other one, 0.15 before the place next to it
  // A circle of 0.25 around the end at (4, 0.2) cuts the ray sqrt(0.25² - 0.2²) = 0.15 before x =
  // 4, at 3.85. Adding the tolerance gives 4.1.
  EXPECT_NEAR(findFirst().param, 4 - 0.15 + 0.25, 1e-5);
}

TEST_F(Scene, AnOutlineCollectsWhatIsVisible) {
  addInstance(makeTranslation({10, 0, 0}));
  m_root.attachSubNode(new GLine(XYZ(0, 7, 0), XYZ(1, 8, 0)));
  Face const* face;
  // With an outline the parameter isn't an output: the value set here has to survive the walk,
  // although the ray runs through the cube.
  double param = 5;
  Outline box;
  FirstRayIntersector first(&m_ray, GFilterTestData(), nullptr, nullptr, &m_view, false, nullptr, 0, &face, &param,
                            nullptr, nullptr, &box);
  first.traverse(m_root);
  EXPECT_EQ(param, 5);
  EXPECT_EQ(face, nullptr);
  // The box spans the line and the cube together, so it also holds the line, which the ray doesn't
  // meet.
  EXPECT_LT(vecDist(box.m_min, XYZ(0, -0.5, -0.5)), 1e-3);
  EXPECT_LT(vecDist(box.m_max, XYZ(11, 8, 0.5)), 1e-3);
}

TEST_F(Scene, OptionsDecideWhichFacesCount) {
  m_root.attachSubNode(m_cube.release());
  // The face at x = 1, where the ray leaves. Flags, tag and options add up from here on, so the
  // order of the steps matters.
  auto* const back = static_cast<Face*>(m_root.getGeometry()->m_faces[3]);
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  EXPECT_NEAR(results.param(), 1, 1e-9);

  back->setFlag(GF_TRANSPARENT, true);
  EXPECT_FALSE(findLast(nullptr));  // the other face is turned against the ray
  // The flag on the face stays set but no longer counts.
  m_options.ignoreUseTransparentFlagHack(true);
  EXPECT_TRUE(findLast(nullptr));
  back->setTag(-1);
  EXPECT_TRUE(findLast(nullptr));
  m_options.ignoreTaglessFaces(true);
  EXPECT_FALSE(findLast(nullptr));
  // The entry face at x = 0 now counts from both sides and takes the place of the tagless one.
  static_cast<Face*>(m_root.getGeometry()->m_faces[5])->setFlag(GF_TWO_SIDED, true);
  EXPECT_TRUE(findLast(nullptr));
  // The only face left is hit at 0, which is below the limit.
  m_options.minParam(0.5);
  EXPECT_FALSE(findLast(nullptr));
}

TEST_F(Scene, AFaceIsHitBesideItsRegionsToo) {
  Geometry* const cube = m_cube.release();
  m_root.attachSubNode(cube);
  // The region is a face of its own, moved off the ray.
  Owner<Geometry> const other = makeBoxBetween({0, 2, 2}, {1, 3, 3});
  Face* const region = getFace(*other, 3)->standAloneCopy(cube, nullptr, nullptr, /*edgesWithoutHistory=*/true,
                                                          /*markEdgesByNeighbor=*/false, /*hideEdges=*/false,
                                                          /*clearHatch=*/false, -1, -1, -1);
  // The ray at y = z = 0 misses the region, which lies between 2 and 3. With regions checked, the
  // face itself must still be reported.
  ASSERT_TRUE(getFace(*cube, 3)->acquireOneFaceRegion(region));
  m_options.checkFaceRegions(true);
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  EXPECT_EQ(results.face(), getFace(*cube, 3));
  EXPECT_TRUE(almostEqual(results.gPick().m_globalPoint, {1, 0, 0}));
}

TEST_F(Scene, AReflectedRayRunsTheOtherWay) {
  addInstance(makeTranslation({-5, 0, 0}));
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results, [](RayIntersector& last) {
    last.setReflectUnderlay(true);
    // Repeated on purpose: a second call must not turn the ray back. It runs towards -x and leaves
    // the cube, which lies between -5 and -4, after 5.
    last.setReflectUnderlay(true);
  }));
  EXPECT_TRUE(results.underlayReflected());
  EXPECT_NEAR(results.param(), 5, 1e-9);
}

// Shows the model that a link leads to.
class LinkedModelIntersector : public RayIntersector {
 public:
  LinkedModelIntersector(DBView const* view, RayIntersectorOptions const& options)
      : RayIntersector({0, 0, 0}, {1, 0, 0}, GFilterTestData(), nullptr, nullptr, view, options) {}
  // Notes the nesting and the view while the walk is inside the link, as both are restored
  // afterwards, and then goes on into the symbol itself.
  void traverseGTavLink(GTavLink const& link) override {
    m_nesting = getGTavLinkNesting();
    m_linkedView = getDBView();
    traverse(*link.getInstanceInfo()->getSymbolGRep(nullptr));
  }
  using RayIntersector::getGTavLinkNesting;
  int m_nesting = 0;
  DBView const* m_linkedView = nullptr;
};

TEST_F(Scene, LinkedModelsHaveAViewOfTheirOwn) {
  Owner<GTavLink> const link(
      new GTavLink(new SampleInstanceInfo(m_cube.get(), makeTranslation({4, 0, 0}), &m_linkedView)));
  LinkedModelIntersector last(&m_view, m_options);
  RayIntersectorResults results;
  last.outputResults(&results);
  // The link is walked directly and isn't below m_root. Inside it the nesting is 1 and the view is
  // that of the link; afterwards both are back to the outer values. The transform applies too: the
  // cube ends at 4 + 1 = 5.
  last.directTraverse(*link);
  EXPECT_EQ(last.m_nesting, 1);
  EXPECT_EQ(last.m_linkedView, &m_linkedView);
  EXPECT_EQ(last.getGTavLinkNesting(), 0);
  EXPECT_EQ(last.getDBView(), &m_view);
  EXPECT_NEAR(results.param(), 5, 1e-9);
}

// As a host links a model: with its nodes below the link.
struct LinkWithNodes : GTavLink {
  using GTavLink::GTavLink;
  // The symbol is offered as the only sub node, so intersectors that don't override
  // traverseGTavLink() get into the model as well.
  int numSubNodes() const override { return 1; }
  GNode* getSubNode(int) override { return getInstanceInfo()->getSymbolGRep(nullptr); }
  GNode const* getSubNode(int) const override { return getInstanceInfo()->getSymbolGRep(nullptr); }
};

TEST_F(Scene, RaysGoThroughLinkedModels) {
  addInstance<LinkWithNodes>(makeTranslation({4, 0, 0}));
  Hit const hit = findFirst();
  EXPECT_NEAR(hit.param, 4, 1e-9);
  EXPECT_TRUE(vecAlmostEqual(hit.trf.t, XYZ(4, 0, 0)));
  RayIntersectorResults results;
  EXPECT_TRUE(findLast(&results));
  EXPECT_NEAR(results.param(), 5, 1e-9);
}

TEST_F(Scene, AWalkWithoutOutputsHitsNothing) {
  addInstance(makeTranslation({10, 0, 0}));
  // Starts with a real face to show that the walk resets it, even though there is no place for the
  // parameter and the cube is in the way.
  Face const* face = getFace(*m_cube, 0);
  FirstRayIntersector first(&m_ray, GFilterTestData(), nullptr, nullptr, &m_view, false, nullptr, 0, &face,
                            /*param=*/nullptr);
  first.traverse(m_root);
  EXPECT_EQ(face, nullptr);
}

}
