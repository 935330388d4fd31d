#include "basalt/objects/DataDictionary.h"

#include <mutex>

namespace {
struct Dictionary {
  std::mutex m_mutex;
  std::set<std::string> m_guids;
  std::vector<DD::GuidUpgrade> m_upgrades;
};

Dictionary& dictionary() {
  static Dictionary instance;
  return instance;
}

std::string textOf(GUIDvalue const& id) { return {id.m_text, strnlen(id.m_text, sizeof id.m_text - 1)}; }
}

void DD::checkIncomingGuid(GUIDvalue const& id, bool) {
  std::scoped_lock lock(dictionary().m_mutex);
  dictionary().m_guids.insert(textOf(id));
}

void DD::addUpgradeImpl(ARuntimeClass const* cls, GUIDvalue const& id, void (*upgrade)(void*)) {
  std::scoped_lock lock(dictionary().m_mutex);
  dictionary().m_upgrades.push_back({cls, textOf(id), upgrade});
}

std::set<std::string> DD::getGuids() {
  std::scoped_lock lock(dictionary().m_mutex);
  return dictionary().m_guids;
}

std::vector<DD::GuidUpgrade> DD::getUpgrades() {
  std::scoped_lock lock(dictionary().m_mutex);
  return dictionary().m_upgrades;
}

// Start-up

std::vector<void (*)()> DDInit::s_initCallbacks;

void DDInit::run() {
  static std::mutex mutex;
  static size_t done = 0;  // a module loaded later adds its callbacks then
  std::scoped_lock lock(mutex);
  while (done < s_initCallbacks.size()) s_initCallbacks[done++]();
}
