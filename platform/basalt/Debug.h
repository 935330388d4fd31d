// Debug modes, dumps, the journal and timers.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"
#include "basalt/DebugMode.h"
#include "basalt/Text.h"

class AFile;

class ADumpContext {
 public:
  explicit ADumpContext(AString* text);
  explicit ADumpContext(AFile* file);
  void printf(char const* format, ...)
      __attribute__((format(printf, 2, 3)));  // %p as in AString::format; the indent goes before each new line
  void addIndent(int columns);
  void changeIndent(int columns);  // both relative
  int getVerbosity() const;
  void setVerbosity(int level);
  void flush();
};  // verbosity 0
ADumpContext& dbgOut(bool = true, bool = true, bool = false, bool = false,
                     bool = false);  // debug output: a buffer tests can read, stderr under "PrintWarnings"
ADumpContext& stdOut();
void dbgPrintf(char const* format, ...) __attribute__((format(printf, 1, 2)));

class JournalData {
 public:
  virtual ~JournalData();
  static void fyiComment(AString const& text, bool = false, bool = false);
};
class JournalDataBool : public JournalData {
 public:
  bool m_value = false;
};
class JournalDataClass {
 public:
  JournalDataClass(char const* name, char const* version, bool, bool, bool, JournalData* (*create)());
  static JournalData* replay(char const* name, bool value);
};  // what the host does with a journal line: run the factory, set the bool
struct FYI {
  static void fyiComment(AString const& text, bool = false, bool = false, int output = 2);
  static bool shouldCrashHard();
};  // false
struct Journal {
  static Arr<AString> getLines();
  static void clear();
};  // comments and timer lines, last 10000

class BlockTimerToJournal {
 public:
  BlockTimerToJournal(AString const& label, bool enabled, int = -1, int64_t* counter = nullptr, bool = true,
                      double minSeconds = 0.1, bool = false, bool = false, bool = false);
  void report(int condition);
};  // one journal line "label: seconds"; none without report
class BlockTimerToXml {
 public:
  BlockTimerToXml(AString const& label, bool enabled, int = -1, int64_t* counter = nullptr, bool = true, double = 0.1,
                  bool = false);
  void report(int condition);
};
class TimeAccumulator {
 public:
  TimeAccumulator(int64_t& nanoseconds, int64_t& count, bool enabled);
  ~TimeAccumulator();
};
