#include "topology/faceting/ConstructTriangulation.h"

#include <algorithm>

#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "Triangulation/delaunay/MeshSteps.h"
#include "Triangulation/faces/DomainMap.h"
#include "Triangulation/trapezoids/SeidelTriangulation.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/FacetCntrl.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceSwitches.h"
#include "topology/faceting/BuildFacets.h"
#include "topology/faceting/FacetingAlgorithm.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr double LARGEST_STRETCH = 1000;
constexpr double PART_OF_SPANNED_COMPONENT = 0.9;
// A mesh as coarse as this leaves out boundary points too, and lets long boundary segments set the size of its triangles.
constexpr double COARSE_TOLERANCE = 10;
constexpr int COARSE_BND_PNT_INCR = 5;

// How large the triangles of a component may get along u and v.
class TriangleLimits {
 public:
  TriangleLimits(Face const& face, FacetCntrl const& cntrl, int algorithm)
      : m_face(face), m_surface(*face.getSurface()), m_cntrl(cntrl), m_algorithm(algorithm) {}

  Err find(EdgeLoop const* outerLoop, Arr<int> const& pntsPerLoop, Arr<double[2]> const& uvs) {
    bool isLinear[2];
    if (m_surface.getMeshStep(m_cntrl.m_tolerance, TWO_PI, /*useTessGrid=*/false, /*flag=*/true, m_steps, isLinear))
      return ERR_FAILURE;
    UV size;
    bool const hasSize = getComponentSize(outerLoop, &size);
    if (hasSize) {
      keepWithinComponent(size);
    } else if (m_cntrl.m_minTriangleAngle > DOUBLE_EPS) {
      for (int i = 0; i < 2; ++i)
        if (isLinear[i]) m_steps[i] = UNSET_DOUBLE;
    }
    // Without an answer the steps stand as they are.
    (void)getWorldSizesOfDeltaUV(&m_face, &m_cntrl, &m_steps[0], &m_steps[1], &m_worldSizes[0], &m_worldSizes[1]);
    for (int i = 0; i < 2; ++i) m_isLimited[i] = m_steps[i] != UNSET_DOUBLE;

    double const uncurved[2] = {m_steps[0], m_steps[1]};
    if (!limitDeltaUVByCurvature(&m_face, &m_cntrl, &m_steps[0], &m_steps[1]) && m_algorithm == FA_REFINED_DELAUNAY &&
        m_cntrl.m_tolerance > COARSE_TOLERANCE && m_cntrl.m_bndPntIncr > COARSE_BND_PNT_INCR) {
      admitBoundarySegments(pntsPerLoop, uvs);
    }
    for (int i = 0; i < 2; ++i) {
      m_worldSizes[i] *= m_steps[i] / uncurved[i];
      if (hasSize) m_isLimited[i] = m_steps[i] < size[i] - DOUBLE_EPS;
    }
    return ERR_SUCCESS;
  }

  // Squares in the plane of the map should be near squares in space.
  Err stretchMap(DomainMap& map) const {
    // Where the map draws a line together into a point, stretching would make triangles wind around it.
    Arr<double> singularCoords;
    if (map.getSingularCoords(nullptr, &singularCoords)) return ERR_FAILURE;
    if (!singularCoords.empty()) return ERR_SUCCESS;
    int direction;
    double ratio;
    if (!useExtraStretch(m_algorithm, &m_surface, m_worldSizes, &direction, &ratio)) return ERR_SUCCESS;
    ratio = std::min(ratio, LARGEST_STRETCH);
    return map.stretch(direction == 0 ? ratio : 1, direction == 1 ? ratio : 1) ? ERR_FAILURE : ERR_SUCCESS;
  }

  Err mapSteps(DomainMap const& map) { return map.mapDeltaUV(&m_steps[0], &m_steps[1]); }

  // False for a limit that no triangle could keep.
  bool apply(DelaunayTriangulation& triangulation) const {
    for (int i = 0; i < 2; ++i) {
      if (!m_isLimited[i]) continue;
      if (m_steps[i] < DOUBLE_EPS) return false;
      if (i == 0) {
        triangulation.setMaximumDeltaU(m_steps[i]);
      } else {
        triangulation.setMaximumDeltaV(m_steps[i]);
      }
    }
    return true;
  }

 private:
  static bool getComponentSize(EdgeLoop const* outerLoop, UV* size) {
    if (DebugModes::DontUseEdgeLoopDimensionsInFaceting.isSet() || !outerLoop) return false;
    Envelope env;
    return !outerLoop->getEnvelope(&env) && !env.getDimensions(*size);
  }

  void keepWithinComponent(UV const& size) {
    for (int i = 0; i < 2; ++i) {
      m_steps[i] = std::min(m_steps[i], size[i]);
      if (!m_cntrl.m_avoidSpanningTriangles || m_steps[i] <= size[i] - DOUBLE_EPS) continue;
      bool avoid;
      if (shouldAvoidSpanningTriangles(&m_surface, i, &avoid)) {
        A_WARN(8,
               "shouldAvoidSpanningTriangles failed in constructTriangulationObject; a small or long, thin face may "
               "get a \"collapsed\" triangulation, resulting in invalid solid faceting. Please file a SPR.");
        avoid = true;
      }
      if (avoid) m_steps[i] = PART_OF_SPANNED_COMPONENT * size[i];
    }
  }

