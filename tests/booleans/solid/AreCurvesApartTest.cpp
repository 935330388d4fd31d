/*
 * Compares half circles with a tolerance of 2.5e-4 to see that their bulge is taken into account.
 */
#include "booleans/solid/AreCurvesApart.h"

#include <gtest/gtest.h>

#include <array>

#include "pictor/curves/analytic/GArc.h"

namespace {

// Arcs bulge from their chords by up to their radius.
TEST(AreCurvesApartTest, BulgesCount) {
  GArc const arc(XYZ(), 5, XYZ(1, 0, 0), XYZ(0, 1, 0), std::array{0., PI}.data());
  // The first arc's crest is at y = 5. A centre at 10.0001 puts the other crest at 5.0001, within
  // the tolerance, and 10.01 leaves a gap of 0.01.
  struct {
    char const* name;
    XYZ centre;
    double radius, towards;  // the direction of its middle
    bool areApart;
  } const cases[] = {
      {"beside each other", XYZ(), 5.01, 1, true},
      {"crest to crest", XYZ(0, 10.0001, 0), 5, -1, false},
      {"crest to crest, farther away", XYZ(0, 10.01, 0), 5, -1, true},
      {"crossing", XYZ(1, 0, 0), 5, 1, false},
  };
  for (auto const& c : cases) {
    GArc const other(c.centre, c.radius, XYZ(1, 0, 0), XYZ(0, c.towards, 0), std::array{0., PI}.data());
    EXPECT_EQ(areCurvesApart(arc, other, 2.5e-4), c.areApart) << c.name;
  }
}

}
