#include "solids/analysis/PolymeshTopology.h"

#include "gensrc/PublicCall.h"

static char const INVALID_FACET[] =
    "The given value is not a valid index of a facet of the polymesh. A valid value is not negative and is smaller "
    "than the "
    "number of facets in the polymesh.";

PolymeshFacet::PolymeshFacet(GFacetedTopology const* pGFacetedTopology, int idx) {
  PublicCall const call;
  call.checkNotNull(pGFacetedTopology, "pGFacetedTopology");
  call.checkArgument(idx >= 0 && idx < pGFacetedTopology->numFacets(), "idx", INVALID_FACET);
  pGFacetedTopology->getFacet(idx, m_indices);
}

PolymeshFacet PolymeshTopology::getFacet(int idx) const {
  PublicCall().checkArgument(isValidFacetIndex(idx), "idx", INVALID_FACET);
  return PolymeshFacet(m_pTopology, idx);
}

XYZ PolymeshTopology::getPoint(int idx) const {
  PublicCall().checkArgument(isValidPointIndex(idx), "idx",
                             "The given value is not a valid index of a point of the polymesh. A valid valure is not "
                             "negative and is smaller than the number of points in the polymesh.");
  return m_pTopology->getPoints()[idx];
}

XYZ PolymeshTopology::getNormal(int idx) const {
  PublicCall().checkArgument(isValidNormalIndex(idx), "idx",
                             "The given value is not a valid index of a normal of the polymesh. A valid valure is not "
                             "negative and is smaller than the number of normals in the polymesh.");
  return getNormal_(idx);
}

UV PolymeshTopology::getUV(int idx) const {
  PublicCall().checkArgument(isValidUVIndex(idx), "idx",
                             "The given value is not a valid index of a UV coordinate of the polymesh. A valid valure "
                             "is not negative and is smaller than the number of UV coordinates in the polymesh.");
  return m_pTopology->getInternalUVsDouble()[idx];
}
