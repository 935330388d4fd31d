/*
 * Compares two surfaces by handing them to the test for their kind, then tidies up the results.
 * surfacesAreCoincident clears the outputs, fills the plane caches, turns away pairs of unlike
 * kinds and runs a SurfaceCoincidenceTest, which picks the comparison by the first surface's type.
 * A map found there is shifted by whole periods where parameters are cyclic. surfacesAreEquivalent
 * builds on this and also asks for an identity map.
 */
#include "intersection/surfaceSurface/SurfaceCoincidence.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/AxialSurfaceCoincidence.h"
#include "intersection/surfaceSurface/PlaneDataCache.h"
#include "intersection/surfaceSurface/RuledSurfaceCoincidence.h"
#include "intersection/surfaceSurface/SurfaceComparison.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/hermite/HermiteSurfComparison.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// A cache that is already set keeps its content.
void fillPlaneCache(Surface const& surface, PlaneDataCache* cache) {
  auto const* const plane = surfaceCast<Plane>(&surface);
  if (plane && cache && !cache->isSet()) cache->set(plane->getOriginAccess(), plane->getNorm());
}

bool areCoincident(Plane const& plane1, Plane const& plane2, SurfaceComparison* comparison) {
  Frame const frame1 = comparison->getFrame1(plane1), frame2 = comparison->getFrame2(plane2);
  if (!comparison->compareDirections(frame1.m_z, frame2.m_z)) return false;
  bool const coincide = comparison->accepts(planePntDist(frame2.m_origin, frame1.m_origin, frame1.m_z));
  // Parallel planes that lie apart still have a map between their parameters, so the work goes on
  // if one is wanted, and the result remains false.
  if (!coincide && !comparison->wantsMap()) return false;
  comparison->setMap("planes", [&] {
    // From coordinates in the second plane's frame to those in the first's.
    Trf toFirst;
    (void)frame1.getTransformToCanonical_(&toFirst);  // the axes of a plane are never dependent
    // Goes from the second frame to space and from there to the first frame. With the first frame
    // at the origin along the axes, and the second at (3, 4, 0) with its x along the y axis, the
    // point (1, 0) goes to (3, 5).
    Trf::concatTrf(toFirst, Trf(frame2.m_x, frame2.m_y, frame2.m_z, frame2.m_origin), &toFirst);
    TrfUV map;
    // The third coordinate is dropped: the normals are parallel, so it holds only the distance
    // between the planes.
    map.setVectors(UV(toFirst.m[0][0], toFirst.m[1][0]), UV(toFirst.m[0][1], toFirst.m[1][1]), toFirst.t);
    return map;
  });
  return coincide;
}

// Compares two surfaces of one kind, or an imported one with a Hermite surface.
class SurfaceCoincidenceTest {
 public:
  // surfacesAreCoincident fills these members by position, so their order must match the
  // initialiser there.
  Surface const *m_surf1, *m_surf2;
  Trf const* m_trf;
  bool* m_foundMap;
  TrfUV* m_map;
  bool* m_orientationsAgree;
  TessEpsCntrl const* m_tols;
  bool m_isExact = true;

  bool run() {
    // Looking at the first type is enough, because the caller lets through only equal types, or an
    // import with a Hermite surface.
    switch (m_surf1->surfaceType()) {
      case SURF_TYPE_PLANE:
        return compareFrames<Plane>();
      case SURF_TYPE_CYLSURF:
        return compareFrames<CylSurf>();
      case SURF_TYPE_CONESURF:
        return compareFrames<ConeSurf>();
      case SURF_TYPE_SURFREV:
        return compareFrames<SurfRev>();
      case SURF_TYPE_RULEDSURF:
        return compareRuledSurfs();
      case SURF_TYPE_HERMITESURF:
        return compareAs<HermiteSurf, HermiteSurf>(hermiteSurfacesAreCoincident);
      case SURF_TYPE_TEMPIMPORTNURBSSURF:
        return compareAs<TempImportNurbsSurf, HermiteSurf>(hermiteSurfaceApproximatesSurface);
      case SURF_TYPE_OFFSETSURF:
        return compareAs<OffsetSurf, OffsetSurf>(offsetSurfacesAreCoincident);
      default:
        return false;
    }
  }

