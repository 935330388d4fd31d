// What tests count and measure on whole bodies.
#pragma once

#include <gtest/gtest.h>

#include "topology/geometry/Geometry.h"

inline double getVolume(Geometry const& body) {
  double volume = 0;
  EXPECT_EQ(body.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  return volume;
}

inline int countActiveEdges(Geometry const& body) {
  Arr<Edge const*> edges;
  body.getEdges(edges, /*activeOnly=*/true);
  return edges.size();
}
