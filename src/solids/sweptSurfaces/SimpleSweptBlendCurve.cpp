// Swept blend curves that are lines, arcs or helices.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweptSurfaces/CoaxialArc.h"
#include "solids/sweptSurfaces/SimpleSweptBlends.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

// ERR_NOT_APPLICABLE when one of the sections between the first and the last lies farther off.
Err checkInnerSections(Arr<double[3]> const& pnts, GCurve const& curve, double eps) {
  for (int i = 1; i + 1 < pnts.size(); ++i) {
    double dist = 0;
    if (curve.projectPoint(pnts[i], nullptr, nullptr, /*normalized=*/false, &dist)) return ERR_FAILURE;
    if (dist > eps) return ERR_NOT_APPLICABLE;
  }
  return ERR_SUCCESS;
}

Err makeLine(Arr<double[3]> const& pnts, double eps, Owner<GCurve>* result) {
  Owner<GCurve> line(new GLine(pnts.front(), pnts.back()));
  if (Err const err = checkInnerSections(pnts, *line, eps)) return err;
  *result = std::move(line);
  return ERR_SUCCESS;
}

Err makeArc(GCurve const& path, Arr<double[3]> const& pnts, double eps, Owner<GCurve>* result) {
  Owner<GArc> arc;
  if (Err const err = makeCoaxialArc(path, pnts.front(), pnts.back(), eps, A_SOURCE, &arc)) return err;
  if (!arc) return ERR_NOT_APPLICABLE;
  // Sections in between must lie on the path itself. That alone would accept an arc that misses them.
  for (GCurve const* curve : {&path, static_cast<GCurve const*>(arc.get())})
    if (Err const err = checkInnerSections(pnts, *curve, eps)) return err;
  *result = std::move(arc);
  return ERR_SUCCESS;
}

Err makeHelix(GCurve const& path, Arr<double[3]> const& pnts, double eps, Owner<GCurve>* result) {
  Owner<GCylindricalHelix> helix;
  if (path.isKindOf(GCylindricalHelix::s_GetARunTimeClass())) {
    auto const& pathHelix = static_cast<GCylindricalHelix const&>(path);
    XYZ axis, base;
    pathHelix.getVecs(nullptr, nullptr, axis, base);
    helix = GCylindricalHelix::create(base, axis, pnts.front(), pathHelix.getRise());
  }
  if (!helix) return A_FAIL(ERR_FAILURE, 8, "Inconsistency between curveType() and downcast().");

  double range[2] = {0, 0};
  for (int i = 0; i < pnts.size(); ++i) {
    double param = 0, dist = 0;
    if (helix->projectPoint(pnts[i], nullptr, &param, /*normalized=*/false, &dist)) return ERR_FAILURE;
    if (dist > eps) return ERR_NOT_APPLICABLE;
    range[i == 0 ? 0 : 1] = param;
  }
  if (!(range[1] - DOUBLE_EPS > range[0])) return A_FAIL(ERR_FAILURE, 8, "Invalid start and end params.");
  helix->boundCurve(range);
  *result = std::move(helix);
  return ERR_SUCCESS;
}

}

Err createMultiSectionSimpleSweptBlendCurve(GCurve const* path, Arr<double> const& sectionParams,
                                            Arr<double[3]> const& sectionPnts, Transport const* transport,
                                            TessEpsCntrl const* tols, Owner<GCurve>* result) {
  if (result) result->reset();
  if (!path || sectionParams.size() < 2 || sectionPnts.size() != sectionParams.size() || !transport || !tols || !result)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSimpleSweptBlendCurve.");
  bool isParallel = false;
  if (transport->isParallel(path, &isParallel)) return ERR_FAILURE;
  int const pathType = path->curveType();
  double const eps = tols->getVertexEps();
  if (isParallel && pathType == GCT_LINE) return makeLine(sectionPnts, eps, result);
  if (isParallel && pathType == GCT_ARC) return makeArc(*path, sectionPnts, eps, result);
  if (!isParallel && pathType == GCT_HELIX && transport->transportType() == TRANSPORT_FRENET)
    return makeHelix(*path, sectionPnts, eps, result);
  return ERR_NOT_APPLICABLE;
}
