#include "curves/loops/CurveLoopComparison.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "curves/crossings/CurveCrossingTest.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"

static char const A_SOURCE[] = "CurveLoopUtils";

namespace {

// Compares curves of a first loop, moved by a transform, with those of a second one.
class CurveMatcher {
 public:
  CurveMatcher(Trf const* trf, TessEpsCntrl const& tols) : m_trf(trf), m_tols(tols) {}

  bool pointsMeet(GCurve const& curve1, GCurve const& curve2, bool reversed) const {
    XYZ ends1[2], ends2[2];
    curve1.getEnds(ends1[0], ends1[1]);
    curve2.getEnds(ends2[0], ends2[1]);
    if (m_trf)
      for (XYZ& end : ends1) m_trf->transformPoint(end, end);
    return vecDist(ends1[reversed], ends2[0]) <= m_tols.getVertexEps() &&
           vecDist(ends1[!reversed], ends2[1]) <= m_tols.getVertexEps() &&
           curveMiddlesCoincide(&curve1, &curve2, m_tols.getVertexEps(), m_trf);
  }
  bool coincide(GCurve const& curve1, GCurve const& curve2) const {
    return curvesAreCoincident(&curve1, &curve2, m_trf, nullptr, nullptr, &m_tols);
  }
  // Also tells the senses: the scale of the map from the parameters of curve 2 to those of curve 1.
  bool coincideWithMap(GCurve const& curve1, GCurve const& curve2, double* scale) const {
    bool mapValid = false;
    TrfParam map;
    bool const coincide = curvesAreCoincident(&curve1, &curve2, m_trf, &mapValid, &map, &m_tols);
    *scale = map.m_scale;
    return coincide && mapValid;
  }

 private:
  Trf const* m_trf;
  TessEpsCntrl const& m_tols;
};

int findCurve(CurveLoop const& loop, GCurve const& wanted, CurveMatcher const& matcher, double* scale) {
  for (int i = 0; i < loop.numCurves(); ++i) {
    GCurve const* const curve = loop.getCurves()[i].get();
    if (curve && (matcher.pointsMeet(*curve, wanted, false) || matcher.pointsMeet(*curve, wanted, true)) &&
        matcher.coincideWithMap(*curve, wanted, scale))
      return i;
  }
  return -1;
}

// The first curves are known to coincide.
bool remainingCurvesCoincide(CurveLoop const& loop1, CurveLoop const& loop2, CurveMatcher const& matcher) {
  int const count = std::min(loop1.numCurves(), loop2.numCurves());
  for (int i = 1; i < count; ++i) {
    GCurve const *const curve1 = loop1.getCurves()[i].get(), *const curve2 = loop2.getCurves()[i].get();
    if (!curve1 || !curve2 || !matcher.pointsMeet(*curve1, *curve2, false) || !matcher.coincide(*curve1, *curve2))
      return false;
  }
  return true;
}

}

Err curveLoopsAreCoincident(CurveLoop const* loop1, CurveLoop const* loop2, Trf const* trf,
                            CurveLoopCoincidenceOptions const* options, TessEpsCntrl const& tols, bool* coincident,
                            bool* reversed) {
  if (coincident) *coincident = false;
  if (reversed) *reversed = false;
  if (!loop1 || !loop2 || !coincident)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curveLoopsAreCoincident.");
  int const count = loop1->numCurves();
  if (count == 0 || loop2->numCurves() == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "No curves in the loop.");
  if (count != loop2->numCurves() && !(options && options->m_allowDifferentCounts)) return ERR_SUCCESS;
  GCurve const* const anchor = loop2->first();
  if (!anchor || !anchor->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null pointer or curve is unbounded.");

  CurveMatcher const matcher(trf, tols);
  double scale;
  int const match = findCurve(*loop1, *anchor, matcher, &scale);
  if (match < 0) return ERR_SUCCESS;
  if (std::abs(scale) <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "trfParam2ToParam1 is singular.");
  bool const runBackwards = scale < 0;
  Owner<CurveLoop> aligned;
  if (match > 0 || runBackwards) {
    aligned = loop1->copy(true);
    if (!aligned) return A_FAIL(ERR_FAILURE, 5, "Null pointer.");
    if (runBackwards) aligned->flip();
    (void)aligned->shiftCurves(runBackwards ? match + 1 - count : -match, true);
  }
  *coincident = remainingCurvesCoincide(aligned ? *aligned : *loop1, *loop2, matcher);
  if (reversed) *reversed = *coincident && runBackwards;
  return ERR_SUCCESS;
}

// What the first two curves that don't pass each other come to.
static CompareSetResult findContact(CurveLoop const& loop1, CurveLoop const& loop2) {
  Arr<Outline> const boxes1 = getMeetingBoxes(loop1), boxes2 = getMeetingBoxes(loop2);
  CurvePointsMap pointsOfCurves;
  for (int i = 0; i < boxes1.size(); ++i)
    for (int j = 0; j < boxes2.size(); ++j) {
      GCurve const *const curve1 = loop1.getCurves()[i].get(), *const curve2 = loop2.getCurves()[j].get();
      if (!boxes1[i].intersects(boxes2[j]) || !curve1 || !curve2) continue;
      CompareSetResult const result = intersectCurves(curve1, curve2, /*withinBounds1=*/true, /*withinBounds2=*/true,
                                                      /*normalized1=*/false, /*normalized2=*/false, nullptr, nullptr,
                                                      nullptr, /*findLineOverlaps=*/false, &pointsOfCurves);
      if (result != CSR_DISJOINT) return result;
    }
  return CSR_DISJOINT;
}

static bool hasNullCurve(CurveLoop const& loop) {
  return std::any_of(loop.getCurves().begin(), loop.getCurves().end(), [](auto const& curve) { return !curve; });
}

Err curveLoopsIntersect(CurveLoop const& loop1, CurveLoop const& loop2, bool* intersect) {
  if (!intersect) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (hasNullCurve(loop1) || hasNullCurve(loop2)) A_WARN(8, "Missing curve - strange");
  CompareSetResult const contact = findContact(loop1, loop2);
  *intersect = contact != CSR_DISJOINT && contact != CSR_FAILURE;
  if (contact != CSR_FAILURE) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8, "intersectCurves() misbehaves");
}

bool curveLoopsIntersect(CurveLoop const* loop1, CurveLoop const* loop2) {
  if (!loop1 || !loop2) return false;
  if (hasNullCurve(*loop1) || hasNullCurve(*loop2)) return A_FAIL(false, 5, "Bad CurveLoop iterator.");
  return findContact(*loop1, *loop2) != CSR_DISJOINT;
}