  // No segment of the boundary may be longer than a limit that it would have to keep.
  void admitBoundarySegments(Arr<int> const& pntsPerLoop, Arr<double[2]> const& uvs) {
    int first = 0;
    for (int const numPnts : pntsPerLoop) {
      for (int i = 0; i < numPnts; ++i) {
        UV const start(uvs[first + i]), end(uvs[first + (i + 1 < numPnts ? i + 1 : 0)]);
        for (int k = 0; k < 2; ++k) {
          double const extent = std::fabs(end[k] - start[k]);
          if (extent <= m_steps[k]) continue;
          if (m_surface.isSingularPoint(start)) break;
          m_steps[k] = extent;
        }
      }
      first += numPnts;
    }
  }

  Face const& m_face;
  Surface const& m_surface;
  FacetCntrl const& m_cntrl;
  int m_algorithm;
  double m_steps[2];
  double m_worldSizes[2];
  bool m_isLimited[2];
};

Err findHolePoints(Arr<int> const& pntsPerLoop, Arr<double[2]> const& points, Arr<double[2]>* holePoints) {
  int first = pntsPerLoop.empty() ? 0 : pntsPerLoop[0];
  for (int loop = 1; loop < pntsPerLoop.size(); ++loop) {
    if (findPointInPoly(Poly2d(pntsPerLoop[loop], points.data() + first), holePoints->extend())) return ERR_FAILURE;
    first += pntsPerLoop[loop];
  }
  return ERR_SUCCESS;
}

Err setUpRefinement(FacetCntrl const& cntrl, Surface const& surface, DomainMap const& map, TriangleLimits const& limits,
                    DelaunayTriangulation& triangulation) {
  triangulation.setMaximumVertexNumber(cntrl.m_maxVertexNumber);
  if (!limits.apply(triangulation)) return ERR_FAILURE;
  if (cntrl.m_minAngleOnPlanes && surface.surfaceType() == SURF_TYPE_PLANE)
    triangulation.setMinimumAngle(std::max(cntrl.m_minTriangleAngle, 0.0) * 180 / PI);

  double smallest = 0, size = std::max(cntrl.m_triangleSize, 0.0);
  if (map.mapWorldSizeToPS(&smallest) || map.mapWorldSizeToPS(&size))
    return A_FAIL(ERR_FAILURE, 5, "Error in DomainMap::mapWorldSizeToPS");
  triangulation.setMinimumTriangleSize(smallest);
  constexpr double AREA_OF_UNIT_TRIANGLE = 0.4330127018922193;  // equilateral
  double const area = size * AREA_OF_UNIT_TRIANGLE * size;
  if (area > DOUBLE_EPS) triangulation.setMaximumArea(area);
  return ERR_SUCCESS;
}

}

Err constructTriangulationObject(Face const* face, FacetCntrl const& facetCntrl, int triangulationType,
                                 Owner<DomainMap>* map, EdgeLoop const* outerLoop, Arr<int>& pntsPerLoop,
                                 Arr<double[2]>& uvs, Owner<DelaunayEdgeIter> const& edgeIter,
                                 Owner<Triangulation>* triangulation) {
  triangulation->reset();
  Surface const* const surface = face ? face->getSurface() : nullptr;
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to constructTriangulationObject.");

  TriangleLimits limits(*face, facetCntrl, triangulationType);
  if (Err err = limits.find(outerLoop, pntsPerLoop, uvs)) return err;
  if (Err err = limits.stretchMap(**map)) return err;
  if (limits.mapSteps(**map)) return A_FAIL(ERR_FAILURE, 5, "Error in DomainMap::mapDeltaUV");
  if ((*map)->mapPoints(uvs)) return A_FAIL(ERR_FAILURE, 5, "Error in DomainMap::mapPoints");

  Envelope env;
  bool const hasEnvelope = !surface->getEnvelope(&env) && env.isSet();
  Envelope const* const envForPerturbation = hasEnvelope ? &env : nullptr;
  if (triangulationType == FA_TRAPEZOIDS) {
    triangulation->reset(
        new SeidelTriangulation(pntsPerLoop.size(), pntsPerLoop, uvs, /*rotateAndPad=*/true, envForPerturbation));
    return ERR_SUCCESS;
  }
  if (triangulationType != FA_DELAUNAY && triangulationType != FA_REFINED_DELAUNAY)
    return A_FAIL(ERR_FAILURE, 5, "Unknown TriangulationType passed to Face::facet.");

  Arr<double[2]> holePoints;
  if (Err err = findHolePoints(pntsPerLoop, uvs, &holePoints)) return err;
  Owner<DelaunayTriangulation> delaunay(new DelaunayTriangulation(
      uvs, edgeIter, holePoints, /*isPlanarStraightLineGraph=*/true, /*useExactArithmetic=*/false, envForPerturbation));
  if (triangulationType == FA_REFINED_DELAUNAY) {
    if (Err err = setUpRefinement(facetCntrl, *surface, **map, limits, *delaunay)) return err;
  }
  *triangulation = std::move(delaunay);
  return ERR_SUCCESS;
}

Err constructDelaunayEdgeIter(FacetCntrl const& facetCntrl, int triangulationType, Arr<int>& pntsPerLoop,
                              Arr<double[2]>& uvs, Owner<DelaunayEdgeIter>* iter) {
  if (triangulationType == FA_DELAUNAY || triangulationType == FA_REFINED_DELAUNAY)
    iter->reset(new ContourAndSilhouetteEdgeIter(pntsPerLoop, facetCntrl.m_pSilEdges, &uvs));
  return ERR_SUCCESS;
}