 private:
  // The overload of areCoincident for the kind does the work, and the comparison carries
  // tolerance, outputs and exactness.
  template <class Kind>
  bool compareFrames() {
    auto const *const surf1 = surfaceCast<Kind>(m_surf1), *const surf2 = surfaceCast<Kind>(m_surf2);
    if (!surf1 || !surf2) return A_FAIL(false, 5, "Inconsistency between surfaceType and downcast.");
    SurfaceComparison comparison(*surf1, *surf2, m_trf, m_tols, m_foundMap, m_map, m_orientationsAgree);
    bool const coincide = areCoincident(*surf1, *surf2, &comparison);
    m_isExact = comparison.isExact();
    return coincide;
  }

  template <class Kind1, class Kind2, class Compare>
  bool compareAs(Compare compare) {
    auto const* const surf1 = surfaceCast<Kind1>(m_surf1);
    auto const* const surf2 = surfaceCast<Kind2>(m_surf2);
    if (!surf1 || !surf2) return A_FAIL(false, 5, "Inconsistency between downcast and surfaceType.");
    bool coincide = false;
    // An error from the comparison counts as not coincident.
    return !compare(surf1, surf2, &coincide, m_trf, m_foundMap, m_map, m_orientationsAgree, m_tols, &m_isExact) &&
           coincide;
  }

  bool compareRuledSurfs() {
    auto const *const ruled1 = surfaceCast<RuledSurf>(m_surf1), *const ruled2 = surfaceCast<RuledSurf>(m_surf2);
    if (!ruled1 || !ruled2) return A_FAIL(false, 5, "Inconsistency between surfaceType and downcast.");
    // The tests normalise parameters by the length of a profile's range, which an unbound curve
    // doesn't have.
    for (RuledSurf const* ruled : {ruled1, ruled2})
      for (int i = 0; i < 2; ++i)
        if (GCurve const* profile = ruled->getProfileCurve(i); profile && !profile->isBound())
          return A_FAIL(false, 5, "Unexpected: unbound profile curve for a ruled surface.");

    // The tests share one signature and are tried in this order; the name serves for the report.
    struct {
      char const* name;
      decltype(&ruledSurfsAreCoincWithCoincEnds) decide;
    } const tests[] = {{"ruledSurfsAreCoincWithCoincEnds", ruledSurfsAreCoincWithCoincEnds},
                       {"ruledSurfsAreCoincWithParallelRulings", ruledSurfsAreCoincWithParallelRulings},
                       {"ruledSurfsAreCoincGeometrically", ruledSurfsAreCoincGeometrically}};
    bool coincide = false;
    for (auto const& test : tests) {
      Err const err =
          test.decide(ruled1, ruled2, m_trf, m_foundMap, m_map, m_orientationsAgree, m_tols, &coincide, &m_isExact);
      // Without an error the answer is final, even if it is no. Only ERR_NOT_APPLICABLE leads to
      // the next test, which clears the flags again on entry.
      if (!err) return coincide;
      if (err != ERR_NOT_APPLICABLE)
        return A_FAIL(false, 5, "%s failed in surfacesAreCoincident; result may be incorrect.", test.name);
    }
    return coincide;
  }
};

