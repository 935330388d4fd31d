// Warnings, the crash call and the exceptions of the public interface.
#pragma once

#include <atomic>
#include <exception>
#include <string>

#include "basalt/Containers.h"
#include "basalt/Crash.h"
#include "basalt/Text.h"

class FunctionId {
 public:
  FunctionId();
  FunctionId(char const* file, int line, char const* signature);
  char const* getFile() const;
  int getLine() const;
  char const* getSignature() const;
  bool isImplementationOf(char const* publicSignature) const;
};  // own text == the given one with "_" put before its first "("
class ApplicationException : public std::exception {
 public:  // thrown by value, caught by reference
  ApplicationException(FunctionId const& id, AString const& message);
  FunctionId getFunctionId() const;
  AString const& getMessage() const;
  char const* what() const noexcept override;
};
class ArgumentException : public ApplicationException {
 public:  // argument name BEFORE message, also where a Part lists them the other way
  ArgumentException(FunctionId const& id, AString const& argument, AString const& message);
  AString const& getArgumentName() const;
};
class ArgumentNullException : public ArgumentException {
 public:
  ArgumentNullException(FunctionId const& id, AString const& argument);
};  // empty message
class ArgumentOutOfRangeException : public ArgumentException {
 public:
  using ArgumentException::ArgumentException;
};
class ArgumentsInconsistentException : public ArgumentException {
 public:
  using ArgumentException::ArgumentException;
};
class InvalidOperationException : public ApplicationException {
 public:
  using ApplicationException::ApplicationException;
  virtual bool propagatesUnchanged() const;
};  // false
class InternalException : public ApplicationException {
 public:
  explicit InternalException(FunctionId const& id, AString const& message = AString());
};
class OperationCanceledException : public ApplicationException {
 public:
  OperationCanceledException(FunctionId const& id, AString const& message, bool flag);
};
class StructuredException : public std::exception {
 public:
  int m_code = 0;
};  // nobody throws it on Linux
class StructuredExceptionTranslator {
 public:
  StructuredExceptionTranslator();
  ~StructuredExceptionTranslator();
};  // empty scope

struct DbgWarnKey {
  char const* m_name;
  mutable std::atomic<bool> m_suppressed{false};
};  // objects of static storage, e.g. "shortCurveInLoopWarning"
DbgWarnKey const& getDbgWarnDontSuppress();
void dbgWarn(int line, char const* source, AString const& message, int severity = 5,
             DbgWarnKey const& key = getDbgWarnDontSuppress(), int number = -1, char const* owner = "",
             char const* date = "");  // never throws, changes nothing, safe on any thread
void reportMathProblem(char const* what = "");  // severity 8
bool dbgAssent();                               // false; a test may switch it: setDbgAssent(bool)
struct DbgReport {
  int line;
  std::string source, message, owner, date;
  int severity, number;
  char const* key;
};
class DbgReportCapture {
 public:
  DbgReportCapture();
  ~DbgReportCapture();
  Arr<DbgReport> get() const;
  int count(char const* textPart) const;
};  // scope; all threads

double guardedSqrt(double x);  // not finite: report, 0; below -1e-9: report, 0; -1e-9..0: 0 silently; else the root
double guardedAcos(double x);
double guardedAsin(double x);  // clamped to [-1, 1]; reported when not finite (as 0) or beyond 1.000000001
