#include "solids/tessellation/FacetSolidOrShell.h"

#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "geomops/shells/GeomComponents.h"
#include "geomops/shells/GeometryServices.h"
#include "solids/tessellation/FacetSolidOrShellHelper.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SolidUtils";

static Err facetComponents(Geometry const& geometry, FacetCntrl const& facetCntrl, TriangulatedSolidOrShell& result) {
  result.clear();
  Arr<Arr<Face const*>> components;
  if (findGeomComponents(&geometry, components)) return ERR_FAILURE;
  if (components.empty()) return A_FAIL(ERR_FAILURE, 5, "Geometry has no components.");
  result.reserve(components.size());
  for (Arr<Face const*> const& faces : components) {
    if (faces.empty()) {
      A_WARN(8, "Shell component has no faces; proceeding without this component.");
      continue;
    }
    FacetSolidOrShellHelper helper(facetCntrl);
    if (Err err = helper.triangulateShellComponent(faces, result.addShellComponent()))
      return err == ERR_SINGULAR ? err : ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

static bool crossesItself(EdgeLoop const& loop) {
  Arr<double[2]> pnts;
  loop.appendPnts(&pnts, /*reverse=*/false, /*skipLastPnt=*/true, /*bndPntIncr=*/1,
                  /*useMinNumUVsForShortEdges=*/false);
  return polygonSelfIntersects(pnts);
}

// True: it crossed itself, but no longer does. A loop that touches itself does so with any number of points.
static bool refineCrossingLoop(EdgeLoop& loop) {
  int round = 0;
  for (; crossesItself(loop); ++round) {
    if (round == 2) return false;
    for (EdgeLoopIter edge(&loop); !edge.isDone(); edge.increment())
      if (edge.data()->refineTessellationForScaling(16)) return false;
  }
  return round > 0;
}

// A thin crescent may cross itself between the points of its edges, and smaller triangles don't help there. In the copy such
// edges have more points. Null: there are none.
static Owner<Geometry> copyWithFinerCrescents(Geometry const& geometry) {
  Owner<Geometry> copy(geometry.copy(GeomCopyData(/*generator=*/nullptr)));
  if (!copy) return {};
  bool areFound = false;
  for (ActiveFaceIter it(copy.get()); !it.isDone(); it.increment())
    for (EdgeLoop* loop = it.data()->getFirstLoop(); loop; loop = loop->nextLoop())
      if (refineCrossingLoop(*loop)) areFound = true;
  return areFound ? std::move(copy) : Owner<Geometry>();
}

Err facetSolidOrShell(Geometry const* geometry, FacetCntrl const& facetCntrl, TriangulatedSolidOrShell& result) {
  result.clear();
  if (!geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facetSolidOrShell.");
  if (geomIsEmpty(geometry))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facetSolidOrShell: geometry is empty.");
  if (facetCntrl.m_pSilEdges || facetCntrl.m_pAdditionalPoints) {
    return A_FAIL(ERR_FAILURE, 8,
                  "facetSolidOrShell can only handle cases when both facetCntrl.m_pSilEdges and "
                  "facetCntrl.m_pAdditionalPoints are null.");
  }
  DbgReportHold reports;
  Err const err = facetComponents(*geometry, facetCntrl, result);
  Owner<Geometry> const finer = err == ERR_FAILURE ? copyWithFinerCrescents(*geometry) : Owner<Geometry>();
  if (!finer) return err;
  DbgReportHold finerReports;
  Err const finerErr = facetComponents(*finer, facetCntrl, result);
  (finerErr ? finerReports : reports).drop();
  return finerErr ? ERR_FAILURE : ERR_SUCCESS;
}
