// Single steps of the builder, for tests.
#pragma once

#include "basalt/Geometry.h"
#include "builders/brep/BRepBuilder.h"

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
    if (builder.computeCoEdgeUVsFromUVCurve(edge, faceIdx, &curve, &coEdgeCurve, numPnts, &uvs)) uvs.clear();
    return uvs;
  }
};
