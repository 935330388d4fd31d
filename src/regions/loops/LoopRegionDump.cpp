// Text and debug drawing of regions.
#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "pictor/nodes/GGroup.h"
#include "regions/loops/LoopRegion.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "LoopRegion";

void LoopRegion::dumpLoopRegion(ADumpContext& context, bool withCurves) const {
  context.printf("LoopRegion : m_valid=%d, m_validated=%d\n", m_valid, m_validated);
  context.printf("   plane is :\n");
  context.changeIndent(15);
  m_plane.dump(context);
  context.changeIndent(-15);
  context.printf("   envelope is : ");
  m_envlp.dump(context);

  int const numLoops = m_loops.size();
  context.printf("   %d curve loops :\n", numLoops);
  for (int i = 0; i < numLoops; ++i) {
    CurveLoop const* const loop = m_loops[i];
    if (!loop) {
      context.printf("      loop %d/%d - missing\n", i, numLoops);
      continue;
    }
    bool isDegenerate = false;
    bool const isCCW = loop->isCCW(m_plane.getNorm(), TessEpsCntrl(), &isDegenerate);
    if (isDegenerate) A_WARN(8, "loop is degen!!!");
    context.printf("      loop %d/%d - %d curves, ccw=%d\n", i, numLoops, loop->numCurves(), isCCW);
    XYZ low, high;
    if (!estimateCurveLoopBBox(loop, low, high, /*endsOnly=*/false))
      context.printf("         box is <%f %f %f> - <%f %f %f>\n", low.x, low.y, low.z, high.x, high.y, high.z);
    if (!withCurves) continue;
    context.changeIndent(15);
    loop->dump(context);
    context.changeIndent(-15);
  }
  context.printf("   %d polygon regions :\n", m_polygonRegions.size());
  for (int i = 0; i < m_polygonRegions.size(); ++i)
    context.printf("   region %d/%d with %d points\n", i, m_polygonRegions.size(), m_polygonRegions[i].size());
}

static void drawCurve(GCurve& curve, ElementId styleId) {
  if (styleId != -1) curve.setGStyleId(styleId);
  dbgDrawCurve(&curve);
  if (styleId != -1) curve.setGStyleId(ElementId());
}

static void attachCopy(GCurve const& curve, ElementId styleId, GGroup& group) {
  Owner<GCurve> copy = curve.copy();
  if (!copy) return;
  copy->setTag(curve.getTag());
  if (styleId != -1) copy->setGStyleId(styleId);
  copy->setFlag(GF_SHOWN | GF_CARRIED_10, true);
  group.attachSubNode(copy.release());
}

void dbgDrawLoopRegion(LoopRegion const* region, ElementId styleId, GGroup* group) {
  for (int i = 0; region && i < region->numLoops(); ++i) {
    if (!region->getLoop(i)) continue;
    for (Owner<GCurve> const& curve : region->getLoop(i)->getCurves()) {
      if (!curve) continue;
      if (group)
        attachCopy(*curve, styleId, *group);
      else
        drawCurve(*curve, styleId);
    }
  }
}

void dbgDrawLR(LoopRegion const* region) { dbgDrawLoopRegion(region, ElementId(), nullptr); }
