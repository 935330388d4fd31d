#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceUtil";

// How the edge turns to the left on its way out of the vertex where it ends or starts in the face's loop.
static Err getCurvatureAwayFromCusp(Edge const* edge, int side, bool endsThere, TessEpsCntrl const& tol,
                                    double* curvature) {
  int const numPnts = edge->numPnts();
  if (numPnts == 0) return A_FAIL(ERR_FAILURE, 5, "Not enough EdgePnts.");
  bool const isAtLastPnt = edge->runsWithLoop(side) == endsThere;
  EdgePnt const& pnt = edge->getPnt(isAtLastPnt ? numPnts - 1 : 0);
  Err const err = edge->computeRefinedGeodesicCurvature(side, isAtLastPnt ? 1 : 0, pnt, tol, curvature,
                                                        /*usedFallback=*/nullptr);
  if (err) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (isAtLastPnt) *curvature = -*curvature;
  return ERR_SUCCESS;
}

Err cuspIsThin(Face const* face, Edge const* edge, TessEpsCntrl const& tol, bool* isThin) {
  if (isThin) *isThin = false;
  if (!face || !edge || !isThin) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for cuspIsThin.");
  int const side = edge->getSide(face);
  if (side < 0) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for cuspIsThin; edge does not lie on face.");
  }
  Edge const* const next = edge->next(face);
  if (!next) return A_FAIL(ERR_FAILURE, 5, "Open EdgeLoop?");
  int const nextSide = next->getSide(face);
  if (nextSide < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent topology.");

  double incoming, outgoing;
  if (Err const err = getCurvatureAwayFromCusp(edge, side, /*endsThere=*/true, tol, &incoming)) return err;
  if (Err const err = getCurvatureAwayFromCusp(next, nextSide, /*endsThere=*/false, tol, &outgoing)) return err;
  // The face lies to the left of its loop: between the two where the outgoing edge turns more to the right.
  double const excess = outgoing - incoming;
  if (!(std::abs(excess) > TENTH_DEGREE)) return ERR_SINGULAR;
  *isThin = excess < 0;
  return ERR_SUCCESS;
}
