// The images of curves under a bending map.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "solids/bending/GeometryBender.h"
#include "solids/sweptSurfaces/CreateSweptCurve.h"

static char const A_SOURCE[] = "GeometryBending";

namespace {

// The bent points of a curve, over the curve's own parameters.
class BentCurveApproximatorHelper : public SplineApproximatorHelper {
 public:
  // Both arguments are kept by reference and must outlive the helper. The curve has to be bound,
  // as its end parameters are read here; bendCurve checks that beforehand.
  BentCurveApproximatorHelper(GCurve const& curve, GeometryBender const& bender) : m_curve(curve), m_bender(bender) {
    for (int end : {0, 1}) m_InitParamSet.append(curve.getEndParam(end));
  }

  Err evaluateFcn(double param, double* pnt, double* deriv) override {
    XYZ source, sourceDeriv;
    m_curve.evaluate(/*normalized=*/false, param, source, deriv ? &sourceDeriv.x : nullptr);
    return m_bender.mapPointAndVector(source, sourceDeriv, pnt, deriv) ? ERR_FAILURE : ERR_SUCCESS;
  }

 private:
  GCurve const& m_curve;
  GeometryBender const& m_bender;
};

// A line along the guide line becomes the way of one of its ends along the bending curve.
Err bendParallelLine(GeometryBender const& bender, GLine const& line, bool sameSense, Owner<GCurve>& bentCurve) {
  XYZ ends[2];
  line.getEnds(ends[0], ends[1]);
  // Puts the ends in the direction of the guide line. A line that runs from guide parameter 7 to 3
  // is handled as 3 to 7, and the flip() below gives the result the line's own sense again.
  if (!sameSense) std::swap(ends[0], ends[1]);
  double lineParams[2], sweepParams[2];
  for (int end : {0, 1}) {
    if (bender.getGuideLine().projectPoint(ends[end], /*foot=*/nullptr, &lineParams[end])) return ERR_FAILURE;
  }
  // With the ends in order, the parameters must not fall. Equal ones pass.
  if (lineParams[1] < lineParams[0]) return A_FAIL(ERR_FAILURE, 5, "Inverted parameters in bendCurve.");
  for (int end : {0, 1}) {
    if (bender.lineParamToBendingCurveParam(lineParams[end], &sweepParams[end])) return ERR_FAILURE;
  }

  XYZ sweptPnt;
  // The sweep is anchored at the first end: its mapped point goes with sweepParams[0]. The second
  // end is not mapped itself and only sets where the sweep stops.
  if (bender.mapPoint(ends[0], sweptPnt)) return ERR_FAILURE;
  Owner<GCurve> swept;
  if (Err const err = createSweptCurve(bender.getBendingCurve(), sweptPnt, sweepParams[0], sweepParams,
                                       bender.getTransporter(), &bender.getTessEpsCntrl(), &swept))
    return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (!swept) return A_FAIL(ERR_FAILURE, 5, "createSweptCurve returned a null curve.");
  if (!sameSense) swept->flip();
  bentCurve = std::move(swept);
  return ERR_SUCCESS;
}

// All points of the curve lie in the cross-section through the origin of its span.
Err moveWithSection(GeometryBender const& bender, GCurve const& curve, AffineSpan const& span,
                    Owner<GCurve>& bentCurve) {
  // One transform serves the whole curve, because all its points share the section. So a moved
  // copy is enough, and no approximation is needed.
  Trf section;
  if (bender.getSectionTrfAtPnt(span.origin(), &section)) return ERR_FAILURE;
  Owner<GCurve> moved = curve.copy();
  if (!moved) return A_FAIL(ERR_FAILURE, 5, "Cannot copy curve.");
  if (moved->transform(section)) return ERR_FAILURE;
  bentCurve = std::move(moved);
  return ERR_SUCCESS;
}

}

// Tries the direct ways first: a line parallel to the guide line is swept, and a curve within one
// section is moved. What remains is approximated by a Hermite spline. bentCurve is assigned only
// on success, so after an error it still holds what it held before. ERR_SINGULAR from the sweep or
// the spline reaches the caller as such, so that it can be told from other failures.
Err GeometryBender::bendCurve(GCurve const* curve, Owner<GCurve>& bentCurve) const {
  if (!constructedOk() || !curve || !curve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GeometryBender::bendCurve.");
  if (curve->curveType() == GCT_LINE) {
    if (!curve->isKindOf(GLine::s_GetARunTimeClass()))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
    auto const& line = static_cast<GLine const&>(*curve);
    // Zero means not parallel, and the line goes on to the tests below. 1 means the same
    // direction, any other value the opposite one.
    if (int const sense = vecsAreParallel(line.getVec(), m_guideLine.getVec()))
      return bendParallelLine(*this, line, sense == 1, bentCurve);
  }

  AffineSpan span;
  bool isWithinSection = false;
  if (curve->findAffineSpan(&span) || span.isVecOrthogonalOrTangentToSpan(m_guideLine.getVec(), &isWithinSection))
    return ERR_FAILURE;
  if (isWithinSection) return moveWithSection(*this, *curve, span, bentCurve);

  // The helper refers to the curve and to this bender, and both outlast the approximation, which
  // ends within this call.
  BentCurveApproximatorHelper helper(*curve, *this);
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  Err evalErr = ERR_SUCCESS;
  if (spline->approximateFcn(helper, &evalErr)) return evalErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  bentCurve = std::move(spline);
  return ERR_SUCCESS;
}
