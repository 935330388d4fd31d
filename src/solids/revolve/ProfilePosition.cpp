#include "solids/revolve/ProfilePosition.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopArrays.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "RevolveUtils";

namespace {

using enum PositionOverAxis;

bool isNegative(PositionOverAxis p) { return p == NegativeSide || p == NegativeSideTouchingAxis; }

PositionOverAxis addTouch(PositionOverAxis p) {
  return p == NegativeSide ? NegativeSideTouchingAxis : p == PositiveSide ? PositiveSideTouchingAxis : p;
}

PositionOverAxis combine(PositionOverAxis a, PositionOverAxis b) {
  if (a == PositionUnknown || a == OnAxis) return b;
  if (b == PositionUnknown || b == OnAxis) return a;
  if (isNegative(a) != isNegative(b) || a == CrossesAxis || b == CrossesAxis) return CrossesAxis;
  return a == b ? a : addTouch(isNegative(a) ? NegativeSide : PositiveSide);
}

// A curve in the coordinates of the frame that it turns in.
class LocalProfile {
 public:
  // The curve may leave its side of the plane by the tolerance.
  LocalProfile(Trf const& worldToLocal, double tol) : m_worldToLocal(worldToLocal), m_tol(tol) {}

  Err setCurve(GCurve const& curve) {
    m_curve = curve.copy();
    return m_curve->transform(m_worldToLocal);
  }

  Err computePosition(bool* planar, PositionOverAxis* position) const {
    double range[2], lo[3], hi[3];
    if (m_curve->getGeomParamRange(range) || m_curve->computeSegmentBBox(range[0], range[1], lo, hi))
      return ERR_FAILURE;
    *planar = std::abs(lo[1]) < m_tol && std::abs(hi[1]) < m_tol;
    *position = classifyExtent(lo[0], hi[0]);
    int const type = m_curve->curveType();
    bool const hasTightBox = type == GCT_LINE || type == GCT_ARC || type == GCT_ELLIPSE;
    if (hasTightBox || *position == OnAxis || *position == NegativeSide || *position == PositiveSide)
      return ERR_SUCCESS;
    return classifyByCrossings(range, position);
  }

 private:
  PositionOverAxis classifyExtent(double lowest, double highest) const {
    double ends[2][3];
    m_curve->getEnds(ends[0], ends[1]);
    auto const endsBeyond = [&ends](double sign) {
      return sign * ends[0][0] >= DOUBLE_EPS && sign * ends[1][0] >= DOUBLE_EPS;
    };
    if (lowest < -m_tol && highest > m_tol) return CrossesAxis;
    if (lowest < -m_tol) return highest > -DOUBLE_EPS && endsBeyond(-1) ? NegativeSideTouchingAxis : NegativeSide;
    if (highest > DOUBLE_EPS) return lowest < DOUBLE_EPS && endsBeyond(1) ? PositiveSideTouchingAxis : PositiveSide;
    return OnAxis;
  }

  // Fitted curves overshoot the axis a little: here a side counts only beyond the vertex tolerance.
  Err classifyByCrossings(double const* range, PositionOverAxis* position) const {
    GLine const axis(false, vecGetZero(), vecGetBasis(2));
    Arr<double> crossings;
    if (intersectCurves(&axis, m_curve.get(), false, true, false, false, nullptr, &crossings, nullptr) == CSR_FAILURE)
      return A_FAIL(ERR_FAILURE, 5, "Line - curve intersection failure");
    if (crossings.empty()) {  // the box was loose: all of the curve lies where it starts
      double start[3];
      m_curve->evaluate(false, range[0], start);
      *position = start[0] < 0 ? NegativeSide : PositiveSide;
      return ERR_SUCCESS;
    }
    std::sort(crossings.begin(), crossings.end());

    double const tol = TessEpsCntrl().getVertexEps();
    PositionOverAxis found = PositionUnknown;
    auto const addSide = [&](double param) {
      double pnt[3];
      m_curve->evaluate(false, param, pnt);
      found = combine(found, pnt[0] < -tol ? NegativeSide : pnt[0] > tol ? PositiveSide : OnAxis);
    };
    bool touches = false;
    double last = range[0];
    for (double const crossing : crossings) {
      if (crossing > last + DOUBLE_EPS) addSide((last + crossing) / 2);
      touches |= crossing > range[0] + DOUBLE_EPS && crossing < range[1] - DOUBLE_EPS;
      last = crossing;
    }
    if (last < range[1] - DOUBLE_EPS) addSide((last + range[1]) / 2);
    *position = touches ? addTouch(found) : found;
    return found == PositionUnknown ? ERR_FAILURE : ERR_SUCCESS;
  }

