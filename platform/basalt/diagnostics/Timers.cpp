/*
 * Turns stopwatch readings into totals in shared counters and into journal lines. A block timer
 * ends when its report calls stop, which succeeds at most once; an accumulator adds in its
 * destructor instead. Both reach their counters through the same atomic addition.
 */
#include "basalt/diagnostics/Timers.h"

#include <atomic>

#include "basalt/diagnostics/Journal.h"

namespace {

void addTo(int64_t& counter, int64_t amount) { std::atomic_ref(counter).fetch_add(amount, std::memory_order_relaxed); }

std::string escapeForXml(AString const& text) {
  std::string result;
  for (char c : text.str()) {
    switch (c) {
      case '&':
        result += "&amp;";
        break;
      case '<':
        result += "&lt;";
        break;
      case '"':
        result += "&quot;";
        break;
      default:
        result += c;
    }
  }
  return result;
}

}

bool BlockTimer::stop(double* seconds) {
  // The exchange clears the flag, so a second report finds nothing and the time isn't counted
  // twice.
  if (!std::exchange(m_enabled, false)) return false;
  int64_t const nanoseconds = m_stopwatch.getNanoseconds();
  if (m_counter) addTo(*m_counter, nanoseconds);
  *seconds = nanoseconds * 1e-9;
  return true;
}

void BlockTimerToJournal::report(int) {
  double seconds;
  // stop must come first, as it sets seconds only on success. A block too short for the journal
  // has still reached the counter.
  if (stop(&seconds) && seconds >= m_minSeconds)
    Journal::addLine(AString::format("%s: %.3f", m_label.c_str(), seconds));
}

void BlockTimerToXml::report(int) {
  double seconds;
  if (stop(&seconds))
    Journal::addLine(
        AString::format("<BlockTimer label=\"%s\" seconds=\"%.3f\"/>", escapeForXml(m_label).c_str(), seconds));
}

TimeAccumulator::TimeAccumulator(int64_t& nanoseconds, int64_t& count, bool enabled)
    : m_nanoseconds(nanoseconds), m_count(count), m_enabled(enabled) {}

TimeAccumulator::~TimeAccumulator() {
  if (!m_enabled) return;
  addTo(m_nanoseconds, m_stopwatch.getNanoseconds());
  addTo(m_count, 1);
}
