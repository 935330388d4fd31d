#include "topology/faceting/MeasuringFacets.h"

#include "basalt/Vectors.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FaceFaceting.h"
#include "topology/loops/EdgeLoopIter.h"

// Each loop as a fan about its first point. On a thin strip they overlap, but with opposite signs.
static void addFans(Face const& face, FacetedTopology& facets) {
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    int const first = facets.numPoints();
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      int const side = getSideOfFace(it.data(), &face);
      for (int i = 0; i < it.data()->numPnts() - 1; ++i) {
        XYZ pnt;
        face.evaluate(getPntAlongLoop(it.data(), side, i), pnt);
        int const last = facets.addPoint(pnt);
        int const corners[] = {first, last - 1, last};
        if (last > first + 1) facets.addFacet(corners);
      }
    }
  }
}

static bool isThin(Face const& face) {
  Envelope env;
  UV centre;
  double size[2], derivs[2][3];
  if (face.getEnvelope(&env) || env.getDimensions(size) || env.getCenter(centre)) return false;
  face.evaluate(centre, /*pnt=*/nullptr, derivs);
  return std::min(size[0] * vecLength(derivs[0]), size[1] * vecLength(derivs[1])) < TessEpsCntrl().getVertexEps();
}

Owner<FacetedTopology> makeMeasuringFacets(Face const& face, bool* areFans) {
  FacetCntrl cntrl;
  cntrl.m_bndPntIncr = 1;
  cntrl.m_interpolateBoundary = true;
  cntrl.m_convexMap = true;  // other maps leave out the facets with a side on a pole, and the surface above them
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  bool const isDone = face.facet(cntrl, facets);
  if (areFans) *areFans = !isDone;
  if (isDone) return facets;
  if (!face.getFirstLoop() || !face.getSurface() || !(spansNoArea(face) || isThin(face))) return {};
  addFans(face, *facets);
  return facets;
}
