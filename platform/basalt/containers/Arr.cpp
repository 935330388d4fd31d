/*
 * Computes the array templates' size limit and reports their bad indices and counts.
 */
#include "basalt/containers/Arr.h"

#include <climits>

#include "basalt/diagnostics/Crash.h"

// Rounds down: 8-byte elements give 268435455.
int ArrImpl::max_size(int elementSize) { return elementSize > 0 ? INT_MAX / elementSize : 0; }

void ArrImpl::stopForIndex(std::ptrdiff_t index, std::size_t size) {
  dbgStop("Index %td is outside an array of %zu elements.", index, size);
}

void ArrImpl::stopForCount(int count) { dbgStop("An array can't have %d elements.", count); }
