/*
 * Exercises the debugging aids: named modes, indented dumps, the warning output, replayed journal
 * directives, journal lines and timers. Much of this state is global, so tests first empty what
 * they are going to read and switch back what they set. Where threads write, an inner block joins
 * them before the results are looked at.
 */
#include "basalt/Debug.h"

#include <gtest/gtest.h>

#include <thread>

#include "basalt/diagnostics/Reports.h"

namespace {

TEST(DebugMode, isSharedByName) {
  DebugModes::DebugMode const first("TraceTest", 2, "");
  DebugModes::DebugMode const second("TraceTest", 3, "");
  EXPECT_FALSE(first.isSet());
  ASSERT_TRUE(DebugModes::find("TraceTest"));
  DebugModes::find("TraceTest")->set(true);
  EXPECT_TRUE(first.isSet() && second.isSet());
  EXPECT_EQ(DebugModes::find("NoSuchMode"), nullptr);
}

TEST(ADumpContext, indentsLines) {
  AString text;
  ADumpContext context(&text);
  context.printf("box\n");
  context.addIndent(2);
  context.printf("low %d, ", 1);
  // This continues a line that has already begun, so no indent goes before "high". The empty line
  // gets none either, while "face" starts a new line and is indented by 2.
  context.printf("high %d\n\nface 0x%p\n", 2, static_cast<void*>(nullptr));
  context.changeIndent(-2);
  context.printf("end");
  EXPECT_EQ(text.str(), "box\n  low 1, high 2\n\n  face 0x0000000000000000\nend");
}

TEST(DebugOutput, takesReportsOfAllThreadsWhenAsked) {
  // Emptying the buffer first leaves only this test's text for the comparison at the end. The
  // "silent" warning comes before the mode is set and must not show up there.
  takeDbgOutText();
  dbgWarn(1, "Test", "silent");
  DebugModes::PrintWarnings.set(true);
  testing::internal::CaptureStderr();
  {
    std::jthread threads[2];
    for (std::jthread& thread : threads) thread = std::jthread([] { dbgWarn(1, "Test", "printed"); });
  }
  DebugModes::PrintWarnings.set(false);
  char const expected[] =
      "DebugTest.cpp:1 (Test): printed (severity 5)\nDebugTest.cpp:1 (Test): printed (severity 5)\n";
  EXPECT_EQ(testing::internal::GetCapturedStderr(), expected);
  EXPECT_EQ(takeDbgOutText().str(), expected);
}

class SkipChecks : public JournalDataBool {
 public:
  static JournalData* create() {
    // The static owner keeps the object that create hands out, so the test can compare it with the
    // pointer that replay returns.
    s_current = Owner<SkipChecks>(new SkipChecks);
    return s_current.get();
  }
  static inline Owner<SkipChecks> s_current;
};
JournalDataClass const skipChecksClass("SkipChecks", "0.0u", true, true, true, SkipChecks::create);

TEST(Journal, replaysDirectives) {
  JournalData const* const data = JournalDataClass::replay("SkipChecks", true);
  ASSERT_EQ(data, SkipChecks::s_current.get());
  EXPECT_TRUE(SkipChecks::s_current->m_value);
  JournalDataClass::replay("SkipChecks", false);
  EXPECT_FALSE(SkipChecks::s_current->m_value);
  EXPECT_EQ(JournalDataClass::replay("Unknown", true), nullptr);
}

TEST(Journal, keepsCommentsAndReportedTimers) {
  Journal::clear();
  FYI::fyiComment("remark");
  int64_t spent = 0;
  // Only this timer and the XML one leave a line. Together with the remark that makes the three
  // lines expected below; "off" is disabled, and "unreported" ends without a call of report.
  BlockTimerToJournal("step", /*enabled=*/true, -1, &spent, true, 0).report(32);
  BlockTimerToJournal("short", true).report(32);
  BlockTimerToJournal("off", /*enabled=*/false, -1, nullptr, true, 0).report(32);
  BlockTimerToXml("a<b", true).report(32);
  { BlockTimerToJournal const unreported("unreported", /*enabled=*/true, -1, nullptr, true, 0); }
  Arr<AString> const lines = Journal::getLines();
  ASSERT_EQ(lines.size(), 3);
  EXPECT_EQ(lines[0].str(), "remark");
  EXPECT_EQ(lines[1].str().substr(0, 8), "step: 0.");
  EXPECT_EQ(lines[2].str().substr(0, 28), "<BlockTimer label=\"a&lt;b\" s");
  EXPECT_GT(spent, 0);
}

TEST(TimeAccumulator, countsScopesOfAllThreads) {
  int64_t nanoseconds = 0, count = 0;
  {
    std::jthread threads[4];
    for (std::jthread& thread : threads) {
      thread = std::jthread([&] {
        // Only even rounds are enabled, which gives 500 scopes in each of 4 threads, or 2000 in
        // all. The totals are plain integers shared by the threads, so the accumulator itself must
        // not lose an addition.
        for (int i = 0; i < 1000; ++i) TimeAccumulator const timed(nanoseconds, count, i % 2 == 0);
      });
    }
  }
  EXPECT_EQ(count, 2000);
  EXPECT_GT(nanoseconds, 0);
}

}
