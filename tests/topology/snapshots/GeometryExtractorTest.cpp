// Bodies found in trees of nodes.
#include "pictor/nodes/SampleSymbol.h"
#include "topology/snapshots/GeometryExtractor.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/ParseForGeometry.h"
#include "pictor/nodes/GInstance.h"
#include "pictor/nodes/GRep.h"
#include "topology/SampleSolids.h"

namespace {

// Of another module.
struct ForeignBody : GBRep {
  void unsetGeometryTag() override {}
  int allEdgeCount() const override { return 0; }
  Err findExtremaInDirection(double const*, double*, double const*) const override { return ERR_FAILURE; }
  GBRep* copyAllWithoutGeomGenerator() const override { return nullptr; }
  GNode* getEdgeForIdx_DO_NOT_USE(int) const override { return nullptr; }
};

template <class T>
T* attach(GGroup& parent, T* node) {
  parent.attachSubNode(node);
  return node;
}

// The first box hangs directly under the root, the foreign body and the second box in a group. The
// order of the fields matters, as a node is attached to a parent that must have been made before
// it.
struct GeometryExtractorTest : testing::Test {
  GRep root, symbol;
  Geometry* const first = attach(root, makeBox().release());
  GGroup* const group = attach(root, new GGroup);
  GBRep* const foreign = attach(*group, new ForeignBody);
  Geometry* const second = attach(*group, makeBox().release());
  GeometryExtractor const extractor{/*walkTree=*/true};
  Arr<Geometry const*> geoms;

  void addInstance(XYZ const& shift) { attach(root, new GInstance(new SampleSymbol(&symbol, shift))); }
  std::vector<Geometry const*> getFound() const { return {geoms.begin(), geoms.end()}; }
};

TEST_F(GeometryExtractorTest, BodiesOfTheModuleAreFoundInTheTree) {
  DbgReportCapture const reports;
  EXPECT_EQ(extractor.extractAllGeometries(root, &geoms), ERR_SUCCESS);
  EXPECT_EQ(getFound(), (std::vector<Geometry const*>{first, second}));
  // The foreign body is a GBRep but no Geometry: it is reported and passed over, and the search
  // still succeeds.
  EXPECT_EQ(reports.count("Not a geometry but a brep?"), 1);

  // geoms still holds both boxes here, so the call has to replace the list, not add to it.
  EXPECT_EQ(GeometryExtractor(/*walkTree=*/false).extractAllGeometries(root, &geoms), ERR_SUCCESS);
  EXPECT_EQ(getFound(), std::vector<Geometry const*>{first});
  EXPECT_EQ(extractor.extractAllGeometries(std::as_const(root), nullptr), ERR_BAD_ARGUMENTS);
}

// An empty body under a shifted instance is handed out as it is, but once the symbol holds a box
// with faces, the whole search fails.
TEST_F(GeometryExtractorTest, OnlyEmptyBodiesMayHaveBeenMoved) {
  auto* const moved = attach(symbol, new Geometry(TessEpsCntrl()));
  addInstance({1, 0, 0});
  EXPECT_EQ(extractor.extractAllGeometries(root, &geoms), ERR_SUCCESS);
  EXPECT_EQ(getFound(), (std::vector<Geometry const*>{first, second, moved}));

  attach(symbol, makeBox().release());
  EXPECT_EQ(extractor.extractAllGeometries(root, &geoms), ERR_FAILURE);
}

// The symbol's box is not counted, even though its instance shifts nothing. A group with a tag of
// its own closes off what it holds, and then only the first box remains.
TEST_F(GeometryExtractorTest, LocalBodiesAreThoseOfTheRootItself) {
  attach(symbol, makeBox().release());
  addInstance({0, 0, 0});
  Arr<GBRep const*> breps;
  parseForLocalGeometry(&root, &breps, /*view=*/nullptr);
  EXPECT_EQ(breps.size(), 2);
  group->setTag(5);
  breps.clear();
  parseForLocalGeometry(&root, &breps, /*view=*/nullptr);
  ASSERT_EQ(breps.size(), 1);
  EXPECT_EQ(breps[0], first);
}

}
