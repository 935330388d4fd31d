#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SurfaceQuilt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/geometry/Geometry.h"

namespace {

template <class Node>
double getTotalLength(OwnerArr<Node> const& nodes) {
  double length = 0;
  for (int i = 0; i < nodes.size(); ++i)
    if (auto const* const curve = dynamic_cast<GCurve const*>(nodes[i])) length += curve->approxLength();
  return length;
}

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
    DbgReportCapture const reports;
    Geometry geometry{TessEpsCntrl()};
    OwnerArr<GNode> nodes;
    EXPECT_EQ(patch.generateDebugGraphicsForFaces(&seed, box, 3, &geometry, &nodes), ERR_SUCCESS);
    EXPECT_EQ(nodes.size(), test.numNodes);
    EXPECT_EQ(geometry.m_faces.size(), test.numFaces);
    EXPECT_EQ(reports.count(test.warning), *test.warning ? 1 : 0);
  }
}

// Three columns and four rows over the x-y plane, with dividers -1, 0, 1, 2 and -1, 0, 0.5, 1, 2.
Owner<SurfaceQuilt> makeFlatQuilt() {
  GLine const front(XYZ(), XYZ(1, 0, 0)), back(XYZ(0, 1, 0), XYZ(1, 1, 0));
  RuledSurf seed(&front, &back);
  seed.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  Owner<SurfaceQuilt> quilt(new SurfaceQuilt(&seed));
  EXPECT_EQ(quilt->quiltForEnvelope(Envelope(UV(-1, -1), UV(2, 2)), 0.5, 0.5, true, nullptr, false, false),
            ERR_SUCCESS);
  return quilt;
}

TEST(SurfaceQuiltDebugGraphicsTest, FacesCoverTheRequest) {
  Geometry geometry{TessEpsCntrl()};
  OwnerArr<GNode> nodes;
  EXPECT_EQ(makeFlatQuilt()->generateDebugGraphicsForFaces(&geometry, &nodes), ERR_SUCCESS);
  EXPECT_EQ(geometry.m_faces.size(), 12);
  EXPECT_EQ(nodes.size(), 48);
  EXPECT_NEAR(getTotalLength(nodes), 42, 1e-6);
}

}
