// New surfaces for faces that stay where they are.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Face";

// A loop that can't be moved is lost. Those behind it come along too, with the points that they have.
static Err moveLoops(Face* from, Face* to, bool updateEnvelopes, bool keepEdgePnts) {
  Err const err = from->remapAllLoops(to, updateEnvelopes, keepEdgePnts);
  while (from->getFirstLoop()) (void)from->remapAllLoops(to, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true);
  return err;
}

// Another surface in the same place

namespace {

struct Replacement {
  bool m_facesSameWay = true;
  bool m_hasSameParams = false;
};

// For surfaces without a map between their parameters: by their normals at one point.
Err compareNormals(Surface const& old, Surface const& other, bool* facesSameWay) {
  UV uv, otherUV;
  if (old.isEnvelopeSet() && old.getCenterOfEnvelope(uv)) return ERR_FAILURE;
  XYZ pnt, normal, otherPnt, otherNormal;
  old.evaluate(uv, pnt, nullptr, nullptr, normal);
  if (other.projectPntToSurf(pnt, otherUV))
    return A_FAIL(ERR_FAILURE, 5, "Face::replaceSurface cannot determine newUV.");
  other.evaluate(otherUV, otherPnt, nullptr, nullptr, otherNormal);
  double const dot = vecDot(normal, otherNormal);
  if (std::fabs(dot) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Face::replaceSurface.");
  *facesSameWay = dot > 0;
  return ERR_SUCCESS;
}

Err compareSurfaces(Surface const& old, Surface const& other, Replacement* out) {
  bool hasTrf = false;
  TrfUV trf;
  if (!surfacesAreCoincident(&old, &other, /*pTrf=*/nullptr, &hasTrf, &trf))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::replaceSurface; non-coincident surfaces.");
  if (!hasTrf) return compareNormals(old, other, &out->m_facesSameWay);
  double const determinant = trf.determinant();
  if (std::fabs(determinant) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Unexpected: singular surface transform.");
  out->m_facesSameWay = (old.getOrientFlag() != other.getOrientFlag()) != (determinant > 0);
  out->m_hasSameParams = trf.isIdentity();
  return ERR_SUCCESS;
}

}

Err Face::replaceSurface(Owner<Surface>* newSurface, bool updateEnvelopes) {
  notifyWatcherBeforeChange();
  if (!m_pSurf || !newSurface || !*newSurface)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::replaceSurface.");
  if (usesSharedSurface())
    return A_FAIL(ERR_FAILURE, 5, "Face::replaceSurface is disallowed for faces that share a surface.");
  Replacement replacement;
  if (Err const err = compareSurfaces(*m_pSurf, **newSurface, &replacement)) return err;

  // Edges without another face have their place in space from the old surface alone, which the loops take along.
  Face oldPlace(/*hist=*/nullptr, m_pSurf.release(), /*geom=*/nullptr, isNormalFlipped());
  m_pSurf = std::move(*newSurface);
  Err const leaving = moveLoops(this, &oldPlace, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true);
  if (moveLoops(&oldPlace, this, updateEnvelopes, replacement.m_hasSameParams) || leaving)
    return A_FAIL(ERR_FAILURE, 5, "remapTo failed in Face::replaceSurface.");
  if (!replacement.m_facesSameWay) flipNormal();
  return ERR_SUCCESS;
}

// Other parameters on the same plane

Err Face::reparamPlaneUV(double angle1, double angle2, Owner<Plane>* newPlane) {
  notifyWatcherBeforeChange();
  if (!m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::reparamPlaneUV.");
  if (usesSharedSurface())
    return A_FAIL(ERR_FAILURE, 5, "Face::reparamPlaneUV is disallowed for faces that share a surface.");
  auto const* const plane = surfaceCast<Plane>(getSurface());
  if (!plane) return ERR_SUCCESS;
  Owner<Surface> replacement;
  if (newPlane)
    replacement = std::move(*newPlane);
  else if (getReparamSurfaceForPlane(plane, angle1, angle2, replacement))
    return ERR_FAILURE;
  if (!replacement) return ERR_SUCCESS;

  Face oldPlace(*this);
  if (moveLoops(this, &oldPlace, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true)) {
    (void)moveLoops(&oldPlace, this, /*updateEnvelopes=*/true, /*keepEdgePnts=*/true);
    return A_FAIL(ERR_FAILURE, 8, "Unexpectedly cannot remap loops");
  }
  XYZ pnt, normal;
  replacement->evaluate(UV(), pnt, nullptr, nullptr, normal);
  if (vecDot(normal, plane->getNorm()) < 0) flipNormal();  // the face looks to the same side as before
  m_pSurf = std::move(replacement);
  if (moveLoops(&oldPlace, this, /*updateEnvelopes=*/true, /*keepEdgePnts=*/false))
    return A_FAIL(ERR_FAILURE, 8, "Cannot remap loops");
  return ERR_SUCCESS;
}
