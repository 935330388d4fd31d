/*
 * Tells on which side of a split a point of the face lies, given by its parameters. For a general
 * surface the point is evaluated in space and the surface is asked; for a line of constant u or v,
 * comparing one parameter with the value is enough.
 */
#include "intersection/faceSplitting/SplitFaceCallback.h"

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

Err SplitFaceWithSurfaceCallback::getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const {
  if (!m_pFace || !m_pSurface) return ERR_FAILURE;
  XYZ pnt;
  m_pFace->evaluate(uv, pnt);
  PntWithinState position = PNT_ON_BOUNDARY;
  if (m_pSurface->getPointPositionWithRespectToSurface(pnt, &position)) return ERR_FAILURE;
  if (state) *state = m_flipSides ? getOtherSide(position) : position;
  return ERR_SUCCESS;
}

PntWithinState getPointPositionWithRespectToIsoline(double const* uv, int dir, double value) {
  // Values within DOUBLE_EPS of the line count as on it. For a value of 0.5, a parameter of 0.7 is
  // outside and 0.3 inside.
  double const height = uv[dir] - value;
  if (height > DOUBLE_EPS) return PNT_OUTSIDE;
  return height < -DOUBLE_EPS ? PNT_INSIDE : PNT_ON_BOUNDARY;
}

SplitFaceWithIsoSurfaceCallback::SplitFaceWithIsoSurfaceCallback(Face const* face, Surface const* surface, int dir,
                                                                 double value, bool flipSides)
    : SplitFaceWithSurfaceCallback(face, surface, flipSides),
      m_dir(dir),
      m_value(value),
      m_constructedOK(face && surface && (dir == 0 || dir == 1)) {
  if (!m_constructedOK) A_WARN(8, "Invalid input for SplitFaceWithIsoSurfaceCallback constructor.");
}

Err SplitFaceWithIsoSurfaceCallback::getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const {
  // Set first, so that a failed call leaves the boundary as the answer. Unlike in the base class,
  // a null state is a failure here.
  if (state) *state = PNT_ON_BOUNDARY;
  if (!m_constructedOK || !state) return A_FAIL(ERR_FAILURE, 5, "Invalid SplitFaceWithIsoSurfaceCallback object.");
  *state = getPointPositionWithRespectToIsoline(uv, m_dir, m_value);
  return ERR_SUCCESS;
}
