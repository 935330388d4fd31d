// Makes frame transports.
#pragma once

#include "basalt/Containers.h"
#include "basalt/diagnostics/DebugMode.h"
#include "solids/transports/Transport.h"

namespace DebugModes {

// Both replace the transports of sweeps; the first one wins, and rules swept blends too.
extern DebugMode const UseFrenetTransport;
extern DebugMode const UseHorizontalTransport;

}

// What `out` held is deleted in any case.
Err getTransport(TransportType type, TessEpsCntrl const& tols, Owner<Transport>& out);

// One for each curve: Frenet transports for helices, else those of the closest frame. The slots from the first null curve
// on stay empty.
OwnerArr<Transport> getTransportersListDefault(TessEpsCntrl const& tols, Arr<GCurve const*> const& pathCurves);
