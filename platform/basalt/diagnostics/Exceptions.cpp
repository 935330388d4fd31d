/*
 * Compares signatures as text: for "int f(int)", name is 5 and only "int f_(int)" passes. A
 * signature without a parenthesis matches nothing.
 */
#include "basalt/diagnostics/Exceptions.h"

#include <string_view>

bool FunctionId::isImplementationOf(char const* publicSignature) const {
  std::string_view const own = m_signature;
  std::string_view const given = publicSignature;
  size_t const name = given.find('(');
  return name != given.npos && own.size() == given.size() + 1 && own.starts_with(given.substr(0, name)) &&
         own[name] == '_' && own.ends_with(given.substr(name));
}

bool InvalidOperationException::propagatesUnchanged() const { return false; }
