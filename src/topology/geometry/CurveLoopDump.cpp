#include "basalt/Text.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/CurveFunctions.h"
#include "topology/geometry/GeometryDump.h"

static char const A_SOURCE[] = "Geometry";

static void dumpCurve(ADumpContext& context, GCurve const& curve, GeomGenerator const* generator) {
  XYZ start, end;
  curve.getEnds(start, end);
  context.printf("tag=%d, %s <%f %f %f>-<%f %f %f> ", curve.getTag(), getCurveTypeStr(curve.curveType()), start.x,
                 start.y, start.z, end.x, end.y, end.z);
  if (generator) dumpCurveHist(context, &curve, generator, /*checkRegistration=*/true);
  context.printf("\n");
}

// The first one with the lowest tag that isn't negative; 0 without any.
static int findLowestTag(Arr<GCurve const*> const& curves) {
  int lowest = -1;
  for (int i = 0; i < curves.size(); ++i) {
    if (!curves[i] || curves[i]->getTag() < 0) continue;
    if (lowest < 0 || curves[i]->getTag() < curves[lowest]->getTag()) lowest = i;
  }
  return std::max(lowest, 0);
}

void dumpCurveLoop(ADumpContext& context, CurveLoop const* loop, GeomGenerator const* generator, bool fromLowestTag) {
  if (!loop) return A_WARN(8, "Strange");
  Arr<GCurve const*> curves;
  for (CurveLoopCIter it(*loop); !it.isDone(); it.increment()) curves.append(it.data());
  int const n = curves.size();
  context.printf("CurveLoop - open=%d with %d curves\n", loop->isOpen(), n);

  if (loop->isOpen() || !fromLowestTag) {
    for (int i = 0; i < n; ++i) {
      if (curves[i]) {
        context.printf("   %d) ", i);
        dumpCurve(context, *curves[i], generator);
      } else {
        A_WARN(5, "Curve is missing");
      }
    }
    return;
  }
  int const start = findLowestTag(curves);
  for (int k = 0; k < n; ++k) {
    int const i = (start + k) % n;
    context.printf("   curve %d/%d :\n      ", i, n);
    if (curves[i]) {
      dumpCurve(context, *curves[i], generator);
    } else {
      context.printf("is missing !!!\n");
    }
  }
}
