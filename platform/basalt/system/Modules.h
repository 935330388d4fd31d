// The modules of the process and their entries by name.
#pragma once

#include <atomic>

// One constant-initialised object a module, {"Morfbase", 0}, so that it exists before any start-up code runs.
struct DllStatics {
  char const* m_name;
  std::atomic<int> m_state;

  // The loader's notification: reason 1 attach, 0 detach. Answers 1, "go on".
  static int DllMainFunc(DllStatics& s, void* module, unsigned reason);
  // Registers the module as a link library until it is detached.
  static void makeNewLinkLibrary(DllStatics& s);
  static bool isLinked(char const* name);
};

// Finds functions of the running process. Nothing is ever loaded from a file.
class ADynamicLinkLibrary {
 public:
  // "Pictor" or "Morfbase", with or without ".dll"; null for any other name.
  static ADynamicLinkLibrary* loadLibrary(char const* name);
  // Entries listed with A_ENTRY first, then exported C functions; null when there is none.
  void* getProcAddress(char const* entry) const;
};

struct ModuleEntry {
  ModuleEntry(char const* name, void* function);
  ~ModuleEntry();
  ModuleEntry(ModuleEntry const&) = delete;

  char const* const m_name;
  void* const m_function;
};

// In a source file: makes a function known to getProcAddress by its plain name.
#define A_ENTRY(FUNCTION) static ModuleEntry const entryOf##FUNCTION(#FUNCTION, reinterpret_cast<void*>(&FUNCTION));
