/*
 * Tests writing nodes to debug files and loading them again, and the flat groups of curves in
 * which the edges of a geometry can be stored. The writer adds an ending for the kind of node to
 * the given path, so a loader needs the full name. The last test feeds damaged files to the loader
 * and uses whatever it accepts.
 */
#include "gnodeutil/DbgGeometryObjectFileOperator.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "DamagedBodies.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPolyMesh.h"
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

  // Without the ending there is no such file. The box from the load before is dropped as well.
  EXPECT_EQ(Operator::loadGNodeFromFile(path, loaded), ERR_NONE_FOUND);
  EXPECT_FALSE(loaded);
  EXPECT_EQ(Operator::writeGNodeIntoFile(path + "/missing/a", makeBox().get()), ERR_FAILURE);
  // A single point is no kind of node that can be written. Neither failed write moves the counter.
  EXPECT_EQ(Operator::writeGNodeIntoFile(path, Owner<GPoint>(new GPoint).get()), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Operator::getWriteCounter(), counter + 1);

  // An empty file exists, so the error is another one than for a missing file.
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
  // The group lists the edges in reverse: its first curve has the tag of the last edge.
  EXPECT_EQ(curves->getSubNode(0)->getTag(), edges.back()->getTag());

  curves->getSubNode(1)->setGStyleId(ElementId(5));
  curves->attachSubNode(new GPoint(1, 2, 3));
  EXPECT_TRUE(Operator::isFlatGroupWithCurvesPointsAndPolyLinesOnly(curves.get()));
  ASSERT_EQ(Operator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(curves.get(), copy), ERR_SUCCESS);
  ASSERT_EQ(copy->numSubNodes(), 13);
  EXPECT_EQ(copy->getSubNode(1)->getGStyleId(), 5);
  EXPECT_EQ(copy->getSubNode(0)->getTag(), edges.back()->getTag());

  // A group within the group makes it no longer flat. The failed copy leaves an empty group in
  // place of the 13 nodes from before.
  curves->attachSubNode(new GGroup);
  EXPECT_EQ(Operator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(curves.get(), copy), ERR_FAILURE);
  EXPECT_EQ(copy->numSubNodes(), 0);
}

// A file that can't be opened gives an empty vector.
std::vector<uint8_t> readFile(AString const& path) {
  std::ifstream file(path.str(), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST(DbgGeometryObjectFileOperatorTest, DamagedFilesAreRefusedOrJudged) {
  AString const path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "a");
  Owner<Geometry> const box = makeBox();
  Owner<GGroup> curves;
  ASSERT_EQ(Operator::collectGeometryEdgesAsGroupOfCurves(box.get(), curves), ERR_SUCCESS);
  ASSERT_EQ(Operator::writeGNodeIntoFile(path, box.get()), ERR_SUCCESS);
  // The same path serves for all three nodes, since their endings differ.
  ASSERT_EQ(Operator::writeGNodeIntoFile(path, curves.get()), ERR_SUCCESS);
  GPolyMesh triangle;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0)})
    triangle.getFacetedTopologyForWrite()->addPoint(pnt);
  int const corners[] = {0, 1, 2};
  triangle.getFacetedTopologyForWrite()->addFacet(corners);
  ASSERT_EQ(Operator::writeGNodeIntoFile(path, &triangle), ERR_SUCCESS);
  for (AString const& name : {path + ".dbgGeom", path + ".dbgGGroup", path + ".dbgMesh"}) {
    std::vector<uint8_t> const stored = readFile(name);
    // One damager serves all rounds for a file, while each round starts again from the stored
    // bytes, so damage doesn't add up.
    InputDamager damage;
    for (int i = getNumDamagedInputs(); i > 0; --i) {
      std::vector<uint8_t> const bytes = damageStored(stored, damage);
      // The stream is a temporary and closes at the end of this statement, so the bytes are
      // written out before the load.
      std::ofstream(name.str(), std::ios::binary).write(reinterpret_cast<char const*>(bytes.data()), bytes.size());
      DbgReportCapture const reports;
      Owner<GNode> loaded;
      // An error is a proper answer to damaged bytes. Whatever loads without one must withstand
      // being used, each kind of node in its own way.
      if (Operator::loadGNodeFromFile(name, loaded)) continue;
      if (auto const* const geom = dynamic_cast<Geometry const*>(loaded.get())) useBody(*geom);
      if (auto const* const group = dynamic_cast<GGroup const*>(loaded.get()))
        (void)Operator::copyCurvesPointsAndPolyLinesOnlyFlatGGroup(group, curves);
      if (auto* const mesh = dynamic_cast<GPolyMesh*>(loaded.get())) mesh->getFacetedTopologyForWrite()->compact();
    }
    FileUtil::deleteFile(name);
  }
}

}
