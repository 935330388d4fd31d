// A curve that is drawn a little off its place, towards the outside of what it lies on.
#pragma once

#include "basalt/Codes.h"
#include "basalt/geometry/XYZ.h"
#include "pictor/nodes/GNode.h"

// Normals along a curve.
class LinearInterpolationOfNormals {
  A_RUNTIME_PLAIN(LinearInterpolationOfNormals)

  Arr<double> m_params;  // ascending
  Arr<double[3]> m_normals;

  LinearInterpolationOfNormals();
  LinearInterpolationOfNormals(Arr<double> const& params, Arr<double[3]> const& normals);
  // Linear between neighbours, not made unit; outside, the end's normal. Fails without normals.
  Err evaluate(double t, double normal[3]) const;
};

class GCurveDisplayOffset : public GNode {
  A_RUNTIME(GCurveDisplayOffset, GNode)

  Owner<GCurve> m_curve;
  Owner<LinearInterpolationOfNormals> m_normals;

  GCurveDisplayOffset();
  ~GCurveDisplayOffset() override;
  Owner<GCurveDisplayOffset> copy() const;
  GNodeType getGNodeType() const override;
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;
};
