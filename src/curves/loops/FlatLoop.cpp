#include "curves/loops/FlatLoop.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/ArcConstruction.h"
#include "curves/CurveKind.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

static bool isLineOrArc(GCurve const& curve) {
  CurveKind const kind = getCurveKind(curve);
  return kind == CurveKind::line || kind == CurveKind::arc;
}

static std::array<XYZ, 3> getPoints(GCurve const& curve) {
  std::array<XYZ, 3> pnts;
  for (int i : {0, 1, 2}) curve.evaluate(/*normalized=*/true, i / 2.0, pnts[i]);
  return pnts;
}

static Owner<GCurve> layFlat(GCurve const& curve, XYZ const& origin, XYZ const& normal) {
  std::array<XYZ, 3> pnts = getPoints(curve);
  for (XYZ& pnt : pnts) pnt = pnt - normal * vecDot(pnt - origin, normal);
  Owner<GCurve> flat(getCurveKind(curve) == CurveKind::line ? static_cast<GCurve*>(new GLine(pnts[0], pnts[2]))
                                                            : create3PntArc(pnts[0], pnts[2], pnts[1]));
  if (flat) flat->setTag(curve.getTag());
  return flat;
}

Owner<CurveLoop> layFlat(CurveLoop const& loop, XYZ normal) {
  if (loop.numCurves() < 2 || !loop.first() || normal.unit()) return nullptr;
  XYZ origin;
  loop.first()->getEnd(0, origin);
  double farthest = 0;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (!curve) return nullptr;
    if (!isLineOrArc(*curve)) continue;
    for (XYZ const& pnt : getPoints(*curve)) farthest = std::max(farthest, std::abs(vecDot(pnt - origin, normal)));
  }
  if (farthest <= DOUBLE_EPS || farthest > TessDefaults::VertexEps) return nullptr;

  // All or none: neighbours still have to meet.
  Owner<CurveLoop> flat(new CurveLoop(loop.isOpen()));
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Owner<GCurve> moved = isLineOrArc(*curve) ? layFlat(*curve, origin, normal) : nullptr;
    flat->appendOwned(moved ? std::move(moved) : curve->copy());
  }
  return flat;
}
