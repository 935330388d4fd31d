/*
 * Tests Face_computeBBoxOLD, which fills maps of boxes for the edges and loops of a face, widened
 * by a margin. A planted wrong box shows whether stored edges are reused or measured again.
 */
#include "faceops/queries/FaceComputeBBoxOLD.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

TEST(FaceComputeBBoxOLDTest, KeptEdgesAreNotMeasuredAgain) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 1})});
  Face const* const face = getFace(*geom, 0);
  Edge const* const bottom = face->getFirstLoop()->first();
  crs::Map<Edge const*, Outline> edgeBoxes;
  crs::Map<EdgeLoop const*, Outline> loopBoxes;
  for (bool const isKept : {true, false}) {
    // A box at z = 9 can't come from this flat sheet. If kept, it stays unwidened and raises the
    // loop's box to 9. If not, the corner (2, 0, 0) plus 0.5 gives (2.5, 0.5, 0.5). It is planted
    // anew in each pass.
    edgeBoxes[bottom] = Outline(XYZ(0, 0, 9), XYZ(0, 0, 9));
    ASSERT_EQ(Face_computeBBoxOLD(face, 0.5, nullptr, &edgeBoxes, &loopBoxes, isKept), ERR_SUCCESS);
    EXPECT_EQ(edgeBoxes.size(), 4);
    EXPECT_EQ(edgeBoxes[bottom].getMaximumPoint(), isKept ? XYZ(0, 0, 9) : XYZ(2.5, 0.5, 0.5));
    EXPECT_EQ(loopBoxes[face->getFirstLoop()].getMaximumPoint(), XYZ(2.5, 1.5, isKept ? 9 : 0.5));
  }
}

TEST(FaceComputeBBoxOLDTest, RefusesNegativeMarginsAndNoOutput) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 1})});
  Outline box;
  EXPECT_EQ(Face_computeBBoxOLD(getFace(*geom, 0), -1, &box, nullptr, nullptr, false), ERR_FAILURE);
  DbgReportCapture const reports;
  EXPECT_EQ(Face_computeBBoxOLD(getFace(*geom, 0), 1, nullptr, nullptr, nullptr, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for Face_computeBBoxOLD."), 1);
}

}
