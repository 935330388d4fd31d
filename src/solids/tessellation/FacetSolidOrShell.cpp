#include "solids/tessellation/FacetSolidOrShell.h"

#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeomComponents.h"
#include "geomops/shells/GeometryServices.h"
#include "solids/tessellation/FacetSolidOrShellHelper.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"

static char const A_SOURCE[] = "SolidUtils";

Err facetSolidOrShell(Geometry const* geometry, FacetCntrl const& facetCntrl, TriangulatedSolidOrShell& result) {
  result.clear();
  if (!geometry) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facetSolidOrShell.");
  if (geomIsEmpty(geometry))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facetSolidOrShell: geometry is empty.");
  if (facetCntrl.m_pSilEdges || facetCntrl.m_pAdditionalPoints) {
    return A_FAIL(ERR_FAILURE, 8,
                  "facetSolidOrShell can only handle cases when both facetCntrl.m_pSilEdges and "
                  "facetCntrl.m_pAdditionalPoints are null.");
  }
  Arr<Arr<Face const*>> components;
  if (findGeomComponents(geometry, components)) return ERR_FAILURE;
  if (components.empty()) return A_FAIL(ERR_FAILURE, 5, "Geometry has no components.");
  result.reserve(components.size());
  for (Arr<Face const*> const& faces : components) {
    if (faces.empty()) {
      A_WARN(8, "Shell component has no faces; proceeding without this component.");
      continue;
    }
    FacetSolidOrShellHelper helper(facetCntrl);
    if (Err err = helper.triangulateShellComponent(faces, result.addShellComponent()))
      return err == ERR_SINGULAR ? err : ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
