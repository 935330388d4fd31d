// A chain of curves in the order in which it is traversed, with a flag that says whether it is open.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Counted.h"
#include "basalt/Objects.h"

class GCurve;

class CurveLoop : public AObject, public ReferenceableClass {
 public:
  A_RUNTIME(CurveLoop, AObject)

  void getCurveArray(Arr<GCurve const*>* out) const;
};
