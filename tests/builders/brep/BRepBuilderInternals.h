// Single steps of the builder, for tests.
#pragma once

#include "basalt/Geometry.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/edges/Edge.h"

// Lets tests run single steps of a BRepBuilder on edges and curves of their own, without building
// a whole shell. Most methods pass their arguments straight on, filling in those that the tests
// don't vary. addEdge enters an edge into the builder's maps, so it has to come before a step that
// looks the edge up there.
struct BRepBuilderInternals {
  BRepBuilder builder{BRepType::OpenShell};

  Err checkEdgeCurveAccuracy(GCurve const& curve, Edge const* edge, int faceIdx, bool* accurate) {
    return builder.checkEdgeCurveAccuracy(&curve, edge, faceIdx, accurate);
  }
  bool shouldUseCoEdgeUVCurve(Edge const* edge, int faceIdx, GCurve const& curve,
                              SurfParamSpaceCurve const& coEdgeCurve) {
    return builder.shouldUseCoEdgeUVCurve(edge, faceIdx, &curve, /*firstCoEdgeForEdge=*/true, &coEdgeCurve,
                                          /*prevEdge=*/nullptr);
  }
  Arr<UV> computeCoEdgeUVsFromUVCurve(Edge const* edge, int faceIdx, GCurve const& curve,
                                      SurfParamSpaceCurve const& coEdgeCurve, int numPnts) {
    Arr<UV> uvs;
    // A failure leaves no partial result, so tests can take an empty array for an error.
    if (builder.computeCoEdgeUVsFromUVCurve(edge, faceIdx, &curve, &coEdgeCurve, numPnts, &uvs)) uvs.clear();
    return uvs;
  }

  // Makes the builder know an edge that isn't in its geometry. The co-edge curves belong to its sides.
  void addEdge(Edge* edge, BRepBuilderEdgeGeometry const& geom, Owner<SurfParamSpaceCurve> coEdgeCurve,
               Owner<SurfParamSpaceCurve> otherCoEdgeCurve = {}) {
    BRepBuilderGeometryId const id = builder.getNextId_();
    builder.m_idCorrespondence.associate(id, edge);
    // A copy, so the caller keeps its geometry. The co-edge curves are handed over instead.
    builder.m_edgeIdToEdgeGeomMap[id] = geom.copy();
    // The key is the edge with its side, 0 or 1. Side 1 gets an entry even if no curve was given
    // for it, and that entry is then empty.
    builder.m_coEdgeUVCurveMap[{edge, 0}] = std::move(coEdgeCurve);
    builder.m_coEdgeUVCurveMap[{edge, 1}] = std::move(otherCoEdgeCurve);
  }
  Err retessellateEdge(Edge* edge, GeomValidationInfo const& info) { return builder.retessellateEdge(edge, info); }
  void dbgCheckEdgeGap(Edge const* prevEdge, Edge const* edge, Face const* face) {
    builder.dbgCheckEdgeGap(prevEdge, edge, face);
  }
  Err getCoEdgeFaceIdxAndFlippedFlag(Edge const* edge, bool isReversed, bool* isFirst, int* faceIdx, bool* flipped) {
    return builder.getCoEdgeFaceIdxAndFlippedFlag(edge, isReversed, isFirst, faceIdx, flipped);
  }
};
