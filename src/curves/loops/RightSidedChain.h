// The chain that a picked curve belongs to.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"

class GCurve;
class GView;
class PickFilter;

// A curve of the caller's model, which knows its neighbours there.
class CurveInChainWrapper : public AObject {
  A_RUNTIME(CurveInChainWrapper, AObject)

 public:
  virtual Owner<CurveInChainWrapper> clone() const = 0;
  // New wrappers of the curves that touch an end, 0 for the start.
  virtual void getNbrs(int end, OwnerArr<CurveInChainWrapper const>* nbrs, PickFilter const* filter,
                       GView* view) const = 0;
  virtual GCurve const* getCurve() const = 0;
  virtual int getNbrEnd() const = 0;  // of a neighbour: the end that touches the curve it was found from
  virtual bool isSame(CurveInChainWrapper const& other) const = 0;
};

// Follows the picked curve in both directions. Where the chain branches it goes round what lies to its left, seen against the
// normal; without a normal it ends there. Every output may be null; a reversed curve runs against the picked one. The filter
// and the view go to the wrappers.
void computeRightSidedChain(CurveInChainWrapper const* picked, double const* normal,
                            OwnerArr<CurveInChainWrapper const>* chain, PickFilter const* filter, Arr<bool>* reversed,
                            OwnerArr<GCurve>* curves, bool* isOpen, int* pickedPosition, GView* view);

// The candidate that turns farthest to the right from the end of a curve; -1 when two are alike. The ends are those at the
// junction.
int getIdxOfCurveThatBestFollowsChain(GCurve const* curve, int end, Arr<GCurve const*> const& candidates,
                                      Arr<int> const& candidateEnds, double const* normal);
