// The offset copies of an edge between which the surfaces along it stand.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/SurfaceAlongEdge.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SurfaceMaker";

namespace {

// The edge in stored order, moved along the normal of its face.
class SAHAlongEdgeNormal : public SplineApproximatorHelper {
 public:
  SAHAlongEdgeNormal(Edge const* edge, int faceIdx, double offset)
      : m_pEdge(edge), m_pFace(edge->getFace(faceIdx)), m_faceIdx(faceIdx), m_offset(offset) {}

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    EdgePnt edgePnt, edgeDeriv;
    if (Err const err = m_pEdge->evalUV(t, &edgePnt, deriv ? &edgeDeriv : nullptr)) return err;
    double const* const uv = edgePnt[m_faceIdx];
    XYZ onSurface;
    double d1[2][3], d2[2][2][3];
    m_pFace->getSurface()->evaluate(uv, onSurface, d1, deriv ? d2 : nullptr);
    XYZ const su = d1[0], sv = d1[1];
    XYZ direction;
    double length = 0;
    if (Err const err = findDirection(uv, su, sv, direction, &length)) return err;
    double const offset = m_offset * getSign();
    if (pnt) vecLinCom(1, onSurface, offset, direction, pnt);
    if (!deriv) return ERR_SUCCESS;

    double const* const duv = edgeDeriv[m_faceIdx];
    XYZ suTurn, svTurn, turn;
    vecLinCom(duv[0], d2[0][0], duv[1], d2[0][1], suTurn);
    vecLinCom(duv[0], d2[1][0], duv[1], d2[1][1], svTurn);
    vecDecompose(project(vecCross(suTurn, sv) + vecCross(su, svTurn)), direction, /*along=*/nullptr, turn);
    vecLinCom(1, su * duv[0] + sv * duv[1], offset / length, turn, deriv);
    return ERR_SUCCESS;
  }

 private:
  virtual XYZ project(XYZ const& normal) const { return normal; }

  // From Su x Sv to the normal of the face.
  double getSign() const { return isFaceAgainstParameters(m_pFace) ? -1 : 1; }

  // The unit vector of the projected Su x Sv, and the length that this had.
  Err findDirection(double const* uv, XYZ const& su, XYZ const& sv, double* direction, double* length) const {
    if (!vecUnit(project(vecCross(su, sv)), direction, length)) return ERR_SUCCESS;
    XYZ normal;
    m_pFace->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    return vecUnit(project(normal * getSign()), direction, length);
  }

  Edge const* m_pEdge;
  Face const* m_pFace;
  int m_faceIdx;
  double m_offset;
};

// The same along the normal projected into the plane across a unit vector.
class SAHAlongEdgeProjNormal : public SAHAlongEdgeNormal {
 public:
  SAHAlongEdgeProjNormal(Edge const* edge, int faceIdx, XYZ const& planeNormal, double offset)
      : SAHAlongEdgeNormal(edge, faceIdx, offset), m_planeNormal(planeNormal) {}

  // Ten times as strict about directions as other fits.
  Err checkFcn(double t, double const* pnt, double const* deriv, bool* split) override {
    if (!split) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SplineApproximatorHelper::checkFcn.");
    *split = true;
    XYZ exactPnt, exactDeriv;
    m_err = evaluateFcn(t, exactPnt, exactDeriv);
    if (m_err) return ERR_FAILURE;
    double const eps = TessEpsCntrl().getVertexEps();
    if (vecDistSqr(pnt, exactPnt) > eps * eps * (0.1 * 0.1)) return ERR_SUCCESS;
    constexpr double angleTol = 0.0001745329251994328;  // a hundredth of a degree
    double const angle = std::fabs(vecAngle(deriv, exactDeriv));
    *split = angle > angleTol && std::fabs(TWO_PI - angle) > angleTol;
    return ERR_SUCCESS;
  }

 private:
  XYZ project(XYZ const& normal) const override { return normal - m_planeNormal * vecDot(normal, m_planeNormal); }

  XYZ m_planeNormal;
};

