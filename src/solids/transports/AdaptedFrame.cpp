/*
 * Builds the frame from the unit tangent at one parameter alone, with a vector orthogonal to it as
 * x and their cross product as z, and checks the result before reporting success.
 */
#include "solids/transports/AdaptedFrame.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "SweepUtils";

Err getAdaptedFrame(GCurve const* curve, double t, Frame* frame) {
  if (!curve || !frame) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getAdaptedFrame.");
  curve->evaluate(false, t, frame->m_origin, nullptr, nullptr, frame->m_y);
  frame->m_x = getOrientedOrthoVecFrom(frame->m_y);
  vecCross(frame->m_x, frame->m_y, frame->m_z);
  if (!frame->isOrthonormal() || !frame->isRightHanded()) return A_FAIL(ERR_FAILURE, 5, "Invalid frame.");
  return ERR_SUCCESS;
}
