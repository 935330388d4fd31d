#include "topology/faceting/ConstructDomainMap.h"

#include <algorithm>

#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/faces/DomainMap.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faceting/FacetingAlgorithm.h"

static char const A_SOURCE[] = "Face";

namespace {

// The v range of a surface, in which a quadratic map is worth its price only if it holds a point that the lines of constant
// v shrink to.
class RangeOfV {
 public:
  explicit RangeOfV(Surface const& surface) {
    if (surface.getEnvelope(&m_env) || !m_env.isSet())
      A_WARN(8, "Surface has an unset envelope in constructDomainMap.");
  }

  bool isSet() const { return m_env.isSet(); }
  bool contains(double v) const { return v > m_env[0][1] - DOUBLE_EPS && v < m_env[1][1] + DOUBLE_EPS; }

 private:
  Envelope m_env;
};

DomainMapType quadraticIf(bool isSingular) { return isSingular ? DOMAIN_MAP_QUADRATIC : DOMAIN_MAP_SCALE; }

DomainMapType chooseForCone(Surface const& surface, bool convex) {
  if (convex) return DOMAIN_MAP_SCALE;
  RangeOfV const range(surface);
  return quadraticIf(!range.isSet() || range.contains(0));
}

Err chooseForSurfRev(Surface const& surface, bool convex, DomainMapType* type) {
  auto const* const revolved = dynamic_cast<SurfRev const*>(&surface);
  if (!revolved) return A_FAIL(ERR_FAILURE, 5, "surfaceType() may be mistaken.");
  SurfRev::SurfRevGeomType const kind = revolved->getGeomType();
  if (kind == SurfRev::SurfRevDegen) return A_FAIL(ERR_FAILURE, 5, "Degenerate surface of revolution being faceted");

  *type = DOMAIN_MAP_SCALE;
  if (kind == SurfRev::SurfRevPlane || kind == SurfRev::SurfRevCylinder) return ERR_SUCCESS;
  if (kind == SurfRev::SurfRevCone && convex) return ERR_SUCCESS;

  bool isPole[2] = {false, false};
  double poles[2];
  if (revolved->getPoles(&isPole[0], &isPole[1], &poles[0], &poles[1], /*withinEnvelope=*/false)) {
    A_WARN(8,
           "SurfRev::getPoles failed in constructDomainMap; face faceting or solid faceting may be affected. Please "
           "file a SPR.");
    isPole[0] = isPole[1] = false;
  }
  if (kind != SurfRev::SurfRevCone && !isPole[0] && !isPole[1]) {
    *type = DOMAIN_MAP_QUADRATIC;
  } else if (!convex) {
    RangeOfV const range(surface);
    *type = quadraticIf(!range.isSet() || (isPole[0] && range.contains(poles[0])) ||
                        (isPole[1] && range.contains(poles[1])));
  }
  return ERR_SUCCESS;
}

// For a cone between two arcs.
DomainMapType chooseByApex(RuledSurf const& ruled, RangeOfV const& range) {
  auto const* const first = dynamic_cast<GArc const*>(ruled.getProfileCurve(0));
  auto const* const second = dynamic_cast<GArc const*>(ruled.getProfileCurve(1));
  if (!first || !second) return A_FAIL(DOMAIN_MAP_QUADRATIC, 8, "Unexpected: null profile curve for RuledSurf.");
  double const growth = second->getRadius() - first->getRadius();
  if (std::fabs(growth) <= DOUBLE_EPS) {
    return A_FAIL(DOMAIN_MAP_SCALE, 5,
                  "Unexpected: RuledSurf of type RuledSurfCone has profile arcs of equal radius, possibly due to a "
                  "tolerance mismatch.");
  }
  return quadraticIf(range.contains(-first->getRadius() / growth));
}

Err chooseForRuledSurf(Surface const& surface, bool convex, DomainMapType* type) {
  auto const* const ruled = dynamic_cast<RuledSurf const*>(&surface);
  if (!ruled) return A_FAIL(ERR_FAILURE, 5, "surfaceType() may be mistaken.");
  RuledSurf::RuledSurfGeomType const kind = ruled->getGeomType();
  if (kind == RuledSurf::RuledSurfBad || kind == RuledSurf::RuledSurfSingular)
    return A_FAIL(ERR_FAILURE, 5, "Invalid RuledSurf.");

  *type = DOMAIN_MAP_SCALE;
  if (kind == RuledSurf::RuledSurfPlane || kind == RuledSurf::RuledSurfCylinder) return ERR_SUCCESS;
  bool const isPoint[2] = {!ruled->getProfileCurve(0), !ruled->getProfileCurve(1)};
  if (convex) {
    *type = quadraticIf(kind != RuledSurf::RuledSurfCone && !isPoint[0] && !isPoint[1]);
    return ERR_SUCCESS;
  }
  RangeOfV const range(surface);
  if (!range.isSet() || (isPoint[0] && range.contains(0)) || (isPoint[1] && range.contains(1))) {
    *type = DOMAIN_MAP_QUADRATIC;
  } else if (kind == RuledSurf::RuledSurfCone) {
    *type = chooseByApex(*ruled, range);
  }
  return ERR_SUCCESS;
}

// By the speeds along u at the ends and in the middle of v. Where they hardly differ, as by chance on waves, a parabola through
// them would only bend straight sides.
DomainMapType chooseForHermiteSurf(Surface const& surface) {
  constexpr double LEAST_DIFFERENCE = 0.25;  // of the fastest
  double corners[2][2], centre[2];
  if (surface.getEnvelopeCorners(corners) || surface.getCenterOfEnvelope(centre)) return DOMAIN_MAP_QUADRATIC;
  double speeds[3];
  for (int i = 0; i < 3; ++i) {
    double D1[2][3];
    surface.evaluate(UV(centre[0], i == 1 ? centre[1] : corners[i / 2][1]), nullptr, D1);
    speeds[i] = vecLength(D1[0]);
  }
  auto const [slowest, fastest] = std::minmax({speeds[0], speeds[1], speeds[2]});
  return quadraticIf(fastest - slowest >= LEAST_DIFFERENCE * fastest);
}

Err chooseDomainMap(int triangulationType, Surface const& surface, bool convex, DomainMapType* type) {
  *type = DOMAIN_MAP_IDENTITY;
  if (triangulationType == FA_TRAPEZOIDS) return ERR_SUCCESS;
  if (triangulationType != FA_DELAUNAY && triangulationType != FA_REFINED_DELAUNAY)
    return A_FAIL(ERR_FAILURE, 5, "Cannot create new DomainMap");
  switch (surface.surfaceType()) {
    case SURF_TYPE_PLANE:
      return ERR_SUCCESS;
    case SURF_TYPE_CYLSURF:
      *type = DOMAIN_MAP_SCALE;
      return ERR_SUCCESS;
    case SURF_TYPE_CONESURF:
      *type = chooseForCone(surface, convex);
      return ERR_SUCCESS;
    case SURF_TYPE_SURFREV:
      return chooseForSurfRev(surface, convex, type);
    case SURF_TYPE_RULEDSURF:
      return chooseForRuledSurf(surface, convex, type);
    case SURF_TYPE_HERMITESURF:
      *type = chooseForHermiteSurf(surface);
      return ERR_SUCCESS;
    default:
      *type = DOMAIN_MAP_QUADRATIC;
      return ERR_SUCCESS;
  }
}

Owner<DomainMap> makeMap(DomainMapType type) {
  if (type == DOMAIN_MAP_IDENTITY) return Owner<DomainMap>(new IdentityMap);
  if (type == DOMAIN_MAP_SCALE) return Owner<DomainMap>(new ScaleMap);
  return Owner<DomainMap>(new QuadraticMap);
}

// Triangles have only the ends of a side. Along one that bends in the plane they would lie beyond the face or stop before it.
bool bendsSides(QuadraticMap const& map, Arr<int> const& pntsPerLoop, Arr<double[2]> const& uvs) {
  constexpr double MAX_SHARE = 0.001;  // of the component's area, between the sides and their chords
  double area = 0, error = 0;
  for (ContourEdgeIter side(pntsPerLoop); !side.isDone(); side.increment()) {
    int ends[2];
    side.getEdge(ends);
    UV const start(uvs[ends[0]]), end(uvs[ends[1]]), first = map.mapPoint(start), chord = map.mapPoint(end) - first;
    area += vecCross2d(first, chord) / 2;
    // The sides become cubics, for which two places are enough.
    for (double const t : {1 / 3.0, 2 / 3.0}) {
      double const distance = map.mapPoint(start + (end - start) * t).u - (first.u + chord.u * t);
      error += std::fabs(distance * chord.v) * 3 / 8;
    }
  }
  return error > MAX_SHARE * std::fabs(area);
}

}

