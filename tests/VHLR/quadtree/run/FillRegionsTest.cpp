/*
 * Checks which parts of filled faces and which texts stay visible behind other sheets. A
 * SheetScene builds holders by hand, with instance, face and outline edges, and passes them to
 * computeFillRegions(). The outcome is read back from the flags, the areas of the faces left in
 * the holders, or the remaining filling lines.
 */
#include "VHLR/quadtree/run/FillRegions.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/faces/FaceFillings.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "topology/SampleSolids.h"

namespace {

// Representations of one sheet each.
struct SheetScene {
  SampleView m_view;
  OwnerArr<GRep> m_reps;
  OwnerArr<Geometry> m_sheets;
  OwnerArr<HolderVHLR> m_owners;
  // The same holders as in m_owners, as plain pointers, because computeFillRegions() and
  // isFaceRegionVisible() take them in this form.
  Arr<HolderVHLR*> m_holders;

  explicit SheetScene(bool perspective = false) : m_view(perspective) {}

  HolderVHLR& addSheet(std::vector<std::vector<UV>> const& polygons, double z, bool isFilled) {
    int const i = m_reps.size();
    m_reps.append(new GRep);
    m_sheets.append(makeSheet(polygons));
    Face* const face = getFace(*m_sheets[i], 0);
    // Asking for write access is what gives the face a filling; sheets that only cover others go
    // without.
    if (isFilled) face->getFillingForWrite()->setFlags(0);
    auto* const holder = new HolderVHLR(m_reps[i], SiftModelDefault, &m_view.getRecord());
    m_owners.append(holder);
    m_holders.append(holder);
    Trf trf;
    trf.t[2] = z;
    holder->m_instances.append(makeSampleInstance(m_view, *m_reps[i], SiftModelDefault, trf));
    GInstanceVHLR* const record = holder->m_instances[0];
    holder->m_faces.append(createFaceFaceVHLR(record, record, face, m_sheets[i]));
    for (int k = 0; k < m_sheets[i]->getEdgeList().size(); ++k) {
      holder->m_lines.append(
          createEdgeVHLR(record, record, holder->m_faces[0], m_sheets[i]->getEdgeList()[k], m_sheets[i]));
      // The edges of a flat sheet are its outline, and no earlier step has marked them as such
      // here.
      holder->m_lines[k]->setFlag(LineVHLR::OUTLINE);
    }
    // Has to come after the instance, the face and the lines are in place, since run() joins these
    // boxes into the box of the scene.
    computeHolderBox(*holder);
    return *holder;
  }

  void run() {
    Outline box;
    for (HolderVHLR const* holder : m_holders) box.add(holder->m_box);
    computeFillRegions(m_holders, /*scale=*/1, box, m_view.getRecord().isPerspective(), /*progress=*/nullptr);
  }

  // Areas of the filled faces that are seen, from the smallest.
  std::vector<double> getSeenAreas() {
    run();
    std::vector<double> areas;
    for (HolderVHLR const* holder : m_holders) {
      for (int i = 0; i < holder->m_faces.size(); ++i) {
        // The cast holds only while the holders contain nothing but sheet faces. The test with
        // texts therefore calls run() and reads the flags itself.
        auto const& face = static_cast<FaceFaceVHLR const&>(*holder->m_faces[i]);
        // A fill is visible exactly when the face is filled and not DONE.
        EXPECT_NE(face.hasFlag(FaceVHLR::FILL_VISIBLE),
                  face.hasFlag(FaceVHLR::DONE) || !face.hasFlag(FaceVHLR::FILLED));
        if (face.hasFlag(FaceVHLR::FILL_VISIBLE)) areas.push_back(face.m_face->computeArea(/*allowNegative=*/true));
      }
    }
    // Sorted so that the order in which pieces are appended doesn't matter.
    std::sort(areas.begin(), areas.end());
    return areas;
  }
};

}

TEST(FillRegions, fillingsShowWhereNothingCoversThem) {
  std::vector<UV> const sheet = makeRectangle({0, 0}, {4, 4});
  struct {
    char const* m_name;
    std::vector<std::vector<UV>> m_filled;
    std::vector<UV> m_cover;
    double m_coverZ;
    // What is left of the 4 x 4 sheet. The strip covers 4 x 1 in the middle and leaves two pieces
    // of 4 x 1.5, thus 6 and 6; the corner covers 1 x 1 of 16 and leaves 15. The cover over the
    // hole takes nothing from 16 - 4 = 12.
    std::vector<double> m_areas;
  } const cases[] = {
      {"in the middle", {sheet}, makeRectangle({1, 1}, {3, 3}), 5, {12}},
      {"strip", {sheet}, makeRectangle({-1, 1.5}, {5, 2.5}), 5, {6, 6}},
      {"strip behind", {sheet}, makeRectangle({-1, 1.5}, {5, 2.5}), -5, {16}},
      {"corner", {sheet}, makeRectangle({3, 3}, {6, 6}), 5, {15}},
      {"all", {sheet}, makeRectangle({-1, -1}, {5, 5}), 5, {}},
      {"beside", {sheet}, makeRectangle({5, 0}, {6, 1}), 5, {16}},
      {"one of two contours", {sheet, makeRectangle({6, 0}, {7, 1})}, makeRectangle({5, -1}, {8, 2}), 5, {16}},
      {"over a hole", {sheet, makeHole({1, 1}, {3, 3})}, makeRectangle({1.5, 1.5}, {2.5, 2.5}), 5, {12}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.m_name);
    SheetScene scene;
    scene.addSheet(c.m_filled, 0, /*isFilled=*/true);
    scene.addSheet({c.m_cover}, c.m_coverZ, /*isFilled=*/false);
    std::vector<double> const areas = scene.getSeenAreas();
    ASSERT_EQ(areas.size(), c.m_areas.size());
    for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], c.m_areas[i], 1e-9);
  }
}

