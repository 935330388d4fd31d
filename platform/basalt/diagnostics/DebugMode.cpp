/*
 * Keeps one table of switches for the whole process, by name, behind a mutex that is taken to
 * register and to find a mode. A DebugMode looks its switch up once, when it is constructed, and
 * from then on reads and writes it through the pointer without the lock.
 */
#include "basalt/diagnostics/DebugMode.h"

#include <map>
#include <mutex>
#include <string>

#include "basalt/containers/Immortal.h"

namespace DebugModes {

namespace {

struct Registry {
  std::mutex m_mutex;
  std::map<std::string, std::atomic<bool>, std::less<>> m_switches;
  std::map<std::string, DebugMode, std::less<>> m_modes;  // copies, so that none goes with the file that made it
};

}

DebugMode::DebugMode(char const* name, int /*category*/, char const* /*description*/) {
  Registry& registry = getImmortal<Registry>();
  std::scoped_lock const lock(registry.m_mutex);
  // The switch is created as false at the first use of a name. Map nodes don't move, so the
  // pointer stays good while further names are added.
  m_switch = &registry.m_switches[name];
  registry.m_modes.try_emplace(name, *this);
}

DebugMode const* find(char const* name) {
  Registry& registry = getImmortal<Registry>();
  std::scoped_lock const lock(registry.m_mutex);
  auto const found = registry.m_modes.find(name);
  return found == registry.m_modes.end() ? nullptr : &found->second;
}

DebugMode const ShortGeometricalDumps("ShortGeometricalDumps", 1, "Dumps of geometry leave out what is long.");
DebugMode const BlockTimer_ForceXML("BlockTimer_ForceXML", 1, "Block timers also write XML lines.");
DebugMode const PrintWarnings("PrintWarnings", 1, "Reports go to the debug output, and that to stderr.");

}
