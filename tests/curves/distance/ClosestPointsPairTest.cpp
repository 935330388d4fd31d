/*
 * Checks that a pair of closest points gives back only the values that were set on it and throws
 * for the rest. getReadable tries the getters in turn and collects a letter for each that doesn't
 * throw, so one string shows the state of the whole pair.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Exceptions.h"
#include "curves/distance/ClosestPointsPairBetweenTwoCurves.h"

namespace {

using Pair = ClosestPointsPairBetweenTwoCurves;

// Which values can be read, one letter each.
std::string getReadable(Pair const& pair) {
  std::string readable;
  auto const tryRead = [&](char letter, auto const& get) {
    try {
      get();
      readable += letter;
    } catch (InvalidOperationException const& e) {
      EXPECT_TRUE(e.getMessage().isEmpty());
    }
  };
  tryRead('P', [&] { pair.getXYZPointOnFirstCurve(); });
  tryRead('Q', [&] { pair.getXYZPointOnSecondCurve(); });
  tryRead('s', [&] { pair.getParameterOnFirstCurve(); });
  tryRead('t', [&] { pair.getParameterOnSecondCurve(); });
  tryRead('d', [&] { pair.getDistance(); });
  return readable;
}

TEST(ClosestPointsPairTest, OnlyWhatWasSetCanBeRead) {
  Pair pair;
  EXPECT_EQ(getReadable(pair), "");
  pair.setParameterOnFirstCurve(1);
  pair.setXYZPointOnSeconCurve(XYZ(1, 2, 3));
  pair.setParameterOnFirstCurve(2);
  // A copy has to carry over which values are unset as well as the values, here the later
  // parameter 2.
  EXPECT_EQ(getReadable(*pair.copy()), "Qs");
  EXPECT_EQ(pair.copy()->getParameterOnFirstCurve(), 2);
  EXPECT_EQ(pair.getXYZPointOnSecondCurve(), XYZ(1, 2, 3));
  pair.setDistance(4);
  pair.setXYZPointOnFirstCurve(XYZ(5, 6, 7));
  pair.setParameterOnSecondCurve(8);
  EXPECT_EQ(getReadable(pair), "PQstd");
  // The sum is 4 + 6 + 8, one value from each of the last three setters.
  EXPECT_EQ(pair.getDistance() + pair.getXYZPointOnFirstCurve().y + pair.getParameterOnSecondCurve(), 18);
}

}
