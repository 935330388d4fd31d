#include "solids/helix/CheckHelixLoops.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/ProfilePosition.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateHelix";

namespace {

Err checkCurves(OwnerArr<CurveLoop> const& loops, bool* onlyLines) {
  *onlyLines = true;
  for (int i = 0; i < loops.size(); ++i) {
    if (!loops[i] || loops[i]->isOpen()) return ERR_BAD_ARGUMENTS;
  }
  for (int i = 0; i < loops.size(); ++i) {
    for (Owner<GCurve> const& curve : loops[i]->getCurves()) {
      if (!curve || !curve->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded curve.");
      *onlyLines &= curve->curveType() == GCT_LINE;
    }
  }
  return ERR_SUCCESS;
}

// In the coordinates of the frame.
Err checkLine(GCurve const& curve, Trf const& worldToFrame, double tol) {
  if (!dynamic_cast<GLine const*>(&curve)) return A_FAIL(ERR_FAILURE, 5, "Invalid line.");
  for (int end : {0, 1}) {
    XYZ pnt;
    curve.getEnd(end, pnt);
    worldToFrame.transformPoint(pnt);
    bool const isOnAxis = std::hypot(pnt.x, pnt.y) <= tol;
    if (!isOnAxis && !(std::fabs(pnt.y) <= tol && pnt.x >= 0)) return ERR_BAD_ARGUMENTS;
  }
  return ERR_SUCCESS;
}

}

Err checkHelixLoops(OwnerArr<CurveLoop> const& loops, double const* origin, double const* xDir, double const* axis,
                    Geometry const* geometry, bool bUseExactHelix) {
  if (!origin || !xDir || !axis || !geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for checkHelixLoops.");
  XYZ yDir;
  vecCross(axis, xDir, yDir);
  Trf const frame(xDir, yDir, axis, origin);
  double scale = 0;
  if (!frame.isConformal(/*mirrors=*/nullptr, &scale) || !almostEqual(scale, 1)) return ERR_BAD_ARGUMENTS;
  Trf worldToFrame;
  if (frame.getInverse(&worldToFrame)) return ERR_FAILURE;

  if (loops.empty()) return ERR_BAD_ARGUMENTS;
  bool onlyLines = true;
  if (Err const err = checkCurves(loops, &onlyLines)) return err;
  if (onlyLines) {
    for (int i = 0; i < loops.size(); ++i) {
      for (Owner<GCurve> const& curve : loops[i]->getCurves())
        if (Err const err = checkLine(*curve, worldToFrame, geometry->getVertexTol())) return err;
    }
    return ERR_SUCCESS;
  }
  if (!bUseExactHelix) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Curve of type other than line is allowed only when bUseExactHelix is true.");
  }

  GLine const axisLine(origin, XYZ(origin) + XYZ(axis));
  for (int i = 0; i < loops.size(); ++i) {
    Arr<PositionOverAxis> positions;
    auto position = PositionOverAxis::PositionUnknown;
    if (Err const err = computeLoopCurvePositionsOverAxis(*loops[i], yDir, &axisLine, positions, position)) return err;
    if (position != PositionOverAxis::PositiveSide) return ERR_BAD_ARGUMENTS;
  }
  return ERR_SUCCESS;
}
