#include "curves/loops/CurveLoop.h"

CurveLoopCIter* CurveLoop::initIter(CurveLoopCIter* it) const {
  it->init(this);
  return it;
}

CurveLoopIter* CurveLoop::initIter(CurveLoopIter* it) const {
  it->init(this);
  return it;
}

void CurveLoopIter::init(CurveLoop const* loop) {
  m_loop = loop;
  m_index = 0;
}

GCurve* CurveLoopIter::data() const { return m_loop->getCurves()[m_index].get(); }
bool CurveLoopIter::isDone() const { return m_index >= m_loop->numCurves(); }
bool CurveLoopIter::isLast() const { return m_index == m_loop->numCurves() - 1; }

CurveLoopCIter::CurveLoopCIter(CurveLoopIter const& other) : m_index(other.m_index), m_loop(other.m_loop) {}

void CurveLoopCIter::init(CurveLoop const* loop) {
  m_loop = loop;
  m_index = 0;
}

GCurve const* CurveLoopCIter::data() const { return m_loop->getCurves()[m_index].get(); }
bool CurveLoopCIter::isDone() const { return m_index >= m_loop->numCurves(); }
bool CurveLoopCIter::isLast() const { return m_index == m_loop->numCurves() - 1; }

bool CurveLoopCIter::moveNext_() {
  int const count = m_loop->numCurves();
  if (count == 0) return false;
  m_index = m_iterationStarted ? m_index + 1 : 0;
  m_iterationStarted = true;
  return m_index < count;
}

Owner<GCurve> CurveLoopCIter::getCurrent_() const {
  Owner<GCurve> curveCopy = data()->copy();
  if (curveCopy) curveCopy->setTag(data()->getTag());
  return curveCopy;
}

void CurveLoopCIter::reset_() {
  m_index = 0;
  m_iterationStarted = false;
}
