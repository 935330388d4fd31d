/*
 * Copies the active faces of a body into plain curves, surfaces and loops, and replays them into a
 * builder. Co-edges refer to edges by their index in the list of curves, so that order must stay
 * fixed between reading and replaying.
 */
#include "builders/brep/SampleBRepInput.h"

#include <map>

#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

BRepInput::BRepInput(Geometry const& geom) {
  std::map<Edge const*, int> edgeNumbers;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    ::Face const* const face = it.data();
    faces.push_back({face->getSurface()->copy(/*copyEnvelope=*/false), face->isNormalFlipped(), {}});
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      std::vector<CoEdge>& coEdges = faces.back().loops.emplace_back();
      for (ConstEdgeLoopIter at(loop); !at.isDone(); at.increment()) {
        Edge const* const edge = at.data();
        // A shared edge is met again from its other face. The second emplace then keeps the first
        // number, so both co-edges refer to one curve.
        auto const [entry, isNew] = edgeNumbers.emplace(edge, static_cast<int>(edges.size()));
        if (isNew)
          edges.push_back(edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                             /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false));
        // The curve was taken along the edge, so a co-edge is reversed exactly when the edge runs
        // against the loop.
        coEdges.push_back({entry->second, !edge->runsWithLoop(edge->getSide(face))});
      }
    }
  }
}

void BRepInput::reverseCurve(int edge) {
  edges[edge]->flip();
  // Flipping the curve alone would turn its co-edges round, so each use of it changes its flag
  // too.
  for (Face& face : faces)
    for (std::vector<CoEdge>& loop : face.loops)
      for (CoEdge& coEdge : loop)
        if (coEdge.edge == edge) coEdge.isReversed = !coEdge.isReversed;
}

void BRepInput::addTo(BRepBuilder& builder) const {
  std::vector<BRepBuilderGeometryId> edgeIds;
  // Edges go in first, in list order, so that edgeIds can be looked up by a co-edge's index.
  for (Owner<GCurve> const& curve : edges) edgeIds.push_back(builder.addEdge(*BRepBuilderEdgeGeometry::create(*curve)));
  for (Face const& face : faces) {
    BRepBuilderGeometryId const faceId =
        builder.addFace(*BRepBuilderSurfaceGeometry::create(*face.surface), face.isFlipped);
    for (std::vector<CoEdge> const& loop : face.loops) {
      BRepBuilderGeometryId const loopId = builder.addLoop(faceId);
      for (CoEdge const& coEdge : loop) builder.addCoEdge(loopId, edgeIds[coEdge.edge], coEdge.isReversed);
      builder.finishLoop(loopId);
    }
    builder.finishFace(faceId);
  }
}
