#include "solids/transports/TransportFactory.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "solids/transports/FrenetTransport.h"
#include "solids/transports/InterpolatedClosestFrameTransport.h"
#include "solids/transports/MaintainHorizontalTransport.h"

static char const A_SOURCE[] = "Transport";

namespace DebugModes {

DebugMode const UseFrenetTransport("UseFrenetTransport", 5,
                                   "This debug mode uses FrenetTransport for sweeps and swept blends instead of "
                                   "InterpolatedClosestFrame transport.");
DebugMode const UseHorizontalTransport("UseHorizontalTransport", 5,
                                       "This debug mode uses \"MaintainHorizontal\" transport for sweeps and swept "
                                       "blends instead of InterpolatedClosestFrame transport.");

}

Err getTransport(TransportType type, TessEpsCntrl const& tols, Owner<Transport>& out) {
  out.reset();
  switch (type) {
    case TRANSPORT_FRENET:
      out.reset(new FrenetTransport(tols));
      return ERR_SUCCESS;
    case TRANSPORT_CLOSEST_FRAME:
      out.reset(new InterpolatedClosestFrameTransport(tols));
      return ERR_SUCCESS;
    case TRANSPORT_HORIZONTAL:
      out.reset(new MaintainHorizontalTransport(tols, nullptr));
      return ERR_SUCCESS;
  }
  return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid or unrecognized transport type.");
}

OwnerArr<Transport> getTransportersListDefault(TessEpsCntrl const& tols, Arr<GCurve const*> const& pathCurves) {
  OwnerArr<Transport> transports;
  if (pathCurves.empty()) A_WARN(8, "Invalid input for getTransportersListDefault.");
  transports.resize(pathCurves.size());
  for (int i = 0; i < pathCurves.size(); ++i) {
    if (!pathCurves[i]) {
      A_WARN(8, "Null curve in getTransportersListDefault.");
      break;
    }
    if (pathCurves[i]->curveType() == GCT_HELIX) {
      transports.set(i, new FrenetTransport(tols));
    } else {
      transports.set(i, new InterpolatedClosestFrameTransport(tols));
    }
  }
  return transports;
}
