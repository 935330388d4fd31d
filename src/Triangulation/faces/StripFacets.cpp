/*
 * Builds the facets of a face in space from points and triangles in its parameter plane. Points
 * and normals are evaluated on the face first, then the triangles are stored, reversed if the face
 * runs against its parameters, and last the facets are unfolded with the same orientation.
 */
#include "Triangulation/faces/StripFacets.h"

#include "Triangulation/faces/UnfoldFacets.h"
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceTriangulation";

namespace {

bool calcFacetPointsAndNormals(Face const& face, Arr<double[2]> const& uvPoints, FacetedTopology* topology) {
  if (uvPoints.empty()) return false;
  // Has to come before the normal is set and the distribution of normals is asked for, so that
  // nothing from earlier contents decides it.
  topology->clear();
  // On a plane the normal at the first point serves for the whole face, and none are stored per
  // point.
  if (face.surfaceType() == SURF_TYPE_PLANE) {
    XYZ normal;
    face.evaluate(uvPoints[0], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    topology->setSingleNormal(normal);
  }
  bool const hasSingleNormal = topology->getDistributionOfNormals() == FacetedTopology::OnePerFace;
  Arr<double[3]> pnts(uvPoints.size()), normals(hasSingleNormal ? 0 : uvPoints.size());
  for (int i = 0; i < uvPoints.size(); ++i)
    face.evaluate(uvPoints[i], pnts[i], /*d1=*/nullptr, /*d2=*/nullptr, hasSingleNormal ? nullptr : normals[i]);
  topology->setPoints(pnts, hasSingleNormal ? nullptr : &normals, nullptr, &uvPoints);
  return true;
}

bool makeFacetTriangles(Arr<int[3]> const& triangles, bool flip, FacetedTopology* topology) {
  if (triangles.empty()) return false;
  if (!flip) {
    topology->setFacets(triangles);
    return true;
  }
  topology->reserveFacets(triangles.size());
  for (int i = 0; i < triangles.size(); ++i) {
    // Swapping the outer corners turns the triangle round: 4, 5, 6 becomes 6, 5, 4.
    int const reversed[3] = {triangles[i][2], triangles[i][1], triangles[i][0]};
    topology->setFacet(i, reversed);
  }
  return true;
}

}

bool createFacetedTopology(Face const* face, Arr<double[2]> const* uvPoints, Arr<int[3]> const* triangles,
                           FacetedTopology* topology) {
  if (!face || !topology) return A_FAIL(false, 5, "Bad input to createFacetedTopology.");
  bool const isFlipped = isFaceAgainstParameters(face);
  // The points go first because that step clears the topology. Without triangles it is therefore
  // left with new points but no facets.
  if (!calcFacetPointsAndNormals(*face, *uvPoints, topology) || !makeFacetTriangles(*triangles, isFlipped, topology))
    return false;
  unfoldFacets(topology, /*isClockwise=*/isFlipped);
  return true;
}
