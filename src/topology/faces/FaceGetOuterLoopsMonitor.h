// Whether the loops of a face are told apart on several threads.
#pragma once

#include "basalt/system/ThreadMonitor.h"

class FaceGetOuterLoopsMonitor : public ThreadMonitor {
 public:
  FaceGetOuterLoopsMonitor() : ThreadMonitor("FaceGetOuterLoopsMonitor") {}
  bool getPerformanceOptimizationsSetting(AString* value) const override;
};

FaceGetOuterLoopsMonitor& getFaceGetOuterLoopsMonitor();
