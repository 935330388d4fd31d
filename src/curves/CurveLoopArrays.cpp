#include "curves/CurveLoopArrays.h"

#include "basalt/Reports.h"
#include "curves/CurveLoop.h"

static char const A_SOURCE[] = "CurveLoopUtils";

OwnerArr<CurveLoop> copyCurveLoops(OwnerArr<CurveLoop> const& loops, bool keepTags) {
  OwnerArr<CurveLoop> copies;
  copies.reserve(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    if (loops[i])
      copies.append(loops[i]->copy(keepTags));
    else
      A_WARN(8, "Invalid input for copyCurveLoops() method. NULL curve loop passed in array to copy.");
  }
  return copies;
}

Err transformCurveLoops(Trf const& trf, OwnerArr<CurveLoop>* loops) {
  for (int i = 0; i < loops->size(); ++i)
    if ((*loops)[i] && (*loops)[i]->transformImpl(trf)) return ERR_FAILURE;
  return ERR_SUCCESS;
}