Owner<GCurve> copyWithEnds(GCurve const& curve, XYZ* ends) {
  for (int end : {0, 1}) curve.getEnd(end, ends[end]);
  return curve.copy();
}

Owner<GCurve> copyAndMove(GCurve const& curve, XYZ const& way) {
  Owner<GCurve> moved = curve.copy();
  return moved->move(way) ? nullptr : std::move(moved);
}

}

// Splines

Owner<GCurve> SMAlongEdgeAndSpline::makeBottomCurve(GCurve const*, XYZ* ends) {
  return SMAlongEdgeAndSpline::makeTopCurve(/*edgeCurve=*/nullptr, ends);
}

Owner<GCurve> SMAlongEdgeAndSpline::makeTopCurve(GCurve const*, XYZ* ends) {
  int const n = m_pEdge->numPnts();
  if (!m_pApproximator || n < 2) return nullptr;
  m_pApproximator->m_InitParamSet.clear();
  for (int i = 0; i < n; ++i) m_pApproximator->m_InitParamSet.append(static_cast<double>(i) / (n - 1));
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  if (spline->approximateFcn(*m_pApproximator)) return nullptr;
  if (!m_pEdge->runsWithLoop(m_faceIdx)) spline->flip();
  spline->getEnds(ends[0], ends[1]);
  return spline;
}

Err SMAlongEdgeAndSpline::evaluateEnds(XYZ* ends) const {
  for (int end : {0, 1}) {
    double const t = m_pEdge->runsWithLoop(m_faceIdx) ? end : 1 - end;
    if (Err const err = m_pApproximator->evaluateFcn(t, ends[end], /*deriv=*/nullptr)) return err;
  }
  return ERR_SUCCESS;
}

// Along the normal of the face

SMAlongEdgeNormal::SMAlongEdgeNormal(Edge const& edge, int faceIdx, double bottomOffset, double topOffset)
    : SMAlongEdgeAndSpline(edge, faceIdx), m_bottomOffset(bottomOffset), m_topOffset(topOffset) {}

Owner<GCurve> SMAlongEdgeNormal::makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) {
  return makeOffsetCurve(m_bottomOffset, edgeCurve, ends);
}

Owner<GCurve> SMAlongEdgeNormal::makeTopCurve(GCurve const* edgeCurve, XYZ* ends) {
  return makeOffsetCurve(m_topOffset, edgeCurve, ends);
}

