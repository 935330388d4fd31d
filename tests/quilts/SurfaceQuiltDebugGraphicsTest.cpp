/*
 * Checks the graphics that patches and whole quilts draw for debugging. The tests run tables of
 * cases and compare the number of nodes, and mostly the summed curve length, with what the layout
 * of the quilt demands. Most of them use the quilt of the unit square, which has three columns of
 * width 1 and four rows of height 1, 0.5, 0.5 and 1. Counts show where lines are cut at patch
 * borders, and lengths show that no part is lost or drawn twice.
 */
#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/QuiltDebugModes.h"
#include "quilts/SampleQuilt.h"
#include "topology/geometry/Geometry.h"

namespace {

// Nodes that are no curves add nothing to the length, though they still count in the size of the
// array. As a template it takes both arrays of nodes and arrays of curves.
template <class Node>
double getTotalLength(OwnerArr<Node> const& nodes) {
  double length = 0;
  for (int i = 0; i < nodes.size(); ++i)
    if (auto const* const curve = dynamic_cast<GCurve const*>(nodes[i])) length += curve->approxLength();
  return length;
}

// A patch with a surface yields one face and four nodes, whether it uses the seed passed to the
// call or a surface of its own. The singular and the reset patches yield no face, and two of them
// a warning, yet the call succeeds for them too.
TEST(SurfaceQuiltDebugGraphicsTest, PatchesShowTheirFaces) {
  Plane const seed, own;
  struct {
    void (*set)(QuiltPatch&, Plane const&);
    int numNodes, numFaces;
    char const* warning;
  } const cases[] = {
      {[](QuiltPatch& p, Plane const&) { p.setAsSeed(); }, 4, 1, ""},
      {[](QuiltPatch& p, Plane const& s) { p.setAsConstructed(&s, nullptr, -2, 1, 0, 0, true); }, 4, 1, ""},
      {[](QuiltPatch& p, Plane const&) { p.setAsPointSingularity(0, XYZ()); }, 0, 0, ""},
      {[](QuiltPatch& p, Plane const&) { p.setAsPointWithBeltOnly(XYZ(), XYZ(1, 0, 0), 0, 0, 0, 0, 1); }, 1, 0, ""},
      {[](QuiltPatch& p, Plane const&) { p.setAsNonPointSingularity(); }, 0, 0, "Quilt patch of unknown type"},
      {[](QuiltPatch& p, Plane const&) { p.reset(); }, 0, 0, "has not been set properly"},
  };
  double const box[2][2] = {{0, 0}, {1, 1}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    QuiltPatch patch;
    test.set(patch, own);
    // The capture starts after the patch has been set up, so only reports from the drawing are
    // counted.
    DbgReportCapture const reports;
    Geometry geometry{TessEpsCntrl()};
    OwnerArr<GNode> nodes;
    EXPECT_EQ(patch.generateDebugGraphicsForFaces(&seed, box, 3, &geometry, &nodes), ERR_SUCCESS);
    EXPECT_EQ(nodes.size(), test.numNodes);
    EXPECT_EQ(geometry.m_faces.size(), test.numFaces);
    EXPECT_EQ(reports.count(test.warning), *test.warning ? 1 : 0);
  }
}

// The 3 * 4 patches give 12 faces with 4 border lines each, hence 48 nodes. Inner borders are
// drawn once from either side: 2 * (4 rows * 3 + 3 columns * 3) = 42.
TEST(SurfaceQuiltDebugGraphicsTest, FacesCoverTheRequest) {
  Geometry geometry{TessEpsCntrl()};
  OwnerArr<GNode> nodes;
  EXPECT_EQ(SampleQuilt::quiltUnitSquare()->generateDebugGraphicsForFaces(&geometry, &nodes), ERR_SUCCESS);
  EXPECT_EQ(geometry.m_faces.size(), 12);
  EXPECT_EQ(nodes.size(), 48);
  EXPECT_NEAR(getTotalLength(nodes), 42, 1e-6);
}

// A grid line is given by a, b and c in a * u + b * v + c = 0, so (0, 1, -0.6) is v = 0.6 and
// crosses three columns. A final true leaves out the two base patches: their perimeters of 3 each
// take 8 nodes and a length of 6 off the boundaries. A line off the quilt succeeds with nothing
// drawn, but a = b = 0 is no line and is refused.
TEST(SurfaceQuiltDebugGraphicsTest, LinesAreDrawnPatchByPatch) {
  struct {
    Err (*draw)(SurfaceQuilt const&, OwnerArr<GNode>&);
    int numNodes;
    double length;
    Err err = ERR_SUCCESS;
  } const cases[] = {
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForPatchBoundaries(&n, false); },
       48, 42},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForPatchBoundaries(&n, true); },
       40, 36},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 0, 1, -0.6, false); },
       3, 3},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 2, 0, -1, true); }, 2,
       2},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 0, 1, -9, false); }, 0,
       0},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 1, -1, 0, false); }, 4,
       3 * std::sqrt(2)},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 1, 1, -1, true); }, 2,
       2 * std::sqrt(2)},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) { return q.generateDebugGraphicsForGrid(&n, 0, 0, 1, false); }, 0,
       0, ERR_BAD_ARGUMENTS},
      {[](SurfaceQuilt const& q, OwnerArr<GNode>& n) {
         // The request is cut down to the quilt, leaving u from -1 to 0.5 and v from 0.2 to 2. Two
         // lines of length 1.5 cross two columns each and two of length 1.8 cross three rows each:
         // 4 + 6 = 10 pieces.
         return q.generateGlobeLikeDebugGraphics(Envelope(UV(-9, 0.2), UV(0.5, 9)), 2, &n);
       },
       10, 2 * 1.5 + 2 * 1.8},
  };
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<GNode> nodes;
    EXPECT_EQ(test.draw(*quilt, nodes), test.err);
    EXPECT_EQ(nodes.size(), test.numNodes);
    EXPECT_NEAR(getTotalLength(nodes), test.length, 1e-6);
  }

  // The lines alone would be 2 * 3 + 2 * 4 = 14 pieces here; in this mode the nodes come to 28.
  DebugModes::DividedSurface_SurfaceQuilt_ShowAsLabeledGrid.set(true);
  OwnerArr<GNode> nodes;
  EXPECT_EQ(quilt->generateGlobeLikeDebugGraphics(Envelope(UV(-1, -1), UV(2, 2)), 2, &nodes), ERR_SUCCESS);
  // The mode is shared by the whole process, so it has to be switched off again before other tests
  // draw.
  DebugModes::DividedSurface_SurfaceQuilt_ShowAsLabeledGrid.set(false);
  EXPECT_EQ(nodes.size(), 28);
}

// The parameter varIdx runs from t0 to t1 while the other one stays at value. The belt is cut at
// the dividers: from -0.5 to 1 it crosses the divider 0 and gives two curves. A value on the rim,
// 2, is still accepted; 2.1 and an empty range are not.
TEST(SurfaceQuiltDebugGraphicsTest, BeltsStayWithinTheirRange) {
  struct {
    int varIdx;
    double t0, t1, value;
    Err err;
    int numCurves;
  } const cases[] = {{0, 0.2, 0.8, 0.3, ERR_SUCCESS, 1},
                     {0, -0.5, 1, 0.3, ERR_SUCCESS, 2},
                     {1, -1, 2, 2, ERR_SUCCESS, 4},
                     {1, -1, 2, 2.1, ERR_BAD_ARGUMENTS, 0},
                     {0, 1, 1, 0.5, ERR_BAD_ARGUMENTS, 0}};
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<GCurve> curves;
    EXPECT_EQ(quilt->generateDebugGraphicsForBelt(&curves, test.varIdx, test.t0, test.t1, test.value), test.err);
    EXPECT_EQ(curves.size(), test.numCurves);
    EXPECT_NEAR(getTotalLength(curves), test.err ? 0 : test.t1 - test.t0, 1e-6);
  }
}

}
