// Order and direction of the curves of a loop.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"

static char const A_SOURCE[] = "CurveLoop";

Err CurveLoop::shiftCurves(int shift, bool allowOpenLoop) {
  if (shift == 0) return ERR_SUCCESS;
  if (isOpen() && !allowOpenLoop)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for CurveLoop::shiftCurves: disallowed shift requested for an open loop.");
  if (m_curves.empty()) return ERR_SUCCESS;
  int const count = numCurves(), forwards = (shift % count + count) % count;
  std::rotate(m_curves.begin(), m_curves.end() - forwards, m_curves.end());
  return ERR_SUCCESS;
}

bool CurveLoop::removeShortCurvesFromLoop() {
  bool isPreviousShort = false, wasFirstShort = false;
  for (int i = 0; i < numCurves();) {
    bool const isLast = i == numCurves() - 1;
    if (!m_curves[i] || !m_curves[i]->isTooShort()) {
      isPreviousShort = false;
      ++i;
      continue;
    }
    wasFirstShort |= i == 0;
    // Short neighbours, also across the seam, may be what is left of something longer.
    if (isPreviousShort || (isLast && wasFirstShort)) return false;
    m_curves.remove(i);
    if (isLast) return false;
    isPreviousShort = true;
  }
  return true;
}

namespace {

struct CurveEnds {
  explicit CurveEnds(GCurve const& curve) { curve.getEnds(start, end); }
  bool coincide() const { return vecDist(start, end) < DOUBLE_EPS; }

  XYZ start, end;
};

void reportZeroLength() {
  A_WARN(8,
         "Curve loop contains a zero-lenght curve. Probably it was not intended and so you should check the code "
         "which has created such a loop");
}

// Turns the first two curves so that their nearest ends meet, and returns the number of curves that are settled.
int orientFirstCurves(GCurve& first, GCurve& second, XYZ* chainEnd, bool* anyFlipped) {
  CurveEnds const ends0(first), ends1(second);
  if (ends0.coincide()) {
    reportZeroLength();
    *chainEnd = ends0.end;
    return 1;
  }
  bool flipFirst, flipSecond = false;
  if (ends1.coincide()) {
    reportZeroLength();
    flipFirst = vecDist(ends0.end, ends1.start) > vecDist(ends0.start, ends1.start);
  } else {
    double const dists[] = {vecDist(ends0.start, ends1.start), vecDist(ends0.start, ends1.end),
                            vecDist(ends0.end, ends1.start), vecDist(ends0.end, ends1.end)};
    auto const nearest = std::min_element(dists, dists + 4) - dists;
    flipFirst = nearest < 2;
    flipSecond = nearest % 2 == 1;
  }
  if (flipFirst) first.flip();
  if (flipSecond) second.flip();
  *chainEnd = flipSecond ? ends1.start : ends1.end;
  *anyFlipped |= flipFirst || flipSecond;
  return 2;
}

Err orientNextCurve(GCurve& curve, XYZ* chainEnd, bool* anyFlipped) {
  CurveEnds const ends(curve);
  double const toStart = vecDist(*chainEnd, ends.start), toEnd = vecDist(*chainEnd, ends.end);
  if (ends.coincide()) {
    reportZeroLength();
  } else if (almostEqual(toStart, toEnd))
    return A_FAIL(ERR_NOT_APPLICABLE, 8,
                  "This implementation is too limited for your goals - have to use derivatives as well. Fix it!");
  bool const flips = !ends.coincide() && toEnd < toStart;
  if (flips) curve.flip();
  *chainEnd = flips ? ends.start : ends.end;
  *anyFlipped |= flips;
  return ERR_SUCCESS;
}

Err orientCurves(Arr<Owner<GCurve>> const& curves, bool* anyFlipped) {
  if (curves.size() < 2) return ERR_SUCCESS;
  if (!curves[0] || !curves[1]) return ERR_FAILURE;
  if (curves.size() == 2) {
    // The first one tells the direction.
    CurveEnds const ends0(*curves[0]), ends1(*curves[1]);
    *anyFlipped = vecDist(ends0.end, ends1.start) > vecDist(ends0.end, ends1.end);
    if (*anyFlipped) curves[1]->flip();
    return ERR_SUCCESS;
  }
  XYZ chainEnd;
  for (int i = orientFirstCurves(*curves[0], *curves[1], &chainEnd, anyFlipped); i < curves.size(); ++i) {
    if (!curves[i]) return ERR_FAILURE;
    if (Err const err = orientNextCurve(*curves[i], &chainEnd, anyFlipped)) return err;
  }
  return ERR_SUCCESS;
}

}

Err CurveLoop::flipCurvesToMakeContinuous(bool updateOpenFlag, bool* anyFlipped) {
  bool flipped = false;
  Err const err = orientCurves(m_curves, &flipped);
  if (anyFlipped) *anyFlipped = flipped;
  if (err == ERR_FAILURE || !updateOpenFlag || !flipped) return err;
  bool open;
  if (!computeContinuityAndClosure(nullptr, &open)) {
    m_open = open;
    return err;
  }
  if (!err) return ERR_FAILURE;
  A_WARN(8,
         "computeContinuityAndClosure failed in CurveLoop::flipCurvesToMakeContinuous; continuing without updating "
         "loop's m_open flag.");
  return err;
}
