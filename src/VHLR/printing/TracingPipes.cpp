/*
 * Moves lines through three pipes by handing on pooled records. PipeFork numbers the lines and
 * queues its batches on the back plane; traceBatch empties a record through a short-lived
 * PipeTracing, which refills it with what tracing yields and sets BATCH_TRACED. PipeVhlrOutput
 * takes records only from the head of the list, so an unflagged one holds up those behind it. The
 * fork pipe must therefore finish before the output pipe.
 */
#include "VHLR/printing/TracingPipes.h"

#include <utility>

#include "VHLR/printing/GOutputVhlrPrint.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "VHLR/printing/VhlrMonitor.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

// Of the record's flags.
static constexpr uint32_t BATCH_TRACED = 0x20;

static constexpr int MAX_BATCH_SIZE = 128;

// For destructors: of an abandoned viewport nobody wants to know what failed.
static void waitFor(ThreadMonitor& tracers) {
  try {
    tracers.destroyRootTask();
  } catch (...) {
  }
}

// Batches

void LazyVhlrArr::append(Owner<GLineVhlr> line) {
  if (!m_record) m_record = getArrCache().take();
  m_record->m_lines.append(std::move(line));
}

void LazyVhlrArr::adopt(PooledArr* record) {
  giveBack();
  m_record = record;
}

PooledArr* LazyVhlrArr::detach() { return std::exchange(m_record, nullptr); }

void LazyVhlrArr::giveBack() {
  if (m_record) getArrCache().give(detach());
}

void VhlrPipeBase::processLine(Owner<GLineVhlr>) {}

// PipeFork overrides getSequenceForPush to count up, so there each line gets a new number; the
// other pipes stamp the current m_sequence, which pieces of one line share.
void VhlrPipeBase::push(Owner<GLineVhlr> line) {
  line->m_sequence = getSequenceForPush();
  m_batch.append(std::move(line));
}

void VhlrPipeBase::reserve(int numLines) {
  PooledArr const* const held = m_batch.get();
  // With 100 lines held, 28 more still fit and 29 cause a flush. Zero forces a flush of whatever
  // record is held, even an empty one.
  if (held && held->m_lines.size() + numLines > (numLines == 0 ? -1 : MAX_BATCH_SIZE)) flushBatch();
}

void VhlrPipeBase::pushBatch(PooledArr* record) {
  reserve(record->m_lines.size());
  refillBatch(record);
}

void VhlrPipeBase::refillBatch(PooledArr* record) {
  OwnerArr<GLineVhlr> lines;
  lines.swap(record->m_lines);
  // Must come before adopt, which would give the held record back to the pool with its lines
  // unflushed.
  if (m_batch.get() && !m_batch.get()->m_lines.empty()) flushBatch();
  m_batch.adopt(record);
  record->m_lines.reserve(lines.size());
  for (int i = 0; i < lines.size(); ++i) processLine(Owner<GLineVhlr>(lines.release(i)));
  // Flushes an empty record too: a batch without visible pieces still has to be flagged as traced,
  // or the output would stop at it.
  if (m_batch.get()) flushBatch();
}

// Fork

PipeFork::PipeFork(GProcessorVhlr* processor, PipeVhlrOutput* output)
    : m_processor(processor), m_output(output), m_tracers(output->getTracers()) {
  m_backPlane.attachPipes(this);
}

PipeFork::~PipeFork() {
  if (m_isFinished) return;
  m_backPlane.dropQueue();
  waitFor(*m_tracers);
}

void PipeFork::readyTarget() {
  m_coTracing.connect(&m_output->getCoRoutines(), this);
  m_coFork.connect(&m_output->getCoRoutines(), this);
}

void PipeFork::finishTarget() {
  if (m_batch.get()) flushBatch();
  // The last batch becomes ready only through this end mark, so it has to be linked before the
  // queue is drained.
  m_backPlane.linkBatch(nullptr);
  m_coFork.disconnect();
  m_backPlane.drainQueue();
  m_tracers->destroyRootTask();
  m_coTracing.disconnect();
  getVhlrMonitor().m_numForked += m_numLines;
  // Set last, so that after an exception on the way here the destructor still drops the queue and
  // waits.
  m_isFinished = true;
}

