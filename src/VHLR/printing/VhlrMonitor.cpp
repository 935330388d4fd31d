/*
 * Keeps one monitor whose worker count decides between parallel and serial tracing, and whose
 * counters are reported as text. refreshTracerSettings() has to run first: until then the count is
 * 0 and tracing is serial.
 */
#include "VHLR/printing/VhlrMonitor.h"

#include "VHLR/printing/PrintingModes.h"

VhlrMonitor& getVhlrMonitor() {
  static VhlrMonitor monitor;
  return monitor;
}

CostAccumulator& useVhlrTraceTaskCostAccumulator() {
  static CostAccumulator accumulator("fVhlrTraceTask");
  return accumulator;
}

bool VhlrMonitor::okForParallel() const {
  return ThreadMonitor::okForParallel() && m_numWorkers > 1 && !DebugModes::VhlrForceSerial.isSet();
}

AString VhlrMonitor::getResultString() const {
  // The pool's own task count comes first, then the lines forked, traced and output.
  return AString::format(", %d, %d, %d, %d", getThreadPoolMonitor().getNumTasks(), int(m_numForked), int(m_numTraced),
                         int(m_numOutput));
}

bool VhlrMonitor::getPerformanceOptimizationsSetting(AString* value) const {
  if (value) *value = getPerformanceOptimizationsSettingImpl("ParallelPrintProcessing");
  return true;
}

void VhlrMonitor::refreshTracerSettings() {
  m_numWorkers = getThreadPoolMonitor().getNumWorkers();
  m_numForked = m_numTraced = m_numOutput = 0;
}
