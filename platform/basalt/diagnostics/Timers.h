// Timers of blocks of code.
#pragma once

#include <chrono>
#include <cstdint>

#include "basalt/system/AString.h"

// Measures from its construction on.
class Stopwatch {
 public:
  int64_t getNanoseconds() const { return (std::chrono::steady_clock::now() - m_start) / std::chrono::nanoseconds(1); }

 private:
  std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
};

// A timer that is never reported leaves no trace; neither does one that isn't enabled.
class BlockTimer {
 protected:
  BlockTimer(AString const& label, bool enabled, int64_t* counter)
      : m_label(label), m_enabled(enabled), m_counter(counter) {}
  // Ends the measurement and adds it to the counter. False when there is nothing to report.
  bool stop(double* seconds);

  AString m_label;

 private:
  bool m_enabled;
  int64_t* m_counter;  // nanoseconds; null ok
  Stopwatch m_stopwatch;
};

// Reports one journal line, "label: seconds", for blocks that took at least minSeconds.
class BlockTimerToJournal : BlockTimer {
 public:
  BlockTimerToJournal(AString const& label, bool enabled, int = -1, int64_t* counter = nullptr, bool = true,
                      double minSeconds = 0.1, bool = false, bool = false, bool = false)
      : BlockTimer(label, enabled, counter), m_minSeconds(minSeconds) {}
  void report(int condition);

 private:
  double m_minSeconds;
};

// Reports one journal line with an XML element, however short the block was.
class BlockTimerToXml : BlockTimer {
 public:
  BlockTimerToXml(AString const& label, bool enabled, int = -1, int64_t* counter = nullptr, bool = true, double = 0.1,
                  bool = false)
      : BlockTimer(label, enabled, counter) {}
  void report(int condition);
};

// Adds the time of its scope to one counter and 1 to the other. Threads may share them.
class TimeAccumulator {
 public:
  TimeAccumulator(int64_t& nanoseconds, int64_t& count, bool enabled);
  ~TimeAccumulator();

 private:
  int64_t& m_nanoseconds;
  int64_t& m_count;
  bool m_enabled;
  Stopwatch m_stopwatch;
};
