// A single curve loop for operations that take a list.
#pragma once

#include "curves/loops/CurveLoop.h"

// The loop stays its owner's.
class LentLoop {
 public:
  explicit LentLoop(CurveLoop* loop) { m_list.append(loop); }
  LentLoop(LentLoop const&) = delete;
  ~LentLoop() { m_list.release(0); }

  OwnerArr<CurveLoop> const& asList() const { return m_list; }

 private:
  OwnerArr<CurveLoop> m_list;
};
