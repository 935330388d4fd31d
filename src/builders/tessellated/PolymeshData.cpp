#include "builders/tessellated/PolymeshData.h"

#include <vector>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "TessShapeUtils";

void absorbPolymeshData(PolymeshData& first, PolymeshData const& second, bool compress) {
  if (compress) A_WARN(8, "This branch is not implemented yet. Absorbing without compression");
  int const shift = first.m_points.size();
  int const oldFacetCount = first.m_facets.size();
  first.m_points.appendAll(second.m_points);
  first.m_facets.appendAll(second.m_facets);
  first.m_visibilityFlags.appendAll(second.m_visibilityFlags);
  for (int i = oldFacetCount; i < first.m_facets.size(); ++i)
    for (int& index : first.m_facets[i]) index += shift;
}

static bool isWithinReach(double coordinate) { return std::abs(coordinate) <= UNSET_DOUBLE / 2; }

bool checkPolymeshData(PolymeshData const& data, bool* areAllPointsUsed) {
  int const count = data.m_points.size();
  if (data.m_facets.size() != data.m_visibilityFlags.size()) return A_FAIL(false, 8, "Facet arrays are out of synch");

  std::vector<bool> isUsed(count);
  for (int i = data.m_facets.size(); i-- > 0;) {
    int const* const facet = data.m_facets[i];
    if (data.m_visibilityFlags[i] > 7) return A_FAIL(false, 8, "Meaningless visibility flag value");
    if (facet[0] == facet[1] || facet[1] == facet[2] || facet[2] == facet[0])
      return A_FAIL(false, 8, "A facet has points with duplicate indices");
    for (int k = 0; k < 3; ++k) {
      if (facet[k] < 0 || facet[k] >= count) return A_FAIL(false, 8, "A facet has point with index out of range");
      isUsed[facet[k]] = true;
    }
  }

  for (XYZ const& pnt : data.m_points)
    if (!isWithinReach(pnt.x) || !isWithinReach(pnt.y) || !isWithinReach(pnt.z))
      return A_FAIL(false, 8, "A point has a component with suspiciously big absolute value");

  if (areAllPointsUsed) *areAllPointsUsed = std::find(isUsed.begin(), isUsed.end(), false) == isUsed.end();
  return true;
}
