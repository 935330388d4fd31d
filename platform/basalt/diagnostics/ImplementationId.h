// The identity that an implementation's exceptions carry, by which its public function knows them.
#pragma once

#include <source_location>

#include "basalt/diagnostics/Exceptions.h"

// Call it in the implementation itself, not in a lambda: the signature is the caller's.
inline FunctionId getImplementationId(char const* source,
                                      std::source_location where = std::source_location::current()) {
  return FunctionId(source, static_cast<int>(where.line()), where.function_name());
}
