// Proofs by surfaces that two edges of a face can't meet.

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

bool arePlanesApart(Plane const& a, Plane const& b, double tol) {
  XYZ const normalA = a.getNorm(), normalB = b.getNorm();
  // A single distance between planes has meaning only if they are parallel, so that is tested
  // first.
  return vecsAreParallel(normalA, normalB) && planePlaneDist(a.getOrigin(), normalA, b.getOrigin(), normalB) > tol;
}

bool areCylindersApart(CylSurf const& a, CylSurf const& b, double tol) {
  // Cylinders on one axis are as far apart as their radii differ: 5 and 5.2 leave a gap of 0.2.
  // The centres may lie at different places along the axis. A zero offset has no direction to
  // compare, so it is let through on its own.
  XYZ const axis = a.getAxis(), offset = b.getCenter() - a.getCenter();
  return vecsAreParallel(axis, b.getAxis()) && (offset.isZero() || vecsAreParallel(offset, axis)) &&
         std::abs(a.getRadius() - b.getRadius()) > tol;
}

bool areSurfacesApart(Surface const* a, Surface const* b, double tol) {
  auto const *const planeA = surfaceCast<Plane>(a), *const planeB = surfaceCast<Plane>(b);
  if (planeA && planeB) return arePlanesApart(*planeA, *planeB, tol);
  // For other kinds of surface, or a mixed pair, the answer is false, which means no proof rather
  // than contact.
  auto const *const cylinderA = surfaceCast<CylSurf>(a), *const cylinderB = surfaceCast<CylSurf>(b);
  return cylinderA && cylinderB && areCylindersApart(*cylinderA, *cylinderB, tol);
}

// Whether the edges follow an extruded surface's profile at different heights.
Err areProfilesApart(RuledSurf const& surface, Edge const* edgeA, int sideA, Edge const* edgeB, int sideB, double tol,
                     bool* areApart) {
  *areApart = false;
  int idxA = 0, idxB = 0;
  double vA = 0, vB = 0;
  // Both edges must keep the parameter with index 1 constant; otherwise there are no two heights
  // to compare, and areApart stays false.
  if (!edgeIsIsoparametric(edgeA, sideA, &idxA, &vA, DOUBLE_EPS) || idxA != 1) return ERR_SUCCESS;
  if (!edgeIsIsoparametric(edgeB, sideB, &idxB, &vB, DOUBLE_EPS) || idxB != 1) return ERR_SUCCESS;
  if (vB - vA < DOUBLE_EPS) return ERR_SUCCESS;
  bool isExtruded = false;
  // On an extruded surface the profile at vB is the one at vA moved by (vB - vA) times the
  // translation: with length 10 and heights 0.2 and 0.5, by 3.
  XYZ translation;
  if (surface.isExtrudedRuledSurf(&isExtruded, /*dir=*/nullptr, translation)) return ERR_FAILURE;
  *areApart = isExtruded && translation.length() * (vB - vA) > tol;
  return ERR_SUCCESS;
}

}

Err edgesMayIntersect(Edge const* edgeA, int sideA, Edge const* edgeB, int sideB, TessEpsCntrl const* tols,
                      bool* mayIntersect) {
  // True claims nothing, so it is set before the checks, and an error leaves a caller with the
  // answer that rules nothing out.
  if (mayIntersect) *mayIntersect = true;
  bool const areSides = (sideA == 0 || sideA == 1) && (sideB == 0 || sideB == 1);
  Face const* const face = edgeA && areSides ? edgeA->getFace(sideA) : nullptr;
  if (!face || !face->getSurface() || !edgeB || edgeB->getFace(sideB) != face || !tols || !mayIntersect)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for edgesMayIntersect.");

  double const tol = tols->getVertexEps();
  Face const *const otherA = edgeA->getFace(1 - sideA), *const otherB = edgeB->getFace(1 - sideB);
  // Each edge also lies on the face across it, so if those two surfaces are apart, so are the
  // edges. An edge without a second face goes straight on to the proof by the common face.
  if (otherA && otherB) {
    Surface const *const surfaceA = otherA->getSurface(), *const surfaceB = otherB->getSurface();
    if (!surfaceA || !surfaceB) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
    *mayIntersect = !areSurfacesApart(surfaceA, surfaceB, tol);
    if (!*mayIntersect) return ERR_SUCCESS;
  }
  auto const* const ruled = surfaceCast<RuledSurf>(face->getSurface());
  // Without a ruled surface there is no further proof to try, and the answer stays true.
  if (!ruled) return ERR_SUCCESS;
  bool areApart = false;
  if (areProfilesApart(*ruled, edgeA, sideA, edgeB, sideB, tol, &areApart)) return ERR_FAILURE;
  *mayIntersect = !areApart;
  return ERR_SUCCESS;
}
