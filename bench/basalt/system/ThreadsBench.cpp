#include <benchmark/benchmark.h>

#include "basalt/system/ThreadMonitor.h"

// Tasks that do next to nothing: what is left is the cost of forking and waiting.
static void forkTasks(benchmark::State& state) {
  ThreadMonitor monitor("Bench");
  std::atomic<int> done{0};
  for (auto _ : state) {
    for (int i = 0; i < 1000; ++i) monitor.forkTask(static_cast<SchedulerTaskMode>(state.range(0)), [&] { ++done; });
    monitor.destroyRootTask();
  }
  state.SetItemsProcessed(done);
}
BENCHMARK(forkTasks)->Arg(STM_POOL)->Arg(STM_SERIAL)->UseRealTime();
