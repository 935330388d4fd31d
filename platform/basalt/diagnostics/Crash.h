// The crash call: what code does when one of its own invariants is broken.
#pragma once

// Reports and RETURNS: a broken invariant must not end the host's process. Always follow it with a neutral answer.
void dbgCrash(char const* format, ...) __attribute__((format(printf, 1, 2)));

// Reports, then throws InternalException. For places that must hand out a reference and have no neutral answer.
[[noreturn]] void dbgStop(char const* format, ...) __attribute__((format(printf, 1, 2), cold));

// A_REQUIRE(face, ERR_BAD_ARGUMENTS): unless the condition holds, makes the crash call and returns the given answer,
// which must not read as success. Functions without a result leave the answer out. The file must define A_SOURCE.
#define A_REQUIRE(condition, ...)                                        \
  do {                                                                   \
    if (!(condition)) [[unlikely]] {                                     \
      dbgCrash("Assertion failed: line %d of %s\n", __LINE__, A_SOURCE); \
      return __VA_ARGS__;                                                \
    }                                                                    \
  } while (false)