Err constructDomainMap(FacetCntrl const& facetCntrl, int triangulationType, Surface const* surface,
                       Owner<DomainMap>* map) {
  map->reset();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for constructDomainMap.");
  bool const convex = facetCntrl.m_convexMap;
  DomainMapType type;
  if (Err err = chooseDomainMap(triangulationType, *surface, convex, &type)) return err;
  *map = makeMap(type);
  if ((*map)->init(surface, convex)) return A_FAIL(ERR_FAILURE, 5, "Error initializing DomainMap.");
  if (!convex || (*map)->isConvex()) return ERR_SUCCESS;

  *map = makeMap(DOMAIN_MAP_SCALE);
  if ((*map)->init(surface, convex)) return A_FAIL(ERR_FAILURE, 5, "Error initializing DomainMap.");
  return ERR_SUCCESS;
}

Err replaceUnfitMap(Surface const* surface, Arr<int> const& pntsPerLoop, Arr<double[2]> const& uvs,
                    Owner<DomainMap>* map, Arr<double>* poles) {
  // Beyond 45 degrees, a triangle spans more of u by leaning than by its own width.
  constexpr double MAX_LEAN = 1;
  auto const* const quadratic = dynamic_cast<QuadraticMap const*>(map->get());
  if (!quadratic) return ERR_SUCCESS;
  if (quadratic->getSingularCoords(nullptr, poles)) return ERR_FAILURE;
  if (poles->empty() && quadratic->getLean() <= MAX_LEAN && !bendsSides(*quadratic, pntsPerLoop, uvs))
    return ERR_SUCCESS;
  *map = makeMap(DOMAIN_MAP_SCALE);
  return (*map)->init(surface, /*requireConvex=*/false);
}
