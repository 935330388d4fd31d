/*
 * Takes a top face off a box, so that its shell is open, and has the sewer close it with the faces
 * of a roof, which must give two new faces and a solid of volume 10.
 */
#include "geomops/sewing/ShellSewer.h"

#include <gtest/gtest.h>

#include "geomops/sewing/SampleSewing.h"

TEST(ShellSewer, closesAnOpenShell) {
  BodyToSew box;
  box.m_geom->removeFace(*box.m_top.begin(), /*makeInactive=*/true);
  Owner<Geometry> const roof = makeRoof();
  Arr<Face const*> const targets = getAllFaces(*roof);
  ShellSewer sewer(box.m_geom.get(), &targets, /*facesToReplace=*/nullptr, SSD_NONE,
                   /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/false);
  Arr<Face*> newFaces;
  EXPECT_EQ(sewer.PerformSewing(&newFaces), ERR_SUCCESS);
  EXPECT_EQ(newFaces.size(), 2);
  expectSolid(*box.m_geom, 10);
}
