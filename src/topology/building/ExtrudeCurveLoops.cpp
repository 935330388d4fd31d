// Prisms over curve loops.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "solids/blends/BlendFaces.h"
#include "surfaces/analytic/Plane.h"
#include "topology/building/LentLoop.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

namespace {

// The planar ends of a prism. The top is the first face of the extrusion, so that it keeps the loops as they run.
class PrismCaps {
 public:
  PrismCaps(Geometry* geom, int bottomType, int topType, int capKey, ElementId gStyleId, ElementId materialId)
      : m_geom(geom),
        m_topHist(topType == -1 ? ExtrusionEnd1 : topType, capKey, -1),
        m_bottomHist(bottomType == -1 ? ExtrusionEnd0 : bottomType, capKey, -1),
        m_gStyleId(gStyleId),
        m_materialId(materialId) {}

  Face* addTop(Owner<Plane> plane) { return m_top = add(std::move(plane), m_topHist); }
  Face* addBottom(Owner<Plane> plane) { return m_bottom = add(std::move(plane), m_bottomHist); }

  // The loops before the failed one stay, and their envelopes have waited for the last.
  Err passOn(Err err) const {
    for (Face* cap : {m_top, m_bottom}) cap->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
    return err;
  }

 private:
  Face* add(Owner<Plane> plane, FaceHist const& hist) const {
    auto* const cap = new Face(&hist, plane.release(), m_geom, /*normalFlipped=*/false);
    if (m_gStyleId != -1) cap->setGStyleId(m_gStyleId);
    if (m_materialId != -1) cap->setRenderStyleId(m_materialId);
    return cap;
  }

  Geometry* m_geom;
  FaceHist m_topHist, m_bottomHist;
  ElementId m_gStyleId, m_materialId;
  Face *m_top = nullptr, *m_bottom = nullptr;
};

// The caps stand square to the direction, or with a reference curve along its tangent. Then the distance is measured along
// their normal, and the way along the direction is longer.
struct PrismFrame {
  XYZ x, y, z;
  double length;  // along the direction

  Err init(XYZ const& dir, double distance, XYZ tangent, bool followsTangent) {
    if (!followsTangent) vecDecompose(tangent, dir, /*along=*/nullptr, tangent);
    x = tangent;
    vecCross(dir, x, y);
    z = dir;
    if (followsTangent) vecCross(x, y, z);
    for (XYZ* axis : {&x, &y, &z}) {
      if (axis->unit()) return ERR_FAILURE;
    }
    length = distance;
    if (followsTangent) {
      double const cosine = vecDot(dir, x);
      length /= guardedSqrt(1 - cosine * cosine);
    }
    return ERR_SUCCESS;
  }
};

// Where the first curve tells the height of the caps. What lies beyond a piece of a spline may be anywhere; other curves go on
// in the plane of the loop. Closed splines pass 0 again after each period.
double findParamForHeight(GCurve const& curve) {
  if (curve.curveType() != GCT_HERMITE && curve.curveType() != GCT_NURBS) return 0;
  double param = 0, range[2];
  curve.adjustParamForPeriodicities(&param);
  if (curve.isParamWithin(param)) return 0;
  curve.getEndParams(range);
  return std::clamp(param, range[0], range[1]);
}

}

Err Geometry::extrudeCurveLoops(OwnerArr<CurveLoop> const& loops, double const* direction, double distance,
                                int bottomType, int topType, int capKey, int edgeKey, ElementId gStyleId,
                                ElementId materialId, GCurve* referenceCurve) {
  XYZ dir;
  if (loops.empty() || !loops[0] || !direction || vecUnit(direction, dir)) return ERR_BAD_ARGUMENTS;
  GCurve const* const reference = referenceCurve ? referenceCurve : loops[0]->first();
  if (!reference) return ERR_BAD_ARGUMENTS;

  XYZ start, tangent;
  reference->evaluate(/*normalized=*/false, 0, start, /*D1=*/nullptr, /*D2=*/nullptr, tangent);
  // Stored patterns lie along the axes of the caps. So these follow a piece of a spline in height alone.
  if (double const param = referenceCurve ? 0 : findParamForHeight(*reference); param != 0) {
    XYZ onPiece, alongPiece;
    reference->evaluate(/*normalized=*/false, param, onPiece, /*D1=*/nullptr, /*D2=*/nullptr, alongPiece);
    start = start + dir * vecDot(onPiece - start, dir);
    if (vecIsNull(vecCross(dir, tangent))) tangent = alongPiece;
  }
  PrismFrame frame;
  if (Err const err = frame.init(dir, distance, tangent, /*followsTangent=*/referenceCurve != nullptr)) return err;
  PrismCaps caps(this, bottomType, topType, capKey, gStyleId, materialId);
  Face* const top = caps.addTop(Owner<Plane>(new Plane(frame.x, frame.y, frame.z, start + dir * frame.length)));
  Face* const bottom = caps.addBottom(Owner<Plane>(new Plane(-frame.x, frame.y, -frame.z, start)));
  for (int i = 0; i < loops.size(); ++i) {
    Err const err = extrudeFromFaceToFace(top, bottom, dir, loops[i], /*newLoops=*/nullptr, capKey, edgeKey, gStyleId,
                                          materialId, /*moreLoopsFollow=*/i + 1 < loops.size());
    if (err) return caps.passOn(err);
  }
  return ERR_SUCCESS;
}

