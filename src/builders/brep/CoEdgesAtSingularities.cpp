#include "builders/brep/CoEdgesAtSingularities.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BRepBuilder";

namespace {

// The place where one co-edge ends and the next begins, on a surface where one parameter means nothing there.
struct SingularJoint {
  UV m_end;          // of the previous co-edge
  int m_freeCoord;   // the parameter that doesn't change the point
  double m_period;   // of that parameter
  XYZ m_otherDeriv;  // the derivative by the other parameter
};

}

static bool isVanishing(double const* deriv) {
  return std::fabs(deriv[0]) < DOUBLE_EPS && std::fabs(deriv[1]) < DOUBLE_EPS && std::fabs(deriv[2]) < DOUBLE_EPS;
}

// Towards which side of the previous edge the face lies at the joint: +1 where the free parameter grows, else -1. The edge
// must arrive along an isoline of that parameter.
static Err findSideOfFace(Edge const* prevEdge, int side, Face const* face, SingularJoint const& joint, int* sense) {
  XYZ tangent;
  if (prevEdge->evalxyz(1.0, face, /*xyz=*/nullptr, tangent, /*d2=*/nullptr) || tangent.unit()) return ERR_FAILURE;
  int const parallel = vecsAreParallel(joint.m_otherDeriv, tangent);
  if (!parallel) return ERR_UNSUPPORTED;

  XYZ intoFace;
  if (prevEdge->computeEdgeNormalsInFaces(toLoopParam(prevEdge, side, 1.0), /*usePnt=*/false, /*pnt=*/nullptr,
                                          side == 0 ? &intoFace : nullptr, side == 1 ? &intoFace : nullptr,
                                          /*refined=*/nullptr))
    return ERR_FAILURE;
  XYZ pnt;
  double d1[2][3], d2[2][2][3];
  face->getSurface()->evaluate(joint.m_end, pnt, d1, d2);
  double const alongMixedDeriv = vecDot(intoFace, d2[0][1]);
  if (std::fabs(alongMixedDeriv) <= DOUBLE_EPS) return ERR_UNSUPPORTED;
  *sense = alongMixedDeriv > 0 ? -parallel : parallel;
  return ERR_SUCCESS;
}

// From the joint the free parameter runs through the face to where the next co-edge starts, within one period.
static Err computeShift(SingularJoint const& joint, UV const& start, int sense, bool* adjust, UV* shift) {
  int const k = joint.m_freeCoord;
  double const diff = start[k] - joint.m_end[k];
  if (std::fabs(diff) <= DOUBLE_EPS) return ERR_SINGULAR;
  int numPeriods = 0;
  bool isAmbiguous = true;
  putInRange(start[k], joint.m_end[k] + sense * joint.m_period / 2, joint.m_period, &numPeriods, &isAmbiguous);
  if (isAmbiguous) return ERR_SINGULAR;
  if (numPeriods == 0) return ERR_SUCCESS;
  if ((diff > 0) == (sense > 0)) A_WARN(5, "Something's fishy at a singular point of a periodic surface.");
  *adjust = true;
  (*shift)[k] = numPeriods * joint.m_period;
  return ERR_SUCCESS;
}

Err computeEdgeAdjustmentForPeriodicityAtASingularity(Edge const* prevEdge, Edge const* edge, Face const* face,
                                                      TessEpsCntrl const* tols, bool* adjust, UV* shift) {
  if (adjust) *adjust = false;
  if (shift) *shift = UV();
  if (!prevEdge || !edge || !face || !tols || !adjust || !shift)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeEdgeAdjustmentForPeriodicityAtASingularity.");

  SurfaceType const type = face->surfaceType();
  if (type == SURF_TYPE_PLANE || type == SURF_TYPE_CYLSURF) return ERR_SUCCESS;
  double periods[2] = {0, 0};
  bool const isPeriodic[2] = {face->isParamCyclic(0, &periods[0]), face->isParamCyclic(1, &periods[1])};
  if (!isPeriodic[0] && !isPeriodic[1]) return ERR_SUCCESS;

  Surface const* const surface = face->getSurface();
  int const prevSide = getSideOfFace(prevEdge, face), side = getSideOfFace(edge, face);
  if (!surface || prevSide < 0 || side < 0 || prevEdge->numPnts() < 2 || edge->numPnts() < 2)
    return A_FAIL(
        ERR_BAD_ARGUMENTS, 8,
        "Invalid input for computeEdgeAdjustmentForPeriodicityAtASingularity; invalid surface, face index, or "
        "number of EdgePnts.");

  SingularJoint joint;
  joint.m_end = getPntAlongLoop(prevEdge, prevSide, prevEdge->numPnts() - 1);
  double d1[2][3];
  if (!surface->isSingularPoint(joint.m_end, d1)) return ERR_SUCCESS;
  if (isVanishing(d1[0]) == isVanishing(d1[1])) return ERR_UNSUPPORTED;
  joint.m_freeCoord = isVanishing(d1[0]) ? 0 : 1;
  if (!isPeriodic[joint.m_freeCoord]) return ERR_UNSUPPORTED;
  joint.m_period = periods[joint.m_freeCoord];
  joint.m_otherDeriv = XYZ(d1[1 - joint.m_freeCoord]);

  int sense = 0;
  if (Err const err = findSideOfFace(prevEdge, prevSide, face, joint, &sense)) return err;
  return computeShift(joint, getPntAlongLoop(edge, side, 0), sense, adjust, shift);
}

Err adjustEdgeForPeriodicityAtASingularity(Edge const* prevEdge, Edge* edge, Face const* face, TessEpsCntrl const* tols,
                                           bool* flag) {
  if (flag) *flag = false;
  if (!prevEdge || !edge || !face || !tols)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeEdgeAdjustmentForPeriodicityAtASingularity.");
  bool adjust = false;
  UV shift;
  Err const err = computeEdgeAdjustmentForPeriodicityAtASingularity(prevEdge, edge, face, tols, &adjust, &shift);
  if (err) return err == ERR_UNSUPPORTED || err == ERR_SINGULAR ? err : ERR_FAILURE;
  if (!adjust) return ERR_SUCCESS;

  int const side = getSideOfFace(edge, face);
  if (side < 0 || edge->numPnts() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input data for adjustEdgeForPeriodicityAtASingularity.");
  for (int i = 0, n = edge->numPnts(); i < n; ++i) {
    edge->notifyWatcherBeforeChange();
    double* const uv = edge->getPnt(i)[side];
    uv[0] += shift.u;
    uv[1] += shift.v;
  }
  return ERR_SUCCESS;
}
