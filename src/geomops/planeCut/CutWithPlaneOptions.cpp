#include "geomops/planeCut/CutWithPlaneOptions.h"

namespace DebugModes {

DebugMode const KVE_DISABLECUTWITHPLANEFIX2("KVE_DISABLECUTWITHPLANEFIX2", 5,
                                            "Plane cuts of single faces don't handle edges that lie in the plane.");
DebugMode const KVE_DISABLECUTWITHPLANEFIX3(
    "KVE_DISABLECUTWITHPLANEFIX3", 5,
    "No plane cut handles edges that lie in the plane, as in older versions of massing.");
DebugMode const KVE_ENABLECUTWITHPLANEFIX4("KVE_ENABLECUTWITHPLANEFIX4", 5,
                                           "Every plane cut handles edges that lie in the plane.");

}

bool edgesInCutPlaneAreHandled(CutWithPlaneOptions const& options) {
  if (DebugModes::KVE_ENABLECUTWITHPLANEFIX4.isSet()) return true;
  return options.getHandleEdgeInCutPlane() && !DebugModes::KVE_DISABLECUTWITHPLANEFIX3.isSet();
}
