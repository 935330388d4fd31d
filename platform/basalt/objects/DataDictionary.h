// Upgrades that are not tied to the version of a table but to a GUID that newer files carry.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "basalt/objects/Archive.h"

namespace DD {
struct GuidUpgrade {
  ARuntimeClass const* m_class;
  std::string m_guid;
  void (*m_upgrade)(void*);
};

std::set<std::string> getGuids();
std::vector<GuidUpgrade> getUpgrades();
}
