/*
 * Each Boolean puts both regions into a PolygonGraph, splits its edges where they cross,
 * classifies them and lets getRegions choose areas by a test on red and blue. BooleanProcessor
 * does the first steps once, in its constructor, so that its const methods differ only in the
 * test; the free functions and gluePolygonalRegions start from new input on each call.
 */
#include "regions/polygons/RegionBooleans.h"

static bool isCommon(bool red, bool blue) { return red && blue; }

namespace RegionBooleans {

BooleanProcessor::BooleanProcessor(Arr<Arr<double[2]>> const& red, Arr<Arr<double[2]>> const& blue)
    : m_graph(red, blue) {
  m_graph.splitAtIntersections();
  m_graph.classifyEdges();
}

Err BooleanProcessor::getABDifference(Arr<Arr<Arr<double[2]>>>& regions) const {
  return m_graph.getRegions([](bool red, bool blue) { return red && !blue; }, regions);
}

Err BooleanProcessor::getIntersection(Arr<Arr<Arr<double[2]>>>& regions) const {
  return m_graph.getRegions(isCommon, regions, /*startsAtLowest=*/true);
}

Err getRegionDifference(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b, Arr<Arr<Arr<double[2]>>>& regions) {
  return BooleanProcessor(a, b).getABDifference(regions);
}

Err getRegionIntersection(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b,
                          Arr<Arr<Arr<double[2]>>>& regions) {
  PolygonGraph graph(a, b);
  // Comes before the split, so that the split already works on the joined edges.
  graph.joinEdgesOutside();
  graph.splitAtIntersections();
  graph.classifyEdges();
  return graph.getRegions(isCommon, regions, /*startsAtLowest=*/true);
}

}

bool gluePolygonalRegions(Arr<Arr<double[2]>> const& a, Arr<Arr<double[2]>> const& b, Arr<Arr<double[2]>>& out) {
  PolygonGraph graph(a, b);
  graph.splitAtIntersections();
  graph.classifyEdges();
  Arr<Arr<Arr<double[2]>>> regions;
  // An error code and a count other than one end alike: two squares that lie apart give 2 regions.
  if (graph.getRegions([](bool red, bool blue) { return red || blue; }, regions) || regions.size() != 1) return false;
  out = std::move(regions.front());
  return true;
}
