#include "basalt/system/Modules.h"

#include <dlfcn.h>

#include <algorithm>
#include <mutex>
#include <string_view>
#include <vector>

namespace {
enum : int { ATTACHED = 1, LINKED = 2 };

struct Modules {
  std::mutex m_mutex;
  std::vector<DllStatics const*> m_linked;
  std::vector<ModuleEntry const*> m_entries;
};

Modules& modules() {
  static Modules instance;
  return instance;
}
}

int DllStatics::DllMainFunc(DllStatics& s, void*, unsigned reason) {
  if (reason == 1) s.m_state |= ATTACHED;
  if (reason == 0) {
    s.m_state = 0;
    std::scoped_lock lock(modules().m_mutex);
    std::erase(modules().m_linked, &s);
  }
  return 1;
}

void DllStatics::makeNewLinkLibrary(DllStatics& s) {
  std::scoped_lock lock(modules().m_mutex);
  if (!(s.m_state.fetch_or(LINKED) & LINKED)) modules().m_linked.push_back(&s);
}

bool DllStatics::isLinked(char const* name) {
  std::scoped_lock lock(modules().m_mutex);
  auto const& linked = modules().m_linked;
  return std::any_of(linked.begin(), linked.end(), [&](auto* s) { return std::string_view(s->m_name) == name; });
}

ADynamicLinkLibrary* ADynamicLinkLibrary::loadLibrary(char const* name) {
  static ADynamicLinkLibrary process;
  std::string_view module(name ? name : "");
  if (module.ends_with(".dll")) module.remove_suffix(4);
  return module == "Pictor" || module == "Morfbase" ? &process : nullptr;
}

void* ADynamicLinkLibrary::getProcAddress(char const* entry) const {
  if (!entry) return nullptr;
  {
    std::scoped_lock lock(modules().m_mutex);
    for (ModuleEntry const* known : modules().m_entries) {
      if (std::string_view(known->m_name) == entry) return known->m_function;
    }
  }
  return dlsym(RTLD_DEFAULT, entry);
}

ModuleEntry::ModuleEntry(char const* name, void* function) : m_name(name), m_function(function) {
  std::scoped_lock lock(modules().m_mutex);
  modules().m_entries.push_back(this);
}

ModuleEntry::~ModuleEntry() {
  std::scoped_lock lock(modules().m_mutex);
  std::erase(modules().m_entries, this);
}
