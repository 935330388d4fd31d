// A full circle or a closed spline becomes two curves, since the edges of a face can't be closed.
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/SplitCurveTagGenerator.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

// The bounds of a curve, to be put back unless the change is kept.
class BoundsKeeper {
 public:
  explicit BoundsKeeper(GCurve& curve) : m_curve(&curve), m_wasBound(curve.isBound()) { curve.getEndParams(m_range); }
  BoundsKeeper(BoundsKeeper const&) = delete;
  ~BoundsKeeper() {
    if (!m_curve) return;
    if (m_wasBound) {
      m_curve->boundCurve(m_range);
    } else {
      m_curve->unBoundCurve();
    }
  }
  void keepChange() { m_curve = nullptr; }

 private:
  GCurve* m_curve;
  bool const m_wasBound;
  double m_range[2];
};

}

static void boundHalves(GCurve& first, GCurve& second) {
  double ends[2] = {0, 0};
  if (first.isBound() || !first.isParamCyclic(&ends[1])) first.getEndParams(ends);
  double const middle = (ends[0] + ends[1]) * 0.5;
  first.boundCurve(ends[0], middle);
  second.boundCurve(middle, ends[1]);
}

Err CurveLoop::splitIfClosedSingleCurveLoop(SplitCurveTagGenerator* tagGenerator, bool allowDegenerate) {
  bool isOpen = true;
  for (Owner<GCurve> const& curve : m_curves) {
    if (!curve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "This loop misses a curve");
    bool isDegenerate = false;
    if (computeCurveClosureInfo(curve.get(), getGapTol(), &isOpen, /*isSmooth=*/nullptr, &isDegenerate)) {
      return A_FAIL(ERR_FAILURE, 8, "Utility failure");
    }
    if (isDegenerate && allowDegenerate) isOpen = true;
    if ((isDegenerate && !allowDegenerate) || (!isOpen && numCurves() > 1)) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Troubled loop");
    }
  }
  if (isOpen) return ERR_SUCCESS;

  GCurve& curve = *first();
  int tags[2] = {-1, -1};
  if (tagGenerator && tagGenerator->getSplitTags(&curve, tags[0], tags[1])) {
    return A_FAIL(ERR_FAILURE, 8, "Tag generator failure");
  }
  Owner<GCurve> other = curve.copy();
  BoundsKeeper bounds(curve);
  boundHalves(curve, *other);
  for (GCurve const* half : {&curve, other.get()}) {
    bool isHalfOpen, isDegenerate = false;
    if (computeCurveClosureInfo(half, getGapTol(), &isHalfOpen, /*isSmooth=*/nullptr, &isDegenerate)) {
      return A_FAIL(ERR_FAILURE, 8, "Utility failure");
    }
    if (isDegenerate) return A_FAIL(ERR_FAILURE, 8, "Time to make this function a bit more sophisticated");
  }
  bounds.keepChange();
  curve.setTag(tags[0]);
  other->setTag(tags[1]);
  append(other.release());
  return ERR_SUCCESS;
}
