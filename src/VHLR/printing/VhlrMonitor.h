// Whether lines are traced in parallel, and how many. One for all threads that print.
#pragma once

#include <atomic>
#include <cstdint>

#include "basalt/Threads.h"

class VhlrMonitor : public ThreadMonitor {
 public:
  std::atomic<int32_t> m_numWorkers{0};    // as of the last refresh
  IniLong m_maxTracers{"MaxTracers", 16};  // without effect
  // Lines that passed each stage since the last refresh.
  std::atomic<uint32_t> m_numForked{0}, m_numTraced{0}, m_numOutput{0};

  VhlrMonitor() : ThreadMonitor("VhlrMonitor") {}

  bool okForParallel() const override;
  AString getResultString() const override;
  bool getPerformanceOptimizationsSetting(AString* value) const override;

  // At the start of a viewport.
  void refreshTracerSettings();
};
VhlrMonitor& getVhlrMonitor();

// The time of all tracing tasks.
CostAccumulator& useVhlrTraceTaskCostAccumulator();
