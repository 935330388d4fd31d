/*
 * Runs tasks and coroutines with different numbers of workers and checks that results, order and
 * failures do not depend on them. In the pipeline each push forks a task that fills its batch and
 * raises a flag, while a coroutine passes on the finished sums in the order of the pushes. The
 * number of workers belongs to the whole process, so a guard object puts it back.
 */
#include "basalt/Threads.h"

#include <gtest/gtest.h>

#include <numeric>
#include <stdexcept>
#include <thread>

namespace {
// Sets the number of workers for a scope and restores the old one, also when a failed ASSERT
// leaves the test early.
class Workers {
 public:
  explicit Workers(int n) : m_before(getThreadPoolMonitor().getNumWorkers()) {
    getThreadPoolMonitor().setNumWorkers(n);
  }
  ~Workers() { getThreadPoolMonitor().setNumWorkers(m_before); }

 private:
  int m_before;
};

// A small pipeline: batches of numbers are summed by tasks, and a coroutine puts the sums out in order.
class Summing : public _PipeBase {
 public:
  explicit Summing(Arr<int>& out) : m_out(out) {}

  void readyTarget() override { m_output.connect(&m_set, this); }
  void finishTarget() override {
    m_set.invokeCoRoutines();
    m_monitor.destroyRootTask();
    // Sums that were finished only while destroyRootTask waited for the tasks are put out here;
    // without this call they would be lost.
    m_set.invokeCoRoutines();
    m_output.disconnect();
  }
  void push(int size) {
    // The task keeps a reference to the batch, which stays valid when the vector grows because
    // each batch has its own allocation.
    Batch& batch = *m_batches.emplace_back(std::make_unique<Batch>());
    bool const isParallel = m_monitor.okForParallel();
    m_monitor.forkTask(isParallel ? STM_POOL : STM_SERIAL, [&batch, size] {
      std::vector<int> numbers(size);
      std::iota(numbers.begin(), numbers.end(), 1);
      batch.m_sum = std::accumulate(numbers.begin(), numbers.end(), 0);
      // Set last: a reader that sees the flag also sees m_sum.
      batch.m_isDone = true;
    });
    m_set.invokeCoRoutines();
  }

 private:
  struct Batch {
    int m_sum = 0;
    std::atomic<bool> m_isDone{false};
  };
  struct Output : _CoBase {
    Summing& pipe() const { return static_cast<Summing&>(*getPipe()); }
    double urgency() const override {
      Summing const& p = pipe();
      // Only the next batch counts, even if later ones are done, which keeps the order. 0 means
      // there is nothing to do.
      return p.m_next < p.m_batches.size() && p.m_batches[p.m_next]->m_isDone ? 0.1 : 0;
    }
    bool step() override {
      pipe().m_out.append(pipe().m_batches[pipe().m_next++]->m_sum);
      return false;
    }
  };

  Arr<int>& m_out;
  std::vector<std::unique_ptr<Batch>> m_batches;
  size_t m_next = 0;
  Output m_output;
  CoRoutineSet m_set;
  // Declared last and so destroyed first, while the batches its tasks write to still exist.
  ThreadMonitor m_monitor{"Summing"};
};
}

TEST(Threads, pipelineGivesTheSameWithAnyNumberOfWorkers) {
  for (int workers : {1, 2, 8}) {
    SCOPED_TRACE(workers);
    Workers const scope(workers);
    Arr<int> sums;
    PipeHolder holder;
    auto* pipe = new Summing(sums);
    ASSERT_TRUE(holder.assignAndPrime(pipe));
    for (int i = 0; i < 500; ++i) pipe->push(i);
    holder.flush();
    ASSERT_EQ(500, sums.size());
    for (int i = 0; i < 500; ++i) ASSERT_EQ(i * (i + 1) / 2, sums[i]);
    EXPECT_EQ(0, getThreadPoolMonitor().getNumTasks());
    EXPECT_FALSE(holder.assignAndPrime(nullptr));
  }
}

TEST(Threads, earliestFailureOfATaskIsThrownOnce) {
  for (int workers : {1, 8}) {
    for (SchedulerTaskMode mode : {STM_POOL, STM_SERIAL, STM_COROUTINE}) {
      Workers const scope(workers);
      ThreadMonitor monitor("Failing");
      std::atomic<int> done{0};
      for (int i = 0; i < 100; ++i) {
        monitor.forkTask(mode, [&done, i] {
          ++done;
          if (i % 10 == 7) throw std::runtime_error(std::to_string(i));
        });
      }
      try {
        monitor.destroyRootTask();
        ADD_FAILURE() << "nothing thrown";
      } catch (std::runtime_error const& e) {
        // Tasks 7, 17 and so on up to 97 throw. With 8 workers 17 may throw first, yet the order
        // of forking decides.
        EXPECT_STREQ("7", e.what());
      }
      EXPECT_EQ(100, done);
      EXPECT_NO_THROW(monitor.destroyRootTask());
    }
  }
}

TEST(Threads, mostUrgentCoroutineFirst) {
  struct Counter : _CoBase {
    Counter(std::string& log, char name, double urgency, bool stops = false)
        : m_log(log), m_name(name), m_urgency(urgency), m_stops(stops) {}
    double urgency() const override { return m_urgency; }
    bool step() override {
      m_log += m_name;
      --m_urgency;
      return m_stops;
    }
    std::string& m_log;
    char m_name;
    double m_urgency;
    bool m_stops;
  };
  std::string log;
  Counter never(log, 'n', 0), a(log, 'a', 3), b(log, 'b', 2), stop(log, 's', 0.5, true);
  {
    CoRoutineSet set;
    for (Counter* counter : {&never, &a, &b, &stop}) counter->connect(&set, nullptr);
    set.invokeCoRoutines();
    // a runs at 3 and, connected before b, wins the ties at 2 and 1; s at 0.5 comes last and n at
    // 0 gets no turn.
    EXPECT_EQ("aababs", log);
    set.invokeCoRoutines();
    EXPECT_EQ("aababs", log);
  }
  a.disconnect();  // the set is gone
}

TEST(Threads, monitorsFollowTheirSwitch) {
  struct Printing : ThreadMonitor {
    Printing() : ThreadMonitor("Printing") {}
    bool getPerformanceOptimizationsSetting(AString* value) const override {
      if (value) *value = getPerformanceOptimizationsSettingImpl("ParallelPrintProcessing");
      return true;
    }
  } const printing;
  Workers const many(4);
  EXPECT_TRUE(printing.okForParallel());
  ThreadMonitor::setSwitch("ParallelPrintProcessing", "0");
  EXPECT_FALSE(printing.okForParallel());
  EXPECT_TRUE(ThreadMonitor("Other").okForParallel());
  // On again, so that only the single worker can turn the last answer to false.
  ThreadMonitor::setSwitch("ParallelPrintProcessing", "1");
  Workers const one(1);
  EXPECT_FALSE(printing.okForParallel());
}

TEST(Threads, scopesCountForTheWholeProcess) {
  EXPECT_FALSE(accessedBy_isMultithreadedScope());
  MultiThreadedScope const none(false);
  EXPECT_FALSE(accessedBy_isMultithreadedScope());
  {
    MultiThreadedScope const outer(true);
    { MultiThreadedScope const inner(true); }
    bool seen = false;
    // Another thread sees the scope, so it is not kept per thread; the outer scope has also
    // survived the end of the inner one.
    std::thread([&] { seen = accessedBy_isMultithreadedScope(); }).join();
    EXPECT_TRUE(seen);
  }
  EXPECT_FALSE(accessedBy_isMultithreadedScope());
}
