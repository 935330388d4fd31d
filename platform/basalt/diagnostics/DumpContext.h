// Text output of dumps, with indentation.
#pragma once

#include <atomic>
#include <mutex>

#include "basalt/containers/Owner.h"
#include "basalt/system/AString.h"

class AFile;

class ADumpContext {
 public:
  struct Sink;  // where the text goes

  // Appends to the text, or writes to the file; both must outlive the context.
  explicit ADumpContext(AString* text);
  explicit ADumpContext(AFile* file);
  explicit ADumpContext(Owner<Sink> sink);
  ~ADumpContext();

  // %p as in AString::format. Each line that isn't empty starts with the indent.
  void printf(char const* format, ...) __attribute__((format(printf, 2, 3)));

  // Both add to the indent; a negative number takes it back.
  void addIndent(int columns);
  void changeIndent(int columns) { addIndent(columns); }

  // How much a dump tells, from 0.
  int getVerbosity() const { return m_verbosity; }
  void setVerbosity(int level) { m_verbosity = level; }
  void flush();

 private:
  std::mutex m_mutex;  // the debug output serves all threads
  Owner<Sink> m_sink;
  int m_indent = 0;
  bool m_atLineStart = true;
  std::atomic<int> m_verbosity = 0;
};

// The debug output: a buffer, and stderr under the debug mode "PrintWarnings".
ADumpContext& dbgOut(bool = true, bool = true, bool = false, bool = false, bool = false);
void dbgPrintf(char const* format, ...) __attribute__((format(printf, 1, 2)));
// Its last million characters, for tests; reading empties the buffer.
AString takeDbgOutText();

ADumpContext& stdOut();
