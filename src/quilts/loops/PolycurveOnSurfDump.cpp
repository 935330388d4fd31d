#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "pictor/curves/CurveFunctions.h"
#include "quilts/loops/PolycurveOnSurf.h"

void PolycurveOnSurf::dump(ADumpContext& context) const {
  context.printf("PolycurveOnSurf() - type='%s' (%d) with %d curves, %d dividers and %d locations\n",
                 LoopTypeNames[m_type], m_type, m_curves.size(), m_divParams.size(), m_locations.size());
  if (m_type == DegenPoint)
    context.printf("   degen point is <%.2f %.2f %.2f>\n", m_degenPoint[0], m_degenPoint[1], m_degenPoint[2]);
  if (!hasCurveType()) return;
  dumpCurves(context);
  dumpIntervals(context);
}

void PolycurveOnSurf::dumpCurves(ADumpContext& context) const {
  context.printf("   curves are:\n");
  for (int i = 0; i < m_curves.size(); ++i) {
    GCurve const* const curve = m_curves[i];
    if (!curve) {
      context.printf("      %d) is missing\n", i);
      continue;
    }
    XYZ start, end;
    curve->getEnds(start, end);
    context.printf("      %2d) '%s' ends = <%7.3f %7.3f %7.3f> and <%7.3f %7.3f %7.3f>, params %7.3f and %7.3f\n", i,
                   getCurveTypeStr(curve->curveType()), start.x, start.y, start.z, end.x, end.y, end.z,
                   curve->getEndParam(0), curve->getEndParam(1));
  }
}

void PolycurveOnSurf::dumpIntervals(ADumpContext& context) const {
  bool const isCompatible = m_divParams.size() == m_locations.size() + 1;
  context.printf(isCompatible ? "   dividers and locations are :\n"
                              : "   dividers and locations are incompatible\n      dividers : ");
  for (int i = 0; i < m_divParams.size(); ++i) {
    context.printf(isCompatible ? "      %d) <%2d, %7.3f>" : "%d) <%2d, %7.3f>, ", i, m_divParams[i].curve,
                   m_divParams[i].param);
    if (!isCompatible) continue;
    if (i < m_locations.size())
      context.printf(" '%s' (%d)\n", IntervalLocationNames[m_locations[i]], m_locations[i]);
    else
      context.printf("\n");
  }
  if (isCompatible) return;
  context.printf("\n      locations : ");
  for (IntervalLocation const location : m_locations)
    context.printf(" '%s' (%d)\n", IntervalLocationNames[location], location);
}
