/*
 * Feeds nodes of several kinds to a line creator and checks the segments that end up in a quad
 * tree. The fixture's create builds a fresh flat tree, lets the creator walk the node, then
 * collects the tree's objects and sorts them by x. The tests look at how many lines came out,
 * where they lie or how long they are together. The lines belong to the fixture's tree, so a
 * result holds only until the next create.
 */
#include "VHLR/quadtree/GQuadTreeLineCreator.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/SampleBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GArray.h"
#include "pictor/nodes/GCurveDisplayOffset.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/GRep.h"
#include "pictor/nodes/SampleSymbol.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

class GQuadTreeLineCreatorTest : public testing::Test {
 protected:
  GRep m_owner;

  // What the node gives, in the order of their starts.
  std::vector<GQuadTreeLine*> create(GNode const& node) {
    XYZ const dir(0, 0, 1);
    // The view runs along z, the direction the filter conditions and the silhouettes below are
    // judged by.
    GFilterTestData const filterData(ViewTypePlain, /*detailLevel=*/2, dir, XYZ(), nullptr, nullptr);
    double const box[2][3] = {{-100, -100, -100}, {100, 100, 100}};
    m_tree = std::make_unique<GQuadTree>(box, 8, 12, 16, /*dim=*/2, 1e-9, /*square=*/true, -1);
    GQuadTreeLineCreator(m_tree.get(), /*view=*/nullptr, &filterData, &m_owner).traverse(node);
    GFastArray found;
    m_tree->collect(found);
    std::vector<GQuadTreeLine*> lines;
    // The cast relies on the creator being the only one to fill this tree, and on its adding
    // nothing but lines.
    for (int i = 0; i < found.size(); ++i) lines.push_back(static_cast<GQuadTreeLine*>(found[i]));
    // Lines that start at the same x come in no fixed order, so tests that have such lines use
    // only counts and sums.
    std::sort(lines.begin(), lines.end(),
              [](auto const* a, auto const* b) { return a->getStart()[0] < b->getStart()[0]; });
    return lines;
  }

 private:
  std::unique_ptr<GQuadTree> m_tree;
};

// The points lie one unit apart on the x axis, so segment i starts at x = i, and a single point
// gives no segment.
GPolyLine* makePolyline(int numPnts) {
  Arr<double[3]> pnts;
  for (int i = 0; i < numPnts; ++i) pnts.append(XYZ(i, 0, 0));
  auto* const polyline = new GPolyLine;
  polyline->setCoord(pnts);
  return polyline;
}

TEST_F(GQuadTreeLineCreatorTest, SegmentsKnowTheirPlaceAndOwner) {
  GGroup group;
  group.attachSubNode(makePolyline(4));
  group.attachSubNode(makePolyline(1));
  std::vector<GQuadTreeLine*> const lines = create(group);
  ASSERT_EQ(lines.size(), 3u);
  for (int i = 0; i < 3; ++i) {
    // Places count from 1, and the largest is the number of points, not of segments: 4 points give
    // places 1 to 3 of 4.
    EXPECT_EQ(lines[i]->getPos(), i + 1);
    EXPECT_EQ(lines[i]->getPosMax(), 4);
    EXPECT_EQ(lines[i]->getObject(), &m_owner);
    EXPECT_EQ(XYZ(lines[i]->getEnd()), XYZ(i + 1, 0, 0));
  }
}

// Nested shifts add up, 20 + 10 = 30 for the inner line. The instance without a rep gives nothing,
// and the line after the instances must stay at x = 1, so a shift has to be undone once its
// instance is done.
TEST_F(GQuadTreeLineCreatorTest, InstancesMoveOnlyWhatIsInThem) {
  GRep inner, outer;
  inner.attachSubNode(new GLine(XYZ(0, 0, 0), XYZ(0, 1, 0)));
  outer.attachSubNode(new GInstance(new SampleSymbol(&inner, XYZ(10, 0, 0))));
  GGroup group;
  group.attachSubNode(new GInstance(new SampleSymbol(&outer, XYZ(20, 0, 0))));
  group.attachSubNode(new GInstance(new SampleSymbol(nullptr, XYZ(5, 0, 0))));
  group.attachSubNode(new GLine(XYZ(1, 0, 0), XYZ(1, 1, 0)));
  std::vector<GQuadTreeLine*> const lines = create(group);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0]->getStart()[0], 1);
  EXPECT_EQ(lines[1]->getStart()[0], 30);
}

