// Module-wide state that is never destroyed.
#pragma once

#include <memory>

// The one T of the process, made on first use. Static objects may still use it while they are destroyed.
template <class T>
T& getImmortal() {
  static T* const object = std::make_unique<T>().release();
  return *object;
}
