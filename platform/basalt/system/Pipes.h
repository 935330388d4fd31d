// Pipes, and the coroutines that drive them on one thread.
#pragma once

#include <vector>

#include "basalt/containers/Owner.h"

// The hooks of a pipe; here they do nothing.
class _PipeBase {
 public:
  virtual ~_PipeBase();
  virtual void readySource();
  virtual void finishSource();
  virtual void readyTarget();
  virtual void finishTarget();
};

class PipeHolder {
 public:
  virtual ~PipeHolder();
  // Deletes the old pipe, owns the new one and calls its readyTarget. False for null.
  bool assignAndPrime(_PipeBase* pipe);
  void flush();  // finishTarget of the held pipe
  _PipeBase* getPipe() const { return m_pipe.get(); }

 private:
  Owner<_PipeBase> m_pipe;
};

class CoRoutineSet;

class _CoBase {
 public:
  virtual double urgency() const = 0;
  virtual bool step() = 0;  // true: control goes back to whoever invoked the set
  virtual ~_CoBase();

  void connect(CoRoutineSet* set, _PipeBase* pipe);
  void disconnect();
  _PipeBase* getPipe() const { return m_pipe; }

 private:
  friend class CoRoutineSet;
  CoRoutineSet* m_set = nullptr;
  _PipeBase* m_pipe = nullptr;
};

// Coroutines and their set may go in any order.
class CoRoutineSet {
 public:
  CoRoutineSet() = default;
  ~CoRoutineSet();
  CoRoutineSet(CoRoutineSet const&) = delete;

  // Steps the most urgent coroutine, again and again, but none whose urgency is 0 or less. Ends when a step answers
  // true or nothing is urgent. Among equals the one that was connected first.
  void invokeCoRoutines();

 private:
  friend class _CoBase;
  std::vector<_CoBase*> m_members;
};
