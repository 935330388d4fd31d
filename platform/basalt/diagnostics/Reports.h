// Warnings, the crash call and the exceptions of the public interface.
//
// A source file that reports has a name for it, by which hosts know the report: static char const A_SOURCE[] = "CurveUtil";
// then A_WARN(5, "Invalid input for ...") with printf arguments, if any. Severities: 5 warning, 8 information, 10 severe.
// Several files share most of these names, so a report tells its file as well.
#pragma once

#include <atomic>
#include <string>

#include "basalt/containers/Arr.h"
#include "basalt/diagnostics/Crash.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/system/AString.h"

#define A_WARN(severity, ...) dbgWarnFormatted(__FILE_NAME__, __LINE__, A_SOURCE, severity, __VA_ARGS__)

// return A_FAIL(ERR_FAILURE, 5, "Bad input to f"); warns from this line and answers with the code, or any other value.
#define A_FAIL(answer, severity, ...) (A_WARN(severity, __VA_ARGS__), (answer))

// Lets the host silence one kind of warning. Only objects of static storage, such as "shortCurveInLoopWarning".
struct DbgWarnKey {
  char const* m_name;
  mutable std::atomic<bool> m_suppressed{false};
};
// For warnings that are always reported.
DbgWarnKey const& getDbgWarnDontSuppress();

// Never throws, changes nothing, safe on any thread. A source name loses its ".cpp" or ".h".
void dbgWarn(int line, char const* source, AString const& message, int severity = 5,
             DbgWarnKey const& key = getDbgWarnDontSuppress(), int number = -1, char const* owner = "",
             char const* date = "", char const* file = __builtin_FILE());
void dbgWarnFormatted(char const* file, int line, char const* source, int severity, char const* format, ...)
    __attribute__((format(printf, 5, 6)));

// For a value outside the domain of a function, before it is clamped. Severity 8.
void reportMathProblem(char const* what = "");

// Whether costly checks of accuracy may run, where a debug mode asks for them. Off, unless a test switches it.
bool dbgAssent();
void setDbgAssent(bool on);

struct DbgReport {
  int line;
  std::string source, message, owner, date;
  int severity, number;
  char const* key;
  std::string file;  // without its folders
};
// The last 256 reports, oldest first. The debug mode "PrintWarnings" also sends them to the debug output.
Arr<DbgReport> getLastDbgReports();

// Keeps the reports of all threads for a scope.
class DbgReportCapture {
 public:
  DbgReportCapture();
  ~DbgReportCapture();
  DbgReportCapture(DbgReportCapture const&) = delete;

  Arr<DbgReport> get() const;
  // How many have this text in their message.
  int count(char const* textPart) const;

 private:
  friend class ReportSink;
  Arr<DbgReport> m_reports;  // guarded by the sink
};

// 0 for a negative or non-finite value; reported, unless it is 0 to rounding.
double guardedSqrt(double x);
// Clamped to [-1, 1], a non-finite value to 0; reported, unless it is in there to rounding.
double guardedAcos(double x);
double guardedAsin(double x);
