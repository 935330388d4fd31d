/*
 * Tests a builder that has just been made: it takes geometry and options, knows no faces and has
 * no result.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Exceptions.h"
#include "builders/brep/BRepBuilder.h"
#include "pictor/nodes/brep/GBRep.h"

namespace {

TEST(BRepBuilderStateTest, NewBuildersWaitForFaces) {
  // The cast makes a value that is none of the kinds, which the constructor must refuse.
  EXPECT_THROW(BRepBuilder(static_cast<BRepType::Enum>(3)), ArgumentOutOfRangeException);

  BRepBuilder builder(BRepType::Void);
  EXPECT_EQ(builder.getGeomType(), BRepType::Void);
  EXPECT_TRUE(builder.canAddGeometry());
  EXPECT_FALSE(builder.isValidFaceId(BRepBuilderGeometryId(0)));
  EXPECT_NO_THROW(builder.setAllowShortEdges());
  EXPECT_NO_THROW(builder.setAllowDegenerateEdges());
  EXPECT_NO_THROW(builder.setAllowBorderlineEdgeLoopIntersections(false));
  EXPECT_FALSE(builder.isResultAvailable());
  // Asking too early throws instead of returning an empty result.
  EXPECT_THROW(builder.getResult(), InvalidOperationException);
}

}
