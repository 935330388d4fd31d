#include "basalt/system/Pipes.h"

_PipeBase::~_PipeBase() = default;
void _PipeBase::readySource() {}
void _PipeBase::finishSource() {}
void _PipeBase::readyTarget() {}
void _PipeBase::finishTarget() {}

PipeHolder::~PipeHolder() = default;

bool PipeHolder::assignAndPrime(_PipeBase* pipe) {
  m_pipe.reset(pipe);
  if (pipe) pipe->readyTarget();
  return pipe != nullptr;
}

void PipeHolder::flush() {
  if (m_pipe) m_pipe->finishTarget();
}

_CoBase::~_CoBase() { disconnect(); }

void _CoBase::connect(CoRoutineSet* set, _PipeBase* pipe) {
  disconnect();
  m_set = set;
  m_pipe = pipe;
  if (set) set->m_members.push_back(this);
}

void _CoBase::disconnect() {
  if (m_set) std::erase(m_set->m_members, this);
  m_set = nullptr;
  m_pipe = nullptr;
}

CoRoutineSet::~CoRoutineSet() {
  while (!m_members.empty()) m_members.back()->disconnect();
}

void CoRoutineSet::invokeCoRoutines() {
  for (;;) {
    _CoBase* next = nullptr;
    double highest = 0;
    for (_CoBase* member : m_members) {
      double const urgency = member->urgency();
      if (urgency > highest) {
        next = member;
        highest = urgency;
      }
    }
    if (!next || next->step()) return;
  }
}
