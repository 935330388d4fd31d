#include "basalt/system/ThreadMonitor.h"

#include <tbb/task_arena.h>
#include <tbb/task_group.h>

#include <algorithm>
#include <exception>
#include <map>
#include <mutex>
#include <string>
#include <thread>

#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Timers.h"
#include "basalt/system/HandOver.h"

static char const A_SOURCE[] = "ThreadMonitor";

// Scopes

static std::atomic<int> openScopes{0};

bool accessedBy_isMultithreadedScope() { return openScopes > 0; }

MultiThreadedScope::MultiThreadedScope(bool isMultiThreaded) : m_isMultiThreaded(isMultiThreaded) {
  if (m_isMultiThreaded) ++openScopes;
}

MultiThreadedScope::~MultiThreadedScope() {
  if (m_isMultiThreaded) --openScopes;
}

// Pool

namespace {
struct Pool {
  std::atomic<int> m_numTasks{0};
  std::atomic<int> m_numWorkers{std::max(1, static_cast<int>(std::thread::hardware_concurrency()))};
  std::mutex m_mutex;
  std::shared_ptr<tbb::task_arena> m_arena;  // made when the first task comes
};

Pool& pool() {
  static Pool instance;
  return instance;
}

std::shared_ptr<tbb::task_arena> getArena() {
  std::scoped_lock lock(pool().m_mutex);
  if (!pool().m_arena) pool().m_arena = std::make_shared<tbb::task_arena>(pool().m_numWorkers.load());
  return pool().m_arena;
}
}

int ThreadPoolMonitor::getNumWorkers() const { return pool().m_numWorkers; }

int ThreadPoolMonitor::getNumTasks() const { return pool().m_numTasks; }

void ThreadPoolMonitor::setNumWorkers(int n) {
  std::scoped_lock lock(pool().m_mutex);
  pool().m_numWorkers = std::max(1, n);
  pool().m_arena.reset();
}

ThreadPoolMonitor& getThreadPoolMonitor() {
  static ThreadPoolMonitor monitor;
  return monitor;
}

// Tasks

// The tasks of one monitor since they were last waited for.
struct ThreadMonitor::RootTask {
  void fork(SchedulerTaskMode mode, std::function<void()> task) {
    int number;
    std::shared_ptr<tbb::task_arena> arena;
    {
      std::scoped_lock lock(m_mutex);
      number = m_numForked++;
      if (mode == STM_POOL && !m_arena) m_arena = getArena();
      arena = m_arena;
    }
    ++pool().m_numTasks;
    auto ownTask = std::make_unique<std::function<void()> const>(std::move(task));
    handOver(ownTask.get());
    auto run = [this, number, ownTask = std::move(ownTask)] {
      takeOver(ownTask.get());
      try {
        (*ownTask)();
      } catch (...) {
        keep(number, std::current_exception());
      }
      --pool().m_numTasks;
      handOver(this);
    };
    if (mode == STM_POOL)
      arena->execute([&] { m_group.run(std::move(run)); });
    else
      run();
  }

  // The failure of the task that was forked first, whichever came first in time.
  void keep(int number, std::exception_ptr failure) {
    std::scoped_lock lock(m_mutex);
    if (m_failure && m_failedTask < number) return;
    m_failure = failure;
    m_failedTask = number;
  }

  std::exception_ptr wait() {
    std::shared_ptr<tbb::task_arena> arena;
    {
      std::scoped_lock lock(m_mutex);
      arena = m_arena;
    }
    if (arena) arena->execute([&] { m_group.wait(); });
    takeOver(this);
    std::scoped_lock lock(m_mutex);
    m_arena.reset();
    m_numForked = 0;
    return std::exchange(m_failure, nullptr);
  }

  tbb::task_group m_group;
  std::mutex m_mutex;
  std::shared_ptr<tbb::task_arena> m_arena;  // waiting must happen where the tasks are
  int m_numForked = 0;
  std::exception_ptr m_failure;
  int m_failedTask = 0;
};

ThreadMonitor::ThreadMonitor(char const* name) : m_name(name), m_root(std::make_unique<RootTask>()) {}

ThreadMonitor::~ThreadMonitor() {
  if (m_root->wait()) A_WARN(8, "%s: a task failed and nobody waited for it.", m_name);
}

void ThreadMonitor::forkTask(SchedulerTaskMode mode, std::function<void()> task) {
  m_root->fork(mode, std::move(task));
}

void ThreadMonitor::destroyRootTask() {
  if (std::exception_ptr const failure = m_root->wait()) std::rethrow_exception(failure);
}

// Settings

namespace {
struct Switches {
  std::mutex m_mutex;
  std::map<std::string, AString> m_values;
};

Switches& switches() {
  static Switches instance;
  return instance;
}
}

bool ThreadMonitor::okForParallel() const {
  AString value;
  return getThreadPoolMonitor().getNumWorkers() > 1 && !(getPerformanceOptimizationsSetting(&value) && value == "0");
}

AString ThreadMonitor::getResultString() const { return {}; }

bool ThreadMonitor::getPerformanceOptimizationsSetting(AString*) const { return false; }

void ThreadMonitor::refreshPrivateProfileSettings(bool) {}

void ThreadMonitor::setSwitch(char const* name, char const* value) {
  std::scoped_lock lock(switches().m_mutex);
  switches().m_values[name] = value;
}

AString ThreadMonitor::getPerformanceOptimizationsSettingImpl(char const* name) const {
  std::scoped_lock lock(switches().m_mutex);
  auto found = switches().m_values.find(name);
  return found == switches().m_values.end() ? AString("1") : found->second;
}

// Costs

Mux::ChannelSwitchingTask::~ChannelSwitchingTask() = default;

void Mux::ChannelSwitchingTask::executeRuntimeTask(CostAccumulator& cost, std::function<bool()> const& work,
                                                   std::function<void()> const& done) {
  struct Charge {
    ~Charge() { m_cost.add(m_stopwatch.getNanoseconds() * 1e-9); }
    CostAccumulator& m_cost;
    Stopwatch m_stopwatch;
  } const charge{cost, {}};
  while (work()) {
  }
  if (done) done();
}
