// Transports with the default tolerances.
#pragma once

#include <gtest/gtest.h>

#include "pictor/curves/Tolerances.h"
#include "solids/transports/TransportFactory.h"

// Checks that the factory delivers the requested kind, so callers can loop over kinds without
// asking again.
inline Owner<Transport> makeTransport(TransportType type = TRANSPORT_FRENET) {
  Owner<Transport> transport;
  EXPECT_EQ(getTransport(type, TessEpsCntrl(), transport), ERR_SUCCESS);
  EXPECT_EQ(transport->transportType(), type);
  return transport;
}
