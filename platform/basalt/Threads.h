// Module statics, look-up of entries, threads, pipes and coroutines.
#pragma once

#include <atomic>
#include <functional>

#include "basalt/Containers.h"
#include "basalt/Text.h"

struct DllStatics {
  char const* m_name;
  std::atomic<int> m_state;
  static int DllMainFunc(DllStatics& s, void* module, unsigned reason);  // 1 attach, 0 detach; returns 1
  static void makeNewLinkLibrary(DllStatics& s);
  static bool isLinked(char const* name);
};  // constant-initialised by the module: {"Morfbase", 0}
class ADynamicLinkLibrary {
 public:
  static ADynamicLinkLibrary* loadLibrary(
      char const* name);  // "Pictor", "Morfbase.dll": the running process; else null
  void* getProcAddress(char const* entry) const;
};  // first the entries listed by A_ENTRY(function) +, then dlsym(RTLD_DEFAULT); null when missing

bool accessedBy_isMultithreadedScope();  // some scope is open in the process
class MultiThreadedScope {
 public:
  explicit MultiThreadedScope(bool);
  ~MultiThreadedScope();
};                                                                           // nests
enum SchedulerTaskMode { STM_POOL = 1, STM_SERIAL = 2, STM_COROUTINE = 3 };  // names
struct ThreadPoolMonitor {
  int getNumWorkers() const;
  int getNumTasks() const;
  void setNumWorkers(int n);
};  // setter +, for tests; default: hardware threads
ThreadPoolMonitor& getThreadPoolMonitor();
class ThreadMonitor {
 public:
  explicit ThreadMonitor(char const* name);
  virtual ~ThreadMonitor();  // waits for its tasks
  virtual bool okForParallel()
      const;  // more than one worker, and the switch that getPerformanceOptimizationsSetting reads is not "0"
  virtual AString getResultString() const;
  virtual bool getPerformanceOptimizationsSetting(AString* value) const;  // here: empty; false
  void refreshPrivateProfileSettings(bool);
  void forkTask(SchedulerTaskMode mode, std::function<void()> task);
  void destroyRootTask();
  static void setSwitch(char const* name,
                        char const* value);  // "ParallelFaceContainmentCheck", "ParallelPrintProcessing"
 protected:
  AString getPerformanceOptimizationsSettingImpl(char const* name) const;
};  // "1" unless set
struct IniLong {
  IniLong(char const* name, long value);
  long get() const;
  void set(long v);
};  // "MaxTracers", 16
class CostAccumulator {
 public:
  explicit CostAccumulator(char const* name);
  void add(double seconds);
  double getSeconds() const;
};  // atomic

class _PipeBase {
 public:
  virtual ~_PipeBase();
  virtual void readySource();
  virtual void finishSource();
  virtual void readyTarget();
  virtual void finishTarget();
};
class PipeHolder {
 public:
  virtual ~PipeHolder();  // owns one pipe
  bool assignAndPrime(
      _PipeBase* pipe);  // deletes the old pipe, owns the new one, calls its readyTarget; true unless null
  void flush();
  _PipeBase* getPipe() const;
};  // finishTarget of the held pipe
class CoRoutineSet;
class _CoBase {
 public:
  virtual double urgency() const = 0;
  virtual bool step() = 0;
  virtual ~_CoBase();  // slots in this order
  void connect(CoRoutineSet* set, _PipeBase* pipe);
  void disconnect();
  _PipeBase* getPipe() const;
};
class CoRoutineSet {
 public:
  void invokeCoRoutines();
};  // steps the most urgent, never one with urgency <= 0; ends when a step answers true or none is eligible
namespace Mux {
class ChannelSwitchingTask {
 public:
  virtual ~ChannelSwitchingTask();
  void executeRuntimeTask(CostAccumulator& cost, std::function<bool()> const& work, std::function<void()> const& done);
};
}  // work until it answers false, then done
