#include "builders/brep/SplineTolInfoForBRepBuilder.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "SplineTolInfoForBRepBuilder";

SplineTolInfoForBRepBuilder::SplineTolInfoForBRepBuilder(SplineToForBRepBuilderType type, TessEpsCntrl const& tols)
    : m_tol(tols.getVertexEps()), m_useDerivMultipliers(true) {
  switch (type) {
    case SPLINE_TOL_FIXED:
      m_tol = 1.0 / 1920;  // feet
      m_useDerivMultipliers = false;
      return;
    case SPLINE_TOL_FINE:
      m_tol *= 0.1;
      return;
    case SPLINE_TOL_VERTEX_SIZE:
      return;
  }
  A_WARN(8,
         "Invalid SplineToForBRepBuilderType for SplineTolInfoForBRepBuilder constructor. This function needs to be "
         "updated!");
}
