// Joins neighbouring pieces of one line or circle.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/compare/CurveComparison.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

bool arePiecesOfOne(GCurve const& a, GCurve const& b, TessEpsCntrl const& tols) {
  CurveKind const kind = getCurveKind(a);
  return (kind == CurveKind::line || kind == CurveKind::arc) && getCurveKind(b) == kind &&
         curvesAreCoincident(&b, &a, nullptr, nullptr, nullptr, &tols);
}

enum RunResult { ONE_CURVE, TWO_HALVES, NOTHING_LEFT, FAILED };

// Stretches the first arc of a run to the end of the last one, which may have run the other way in the end.
bool stretchArc(GCurve& first, GCurve const& last, double const* runEnd) {
  XYZ lastTangent, tangent;
  last.evaluate(true, 1, nullptr, nullptr, nullptr, lastTangent);
  double t;
  if (first.projectPoint(runEnd, nullptr, &t)) return false;
  first.evaluate(false, t, nullptr, nullptr, nullptr, tangent);
  double const start = first.getEndParam(0), end = first.getEndParam(1);
  if (vecDot(lastTangent, tangent) >= 0) {
    first.boundCurve(start, putInRange(t, start + PI, TWO_PI));
    return true;
  }
  t = putInRange(t, end - PI, TWO_PI);
  if (t < start) {
    first.boundCurve(t, start);
    first.flip();
  } else {
    first.boundCurve(start, t);
  }
  return true;
}

// A full circle has no ends to meet at: the first and the last arc become its halves.
RunResult makeHalfCircles(GArc& first, GArc& last) {
  XYZ x, y, normal, lastX, lastNormal;
  first.getVecs(x, y, normal, nullptr);
  last.getVecs(lastX, nullptr, lastNormal, nullptr);
  if (vecDot(normal, lastNormal) < 0) return NOTHING_LEFT;  // to and fro
  double const start = first.getEndParam(0);
  first.boundCurve(start, start + PI);
  if (vecsAreParallel(x, lastX) != 1) (void)last.setVecs(x, y);
  last.boundCurve(start + PI, start + 2 * PI);
  return TWO_HALVES;
}

// Makes the first curve of a run, or the first and the last, cover all of it.
RunResult joinRun(GCurve& first, GCurve& last, double tol) {
  XYZ start, end;
  first.getEnd(0, start);
  last.getEnd(1, end);
  bool const closes = vecDist(start, end) < tol;
  if (getCurveKind(first) == CurveKind::line) {
    if (closes) return NOTHING_LEFT;
    return static_cast<GLine&>(first).setEnds(start, end) ? FAILED : ONE_CURVE;
  }
  if (closes) return makeHalfCircles(static_cast<GArc&>(first), static_cast<GArc&>(last));
  return stretchArc(first, last, end) ? ONE_CURVE : FAILED;
}

}

Err CurveLoop::aggregateAdjacentCurves(TessEpsCntrl const& tols) {
  if (find(nullptr) >= 0) return ERR_FAILURE;
  while (numCurves() > 1) {
    bool isNewNeighbourhood = false;
    Arr<Owner<GCurve>> kept;
    for (int i = 0, end; i < numCurves(); i = end) {
      end = i + 1;
      while (end < numCurves() && arePiecesOfOne(*m_curves[i], *m_curves[end], tols)) ++end;
      RunResult const result = end - i > 1 ? joinRun(*m_curves[i], *m_curves[end - 1], tols.getVertexEps()) : ONE_CURVE;
      if (result == FAILED) {
        A_WARN(8, "Very strange indeed - cannot recalculate an arc");
        for (; i < numCurves(); ++i) kept.append(std::move(m_curves[i]));
        m_curves.swap(kept);
        return ERR_FAILURE;
      }
      isNewNeighbourhood |= result == NOTHING_LEFT;
      if (result != NOTHING_LEFT) kept.append(std::move(m_curves[i]));
      if (result == TWO_HALVES) kept.append(std::move(m_curves[end - 1]));
    }
    m_curves.swap(kept);
    if (isNewNeighbourhood) continue;
    if (numCurves() < 3 || isOpen() || !arePiecesOfOne(*first(), *last(), tols)) break;
    (void)shiftCurves(1, false);
  }
  return ERR_SUCCESS;
}
