// Times the steps of resolving regions under DebugModes::RoomAlgorithmTimer.
#pragma once

#include <optional>

#include "basalt/diagnostics/Timers.h"
#include "regions/maker/RegionMaker.h"

// Only steps that succeed are reported.
class StepTimer {
 public:
  explicit StepTimer(char const* label)
      : m_journalTimer(label, isEnabled(), -1, nullptr, true, MIN_SECONDS, false, false, false) {
    // This mode is read only here; report() goes by whether the timer exists, so switching the
    // mode in between does no harm.
    if (DebugModes::BlockTimer_ForceXML.isSet())
      m_xmlTimer.emplace(label, isEnabled(), -1, nullptr, true, MIN_SECONDS, false);
  }

  // Has to be called at the end of a step: one that returns early on an error skips it.
  void report() {
    if (m_xmlTimer) m_xmlTimer->report(CONDITION);
    m_journalTimer.report(CONDITION);
  }

 private:
  static constexpr double MIN_SECONDS = 0.1;
  static constexpr int CONDITION = 32;
  static bool isEnabled() { return DebugModes::RoomAlgorithmTimer.isSet(); }

  BlockTimerToJournal m_journalTimer;
  std::optional<BlockTimerToXml> m_xmlTimer;
};
