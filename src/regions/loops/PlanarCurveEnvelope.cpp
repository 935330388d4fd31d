#include "regions/loops/PlanarCurveEnvelope.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/FrameExtents.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "LoopRegion";

Err computePlanarCurveEnvelope(GCurve const* curve, Envelope& envelope, Plane const* plane) {
  envelope.unset();
  if (!curve || !curve->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double box[2][3];
  if (mockProjectCurveOnCoordinateSystem(curve, plane, box))
    return A_FAIL(ERR_FAILURE, 8, "mockProjectCurveOnCoordinateSystem() failed");
  envelope.updateEnvelopeForPnt(box[0]);
  envelope.updateEnvelopeForPnt(box[1]);
  return almostEqual(box[0][2], box[1][2]) ? ERR_SUCCESS : ERR_NOT_PLANAR;
}
