#include "gnodeutil/DbgGeometryObjectFileOperator.h"

#include <gtest/gtest.h>

#include "basalt/system/FileNames.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

using Operator = DbgGeometryObjectFileOperator;

TEST(DbgGeometryObjectFileOperatorTest, NodesAreWrittenAndLoaded) {
  AString const path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "a");
  int const counter = Operator::getWriteCounter();
  ASSERT_EQ(Operator::writeGNodeIntoFile(path, makeBox().get()), ERR_SUCCESS);
  EXPECT_EQ(Operator::getWriteCounter(), counter + 1);

  Owner<GNode> loaded;
  ASSERT_EQ(Operator::loadGNodeFromFile(path + ".dbgGeom", loaded), ERR_SUCCESS);
  auto const* const box = dynamic_cast<Geometry const*>(loaded.get());
  ASSERT_TRUE(box);
  Arr<Edge const*> edges;
  box->getAllEdges(&edges);
  EXPECT_EQ(edges.size(), 12);
  EXPECT_EQ(box->m_faces.size(), 6);

  EXPECT_EQ(Operator::loadGNodeFromFile(path, loaded), ERR_NONE_FOUND);
  EXPECT_FALSE(loaded);
  EXPECT_EQ(Operator::writeGNodeIntoFile(path + "/missing/a", makeBox().get()), ERR_FAILURE);
  EXPECT_EQ(Operator::writeGNodeIntoFile(path, Owner<GPoint>(new GPoint).get()), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Operator::getWriteCounter(), counter + 1);

  AFile file;
  ASSERT_EQ(file.open(path, AFile::CREATE), ERR_SUCCESS);
  ASSERT_EQ(file.close(), ERR_SUCCESS);
  EXPECT_EQ(Operator::loadGNodeFromFile(path, loaded), ERR_FAILURE);  // nothing in it
}

TEST(DbgGeometryObjectFileOperatorTest, EdgesBecomeAFlatGroup) {
  Owner<Geometry> const box = makeBox();
  Owner<GGroup> curves, copy;
  ASSERT_EQ(Operator::collectGeometryEdgesAsGroupOfCurves(box.get(), curves), ERR_SUCCESS);
  ASSERT_EQ(curves->numSubNodes(), 12);
  Arr<Edge*> edges;
  box->getAllEdges(&edges);
  EXPECT_EQ(curves->getSubNode(0)->getTag(), edges.back()->getTag());

  curves->getSubNode(1)->setGStyleId(ElementId(5));
  curves->attachSubNode(new GPoint(1, 2, 3));
  EXPECT_TRUE(Operator::isFlatGroupWithCurvesPointsAndPolyLinesOnly(curves.get()));
  ASSERT_EQ(Operator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(curves.get(), copy), ERR_SUCCESS);
  ASSERT_EQ(copy->numSubNodes(), 13);
  EXPECT_EQ(copy->getSubNode(1)->getGStyleId(), 5);
  EXPECT_EQ(copy->getSubNode(0)->getTag(), edges.back()->getTag());

  curves->attachSubNode(new GGroup);
  EXPECT_EQ(Operator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(curves.get(), copy), ERR_FAILURE);
  EXPECT_EQ(copy->numSubNodes(), 0);
}

}
