#include "curves/loops/CurveLoopAccuracy.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

DebugModes::DebugMode const s_checkOldData("CheckInaccuraciesForOldData", 5, "");
DebugModes::DebugMode const s_failIfInaccurate("FailIfInaccuracyIsDetected", 5, "");
DebugModes::DebugMode const s_suppressGapWarning(
    "SuppressGapBetweenCurvesWarning", 5,
    "Suppress the DBG_WARN_EX - Gap between curves in a loop - posted in curveLoopAccuracyCheck");
DbgWarnKey const s_gapKey = {"gapBetweenCurvesInLoopWarning"};
DbgWarnKey const s_shortCurveKey = {"shortCurveInLoopWarning"};

class SkipSketchAccuracyCheckDirective : public JournalDataBool {
 public:
  static JournalData* create() {
    getCurrent().reset(new SkipSketchAccuracyCheckDirective);
    return getCurrent().get();
  }
  static bool isSet() { return getCurrent() && getCurrent()->m_value; }

 private:
  static Owner<SkipSketchAccuracyCheckDirective>& getCurrent() {
    static Owner<SkipSketchAccuracyCheckDirective> current;
    return current;
  }
};
JournalDataClass const s_skipSketchAccuracyCheck("SkipSketchAccuracyCheck", "0.0u", true, true, true,
                                                 SkipSketchAccuracyCheckDirective::create);

// The number that goes with the warnings that can be suppressed.
constexpr int KEYED_WARNING = -3;

// Between these angles to an axis a line was probably meant to be parallel to it.
constexpr double SMALLEST_SKEW = 1e-9;
constexpr double LARGEST_SKEW = 0.0034906585039886557;  // 0.2 degrees

// Stops at the first finding.
class AccuracyCheck {
 public:
  AccuracyCheck(TessEpsCntrl const& tols, Arr<GeomRefData>* refData)
      : m_eps(tols.getVertexEps()), m_shortCurveTol(tols.getShortCurveTol()), m_refData(refData) {}

  Err run(OwnerArr<CurveLoop> const& loops) {
    for (int i = 0; i < loops.size() && !m_found; ++i) {
      if (!loops[i]) {
        A_WARN(5, "Null pointer in OwnerArr of CurveLoops.");
      } else if (Err const err = checkLoop(*loops[i])) {
        return err;
      }
    }
    return m_found ? ERR_FAILURE : ERR_SUCCESS;
  }

 private:
  Err checkLoop(CurveLoop const& loop) {
    GCurve const* before = loop.last();
    if (Err const err = checkCurve(before)) return err;
    for (Owner<GCurve> const& curve : loop.getCurves()) {
      if (Err const err = checkCurve(curve.get())) return err;
      bool const startsChain = loop.isOpen() && curve.get() == loop.first();
      if (findShortCurve(*curve) || (!startsChain && findGap(*before, *curve, loop.isOpen()))) return ERR_SUCCESS;
      CurveKind const kind = getCurveKind(*curve);
      if (kind == CurveKind::unsound && curve->curveType() == GCT_LINE)
        return A_FAIL(ERR_FAILURE, 5, "downcast failed");
      if (kind == CurveKind::line && findSkewLine(static_cast<GLine const&>(*curve))) return ERR_SUCCESS;
      before = curve.get();
    }
    return ERR_SUCCESS;
  }

  static Err checkCurve(GCurve const* curve) {
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Null pointer in CurveLoop");
    return curve->isBound() ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Unbound curve");
  }

  bool findShortCurve(GCurve const& curve) {
    if (!curve.isTooShort()) return false;
    dbgWarn(__LINE__, A_SOURCE,
            "Short curve in CurveLoop; set debug mode FailIfInaccuracyIsDetected and repeat operation to investigate.",
            8, s_shortCurveKey, KEYED_WARNING);
    return note({&curve});
  }

  // The gap that leaves a chain open is no inaccuracy.
  bool findGap(GCurve const& before, GCurve const& after, bool isInOpenLoop) {
    XYZ end, start;
    before.getEnd(1, end);
    after.getEnd(0, start);
    double const dist = vecDist(end, start);
    if (dist <= m_eps / 10 || (isInOpenLoop && dist >= m_shortCurveTol - DOUBLE_EPS)) return false;
    char const* const text =
        "Gap between curves in a loop; set debug mode FailIfInaccuracyIsDetected and repeat operation to investigate.";
    if (dist > m_eps * 0.5 - DOUBLE_EPS && !s_suppressGapWarning.isSet()) {
      dbgWarn(__LINE__, A_SOURCE, text, 8, s_gapKey, KEYED_WARNING);
    } else {
      A_WARN(5, "%s", text);
    }
    return note({&before, &after});
  }

  bool findSkewLine(GLine const& line) {
    static double const smallest = std::sin(SMALLEST_SKEW), largest = std::sin(LARGEST_SKEW);
    for (int axis : {0, 1, 2}) {
      XYZ unit(0, 0, 0), product;
      unit[axis] = 1;
      vecCross(line.getVec(), unit, product);
      double const sine = product.length();
      if (sine <= smallest || sine >= largest) continue;
      A_WARN(5,
             "A line (id = %d) is not quite parallel to a coordinate direction; set debug mode "
             "FailIfInaccuracyIsDetected and repeat operation to investigate.",
             line.getTag());
      return note({&line});
    }
    return false;
  }

  bool note(std::initializer_list<GCurve const*> curves) {
    m_found = true;
    if (!m_refData || !s_failIfInaccurate.isSet()) return true;
    for (GCurve const* curve : curves) m_refData->extend().m_tag = curve->getTag();
    return true;
  }

  double const m_eps, m_shortCurveTol;
  Arr<GeomRefData>* const m_refData;
  bool m_found = false;
};

}

Err reportInaccurateCurveLoops(OwnerArr<CurveLoop> const& loops, TessEpsCntrl const& tols, bool isAskedFor,
                               Arr<GeomRefData>* refData) {
  if (!dbgAssent() || !(isAskedFor || s_checkOldData.isSet()) || SkipSketchAccuracyCheckDirective::isSet()) {
    return ERR_SUCCESS;
  }
  Err const err = AccuracyCheck(tols, refData).run(loops);
  return err && s_failIfInaccurate.isSet() ? ERR_FAILURE : ERR_SUCCESS;
}