void PipeFork::flushBatch() {
  m_numLines += m_batch.get()->m_lines.size();
  m_backPlane.enqueueBatch(m_batch.detach());
}

bool PipeFork::traceNextBatch() {
  PooledArr* const record = m_backPlane.popReadyBatch();
  if (record) traceBatch(record);
  return record != nullptr;
}

void PipeFork::traceBatch(PooledArr* record) {
  // Every batch gets its own pump and pipe, so concurrent calls share no batch under construction.
  PumpTracing pump;
  pump.prime(m_processor, m_output);
  static_cast<PipeTracing*>(pump.getPipe())->pushBatch(record);
  pump.flush();
}

// Tracing

PipeTracing::PipeTracing(GProcessorVhlr* processor, PipeVhlrOutput* output, PumpTracing* pump)
    : m_processor(processor), m_output(output), m_pump(pump) {}

PipeTracing::~PipeTracing() {
  if (m_batch.get()) flushBatch();
}

void PipeTracing::finishTarget() { getVhlrMonitor().m_numTraced += m_numLines; }

void PipeTracing::flushBatch() {
  // Counted first, while the record still belongs to this pipe.
  m_numLines += m_batch.get()->m_lines.size();
  m_batch.detach()->m_flags |= BATCH_TRACED;  // from here on the drawing thread may output and reuse it
  m_output->countTracedBatch();
}

void PipeTracing::processLine(Owner<GLineVhlr> line) { m_processor->traceLine(*m_pump, std::move(line)); }

// Output

PipeVhlrOutput::PipeVhlrOutput(GOutputVhlrPrint* output) : m_output(output) {}

PipeVhlrOutput::~PipeVhlrOutput() {
  if (!m_toOutput) return;
  waitFor(*m_tracers);
  while (m_toOutput) getArrCache().give(std::exchange(m_toOutput, m_toOutput->m_next));
}

void PipeVhlrOutput::readyTarget() {
  getVhlrMonitor().refreshPrivateProfileSettings(false);
  getVhlrMonitor().refreshTracerSettings();
  m_coOutput.connect(&m_coRoutines, this);
}

void PipeVhlrOutput::finishTarget() {
  if (m_batch.get()) flushBatch();
  // All that was forked is traced by now.
  while (hasTracedBatch()) m_coRoutines.invokeCoRoutines();
  m_coOutput.disconnect();
  getVhlrMonitor().m_numOutput += m_numLines;
}

// Unlike the other pipes, this one keeps the emptied record; the next adopt returns it to the
// pool.
void PipeVhlrOutput::flushBatch() {
  OwnerArr<GLineVhlr>& lines = m_batch.get()->m_lines;
  m_numLines += lines.size();
  m_output->flushLines(lines);
  lines.clear();
}

// All visible pieces of one line go to the output together.
void PipeVhlrOutput::processLine(Owner<GLineVhlr> line) {
  // For pieces numbered 7, 7, 8 the third flushes the first two. Forked numbers start at 1 and
  // m_sequence at 0, so the first line counts as new.
  if (line->m_sequence != m_sequence) {
    if (m_batch.get()) flushBatch();
    m_sequence = line->m_sequence;
    checkOrder(m_sequence);
  }
  push(std::move(line));
}

void PipeVhlrOutput::checkOrder(int sequence) {
  // Only warns; the lower number then becomes the reference, so 5, 4, 5 warns once.
  if (sequence <= m_lastSequence) A_WARN(5, "Vhlr drawing out of order due to parallel processing");
  m_lastSequence = sequence;
}

bool PipeVhlrOutput::hasTracedBatch() const { return m_toOutput && (m_toOutput->m_flags & BATCH_TRACED); }

bool PipeVhlrOutput::outputNextBatch() {
  if (!hasTracedBatch()) return A_FAIL(true, 8, "toOutputList corrupted");
  // The head moves on first, because the record may return to the pool once its lines are output.
  pushTracedBatch(std::exchange(m_toOutput, m_toOutput->m_next));
  return false;
}

void PipeVhlrOutput::pushTracedBatch(PooledArr* record) {
  A_REQUIRE(--m_numPending >= 0);
  reserve(1);
  refillBatch(record);
}
