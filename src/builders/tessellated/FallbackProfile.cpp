/*
 * Replaces a loop of curves by a chain of straight lines. Each curve in turn offers at most one
 * sample point to a growing list, which is then brought to at least two points, closed where that
 * is due, and turned into lines. The order matters: the count of points is judged only after the
 * last curve has been sampled, and a lone point must be replaced before the closing test.
 */
#include "builders/tessellated/FallbackProfile.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "TessellatedShapeBuilder";

// False for a loop without entries as well as for one whose entries are all null, the same cases
// in which makeFallbackPolylineLoop fails.
bool hasAnyCurve(CurveLoop const& loop) {
  Arr<Owner<GCurve>> const& curves = loop.getCurves();
  return std::any_of(curves.begin(), curves.end(), [](Owner<GCurve> const& curve) { return bool(curve); });
}

namespace {

class FallbackPoints {
 public:
  // One point at most, as late on the curve as it is clear of the last point and doesn't turn straight back.
  void addPointOf(GCurve const& curve) {
    constexpr int PLACE_COUNT = 3;
    constexpr double PLACES[PLACE_COUNT] = {0.75, 0.5, 0.25};
    for (int i = 0; i < PLACE_COUNT; ++i) {
      XYZ const sample = evaluate(curve, PLACES[i]);
      // A sample too near the last point is passed over for an earlier one. If all three are too
      // near, the curve adds nothing.
      if (!m_points.empty() && !(vecDist(sample, m_points.back()) >= m_tol)) continue;
      if (!turnsBackAt(sample)) {
        m_points.append(sample);
        return;
      }
      // A line settles at its first sample that turns back; other curves may still try an earlier
      // place, and merge only at 0.25.
      bool const isLastTry = curve.curveType() == GCT_LINE || i == PLACE_COUNT - 1;
      if (!isLastTry) continue;
      mergeIntoLast(sample);
      return;
    }
  }

  // A single point can't make a chain: two points of the first curve take its place.
  void ensureTwoPoints(GCurve const& firstCurve) {
    // The first curve always leaves a point, since both tests need earlier ones, so the list is
    // not empty here.
    if (m_points.size() != 1) return;
    XYZ from = evaluate(firstCurve, 0), to = evaluate(firstCurve, 1);
    // The ends of a closed curve, such as a full circle, coincide and would give a line without
    // length; two inner points are used then.
    if (vecDist(from, to) < m_tol) {
      from = evaluate(firstCurve, 0.33);
      to = evaluate(firstCurve, 0.66);
    }
    m_points[0] = from;
    m_points.append(to);
  }

  // Answers whether the chain is closed now.
  bool close(bool isLoopOpen) {
    // With fewer than three points a closed chain would only run out and back.
    if (m_points.size() < 3) return false;
    XYZ const first = m_points.front();
    double const gap = vecDist(first, m_points.back());
    if (isLoopOpen && !(gap < m_tol)) return false;
    // A gap is bridged by one more point; otherwise the last point is moved onto the first, so
    // that the ends meet exactly.
    if (!isLoopOpen && gap > m_tol)
      m_points.append(first);
    else
      m_points.back() = first;
    return true;
  }

  Arr<XYZ> const& get() const { return m_points; }

 private:
  static XYZ evaluate(GCurve const& curve, double normalizedParam) {
    XYZ pnt;
    curve.evaluate(/*normalized=*/true, normalizedParam, pnt);
    return pnt;
  }

  XYZ const& getBeforeLast() const { return m_points[m_points.size() - 2]; }

  bool turnsBackAt(XYZ const& sample) const {
    if (m_points.size() < 2) return false;
    return vecsAreParallel(sample - m_points.back(), m_points.back() - getBeforeLast()) == -1;
  }

  // Called only after turnsBackAt has said yes, which guarantees the two points needed here.
  void mergeIntoLast(XYZ const& sample) {
    XYZ& last = m_points.back();
    last = vecDist(sample, getBeforeLast()) < m_tol ? sample : (last + sample) * 0.5;
  }

  double const m_tol = TessEpsCntrl().getShortCurveTol();
  Arr<XYZ> m_points;
};

}

Err makeFallbackPolylineLoop(CurveLoop const& loop, Owner<CurveLoop>& replacement, bool& areCurvesMissing) {
  areCurvesMissing = false;
  GCurve const* firstCurve = nullptr;
  FallbackPoints points;
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    if (!curve) {
      areCurvesMissing = true;
      continue;
    }
    if (!firstCurve) firstCurve = curve.get();
    points.addPointOf(*curve);
  }
  if (!firstCurve) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  points.ensureTwoPoints(*firstCurve);
  bool const isClosed = points.close(loop.isOpen());

  replacement.reset(new CurveLoop(!isClosed));
  for (int i = 1; i < points.get().size(); ++i)
    replacement->append(new GLine(true, points.get()[i - 1], points.get()[i], i));
  return ERR_SUCCESS;
}
