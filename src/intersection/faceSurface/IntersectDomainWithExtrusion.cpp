// Pieces of surfaces with extruded chains of curves.
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/faceSurface/ChainLoopBuilder.h"
#include "intersection/faceSurface/ExtrusionHelper.h"
#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"
#include "pictor/curves/PolycurveFunctions.h"

static char const A_SOURCE[] = "FaceInt";

// The helper cuts the domain face with the strip of one curve after another, and the builder turns
// the pieces of each strip into loops and parameters. A call refused for its arguments leaves both
// output arrays as they were; they are emptied only after those checks.
Err FaceDomainSurfaceIntersection::computeIntersectionWithPolyCurveExtrusion(Arr<GCurve const*> const& curves,
                                                                             Plane const& plane,
                                                                             OwnerArr<CurveLoop>& loops,
                                                                             Arr<PolycurveParam[2]>& params,
                                                                             bool openOnly, bool /*ignored*/) const {
  if (!m_constructedOK || curves.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "invalid input");
  if (!openOnly) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Closed loop intersection is not yet handled");
  loops.clear();
  params.clear();
  ExtrusionHelper extrusion(m_pDomainFace, &curves, &m_tessEpsCntrl, plane);
  if (!extrusion.isConstructedOK()) return A_FAIL(ERR_FAILURE, 5, "Extrusion helper could not be computed");

  ChainLoopBuilder builder(curves, m_tessEpsCntrl, loops, params);
  OwnerArr<GCurve> pieces;
  // The pieces go to the builder with the index of their curve, in the order of the chain. The ||
  // keeps the pieces of a strip whose intersection failed from reaching the builder.
  for (int i = 0; i < curves.size(); ++i)
    if (extrusion.intersectStrip(i, pieces, /*omitTouchingPnts=*/false) || builder.addStripPieces(i, pieces))
      return ERR_FAILURE;
  return ERR_SUCCESS;
}
