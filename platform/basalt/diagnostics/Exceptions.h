// The exceptions of the public interface: thrown by value, caught by reference.
#pragma once

#include <exception>

#include "basalt/system/AString.h"

// Where an exception comes from. The texts must live as long as the program.
class FunctionId {
 public:
  FunctionId() = default;
  FunctionId(char const* file, int line, char const* signature) : m_file(file), m_line(line), m_signature(signature) {}

  char const* getFile() const { return m_file; }
  int getLine() const { return m_line; }
  char const* getSignature() const { return m_signature; }
  // A public function f is implemented by f_: true when this is that one, for f's signature.
  bool isImplementationOf(char const* publicSignature) const;

 private:
  char const* m_file = "";
  int m_line = 0;
  char const* m_signature = "";
};

class ApplicationException : public std::exception {
 public:
  ApplicationException(FunctionId const& id, AString const& message) : m_id(id), m_message(message) {}

  FunctionId getFunctionId() const { return m_id; }
  AString const& getMessage() const { return m_message; }
  char const* what() const noexcept override { return (m_message.isEmpty() ? m_reason : m_message).c_str(); }

 protected:
  AString m_reason;  // for those that have no message

 private:
  FunctionId m_id;
  AString m_message;
};

// One argument is wrong. Its name comes before the message.
class ArgumentException : public ApplicationException {
 public:
  ArgumentException(FunctionId const& id, AString const& argument, AString const& message)
      : ApplicationException(id, message), m_argument(argument) {}

  AString const& getArgumentName() const { return m_argument; }

 private:
  AString m_argument;
};

class ArgumentNullException : public ArgumentException {
 public:
  ArgumentNullException(FunctionId const& id, AString const& argument) : ArgumentException(id, argument, AString()) {
    m_reason = argument + " is null.";
  }
};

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
  // Whether the public interface lets it through from any depth.
  virtual bool propagatesUnchanged() const;
};

class InternalException : public ApplicationException {
 public:
  explicit InternalException(FunctionId const& id, AString const& message = AString())
      : ApplicationException(id, message) {}
  // In place of one from deeper inside, whose message stays as the reason alone.
  explicit InternalException(ApplicationException const& replaced)
      : ApplicationException(replaced.getFunctionId(), AString()) {
    m_reason = replaced.what();
  }
};

class OperationCanceledException : public ApplicationException {
 public:
  OperationCanceledException(FunctionId const& id, AString const& message, bool /*flag*/)
      : ApplicationException(id, message) {}
};

// A fault of the processor, on platforms that turn those into exceptions. This one doesn't.
class StructuredException : public std::exception {
 public:
  int m_code = 0;
};

// The scope in which they would be.
class StructuredExceptionTranslator {
 public:
  StructuredExceptionTranslator() {}
  ~StructuredExceptionTranslator() {}
};
