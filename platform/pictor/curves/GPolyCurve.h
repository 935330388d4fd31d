// A chain of curves treated as one node.
#pragma once

#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GNode.h"

class GPolyCurve : public GNode {  // getGNodeType 30
 public:
  explicit GPolyCurve(int tag = -1);
  explicit GPolyCurve(OwnerArr<GCurve>& curves, int tag = -1);  // takes them; order kept, not checked
  int getNumCurves() const;
  GCurve const* getCurve(int i) const;
  OwnerArr<GCurve>& getCurvesFW();
  Owner<GPolyCurve> copy() const;
};
