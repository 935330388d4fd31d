/*
 * Judges whether two neighbouring shadow edges continue each other as one line or one circle, and
 * builds the surface that is needed to merge a whole chain of them. Both questions use the same
 * cache of edge curves, so the curves made while chains are searched serve again when the walls
 * are built. A chain is represented by the curve of its first edge, stretched to the end of its
 * last one.
 */
#include "solids/analysis/AreShadowEdgesEquivalent.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "intersection/surfaceCurve/SurfaceFromCurves.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/analysis/ShadowEdges.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

AreShadowEdgesEquivalent::AreShadowEdgesEquivalent() = default;
AreShadowEdgesEquivalent::~AreShadowEdgesEquivalent() = default;

bool AreShadowEdgesEquivalent::areEdgesEquivalent(Edge const* first, Edge const* second, bool surfacesCoincide) const {
  Face const* const face = first->getFace(SHADOW_SIDE);
  // Both edges must border the same shadow face, since the neighbour test below walks the loop of
  // that one face.
  if (surfacesCoincide || !face || second->getFace(SHADOW_SIDE) != face)
    return A_FAIL(false, 5, "Invalid input for AreShadowEdgesEquivalent::areEdgesEquivalent.");
  if (first->next(face) != second && first->prev(face) != second) return false;

  // A cheap test that rejects most pairs before a curve has to be made: two points mean a straight
  // edge, and a line never continues an arc.
  bool const areStraight = first->numPnts() == 2 && second->numPnts() == 2;
  if (!areStraight && !(first->is3DArc() && second->is3DArc())) return false;
  GCurve const *const curve1 = getEdgeCurve(first), *const curve2 = getEdgeCurve(second);
  if (!curve1 || !curve2) return A_FAIL(false, 5, "Null curve for edge.");
  bool isTight = false;
  return curvesAreCoincident(curve1, curve2, /*transform=*/nullptr, /*mapValid=*/nullptr, /*paramMap=*/nullptr,
                             /*tolerances=*/nullptr, &isTight) &&
         isTight;
}

GCurve const* AreShadowEdgesEquivalent::getEdgeCurve(Edge const* edge) const {
  Owner<GCurve>& curve = m_edgeCurves[edge];
  // The map keeps the curve and callers only borrow it. A failed conversion leaves the entry null,
  // so it is tried again at the next call.
  if (!curve) {
    curve = edge->convertToCrv(edge->getFace(SHADOW_SIDE), /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                               /*orientAlongEdge=*/false, /*noLineOrArcFit=*/false);
    if (!curve) A_WARN(5, "Cannot convert edge to curve.");
  }
  return curve.get();
}

// The end of the last edge as a parameter of the curve that the first one lies on.
static Err findEndOfChain(GCurve const& curve, XYZ const& end, double start, double firstEnd, double* param) {
  double dist;
  if (curve.projectPoint(end, /*foot=*/nullptr, param, /*normalized=*/false, &dist)) return ERR_FAILURE;
  // The negated comparison also rejects a distance that is not a number.
  if (!(dist < TessEpsCntrl().getVertexEps()))
    return A_FAIL(ERR_FAILURE, 5, "End point of pLastEdgeInChain does not lie on pFirstEdgeInChain.");
  double period;
  // On a circle the projection may land one turn too early. If the first arc runs from 5.5 to 6.0
  // and the chain ends at 0.5, adding the period of about 6.28 gives 6.78, which lies beyond 6.0
  // as it must.
  if (*param < start) {
    if (!curve.isParamCyclic(&period))
      return A_FAIL(ERR_FAILURE, 5,
                    "End point of pLastEdgeInChain lies before start of pFirstEdgeInChain for a non-periodic edge.");
    *param += period;
  }
  if (!(*param > firstEnd + DOUBLE_EPS))
    return A_FAIL(ERR_FAILURE, 5, "End point of pLastEdgeInChain should lie beyond the end of pFirstEdgeInChain.");
  return ERR_SUCCESS;
}

Owner<Surface> AreShadowEdgesEquivalent::getOtherSurfForEdgeMerge(Face const* shadowFace, Edge const* firstInChain,
                                                                  Edge const* lastInChain) const {
  if (lastInChain->next(shadowFace) == firstInChain)
    return A_FAIL(nullptr, 5,
                  "Invalid input for AreShadowEdgesEquivalent::getOtherSurfForEdgeMerge: the edge chain is closed.");
  GCurve const* const firstCurve = getEdgeCurve(firstInChain);
  // The last edge only has to be convertible; its curve is not used any further.
  if (!firstCurve || !getEdgeCurve(lastInChain)) return A_FAIL(nullptr, 5, "Null curve for edge.");
  if (!firstCurve->isBound()) return A_FAIL(nullptr, 5, "Unbounded edge-curve.");

  // A copy, because the bounds change below and the cached curve must keep its own.
  Owner<GCurve> const chain = firstCurve->copy();
  XYZ end;
  if (lastInChain->evalxyz(1, shadowFace, end, nullptr, nullptr)) return nullptr;
  double range[2], endParam;
  chain->getEndParams(range);
  if (findEndOfChain(*chain, end, range[0], range[1], &endParam)) return nullptr;
  chain->boundCurve(range[0], endParam);

  XYZ start, normal;
  chain->evaluate(/*normalized=*/true, 0, start);
  // The shadow face is flat, so the normal at the start of the chain holds for all of it.
  shadowFace->evaluate(firstInChain->m_first[SHADOW_SIDE], nullptr, nullptr, nullptr, normal);
  GLine const upright(start, start + normal);
  Owner<Surface> wall =
      createSurfaceFromCurves(chain.get(), &upright, /*setEnvelope=*/true, /*allowPlaneOfLineAndArc=*/true);
  if (!wall) return A_FAIL(nullptr, 5, "Cannot create surface for edge merge.");
  return wall;
}
