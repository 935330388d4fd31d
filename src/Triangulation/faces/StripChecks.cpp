/*
 * Holds debugging switches, a printout of facets and points, and tests on the results of
 * triangulation. The tests work either on the facets in space or on the points and triangles in
 * the parameter plane, and share one check of corner numbers. Empty arrays pass, as there is
 * nothing in them to fail.
 */
#include "Triangulation/faces/StripChecks.h"

#include <algorithm>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GOutliner.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceTriangulation";

bool dbgDrawMeshedFace = false;
bool dbgDumpMeshedFace = false;
// When set, the making of strip quads also checks that the side chains fall and rise steadily
// between the isolines.
bool dbgCheckStrips = false;
bool dbgCheckMeshedFaceTolerance = false;

static bool refersToPoints(int const (&triangle)[3], int numPnts) {
  return std::all_of(triangle, triangle + 3, [=](int corner) { return corner >= 0 && corner < numPnts; });
}

bool facetedTopolSanityCheck(Face const* face, FacetedTopology const* topology) {
  // Added around the outline of the face, so this catches points that are far astray, not small
  // deviations.
  constexpr double MARGIN = 1;
  if (!face || !topology) return A_FAIL(false, 5, "Bad input to facetedTopolSanityCheck.");
  Outline box;
  if (GOutliner::computeOutline(face, &box)) return false;
  auto const isNear = [&](double const(&pnt)[3]) { return box.contains(pnt, MARGIN); };
  auto const isSound = [&](int const(&facet)[3]) { return refersToPoints(facet, topology->numPoints()); };
  Arr<double[3]> const& pnts = topology->getPoints();
  Arr<int[3]> const& facets = topology->getFacets();
  return std::all_of(pnts.begin(), pnts.end(), isNear) && std::all_of(facets.begin(), facets.end(), isSound);
}

void dumpFacetedTopology(FacetedTopology const* topology) {
  ADumpContext& out = stdOut();
  for (int i = 0; i < topology->numFacets(); ++i) {
    int const(&facet)[3] = topology->getFacets()[i];
    out.printf("Triangle %3d: ", i);
    out.printf("\t(%3d, %3d, %3d)\n", facet[0], facet[1], facet[2]);
  }
  out.printf("\n");
  // Numbered from 0 like the corners printed above, so that triangles can be matched with their
  // points.
  for (int i = 0; i < topology->numPoints(); ++i) {
    double const(&pnt)[3] = topology->getPoints()[i];
    out.printf("Point %3d: \t", i);
    out.printf("(%10.4f, %10.4f, %10.4f)\n", pnt[0], pnt[1], pnt[2]);
  }
  out.printf("\n");
}

bool sanityCheckForUvArr(Face const* face, Arr<double[2]> const* uvPoints, double tolerance) {
  Envelope env;
  if (face->getEnvelope(&env)) return A_FAIL(false, 5, "Unset envelope in sanityCheckForUvArr.");
  return std::all_of(uvPoints->begin(), uvPoints->end(),
                     [&](double const(&uv)[2]) { return env.pntInside(uv, tolerance); });
}

bool checkUvTriangles(Arr<double[2]> const* points, Arr<int[3]> const* triangles) {
  return std::all_of(triangles->begin(), triangles->end(), [&](int const(&triangle)[3]) {
    // Must come first, since the corners are used as indices below.
    if (!refersToPoints(triangle, points->size())) return false;
    UV const a = (*points)[triangle[0]];
    // Twice the signed area. The corners (0,0), (1,0), (0,1) give 1 and pass, in reverse order
    // they give -1 and fail; triangles without area pass.
    return vecCross2d(UV((*points)[triangle[1]]) - a, UV((*points)[triangle[2]]) - a) >= -DOUBLE_EPS;
  });
}
