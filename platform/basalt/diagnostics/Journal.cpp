/*
 * Keeps the journal's lines and the directive factories in one state for the process, whose mutex
 * guards both. Comments of either kind end in addLine. A directive must be registered by its
 * JournalDataClass before replay can find it.
 */
#include "basalt/diagnostics/Journal.h"

#include <deque>
#include <map>
#include <mutex>

#include "basalt/containers/Immortal.h"

namespace {

struct JournalState {
  std::mutex m_mutex;
  std::deque<AString> m_lines;
  std::map<AString, JournalData* (*)()> m_factories;
};

}

JournalData::~JournalData() = default;

void JournalData::fyiComment(AString const& text, bool, bool) { Journal::addLine(text); }

void FYI::fyiComment(AString const& text, bool, bool, int) { Journal::addLine(text); }

bool FYI::shouldCrashHard() { return false; }

JournalDataClass::JournalDataClass(char const* name, char const*, bool, bool, bool, JournalData* (*create)()) {
  JournalState& state = getImmortal<JournalState>();
  std::scoped_lock const lock(state.m_mutex);
  // A later registration of the same name replaces the factory.
  state.m_factories[name] = create;
}

JournalData* JournalDataClass::replay(char const* name, bool value) {
  JournalState& state = getImmortal<JournalState>();
  std::unique_lock lock(state.m_mutex);
  auto const found = state.m_factories.find(name);
  if (found == state.m_factories.end()) return nullptr;
  auto* const create = found->second;
  // addLine locks the same mutex, which isn't recursive, so a factory that comments would
  // otherwise block on its own thread.
  lock.unlock();  // the factory may write comments

  JournalData* const data = create();
  // Only a bool directive takes the value. One of another kind, or null from the factory, is
  // returned as it is.
  if (auto* const directive = dynamic_cast<JournalDataBool*>(data)) directive->m_value = value;
  return data;
}

void Journal::addLine(AString const& line) {
  JournalState& state = getImmortal<JournalState>();
  std::scoped_lock const lock(state.m_mutex);
  state.m_lines.push_back(line);
  if (state.m_lines.size() > 10000) state.m_lines.pop_front();
}

Arr<AString> Journal::getLines() {
  JournalState& state = getImmortal<JournalState>();
  std::scoped_lock const lock(state.m_mutex);
  Arr<AString> lines;
  for (AString const& line : state.m_lines) lines.append(line);
  return lines;
}

void Journal::clear() {
  JournalState& state = getImmortal<JournalState>();
  std::scoped_lock const lock(state.m_mutex);
  state.m_lines.clear();
}
