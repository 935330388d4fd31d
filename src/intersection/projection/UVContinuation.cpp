#include "intersection/projection/UVContinuation.h"

#include "basalt/Vectors.h"
#include "surfaces/Surface.h"

void continueUVFrom(double const* neighbour, Surface const& surface, double* uv) {
  double D1[2][3];
  bool const isSingular = surface.isSingularPoint(uv, D1);
  for (int i = 0; i < 2; ++i) {
    double period = 0;
    if (isSingular && vecIsNull(D1[i]) && !vecIsNull(D1[1 - i]))
      uv[i] = neighbour[i];
    else if (surface.isParamCyclic(i, &period))
      uv[i] = putInRange(uv[i], neighbour[i], period);
  }
}

Err projectPntBeside(double const* neighbour, Surface const& surface, double const* pnt, double tol, double* uv,
                     double* dist) {
  Err err = surface.projectPntToSurfwGuess(pnt, uv, dist, neighbour);
  if ((err && err != ERR_SINGULAR) || *dist > tol) err = surface.projectPntToSurf(pnt, uv, dist);
  if (!err || err == ERR_SINGULAR) continueUVFrom(neighbour, surface, uv);
  return err;
}