TEST(FillRegions, coversOfAPerspectiveViewAreLarger) {
  SheetScene scene(/*perspective=*/true);
  scene.addSheet({makeRectangle({-2, -2}, {2, 2})}, -2000, /*isFilled=*/true);
  // At half the depth the unit square covers 2 x 2 in the plane of the large one, which leaves 16
  // - 4 = 12. Without the scaling it would be 15.
  scene.addSheet({makeRectangle({-0.5, -0.5}, {0.5, 0.5})}, -1000, /*isFilled=*/false);
  std::vector<double> const areas = scene.getSeenAreas();
  ASSERT_EQ(areas.size(), 1u);
  EXPECT_NEAR(areas[0], 12, 1e-6);
}

// Its outlines don't tell what is seen of a face through which something runs.
TEST(FillRegions, fillingsOfCrossedFacesAreHiddenLineByLine) {
  SheetScene scene;
  FillPattern pattern;
  pattern.m_grids.append(FillGrid{0, {0, 0.5}, 1, 0, {}});  // four lines along x
  HolderVHLR& holder = scene.addSheet({makeRectangle({0, 0}, {4, 4})}, 0, /*isFilled=*/true);
  auto& face = static_cast<FaceFaceVHLR&>(*holder.m_faces[0]);
  ASSERT_EQ(face.m_face->getFillingForWrite()->placeFaceHatching(XYZ(), XYZ(1, 0, 0), 1, false, &pattern, ElementId(3),
                                                                 0, false),
            ERR_SUCCESS);
  // Set before the run, as it decides that the filling is cut line by line instead of by regions.
  face.setFlag(FaceVHLR::FILL_CROSSED);
  scene.addSheet({makeRectangle({1, 1}, {3, 5})}, 5, /*isFilled=*/false);
  // The face no longer counts as a visible fill; what is seen of it is now in the filling lines of
  // its work geometry.
  EXPECT_TRUE(scene.getSeenAreas().empty());

  Geometry const* const work = getWorkGeometry(*face.m_instance, face, face.m_geom);
  ASSERT_EQ(work->m_faces.size(), 1);
  double length = 0;
  for (GFillingLine const& line : getFace(*work, 0)->getFilling()->getFillingLines())
    length += vecDist2d(line.a, line.b);
  // The lines lie at y = 0.5, 1.5, 2.5 and 3.5. The cover starts at y = 1, so the first keeps its
  // length of 4 and the other three lose the stretch from x = 1 to 3, keeping 2 each.
  EXPECT_NEAR(length, 4 + 3 * 2, 1e-9);
}

TEST(FillRegions, textsAreSeenOrHiddenWhole) {
  for (bool const perspective : {false, true}) {
    SheetScene scene(perspective);
    HolderVHLR& holder = scene.addSheet({makeRectangle({0, 0}, {4, 4})}, -2000, /*isFilled=*/false);
    scene.addSheet({makeRectangle({-1, -1}, {1, 1})}, -1000, /*isFilled=*/false);
    GText texts[2];
    for (int i : {0, 1}) {
      // The texts stand at (0, 0), under the cover that reaches to 1, and at (3, 3), beside it.
      texts[i].setCoord(XYZ(3 * i, 3 * i, 0));
      holder.m_faces.append(createTextFaceVHLR(holder.m_instances[0], &texts[i]));
    }
    scene.run();
    // Face 0 is the sheet, so the texts are 1 and 2. In perspective even the covered text is not
    // DONE.
    EXPECT_EQ(holder.m_faces[1]->hasFlag(FaceVHLR::DONE), !perspective);
    EXPECT_FALSE(holder.m_faces[2]->hasFlag(FaceVHLR::DONE));
  }
}

TEST(FillRegions, regionsAreSeenWhereAPointInsideIs) {
  SheetScene scene;
  HolderVHLR const& holder = scene.addSheet({makeRectangle({0, 0}, {4, 4})}, 0, /*isFilled=*/true);
  // The holders are looked up at each call, so the sheet added later counts in the last check. No
  // run() is needed before.
  auto const isVisible = [&](double size) {
    return isFaceRegionVisible(*holder.m_faces[0], Outline(XYZ(), XYZ(size, size, 0)), scene.m_holders,
                               /*perspective=*/false);
  };
  EXPECT_TRUE(isVisible(4));
  EXPECT_FALSE(isVisible(0.1));  // outside the scene
  scene.addSheet({makeRectangle({0, 0}, {4, 4})}, 5, /*isFilled=*/false);
  EXPECT_FALSE(isVisible(4));
}
