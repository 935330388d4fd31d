// Where surfaces and extruded chains of curves meet a bounded piece of a surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/Tolerances.h"

class CurveLoop;
class Envelope;
class Face;
class GCurve;
class Geometry;
class Plane;
class Surface;
struct PolycurveParam;

// What bounds the piece. A surface alone takes the last two only.
enum FaceBoundaryOption : int {
  FaceBoundaryAllLoops = 0,
  FaceBoundaryOuterLoops = 1,      // the face without its holes
  FaceBoundaryEnvelope = 2,        // the isolines of a given envelope
  FaceBoundarySurfaceEnvelope = 3  // those of the face's own envelope, or of the surface's
};

// Prepares the piece once, for many intersections.
class FaceDomainSurfaceIntersection {
 public:
  // Exactly one of face and surface is given; the face must outlive this object. The envelope is read for
  // FaceBoundaryEnvelope alone. What can't be used is reported, and isConstructedOK tells.
  FaceDomainSurfaceIntersection(Face const* pFace, Surface const* pSurf, TessEpsCntrl const& tessEpsCntrl,
                                FaceBoundaryOption option, Envelope const* pEnvelope);
  FaceDomainSurfaceIntersection(FaceDomainSurfaceIntersection&& o) noexcept;
  ~FaceDomainSurfaceIntersection();

  bool isConstructedOK() const { return m_constructedOK; }

  // One open loop of one curve for each piece of the intersection, in place of what the array held. openOnly must be set:
  // closed curves aren't handled. trimToFace: only what reaches from boundary to boundary of the whole face is left of
  // curves that leave it. omitTouchingPnts: places where an edge only touches the surface don't trim.
  Err computeIntersection(Surface const& surface, OwnerArr<CurveLoop>& loops, bool openOnly, bool trimToFace,
                          bool omitTouchingPnts) const;

  // The same with the surface that a chain of curves sweeps along the normal of the plane, as far as the piece reaches. The
  // loops run on from curve to curve. Each has a pair of raw parameters that tell where on the chain it starts and ends.
  Err computeIntersectionWithPolyCurveExtrusion(Arr<GCurve const*> const& curves, Plane const& plane,
                                                OwnerArr<CurveLoop>& loops, Arr<PolycurveParam[2]>& params,
                                                bool openOnly, bool ignored) const;

 private:
  bool checkInput(Surface const* surface, Envelope const* envelope) const;
  bool makeDomainWithoutHoles();
  bool makeDomainForEnvelope(Surface const& surface, Envelope const* envelope);

  Face const* m_pFace;                  // null: made from a surface
  Face const* m_pDomainFace = nullptr;  // m_pFace, or a face of m_oGeom
  Owner<Geometry> m_oGeom;
  FaceBoundaryOption m_boundaryOption;
  TessEpsCntrl m_tessEpsCntrl;
  bool m_constructedOK = false;
};
