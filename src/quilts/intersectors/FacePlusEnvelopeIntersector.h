// The intersection of a face, together with a box of parameters around it, with a surface or extruded curves.
#pragma once

#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"

class PolycurveOnSurf;

// Answers with the curves on the whole box. Their intervals are marked as outside the face, or as on its outer boundary when
// they lie on the face.
class FacePlusEnvelopeIntersector {
 public:
  // The face must outlive this object. Whether all is well tells isConstructedOK.
  FacePlusEnvelopeIntersector(Face const* face, TessEpsCntrl const& epsCntrl, Envelope const& env);
  FacePlusEnvelopeIntersector(FacePlusEnvelopeIntersector&& other) noexcept = default;

  bool isConstructedOK() const { return m_isConstructedOK; }
  bool hasInnerLoops() const { return m_hasInnerLoops; }

  // Nothing when the face isn't met. Holes are left out of account: withEnvelopeAndOuterOnly must be set.
  Err computeIntersection(Surface const& surf, OwnerArr<PolycurveOnSurf>& polycurves, bool withEnvelopeAndOuterOnly,
                          bool openOnly) const;
  // The curves are extruded along the normal of the plane.
  Err computeIntersectionWithPolyCurveExtrusion(Arr<GCurve const*> const& extrusionCurves, Plane const& plane,
                                                OwnerArr<PolycurveOnSurf>& polycurves, bool withEnvelopeAndOuterOnly,
                                                bool openOnly) const;

 private:
  struct Host;
  struct FaceInterval;

  template <class IntersectDomain>
  Err compute(IntersectDomain const& intersectDomain, OwnerArr<PolycurveOnSurf>& polycurves,
              bool withEnvelopeAndOuterOnly) const;
  Err buildIntersectionPolycurves(OwnerArr<CurveLoop>& faceLoops, OwnerArr<CurveLoop>& envelopeLoops,
                                  OwnerArr<CurveLoop>& allEdgeLoops, OwnerArr<PolycurveOnSurf>& polycurves) const;
  static Arr<Host> takeHosts(OwnerArr<CurveLoop>& envelopeLoops);
  static bool placeOnHost(CurveLoop& faceLoop, Arr<Host> const& hosts, FaceInterval& interval);
  static bool areIntervalsApart(FaceInterval const* first, FaceInterval const* last, Host const& host);
  static Owner<PolycurveOnSurf> makePolycurveOnSurf(FaceInterval const* first, FaceInterval const* last, Host& host);

  bool m_isConstructedOK = false;
  bool m_hasInnerLoops = false;
  FaceDomainSurfaceIntersection m_envelopeDomain;
  FaceDomainSurfaceIntersection m_outerEdgeDomain;
  FaceDomainSurfaceIntersection m_allEdgeLoopsDomain;
};
