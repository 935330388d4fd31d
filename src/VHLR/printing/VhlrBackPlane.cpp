// The list of batches, and the coroutines that keep it moving on the drawing thread.
#include <utility>

#include "VHLR/printing/TracingPipes.h"
#include "VHLR/printing/VhlrMonitor.h"

// Of the record's flags: what follows it is known.
static constexpr uint32_t BATCH_LINKED = 0x10;

// The last batch isn't ready while its successor is open. With two batches queued only the first
// can be taken; a null record then releases the second.
static bool isReady(PooledArr const* head) { return head && (head->m_flags & BATCH_LINKED); }

void VhlrBackPlane::attachPipes(PipeFork* fork) {
  m_fork = fork;
  m_output = fork->getOutput();
}

void VhlrBackPlane::enqueueBatch(PooledArr* record) {
  linkBatch(record);
  m_output->getCoRoutines().invokeCoRoutines();
  forkTracer(getVhlrMonitor().okForParallel() ? STM_POOL : STM_SERIAL);
  m_output->getCoRoutines().invokeCoRoutines();
}

void VhlrBackPlane::linkBatch(PooledArr* record) {
  std::scoped_lock const lock(m_lock);
  if (m_tail) {
    m_tail->m_next = record;
    m_tail->m_flags |= BATCH_LINKED;
  } else if (record) {
    // A new list begins. The output gets its own pointer to the first record, since popping moves
    // only m_head on.
    m_head = m_output->m_toOutput = record;
  }
  // A null record ends the list, so the next one starts afresh; it isn't counted.
  m_tail = record;
  if (record) ++m_numQueued;
}

PooledArr* VhlrBackPlane::popReadyBatch() {
  // Check and removal share one lock, so that two tasks can't take the same batch.
  std::scoped_lock const lock(m_lock);
  if (!isReady(m_head)) return nullptr;
  --m_numQueued;
  return std::exchange(m_head, m_head->m_next);
}

bool VhlrBackPlane::hasReadyBatch() const {
  std::scoped_lock const lock(m_lock);
  return isReady(m_head);
}

// Ends only when all batches are popped. The last one gets ready only through a null record, so
// that must have been queued before.
void VhlrBackPlane::drainQueue() {
  while (m_numQueued > 0) m_output->getCoRoutines().invokeCoRoutines();
}

void VhlrBackPlane::dropQueue() {
  std::scoped_lock const lock(m_lock);
  m_head = nullptr;
}

// The task isn't tied to a batch. It uses the back plane when it runs, which must live until then.
void VhlrBackPlane::forkTracer(SchedulerTaskMode mode) {
  m_fork->getTracers().forkTask(mode, [this] {
    executeRuntimeTask(useVhlrTraceTaskCostAccumulator(), [this] { return m_fork->traceNextBatch(); }, {});
  });
}

// Coroutines: while few batches wait, control goes straight back to whoever draws.

static PipeFork& getFork(_CoBase const& coRoutine) { return static_cast<PipeFork&>(*coRoutine.getPipe()); }
static PipeVhlrOutput& getOutput(_CoBase const& coRoutine) {
  return static_cast<PipeVhlrOutput&>(*coRoutine.getPipe());
}

double CoFork::urgency() const {
  // With 4 workers and 3 batches queued this is 5; it reaches 0 at 8 batches and is negative
  // beyond.
  return 2.0 * getVhlrMonitor().m_numWorkers - getFork(*this).getBackPlane().getNumQueued();
}
bool CoFork::step() { return true; }

double CoTracing::urgency() const {
  VhlrBackPlane const& backPlane = getFork(*this).getBackPlane();
  // With 4 workers this passes the urgency of CoFork from 6 ready batches on: 3 against 2.
  return backPlane.hasReadyBatch() ? backPlane.getNumQueued() * 0.5 : 0;
}
bool CoTracing::step() {
  VhlrBackPlane& backPlane = getFork(*this).getBackPlane();
  if (!backPlane.hasReadyBatch()) return true;
  backPlane.forkTracer(STM_COROUTINE);
  return false;
}

double CoVhlrOutput::urgency() const {
  PipeVhlrOutput const& output = getOutput(*this);
  return output.hasTracedBatch() ? output.getNumPending() * 0.1 : 0;
}
bool CoVhlrOutput::step() { return getOutput(*this).outputNextBatch(); }
