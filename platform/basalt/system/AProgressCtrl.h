// How long operations tell the host of their progress and let it stop them.
#pragma once

// The host derives from it; nothing happens here. An operation that was stopped answers ERR_STOPPED.
class AProgressCtrl {
 public:
  virtual ~AProgressCtrl() = default;
  virtual void setRange(int /*lo*/, int /*hi*/) {}
  virtual void setPos(int /*pos*/, int /*sub*/ = 0) {}
  virtual void advance(int /*steps*/, int /*sub*/ = 0) {}
  virtual bool shouldStop() { return false; }
};
