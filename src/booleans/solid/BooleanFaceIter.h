// The faces of one operand of a Boolean, wherever they stand by now.
#pragma once

#include "basalt/Codes.h"
#include "topology/geometry/FaceIter.h"

// BooleanController::initBooleanFaceIter starts it.
class BooleanFaceIter {
 public:
  bool m_valid = false;
  bool m_useFaceIter = false;  // over an untouched geometry, else over an array
  ConstActiveFaceIter m_faceIter;
  Face* const* m_cur = nullptr;
  Face* const* m_begin = nullptr;
  Face* const* m_end = nullptr;

  bool isDone() const { return m_useFaceIter ? m_faceIter.isDone() : m_cur == m_end; }
  Face const* data() const { return m_useFaceIter ? m_faceIter.data() : *m_cur; }
  Err increment();
};
