/*
 * Checks how validation options are set and handed on, where the order of the calls matters:
 * setToValidateStrictly goes by the type set before it.
 */
#include "topology/validation/GeomValidationOptions.h"

#include <gtest/gtest.h>

namespace {

TEST(GeomValidationOptionsTest, ValidatorsReadTheCallersOptions) {
  GeomValidationOptions plain;
  plain.setGeomValidationType(GVT_VOID).setToValidateStrictly();
  DebugGeomValidationOptions debug, read;

  read.setFromGeomValidationOptions(debug);
  EXPECT_TRUE(read.checkEdgeTessellation() && read.checkForOverlappingFaces() && read.checkEdgeLoopAndFaceEnvelopes());
  EXPECT_EQ(read.getGeomValidateWarnType(), GVW_INFORMATION);

  // read still holds the checks of the debug options, and plain has to switch them off.
  read.setFromGeomValidationOptions(plain);
  EXPECT_FALSE(read.checkEdgeTessellation() || read.checkForOverlappingFaces() || read.checkEdgeLoopAndFaceEnvelopes());
  EXPECT_TRUE(read.checkForShortEdges() && read.checkSolidOrVoidOrientation());
  EXPECT_EQ(read.getGeomValidateWarnType(), GVW_WARNING);
  EXPECT_EQ(read.getGeomValidationType(), GVT_VOID);
}

TEST(GeomValidationOptionsTest, OnlyClosedShellsHaveAnOrientation) {
  GeomValidationOptions options;
  options.setToValidateStrictly();
  EXPECT_FALSE(options.checkSolidOrVoidOrientation());
  options.setGeomValidationType(GVT_SOLID).setToValidateStrictly();
  EXPECT_TRUE(options.checkSolidOrVoidOrientation());
  // The open shell switches the check off, and going back to a solid doesn't bring it back:
  // setToValidateStrictly has to be called again.
  options.setGeomValidationType(GVT_OPEN_SHELL).setGeomValidationType(GVT_SOLID);
  EXPECT_FALSE(options.checkSolidOrVoidOrientation());
}

}
