#include "solids/analysis/PolymeshTopology.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "PolymeshTopology";

namespace {

// Tells callers of every question the same, whichever function noticed it.
class TopologyIsGone : public InvalidOperationException {
 public:
  explicit TopologyIsGone(FunctionId const& id)
      : InvalidOperationException(id, "The topology object is not valid (anymore).") {}
  bool propagatesUnchanged() const override { return true; }
};

template <class T, int N>
Arr<T> copyAs(Arr<double[N]> const& source) {
  Arr<T> copies;
  copies.reserve(source.size());
  for (double const(&item)[N] : source) copies.append(T(item));
  return copies;
}

}

void PolymeshFacet::set(int v1, int v2, int v3) {
  int const indices[3] = {v1, v2, v3};
  for (int k = 0; k < 3; ++k) {
    if (indices[k] < 0) A_WARN(8, "Invalid argument");
    m_indices[k] = indices[k];
  }
}

GFacetedTopology const& PolymeshTopology::asGFacetedTopology_() const {
  if (!m_pTopology) throw TopologyIsGone(getImplementationId(A_SOURCE));
  return *m_pTopology;
}

DistributionOfNormals::Enum PolymeshTopology::getDistributionOfNormals() const {
  switch (asGFacetedTopology().getDistributionOfNormals()) {
    case GFacetedTopology::AtEachPoint:
      return DistributionOfNormals::AtEachPoint;
    case GFacetedTopology::OnePerFace:
      return DistributionOfNormals::OnePerFace;
    case GFacetedTopology::OnEachFacet:
      return DistributionOfNormals::OnEachFacet;
  }
  A_WARN(8, "Unexpected enum value.");
  throw InternalException(getImplementationId(A_SOURCE), "Unexpected value of distribution of normals in a polymesh.");
}

int PolymeshTopology::getNumberOfNormals() const {
  switch (getDistributionOfNormals()) {
    case DistributionOfNormals::AtEachPoint:
      return getNumberOfPoints();
    case DistributionOfNormals::OnePerFace:
      return 1;
    case DistributionOfNormals::OnEachFacet:
      return getNumberOfFacets();
  }
  return 0;
}

XYZ PolymeshTopology::getNormal_(int idx) const {
  GFacetedTopology const& topology = asGFacetedTopology();
  XYZ normal;
  if (topology.getDistributionOfNormals() == GFacetedTopology::OnePerFace) {
    topology.getSingleNormal(normal);
  } else if (idx < topology.getNormals().size()) {
    normal = topology.getNormals()[idx];
  } else {
    A_WARN(10, "Index into vector of normals is out of bounds");
  }
  return normal;
}

Arr<XYZ> PolymeshTopology::getPoints() const { return copyAs<XYZ>(asGFacetedTopology().getPoints()); }

Arr<UV> PolymeshTopology::getUVs() const { return copyAs<UV>(asGFacetedTopology().getInternalUVsDouble()); }

Arr<PolymeshFacet> PolymeshTopology::getFacets() const {
  Arr<PolymeshFacet> facets;
  facets.reserve(getNumberOfFacets());
  for (int const(&corners)[3] : asGFacetedTopology().getFacets()) facets.append(PolymeshFacet(corners));
  return facets;
}

Arr<XYZ> PolymeshTopology::getNormals() const {
  GFacetedTopology const& topology = asGFacetedTopology();
  if (topology.getDistributionOfNormals() != GFacetedTopology::OnePerFace) return copyAs<XYZ>(topology.getNormals());
  Arr<XYZ> normals;
  topology.getSingleNormal(normals.extend());
  return normals;
}