Err Geometry::extrudeCurveLoop(CurveLoop* loop, double const* direction, double distance, int bottomType, int topType,
                               int capKey, int edgeKey, ElementId gStyleId, ElementId materialId) {
  LentLoop const lent(loop);
  return extrudeCurveLoops(lent.asList(), direction, distance, bottomType, topType, capKey, edgeKey, gStyleId,
                           materialId);
}

Err Geometry::extrudeProjCurveLoops(OwnerArr<CurveLoop> const& loops, double const* joinDirection, double distance,
                                    double const* normal, double const* basePoint, int bottomType, int topType,
                                    int capKey, int edgeKey, ElementId gStyleId, ElementId materialId, double* xAxis,
                                    bool flip) {
  if (loops.empty()) return ERR_FAILURE;
  if (!almostEqual(1.0, vecLength(normal)) || !almostEqual(1.0, vecLength(joinDirection))) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Non-unit norm or joinDir vector passed to extrudeProjCurveLoops.");
  }
  auto const makePlane = [xAxis](XYZ const& norm, XYZ const& origin) {
    Owner<Plane> plane(new Plane(norm, origin));
    if (xAxis) plane->setVecs(xAxis, /*y=*/nullptr, norm, origin);
    return plane;
  };
  XYZ const up(normal), base(basePoint);
  PrismCaps caps(this, bottomType, topType, capKey, gStyleId, materialId);
  Face* const top = caps.addTop(makePlane(up, base + up * distance));
  Face* const bottom = caps.addBottom(makePlane(flip ? up : -up, base));
  if (flip) bottom->flipNormal();  // both ways the face looks down
  for (int i = 0; i < loops.size(); ++i) {
    Err const err = extrudeFromFaceToFace(top, bottom, joinDirection, loops[i], /*newLoops=*/nullptr, capKey, edgeKey,
                                          gStyleId, materialId, /*moreLoopsFollow=*/i + 1 < loops.size());
    if (err) return caps.passOn(err);
  }
  return ERR_SUCCESS;
}

Err Geometry::extrudeShellFromCurveLoop(CurveLoop* loop, double const* direction, double distance,
                                        ElementId elementId) {
  // A longer vector passes, and lengthens the way.
  if (1 - vecLength(direction) > DOUBLE_EPS || std::fabs(distance) <= DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  Trf translation;
  translation.setToTranslation(XYZ(direction) * distance);
  Owner<CurveLoop> const moved = loop->transformLoop(translation);
  if (!moved) return ERR_FAILURE;
  BlendHistInfo const histInfo(InvalidFaceHistType, InvalidFaceHistType, ExtrusionOfCurve, CurveProjConnection,
                               CurveProjection, elementId, BlendHistScheme(0));
  return createBlendSolidSideFaces(loop, moved.get(), histInfo, this, /*vertexPairs=*/nullptr) ? ERR_FAILURE
                                                                                               : ERR_SUCCESS;
}

Err Geometry::thickenAndExtrudeOpenCurves(CurveLoop* curves, double const* direction, double distance,
                                          double const* normal, double thickness, bool flag0, bool flag1,
                                          double* point) {
  Owner<CurveLoop> outline;
  if (Err const err = CurveLoop::thickenOpenCurves(curves, &outline, thickness, normal, flag0, flag1, point))
    return err;
  for (Owner<GCurve> const& curve : outline->getCurves()) {
    if (curve->isTooShort()) return ERR_TOO_SHORT;
  }
  return extrudeCurveLoop(outline.get(), direction, distance, -1, -1, -1, -1, ElementId(), ElementId());
}

Err Geometry::thickenAndExtrudeCurve(GCurve* curve, double const* direction, double distance, double const* normal,
                                     double thickness, bool flag0, bool flag1, double* point) {
  CurveLoop loop(/*open=*/true);
  loop.appendCopy(curve);  // the caller's curve keeps its style
  return thickenAndExtrudeOpenCurves(&loop, direction, distance, normal, thickness, flag0, flag1, point);
}
