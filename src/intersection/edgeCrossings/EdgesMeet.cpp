#include "intersection/edgeCrossings/EdgesMeet.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/shells/GeomValidateStopHere.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

bool twoEdgesMeetOnFace(Edge const* first, Edge const* second, Face const* face, TessEpsCntrl const& tols,
                        GeomValidateWarnType warnType, bool* atSingularPnt) {
  if (atSingularPnt) *atSingularPnt = false;
  Surface const* const surface = face ? face->getSurface() : nullptr;
  int const side1 = first ? first->getSide(face) : -1, side2 = second ? second->getSide(face) : -1;
  if (!surface || side1 < 0 || side2 < 0 || first->numPnts() < 2 || second->numPnts() < 2) {
    geomValidateStopHere(warnType, nullptr);
    return false;
  }

  UV end, start;
  first->getEndUV(side1, 1, end);
  second->getEndUV(side2, 0, start);
  double const tol = tols.getVertexEps();
  XYZ endPnt, startPnt;
  surface->evaluate(end, endPnt);
  surface->evaluate(start, startPnt);
  if (vecDist(endPnt, startPnt) > tol) return false;

  double metric[2][2];
  if (computeFundamentalForms(surface, start, metric, nullptr))
    return A_FAIL(false, 5, "computeFundamentalForms failed in twoEdgesMeetOnFace.");
  bool const meetInParameters = vecDist2d(end, start, metric) <= tol;
  if (meetInParameters && !atSingularPnt) return true;
  bool const isSingular = surface->isSingularPoint(end) && surface->isSingularPoint(start);
  if (atSingularPnt) *atSingularPnt = isSingular;
  return meetInParameters || isSingular;
}
