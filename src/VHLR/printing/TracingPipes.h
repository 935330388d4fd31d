// The stages of parallel tracing: lines are batched on the drawing thread, traced by tasks, a batch each, and their
// visible pieces are output on the drawing thread in the order in which the lines came.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "VHLR/bsp/ArrPool.h"
#include "VHLR/printing/TracingPumps.h"
#include "basalt/Threads.h"

class PipeFork;
class PipeVhlrOutput;

// Holds at most one record of the pool, taken with the first line.
class LazyVhlrArr {
 public:
  LazyVhlrArr() = default;
  ~LazyVhlrArr() { giveBack(); }
  LazyVhlrArr(LazyVhlrArr const&) = delete;

  PooledArr* get() const { return m_record; }
  void append(Owner<GLineVhlr> line);
  void adopt(PooledArr* record);  // gives back the one that it holds
  PooledArr* detach();
  void giveBack();

 private:
  PooledArr* m_record = nullptr;
};

class VhlrPipeBase : public _PipeBase {
 public:
  virtual void flushBatch() = 0;
  virtual void processLine(Owner<GLineVhlr> line);  // here the line is dropped
  virtual int getSequenceForPush() { return m_sequence; }

  void push(Owner<GLineVhlr> line);
  void reserve(int numLines);
  void setSequence(int sequence) { m_sequence = sequence; }
  // Takes the lines of the record through processLine; the record then collects what comes of them.
  void pushBatch(PooledArr* record);

 protected:
  void refillBatch(PooledArr* record);  // the same, when what is held has been flushed as far as need be

  int m_sequence = 0;
  LazyVhlrArr m_batch;
  std::atomic<int> m_numLines{0};  // passed on so far
};

// The coroutines of a viewport, which share the drawing thread.
class CoFork : public _CoBase {
 public:
  double urgency() const override;
  bool step() override;
};
class CoTracing : public _CoBase {
 public:
  double urgency() const override;
  bool step() override;
};
class CoVhlrOutput : public _CoBase {
 public:
  double urgency() const override;
  bool step() override;
};

// The list of batches, between the drawing thread and the tasks.
class VhlrBackPlane : public Mux::ChannelSwitchingTask {
 public:
  void attachPipes(PipeFork* fork);
  // The drawing thread appends a batch, gives the coroutines their turn and forks a task.
  void enqueueBatch(PooledArr* record);
  // Null: the end mark.
  void linkBatch(PooledArr* record);
  // The oldest batch that no task has taken, once another one or the end mark follows it. Null: none.
  PooledArr* popReadyBatch();
  void drainQueue();
  void dropQueue();  // no task finds a batch any more
  void forkTracer(SchedulerTaskMode mode);

  bool hasReadyBatch() const;
  int getNumQueued() const { return m_numQueued; }

 private:
  MultiThreadedScope m_scope{true};
  PipeFork* m_fork = nullptr;
  PipeVhlrOutput* m_output = nullptr;
  // Guards the list: a batch that was taken may be output and reused while another task still looks at it.
  mutable std::mutex m_lock;
  PooledArr* m_tail = nullptr;
  PooledArr* m_head = nullptr;
  std::atomic<int> m_numQueued{0};
};

class PipeFork : public VhlrPipeBase {
 public:
  PipeFork(GProcessorVhlr* processor, PipeVhlrOutput* output);
  ~PipeFork() override;  // unless the pipe was finished, waits for the tasks that still trace

  void readyTarget() override;
  void finishTarget() override;
  void flushBatch() override;
  int getSequenceForPush() override { return ++m_numIssued; }

  bool traceNextBatch();  // false: none was ready
  PipeVhlrOutput* getOutput() const { return m_output; }
  ThreadMonitor& getTracers() const { return *m_tracers; }
  VhlrBackPlane& getBackPlane() { return m_backPlane; }

 private:
  void traceBatch(PooledArr* record);

  int m_numIssued = 0;
  GProcessorVhlr* const m_processor;
  PipeVhlrOutput* const m_output;
  std::shared_ptr<ThreadMonitor> const m_tracers;  // the output's, which may go first
  VhlrBackPlane m_backPlane;
  CoTracing m_coTracing;
  CoFork m_coFork;
  bool m_isFinished = false;
};

// Made for one batch, by the task that traces it.
class PipeTracing : public VhlrPipeBase {
 public:
  PipeTracing(GProcessorVhlr* processor, PipeVhlrOutput* output, PumpTracing* pump);
  ~PipeTracing() override;  // passes its batch on also after a failure: the list of batches still holds it

  void finishTarget() override;
  void flushBatch() override;
  void processLine(Owner<GLineVhlr> line) override;

 private:
  GProcessorVhlr* const m_processor;
  PipeVhlrOutput* const m_output;
  PumpTracing* const m_pump;
};

class PipeVhlrOutput : public VhlrPipeBase {
 public:
  explicit PipeVhlrOutput(GOutputVhlrPrint* output);
  ~PipeVhlrOutput() override;  // drops what isn't output, once no task traces it any more

  void readyTarget() override;
  void finishTarget() override;
  void flushBatch() override;
  void processLine(Owner<GLineVhlr> line) override;

  bool hasTracedBatch() const;
  bool outputNextBatch();  // true: there was none
  void countTracedBatch() { ++m_numPending; }
  int getNumPending() const { return m_numPending; }
  CoRoutineSet& getCoRoutines() { return m_coRoutines; }
  std::shared_ptr<ThreadMonitor> const& getTracers() const { return m_tracers; }

 private:
  friend class VhlrBackPlane;  // puts the first batch at the head

  void pushTracedBatch(PooledArr* record);
  void checkOrder(int sequence);

  GOutputVhlrPrint* const m_output;
  // The tasks of this viewport alone: other threads may print as well.
  std::shared_ptr<ThreadMonitor> const m_tracers = std::make_shared<ThreadMonitor>("VhlrTracers");
  PooledArr* m_toOutput = nullptr;   // the oldest batch that isn't output
  std::atomic<int> m_numPending{0};  // traced and not output
  int m_lastSequence = -1;
  CoRoutineSet m_coRoutines;
  CoVhlrOutput m_coOutput;
};
