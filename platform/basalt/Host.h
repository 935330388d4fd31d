// What the host and its other libraries supply.
#pragma once

#include <functional>

#include "basalt/Containers.h"
#include "basalt/Debug.h"
#include "basalt/Geometry.h"
#include "basalt/Text.h"

namespace DebugModes {
extern DebugMode const ZQPBRepBuilderValidateAll;
}  // Portico's only share: category 2, off
class MultiPlaneFilter;  // Nimbex; persistent in no table
class PointCloudFilter : public ReferenceableClass {
 public:
  static Owner<PointCloudFilter> createMultiPlaneFilter(Arr<SimplePlane> const& planes, int count);
  static MultiPlaneFilter const* extractMultiPlaneFilter_(PointCloudFilter const& f);
};  // null for another kind
class MultiPlaneFilter : public PointCloudFilter {
 public:
  Arr<SimplePlane> getPlanes() const;
  int getCount() const;
};  // getCount
class DataExchangeLogWrapper {
 public:
  static bool logMessage(int message, int severity, bool flag);
  static void setAnswer(std::function<bool(int, int, bool)> f);
};  // true by default
struct HostResources {
  static void setText(int resourceId, AString const& format);
};  // +; 54132 "ID_TESS_BUILD_ISSUE_MSG": "%s: %d (face set %d)"
struct SystemHooks {
  static bool inMiddleOfCrashProtection();
};  // false
