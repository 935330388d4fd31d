// Whether work may run on several threads, and the tasks that do it.
#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "basalt/system/AString.h"

// Whether any scope below is open in the process, on whatever thread.
bool accessedBy_isMultithreadedScope();

// Scopes nest. One made with false doesn't count.
class MultiThreadedScope {
 public:
  explicit MultiThreadedScope(bool isMultiThreaded);
  ~MultiThreadedScope();
  MultiThreadedScope(MultiThreadedScope const&) = delete;

 private:
  bool const m_isMultiThreaded;
};

// The threads that all monitors share.
struct ThreadPoolMonitor {
  int getNumWorkers() const;  // at first one for each thread of the hardware
  int getNumTasks() const;    // forked and not yet done
  void setNumWorkers(int n);  // for tests; holds for tasks that are forked while their monitor has none
};
ThreadPoolMonitor& getThreadPoolMonitor();

enum SchedulerTaskMode { STM_POOL = 1, STM_SERIAL = 2, STM_COROUTINE = 3 };

// Decides for one kind of work whether it runs in parallel, and runs its tasks.
class ThreadMonitor {
 public:
  explicit ThreadMonitor(char const* name);
  virtual ~ThreadMonitor();  // waits for its tasks
  ThreadMonitor(ThreadMonitor const&) = delete;

  // More than one worker, and the switch that governs this monitor is not "0".
  virtual bool okForParallel() const;
  virtual AString getResultString() const;  // figures for the tuning report; here none
  // The value of the switch that governs this monitor. False: none does, as here. Null asks only for that.
  virtual bool getPerformanceOptimizationsSetting(AString* value) const;
  void refreshPrivateProfileSettings(bool);  // nothing to do: switches are read at each use

  // On the pool, or at once on this thread in the other modes, so that loops that drain a queue don't fork for ever.
  // An exception is kept until the tasks are waited for.
  void forkTask(SchedulerTaskMode mode, std::function<void()> task);
  // Waits for all tasks, then throws the exception of the earliest that failed.
  void destroyRootTask();

  // "ParallelFaceContainmentCheck", "ParallelPrintProcessing"
  static void setSwitch(char const* name, char const* value);

 protected:
  AString getPerformanceOptimizationsSettingImpl(char const* name) const;  // "1" unless set

 private:
  struct RootTask;
  char const* const m_name;
  std::unique_ptr<RootTask> const m_root;
};

// A numeric setting of a monitor, such as "MaxTracers", 16.
struct IniLong {
  IniLong(char const* name, long value) : m_name(name), m_value(value) {}
  long get() const { return m_value; }
  void set(long v) { m_value = v; }

 private:
  [[maybe_unused]] char const* m_name;  // for debuggers
  std::atomic<long> m_value;
};

// Sums up the time of one kind of task over all threads.
class CostAccumulator {
 public:
  explicit CostAccumulator(char const* name) : m_name(name) {}
  void add(double seconds) { m_seconds += seconds; }
  double getSeconds() const { return m_seconds; }

 private:
  [[maybe_unused]] char const* m_name;  // for debuggers
  std::atomic<double> m_seconds{0};
};

namespace Mux {
class ChannelSwitchingTask {
 public:
  virtual ~ChannelSwitchingTask();
  // Repeats the work until it answers false, then calls done. The time is charged to the accumulator.
  void executeRuntimeTask(CostAccumulator& cost, std::function<bool()> const& work, std::function<void()> const& done);
};
}
