// What the host and its other libraries supply.
#pragma once

#include <functional>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/system/AString.h"
#include "basalt/system/PointCloudFilter.h"

namespace DebugModes {
extern DebugMode const ZQPBRepBuilderValidateAll;  // the interface library's, for the builder of solids
}

// The log that the host keeps while it imports or exports.
class DataExchangeLogWrapper {
 public:
  // The host's answer: whether to go on. True until it supplies one.
  static bool logMessage(int message, int severity, bool flag);
  static void setAnswer(std::function<bool(int message, int severity, bool flag)> f);
};

// Texts by number, for AString::formatRes.
struct HostResources {
  static void setText(int resourceId, AString const& format);
};

struct SystemHooks {
  static bool inMiddleOfCrashProtection();  // false
};
