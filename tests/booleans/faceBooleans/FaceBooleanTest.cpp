#include "booleans/faceBooleans/FaceBoolean.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Journal.h"
#include "booleans/faceBooleans/FaceBooleanTestHarness.h"
#include "topology/SampleSolids.h"

namespace {

TEST(FaceBooleanTest, NullArgumentsChangeNothing) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})}), result = makeBox();
  Face* face = getFace(*sheet, 0);
  EXPECT_EQ(faceBoolean(face, nullptr, FbtUnion, result.get(), &face), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(faceBoolean(face, face, FbtUnion, result.get(), nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(result->getNumActiveFaces(), 6);
  EXPECT_EQ(splitGeometriesFacesAtOverlap(result.get(), nullptr, -1, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(splitGeometriesFacesAtOverlap(result.get(), result.get(), -1, false), ERR_SUCCESS);
}

TEST(FaceBooleanTest, FacesFarApartHaveNothingInCommon) {
  Owner<Geometry> const first = makeSheet({makeRectangle({0, 0}, {2, 2})}),
                        second = makeSheet({makeRectangle({3, 0}, {4, 2})});
  struct {
    FaceBooleanType type;
    double area;
  } const cases[] = {{FbtDifference, 4}, {FbtIntersect, 0}};
  for (auto const& c : cases) {
    Owner<Geometry> const result = makeBox();
    EdgeOriginMap origins{{nullptr, nullptr}};
    Face* face;
    ASSERT_EQ(faceBoolean(getFace(*first, 0), getFace(*second, 0), c.type, result.get(), &face, &origins), ERR_SUCCESS);
    EXPECT_EQ(face != nullptr, c.area > 0);
    EXPECT_NEAR(result->computeTotalArea(), c.area, 1e-9);
    EXPECT_EQ(origins.size(), 1u);  // as it was
  }
}

TEST(FaceBooleanTest, HarnessWithoutCommonSurfacesJournalsItsFrame) {
  Journal::clear();
  Owner<Geometry> const box = makeBox(), other = makeBoxBetween({2, 3, 4}, {5, 6, 7});
  FaceBooleanTestHarness(box.get(), other.get());
  FaceBooleanTestHarness(box.get(), nullptr);
  Arr<AString> const lines = Journal::getLines();
  char const* const expected[] = {">>FBTH", "<<FBTH", ">>FBTH", "FBTH;0;NULL Geometry"};
  ASSERT_EQ(lines.size(), 4);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(lines[i].str(), expected[i]);
}

}
