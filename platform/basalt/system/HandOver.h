// Tells the thread sanitizer what it can't see: that oneTBB carries work to another thread, and back. oneTBB is built
// without the sanitizer, and so are the few sources that include its templates.
#pragma once

// What this thread has done so far is seen by those who take over at the same address.
void handOver(void const* address);
void takeOver(void const* address);
