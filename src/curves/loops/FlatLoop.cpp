#include "curves/loops/FlatLoop.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/CurveKind.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"

static double getFarthestDist(GCurve const& curve, XYZ const& origin, XYZ const& normal) {
  constexpr int NUM_STEPS = 8;
  int const stride = getCurveKind(curve) == CurveKind::general ? 1 : NUM_STEPS / 2;  // three points tell of a circle
  double farthest = 0;
  for (int step = 0; step <= NUM_STEPS; step += stride) {
    XYZ pnt;
    curve.evaluate(/*normalized=*/true, double(step) / NUM_STEPS, pnt);
    farthest = std::max(farthest, std::abs(vecDot(pnt - origin, normal)));
  }
  return farthest;
}

static Trf makeProjection(XYZ const& origin, XYZ const& normal) {
  XYZ const axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  XYZ images[3];
  for (int i : {0, 1, 2}) images[i] = axes[i] - normal * vecDot(axes[i], normal);
  return Trf(images[0], images[1], images[2], normal * vecDot(origin, normal));
}

// Only a motion leaves a circle round, and its radius as it is to the last digit.
static Trf makeTurn(GCurve const& curve, XYZ const& normal, Trf const& projection) {
  XYZ start, flatStart, ownNormal;
  curve.getEnd(0, start);
  projection.transformPoint(start, flatStart);
  if (auto const* arc = dynamic_cast<GArc const*>(&curve))
    arc->getVecs(nullptr, nullptr, ownNormal, nullptr);
  else
    static_cast<GEllipse const&>(curve).getNorm(ownNormal);
  Trf turn;
  (void)turn.setToMinimalTransform(ownNormal, vecDot(ownNormal, normal) < 0 ? -normal : normal, start, flatStart);
  return turn;
}

Owner<CurveLoop> layFlat(CurveLoop const& loop, XYZ normal) {
  if (loop.numCurves() < 2 || !loop.first() || normal.unit()) return nullptr;
  XYZ origin;
  loop.first()->getEnd(0, origin);
  bool isUneven = false;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (!curve) return nullptr;
    double const dist = getFarthestDist(*curve, origin, normal);
    if (dist > TessDefaults::VertexEps) return nullptr;
    CurveKind const kind = getCurveKind(*curve);
    isUneven |= dist > DOUBLE_EPS && (kind == CurveKind::line || kind == CurveKind::arc);
  }
  if (!isUneven) return nullptr;

  // All or none: neighbours still have to meet.
  Trf const projection = makeProjection(origin, normal);
  Owner<CurveLoop> flat = loop.copy(/*keepTags=*/true);
  for (Owner<GCurve> const& curve : flat->getCurves()) {
    CurveKind const kind = getCurveKind(*curve);
    bool const isRound = kind == CurveKind::arc || kind == CurveKind::ellipse;
    if (curve->transform(isRound ? makeTurn(*curve, normal, projection) : projection)) return nullptr;
  }
  return flat;
}