Owner<GCurve> SMAlongEdgeNormal::makeOffsetCurve(double offset, GCurve const* edgeCurve, XYZ* ends) {
  if (std::fabs(offset) <= DOUBLE_EPS) return copyWithEnds(*edgeCurve, ends);
  Face const* const face = m_pEdge->getFace(m_faceIdx);
  if (m_pEdge->numPnts() < 2 || !face || !face->getSurface()) return nullptr;
  m_pApproximator.reset(new SAHAlongEdgeNormal(m_pEdge, m_faceIdx, offset));
  if (face->surfaceType() != SURF_TYPE_PLANE) return SMAlongEdgeAndSpline::makeTopCurve(edgeCurve, ends);

  if (evaluateEnds(ends)) return A_FAIL(nullptr, 5, "SMAlongEdgeNormal - Failed to evaluate offsetCurve at end");
  XYZ normal;
  face->evaluate(m_pEdge->m_first[m_faceIdx], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  return copyAndMove(*edgeCurve, normal * offset);
}

// Along its projection

struct SMAlongEdgeProjNormal::ProjectedOffset {
  double distance;  // that the curve has to go for the face to go the offset asked for
  bool isRigid;     // the same direction everywhere
  XYZ rigidDirection;
};

SMAlongEdgeProjNormal::SMAlongEdgeProjNormal(Edge const& edge, int faceIdx, XYZ const& planeNormal, double bottomOffset,
                                             double topOffset, double projNormalTolerance)
    : SMAlongEdgeAndSpline(edge, faceIdx),
      m_planeNormal(planeNormal),
      m_bottomOffset(bottomOffset),
      m_topOffset(topOffset),
      m_projNormalTolerance(projNormalTolerance) {
  (void)m_planeNormal.unit();  // a null vector makes no curves
}

Owner<GCurve> SMAlongEdgeProjNormal::makeBottomCurve(GCurve const* edgeCurve, XYZ* ends) {
  return makeOffsetCurve(m_bottomOffset, edgeCurve, ends);
}

Owner<GCurve> SMAlongEdgeProjNormal::makeTopCurve(GCurve const* edgeCurve, XYZ* ends) {
  return makeOffsetCurve(m_topOffset, edgeCurve, ends);
}

Owner<GCurve> SMAlongEdgeProjNormal::makeOffsetCurve(double offset, GCurve const* edgeCurve, XYZ* ends) {
  if (std::fabs(offset) <= DOUBLE_EPS) return copyWithEnds(*edgeCurve, ends);
  int const n = m_pEdge->numPnts();
  if (!m_pEdge->getFace(m_faceIdx) || !m_planeNormal.isUnit() || n < 2) return nullptr;

  bool const horizontal = isHorizontal(*edgeCurve);
  ProjectedOffset found{offset, horizontal || edgeCurve->curveType() == GCT_LINE, {}};
  if (findProjectedOffset(offset, horizontal ? 1 : n + 1, &found)) return nullptr;
  m_pApproximator.reset(new SAHAlongEdgeProjNormal(m_pEdge, m_faceIdx, m_planeNormal, found.distance));
  if (!found.isRigid) {
    if (horizontal) A_WARN(8, "Horizontal curve should have returned already");
    return SMAlongEdgeAndSpline::makeTopCurve(edgeCurve, ends);
  }

  if (evaluateEnds(ends)) return A_FAIL(nullptr, 8, "Failed to eval offset at end");
  if (!horizontal) return copyAndMove(*edgeCurve, found.rigidDirection * found.distance);
  // The curve goes to the side on which the ends lie.
  XYZ start, tangent;
  edgeCurve->evaluate(/*normalized=*/true, 0, start, /*D1=*/nullptr, /*D2=*/nullptr, tangent);
  double const distance = std::fabs(found.distance);
  bool const isOnPositiveSide = vecDot(ends[0] - start, vecCross(tangent, m_planeNormal)) >= 0;
  return edgeCurve->offset(isOnPositiveSide ? distance : -distance, m_planeNormal);
}

bool SMAlongEdgeProjNormal::isHorizontal(GCurve const& edgeCurve) const {
  AffineSpan span;
  if (edgeCurve.findAffineSpan(&span) || span.dimension() > 2) return false;
  for (int i = 0; i < span.dimension(); ++i) {
    if (!vecsAreOrthogonal(span[i], m_planeNormal)) return false;
  }
  return true;
}

Err SMAlongEdgeProjNormal::findProjectedOffset(double offset, int numSamples, ProjectedOffset* found) const {
  constexpr double maxFactor = 10, minCosine = 1 - TENTH_DEGREE;
  Face const* const face = m_pEdge->getFace(m_faceIdx);
  for (int i = 0; i < numSamples; ++i) {
    EdgePnt pnt;
    if (Err const err = m_pEdge->evalUV(numSamples > 1 ? static_cast<double>(i) / (numSamples - 1) : 0, &pnt))
      return err;
    XYZ normal;
    face->evaluate(pnt[m_faceIdx], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    double const cosine = vecDot(normal, m_planeNormal);
    double const sine = guardedSqrt(1 - cosine * cosine);
    if (sine < m_projNormalTolerance) return ERR_PARALLEL;
    double const distance = offset * std::min(1 / sine, maxFactor);
    if (std::fabs(distance) > std::fabs(found->distance)) found->distance = distance;

    if (!found->isRigid) continue;
    XYZ direction = normal - m_planeNormal * cosine;
    found->isRigid = !direction.unit();
    if (i == 0) found->rigidDirection = direction;
    if (vecDot(direction, found->rigidDirection) < minCosine) found->isRigid = false;
  }
  return ERR_SUCCESS;
}
