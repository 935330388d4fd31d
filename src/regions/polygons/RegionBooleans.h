// Booleans of polygonal regions: an outer polygon and its holes, all closed.
#pragma once

#include "basalt/Codes.h"
#include "regions/polygons/PolygonGraph.h"

// The results replace what the arrays held. Each region is an outer polygon, counter-clockwise, followed by its holes,
// clockwise. ERR_BAD_ARGUMENTS: a coordinate isn't finite or reaches UNSET_DOUBLE.
namespace RegionBooleans {

// Several Booleans of the same regions.
class BooleanProcessor {
 public:
  BooleanProcessor(Arr<Arr<double[2]>> const& red, Arr<Arr<double[2]>> const& blue);

  Err getABDifference(Arr<Arr<Arr<double[2]>>>& regions) const;  // red without blue
  Err getIntersection(Arr<Arr<Arr<double[2]>>>& regions) const;

 private:
  PolygonGraph m_graph;
};

Err getRegionDifference(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b, Arr<Arr<Arr<double[2]>>>& regions);
Err getRegionIntersection(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b,
                          Arr<Arr<Arr<double[2]>>>& regions);

}

// The union of two regions that overlap or have a side in common. False, and out stays as it is, unless that is one
// region.
bool gluePolygonalRegions(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b, Arr<Arr<double[2]>>& out);
