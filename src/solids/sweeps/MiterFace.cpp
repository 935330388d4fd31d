/*
 * Makes a face on a copy of the mitre surface and gives it the surface's envelope, if there is
 * one.
 */
#include "solids/sweeps/MiterFace.h"

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "CreateSweptSolid";

Face* makeMiterFace(Surface const& miterSurf, FaceHist const* hist, Geometry* geom, bool normalFlipped) {
  Envelope envelope;
  // A plane may go on without an envelope; it then stays unset, and the update below is skipped.
  if (miterSurf.getEnvelope(&envelope) && miterSurf.surfaceType() != SURF_TYPE_PLANE)
    return A_FAIL(nullptr, 5, "Miter surface's envelope is not set.");
  auto* const face = new Face(hist, miterSurf.copyVirtual(/*copyEnvelope=*/false), geom, normalFlipped);
  if (envelope.isSet()) face->updateEnvelopeForEnv(envelope, /*force=*/true);
  return face;
}
