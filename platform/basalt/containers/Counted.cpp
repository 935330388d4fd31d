/*
 * Reports a surplus release and defines the counted bases' destructors.
 */
#include "basalt/containers/Counted.h"

#include "basalt/diagnostics/Crash.h"

void RefCount::undoDrop() {
  // Undoes drop()'s subtraction before reporting: from -1 back to 0.
  add();
  dbgCrash("An object was released more often than it was referenced.");
}

Counted::~Counted() = default;

ReferenceableClass::~ReferenceableClass() = default;
