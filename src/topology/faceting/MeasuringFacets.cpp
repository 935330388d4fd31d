#include "topology/faceting/MeasuringFacets.h"

#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/faces/Face.h"

Owner<FacetedTopology> makeMeasuringFacets(Face const& face) {
  FacetCntrl cntrl;
  cntrl.m_bndPntIncr = 1;
  cntrl.m_interpolateBoundary = true;
  Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
  if (!face.facet(cntrl, facets)) facets.reset();
  return facets;
}
