// The journal that the host keeps of a session, and the directives that it can replay.
#pragma once

#include "basalt/system/AString.h"

// What a journal directive carries.
class JournalData {
 public:
  virtual ~JournalData();
  static void fyiComment(AString const& text, bool = false, bool = false);
};

class JournalDataBool : public JournalData {
 public:
  bool m_value = false;
};

// Registers a directive by name, at start-up. The factory installs its object as the module's current one and owns it.
class JournalDataClass {
 public:
  JournalDataClass(char const* name, char const* version, bool, bool, bool, JournalData* (*create)());

  // What the host does with a directive's line in a journal: runs the factory and sets the bool. The object stays the
  // factory's; null for an unknown name.
  static JournalData* replay(char const* name, bool value);
};

struct FYI {
  static void fyiComment(AString const& text, bool = false, bool = false, int output = 2);
  // Whether exceptions that were caught and reported are thrown on.
  static bool shouldCrashHard();
};

// Comments and the lines of block timers: the last 10000.
struct Journal {
  static Arr<AString> getLines();
  static void addLine(AString const& line);
  static void clear();
};