  Trf m_worldToLocal;
  double m_tol;
  Owner<GCurve> m_curve;
};

}

Err computeCurvePlanarityAndPositionOverAxis(Frame const& frame, GCurve const* curve, bool* planar,
                                             PositionOverAxis* position) {
  if (planar) *planar = false;
  if (position) *position = PositionUnknown;
  if (!curve || !planar || !position)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeCurvePlanarityAndPositionOverAxis");
  Trf worldToLocal;
  if (frame.getTransformToCanonical_(&worldToLocal)) return ERR_FAILURE;
  LocalProfile profile(worldToLocal, DOUBLE_EPS);
  return profile.setCurve(*curve) || profile.computePosition(planar, position) ? ERR_FAILURE : ERR_SUCCESS;
}

Err computeLoopCurvePositionsOverAxis(CurveLoop const& loop, XYZ const& planeNormal, GLine const* axis,
                                      Arr<PositionOverAxis>& positions, PositionOverAxis& loopPosition) {
  positions.clear();
  loopPosition = PositionUnknown;
  if (!axis || !axis->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid or unbounded Line");
  XYZ const z(axis->getVec());
  if (std::abs(vecDot(z, planeNormal)) > DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  XYZ x, origin;
  vecCross(planeNormal, z, x);
  axis->getEnd(0, origin);
  Trf worldToLocal;
  if (Frame(origin, x, planeNormal, z).getTransformToCanonical_(&worldToLocal)) return ERR_FAILURE;

  LocalProfile profile(worldToLocal, TessEpsCntrl().getVertexEps());
  Arr<PositionOverAxis> found;
  PositionOverAxis combined = PositionUnknown;
  Arr<GCurve const*> curves;
  loop.getCurveArray(&curves);
  for (GCurve const* curve : curves) {
    bool planar = false;
    PositionOverAxis position = PositionUnknown;
    if (profile.setCurve(*curve) || profile.computePosition(&planar, &position)) return ERR_FAILURE;
    if (!planar) return ERR_BAD_ARGUMENTS;
    found.append(position);
    combined = combine(combined, position);
  }
  positions.swap(found);
  loopPosition = combined;
  return ERR_SUCCESS;
}

namespace {

// Only where the neighbour goes along: curves that are no lines stay as they are.
bool sharesEndWithLine(CurveLoop const& loop, int line, int end) {
  int const count = loop.numCurves(), neighbour = line + (end == 0 ? -1 : 1);
  if (loop.isOpen() && (neighbour < 0 || neighbour == count)) return true;
  return loop.getCurves()[(neighbour + count) % count]->curveType() == GCT_LINE;
}

void putLineEndsOnAxis(CurveLoop& loop, Frame const& frame, double tol) {
  Arr<GCurve const*> vanished;
  for (int i = 0; i < loop.numCurves(); ++i) {
    auto* const line = dynamic_cast<GLine*>(loop.getCurves()[i].get());
    if (!line) continue;
    int numMoved = 0;
    for (int end : {0, 1}) {
      XYZ pnt, foot;
      line->getEnd(end, pnt);
      projectOnLine(pnt, frame.m_origin, frame.m_z, foot);
      double const dist = vecDist(pnt, foot);
      if (dist <= DOUBLE_EPS || dist > tol || !sharesEndWithLine(loop, i, end)) continue;
      (void)line->setEnd(end, foot);
      ++numMoved;
    }
    if (numMoved > 0 && line->isDegenerate(tol)) vanished.append(line);
  }
  for (GCurve const* line : vanished) (void)loop.removeCurveFromLoop(line);
}

}

OwnerArr<CurveLoop> putLineEndsOnAxis(OwnerArr<CurveLoop> const& loops, Frame const& frame, double tol) {
  OwnerArr<CurveLoop> moved = copyCurveLoops(loops, /*keepTags=*/true);
  for (int i = 0; i < moved.size(); ++i) putLineEndsOnAxis(*moved[i], frame, tol);
  return moved;
}
