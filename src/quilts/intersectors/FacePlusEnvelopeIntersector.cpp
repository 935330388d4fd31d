#include "quilts/intersectors/FacePlusEnvelopeIntersector.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/loops/PolycurveOnSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FacePlusEnvelopeIntersector";

FacePlusEnvelopeIntersector::FacePlusEnvelopeIntersector(Face const* face, TessEpsCntrl const& epsCntrl,
                                                         Envelope const& env)
    : m_envelopeDomain(face, /*pSurf=*/nullptr, epsCntrl, FaceBoundaryEnvelope, &env),
      m_outerEdgeDomain(face, /*pSurf=*/nullptr, epsCntrl, FaceBoundaryOuterLoops, /*pEnvelope=*/nullptr),
      m_allEdgeLoopsDomain(face, /*pSurf=*/nullptr, epsCntrl, FaceBoundaryAllLoops, /*pEnvelope=*/nullptr) {
  if (!face) {
    A_WARN(8, "Abused by parameters - a face was not provided");
    return;
  }
  if (!m_envelopeDomain.isConstructedOK() || !m_outerEdgeDomain.isConstructedOK() ||
      !m_allEdgeLoopsDomain.isConstructedOK())
    return;
  Arr<EdgeLoop const*> outerLoops, innerLoops;
  face->getOuterLoops(&outerLoops, &innerLoops);
  m_isConstructedOK = !outerLoops.empty();
  if (!m_isConstructedOK) A_WARN(8, "Abused by parameters - a face without outer edge loops");
  m_hasInnerLoops = !innerLoops.empty();
}

template <class IntersectDomain>
Err FacePlusEnvelopeIntersector::compute(IntersectDomain const& intersectDomain, OwnerArr<PolycurveOnSurf>& polycurves,
                                         bool withEnvelopeAndOuterOnly) const {
  polycurves.clear();
  if (!m_isConstructedOK)
    return A_FAIL(ERR_FAILURE, 8, "An attempt to use intersector which was not constructed properly");
  if (!withEnvelopeAndOuterOnly)
    A_WARN(8,
           "Current implementation of FacePlusEnvelopeIntersector does not support withEnvelopeAndOuterOnly == false "
           "flag.");
  OwnerArr<CurveLoop> faceLoops, envelopeLoops, allEdgeLoops;
  if (intersectDomain(m_outerEdgeDomain, faceLoops))
    return A_FAIL(ERR_FAILURE, 8, "The domain intersector failed in the outer-edge mode");
  if (faceLoops.empty()) return ERR_SUCCESS;
  if (intersectDomain(m_envelopeDomain, envelopeLoops))
    return A_FAIL(ERR_FAILURE, 8, "The domain intersector failed in the envelope mode");
  if (envelopeLoops.empty())
    return A_FAIL(ERR_FAILURE, 8,
                  "Intersection with a face is present, but with an envelope is absent. Either a utility failure, or "
                  "it's time to request domain intersector in the envelope mode to handle close loop intersections");
  return buildIntersectionPolycurves(faceLoops, envelopeLoops, allEdgeLoops, polycurves);
}

Err FacePlusEnvelopeIntersector::computeIntersection(Surface const& surf, OwnerArr<PolycurveOnSurf>& polycurves,
                                                     bool withEnvelopeAndOuterOnly, bool openOnly) const {
  auto const intersectDomain = [&](FaceDomainSurfaceIntersection const& domain, OwnerArr<CurveLoop>& loops) {
    return domain.computeIntersection(surf, loops, openOnly, /*trimToFace=*/false, /*omitTouchingPnts=*/true);
  };
  return compute(intersectDomain, polycurves, withEnvelopeAndOuterOnly);
}

Err FacePlusEnvelopeIntersector::computeIntersectionWithPolyCurveExtrusion(Arr<GCurve const*> const& extrusionCurves,
                                                                           Plane const& plane,
                                                                           OwnerArr<PolycurveOnSurf>& polycurves,
                                                                           bool withEnvelopeAndOuterOnly,
                                                                           bool openOnly) const {
  auto const intersectDomain = [&](FaceDomainSurfaceIntersection const& domain, OwnerArr<CurveLoop>& loops) {
    Arr<PolycurveParam[2]> params;
    return domain.computeIntersectionWithPolyCurveExtrusion(extrusionCurves, plane, loops, params, openOnly,
                                                            /*ignored=*/true);
  };
  return compute(intersectDomain, polycurves, withEnvelopeAndOuterOnly);
}
