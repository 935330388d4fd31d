/*
 * Turns the caller's controls into a FacetCntrl, has facetSolidOrShell fill a new result, and
 * translates its error codes into exceptions. A body that isn't a Geometry gets an empty result
 * and a report instead of an exception. The separate validity test also refuses empty geometry.
 */
#include <algorithm>

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/curves/FacetCntrl.h"
#include "solids/SolidUtils.h"
#include "solids/tessellation/FacetSolidOrShell.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SolidUtils";

namespace {

constexpr double MIN_ACCURACY = 0.0032808388950131234;  // a millimetre, less 1e-9
constexpr int NUM_LODS = 16;

// Null if the body is of another kind; the run-time class check is what makes the static_cast
// permissible.
Geometry const* toGeometry(GBRep const& solidOrShell) {
  return solidOrShell.isKindOf(Geometry::s_GetARunTimeClass()) ? static_cast<Geometry const*>(&solidOrShell) : nullptr;
}

FacetCntrl makeFacetCntrl(SolidOrShellTessellationControls const& controls) {
  FacetCntrl cntrl;
  cntrl.m_tolerance = controls.getAccuracy();
  cntrl.m_maxAngle = controls.getMinExternalAngleBetweenTriangles();
  cntrl.m_minTriangleAngle = controls.getMinAngleInTriangle();
  if (controls.useLevelOfDetail()) {
    cntrl.m_useLod = true;
    // Level 0.5 gives 8. Level 1 would give 16, one past the last of the levels 0 to 15, and is
    // held at 15.
    cntrl.m_lod = std::min(static_cast<int>(NUM_LODS * controls.getLevelOfDetail()), NUM_LODS - 1);
  }
  return cntrl;
}

}

bool SolidUtils::isValidForTessellation_(GBRep const& solidOrShell) {
  Geometry const* const geom = toGeometry(solidOrShell);
  return geom && !geomIsEmpty(geom);
}

Owner<TriangulatedSolidOrShell> SolidUtils::tessellateSolidOrShell_(GBRep const& solidOrShell,
                                                                    SolidOrShellTessellationControls const& controls) {
  FunctionId const id = getImplementationId(A_SOURCE);
  // The setter's limit is checked again here, so a smaller value counts as an internal error.
  if (controls.getAccuracy() < MIN_ACCURACY)
    throw InternalException(id, "Input \"accuracy\" is invalid; this should have been caught by the validator.");
  Geometry const* const geom = toGeometry(solidOrShell);
  if (!geom)
    return A_FAIL(Owner<TriangulatedSolidOrShell>(), 8, "Invalid input for SolidUtils::tessellateSolidOrShell_.");

  Owner<TriangulatedSolidOrShell> result(new TriangulatedSolidOrShell);
  switch (facetSolidOrShell(geom, makeFacetCntrl(controls), *result)) {
    case ERR_SUCCESS:
      return result;
    // Singularities get a message of their own, so that the user can tell which shapes cause the
    // failure.
    case ERR_SINGULAR:
      throw InvalidOperationException(
          id, "Faceting failed due to singularities (a vertex of a cone, a pole of a sphere, etc.).");
    default:
      throw InvalidOperationException(id, "Faceting failed.");
  }
}
