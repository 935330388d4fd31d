#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"

// The unit tangent at the start (0) or the end (1) of a bounded path curve.
inline XYZ getPathTangent(GCurve const& curve, int end) {
  XYZ tangent;
  curve.evaluate(/*normalized=*/false, curve.getEndParam(end), nullptr, nullptr, nullptr, tangent);
  return tangent;
}
