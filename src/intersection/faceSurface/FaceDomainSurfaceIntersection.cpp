/*
 * Turns a face or a surface into the one bounded face that intersections work on. The input is
 * checked first, because the builders rely on it. The domain is then the given face itself, a copy
 * of it without its inner loops, or a new face made from a copy of the surface and an envelope.
 * Faces made here belong to m_oGeom, which has to exist before a builder runs and lives as long as
 * this object.
 */
#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"

#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceInt";

static bool hasExtent(Envelope const& envelope) {
  double corners[2][2];
  // Corner 0 must lie below corner 1 in both directions by more than DOUBLE_EPS: (0,0) and (1,0)
  // fail for want of height.
  return !envelope.getCorners(corners) && corners[1][0] - DOUBLE_EPS > corners[0][0] &&
         corners[1][1] - DOUBLE_EPS > corners[0][1];
}

FaceDomainSurfaceIntersection::FaceDomainSurfaceIntersection(Face const* pFace, Surface const* pSurf,
                                                             TessEpsCntrl const& tessEpsCntrl,
                                                             FaceBoundaryOption option, Envelope const* pEnvelope)
    : m_pFace(pFace), m_boundaryOption(option), m_tessEpsCntrl(tessEpsCntrl) {
  if (!checkInput(pSurf, pEnvelope)) return;
  if (pFace && option == FaceBoundaryAllLoops) {
    m_pDomainFace = pFace;
    m_constructedOK = true;
    return;
  }
  m_oGeom.reset(new Geometry(m_tessEpsCntrl));
  m_constructedOK = pFace && option == FaceBoundaryOuterLoops
                        ? makeDomainWithoutHoles()
                        : makeDomainForEnvelope(pFace ? *pFace->getSurface() : *pSurf, pEnvelope);
}

// Defaulted here, where Geometry is a complete type; the header only declares it.
FaceDomainSurfaceIntersection::FaceDomainSurfaceIntersection(FaceDomainSurfaceIntersection&& o) noexcept = default;
FaceDomainSurfaceIntersection::~FaceDomainSurfaceIntersection() = default;

bool FaceDomainSurfaceIntersection::checkInput(Surface const* surface, Envelope const* envelope) const {
  // Equal when both are null or both are given.
  if (!m_pFace == !surface) return A_FAIL(false, 5, "Invalid input - exactly one of pFace and pSurf should be NULL");
  if (m_pFace && !m_pFace->getSurface()) return A_FAIL(false, 5, "Invalid face - it does not have surface");
  if (!m_pFace && m_boundaryOption != FaceBoundaryEnvelope && m_boundaryOption != FaceBoundarySurfaceEnvelope)
    return A_FAIL(false, 5, "Invalid boundary option");
  // The other options don't read the envelope argument, so it may be null for them.
  if (m_boundaryOption != FaceBoundaryEnvelope) return true;
  if (!envelope) return A_FAIL(false, 5, "Envelope is not given");
  return hasExtent(*envelope) || A_FAIL(false, 8, "Corners do not form lower left and upper right");
}

bool FaceDomainSurfaceIntersection::makeDomainWithoutHoles() {
  Arr<EdgeLoop const*> outerLoops, innerLoops;
  m_pFace->getOuterLoops(&outerLoops, &innerLoops);
  // Without holes the face serves as it is, and no copy is made.
  if (innerLoops.empty()) {
    m_pDomainFace = m_pFace;
    return true;
  }
  Face* const copy = m_pFace->standAloneCopy(m_oGeom.get(), /*hist=*/nullptr, /*oldToNew=*/nullptr,
                                             /*edgesWithoutHistory=*/false, /*markEdgesByNeighbor=*/false,
                                             /*hideEdges=*/false, /*clearHatch=*/false, /*edgeKeyValue=*/-1,
                                             /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return A_FAIL(false, 5, "Could not obtain a stand alone copy of a face");
  m_oGeom->acquireFace(copy);
  if (outerLoops.size() >= 2) A_WARN(8, "Any outer loop nested inside another outer loop is not yet ignored");

  Arr<EdgeLoop*> outerCopies, innerCopies;
  // The loops are asked for again, since the first lists point into the original face, which must
  // keep its holes.
  copy->getOuterLoops(&outerCopies, &innerCopies);
  for (int i = innerCopies.size() - 1; i >= 0; --i) copy->deleteLoop(innerCopies[i]);
  m_pDomainFace = copy;
  return true;
}

bool FaceDomainSurfaceIntersection::makeDomainForEnvelope(Surface const& surface, Envelope const* envelope) {
  Owner<Surface> surfaceCopy = surface.copy(/*copyEnvelope=*/false);
  // Declared out here because envelope may point to it until the face has been made.
  Envelope ownEnvelope;
  if (m_boundaryOption != FaceBoundaryEnvelope) {
    // A face's own envelope takes precedence over that of its surface, and either replaces the
    // envelope passed in.
    if (m_pFace ? m_pFace->getEnvelope(&ownEnvelope) : surface.getEnvelope(&ownEnvelope))
      return A_FAIL(false, 5, "Invalid surface or envelope");
    envelope = &ownEnvelope;
  }
  m_pDomainFace = makeFaceForEnvelope(surfaceCopy, m_oGeom.get(), envelope, /*faceHist=*/nullptr,
                                      /*edgeHists=*/nullptr, /*flipOrientation=*/false, /*allowRuledBeyondRange=*/true);
  return m_pDomainFace || A_FAIL(false, 5, "Face could not be created from surface and envelope");
}
