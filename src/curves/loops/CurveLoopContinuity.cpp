// Where the curves of a loop fail to meet.
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

GCurve const* toPointer(Owner<GCurve> const& curve) { return curve.get(); }
GCurve const* toPointer(GCurve const* curve) { return curve; }

// Infinite lines and full circles have no ends to meet at.
bool isGap(GCurve const& before, GCurve const& after, double tol) {
  if (!before.isBound() || !after.isBound()) return true;
  XYZ end, start;
  before.evaluate(true, 1, end);
  after.evaluate(true, 0, start);
  return vecDistSqr(end, start) > tol * tol;
}

bool isFlagValid(OpenFlagValidationType type, bool flaggedOpen, bool isOpen) {
  switch (type) {
    case ValidateNever:
      return true;
    case ValidateIfOpen:
      return !flaggedOpen || isOpen;
    case ValidateIfClosed:
      return flaggedOpen || !isOpen;
    case ValidateAlways:
      break;
  }
  return flaggedOpen == isOpen;
}

}

double CurveLoop::getGapTol() { return TessEpsCntrl().getVertexEps(); }

template <class CurvePointer>
Err CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(Arr<CurvePointer> const& curves, double tol,
                                                             bool* isContinuous, bool* isOpen, Arr<int>* gapIndices) {
  if (isContinuous) *isContinuous = false;
  if (isOpen) *isOpen = true;
  if (gapIndices) gapIndices->clear();
  if (!(tol > 0) || (!isContinuous && !isOpen && !gapIndices))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for CurveLoop::computeContinuityAndClosureOfCurveArrayForTol.");
  int const count = curves.size();
  for (CurvePointer const& curve : curves) {
    if (toPointer(curve)) continue;
    A_WARN(8, "Null curve in CurveLoop.");
    return ERR_BAD_ARGUMENTS;
  }

  bool continuous = true, open = count == 0;
  if (count == 1) {
    if (computeCurveClosureInfo(toPointer(curves[0]), tol, &open, nullptr, nullptr)) return ERR_FAILURE;
    if (open && gapIndices) gapIndices->append(0);
  } else {
    for (int i = 0; i < count && (continuous || gapIndices); ++i) {
      GCurve const &before = *toPointer(curves[i > 0 ? i - 1 : count - 1]), &after = *toPointer(curves[i]);
      if (!isGap(before, after, tol)) continue;
      open = true;
      if (i > 0 || !before.isBound() || !after.isBound()) continuous = false;
      if (gapIndices) gapIndices->append(i);
    }
  }
  if (isContinuous) *isContinuous = continuous;
  if (isOpen) *isOpen = open;
  return ERR_SUCCESS;
}

template Err CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(Arr<Owner<GCurve>> const&, double, bool*, bool*,
                                                                      Arr<int>*);
template Err CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(Arr<GCurve const*> const&, double, bool*, bool*,
                                                                      Arr<int>*);

Err CurveLoop::computeCurveClosureInfo(GCurve const* curve, double tol, bool* isOpen, bool* isSmooth,
                                       bool* isDegenerate) {
  for (bool* out : {isOpen, isSmooth, isDegenerate})
    if (out) *out = false;
  if (!curve || !(tol > 0) || !isOpen)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeCurveClosureInfo.");
  bool closed = false, smooth = false;
  if (curve->computeCurveClosureGivenTol(tol, &closed, &smooth)) return ERR_FAILURE;
  *isOpen = !closed;
  if (isSmooth) *isSmooth = smooth;
  if (isDegenerate) *isDegenerate = curve->isDegenerate(tol);
  return ERR_SUCCESS;
}

Err CurveLoop::computeContinuityAndClosureForTol(double tol, bool* isContinuous, bool* isOpen,
                                                 Arr<int>* gapIndices) const {
  if (!(tol > 0)) {
    A_WARN(5, "Invalid input for CurveLoop::computeContinuityAndClosureForTol.");
    if (isContinuous) *isContinuous = false;
    if (isOpen) *isOpen = true;
    if (gapIndices) gapIndices->clear();
    return ERR_BAD_ARGUMENTS;
  }
  return computeContinuityAndClosureOfCurveArrayForTol(m_curves, tol, isContinuous, isOpen, gapIndices);
}

Err CurveLoop::computeContinuityAndClosure(bool* isContinuous, bool* isOpen, Arr<int>* gapIndices) const {
  return computeContinuityAndClosureForTol(getGapTol(), isContinuous, isOpen, gapIndices) ? ERR_FAILURE : ERR_SUCCESS;
}

void CurveLoop::updateOpenStatus(TessEpsCntrl const& tols) {
  bool open;
  if (computeContinuityAndClosureForTol(tols.getVertexEps(), nullptr, &open, nullptr))
    A_WARN(8, "computeContinuityAndClosureForTol failed in CurveLoop::updateOpenStatus.");
  else
    m_open = open;
}

bool CurveLoop::isValid(TessEpsCntrl const* tols, OpenFlagValidationType type) const {
  if (find(nullptr) >= 0) return false;
  bool continuous, open;
  if (computeContinuityAndClosureForTol(tols ? tols->getVertexEps() : getGapTol(), &continuous, &open, nullptr))
    return A_FAIL(false, 8, "computeContinuityAndClosureForTol failed in CurveLoop::isValid.");
  if (!continuous) return false;
  if (type < ValidateNever || type > ValidateAlways)
    return A_FAIL(false, 8, "Unexpected value for openFlagValidationType. Please file a SPR.");
  return isFlagValid(type, isOpen(), open);
}

bool CurveLoop::isContinuousWithinTolerance(double tol, OpenFlagValidationType type, bool* isClosed) const {
  if (isClosed) *isClosed = false;
  if (!(tol > 0)) return A_FAIL(false, 5, "Invalid input for CurveLoop::isContinuousWithinTolerance.");
  bool continuous, open;
  if (computeContinuityAndClosureForTol(tol, &continuous, &open, nullptr)) return false;
  if (isClosed) *isClosed = !open;
  if (!continuous) return false;
  if (type < ValidateNever || type > ValidateAlways)
    A_WARN(8, "Unexpected value for openFlagValidationType; treating it as ValidateAlways.");
  return isFlagValid(type, isOpen(), open);
}
