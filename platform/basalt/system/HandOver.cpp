#include "basalt/system/HandOver.h"

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>

void handOver(void const* address) { __tsan_release(const_cast<void*>(address)); }
void takeOver(void const* address) { __tsan_acquire(const_cast<void*>(address)); }
#else
void handOver(void const*) {}
void takeOver(void const*) {}
#endif
