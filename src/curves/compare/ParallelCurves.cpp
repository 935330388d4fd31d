// Whether curves are translates of each other, and whether circles share their axis.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// Bounded lines are compared by their ends, wherever their origins are.
Err linesAreParallel(GLine const* line1, GLine const* line2, bool* parallel, double* offset, bool bounded) {
  if (vecsAreParallel(line1->getVec(), line2->getVec()) != 1) return ERR_SUCCESS;
  double offsets[2][3];
  for (int end = 0; end < 2; ++end) {
    double pnt1[3], pnt2[3];
    line1->evaluate(bounded, end, pnt1);
    line2->evaluate(bounded, end, pnt2);
    vecSub(pnt2, pnt1, offsets[end]);
  }
  *parallel = !bounded || vecAlmostEqual(offsets[0], offsets[1]);
  vecScale(offsets[0], 1, offset);
  return ERR_SUCCESS;
}

template <class Kind>
Err conicsAreParallel(Kind const* curve1, Kind const* curve2, bool* parallel, double* offset, bool bounded) {
  Conic const a(*curve1), b(*curve2);
  *parallel = almostEqual(a.getXRadius(), b.getXRadius()) && almostEqual(a.getYRadius(), b.getYRadius()) &&
              vecsAreParallel(a.getXDir(), b.getXDir()) == 1 && vecsAreParallel(a.getYDir(), b.getYDir()) == 1;
  for (int end = 0; end < 2 && bounded; ++end)
    *parallel = *parallel && almostEqual(curve1->getEndParam(end), curve2->getEndParam(end));
  vecSub(b.getCentre(), a.getCentre(), offset);
  return ERR_SUCCESS;
}

template <class Kind>
using Comparison = Err (*)(Kind const*, Kind const*, bool* parallel, double* offset, bool bounded);

template <class Kind>
Err compareAs(Comparison<Kind> compare, GCurve const* curve1, GCurve const* curve2, bool* parallel, double* offset,
              bool bounded) {
  auto const *kind1 = dynamic_cast<Kind const*>(curve1), *kind2 = dynamic_cast<Kind const*>(curve2);
  if (kind1 && kind2) return compare(kind1, kind2, parallel, offset, bounded);
  return A_FAIL(ERR_FAILURE, curve1->curveType() == GCT_HELIX ? 8 : 5, "curveType and downcast are inconsistent.");
}

Err compareByKind(GCurve const* curve1, GCurve const* curve2, bool* parallel, double* offset, bool bounded) {
  switch (curve1->curveType()) {
    case GCT_LINE:
      return compareAs<GLine>(linesAreParallel, curve1, curve2, parallel, offset, bounded);
    case GCT_ARC:
      return compareAs<GArc>(conicsAreParallel, curve1, curve2, parallel, offset, bounded);
    case GCT_ELLIPSE:
      return compareAs<GEllipse>(conicsAreParallel, curve1, curve2, parallel, offset, bounded);
    case GCT_HERMITE:
      return compareAs<GHermiteSpline>(hermiteSplinesAreParallel, curve1, curve2, parallel, offset, bounded);
    case GCT_NURBS:
      return compareAs<GNurbSpline>(nurbSplinesAreParallel, curve1, curve2, parallel, offset, bounded);
    case GCT_HELIX:
      return compareAs<GCylindricalHelix>(cylindricalHelixesAreParallel, curve1, curve2, parallel, offset, bounded);
    default:
      A_WARN(5, "Missing case in curvesAreParallel.");
      return ERR_FAILURE;
  }
}

}

Err curvesAreParallel(GCurve const* curve1, GCurve const* curve2, bool* parallel, double* offset, bool bounded) {
  if (parallel) *parallel = false;
  if (offset) vecZero(offset);
  if (!curve1 || !curve2 || !parallel || (bounded && !(curve1->isBound() && curve2->isBound())))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curvesAreParallel");
  if (curve1->curveType() != curve2->curveType()) return ERR_SUCCESS;
  bool found = false;
  double foundOffset[3] = {0, 0, 0};
  if (Err const err = compareByKind(curve1, curve2, &found, foundOffset, bounded)) return err;
  *parallel = found;
  if (offset && found) vecScale(foundOffset, 1, offset);
  return ERR_SUCCESS;
}

namespace {

bool haveOneAxis(GArc const& arc1, GArc const& arc2) {
  double normal1[3], normal2[3], between[3];
  arc1.getVecs(nullptr, nullptr, normal1, nullptr);
  arc2.getVecs(nullptr, nullptr, normal2, nullptr);
  vecSub(arc2.getCenter(), arc1.getCenter(), between);
  return vecsAreParallel(normal1, normal2) &&
         (vecLength(between) <= TessEpsCntrl().getVertexEps() || vecsAreParallel(between, normal1));
}

// Seen from the axis, an end of one arc lies inside the other, or both begin and end together.
Err findEndFacing(GArc const& arc, GArc const& other, bool* faces) {
  for (int end = 0; end < 2; ++end) {
    double pnt[3], param;
    int atEnd;
    bool inside;
    arc.getEnd(end, pnt);
    if (other.projectPoint(pnt, nullptr, &param, /*normalized=*/false, nullptr, nullptr, /*extended=*/true))
      return ERR_FAILURE;
    if (!other.isParamWithin(param, &atEnd)) continue;
    if (atEnd != -1) {
      arc.evaluate(true, 0.5, pnt);
      if (other.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, nullptr, &inside)) return ERR_FAILURE;
      if (!inside) continue;
    }
    *faces = true;
    return ERR_SUCCESS;
  }
  return ERR_SUCCESS;
}

}

Err arcsAreParallel(GArc const* arc1, GArc const* arc2, bool bounded, bool* parallel) {
  if (parallel) *parallel = false;
  if (!arc1 || !arc2 || !parallel || (bounded && !(arc1->isBound() && arc2->isBound())))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for arcsAreParallel.");
  if (!haveOneAxis(*arc1, *arc2)) return ERR_SUCCESS;
  bool faces = !bounded;
  if (!faces && findEndFacing(*arc1, *arc2, &faces)) return ERR_FAILURE;
  if (!faces && findEndFacing(*arc2, *arc1, &faces)) return ERR_FAILURE;
  *parallel = faces;
  return ERR_SUCCESS;
}