// Its outline is that seen along z of the tree, beside the seams.
TEST_F(GQuadTreeLineCreatorTest, SymbolsMayLieFlat) {
  constexpr double RADIUS = 2, LENGTH = 7;
  GRep pipe;
  pipe.attachSubNode(makeCylinder(RADIUS, LENGTH).release());
  Trf flat;
  ASSERT_EQ(flat.setToRotation(HALF_PI, XYZ(0, 1, 0)), ERR_SUCCESS);
  double outline = 0;
  // Turned by a quarter about y, the axis runs along x and the outline lies at y = 2 and y = -2.
  // Keeping only lines of constant y there drops the end circles. Lengths are added up because a
  // side may come in several pieces.
  for (GQuadTreeLine const* line : create(GInstance(new SampleSymbolInfo(&pipe, ElementId(7), flat))))
    if (std::abs(std::abs(line->getStart()[1]) - RADIUS) < 1e-6 &&
        std::abs(line->getEnd()[1] - line->getStart()[1]) < 1e-6)
      outline += vecDist(line->getStart(), line->getEnd());
  EXPECT_NEAR(outline, 2 * LENGTH, 1e-6);
}

TEST_F(GQuadTreeLineCreatorTest, FiltersAndLinksHideTheirContents) {
  GGroup group;
  // The polylines differ in length so that the total tells which filter let its contents through:
  // 1 segment for the first, 9 for the second. With the one line of the offset curve the right sum
  // is 2.
  for (int comparison : {8, 0}) {  // along the view, across it
    auto* const filter = new GFilter;
    filter->addDirectionCondition(0, comparison, XYZ(0, 0, 1));
    filter->attachSubNode(makePolyline(comparison == 8 ? 2 : 10));
    group.attachSubNode(filter);
  }
  group.attachSubNode(new GTavLink);
  auto* const offset = new GCurveDisplayOffset;
  offset->m_curve.reset(new GLine(XYZ(3, 0, 0), XYZ(4, 0, 0)));
  group.attachSubNode(offset);
  EXPECT_EQ(create(group).size(), 2u);
}

TEST_F(GQuadTreeLineCreatorTest, BodiesGiveBoundariesAndSilhouettes) {
  Owner<Geometry> const box = makeBox({2, 3, 4});
  EXPECT_EQ(create(*box).size(), 24u);  // each edge for both faces
  EXPECT_EQ(create(*box->getEdgeList()[0]).size(), 1u);

  Face* const top = getFace(*box, 1);
  // A loop whose next is itself no longer runs round the face. Its 4 edges are dropped with one
  // report, while the other five faces still give 5 * 4 = 20.
  top->getFirstGLoop()->m_pNext = top->getFirstGLoop();
  DbgReportCapture const reports;
  EXPECT_EQ(create(*box).size(), 20u);
  EXPECT_EQ(reports.count("EdgeLoop with invalid topology"), 1);

  Owner<Geometry> const sphere = makeSphere();
  double equator = 0;
  for (GQuadTreeLine const* line : create(*sphere))
    if (std::abs(line->getStart()[2]) + std::abs(line->getEnd()[2]) < 1e-6)
      equator += vecDist(line->getStart(), line->getEnd());
  // Chords are shorter than the arc, hence the wide tolerance: 15 equal chords of a unit circle
  // add up to about 6.237 against 6.283, which still passes, and 14 would not.
  EXPECT_NEAR(equator, TWO_PI, 0.05);

  GPolyMesh mesh;
  FacetedTopology& topology = *mesh.getFacetedTopologyForWrite();
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(0, 1, 0)}) topology.addPoint(pnt);
  int const facets[2][3] = {{0, 1, 2}, {2, 3, 0}};
  for (auto const& facet : facets) topology.addFacet(facet);
  // Two triangles have 6 sides, but the diagonal they share is no boundary and is left out, which
  // leaves 4.
  EXPECT_EQ(create(mesh).size(), 4u);
}

}
