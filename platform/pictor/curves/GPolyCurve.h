// A chain of curves treated as one node.
#pragma once

#include "pictor/curves/GCurve.h"

// A node, not a curve: callers test for both separately.
class GPolyCurve : public GNode {
  A_RUNTIME(GPolyCurve, GNode)

 public:
  explicit GPolyCurve(int tag = -1);
  explicit GPolyCurve(OwnerArr<GCurve>& curves, int tag = -1);  // takes them; order kept, not checked
  GPolyCurve(GPolyCurve const& other);                          // with copies of the curves

  void dump(ADumpContext& context) const override;
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;  // false when a curve has an open end
  int getNumCurves() const { return m_curves.size(); }
  GCurve const* getCurve(int i) const { return m_curves[i]; }
  OwnerArr<GCurve>& getCurvesFW() { return m_curves; }
  Owner<GPolyCurve> copy() const;

 private:
  OwnerArr<GCurve> m_curves;
};
