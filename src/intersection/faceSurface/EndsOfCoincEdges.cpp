/*
 * Looks at the corners where an edge outside the surface meets one that lies in it, and appends a
 * boundary point there if the corner is reflex and no earlier point covers it. The parameters that
 * came in are gathered by edge before the walk, so the points appended during it play no part in
 * later checks. A corner has to pass the test of its shape before the known points are searched.
 */
#include "intersection/faceSurface/EndsOfCoincEdges.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/faceSurface/BoundaryPntArrays.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using ParamsOnEdges = crs::MultiMap<Edge const*, double>;

// Whether the edge is known to meet the surface at its end, or so close to it that it doesn't leave the surface between.
bool isFoundAtEnd(ParamsOnEdges const& params, Edge const* edge, double end, Surface const& surface, double vertexEps) {
  auto const [first, last] = params.equal_range(edge);
  // One edge may hold several points, and one near enough will do. For a point at 0.2 and the end
  // at 0 the place at 0.1 is tested; if it can't be evaluated or projected, the point doesn't
  // count.
  return std::any_of(first, last, [&](auto const& found) {
    XYZ between;
    double foot[2], dist = 0;
    return !edge->evalxyz((found.second + end) / 2, between, nullptr, nullptr) &&
           !surface.projectPntToSurf(between, foot, &dist) && dist <= vertexEps;
  });
}

// Whether the corner between two edges reaches into the face, so that both would go on across it.
bool isReflexCorner(Edge const& edge, WhichEnd end, Edge const& neighbour, Face const& face) {
  // At its end an edge that runs with the loop comes first, and so does one that runs against it
  // at its start (false == false).
  bool const isFirst = edgeRunsWithLoop(&edge, edge.getSide(&face)) == (end == END_OF_EDGE);
  XYZ dirBefore, dirBehind, normal;
  if ((isFirst ? edge : neighbour).evalxyz(1, &face, nullptr, dirBefore, nullptr) ||
      (isFirst ? neighbour : edge).evalxyz(0, &face, nullptr, dirBehind, nullptr) || dirBefore.unit() ||
      dirBehind.unit()) {
    return false;
  }
  face.evaluate((end == START_OF_EDGE ? edge.m_first : edge.m_last)[edge.getSide(&face)], nullptr, nullptr, nullptr,
                normal);
  // With unit directions (1,0,0) before and (0,-1,0) behind and the normal (0,0,1) the volume is
  // -1: reflex. A straight passage gives 0 and is left out.
  return vecVolume(dirBefore, dirBehind, normal) < -DOUBLE_EPS;
}

}

Err addEndsOfCoincEdges(Face const& face, Surface const& surface, double vertexEps,
                        crs::Set<Edge const*> const& coincEdges, BoundaryPntArrays pnts) {
  if (coincEdges.empty()) return ERR_SUCCESS;
  ParamsOnEdges params;
  for (int i = 0; i < pnts.size(); ++i) params.emplace(pnts.m_edges[i], pnts.m_edgeParams[i]);
  for (EdgeLoopIter it(&face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    if (coincEdges.contains(edge)) continue;
    for (WhichEnd const end : {START_OF_EDGE, END_OF_EDGE}) {
      Edge const* const neighbour = getNeighbourAtEnd(edge, end, &face).m_pEdge;
      double const param = end == START_OF_EDGE ? 0 : 1;
      if (!coincEdges.contains(neighbour) || !isReflexCorner(*edge, end, *neighbour, face) ||
          isFoundAtEnd(params, edge, param, surface, vertexEps)) {
        continue;
      }
      XYZ xyz;
      UV surfUV;
      if (edge->evalxyz(param, xyz, nullptr, nullptr)) return ERR_FAILURE;
      Err const err = surface.projectPntToSurf(xyz, surfUV);
      if (err && err != ERR_SINGULAR) return ERR_FAILURE;
      // The five arrays run in parallel, so what can fail comes before the first append.
      pnts.m_edges.append(edge);
      pnts.m_edgeParams.append(param);
      pnts.m_edgePnts.append(end == START_OF_EDGE ? edge->m_first : edge->m_last);
      pnts.m_surfUVs.append(surfUV);
      pnts.m_xyzPnts.append(xyz);
    }
  }
  return ERR_SUCCESS;
}