// Periodic parameters differ by whole periods: the map takes the middle of the second envelope next to that of the first.
void alignPeriods(Surface const& surf1, Surface const& surf2, TrfUV* second2first) {
  double periods[2];
  bool const isCyclic[2] = {surf1.isParamCyclic(0, &periods[0]), surf1.isParamCyclic(1, &periods[1])};
  Envelope env1, env2, mapped;
  if ((!isCyclic[0] && !isCyclic[1]) || surf1.getEnvelope(&env1) || surf2.getEnvelope(&env2)) return;
  // Both corners of the second envelope are mapped and collected in a new envelope, so a map that
  // reverses a parameter still gives ordered bounds.
  for (int i = 0; i < 2; ++i) {
    UV corner(env2[i]);
    if (second2first->transformPoint(corner)) return;
    mapped.updateEnvelopeForPnt(corner);
  }
  UV centre1, centre2;
  if (env1.getCenter(centre1) || mapped.getCenter(centre2)) return;
  for (int i = 0; i < 2; ++i) {
    if (!isCyclic[i]) continue;
    int numPeriods = 0;
    putInRange(centre2[i], centre1[i], periods[i], &numPeriods);
    // Only the shift changes, and by whole periods, so the map still leads to the same points in
    // space. If the mapped middle lies two periods above the first one, numPeriods is -2 and the
    // shift drops by two periods.
    second2first->m_t[i] += numPeriods * periods[i];
  }
}

}

bool surfacesAreCoincident(Surface const* pSurf1, Surface const* pSurf2, Trf const* pTrf, bool* pFoundTransform,
                           TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree, TessEpsCntrl const* pTessEps,
                           bool* pExactlyCoincident, PlaneDataCache* pPlaneCache1, PlaneDataCache* pPlaneCache2) {
  for (bool* flag : {pFoundTransform, pOrientationsAgree, pExactlyCoincident})
    if (flag) *flag = false;
  if (pTrfUV2ToUV1) pTrfUV2ToUV1->identity();
  if (!pSurf1 || !pSurf2) return A_FAIL(false, 5, "Invalid input for surfacesAreCoincident.");
  if (pTrfUV2ToUV1 && !pFoundTransform) A_WARN(8, "Argument pTrfUV2ToUV1 should be null if pFoundTransform is null.");

  SurfaceType const type1 = pSurf1->surfaceType(), type2 = pSurf2->surfaceType();
  // The caches are filled before the types are compared, so the caller gets the plane's data even
  // if the other surface is of another kind.
  if (type1 == SURF_TYPE_PLANE) fillPlaneCache(*pSurf1, pPlaneCache1);
  if (type2 == SURF_TYPE_PLANE) fillPlaneCache(*pSurf2, pPlaneCache2);
  bool const isImport = type1 == SURF_TYPE_TEMPIMPORTNURBSSURF;
  // An import is accepted only as the first surface; in the reverse order the types differ and the
  // answer is false.
  if (isImport ? type2 != SURF_TYPE_HERMITESURF : type1 != type2) return false;

  SurfaceCoincidenceTest test{pSurf1, pSurf2, pTrf, pFoundTransform, pTrfUV2ToUV1, pOrientationsAgree, pTessEps};
  bool const coincide = test.run();
  // This depends on the map and not on coincidence, since a map may also exist for surfaces that
  // are only parallel. Planes have no periods.
  if (pTrfUV2ToUV1 && pFoundTransform && *pFoundTransform && type1 != SURF_TYPE_PLANE)
    alignPeriods(*pSurf1, *pSurf2, pTrfUV2ToUV1);
  if (coincide && pExactlyCoincident) *pExactlyCoincident = test.m_isExact;
  return coincide;
}

bool surfacesAreEquivalent(Surface const* pSurf1, Surface const* pSurf2, Trf const* pTrf,
                           TessEpsCntrl const* pTessEps) {
  if (pSurf1 == pSurf2) return true;
  bool foundMap = false;
  TrfUV second2first;
  // foundMap has to be checked as well: the map starts as the identity and stays so when none is
  // found, which would pass for equal parameters.
  return surfacesAreCoincident(pSurf1, pSurf2, pTrf, &foundMap, &second2first, nullptr, pTessEps) && foundMap &&
         second2first.isIdentity();
}
