#include "basalt/diagnostics/DumpContext.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"

void CurveLoop::dump(ADumpContext& context) const { dump(context, /*brief=*/false, /*withoutAddress=*/false); }

namespace {

// How far the curves of a loop are apart, by powers of ten.
struct GapCounters {
  static constexpr int COUNT = 5;
  static constexpr double THRESHOLDS[COUNT] = {1, 0.1, 0.01, 0.001, 0.0001};
  int counts[COUNT] = {};

  void add(double gap) {
    for (int i = 0; i < COUNT; ++i)
      if (gap >= THRESHOLDS[i]) {
        ++counts[i];
        return;
      }
  }
  void dump(ADumpContext& context) const {
    context.printf("\n   gap counters for ]infinity, 1.], ]1., 0.1], ]0.1, 0.001], ... intervals\n   ");
    for (int count : counts) context.printf("%d  ", count);
    context.printf("\n");
  }
};

}

void CurveLoop::dump(ADumpContext& context, bool brief, bool withoutAddress) const {
  int const count = numCurves();
  if (withoutAddress)
    context.printf("CurveLoop : open=%d, size=%d:\n", m_open, count);
  else
    context.printf("CurveLoop %p data: open=%d, size=%d:\n", static_cast<void const*>(this), m_open, count);

  XYZ previousEnd;
  if (last()) last()->getEnd(1, previousEnd);
  GapCounters gaps;
  for (int i = 0; i < count; ++i) {
    GCurve const* const curve = m_curves[i].get();
    if (!curve) {
      context.printf("   %d) - curve is missing\n", i);
      continue;
    }
    XYZ start, end;
    curve->getEnds(start, end);
    double const gap = vecDist(previousEnd, start), endDistance = vecDist(start, end);
    bool const startsOpenLoop = i == 0 && m_open;
    previousEnd = end;

    if (brief) {
      context.printf("   %d) - tag=%d %s <%.3f %.3f %.3f>-<%.3f %.3f %.3f>  - dist=%f", i, curve->getTag(),
                     getCurveTypeStr(curve->curveType()), start.x, start.y, start.z, end.x, end.y, end.z, endDistance);
      if (gap > DOUBLE_EPS && !startsOpenLoop)
        context.printf("   - with %f gap!!!\n", gap);
      else
        context.printf("\n");
      continue;
    }
    if (startsOpenLoop) {
      context.printf("   >>>%d/%d>>> end dist=%f <<<<<<<\n", i, count, endDistance);
    } else {
      context.printf("   >>>%d/%d>>> curve gap to prev=%f _ end dist=%f <<<<<<<\n", i, count, gap, endDistance);
      gaps.add(gap);
    }
    curve->dump(context);
    context.printf("\n");
  }
  if (!brief) gaps.dump(context);
}
