// Named switches for validation, tracing and old behaviour.
#pragma once

#include <atomic>

namespace DebugModes {

// Objects of one name share one switch. All start off; read them at each use, never keep the answer.
class DebugMode {
 public:
  DebugMode(char const* name, int category, char const* description);

  // Off also before this object's own start-up.
  bool isSet() const { return m_switch && m_switch->load(std::memory_order_relaxed); }
  void set(bool on) const { m_switch->store(on, std::memory_order_relaxed); }

 private:
  std::atomic<bool>* m_switch;
};

// For tests; null when unknown.
DebugMode const* find(char const* name);

extern DebugMode const ShortGeometricalDumps;
extern DebugMode const BlockTimer_ForceXML;
extern DebugMode const PrintWarnings;

}
