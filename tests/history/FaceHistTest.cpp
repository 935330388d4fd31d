/*
 * Checks how history keys are filled and ordered, and that the names of the history types stay at
 * their numbers.
 */
#include "history/FaceHist.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypeNames.h"

namespace {

TEST(FaceHist, keysAreFilledUpAndOrdered) {
  BoundedArr<int, 4> const two{3, 5};
  BoundedArr<int, 4> tooMany{1, 2, 3, 4};
  // Claims more elements than the capacity of 4. Such input is reported and leaves the key as it
  // was.
  tooMany.m_count = 6;
  EdgeHist hist(1, 2, 3, 4);
  hist.assign(two);
  EXPECT_EQ(hist, EdgeHist(3, 5, -1, -1));
  DbgReportCapture reports;
  hist.assign(tooMany);
  EXPECT_EQ(reports.count("Bad input to HistBase::assign."), 1);
  EXPECT_EQ(hist, EdgeHist(3, 5, -1, -1));
  hist.assign(nullptr);
  EXPECT_EQ(hist, EdgeHist());

  EXPECT_LT(FaceHist(4, 9, 9), FaceHist(5, -1, -1));
  // Keys are compared number by number, and an unused -1 comes before 0.
  EXPECT_LT(FaceHist(5, -1, -1), FaceHist(5, 0, 0));
  EXPECT_LT(FaceHist(), FaceHist(0, -1, -1));
  // Entries are ordered by their key alone, so 7 and 9 don't make a difference.
  FaceHistEntry const a(7, FaceHist()), b(9, FaceHist());
  EXPECT_FALSE(a < b || b < a);
  // Ids below -1 are turned into -1, with an assertion.
  EXPECT_EQ(FaceHistEntry(-2, FaceHist()).getId(), -1);
  EXPECT_EQ(reports.count("Assertion failed"), 1);
}

// Stored documents and dumps have these.
TEST(HistTypeNames, numbersKeepTheirNames) {
  EXPECT_STREQ(HistTypeNames::FaceNames[0], "InvalidFaceHistType");
  EXPECT_STREQ(HistTypeNames::FaceNames[72], "SplitPeriodicFace");
  EXPECT_STREQ(HistTypeNames::FaceNames[124], "BrepBuilderFace");
  EXPECT_STREQ(HistTypeNames::EdgeNames[17], "BooleanEdge");
  EXPECT_STREQ(HistTypeNames::EdgeNames[76], "BrepBuilderEdge");
  EXPECT_STREQ(HistTypeNames::CurveNames[96], "Obsolete_96");
  EXPECT_STREQ(HistTypeNames::CurveNames[182], "LevelLandingTreadContourForCutter");
  // A null pointer ends the table.
  EXPECT_EQ(HistTypeNames::CurveNames[183], nullptr);
}

}
