#include "topology/faceting/MeasuringFacets.h"

#include "pictor/curves/FacetCntrl.h"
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

Owner<FacetedTopology> makeMeasuringFacets(Face const& face) {
  FacetCntrl cntrl;
  cntrl.m_bndPntIncr = 1;
  cntrl.m_interpolateBoundary = true;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  if (face.getFirstLoop() && face.getSurface() && spansNoArea(face)) {
    addFans(face, *facets);
  } else if (!face.facet(cntrl, facets)) {
    facets.reset();
  }
  return facets;
}
