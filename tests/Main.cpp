#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <cstring>

// Names the test that ends the process or never ends: the report of a run shows failures only.
namespace {
constexpr unsigned MAX_SECONDS = 900;  // with the sanitizers, on a busy machine
char s_runningTest[256];

void nameRunningTest(int signal) {
  char const text[] = "\nThe process ended in ";
  if (*s_runningTest && write(2, text, sizeof(text) - 1) > 0) (void)!write(2, s_runningTest, strlen(s_runningTest));
  std::signal(signal, SIG_DFL);
  std::raise(signal);
}

class RunningTest : public testing::EmptyTestEventListener {
  void OnTestStart(testing::TestInfo const& test) override {
    std::snprintf(s_runningTest, sizeof(s_runningTest), "%s.%s\n", test.test_suite_name(), test.name());
    alarm(MAX_SECONDS);
  }
  void OnTestEnd(testing::TestInfo const&) override {
    alarm(0);
    *s_runningTest = 0;
  }
};
}

// The sanitizers keep the signals that they handle themselves; their stacks name the test.
extern "C" char const* __ubsan_default_options() { return "print_stacktrace=1"; }
// oneTBB is built without the thread sanitizer, which doesn't see how its threads wait for each other.
extern "C" char const* __tsan_default_suppressions() { return "called_from_lib:libtbb.so\n"; }

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new RunningTest);
  for (int const signal : {SIGABRT, SIGALRM, SIGBUS, SIGFPE, SIGSEGV}) {
    auto const before = std::signal(signal, nameRunningTest);
    if (before != SIG_DFL) std::signal(signal, before);
  }
  return RUN_ALL_TESTS();
}
