#include "curves/CurvePredicates.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"

static char const A_SOURCE[] = "CurveUtil";

Err computeCurveLoopExtents(CurveLoop const* loop, double const* origin, double const* dir1, TessEpsCntrl const& tols,
                            double* below1, double* above1, double const* dir2, double* below2, double* above2,
                            double* radius) {
  double dirs[2][3];
  if (!loop || !origin || !dir1 || vecUnit(dir1, dirs[0]) ||
      (dir2 && (vecUnit(dir2, dirs[1]) || !vecsAreOrthogonal(dirs[0], dirs[1]))))
    return ERR_BAD_ARGUMENTS;
  int const numDirs = dir2 ? 2 : 1;
  double below[2] = {-UNSET_DOUBLE, -UNSET_DOUBLE}, above[2] = {-UNSET_DOUBLE, -UNSET_DOUBLE}, radiusSqr = 0;
  Arr<double[3]> pnts;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (tessellateCurve(curve.get(), TessellationTols(tols), nullptr, &pnts)) return ERR_FAILURE;
    for (auto const& pnt : pnts) {
      double fromOrigin[3], distSqr = 0;
      vecSub(pnt, origin, fromOrigin);
      for (int i = 0; i < numDirs; ++i) {
        double const along = vecDot(fromOrigin, dirs[i]);
        below[i] = std::max({below[i], -along, 0.0});
        above[i] = std::max({above[i], along, 0.0});
        distSqr += along * along;
      }
      if (!(distSqr >= 0)) return A_FAIL(ERR_FAILURE, 5, "Bad CurveLoop for computeCurveLoopExtents");
      if (dir2) radiusSqr = std::max(radiusSqr, distSqr);
    }
  }
  double* const outputs[2][2] = {{below1, above1}, {below2, above2}};
  for (int i = 0; i < 2; ++i) {
    if (outputs[i][0]) *outputs[i][0] = below[i];
    if (outputs[i][1]) *outputs[i][1] = above[i];
  }
  if (radius) *radius = std::sqrt(radiusSqr);
  return ERR_SUCCESS;
}

Err getXyPolyApproxAndBBox(GCurve const* curve, Arr<double[2]>* polygon, Envelope* box) {
  polygon->clear();
  Arr<double[3]> pnts;
  if (Err const err = tessellateCurve(curve, TessellationTols(TessEpsCntrl()), nullptr, &pnts)) return err;
  for (auto const& pnt : pnts) {
    polygon->append(pnt);
    box->updateEnvelopeForPnt(pnt);
  }
  return ERR_SUCCESS;
}

bool pointProjectsWithinCurve(GCurve const* curve, double const* pnt) {
  bool inside = false;
  if (!curve->projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, nullptr, &inside, /*extended=*/true))
    return inside;
  if (curve->curveType() == GCT_ARC) {
    dbgPrintf("is projectErr handled properly fired\n");
    return inside;
  }
  return A_FAIL(false, 8, "is projectErr handled properly?");
}

bool isPntToLeftOfCurve(double const* pnt, GCurve const* curve, double const* normal) {
  double foot[3], t, tangent[3], fromFoot[3];
  if (curve->projectPoint(pnt, foot, &t, /*normalized=*/false, nullptr, nullptr, /*extended=*/true)) return false;
  curve->evaluate(false, t, nullptr, nullptr, nullptr, tangent);
  vecSub(pnt, foot, fromFoot);
  return vecVolume(normal, tangent, fromFoot) > DOUBLE_EPS;
}

bool isNonEditableGCurve(GCurve const* curve, bool flag) {
  return curve && flag && (curve->curveType() == GCT_HERMITE || curve->curveType() == GCT_NURBS);
}

bool doPolygonsIntersect(Arr<double[2]> const& a, Arr<double[2]> const& b) {
  auto const getSideBox = [](Arr<double[2]> const& polygon, int i) {
    Envelope box;
    box.updateEnvelopeForPnt(polygon[i]);
    box.updateEnvelopeForPnt(polygon[(i + 1) % polygon.size()]);
    return box;
  };
  Envelope boxB;
  boxB.updateEnvelopeForPnts(b);
  for (int i = 0; i < a.size(); ++i) {
    Envelope const side = getSideBox(a, i);
    if (!side.intersect(boxB, DOUBLE_EPS)) continue;
    for (int j = 0; j < b.size(); ++j)
      if (side.intersect(getSideBox(b, j), DOUBLE_EPS) &&
          boundLinesIntersect2d(a[i], a[(i + 1) % a.size()], b[j], b[(j + 1) % b.size()], DOUBLE_EPS) != CIT_NONE)
        return true;
  }
  return false;
}

void ShiftCurveToHeihghtOfOther(GCurve* curve, GCurve const* other, double const* dir) {
  double up[3], starts[2][3], displacement[3];
  if (vecUnit(dir ? dir : vecGetBasis(2), up)) return;
  curve->getEnd(0, starts[0]);
  other->getEnd(0, starts[1]);
  vecSub(starts[1], starts[0], displacement);
  vecDecompose(displacement, up, displacement);
  if (vecLength(displacement) >= DOUBLE_EPS) (void)curve->move(displacement);
}
