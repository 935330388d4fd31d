/*
 * Provokes failures and inspects the reports they leave, mostly through a DbgReportCapture that
 * collects them while it lives. Failed requirements, suppressed warnings, held reports, array
 * bounds, reference counts and clamped math functions are covered, as is the matching of function
 * signatures. Captures can nest and see reports of other threads, so a local one may hold more
 * than its own thread made.
 */
#include "basalt/diagnostics/Reports.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/diagnostics/DbgReportHold.h"

namespace {

char const A_SOURCE[] = "ReportsTest.cpp";

Err requirePositive(int i) {
  // When the condition fails, the macro reports with severity 10 and leaves the function with the
  // given code, so the caller still gets an answer.
  A_REQUIRE(i > 0, ERR_BAD_ARGUMENTS);
  return ERR_SUCCESS;
}

TEST(Reports, crashCallReturnsANeutralAnswer) {
  DbgReportCapture reports;
  EXPECT_EQ(requirePositive(1), ERR_SUCCESS);
  EXPECT_EQ(requirePositive(0), ERR_BAD_ARGUMENTS);
  ASSERT_EQ(reports.get().size(), 1);
  EXPECT_EQ(reports.get()[0].severity, 10);
  EXPECT_EQ(reports.count("Assertion failed: line "), 1);
}

TEST(Reports, suppressedKeysStaySilent) {
  static DbgWarnKey const key{"shortCurve"};
  DbgReportCapture reports;
  dbgWarn(12, "Curve.h", "short", 8, key);
  // The flag can be set through a const key. It silences the second of two identical warnings,
  // leaving one "short" and the A_WARN report.
  key.m_suppressed = true;
  dbgWarn(12, "Curve.h", "short", 8, key);
  A_WARN(5, "%d of %s", 3, "four");
  Arr<DbgReport> const got = reports.get();
  ASSERT_EQ(got.size(), 2);
  EXPECT_EQ(got[0].source, "Curve");
  EXPECT_STREQ(got[0].key, "shortCurve");
  EXPECT_EQ(got[1].source, "ReportsTest");
  EXPECT_EQ(got[1].message, "3 of four");
}

TEST(Reports, waitWhileTheyAreHeldBack) {
  DbgReportCapture reports;
  {
    DbgReportHold first;
    A_WARN(5, "dropped");
    DbgReportHold const second;
    A_WARN(5, "kept");
    // The first hold gives up only what was reported before the second began. "kept" belongs to
    // the second and is still held, so nothing has arrived yet; it is delivered when the block
    // ends, ahead of "last".
    first.drop();
    EXPECT_EQ(reports.get().size(), 0);
  }
  A_WARN(5, "last");
  ASSERT_EQ(reports.get().size(), 2);
  EXPECT_EQ(reports.get()[0].message, "kept");
}

TEST(Reports, comeFromSeveralThreads) {
  DbgReportCapture reports;
  {
    std::jthread threads[4];
    for (std::jthread& thread : threads) {
      thread = std::jthread([] {
        for (int i = 0; i < 200; ++i) {
          DbgReportCapture own;
          A_WARN(8, "report %d", i);
          // Other threads may report while this capture lives, so one is only the least it can
          // hold.
          EXPECT_GE(own.count("report"), 1);
        }
      });
    }
  }
  EXPECT_EQ(reports.count("report "), 800);
  // The list of last reports is bounded: of the 800 made here it gives back 256.
  EXPECT_EQ(getLastDbgReports().size(), 256);
}

TEST(Reports, accessOutsideAnArrayStops) {
  DbgReportCapture reports;
  // Volatile: a compiler that knew the numbers would warn of what they do.
  int const volatile size = 2, most = std::numeric_limits<int>::max();
  Arr<double[3]> points(size);
  // Three values are given for two places. m_count becomes 3, yet index 2 must still throw below,
  // so the check has to respect the capacity as well as the count.
  BoundedArr<int, 2> few{1, 2, 3};
  EXPECT_EQ(few.m_count, 3);  // what was asked for
  for (int i : {-1, 2, std::numeric_limits<int>::min()}) {
    EXPECT_THROW(points[i], InternalException);
    EXPECT_THROW(few[i], InternalException);
    EXPECT_THROW(points.remove(i), InternalException);
  }
  EXPECT_THROW(Arr<int>().back(), InternalException);
  // Start plus count would be 1 + 2147483647, which overflows an int, so the range can't be
  // checked by simply adding them.
  EXPECT_THROW(points.removeRange(1, most), InternalException);
  EXPECT_THROW(points.resize(-1), InternalException);
  EXPECT_EQ(points.size(), 2);
  // With a negative count no index is valid, and the next append starts over at place 0.
  few.m_count = -4;
  EXPECT_THROW(few[0], InternalException);
  EXPECT_TRUE(few.append(5));
  EXPECT_EQ(few[0], 5);
}

TEST(Reports, oneReleaseTooManyIsReported) {
  DbgReportCapture reports;
  Counted object;
  object.release();
  EXPECT_EQ(object.getRefCount(), 0);
  EXPECT_EQ(reports.get().size(), 1);
}

TEST(Reports, guardedFunctionsClamp) {
  double const nan = std::numeric_limits<double>::quiet_NaN();
  struct Case {
    double (*function)(double);
    double x, result;
    bool reported;
  };
  // Slight overshoots are rounding noise and get clamped silently: -1e-10 gives a root of 0. At
  // 1e-8 beyond the domain the result is clamped too, but with a report. NaN gives 0 and a report.
  Case const cases[] = {
      {guardedSqrt, 1e-10, 1e-5, false},
      {guardedSqrt, -1e-10, 0, false},
      {guardedSqrt, -1e-8, 0, true},
      {guardedSqrt, nan, 0, true},
      {guardedAcos, -1 - 1e-10, std::acos(-1.0), false},
      {guardedAcos, 1 + 1e-8, 0, true},
      {guardedAsin, nan, 0, true},
      {guardedAsin, 1 + 1e-10, std::asin(1.0), false},
  };
  for (Case const& c : cases) {
    DbgReportCapture reports;
    EXPECT_DOUBLE_EQ(c.function(c.x), c.result) << c.x;
    EXPECT_EQ(reports.get().size(), c.reported) << c.x;
  }
}

TEST(FunctionId, knowsTheImplementation) {
  // An implementation has the same signature with an underscore right after the function's name.
  // The function pointer parameter adds more parentheses, so an underscore before the wrong one
  // must not count, nor may const be missing.
  char const given[] = "int Solid::get(int (*)(char)) const";
  struct Case {
    char const* own;
    bool isImplementation;
  };
  Case const cases[] = {{"int Solid::get_(int (*)(char)) const", true},
                        {"int Solid::get(int (*)(char)) const", false},
                        {"int Solid::get_(int (*)(char))", false},
                        {"int Solid::get(int (*)_(char)) const", false},
                        {"", false}};
  for (Case const& c : cases)
    EXPECT_EQ(FunctionId("", 1, c.own).isImplementationOf(given), c.isImplementation) << c.own;
}

}
